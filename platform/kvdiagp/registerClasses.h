#pragma once

namespace nKvDiag100 {

// Makes descriptions and their report values readable from streams.
void registerClasses();

}  // namespace nKvDiag100
