/*
 * Finds the board's descriptor by the product ID read from the node, then makes the primitives
 * that this board has. The bus comes first because the others are built on it or its register map.
 * Once the bus exists, an error no longer ends the constructor; a step that dereferences another
 * new primitive checks the status itself.
 */
#include "kvvarop/devices/tTarselSylvarDevice.h"

#include "kvvarorlp/boards/counterDevices.h"

namespace nSylP100 {

using namespace nSylRLP100::nTarsel;
using nKvDiag100::tStatus2;

namespace {
constexpr u32 kProductIDAttribute = 2;
}

tTarselSylvarDevice::tTarselSylvarDevice(iDevice& node, const nKvBroker100::tGUID& deviceGUID,
                                         const tDeviceInfo& info, tStatus2& status)
    : descriptor(
          nSylRLP100::findBoardDescriptor(node.getAttribute(kProductIDAttribute, &status.code), status)) {
    // A board whose descriptor has a qrtRecord is refused here, before anything is made for it.
    if (descriptor != nullptr && descriptor->qrtRecord != nullptr)
        raise(status, kStatusProductNotSupported);
    if (status.code < 0)
        return;
    bus = tryMake<tTarselSylvarBus>(&status.code, node, *descriptor, deviceGUID, status);
    if (status.code < 0)
        return;
    calibration =
        tryMake<tTarselSylvarCalSubsystem>(&status.code, *descriptor, *bus, info.simulated != 0, status);
    ai = tryMake<tTarselSylvarAISubsystem>(&status.code, *descriptor, *bus, status);
    bus->getMap()->setField(kBoardClockEnable1, 1, &status);
    bus->getMap()->writeField(kBoardClockEnable2, 1, &status);
    if (descriptor->aoRecord != nullptr)
        ao = tryMake<tTarselAORefactorSubsystem>(&status.code, *descriptor, *bus, status);
    // The lookup reports to a status of its own, so a product without a counter descriptor just
    // gets no frequency output, and construction goes on without an error.
    if (tStatus2 miss; nSylRLP100::findCounterDeviceDescriptor(descriptor->productID, miss) != nullptr)
        frequencyOutput = tryMake<tTarselFREQOUTPrimitive>(&status.code, *bus->getMap(), info, status);
    if (descriptor->cdioRecord != nullptr)
        cdio = tryMake<tTarselCDIOSubsystem>(&status.code, *descriptor->cdioRecord, *bus, info, status);
    dio = tryMake<tTarselSylvarDIOSubsystem>(&status.code, *bus, *descriptor->dioRecord, status);
    // The status must be good because both the redirector and the DIO controllers are
    // dereferenced; either can be missing after an error.
    if (status.code >= 0 && cdio != nullptr)
        cdio->writeRedirector->setTarget(dio->controllers[0].get());
    createLineFilters(status);
    createAnalogTrigger(status);
    if (descriptor->hasPLL)
        pll = tryMake<tTarselPLLPrimitive>(&status.code, *bus->getMap());
}

void tTarselSylvarDevice::createLineFilters(tStatus2& status) {
    const nSylRLP100::tLineFilterRecord& record = *descriptor->lineFilterRecord;
    // If the allocation fails, the vector stays empty and the loop below makes nothing.
    tryAllocate(&status.code, [&] { lineFilters.resize(record.filterCount); });
    for (auto& filter : lineFilters)
        filter = tryMake<tTarselLineFilterPrimitive>(&status.code, *bus->getMap(), record);
}

void tTarselSylvarDevice::createAnalogTrigger(tStatus2& status) {
    const nSylRLP100::tAnalogTriggerRecord* const record = descriptor->aiRecord->analogTrigger;
    if (record == nullptr)
        return;
    lowerThreshold = tryMake<tTarselGeneralPWM>(&status.code, *bus->getMap(), 0);
    upperThreshold = tryMake<tTarselGeneralPWM>(&status.code, *bus->getMap(), 1);
    // Both PWMs are dereferenced here, so an error in making either one leaves the trigger null.
    if (status.code >= 0)
        analogTrigger = tryMake<tTarselSylvarAnalogTriggerPrimitive>(
            &status.code, *upperThreshold, *lowerThreshold, *record, *bus->getMap(), status);
}

}  // namespace nSylP100
