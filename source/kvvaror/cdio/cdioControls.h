/*
 * Describes, as constant tables, how the FIFOs and taps of correlated digital I/O respond to
 * control codes. Each row joins a code to the operations to run and to the state that follows. The
 * tables are templates, so input and output primitives share one and differ in the type and, for
 * taps, in the operation for the commit. The traits at the end tie a table to the name and report
 * numbers of its supervisor.
 */
#pragma once

#include "kvvarop/cdio/dmaTaps.h"
#include "kvvarop/cdio/immediateTaps.h"
#include "kvvarop/cdio/interruptTaps.h"
#include "kvvaror/supervisors/tPlainSupervisor.h"

// What each control code does to each primitive of correlated digital I/O.
namespace nSylR100::nCDIOControls {

using namespace nSylP100;
using nKvRt100::kControlArm, nKvRt100::kControlCommit, nKvRt100::kControlDisarm, nKvRt100::kControlStart,
    nKvRt100::kControlStop, nKvRt100::kControlUncommit;

// clang-format off
template <class FIFO>
inline constexpr tPlainControl<FIFO> kFIFO[] = {
    {kControlCommit,   {&FIFO::commit},   kPlainCommitted},
    {kControlArm,      {&FIFO::arm},      kPlainActive},
    {kControlDisarm,   {&FIFO::disarm},   kPlainCommitted},
    {kControlUncommit, {&FIFO::uncommit}, kPlainResourceLinked},
};

// The type of an operation depends on Tap, so the alias lets the tables below declare kCommit with
// a null default. With null, the commit row names no operation and only its state remains.
template <class Tap>
using tOperation = typename tPlainControl<Tap>::tOperation;

// Only output taps have an operation for the commit: it tells the FIFO whether the samples stay in it.
template <class Tap, tOperation<Tap> kCommit = nullptr>
inline constexpr tPlainControl<Tap> kDMATap[] = {
    {kControlCommit,   {kCommit},         kPlainCommitted},
    {kControlArm,      {&Tap::start},     kPlainActive},
    {kControlStart,    {&Tap::startFIFO}, kPlainRunning},
    {kControlStop,     {&Tap::finish},    kPlainActive},
    {kControlDisarm,   {&Tap::stop},      kPlainCommitted},
    {kControlUncommit, {&Tap::stop},      kPlainResourceLinked},
};

// Disarm and uncommit name the same operation, so a tap has to accept disarm again when an
// uncommit follows a disarm.
template <class Tap, tOperation<Tap> kCommit = nullptr>
inline constexpr tPlainControl<Tap> kInterruptTap[] = {
    {kControlCommit,   {kCommit},         kPlainCommitted},
    {kControlArm,      {&Tap::arm},       kPlainActive},
    {kControlStart,    {&Tap::startFIFO}, kPlainRunning},
    {kControlStop,     {&Tap::finish},    kPlainActive},
    {kControlDisarm,   {&Tap::disarm},    kPlainCommitted},
    {kControlUncommit, {&Tap::disarm},    kPlainResourceLinked},
};

// There is no row for arm or disarm here: start leads from committed straight to kPlainActive, and
// stop leads back to kPlainCommitted. Start is the one row with two operations, the tap's own
// start listed before startFIFO. With no disarm row, uncommit has an operation of its own.
template <class Tap, tOperation<Tap> kCommit = nullptr>
inline constexpr tPlainControl<Tap> kImmediateTap[] = {
    {kControlCommit,   {kCommit},                      kPlainCommitted},
    {kControlStart,    {&Tap::start, &Tap::startFIFO}, kPlainActive},
    {kControlStop,     {&Tap::finish},                 kPlainCommitted},
    {kControlUncommit, {&Tap::uncommit},               kPlainResourceLinked},
};

inline constexpr tPlainTraits<tBaseCDIFIFO> kCDIFIFO{
    .unit = "tBaseCDIFIFOSupervisor", .noPrimitive = tReportID{168}, .refusal = tReportID{233},
    .controls = kFIFO<tBaseCDIFIFO>};
inline constexpr tPlainTraits<tBaseCDOFIFO> kCDOFIFO{
    .unit = "tBaseCDOFIFOSupervisor", .noPrimitive = tReportID{168}, .refusal = tReportID{233},
    .controls = kFIFO<tBaseCDOFIFO>};
inline constexpr tPlainTraits<tBaseCDIDMATap> kCDIDMATap{
    .unit = "tBaseCDIDMATapSupervisor", .noPrimitive = tReportID{197}, .refusal = tReportID{290},
    .controls = kDMATap<tBaseCDIDMATap>};
// Mind the names: the tap's arm is what the commit runs, while kControlArm runs its start.
inline constexpr tPlainTraits<tBaseCDODMATap> kCDODMATap{
    .unit = "tBaseCDODMATapSupervisor", .noPrimitive = tReportID{196}, .refusal = tReportID{289},
    .controls = kDMATap<tBaseCDODMATap, &tBaseCDODMATap::arm>};
inline constexpr tPlainTraits<tBaseCDIInterruptTap> kCDIInterruptTap{
    .unit = "tBaseCDIInterruptTapSupervisor", .noPrimitive = tReportID{225}, .refusal = tReportID{318},
    .controls = kInterruptTap<tBaseCDIInterruptTap>};
inline constexpr tPlainTraits<tBaseCDOInterruptTap> kCDOInterruptTap{
    .unit = "tBaseCDOInterruptTapSupervisor", .noPrimitive = tReportID{226}, .refusal = tReportID{319},
    .controls = kInterruptTap<tBaseCDOInterruptTap, &tBaseCDOInterruptTap::commit>};
inline constexpr tPlainTraits<tBaseCDIImmediateTap> kCDIImmediateTap{
    .unit = "tBaseCDIImmediateTapSupervisor", .noPrimitive = tReportID{231}, .refusal = tReportID{302},
    .controls = kImmediateTap<tBaseCDIImmediateTap>};
// Here the operation for the commit is the tap's commit, as for the interrupt tap and unlike the
// DMA tap, which passes arm.
inline constexpr tPlainTraits<tBaseCDOImmediateTap> kCDOImmediateTap{
    .unit = "tBaseCDOImmediateTapSupervisor", .noPrimitive = tReportID{231}, .refusal = tReportID{299},
    .controls = kImmediateTap<tBaseCDOImmediateTap, &tBaseCDOImmediateTap::commit>};
// clang-format on

}  // namespace nSylR100::nCDIOControls
