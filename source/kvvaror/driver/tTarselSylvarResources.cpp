/*
 * Makes a newer board's device, counters, routables and digital resources, offers them as pools,
 * and registers the routables. createBoard makes the device first, since the rest is built on its
 * bus and parts. Counters and frequency output come together or not at all, which the rows of the
 * table rely on. registerRoutables treats a simulated board differently: it gets no routes, but
 * its analog input engine is set up here.
 */
#include "kvvaror/driver/commonResources.h"
#include "kvvaror/driver/tTarselSylvarDriver.h"

// The board's objects and pools, from their making to their end.
namespace nSylR100 {

using namespace nSylP100;
using namespace nSylRLP100;

namespace {

using tTarselBoard = tTarselSylvarDriver::tBoard;
using tEngine = tBaseAITimingControllerPrimitive;

// Gives a row's pool count: withCounters<2> returns 2 on a board with counters and 0 on one
// without, so the makers below can use the counters unchecked.
template <u32 kCount>
u32 withCounters(const tTarselBoard& board) {
    return board.counters != nullptr ? kCount : 0;
}

// The counters' pools share one container with its use count, registers, dispatcher and DMA tap.
// Only the number tells them apart.
std::unique_ptr<nKvRt100::iResourcePool> poolCounter(tTarselBoard& board, u32 number, tStatus2& status) {
    tTarselVCTCompositeContainer& pair = *board.counters;
    return tryMake<nKvVctR100::tVCTCounterResource>(&status.code, &pair.useCount, number, &pair.registers,
                                                    &pair.dispatcher, &pair.dmaTap, status);
}

// Its row asks for board.counters, not for this pointer. That is enough, because createBoard makes
// the counters only where the device has a frequency output.
std::unique_ptr<nKvRt100::iResourcePool> poolFrequencyOutput(tTarselBoard& board, u32, tStatus2& status) {
    return makePool(board.device->frequencyOutput.get(), status);
}

using tTarselAnalog = tAnalogRows<tTarselBoard>;

// clang-format off
constexpr tResourceRow<tTarselBoard> kTarselResources[] = {
    tTarselAnalog::kConverter, tTarselAnalog::kFIFO, tTarselAnalog::kDMATap, tTarselAnalog::kImmediateTap,
    tTarselAnalog::kSinglePointTap, tTarselAnalog::kInterruptTap, tTarselAnalog::kFrontEnd,
    tTarselAnalog::kSubsystem, tTarselAnalog::kEngine, tTarselAnalog::kSampleClockWait,
    tTarselAnalog::kTrigger, tTarselAnalog::kDACs, tTarselAnalog::kOutputTiming,
    {nKvVctR100::kCounterResourceName, 0, withCounters<2>, poolCounter},
    {"FREQ OUT",                       0, withCounters<1>, poolFrequencyOutput},
};
// clang-format on

}  // namespace

void tTarselSylvarDriver::createBoard(tStatus2& status) {
    board_ = tryMake<tBoard>(&status.code);
    if (board_ == nullptr)
        return;
    board_->device = tryMake<tTarselSylvarDevice>(&status.code, *node_, deviceGUID_, deviceInfo_, status);
    // Everything below reads the device, so an error in making it ends the work here. board_ stays
    // until destroyBoard.
    if (status.code < 0)
        return;
    if (board_->device->frequencyOutput != nullptr)
        board_->counters = tryMake<tTarselVCTCompositeContainer>(&status.code, *board_->device->bus, status);
    createRoutables(*board_, status);
    createPools(kTarselResources, *board_, status);
    // Comes after the routables to match the order of tBoard's members, so the digital resources
    // are the first to be destroyed.
    createDigitalResources(status);
    createPools(kCalibrationResources<tBoard>, *board_, status);
}

void tTarselSylvarDriver::createRoutables(tBoard& board, tStatus2& status) {
    const tTarselSylvarDevice& device = *board.device;
    nTarsel::tTarsel& map = *device.bus->getMap();
    // The registrar's name also serves to recognise the boards that need the wrapper, which takes
    // the board's own register map as well. Whoever renames that registrar must change this text
    // too, or these boards silently get the plain routable.
    if (device.descriptor->registrarName == "nSylR100::tTarselSylvarPCI37PinRoutableRegistrar")
        board.asicRoutable =
            tryMake<tTarselRoutableWrapperFor37PinSylvar>(&status.code, *device.bus->getBoardMap(), map);
    else
        board.asicRoutable = tryMake<tTarselRoutable>(&status.code, map);
    createEngineRoutables(board, status);
    // On a device without a PLL the pointer stays null, and registerRoutables passes it on like
    // that.
    if (device.pll != nullptr)
        board.pllRoutable = tryMake<tRoutablePLL>(&status.code, *device.pll);
}

void tTarselSylvarDriver::destroyBoard() {
    board_.reset();
    // The reservation was made for the board that is now gone. If the flag stayed, reserveRouting
    // would return at once and the next board would never be reserved.
    isRoutingReserved_ = false;
}

void tTarselSylvarDriver::registerRoutables(tStatus2& status) {
    // Needs a board with a device; unlike the older driver, this one doesn't register without it.
    const tBoardDescriptor& descriptor = *board_->device->descriptor;
    auto registrar =
        nKvBroker100::createByName<iTarselRoutableRegistrar>(descriptor.registrarName, &status.code);
    if (registrar == nullptr)
        return;
    tTarselRoutables routables;
    // On a simulated board routables keeps its initial state, and the registrar is still called
    // with it.
    if (deviceInfo_.simulated == 0)
        routables = {.asic = board_->asicRoutable.get(),
                     .ai = board_->aiRoutable.get(),
                     .ao = board_->aoRoutable.get(),
                     .pll = board_->pllRoutable.get(),
                     .counters = board_->counters != nullptr ? &board_->counters->routable : nullptr};
    else  // simulated: no routes, but its readers must know that a scan ends with its last channel
        board_->device->ai->engine->setReferenceTrigger(nSylP100::kAIConstantLow, nSylP100::kAIInverted,
                                                        tEngine::kNotSet, tEngine::kNotSet, status);
    using namespace nTopographies;
    const std::string_view terminalSets[] = {
        kSetAI,         descriptor.aoRecord != nullptr ? kSetAO : "",
        kSetCounter0,   kSetCounter1,
        kSetTriggerBus, descriptor.aiRecord->analogTrigger != nullptr ? kSetATC : ""};
    registrar->registerRoutables(deviceGUID_, *node_, routables, terminalSets, status);
    registrar_ = std::move(registrar);
    // Runs on simulated boards too, and comes last, after the routables are registered.
    board_->asicRoutable->enableOutputRoutes(status);
}

}  // namespace nSylR100
