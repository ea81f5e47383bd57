#include "kvvaror/dio/tChangeDetectionSup.h"
#include "kvvaror/settings/tarselSettings.h"
#include "stress/users.h"
#include "support/handMade/digitalTasks.h"

namespace nStress {
namespace {

// Change detection has no attributes, so this task is made of settings blocks. Its first line counts when it
// rises; the level of the second tells the samples apart.
class tDetectionTask : public nTest::tDigitalTask {
  public:
    using tDigitalTask::tDigitalTask;

    i32 begin() {
        constexpr u32 kFirstPFIOfChanges = 8;
        tStatus2 status;
        auto lines = describeLines(1, kLinesUsed, nKvDigP100::kLineModeInput, "ImmedDigLatchingPrim");
        nKvDigR100::tImmedDigStreamSettings reader;
        reader.setPorts({{kLinesUsed, kLines, sizeof(u16)}}, status);
        nSylR100::tChangeDetectionSettings detector;
        detector.primitiveId = {device, "ChangeDetectionPrim", 0};
        detector.digitalInputSupervisorID = kReader;
        detector.risingLines = 1 << (kFirstPFIOfChanges + kChangingPFI);
        detector.sampleWidth = sizeof(u16);
        i32 code = file(kLines, lines, "nSylR100::tTarselPFIDigSupervisor");
        code = code != 0 ? code : file(kReader, reader, nKvDigR100::kImmedDigReaderSupName);
        code = code != 0 ? code : file(kDetector, detector, "nSylR100::tChangeDetectionSup");
        code = code != 0 ? code : bringUp();
        code = code != 0 ? code : control(kDetector, nKvRt100::kControlCommit);
        return code != 0 ? code : control(kDetector, kStart);
    }
    tReading read(u32 timeout) { return readFrom(kDetector, 1, sizeof(u16), timeout); }
    i32 stop() { return control(kDetector, kStop); }
    i64 hasMissedChange() { return ask(kDetector, kAskForMissed); }

  private:
    static constexpr u32 kLinesUsed = 3 << kChangingPFI;
    static constexpr u32 kStart = nKvRt100::kControlStart, kStop = nKvRt100::kControlStop,
                         kAskForMissed = nSylR100::tChangeDetectionSup::kControlTakeMissedChange;
};

class tChangeWatcher final : public tUser {
  public:
    tChangeWatcher(tScene& scene, tRandom random) : tUser("change detection", scene, random) {}

  private:
    void draw() override {}

    void run() override {
        tDetectionTask task(scene_.device.getGUID());
        setLine(0, false);
        if (!succeeds("begin", [&](tStatus2& s) { raise(s, task.begin()); }))
            return;
        for (u32 changes = random_.spreadCount(1, 10); changes > 0; --changes) {
            const bool level = random_.oneIn(2);
            sleepFor(scene_.round.duration * random_.spread(0.001, 0.2));
            setLine(1, level);
            setLine(0, true);
            const nTest::tDigitalTask::tReading reading = task.read(60'000);
            if (!expect("the read", reading.code))
                return;
            const u32 sample = reading.bytes.at(0) | reading.bytes.at(1) << 8;
            check(sample == (level ? 3u : 1u) << kChangingPFI, "the sample is ", sample);
            countCompared(1);
            setLine(0, false);
        }
        if (expect("a read too many", task.read(0).code, kStatusTimeout) &&
            expect("the question for losses", static_cast<i32>(task.hasMissedChange()))) {
            if (random_.oneIn(2))
                expect("the stop", task.stop());
            else
                expect("the cancel", task.cancel());
        }
    }

    void setLine(u32 line, bool level) { scene_.board.setLine(tLines::kPFI, kChangingPFI + line, level); }
};

}  // namespace

std::unique_ptr<tUser> makeChangeWatcher(tScene& scene, tRandom random) {
    return std::make_unique<tChangeWatcher>(scene, random);
}

}  // namespace nStress
