#pragma once

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"
#include "kvtaskp/caseInsensitiveString.h"

// What a user can say about a task is a set of attributes, each with a public id. They are members of the
// experts and belong to the thread that configures the task; nothing here locks.
namespace nKvExpert200 {

using tName = nKvTaskS100::tCaseInsensitiveWString;

// An exported record is id, state and user value. Whoever imports reads the id, finds the attribute and hands
// it the rest.
class iAttribute {
  public:
    virtual ~iAttribute() = default;
    virtual i32 getID(nKvDiag100::tStatus2& status) const = 0;
    virtual void importUserDesiredValue(nKvBroker100::iObjectReader& reader,
                                        nKvDiag100::tStatus2& status) = 0;
    virtual void exportUserDesiredValue(nKvBroker100::iObjectWriter& writer,
                                        nKvDiag100::tStatus2& status) const = 0;
};

// Brings a new value to the running hardware; it may set the coerced value. An error undoes the change.
class iAttributeCommittalStrategy {
  public:
    virtual ~iAttributeCommittalStrategy() = default;
    // 0: applied, or nothing to do; 1: the hardware keeps the old value.
    virtual u32 commit(iAttribute& attribute, nKvDiag100::tStatus2& status) = 0;
};

// Runs before each read and puts the value into the attribute with setCoercedValue.
class iAttributeRetrievalStrategy {
  public:
    virtual ~iAttributeRetrievalStrategy() = default;
    virtual void retrieveAttributeValue(iAttribute& attribute, nKvDiag100::tStatus2& status) = 0;
};

class iAttributeObserver {
  public:
    virtual ~iAttributeObserver() = default;
    virtual void userValueImported(iAttribute& attribute, nKvDiag100::tStatus2& status) = 0;
};

// Null for an id that it does not hold, with the status left alone.
class iAttributeProvider {
  public:
    virtual ~iAttributeProvider() = default;
    virtual iAttribute* getAttributePtr(i32 id, const tName& channelName, nKvDiag100::tStatus2& status) = 0;
    virtual iAttribute* getAttributePtr(i32 id, nKvDiag100::tStatus2& status) = 0;
};

// Created by class name; sets defaults and ranges of the attributes that the provider holds.
class iAttributeRangeInitializer : public virtual nKvBroker100::tObject {
  public:
    virtual void apply(iAttributeProvider& provider, nKvDiag100::tStatus2& status) = 0;
};

// The types that attributes have; an enumeration is an i32.
#define KV_ATTRIBUTE_VALUE_TYPES(each) \
    each(i32) each(u32) each(u64) each(f64) each(tName) each(std::vector<f64>) each(std::vector<tName>)

// How a value is streamed.
class tAttributeSerializationStrategy {
  public:
    template <class T>
    static void write(nKvBroker100::iObjectWriter& writer, const T& value, i32* code);
    template <class T>
    static T read(nKvBroker100::iObjectReader& reader, i32* code);
};

// Marks texts that name channels.
class tChannelNameAttributeSerializationStrategy : public tAttributeSerializationStrategy {};

class tAttributeBase;
template <class T, class S = tAttributeSerializationStrategy>
class tAttribute;

// Raises kStatusNotWhileRunning and names the attribute.
void reportRefusedChange(i32 attributeID, nKvDiag100::tStatus2& status);

}  // namespace nKvExpert200
