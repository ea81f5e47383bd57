/*
 * Turns the inputs chosen for a channel into the texts that connection diagrams show, such as a
 * pin number or a channel and pin. Each compute first forgets the previous texts, then takes one
 * of two paths by the board's model. Both paths look terminals up in the pin list of the board's
 * routing record and read excitation or bridge settings from the channel's attributes. Nothing is
 * written for a terminal without a pin, so callers read the results through queryAttribute after
 * compute has run.
 */
#include "kvvarox/ai/channel/tAIWiringSubExpert.h"

#include "kvvarorlp/boards/boardLookups.h"
#include "kvvarorlp/values/numberText.h"

namespace nSylX100 {

using nSylRLP100::tPinRecord;

namespace {

// The ids of terminals in the list of pins; those of the excitation are counted from the channel's input.
constexpr i32 kCommonTerminal = -1, kToPositiveExcitation = 400, kToNegativeExcitation = 408;

void writeText(tAttribute<tName>& attribute, std::u16string_view text, tStatus2& status) {
    tryAllocate(&status.code, [&] { attribute.setCoercedValue(text, status); });
}

// Formats into a local array of 64 characters and hands on a view with the length that wideFormat
// returns. "CH%d/%d" with 2 and 5 gives "CH2/5".
template <class... Numbers>
void writeFormatted(tAttribute<tName>& attribute, tStatus2& status, const char* format, Numbers... numbers) {
    std::array<char16_t, 64> text;
    writeText(attribute, {text.data(), nSylRLP100::wideFormat(text, format, numbers...)}, status);
}

}  // namespace

tAIWiringSubExpert::tAIWiringSubExpert(const tAIChannelContext& context, iAttributeProvider& channel,
                                       tStatus2& status)
    : context_(context), channel_(channel) {
    attributes_.initialize(context.task, getAIWiringSubExpertAttributeHash(), status);
    // The empty default lets compute write just the texts that apply to the present wiring.
    for (tAttribute<tName>* text : {&attribute8649_, &positive_, &negative_, &connector_, &accessory_,
                                    &positiveVoltage_, &positiveExternal_, &negativeVoltage_,
                                    &negativeExternal_, &common_, &positiveCurrent_, &negativeCurrent_}) {
        attributes_.registerAttribute(*text, status);
        text->setDefault({}, status);
    }
}

iAttribute* tAIWiringSubExpert::queryAttribute(i32 id, tStatus2& status) {
    const nSylRLP100::tAIBridgeMode* bridge = context_.getFrontEnd().bridge;
    // The common terminal is offered where the front end has a bridge mode whose quarter bridge is
    // limited; a front end with no bridge mode hides it.
    const bool hasCommonTerminal = bridge != nullptr && !bridge->isQuarterBridgeUnlimited;
    if ((id == kAICommonTerminal && !hasCommonTerminal) || id == kAIPositiveExternalExcitationTerminal ||
        id == kAINegativeExternalExcitationTerminal)
        return nullptr;
    return attributes_.getAttributePtr(id, status);
}

// Forgetting comes first because each path writes a subset of the texts; a label from earlier
// wiring would otherwise remain beside the new ones.
void tAIWiringSubExpert::compute(const tInputSelections& inputs, tStatus2& status) {
    attributes_.forgetCoercions(status);
    if (context_.board->routingRecord->modelText == "KV-W517")
        computeW517(inputs, status);
    else
        computeGeneral(inputs, status);
}

void tAIWiringSubExpert::computeGeneral(const tInputSelections& inputs, tStatus2& status) {
    const auto writePin = [&](tAttribute<tName>& attribute, const tPinRecord* pin) {
        if (pin != nullptr)
            writeFormatted(attribute, status, "%d", pin->pin);
    };
    const tPinRecord *positive = findPin(inputs.positive), *negative = findPin(inputs.negative);
    // An input measured against ground is labelled with the input's number, not with a pin: input
    // 3 gives "AIGND/3".
    if (positive != nullptr && inputs.negative == nSylRLP100::kPointGround) {
        writeFormatted(negative_, status, "AIGND/%d", inputs.positive);
    } else if (positive == nullptr && context_.board->routingRecord->modelText == "W527" &&
               readChannel(kAIResistanceConfiguration, status) == kResistanceConfiguration3) {
        // Here the number is the id of the positive excitation terminal, so input 2 gives
        // "AIGND/402". Clearing the negative pin also keeps the connector text below from being
        // taken from it.
        writeFormatted(negative_, status, "AIGND/%d", inputs.positive + kToPositiveExcitation);
        negative = nullptr;
    } else {
        writePin(negative_, negative);
    }
    writePin(positive_, positive);
    if (const tPinRecord* labelled = positive != nullptr ? positive : negative)
        writeText(connector_, labelled->connector, status);

    // The ids follow from the input: input 2 looks up 402 and 410. One pair of texts is written,
    // for voltage or for current, and the other stays at its default.
    const bool isVoltage = readChannel(kAIExcitationVoltageOrCurrent, status) == kVoltageExcitation;
    writePin(isVoltage ? positiveVoltage_ : positiveCurrent_,
             findPin(inputs.positive + kToPositiveExcitation));
    writePin(isVoltage ? negativeVoltage_ : negativeCurrent_,
             findPin(inputs.positive + kToNegativeExcitation));
    writePin(common_, findPin(kCommonTerminal));
}

void tAIWiringSubExpert::computeW517(const tInputSelections& inputs, tStatus2& status) {
    const i32 channel = inputs.positive;
    const auto writePin = [&](tAttribute<tName>& attribute, i32 terminal) {
        if (const tPinRecord* pin = findPin(terminal))
            writeFormatted(attribute, status, "CH%d/%d", channel, pin->pin);
    };
    if (readChannel(kAIExcitationSource, status) == kExternalExcitation) {
        writeText(positiveExternal_, u"EX+", status);
        writeText(negativeExternal_, u"EX-", status);
    }
    // A channel that is not in the pin list gets no connector, input or pin texts.
    const tPinRecord* positive = findPin(channel);
    if (positive == nullptr)
        return;
    writeText(connector_, positive->connector, status);
    // A quarter bridge is wired at the accessory, so its labels are fixed names instead of pin
    // numbers: channel 2 gives "CH2/IN+", "CH2/QTR" and "CH2/EX+". The negative input has no text.
    if (readChannel(kAIBridgeConfiguration, status) == kQuarterBridge) {
        writeFormatted(positive_, status, "CH%d/IN+", channel);
        writeFormatted(common_, status, "CH%d/QTR", channel);
        writeFormatted(positiveVoltage_, status, "CH%d/EX+", channel);
        writeText(accessory_, u"KV-W517_qtr", status);
    } else {
        writePin(positive_, channel);
        writePin(negative_, inputs.negative);
        writePin(positiveVoltage_, channel + kToPositiveExcitation);
        writePin(negativeVoltage_, channel + kToNegativeExcitation);
    }
}

const tPinRecord* tAIWiringSubExpert::findPin(i32 terminal) const {
    return nSylRLP100::findPinRecord(context_.board->routingRecord->aiPins, terminal);
}

// Gives 0 when the id does not lead to an i32 attribute, so the comparisons in both compute paths
// then work with 0.
i32 tAIWiringSubExpert::readChannel(i32 id, tStatus2& status) {
    tAttribute<i32>* attribute = castToAttribute<i32>(channel_.getAttributePtr(id, status), status);
    return attribute != nullptr ? attribute->getValue(status) : 0;
}

}  // namespace nSylX100
