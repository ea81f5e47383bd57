/*
 * Each supervisor is a tPlainSupervisor given a primitive, a settings block and a traits object.
 * The control table in the traits says which codes are accepted, which operations of the primitive
 * they run and which state follows. A code without a row goes to controlOwn, which none of these
 * classes overrides, and so ends as an error. The classes themselves add only what the table
 * cannot express, such as events or an extra identifier.
 */
#pragma once

#include "kvrtkit/tDoneAndErrorEventRegistrarAndLinker.h"
#include "kvvarop/tBaseAnalogTriggerPrimitive.h"
#include "kvvarop/tarsel/tTarselFREQOUTPrimitive.h"
#include "kvvarop/tarsel/tTarselLineFilterPrimitive.h"
#include "kvvaror/settings/aiSettings.h"
#include "kvvaror/settings/tTarselLineFilterIdentifier.h"
#include "kvvaror/settings/tarselSettings.h"
#include "kvvaror/supervisors/tPlainSupervisor.h"

// The supervisors of what makes or shapes a signal for other blocks: analog trigger, frequency output, line
// filters.
namespace nSylR100 {

// clang-format off
inline constexpr tPlainControl<nSylP100::tBaseAnalogTriggerPrimitive> kAnalogTriggerControls[] = {
    {nKvRt100::kControlCommit,   {&nSylP100::tBaseAnalogTriggerPrimitive::commit},   kPlainCommitted},
    {nKvRt100::kControlArm,      {&nSylP100::tBaseAnalogTriggerPrimitive::arm},      kPlainUnchanged},
    {nKvRt100::kControlUncommit, {&nSylP100::tBaseAnalogTriggerPrimitive::uncommit}, kPlainResourceLinked},
};
// Arming leaves the state at kPlainCommitted, so commitCancel has only the uncommit to run. The
// traits are a template argument by reference and therefore need to be an object with static
// storage.
inline constexpr tPlainTraits<nSylP100::tBaseAnalogTriggerPrimitive> kAnalogTriggerTraits{
    .unit = "tBaseAnalogTriggerSupervisor", .noPrimitive = tReportID{169}, .refusal = tReportID{216},
    .controls = kAnalogTriggerControls};

// Cancelled in kPlainActive, commitCancel runs the stop row, then the uncommit row, and ends in
// kPlainResourceLinked.
inline constexpr tPlainControl<nSylP100::tTarselFREQOUTPrimitive> kFREQOUTControls[] = {
    {nKvRt100::kControlCommit,   {&nSylP100::tTarselFREQOUTPrimitive::commit},       kPlainCommitted},
    {nKvRt100::kControlStart,    {&nSylP100::tTarselFREQOUTPrimitive::start},        kPlainActive},
    {nKvRt100::kControlStop,     {&nSylP100::tTarselFREQOUTPrimitive::stop},         kPlainCommitted},
    {nKvRt100::kControlUncommit, {&nSylP100::tTarselFREQOUTPrimitive::reset},        kPlainResourceLinked},
};
// Report 288 goes with a code that comes while nothing is reserved, 340 with one outside the
// table, such as kControlArm.
inline constexpr tPlainTraits<nSylP100::tTarselFREQOUTPrimitive> kFREQOUTTraits{
    .unit = "tTarselFREQOUTPrimitiveSupervisor", .noPrimitive = tReportID{288}, .refusal = tReportID{340},
    .controls = kFREQOUTControls};

// Empty braces give null operations, which run() skips, so these rows only move the state. They
// are still needed, because a code without a row is refused. Uncommit thus leaves the filters
// untouched.
inline constexpr tPlainControl<nSylP100::tTarselLineFilterPrimitive> kLineFilterControls[] = {
    {nKvRt100::kControlCommit,   {&nSylP100::tTarselLineFilterPrimitive::apply},     kPlainCommitted},
    {nKvRt100::kControlStart,    {},                                                 kPlainActive},
    {nKvRt100::kControlStop,     {},                                                 kPlainCommitted},
    {nKvRt100::kControlUncommit, {},                                                 kPlainResourceLinked},
};
inline constexpr tPlainTraits<nSylP100::tTarselLineFilterPrimitive> kLineFilterTraits{
    .unit = "tTarselLineFilterSupervisor", .noPrimitive = tReportID{272}, .refusal = tReportID{302},
    .controls = kLineFilterControls};
// clang-format on

class tBaseAnalogTriggerSupervisor final
    : public tPlainSupervisor<nSylP100::tBaseAnalogTriggerPrimitive, tAnalogTriggerSettings,
                              kAnalogTriggerTraits> {
    // Runs after the reservation and for new settings while the primitive is held, but not at
    // commit.
    void applySettings(nSylP100::tBaseAnalogTriggerPrimitive& trigger, tStatus2& status) override;
};

class tTarselFREQOUTPrimitiveSupervisor final
    : public tPlainSupervisor<nSylP100::tTarselFREQOUTPrimitive, tTarselFREQOUTPrimitiveSettings,
                              kFREQOUTTraits> {
    // Looks the stream up as soon as settings arrive, before there is a primitive; the stop in
    // beginControl uses it.
    void acceptSettings(tStatus2& status) override { events_.findStream(status); }
    void attach(nSylP100::tTarselFREQOUTPrimitive& output, tStatus2& status) override;
    // Also called when attach has failed, so there may be events that were never reserved.
    void detach(nSylP100::tTarselFREQOUTPrimitive&, tStatus2& status) override { events_.release(status); }
    void applySettings(nSylP100::tTarselFREQOUTPrimitive& output, tStatus2& status) override;
    void beginControl(u32 code, tStatus2& status) override;

    // runtime_ is still null when this is built; initialize sets it before acceptSettings runs.
    nKvRtkit100::tDoneAndErrorEventRegistrar events_{runtime_};
};

// Reserves the filters of single lines. They stay set when the task has ended.
class tTarselLineFilterSupervisor final
    : public tPlainSupervisor<nSylP100::tTarselLineFilterPrimitive, tTarselLineFilterSettings,
                              kLineFilterTraits> {
  public:
    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade* runtime,
                    tStatus2& status) override;

  private:
    void acceptSettings(tStatus2& status) override;
    void applySettings(nSylP100::tTarselLineFilterPrimitive& filters, tStatus2& status) override;

    // settings_.primitiveId is given the address of this member, so it must not become a local of
    // acceptSettings. applySettings reads the wanted filters from it.
    tTarselLineFilterIdentifier lines_;
};

}  // namespace nSylR100
