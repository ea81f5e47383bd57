#pragma once

#include "kvrtp/parameterBlocks.h"
#include "kvvarop/eeprom/tEEPROM.h"

// What passes between the EEPROM's runtime manager and its supervisor, which may be on another host.
namespace nSylR100 {

// clang-format off
enum tEEPROMCode : u32 {
    kEEPROMSetArea = 255,          kEEPROMGetArea,                 kEEPROMGetAreaBounds,
    kEEPROMGetLayoutDescriptorSize,kEEPROMReadLayoutDescriptor,
    kEEPROMOpenForRead = 260,      kEEPROMOpenForWrite,            kEEPROMClose,
    kEEPROMWriteBytes = 263,       kEEPROMWriteBytesCached,        kEEPROMReadBytes,       kEEPROMReadBytesCached,
    kEEPROMReadRecords = 267,      kEEPROMCommit,                  kEEPROMInvalidateCache, kEEPROMCopyArea,
    kEEPROMWriteCoefficient = 272, kEEPROMWriteCoefficientCached,  kEEPROMReadCoefficient, kEEPROMReadCoefficientCached,
    kEEPROMWriteFixedItem = 276,   kEEPROMWriteFixedItemCached,    kEEPROMReadFixedItem,   kEEPROMReadFixedItemCached,
    kEEPROMWriteStringItem = 280,  kEEPROMWriteStringItemCached,   kEEPROMReadStringItem,  kEEPROMReadStringItemCached,
    kEEPROMReloadLayout = 284,     kEEPROMQueryExtension,
};
// clang-format on

// The parameters of all codes. Each code uses those that it needs.
struct tEEPROMRequest {
    u32 target = 0;  // an area, an address, a fixed item or a string item
    nSylP100::tCalibrationItem item{};
    u32 size = 0;                 // of the value that is written or asked for
    u32 count = 1;                // of such values
    std::span<const u8> value{};  // that is written
};

// One code: what its blocks hold, and what it does.
struct tEEPROMControl {
    // The in-block begins with these, packed and in host byte order.
    enum tFields { kNoFields, kTarget, kSize, kTargetSize, kTargetSizeCount, kItemSize };
    // What follows them, or what the out-block holds.
    enum tData { kNoData, kValueIn, kValuesOut, kWordOut, kTwoWordsOut };
    struct tCall;

    tEEPROMCode code;
    tFields fields;
    tData data;
    void (*run)(const tCall& call, nKvDiag100::tStatus2& status);

    static const tEEPROMControl* find(u32 code, nKvDiag100::tStatus2& status);  // null: kStatusInconsistent

    bool takesBlock() const { return fields != kNoFields; }
    bool answersBlock() const { return data != kNoData && data != kValueIn; }
    u64 getAnswerSize(const tEEPROMRequest& request) const;

    // The sender's side.
    u32 getRequestSize(const tEEPROMRequest& request) const;
    void writeRequest(const tEEPROMRequest& request, nKvRt100::iControlParameterBlock& in,
                      nKvDiag100::tStatus2& status) const;

    // The supervisor's side. Trusts nothing in the blocks: one that is missing gives kStatusObjectMissing,
    // one that is too short for what it claims kStatusInconsistent, before anything reaches the EEPROM.
    void serve(nSylP100::tEEPROM& eeprom, nKvRt100::iControlParameterBlock* in,
               nKvRt100::iControlParameterBlock* out, nKvDiag100::tStatus2& status) const;
};

}  // namespace nSylR100
