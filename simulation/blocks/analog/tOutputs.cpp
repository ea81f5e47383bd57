#include "simulation/blocks/analog/tOutputs.h"

#include "simulation/registerKeys.h"

namespace nSimulation {

u32 tOutputs::getFIFOStatus() const {
    return u32{fifo_.isEmpty()} << 12 | u32{fifo_.getCount() > fifo_.getDepth() / 2} << 13 |
           u32{fifo_.isFull()} << 14;
}

bool tOutputs::writeFIFOControl(u32 key, u32 value) {
    switch (key) {
        case r16(0x1A8):
            if (bit(value, 0))
                fifo_.clear();
            break;
        case r16(0x184): isDMAOn_ = bit(value, 12); return true;
        case r16(0x14E):
            fifo_.setRepeating(bit(value, 13));
            request_ = static_cast<tRequest>(bits(value, 14, 2));
            break;
        default: return false;
    }
    updateRefilling();
    return true;
}

i32 tOutputs::getValue(const tDAC& dac) const {
    const u32 code = bits(dac.code, 0, model_.outputBits);
    const bool isNegative = dac.isBipolar && bit(code, model_.outputBits - 1);
    return static_cast<i32>(code) - (isNegative ? 1 << model_.outputBits : 0);
}

void tOutputs::store(u32 channel, u32 code) {
    if (channel >= model_.outputs)
        return;
    dacs_[channel].waitingCode = code;
    if (!dacs_[channel].isTimed) {
        dacs_[channel].code = code;
        show(channel);
    }
}

void tOutputs::show(u32 channel) {
    if (channel >= model_.outputs)
        return;
    const tDAC& dac = dacs_[channel];
    const tOutputView view{getValue(dac), dac.span / (1 << model_.outputBits), dac.offset};
    analog_.setOutput(channel, areAllAtZero_ ? tOutputView{} : view);
}

void tOutputs::setAllAtZero(bool on) {
    areAllAtZero_ = on;
    for (u32 channel = 0; channel < model_.outputs; ++channel)
        show(channel);
}

void tOutputs::update(u64 now) {
    for (u32 channel = 0; channel < model_.outputs; ++channel) {
        tDAC& dac = dacs_[channel];
        if (!dac.isTimed)
            continue;
        dac.code = dac.waitingCode;
        show(channel);
        updates_.note({now, channel, getValue(dac)});
    }
}

u32 tOutputs::getSamplesToRequest() const {
    u32 highest = 0;  // count at which the FIFO asks for more
    switch (request_) {
        case kWhileEmpty: break;
        case kBelowHalf:
        case kBelowHalfUntilFull: highest = fifo_.getDepth() / 2 - 1; break;
        case kWhileNotFull: highest = fifo_.getDepth() - 1; break;
    }
    return fifo_.getCount() > highest ? fifo_.getCount() - highest : 0;
}

void tOutputs::updateRefilling() {
    isRefilling_ = isLow() || (isRefilling_ && !fifo_.isFull());
}

}  // namespace nSimulation
