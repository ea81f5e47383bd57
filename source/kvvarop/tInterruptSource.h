#pragma once

#include <memory>
#include <utility>

#include "kvhostp/iSync.h"
#include "kvrtp/interruptHandlers.h"
#include "kvvarorlp/statusHelpers.h"

namespace nSylP100 {

// One source of a board's interrupts, whichever dispatcher serves it.
class iInterruptSource {
  public:
    virtual ~iInterruptSource() = default;
    virtual void attach(nKvRtkit100::iInterruptHandler& primary,
                        nKvRtkit100::iSecondaryInterruptHandler& secondary, nKvDiag100::tStatus2& status) = 0;
    virtual void detach() = 0;
    virtual bool isAsserted() { return false; }  // whether it waits to be served; ISR-safe
    virtual void acknowledge(nKvDiag100::tStatus2&) {}
    virtual void enable(nKvDiag100::tStatus2& status) = 0;
    virtual void disable() = 0;  // ISR-safe
};

// The source of that number at a dispatcher.
template <class Dispatcher>
std::unique_ptr<iInterruptSource> sourceOf(Dispatcher& dispatcher, u32 number) {
    class tSource final : public iInterruptSource {
      public:
        tSource(Dispatcher& dispatcher, u32 number) : dispatcher_(dispatcher), number_(number) {}

        void attach(nKvRtkit100::iInterruptHandler& primary,
                    nKvRtkit100::iSecondaryInterruptHandler& secondary,
                    nKvDiag100::tStatus2& status) override {
            dispatcher_.attachHandler(number_, &primary, &secondary, status);
        }
        void detach() override {
            nSylRLP100::runDropped([&](auto& own) { dispatcher_.detachHandler(number_, own); });
        }
        bool isAsserted() override {
            nKvDiag100::tStatus2 own;
            return dispatcher_.isAsserted(number_, own);
        }
        void acknowledge(nKvDiag100::tStatus2& status) override { dispatcher_.acknowledge(number_, status); }
        void enable(nKvDiag100::tStatus2& status) override { dispatcher_.enableSource(number_, status); }
        void disable() override {
            nSylRLP100::runDropped([&](auto& own) { dispatcher_.disableSource(number_, own); });
        }

      private:
        Dispatcher& dispatcher_;
        const u32 number_;
    };
    return std::make_unique<tSource>(dispatcher, number);
}

// Connects one source with its producer: both stages of the interrupt lead to operations of the producer.
// That of the primary stage answers whether it wants the secondary stage.
//
// A producer must be running before it enables the source, and must have stopped before it disables the
// source. Then the secondary stage, which may switch the source on again, does so for a running producer
// only.
template <class Producer, bool (Producer::*kFirst)(nKvDiag100::tStatus2&),
          void (Producer::*kSecond)(nKvDiag100::tStatus2&)>
class tInterruptSource final : public nKvRtkit100::iInterruptHandler,
                               public nKvRtkit100::iSecondaryInterruptHandler {
  public:
    tInterruptSource(Producer& producer, std::unique_ptr<iInterruptSource> source,
                     nKvDiag100::tStatus2& status)
        : producer_(producer),
          source_(std::move(source)),
          secondStage_(syncOpen({.kind = kSyncMutex}, &status.code)) {}

    // Called by a commit, which may follow another commit: a source that is attached stays so.
    void attachIf(bool isWanted, nKvDiag100::tStatus2& status) {
        if (!isWanted)
            return detach();
        if (isAttached_)
            return;
        source_->attach(*this, *this, status);
        isAttached_ = status.code >= 0;
    }
    void detach() {
        if (std::exchange(isAttached_, false))
            source_->detach();
    }

    // Called for a new run. The acknowledge comes first, because what the hardware still asserts is an event
    // of the last run. Without a handler the source stays off.
    void enable(nKvDiag100::tStatus2& status) {
        source_->acknowledge(status);
        resume(status);
    }

    bool isAsserted() { return source_->isAsserted(); }
    void acknowledge(nKvDiag100::tStatus2& status) { source_->acknowledge(status); }

    // ISR-safe. Switches the source off for the time between the two stages of one interrupt.
    void pause() {
        if (isAttached_)
            source_->disable();
    }
    void resume(nKvDiag100::tStatus2& status) {
        if (isAttached_)
            source_->enable(status);
    }

    // Waits for a secondary stage that is under way, so that nothing of this run reaches the next one.
    void disable() {
        tSyncGuard finished(secondStage_.get(), kWaitForever, nullptr);
        pause();
    }

    void handleSecondary() override {
        tSyncGuard running(secondStage_.get(), kWaitForever, nullptr);
        nKvDiag100::tStatus2 status;
        (producer_.*kSecond)(status);
    }

  private:
    u32 handlePrimary() override {
        nKvDiag100::tStatus2 status;
        return (producer_.*kFirst)(status) ? nKvRtkit100::kSecondaryWanted : nKvRtkit100::kHandled;
    }

    Producer& producer_;
    std::unique_ptr<iInterruptSource> source_;
    tSyncPointer secondStage_;
    bool isAttached_ = false;
};

}  // namespace nSylP100
