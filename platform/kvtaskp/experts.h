#pragma once

#include "kelm/kelm.h"
#include "kvtaskp/itemAdder.h"
#include "kvtaskp/physicalChannel.h"
#include "kvtaskp/taskFacade.h"

// Experts turn a task's attributes into settings blocks and control operations. A query that finds nothing
// answers null and leaves the status alone.
namespace nKvExpert200 {

class iDeviceExpertAccessor : public virtual nKvBroker100::tObject {
  public:
    // The task asks anew after each compile.
    virtual nKvBroker100::tObject* queryExpertInterface(const nKvBroker100::tClass& interfaceClass,
                                                        nKvDiag100::tStatus2& status) = 0;
    virtual iAttribute* queryDeviceAttributePtr(i32 id, const tName& channelName,
                                                nKvDiag100::tStatus2& status) = 0;
    virtual iAttribute* queryDeviceAttributePtr(i32 id, nKvDiag100::tStatus2& status) = 0;
};

// The expert of one board or accessory in one task, created by class name. The operations stand in the order
// of its life. It is destroyed before its parent, when nothing of the task is reserved, and calls neither
// parent nor child then.
class iDeviceExpert : public virtual iDeviceExpertAccessor {
  public:
    virtual void initialize(iTaskFacade* task, IkelmObjectEZPtr device, nKvDiag100::tStatus2& status) = 0;
    virtual void setParentExpert(iDeviceExpert* parent, nKvDiag100::tStatus2& status) = 0;
    virtual void addChildExpert(iDeviceExpert* child, nKvDiag100::tStatus2& status) = 0;

    // The task asks only the expert of a channel's last entry. Each has its parent create the parent's
    // channel first, chains the two, and undoes this after a failure.
    virtual iChannelExpert* createChannel(const tName& name,
                                          const tPhysicalChannelConfigurationItr& physicalChannel,
                                          nKvDiag100::tStatus2& status) = 0;
    virtual void disableChannel(const tName& name, nKvDiag100::tStatus2& status) = 0;
    virtual void exportDeviceAttributes(nKvBroker100::iObjectWriter& writer,
                                        nKvDiag100::tStatus2& status) = 0;

    // A task is compiled any number of times, each time in these three steps. Each step is taken for all
    // experts, parents first, and the first error ends the compile. The task has only a board's own expert
    // analyse the timing, which passes it on to its children.
    virtual void analyzeChannels(nKvDiag100::tStatus2& status) = 0;
    virtual void analyzeTiming(nKvDiag100::tStatus2& status) = 0;
    virtual void compile(nKvDiag100::tStatus2& status) = 0;
};

// One level of a channel. Its parent is nearer to the board, its child nearer to the user.
class iChannelExpert : public virtual nKvBroker100::tObject {
  public:
    virtual void setChildChannelExpert(iChannelExpert* child, nKvDiag100::tStatus2& status) = 0;
    virtual iAttribute* queryChannelAttributePtr(i32 id, const tName& name, nKvDiag100::tStatus2& status) = 0;
    virtual iAttribute* queryChannelAttributePtr(i32 id, nKvDiag100::tStatus2& status) = 0;
    virtual nKvBroker100::tObject* queryChannelExpertInterfaceChainToParent(
        const nKvBroker100::tClass& interfaceClass, nKvDiag100::tStatus2& status) = 0;
    virtual nKvBroker100::tObject* queryChannelExpertInterfaceChainToChild(
        const nKvBroker100::tClass& interfaceClass, nKvDiag100::tStatus2& status) = 0;
    virtual void exportChannelAttributes(nKvBroker100::iObjectWriter& writer,
                                         nKvDiag100::tStatus2& status) = 0;
};

// The three queries for an interface, with the answer as that interface.
template <class Interface>
Interface* queryInterface(iDeviceExpertAccessor& expert, nKvDiag100::tStatus2& status) {
    return nKvBroker100::castTo<Interface>(
        expert.queryExpertInterface(nKvBroker100::staticGetClass<Interface>(), status));
}
template <class Interface>
Interface* queryTowardsParent(iChannelExpert& channel, nKvDiag100::tStatus2& status) {
    return nKvBroker100::castTo<Interface>(
        channel.queryChannelExpertInterfaceChainToParent(nKvBroker100::staticGetClass<Interface>(), status));
}
template <class Interface>
Interface* queryTowardsChild(iChannelExpert& channel, nKvDiag100::tStatus2& status) {
    return nKvBroker100::castTo<Interface>(
        channel.queryChannelExpertInterfaceChainToChild(nKvBroker100::staticGetClass<Interface>(), status));
}

// For experts that answer such queries: whether the wanted interface is one of these.
template <class... Interfaces>
bool isClassOf(const nKvBroker100::tClass& interfaceClass) {
    return (sameClass(interfaceClass, nKvBroker100::staticGetClass<Interfaces>()) || ...);
}

// Which stretch of a channel's chain a value is scaled along. Any other kind leaves it as it is.
enum tScaleKind : u32 {
    kScaleToUser = 0,     // from this channel on
    kScaleToBoard = 1,    // from this channel on
    kScaleFromBoard = 2,  // the whole way to this channel
    kScaleFromUser = 3,   // the whole way to this channel
};

// What happens to a value outside a channel's range: it fails, or moves to the end of the range.
inline constexpr u32 kNotClamped = 0, kClamped = 1;

class iChannelExpertScaler : public virtual nKvBroker100::tObject {
  public:
    // A scale with a negative slope toggles `*reversed`, which may be null. `context` is passed along.
    virtual f64 scale(f64 value, u32 context, u32 kind, u32 clamp, u32* reversed,
                      nKvDiag100::tStatus2& status) = 0;
};

// An expert whose part of the board needs control operations in a task's steps. The task asks for each list
// when it is about to run it.
class iControlProviderExpert : public virtual nKvBroker100::tObject {
  public:
    using tAdder = iItemAdder<nKvRt100::tControlOperation>;
    virtual void addCommitControlOperations(tAdder& adder, nKvDiag100::tStatus2& status) = 0;
    virtual void addStartControlOperations(tAdder& adder, nKvDiag100::tStatus2& status) = 0;
    virtual void addStopControlOperations(tAdder& adder, nKvDiag100::tStatus2& status) = 0;
    virtual void addUncommitControlOperations(tAdder& adder, nKvDiag100::tStatus2& status) = 0;
};

// The operations with a body serve timing that differs between the channels or devices of a task.
class iTimingExpert : public virtual nKvBroker100::tObject {
  public:
    virtual iAttribute* queryChannelTimingAttribute(i32, const tName&, nKvDiag100::tStatus2&) {
        return nullptr;
    }
    virtual iAttribute* queryDeviceTimingAttribute(i32, const tName&, nKvDiag100::tStatus2&) {
        return nullptr;
    }
    virtual iAttribute* queryAttribute(i32 id, nKvDiag100::tStatus2& status) = 0;
    virtual u32 isAttributeShared(i32, nKvDiag100::tStatus2&) { return 0; }
    virtual void releaseAttribute(i32, nKvDiag100::tStatus2&) {}
    virtual void exportUserDesiredValues(nKvBroker100::iObjectWriter& writer,
                                         nKvDiag100::tStatus2& status) = 0;
};

class iSupportedSyncStrategies : public virtual nKvBroker100::tObject {
  public:
    // Appends class names, best first.
    virtual void getSupportedSyncStrategies(iItemAdder<std::string>& names, nKvDiag100::tStatus2& status) = 0;
};

class iWaitForNextSampleClockExpert : public virtual nKvBroker100::tObject {
  public:
    virtual void waitForNextSampleClock(f64 seconds, u32& late, nKvDiag100::tStatus2& status) = 0;
};

class iDigitalPowerupStatesAccessor : public virtual nKvBroker100::tObject {
  public:
    virtual void getPowerupExpertName(std::string& className, nKvDiag100::tStatus2& status) = 0;
};

// Holds the names of channels under keys. An analog-input channel that has such a registry removes its name
// from it when it is destroyed.
class iChannelNameRegistry {
  public:
    virtual ~iChannelNameRegistry() = default;
    virtual u32 containsName(const tName& name, nKvDiag100::tStatus2& status) = 0;
    virtual void removeName(const tName& name, const tName& channelName, nKvDiag100::tStatus2& status) = 0;
};

// These two classes only mark the experts of digital channels.
class iChannelExpertMultiAttributeAccessor : public virtual nKvBroker100::tObject {};
class iAttributeTransaction : public virtual nKvBroker100::tObject {};

}  // namespace nKvExpert200
