#include "kvtaskp_task/tDataPath.h"

#include "kvdiagp/statusHelpers.h"
#include "kvtaskp/terminals.h"
#include "kvtaskp_task/tTaskExperts.h"

namespace nKvExpert200 {

using nKvDiag100::tStatus2;

void tDataPath::prepare(const tTaskExperts& experts, tStatus2& status) {
    if (isPrepared_ || status.code < 0)
        return;
    findStream(experts, status);
    findExpressions(experts, status);
    isPrepared_ = status.code >= 0;
}

// Of each provider the first terminal of the direction counts.
void tDataPath::findStream(const tTaskExperts& experts, tStatus2& status) {
    primitiveID_ = nKvRt100::kNoPrimitiveID;
    for (auto* const provider : experts.findOffers<nKvScale200::iTerminalProviderExpert>(status)) {
        tItemList<nKvScale200::tTerminal> terminals;
        u32 provided = 0;
        provider->addTerminals(terminals, provided, status);
        const auto terminal = std::ranges::find_if(terminals.items, [this](const auto& candidate) {
            const nKvScale200::iStreamFlavor* const flavor = candidate.getStreamFlavor();
            return flavor != nullptr && (flavor->isInput() != 0) == (direction_ == kInput);
        });
        if (terminal == terminals.items.end())
            continue;
        if (primitiveID_ != nKvRt100::kNoPrimitiveID && primitiveID_ != terminal->getPrimitiveID())
            return raise(status, kStatusNotSupported);
        primitiveID_ = terminal->getPrimitiveID();
        frameWidth_ = terminal->getRawDataWidth();
    }
    if (primitiveID_ == nKvRt100::kNoPrimitiveID)
        raise(status, kStatusNotSupported);
}

void tDataPath::findExpressions(const tTaskExperts& experts, tStatus2& status) {
    const auto& channels = experts.getChannels();
    if (!tryAllocate(&status.code, [&] {
            inputs_.assign(channels.size(), nullptr);
            outputs_.assign(channels.size(), nullptr);
        }))
        return;
    for (std::size_t index = 0; index < channels.size(); ++index) {
        u32 unused = 0;
        if (direction_ == kInput) {
            if (auto* input = queryTowardsParent<nKvScale200::iInputProviderExpert>(*channels[index], status))
                inputs_[index] = input->getScaledInputExpression(unused, status);
        } else if (auto* output =
                       queryTowardsParent<nKvScale200::iOutputProviderExpert>(*channels[index], status)) {
            outputs_[index] = output->getScaledOutputExpression(unused, status);
        }
    }
}

u8* tDataPath::getFrames(u32 count, tStatus2& status) {
    const u64 bytes = u64{count} * frameWidth_;
    if (bytes > frames_.max_size())
        raise(status, kStatusNoMemory);
    else if (bytes > frames_.size())
        tryAllocate(&status.code, [&] { frames_.resize(static_cast<std::size_t>(bytes)); });
    return frames_.data();
}

void tDataPath::scaleInput(u32 count, f64* values, tStatus2& status) const {
    nKvScale200::evaluateFrames(inputs_, {frames_.data(), frameWidth_, count}, values, status);
}

void tDataPath::scaleOutput(const f64* values, u32 count, tStatus2& status) {
    nKvScale200::evaluateFrames(outputs_, values, {frames_.data(), frameWidth_, count}, status);
}

}  // namespace nKvExpert200
