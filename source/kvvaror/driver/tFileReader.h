#pragma once

#include <span>
#include <string_view>

#include "kvdiagp/status.h"
#include "kvhostp/tMemBlockReferenceBase.h"

namespace nSylR100 {

// Holds the contents of one file of the target.
class tFileReader {
  public:
    enum tFolder : u32 { kAsGiven, kDriverFolder, kSharedFolder, kFPGAFolder };

    // Returns the contents of the whole file. They stay until the next read or the reader's end, and are
    // empty after an error.
    std::span<const u8> read(std::string_view fileName, tFolder folder, nKvDiag100::tStatus2& status);

  private:
    tMemBlockReferenceBase contents_;
};

}  // namespace nSylR100
