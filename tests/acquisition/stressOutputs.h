#pragma once

#include "tJournal.h"
#include "tRandom.h"

namespace nAcquisition {

// Random waveforms of one analog-output task that changes from run to run, on a board of its own.
void stressOutputs(tRandom random, tJournal& journal);

}  // namespace nAcquisition
