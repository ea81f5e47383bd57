/*
 * Gives an interrupt tap an object to call for moving samples and for reporting the end, and
 * passes both calls on to the task's buffer. The linker inside the supervisor owns that object and
 * decides when the tap may hold it.
 */
#pragma once

#include "kvbufp/buffers.h"
#include "kvvaror/ai/aiSupervisors.h"
#include "kvvaror/ai/tAIReadable.h"
#include "kvvaror/ai/tTapReserver.h"

namespace nSylR100 {

using nSylP100::tBaseAIInterruptTap;

// Where an interrupt tap puts the samples: out of the FIFO into a buffer of the task.
class tAIInterruptTapDestination final : public tBaseAIInterruptTap::iDestination {
  public:
    tAIReadable source;
    nKvBufR100::iBufferWriteable* buffer = nullptr;

    // The buffer does the pulling and gets the FIFO as its source. The source deals in whole
    // samples: a request for 7 bytes makes it ask the FIFO for 3 samples, or 6 bytes.
    u32 transfer(u32 bytes, nKvDiag100::tStatus2& status) override {
        return buffer->transfer(&source, bytes, status);
    }
    void reportEnd(const nKvDiag100::tStatus2& result, nKvDiag100::tStatus2& status) override {
        buffer->reportEnd(result, status);
    }
};

inline constexpr tSupervisorTraits<tBaseAIInterruptTap> kAIInterruptTapTraits{
    .unit = "tBaseAIInterruptTapSupervisor",
    .refusal = tReportID{200},
    .operations = kPassiveOperations<tBaseAIInterruptTap>,
};

// Connects the interrupt tap with the FIFO and with the task's buffer.
class tBaseAIInterruptTapSupervisor final
    : public tTrackedSupervisor<tBaseAIInterruptTap, tAIInterruptTapSettings, kAIInterruptTapTraits> {
  public:
    tBaseAIInterruptTapSupervisor();

  private:
    class tDestinationLinker final : public nKvRtkit100::iLinker {
      public:
        tDestinationLinker(const tAIInterruptTapSettings& settings, tBaseAIInterruptTap* const& tap)
            : settings_(settings), tap_(tap) {}
        void link(nKvRt100::iPrimitiveSupervisorMap& map, tStatus2& status) override;
        void linkResource(tStatus2& status) override;
        void unlinkResource(tStatus2& status) override;
        void unlink(tStatus2& status) override;

      private:
        const tAIInterruptTapSettings& settings_;
        // A reference to the supervisor's pointer and not a copy, so the tests for null see its
        // present value.
        tBaseAIInterruptTap* const& tap_;
        nKvBufR100::iBufferWriteablePrimitiveSupervisor* buffer_ = nullptr;
        tBaseAIDeviceFIFOSupervisor* fifo_ = nullptr;
        tAIInterruptTapDestination destination_;
    };

    tTapReserver<tBaseAIInterruptTap> use_{getPrimitive()};
    // getPrimitive has to return a reference to a lasting pointer here; one to a temporary would
    // dangle in the linker.
    tDestinationLinker destination_{settings_, getPrimitive()};
};

}  // namespace nSylR100
