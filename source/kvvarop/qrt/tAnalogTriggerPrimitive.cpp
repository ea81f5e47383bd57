/*
 * Routes a signal to the chip's comparator, sets its mode and gives it two thresholds. commit()
 * selects the source on the board, sends the mode, switches the comparator on and then sets the
 * thresholds, which go to DACs or to board registers as the board's record says. A failed commit
 * is taken back through uncommit(), which switches the comparator off but leaves the source and
 * the thresholds as written.
 */
#include "kvvarop/qrt/tAnalogTriggerPrimitive.h"

#include "kvvarop/enumTranslators.h"
#include "kvvarop/tSettleTime.h"

namespace nSylP100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nQRT;

tAnalogTriggerPrimitive::tAnalogTriggerPrimitive(const tBoardDescriptor& descriptor, tThresholdDACs upper,
                                                 tThresholdDACs lower, const tSylvarRegisterMaps& maps,
                                                 tStatus2& status)
    : record_(*descriptor.aiRecord->analogTrigger),
      variant_(descriptor.variantTag),
      upper_(upper),
      lower_(lower),
      chip_(*maps.chip),
      board_(*maps.board) {
    chip_.synchronize(&status);
}

void tAnalogTriggerPrimitive::commit(tStatus2& status) {
    if (status.code < 0)
        return;
    selectSignal(status);
    chip_.setField(nKvQrt200::kComparatorMode, nTranslators::kTriggerMode(mode_, status), &status);
    switchComparator(true, status);
    setThresholds(status);
    isCommitted_ = true;
    // isCommitted_ is already true here, so an uncommit() that follows an error clears it again.
    undoOnError(status, [this](tStatus2& own) { uncommit(own); });
}

void tAnalogTriggerPrimitive::uncommit(tStatus2& status) {
    runMerged(status, [this](tStatus2& own) {
        switchComparator(false, own);
        chip_.synchronize(&own);
    });
    isCommitted_ = false;
}

// Holds the register's group, because a route changes the same register.
void tAnalogTriggerPrimitive::selectSignal(tStatus2& status) {
    const tGroupGuard trigger(board_, kAnalogTriggerGroup, &status);
    board_.writeField(kTriggerSource, nTranslators::kQRTTriggerSource(source_, status), &status);
    // The option bit has the opposite sense on kLpl: with an external input, kCompareAC writes 0
    // there and 1 on the other variants. Without an external input the bit is 0 whatever the
    // option.
    const bool isOptionInverted = variant_ == tVariantTag::kLpl;
    board_.writeField(kTriggerOption, record_.hasExternalInput && (option_ == kCompareAC) != isOptionInverted,
                      &status);
    if (source_ == kCompareChannel)
        board_.writeField(kTriggerChannel, channel_, &status);
}

// Sends the mode to the chip first, so that the comparator acts on it from the beginning.
void tAnalogTriggerPrimitive::switchComparator(bool on, tStatus2& status) {
    runAtomically(chip_.getBus(), status, [&] {
        chip_.flush(nKvQrt200::kAnalogTrigger, &status);
        chip_.synchronize(&status);
        chip_.writeField(nKvQrt200::kComparatorEnable, on, &status);
    });
}

void tAnalogTriggerPrimitive::setThresholds(tStatus2& status) {
    constexpr u32 kSettlingTime = 10'000;
    if (record_.kind != tAnalogTriggerRecord::kCode) {
        if (upper_.coarse == nullptr || lower_.coarse == nullptr)
            return raise(status, kStatusObjectMissing);
        setDACs(upper_, level0_, status);
        setDACs(lower_, level1_, status);
        return;
    }
    board_.writeField(kTriggerUpper, level0_, &status);
    board_.writeField(kTriggerLower, level1_, &status);
    // Only thresholds in board registers are followed by this wait; the DAC path has returned
    // above.
    tSettleTime::waitFor(kSettlingTime, status);
}

void tAnalogTriggerPrimitive::setDACs(const tThresholdDACs& dacs, u16 level, tStatus2& status) const {
    if (record_.kind == tAnalogTriggerRecord::kDAC)
        return dacs.coarse->setValue(level, status);
    // One 16-bit level is split over two DACs: 0x1234 sends 0x12 to the coarse one and 0x34 to the
    // fine one.
    dacs.coarse->setValue(level >> 8, status);
    dacs.fine->setValue(level & 0xFF, status);
}

}  // namespace nSylP100
