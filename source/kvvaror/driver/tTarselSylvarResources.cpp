#include "kvvaror/driver/tTarselSylvarDriver.h"
#include "kvvaror/pools/tPool.h"

// The board's objects and pools, from their making to their end.
namespace nSylR100 {

using namespace nSylP100;
using namespace nSylRLP100;
using nKvBufD100::tDeviceRegistrar;
using nKvRt100::iResourcePool;

namespace {

using tTarselObjects = tTarselSylvarDriver::tBoard;

u32 one(const tTarselObjects&) {
    return 1;
}

template <class Primitive>
std::unique_ptr<iResourcePool> makePool(Primitive* primitive, tStatus2& status) {
    return tryMake<tSingularResourcePool<Primitive*>>(&status.code, primitive);
}

template <auto kPrimitive>
std::unique_ptr<iResourcePool> poolAI(tTarselObjects& board, u32, tStatus2& status) {
    return makePool((*board.device->ai.*kPrimitive).get(), status);
}

std::unique_ptr<iResourcePool> poolAISubsystem(tTarselObjects& board, u32, tStatus2& status) {
    return makePool<tBaseAISubsystem>(board.device->ai.get(), status);
}

// Supervisors, experts and stored tasks ask for a resource by its name and number. A row files `count` pools
// from the number `first` on; rows of one name share out the numbers.
struct tTarselResource {
    std::string_view name;
    u32 first;
    u32 (*count)(const tTarselObjects& board);
    std::unique_ptr<iResourcePool> (*makePool)(tTarselObjects& board, u32 number, tStatus2& status);
};

// clang-format off
constexpr tTarselResource kResources[] = {
    {"AIADC",              0, one, poolAI<&tBaseAISubsystem::converter>},
    {"AIDeviceFIFO",       0, one, poolAI<&tBaseAISubsystem::fifo>},
    {"AIDMATap",           0, one, poolAI<&tBaseAISubsystem::dmaTap>},
    {"AIImmediateTap",     0, one, poolAI<&tBaseAISubsystem::immediateTap>},
    {"AIImmediateDMATap",  0, one, poolAI<&tBaseAISubsystem::singlePointTap>},
    {"AIInterruptTap",     0, one, poolAI<&tBaseAISubsystem::interruptTap>},
    {"AIScanningFrontEnd", 0, one, poolAI<&tBaseAISubsystem::frontEnd>},
    {"AISubsystem",        0, one, poolAISubsystem},
    {"AITimingController", 0, one, poolAI<&tBaseAISubsystem::engine>},
    {"AIWFNSCPrimitive",   0, one, poolAI<&tBaseAISubsystem::sampleClockWait>},
};
// clang-format on

}  // namespace

// A board that did not come up whole goes again at once.
void tTarselSylvarDriver::createResources(tStatus2& status) {
    auto board = tryMake<tBoard>(&status.code);
    if (board == nullptr)
        return;
    board->device = tryMake<tTarselSylvarDevice>(&status.code, *node_, deviceGUID_, status);
    if (status.code < 0)
        return;
    createRoutables(*board, status);
    board->dmaStrategy = tryMake<nKvBufD100::tHostDMAReservationStrategy>(&status.code, deviceID_, status);
    createPools(*board, status);
    if (status.code >= 0)
        board_ = std::move(board);
}

void tTarselSylvarDriver::createRoutables(tBoard& board, tStatus2& status) {
    const tTarselSylvarDevice& device = *board.device;
    nTarsel::tTarsel& map = *device.bus->getMap();
    if (device.descriptor->registrarName == "nSylR100::tTarselSylvarPCI37PinRoutableRegistrar")
        board.asicRoutable =
            tryMake<tTarselRoutableWrapperFor37PinSylvar>(&status.code, *device.bus->getBoardMap(), map);
    else
        board.asicRoutable = tryMake<tTarselRoutable>(&status.code, map);
    board.aiRoutable = tryMake<tRoutableAI>(&status.code, *device.ai->engine);
    if (device.descriptor->aoRecord == nullptr)
        board.aoRoutable = tryMake<tDummyRoutable>(&status.code);
    if (device.pll != nullptr)
        board.pllRoutable = tryMake<tRoutablePLL>(&status.code, *device.pll);
}

void tTarselSylvarDriver::createPools(tBoard& board, tStatus2& status) {
    for (const tTarselResource& resource : kResources) {
        const u32 end = status.code >= 0 ? resource.first + resource.count(board) : 0;
        for (u32 number = resource.first; number < end && status.code >= 0; ++number) {
            auto pool = resource.makePool(board, number, status);
            tryAllocate(&status.code, [&] {
                board.pools.push_back({{deviceGUID_, resource.name, number}, std::move(pool)});
            });
        }
    }
}

void tTarselSylvarDriver::destroyPrimitives() {
    board_.reset();
}

void tTarselSylvarDriver::registerResources(tStatus2& status) {
    if (status.code < 0)
        return;
    tDeviceRegistrar::registerDevice(deviceGUID_, board_->dmaStrategy.get(), status);
    registrar_ = nKvBroker100::createByName<iTarselRoutableRegistrar>(
        board_->device->descriptor->registrarName, &status.code);
    if (registrar_ != nullptr)
        registerRoutables(status);
    for (const tBoard::tFiledPool& filed : board_->pools)
        poolRoot_->addResource(filed.identifier, filed.pool.get(), status);
}

void tTarselSylvarDriver::registerRoutables(tStatus2& status) {
    const tBoardDescriptor& descriptor = *board_->device->descriptor;
    tTarselRoutables routables;
    if (deviceInfo_.simulated == 0)
        routables = {.asic = board_->asicRoutable.get(),
                     .ai = board_->aiRoutable.get(),
                     .ao = board_->aoRoutable.get(),
                     .pll = board_->pllRoutable.get()};
    const std::string_view terminalSets[] = {
        "AI",      descriptor.aoRecord != nullptr ? "AO" : "",
        "CTR0",    "CTR1",
        "TRIGBUS", descriptor.aiRecord->analogTrigger != nullptr ? "ATC" : ""};
    registrar_->registerRoutables(deviceGUID_, *node_, routables, terminalSets, status);
    board_->asicRoutable->enableOutputRoutes(status);
}

// The framework lets go of the device first: it ends the tasks that still use it.
void tTarselSylvarDriver::releaseResources() {
    if (poolRoot_ == nullptr)
        return;
    runDropped(
        [&](tStatus2& own) { poolRoot_->removeResource(nKvRt100::tGUIDIdentifier(deviceGUID_), own); });
    if (registrar_ != nullptr)
        runDropped([&](tStatus2& own) { registrar_->unregisterRoutables(deviceGUID_, own); });
    registrar_.reset();
    runDropped([&](tStatus2& own) { tDeviceRegistrar::unregisterDevice(deviceGUID_, own); });
}

}  // namespace nSylR100
