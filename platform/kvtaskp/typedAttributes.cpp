/*
 * Keeps a default, a user's and a coerced value for each attribute, together with a state, and
 * changes them so that a failure leaves the old ones in place. User values, defaults and imports
 * all pass through store, which builds copies, lets the range coerce one of them and only then
 * moves both in. The committing calls wrap such a change in commit, which puts the former values
 * back when the strategy fails. Whether a change may happen at the moment is asked of the owner.
 */
#include "kvtaskp/typedAttributes.h"

#include "kvdiagp/statusHelpers.h"
#include "kvtaskp/taskFacade.h"

namespace nKvExpert200 {

using nKvDiag100::tStatus2;

namespace {

// Texts and lists are copied before anything is stored, so that a lack of memory leaves the old value.
template <class T>
bool copyValue(const T& value, T& copy, tStatus2& status) {
    // A number needs no memory, so it is copied even after an error; only the answer tells the
    // caller to stop.
    if constexpr (std::is_arithmetic_v<T>) {
        copy = value;
        return status.code >= 0;
    } else {
        return tryAllocate(&status.code, [&] { copy = value; });
    }
}

}  // namespace

bool tAttributeBase::isChangeAccepted(tStatus2& status) const {
    return owner_ == nullptr || owner_->acceptsAttributeChanges(status) != 0;
}

// With a committal strategy the owner is not asked, since commit can still bring the value to a
// running task. An error already in status counts as a refusal too.
bool tAttributeBase::refusesChange(tStatus2& status) const {
    if (committal_ == nullptr && !isChangeAccepted(status))
        reportRefusedChange(id_, status);
    return status.code < 0;
}

template <class T>
const T& tAttribute<T>::getValue(tStatus2& status) {
    if (retrieval_ != nullptr && status.code >= 0)
        retrieval_->retrieveAttributeValue(*this, status);
    return coerced_;
}

template <class T>
bool tAttribute<T>::store(tAttributeState state, const T& value, bool isChecked, tStatus2& status) {
    // The value may be a reference to user_ or default_ of this same attribute, as in
    // forgetCoercion and revertToDefault, so both copies are complete before a member is touched.
    T user{}, coerced{};
    if (!copyValue(value, user, status) || !copyValue(value, coerced, status))
        return false;
    // Only the coerced copy meets the range. If that turns 12 into 10, user_ still becomes 12, and
    // forgetCoercion can coerce it afresh later.
    if (isChecked && range_ != nullptr)
        range_->coerce(coerced, id_, descriptor_, status);
    if (status.code < 0)
        return false;
    user_ = std::move(user);
    coerced_ = std::move(coerced);
    state_ = state;
    isVerified_ = false;
    return true;
}

template <class T>
void tAttribute<T>::setDefault(const T& value, tStatus2& status) {
    T copy{};
    if (copyValue(value, copy, status) && store(kStateDefault, value, false, status))
        default_ = std::move(copy);
}

template <class T>
bool tAttribute<T>::setCoercedValue(const T& value, tStatus2& status) {
    T copy{};
    if (value == coerced_ || !copyValue(value, copy, status))
        return false;
    coerced_ = std::move(copy);
    return true;
}

template <class T>
bool tAttribute<T>::setValue(u32 state, const T& value, tStatus2& status) {
    // The same value under another state is still a change: 5 stored as kStateDefault and then set
    // as kStateUserSet is stored again, while a second 5 as kStateUserSet answers false and leaves
    // isVerified_ alone.
    if (status.code < 0 || refusesChange(status) || (value == user_ && state == state_))
        return false;
    return store(static_cast<tAttributeState>(state), value, true, status);
}

template <class T>
bool tAttribute<T>::revertToDefault(tStatus2& status) {
    return store(kStateDefault, default_, false, status);
}

template <class T>
void tAttribute<T>::forgetCoercion(tStatus2& status) {
    // Values set by the user or the expert meet the range again; a default or never-set one skips
    // it, as in setDefault and revertToDefault.
    store(state_, user_, state_ == kStateUserSet || state_ == kStateExpertSet, status);
}

template <class T>
template <class Change>
u32 tAttribute<T>::commit(Change change, tStatus2& status) {
    if (committal_ == nullptr)
        return change();
    T user{}, coerced{};
    if (!copyValue(user_, user, status) || !copyValue(coerced_, coerced, status))
        return 0;
    const tAttributeState state = state_;
    const bool isVerified = isVerified_;

    // The answer is dropped because the strategy runs even when nothing has changed. After a
    // failed change it does not run.
    change();
    const u32 result = status.code >= 0 ? committal_->commit(*this, status) : 0;
    if (status.code >= 0)
        return result;
    user_ = std::move(user);
    coerced_ = std::move(coerced);
    state_ = state;
    isVerified_ = isVerified;
    return 0;
}

template <class T>
u32 tAttribute<T>::commitValue(u32 state, const T& value, tStatus2& status) {
    return commit([&] { return setValue(state, value, status); }, status);
}

template <class T>
u32 tAttribute<T>::revertToDefaultAndCommit(tStatus2& status) {
    return commit([&] { return revertToDefault(status); }, status);
}

template <class T>
void tAttribute<T>::importUserDesiredValue(nKvBroker100::iObjectReader& reader, tStatus2& status) {
    if (status.code < 0)
        return;
    const bool isUsers = reader.readU32(&status.code) == kStateUserSet;
    // State and value are both read before a refusal can return, so the reader has passed them
    // either way. The id that exportUserDesiredValue writes first must already have been read.
    const T value = tAttributeSerializationStrategy::read<T>(reader, &status.code);
    if (status.code < 0 || refusesChange(status))
        return;
    // A refusal without a strategy has returned above, so true here means that commit has a
    // strategy to run. A state other than kStateUserSet leads to the default, also an exported
    // kStateExpertSet.
    const bool isCommitted = !isChangeAccepted(status);
    if (isUsers && isCommitted)
        commitValue(kStateUserSet, value, status);
    else if (isUsers)
        setValue(kStateUserSet, value, status);
    else if (isCommitted)
        revertToDefaultAndCommit(status);
    else
        revertToDefault(status);
}

template <class T>
void tAttribute<T>::exportUserDesiredValue(nKvBroker100::iObjectWriter& writer, tStatus2& status) const {
    if (status.code < 0)
        return;
    writer.writeI32(id_, &status.code);
    writer.writeU32(state_, &status.code);
    tAttributeSerializationStrategy::write(writer, user_, &status.code);
}

template <class T>
tAttribute<T>* castToAttribute(iAttribute* attribute, tStatus2& status) {
    tAttribute<T>* const typed = castToAttribute<T>(attribute);
    if (typed == nullptr)
        raise(status, kStatusWrongClass);
    return typed;
}

#define KV_TYPED_ATTRIBUTE(T)     \
    template class tAttribute<T>; \
    template tAttribute<T>* castToAttribute<T>(iAttribute*, tStatus2&);
// The methods are defined only here, so calls for a value type that is absent from this list do
// not link.
KV_ATTRIBUTE_VALUE_TYPES(KV_TYPED_ATTRIBUTE)
#undef KV_TYPED_ATTRIBUTE

}  // namespace nKvExpert200
