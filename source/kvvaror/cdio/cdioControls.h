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

// An input tap has nothing to commit; an output tap tells its FIFO whether the samples stay in it.
template <class Tap>
using tOperation = typename tPlainControl<Tap>::tOperation;

template <class Tap, tOperation<Tap> kCommit = nullptr>
inline constexpr tPlainControl<Tap> kDMATap[] = {
    {kControlCommit,   {kCommit},         kPlainCommitted},
    {kControlArm,      {&Tap::start},     kPlainActive},
    {kControlStart,    {&Tap::startFIFO}, kPlainRunning},
    {kControlStop,     {&Tap::finish},    kPlainActive},
    {kControlDisarm,   {&Tap::stop},      kPlainCommitted},
    {kControlUncommit, {&Tap::stop},      kPlainResourceLinked},
};

template <class Tap, tOperation<Tap> kCommit = nullptr>
inline constexpr tPlainControl<Tap> kInterruptTap[] = {
    {kControlCommit,   {kCommit},         kPlainCommitted},
    {kControlArm,      {&Tap::arm},       kPlainActive},
    {kControlStart,    {&Tap::startFIFO}, kPlainRunning},
    {kControlStop,     {&Tap::finish},    kPlainActive},
    {kControlDisarm,   {&Tap::disarm},    kPlainCommitted},
    {kControlUncommit, {&Tap::disarm},    kPlainResourceLinked},
};

template <class Tap, tOperation<Tap> kCommit = nullptr>
inline constexpr tPlainControl<Tap> kImmediateTap[] = {
    {kControlCommit,   {kCommit},                      kPlainCommitted},
    {kControlStart,    {&Tap::start, &Tap::startFIFO}, kPlainActive},
    {kControlStop,     {&Tap::finish},                 kPlainCommitted},
    {kControlUncommit, {&Tap::uncommit},               kPlainResourceLinked},
};

//                                                                                                          lines: no primitive, refusal
inline constexpr tPlainTraits<tBaseCDIFIFO>         kCDIFIFO        {"tBaseCDIFIFOSupervisor",         168, 233, kFIFO<tBaseCDIFIFO>};
inline constexpr tPlainTraits<tBaseCDOFIFO>         kCDOFIFO        {"tBaseCDOFIFOSupervisor",         168, 233, kFIFO<tBaseCDOFIFO>};
inline constexpr tPlainTraits<tBaseCDIDMATap>       kCDIDMATap      {"tBaseCDIDMATapSupervisor",       197, 290, kDMATap<tBaseCDIDMATap>};
inline constexpr tPlainTraits<tBaseCDODMATap>       kCDODMATap      {"tBaseCDODMATapSupervisor",       196, 289, kDMATap<tBaseCDODMATap, &tBaseCDODMATap::arm>};
inline constexpr tPlainTraits<tBaseCDIInterruptTap> kCDIInterruptTap{"tBaseCDIInterruptTapSupervisor", 225, 318, kInterruptTap<tBaseCDIInterruptTap>};
inline constexpr tPlainTraits<tBaseCDOInterruptTap> kCDOInterruptTap{"tBaseCDOInterruptTapSupervisor", 226, 319, kInterruptTap<tBaseCDOInterruptTap, &tBaseCDOInterruptTap::commit>};
inline constexpr tPlainTraits<tBaseCDIImmediateTap> kCDIImmediateTap{"tBaseCDIImmediateTapSupervisor", 231, 302, kImmediateTap<tBaseCDIImmediateTap>};
inline constexpr tPlainTraits<tBaseCDOImmediateTap> kCDOImmediateTap{"tBaseCDOImmediateTapSupervisor", 231, 299, kImmediateTap<tBaseCDOImmediateTap, &tBaseCDOImmediateTap::commit>};
// clang-format on

}  // namespace nSylR100::nCDIOControls
