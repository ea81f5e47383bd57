#include "kvvaror/driver/tTarselSylvarDriver.h"

#include <algorithm>

#include "kvvaror/pools/tPool.h"

namespace nSylR100 {

using namespace nSylRLP100;
using nKvRt100::iControlParameterBlock;
using nKvRt100::tGeneralIdentifier;
using nKvRt100::tGUIDIdentifier;

// ---- Life cycle

tTarselSylvarDriver::~tTarselSylvarDriver() {
    tearDown();
}

void tTarselSylvarDriver::initialize(const nKvBroker100::tGUID& deviceGUID, u32 deviceID, tStatus2& status) {
    if (status.code < 0)
        return;
    tearDown();
    childDevices_.reset();
    isReleased_ = isDeviceReserved_ = isRoutingReserved_ = false;
    deviceGUID_ = deviceGUID;
    deviceID_ = deviceID;
    poolRoot_ = nKvRt100::tResourcePool::instance(status);
    build(status);
}

void tTarselSylvarDriver::build(tStatus2& status) {
    findDevice(status);
    createResources(status);
    registerResources(status);
}

void tTarselSylvarDriver::findDevice(tStatus2& status) {
    if (status.code < 0)
        return;
    iDeviceTree* const tree = iDeviceTree::getDeviceTree();
    node_ = tree != nullptr ? tree->findNode(deviceID_, &status.code) : nullptr;
    if (node_ == nullptr)
        return raise(status, kStatusNoSuchDevice);
    productID_ = node_->getAttribute(2, &status.code);
    deviceInfo_ = {.simulated = node_->getTag(2, &status.code) == kTagSimulated,
                   .busTag = node_->getTag(1, &status.code)};
    if (childDevices_ == nullptr)
        childDevices_ = tryMake<tChildDeviceGUIDList>(&status.code, *node_, status);
    if (status.code < 0)
        childDevices_.reset();
}

void tTarselSylvarDriver::tearDown() {
    if (isReleased_)
        return removeReleasedPlaceholder();
    releaseResources();
    destroyPrimitives();
}

// ---- Controls

// The bytes that an answer needs; kNoAnswer: the code needs no block.
struct tTarselSylvarDriver::tControl {
    static constexpr i32 kNoAnswer = -1;

    u32 code;
    i32 answerSize;
    void (*handle)(tTarselSylvarDriver& driver, iControlParameterBlock* out, tStatus2& status);

    template <void (tTarselSylvarDriver::*kAction)(tStatus2&)>
    static void run(tTarselSylvarDriver& driver, iControlParameterBlock*, tStatus2& status) {
        (driver.*kAction)(status);
    }
    template <void (tTarselSylvarDriver::*kAction)(tStatus2&)>
    static void runUnlessReleased(tTarselSylvarDriver& driver, iControlParameterBlock*, tStatus2& status) {
        if (driver.isReleased_)
            raise(status, kStatusNotInThisMode);
        else
            (driver.*kAction)(status);
    }
    template <u32 (tTarselSylvarDriver::*kValue)(tStatus2&)>
    static void answer(tTarselSylvarDriver& driver, iControlParameterBlock* out, tStatus2& status) {
        const u32 value = (driver.*kValue)(status);
        if (status.code >= 0)
            out->writeU32(value, &status.code);
    }
    static void answerChildDevices(tTarselSylvarDriver& driver, iControlParameterBlock* out,
                                   tStatus2& status) {
        driver.writeChildDevices(*out, status);
    }
};

// clang-format off
constexpr std::array<tTarselSylvarDriver::tControl, 13> tTarselSylvarDriver::kControls{{
    { 1, tControl::kNoAnswer, tControl::runUnlessReleased<&tThis::rebuild>},
    { 2, tControl::kNoAnswer, tControl::run<&tThis::enterReleasedMode>},
    { 3, tControl::kNoAnswer, tControl::run<&tThis::leaveReleasedMode>},
    { 5, tControl::kNoAnswer, tControl::runUnlessReleased<&tThis::reserveRouting>},
    { 6, tControl::kNoAnswer, tControl::runUnlessReleased<&tThis::releaseRouting>},
    { 7, 4,                   tControl::answer<&tThis::getDeviceID>},
    {11, 4,                   tControl::answer<&tThis::getProductID>},
    {12, tControl::kNoAnswer, tControl::runUnlessReleased<&tThis::reserveDevice>},
    {13, tControl::kNoAnswer, tControl::runUnlessReleased<&tThis::releaseDevice>},
    {15, 4,                   tControl::answer<&tThis::getKind>},
    {19, 4,                   tControl::answer<&tThis::isSimulated>},
    {35, 4,                   tControl::answer<&tThis::countChildDevices>},
    {36, 0,                   tControl::answerChildDevices},
}};
// clang-format on

void tTarselSylvarDriver::control(u32 code, iControlParameterBlock*, iControlParameterBlock* out,
                                  tStatus2& status) {
    if (status.code < 0)
        return;
    const auto found = std::ranges::find(kControls, code, &tControl::code);
    if (found == kControls.end())
        return raise(status, kStatusNotSupported);
    if (found->answerSize != tControl::kNoAnswer) {
        if (out == nullptr)
            return raise(status, kStatusObjectMissing);
        if (out->getSize() < static_cast<u32>(found->answerSize))
            return raise(status, kStatusInconsistent);
    }
    found->handle(*this, out, status);
}

void tTarselSylvarDriver::rebuild(tStatus2& status) {
    isRoutingReserved_ = false;
    tearDown();
    // Who holds the device keeps it: before there is anything that a task could take.
    if (std::exchange(isDeviceReserved_, false))
        reserveDevice(status);
    build(status);
}

void tTarselSylvarDriver::enterReleasedMode(tStatus2& status) {
    if (isReleased_)
        return;
    if (registrar_ == nullptr)
        return raise(status, kStatusObjectMissing);
    const tGUIDIdentifier device(deviceGUID_);
    poolRoot_->reserveResource(device, nullptr, status);
    if (status.code < 0)
        return;
    registrar_->reserveRouting(deviceGUID_, status);
    if (status.code < 0)
        return runDropped([&](tStatus2& own) { poolRoot_->releaseResource(device, nullptr, own); });
    tearDown();
    isReleased_ = true;
    installReleasedPlaceholder(status);
}

void tTarselSylvarDriver::leaveReleasedMode(tStatus2& status) {
    if (!isReleased_)
        return;
    removeReleasedPlaceholder();
    isReleased_ = isRoutingReserved_ = false;
    build(status);
}

// The reserved placeholder is all that the framework sees of the device while it is released.
void tTarselSylvarDriver::installReleasedPlaceholder(tStatus2& status) {
    releasedPlaceholder_ = tryMake<tSingularResourcePool<void*>>(&status.code);
    poolRoot_->addResource(tGeneralIdentifier(deviceGUID_, "", 1), releasedPlaceholder_.get(), status);
    poolRoot_->reserveResource(tGUIDIdentifier(deviceGUID_), nullptr, status);
}

void tTarselSylvarDriver::removeReleasedPlaceholder() {
    runDropped([&](tStatus2& own) { poolRoot_->removeResource(tGUIDIdentifier(deviceGUID_), own); });
    releasedPlaceholder_.reset();
}

void tTarselSylvarDriver::reserveRouting(tStatus2& status) {
    if (board_ == nullptr)
        return raise(status, kStatusNotInThisMode);
    if (isRoutingReserved_)
        return;
    if (registrar_ == nullptr)
        return raise(status, kStatusObjectMissing);
    registrar_->reserveRouting(deviceGUID_, status);
    isRoutingReserved_ = status.code >= 0;
}

void tTarselSylvarDriver::releaseRouting(tStatus2& status) {
    if (!isRoutingReserved_)
        return;
    if (registrar_ == nullptr)
        return raise(status, kStatusObjectMissing);
    registrar_->releaseRouting(deviceGUID_, status);
    isRoutingReserved_ = status.code < 0;
}

void tTarselSylvarDriver::reserveDevice(tStatus2& status) {
    if (isDeviceReserved_)
        return;
    if (poolRoot_ == nullptr)
        return raise(status, kStatusObjectMissing);
    poolRoot_->reserveResource(tGUIDIdentifier(deviceGUID_), nullptr, status);
    isDeviceReserved_ = status.code >= 0;
}

void tTarselSylvarDriver::releaseDevice(tStatus2& status) {
    if (!isDeviceReserved_)
        return;
    runMerged(status,
              [&](tStatus2& own) { poolRoot_->releaseResource(tGUIDIdentifier(deviceGUID_), nullptr, own); });
    isDeviceReserved_ = status.code < 0;
}

u32 tTarselSylvarDriver::getProductID(tStatus2& status) {
    if (productID_ == 0)
        raise(status, kStatusNotInThisMode);
    return productID_;
}

u32 tTarselSylvarDriver::countChildDevices(tStatus2& status) {
    return childDevices_ != nullptr ? childDevices_->snapshot(status) : 0;
}

void tTarselSylvarDriver::writeChildDevices(iControlParameterBlock& out, tStatus2& status) {
    nKvBroker100::tBufferObjectWriter writer({out.getBufferPtr(), out.getSize()});
    if (childDevices_ != nullptr)
        childDevices_->writeGUIDs(writer, status);
}

}  // namespace nSylR100
