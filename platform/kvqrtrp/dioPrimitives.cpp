/*
 * Implements the digital primitives on the chip's registers: immediate line access and the
 * hardware- and software-timed sides of the chassis link. The classes keep little state of their
 * own and share the map. Line and hardware-timed writes go through changeBits, which guards the
 * digital group and synchronizes. The two timing controllers meet in the link's enable bit: start
 * needs it set, and the software mode can be changed only while it is clear.
 */
#include "kvqrtrp/dioPrimitives.h"

#include "kvhostp/hostMemory.h"

namespace nKvQrtR100 {

using namespace nKvDigP100;
using namespace nKvQrt200;
using nKvChip100::tGroupGuard;

namespace {

// The bits of a field that are under the mask.
void changeBits(tMemMappedQRT& map, tField field, u32 mask, u32 value, tStatus2& status) {
    // The guard spans the read and the write, so that a change of other bits under the same guard
    // isn't lost between them.
    const tGroupGuard digital(map, kDigitalGroup, &status);
    // With 1100 in the field, mask 0110 and value 0011, 1000 is kept, 0010 is added and the field
    // becomes 1010.
    map.writeField(field, (map.getField(field, &status) & ~mask) | (value & mask), &status);
    map.synchronize(&status);
}

class tQRTImmedDigPrim final : public iImmedDigPrim {
  public:
    explicit tQRTImmedDigPrim(tMemMappedQRT& map) : map_(map) {}

    u32 read(u32 mask, u32& value, tStatus2& status) override {
        const u32 pins = map_.readField(kLinePins, &status);
        // After a failed read the caller's value stays as it was; the return value is 1 in either
        // case.
        if (status.code >= 0)
            value = pins & mask;
        return 1;
    }
    u32 write(u32 mask, u32 value, tStatus2& status) override {
        changeBits(map_, kLineLevels, mask, value, status);
        return 1;
    }
    void configureLines(u32 mask, u32 mode, tStatus2& status) override {
        if (mode != kLineModeInput && mode != kLineModeOutput)
            raise(status, kStatusInconsistent);
        // A set bit makes a line an output. Output mode therefore passes the mask itself as the
        // value, and input mode passes 0, which clears the same bits; lines outside the mask keep
        // their direction.
        changeBits(map_, kOutputLines, mask, mode == kLineModeOutput ? mask : 0, status);
    }

  private:
    tMemMappedQRT& map_;
};

class tQRTHWTimingController final : public iCNDX_HWTimingController {
  public:
    explicit tQRTHWTimingController(tMemMappedQRT& map) : map_(map) {}

    void enable(tStatus2& status) override { write(kEnableChassisLink, 1, status); }
    void disable(tStatus2& status) override {
        // The write gets a status of its own, so that an error the caller already carries does not
        // keep the link enabled.
        runMerged(status, [this](tStatus2& own) { write(kEnableChassisLink, 0, own); });
    }
    void setMode(u32 mode, tStatus2& status) override {
        if (mode > 1)
            raise(status, kStatusInconsistent);
        write(kChassisHardwareMode, mode, status);
    }
    void start(tStatus2& status) override {
        if (map_.getField(kEnableChassisLink, &status) == 0)
            raise(status, kStatusWrongState);
        write(kStartChassisTransfer, 1, status);
        // Stays set once one start has succeeded; a later failed start does not clear it.
        hasStarted_ |= status.code >= 0;
    }
    u8 readStatus(tStatus2& status) override {
        return static_cast<u8>(map_.readField(kChassisStatusByte, &status));
    }
    void writeControl(u8 value, tStatus2& status) override { write(kChassisControlByte, value, status); }
    u32 isBusy(tStatus2& status) override {
        // Before the first successful start the answer is 0 without a look at the chip. A failed
        // read also counts as not busy, so a caller that polls must look at the status too.
        return hasStarted_ && map_.readField(kIsChassisBusy, &status) != 0 && status.code >= 0;
    }

  private:
    void write(tField field, u32 value, tStatus2& status) {
        changeBits(map_, field, kAllLines, value, status);
    }

    tMemMappedQRT& map_;
    bool hasStarted_ = false;
};

class tQRTSWTimingController final : public iCNDX_SWTimingController {
  public:
    explicit tQRTSWTimingController(tMemMappedQRT& map) : map_(map) {}

    void setMode(u32 mode, tStatus2& status) override {
        // Taken before the check, so that the link can't be enabled under the same guard between
        // the check and the write.
        const tGroupGuard digital(map_, kDigitalGroup, &status);
        if (map_.getField(kEnableChassisLink, &status) != 0)
            raise(status, kStatusWrongState);
        // Only mode 1 sets the bit; 0, 2 and every other value clear it.
        map_.writeField(kChassisSoftwareMode, mode == 1, &status);
        map_.synchronize(&status);
    }

  private:
    tMemMappedQRT& map_;
};

}  // namespace

tDIOPrimitives createDIOPrimitives(tMemMappedQRT& map, tStatus2& status) {
    tDIOPrimitives all{tryMake<tQRTHWTimingController>(&status.code, map),
                       tryMake<tQRTSWTimingController>(&status.code, map),
                       tryMake<tQRTImmedDigPrim>(&status.code, map)};
    // If one of the three can't be made, the others are destroyed with the local, and the caller
    // gets three nulls.
    return status.code >= 0 ? std::move(all) : tDIOPrimitives();
}

}  // namespace nKvQrtR100
