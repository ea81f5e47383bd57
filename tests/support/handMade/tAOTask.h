#pragma once

#include <vector>

#include "kvbufp/dma.h"
#include "kvbufp/streamSettings.h"
#include "kvrtp/runtime.h"
#include "kvvarop/aoRefactor/aoInterfaces.h"
#include "kvvaror/settings/aoSettings.h"
#include "simulation/tBoard.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

// An output task made of settings blocks alone, filled in as the experts do it, and short words for what an
// application does with it. Each operation answers its status code.
class tAOTask {
  public:
    enum tWay { kOnDemand, kAllAtOnce, kSinglePoint, kByDMA, kByInterrupt };
    enum tID : u32 { kDACs = 1, kTiming, kWriter, kClockWait, kStream, kBuffer, kChannel, kCoordinator };

    struct tPlan {
        tWay way = kOnDemand;
        std::vector<u32> channels{0};
        u32 updates = 0;     // 0: until it is stopped
        u32 bufferSize = 0;  // updates; 0: as many as the run has
        u32 interval = 200;  // of 20 MHz
        nSylP100::tAORequestCondition condition = nSylP100::kAORequestBelowHalf;  // of interrupts
        bool isRegenerating = false, isOnboardOnly = false;
        // Of the board. With a ring, the FIFO is a window of its memory.
        u32 fifoSize = 8191, granularity = 1;  // samples
        bool hasRing = false;
        u32 resolution = 16;
        u32 endlessCount = 0xFFFFFFFE;
    };

    tAOTask(const nKvBroker100::tGUID& device, const tPlan& plan);

    i32 apply();  // files the blocks in the runtime, or updates what it has of them
    i32 bringUp();
    i32 commit();
    i32 start();
    i32 stop();
    i32 uncommit();
    i32 control(u32 id, u32 code, nKvRt100::iControlParameterBlock* in = nullptr,
                nKvRt100::iControlParameterBlock* out = nullptr);
    i64 ask(u32 id, u32 code, u32 value);  // the u32 that comes back, or the error
    u64 countUpdates();
    nSylP100::iAOTiming& getTiming();  // while it is reserved

    i32 write(const std::vector<i16>& codes, u32 timeout = 0);
    // The next updates of a row in which each code tells its update and channel; from any one thread.
    i32 writeRamp(u32 updates, u32 timeout = 0);
    static i16 getCode(u64 update, u32 channel) { return static_cast<i16>(update + 10'000 * channel); }
    // How many updates the board has put out, as long as they are that row, begun anew after each period,
    // and in step with the clock; -1 when anything else came.
    i64 checkRamp(const std::vector<nSimulation::tUpdate>& updates, u32 period = ~0u,
                  bool isEvenlySpaced = true) const;

    std::vector<i32> takeDoneEvents(u32 timeout = 5000);  // their codes

    const tPlan plan;
    u64 written = 0;  // updates of the row
    std::unique_ptr<nKvRt110::iRuntime> runtime;

    tAO_DACSettings dacs;
    tAORefactorTimingSettings timing;
    tAOImmedWriterSettings immediateWriter;
    tAO_DMAWriterSettings dmaWriter;
    tAOInterruptWriterSettings interruptWriter;
    tAOWaitForNextSampleClockSettings clockWait;
    nKvBufR100::tBufferOutputStreamUserModeSettings stream;
    nKvBufR100::tBufferOutputStreamKernelModeSettings buffer;
    nKvBufD100::tDMATapPrimitiveSettings channel;
    nKvBufD100::tDMATransferCoordinatorPrimitiveSettingsEx coordinator;

  private:
    void describeTiming(const nKvBroker100::tGUID& device);
    void describeTransfer(const nKvBroker100::tGUID& device);
    bool isBuffered() const { return plan.way >= kByDMA; }
    bool accepts(const nKvRt100::tControlOperation& operation) const;
    i32 run(std::initializer_list<nKvRt100::tControlOperation> operations);
};

// Reserved, linked and committed, with so many updates of the ramp written.
void prepare(tAOTask& task, u32 updates = 0);
// Starts and stops a finite run: every update of the ramp goes out, and its end is told once.
void expectWholeRun(nSimulation::tBoard& board, tAOTask& task, u32 period = ~0u);

}  // namespace nSylR100
