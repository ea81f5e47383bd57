/*
 * Declares a traits constant and a supervisor for each way of output. The traits map control steps
 * to methods of the writer; the common template hands the settings record to it. Each derived
 * supervisor then lists linkers, and a linker names the ID of another supervisor, the getter to
 * ask there and the setter that takes the answer to the writer. The immediate supervisor also has
 * reservers, a registrar for events and a stream interface.
 */
#pragma once

#include "kvrtkit/tDoneAndErrorEventRegistrarAndLinker.h"
#include "kvvaror/aoRefactor/tAOImmedWriter.h"
#include "kvvaror/aoRefactor/tAOInterruptWriter.h"
#include "kvvaror/aoRefactor/tAO_DACSupervisor.h"
#include "kvvaror/aoRefactor/tAO_DMAWriter.h"
#include "kvvaror/aoRefactor/timingSupervisors.h"

// The supervisors of the three ways in which samples reach the outputs.
namespace nSylR100 {

// Creates a new writer for each reservation, and gives it the record at the beginning of the settings.
template <class Writer, class Settings, const tSupervisorTraits<Writer>& kTraits>
class tAOWriterSupervisor
    : public tTrackedSupervisor<Writer, Settings, kTraits,
                                nKvRtkit100::tSingularORBEnabledCreator<Writer, iAOWriterFactory<Writer>>> {
  private:
    // Final, so a derived supervisor cannot change what the writer gets: the settings_ held here.
    void applySettings(Writer& writer, nKvDiag100::tStatus2&) final { writer.setSettings(this->settings_); }
};

// ---- By DMA

inline constexpr tSupervisorTraits<tAO_DMAWriter> kAO_DMAWriterTraits{
    .unit = "tAO_DMAWriterSupervisor",
    .capabilities = nKvRtkit100::kSupCanAll,
    .operations = {.commit = &tAO_DMAWriter::commit,
                   .arm = &tAO_DMAWriter::arm,
                   .start = &tAO_DMAWriter::start,
                   .stop = &tAO_DMAWriter::stop,
                   .disarm = &tAO_DMAWriter::disarm,
                   .uncommit = &tAO_DMAWriter::uncommit},
    .order = tControlOrder::kOperationOnly,
};

// Sends channel number, channel, coordinator and timing to the writer, each through a linker of
// its own.
class tAO_DMAWriterSupervisor final
    : public tAOWriterSupervisor<tAO_DMAWriter, tAO_DMAWriterSettings, kAO_DMAWriterTraits> {
  public:
    // The list holds pointers to members of this same object. Declaring another linker below is
    // not enough: it must be entered here too.
    tAO_DMAWriterSupervisor() { linkers_.members = {&timing_, &channelNumber_, &channel_, &coordinator_}; }

  private:
    void wakeWaiting(tAO_DMAWriter& writer, nKvDiag100::tStatus2&) override { writer.cancel(); }

    using iChannelSupervisor = nKvBufD100::iDMAChannelSupervisor;
    using iCoordinatorSupervisor = nKvBufD100::iDMATransferCoordinatorSupervisor;

    // settings_ and getPrimitive() belong to the base class, which is constructed before this
    // member, so the initializers here may use them.
    tAOTimingLinker<tAO_DMAWriter> timing_{settings_.timingSupervisorID, getPrimitive(),
                                           &iAOTimingSupervisor::getTiming, &tAO_DMAWriter::setTiming};
    // Asks the same supervisor as channel_ does, but for the number instead of the object. Both
    // depend on dmaChannelSupervisorID.
    nKvRtkit100::tRefusableLinker<tAO_DMAWriter, iChannelSupervisor, u32> channelNumber_{
        settings_.dmaChannelSupervisorID, getPrimitive(), &iChannelSupervisor::getDMAChannelNumber,
        &tAO_DMAWriter::setDMAChannelNumber, nSylP100::iAO_FIFO::kNoChannel};
    nKvRtkit100::tSingularLinker<tAO_DMAWriter, iChannelSupervisor, iDMAChannel*> channel_{
        settings_.dmaChannelSupervisorID, getPrimitive(), &iChannelSupervisor::getDMAChannel,
        &tAO_DMAWriter::setDMAChannel};
    nKvRtkit100::tSingularLinker<tAO_DMAWriter, iCoordinatorSupervisor, nKvBufD100::iDMATransferCoordinator*>
        coordinator_{settings_.transferCoordinatorSupervisorID, getPrimitive(),
                     &iCoordinatorSupervisor::getTransferCoordinator, &tAO_DMAWriter::setTransferCoordinator};
};

// ---- By interrupts

inline constexpr tSupervisorTraits<tAOInterruptWriter> kAOInterruptWriterTraits{
    .unit = "tAOInterruptWriterSupervisor",
    .capabilities = nKvRtkit100::kSupCanAll,
    .operations = {.commit = &tAOInterruptWriter::commit,
                   .arm = &tAOInterruptWriter::arm,
                   .start = &tAOInterruptWriter::start,
                   .stop = &tAOInterruptWriter::stop,
                   .uncommit = &tAOInterruptWriter::uncommit},
    .order = tControlOrder::kOperationOnly,
};

// Differs from the DMA supervisor in that its traits name no disarm operation and it does not
// override wakeWaiting(). A readable buffer takes the place of channel and coordinator.
class tAOInterruptWriterSupervisor final
    : public tAOWriterSupervisor<tAOInterruptWriter, tAOInterruptWriterSettings, kAOInterruptWriterTraits> {
  public:
    tAOInterruptWriterSupervisor() { linkers_.members = {&timing_, &buffer_}; }

  private:
    using iBufferSupervisor = nKvBufR100::iBufferReadablePrimitiveSupervisor<u8>;

    tAOTimingLinker<tAOInterruptWriter> timing_{settings_.timingSupervisorID, getPrimitive(),
                                                &iAOTimingSupervisor::getTiming,
                                                &tAOInterruptWriter::setTiming};
    // The writer reads bytes, so the supervisor that this ID names must offer the u8 form of the
    // reading interface.
    nKvRtkit100::tSingularLinker<tAOInterruptWriter, iBufferSupervisor, nKvBufR100::iBufferReadable<u8>*>
        buffer_{settings_.outputBufferSupervisorID, getPrimitive(), &iBufferSupervisor::getBufferReadable,
                &tAOInterruptWriter::setSource};
};

// ---- At once

inline constexpr tSupervisorTraits<iAOImmedWriter> kAOImmedWriterTraits{
    .unit = "tAOImmedWriterSupervisor",
    .capabilities = nKvRtkit100::kSupCanStop,
    .order = tControlOrder::kOwnCodesFirst,
};

// Only its stop ends a task without a buffer, so the supervisor posts the done event itself.
class tAOImmedWriterSupervisor final
    : public tAOWriterSupervisor<iAOImmedWriter, tAOImmedWriterSettings, kAOImmedWriterTraits>,
      public nKvStream100::iOutputStreamPrimitiveSupervisor {
  public:
    tAOImmedWriterSupervisor();

    // The writer itself is the stream. With an error on entry the answer is null and the status
    // stays as it was.
    nKvStream100::iOutputStream* getOutputStream(tStatus2& status) override {
        return status.code >= 0 ? getPrimitive() : nullptr;
    }

  private:
    // The stream found here is the one to which controlOwn() posts; that method reports an error
    // if there is none.
    void findServices(tStatus2& status) override { events_.findStream(status); }
    void acceptSettings() override;
    // Returns whether the code was dealt with here: true for kControlStop, even if posting fails,
    // and false for any other code. Neither parameter block is read.
    bool controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                    tStatus2& status) override;

    // Derived by acceptSettings(), so that the setting itself stays as it arrived. With a
    // timingSupervisorID of 7, a softwareUpdate of 1 gives 7 and a softwareUpdate of 0 gives
    // kNoPrimitiveID.
    u32 timingID_ = kNoPrimitiveID;  // none unless software triggers the updates
    nKvRtkit100::tDoneAndErrorEventRegistrar events_{runtime_};
    nKvRtkit100::tSingularLinker<iAOImmedWriter, iAO_DACSupervisor, nSylP100::tAO_DACArray*> dacs_{
        settings_.dacSupervisorID, getPrimitive(), &iAO_DACSupervisor::getMultiDAC,
        &iAOImmedWriter::setMultiDAC};
    // Optional, because timingID_ is kNoPrimitiveID when software does not trigger the updates,
    // and then there is no supervisor to ask.
    tAOTimingLinker<iAOImmedWriter> timing_{timingID_,
                                            getPrimitive(),
                                            &iAOTimingSupervisor::getTiming,
                                            &iAOImmedWriter::setTiming,
                                            nullptr,
                                            nKvRtkit100::tLinkNeed::kOptional};
};

}  // namespace nSylR100
