#pragma once

#include "tJournal.h"
#include "tRandom.h"

namespace nAcquisition {

// Random runs of a correlated output and of an input that is wired to it, beside a static task, on a board of
// their own.
void stressDigitalLines(tRandom random, tJournal& journal);

// The same lines through tasks of attributes, which change their way of transfer from run to run.
void stressDigitalTasks(tRandom random, tJournal& journal);

}  // namespace nAcquisition
