#include "simulation/tTarselFrontEnd.h"

#include "simulation/registerKeys.h"

namespace nSimulation {

tTarselFrontEnd::tTarselFrontEnd(const tModelRecord& model, tAnalogModel& analog, tTarselAIFIFO& fifo)
    : rampMask_((u32{1} << (model.inputBits - 1)) - 1), analog_(analog), fifo_(fifo) {}

std::optional<u32> tTarselFrontEnd::read(u32 key) {
    switch (key) {
        case r32(0x414): return u32{listBusy_.read()} << 15;
        case r32(0x480): return u32{modeBusy_.read()} << 12 | u32{isMode14_} << 14 | u32{isMode15_} << 15;
        default: return std::nullopt;
    }
}

bool tTarselFrontEnd::write(u32 key, u32 value) {
    constexpr f64 kRangeEnds[] = {10, 5, 2, 1};
    switch (key) {
        case r32(0x410): nextChannel_ = bits(value, 0, 3); return true;
        case r32(0x414):
            list_.push_back({.channel = nextChannel_, .rangeEnd = kRangeEnds[bits(value, 0, 2)]});
            analog_.setRangeEnd(nextChannel_, list_.back().rangeEnd);
            listBusy_.beginBusy();
            break;
        case r32(0x418):
            list_.clear();
            listBusy_.beginBusy();
            break;
        case r32(0x480): setModes(value); break;
        default: return false;
    }
    prepare();
    return true;
}

void tTarselFrontEnd::setModes(u32 value) {
    inputCode_ = bits(value, 0, 4);
    const bool before14 = isMode14_, before15 = isMode15_;
    if (bit(value, 13))
        isMode14_ = isMode15_ = false;
    isMode14_ |= bit(value, 14);
    isMode15_ |= bit(value, 15);
    if (isMode14_ != before14 || isMode15_ != before15)
        modeBusy_.beginBusy();
}

void tTarselFrontEnd::prepare() {
    for (tAnalogView& entry : list_) {
        entry.where = !isMode15_  ? tAnalogView::kConnector
                      : isMode14_ ? tAnalogView::kOutput
                                  : tAnalogView::kPoints;
        entry.inputCode = inputCode_;
        analog_.prepare(entry);
    }
    preparedVersion_ = analog_.getVersion();
}

void tTarselFrontEnd::sample(u64 now) {
    if (preparedVersion_ != analog_.getVersion())
        prepare();
    taken_.resize(list_.size());
    for (std::size_t i = 0; i < list_.size(); ++i)
        taken_[i] = static_cast<u16>(analog_.convert(list_[i], now));
}

void tTarselFrontEnd::store() {
    for (const u16 sample : taken_)
        fifo_.put(analog_.isRamp() ? static_cast<u16>(fifo_.getSampleNumber() & rampMask_) : sample);
}

}  // namespace nSimulation
