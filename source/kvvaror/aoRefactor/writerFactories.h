#pragma once

#include <memory>
#include <type_traits>

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"
#include "kvhostp/hostMemory.h"

namespace nSylR100 {

// A writer's supervisor finds the factory by the class name in its settings.
template <class Writer>
class iAOWriterFactory : public virtual nKvBroker100::tObject {
  public:
    virtual std::unique_ptr<Writer> createWriter(nKvDiag100::tStatus2& status) = 0;
};

template <class Writer, class Made = Writer>
class tAOWriterFactory final : public iAOWriterFactory<Writer> {
  public:
    std::unique_ptr<Writer> createWriter(nKvDiag100::tStatus2& status) override {
        if constexpr (std::is_default_constructible_v<Made>)
            return tryMake<Made>(&status.code);
        else
            return tryMake<Made>(&status.code, status);
    }
};

}  // namespace nSylR100
