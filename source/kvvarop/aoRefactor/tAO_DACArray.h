#pragma once

#include <vector>

#include "kvvarop/aoRefactor/aoInterfaces.h"

namespace nSylP100 {

// The DACs of a task in the order of its channels, as one. Without any, each operation gives
// kStatusObjectMissing.
class tAO_DACArray {
  public:
    std::vector<iAO_DAC*> dacs;

    void commit(nKvDiag100::tStatus2& status);  // all or, after an error, none
    void uncommit(nKvDiag100::tStatus2& status);
    // Grounds all outputs of the board, until it is taken back or these DACs are uncommitted.
    void setGlobalControl(bool on, nKvDiag100::tStatus2& status);

  private:
    void endGrounding(nKvDiag100::tStatus2& status);
    bool hasDACs(nKvDiag100::tStatus2& status) const;

    bool isGrounding_ = false;
};

}  // namespace nSylP100
