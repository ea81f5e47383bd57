#include "kvvarop/eeprom/qrt/contentMaps.h"

#include <algorithm>

#include "kvhostp/hostMemory.h"

namespace nSylP100 {

using namespace nSylRLP100;

namespace {

// ---- R740, R741, R745, R750: fixed layouts. An area grows downward from its top: the reference, the trims
// of four inputs range by range, those of the outputs, the offsets behind the inputs' filters.

constexpr tCalibrationKind kCoarseTrims[] = {kGainTrim, kOffsetTrim};
constexpr tCalibrationKind kAllTrims[] = {kGainTrim, kFineGainTrim, kOffsetTrim, kFineOffsetTrim};
constexpr tCalibrationKind kOneModeTrim[] = {kMode1OffsetTrim};
constexpr tCalibrationKind kTwoModeTrims[] = {kMode1OffsetTrim, kMode2OffsetTrim};

struct tFixedLayout {
    u32 inputSize;                   // of one channel
    u32 restSize;                    // of an area besides its inputs
    u32 firstOutput, firstModeTrim;  // below the top
    std::span<const tCalibrationKind> inputTrims, outputTrims, modeTrims;
};

// clang-format off
//                                          input rest output mode
constexpr tFixedLayout kR74xNoPellumLayout {18,   6,   74,    0,   kCoarseTrims, kCoarseTrims, {}};
constexpr tFixedLayout kR745Layout         {18,   18,  74,    82,  kCoarseTrims, kAllTrims,    kTwoModeTrims};
constexpr tFixedLayout kR750Layout         {36,   18,  146,   154, kAllTrims,    kAllTrims,    kOneModeTrim};
// clang-format on

class tFixedContentMap final : public iEEPROMContentMap {
  public:
    tFixedContentMap(const tFixedLayout& layout, u32 inputCount) : layout_(layout), inputCount_(inputCount) {}

    u32 getLayoutFormat() const override { return kLayoutFormat; }
    tByteOrder getByteOrderMode() const override { return tByteOrder::kAsGiven; }
    tEEPROMPlace getArea(u32 area) const override { return getAreaFor(inputCount_, area); }
    // With two inputs the outputs' trims lie where they do with four, below the area's nominal start.
    tEEPROMPlace getAreaExtent(u32 area) const override { return getAreaFor(kInputPlaces, area); }

    tEEPROMPlace getCalibrationItem(const tCalibrationItem& item, tStatus2& status) const override {
        const i64 depth = findDepth(item, status);
        return place(getTop(getSelectedArea()) - depth, 1, status);
    }

    tEEPROMPlace getFixedItem(u32 item, tStatus2& status) const override {
        const bool isSelf = getSelectedArea() == kSelfCalibrationArea;
        switch (item) {
            case kCalibrationTimeItem: return {isSelf ? 272u : 282u, 6};
            case kCalibrationTemperatureItem: return {isSelf ? 268u : 278u, 4};
            case kReferenceVoltageItem: return {getTop(getSelectedArea()) - 1, kReferenceSize};
            default: return refuse(status);
        }
    }

    tEEPROMPlace getStringItem(u32 item, tStatus2& status) const override {
        switch (item) {
            case kUserInformationItem: return {258, kStringItemSize};
            case kSecondPasswordItem: return {288, kStringItemSize};
            case kPasswordItem: return {298, kStringItemSize};
            default: return refuse(status);
        }
    }

  private:
    static constexpr u32 kLayoutFormat = 510;
    static constexpr u32 kInputPlaces = 4, kReferenceSize = 2, kModeTrimsSize = 2;
    // The last range is nearest to the top of the area, below one entry that is not used.
    static constexpr tScaledRange kInputRanges[] = {k200mV, k500mV, k1V, k2V, k5V, k10V, k20V, k50V};
    static constexpr tScaledRange kOutputRanges[] = {k10V, kNoRange};

    static u32 getTop(u32 area) { return area == kSelfCalibrationArea ? 243 : 469; }

    tEEPROMPlace getAreaFor(u32 inputCount, u32 area) const {
        const u32 size = inputCount * layout_.inputSize + layout_.restSize;
        return {getTop(area) - size + 1, size};
    }

    // How far below the top of its area an item lies.
    i64 findDepth(const tCalibrationItem& item, tStatus2& status) const {
        const i64 channel = item.channel;
        if (item.section == kOutputSection) {
            findRange(item.range, kOutputRanges, status);
            return layout_.firstOutput + channel * std::ssize(layout_.outputTrims) +
                   findKind(item.kind, layout_.outputTrims, status);
        }
        if (item.section != kInputSection)
            refuse(status);
        const i64 entry = std::ssize(kInputRanges) - findRange(item.range, kInputRanges, status);
        if (std::ranges::count(layout_.modeTrims, item.kind) != 0)
            return layout_.firstModeTrim + channel * kModeTrimsSize +
                   findKind(item.kind, layout_.modeTrims, status);
        return kReferenceSize + channel * layout_.inputSize + entry * std::ssize(layout_.inputTrims) +
               findKind(item.kind, layout_.inputTrims, status);
    }

    const tFixedLayout& layout_;
    const u32 inputCount_;
};

// ---- R752 to R773: the header gives the areas. Each holds its fixed items and then the trims.

class tHeaderContentMap : public iEEPROMContentMap {
  public:
    void loadHeader(const tEEPROMHeader& header) override {
        header_ = header;
        header_.dropFalsePlaces(kFixedItemsSize + trimCount_, {{0, kHeaderSize}, ownPlace_});
        selectArea(kSelfCalibrationArea);
    }
    u32 getLayoutFormat() const override { return header_.layoutFormat; }
    tEEPROMPlace getArea(u32 area) const override { return header_.getArea(area); }

    tEEPROMPlace getFixedItem(u32 item, tStatus2& status) const override {
        switch (item) {
            case kCalibrationTimeItem: return {getStart(), 6};
            case kCalibrationTemperatureItem: return {getStart() + 6, 4};
            case kReferenceVoltageItem: return {getStart() + 10, 4};
            default: return refuse(status);
        }
    }
    tEEPROMPlace getStringItem(u32 item, tStatus2& status) const override {
        return header_.getStringItem(item, status);
    }

  protected:
    // `ownPlace`: what the model keeps outside the areas.
    explicit tHeaderContentMap(i64 trimCount, tEEPROMPlace ownPlace = {})
        : trimCount_(trimCount), ownPlace_(ownPlace) {}

    tEEPROMPlace placeTrim(i64 index, const tStatus2& status) const {
        return place(getStart() + kFixedItemsSize + index, 1, status);
    }

  private:
    static constexpr u32 kHeaderSize = 32, kFixedItemsSize = 14;

    u32 getStart() const { return getArea(getSelectedArea()).address; }

    const i64 trimCount_;
    const tEEPROMPlace ownPlace_;
    tEEPROMHeader header_;
};

class tR753_R763ContentMap final : public tHeaderContentMap {
  public:
    explicit tR753_R763ContentMap(u32 inputCount)
        : tHeaderContentMap(inputCount * std::ssize(kRanges) * std::ssize(kTrims),
                            {kTriggerStart, kTriggerCount * kTriggerSize}) {}

    tEEPROMPlace getCalibrationItem(const tCalibrationItem& item, tStatus2& status) const override {
        const i64 channel = item.channel, range = findRange(item.range, kRanges, status);
        if (item.section == kInputSection) {
            const u32 trim = findKind(item.kind, kTrims, status);
            return placeTrim((channel * std::ssize(kRanges) + range) * std::ssize(kTrims) + trim, status);
        }
        if (item.section != kTriggerSection)
            return refuse(status);
        const i64 index = (range * kInputPlaces + channel) * std::ssize(kTriggerKinds) +
                          findKind(item.kind, kTriggerKinds, status);
        return place(kTriggerStart + index * kTriggerSize, kTriggerSize, status);
    }

  private:
    static constexpr tScaledRange kRanges[] = {k10V, k5V, k2500mV, k1250mV};
    static constexpr tCalibrationKind kTrims[] = {kOffsetTrim, kFineOffsetTrim, kGainTrim, kFineGainTrim};
    // The gains and offsets of the trigger thresholds stand outside both areas.
    static constexpr u32 kTriggerStart = 512, kTriggerSize = sizeof(f32), kInputPlaces = 8;
    static constexpr u32 kTriggerCount = std::size(kRanges) * kInputPlaces * std::size(kTriggerKinds);
};

// The trims have one range. The items of the output section stand in the same bytes as those of the input
// section.
class tR77xContentMap final : public tHeaderContentMap {
  public:
    explicit tR77xContentMap(u32 inputCount) : tHeaderContentMap(inputCount * std::ssize(kCoarseTrims)) {}

    tEEPROMPlace getCalibrationItem(const tCalibrationItem& item, tStatus2& status) const override {
        constexpr tCalibrationKind kOutputTrims[] = {kR77xOutputGainTrim, kR77xOutputOffsetTrim};
        if (item.section != kInputSection && item.section != kOutputSection)
            return refuse(status);
        const u32 trim =
            findKind(item.kind, item.section == kInputSection ? kCoarseTrims : kOutputTrims, status);
        return placeTrim(i64{item.channel} * std::ssize(kCoarseTrims) + trim, status);
    }
};

}  // namespace

std::unique_ptr<iEEPROMContentMap> createQRTContentMap(const tBoardDescriptor& descriptor,
                                                       nKvDiag100::tStatus2& status) {
    const u32 inputCount = descriptor.aiRecord->channelCount;
    const auto makeFixed = [&](const tFixedLayout& layout) {
        return tryMake<tFixedContentMap>(&status.code, layout, inputCount);
    };
    switch (descriptor.eepromRecord->contentMap) {
        case tContentMapKind::kR74xNoPellum: return makeFixed(kR74xNoPellumLayout);
        case tContentMapKind::kR745: return makeFixed(kR745Layout);
        case tContentMapKind::kR750: return makeFixed(kR750Layout);
        case tContentMapKind::kR753_R763: return tryMake<tR753_R763ContentMap>(&status.code, inputCount);
        case tContentMapKind::kR77x: return tryMake<tR77xContentMap>(&status.code, inputCount);
        default: return nullptr;
    }
}

}  // namespace nSylP100
