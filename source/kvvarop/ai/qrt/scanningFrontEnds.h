#pragma once

#include <array>
#include <span>

#include "kvqrt2p/tQRTHelper.h"
#include "kvvarop/ai/tBaseAIScanningFrontEndPrimitive.h"
#include "kvvarop/qrt/tSylvarRegisterMaps.h"
#include "kvvarop/tSettleTime.h"

// The front ends of the older boards. Each entry of the scan list sees its channel's connector, or an
// internal source that an input code names; its trims are loaded with it.
namespace nSylP100 {

class tRefVoltageController;

class tSylvarBaseAIScanningFrontEndPrimitive : public tBaseAIScanningFrontEndPrimitive {
  public:
    // An internal source, and the input selections by which a channel entry names it. An entry that sees the
    // connector has a channel as its positive selection, and the number 8 above it as its negative one.
    struct tInternalInput {
        i32 positive, negative;
        u32 code;
        bool needsBoth = false;  // else the positive selection alone makes the entry an internal one
    };

    void uncommit(nKvDiag100::tStatus2& status) override;

  protected:
    // What an entry sees. An entry with unknown selections sees what the one before it saw.
    struct tSelection {
        bool seesConnector = false;
        u32 code = 0;  // the channel, when it sees the connector
    };
    static constexpr u32 kMostChannels = 8;

    tSylvarBaseAIScanningFrontEndPrimitive(const nSylRLP100::tAIRecord& record,
                                           std::span<const tInternalInput> inputs,
                                           const tSylvarRegisterMaps& maps, tRefVoltageController& trims);

    // ---- What the boards differ in
    virtual void clearList(nKvDiag100::tStatus2& status);
    virtual void programEntry(const tAIChannelEntry& entry, const tSelection& selection,
                              nKvDiag100::tStatus2& status) = 0;
    virtual void finishList(const tSelection& last, nKvDiag100::tStatus2& status) = 0;
    virtual void waitSettle(nKvDiag100::tStatus2& status) { settling_.wait(status); }

    void programChannels(nKvDiag100::tStatus2& status) final;
    bool lags() const { return converter_.parameters->scanCountOffset != 0; }
    bool isFIFOFull(nKvDiag100::tStatus2& status);
    void loadTrims(const tAIChannelEntry& entry, const tSelection& selection, u32 filter,
                   nKvDiag100::tStatus2& status);
    void describeInput(u32 channelOrCode, const tSelection& selection, nKvDiag100::tStatus2& status);
    void setRange(const tAIChannelEntry& entry, nKvDiag100::tStatus2& status);
    void appendEntry(nKvDiag100::tStatus2& status);
    static u32 getChannel(const tAIChannelEntry& entry, const tSelection& selection) {
        return selection.seesConnector ? selection.code : entry.channel;
    }

    const nSylRLP100::tAIConverterRecord& converter_;
    const nSylRLP100::tAISettleTimes& times_;
    nKvQrt200::tQRTHelper chip_;
    nSylRLP100::tQRT_Sylvar& board_;
    tSettleTime settling_;

  private:
    bool isProgrammedAtCommit() const final { return !lags(); }
    bool hasHardwareForgotten() const final;
    void select(const tAIChannelEntry& entry, tSelection& selection) const;

    const std::span<const tInternalInput> inputs_;
    tRefVoltageController& trims_;
    u32 trimEpoch_ = 0;  // the trims' loading epoch when the list was programmed
};

// The " leg" and " lpl" boards switch their high ranges and their coupling by relays.
class tLegacyAIScanningFrontEndPrimitive : public tSylvarBaseAIScanningFrontEndPrimitive {
  protected:
    tLegacyAIScanningFrontEndPrimitive(const nSylRLP100::tAIRecord& record, const tSylvarRegisterMaps& maps,
                                       tRefVoltageController& trims);

    void finishList(const tSelection& last, nKvDiag100::tStatus2& status) override;
    void switchRelays(const tAIChannelEntry& entry, const tSelection& selection,
                      nSylRLP100::nQRT::tBoardField coupling, nKvDiag100::tStatus2& status);
    void noteSource(const tSelection& selection);

  private:
    // By input code.
    std::array<bool, kMostChannels> isHighRange_{};
    u32 couplings_ = 0, settledCouplings_ = 0;
    bool wasInternal_ = true;
};

// The front end of the " leg" boards.
class tLegacyNPAIScanningFrontEndPrimitive final : public tLegacyAIScanningFrontEndPrimitive {
  public:
    tLegacyNPAIScanningFrontEndPrimitive(const nSylRLP100::tAIRecord& record, const tSylvarRegisterMaps& maps,
                                         tRefVoltageController& trims)
        : tLegacyAIScanningFrontEndPrimitive(record, maps, trims) {}

  private:
    bool isProgrammedForEachRun(nKvDiag100::tStatus2&) override { return lags(); }
    void clearList(nKvDiag100::tStatus2& status) override;
    void issueConvert(nKvDiag100::tStatus2& status);
    void programEntry(const tAIChannelEntry& entry, const tSelection& selection,
                      nKvDiag100::tStatus2& status) override;
};

// The front end of the " lpl" boards.
class tLegacyPellumAIScanningFrontEndPrimitive final : public tLegacyAIScanningFrontEndPrimitive {
  public:
    tLegacyPellumAIScanningFrontEndPrimitive(const nSylRLP100::tAIRecord& record,
                                             const tSylvarRegisterMaps& maps, tRefVoltageController& trims,
                                             nKvDiag100::tStatus2& status);

  private:
    bool isProgrammedForEachRun(nKvDiag100::tStatus2& status) override;
    void programEntry(const tAIChannelEntry& entry, const tSelection& selection,
                      nKvDiag100::tStatus2& status) override;
    void finishList(const tSelection& last, nKvDiag100::tStatus2& status) override;
    void waitSettle(nKvDiag100::tStatus2& status) override;

    const u32 filterDelay_;  // microseconds
    const bool settlesPrecisely_;
    std::array<u32, kMostChannels> filters_{};  // by channel
};

// The front end of the "pell" and "  np" boards.
class tNonLegacyAIScanningFrontEndPrimitive final : public tSylvarBaseAIScanningFrontEndPrimitive {
  public:
    tNonLegacyAIScanningFrontEndPrimitive(const nSylRLP100::tAIRecord& record,
                                          const tSylvarRegisterMaps& maps, tRefVoltageController& trims);

  private:
    bool isProgrammedForEachRun(nKvDiag100::tStatus2& status) override {
        return hasFPGA_ && isFIFOFull(status);
    }
    void programEntry(const tAIChannelEntry& entry, const tSelection& selection,
                      nKvDiag100::tStatus2& status) override;
    void finishList(const tSelection&, nKvDiag100::tStatus2&) override {}
    void connect(const tSelection& selection, nKvDiag100::tStatus2& status);
    void changeMode(nSylRLP100::nQRT::tBoardField command, u32 settleTime, nKvDiag100::tStatus2& status);

    const bool hasFPGA_;
    std::array<const nSylRLP100::tScaledRange*, kMostChannels> ranges_{};  // null until the first list
    i64 inputCode_ = -1;                                                   // -1: none that has settled
};

}  // namespace nSylP100
