#pragma once

#include <utility>

#include "kvhostp/hostTypes.h"

// The configuration store: a tree of counted objects, one store per host, in the memory of the process.
// Results below 0 are failures: 0x80040309 not found, 0x80004005 any other.

class IkelmObject {
  public:
    virtual u32 addReference() = 0;  // both answer the new count
    virtual u32 release() = 0;       // deletes at 0

  protected:
    virtual ~IkelmObject() = default;
};

// Holds one reference.
class IkelmObjectEZPtr {
  public:
    IkelmObjectEZPtr() = default;
    explicit IkelmObjectEZPtr(IkelmObject* object) : object_(object) {
        if (object_ != nullptr)
            object_->addReference();
    }
    IkelmObjectEZPtr(const IkelmObjectEZPtr& other) : IkelmObjectEZPtr(other.object_) {}
    IkelmObjectEZPtr(IkelmObjectEZPtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    IkelmObjectEZPtr& operator=(IkelmObjectEZPtr other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~IkelmObjectEZPtr() {
        if (object_ != nullptr)
            object_->release();
    }

    explicit operator bool() const { return object_ != nullptr; }
    IkelmObject* get() const { return object_; }

  private:
    IkelmObject* object_ = nullptr;
};

// What the module finds by name in "kelm.dll".
extern "C" {
i32 kelmInitialize(u32 reserved);
// The root of a host's store, with a reference for the caller. A null or empty name is the current host.
i32 kelmGetConfiguration(const char16_t* hostName, u32 flags, IkelmObject** configuration);
}

namespace nKelm100 {

// Hands "kelm.dll" and "kelmutils.dll" to the platform's loader.
void installLibraries();

}  // namespace nKelm100
