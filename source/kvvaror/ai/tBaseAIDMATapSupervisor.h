/*
 * Builds the supervisor of the DMA tap out of members that each look after one tie: the
 * reservation, the channel, the coordinator, the remainder and the events. The constructor puts
 * their addresses into the lists of reservers and linkers of the base, and the settings supply the
 * IDs by which the other supervisors are found.
 */
#pragma once

#include "kvrtkit/tDoneAndErrorEventRegistrarAndLinker.h"
#include "kvvaror/ai/aiSupervisors.h"
#include "kvvaror/ai/tAIReadable.h"
#include "kvvaror/ai/tTapReserver.h"

namespace nSylR100 {

using nSylP100::tBaseAIDMATap;

inline constexpr tSupervisorTraits<tBaseAIDMATap> kAIDMATapTraits{
    .unit = "tBaseAIDMATapSupervisor",
    .refusal = tReportID{305},
    .operations = kPassiveOperations<tBaseAIDMATap>,
};

// Connects the DMA tap with the channel and the transfer coordinator that bring the samples into the task's
// buffer, and the coordinator with the FIFO.
class tBaseAIDMATapSupervisor final
    : public tTrackedSupervisor<tBaseAIDMATap, tAIDMATapSettings, kAIDMATapTraits> {
  public:
    tBaseAIDMATapSupervisor();

  private:
    // Lets the transfer coordinator read the samples that DMA leaves in the FIFO.
    class tRemainderLinker final : public nKvRtkit100::iLinker {
      public:
        explicit tRemainderLinker(const tAIDMATapSettings& settings) : settings_(settings) {}
        void link(nKvRt100::iPrimitiveSupervisorMap& map, tStatus2& status) override;
        void linkResource(tStatus2& status) override;
        void unlinkResource(tStatus2& status) override;
        void unlink(tStatus2& status) override;

      private:
        nKvSerial100::iReadable<u8>* chooseReadable(tStatus2& status);

        // Refers to the supervisor's own record, so the linker sees new settings without being
        // told.
        const tAIDMATapSettings& settings_;
        tBaseAIDeviceFIFOSupervisor* fifo_ = nullptr;
        nKvBufD100::iDMATransferCoordinatorSupervisor* coordinator_ = nullptr;
        // The coordinator gets a plain pointer to one of these two readers, so they have to live
        // from linkResource until unlinkResource has withdrawn it.
        tAIReadable readable_;
        tDummyReadable nothing_;
    };

    void acceptSettings() override;
    void wakeWaiting(tBaseAIDMATap& tap, tStatus2& status) override;

    tTapReserver<tBaseAIDMATap> use_{getPrimitive()};
    // Pairs a getter with a setter: the number from getDMAChannelNumber goes to setDMAChannel. A
    // channel number has no null pointer to mean none, so kNoChannel is passed along.
    nKvRtkit100::tSingularLinker<tBaseAIDMATap, nKvBufD100::iDMAChannelSupervisor, u32> channel_{
        settings_.dmaChannelSupervisorID, getPrimitive(),
        &nKvBufD100::iDMAChannelSupervisor::getDMAChannelNumber, &tBaseAIDMATap::setDMAChannel,
        nSylP100::iAIDataPath::kNoChannel};
    // Uses the same supervisor ID as remainder_. Here the tap gets the coordinator as its
    // destination; there the coordinator gets its reader.
    nKvRtkit100::tSingularLinker<tBaseAIDMATap, nKvBufD100::iDMATransferCoordinatorSupervisor,
                                 nKvBufD100::iDMATransferCoordinator*>
        coordinator_{settings_.transferCoordinatorSupervisorID, getPrimitive(),
                     &nKvBufD100::iDMATransferCoordinatorSupervisor::getTransferCoordinator,
                     &tBaseAIDMATap::setDestination};
    tRemainderLinker remainder_{settings_};
    nKvRtkit100::tDoneAndErrorEventRegistrarAndLinker<tBaseAIDMATap> events_{runtime_, getPrimitive(),
                                                                             &tBaseAIDMATap::setEventSink};
};

}  // namespace nSylR100
