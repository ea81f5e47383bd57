#include "kvvaror/driver/tDriver.h"

#include <algorithm>

#include "kvvarop/qrt/tFPGADownloader.h"
#include "kvvaror/access/driverControls.h"
#include "kvvaror/pools/tVaro_GUIDIdentifier.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

tDriver::~tDriver() {
    tearDown();
}

void tDriver::initialize(const nKvBroker100::tGUID& deviceGUID, u32 deviceID, tStatus2& status) {
    if (status.code < 0)
        return;
    adopt(deviceGUID, deviceID, status);
    findDevice(status);
    descriptor_ = nSylRLP100::findBoardDescriptor(productID_, status);
    if (descriptor_ != nullptr && descriptor_->qrtRecord == nullptr)
        raise(status, kStatusProductNotSupported);
    if (status.code < 0) {
        descriptor_ = nullptr;
        productID_ = 0;
        return;
    }
    memory_ = getUsualMemorySizes(*descriptor_);
}

std::span<const tBaseDriver::tControl> tDriver::getOwnControls() const {
    using enum tControl::tModes;
    constexpr i32 kNone = tControl::kNone;
    // clang-format off
    static constexpr tControl kControls[] = {
        // code                  modes            in                out
        {kDriverRebuild,         kUnlessReleased, kNone,            kNone,       handleBy<&tDriver::rebuild>},
        {kDriverReserveRouting,  kUnlessReleased, kNone,            sizeof(i32), handleBy<&tDriver::suspendRouting>},
        {kDriverReleaseRouting,  kUnlessReleased, sizeof(i32),      kNone,       handleBy<&tDriver::resumeRouting>},
        {kDriverCreateResources, kUnlessReleased, kNone,            kNone,       handleBy<&tDriver::buildUnlessInUse>},
        {kDriverDownload,        kInEveryMode,    kImageHeaderSize, kNone,       handleBy<&tDriver::download>},
        {kDriverTearDown,        kInEveryMode,    kNone,            kNone,       handleBy<&tDriver::tearDownUnlessInUse>},
        {kDriverStartFailed,     kUnlessReleased, sizeof(i32),      kNone,       handleBy<&tDriver::noteLoadFailure>},
    };
    // clang-format on
    return kControls;
}

// ---- Modes

void tDriver::rebuild(tStatus2& status) {
    if (loadFailure_ != nullptr) {
        loadFailure_->reserve(nullptr, status);
        return;
    }
    checkDevice(status);
    checkImages(status);
    if (status.code < 0)
        return;
    tearDown();
    build(status);
}

void tDriver::buildUnlessInUse(tStatus2& status) {
    checkImages(status);
    tearDownUnlessInUse(status);
    build(status);
}

// A driver that was given no device has nothing to tear down.
void tDriver::checkDevice(tStatus2& status) const {
    if (!deviceGUID_.isValid())
        raise(status, kStatusUnavailable);
}

// A reset or a second start may come while a start still loads FPGA images. It must not build the board when
// the FPGA holds an image that only measures its memory.
void tDriver::checkImages(tStatus2& status) const {
    if (board_ == nullptr && std::ranges::count(isMeasuring_, true) != 0)
        raise(status, kStatusNotInThisMode);
}

// Reserves the device first, which fails while a task uses it. This reservation ends with the resources.
// After a failed start nobody can hold any.
void tDriver::tearDownUnlessInUse(tStatus2& status) {
    checkDevice(status);
    if (poolRoot_ != nullptr && loadFailure_ == nullptr)
        poolRoot_->reserveResource(nKvRt100::tGUIDIdentifier(deviceGUID_), nullptr, status);
    if (status.code >= 0)
        tearDown();
}

// The board's terminals are registered even if nothing else comes up. So a task gets past its routes to the
// only pool, which tells it why the start has failed.
void tDriver::noteLoadFailure(const tCall& call, tStatus2& status) {
    const i32 code = call.in->readI32(&status.code);
    if (descriptor_ == nullptr)
        return raise(status, kStatusObjectMissing);
    tearDown();
    runMerged(status, [&](tStatus2& own) { createResources(own); });
    runMerged(status, [&](tStatus2& own) { registerRoutables(own); });
    runMerged(status, [&](tStatus2& own) {
        loadFailure_ = tryMake<tDriverLoadFailureResourcePool>(&own.code, code);
        poolRoot_->addResource(tVaro_GUIDIdentifier(deviceGUID_), loadFailure_.get(), own);
    });
}

// ---- Routing. While it is suspended, the board keeps its master timebase off the trigger bus

void tDriver::suspendRouting(const tCall& call, tStatus2& status) {
    if (board_ == nullptr)
        return raise(status, kStatusNotInThisMode);
    if (registrar_ == nullptr)
        return raise(status, kStatusObjectMissing);
    registrar_->reserveRouting(deviceGUID_, status);
    if (status.code < 0)
        return;
    nKvQrt200::tMemMappedQRT& chip = *board_->device->maps->chip;
    const nKvChip100::tGroupGuard routing(chip, nKvQrt200::kRoutingGroup, &status);
    const bool wasDriving = chip.getField(nKvQrt200::kDrivesMasterTimebase, &status) != 0;
    if (wasDriving)
        chip.writeField(nKvQrt200::kDrivesMasterTimebase, 0, &status);
    call.out->writeI32(wasDriving, &status.code);
}

void tDriver::resumeRouting(const tCall& call, tStatus2& status) {
    if (board_ == nullptr || registrar_ == nullptr)
        return raise(status, kStatusObjectMissing);
    nKvQrt200::tMemMappedQRT& chip = *board_->device->maps->chip;
    {
        const nKvChip100::tGroupGuard routing(chip, nKvQrt200::kRoutingGroup, &status);
        chip.writeField(nKvQrt200::kDrivesMasterTimebase, call.in->readI32(&status.code) != 0, &status,
                        nKvChip100::kForced);
    }
    registrar_->releaseRouting(deviceGUID_, status);
}

// ---- FPGA images

void tDriver::download(const tCall& call, tStatus2& status) {
    const i32 kind = call.in->readI32(&status.code);
    const u32 length = call.in->readU32(&status.code);
    if (descriptor_ == nullptr)
        return raise(status, kStatusObjectMissing);
    if (call.in->getSize() - kImageHeaderSize < length)
        return raise(status, kStatusInconsistent);
    if (kind < kFirstFPGAImage || kind > kAOMemoryDetectImage)
        return;
    // A download resets the board's registers, so it is refused while tasks may use them.
    if (isRegistered())
        return raise(status, kStatusNotInThisMode);
    const bool answers = call.out != nullptr && (kind == kAIMainImage || kind == kAOMemoryDetectImage);
    if (answers)
        checkBlock(call.out, sizeof(u32), status);

    const std::span<const u8> image(call.in->getBufferPtr() + kImageHeaderSize, length);
    if (kind == kFirstFPGAImage)
        return downloadFirst(image, status);
    const bool isInput = kind == kAIMainImage || kind == kAIMemoryDetectImage;
    const nSylRLP100::tFPGAWindow* const window = isInput ? descriptor_->aiRecord->fifo->inputWindow
                                                  : descriptor_->aoRecord != nullptr
                                                      ? descriptor_->aoRecord->outputWindow
                                                      : nullptr;
    downloadSecond(window, image, status);
    if (status.code < 0)
        return;
    const bool isMeasuring = kind == kAIMemoryDetectImage || kind == kAOMemoryDetectImage;
    isMeasuring_[isInput] = isMeasuring;

    u32& memorySize = isInput ? memory_.ai : memory_.ao;
    u32 found = memorySize;
    if (isMeasuring)
        found = nSylP100::detectFPGAMemory(deviceID_, *window, status);
    else if (kind == kAIMainImage && window->memoryDetectImageName.empty())
        found = nSylP100::awaitReportedMemory(deviceID_, status);
    if (status.code >= 0)
        memorySize = found;
    if (answers)
        call.out->writeU32(memorySize, &status.code);
}

void tDriver::downloadFirst(std::span<const u8> image, tStatus2& status) {
    if (descriptor_->fpgaRecord == nullptr)
        return raise(status, kStatusObjectMissing);
    nSylP100::tSylvarFPGADownloader(*node_, *descriptor_->fpgaRecord, status).download(image, status);
}

void tDriver::downloadSecond(const nSylRLP100::tFPGAWindow* window, std::span<const u8> image,
                             tStatus2& status) {
    if (window == nullptr)
        return raise(status, kStatusObjectMissing);
    nSylP100::tSylvarPellumDownloader(*node_, *window->image, window->programMode, status)
        .download(image, status);
}

}  // namespace nSylR100
