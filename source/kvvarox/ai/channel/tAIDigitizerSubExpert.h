#pragma once

#include "kvvaror/settings/aiSettings.h"
#include "kvvarox/ai/channel/tAIChannelExpert.h"
#include "kvvarox/tSettingsManager.h"

namespace nSylX100 {

// The attributes by which the three triggers name a channel as their analog source; null where they name
// none.
struct tAnalogTriggerSources {
    const tAttribute<tName>* start = nullptr;
    const tAttribute<tName>* reference = nullptr;
    const tAttribute<tName>* pause = nullptr;
};

// What scanning accessories ask of the timing, in seconds.
struct tScanningTiming {
    enum tMode : u32 { kNoAccessory = 0, kScanned = 1, kTrackAndHold = 3 };

    tMode mode = kNoAccessory;
    f64 settlingTime = 0, trackTime = 0, holdTime = 0;
};

struct tAIDigitizerResult {
    u32 channelCount = 0;  // conversions of a scan: with hardware auto-zero one more than there are channels
    u32 repeatFactor = 1;  // how many channels in a row share one entry of the front end's list
    tScanningTiming scanning;
    tAISharedValues shared;
    std::optional<tAnalogTriggerSourceInfo> triggerSource;  // when a trigger names a channel
};

// The half of the analog-input device expert that deals with front end and converter. It owns the channels,
// in the order of their samples in a scan, and files the two blocks.
class tAIDigitizerSubExpert final : public iCommittedAttributeChangeHandler {
  public:
    using tChannels = std::vector<std::unique_ptr<tAIChannelExpert>>;

    tAIDigitizerSubExpert(iTaskFacade* task, const IkelmObjectEZPtr& device, const tBoardDescriptor& board,
                          tStatus2& status);

    // Chains the new channel to `parent`, which may be null. The retriever outlives it. A physical channel
    // that is in use gives kStatusPhysicalChannelUsedTwice, unless the board multiplexes.
    tAIChannelExpert* createChannel(const tName& name, const tPhysicalChannelConfiguration& physicalChannel,
                                    iAICalibrationDataRetriever& retriever, iChannelExpert* parent,
                                    tStatus2& status);
    void removeChannel(const tName& name);
    u32 getChannelCount() const { return static_cast<u32>(channels_.size()); }
    iAttribute* queryChannelAttribute(i32 id, const tName& channelName, tStatus2& status);
    nKvCond100::iSynchronousScanningMaster& getScanningMaster() { return scanningMaster_; }

    // ---- A compile, in this order

    void configureScanningProtocols(tStatus2& status);  // may reorder the channels
    // Gives kStatusNoDirectChannel when no channel gives a sample.
    tAIDigitizerResult compile(const tAnalogTriggerSources& triggerSources, tStatus2& status);
    u32 getSampleAggregateSize(bool isBuffered, i32 mechanism, tStatus2& status);  // bytes of one scan
    void setTransferValues(const tAITransferValues& values, tStatus2& status);
    void buildInputExpressions(u32 streamPrimitiveID, tStatus2& status);
    // Tells each channel its time in a scan: that of the first one, and what each further one adds to it.
    void setChannelTimes(f64k first, f64k period, tStatus2& status);

    // Both give kStatusChannelNotInTask for a channel that has no entry of its own in the front end's list.
    void handleRangeChange(const tName& channelName, const tScaledRange& range, tStatus2& status) override;
    void handleInputSourceChange(const tName& channelName, i32 positive, i32 negative,
                                 tStatus2& status) override;

  private:
    const tAIFrontEndCaps& getFrontEnd() const { return *board_.aiRecord->converter->frontEnd; }
    tChannels::const_iterator find(const tName& name) const;
    void setUpScanningMaster(tStatus2& status);

    tScanningTiming summarizeScanningTiming(tStatus2& status);
    void checkTriggerSourceChannels(const tAnalogTriggerSources& sources, tStatus2& status) const;
    void reportTriggerSource(i32 code, const tAttribute<tName>& source, tStatus2& status) const;
    u32 computeRepeatFactor(tStatus2& status) const;
    void compileChannels(const tAnalogTriggerSources& sources, tAIDigitizerResult& result, tStatus2& status);
    void checkSharedInputAttribute(const tAIChannelExpert& channel, tStatus2& status) const;
    u32 getConversionInterval(const tAISharedValues& shared) const;

    template <class Write>
    nSylP100::tAIChannelEntry* changeEntry(const tName& channelName, u32 code, u32 size, tStatus2& status,
                                           Write write);

    iTaskFacade* const task_;
    const tBoardDescriptor& board_;
    const tGUID device_;
    const bool isSimulated_;
    nKvCond100::tSynchronousScanningMaster scanningMaster_;
    tSettingsManager<nSylR100::tAIScanningFrontEndSettings> frontEnd_;
    tSettingsManager<nSylR100::tAIADCSettings> converter_;
    tChannels channels_;
    u32 repeatFactor_ = 1;  // of the last compile
};

}  // namespace nSylX100
