#include "kvvarop/cdio/tarsel/tTarselCDIOSubsystem.h"

#include "kvvarop/cdio/tCDIOFIFO.h"
#include "kvvarop/lookupSelectCode.h"

namespace nSylP100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nTarsel;

namespace {

constexpr u32 getSelectCode(u32 channel) {
    return lookupSelectCode(channel);
}

// clang-format off
constexpr tCDIOFIFODescription<tTarselChip> kInputBits{
    .data                 = kCDIData,
    .getSelectCode        = getSelectCode,
    .dmaSelect            = kCDIDMASelect,
    .isEmpty              = kCDIEmpty,
    .isFull               = kCDIFull,
    .isTransferRequested  = kCDITransferRequest,
    .isOverrun            = kCDIOverrun,
    .hasBufferError       = kCDIOverflow,
    .start                = {kStartCDI},
    .stop                 = {kStopCDI},
    .clear                = {kClearCDI},
    .requestsHalf         = kCDITransferCondition,
    .modeOption           = kCDIModeOption,
};

constexpr tCDIOFIFODescription<tTarselChip> kOutputBits{
    .data                 = kCDOData,
    .getSelectCode        = getSelectCode,
    .dmaSelect            = kCDODMASelect,
    .isEmpty              = kCDOEmpty,
    .isFull               = kCDOFull,
    .isTransferRequested  = kCDOTransferRequest,
    .isOverrun            = kCDOOverrun,
    .hasBufferError       = kCDOUnderflow,
    .start                = {kStartCDO},
    .stop                 = {kStopCDO},
    .clear                = {kClearCDO},
    .requestsHalf         = kCDOTransferCondition,
    .modeOption           = kCDOModeOption,
    .isResident           = kCDOFIFOResident,
    .acknowledgeUnderflow = kAcknowledgeCDOErrors,
    .strobe               = kStrobeCDO,
};
// clang-format on

using tTarselCDIFIFO = tCDIFIFO<tTarselChip, kInputBits>;
using tTarselCDOFIFO = tCDOFIFO<tTarselChip, kOutputBits>;

class tTarselCDIODispatcher final : public iCDIODispatcher {
  public:
    explicit tTarselCDIODispatcher(tTarselInterruptDispatcher& dispatcher) : dispatcher_(dispatcher) {}

    std::unique_ptr<iInterruptSource> makeSource(tCDIOInterruptKind kind) override {
        // In the order of the kinds.
        constexpr tTarselSource kSources[] = {kCDIOverrunSource,  kCDOOverrunSource, kCDOEmptySource,
                                              kCDIOverflowSource, kCDIRequestSource, kCDOUnderflowSource,
                                              kCDORequestSource};
        return sourceOf(dispatcher_, kSources[static_cast<u32>(kind)]);
    }

  private:
    tTarselInterruptDispatcher& dispatcher_;
};

// Lines of correlated output show the last sample that has left the FIFO, so a write goes through that. It is
// for the time when no output runs.
class tTarselImmedDigWriteRedirector final : public iImmedDigWriteRedirector {
  public:
    explicit tTarselImmedDigWriteRedirector(tBaseCDOFIFO& fifo) : fifo_(fifo) {}

    u32 write(u32 mask, u32 value, tStatus2& status) override {
        u32 levels = 0;
        fifo_.clear(status);
        read(nKvDigP100::kAllLines, levels, status);
        levels = (levels & ~mask) | (value & mask);
        std::array<u8, sizeof levels> sample{};
        for (u32 byte = 0; byte < sample.size(); ++byte)
            sample[byte] = static_cast<u8>(levels >> kBitsInSampleByte * byte);
        const u32 written = fifo_.write(sample.data(), fifo_.getBytesPerSample(), status);
        fifo_.strobe(status);
        return written;
    }
    void configureLines(u32 mask, u32 mode, tStatus2& status) override {
        getTarget().configureLines(mask, mode, status);
    }

  private:
    tBaseCDOFIFO& fifo_;
};

}  // namespace

tTarselCDIOSubsystem::tTarselCDIOSubsystem(const tCDIORecord& record, tTarselBus& bus,
                                           const tDeviceInfo& info, tStatus2& status) {
    tTarselCDIODispatcher dispatcher(*bus.getDispatcher());
    cdiFIFO = tryMake<tTarselCDIFIFO>(&status.code, record, dispatcher, *bus.getMap(), status);
    cdoFIFO = tryMake<tTarselCDOFIFO>(&status.code, record, dispatcher, *bus.getMap(), status);
    createTaps(bus.getDeviceGUID(), info, status);
    if (status.code >= 0)
        writeRedirector = tryMake<tTarselImmedDigWriteRedirector>(&status.code, *cdoFIFO);
}

}  // namespace nSylP100
