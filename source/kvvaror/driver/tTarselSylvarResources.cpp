#include "kvvaror/driver/commonResources.h"
#include "kvvaror/driver/tTarselSylvarDriver.h"

// The board's objects and pools, from their making to their end.
namespace nSylR100 {

using namespace nSylP100;
using namespace nSylRLP100;

void tTarselSylvarDriver::createBoard(tStatus2& status) {
    board_ = tryMake<tBoard>(&status.code);
    if (board_ == nullptr)
        return;
    board_->device = tryMake<tTarselSylvarDevice>(&status.code, *node_, deviceGUID_, status);
    if (status.code < 0)
        return;
    createRoutables(*board_, status);
    createPools(kCommonResources<tBoard>, *board_, status);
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

void tTarselSylvarDriver::destroyBoard() {
    board_.reset();
    isRoutingReserved_ = false;
}

void tTarselSylvarDriver::registerRoutables(tStatus2& status) {
    const tBoardDescriptor& descriptor = *board_->device->descriptor;
    auto registrar =
        nKvBroker100::createByName<iTarselRoutableRegistrar>(descriptor.registrarName, &status.code);
    if (registrar == nullptr)
        return;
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
    registrar->registerRoutables(deviceGUID_, *node_, routables, terminalSets, status);
    registrar_ = std::move(registrar);
    board_->asicRoutable->enableOutputRoutes(status);
}

}  // namespace nSylR100
