/*
 * Assembles the parts of a board from its descriptor: the bus, the analog input that works on it,
 * the board clock's enables and, where the descriptor has one, the PLL.
 */
#include "kvvarop/tarsel/tTarselSylvarDevice.h"

namespace nSylP100 {

using namespace nSylRLP100::nTarsel;
using nKvDiag100::tStatus2;

tTarselSylvarDevice::tTarselSylvarDevice(iDevice& node, const nKvBroker100::tGUID& deviceGUID,
                                         tStatus2& status)
    : descriptor(nSylRLP100::findBoardDescriptor(node.getAttribute(2, &status.code), status)) {
    // A product without a descriptor or a failed bus ends the construction early, so the status
    // must be checked before the parts are used.
    if (descriptor == nullptr)
        return;
    bus = tryMake<tTarselSylvarBus>(&status.code, node, *descriptor, deviceGUID, status);
    if (status.code < 0)
        return;
    ai = tryMake<tTarselSylvarAISubsystem>(&status.code, *descriptor, *bus, status);
    bus->getMap()->setField(kBoardClockEnable1, 1, &status);
    bus->getMap()->writeField(kBoardClockEnable2, 1, &status);
    if (descriptor->hasPLL)
        pll = tryMake<tTarselPLLPrimitive>(&status.code, *bus->getMap());
}

}  // namespace nSylP100
