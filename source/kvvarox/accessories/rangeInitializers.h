/*
 * Gives the attributes of channels and sensors their defaults and permitted values from constant
 * lists of rows. Each list is a template argument of one common initializer, whose apply() works
 * through the rows in order. The structs at the end add no code; they bind a list to a class name,
 * by which the accessory table refers to it.
 */
#pragma once

#include "kvvarox/defaults/tAttributeDefault.h"

// What an accessory with a cold-junction sensor makes of the defaults and ranges of the channels that run
// through it, and of its sensor. The accessory table names these classes.
namespace nSylX100 {

namespace nAccessoryRows {

using namespace nAllowed;

// These are arrays because a string literal cannot be bound to a reference template parameter. The
// first element serves as the default and the whole array as the list of permitted texts.
inline constexpr const char16_t* kAI0[]{u"ai0"};
inline constexpr const char16_t* kAI7[]{u"ai7"};
// The sensor names repeat the struct names below and the texts in the accessory table, so a
// renamed struct has to be changed in all three places.
inline constexpr const char16_t* kTQ601Sensor[]{u"nSylX100::tTQ_601CJCSensorARI"};
inline constexpr const char16_t* kTQ602Sensor[]{u"nSylX100::tTQ_602CJCSensorARI"};
inline constexpr const char16_t* kTQ701Sensor[]{u"nSylX100::tTQ_701CJCSensorARI"};
inline constexpr const char16_t* kTQ803Sensor[]{u"nSylX100::tTQ_803CJCSensorARI"};

// For channels that measure with the help of the sensor: they start with the name of the channel
// that reads it and have no sensor initializer themselves.
template <const auto& cjcChannel>
inline constexpr tAttributeDefault kOrdinary[]{
    {kAICJCChannelName, cjcChannel[0], listed(cjcChannel)},
    {kAIChannelKind, kOrdinaryChannel, oneOf<kOrdinaryChannel>},
    {kAISensorInitializer, u""},
    {kAICJCCapability, kHasCJC, oneOf<kHasCJC>},
};

// The counterpart for the channel that reads the sensor: it names no other channel for that
// purpose, reports kHasNoCJC and carries the class name of the sensor's initializer.
template <const auto& sensor, tAIChannelKind kind = kCJCChannel10445>
inline constexpr tAttributeDefault kReadsSensor[]{
    {kAICJCChannelName, u"", listed(kEmptyText)},
    {kAIChannelKind, kind, oneOf<kind>},
    {kAISensorInitializer, sensor[0], listed(sensor)},
    {kAICJCCapability, kHasNoCJC, oneOf<kHasNoCJC>},
};

// The two parameters are each default and sole choice, whereas the limits merely start at 0 and
// 100 and accept other numbers.
template <f64 first, f64 second>
inline constexpr tAttributeDefault kSensor[]{
    {kSensorAttribute6383, first, oneOf<first>},
    {kSensorAttribute6384, second, oneOf<second>},
    {kAIMinimum, 0.0, kAnyNumber},
    {kAIMaximum, 100.0, kAnyNumber},
};

// Unlike kSensor, this list also settles the excitation, an external voltage of 5.0. The value
// 4870.0 is only a default; other resistances are accepted.
inline constexpr tAttributeDefault kExcitedSensor[]{
    {kSensorAttribute6345, 0.0012873851, oneOf<0.0012873851>},
    {kSensorAttribute6347, 0.00023575235, oneOf<0.00023575235>},
    {kSensorAttribute6346, 9.497806e-8, oneOf<9.497806e-8>},
    {kSensorAttribute4193, 4870.0, kAnyResistance},
    {kAIExcitationVoltageOrCurrent, kVoltageExcitation, oneOf<kVoltageExcitation>},
    {kAIExcitationSource, kExternalExcitation, oneOf<kExternalExcitation>},
    {kAIExcitationValue, 5.0, oneOf<5.0>},
    {kAIMinimum, 0.0, kAnyNumber},
    {kAIMaximum, 100.0, kAnyNumber},
};

}  // namespace nAccessoryRows

// The rows are bound by reference at compile time, so the initializer objects hold no data of
// their own.
template <const auto& rows>
class tListedRangeInitializer : public nKvExpert200::iAttributeRangeInitializer {
  public:
    // The loop does not stop at a failure; later rows are still called, with the failed status.
    void apply(iAttributeProvider& provider, tStatus2& status) final {
        for (const tAttributeDefault& row : rows)
            row.apply(provider, status);
    }
};

// clang-format off
struct tTQ_701CJCChanARI   : tListedRangeInitializer<nAccessoryRows::kReadsSensor<nAccessoryRows::kTQ701Sensor>> {};
struct tTQ_701AIChanARI    : tListedRangeInitializer<nAccessoryRows::kOrdinary<nAccessoryRows::kAI0>> {};
struct tTQ_601CJCChanARI   : tListedRangeInitializer<nAccessoryRows::kReadsSensor<nAccessoryRows::kTQ601Sensor>> {};
struct tTQ_601AIChanARI    : tListedRangeInitializer<nAccessoryRows::kOrdinary<nAccessoryRows::kAI0>> {};
// This model alone replaces the default channel kind.
struct tTQ_602CJCChanARI   : tListedRangeInitializer<nAccessoryRows::kReadsSensor<nAccessoryRows::kTQ602Sensor, kCJCChannel10444>> {};
// The channel must be the one that has the first named entry in the model's table list, here ai7
// and not ai0.
struct tTQ_602AIChanARI    : tListedRangeInitializer<nAccessoryRows::kOrdinary<nAccessoryRows::kAI7>> {};
struct tTQ_803CJCChanARI   : tListedRangeInitializer<nAccessoryRows::kReadsSensor<nAccessoryRows::kTQ803Sensor>> {};
struct tTQ_803AIChanARI    : tListedRangeInitializer<nAccessoryRows::kOrdinary<nAccessoryRows::kAI0>> {};
// The next three share one list but stay separate types, because each is referred to by its own
// class name.
struct tTQ_701CJCSensorARI : tListedRangeInitializer<nAccessoryRows::kSensor<100.0, 0.0>> {};
struct tTQ_601CJCSensorARI : tListedRangeInitializer<nAccessoryRows::kSensor<100.0, 0.0>> {};
struct tTQ_803CJCSensorARI : tListedRangeInitializer<nAccessoryRows::kSensor<100.0, 0.0>> {};
struct tTQ_602CJCSensorARI : tListedRangeInitializer<nAccessoryRows::kExcitedSensor> {};
namespace nICTempSensor {
struct tSensorChannelARI   : tListedRangeInitializer<nAccessoryRows::kSensor<-100.0, -50.0>> {};
}
// clang-format on

}  // namespace nSylX100
