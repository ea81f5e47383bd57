#pragma once

#include "kvhostp/tPlatformClock.h"
#include "stress/tUser.h"

namespace nStress {

// A simulated board of any model, with a user for each function that it has. In each round some of them make
// a run, side by side, and now and then the board is taken away under them.
class tStressedBoard {
  public:
    tStressedBoard(u32 accessTime, u64 holdUp, tRandom random, tJournal& journal);
    void run();
    void shareHost() { scene_.sharesHost = true; }  // to be called before run

  private:
    enum tUpset { kCalm, kRemoval, kRemovalAndReturn, kReset };

    void makeUsers();
    void runRound();
    std::vector<tUser*> drawRound();
    void stallDMA(f64 delay);
    void cause(tUpset upset);
    void remove();
    void insert();
    void allowLongInterrupts();
    void finish();
    void note(const std::string& line, bool isWrong = false);

    tRandom random_;
    tStatus2 status_;
    nAcquisition::tSimulatedDevice device_;
    tScene scene_;
    std::vector<std::unique_ptr<tUser>> users_;
};

}  // namespace nStress
