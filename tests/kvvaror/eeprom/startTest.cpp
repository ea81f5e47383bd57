#include <cstring>

#include "kvrtkit/reservers.h"
#include "kvvarop/calibration/iReferenceVoltage.h"
#include "kvvarop/calibration/iTemperatureSensor.h"
#include "kvvarop/eeprom/tarsel/tTarselSylvarEEPROMContentMap.h"
#include "kvvaror/clients/tTarselSylvarDriverClient.h"
#include "kvvaror/eeprom/eepromExports.h"
#include "support/handMade/tAITask.h"
#include "support/loadedModule.h"
#include "support/tEEPROMRig.h"
#include "support/tWorker.h"

using namespace nTest;
using namespace nSylP100;
using nSimulation::tModel;

namespace {

// As the experts find it in the store's bytes.
f32 findGain(const tBytes& stored, u32 channel, const nSylRLP100::tScaledRange& range) {
    tStatus2 status;
    tTarselSylvarEEPROMContentMap map;
    map.setAreaRelative(false);
    map.setLayoutDescriptor(stored, status);
    const tEEPROMPlace place = map.getCalibrationItem({kCoefficient1, kInputSection, channel, range}, status);
    f32 gain = 0;
    if (status.code == 0 && place.size == sizeof gain && place.liesWithin(stored.size() - 20))
        std::memcpy(&gain, &stored[20 + place.address], sizeof gain);
    return gain;
}

template <class Primitive, class Use>
i32 useResource(const char* name, Use use) {
    tStatus2 status;
    const nKvRt100::tGeneralIdentifier identifier(tEEPROMRig::kGUID, name, 0);
    if (Primitive* const primitive = nKvRtkit100::reserveTyped<Primitive>(identifier, nullptr, status)) {
        use(*primitive, status);
        nKvRt100::tResourcePool::instance(status)->releaseResource(identifier, nullptr, status);
    }
    return status.code;
}

TEST(Start, LoadsRegistersAndStore) {
    for (const auto& [model, outputs, host] :
         {std::tuple(tModel::kR754, u8{2}, ""), {tModel::kR784, 4, "target7"}}) {
        tEEPROMRig rig({model, host});
        rig.setChip(268, {0x39, 0x22, 0, 0});
        rig.board->setLogging(true);
        ASSERT_EQ(rig.start(), 0);
        std::map<u32, u32> constants;
        for (const auto& access : rig.board->takeLog())
            if (access.space == 0 && access.offset >= 0x700)
                constants[access.offset] = access.value;
        for (u32 k = 0; k < 10; ++k)
            EXPECT_EQ(constants[0x700 + 4 * k], k + 1);

        tBytes expected = {128, 0, 0x80, 1, 240, 0, 240, 0, 4, 1, 4, 4, 2, 4, outputs, 0, 0, 1, 2, 4};
        expected.resize(36);
        for (u32 address = 144; address < 368; ++address)
            expected.push_back(rig.board->getEEPROM(address ^ 3));
        EXPECT_EQ(rig.getStoredCalibration(), expected);
        EXPECT_EQ(expected.size(), 260u);
        EXPECT_NEAR(findGain(expected, 2, nSylRLP100::k5V), 0.000154495, 1e-9);
    }
}

TEST(Start, WaitsForWhoeverHasTheEEPROMAndNotForEver) {
    for (const u32 milliseconds : {100, 60'000}) {
        tEEPROMRig rig;
        ASSERT_EQ(rig.start(), 0);
        const f32 before = findGain(rig.getStoredCalibration(), 2, nSylRLP100::k5V);
        const u8 gain[] = {0x39, 0x22, 0, 0};
        EXPECT_EQ(writeEEPROM_MultiByte("Dev1", 268, gain, sizeof gain), 0);
        auto holder = rig.hold();
        const tWorker reader([&] {
            tThreadUtility::sleep(milliseconds);
            holder.reset();
        });
        nKvRt120::tDriverProxy proxy(rig.kGUID, rig.status);
        nKvBroker100::createByName<nKvRt100::iDriverInitializer>("nSylR100::tTarselSylvarDriverInitializer",
                                                                 &rig.status.code)
            ->initialize(proxy, rig.status);
        EXPECT_EQ(rig.takeCode(), milliseconds == 100 ? 0 : kStatusHeldByOther);
        EXPECT_EQ(findGain(rig.getStoredCalibration(), 2, nSylRLP100::k5V) == before, milliseconds != 100);
    }
}

TEST(Start, TakesTheAreaFromTheHeader) {
    tEEPROMRig rig;
    rig.setChip(20, {0, 128, 0, 240, 1, 128, 0, 240});
    rig.setChip(384 + 140, {0x39, 0x22, 0, 0});
    ASSERT_EQ(rig.start(), 0);
    EXPECT_NEAR(findGain(rig.getStoredCalibration(), 2, nSylRLP100::k5V), 0.000154495, 1e-9);
}

TEST(Start, ASimulatedDeviceLoadsNothing) {
    tEEPROMRig rig({.isMarkedSimulated = true});
    ASSERT_EQ(rig.start(), 0);
    EXPECT_TRUE(rig.getStoredCalibration().empty());
    EXPECT_EQ(rig.verify(), 0);
    u8 byte = 7;
    EXPECT_EQ(writeEEPROM("Dev1", 500, 1), 0);
    EXPECT_EQ(readEEPROM("Dev1", 500, &byte), 0);
    EXPECT_EQ(byte, 0);
}

TEST(Start, WaitsForTheBoardAndNotForEver) {
    tEEPROMRig rig;
    ASSERT_EQ(rig.start(), 0);
    nSylR100::tAITask task(nSylR100::tAITask::kByReading, 1);
    task.frontEnd.channels[0].positiveInput = nSylRLP100::kPointReference;
    task.frontEnd.channels[0].negativeInput = nSylRLP100::kPointGround;
    ASSERT_EQ(task.bringUp(), 0);
    rig.board->hold(0x480, true);
    EXPECT_LT(task.commit(), 0);
    EXPECT_EQ(rig.start(), kStatusHardwareNotReady);
}

TEST(Start, ABlankChipCanBeProgrammed) {
    for (const u8 blank : {0xFF, 0x00}) {
        tEEPROMRig rig;
        const tBytes image = rig.getChip();
        rig.setChip(0, tBytes(1024, blank));
        ASSERT_EQ(rig.start(), 0);
        EXPECT_EQ(rig.verify(), kStatusWrongIdentification);
        EXPECT_EQ(rig.getStoredCalibration(), tBytes(20));

        EXPECT_EQ(writeEEPROM_MultiByte("Dev1", 0, image.data(), 1024), 0);
        EXPECT_EQ(rig.getChip(), image);
        ASSERT_EQ(rig.start(), 0);
        EXPECT_EQ(rig.verify(), 0);
        EXPECT_EQ(findGain(rig.getStoredCalibration(), 0, nSylRLP100::k10V), 20.2f / 65536);
    }
}

TEST(Start, ADamagedHeaderLeavesTheBoardRepairable) {
    const struct {
        u32 address;
        tBytes bytes;
        i32 code;
    } kDamages[] = {
        {6, {4, 0}, 0},                      // the size the wrong way round
        {34, {0, 11}, 0},                    // the layout block too short
        {32, {3, 250}, 0},                   // or across the end
        {36, {3, 250}, 0},                   // the header words likewise
        {26, {4, 0}, kStatusReadBeyondEnd},  // the area likewise: nothing reaches the store
    };
    for (const auto& [address, bytes, code] : kDamages) {
        SCOPED_TRACE(address);
        tEEPROMRig rig;
        const tBytes good = rig.getChip(address, 2);
        rig.setChip(address, bytes);
        EXPECT_EQ(rig.start(), code);
        EXPECT_EQ(rig.getStoredCalibration().empty(), code != 0);
        EXPECT_EQ(writeEEPROM_MultiByte("Dev1", address, good.data(), 2), 0);
        EXPECT_EQ(rig.start(), 0);
        EXPECT_EQ(rig.getStoredCalibration().size(), 260u);
    }
}

TEST(Start, FilesReferenceAndThermometer) {
    for (const tModel model : {tModel::kR754, tModel::kR784}) {
        tEEPROMRig rig({model});
        ASSERT_EQ(rig.start(), 0);
        rig.board->setLogging(true);
        const auto setTwice = [](iReferenceVoltage& source, tStatus2& status) {
            source.setValue(0x30005, status);
            source.setValue(0x30005, status);
        };
        EXPECT_EQ(useResource<iReferenceVoltage>("CalibrationPWM", setTwice), 0);
        const auto log = rig.board->takeLog();
        ASSERT_EQ(log.size(), 1u);
        EXPECT_EQ(std::pair(log[0].offset, log[0].value), std::pair(0x40u, 0x30005u));

        rig.board->setTemperature(-10.25);
        u32 raw = 0;
        const auto read = [&](iTemperatureSensor& sensor, tStatus2& status) { sensor.readRaw(raw, status); };
        EXPECT_EQ(useResource<iTemperatureSensor>("TemperatureSensor", read),
                  model == tModel::kR754 ? 0 : kStatusResourceGone);
        EXPECT_EQ(raw, model == tModel::kR754 ? 1024u - 41 : 0);
    }
}

TEST(Client, VerifiesTheChipAndNotItsImage) {
    tEEPROMRig rig({.host = "target7"});
    rig.board->setLogging(true);
    ASSERT_EQ(rig.start(), 0);
    EXPECT_EQ(rig.verify(), 0);
    rig.board->setEEPROM(1, 0x55);
    EXPECT_EQ(rig.verify(), kStatusWrongIdentification);
    rig.board->setEEPROM(1, 0x54);
    EXPECT_EQ(rig.verify(), 0);
    EXPECT_TRUE(rig.isAtRest());
}

TEST(Client, CannotVerifyBesideATaskAndHarmsNothing) {
    tEEPROMRig rig;
    ASSERT_EQ(rig.start(), 0);
    rig.board->setRamp(true);
    nSylR100::tAITask task(nSylR100::tAITask::kByDMA, 4, 1000);
    ASSERT_EQ(task.bringUp() + task.commit() + task.start(), 0);
    EXPECT_EQ(task.readRamp(300), 300u);
    EXPECT_EQ(rig.verify(), kStatusHeldByOther);
    EXPECT_EQ(task.readRamp(700), 700u);
    EXPECT_EQ(task.stop() + task.uncommit() + task.unreserve(), 0);

    const u8 byte = 1;
    EXPECT_EQ(setEEPROM("Dev1", 1000, &byte), 0);
    EXPECT_EQ(rig.getChip(0, 2), (tBytes{0x77, 0x54}));
    EXPECT_EQ(rig.verify(), 0);
}

TEST(Client, LeavesWhatACalibrationHolds) {
    tEEPROMRig rig;
    ASSERT_EQ(rig.start(), 0);
    const auto holder = rig.hold();
    nKvRt120::tDriverBroker::controlDriver(rig.kGUID, "", 12, nullptr, nullptr, rig.status);
    EXPECT_EQ(rig.verify(), kStatusHeldByOther);
    EXPECT_EQ(nSylR100::tAITask(nSylR100::tAITask::kByReading).bringUp(), kStatusHeldByOther);
}

TEST(Client, DisablesEnablesAndAnswersItsInterfaces) {
    using nKvBroker100::castTo, nKvBroker100::staticGetClass;
    using tAdapter = nKvRt100::iDriverClientCompatibilityAdapter;
    using tAccessor = nKvExpert200::iDigitalPowerupStatesAccessor;
    for (const tModel model : {tModel::kR754, tModel::kR784}) {
        tEEPROMRig rig({model});
        ASSERT_EQ(rig.start(), 0);
        tStatus2& status = rig.status;
        const auto client = rig.makeClient();
        auto* const adapter = castTo<tAdapter>(client->queryInterface(staticGetClass<tAdapter>(), status));
        u8 byte = 0;
        adapter->disable(status);
        EXPECT_EQ(readEEPROM("Dev1", 2, &byte), kStatusResourceGone);
        adapter->enable(status);
        rig.board->setEEPROM(2, 9);
        client->reset(status);
        EXPECT_EQ(readEEPROM("Dev1", 2, &byte), 0);
        EXPECT_EQ(byte, 9);

        EXPECT_TRUE(client->queryInterface(staticGetClass<nKvRpcServer100::iNetworkVersion>(), status));
        EXPECT_FALSE(client->queryInterface(staticGetClass<nKvRt100::iDriver>(), status));
        std::string expert;
        if (auto* const accessor =
                castTo<tAccessor>(client->queryInterface(staticGetClass<tAccessor>(), status)))
            accessor->getPowerupExpertName(expert, status);
        EXPECT_EQ(expert, model == tModel::kR754 ? "nKvPwrupX000::tProgPowerupDeviceExpert" : "");
    }
}

}  // namespace
