/*
 * Looks up a board's descriptor once, in initialize, and keeps the few facts about power-up states
 * and counters that the getters of the class then return without another lookup. Until initialize
 * has found a descriptor, the fields hold their defaults. Questions about expiration bypass the
 * fields: they go through refuseWith, which raises an error and still hands back a value.
 */
#include "kvvaror/capabilities/tPwrupXDeviceCapabilities.h"

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/tPermanent.h"
#include "kvvaror/capabilities/tCapabilityQuery.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

namespace {

// The capability codes from 1 to 3 in a board's digital record mean that its power-up states are
// programmable.
constexpr u32 kStatesInEEPROM = 1, kLastProgrammableCode = 3;

// 429.4967295 times 10e6 is 4294967295, the largest u32, so the longest time and the rate belong
// together.
constexpr f64 kExpirationTimebaseRate = 10e6, kShortestExpiration = 0.001, kLongestExpiration = 429.4967295;

template <class T>
const T& refuseWith(const T& value, tStatus2& status) {
    raise(status, kStatusNotSupported);
    return value;
}

}  // namespace

void tPwrupXDeviceCapabilities::initialize(nKvExpert200::iTaskFacade* taskFacade, IkelmObjectEZPtr device,
                                           tStatus2& status) {
    tBaseDeviceCapabilities::initialize(taskFacade, device, status);
    if (status.code < 0)
        return;
    u32 product = 0;
    // A configuration that does not open leaves product at 0, and the descriptor is then looked up
    // with that.
    if (auto configuration =
            nKvDevCfg100::tDevCfgConfiguration::initialize2(device.queryObject(status), status))
        product = configuration->getDeviceConfiguration().getProductNumber(getDeviceGUID(status), status);
    const nSylRLP100::tBoardDescriptor* const board = nSylRLP100::findBoardDescriptor(product, status);
    if (board == nullptr)
        return forgetDevice();

    productNumber_ = product;
    // Code 1 sets both flags, 2 and 3 set only isProgrammable_, and 0 or 4 sets neither. A board
    // without a digital record counts as code 0.
    const u32 code = board->dioRecord != nullptr ? board->dioRecord->capabilityCode : 0;
    isProgrammable_ = code >= kStatesInEEPROM && code <= kLastProgrammableCode;
    keepsStatesInEEPROM_ = code == kStatesInEEPROM;
    if (board->routingRecord != nullptr && !board->routingRecord->counterChannels.empty())
        counterBits_ =
            board->generationTag == nSylRLP100::tGenerationTag::kQRT ? kOlderCounterBits : kNewerCounterBits;
    if (board->functionValueRecord != nullptr)
        counterValue_ = board->functionValueRecord->counterValue;
}

u32 tPwrupXDeviceCapabilities::getExpirationTimerCount(tStatus2& status) {
    return refuseWith<u32>(0, status);
}

u32 tPwrupXDeviceCapabilities::getExpirationLineCount(tStatus2& status) {
    return refuseWith<u32>(0, status);
}

const std::string& tPwrupXDeviceCapabilities::getExpirationTerminal(tStatus2& status) {
    // The caller gets a reference, so the string has to outlive the call; a temporary would not.
    static const tPermanent<std::string> kNoTerminal;
    return refuseWith(*kNoTerminal, status);
}

f64 tPwrupXDeviceCapabilities::getExpirationTimebaseRate(tStatus2& status) {
    return refuseWith(kExpirationTimebaseRate, status);
}

f64 tPwrupXDeviceCapabilities::getExpirationMinimumTime(tStatus2& status) {
    return refuseWith(kShortestExpiration, status);
}

f64 tPwrupXDeviceCapabilities::getExpirationMaximumTime(tStatus2& status) {
    return refuseWith(kLongestExpiration, status);
}

}  // namespace nSylR100
