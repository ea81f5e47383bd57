#pragma once

#include "kvchipp/tTwoStageDispatcher.h"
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

// How a source is told, switched and acknowledged. A function stands where the fields do not say it all.
struct tTarselSourceRow {
    u32 source;
    nTarsel::tField asserted;
    nTarsel::tField enable;  // a bit of an enable register, or a command with its counterpart
    nTarsel::tField disable;
    nTarsel::tField acknowledge;       // width 0: none
    u32 partner = kTarselSourceCount;  // shares enable and acknowledge
    bool (*isAsserted)(tTarselInterruptDispatcher&, u32 word) = nullptr;
    bool (*isSwitchedOn)(tTarselInterruptDispatcher&) = nullptr;
    void (*switchTo)(tTarselInterruptDispatcher&, bool on, tStatus2*) = nullptr;
    void (*acknowledgeBy)(tTarselInterruptDispatcher&, tStatus2*) = nullptr;
};

// Owns the board's interrupt. Sources 1 and 2, 22 and 23, 25 and 26 share their enable and their acknowledge:
// disabling one of a pair stops the other.
class tTarselInterruptDispatcher : public tTwoStageDispatcher<kTarselSourceCount> {
  public:
    tTarselInterruptDispatcher(nTarsel::tTarsel& map, u32 interruptNumber, tStatus2& status);
    ~tTarselInterruptDispatcher() override;

    // Enables source 28 for these lines.
    void enableChangeDetection(u32 lines, tStatus2& status);

    // For users that poll a source or serve it by hand.
    virtual bool isEnabled(u32 source, tStatus2& status);
    virtual bool isAsserted(u32 source, tStatus2& status);  // looks at the hardware
    virtual void acknowledge(u32 source, tStatus2& status);

    nTarsel::tTarsel& getMap() const { return map_; }

  protected:
    // The status word of group A; false when there is nothing to serve in it.
    virtual bool readGroupA(u32& word);
    virtual void enableInterrupts(tStatus2& status);
    virtual void disableInterrupts(tStatus2& status);

    // Analog input and counter 0, in the order of service. Boards that have a source elsewhere change its
    // row.
    std::array<tTarselSourceRow, 10> groupA_;

  private:
    struct tPrimaryInterruptResolver final : iBusInterruptResolver {
        explicit tPrimaryInterruptResolver(tTarselInterruptDispatcher& owner) : owner(owner) {}
        u32 resolve() override { return owner.runPrimaryStage(); }
        tTarselInterruptDispatcher& owner;
    };
    struct tSecondaryInterruptResolver final : iBusInterruptResolver {
        explicit tSecondaryInterruptResolver(tTarselInterruptDispatcher& owner) : owner(owner) {}
        u32 resolve() override {
            owner.runSecondaryStage();
            return 1;
        }
        tTarselInterruptDispatcher& owner;
    };

    void connect(tStatus2& status) override;
    void disconnect(tStatus2& status) override;
    void switchSource(u32 source, bool on, tStatus2& status) override;

    u32 runPrimaryStage();
    u32 serveChange();
    u32 serve(std::span<const tTarselSourceRow> rows, u32 word);
    u32 serve(const tTarselSourceRow& row, u32 word);
    const tTarselSourceRow* findRow(u32 source, tStatus2* status) const;
    bool isSwitchedOn(const tTarselSourceRow& row);
    bool isAsserted(const tTarselSourceRow& row, u32 word);
    void switchRow(const tTarselSourceRow& row, bool on, tStatus2* status);
    void acknowledge(const tTarselSourceRow& row, tStatus2* status);
    bool isRequested(u32 source) const { return (requested_ >> source & 1) != 0; }

    nTarsel::tTarsel& map_;
    const u32 interruptNumber_;
    u32 attachment_ = 0;
    tPrimaryInterruptResolver primary_{*this};
    tSecondaryInterruptResolver secondary_{*this};

    // Written in atomic sequences only.
    std::atomic<u64> requested_ = 0;  // the sources that somebody has enabled
    std::atomic<u32> commands_ = 0;   // the enables that stand in no register, by the bits of their commands
};

}  // namespace nSylRLP100
