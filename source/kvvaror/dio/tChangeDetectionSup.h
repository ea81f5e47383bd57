#pragma once

#include "kvdigrp/immediateDigital.h"
#include "kvvaror/cdio/cdioSupervisors.h"
#include "kvvaror/dio/tChangeDetectionPrim.h"
#include "kvvaror/settings/tarselSettings.h"

namespace nSylR100 {

// clang-format off
inline constexpr tPlainControl<tChangeDetectionPrim> kChangeDetectionControls[] = {
    {nKvRt100::kControlCommit,   {&tChangeDetectionPrim::commit},   kPlainCommitted},
    {nKvRt100::kControlStart,    {&tChangeDetectionPrim::start},    kPlainActive},
    {nKvRt100::kControlStop,     {&tChangeDetectionPrim::stop},     kPlainCommitted},
    {nKvRt100::kControlUncommit, {&tChangeDetectionPrim::uncommit}, kPlainResourceLinked},
};
// clang-format on
inline constexpr tPlainTraits<tChangeDetectionPrim> kChangeDetectionTraits{
    .unit = "tChangeDetectionSup",
    .noPrimitive = tReportID{397},
    .refusal = tReportID{489},
    .controls = kChangeDetectionControls};

class tChangeDetectionSup final
    : public tPlainSupervisor<tChangeDetectionPrim, tChangeDetectionSettings, kChangeDetectionTraits>,
      public nKvStream100::iInputStreamPrimitiveSupervisor {
  public:
    // Answers a u32: 1 when a change has been lost since it was last asked.
    static constexpr u32 kControlTakeMissedChange = 256;

    tChangeDetectionSup() { linkers_.members = {&partners_}; }
    nKvStream100::iInputStream* getInputStream(tStatus2& status) override;

  private:
    // The reader of the lines, a DMA tap and a timed loop: each is optional.
    class tPartners final : public nKvRtkit100::iLinker {
      public:
        explicit tPartners(tChangeDetectionSup& owner) : owner_(owner) {}
        void link(nKvRt100::iPrimitiveSupervisorMap& map, tStatus2& status) override;
        void linkResource(tStatus2& status) override;
        void unlinkResource(tStatus2& status) override;
        void unlink(tStatus2& status) override;

      private:
        tChangeDetectionSup& owner_;
        nKvDigR100::iDigReadablePrimSup* reader_ = nullptr;
        iCDIDMATapSupervisor* dmaTap_ = nullptr;
        nKvSync100::iSchedulerActionSupervisor* timedLoop_ = nullptr;
    };

    void attach(tChangeDetectionPrim&, tStatus2& status) override { events_.findStream(status); }
    void detach(tChangeDetectionPrim&, tStatus2& status) override { events_.release(status); }
    void applySettings(tChangeDetectionPrim& primitive, tStatus2& status) override;
    bool controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                    tStatus2& status) override;
    void wakeWaiting(tChangeDetectionPrim& primitive, tStatus2&) override { primitive.cancel(); }

    nKvRtkit100::tDoneAndErrorEventRegistrar events_{runtime_};
    tPartners partners_{*this};
};

}  // namespace nSylR100
