/*
 * Declares how a task's DACs are reserved, set up and reached as one array. tAO_DACSupervisor
 * takes its reserving from tAO_DACReserver and its commit and uncommit from kAO_DACTraits, and
 * adds two codes that ground or release the outputs. Other code gets the array through
 * getMultiDAC.
 */
#pragma once

#include <deque>

#include "kvvarop/aoRefactor/tAO_DACArray.h"
#include "kvvaror/settings/aoSettings.h"
#include "kvvaror/supervisors/tTrackedSupervisor.h"

namespace nSylR100 {

class iAO_DACSupervisor : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    static constexpr u32 kControlGroundOutputs = 257, kControlReleaseOutputs = 258;  // for all outputs

    virtual nSylP100::tAO_DACArray* getMultiDAC(nKvDiag100::tStatus2& status) = 0;  // null unless reserved
};

// Holds the DACs of all channels that the settings name, or none.
class tAO_DACReserver final : public nKvRtkit100::tPrimitiveHolder<nSylP100::tAO_DACArray> {
  public:
    // Both arguments are kept as references, so they must outlive the reserver. A runtime pointer
    // that is set after construction is still seen.
    tAO_DACReserver(const tAO_DACSettings& settings, nKvRt100::iRuntimeFacade* const& runtime)
        : settings_(settings), runtime_(runtime) {}

    void reserve(nKvDiag100::tStatus2& status) override;
    void release(nKvDiag100::tStatus2& status) override;

  private:
    const tAO_DACSettings& settings_;
    nKvRt100::iRuntimeFacade* const& runtime_;
    // A deque leaves its elements in place when it grows at the end, so the pointers that reserve
    // puts into all_.members stay valid.
    std::deque<nKvRtkit100::tSingularReserver<nSylP100::iAO_DAC>> channels_;
    nKvRtkit100::tMultiReserver all_;
    nSylP100::tAO_DACArray array_;
};

inline constexpr tSupervisorTraits<nSylP100::tAO_DACArray> kAO_DACTraits{
    .unit = "tAO_DACSupervisor",
    .capabilities = nKvRtkit100::kSupCanCommit | nKvRtkit100::kSupCanUncommit,
    .operations = {.commit = &nSylP100::tAO_DACArray::commit, .uncommit = &nSylP100::tAO_DACArray::uncommit},
};

// Supervises the DACs of a task's outputs.
class tAO_DACSupervisor final
    : public tTrackedSupervisor<nSylP100::tAO_DACArray, tAO_DACSettings, kAO_DACTraits, tAO_DACReserver>,
      public iAO_DACSupervisor {
  public:
    // A status that has already failed gives null, even while the DACs are reserved.
    nSylP100::tAO_DACArray* getMultiDAC(tStatus2& status) override {
        return status.code >= 0 ? getPrimitive() : nullptr;
    }

  private:
    void checkSettings(const tAO_DACSettings& settings, tStatus2& status) override;
    void applySettings(nSylP100::tAO_DACArray& array, tStatus2& status) override;
    bool controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                    tStatus2& status) override;
};

}  // namespace nSylR100
