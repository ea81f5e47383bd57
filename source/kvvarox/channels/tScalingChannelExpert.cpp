/*
 * Carries values through a chain of scalers between the board and the user, and explains limits
 * that the device refuses in the units the user typed. tChannelExpertScaler does the walking: each
 * scaler applies its own transform and hands the value to its neighbour, the parent being nearer
 * to the board and the child nearer to the user. tScalingChannelExpert finds those neighbours and
 * uses the child's side to turn a device range into user units before it reports an error.
 */
#include "kvvarox/channels/tScalingChannelExpert.h"

#include "kvvarox/rangeDescriptions.h"

namespace nSylX100 {

// Neighbours are called with the same kind, so a value runs on to the end of the chain. If the
// parent doubles and this scaler adds 1, kScaleFromBoard turns 3 into 6 and then 7, while
// kScaleToUser starts here and turns 3 into 4 before the child sees it. A failed status or an
// unknown kind gives the value back unchanged.
f64 tChannelExpertScaler::scale(f64 value, u32 context, u32 kind, u32 clamp, u32* reversed,
                                tStatus2& status) {
    if (status.code < 0)
        return value;
    iChannelExpertScaler* const child = getChildScaler(status);
    // No neighbour means that the chain ends here, so the value passes as it is.
    const auto through = [&](iChannelExpertScaler* other, f64 v) {
        return other != nullptr ? other->scale(v, context, kind, clamp, reversed, status) : v;
    };
    const auto forward = [&](f64 v) { return scaleForward(v, context, clamp, reversed, status); };
    const auto reverse = [&](f64 v) { return scaleReverse(v, context, clamp, reversed, status); };
    // The "To" kinds apply the own transform first and then go outwards; the "From" kinds fetch
    // the value from the far end first. Swapping the two would apply the transforms in the wrong
    // order.
    switch (kind) {
        case nKvExpert200::kScaleToUser: return through(child, forward(value));
        case nKvExpert200::kScaleToBoard: return through(parentScaler_, reverse(value));
        case nKvExpert200::kScaleFromBoard: return forward(through(parentScaler_, value));
        case nKvExpert200::kScaleFromUser: return reverse(through(child, value));
        default: return value;
    }
}

iChannelExpertScaler* tChannelExpertScaler::getChildScaler(tStatus2& status) {
    // A flag of its own is needed because null is a valid result, for a chain without a further
    // scaler. A failed search leaves the flag unset, so that a later call tries again.
    if (!isChildResolved_ && status.code >= 0) {
        childScaler_ = resolveChildScaler(status);
        isChildResolved_ = status.code >= 0;
    }
    return childScaler_;
}

// The parent exists already when an expert is initialised, so its scaler can be looked up at once,
// unlike the child's.
void tChannelExpertScaler::attachParentScaler(iChannelExpert* parent, tStatus2& status) {
    if (parent != nullptr && status.code >= 0)
        parentScaler_ = nKvExpert200::queryTowardsParent<iChannelExpertScaler>(*parent, status);
}

tScalingChannelExpert::tScalingChannelExpert(const tName& name, iTaskFacade* task, iChannelExpert* parent,
                                             tStatus2& status) {
    // Named with its class because a virtual call in a constructor does not reach the override of
    // a derived class.
    tScalingChannelExpert::initialize(name, task, parent, status);
}

void tScalingChannelExpert::initialize(const tName& name, iTaskFacade* task, iChannelExpert* parent,
                                       tStatus2& status) {
    tChannelExpert::initialize(name, task, parent, status);
    attachParentScaler(parent, status);
}

nKvBroker100::tObject* tScalingChannelExpert::queryOwnInterface(const nKvBroker100::tClass& interfaceClass,
                                                                tStatus2&) {
    return nKvExpert200::isClassOf<iChannelExpertScaler>(interfaceClass) ? this : nullptr;
}

iChannelExpertScaler* tScalingChannelExpert::resolveChildScaler(tStatus2& status) {
    // The search starts at the child, as this expert answers for the scaler interface itself.
    return getChild() != nullptr ? nKvExpert200::queryTowardsChild<iChannelExpertScaler>(*getChild(), status)
                                 : nullptr;
}

iChannelExpert* tScalingChannelExpert::findTaskChannel(tStatus2& status) const {
    auto* const task = castTo<nKvExpert200::iChannelTaskFacade>(getTask());
    if (task == nullptr)
        raise(status, kStatusWrongClass);
    iChannelExpert* const channel = status.code >= 0 ? task->getChannelExpert(getName(), status) : nullptr;
    if (channel == nullptr)
        raise(status, kStatusObjectMissing, {"tScalingChannelExpert", tReportID{220}});
    return channel;
}

// Works in two units: the limit is first held against the device range as it stands, and only a
// refused one is worked out in the user's units for the report.
void tScalingChannelExpert::coerceScaledLimits(const tAttribute<f64>& limit, const tRange& deviceRange,
                                               i32 otherID, tDirection direction, tStatus2& status) {
    constexpr u32 kLowEnd = 0, kHighEnd = 2;  // contexts of a scale
    f64 low = deviceRange.getLow(status), high = deviceRange.getHigh(status);
    if (status.code < 0 ||
        !(definitelyLess(limit.getUserValue(), low) || definitelyLess(high, limit.getUserValue())))
        return;

    u32 isReversed = 0;
    if (iChannelExpertScaler* child = getChildScaler(status)) {
        // The high end gets a flag of its own, so that what the low end reported stays in
        // isReversed.
        u32 again = 0;
        low = child->scale(low, kLowEnd, nKvExpert200::kScaleToUser, nKvExpert200::kClamped, &isReversed,
                           status);
        high =
            child->scale(high, kHighEnd, nKvExpert200::kScaleToUser, nKvExpert200::kClamped, &again, status);
    }
    if (direction == tDirection::kInput && approximatelyEqual(low, high))
        return raise(status, kStatusScaleIsFlat, {"tScalingChannelExpert", tReportID{182}});
    // Must come before the swap, which hides the reversal. With a scale of -2 and a device range
    // of -10 to 10, low becomes 20 and high -20: what breaks the device's upper limit is the
    // user's lower one, so otherID is reported and the range becomes -20 to 20.
    const i32 id = low > high && otherID != 0 ? otherID : limit.getID();
    if (low > high)
        std::swap(low, high);

    iChannelExpert* const taskChannel = findTaskChannel(status);
    if (status.code < 0)
        return;
    const tAttribute<f64>* const scaled =
        castToAttribute<f64>(taskChannel->queryChannelAttributePtr(id, status), status);
    if (status.code < 0)
        return;
    const f64 requested = scaled->getUserValue();
    verifyScaledLimits(*scaled, requested, {low, high}, taskChannel, deviceRange, isReversed != 0, direction,
                       status);
    // Reached also when verifyScaledLimits has raised a more exact error, which is the one meant
    // to remain.
    raise(status, kStatusValueOutOfRange, tContinuousRangeErrorDescription(requested, id, low, high),
          {"tScalingChannelExpert", tReportID{249}});
}

void tScalingChannelExpert::verifyScaledLimits(const tAttribute<f64>& attribute, f64 requested,
                                               const tRange& scaledRange, iChannelExpert* taskChannel,
                                               const tRange& deviceRange, bool isReversed,
                                               tDirection direction, tStatus2& status) {
    if (taskChannel == nullptr)
        raise(status, kStatusObjectMissing, {"tScalingChannelExpert", tReportID{87}});
    // A request outside the scaled range needs no special explanation; the caller's out-of-range
    // error covers it.
    if (status.code < 0 || scaledRange.excludes(requested))
        return;

    const i32 scaleID = direction == tDirection::kInput ? kAICustomScaleName : kAOCustomScaleName;
    auto* const scaleName =
        castToAttribute<tName>(taskChannel->queryChannelAttributePtr(scaleID, status), status);
    if (status.code < 0)
        return;
    if (const tName& name = scaleName->getValue(status); !name.empty())
        return raise(status, kStatusLimitOutsideScaledRange,
                     tContinuousRangeErrorDescription(requested, attribute.getID(),
                                                      scaledRange.getLow(status), scaledRange.getHigh(status))
                         .add(kItemCustomScale, name),
                     {"tScalingChannelExpert", tReportID{115}});

    // Without a custom scale the side decides. For a device range of -10 to 10 and no reversal, a
    // coerced 12 gives kStatusScaleOutsideDeviceRange and -12 gives kStatusLimitsOutsideScale;
    // under a reversal it is the value below -10 that counts as beyond.
    const f64 value = attribute.getCoercedValue();
    const bool isBeyond = isReversed ? definitelyLess(value, deviceRange.getLow(status))
                                     : definitelyLess(deviceRange.getHigh(status), value);
    raise(status, isBeyond ? kStatusScaleOutsideDeviceRange : kStatusLimitsOutsideScale,
          tReport().attribute(attribute.getID(), requested),
          {"tScalingChannelExpert", tReportID{isBeyond ? 127 : 131}});
}

}  // namespace nSylX100
