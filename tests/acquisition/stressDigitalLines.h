#pragma once

#include "tJournal.h"
#include "tRandom.h"

namespace nAcquisition {

// Random runs of a correlated output and of an input that is wired to it, beside a static task, on a board of
// their own.
void stressDigitalLines(tRandom random, tJournal& journal);

}  // namespace nAcquisition
