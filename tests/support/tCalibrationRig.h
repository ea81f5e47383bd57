/*
 * Lets a test play an application that calibrates a simulated board, and then look at what reached
 * the EEPROM. restart has to run before the application's calls, since it makes the client, gets
 * the manager through it and copies the chip's bytes for expectChipUntouched to compare with.
 * Those calls leave their outcome in `last`, while `status` collects that of the rig's own steps.
 * tMeanwhile adds a second thread for what must happen during a call.
 */
#pragma once

#include <gtest/gtest.h>

#include <random>

#include "kvhostp/iThread.h"
#include "kvtaskp/attributeNames.h"
#include "support/tEEPROMRig.h"

namespace nTest {

using nSimulation::tModel;

// A board with dither, and an application that calibrates it through its client.
class tCalibrationRig : public tEEPROMRig {
  public:
    explicit tCalibrationRig(const tSetup& setup) : tEEPROMRig(setup) { board->setDither(true); }

    // The old client is given up before start is called again. The manager is fetched anew because
    // it comes from the client, and the chip is copied last, so that it shows the state after the
    // start.
    void restart() {
        client.reset();
        EXPECT_EQ(start(), 0);
        client = makeClient();
        manager = query<nKvCalMgr100::iCalibrationManagerBroker>()->getCalibrationManager(status);
        chip = getChip();
    }

    template <class Interface>
    Interface* query() {
        return nKvBroker100::castTo<Interface>(
            client->queryInterface(nKvBroker100::staticGetClass<Interface>(), status));
    }

    // ---- The application's calls, which answer their codes

    template <class Operation, class... Arguments>
    i32 call(Operation operation, Arguments&&... arguments) {
        (manager->*operation)(arguments..., last = {});
        // The argument `last = {}` clears the status and passes that same object on, so this code
        // belongs to this call alone.
        return last.code;
    }
    i32 selfCalibrate() { return call(&tManager::selfCalibrate); }
    i32 restore() { return call(&tManager::restoreExternalCalibration); }
    // Leaves the session's handle in `handle`, from which close takes it.
    i32 open(const std::u16string& password = u"test") {
        return call(&tManager::openExternalCalibration, password, handle);
    }
    i32 close(u32 action = 0) { return call(&tManager::closeExternalCalibration, action, handle); }
    i32 tell(const nKvCalMgr110::tCalibrationContext& context) {
        using tCollector = nKvCalMgr110::iCalibrationDataCollector;
        // Trouble in getting the collector goes to `status`; `last` holds only the answer to the
        // context.
        nKvBroker100::castTo<nKvCalMgr110::iCalibrationManager>(manager)
            ->getDataCollector(nKvBroker100::staticGetClass<tCollector>(), status)
            ->setCalibrationContext(context, last = {});
        return last.code;
    }
    // `applied` is what input 0 really gets and `told` what the application claims. Different
    // values imitate a wrong reference.
    i32 adjust(f64 told = 7.5, f64 applied = 7.5) {
        board->setInput(0, applied);
        nKvCalMgr110::tCalibrationContext context;
        context.setU32(nKvAttributes::kCalibrationDeviceKind, nKvAttributes::kCalibrationDeviceKind15856);
        context.setU32(nKvAttributes::kCalibrationContextKind, nKvAttributes::kCalibrationContextKind14830);
        context.setF64(nKvAttributes::kCalibrationReferenceValue, told);
        return tell(context);
    }
    i64 getTime(u32 area) {  // seconds, or the error
        tHostTimeAbsolute stored;
        // The condition is evaluated first, so `stored` is filled before it is converted.
        return call(&tManager::getCalibrationTime, stored, area) != 0 ? last.code
                                                                      : stored.toCount(kTimeSeconds, nullptr);
    }
    f64 getTemperature(u32 area) { return manager->getCalibrationTemperature(area, last = {}); }
    std::u16string getUserText() {
        std::u16string text;
        EXPECT_EQ(call(&tManager::getUserInformation, text), 0);
        return text;
    }

    // ---- Looking on

    // Nothing is stored, and nothing waits for somebody's commit.
    void expectChipUntouched() {
        {
            // This commit would write out whatever somebody had left pending, and the comparison
            // below would then show it. The inner scope lets go of the EEPROM before that.
            const auto eeprom = hold();
            eeprom->openForWrite(status);
            eeprom->commit(status);
        }
        EXPECT_EQ(takeCode(), 0);
        EXPECT_EQ(getChip(), chip);
    }
    // To give a device away takes all of it, its routing too.
    i32 release() {
        auto* const adapter = query<nKvRt100::iDriverClientCompatibilityAdapter>();
        adapter->disable(status);
        adapter->enable(status);
        return takeCode();
    }
    // The most significant byte comes first: 3F 80 00 00 becomes 0x3F800000, which is 1.0.
    f32 getChipFloat(u32 address) {
        u32 word = 0;
        for (const u8 byte : getChip(address, 4))
            word = word << 8 | byte;
        return std::bit_cast<f32>(word);
    }

    using tManager = nKvCalMgr100::iCalibrationManager;
    std::unique_ptr<nKvRt120::iDriverClient> client;
    tManager* manager = nullptr;
    std::uintptr_t handle = 0;
    tStatus2 last;
    tBytes chip;  // as it was

  protected:
    f64 upTo(f64 limit) { return std::uniform_real_distribution(-limit, limit)(random_); }
    static void keepWorse(f64& worst, f64 error) {
        // std::max would drop a NaN and keep the old value, so a NaN becomes infinity, which no
        // later error can lower. Otherwise the size counts: 0.2 and then -0.3 gives 0.3.
        worst = std::isnan(error) ? HUGE_VAL : std::max(worst, std::abs(error));
    }

  private:
    // Other errors with each repetition under --gtest_shuffle.
    std::mt19937 random_{
        GTEST_FLAG_GET(shuffle) ? static_cast<u32>(testing::UnitTest::GetInstance()->random_seed()) : 1};
};

// Does something on a thread that the virtual clock counts, while the test's own is in a call.
class tMeanwhile : private iThread {
  public:
    explicit tMeanwhile(std::function<void()> action) : action_(std::move(action)) {}

  private:
    u32 run() override {
        action_();
        return 0;
    }

    const std::function<void()> action_;
    // Declared after action_, because run may need the action as soon as the thread exists; it is
    // also destroyed first, while the action is still there.
    const std::unique_ptr<iThreadController> thread_ = tThreadControllerFactory::create(*this, nullptr);
};

}  // namespace nTest
