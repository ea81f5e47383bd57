#pragma once

#include <vector>

#include "kvtaskp/attributeId.h"
#include "kvtaskp/attributes.h"
#include "kvtaskp/ranges.h"

namespace nKvExpert200 {

class iTaskFacade;

enum tAttributeState : u32 { kStateDefault = 0, kStateUserSet = 1, kStateExpertSet = 2, kStateNeverSet = 3 };

// What attributes of all types share. Owner and strategies are borrowed and may be null.
class tAttributeBase : public iAttribute {
  public:
    tAttributeBase(const tAttributeBase&) = delete;
    tAttributeBase& operator=(const tAttributeBase&) = delete;

    i32 getID() const { return id_; }
    i32 getID(nKvDiag100::tStatus2&) const final { return id_; }
    void setID(i32 id) { id_ = id; }  // for an expert that uses one attribute under several ids

    iTaskFacade* getOwner() const { return owner_; }
    void setOwner(iTaskFacade* owner) { owner_ = owner; }
    void setCommittalStrategy(iAttributeCommittalStrategy* strategy) { committal_ = strategy; }
    void setRetrievalStrategy(iAttributeRetrievalStrategy* strategy) { retrieval_ = strategy; }

    tAttributeState getState() const { return state_; }
    bool isDefault(const nKvDiag100::tStatus2& status) const {
        return status.code >= 0 && state_ == kStateDefault;
    }
    bool isUserSet(const nKvDiag100::tStatus2& status) const {
        return status.code >= 0 && state_ == kStateUserSet;
    }
    bool isSet(const nKvDiag100::tStatus2& status) const {  // also true for an attribute that was never set
        return status.code >= 0 && state_ != kStateDefault;
    }

    // Every new user value or default takes the mark away.
    bool isVerified() const { return isVerified_; }
    void markVerified(const nKvDiag100::tStatus2& status) { isVerified_ = isVerified_ || status.code >= 0; }

    // Takes back what the expert has coerced and verified, so that a compile starts from the user's value.
    virtual void forgetCoercion(nKvDiag100::tStatus2& status) = 0;

  protected:
    explicit tAttributeBase(i32 id) : id_(id) {}

    bool isChangeAccepted(nKvDiag100::tStatus2& status) const;
    // True, with kStatusNotWhileRunning, when the task runs and no strategy can bring a new value to the
    // hardware.
    bool refusesChange(nKvDiag100::tStatus2& status) const;

    i32 id_;
    iTaskFacade* owner_ = nullptr;
    iAttributeCommittalStrategy* committal_ = nullptr;
    iAttributeRetrievalStrategy* retrieval_ = nullptr;
    bool isVerified_ = false;
    tAttributeState state_ = kStateNeverSet;
};

// The user value is what was asked for, the coerced value what the expert uses. An operation that fails
// leaves the attribute as it was.
//     tAttribute<f64> rate_{kSampleClockRate};
template <class T>
class tAttribute<T, tAttributeSerializationStrategy> : public tAttributeBase {
  public:
    using tValueType = T;

    explicit tAttribute(i32 id = 0) : tAttributeBase(id) {}
    tAttribute(i32 id, nKvDiag100::tStatus2&) : tAttributeBase(id) {}
    template <class Other>
        requires(!std::is_same_v<Other, T>)
    tAttribute(tAttributeId<Other>) = delete;

    // The coerced value, after the retrieval strategy.
    const T& getValue(nKvDiag100::tStatus2& status);
    const T& getCoercedValue() const { return coerced_; }
    const T& getUserValue() const { return user_; }
    const T& getDefaultValue() const { return default_; }

    // Sets the default, the user's and the coerced value, without a look at the range.
    void setDefault(const T& value, nKvDiag100::tStatus2& status);
    void attachRange(iRange<T>* range, const void* descriptor) {
        range_ = range;
        descriptor_ = descriptor;
    }
    template <class Descriptor>
    void attachRange(const Descriptor* descriptor, nKvDiag100::tStatus2& status) {
        if (status.code >= 0)
            attachRange(tRangeFactory::getRangeInstancePtr(*descriptor, status), descriptor);
    }

    // These three answer whether something changed.
    bool setCoercedValue(const T& value, nKvDiag100::tStatus2& status);
    bool setValue(u32 state, const T& value, nKvDiag100::tStatus2& status);
    bool revertToDefault(nKvDiag100::tStatus2& status);

    // Both run the committal strategy afterwards, also without a change, and answer what it answers.
    u32 commitValue(u32 state, const T& value, nKvDiag100::tStatus2& status);
    u32 revertToDefaultAndCommit(nKvDiag100::tStatus2& status);

    void forgetCoercion(nKvDiag100::tStatus2& status) final;
    // The committal strategy runs only in a running task; before that a value waits for the next compile.
    void importUserDesiredValue(nKvBroker100::iObjectReader& reader, nKvDiag100::tStatus2& status) override;
    void exportUserDesiredValue(nKvBroker100::iObjectWriter& writer,
                                nKvDiag100::tStatus2& status) const final;

  private:
    bool store(tAttributeState state, const T& value, bool isChecked, nKvDiag100::tStatus2& status);
    template <class Change>
    u32 commit(Change change, nKvDiag100::tStatus2& status);

    T default_{}, user_{}, coerced_{};
    iRange<T>* range_ = nullptr;
    const void* descriptor_ = nullptr;
};

// Another strategy only marks the attribute; it is a tAttribute<T> like the others.
template <class T, class S>
class tAttribute : public tAttribute<T> {
  public:
    using tAttribute<T>::tAttribute;
};

using tChannelNameAttribute = tAttribute<tName, tChannelNameAttributeSerializationStrategy>;

// Holds the public numbers of the enumeration E.
template <class E>
class tAttributeEnum : public tAttribute<i32> {
  public:
    using tAttribute<i32>::tAttribute;
};

template <class T, class S = tAttributeSerializationStrategy>
class tAttributeObservable : public tAttribute<T, S> {
  public:
    using tAttribute<T, S>::tAttribute;

    void setObserver(iAttributeObserver* observer) { observer_ = observer; }
    void importUserDesiredValue(nKvBroker100::iObjectReader& reader, nKvDiag100::tStatus2& status) override {
        tAttribute<T, S>::importUserDesiredValue(reader, status);
        if (status.code >= 0 && observer_ != nullptr)
            observer_->userValueImported(*this, status);
    }

  private:
    iAttributeObserver* observer_ = nullptr;
};

// Null for a null attribute and for one of another type.
template <class T>
tAttribute<T>* castToAttribute(iAttribute* attribute) {
    return nKvBroker100::castTo<tAttribute<T>>(attribute);
}

// The same, with kStatusWrongClass whenever the answer is null.
template <class T>
tAttribute<T>* castToAttribute(iAttribute* attribute, nKvDiag100::tStatus2& status);

}  // namespace nKvExpert200
