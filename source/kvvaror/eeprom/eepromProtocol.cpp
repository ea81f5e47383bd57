#include "kvvaror/eeprom/eepromProtocol.h"

#include <algorithm>

#include "kvrtkit/tParameterBlockValidateHelper.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRt100::iControlParameterBlock;
using nKvRtkit100::tParameterBlockValidateHelper;
using nSylP100::bytesOf;
using nSylP100::tEEPROM;
using nSylP100::tEEPROMPath;

struct tEEPROMControl::tCall : tEEPROMRequest {
    tEEPROM* eeprom;
    std::span<u8> answer;

    void answerWords(std::initializer_list<u32> words) const {
        auto next = answer.begin();
        for (const u32 word : words)
            next = std::ranges::copy(bytesOf(word), next).out;
    }
};

namespace {

using tCall = tEEPROMControl::tCall;

template <auto kOperation>
void plain(const tCall& call, tStatus2& status) {
    (call.eeprom->*kOperation)(status);
}
template <auto kOperation, tEEPROMPath kPath, auto kWhat = &tCall::target>
void writes(const tCall& call, tStatus2& status) {
    (call.eeprom->*kOperation)(kPath, call.*kWhat, call.value, status);
}
template <auto kOperation, tEEPROMPath kPath, auto kWhat = &tCall::target>
void reads(const tCall& call, tStatus2& status) {
    (call.eeprom->*kOperation)(kPath, call.*kWhat, call.answer, status);
}

void selectArea(const tCall& call, tStatus2&) {
    call.eeprom->selectArea(call.target);
}
void answerArea(const tCall& call, tStatus2&) {
    call.answerWords({call.eeprom->getSelectedArea()});
}
void answerAreaBounds(const tCall& call, tStatus2&) {
    const nSylP100::tEEPROMPlace area = call.eeprom->getArea(call.target);
    call.answerWords({area.size, area.address});
}
void answerDescriptorSize(const tCall& call, tStatus2&) {
    call.answerWords({call.eeprom->getLayoutDescriptorSize()});
}
void answerDescriptor(const tCall& call, tStatus2&) {
    call.eeprom->getLayoutDescriptor(call.answer);
}
void answerRecords(const tCall& call, tStatus2& status) {
    call.eeprom->readRecordsCached(call.target, call.answer, call.size, status);
}
// No content map has an extension.
void refuseExtension(const tCall& call, tStatus2& status) {
    call.answerWords({0});
    raise(status, kStatusNotSupported);
}

// clang-format off
constexpr auto kEEPROMControls = [] {
    using enum tEEPROMControl::tFields;
    using enum tEEPROMControl::tData;
    using enum tEEPROMPath;
    return std::to_array<tEEPROMControl>({
    {kEEPROMSetArea,                 kTarget,          kNoData,      selectArea},
    {kEEPROMGetArea,                 kNoFields,        kWordOut,     answerArea},
    {kEEPROMGetAreaBounds,           kTarget,          kTwoWordsOut, answerAreaBounds},
    {kEEPROMGetLayoutDescriptorSize, kNoFields,        kWordOut,     answerDescriptorSize},
    {kEEPROMReadLayoutDescriptor,    kSize,            kValuesOut,   answerDescriptor},
    {kEEPROMOpenForRead,             kNoFields,        kNoData,      plain<&tEEPROM::openForRead>},
    {kEEPROMOpenForWrite,            kNoFields,        kNoData,      plain<&tEEPROM::openForWrite>},
    {kEEPROMClose,                   kNoFields,        kNoData,      plain<&tEEPROM::close>},
    {kEEPROMWriteBytes,              kTargetSize,      kValueIn,     writes<&tEEPROM::writeBytes, kDirect>},
    {kEEPROMWriteBytesCached,        kTargetSize,      kValueIn,     writes<&tEEPROM::writeBytes, kCached>},
    {kEEPROMReadBytes,               kTargetSize,      kValuesOut,   reads<&tEEPROM::readBytes, kDirect>},
    {kEEPROMReadBytesCached,         kTargetSize,      kValuesOut,   reads<&tEEPROM::readBytes, kCached>},
    {kEEPROMReadRecords,             kTargetSizeCount, kValuesOut,   answerRecords},
    {kEEPROMCommit,                  kNoFields,        kNoData,      plain<&tEEPROM::commit>},
    {kEEPROMInvalidateCache,         kNoFields,        kNoData,      plain<&tEEPROM::invalidateCache>},
    {kEEPROMCopyArea,                kNoFields,        kNoData,      plain<&tEEPROM::copyArea>},
    {kEEPROMWriteCoefficient,        kItemSize,        kValueIn,     writes<&tEEPROM::writeCalibrationItem, kDirect, &tCall::item>},
    {kEEPROMWriteCoefficientCached,  kItemSize,        kValueIn,     writes<&tEEPROM::writeCalibrationItem, kCached, &tCall::item>},
    {kEEPROMReadCoefficient,         kItemSize,        kValuesOut,   reads<&tEEPROM::readCalibrationItem, kDirect, &tCall::item>},
    {kEEPROMReadCoefficientCached,   kItemSize,        kValuesOut,   reads<&tEEPROM::readCalibrationItem, kCached, &tCall::item>},
    {kEEPROMWriteFixedItem,          kTargetSize,      kValueIn,     writes<&tEEPROM::writeFixedItem, kDirect>},
    {kEEPROMWriteFixedItemCached,    kTargetSize,      kValueIn,     writes<&tEEPROM::writeFixedItem, kCached>},
    {kEEPROMReadFixedItem,           kTargetSize,      kValuesOut,   reads<&tEEPROM::readFixedItem, kDirect>},
    {kEEPROMReadFixedItemCached,     kTargetSize,      kValuesOut,   reads<&tEEPROM::readFixedItem, kCached>},
    {kEEPROMWriteStringItem,         kTargetSize,      kValueIn,     writes<&tEEPROM::writeStringItem, kDirect>},
    {kEEPROMWriteStringItemCached,   kTargetSize,      kValueIn,     writes<&tEEPROM::writeStringItem, kCached>},
    {kEEPROMReadStringItem,          kTargetSize,      kValuesOut,   reads<&tEEPROM::readStringItem, kDirect>},
    {kEEPROMReadStringItemCached,    kTargetSize,      kValuesOut,   reads<&tEEPROM::readStringItem, kCached>},
    {kEEPROMReloadLayout,            kNoFields,        kNoData,      plain<&tEEPROM::load>},
    {kEEPROMQueryExtension,          kNoFields,        kWordOut,     refuseExtension},
    });
}();
// clang-format on

static_assert(sizeof(nSylP100::tCalibrationItem) == 32, "an item travels as it lies in memory");

// Hands the bytes of each field to `visit`, in the order of the block.
template <class Request, class Visit>
void visitFields(tEEPROMControl::tFields fields, Request& request, Visit visit) {
    using enum tEEPROMControl::tFields;
    if (fields == kItemSize)
        visit(bytesOf(request.item));
    if (fields == kTarget || fields == kTargetSize || fields == kTargetSizeCount)
        visit(bytesOf(request.target));
    if (fields != kNoFields && fields != kTarget)
        visit(bytesOf(request.size));
    if (fields == kTargetSizeCount)
        visit(bytesOf(request.count));
}

// Returns a part of a block, or gives kStatusInconsistent when the block is too short.
std::span<u8> partOf(iControlParameterBlock& block, u32 offset, u64 size, tStatus2& status) {
    if (offset + size > block.getSize())
        raise(status, kStatusInconsistent);
    return status.code >= 0 ? std::span(block.getBufferPtr() + offset, static_cast<u32>(size))
                            : std::span<u8>();
}

}  // namespace

const tEEPROMControl* tEEPROMControl::find(u32 code, tStatus2& status) {
    for (const tEEPROMControl& control : kEEPROMControls)
        if (control.code == code)
            return &control;
    raise(status, kStatusInconsistent);
    return nullptr;
}

u64 tEEPROMControl::getAnswerSize(const tEEPROMRequest& request) const {
    switch (data) {
        case kValuesOut: return u64{request.size} * request.count;
        case kWordOut: return sizeof(u32);
        case kTwoWordsOut: return 2 * sizeof(u32);
        default: return 0;
    }
}

u32 tEEPROMControl::getRequestSize(const tEEPROMRequest& request) const {
    std::size_t size = request.value.size();
    visitFields(fields, request, [&](std::span<const u8> field) { size += field.size(); });
    return static_cast<u32>(size);
}

void tEEPROMControl::writeRequest(const tEEPROMRequest& request, iControlParameterBlock& in,
                                  tStatus2& status) const {
    i32 access = 0;
    const auto write = [&](std::span<const u8> bytes) {
        in.writeBytes(bytes.data(), static_cast<u32>(bytes.size()), &access);
    };
    visitFields(fields, request, write);
    write(request.value);
    tParameterBlockValidateHelper::checkReadStatus(access, status);
}

void tEEPROMControl::serve(tEEPROM& eeprom, iControlParameterBlock* in, iControlParameterBlock* out,
                           tStatus2& status) const {
    if (takesBlock())
        tParameterBlockValidateHelper::checkPresent(in, status);
    if (answersBlock())
        tParameterBlockValidateHelper::checkPresent(out, status);
    if (status.code < 0)
        return;

    tCall call{{}, &eeprom, {}};
    u32 offset = 0;
    visitFields(fields, call, [&](std::span<u8> field) {
        std::ranges::copy(partOf(*in, offset, field.size(), status), field.begin());
        offset += static_cast<u32>(field.size());
    });
    if (data == kValueIn)
        call.value = partOf(*in, offset, call.size, status);
    if (answersBlock())
        call.answer = partOf(*out, 0, getAnswerSize(call), status);
    if (status.code >= 0)
        run(call, status);
}

}  // namespace nSylR100
