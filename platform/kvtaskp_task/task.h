#pragma once

#include <atomic>

#include "kvhostp/threading/tRecursiveLock.h"
#include "kvroute2p/iPrimitiveSettingsManager.h"
#include "kvtaskp/attributeNames.h"
#include "kvtaskp/typedAttributes.h"
#include "kvtaskp_task/tDataPath.h"
#include "kvtaskp_task/tFiledBlocks.h"
#include "kvtaskp_task/tTaskExperts.h"

namespace nKvDevCfg100 {
class tDevCfgConfiguration;
}

namespace nKvExpert200 {

// Neither a text nor a fraction stands for a whole number.
template <class T, class Value>
inline constexpr bool kIsValueFor =
    std::is_convertible_v<const Value&, T> && !(std::is_integral_v<T> && std::is_floating_point_v<Value>);

// What an application holds: channels, their attributes, and the run that they describe.
//     tTask task(u"", status);
//     task.createChannel(u"level", u"Dev1/ai0", status);
//     task.setAttribute(kSampleTimingType, kSampleClock, status);  // else the rate has no effect
//     task.setAttribute(kSampleClockRate, 1000, status);
//     task.read(volts, 100, timeout, status);
// It belongs to the thread that configures it. While it runs, other threads may read, write and wait; any
// thread may abort it at any time. Time-outs are milliseconds, 0xFFFFFFFF has no limit. A call that has found
// nothing or failed takes a step of virtual time, so that a program may repeat it with a time-out of 0.
class tTask final : public iTaskFacade,
                    public iChannelTaskFacade,
                    public nKvRoute220::iPrimitiveSettingsManager {
  public:
    using tStatus2 = nKvDiag100::tStatus2;
    enum tState : u32 { kEdited, kVerified, kReserved, kCommitted, kRunning };

    tTask(std::u16string_view hostName, tStatus2& status);  // empty: this machine
    ~tTask() override;

    tState getState() const;
    // What happened, in a sentence; then the code, its origin and what it is about. Devices have their names.
    std::u16string describe(const tStatus2& status) const;

    // An empty name becomes the physical one. Both give back what is reserved; a running task refuses them.
    iChannelExpert* createChannel(const tName& name, const tName& physicalChannel, tStatus2& status);
    void removeChannel(const tName& name, tStatus2& status);

    // Without a channel name an id means the attribute of a device or of its timing, else that of every
    // channel. A value is checked against its range at once and against the others at the next verify. A
    // running task takes only what it can bring to the hardware, and refuses the rest with
    // kStatusNotWhileRunning.
    template <class T, class Value>
        requires kIsValueFor<T, Value>
    void setAttribute(tAttributeId<T> id, const Value& value, const tName& channelName, tStatus2& status) {
        nKvBroker100::tBufferObjectWriter record;
        record.writeU32(kStateUserSet, &status.code);
        tryAllocate(&status.code,
                    [&] { tAttributeSerializationStrategy::write<T>(record, value, &status.code); });
        import(id, record.getBytes(), channelName, status);
    }
    template <class T, class Value>
        requires kIsValueFor<T, Value>
    void setAttribute(tAttributeId<T> id, const Value& value, tStatus2& status) {
        setAttribute(id, value, {}, status);
    }
    template <class T>
    void resetAttribute(tAttributeId<T> id, const tName& channelName, tStatus2& status) {
        nKvBroker100::tBufferObjectWriter record;
        record.writeU32(kStateDefault, &status.code);
        tAttributeSerializationStrategy::write(record, T{}, &status.code);
        import(id, record.getBytes(), channelName, status);
    }
    // The value in use: after a verify, the one that the board really has.
    template <class T>
    T getAttribute(tAttributeId<T> id, const tName& channelName, tStatus2& status) {
        const tRecursiveLockGuard step(steps_);
        tAttribute<T>* const attribute = castToAttribute<T>(getExisting(id, channelName, status), status);
        T value{};
        tryAllocate(&status.code, [&] { value = attribute->getValue(status); });
        return value;
    }
    iAttribute* findAttribute(i32 id, const tName& channelName, tStatus2& status);  // null: there is none

    // What the user has asked for: the records of each device and its timing, then of each channel behind its
    // name. An id 0 ends each group.
    void exportConfiguration(nKvBroker100::iObjectWriter& writer, tStatus2& status);
    // What the experts have made of it, in the order of filing; valid until the next verify.
    std::vector<const nKvRt100::iPrimitiveSettings*> getFiledSettings() const { return blocks_.list(); }
    nKvRt110::iRuntime& getRuntime() {
        return *runtime_;
    }  // that runs them, for tools that look behind the task

    // Each of these first takes the steps above it that are missing. After a failed commit or start nothing
    // is active.
    void verify(tStatus2& status);
    void reserve(tStatus2& status);
    void commit(tStatus2& status);
    void start(tStatus2& status);

    // 1: no run is under way, and the status has the error with which the last one ended; 0: time-out.
    u32 waitUntilDone(u32 timeout, tStatus2& status);
    // These act whatever the status holds. Each first takes the steps above it that are missing.
    void stop(tStatus2& status);
    void uncommit(tStatus2& status);
    void unreserve(tStatus2& status);
    // Ends the run and, with kStatusCancelled, whatever waits for it. The task stays reserved.
    void abort(tStatus2& status);

    // For each sample one value of every channel, in their order of creation; the raw forms move the stream's
    // own frames. All answer the samples moved. Reading starts the task. Writing only commits it, so that a
    // buffer can be filled before the start; one refused value leaves the whole call unwritten.
    u32 read(f64* values, u32 samplesPerChannel, u32 timeout, tStatus2& status);
    u32 write(const f64* values, u32 samplesPerChannel, u32 timeout, tStatus2& status);
    u32 readRaw(void* buffer, u32 samplesPerChannel, u32 timeout, tStatus2& status);
    u32 writeRaw(const void* buffer, u32 samplesPerChannel, u32 timeout, tStatus2& status);
    // For a running task. -1 second has no limit.
    void waitForNextSampleClock(f64 seconds, u32& late, tStatus2& status);

    // For the experts.
    u32 getHostKind() override { return !hostName_.empty(); }
    void getHostName(std::u16string& hostName) override { hostName = hostName_; }
    u32 allocatePrimitiveID(tStatus2& status) override;
    void releasePrimitiveID(u32 id, tStatus2& status) override;
    void addPrimitiveSettings(const nKvRt100::iPrimitiveSettings& block, std::string_view supervisorClassName,
                              const nKvRt100::tEnvironmentID& environment, tStatus2& status) override;
    void removePrimitiveSettings(u32 id, const nKvRt100::tEnvironmentID& environment,
                                 tStatus2& status) override;
    void updatePrimitiveSettings(const nKvRt100::iPrimitiveSettings& block,
                                 const nKvRt100::tEnvironmentID& environment, u32 linksChanged,
                                 tStatus2& status) override;
    void controlPrimitive(const nKvRt100::tControlOperation& operation, nKvRt100::iControlParameterBlock* in,
                          nKvRt100::iControlParameterBlock* out, tStatus2& status) override;
    u32 isControlAllowed(tStatus2& status) override { return status.code >= 0 && level_ >= kCommitted; }
    u32 acceptsAttributeChanges(tStatus2& status) override { return status.code >= 0 && level_ != kRunning; }
    iChannelExpert* getChannelExpert(const tName& channelName, tStatus2& status) override;

  private:
    using tControlList = void (iControlProviderExpert::*)(iControlProviderExpert::tAdder&, tStatus2&);

    bool isUsable(tStatus2& status) const;
    bool beginChangeOfChannels(tStatus2& status);
    void forgetCompile();
    iAttribute* getExisting(i32 id, const tName& channelName, tStatus2& status);
    void import(i32 id, std::span<const u8> record, const tName& channelName, tStatus2& status);

    void findOutput(tStatus2& status);
    void waitForLateWaiter();
    void goUp(tState level, tControlList list, tStatus2& status);
    void goDown(tState level, tControlList list, tStatus2& status);
    void cancel(tStatus2& status);
    void noticeRemoval();
    bool isRunUnderWay() const { return run_ != nullptr && !run_->hasEnded; }
    void takeEnd();
    void endRun(i32 code);

    template <class Supervisor, class Move>
    u32 useStream(tDataPath& path, tState level, tStatus2& status, Move move);

    std::u16string hostName_;
    std::unique_ptr<nKvDevCfg100::tDevCfgConfiguration> configuration_;
    std::unique_ptr<nKvRt110::iRuntime> runtime_;
    tFiledBlocks blocks_;
    tTaskExperts experts_;  // they withdraw their blocks when they die

    // These belong to the last compile.
    tDataPath input_{tDataPath::kInput}, output_{tDataPath::kOutput};
    iWaitForNextSampleClockExpert* clockWaiter_ = nullptr;
    tRecursiveLock clockWaits_;  // keeps `clockWaiter_` while a thread waits; taken after `steps_`

    // Lets the task take one step of its life at a time. Nobody waits for samples or events while holding it.
    tRecursiveLock steps_;
    // How far the runtime is. A change leaves it there until the next verify.
    std::atomic<tState> level_ = kVerified;
    std::atomic<bool> isEdited_ = true;
    // The last run that was started. A thread that waits for its end keeps it, because the next run may begin
    // meanwhile.
    struct tRun {
        bool hasEnded = false;
        tStatus2 result;
    };
    std::shared_ptr<tRun> run_;
};

}  // namespace nKvExpert200
