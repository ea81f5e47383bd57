#include "kvvaror/driver/tBaseDriver.h"

#include <algorithm>

#include "kvhostp/iDeviceTree.h"
#include "kvvaror/access/driverControls.h"
#include "kvvaror/pools/tPool.h"

namespace nSylR100 {

using nKvBufD100::tDeviceRegistrar;
using nKvDiag100::runDropped;
using nKvDiag100::tStatus2;
using nKvRt100::iControlParameterBlock;
using nKvRt100::tGUIDIdentifier;

// ---- The board, from its making to its end

void tBaseDriver::adopt(const nKvBroker100::tGUID& deviceGUID, u32 deviceID, tStatus2& status) {
    tearDown();
    deviceGUID_ = deviceGUID;
    deviceID_ = deviceID;
    poolRoot_ = nKvRt100::tResourcePool::instance(status);
}

void tBaseDriver::build(tStatus2& status) {
    findDevice(status);
    createResources(status);
    registerResources(status);
}

void tBaseDriver::findDevice(tStatus2& status) {
    constexpr u32 kProductID = 2, kBusTag = 1, kKindTag = 2;
    if (status.code < 0)
        return;
    iDeviceTree* const tree = iDeviceTree::getDeviceTree();
    node_ = tree != nullptr ? tree->findNode(deviceID_, &status.code) : nullptr;
    if (node_ == nullptr)
        return raise(status, kStatusNoSuchDevice);
    productID_ = node_->getAttribute(kProductID, &status.code);
    deviceInfo_ = {.simulated = node_->getTag(kKindTag, &status.code) == kTagSimulated,
                   .busTag = node_->getTag(kBusTag, &status.code)};
}

// If a part of the board cannot be created, the parts that exist are destroyed at once.
void tBaseDriver::createResources(tStatus2& status) {
    if (status.code < 0)
        return;
    createBoard(status);
    dmaStrategy_ = tryMake<nKvBufD100::tHostDMAReservationStrategy>(&status.code, deviceID_, status);
    if (status.code < 0)
        destroyResources();
}

void tBaseDriver::keepPool(std::string_view name, u32 number, std::unique_ptr<nKvRt100::iResourcePool> pool,
                           tStatus2& status) {
    tryAllocate(&status.code, [&] { pools_.push_back({{deviceGUID_, name, number}, std::move(pool)}); });
}

void tBaseDriver::registerResources(tStatus2& status) {
    if (status.code < 0)
        return;
    tDeviceRegistrar::registerDevice(deviceGUID_, dmaStrategy_.get(), status);
    registerRoutables(status);
    for (const tFiledPool& filed : pools_)
        poolRoot_->addResource(filed.identifier, filed.pool.get(), status);
}

void tBaseDriver::tearDown() {
    releaseResources();
    destroyResources();
    releasedPlaceholder_.reset();
    isReleased_ = false;
}

// Removes the device from the framework first, which ends the tasks that still use it.
void tBaseDriver::releaseResources() {
    if (poolRoot_ == nullptr)
        return;
    runDropped([&](tStatus2& own) { poolRoot_->removeResource(tGUIDIdentifier(deviceGUID_), own); });
    if (registrar_ != nullptr)
        runDropped([&](tStatus2& own) { registrar_->unregisterRoutables(deviceGUID_, own); });
    registrar_.reset();
    runDropped([&](tStatus2& own) { tDeviceRegistrar::unregisterDevice(deviceGUID_, own); });
}

void tBaseDriver::destroyResources() {
    pools_.clear();
    dmaStrategy_.reset();
    destroyBoard();
}

// ---- Controls

// clang-format off
constexpr std::array<tBaseDriver::tControl, 6> tBaseDriver::kCommonControls{{
    // code               modes                   bytes in         bytes out
    {kDriverRelease,      tControl::kInEveryMode, tControl::kNone, tControl::kNone, handleBy<&tBaseDriver::enterReleasedMode>},
    {kDriverReclaim,      tControl::kInEveryMode, tControl::kNone, tControl::kNone, handleBy<&tBaseDriver::leaveReleasedMode>},
    {kDriverGetDeviceID,  tControl::kInEveryMode, tControl::kNone, sizeof(u32),     handleBy<&tBaseDriver::getDeviceID>},
    {kDriverGetProductID, tControl::kInEveryMode, tControl::kNone, sizeof(u32),     handleBy<&tBaseDriver::getProductID>},
    {kDriverGetKind,      tControl::kInEveryMode, tControl::kNone, sizeof(u32),     handleBy<&tBaseDriver::getKind>},
    {kDriverIsSimulated,  tControl::kInEveryMode, tControl::kNone, sizeof(u32),     handleBy<&tBaseDriver::isSimulated>},
}};
// clang-format on

void tBaseDriver::control(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                          tStatus2& status) {
    if (status.code < 0)
        return;
    const tControl* const found = findControl(code);
    if (found == nullptr)
        return raise(status, kStatusNotSupported);
    if (found->modes == tControl::kUnlessReleased && isReleased_)
        return raise(status, kStatusNotInThisMode);
    checkBlock(in, found->inSize, status);
    checkBlock(out, found->outSize, status);
    if (status.code >= 0)
        found->handle(*this, {in, out}, status);
}

const tBaseDriver::tControl* tBaseDriver::findControl(u32 code) const {
    for (const std::span<const tControl> rows :
         {getOwnControls(), std::span<const tControl>(kCommonControls)}) {
        const auto found = std::ranges::find(rows, code, &tControl::code);
        if (found != rows.end())
            return &*found;
    }
    return nullptr;
}

void tBaseDriver::checkBlock(const iControlParameterBlock* block, i32 size, tStatus2& status) {
    if (size == tControl::kNone)
        return;
    if (block == nullptr)
        raise(status, kStatusObjectMissing);
    else if (block->getSize() < static_cast<u32>(size))
        raise(status, kStatusInconsistent);
}

// The reserved placeholder is all that the framework sees of the device while it is released.
void tBaseDriver::enterReleasedMode(tStatus2& status) {
    if (isReleased_)
        return;
    if (!canRelease())
        return raise(status, kStatusObjectMissing);
    const tGUIDIdentifier device(deviceGUID_);
    poolRoot_->reserveResource(device, nullptr, status);
    if (status.code < 0)
        return;
    if (registrar_ != nullptr)
        registrar_->reserveRouting(deviceGUID_, status);
    if (status.code < 0)
        return runDropped([&](tStatus2& own) { poolRoot_->releaseResource(device, nullptr, own); });
    tearDown();
    isReleased_ = true;
    releasedPlaceholder_ = tryMake<tSingularResourcePool<void*>>(&status.code);
    poolRoot_->addResource(nKvRt100::tGeneralIdentifier(deviceGUID_, "", 1), releasedPlaceholder_.get(),
                           status);
    poolRoot_->reserveResource(device, nullptr, status);
}

void tBaseDriver::leaveReleasedMode(tStatus2& status) {
    if (!isReleased_)
        return;
    tearDown();
    build(status);
}

u32 tBaseDriver::getProductID(tStatus2& status) {
    if (productID_ == 0)
        raise(status, kStatusNotInThisMode);
    return productID_;
}

}  // namespace nSylR100
