#include "kvrtp/hosts.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstring>

#include "kvhostp/hostInfo.h"

namespace nKvRt110 {

namespace {

void copyBytes(nKvRt100::iControlParameterBlock& from, nKvRt100::iControlParameterBlock& to) {
    if (const u32 size = std::min(from.getSize(), to.getSize()))
        std::memcpy(to.getBufferPtr(), from.getBufferPtr(), size);
}

}  // namespace

bool isCurrentHost(std::string_view hostName) {
    std::array<char, 256> own{};
    gethostname(own.data(), own.size() - 1);
    return hostName.empty() || hostName == "localhost" || hostName == "127.0.0.1" || hostName == own.data();
}

std::string_view resolveHost(std::string_view hostName) {
    return isCurrentHost(hostName) ? nKvHostSim::tHostScope::getCurrentHost() : hostName;
}

tReceivedBlocks::tReceivedBlocks(const std::string& hostName, nKvRt100::iControlParameterBlock* in,
                                 nKvRt100::iControlParameterBlock* out, nKvDiag100::tStatus2& status)
    : answer_(out) {
    if (nKvHostSim::tHostScope::getCurrentHost() != hostName) {
        if (in != nullptr) {
            copyBytes(*in, inCopy_.emplace(in->getSize(), status));
            in = &*inCopy_;
        }
        if (out != nullptr)
            out = &outCopy_.emplace(out->getSize(), status);
    }
    if (in != nullptr)
        in_.emplace(*in);
    if (out != nullptr)
        out_.emplace(*out);
}

tReceivedBlocks::~tReceivedBlocks() {
    if (outCopy_)
        copyBytes(*outCopy_, *answer_);
}

}  // namespace nKvRt110
