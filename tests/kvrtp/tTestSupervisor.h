/*
 * Provides a supervisor that logs the operations a runtime asks of it and can fail at a chosen
 * one, with settings, a resource pool and a client to go with it. The settings carry the name that
 * appears in the log and the operation that fails. When they name a device, the supervisor
 * reserves a primitive from the resource pool and counts its uses. tTask owns the runtime and a
 * change list, and tTestClasses has to exist before supervisors are created by class name.
 */
#pragma once

#include <gtest/gtest.h>

#include <mutex>
#include <string>
#include <vector>

#include "kvhostp/iSync.h"
#include "kvrtp/resourcePools.h"
#include "kvrtp/runtime.h"
#include "support/tStatusHolder.h"

// A supervisor that writes down what is asked of it, and the pieces that it works on.
namespace nTest {

using nKvDiag100::tStatus2;

// Being inline, the mutex and the log exist once in the program, whichever files include this
// header. Supervisors may be called from several threads.
inline std::mutex logMutex;
inline std::vector<std::string> log;

inline void note(const std::string& line) {
    const std::lock_guard lock(logMutex);
    log.push_back(line);
}

// What has happened since the last call, as "link A, link B".
inline std::string takeLog() {
    // Reading and emptying happen under one lock, so a line noted in between can't be lost.
    const std::lock_guard lock(logMutex);
    std::string text;
    for (const std::string& line : log)
        text += (text.empty() ? "" : ", ") + line;
    log.clear();
    return text;
}

class tTestSettings : public nKvRt100::tPrimitiveSettings {
  public:
    std::string name;
    std::string failing;                     // the operation that fails
    nKvRt100::tGeneralIdentifier primitive;  // none without a device

    std::unique_ptr<nKvBroker100::iCloneable> clone(i32*) const override {
        return std::make_unique<tTestSettings>(*this);
    }
    // readExternal has to read in this same order: the base, name, failing, primitive.
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override {
        tPrimitiveSettings::writeExternal(writer, code);
        writer.writeString(name, code);
        writer.writeString(failing, code);
        primitive.writeExternal(writer, code);
    }
    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override {
        tPrimitiveSettings::readExternal(reader, code);
        name = reader.readString(code);
        failing = reader.readString(code);
        primitive.readExternal(reader, code);
    }
};

struct tTestPrimitive {
    u32 uses = 0;
};

class tTestPool : public nKvRt100::iLeafResourcePool, public nKvRt120::iTypeSafeResource<tTestPrimitive*> {
  public:
    // The pool passes this pointer on as it is, so the primitive must outlive the supervisors that
    // hold it.
    explicit tTestPool(tTestPrimitive* primitive) : iTypeSafeResource(primitive) {}
    u32 isReserved(tStatus2&) override { return countsAsReserved && strategy.holder != 0; }
    u32 reserve(nKvRt100::iResourceIdentifier* identifier, tStatus2& status) override {
        return strategy.reserve(identifier, status);
    }
    void release(nKvRt100::iResourceIdentifier* identifier, tStatus2& status) override {
        strategy.release(identifier, status);
    }
    nKvRt100::tExclusiveReservationStrategy strategy;
    // When false, isReserved returns 0 even while the strategy has a holder; reserve and release
    // go on as before.
    bool countsAsReserved = true;
};

constexpr u32 kControlWait = 500, kControlUse = 501, kControlEcho = 502;

class tTestSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    ~tTestSupervisor() override { note("delete " + settings_.name); }

    // A wait that an application thread makes directly on the supervisor.
    void waitDirectly(tStatus2& status) {
        // A refused call returns at once and must not reach endBlockingCall, which belongs to a
        // call that has begun.
        if (runtime_->beginBlockingCall(status) == 0)
            return;
        waitWithoutLimit(status);
        runtime_->endBlockingCall(status);
    }
    void waitWithoutLimit(tStatus2& status) {
        if (!isReserved_) {
            status.setStatusCode(kStatusObjectMissing, "test", "", 0);
            return;
        }
        // Tells the test that the wait is about to start. A cancel that comes before the next line
        // still ends the wait, since cancelled_ stays signalled until commitCancel resets it.
        isWaiting->signal(nullptr);
        cancelled_->wait(kWaitForever, nullptr);
        status.setStatusCode(kStatusCancelled, "test", "", 0);
    }

    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade* runtime,
                    tStatus2& status) override {
        runtime_ = runtime;
        // Throws std::bad_cast if the settings are of another class.
        settings_ = dynamic_cast<const tTestSettings&>(settings);
        run("initialize", status);
    }
    void deploy(const nKvRt100::iPrimitiveSettings& settings, tStatus2& status) override {
        settings_ = dynamic_cast<const tTestSettings&>(settings);
        run("deploy", status);
    }
    void link(nKvRt100::iPrimitiveSupervisorMap&, tStatus2& status) override { run("link", status); }
    void reserveResource(tStatus2& status) override {
        run("reserveResource", status);
        isReserved_ = status.code >= 0;
        if (!settings_.primitive.getDeviceGUID().isValid())
            return;
        auto* const pool =
            nKvRt100::tResourcePool::instance(status)->reserveResource(settings_.primitive, runtime_, status);
        if (auto* const typed = nKvBroker100::castTo<nKvRt120::iTypeSafeResource<tTestPrimitive*>>(pool))
            primitive_ = typed->resource;
        // Judged again because the pool may have refused the primitive after run went well.
        isReserved_ = status.code >= 0;
    }
    void linkResource(tStatus2& status) override { run("linkResource", status); }
    void unlinkResource(tStatus2& status) override { run("unlinkResource", status); }
    void releaseResource(tStatus2& status) override {
        run("releaseResource", status);
        // Touches the primitive while it is still held, before the pool gets it back. One
        // kControlUse followed by a release thus leaves uses at 2.
        use();
        isReserved_ = false;
        primitive_ = nullptr;
        if (settings_.primitive.getDeviceGUID().isValid())
            nKvRt100::tResourcePool::instance(status)->releaseResource(settings_.primitive, runtime_, status);
    }
    void unlink(tStatus2& status) override { run("unlink", status); }
    void control(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                 tStatus2& status) override {
        if (code == kControlWait)
            return waitWithoutLimit(status);
        if (code == kControlUse)
            return use();
        // The echo needs both blocks. It and the two codes above leave no line in the log, while
        // code 1 on A gives "control1 A".
        if (code == kControlEcho)
            return out->writeU32(in->readU32(&status.code), &status.code);
        run("control" + std::to_string(code), status);
    }
    void requestCancel(tStatus2&) override { cancelled_->signal(nullptr); }
    void commitCancel(tStatus2& status) override {
        run("commitCancel", status);
        // Without this, the next wait would end at once.
        cancelled_->reset(nullptr);
    }

    tSyncPointer isWaiting{syncOpen({.kind = kSyncEvent}, nullptr)};

  private:
    void run(const std::string& operation, tStatus2& status) {
        // The runtime must not pass on a status that has already failed. The note comes before the
        // failure, so a failing operation is in the log too, as "reserveResource B" is when B
        // can't reserve.
        EXPECT_EQ(status.code, 0) << operation;
        note(operation + " " + settings_.name);
        if (operation == settings_.failing)
            status.setStatusCode(kStatusInconsistent, "test", "", 0);
    }
    void use() {
        if (primitive_ != nullptr)
            ++primitive_->uses;
    }

    tTestSettings settings_;
    nKvRt100::iRuntimeFacade* runtime_ = nullptr;
    bool isReserved_ = false;
    tTestPrimitive* primitive_ = nullptr;
    tSyncPointer cancelled_{syncOpen({.kind = kSyncLatchedEvent}, nullptr)};
};

// Behaves the same under another class name, which lets a test replace a supervisor without
// changing its id.
class tOtherSupervisor : public tTestSupervisor {};

// The classes are registered and the log is empty while it lives.
struct tTestClasses {
    std::array<nKvBroker100::tClassImplementation, 3> rows{{
        KV_CLASS(nTest::tTestSettings),
        KV_CLASS(nTest::tTestSupervisor),
        KV_CLASS(nTest::tOtherSupervisor),
    }};
    // Drops what an earlier test left behind, such as the "delete" lines of supervisors that went
    // away with its runtime.
    tTestClasses() { takeLog(); }
};

// A runtime and short words for what a client does with it.
class tTask : public tStatusHolder {
  public:
    explicit tTask(std::string_view hostName = "")
        : runtime(nKvRt110::tRuntimeFactory::createRuntime(hostName, status)) {}

    static tTestSettings makeSettings(u32 id, const std::string& name, const std::string& failing = "") {
        tStatus2 status;
        tTestSettings settings;
        settings.setRuntimePrimitiveID(id, status);
        settings.name = name;
        settings.failing = failing;
        return settings;
    }
    void add(const tTestSettings& settings, std::string_view className = "nTest::tTestSupervisor") {
        changes->addPrimitive(settings, className, {}, status);
    }
    void update(const tTestSettings& settings, u32 linksChanged) {
        changes->updatePrimitive(settings, {}, linksChanged, status);
    }
    i32 apply() {
        runtime->applyChangeList(*changes, status);
        // The list is emptied after a failure as well, so the next apply doesn't repeat changes
        // that were refused.
        changes->clear(status);
        return takeCode();
    }
    i32 bringUp() {
        runtime->reserve(status);
        runtime->link(status);
        return takeCode();
    }
    i32 control(u32 id, u32 code) {
        runtime->control({id, code}, nullptr, nullptr, status);
        return takeCode();
    }
    i32 getState() { return runtime->getState(status); }
    // The id has to exist, as the result of the lookup is dereferenced without a check.
    tTestSupervisor& get(u32 id) {
        return *nKvBroker100::castTo<tTestSupervisor>(runtime->getPrimitiveSupervisor(id, status));
    }

    std::unique_ptr<nKvRt110::iRuntime> runtime;
    std::unique_ptr<nKvRt100::iRuntimeSpecificationChangeList> changes =
        nKvRt100::tRuntimeSpecificationChangeListFactory::createChangeList(status);
};

}  // namespace nTest
