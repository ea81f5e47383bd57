/*
 * Makes an older board's device, digital lines and routables, offers them as resource pools, and
 * registers the routables with the registrar that the descriptor names. createBoard fills board_
 * in the order of its members, because the later ones reach into the device. The tables pair a
 * resource's name with the function that makes its pool. The pools get bare pointers and
 * references into board_, so they must not be used after destroyBoard.
 */
#include "kvdigrp/digitalResources.h"
#include "kvqrtrp/tQRTFrequencyOutput.h"
#include "kvvaror/driver/cdioResources.h"
#include "kvvaror/driver/commonResources.h"
#include "kvvaror/driver/tDriver.h"
#include "kvvaror/routables/qrtRoutables.h"
#include "kvvaror/routables/tRoutableRegistrar.h"

// An older board's objects and pools, from their making to their end.
namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRt100::iResourcePool;

namespace {

using tQRTObjects = tDriver::tBoard;

// kPart is a pointer to a member of the calibration subsystem, so one template serves both
// reference voltage controllers. The pool gets the bare pointer, and the device stays the owner.
template <auto kPart>
std::unique_ptr<iResourcePool> poolCalibration(tQRTObjects& board, u32, tStatus2& status) {
    return makePool((*board.device->calibration.*kPart).get(), status);
}

// The name is a template argument because a row holds a plain function pointer, which can't carry
// data. Both counters thus get a function of their own from this one body, and share the chip, the
// DMA tap and the dispatcher.
template <const char* const& kName>
std::unique_ptr<iResourcePool> poolQRTCounter(tQRTObjects& board, u32, tStatus2& status) {
    const nSylP100::tSylvarDevice& device = *board.device;
    return nKvQrtR100::tQRTCounterResource::createQRTCounterResource(
        *device.maps->chip, *device.counterDMATap, *device.maps->chipDispatcher, kName, status);
}

std::unique_ptr<iResourcePool> poolQRTFrequencyOutput(tQRTObjects& board, u32, tStatus2& status) {
    return nKvQrtR100::createQRTFREQOUTResource(*board.device->maps->chip, status);
}

// Selects the timing controller by a pointer to member, as poolCalibration does, but from the
// board's lines, which createBoard must have filled before.
template <auto kController>
std::unique_ptr<iResourcePool> poolQRTChassis(tQRTObjects& board, u32, tStatus2& status) {
    return makePool((board.lines.*kController).get(), status);
}

std::unique_ptr<iResourcePool> poolQRTLines(tQRTObjects& board, u32, tStatus2& status) {
    return tryMake<nKvDigR110::tCNDXImmedDigResource>(&status.code, board.lines.immedDigPrim.get(),
                                                      board.device->maps->deviceGUID, status);
}

using nKvDigR100::kHWTimingControllerName, nKvDigR100::kSWTimingControllerName, nKvDigR100::kImmedDigPrimName;
using nKvQrtR100::kQRTCounter0Name, nKvQrtR100::kQRTCounter1Name, nKvQrtR100::kQRTFREQOUTName;
using nKvQrtR100::tDIOPrimitives;
using nSylP100::tCalSubsystem;

using tQRTAnalog = tAnalogRows<tQRTObjects>;

// clang-format off
constexpr tResourceRow<tQRTObjects> kQRTAnalogResources[] = {
    tQRTAnalog::kFrontEnd, tQRTAnalog::kEngine, tQRTAnalog::kConverter, tQRTAnalog::kFIFO,
    tQRTAnalog::kImmediateTap, tQRTAnalog::kSinglePointTap, tQRTAnalog::kInterruptTap,
    tQRTAnalog::kSubsystem, tQRTAnalog::kDMATap, tQRTAnalog::kTrigger, tQRTAnalog::kSampleClockWait,
    tQRTAnalog::kDACs, tQRTAnalog::kOutputTiming,
};

// A row gives the name, a number, the function that tells how many pools there are, and the
// function that makes one. The two timing controllers carry the number 1, the other rows 0.
constexpr tResourceRow<tQRTObjects> kQRTResources[] = {
    {kQRTCounter0Name,         0, one, poolQRTCounter<kQRTCounter0Name>},
    {kQRTCounter1Name,         0, one, poolQRTCounter<kQRTCounter1Name>},
    {kQRTFREQOUTName,          0, one, poolQRTFrequencyOutput},
    {kHWTimingControllerName,  1, one, poolQRTChassis<&tDIOPrimitives::hwTimingController>},
    {kSWTimingControllerName,  1, one, poolQRTChassis<&tDIOPrimitives::swTimingController>},
    {kImmedDigPrimName,        0, one, poolQRTLines},
    {"AIRefVoltageController", 0, one, poolCalibration<&tCalSubsystem::aiController>},
    {"AORefVoltageController", 0, one, poolCalibration<&tCalSubsystem::aoController>},
};
// clang-format on

void createQRTRoutables(tQRTObjects& board, tStatus2& status) {
    // Reads the device and its maps without a check, so it may run only after the device has been
    // made.
    const nSylP100::tSylvarDevice& device = *board.device;
    const nSylP100::tSylvarRegisterMaps& maps = *device.maps;
    if (device.descriptor->variantTag == nSylRLP100::tVariantTag::kLeg)
        board.chipRoutable = tryMake<tRoutableQRTWrapperForSyLegacy>(&status.code, *maps.board, *maps.chip);
    else
        board.chipRoutable = tryMake<nKvQrtR100::tRoutableQRT>(&status.code, *maps.chip);
    createEngineRoutables(board, status);
    // A dummy stands in on a board without this map, so registerRoutables has an object to pass on
    // in both cases, unless making it failed.
    if (maps.cdio != nullptr)
        board.cdioRoutable = tryMake<tRoutableQRTCDIO>(&status.code, *maps.cdio);
    else
        board.cdioRoutable = tryMake<tDummyRoutable>(&status.code);
}

}  // namespace

// After an error board_ may stay behind partly filled: the early return below keeps it, and
// destroyBoard removes it.
void tDriver::createBoard(tStatus2& status) {
    if (descriptor_ == nullptr)
        return raise(status, kStatusObjectMissing);
    board_ = tryMake<tBoard>(&status.code);
    if (board_ == nullptr)
        return;
    board_->device = tryMake<nSylP100::tSylvarDevice>(&status.code, *node_, *descriptor_, deviceGUID_,
                                                      wasCreatedBefore_, memory_, deviceInfo_, status);
    // The steps below go through the device's maps and can't run without it.
    if (status.code < 0)
        return;
    // Set only once a device has been made. The first device gets false, and so does the next try
    // if that one fails; after a success later devices get true. destroyBoard leaves the flag
    // alone for this reason.
    wasCreatedBefore_ = true;
    board_->lines = nKvQrtR100::createDIOPrimitives(*board_->device->maps->chip, status);
    createQRTRoutables(*board_, status);
    createPools(kQRTAnalogResources, *board_, status);
    createPools(kCDIOResources<tBoard>, *board_, status);
    createPools(kQRTResources, *board_, status);
    createPools(kCalibrationResources<tBoard>, *board_, status);
}

void tDriver::destroyBoard() {
    // Members go in reverse order: first the lines, then the routables, and the device last, since
    // the others use it.
    board_.reset();
    // Without a kept failure, isRegistered can become true again as soon as there is a new board.
    loadFailure_.reset();
}

void tDriver::registerRoutables(tStatus2& status) {
    // Needs descriptor_ to be set, since it gives both the registrar's class name and the terminal
    // sets.
    auto registrar = nKvBroker100::createByName<iRoutableRegistrar>(descriptor_->registrarName, &status.code);
    if (registrar == nullptr)
        return;
    tQRTRoutables routables;
    if (board_ != nullptr)  // after some failed starts there is no board
        routables = {.cdio = board_->cdioRoutable.get(),
                     .chip = board_->chipRoutable.get(),
                     .ai = board_->aiRoutable.get(),
                     .ao = board_->aoRoutable.get()};
    using namespace nTopographies;
    // The list has seven places on each board. A part that the descriptor lacks changes what its
    // place holds, but doesn't move the others.
    const std::string_view terminalSets[] = {kSetAI,
                                             descriptor_->aoRecord != nullptr ? kSetAO : "",
                                             kSetCounter0,
                                             kSetCounter1,
                                             descriptor_->routingRecord->hasTriggerBus ? kSetTriggerBus : "",
                                             descriptor_->aiRecord->analogTrigger != nullptr ? kSetATC : "",
                                             descriptor_->cdioRecord != nullptr ? kSetCDIO : ""};
    registrar->registerRoutables(deviceGUID_, *node_, routables, terminalSets, status);
    // The registrar is kept even if registering has put an error in the status.
    registrar_ = std::move(registrar);
}

}  // namespace nSylR100
