#include "kvvarop/tarsel/tTarselBus.h"

namespace nSylP100 {

using namespace nSylRLP100;
using nTarsel::tTarsel;

namespace {
constexpr u32 kInterruptNumber = 1;

// Nothing that has failed to come up is kept.
template <class Part>
void dropOnError(std::unique_ptr<Part>& part, const tStatus2& status) {
    if (status.code < 0)
        part.reset();
}
}  // namespace

tTarselBus::tTarselBus(iDevice& node, const tBoardDescriptor& descriptor,
                       const nKvBroker100::tGUID& deviceGUID, tStatus2& status, bool createsDispatcher)
    : deviceID_(node.getAttribute(0, &status.code)),
      deviceGUID_(deviceGUID),
      windows_(node, *descriptor.busRecord, status) {
    if (status.code < 0)
        return;
    map_ = std::make_unique<tTarsel>(getBus(), windows_.getWindow(), &status);
    dropOnError(map_, status);
    if (map_ != nullptr && createsDispatcher) {
        dispatcher_ = std::make_unique<tTarselInterruptDispatcher>(*map_, kInterruptNumber, status);
        dropOnError(dispatcher_, status);
    }
}

tTarselBus::~tTarselBus() {
    shutDown();
}

void tTarselBus::shutDown() {
    if (map_ != nullptr)
        map_->reset(nullptr);
    dispatcher_.reset();
    map_.reset();
}

tTarselSylvarBus::tTarselSylvarBus(iDevice& node, const tBoardDescriptor& descriptor,
                                   const nKvBroker100::tGUID& deviceGUID, tStatus2& status)
    : tTarselBus(node, descriptor, deviceGUID, status, false) {
    if (status.code < 0)
        return;
    boardMap_ = std::make_unique<tTarselSylvar>(getBus(), getWindows().getWindow(), &status);
    dropOnError(boardMap_, status);
    if (boardMap_ != nullptr) {
        dispatcher_ = std::make_unique<tTarselSylvarInterruptDispatcher>(*getMap(), *boardMap_,
                                                                         kInterruptNumber, status);
        dropOnError(dispatcher_, status);
    }
}

tTarselSylvarBus::~tTarselSylvarBus() {
    if (boardMap_ != nullptr)
        boardMap_->reset(nullptr);
    shutDown();
}

}  // namespace nSylP100
