#pragma once

#include <atomic>
#include <map>
#include <mutex>

#include "kvhostp/simulatedBus/tDMAChip.h"
#include "kvhostp/tMemBlockReferenceBase.h"
#include "kvhostp/tPlatformClock.h"

namespace nKvHostSim {

class tSimulatedBus;

// A DMA channel of a simulated bus. What moves bytes is guarded by the board's lock, which the bus takes;
// attributes and the observer have a lock of their own, so that they can be used while the owner of the
// endpoint holds a lock of its own.
class tDMAChannel final : public iDMAChannel {
  public:
    tDMAChannel(tSimulatedBus& bus, u32 number) : bus_(bus), number_(number) {}

    u32 getAttribute(u32 attribute, i32* code) const override;
    void setAttribute(u32 attribute, u32 value, i32* code) override;
    void setEnumeratedAttribute(u32 attribute, u32 value, i32* code) override;
    void set(tMemBlockReferenceBase& block, i32* code) override;
    void setEndpoint(iDMAEndpoint* endpoint, i32* code) override;
    void control(u32 operation, i32* code) override;
    void poll(i32* code) override;
    u64 getTransferCount(i32* code) const override;
    void registerObserver(u32 kind, iDMATransferCompleteObserver& observer, i32* code) override;
    void unregisterObserver(u32 kind, i32* code) override;

    // Called under the board's lock.
    u32 put(const u8* data, u32 bytes);
    u32 get(u8* data, u32 bytes);
    u64 settle(u64 now);  // what is under way arrives; answers when more will

    void reportCompletion();
    bool isTaken = false;  // guarded by the bus

    // A test that sets this is told each attribute that any channel is given, also those that make no
    // difference here.
    using tWitness = void (*)(bool isEnumerated, u32 attribute, u32 value);
    static inline std::atomic<tWitness> witness = nullptr;

  private:
    class tBlockEndpoint final : public iDMAEndpoint {
      public:
        const tMemBlockReferenceBase* block = nullptr;
        u32 position = 0;

      private:
        u32 put(const u8*, u32) override { return 0; }
        u32 get(u8* data, u32 bytes) override;
        bool isComplete() const override { return position == block->getSize(); }
    };

    void delayOutput();
    void stop();
    void emptyChip();
    void noteMoved(u32 bytes);
    void settleLater();
    void noteCompletion();
    void swallow();

    tSimulatedBus& bus_;
    const u32 number_;

    iDMAEndpoint* endpoint_ = nullptr;
    tBlockEndpoint blockEndpoint_;
    bool isRunning_ = false;
    bool isComplete_ = false;
    u64 moved_ = 0;                 // bytes
    std::atomic<u64> counted_ = 0;  // of these; the count may be behind

    tDMAChip chip_;
    u64 settleTime_ = tPlatformClock::kNever;
    u64 outputBegin_ = 0;  // the time of the first byte from memory

    mutable std::mutex lock_;
    std::atomic<u32> bytesPerUnit_ = 1;
    std::map<u32, u32> attributes_;
    iDMATransferCompleteObserver* observer_ = nullptr;
    bool isReportDue_ = false;
};

}  // namespace nKvHostSim
