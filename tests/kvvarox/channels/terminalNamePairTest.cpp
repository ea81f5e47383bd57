#include "kvvarox/channels/tTerminalNamePair.h"
#include "support/expertRig.h"

namespace {

using namespace nExpertRig;

TEST(TerminalNamePair, NamesAPhysicalChannelOfThisDevice) {
    const auto& board = findBoard("PXIe-R754");
    const tStoredDevice device(board);
    tStatus2 status;
    const auto terminals = nKvRoute220::tTerminalUtilitiesFactory::createTerminalUtilities(0, u"", status);
    const std::tuple<const char16_t*, bool, bool> cases[]{{u"AO1", true, true},
                                                          {u"dev1/ao1", true, true},
                                                          {u"Dev2/ao1", true, false},
                                                          {u"Dev1/ao2", false, true}};
    for (const auto& [text, isChannel, isOfDevice] : cases) {
        const tTerminalNamePair name = splitTerminalName(text, status);
        EXPECT_EQ(hasTerminal(name, board, status), isChannel);
        EXPECT_EQ(matchTerminalPattern(name, kDevice, *terminals, status), isOfDevice);
    }
    EXPECT_EQ(buildTerminalName(splitTerminalName(u"ao1", status), kDevice, *terminals, status).str(),
              u"Dev1/ao1");
    EXPECT_EQ(status.code, 0);
}

}  // namespace
