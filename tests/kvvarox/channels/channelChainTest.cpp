#include "kvvarox/channels/tScalingChannelExpert.h"
#include "kvvarox/tAttributeList.h"
#include "support/expertRig.h"

namespace {

using namespace nExpertRig;
using enum nKvExpert200::tScaleKind;
using nKvExpert200::kNotClamped;
using tDirection = tScalingChannelExpert::tDirection;

// A level of a channel that scales by a line and has limits of its own.
struct tLine : tScalingChannelExpert {
    tLine(f64 slope, f64 intercept, tKeepingTask& task, tLine* parent, tStatus2& status)
        : tScalingChannelExpert(u"level", &task, parent, status), slope(slope), intercept(intercept) {
        if (parent != nullptr)
            parent->setChildChannelExpert(this, status);
        task.channels[u"level"] = this;
    }
    f64 scaleForward(f64 value, u32, u32, u32* reversed, tStatus2&) override {
        if (reversed != nullptr && slope < 0)
            *reversed ^= 1;
        return slope * value + intercept;
    }
    f64 scaleReverse(f64 value, u32, u32, u32*, tStatus2&) override { return (value - intercept) / slope; }
    using tScalingChannelExpert::queryChannelAttributePtr;
    iAttribute* queryChannelAttributePtr(i32 id, tStatus2& status) override {
        return attributes.getAttributePtr(id, status);
    }

    f64 slope, intercept;
    tAttribute<f64> minimum{kAIMinimum}, maximum{kAIMaximum};
    tAttribute<tName> scaleName{kAICustomScaleName};
    tAttributeList attributes{{&minimum, &maximum, &scaleName}};
};

TEST(ChannelChain, EachKindScalesItsStretch) {
    tKeepingTask task;
    tStatus2 status;
    tLine board(2, 1, task, nullptr, status), middle(3, 0, task, &board, status),
        user(1, 10, task, &middle, status);
    EXPECT_EQ(middle.scale(7, 0, kScaleToUser, kNotClamped, nullptr, status), 31);
    EXPECT_EQ(middle.scale(21, 0, kScaleToBoard, kNotClamped, nullptr, status), 3);
    EXPECT_EQ(middle.scale(3, 0, kScaleFromBoard, kNotClamped, nullptr, status), 21);
    EXPECT_EQ(middle.scale(31, 0, kScaleFromUser, kNotClamped, nullptr, status), 7);
    EXPECT_EQ(middle.scale(31, 0, 5, kNotClamped, nullptr, status), 31);
    EXPECT_EQ(nKvExpert200::queryTowardsParent<nKvExpert200::iTimingExpert>(user, status), nullptr);
    EXPECT_EQ(status.code, 0);
}

TEST(ChannelChain, ALimitIsRefusedInTheUsersUnits) {
    struct tCase {
        f64 slope, deviceValue, userValue;
        const char16_t* scaleName;
        i32 code, attribute;
    };
    const tCase cases[]{
        {2, 10.00000005, 0, u"", 0, 0},
        {2, 11, 22, u"", kStatusValueOutOfRange, kAIMaximum},
        {-2, 11, -22, u"", kStatusValueOutOfRange, kAIMinimum},
        {0, 11, 0, u"", kStatusScaleIsFlat, 0},
        {2, 11, 15, u"bar", kStatusLimitOutsideScaledRange, kAIMaximum},
        {2, 11, 15, u"", kStatusScaleOutsideDeviceRange, kAIMaximum},
        {2, 11, 5, u"", kStatusLimitsOutsideScale, kAIMaximum},
        {-2, 11, -15, u"", kStatusScaleOutsideDeviceRange, kAIMinimum},
    };
    for (const tCase& c : cases) {
        tKeepingTask task;
        tStatus2 status;
        tLine board(1, 0, task, nullptr, status), user(c.slope, 0, task, &board, status);
        board.maximum.setValue(kStateUserSet, c.deviceValue, status);
        (c.slope < 0 ? user.minimum : user.maximum).setValue(kStateUserSet, c.userValue, status);
        user.scaleName.setDefault(c.scaleName, status);
        board.coerceScaledLimits(board.maximum, {-10, 10}, kAIMinimum, tDirection::kInput, status);
        EXPECT_EQ(status.code, c.code);
        EXPECT_EQ(getReportedAttribute(status), c.attribute);
        if (c.code == kStatusValueOutOfRange) {
            EXPECT_EQ(getItemValues<f64>(status, kItemMaximum), std::vector{20.0});
            EXPECT_EQ(getItemValues<f64>(status, kItemRequestedValue), std::vector{c.userValue});
        }
    }
}

TEST(ChannelChain, AnErrorNamesItsChannelOnce) {
    tKeepingTask task;
    tStatus2 clean, bare, described, ofDevice;
    const tLine channel(1, 0, task, nullptr, clean);
    raise(bare, -1);
    raise(described, -1, tReport().attribute(kAIMaximum));
    raise(ofDevice, -1, tReport().device(kDevice));
    for (tStatus2* status : {&clean, &bare, &described, &described, &ofDevice})
        channel.addChannelToStatus(*status);
    EXPECT_EQ(clean.getDescription(), nullptr);
    EXPECT_EQ(getItemValues<std::u16string>(bare, kItemChannel), std::vector<std::u16string>{u"level"});
    EXPECT_EQ(getItemNumbers(described), (tItems{kItemAttribute, kItemChannel}));
    EXPECT_EQ(getItemNumbers(ofDevice), tItems{kItemDevice});
}

}  // namespace
