#pragma once

#include <initializer_list>
#include <mutex>
#include <vector>

#include "kvrtp/resourcePools.h"
#include "kvvarorlp/statusHelpers.h"

namespace nKvRtkit100 {

// Something that a supervisor takes in its reserveResource and gives back in its releaseResource. A reserve
// that fails leaves nothing taken.
class iReserver {
  public:
    virtual ~iReserver() = default;
    virtual void reserve(nKvDiag100::tStatus2& status) = 0;
    virtual void release(nKvDiag100::tStatus2& status) = 0;
};

// Takes a primitive out of its pool. Null always comes with an error.
template <class Primitive>
Primitive* reserveTyped(const nKvRt100::iResourceIdentifier& identifier, nKvRt100::iRuntimeFacade* runtime,
                        nKvDiag100::tStatus2& status) {
    nKvRt100::tResourcePool& root = *nKvRt100::tResourcePool::instance(status);
    nKvRt100::iResourcePool* const pool = root.reserveResource(identifier, runtime, status);
    if (pool == nullptr)
        return nullptr;
    const auto* const typed = nKvBroker100::castTo<nKvRt120::iTypeSafeResource<Primitive*>>(pool);
    if (typed != nullptr && typed->resource != nullptr)
        return typed->resource;
    if (typed == nullptr)
        setCode(&status.code, kStatusWrongClass);
    else
        raise(status, kStatusPoolWithoutPrimitive, {"tSingularReserver", nKvDiag100::tReportID{94}});
    nSylRLP100::runDropped([&](auto& own) { root.releaseResource(identifier, runtime, own); });
    return nullptr;
}

// The reserver of a supervisor's own primitive.
template <class Primitive>
class tPrimitiveHolder : public iReserver {
  public:
    // Null while nothing is reserved. For the supervisor's own operations and whoever links to it.
    Primitive* const& get() const { return primitive_; }

    // For a cancel, which comes from another thread at any time. The primitive is not given back while `use`
    // runs.
    template <class Use>
    void whileHeld(Use use) {
        const std::lock_guard lock(mutex_);
        if (primitive_ != nullptr)
            use(*primitive_);
    }

  protected:
    void setPrimitive(Primitive* primitive) {
        const std::lock_guard lock(mutex_);
        primitive_ = primitive;
    }

  private:
    std::mutex mutex_;
    Primitive* primitive_ = nullptr;
};

// Holds the primitive that a supervisor's settings name.
template <class Primitive>
class tSingularReserver : public tPrimitiveHolder<Primitive> {
  public:
    // Keeps references, because identifier and runtime may change before each reserve. The identifier may
    // have others chained to it, which name the lines or filters that are wanted too.
    tSingularReserver(const nKvRt100::tGeneralIdentifier& identifier,
                      nKvRt100::iRuntimeFacade* const& runtime)
        : wanted_(identifier), runtime_(runtime) {}

    void reserve(nKvDiag100::tStatus2& status) override {
        if (this->get() != nullptr)
            return raise(status, kStatusHeldByOther);
        // The settings may name another primitive before this one is given back.
        held_ = nKvRt100::tKeptChain(&wanted_, status);
        if (status.code >= 0)
            this->setPrimitive(reserveTyped<Primitive>(*held_.getFirst(), runtime_, status));
    }
    void release(nKvDiag100::tStatus2& status) override {
        if (this->get() == nullptr)
            return;
        this->setPrimitive(nullptr);
        nSylRLP100::runMerged(status, [this](auto& own) {
            nKvRt100::tResourcePool::instance(own)->releaseResource(*held_.getFirst(), runtime_, own);
        });
    }

  private:
    const nKvRt100::tGeneralIdentifier& wanted_;
    nKvRt100::iRuntimeFacade* const& runtime_;
    nKvRt100::tKeptChain held_;
};

// Reserves its members in their order or, after an error, none of them; releases them in reverse.
class tMultiReserver : public iReserver {
  public:
    tMultiReserver(std::initializer_list<iReserver*> members = {}) : members(members) {}

    std::vector<iReserver*> members;

    void reserve(nKvDiag100::tStatus2& status) override;
    void release(nKvDiag100::tStatus2& status) override;
};

}  // namespace nKvRtkit100
