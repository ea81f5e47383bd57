#pragma once

#include "kvrtkit/tDoneAndErrorEventRegistrarAndLinker.h"
#include "kvtaskp/streams.h"
#include "kvvaror/ai/aiSupervisors.h"
#include "kvvaror/ai/tTapReserver.h"

namespace nSylR100 {

using nSylP100::tBaseAIImmediateDMATap;
using nSylP100::tBaseAIImmediateTap;

template <class Tap>
constexpr nKvRtkit100::tControlOperations<Tap> getImmediateTapOperations() {
    nKvRtkit100::tControlOperations<Tap> operations = kPassiveOperations<Tap>;
    if constexpr (std::is_same_v<Tap, tBaseAIImmediateTap>)
        operations.stop = &Tap::stop;
    return operations;
}

template <class Tap>
inline constexpr tSupervisorTraits<Tap> kAIImmediateTapTraits{
    .unit = "tBaseAIImmediateTapSupervisor",
    .refusal = tReportID{214},
    .operations = getImmediateTapOperations<Tap>(),
};

// Gives the application a stream that reads scans straight from the board, without a buffer: on demand out of
// the FIFO, or each scan of a sample clock as it comes.
template <class Tap>
class tBaseAIImmediateTapSupervisor
    : public tTrackedSupervisor<Tap, tAIImmediateTapSettings, kAIImmediateTapTraits<Tap>>,
      public nKvStream100::iInputStreamPrimitiveSupervisor,
      public nKvStream100::iInputStream {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    tBaseAIImmediateTapSupervisor();

    nKvStream100::iInputStream* getInputStream(tStatus2& status) override;
    u32 read(u32 scans, u32 timeout, void* buffer, const u8* mask, nKvStream100::iTimingListener* listener,
             tStatus2& status) override;
    u32 getAvailableSamples(tStatus2& status) override;
    u32 getSampleSizeInBytes() override;

  private:
    void acceptSettings() override;
    void applySettings(Tap& tap, tStatus2& status) override;
    void wakeWaiting(Tap& tap, tStatus2& status) override;

    tTapReserver<Tap> use_{this->getPrimitive()};
    nKvRtkit100::tDoneAndErrorEventRegistrarAndLinker<Tap> events_{this->runtime_, this->getPrimitive(),
                                                                   &Tap::setDoneEventSink};
    tHostTimeAbsolute nextTime_;  // of the next scan
};

extern template class tBaseAIImmediateTapSupervisor<tBaseAIImmediateTap>;
extern template class tBaseAIImmediateTapSupervisor<tBaseAIImmediateDMATap>;

// Tasks ask for this supervisor under two class names, one for each generation of boards.
class tAIImmediateTapSupervisor final : public tBaseAIImmediateTapSupervisor<tBaseAIImmediateTap> {};
class tTarselSylvarAIImmediateTapSupervisor final
    : public tBaseAIImmediateTapSupervisor<tBaseAIImmediateTap> {};

// Serves both generations, and also keeps a timed loop in step with the scans.
class tAIImmediateDMATapSupervisor final : public tBaseAIImmediateTapSupervisor<tBaseAIImmediateDMATap> {
  public:
    tAIImmediateDMATapSupervisor() { linkers_.members.push_back(&timedLoop_); }

  private:
    nKvRtkit100::tSchedulerActionLinker<tBaseAIImmediateDMATap> timedLoop_{settings_.schedulerActionID,
                                                                           getPrimitive()};
};

}  // namespace nSylR100
