#pragma once

#include <memory>
#include <string>

#include "kvrtkit/reservers.h"

namespace nKvRtkit100 {

// Holds a primitive that belongs to no board: it is made for the reservation and goes with it.
template <class Primitive>
class tCreator : public tPrimitiveHolder<Primitive> {
  public:
    void reserve(nKvDiag100::tStatus2& status) final {
        if (created_ != nullptr)
            raise(status, kStatusHeldByOther);
        if (status.code < 0)
            return;
        std::unique_ptr<Primitive> created = create(status);
        if (status.code < 0)
            return;
        created_ = std::move(created);
        this->setPrimitive(created_.get());
    }
    void release(nKvDiag100::tStatus2&) final {
        this->setPrimitive(nullptr);
        created_.reset();
    }

  private:
    virtual std::unique_ptr<Primitive> create(nKvDiag100::tStatus2& status) = 0;  // null comes with an error

    std::unique_ptr<Primitive> created_;
};

template <class Primitive>
class tSingularCreator final : public tCreator<Primitive> {
  public:
    template <class Settings>
    tSingularCreator(const Settings&, nKvRt100::iRuntimeFacade*) {}

  private:
    std::unique_ptr<Primitive> create(nKvDiag100::tStatus2& status) override {
        return tryMake<Primitive>(&status.code, status);
    }
};

// The primitive comes from the factory whose class the settings name at the time of the reserve.
template <class Primitive, class Factory>
class tSingularORBEnabledCreator final : public tCreator<Primitive> {
  public:
    template <class Settings>
    tSingularORBEnabledCreator(const Settings& settings, nKvRt100::iRuntimeFacade*)
        : className_(settings.factoryClassName) {}

  private:
    std::unique_ptr<Primitive> create(nKvDiag100::tStatus2& status) override {
        const auto factory = nKvBroker100::createByName<Factory>(className_, &status.code);
        return factory != nullptr ? factory->createWriter(status) : nullptr;
    }

    const std::string& className_;
};

}  // namespace nKvRtkit100
