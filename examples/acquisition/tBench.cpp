/*
 * Gives a small program one simulated board and turns a status into text or an exit code. The
 * constructor looks the board up, then claims a flag that the whole program shares. The winner
 * gets the module, the device and, if wanted, virtual time; a loser gets an error and a lone
 * board, so getBoard has an answer either way.
 */
#include "acquisition/tBench.h"

#include <atomic>
#include <cstdlib>
#include <iostream>

#include "acquisition/tSimulatedDevice.h"
#include "kvhostp/tPlatformClock.h"
#include "kvtaskp/tReport.h"
#include "kvtaskp_task/task.h"

namespace nAcquisition {

namespace {

// The clock of a bench and its module serve the whole program.
std::atomic<bool> isThereOne = false;

struct tOnlyOne {
    ~tOnlyOne() { isThereOne = false; }
};

// A unit that has no partner in a surrogate pair becomes the replacement character.
std::string toUTF8(std::u16string_view text) {
    constexpr u32 kReplacement = 0xFFFD;
    const auto isLeading = [](u32 unit) { return unit >> 10 == 0xD800 >> 10; };
    const auto isTrailing = [](u32 unit) { return unit >> 10 == 0xDC00 >> 10; };
    std::string bytes;
    for (std::size_t i = 0; i < text.size(); ++i) {
        u32 letter = text[i];
        // The pair D83D DE00 makes 0x10000 + (0x3D << 10) + 0x200 = 0x1F600; ++i takes the second
        // unit, so the loop doesn't meet it alone.
        if (isLeading(letter) && i + 1 < text.size() && isTrailing(text[i + 1]))
            letter = 0x10000 + ((letter & 0x3FF) << 10) + (text[++i] & 0x3FF);
        else if (isLeading(letter) || isTrailing(letter))
            letter = kReplacement;
        if (letter < 0x80) {
            bytes += static_cast<char>(letter);
            continue;
        }
        u32 further = letter < 0x800 ? 1 : letter < 0x10000 ? 2 : 3;  // bytes behind the first
        // The cast keeps the low eight bits: 0xE9 has one byte behind it, so 0x3C0 shrinks to 0xC0
        // and the bytes are C3 A9.
        bytes += static_cast<char>(0xF0 << (3 - further) | letter >> 6 * further);
        while (further-- > 0)
            bytes += static_cast<char>(0x80 | (letter >> 6 * further & 0x3F));
    }
    return bytes;
}

}  // namespace

struct tBench::tParts {
    tParts(const nSylRLP100::tBoardDescriptor& descriptor, tTime kind, tStatus2& status)
        : time(kind == kVirtualTime ? std::make_unique<nKvHostSim::tVirtualTime>() : nullptr),
          device(descriptor, status) {}

    // Stands first so that it goes last: the flag falls once device, module and time are gone, and
    // also when one of their constructors throws.
    const tOnlyOne place;
    const std::unique_ptr<nKvHostSim::tVirtualTime> time;  // null: the machine's
    const tLoadedModule module;
    tSimulatedDevice device;
};

tBench::tBench(std::string_view boardName, tStatus2& status) : tBench(boardName, kMachineTime, status) {}

tBench::tBench(std::string_view boardName, tTime time, tStatus2& status) {
    const nSylRLP100::tBoardDescriptor& descriptor = findSimulatedBoard(boardName);
    // Test and claim are one step, so two threads can't both win. An unknown name has thrown
    // before this and claims nothing.
    if (!isThereOne.exchange(true)) {
        parts_ = std::make_unique<tParts>(descriptor, time, status);
        return;
    }
    raise(status, kStatusHeldByOther, nKvExpert200::tReport().add(nKvDiag100::kItemDevice, u"Dev1"));
    refusedBoard_ = createSimulatedBoard(descriptor);
}

tBench::~tBench() = default;

nSimulation::tBoard& tBench::getBoard() {
    return parts_ != nullptr ? parts_->device.getBoard() : *refusedBoard_;
}

std::string describe(const tStatus2& status) {
    tStatus2 own;
    return toUTF8(nKvExpert200::tTask(u"", own).describe(status));
}

int toExitStatus(const tStatus2& status) {
    // Warnings have positive codes; they count as success and aren't printed.
    if (status.code >= 0)
        return EXIT_SUCCESS;
    std::cerr << describe(status) << '\n';
    return EXIT_FAILURE;
}

}  // namespace nAcquisition
