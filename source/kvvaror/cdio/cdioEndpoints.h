/*
 * Carries samples between a task's buffer and the board, either by DMA or by copying in an
 * interrupt. `link` looks the supervisors up by the ids in the settings, and `linkResource` then
 * takes the buffer objects from them and gives the endpoint to the tap. From there the tap drives
 * the transfer through the endpoint. With DMA the endpoint passes control calls on to the transfer
 * coordinator. With interrupts it hands the buffer a small port object, through which the bytes go
 * from or to the FIFO. `unlinkResource` and `unlink` take this back in reverse order.
 */
#pragma once

#include "kvbufp/buffers.h"
#include "kvbufp/dma.h"
#include "kvrtkit/linkers.h"
#include "kvvarop/cdio/dmaTaps.h"
#include "kvvarop/cdio/interruptTaps.h"

// Endpoints connect the taps of correlated digital I/O with the task's buffer. Each belongs to the supervisor
// of a tap, and is also the linker that finds the buffer. It keeps references to the supervisor's tap and
// settings, because both may change before the next step.
namespace nSylR100 {

template <class Tap, class Settings>
class tCDIODMAEndpoint final : public nSylP100::iCDIODMAEndpoint,
                               public nKvRtkit100::iLinker,
                               private nKvBufD100::iCoordinatorDataMovementCompleteObserver {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    tCDIODMAEndpoint(Tap* const& tap, const Settings& settings) : tap_(tap), settings_(settings) {}

    // Finds the supervisors only. Their resources are not asked for until `linkResource`, which
    // also deals with a lookup that has left a null pointer.
    void link(nKvRt100::iPrimitiveSupervisorMap& map, tStatus2& status) override {
        channelSupervisor_ = nKvRt100::findSupervisor<nKvBufD100::iDMAChannelSupervisor>(
            map, settings_.dmaChannelSupervisorId, status);
        coordinatorSupervisor_ = nKvRt100::findSupervisor<nKvBufD100::iDMATransferCoordinatorSupervisor>(
            map, settings_.transferCoordinatorSupervisorId, status);
    }
    void linkResource(tStatus2& status) override {
        // `tap_` is read here and not earlier, since the supervisor may have replaced its tap
        // after this endpoint was built.
        if (tap_ == nullptr || channelSupervisor_ == nullptr || coordinatorSupervisor_ == nullptr)
            return raise(status, kStatusObjectMissing);
        // The coordinator is stored before the tap learns of this endpoint, because the tap's
        // calls go straight to `coordinator_` without a null check.
        coordinator_ = coordinatorSupervisor_->getTransferCoordinator(status);
        tap_->link(channelSupervisor_->getDMAChannel(status), *this, status);
    }
    void unlinkResource(tStatus2& status) override {
        // The tap lets go first, while `coordinator_` is still set. A tap that is already gone has
        // nothing to unlink, but the pointer is cleared all the same.
        if (tap_ != nullptr)
            tap_->unlink(status);
        coordinator_ = nullptr;
    }
    void unlink(tStatus2&) override {
        channelSupervisor_ = nullptr;
        coordinatorSupervisor_ = nullptr;
    }

    // `reason` is the result with which the transfer ends, and `status` tells whether reporting it
    // worked. Valid only between `linkResource` and `unlinkResource`, as are the other calls that
    // use `coordinator_`.
    void stopTransfer(const tStatus2& reason, tStatus2& status) override {
        coordinator_->reportEnd(reason, status);
    }
    void watchFiniteCompletion(iCompletionObserver* observer, tStatus2& status) override {
        // The observer is stored before registration, so that a completion reported at once finds
        // it. A null observer only ends the registration. The old pointer stays, so a notification
        // already under way does not meet a null one.
        if (observer != nullptr)
            observer_ = observer;
        coordinator_->registerDataMovementCompleteObserver(observer != nullptr ? this : nullptr, status);
    }
    void setLossWatcher(nKvBufR100::iLossWatcher* watcher, tStatus2& status) override {
        coordinator_->setLossWatcher(watcher, status);
    }
    bool isComplete() const override { return coordinator_->isComplete(); }
    u64 countSupplied() override { return coordinator_->countSupplied(); }

  private:
    void onDataMovementComplete(tStatus2& status) override { observer_->allDataMoved(status); }

    // A reference to the supervisor's pointer, not a copy of it: a tap that is created, replaced
    // or removed later is seen here without any notice. The supervisor must therefore outlive the
    // endpoint.
    Tap* const& tap_;
    const Settings& settings_;
    nKvBufD100::iDMAChannelSupervisor* channelSupervisor_ = nullptr;
    nKvBufD100::iDMATransferCoordinatorSupervisor* coordinatorSupervisor_ = nullptr;
    nKvBufD100::iDMATransferCoordinator* coordinator_ = nullptr;
    iCompletionObserver* observer_ = nullptr;
};

// The input FIFO, from which the buffer reads. Only the tap knows how many samples it holds.
class tCDIReadable final : public nKvSerial100::iReadable<u8> {
  public:
    using tBufferSupervisor = nKvBufR100::iBufferWriteablePrimitiveSupervisor;
    using tBuffer = nKvBufR100::iBufferWriteable;
    // The getters of the two directions have different names and types. Through this constant the
    // interrupt endpoint can call either with the same line.
    static constexpr auto kGetBuffer = &tBufferSupervisor::getBufferWriteable;

    // Only the last byte is tested, which spares the flag access for most data. After 0x12 0x34
    // the flags are not read. After 0x12 0xFF they are, since 0xFF may also be a real sample: just
    // the impossible pair of empty and full at once proves that the board is gone.
    u32 read(u8* target, u32 count, nKvDiag100::tStatus2& status) override {
        const u32 taken = fifo->read(target, count, status);
        // The data of a board that has gone meanwhile are all ones, and so are its flags.
        if (taken != 0 && target[taken - 1] == 0xFF) {
            const auto flags = fifo->readFlags(status);
            if (flags.isEmpty && flags.isFull)
                raise(status, kStatusHardwareTimeout);
        }
        // After an error no bytes count as read, even if some were stored in `target`. A warning,
        // which is a positive code, keeps the count.
        return status.code < 0 ? 0 : taken;
    }

    nSylP100::tBaseCDIFIFO* fifo = nullptr;
};

// The output FIFO, to which the buffer writes.
class tCDOWriteable final : public nKvSerial100::iWriteable<u8> {
  public:
    using tBufferSupervisor = nKvBufR100::iBufferReadablePrimitiveSupervisor<u8>;
    using tBuffer = nKvBufR100::iBufferReadable<u8>;
    static constexpr auto kGetBuffer = &tBufferSupervisor::getBufferReadable;

    // No check for a missing board as in the input port: the result is what the FIFO reports.
    u32 write(const u8* source, u32 count, nKvDiag100::tStatus2& status) override {
        return fifo->write(source, count, status);
    }

    nSylP100::tBaseCDOFIFO* fifo = nullptr;
};

// `Port` is tCDIReadable or tCDOWriteable.
template <class Tap, class Settings, class FIFOSupervisor, class Port>
class tCDIOInterruptEndpoint final : public nSylP100::iCDIOInterruptEndpoint, public nKvRtkit100::iLinker {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    tCDIOInterruptEndpoint(Tap* const& tap, const Settings& settings) : tap_(tap), settings_(settings) {}

    void link(nKvRt100::iPrimitiveSupervisorMap& map, tStatus2& status) override {
        bufferSupervisor_ = nKvRt100::findSupervisor<typename Port::tBufferSupervisor>(
            map, settings_.bufferSupervisorId, status);
        fifoSupervisor_ = nKvRt100::findSupervisor<FIFOSupervisor>(map, settings_.fifoSupervisorId, status);
    }
    void linkResource(tStatus2& status) override {
        if (tap_ == nullptr || bufferSupervisor_ == nullptr || fifoSupervisor_ == nullptr)
            return raise(status, kStatusObjectMissing);
        // Calls the getter that `Port` names, so the same code gets a writeable buffer for input
        // and a readable one for output.
        buffer_ = (bufferSupervisor_->*Port::kGetBuffer)(status);
        port_.fifo = fifoSupervisor_->getPrimitive(status);
        // Comes last, because from now on the tap may call `transfer`, which needs both the buffer
        // and the FIFO in `port_`.
        tap_->attachObservers(*this, status);
    }
    void unlinkResource(tStatus2& status) override {
        // Detaching comes before the pointers are cleared, so that the tap does not call
        // `transfer` with a null buffer.
        if (tap_ != nullptr)
            tap_->detachObservers(status);
        buffer_ = nullptr;
        port_.fifo = nullptr;
    }
    void unlink(tStatus2&) override {
        bufferSupervisor_ = nullptr;
        fifoSupervisor_ = nullptr;
    }

    // The buffer does the copying and calls `port_` for the data, so `Port` alone decides the
    // direction. The amount is in bytes, and the result is the buffer's own count.
    u32 transfer(u32 bytes, tStatus2& status) override { return buffer_->transfer(&port_, bytes, status); }
    void stopTransfer(const tStatus2& reason, tStatus2& status) override {
        buffer_->reportEnd(reason, status);
    }

  private:
    Tap* const& tap_;
    const Settings& settings_;
    typename Port::tBufferSupervisor* bufferSupervisor_ = nullptr;
    FIFOSupervisor* fifoSupervisor_ = nullptr;
    typename Port::tBuffer* buffer_ = nullptr;
    Port port_;
};

}  // namespace nSylR100
