/*
 * Follows the wires of a serial line from one register write to the next and acts on their edges.
 * Clocked bits go to the EEPROM and the thermometer while their wires are high, and also into a
 * shift register of its own. When the wire of a trim line falls, load() takes a byte from that
 * register, and the trims of the converters and the thresholds of the trigger are worked out anew
 * from the stored bytes.
 */
#include "simulation/qrt/tSerialLine.h"

#include "simulation/registerKeys.h"

namespace nSimulation {

namespace {

constexpr u32 kClockWire = 0, kDataWire = 1, kEEPROMWire = 2, kFirstDeviceWire = 3,
              kThermometerWire = kFirstDeviceWire + 2;
// The neutral setting of a trim; effects are counted in steps from here.
constexpr i32 kMiddle = 128;

// The AD8804 output of channel 0, and how many further that of the next channel lies; past 11 comes the next
// line.
struct tTrimPlace {
    u32 output = 0, line = 0, step = 0;  // step 0: the board lacks this trim
};

struct tTrimPlaces {
    tTrimPlace gain, fineGain, offset, fineOffset;
};

struct tTrimWiring {
    tTrimPlaces inputs, outputs;
};

// clang-format off
constexpr tTrimWiring
    //              gain        fine        offset      fine
    kR740Trims    {{{1, 0, 2},  {},         {2, 0, 2},  {}       },
                   {{1, 1, 2},  {},         {2, 1, 2},  {}       }},
    kR745Trims    {{{0, 0, 2},  {},         {1, 0, 2},  {}       },
                   {{8, 0, 2},  {8, 1, 2},  {9, 0, 2},  {9, 1, 2}}},
    kR750Trims    {{{0, 0, 2},  {0, 1, 2},  {1, 0, 2},  {1, 1, 2}},
                   {{8, 0, 2},  {8, 1, 2},  {9, 0, 2},  {9, 1, 2}}},
    kWithFPGATrims{{{4, 1, 1},  {0, 4, 1},  {0, 0, 1},  {8, 0, 1}}, {}},
    kR773Trims    {{{0, 1, 1},  {},         {0, 0, 1},  {}       }, {}};
// clang-format on

const tTrimWiring& getTrimWiring(const tModelRecord& model) {
    switch (model.variant) {
        case tVariant::kLegacy: return kR740Trims;
        case tVariant::kLegacyWithFPGA: return model.model == tModel::kR745 ? kR745Trims : kR750Trims;
        case tVariant::kWithFPGA: return kWithFPGATrims;
        default: return kR773Trims;
    }
}

}  // namespace

tSerialLine::tSerialLine(const tModelRecord& model, u32 productID, tEEPROMCells& cells, tAnalogModel& analog,
                         tAnalogTrigger& trigger)
    : model_(model),
      analog_(analog),
      trigger_(trigger),
      eeprom_(model, productID, cells),
      thermometer_(analog) {
    // trims_ has no initial value in the class, so it has to be filled before the thresholds are
    // read from it.
    trims_.fill(kMiddle);
    applyThresholds();
}

void tSerialLine::write(u32 value) {
    // Edges come from comparing with the previous write, so a write that repeats the same value
    // does nothing.
    const u32 rising = value & ~wires_, falling = wires_ & ~value;
    wires_ = value;
    if (bit(rising, kEEPROMWire))
        eeprom_.select();
    if (bit(falling, kEEPROMWire))
        eeprom_.deselect();
    if (bit(rising, kThermometerWire))
        thermometer_.select();
    // These lines hang on wires 3, 4 and 7. Loading comes before the clock is handled, so a clock
    // edge in the same write does not shift the bits that are loaded.
    for (const u32 line : {0, 1, 4}) {
        if (bit(falling, kFirstDeviceWire + line))
            load(line);
    }

    const auto clock = [&](auto& chip, u32 wire) {
        // Bits go in on the rising clock edge and out on the falling one. The select edges were
        // handled above, so a chip selected by this very write already takes part.
        if (bit(value, wire) && bit(rising, kClockWire))
            chip.shiftIn(bit(value, kDataWire));
        if (bit(value, wire) && bit(falling, kClockWire))
            chip.shiftOut();
    };
    clock(eeprom_, kEEPROMWire);
    clock(thermometer_, kThermometerWire);
    // Shifts whichever chip is selected; load() looks at the last 12 bits alone, so older ones do
    // no harm.
    if (bit(rising, kClockWire))
        shifted_ = shifted_ << 1 | bits(value, kDataWire, 1);
}

u8 tSerialLine::getTrim(u32 line, u32 output) const {
    return trims_.at(line * kOutputs + output);
}

void tSerialLine::load(u32 line) {
    // Four address bits come before eight data bits: 0x5C0 puts 192 on output 5. Addresses 12 to
    // 15 change nothing.
    const u32 output = bits(shifted_, 8, 4);
    if (output >= kOutputs)
        return;
    trims_[line * kOutputs + output] = static_cast<u8>(shifted_);
    // The byte may belong to a trim or to a threshold, so both are applied after each load.
    applyTrims();
    applyThresholds();
}

void tSerialLine::applyTrims() {
    const auto getEffect = [this](const tTrimPlaces& places, u32 channel) {
        const auto steps = [&](const tTrimPlace& place) {
            return place.step == 0 ? 0 : getTrim(place.line, place.output + channel * place.step) - kMiddle;
        };
        // A gain trim of 192 is 64 steps, and 1 + 64 / 12800 = 1.005. An offset trim of 138 is 10
        // steps, and 10 / 5 = 2. Trims in the middle give width 1 and offset 0.
        return tTrim{.codeWidth = 1 + steps(places.gain) / 12800.0 + steps(places.fineGain) * 2e-6,
                     .offset = steps(places.offset) / 5.0 + steps(places.fineOffset) / 500.0};
    };
    const tTrimWiring& wiring = getTrimWiring(model_);
    for (u32 channel = 0; channel < model_.inputs; ++channel)
        analog_.setInputTrim(channel, getEffect(wiring.inputs, channel));
    for (u32 channel = 0; channel < model_.outputs; ++channel)
        analog_.setOutputTrim(channel, getEffect(wiring.outputs, channel));
}

void tSerialLine::applyThresholds() {
    // A threshold is a fraction of 256, so the middle is 0.5. Variants without a branch here leave
    // the trigger as it is.
    if (model_.variant == tVariant::kLegacy) {
        trigger_.setUpper({getTrim(1, 5) / 256.0});
        trigger_.setLower({getTrim(1, 6) / 256.0});
    } else if (model_.variant == tVariant::kWithFPGA) {
        // The second value is signed, from -128 to 127, and 0 in the middle.
        trigger_.setUpper({getTrim(4, 8) / 256.0, getTrim(4, 9) - kMiddle});
        trigger_.setLower({getTrim(4, 10) / 256.0, getTrim(4, 11) - kMiddle});
    }
}

}  // namespace nSimulation
