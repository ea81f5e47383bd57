#pragma once

#include <span>
#include <string>
#include <vector>

#include "kvdigrp/immediateDigital.h"
#include "kvrtp/runtime.h"

// Digital tasks made of settings blocks alone, and short words for what an application does with them.
// Operations answer the status code.
namespace nTest {

using tBytes = std::vector<u8>;

class tDigitalTask {
  public:
    using tEvents = std::vector<std::pair<u32, i32>>;  // kind, code
    struct tReading {
        tBytes bytes;
        i32 code = 0;
        bool operator==(const tReading&) const = default;
    };
    struct tWriting {
        u32 count = 0;
        i32 code = 0;
        bool operator==(const tWriting&) const = default;
    };
    enum tID : u32 {
        kLines = 1,
        kSecondLines,
        kReader,
        kInput,
        kOutput,
        kRoute,
        kFIFO,
        kTap,
        kStream,
        kBuffer,
        kChannel,
        kCoordinator,
        kDetector,
        kTimedLoop
    };

    explicit tDigitalTask(const nKvBroker100::tGUID& device);

    // Files a block, or new settings for it under the same links.
    i32 file(tID id, nKvRt100::tPrimitiveSettings& block, std::string_view className);
    i32 bringUp();
    i32 unreserve();
    i32 cancel();

    i32 control(tID id, u32 code);
    i32 control(tID id, u32 code, u32 word, u32 size = sizeof(u32));
    i64 ask(tID id, u32 code);  // the word, or the error
    tReading readFrom(tID id, u32 samples, u32 width, u32 timeout, const u8* mask = nullptr);
    tWriting writeTo(tID id, std::span<const u8> bytes, u32 width, u32 timeout);
    // All that have come when a run is done, or within the time (ms).
    tEvents takeEvents(u32 timeout = 1000);

    const nKvBroker100::tGUID device;
    std::unique_ptr<nKvRt110::iRuntime> runtime;
    nKvDiag100::tStatus2 lastFailure;  // of bringUp

  protected:
    nKvDigR110::tImmedDigSettings describeLines(
        u32 port, u32 mask, nKvDigP100::tLineMode mode,
        std::string_view resource = nKvDigR100::kImmedDigPrimName) const;
};

// Static lines of one port, with a stream each way. Outputs keep their levels at the commit.
class tStaticTask : public tDigitalTask {
  public:
    tStaticTask(const nKvBroker100::tGUID& device, std::string_view supervisor, u32 port, u32 mask,
                nKvDigP100::tLineMode mode);

    i32 deploy() { return file(kLines, lines, supervisor_); }
    i32 commit();  // from nothing
    i32 write(u32 value);
    i64 read();  // the value, or the error

    nKvDigR110::tImmedDigSettings lines;

  private:
    const std::string supervisor_;
};

// Correlated input or output on port 0, with the words and the order of codes that the experts give.
class tCorrelatedTask : public tDigitalTask {
  public:
    enum tWay { kByDMA, kByInterruptAtHalf, kByInterruptAtEach, kOnDemand };
    struct tPlan {
        bool isOutput = false;
        tWay way = kByDMA;
        u32 total = 0;  // 0: until the stop
        u32 bufferSize = 10'000;
        std::string clock = "PFI1";
        u32 lines = 0;  // 0: lines 0 to 3 of an output, 4 to 7 of an input
        u32 firstLevels = 0;
        bool regenerates = false, isResident = false;
        bool isSinglePoint = false;
        u32 fifoSize = 2047;
    };

    tCorrelatedTask(const nKvBroker100::tGUID& device, const tPlan& plan)
        : tDigitalTask(device), plan(plan) {}

    i32 deploy();
    i32 commit();  // from nothing
    i32 start();
    i32 stop();
    i32 uncommit();
    tReading read(u32 samples, u32 timeout = 5000) { return readFrom(getStreamID(), samples, 1, timeout); }
    tWriting write(std::span<const u8> samples, u32 timeout = 5000) {
        return writeTo(getStreamID(), samples, 1, timeout);
    }

    tPlan plan;

  private:
    using tOperations = std::initializer_list<nKvRt100::tControlOperation>;

    tID getStreamID() const { return plan.way == kOnDemand ? kTap : kStream; }
    template <class Block>
    i32 fileOwn(tID id, Block& block, std::string_view name);
    i32 fileBuffer();
    i32 fileDMA();
    i32 fileTap();
    i32 run(tOperations operations, bool goesOn);
};

// Change detection on two PFI lines, for which there are no attributes. The first one counts when it rises; a
// sample has the levels of both.
class tChangeTask : public tDigitalTask {
  public:
    tChangeTask(const nKvBroker100::tGUID& device, u32 firstPFI)
        : tDigitalTask(device), firstPFI_(firstPFI) {}

    i32 start();  // from nothing
    tReading read(u32 timeout) { return readFrom(kDetector, 1, sizeof(u16), timeout); }
    i32 stop() { return control(kDetector, nKvRt100::kControlStop); }
    i64 hasMissedChange();

  private:
    const u32 firstPFI_;
};

// Sample n has four bits that tell it from its neighbours and don't repeat with the FIFO's length.
tBytes makePattern(u32 samples, u32 seed = 0);
// What lines 4 to 7 read when they are wired to lines 0 to 3 and sampled by the same clock.
tBytes echoOf(const tBytes& pattern, u8 firstLevels);

void PrintTo(const tDigitalTask::tReading& reading, std::ostream* out);
void PrintTo(const tDigitalTask::tWriting& writing, std::ostream* out);

}  // namespace nTest
