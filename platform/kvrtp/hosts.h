#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "kvrtp/parameterBlocks.h"

// All hosts are simulated in this process. What goes from one to another is copied.
namespace nKvRt110 {

// Empty, "localhost", 127.0.0.1 and the machine's own name mean the current host.
bool isCurrentHost(std::string_view hostName);
std::string_view resolveHost(std::string_view hostName);

// The blocks of a control as its receiver on a host gets them: views that start at byte 0, or copies when the
// caller is on another host. The answer goes back at the end.
class tReceivedBlocks {
  public:
    tReceivedBlocks(const std::string& hostName, nKvRt100::iControlParameterBlock* in,
                    nKvRt100::iControlParameterBlock* out, nKvDiag100::tStatus2& status);
    ~tReceivedBlocks();
    tReceivedBlocks(const tReceivedBlocks&) = delete;
    tReceivedBlocks& operator=(const tReceivedBlocks&) = delete;

    nKvRt100::iControlParameterBlock* getIn() { return in_ ? &*in_ : nullptr; }
    nKvRt100::iControlParameterBlock* getOut() { return out_ ? &*out_ : nullptr; }

  private:
    nKvRt100::iControlParameterBlock* const answer_;
    std::optional<nKvRt100::tFixedSizeControlParameterBlock> inCopy_, outCopy_;
    std::optional<nKvRt100::tDelegatingControlParameterBlock> in_, out_;
};

}  // namespace nKvRt110
