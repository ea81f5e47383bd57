#pragma once

#include "kvvarox/channels/tSharedValue.h"
#include "kvvarox/dio/staticExperts.h"

namespace nSylX100 {

// What the channels of a task agree on for one direction, and then what the analysis makes of it.
struct tCDIOTransfer {
    tSharedValue<i32> mechanism, condition;
    tSharedValue<u32> onboardOnly{};  // of an output: the samples stay in the FIFO

    bool isByDMA() const { return mechanism.value == kDMA || mechanism.value == kTransferMechanism12590; }
};

// The stream of a timed task, in the task's direction.
struct tCDIOStream {
    u32 bufferSize = 0;  // samples
    i32 acquisitionType = kFinite;
    u32 samplesPerChannel = 0;
    f64 rate = 0;
    u32 transferGranule = 0;  // 0: none
    i32 waitMode = kWaitYield;
    f64 sleepTime = 0;        // seconds
    bool overwrites = false;  // an input whose new samples may overwrite unread ones
    bool regenerates = false;
    bool fitsFIFO = false;  // all samples of a finite output without regeneration fit into the FIFO

    bool isFinite() const { return acquisitionType == kFinite; }
};

enum class tCDIOStreamKind { kOnDemand, kTimedInput, kTimedOutput };

// What the experts of a digital task share. In each compile the channel group and the device expert write it,
// and the channels and the stream builders read it.
class tCDIODeviceNode : public nKvDigX100::tDeviceNode {
  public:
    tCDIOStreamKind streamKind = tCDIOStreamKind::kOnDemand;            // the task's present kind of stream
    std::array<tCDIOTransfer, 2> transfers{{{{kDMA}, {kFIFONotEmpty}},  // by tDigChannelType
                                            {{kDMA}, {kRequestWholeFIFO}}}};
    tCDIOStream stream;
};

class tCDIOLineTree : public tLineTree {
  protected:
    std::unique_ptr<nKvDigX100::tDeviceNode> _createDeviceNode(tStatus2& status) override {
        return tryMake<tCDIODeviceNode>(&status.code);
    }
};

}  // namespace nSylX100
