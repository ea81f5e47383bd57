/*
 * Ties static digital tasks to the records of the board they run on. The device expert makes the
 * capabilities and the settings builder; both the expert and the builder later cast the
 * capabilities back to their derived class to reach the descriptor that initialize found by
 * product ID. From it come each port's supervisor name and, at compile, the check that output
 * lines can drive.
 */
#include "kvvarox/dio/staticExperts.h"

#include <algorithm>

#include "kvvarorlp/boards/channels.h"

namespace nSylX100 {

// ---- Capabilities

void tVaroDigDeviceCapabilities::initialize(IkelmObjectEZPtr device, tStatus2& status) {
    tDigDeviceCapabilities::initialize(device, status);
    // The product ID is read only after the base has succeeded. Otherwise board_ is left as it
    // was, null on a new object, and getBoardDescriptor reports that.
    if (status.code >= 0)
        board_ = nSylRLP100::findBoardDescriptor(device.getU32Property(nKelm100::kProductID, status), status);
}

const nSylRLP100::tBoardDescriptor* tVaroDigDeviceCapabilities::getBoardDescriptor(tStatus2& status) const {
    if (board_ == nullptr)
        raise(status, kStatusObjectMissing);
    // A known board is still withheld when the status came in failing, so callers can take null
    // alone as the sign to stop.
    return status.code >= 0 ? board_ : nullptr;
}

const nSylRLP100::tDigitalPort* tVaroDigDeviceCapabilities::findPort(u32 port, tStatus2& status) const {
    // The descriptor is tested first because the port count is read through board_. Ports count
    // from 0, so a record with 3 ports accepts 0 to 2 and refuses 3.
    if (getBoardDescriptor(status) != nullptr && port >= board_->dioRecord->ports.size())
        raise(status, kStatusInconsistent);
    return status.code >= 0 ? &board_->dioRecord->ports[port] : nullptr;
}

std::string tVaroDigDeviceCapabilities::getPortSupervisorName(u32 port, tStatus2& status) const {
    const nSylRLP100::tDigitalPort* const record = findPort(port, status);
    std::string name;
    tryAllocate(&status.code, [&] { name = record->supervisorName; });
    return name;
}

const nSylRLP100::tPhysicalChannelEntry* tVaroDigDeviceCapabilities::findPhysicalChannelRecord(
    u32 port, u32 line, tStatus2& status) const {
    if (getBoardDescriptor(status) == nullptr)
        return nullptr;
    for (const nSylRLP100::tPhysicalChannelEntry& entry : board_->routingRecord->digitalChannels)
        if (entry.isLine && std::cmp_equal(entry.keyA, port) && std::cmp_equal(entry.keyB, line))
            return &entry;
    return nullptr;
}

// ---- Settings

std::string tVaroDigSettingsBuilder::_populateIDAndAdditionalSettings(nKvDigR110::tImmedDigSettings& settings,
                                                                      const tSubdeviceNode& subdevice,
                                                                      const tGUID& device,
                                                                      std::string_view resourceName,
                                                                      tStatus2& status) {
    tImmedDigSettingsBuilder::_populateIDAndAdditionalSettings(settings, subdevice, device, resourceName,
                                                               status);
    const auto* const board = castPart<tVaroDigDeviceCapabilities>(*capabilities, status);
    return board != nullptr ? board->getPortSupervisorName(subdevice.getNumber(), status) : "";
}

// ---- Experts

void tVaroDigDeviceExpert::compile(tStatus2& status) {
    tDigDeviceExpert::compile(status);
    _verifyLines(status);
}

std::unique_ptr<tDigDeviceCapabilities> tVaroDigDeviceExpert::_createDeviceCapabilities(tStatus2& status) {
    // The derived class matters: castPart in the builder and in _verifyLines raises
    // kStatusWrongClass for plain base capabilities.
    return tryMake<tVaroDigDeviceCapabilities>(&status.code);
}

std::unique_ptr<nKvDigX100::tImmedDigSettingsBuilder> tVaroDigDeviceExpert::_createImmedSettingsBuilder(
    tStatus2& status) {
    return tryMake<tVaroDigSettingsBuilder>(&status.code);
}

void tVaroDigDeviceExpert::_verifyLines(tStatus2& status) {
    constexpr u32 kOutputUsage = nSylRLP100::nBoards::kLineOutput[0];
    if (status.code < 0 || channelGroup->isOutput() == 0)
        return;
    const auto* const board = castPart<tVaroDigDeviceCapabilities>(*capabilities, status);
    if (board == nullptr)
        return;
    for (const auto& port : *lineTree) {
        for (const u32 line : port->getLineNumbers()) {
            const auto* const record = board->findPhysicalChannelRecord(port->getNumber(), line, status);
            // A line without a record passes unchecked. The first recorded line whose usages lack
            // output ends the search, so one line is reported even if several cannot drive.
            if (record != nullptr && std::ranges::count(record->usageTypes, kOutputUsage) == 0)
                return raise(
                    status, kStatusLineCannotDrive,
                    tReport().device(board->getDeviceGUID()).add(kItemPhysicalChannel, record->name));
        }
    }
}

// Makes 0 both the default and the only value in the range, so a request to tristate falls outside
// it. The constants are static so that the address given to attachRange stays valid after the
// return.
void tNonTristatingDigChannelExpert::_setTristateDefaultAndRange(tAttribute<u32>& tristate,
                                                                 tStatus2& status) {
    static constexpr u32 kDriving = 0;
    static constexpr nKvExpert200::tDiscreteRangeFlyweight<u32> kOnlyDriving{&kDriving, 1};
    tristate.setDefault(kDriving, status);
    tristate.attachRange(&kOnlyDriving, status);
}

std::unique_ptr<tDigChannelExpert> tNonTristatingDigDeviceExpert::_createChannelExpert(tStatus2& status) {
    return nKvBroker100::createByName<tDigChannelExpert>("nSylX100::tNonTristatingDigChannelExpert",
                                                         &status.code);
}

}  // namespace nSylX100
