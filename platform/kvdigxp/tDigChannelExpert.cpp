#include "kvdigxp/tDigChannelExpert.h"

#include "kvdigrp/immediateDigital.h"
#include "kvrtp/parameterBlocks.h"
#include "kvtaskp/tReport.h"

namespace nKvDigX100 {

using namespace nKvAttributes;
using nKvBroker100::tObject;
using nKvExpert200::isClassOf;
using nKvExpert200::tReport;

namespace {

constexpr u32 kOffAndOn[]{0, 1};
constexpr nKvExpert200::tDiscreteRangeFlyweight<u32> kTristateRange{kOffAndOn, std::size(kOffAndOn)};

}  // namespace

// If the task takes no control at the moment, the new value takes effect at the next compile.
u32 tTristateHelper::commit(iAttribute&, tStatus2& status) {
    const u32 value = channel_.outputTristate_.getCoercedValue();
    if (value == applied_ || channel_.taskFacade_->isControlAllowed(status) == 0)
        return status.code < 0;
    const u32 code = value != 0 ? nKvDigR100::kControlDeselectLines : nKvDigR100::kControlSelectLines;
    for (const auto& port : *channel_.lineTree_) {
        const u32 lines = channel_.getLineMask(port->getNumber());
        if (lines == 0)
            continue;
        nKvRt100::tFixedSizeControlParameterBlock in(sizeof lines, status);
        in.writeU32(lines, &status.code);
        channel_.taskFacade_->controlPrimitive({port->getImmedPrimitiveID(), code}, &in, nullptr, status);
    }
    if (status.code >= 0)
        applied_ = value;
    return status.code < 0;
}

// ---- Life

void tDigChannelExpert::initialize(iTaskFacade* taskFacade, tDigDeviceCapabilities& capabilities,
                                   tLineTree& lineTree, const tName& name,
                                   const nKvExpert200::tPhysicalChannelConfiguration& physicalChannel,
                                   tStatus2& status) {
    if (physicalChannel.names.empty())
        raise(status, kStatusNoSuchChannel);
    if (!tryAllocate(&status.code, [&] { name_ = name; }))
        return;
    taskFacade_ = taskFacade;
    lineTree_ = &lineTree;
    for (nKvExpert200::tAttributeBase* attribute : getAttributes())
        attribute->setOwner(taskFacade);
    inputTristate_.setDefault(1, status);
    inputTristate_.attachRange(&kTristateRange, status);
    _setTristateDefaultAndRange(outputTristate_, status);
    outputTristate_.setCommittalStrategy(&tristateHelper_);

    std::vector<tDigLine> lines = capabilities.expandPhysicalChannel(physicalChannel.names.front(), status);
    tryAllocate(&status.code, [&] { lines_.reserve(lines.size()); });
    for (tDigLine& line : lines) {
        if (lineTree.find(line.port, line.line) != nullptr)
            raise(status, kStatusOutputUsedTwice,
                  tReport()
                      .add(nKvDiag100::kItemPhysicalChannel, line.name)
                      .add(nKvDiag100::kItemRequestedChannel, name)
                      .device(capabilities.getDeviceGUID()));
        lineTree.addLine(line, status);
        if (status.code < 0)
            return;
        lines_.push_back(std::move(line));
    }
}

void tDigChannelExpert::_setTristateDefaultAndRange(nKvExpert200::tAttribute<u32>& tristate,
                                                    tStatus2& status) {
    tristate.setDefault(0, status);
    tristate.attachRange(&kTristateRange, status);
}

// A channel type that is missing, wrong or changed too late is never ignored.
void tDigChannelExpert::compile(tStatus2& status) {
    resolveDirection(status);
    if (channelType_.getCoercedValue() != (isOutput() ? kDigitalOutput : kDigitalInput))
        reportUnknownDirection(status);
    places_.locate(lines_, *lineTree_, status);
    havePlacesChanged_ = true;
}

void tDigChannelExpert::setCoercedAndMarkVerified(tStatus2& status) {
    for (nKvExpert200::tAttributeBase* attribute : getAttributes())
        attribute->markVerified(status);
    if (status.code >= 0)
        tristateHelper_.setApplied(outputTristate_.getCoercedValue());
}

void tDigChannelExpert::removeNodesFromLineTree(tStatus2&) {
    for (const tDigLine& line : std::exchange(lines_, {}))
        lineTree_->removeLine(line);
}

// ---- Direction and lines

void tDigChannelExpert::resolveDirection(tStatus2& status) {
    const nKvExpert200::tAttributeState state = channelType_.getState();
    if (status.code < 0 || !isDirectionPending_ ||
        (state != nKvExpert200::kStateUserSet && state != nKvExpert200::kStateExpertSet))
        return;
    isDirectionPending_ = false;
    if (channelType_.getCoercedValue() == kDigitalOutput)
        direction_ = kDigChannelOutput;
    else if (channelType_.getCoercedValue() != kDigitalInput)
        reportUnknownDirection(status);
}

void tDigChannelExpert::reportUnknownDirection(tStatus2& status) const {
    raise(status, kStatusUnknownDirection, tReport().attribute(kChannelType).channel(name_));
}

u32 tDigChannelExpert::getLineMask(u32 port) const {
    u32 mask = 0;
    for (const tDigLine& line : lines_)
        if (line.port == port)
            mask |= 1u << line.line;
    return mask;
}

u32 tDigChannelExpert::getTristate(tStatus2& status) {
    return status.code >= 0 ? (isOutput() ? outputTristate_ : inputTristate_).getValue(status) : 0;
}

// ---- Queries

void tDigChannelExpert::setChildChannelExpert(iChannelExpert* child, tStatus2& status) {
    if (status.code >= 0)
        child_ = child;
}

iAttribute* tDigChannelExpert::queryChannelAttributePtr(i32 id, tStatus2& status) {
    resolveDirection(status);
    const bool isOfOtherDirection = !isDirectionPending_ && id == (isOutput() ? kDITristate : kDOTristate);
    return isOfOtherDirection ? nullptr : tDigChannelExpert::getAttributePtr(id, status);
}

iAttribute* tDigChannelExpert::getAttributePtr(i32 id, tStatus2& status) {
    for (nKvExpert200::tAttributeBase* attribute : getAttributes())
        if (attribute->getID() == id && status.code >= 0)
            return attribute;
    return nullptr;
}

void tDigChannelExpert::exportChannelAttributes(nKvBroker100::iObjectWriter& writer, tStatus2& status) {
    for (const iAttribute* attribute : getAttributes())
        attribute->exportUserDesiredValue(writer, status);
}

tObject* tDigChannelExpert::queryChannelExpertInterfaceChainToParent(const nKvBroker100::tClass& wanted,
                                                                     tStatus2& status) {
    const bool isOffered =
        isClassOf<iInputProviderExpert>(wanted) || (isOutput() && isClassOf<iOutputProviderExpert>(wanted));
    return isOffered && status.code >= 0 ? this : nullptr;
}

tObject* tDigChannelExpert::queryChannelExpertInterfaceChainToChild(const nKvBroker100::tClass& wanted,
                                                                    tStatus2& status) {
    tObject* const own = tDigChannelExpert::queryChannelExpertInterfaceChainToParent(wanted, status);
    return own != nullptr || child_ == nullptr || status.code < 0
               ? own
               : child_->queryChannelExpertInterfaceChainToChild(wanted, status);
}

nKvScale200::iInputExpression* tDigChannelExpert::getScaledInputExpression(u32& changed, tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    if (std::exchange(havePlacesChanged_, false))
        changed = 1;
    return &input_;
}

nKvScale200::iOutputExpression* tDigChannelExpert::getScaledOutputExpression(u32& count, tStatus2& status) {
    if (status.code < 0)
        return nullptr;
    count = 1;
    return &output_;
}

}  // namespace nKvDigX100
