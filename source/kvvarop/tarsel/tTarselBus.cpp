/*
 * Brings up the register maps and the interrupt dispatcher over a device's windows, and takes them
 * down in the reverse order. Each part is built only if those before it have succeeded. The Sylvar
 * variant has the base class leave the dispatcher out, because its own dispatcher also needs the
 * board map, which comes later.
 */
#include "kvvarop/tarsel/tTarselBus.h"

#include "kvhostp/hostMemory.h"

namespace nSylP100 {

using namespace nSylRLP100;
using nTarsel::tTarsel;

namespace {
constexpr u32 kInterruptNumber = 1, kDeviceIDAttribute = 0;

// Answers null for a part that has failed to come up.
template <class Part, class... Arguments>
std::unique_ptr<Part> bringUp(tStatus2& status, Arguments&&... arguments) {
    std::unique_ptr<Part> part = tryMake<Part>(&status.code, std::forward<Arguments>(arguments)...);
    // A part can exist and still have reported an error. It is deleted here, so a pointer that is
    // not null means a part that came up.
    return status.code >= 0 ? std::move(part) : nullptr;
}
}  // namespace

tTarselBus::tTarselBus(iDevice& node, const tBoardDescriptor& descriptor,
                       const nKvBroker100::tGUID& deviceGUID, tStatus2& status, bool createsDispatcher)
    : deviceID_(node.getAttribute(kDeviceIDAttribute, &status.code)),
      deviceGUID_(deviceGUID),
      windows_(node, *descriptor.busRecord, status) {
    if (status.code < 0)
        return;
    map_ = bringUp<tTarsel>(status, getBus(), windows_.getWindow(), &status);
    if (map_ != nullptr && createsDispatcher)
        dispatcher_ = bringUp<tTarselInterruptDispatcher>(status, *map_, kInterruptNumber, status);
}

tTarselBus::~tTarselBus() {
    shutDown();
}

void tTarselBus::shutDown() {
    if (map_ != nullptr)
        map_->reset(nullptr);
    // The dispatcher holds the map by reference, so it goes first. A second call finds both
    // pointers null and does nothing.
    dispatcher_.reset();
    map_.reset();
}

tTarselSylvarBus::tTarselSylvarBus(iDevice& node, const tBoardDescriptor& descriptor,
                                   const nKvBroker100::tGUID& deviceGUID, tStatus2& status)
    : tTarselBus(node, descriptor, deviceGUID, status, kWithoutDispatcher) {
    if (status.code < 0)
        return;
    boardMap_ = bringUp<tTarselSylvar>(status, getBus(), getWindows().getWindow(), &status);
    if (boardMap_ != nullptr)
        dispatcher_ = bringUp<tTarselSylvarInterruptDispatcher>(status, *getMap(), *boardMap_,
                                                                kInterruptNumber, status);
}

tTarselSylvarBus::~tTarselSylvarBus() {
    if (boardMap_ != nullptr)
        boardMap_->reset(nullptr);
    // Called here and not left to the base class, whose destructor runs when boardMap_ is already
    // gone, while the dispatcher was built on it.
    shutDown();
}

}  // namespace nSylP100
