#pragma once

#include "kvdiagp/statusHelpers.h"

namespace nKvChip100 {}

namespace nSylRLP100 {

// The chip library, and the status helpers that it shares with the module.
using namespace nKvChip100;
using nKvDiag100::codeOf;
using nKvDiag100::hasError;
using nKvDiag100::raise;
using nKvDiag100::runDropped;
using nKvDiag100::runMerged;
using nKvDiag100::tOrigin;
using nKvDiag100::tReportID;
using nKvDiag100::tStatus2;
using nKvDiag100::undoOnError;

// Answers the low 32 bits; a value that needs more gives kStatusValueExceeds32Bits.
u32 narrowU64ToU32(u64 value, i32* code);

// Truncates towards the coarser unit. A unit outside the platform's seven gives kStatusInconsistent and 0.
u64 convertTimeUnits(u64 value, u32 fromUnit, u32 toUnit, i32* code);

}  // namespace nSylRLP100
