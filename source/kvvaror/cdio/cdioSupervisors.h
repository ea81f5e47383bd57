/*
 * Binds each FIFO and tap to its settings and to the resources that it needs while a task holds
 * it. The common base keeps the primitive and the settings, and the classes here add what differs:
 * how settings are applied, which linker joins the tap to its buffer, and how a waiting thread is
 * released. The DMA and interrupt supervisors own an endpoint and enter it in `linkers_`, through
 * which the base links it. The interrupt endpoints look up the FIFO supervisors by their type. The
 * immediate supervisors have no endpoint, but serve as the stream themselves and reserve the
 * events for a run's end.
 */
#pragma once

#include <optional>

#include "kvrtkit/tDoneAndErrorEventRegistrarAndLinker.h"
#include "kvtaskp/streams.h"
#include "kvvaror/cdio/cdioControls.h"
#include "kvvaror/cdio/cdioEndpoints.h"
#include "kvvaror/settings/cdioSettings.h"
#include "kvvaror/tDoneObserver.h"

// The supervisors of correlated digital input (CDI) and output (CDO), on boards of both generations: one for
// the FIFO of a direction, and one for each way to its samples.
namespace nSylR100 {

// ---- FIFOs

template <class FIFO, class Settings, const tPlainTraits<FIFO>& kTraits>
class tCDIOFIFOSupervisor : public tPlainSupervisor<FIFO, Settings, kTraits> {
    // The initializer goes by position, so its order must match the members of the FIFO's
    // settings. `this->` is needed because the base depends on the template parameters.
    void applySettings(FIFO& fifo, nKvDiag100::tStatus2&) final {
        fifo.settings = {this->settings_.transferCondition, this->settings_.fifoModeWord};
    }
};

// A class of its own rather than an alias, as is the output one below. The interrupt endpoints
// name these types when they search the map for the FIFO.
class tBaseCDIFIFOSupervisor final
    : public tCDIOFIFOSupervisor<nSylP100::tBaseCDIFIFO, tCDIFIFOSettings, nCDIOControls::kCDIFIFO> {};
class tBaseCDOFIFOSupervisor final
    : public tCDIOFIFOSupervisor<nSylP100::tBaseCDOFIFO, tCDOFIFOSettings, nCDIOControls::kCDOFIFO> {};

// ---- DMA taps

using tCDIDMATapDestination = tCDIODMAEndpoint<nSylP100::tBaseCDIDMATap, tCDIDMATapSettings>;
using tCDODMATapSource = tCDIODMAEndpoint<nSylP100::tBaseCDODMATap, tCDODMATapSettings>;

// Gives access to the input DMA tap without knowledge of the supervisor's template base.
class iCDIDMATapSupervisor : public virtual nKvBroker100::tObject {
  public:
    virtual nSylP100::tBaseCDIDMATap* getDMATap() = 0;  // null while none is reserved
};

class tBaseCDIDMATapSupervisor final
    : public tPlainSupervisor<nSylP100::tBaseCDIDMATap, tCDIDMATapSettings, nCDIOControls::kCDIDMATap>,
      public iCDIDMATapSupervisor {
  public:
    // Enters the endpoint as a linker. Without this the tap would never be given its channel and
    // coordinator. The constructor's body runs after all members exist, so the address is that of
    // a finished object.
    tBaseCDIDMATapSupervisor() { linkers_.members = {&destination_}; }
    nSylP100::tBaseCDIDMATap* getDMATap() override { return getPrimitive(); }

  private:
    void applySettings(nSylP100::tBaseCDIDMATap& tap, tStatus2& status) override;

    // Refers to the pointer and the settings in the base, which is built before this member and
    // destroyed after it.
    tCDIDMATapDestination destination_{getPrimitive(), settings_};
};

class tBaseCDODMATapSupervisor final
    : public tPlainSupervisor<nSylP100::tBaseCDODMATap, tCDODMATapSettings, nCDIOControls::kCDODMATap> {
  public:
    tBaseCDODMATapSupervisor() { linkers_.members = {&source_}; }

  private:
    void applySettings(nSylP100::tBaseCDODMATap& tap, tStatus2& status) override;
    // Asks the tap to abort, so that a thread waiting in it can return. The input DMA supervisor
    // has no such override.
    void wakeWaiting(nSylP100::tBaseCDODMATap& tap, tStatus2&) override { tap.requestAbort(); }

    tCDODMATapSource source_{getPrimitive(), settings_};
};

// ---- Interrupt taps

using tCDIInterruptTapDestination =
    tCDIOInterruptEndpoint<nSylP100::tBaseCDIInterruptTap, tCDIInterruptTapSettings, tBaseCDIFIFOSupervisor,
                           tCDIReadable>;
using tCDOInterruptTapSource =
    tCDIOInterruptEndpoint<nSylP100::tBaseCDOInterruptTap, tCDOInterruptTapSettings, tBaseCDOFIFOSupervisor,
                           tCDOWriteable>;

class tBaseCDIInterruptTapSupervisor final
    : public tPlainSupervisor<nSylP100::tBaseCDIInterruptTap, tCDIInterruptTapSettings,
                              nCDIOControls::kCDIInterruptTap> {
  public:
    // Enters the endpoint as a linker, through which the tap gets its observers, the buffer and
    // the FIFO.
    tBaseCDIInterruptTapSupervisor() { linkers_.members = {&destination_}; }

  private:
    void applySettings(nSylP100::tBaseCDIInterruptTap& tap, tStatus2& status) override;

    tCDIInterruptTapDestination destination_{getPrimitive(), settings_};
};

class tBaseCDOInterruptTapSupervisor final
    : public tPlainSupervisor<nSylP100::tBaseCDOInterruptTap, tCDOInterruptTapSettings,
                              nCDIOControls::kCDOInterruptTap> {
  public:
    tBaseCDOInterruptTapSupervisor() { linkers_.members = {&source_}; }

  private:
    void applySettings(nSylP100::tBaseCDOInterruptTap& tap, tStatus2& status) override;

    // Holds the port to the output FIFO as well, so it must live as long as the tap can raise
    // interrupts for it.
    tCDOInterruptTapSource source_{getPrimitive(), settings_};
};

// ---- Immediate taps: each is its task's stream, and tells the application of a run's end

template <class Tap, class Settings, const tPlainTraits<Tap>& kTraits>
class tCDIOImmediateTapSupervisor : public tPlainSupervisor<Tap, Settings, kTraits> {
    // Finds the task's stream, says which events are wanted and reserves them, in that order and
    // with one status. The first argument of `want` is false for a simulated device. Error events
    // are not asked for.
    void attach(Tap& tap, nKvDiag100::tStatus2& status) final {
        events_.findStream(status);
        events_.want(tap.getDeviceInfo().simulated == 0, events_.kNoErrorEvents);
        events_.reserve(status);
        // The observer holds on to the stream, so it is built only when the steps above have
        // succeeded. `emplace` makes a new one at each attach, in storage whose address does not
        // change while the supervisor lives.
        if (status.code >= 0)
            tap.setDoneObserver(&doneObserver_.emplace(*events_.getStream()));
    }
    void detach(Tap& tap, nKvDiag100::tStatus2& status) final {
        // The order matters. The tap is uncommitted while its observer is still in place, then
        // forgets the observer, and only then are the events released on which the observer
        // relies.
        tap.uncommit(status);
        tap.setDoneObserver(nullptr);
        events_.release(status);
    }
    void wakeWaiting(Tap& tap, nKvDiag100::tStatus2&) final { tap.requestAbort(); }

    // Initialized with the base's runtime, which exists by then because bases are built before
    // members.
    nKvRtkit100::tDoneAndErrorEventRegistrar events_{this->runtime_};
    // Must stay in place while the tap points to it. `detach` does not destroy it but takes the
    // pointer from the tap, and the next `attach` replaces it.
    std::optional<tDoneObserver> doneObserver_;
};

// Supervisor and stream are one object, so a stream pointer from `getInputStream` is valid no
// longer than the supervisor.
class tBaseCDIImmediateTapSupervisor final
    : public tCDIOImmediateTapSupervisor<nSylP100::tBaseCDIImmediateTap, tCDIImmediateTapSettings,
                                         nCDIOControls::kCDIImmediateTap>,
      public nKvStream100::iInputStreamPrimitiveSupervisor,
      public nKvStream100::iInputStream {
  public:
    nKvStream100::iInputStream* getInputStream(tStatus2& status) override;
    u32 read(u32 samples, u32 timeout, void* buffer, const u8* mask, nKvStream100::iTimingListener* listener,
             tStatus2& status) override;
    u32 getAvailableSamples(tStatus2& status) override;
    // The size is the tap's to tell, so without a tap it is 0. A caller that divides by it must
    // allow for that.
    u32 getSampleSizeInBytes() override { return getPrimitive() ? getPrimitive()->getBytesPerSample() : 0; }

  private:
    void applySettings(nSylP100::tBaseCDIImmediateTap& tap, tStatus2& status) override;
    void beginControl(u32 code, tStatus2& status) override;

    std::mutex timeMutex_;  // guards `nextTime_`: a start may come while a read ends
    // The time of the first sample that the next read will return. It is set at a start and moved
    // on by each read.
    tHostTimeAbsolute nextTime_;
};

class tBaseCDOImmediateTapSupervisor final
    : public tCDIOImmediateTapSupervisor<nSylP100::tBaseCDOImmediateTap, tCDOImmediateTapSettings,
                                         nCDIOControls::kCDOImmediateTap>,
      public nKvStream100::iOutputStreamPrimitiveSupervisor,
      public nKvStream100::iOutputStream {
  public:
    nKvStream100::iOutputStream* getOutputStream(tStatus2& status) override;
    u32 write(u32 samples, u32 timeout, const void* buffer, u32 reserved, tStatus2& status) override;
    u32 continueWrite(u32 samples, u32 timeout, const void* buffer, tStatus2& status) override;
    u32 getAvailableSpace(tStatus2& status) override;
    // 0 without a tap, as for the input.
    u32 getSampleSizeInBytes() override { return getPrimitive() ? getPrimitive()->getBytesPerSample() : 0; }

  private:
    void applySettings(nSylP100::tBaseCDOImmediateTap& tap, tStatus2& status) override;
};

}  // namespace nSylR100
