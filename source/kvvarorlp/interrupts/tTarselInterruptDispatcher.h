#pragma once

#include "kvchipp/tBusDispatcher.h"
#include "kvvarorlp/registers/tTarsel.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylRLP100 {

// The interrupt sources of the newer boards' ASIC.
// clang-format off
enum tTarselSource : u32 {
    kAIFIFODataSource            = 0,
    kAIFIFOOverflowSource        = 1,
    kConverterOverrunSource      = 2,
    kRecordEndSource             = 3,
    kSampleStartSource           = 6,
    kSampleEndSource             = 7,
    kBufferCountSource           = 8,   // terminal count of the output's buffer counter
    kAODataRequestSource         = 9,
    kAOFaultSource               = 10,  // 10 to 13
    kAOFIFOErrorSource           = 14,
    kAOUpdateSource              = 20,
    kCDIRequestSource            = 21,
    kCDIOverflowSource           = 22,
    kCDIOverrunSource            = 23,
    kCDORequestSource            = 24,
    kCDOUnderflowSource          = 25,
    kCDOOverrunSource            = 26,
    kCDOEmptySource              = 27,
    kChangeDetectionSource       = 28,
    kCounter0StatusSource        = 29,
    kCounter0TerminalCountSource = 30,
    kCounter1StatusSource        = 31,
    kCounter1TerminalCountSource = 32,
    kTarselSourceCount           = 33,
};
// clang-format on

class tTarselInterruptDispatcher;

// How a source is recognised, switched and acknowledged. Where fields are not enough for that, there is a
// function; its `word` is the status word of the source's group.
struct tTarselSourceRow {
    u32 source;
    nTarsel::tField asserted;
    nTarsel::tField enable;  // a bit of an enable register, or a command with its counterpart
    nTarsel::tField disable;
    nTarsel::tField acknowledge;       // width 0: none
    u32 partner = kTarselSourceCount;  // shares enable and acknowledge; the rows of a pair stand together
    bool (*isAsserted)(tTarselInterruptDispatcher&, u32 word) = nullptr;
    bool (*isSwitchedOn)(tTarselInterruptDispatcher&, u32 word) = nullptr;
    void (*switchTo)(tTarselInterruptDispatcher&, bool on, tStatus2*) = nullptr;
    void (*acknowledgeBy)(tTarselInterruptDispatcher&, tStatus2*) = nullptr;
};

// Owns the board's interrupt. Sources 1 and 2, 22 and 23, 25 and 26 share their enable and their acknowledge:
// disabling one of a pair stops the other.
class tTarselInterruptDispatcher : public tBusDispatcher<kTarselSourceCount> {
  public:
    tTarselInterruptDispatcher(nTarsel::tTarsel& map, u32 interruptNumber, tStatus2& status);
    ~tTarselInterruptDispatcher() override;

    // Enables source 28 for these lines.
    void enableChangeDetection(u32 lines, tStatus2& status);

    // ISR-safe. For users that poll a source or serve it by hand.
    bool isEnabled(u32 source, tStatus2& status);
    bool isAsserted(u32 source, tStatus2& status);  // looks at the hardware
    virtual void acknowledge(u32 source, tStatus2& status);

    nTarsel::tTarsel& getMap() const { return map_; }

  protected:
    using tRow = tTarselSourceRow;

    // A board that has the sources of the input FIFO elsewhere gives rows of its own for them.
    virtual const tRow* findRow(u32 source, tStatus2* status) const;
    virtual u32 readStatusWord(const tRow& row, tStatus2* status);
    virtual u32 serviceGroupA();
    void enableInterrupts(tStatus2& status) override;
    void disableInterrupts(tStatus2& status) override;

    // Serves the sources of group A behind those of the FIFO: the input's timing and counter 0.
    u32 serviceAITiming(u32 word);

    // Serves a table in its order. Unrolled, so that a row folds to the test of a bit.
    template <const auto& Rows, std::size_t First = 0>
    [[gnu::always_inline]] u32 serveRows(u32 word) {
        if constexpr (First == Rows.size()) {
            return kNotItsEvent;
        } else {
            constexpr bool kIsPair = Rows[First].partner != kTarselSourceCount;
            u32 answers = serve(Rows[First], word);
            if constexpr (kIsPair)
                answers |= serve(Rows[First + 1], word);
            if (answers != kNotItsEvent)
                acknowledge(Rows[First], nullptr);
            return answers | serveRows<Rows, First + (kIsPair ? 2 : 1)>(word);
        }
    }

  private:
    void switchSource(u32 source, bool on, tStatus2& status) override;
    u32 runPrimaryStage() override;
    u32 serviceChangeDetection();

    [[gnu::always_inline]] u32 serve(const tRow& row, u32 word) {
        // The status word has been read already, so its bit is looked at before anything that may need a
        // register.
        if (row.isAsserted == nullptr && row.asserted.extract(word) == 0)
            return kNotItsEvent;
        if (!isSwitchedOn(row, word) || !isAsserted(row, word))
            return kNotItsEvent;
        return isAwaited(row.source, row.partner) ? callPrimary(row.source) : dismiss(row);
    }
    [[gnu::always_inline]] bool isSwitchedOn(const tRow& row, u32 word) {
        if (row.isSwitchedOn != nullptr)
            return row.isSwitchedOn(*this, word);
        if (row.enable.width == 0)
            return isRequested(row.source);
        if (row.enable.id == nTarsel::kGroupCCommand)
            return (commands_ & row.enable.mask()) != 0;
        return map_.getField(row.enable, nullptr) != 0;
    }
    [[gnu::always_inline]] bool isAsserted(const tRow& row, u32 word) {
        return row.isAsserted != nullptr ? row.isAsserted(*this, word) : row.asserted.extract(word) != 0;
    }
    [[gnu::always_inline]] void acknowledge(const tRow& row, tStatus2* status) {
        if (row.acknowledgeBy != nullptr)
            row.acknowledgeBy(*this, status);
        else if (row.acknowledge.width != 0)
            map_.writeDirect(row.acknowledge.id, row.acknowledge.mask(), status);
    }
    [[gnu::cold]] u32 dismiss(const tRow& row);
    void switchRow(const tRow& row, bool on, tStatus2* status);

    bool isRequested(u32 source) const { return (requested_ >> source & 1) != 0; }
    // An enable that two sources share does not tell which of them has been switched on.
    bool isAwaited(u32 source, u32 partner) const {
        return hasHandler(source) && (partner == kTarselSourceCount || isRequested(source));
    }

    nTarsel::tTarsel& map_;

    // Written in atomic sequences only.
    std::atomic<u64> requested_ = 0;  // the sources that somebody has enabled
    std::atomic<u32> commands_ = 0;   // the enables that stand in no register, by the bits of their commands
};

}  // namespace nSylRLP100
