#pragma once

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/hostInfo.h"
#include "kvrtp/supervisors.h"

// How an application gets samples out of a task and into it. A sample is one value of every channel of the
// stream. Time-outs are milliseconds: 0 does not wait, 0xFFFFFFFF has no limit.
namespace nKvStream100 {

// Told time and period, in this order, when at least one sample came. It copies both.
class iTimingListener {
  public:
    virtual ~iTimingListener() = default;
    virtual void setFirstSampleTime(const tHostTimeAbsolute& time, nKvDiag100::tStatus2& status) = 0;
    virtual void setSamplePeriod(const tHostTimeAbsolute& period, nKvDiag100::tStatus2& status) = 0;
};

// Tells the listener, which may be null, whatever the status of the read holds.
inline void tellTiming(iTimingListener* listener, const tHostTimeAbsolute& time,
                       const tHostTimeAbsolute& period, nKvDiag100::tStatus2& status) {
    if (listener == nullptr)
        return;
    runMerged(status, [&](nKvDiag100::tStatus2& own) { listener->setFirstSampleTime(time, own); });
    runMerged(status, [&](nKvDiag100::tStatus2& own) { listener->setSamplePeriod(period, own); });
}

// Belongs to its supervisor, whose requestCancel ends a blocked call.
class iStream : public virtual nKvBroker100::tObject {
  public:
    // What a call takes of the caller's buffer for each sample, as the stream is committed.
    virtual u32 getSampleSizeInBytes() = 0;
};

class iInputStream : public iStream {
  public:
    // Answers the number read. Mask and listener may be null; the mask has one byte for each of a sample's.
    virtual u32 read(u32 samples, u32 timeout, void* buffer, const u8* mask, iTimingListener* listener,
                     nKvDiag100::tStatus2& status) = 0;
    // Only a buffered stream knows this.
    virtual u32 getAvailableSamples(nKvDiag100::tStatus2& status) {
        raise(status, kStatusNotBuffered);
        return 0;
    }
};

class iOutputStream : public iStream {
  public:
    // Answers the number written. `reserved` is 0.
    virtual u32 write(u32 samples, u32 timeout, const void* buffer, u32 reserved,
                      nKvDiag100::tStatus2& status) = 0;
    // More of the last write. It fails as that one would have if the run has ended meanwhile.
    virtual u32 continueWrite(u32 samples, u32 timeout, const void* buffer, nKvDiag100::tStatus2& status) {
        return write(samples, timeout, buffer, 0, status);
    }
    // Only a buffered stream knows this.
    virtual u32 getAvailableSpace(nKvDiag100::tStatus2& status) {
        raise(status, kStatusNoBufferSpace);
        return 0;
    }
};

class iInputStreamPrimitiveSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    virtual iInputStream* getInputStream(nKvDiag100::tStatus2& status) = 0;
};

class iOutputStreamPrimitiveSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    virtual iOutputStream* getOutputStream(nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nKvStream100
