/*
 * Turns the settings of one analog output into register fields, writes its output codes and takes
 * part in the switch that grounds the whole board. The constructor programs the channel from the
 * initial record and then writes code 0. Later, setSettings only stores a record, and commit
 * carries it to the registers through programChannel. The translate functions raise an error for a
 * source this output can't use.
 */
#include "kvvarop/aoRefactor/tarsel/tTarselAORefactorDAC.h"

#include "kvchipp/runAtomically.h"
#include "kvvarop/enumTranslators.h"

namespace nSylP100 {

using namespace nSylRLP100::nTarsel;
using nKvDiag100::tStatus2;

namespace {

// What the reference and the offset field select. The last value stands for the first of the other three
// outputs, which follow in ascending order.
enum tDACSelection : u32 { kSelect10VOrGround, kSelect5V, kSelectAPFI0, kSelectAPFI1, kSelectOtherOutput };

}  // namespace

tTarselAORefactorDAC::tTarselAORefactorDAC(tTarsel& map, u32 channel, bool hasReferenceDivider,
                                           tGroundRequests& groundRequests, tStatus2& status)
    : map_(map),
      channel_(channel),
      hasReferenceDivider_(hasReferenceDivider),
      groundRequests_(groundRequests) {
    constexpr u16 kZero = 0;
    programChannel(status);
    writeValue(&kZero, status);
}

void tTarselAORefactorDAC::setSettings(const tAODACChannelRecord& record, tStatus2& status) {
    if (status.code >= 0)
        settings_ = record;
}

void tTarselAORefactorDAC::commit(tStatus2& status) {
    if (status.code < 0)
        return;
    // Writes the stored record, so a setSettings call has no effect on the hardware until the next
    // commit.
    programChannel(status);
    undoOnError(status, [this](tStatus2& own) { uncommit(own); });
}

void tTarselAORefactorDAC::uncommit(tStatus2& status) {
    // Works on a status of its own, so that an error the caller already has does not stop the
    // cleanup. Only the timed update is taken back; polarity, reference and offset stay
    // programmed.
    runMerged(status, [this](tStatus2& own) {
        map_.writeField(kDACTimedUpdate + channel_, 0, &own);
        map_.synchronize(&own);
    });
}

u32 tTarselAORefactorDAC::writeValue(const u16* code, tStatus2& status) {
    // The code is signed, so the cast through i16 extends its sign to the register's width: 0x8000
    // goes out as 0xFFFF8000.
    map_.writeRegister(kDACData + channel_, static_cast<u32>(static_cast<i16>(*code)), &status,
                       nKvChip100::kForced);
    map_.synchronize(&status);
    return status.code >= 0 ? 1 : 0;
}

void tTarselAORefactorDAC::setGlobalControl(bool on, tStatus2& status) {
    // The change of the shared request mask and the write of its answer must stay together.
    // Otherwise a call for another output could come between them, and an outdated answer would be
    // written last.
    nKvChip100::runAtomically(map_.getBus(), status, [&] {
        map_.writeField(kAOGlobalControl, groundRequests_.set(channel_, on), &status);
    });
    map_.synchronize(&status);
}

// Translates the whole record before it sets anything, so that a refused record leaves the voltage at the pin
// alone.
void tTarselAORefactorDAC::programChannel(tStatus2& status) {
    const u32 isTimed = nTranslators::kTarselDACUpdateMode(settings_.updateMode, status);
    const u32 polarity = nTranslators::kDACPolarity(settings_.polarity, status);
    const u32 reference = translateReference(status);
    const u32 offset = translateOffset(status);
    // 2 V shares its reference selection with 10 V, and 1 V with 5 V. The divider field is what
    // tells them apart.
    const bool isDivided =
        settings_.referenceSource == kDACSource2V || settings_.referenceSource == kDACSource1V;
    if (hasReferenceDivider_)
        map_.writeField(kDACReferenceDivider + channel_, isDivided, &status);
    map_.setField(kDACTimedUpdate + channel_, isTimed, &status);
    map_.setField(kDACPolarity + channel_, polarity, &status);
    map_.setField(kDACReference + channel_, reference, &status);
    map_.writeField(kDACOffset + channel_, offset, &status);
    map_.synchronize(&status);
}

u32 tTarselAORefactorDAC::translateReference(tStatus2& status) const {
    switch (settings_.referenceSource) {
        case kDACSource10V:
        case kDACSource2V: return kSelect10VOrGround;
        case kDACSource5V:
        case kDACSource1V: return kSelect5V;
        default: return translateSignal(settings_.referenceSource, kStatusReferenceOutOfRange, status);
    }
}

u32 tTarselAORefactorDAC::translateOffset(tStatus2& status) const {
    switch (settings_.offsetSource) {
        // Selection 0 means ground here, but 10 V in the reference field.
        case kDACSourceGround: return kSelect10VOrGround;
        case kDACSource5V: return kSelect5V;
        case kDACSource10V: raise(status, kStatusOffset10VRefused); return 0;
        case kDACSource2V:
        case kDACSource1V: raise(status, kStatusOffset2VOr1VRefused); return 0;
        default: return translateSignal(settings_.offsetSource, kStatusOffsetSourceRefused, status);
    }
}

u32 tTarselAORefactorDAC::translateSignal(i32 source, i32 refusal, tStatus2& status) const {
    if (source == kDACSourceAPFI0)
        return kSelectAPFI0;
    if (source == kDACSourceAPFI1)
        return kSelectAPFI1;
    const u32 output = static_cast<u32>(source) - kDACSourceAO0;
    // An output can't refer to itself, so the selection skips its own number. For channel 2, AO0
    // gives 4, AO1 gives 5 and AO3 gives 6, while AO2 is refused.
    if (source >= kDACSourceAO0 && source <= kDACSourceAO3 && output != channel_)
        return kSelectOtherOutput + (output < channel_ ? output : output - 1);
    raise(status, refusal);
    return 0;
}

}  // namespace nSylP100
