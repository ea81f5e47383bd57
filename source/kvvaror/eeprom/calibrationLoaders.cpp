#include "kvvaror/eeprom/calibrationLoaders.h"

#include "kvvarop/eeprom/tarsel/tTarselSylvarEEPROMContentMap.h"
#include "kvvaror/configurationStore.h"
#include "kvvarorlp/values/textConversion.h"

namespace nSylR100 {

using namespace nSylP100;
using nKvDiag100::tStatus2;

namespace {

std::vector<f32> readTriggerCoefficients(tVaroEEPROMRuntimeManager& eeprom,
                                         const nSylRLP100::tAIRecord& inputs, tStatus2& status) {
    std::vector<f32> coefficients;
    eeprom.openForRead(status);
    for (const nSylRLP100::tScaledRange* const range : inputs.converter->frontEnd->ranges->supportedRanges) {
        for (u32 channel = 0; channel < inputs.channelCount; ++channel) {
            for (const u32 kind : kTriggerKinds) {
                f32 value = 0;
                eeprom.readCoefficient(tEEPROMPath::kDirect, {kind, kTriggerSection, channel, *range},
                                       bytesOf(value), status);
                tryAllocate(&status.code, [&] { coefficients.push_back(value); });
            }
        }
    }
    eeprom.close(status);
    return coefficients;
}

}  // namespace

void tTarselSylvarCalKelmLoader::loadCalibrationData(const nKvBroker100::tGUID& deviceGUID,
                                                     std::string_view hostName,
                                                     tVaroEEPROMRuntimeManager& eeprom, tStatus2& status) {
    const std::u16string host = nSylRLP100::narrowStringToWide(hostName, 0, status);
    const IkelmObjectEZPtr device = openStore(host.c_str(), 0, status).openObject(deviceGUID, status);
    const IkelmObjectEZPtr data = findCalibrationData(device, status);

    eeprom.setArea(kSelfCalibrationArea, status);
    const u32 descriptorSize = eeprom.getLayoutDescriptorSize(status);
    const tEEPROMPlace area = eeprom.getAreaBounds(kSelfCalibrationArea, status);
    std::vector<u8> bytes;
    if (!tryAllocate(&status.code, [&] {
            bytes.resize(descriptorSize);
            bytes.insert(bytes.end(), area.size, 0);
        }))
        return;
    eeprom.readLayoutDescriptor(std::span(bytes).first(descriptorSize), status);
    constexpr u32 kSkipped = tTarselSylvarEEPROMContentMap::kFixedItemsSize;
    if (area.size >= kSkipped)
        eeprom.readFloats(bytes.data() + descriptorSize + kSkipped, area.address + kSkipped,
                          (area.size - kSkipped) / sizeof(f32), status);

    data.writeBytes(static_cast<u32>(bytes.size()), bytes.data(), status);
    device.commitChanges(0, status);
}

void loadCalibrationConstants(nKvRt120::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                              u32 aiMemory, u32 aoMemory, bool isSimulated, tStatus2& status) {
    const IkelmObjectEZPtr device = openStore(nullptr, 0, status).openObject(proxy.getDeviceGUID(), status);
    device.setU32Property(nKelm100::kAIMemoryBytes, aiMemory, status);
    if (descriptor.aoRecord != nullptr)
        device.setU32Property(nKelm100::kAOMemoryBytes, aoMemory, status);

    if (!descriptor.calRecord->analogTriggerRetrieverName.empty() && !isSimulated) {
        std::vector<f32> coefficients;
        withEEPROMWhenFree(proxy, descriptor, status, [&](tVaroEEPROMRuntimeManager& eeprom) {
            coefficients = readTriggerCoefficients(eeprom, *descriptor.aiRecord, status);
        });
        findCalibrationData(device, status)
            .writeBytes(static_cast<u32>(coefficients.size() * sizeof(f32)), coefficients.data(), status);
    }
    device.commitChanges(0, status);
}

}  // namespace nSylR100
