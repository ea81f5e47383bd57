#pragma once

#include <array>
#include <atomic>

#include "kvchipp/runAtomically.h"
#include "kvhostp/iSync.h"
#include "kvrtp/interruptHandlers.h"

namespace nKvChip100 {

// Shares one interrupt among the sources of a block. The primary stage runs at interrupt level and calls the
// primary handlers of the sources that are enabled and asserted; a handler that answers kSecondaryWanted has
// its secondary handler called in the secondary stage, later and from a thread that may wait.
//
// Attach a source before enabling it, disable it before detaching it. The first handler connects the
// dispatcher, the last one that goes disconnects it. Detaching waits for a running secondary stage, except
// when called from it: when it returns, the handlers may be deleted. So hold no lock then that a secondary
// handler takes. Disabling and detaching always act, whatever the status holds.
template <u32 Count>
class tTwoStageDispatcher {
  public:
    virtual ~tTwoStageDispatcher() = default;

    void attachHandler(u32 source, nKvRtkit100::iInterruptHandler* primary,
                       nKvRtkit100::iSecondaryInterruptHandler* secondary, tStatus2& status);
    void detachHandler(u32 source, tStatus2& status);

    // ISR-safe.
    void enableSource(u32 source, tStatus2& status);
    void disableSource(u32 source, tStatus2& status);

  protected:
    // The handlers' answers, for the derived classes, which join them.
    static constexpr u32 kNotItsEvent = nKvRtkit100::kNotItsEvent, kHandled = nKvRtkit100::kHandled,
                         kSecondaryWanted = nKvRtkit100::kSecondaryWanted;

    tTwoStageDispatcher(iBus* bus, tStatus2& status);
    // The destructor of the class that connects calls this.
    void shutDown();

    // Have the two stages called from now on, or no longer. When `disconnect` returns, neither is running,
    // unless the secondary stage itself has called it.
    virtual void connect(tStatus2& status) = 0;
    virtual void disconnect(tStatus2& status) = 0;
    // Runs as an atomic sequence.
    virtual void switchSource(u32 source, bool on, tStatus2& status) = 0;

    // The primary stage calls this for each source. Answers what the handler has answered; after
    // kSecondaryWanted the source is pending.
    u32 callPrimary(u32 source);
    bool hasHandler(u32 source) const { return handlers_[source].primary != nullptr; }
    bool isAnyPending() const { return pending_ != std::array<bool, Count>{}; }  // call in an atomic sequence
    void runSecondaryStage();

    iBus* getBus() const { return bus_; }

  private:
    struct tHandlers {
        nKvRtkit100::iInterruptHandler* primary = nullptr;
        std::atomic<nKvRtkit100::iSecondaryInterruptHandler*> secondary = nullptr;
    };

    bool isSource(u32 source, tStatus2& status) const;
    bool isIdle() const;
    void setHandlers(u32 source, nKvRtkit100::iInterruptHandler* primary,
                     nKvRtkit100::iSecondaryInterruptHandler* secondary, tStatus2& status);
    void disconnectIfIdle(tStatus2& status);

    iBus* const bus_;
    // Handlers change under the lock and in atomic sequences, pending flags in atomic sequences.
    std::array<tHandlers, Count> handlers_;
    std::array<bool, Count> pending_{};
    bool isConnected_ = false;
    tSyncPointer lock_;
    tSyncPointer secondaryStage_;  // held while the secondary stage runs
};

template <u32 Count>
tTwoStageDispatcher<Count>::tTwoStageDispatcher(iBus* bus, tStatus2& status)
    : bus_(bus), lock_(syncOpen({}, &status.code)), secondaryStage_(syncOpen({}, &status.code)) {}

template <u32 Count>
void tTwoStageDispatcher<Count>::attachHandler(u32 source, nKvRtkit100::iInterruptHandler* primary,
                                               nKvRtkit100::iSecondaryInterruptHandler* secondary,
                                               tStatus2& status) {
    if (status.code < 0 || !isSource(source, status))
        return;
    const tSyncGuard guard(lock_.get(), kWaitForever, &status.code);
    if (!guard.isHeld() || secondaryStage_ == nullptr)
        return raise(status, kStatusObjectMissing);
    if (!isConnected_) {
        connect(status);
        undoOnError(status, [&](tStatus2& own) { disconnect(own); });
        isConnected_ = status.code >= 0;
    }
    setHandlers(source, primary, secondary, status);
}

template <u32 Count>
void tTwoStageDispatcher<Count>::detachHandler(u32 source, tStatus2& status) {
    runMerged(status, [&](tStatus2& own) {
        if (!isSource(source, own))
            return;
        {
            const tSyncGuard guard(lock_.get(), kWaitForever, &own.code);
            setHandlers(source, nullptr, nullptr, own);
        }
        disconnectIfIdle(own);
    });
}

template <u32 Count>
void tTwoStageDispatcher<Count>::enableSource(u32 source, tStatus2& status) {
    if (status.code >= 0 && isSource(source, status))
        runAtomically(bus_, status, [&] { switchSource(source, true, status); });
}

template <u32 Count>
void tTwoStageDispatcher<Count>::disableSource(u32 source, tStatus2& status) {
    runMerged(status, [&](tStatus2& own) {
        if (!isSource(source, own))
            return;
        runAtomically(bus_, own, [&] {
            switchSource(source, false, own);
            pending_[source] = false;
        });
    });
}

template <u32 Count>
void tTwoStageDispatcher<Count>::shutDown() {
    nKvDiag100::runDropped([&](tStatus2& own) {
        {
            const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
            for (u32 source = 0; source < Count; ++source)
                setHandlers(source, nullptr, nullptr, own);
        }
        disconnectIfIdle(own);
    });
}

// A secondary handler may attach and detach, for which it needs `lock_`, and disconnecting waits for the
// secondary stage. A thread that disconnected with `lock_` held, while another thread is in such a handler,
// would wait for ever. So it first waits for the secondary stage without `lock_`, and then tests that the
// stage is still over. A stage that begins after the test finds no handlers.
template <u32 Count>
void tTwoStageDispatcher<Count>::disconnectIfIdle(tStatus2& status) {
    for (;;) {
        {
            const tSyncGuard stageIsOver(secondaryStage_.get(), kWaitForever, nullptr);
        }
        const tSyncGuard guard(lock_.get(), kWaitForever, nullptr);
        if (!isConnected_ || !isIdle())
            return;
        if (!tSyncGuard(secondaryStage_.get(), 0, nullptr).isHeld())
            continue;
        isConnected_ = false;
        disconnect(status);
        return;
    }
}

template <u32 Count>
u32 tTwoStageDispatcher<Count>::callPrimary(u32 source) {
    const u32 answer = handlers_[source].primary->handlePrimary();
    if (answer == kSecondaryWanted)
        pending_[source] = true;
    return answer;
}

template <u32 Count>
void tTwoStageDispatcher<Count>::runSecondaryStage() {
    const tSyncGuard stage(secondaryStage_.get(), kWaitForever, nullptr);
    std::array<bool, Count> snapshot{};
    runAtomically(bus_, nullptr, [&] { std::swap(snapshot, pending_); });
    for (u32 source = 0; source < Count; ++source) {
        nKvRtkit100::iSecondaryInterruptHandler* const handler = handlers_[source].secondary;
        if (snapshot[source] && handler != nullptr)
            handler->handleSecondary();
    }
}

template <u32 Count>
bool tTwoStageDispatcher<Count>::isSource(u32 source, tStatus2& status) const {
    if (source < Count)
        return true;
    raise(status, kStatusInconsistent);
    return false;
}

template <u32 Count>
bool tTwoStageDispatcher<Count>::isIdle() const {
    for (const tHandlers& handlers : handlers_) {
        if (handlers.primary != nullptr)
            return false;
    }
    return true;
}

template <u32 Count>
void tTwoStageDispatcher<Count>::setHandlers(u32 source, nKvRtkit100::iInterruptHandler* primary,
                                             nKvRtkit100::iSecondaryInterruptHandler* secondary,
                                             tStatus2& status) {
    runAtomically(bus_, status, [&] {
        handlers_[source].primary = primary;
        handlers_[source].secondary = secondary;
    });
}

}  // namespace nKvChip100
