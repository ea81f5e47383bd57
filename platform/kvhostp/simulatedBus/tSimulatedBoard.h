#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "kvhostp/hostTypes.h"
#include "kvhostp/simulatedBus/tImperfections.h"

namespace nKvHostSim {

class tSimulatedBoard;
class tSimulatedBus;

constexpr u32 busSpace(u32 selector0, u32 selector1) {
    return selector0 << 16 | selector1;
}

struct tRegisterAccess {
    u32 space, offset, width, value;
    bool isWrite;
    u64 time;
};

// Holds a board still for a test hook: takes the board's lock and brings the board to the present, with every
// store that is still on its way; at its end the bus looks at the interrupt line and at the board's next
// event.
//
// A test may have given the board a function, which the board calls with its lock held. There a look finds
// the board as it is at that moment of its time, and everything else ends the program, because it could only
// hang.
class [[nodiscard]] tBoardChange {
  public:
    enum tKind { kLook, kChange, kStore };

    ~tBoardChange();
    tBoardChange(const tBoardChange&) = delete;
    tBoardChange& operator=(const tBoardChange&) = delete;

  private:
    friend class tSimulatedBoard;
    friend class tSimulatedBus;
    explicit tBoardChange(tSimulatedBoard& board, tKind kind = kChange);

    tSimulatedBoard& board_;
    const bool isInside_;  // a function that the board has called
};

// A simulated board. The virtual operations run under the board's lock, one at a time, on whatever thread
// looks at the board: they never wait and call nothing of the platform but the operations of this class.
class tSimulatedBoard {
  public:
    tSimulatedBoard() = default;
    virtual ~tSimulatedBoard();
    tSimulatedBoard(const tSimulatedBoard&) = delete;
    tSimulatedBoard& operator=(const tSimulatedBoard&) = delete;

    void setLogging(bool on);                // off at first
    std::vector<tRegisterAccess> takeLog();  // since the last call
    // Nanoseconds from the rise of the interrupt line to its service; 0 at first.
    void setInterruptLatency(u64 latency);
    // From now on; all exact at first. The board may be running or not yet have a bus.
    void setImperfections(const tImperfections& limits);
    // A broken board: from now on each read answers what `fault` makes of the right value.
    void setReadFault(std::function<u32(const tRegisterAccess& read)> fault);
    // True at first. Out of its slot a board does nothing: reads answer all ones, stores are lost, and
    // neither samples nor interrupts come.
    void setPlugged(bool on);

  protected:
    // Lets happen all that was due up to `now` (nanoseconds of the platform clock) and answers the later time
    // at which the board next does something that shows without an access (interrupt line, DMA), or
    // tPlatformClock::kNever. A `now` earlier than the last one changes nothing. It also runs after every
    // access and change, with the same `now` as before, so that the answer takes them into account.
    virtual u64 advance(u64 now) = 0;
    virtual u32 read(u32 space, u32 offset, u32 width) = 0;
    virtual void write(u32 space, u32 offset, u32 width, u32 value) = 0;
    virtual bool isInterruptAsserted() const = 0;  // level of the line, enables included
    virtual u32 getSpaceSize(u32 space) const;     // 0x10000; 0: cannot be mapped

    // Every hook for tests begins with one of these: `auto changing = change();`.
    tBoardChange change() { return tBoardChange(*this); }
    tBoardChange look() { return tBoardChange(*this, tBoardChange::kLook); }

    u32 giveToChannel(u32 channel, const void* data, u32 bytes);  // board to memory: bytes taken
    u32 takeFromChannel(u32 channel, void* data, u32 bytes);      // memory to board: bytes given
    static u8* getPhysicalMemory(u32 address, u32 bytes);         // null: not inside one live block

    tChance chance_;

  private:
    friend class tBoardChange;
    friend class tDMAChannel;
    friend class tSimulatedBus;
    friend class tSimulatedWindow;

    u32 getSizeOf(u32 space);
    u64 advanceTo(u64 now);
    bool isLineUp() const { return isPlugged_ && isInterruptAsserted(); }
    u32 access(tRegisterAccess& access);  // answers the value
    u32 load(tRegisterAccess access);
    void store(const tRegisterAccess& access);
    void finishStores();
    void runStores(u64 now);
    void log(const tRegisterAccess& access);

    std::mutex lock_;
    std::atomic<std::thread::id> holder_;  // of the lock, while it may call a function of a test
    u64 present_ = ~u64{0};                // the time to which the board was last advanced
    tSimulatedBus* bus_ = nullptr;
    u64 interruptLatency_ = 0;
    std::function<u32(const tRegisterAccess& read)> readFault_;
    bool isPlugged_ = true;
    std::vector<tRegisterAccess> stores_;  // on their way, with the times at which they act
    bool isLogging_ = false;
    std::vector<tRegisterAccess> log_;
};

}  // namespace nKvHostSim
