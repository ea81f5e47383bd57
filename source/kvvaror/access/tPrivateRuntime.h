#pragma once

#include "kvrtp/runtime.h"

namespace nSylR100 {

// A runtime of the module's own, in which it drives primitives outside a task: add them, reserve, commit
// those that need it, control, release. takePrimitiveID creates it when there is none, so after a release all
// of that may come again, with new ids. When the device goes, controls fail and the release succeeds.
class tPrivateRuntime {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    enum tSide : u32 { kApplicationSide = 1, kBoardSide = 2 };

    explicit tPrivateRuntime(std::string hostName = {}) : hostName_(std::move(hostName)) {}
    ~tPrivateRuntime();

    void setHostName(std::string hostName) { hostName_ = std::move(hostName); }  // for the next runtime
    bool exists() const { return runtime_ != nullptr; }
    // True from reserve to release, but only until the device is reset or removed.
    bool hasItsPrimitives() const;

    // Gives the block a new id, and answers it. Blocks that name each other take their ids first.
    u32 takePrimitiveID(nKvRt100::iPrimitiveSettings& settings, tStatus2& status);
    void add(const nKvRt100::iPrimitiveSettings& settings, std::string_view supervisorName, tStatus2& status,
             tSide side = kBoardSide);
    // Does both steps for a block that only names the first primitive of one of the device's pools. Returns
    // its id.
    template <class Settings>
    u32 addPooled(const nKvBroker100::tGUID& device, std::string_view pool, std::string_view supervisorName,
                  tStatus2& status) {
        Settings settings;
        tryAllocate(&status.code, [&] { settings.setPrimitiveIdentifier({device, pool, 0}, status); });
        const u32 primitiveID = takePrimitiveID(settings, status);
        add(settings, supervisorName, status);
        return primitiveID;
    }
    // Reserves and links what was added. After an error, also an earlier one, nothing is left of the runtime.
    void reserve(tStatus2& status);
    // The release uncommits the primitive.
    void commit(u32 primitiveID, tStatus2& status);
    void release(tStatus2& status);

    // Without a runtime these give kStatusObjectMissing.
    void update(const nKvRt100::iPrimitiveSettings& settings, tStatus2& status, tSide side = kBoardSide);
    void control(u32 primitiveID, u32 code, nKvRt100::iControlParameterBlock* in,
                 nKvRt100::iControlParameterBlock* out, tStatus2& status);
    nKvRt110::iRuntime* get(tStatus2& status);

  private:
    void applyChanges(tStatus2& status);

    std::string hostName_;
    std::unique_ptr<nKvRt110::iRuntime> runtime_;
    std::unique_ptr<nKvRt100::iRuntimeSpecificationChangeList> changes_;
    std::vector<u32> committed_;
};

}  // namespace nSylR100
