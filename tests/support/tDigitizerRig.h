/*
 * Lets a test drive tAIDigitizerSubExpert without a whole task, on a model whose records it can
 * alter. The board part copies the records of a real model and points them at one another, and the
 * rig then builds the store, the task and the digitizer on that altered board. A test adds
 * channels, sets their attributes and calls compile, which leaves its outcome in `result`,
 * `scanSize` and `last`. The methods share one `status`, so an error raised while channels are
 * added or set shows up in the code of the next compile.
 */
#pragma once

#include "kvvarox/ai/channel/tAIDigitizerSubExpert.h"
#include "support/expertRig.h"

namespace nExpertRig {

// A model whose input records a test may change.
struct tMadeUpBoard {
    explicit tMadeUpBoard(std::string_view model) : board(findBoard(model)) {
        // The members were copied from the model's own records, so their pointers still lead
        // there. From here on the board leads to the copies, and a test that changes `frontEnd` or
        // `converter` changes what the digitizer sees.
        converter.frontEnd = &frontEnd;
        ai.converter = &converter;
        board.aiRecord = &ai;
        board.routingRecord = &channels;
    }
    // A copy's pointers would still lead into the records of the object it was copied from.
    tMadeUpBoard(const tMadeUpBoard&) = delete;

    tBoardDescriptor board;
    // The order of declaration matters: this reads board.aiRecord while it still points at the
    // model's record, before the constructor's body redirects it, and the converter and front end
    // follow from it in turn.
    nSylRLP100::tAIRecord ai = *board.aiRecord;
    nSylRLP100::tAIConverterRecord converter = *ai.converter;
    tAIFrontEndCaps frontEnd = *converter.frontEnd;
    nSylRLP100::tPhysicalChannelDescriptor channels = *board.routingRecord;
};

// A digitizer, led as the device expert leads it. Its channels are named "a", "b", ...
struct tDigitizerRig : tMadeUpBoard {
    explicit tDigitizerRig(std::string_view model, bool isSimulated = false)
        : tMadeUpBoard(model), stored(board, isSimulated) {}

    tAIChannelExpert* add(const char16_t* input) {
        // The counter moves on with the name, so the third call gives "c".
        const tName name = std::u16string(1, static_cast<char16_t>(u'a' + created++));
        tAIChannelExpert* channel =
            digitizer.createChannel(name, {kDevice, {input}, "", u"Dev1"}, retriever, nullptr, status);
        task.channels[name] = channel;
        return channel;
    }

    // Answers the code, and keeps the report in `last`.
    i32 compile(const tAnalogTriggerSources& sources = {}) {
        // All four steps run even if an early one fails, since the code is taken from the shared
        // status after the last.
        digitizer.configureScanningProtocols(status);
        result = digitizer.compile(sources, status);
        scanSize = digitizer.getSampleAggregateSize(true, kDMA, status);
        digitizer.buildInputExpressions(1, status);
        return takeCode();
    }
    // Empties the shared status, so that an error counts against one call and not against the
    // next.
    i32 takeCode() { return (last = std::exchange(status, {})).code; }

    template <class T>
    tAttribute<T>& get(tAIChannelExpert* channel, nKvExpert200::tAttributeId<T> id) {
        // An id whose attribute has another type than T ends in std::bad_cast, because the cast is
        // to a reference.
        return dynamic_cast<tAttribute<T>&>(*channel->queryChannelAttributePtr(id, status));
    }
    // As a task sets it.
    template <class T>
    void set(tAIChannelExpert* channel, nKvExpert200::tAttributeId<T> id,
             const std::type_identity_t<T>& value) {
        if (task.isRunning)
            get(channel, id).commitValue(kStateUserSet, value, status);
        else
            get(channel, id).setValue(kStateUserSet, value, status);
    }
    // Where the model's defaults would refuse the value.
    template <class T>
    void force(tAIChannelExpert* channel, nKvExpert200::tAttributeId<T> id,
               const std::type_identity_t<T>& value) {
        get(channel, id).attachRange(static_cast<nKvExpert200::iRange<T>*>(nullptr), nullptr);
        set(channel, id, value);
    }
    void setLimits(tAIChannelExpert* channel, f64 minimum, f64 maximum) {
        set(channel, kAIMinimum, minimum);
        set(channel, kAIMaximum, maximum);
    }

    f64 read(tAIChannelExpert* channel, std::vector<i16> scan) {
        u32 changed = 0;
        // The expression reads raw bytes, two for each i16, so a scan of three samples is passed
        // as 6 bytes.
        return channel->getScaledInputExpression(changed, status)
            ->evaluate({reinterpret_cast<const u8*>(scan.data()), 2 * scan.size()}, status);
    }
    const std::vector<nSylP100::tAIChannelEntry>& entries() const {
        return task.getBlock<nSylR100::tAIScanningFrontEndSettings>().channels;
    }

    tStoredDevice stored;
    tKeepingTask task;
    tStatus2 status, last;
    tDummyAICalibrationDataRetriever retriever;
    // Built from the task, the store's handle and the status, so it has to stay declared after
    // them.
    tAIDigitizerSubExpert digitizer{&task, stored.handle, board, status};
    tAIDigitizerResult result;
    u32 scanSize = 0;
    u32 created = 0;
};

}  // namespace nExpertRig
