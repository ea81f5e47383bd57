#include "kelm/kelm.h"

#include <atomic>

#include "kvhostp/hostInfo.h"
#include "kvhostp/win32.h"

namespace {

constexpr i32 kNotFound = static_cast<i32>(0x80040309);

class tObject final : public IkelmObject {
  public:
    u32 addReference() override { return ++references_; }
    u32 release() override {
        const u32 left = --references_;
        if (left == 0)
            delete this;
        return left;
    }

  private:
    std::atomic<u32> references_ = 1;
};

}  // namespace

i32 kelmInitialize(u32) {
    return 0;
}

// Other hosts have a store once they have a device, and none can be added yet.
i32 kelmGetConfiguration(const char16_t* hostName, u32, IkelmObject** configuration) {
    static tObject& root = *new tObject;
    const bool isThisMachine =
        (hostName == nullptr || *hostName == 0) && nKvHostSim::tHostScope::getCurrentHost().empty();
    *configuration = isThisMachine ? &root : nullptr;
    if (!isThisMachine)
        return kNotFound;
    root.addReference();
    return 0;
}

void nKelm100::installLibraries() {
    nKvHostSim::installLibrary("c:\\kv-rt\\system\\kelm.dll",
                               {{"kelmInitialize", reinterpret_cast<void*>(&kelmInitialize)},
                                {"kelmGetConfiguration", reinterpret_cast<void*>(&kelmGetConfiguration)}});
    nKvHostSim::installLibrary("c:\\kv-rt\\system\\kelmutils.dll", {});
}
