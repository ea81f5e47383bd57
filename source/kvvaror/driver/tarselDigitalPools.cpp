/*
 * Makes the pools for a newer board's digital lines, its external chassis, line filters, change
 * detection and power-up states. Each row of the table has a function that counts the pools this
 * board needs and one that makes a pool. The counting functions test for the optional parts, so a
 * row for an absent part counts 0. createDigitalResources must make board.digital before the rows
 * are used, because several functions go through it unchecked.
 */
#include "kvvaror/driver/cdioResources.h"
#include "kvvaror/driver/tTarselSylvarDriver.h"

// The pools of a newer board's digital lines.
namespace nSylR100 {

namespace nDigitalPools {

using namespace nKvDigR100;
using nKvDiag100::tStatus2;
using tBoard = tTarselSylvarDriver::tBoard;
using tDIO = nSylP100::tTarselSylvarDIOSubsystem;
using tNewPool = std::unique_ptr<nKvRt100::iResourcePool>;

constexpr u32 kChassis = 2;  // the number of an external chassis' port and of its other resources

u32 perPort(const tBoard&) {
    return tDIO::kPortCount;
}
// The first port answers for the others: if it has no latching primitive the count is 0, otherwise
// there is one pool for each port.
u32 perLatchingPort(const tBoard& board) {
    return board.device->dio->latchingPrims[0] != nullptr ? tDIO::kPortCount : 0;
}
// The comparison becomes 1 or 0. The routing primitive decides for every chassis row, also for
// those that use another part of the chassis.
u32 withChassis(const tBoard& board) {
    return board.device->dio->commRoutingPrim != nullptr;
}
u32 perLineFilter(const tBoard& board) {
    return static_cast<u32>(board.device->lineFilters.size());
}
// Reads as (*board.digital).*kPrimitive, since the dereference binds before the pointer to member.
// Gives 1 if that primitive exists, otherwise 0.
template <auto kPrimitive>
u32 with(const tBoard& board) {
    return *board.digital.*kPrimitive != nullptr;
}

// kPrimitives points to an array member with an entry for each port. Both rows that use this
// template take the same digital->ports entry: the normal and the latching pool of port 1 both get
// ports[1], and differ only in the primitive.
template <auto kPrimitives>
tNewPool poolLines(tBoard& board, u32 port, tStatus2& status) {
    return tryMake<nKvPwrupR000::tSharedImmedDigResource>(&status.code, board.digital->ports[port].get(),
                                                          (*board.device->dio.*kPrimitives)[port].get(),
                                                          status);
}
// Its row has the same name as the one for the board's own ports. The number kChassis, 2, marks it
// as the chassis.
tNewPool poolChassisLines(tBoard& board, u32, tStatus2& status) {
    return tryMake<nKvDigR110::tImmedDigResource>(&status.code, board.device->dio->cndxDigController.get(),
                                                  status);
}
template <auto kPrimitive>
tNewPool poolChassisTiming(tBoard& board, u32, tStatus2& status) {
    return makePool((*board.device->dio.*kPrimitive).get(), status);
}
// The template argument is written out so that the pool is made for the interface and not for the
// type of the stored pointer.
tNewPool poolChassisRouting(tBoard& board, u32, tStatus2& status) {
    return makePool<nKvDigP100::iCNDXCommRoutingPrim>(board.device->dio->commRoutingPrim.get(), status);
}
tNewPool poolChangeDetection(tBoard& board, u32, tStatus2& status) {
    return makePool<tChangeDetectionPrim>(board.digital->changeDetection.get(), status);
}
// The number is an index into lineFilters and must be below its size, which is the count that
// perLineFilter returns.
tNewPool poolLineFilter(tBoard& board, u32 number, tStatus2& status) {
    return tryMake<tTarselLineFilterResourcePool<nSylP100::tTarselLineFilterPrimitive*>>(
        &status.code, board.device->lineFilters[number].get());
}
// Differs from the other pools by its reservation strategy, which is a template argument. The
// primitive stays owned by board.digital.
tNewPool poolPowerup(tBoard& board, u32, tStatus2& status) {
    using namespace nKvPwrupR000;
    return tryMake<tGenericResourcePool<tProgPowerupReservationStrategy, iProgPowerupPrim>>(
        &status.code, board.digital->powerup.get());
}

// clang-format off
constexpr tResourceRow<tBoard> kRows[] = {
    {"ChangeDetectionPrim",              0,        with<&tTarselDigitalResources::changeDetection>, poolChangeDetection},
    {kHWTimingControllerName,            kChassis, withChassis,                                     poolChassisTiming<&tDIO::hwTimingController>},
    {kSWTimingControllerName,            kChassis, withChassis,                                     poolChassisTiming<&tDIO::swTimingController>},
    {kImmedDigPrimName,                  0,        perPort,                                         poolLines<&tDIO::controllers>},
    {"ImmedDigLatchingPrim",             0,        perLatchingPort,                                 poolLines<&tDIO::latchingPrims>},
    {kImmedDigPrimName,                  kChassis, withChassis,                                     poolChassisLines},
    {kCNDXCommRoutingPrimName,           kChassis, withChassis,                                     poolChassisRouting},
    {"tTarselLineFilterPrimitive",       0,        perLineFilter,                                   poolLineFilter},
    {nKvPwrupR000::kProgPowerupPrimName, 0,        with<&tTarselDigitalResources::powerup>,         poolPowerup},
};
// clang-format on

}  // namespace nDigitalPools

void tTarselSylvarDriver::createDigitalResources(nKvDiag100::tStatus2& status) {
    // Has to come first: the rows below read the ports, change detection and power-up primitive
    // from it, both for counting and for making pools.
    board_->digital = tryMake<tTarselDigitalResources>(&status.code, *board_->device, deviceInfo_, status);
    createPools(kCDIOResources<tBoard>, *board_, status);
    createPools(nDigitalPools::kRows, *board_, status);
}

}  // namespace nSylR100
