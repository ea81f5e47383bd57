/*
 * Writes power-up states for digital lines through a reserved primitive, then checks the EEPROM
 * bytes that result and the levels the lines take at the next driver start or rebuild. The fixture
 * keeps a copy of the chip, so each check names just the bytes changed since the one before. A
 * state entry covers eight lines: the first the port, the second PFI0 to PFI7, the third PFI8 to
 * PFI15. Further tests cut writes short, damage single bytes or let a client hold the EEPROM.
 */
#include <map>

#include "kvpwrupp/powerupStates.h"
#include "kvvaror/settings/calibrationSettings.h"
#include "support/tDigitalBoard.h"

namespace nSylR100 {
namespace {

using nKvPwrupR000::tPowerupState;
using tChanges = std::map<u32, u32>;  // address, byte

class Powerup : public testing::Test, protected tDigitalBoard {
  protected:
    using tPrimitive = tHeld<nKvPwrupR000::iProgPowerupPrim>;

    // The copy starts as zeros, so this first call absorbs what the chip already holds and later
    // calls report only newer changes.
    Powerup() { takeChanges(); }

    // The exchange updates the copy while comparing, so a change is reported once and a second
    // call in a row returns an empty map.
    tChanges takeChanges() {
        tChanges changes;
        for (u32 address = 0; address < image_.size(); ++address) {
            const u8 byte = board->getEEPROM(address);
            if (std::exchange(image_[address], byte) != byte)
                changes[address] = byte;
        }
        return changes;
    }
    // The primitive is a temporary and is given up when the statement ends. Being static, this can
    // also be called from a worker's lambda that captures nothing.
    static i32 write(const std::vector<tPowerupState>& states) {
        return codeOf([&](tStatus2& status) {
            tPrimitive("ProgPowerupPrim", 0)->write(states.data(), static_cast<u32>(states.size()), status);
        });
    }
    // The caller owns the task, so the reservation can outlast this call.
    static i32 holdEEPROM(tDigitalTask& client) {
        tEEPROMSettings eeprom;
        eeprom.primitiveId = {kDevice, "tEEPROM", 0};
        client.file(client.kLines, eeprom, "nSylR100::tTarselEEPROMSupervisor");
        return client.bringUp();
    }
    void restart() {
        ASSERT_EQ(driver.stop(), 0);
        ASSERT_EQ(driver.start(), 0);
    }

  private:
    std::array<u8, 1024> image_{};
};

TEST_F(Powerup, StatesAreStoredAndTakeEffectAtTheNextStart) {
    for (const bool isRebuilt : {true, false}) {
        SCOPED_TRACE(isRebuilt);
        ASSERT_EQ(write({{1, 0xF0, 0x05}, {0, 0x00, 0xFF}, {1, 0xFE, 0x01}}), 0);
        // The chip stores the inverted input mask: 0xF0 becomes 0x0F at 919 and 0xFE becomes 0x01
        // at 958. The second entry has valid 0, so nothing is written for it.
        EXPECT_EQ(takeChanges(), (tChanges{{919, 0x0F}, {911, 0x05}, {958, 0x01}, {930, 0x01}}));
        EXPECT_EQ(getLevels(tLines::kPort) | getLevels(tLines::kPFI), 0u);

        if (isRebuilt)
            ASSERT_EQ(driver.control(1), 0);
        else
            restart();
        EXPECT_EQ(getLevels(tLines::kPort), 0x05u);
        EXPECT_EQ(getLevels(tLines::kPFI), 0x100u);
        // No falling edge means that no line went high and dropped again on its way to its state.
        EXPECT_EQ(takeFallingEdges(tLines::kPort) + takeFallingEdges(tLines::kPFI), 0u);
        setLevels(tLines::kPort, 0xFF);
        setLevels(tLines::kPFI, 0xFEFF);
        EXPECT_EQ(getLevels(tLines::kPort), 0xF5u);
        EXPECT_EQ(getLevels(tLines::kPFI), 0xFFFFu);

        tStatus2 status;
        u32 count = 0;
        const tPowerupState* const states = tPrimitive("ProgPowerupPrim", 0)->read(count, status);
        ASSERT_EQ(count, 3u);
        EXPECT_EQ(std::tuple(states[0].valid, states[0].inputMask, states[0].outputValues),
                  std::tuple(1u, 0xF0u, 0x05u));
        // The entry that was skipped reads back as valid, with all eight lines as inputs.
        EXPECT_EQ(std::tuple(states[1].valid, states[1].inputMask, states[1].outputValues),
                  std::tuple(1u, 0xFFu, 0x00u));

        // Puts the chip and the levels back for the second round; otherwise the same write would
        // change no byte and the expected map would not match.
        ASSERT_EQ(write({{1, 0xFF, 0}, {}, {1, 0xFF, 0}}), 0);
        restart();
        setLevels(tLines::kPort, 0);
        setLevels(tLines::kPFI, 0);
        takeChanges();
        takeFallingEdges(tLines::kPort);
        takeFallingEdges(tLines::kPFI);
    }
}

TEST_F(Powerup, OnlyWrongMarksAreWritten) {
    // With no byte writable, a start that succeeds shows that marks which are already right are
    // not written again.
    board->breakEEPROM(0);
    restart();
    board->mendEEPROM();
    EXPECT_EQ(takeChanges(), tChanges());
    board->setEEPROM(929, 0xFF);
    board->setEEPROM(915, 0x00);
    // Absorbs the two bytes the test has just damaged, so that the next call shows only what the
    // start wrote.
    takeChanges();
    restart();
    EXPECT_EQ(takeChanges(), (tChanges{{929, 0xDE}, {915, 0x28}}));
}

// Read as states, erased bytes would make every line drive high. The first write of states may be cut off at
// any byte.
TEST_F(Powerup, StatesThatWereNeverWrittenMakeNoLineDrive) {
    // The ranges erased below hold 13 + 3 + 3 = 19 bytes, so 24 goes past the last possible cut.
    constexpr u32 kMostBytes = 24;
    for (u32 bytes = 0; bytes <= kMostBytes; ++bytes) {
        SCOPED_TRACE(bytes);
        for (const auto& [first, last] : {std::pair{907u, 919u}, {929, 931}, {957, 959}})
            for (u32 address = first; address <= last; ++address)
                board->setEEPROM(address, 0xFF);
        board->breakEEPROM(bytes);
        ASSERT_EQ(driver.stop(), 0);
        driver.start();  // fails unless that was enough
        board->mendEEPROM();
        restart();
        EXPECT_EQ(getLevels(tLines::kPort) | getLevels(tLines::kPFI), 0u);
        EXPECT_EQ(takeFallingEdges(tLines::kPort) + takeFallingEdges(tLines::kPFI), 0u);
    }

    const tPowerupState high{1, 0, 0xFFFFFFFF};
    ASSERT_EQ(write({high, high, high}), 0);
    // One damaged mark must not make written states count as never written: all 8 + 16 lines still
    // go high.
    board->setEEPROM(929, 0xFF);
    restart();
    EXPECT_EQ(getLevels(tLines::kPort) << 16 | getLevels(tLines::kPFI), 0xFFFFFFu) << "these were asked for";
}

// Routing is registered and unregistered with each of them.
TEST_F(Powerup, LinesKeepTheirStatesThroughRebuildsAndARemoval) {
    ASSERT_EQ(write({{1, 0xF0, 0x05}, {1, 0x0F, 0xA0}, {1, 0xFE, 0x01}}), 0);
    ASSERT_EQ(driver.control(1), 0);
    ASSERT_EQ(driver.control(1), 0);
    restart();
    EXPECT_EQ(takeFallingEdges(tLines::kPort) + takeFallingEdges(tLines::kPFI), 0u);
    // The port's byte sits above the sixteen PFI lines: 0x05 << 16, then 0x01 for PFI8 to PFI15
    // and 0xA0 for PFI0 to PFI7.
    EXPECT_EQ(getLevels(tLines::kPort) << 16 | getLevels(tLines::kPFI), 0x0501A0u);
}

TEST_F(Powerup, RefusesAFourthEntryAndAnEEPROMThatAClientHolds) {
    const tPowerupState outputs{1, 0x00, 0xFF};
    EXPECT_EQ(write({outputs, outputs, outputs, outputs}), kStatusInconsistent);
    tDigitalTask client(kDevice);
    ASSERT_EQ(holdEEPROM(client), 0);
    EXPECT_EQ(write({outputs}), kStatusHeldByOther);
    const tPrimitive held("ProgPowerupPrim", 0);
    u32 count = 0;
    EXPECT_EQ(codeOf([&](tStatus2& status) { held->read(count, status); }), kStatusHeldByOther);
    EXPECT_EQ(takeChanges(), tChanges());
    EXPECT_EQ(driver.reserve("ProgPowerupPrim"), kStatusHeldByOther);
    EXPECT_EQ(driver.reserveWholeDevice(), 0);
}

TEST_F(Powerup, ARebuildReadsTheStatesWhoeverHeldTheEEPROM) {
    ASSERT_EQ(write({{1, 0xF0, 0x05}}), 0);
    tDigitalTask client(kDevice);
    ASSERT_EQ(holdEEPROM(client), 0);
    // The rebuild has to succeed although the client still holds the EEPROM, which a write would
    // be refused for.
    EXPECT_EQ(driver.control(1), 0);
    EXPECT_EQ(getLevels(tLines::kPort), 0x05u);
}

TEST_F(Powerup, AClientsReservationWaitsForAWriteUnderWay) {
    const tWorker writer([] { EXPECT_EQ(write({{1, 0xF0, 0x05}, {}, {1, 0xFE, 0x01}}), 0); });
    // Virtual time moves in small steps until the first stored byte shows, which catches the write
    // in the middle. Byte 958 comes later and must still be 0.
    while (board->getEEPROM(919) == 0 && board->getEEPROM(911) == 0)
        time.advance(10'000);
    ASSERT_EQ(board->getEEPROM(958), 0) << "it is over already";
    tDigitalTask client(kDevice);
    ASSERT_EQ(holdEEPROM(client), 0);
    // All four bytes are there once the client has its reservation, so it was granted only after
    // the write had finished.
    EXPECT_EQ(takeChanges(), (tChanges{{919, 0x0F}, {911, 0x05}, {958, 0x01}, {930, 0x01}}));
}

}  // namespace
}  // namespace nSylR100
