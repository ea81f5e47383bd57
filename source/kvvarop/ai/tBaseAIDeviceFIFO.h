#pragma once

#include <algorithm>
#include <atomic>

#include "kvvarop/ai/aiModes.h"
#include "kvvarop/ai/tAIDataRegister.h"
#include "kvvarop/tDeadline.h"
#include "kvvarop/tInterruptSource.h"
#include "kvvarop/tObserverList.h"

namespace nSylP100 {

// The FIFO behind the converter. Two samples share a word; the last sample of an odd number waits for its
// partner and counts as data only for those who ask for single samples.
class tBaseAIDeviceFIFO {
  public:
    class iAIOverflowObserver {
      public:
        virtual ~iAIOverflowObserver() = default;
        virtual u32 notify(tBaseAIDeviceFIFO&, nKvDiag100::tStatus2&) { return 0; }
        virtual void deferredNotify(tBaseAIDeviceFIFO&, nKvDiag100::tStatus2&) {}
    };
    class iAIFIFOObserver {
      public:
        virtual ~iAIFIFOObserver() = default;
        // Called at interrupt level when there are samples. An error in the status switches the interrupt
        // off.
        virtual void notifyData(tBaseAIDeviceFIFO& fifo, nKvDiag100::tStatus2& status) = 0;
    };

    struct tGeometry {
        u32 size;  // all in bytes
        u32 wordSize;
        u32 sampleSize;
    };
    static constexpr u32 kSampleSizeOfDevice = 0xFFFFFFFF;
    static constexpr bool kCountsSingleSample = true;  // for isEmpty
    static constexpr bool kFlushesLater = false;       // for the setters of levels: the commit flushes
    struct tSettings {
        tAIFIFOMode mode = tAIFIFOMode::kByReading;
        u32 transferBlock = 1;  // samples that a data interrupt is expected to bring
        u32 customDataLevel = 0;
        u32 sampleSize = kSampleSizeOfDevice;
        bool usesDualLevels = false;  // DMA has a level of its own
        bool isOneSamplePerWord = false;
    };

    virtual ~tBaseAIDeviceFIFO();

    void commit(nKvDiag100::tStatus2& status);
    void arm(nKvDiag100::tStatus2& status);
    void disarm(nKvDiag100::tStatus2& status);
    void uncommit(nKvDiag100::tStatus2& status);
    bool isRunning() const { return state_ == tState::kArmed; }

    void addOverflowObserver(iAIOverflowObserver& observer, nKvDiag100::tStatus2& status);
    void addDataObserver(iAIFIFOObserver& observer, nKvDiag100::tStatus2& status);
    void removeOverflowObserver(iAIOverflowObserver& observer);
    void removeDataObserver(iAIFIFOObserver& observer);

    // Samples in the order of acquisition, at most `count`; fewer when the FIFO runs empty. `readWords`
    // leaves a single sample alone, as must whoever reads while its partner may be coming. One reader at a
    // time; the next one begins with `clear`.
    virtual u32 read(u16* destination, u32 count, nKvDiag100::tStatus2& status) = 0;
    virtual u32 readWords(u16* destination, u32 count, nKvDiag100::tStatus2& status) = 0;
    static constexpr bool kWholeWords = false;
    virtual bool isEmpty(nKvDiag100::tStatus2& status, bool countsSingleSample = kWholeWords) = 0;
    virtual bool isFull(nKvDiag100::tStatus2& status) = 0;
    virtual bool isHalfFull(nKvDiag100::tStatus2& status) = 0;
    virtual bool isStatusBitSet(nKvDiag100::tStatus2& status) = 0;  // the latch of an overflow
    virtual void clear(nKvDiag100::tStatus2& status) = 0;

    // Both are for the end of a record. The first lets DMA take the last words, which do not fill the FIFO to
    // the level at which it asks for DMA. The second lets DMA take this number of last samples of a record
    // that the board's memory has held.
    virtual void releaseLastWords(nKvDiag100::tStatus2& status) = 0;
    virtual void keepLastSamples(u64, nKvDiag100::tStatus2&) {}

    // The first is called before the rest of a run is read. That takes some seconds at most, but a broken
    // FIFO never says that it is empty. So the second, which readers ask before they take so many samples,
    // sets an error when they are over.
    void beginRest();
    bool isRestOverdue(u32 samples, nKvDiag100::tStatus2& status);

    void enableDataInterrupt(nKvDiag100::tStatus2& status) { data_.resume(status); }
    void disableDataInterrupt() { data_.pause(); }

    virtual tAIFIFOCondition getDataInterruptCondition(nKvDiag100::tStatus2& status) = 0;
    virtual void setDataInterruptCondition(tAIFIFOCondition condition, nKvDiag100::tStatus2& status,
                                           bool flushesNow) = 0;
    virtual void flushLevels(nKvDiag100::tStatus2& status) = 0;

    // What a reader waits for: anything (0 samples), or half a FIFO where that is its data condition.
    void setWaitThreshold(u32 threshold, nKvDiag100::tStatus2& status, bool flushesNow);
    void setWaitThresholdKind(tAIFIFOThreshold kind, nKvDiag100::tStatus2& status, bool flushesNow);
    bool isDataReady(nKvDiag100::tStatus2& status);
    // The samples that are surely there, right after a look that found the FIFO not empty.
    virtual u32 countReady(nKvDiag100::tStatus2& status) {
        return isHalfFull(status) ? getCapacity() / 2 : 1;
    }
    // The samples that wait for others to fill a word. The number is right only if a later look finds no
    // whole word.
    virtual u32 countSingleSamples(nKvDiag100::tStatus2& status) {
        return isEmpty(status, kCountsSingleSample) ? 0 : 1;
    }

    u32 getSize() const { return geometry_.size; }
    // These count samples.
    virtual u32 getCapacity() const { return geometry_.size / geometry_.sampleSize; }
    // The samples that a FIFO surely holds when it overflows. A part of the first word may be gone.
    virtual u32 getLeastAtOverflow() const { return getCapacity() - 1; }
    virtual u32 getMostPerInterrupt() const { return 2 * getCapacity(); }
    u32 getSampleSize() const {
        return settings.sampleSize == kSampleSizeOfDevice ? geometry_.sampleSize : settings.sampleSize;
    }

    tSettings settings;

  protected:
    tBaseAIDeviceFIFO(const tGeometry& geometry, std::unique_ptr<iInterruptSource> overflow,
                      std::unique_ptr<iInterruptSource> data, nKvDiag100::tStatus2& status);

    virtual bool overwrites() const { return false; }                            // instead of overflowing
    virtual void program(nKvDiag100::tStatus2& status) { flushLevels(status); }  // at commit
    virtual void stageRequest(nKvDiag100::tStatus2&) {}  // the wait threshold has changed
    virtual void setRunning(bool, nKvDiag100::tStatus2&) {}
    // The most samples that can be left when nothing comes any more; 0 from a FIFO that never runs empty.
    virtual u64 countRest() = 0;
    // Does that for a small FIFO, whose samples it reads before anybody gets them, because a broken one may
    // tell anything.
    u32 holdRest(tAIDataRegister& words) {
        nKvDiag100::tStatus2 dropped;
        return words.holdRest([&](u16* samples, u32 count) { return read(samples, count, dropped); });
    }
    bool waitsForLevel() const { return waitThreshold_ != 0; }

    const tGeometry geometry_;

  private:
    enum class tState { kUncommitted, kCommitted, kArmed };

    bool handleOverflow(nKvDiag100::tStatus2& status);
    void finishOverflow(nKvDiag100::tStatus2& status);
    bool handleData(nKvDiag100::tStatus2& status);
    void finishData(nKvDiag100::tStatus2&) {}

    std::atomic<tState> state_ = tState::kUncommitted;
    tTimeLimit rest_;
    u64 restTaken_ = 0, restLimit_ = 0;
    u32 waitThreshold_ = 0;
    bool isReadyAtHalf_ = false;
    tObserverList<iAIOverflowObserver> overflowObservers_;
    tObserverList<iAIFIFOObserver> dataObservers_;
    tInterruptSource<tBaseAIDeviceFIFO, &tBaseAIDeviceFIFO::handleOverflow,
                     &tBaseAIDeviceFIFO::finishOverflow>
        overflow_;
    tInterruptSource<tBaseAIDeviceFIFO, &tBaseAIDeviceFIFO::handleData, &tBaseAIDeviceFIFO::finishData> data_;
};

}  // namespace nSylP100
