#include "kvvaror/dio/tTarselProgPowerupPrim.h"

namespace nSylR100 {

using namespace nSylP100;
using nKvDiag100::tStatus2;
using nKvPwrupR000::tPowerupState;

namespace {

struct tPowerupMark {
    u32 table, index;
    u8 value;
};
constexpr tPowerupMark kPowerupMarks[] = {{kFirstMarkTable, 0, 0x28},
                                          {kFirstMarkTable, 1, 0x72},
                                          {kSecondMarkTable, 0, 0x24},
                                          {kSecondMarkTable, 1, 0xDE}};

}  // namespace

tTarselProgPowerupPrim::tTarselProgPowerupPrim(tEEPROM& eeprom, const nSylRLP100::tDIORecord& record,
                                               tStatus2& status)
    : eeprom_(eeprom), portLines_(static_cast<u32>((u64{1} << record.ports[0].lineCount) - 1)) {
    const tEEPROM::tSoleUse use(eeprom_, status);
    if (status.code < 0)
        return;
    bool areRight = true;
    eeprom_.openForRead(status);
    for (const tPowerupMark& mark : kPowerupMarks) {
        u8 stored = 0;
        eeprom_.readTableItemCached(mark.table, mark.index, bytesOf(stored), status);
        areRight &= stored == mark.value;
    }
    const bool needsStates = !areRight && !haveStatesBeenWritten(status);
    eeprom_.close(status);
    if (areRight)
        return;
    eeprom_.openForWrite(status);
    if (needsStates)
        writeFirstStates(status);
    for (const tPowerupMark& mark : kPowerupMarks)
        eeprom_.writeTableItemCached(mark.table, mark.index, bytesOf(mark.value), status);
    eeprom_.commit(status);
    eeprom_.close(status);
}

// The EEPROM stores which lines are outputs, so that zeroed bytes mean inputs.
const tPowerupState* tTarselProgPowerupPrim::read(u32& count, tStatus2& status) {
    count = 0;
    const tEEPROM::tSoleUse use(eeprom_, status);
    if (status.code < 0)
        return nullptr;
    eeprom_.openForRead(status);
    for (u32 entry = 0; entry < kEntryCount; ++entry)
        states_[entry] = {.valid = 1,
                          .inputMask = ~readWord(kFirstStateTable, entry, status) & getLines(entry),
                          .outputValues = readWord(kSecondStateTable, entry, status) & getLines(entry)};
    eeprom_.close(status);
    if (status.code < 0)
        return nullptr;
    count = kEntryCount;
    return states_.data();
}

void tTarselProgPowerupPrim::write(const tPowerupState* states, u32 count, tStatus2& status) {
    if (count > kEntryCount)
        raise(status, kStatusInconsistent);
    const tEEPROM::tSoleUse use(eeprom_, status);
    if (status.code < 0)
        return;
    eeprom_.openForWrite(status);
    for (u32 entry = 0; entry < count; ++entry) {
        if (states[entry].valid != 0)
            writeState(entry, states[entry], status);
    }
    eeprom_.commit(status);
    eeprom_.close(status);
}

void tTarselProgPowerupPrim::writeState(u32 entry, const tPowerupState& state, tStatus2& status) {
    writeWord(kFirstStateTable, entry, ~state.inputMask & getLines(entry), status);
    writeWord(kSecondStateTable, entry, state.outputValues, status);
}

// The first word of port 0 has more bits than the port has lines. In an erased EEPROM these spare bits are
// ones; whoever writes states leaves zeros there.
bool tTarselProgPowerupPrim::haveStatesBeenWritten(tStatus2& status) {
    return (readWord(kFirstStateTable, 0, status) & ~portLines_) == 0;
}

// Clears the spare bits last. If the power fails before that, the next start writes the states again.
void tTarselProgPowerupPrim::writeFirstStates(tStatus2& status) {
    for (u32 entry = 0; entry < kEntryCount; ++entry)
        writeState(entry, {.inputMask = nKvDigP100::kAllLines}, status);
    writeWord(kFirstStateTable, 0, ~portLines_, status);
    eeprom_.commit(status);
    writeWord(kFirstStateTable, 0, 0, status);
    eeprom_.commit(status);
}

// The words of port 0 have four bytes, the others one.
u32 tTarselProgPowerupPrim::getLines(u32 entry) const {
    return entry == 0 ? portLines_ : UINT8_MAX;
}

u32 tTarselProgPowerupPrim::readWord(u32 table, u32 entry, tStatus2& status) {
    u32 word = 0;
    u8 byte = 0;
    eeprom_.readTableItemCached(table, entry, entry == 0 ? bytesOf(word) : bytesOf(byte), status);
    return word | byte;
}

void tTarselProgPowerupPrim::writeWord(u32 table, u32 entry, u32 word, tStatus2& status) {
    u8 byte = static_cast<u8>(word);
    eeprom_.writeTableItemCached(table, entry, entry == 0 ? bytesOf(word) : bytesOf(byte), status);
}

}  // namespace nSylR100
