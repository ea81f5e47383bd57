#include "kvtaskp/tReport.h"

namespace nKvExpert200 {

namespace {

using nKvDiag100::iVariantReportable;
using nKvDiag100::tIntrinsicTypeReportable;
using nKvDiag100::tStatus2;

template <class Reported, class Values>
std::unique_ptr<iVariantReportable> makeReportable(const Values& values) {
    tStatus2 dropped;
    std::unique_ptr<iVariantReportable> reportable;
    tryAllocate(nullptr, [&] {
        std::vector<Reported> list;
        for (const auto& value : values) {
            if constexpr (std::is_same_v<decltype(value), const tName&>)
                list.push_back(value.str());
            else
                list.emplace_back(value);
        }
        reportable = std::make_unique<tIntrinsicTypeReportable<Reported>>(std::move(list), dropped);
    });
    return reportable;
}

}  // namespace

tReportValue::tReportValue(i32 number) : value_(makeReportable<i32>(std::array{number})) {}
tReportValue::tReportValue(u32 number) : value_(makeReportable<u32>(std::array{number})) {}
tReportValue::tReportValue(u64 number) : value_(makeReportable<u64>(std::array{number})) {}
tReportValue::tReportValue(f64 number) : value_(makeReportable<f64>(std::array{number})) {}
tReportValue::tReportValue(std::u16string_view text)
    : value_(makeReportable<std::u16string>(std::array{text})) {}
tReportValue::tReportValue(const nKvBroker100::tGUID& device)
    : value_(tryMake<nKvDiag100::tGUIDReportable>(nullptr, device)) {}

template <class T>
tReportValue::tReportValue(std::span<const T> list)
    : value_(makeReportable<std::conditional_t<std::is_arithmetic_v<T>, T, std::u16string>>(list)) {}

template tReportValue::tReportValue(std::span<const i32>);
template tReportValue::tReportValue(std::span<const u32>);
template tReportValue::tReportValue(std::span<const u64>);
template tReportValue::tReportValue(std::span<const f64>);
template tReportValue::tReportValue(std::span<const std::u16string>);
template tReportValue::tReportValue(std::span<const char16_t* const>);
template tReportValue::tReportValue(std::span<const tName>);

tReport& tReport::add(u32 item, const tReportValue& value) {
    if (value.value_ != nullptr)
        addReportItem(item, *value.value_, building_);
    else
        raise(building_, kStatusNoMemory);
    return *this;
}

tReport& tReport::addID(u32 item, i32 attributeID) {
    addReportItem(item, nKvDiag100::tPropertyIDReportable(attributeID), building_);
    return *this;
}

tReport& tReport::addValueOf(u32 item, i32 attributeID, const tReportValue& value) {
    const auto* numbers = nKvBroker100::castTo<const tIntrinsicTypeReportable<i32>>(value.value_.get());
    if (numbers == nullptr || numbers->getValues().size() != 1)
        return add(item, value);
    addReportItem(item, nKvDiag100::tEnumPropertyReportable(attributeID, numbers->getValues()[0]), building_);
    return *this;
}

tReport& tReport::newLine() {
    addNewLine(building_);
    return *this;
}

tReport& tReport::attribute(i32 id, const tReportValue& value) {
    return attribute(id).addValueOf(kItemValue, id, value);
}

tReport& tReport::property(i32 id, const tReportValue& value) {
    return addID(kItemProperty, id).addValueOf(kItemValue, id, value);
}

tReport& tReport::outsideRange(i32 id, const tReportValue& requested, const tReportValue& minimum,
                               const tReportValue& maximum) {
    return attribute(id)
        .addValueOf(kItemRequestedValue, id, requested)
        .add(kItemMaximum, maximum)
        .add(kItemMinimum, minimum);
}

tReport& tReport::notInList(i32 id, const tReportValue& requested, const tReportValue& allowed) {
    return attribute(id).addValueOf(kItemRequestedValue, id, requested).add(kItemAllowedValues, allowed);
}

void nameChannel(const tName& name, tStatus2& status) {
    if (status.code >= 0)
        return;
    if (status.getDescription() == nullptr)
        return status.setDescription(tReport().channel(name));

    auto* report = nKvBroker100::castTo<nKvDiag100::tStatus2Description>(status.getDescription());
    if (report == nullptr || report->hasReportItem(kItemChannel))
        return;
    nKvDiag100::runDropped([&](tStatus2& building) {
        report->addNewLine(building);
        report->addReportItem(kItemChannel, tIntrinsicTypeReportable<std::u16string>(name.str(), building),
                              building);
    });
}

}  // namespace nKvExpert200
