#pragma once

#include <vector>

#include "kvbrokerp/externalFields.h"
#include "kvvarop/ai/aiModes.h"
#include "kvvarorlp/boards/channelCodes.h"
#include "kvvarorlp/boards/inputPoints.h"
#include "kvvarorlp/values/scaledNumber.h"

namespace nSylP100 {

// One entry of the analog-input scan: a channel and what its input is to be. Settings blocks carry it, and
// the scanning front ends keep copies.
struct tAIChannelEntry {
    u32 isGroupEnd = 0;  // the last channel of a group that is converted together
    u32 reserved = 0;
    u32 interval = 0;
    nSylRLP100::tScaledRange range{{-10, 0}, {10, 0}};
    i32 negativeInput = nSylRLP100::kPointConnector;  // terminals and `tInputPoint`s
    i32 positiveInput = nSylRLP100::kPointGround;
    tAICoupling coupling = kAICoupledDC;
    u32 channel = 0;
    u32 filter = 0;
    u32 autoZero = 0;
    u32 reserved2 = 0;
    i32 bridge = nSylRLP100::kNoBridgeIndex;
    u32 bridgeOption1 = 0;
    u32 bridgeOption2 = 0;
    nSylRLP100::tKindedValue excitation;
    i32 measurement = nSylRLP100::kNoUsageTypeIndex;
    i32 resistance = 0;
    std::vector<u32> extra;

    bool producesSample() const { return positiveInput != nSylRLP100::kPointNone; }

    // Ranges and excitations are equal when their values are, whatever powers of ten they are written with.
    bool operator==(const tAIChannelEntry& other) const;

    static auto listFields(auto& r) {
        return nKvBroker100::fields(r.isGroupEnd, r.reserved, r.interval, r.range, r.negativeInput,
                                    r.positiveInput, r.coupling, r.channel, r.filter, r.autoZero, r.reserved2,
                                    r.bridge, r.bridgeOption1, r.bridgeOption2, r.excitation, r.measurement,
                                    r.resistance, r.extra);
    }
};

}  // namespace nSylP100
