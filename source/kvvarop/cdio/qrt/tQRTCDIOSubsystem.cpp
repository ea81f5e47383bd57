#include "kvvarop/cdio/qrt/tQRTCDIOSubsystem.h"

#include "kvvarop/cdio/tCDIOFIFO.h"

namespace nSylP100 {

using namespace nKvDigP100;
using namespace nSylRLP100::nQRT;
using nKvDiag100::tStatus2;

namespace {

// clang-format off
constexpr tCDIOFIFODescription<tCDIOChip> kQRTInputBits{
    .data                = kCDIData,
    .getSelectCode       = getDMAChannelBit,
    .dmaSelect           = kCDIDMAChannel,
    .isEmpty             = kIsCDIEmpty,
    .isFull              = kIsCDIFull,
    .isTransferRequested = kIsCDIRequesting,
    .hasBufferError      = kHasCDIOverflowed,
    .start               = {kRunCDI, 1},
    .stop                = {kRunCDI, 0},
    .clear               = {kClearCDI},
    .requestsHalf        = kCDIRequestCondition,
};

constexpr tCDIOFIFODescription<tCDIOChip> kQRTOutputBits{
    .data                = kCDOData,
    .getSelectCode       = getDMAChannelBit,
    .dmaSelect           = kCDODMAChannel,
    .isEmpty             = kIsCDOEmpty,
    .isFull              = kIsCDOFull,
    .isTransferRequested = kIsCDORequesting,
    .hasBufferError      = kHasCDOUnderflowed,
    .start               = {kRunCDO, 1},
    .stop                = {kRunCDO, 0},
    .clear               = {kClearCDO},
    .requestsHalf        = kCDORequestCondition,
    .strobe              = kCDOClockPolarity,
    .isStrobeAPulse      = true,
};
// clang-format on

using tQRTCDIFIFO = tCDIFIFO<tCDIOChip, kQRTInputBits>;
using tQRTCDOFIFO = tCDOFIFO<tCDIOChip, kQRTOutputBits>;

// The port in the chip knows only static lines. Correlated output has drivers of its own, and for the port
// its lines are inputs. When a line changes hands, the new driver is on before the old one goes off.
class tImmedDigWriteRedirector final : public iImmedDigWriteRedirector {
  public:
    tImmedDigWriteRedirector(tCDIO& map, tBaseCDOFIFO& fifo, tStatus2& status)
        : iImmedDigWriteRedirector(fifo), map_(map), lock_(syncOpen({}, &status.code)) {}

    void configureLines(u32 mask, u32 mode, tStatus2& status) override {
        const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
        const u32 staticLines = map_.getField(kStaticLineMask, &status);
        if (mode != kLineModeCorrelatedOutput) {
            getTarget().configureLines(mask, mode == kLineModeCorrelatedInput ? kLineModeInput : mode,
                                       status);
            return setStaticLines(staticLines | mask, status);
        }
        holdLevels(kStaticLineMask.mask() & ~staticLines & ~mask, status);
        setStaticLines(~mask, status);
        getTarget().configureLines(mask, kLineModeInput, status);
    }

  private:
    // Makes these lines static outputs with their present levels. An earlier correlated output has left them
    // behind, and they would follow the samples of the next one.
    void holdLevels(u32 lines, tStatus2& status) {
        if (lines == 0)
            return;
        u32 levels = 0;
        read(lines, levels, status);
        getTarget().write(lines, levels, status);
        getTarget().configureLines(lines, kLineModeOutput, status);
    }
    void setStaticLines(u32 lines, tStatus2& status) {
        map_.writeField(kStaticLineMask, lines, &status);
        map_.synchronize(&status);
    }

    tCDIO& map_;
    tSyncPointer lock_;
};

}  // namespace

tQRTCDIOSubsystem::tQRTCDIOSubsystem(const nSylRLP100::tCDIORecord& record, const tSylvarRegisterMaps& maps,
                                     const tDeviceInfo& info, tStatus2& status) {
    cdiFIFO = tryMake<tQRTCDIFIFO>(&status.code, record, *maps.cdioDispatcher, *maps.cdio, status);
    cdoFIFO = tryMake<tQRTCDOFIFO>(&status.code, record, *maps.cdioDispatcher, *maps.cdio, status);
    createTaps(maps.deviceGUID, info, status);
    if (status.code >= 0)
        writeRedirector = tryMake<tImmedDigWriteRedirector>(&status.code, *maps.cdio, *cdoFIFO, status);
}

}  // namespace nSylP100
