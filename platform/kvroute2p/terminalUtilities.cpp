/*
 * Splits terminal names into a device and a local name, compares them, and builds full names
 * again. The three calls share split, which looks up the text before the first slash among the
 * device identifiers of one configuration and otherwise falls back to the caller's default device.
 * Its result views the caller's string, so that string must stay unchanged until the output is
 * written. The factory opens the configuration of one host and hands it to the object, which owns
 * it.
 */
#include "kvdevcfgp/configuration.h"
#include "kvroute2p/routeReports.h"
#include "kvroute2p/taskRoutes.h"

namespace nKvRoute220 {

using nKvBroker100::tGUID;
using nKvDevCfg100::tDevCfgConfiguration;
using nKvDiag100::tStatus2;

namespace {

class tTerminalUtilities final : public iTerminalUtilities {
  public:
    explicit tTerminalUtilities(std::unique_ptr<tDevCfgConfiguration> configuration)
        : configuration_(std::move(configuration)) {}

    void expandTerminalName(const tName& name, const tGUID& device, tName& fullName,
                            tStatus2& status) override {
        // Comes before the early return so that a full name with an unknown device is reported
        // too, although its text is then copied as it stands.
        const tParts parts = splitKnown(name, device, status);
        if (name.empty() || name.str().starts_with(u'/')) {
            tryAllocate(&status.code, [&] { fullName = name; });
            return;
        }
        const tName deviceName = getDevices().getDeviceIdentifier(parts.device, status);
        // The new string is complete before it is assigned, because the local name may view the
        // very string that fullName replaces.
        tryAllocate(&status.code,
                    [&] { fullName = u'/' + deviceName.str() + u'/' + std::u16string(parts.localName); });
    }

    u32 namesSameTerminal(const tName& first, const tName& second, const tGUID& device,
                          tStatus2& status) override {
        const std::optional<tParts> one = split(first, device, status), other = split(second, device, status);
        // Testing one local name for emptiness is enough: the comparison then rules out an empty
        // second one.
        return status.code >= 0 && one && other && !one->localName.empty() && one->device == other->device &&
               nKvTaskS100::compareIgnoreCase(one->localName, other->localName) == 0;
    }

    void parseTerminalName(const tName& name, const tGUID& defaultDevice, tGUID& device,
                           std::string& localName, tStatus2& status) override {
        constexpr char16_t kLastASCII = 0x7F;
        const tParts parts = splitKnown(name, defaultDevice, status);
        tryAllocate(&status.code, [&] {
            localName.clear();
            // This goes by UTF-16 units, so a character stored as a surrogate pair gives two
            // question marks.
            for (const char16_t unit : parts.localName)
                localName += unit <= kLastASCII ? static_cast<char>(unit) : '?';
            device = parts.device;
        });
    }

  private:
    struct tParts {
        tGUID device;
        std::u16string_view localName;
    };

    nKvDevCfg100::tDeviceConfiguration& getDevices() { return configuration_->getDeviceConfiguration(); }

    // Nothing for a name that must begin with a device and does not.
    std::optional<tParts> split(const tName& name, const tGUID& defaultDevice, tStatus2& status) {
        const bool isFull = name.str().starts_with(u'/');
        const std::u16string_view text = std::u16string_view(name.str()).substr(isFull ? 1 : 0);
        if (const std::size_t slash = text.find(u'/'); slash != text.npos) {
            // A miss stays out of the caller's status. In "ai/StartTrigger", "ai" is looked up
            // first; if no device has that name, the whole text belongs to the default device.
            tStatus2 lookUp;
            const tGUID device = getDevices().getDeviceGuidByDeviceIdentifier(text.substr(0, slash), lookUp);
            if (lookUp.code >= 0)
                return tParts{device, text.substr(slash + 1)};
            // Any other failure of the look-up is passed on, which is why namesSameTerminal tests
            // the status as well as the parts.
            if (lookUp.code != kStatusNotInStore)
                status.mergeStatus(lookUp);
        }
        return isFull ? std::nullopt : std::optional(tParts{defaultDevice, text});
    }

    tParts splitKnown(const tName& name, const tGUID& defaultDevice, tStatus2& status) {
        const std::optional<tParts> parts = split(name, defaultDevice, status);
        if (!parts)
            nKvRoute210::raiseAboutTerminals(status, kStatusNoSuchTerminal, defaultDevice, {name.str()});
        // Empty parts let the callers go on without a test of their own; the error is in the
        // status.
        return parts.value_or(tParts());
    }

    const std::unique_ptr<tDevCfgConfiguration> configuration_;
};

}  // namespace

std::unique_ptr<iTerminalUtilities> tTerminalUtilitiesFactory::createTerminalUtilities(
    u32 hostKind, const std::u16string& hostName, tStatus2& status) {
    // For host kind 0 the given name is ignored.
    auto configuration = tDevCfgConfiguration::initialize(hostKind == 0 ? u"" : hostName, 0, status);
    return tryMake<tTerminalUtilities>(&status.code, std::move(configuration));
}

std::unique_ptr<iTerminalUtilities> tTerminalUtilitiesFactory::createTerminalUtilities(
    iPrimitiveSettingsManager& task, tStatus2& status) {
    std::u16string hostName;
    tryAllocate(&status.code, [&] { task.getHostName(hostName); });
    return createTerminalUtilities(task.getHostKind(), hostName, status);
}

}  // namespace nKvRoute220
