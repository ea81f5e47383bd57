/*
 * Binds the generic FIFO templates to the Tarsel chip and builds a board's clocked digital input
 * and output from them. Two constant tables name the register fields of each direction and serve
 * as template arguments, so they must stay constexpr. The constructor makes a dispatcher that
 * supplies the FIFOs' interrupt sources, then both FIFOs, the taps, and last the redirector, which
 * needs the output FIFO.
 */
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

// In the output direction the buffer error is an underflow, where the input's is an overflow. The
// last three members have no counterpart in the input table, which leaves them at their defaults.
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
        // The kind's value is the index, so a change in the order of tCDIOInterruptKind must be
        // repeated in the table: value 2 yields kCDOEmptySource, and 6, the last,
        // kCDORequestSource.
        return sourceOf(dispatcher_, kSources[static_cast<u32>(kind)]);
    }

  private:
    tTarselInterruptDispatcher& dispatcher_;
};

// The ASIC's port knows the correlated modes itself.
class tTarselImmedDigWriteRedirector final : public iImmedDigWriteRedirector {
  public:
    using iImmedDigWriteRedirector::iImmedDigWriteRedirector;

    void configureLines(u32 mask, u32 mode, tStatus2& status) override {
        getTarget().configureLines(mask, mode, status);
    }
};

}  // namespace

tTarselCDIOSubsystem::tTarselCDIOSubsystem(const tCDIORecord& record, tTarselBus& bus,
                                           const tDeviceInfo& info, tStatus2& status) {
    // Lives only until the constructor returns, so the FIFOs may use it while they are built but
    // must not keep a reference to it.
    tTarselCDIODispatcher dispatcher(*bus.getDispatcher());
    cdiFIFO = tryMake<tTarselCDIFIFO>(&status.code, record, dispatcher, *bus.getMap(), status);
    cdoFIFO = tryMake<tTarselCDOFIFO>(&status.code, record, dispatcher, *bus.getMap(), status);
    createTaps(bus.getDeviceGUID(), info, status);
    // After a failure cdoFIFO can be null, and must not be dereferenced.
    if (status.code >= 0)
        writeRedirector = tryMake<tTarselImmedDigWriteRedirector>(&status.code, *cdoFIFO);
}

}  // namespace nSylP100
