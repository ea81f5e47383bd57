#pragma once

#include "kvvarop/serialLine/tBaseSerialCommand.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarorlp/registers/tQRT_Sylvar.h"

namespace nSylP100 {

// For as long as it lives, an older board with a PLL on its serial line takes its clock from there.
class tSylvarPLLProgrammer {
  public:
    tSylvarPLLProgrammer(const nSylRLP100::tBoardDescriptor& descriptor, nSylRLP100::tQRT_Sylvar& board,
                         tBaseSerialCommand& line, nKvDiag100::tStatus2& status);
    ~tSylvarPLLProgrammer();
    tSylvarPLLProgrammer(const tSylvarPLLProgrammer&) = delete;
    tSylvarPLLProgrammer& operator=(const tSylvarPLLProgrammer&) = delete;

  private:
    struct tWord {
        std::array<u8, 2> bytes;
        u32 bitCount;
    };

    void resetSequence(nKvDiag100::tStatus2& status);
    void programSequence(nKvDiag100::tStatus2& status);
    void send(const tWord& word, nKvDiag100::tStatus2& status);
    bool isFitted(nKvDiag100::tStatus2& status);
    void switchClock(bool toPLL, nKvDiag100::tStatus2& status);

    const bool hasPLL_;
    nSylRLP100::tQRT_Sylvar& board_;
    tBaseSerialCommand& line_;
};

}  // namespace nSylP100
