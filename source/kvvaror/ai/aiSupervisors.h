/*
 * Binds five analog-input primitives to tTrackedSupervisor. Each binding pairs a settings record
 * with a constexpr traits object, whose operations table holds pointers to member functions of the
 * primitive. What a state change does to a primitive therefore depends on which entries of that
 * table are filled in: the converter and the FIFO share a table without start and stop, the front
 * end has commit and uncommit alone, and the subsystem and the timing engine fill all six. The
 * classes themselves add just the overrides and the linker that a table cannot express.
 */
#pragma once

#include "kvvarop/ai/tBaseAISubsystem.h"
#include "kvvaror/settings/aiSettings.h"
#include "kvvaror/supervisors/tTrackedSupervisor.h"

// The supervisors of an analog-input task that have little more than a primitive: each hands its settings
// over and lets control codes through. The supervisor of the subsystem commits, arms and starts the other
// primitives too.
namespace nSylR100 {

using nSylP100::tBaseAIADC;
using nSylP100::tBaseAIDeviceFIFO;
using nSylP100::tBaseAIScanningFrontEndPrimitive;
using nSylP100::tBaseAISubsystem;
using nSylP100::tBaseAITimingControllerPrimitive;

// The control operations of a primitive that is never started by itself.
template <class Primitive>
inline constexpr nKvRtkit100::tControlOperations<Primitive> kPassiveOperations{
    .commit = &Primitive::commit,
    .arm = &Primitive::arm,
    .disarm = &Primitive::disarm,
    .uncommit = &Primitive::uncommit,
};

// ---- The converter

inline constexpr tSupervisorTraits<tBaseAIADC> kAIADCTraits{
    .unit = "tBaseAIADCSupervisor",
    .refusal = tReportID{167},
    .operations = kPassiveOperations<tBaseAIADC>,
};

class tBaseAIADCSupervisor final : public tTrackedSupervisor<tBaseAIADC, tAIADCSettings, kAIADCTraits> {
  public:
    // Public, unlike the override that receives control codes, so that a caller can name the code.
    static constexpr u32 kControlSetFlag = 4102;

  private:
    bool controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                    tStatus2& status) override;
};

// ---- The FIFO

inline constexpr tSupervisorTraits<tBaseAIDeviceFIFO> kAIDeviceFIFOTraits{
    .unit = "tBaseAIDeviceFIFOSupervisor",
    .refusal = tReportID{161},
    .operations = kPassiveOperations<tBaseAIDeviceFIFO>,
};

// The supervisors of the DMA tap and of the interrupt tap look this type up by its ID and take its
// primitive to read samples from, so a change of the type affects their linkers too.
class tBaseAIDeviceFIFOSupervisor final
    : public tTrackedSupervisor<tBaseAIDeviceFIFO, tAIDeviceFIFOSettings, kAIDeviceFIFOTraits> {
  private:
    void applySettings(tBaseAIDeviceFIFO& fifo, tStatus2& status) override;
};

// ---- The subsystem

inline constexpr tSupervisorTraits<tBaseAISubsystem> kAISubsystemTraits{
    .unit = "tBaseAISubsystemSupervisor",
    .refusal = tReportID{150},
    .capabilities = nKvRtkit100::kSupCanAll,
    .operations = {.commit = &tBaseAISubsystem::commitAll,
                   .arm = &tBaseAISubsystem::armAll,
                   .start = &tBaseAISubsystem::startAll,
                   .stop = &tBaseAISubsystem::finishRecord,
                   .disarm = &tBaseAISubsystem::disarmAll,
                   .uncommit = &tBaseAISubsystem::uncommitAll},
};

// Stop is mapped to finishRecord, while the other five entries go to the methods that end in All.
class tBaseAISubsystemSupervisor final
    : public tTrackedSupervisor<tBaseAISubsystem, tAISubsystemSettings, kAISubsystemTraits> {
  private:
    // Gets neither the primitive nor a status, unlike applySettings, so an error cannot be handed
    // back through a parameter here.
    void acceptSettings() override;
};

// ---- The front end

inline constexpr tSupervisorTraits<tBaseAIScanningFrontEndPrimitive> kAIScanningFrontEndTraits{
    .unit = "tBaseAIScanningFrontEndSupervisor",
    .refusal = tReportID{209},
    .operations = {.commit = &tBaseAIScanningFrontEndPrimitive::commit,
                   .uncommit = &tBaseAIScanningFrontEndPrimitive::uncommit},
};

// Arm, start, stop and disarm have no entry in the table, so the front end is set up by commit
// alone.
class tBaseAIScanningFrontEndSupervisor final
    : public tTrackedSupervisor<tBaseAIScanningFrontEndPrimitive, tAIScanningFrontEndSettings,
                                kAIScanningFrontEndTraits> {
  private:
    void applySettings(tBaseAIScanningFrontEndPrimitive& frontEnd, tStatus2& status) override;
    bool controlOwn(u32 code, iControlParameterBlock* in, iControlParameterBlock* out,
                    tStatus2& status) override;
};

// ---- The timing engine

inline constexpr tSupervisorTraits<tBaseAITimingControllerPrimitive> kAITimingControllerTraits{
    .unit = "tBaseAITimingControllerSupervisor",
    .refusal = tReportID{172},
    .operations = {.commit = &tBaseAITimingControllerPrimitive::commit,
                   .arm = &tBaseAITimingControllerPrimitive::arm,
                   .start = &tBaseAITimingControllerPrimitive::start,
                   .stop = &tBaseAITimingControllerPrimitive::handleRecordEnd,
                   .disarm = &tBaseAITimingControllerPrimitive::disarm,
                   .uncommit = &tBaseAITimingControllerPrimitive::uncommit},
};

// Its stop entry is handleRecordEnd, so a requested stop runs the same method that handles the end
// of a record.
class tBaseAITimingControllerSupervisor final
    : public tTrackedSupervisor<tBaseAITimingControllerPrimitive, tAITimingControllerSettings,
                                kAITimingControllerTraits> {
  public:
    // Assigning the list replaces whatever it held; a class that wants to keep earlier linkers has
    // to append instead. The list holds the address of a member, so the object must stay where it
    // was built.
    tBaseAITimingControllerSupervisor() { linkers_.members = {&timedLoop_}; }

  private:
    void applySettings(tBaseAITimingControllerPrimitive& engine, tStatus2& status) override;

    // The settings and the primitive pointer belong to the base, which is constructed first, so
    // they can be used in this initializer.
    nKvRtkit100::tSchedulerActionLinker<tBaseAITimingControllerPrimitive> timedLoop_{
        settings_.schedulerActionID, getPrimitive()};
};

}  // namespace nSylR100
