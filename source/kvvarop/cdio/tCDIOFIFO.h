#pragma once

#include "kvchipp/runAtomically.h"
#include "kvchipp/tRegisterMap.h"
#include "kvvarop/cdio/baseFIFOs.h"

namespace nSylP100 {

// Where a board has the bits of one FIFO. A field that is left out has width 0: it reads 0 and takes no
// store.
template <class Chip>
struct tCDIOFIFODescription {
    using tField = nKvChip100::tRegisterField<typename Chip::tRegisterID>;
    struct tCommand {
        tField field{};
        u32 value = 1;
    };

    typename Chip::tRegisterID data;    // a sample with each access
    u32 (*getSelectCode)(u32 channel);  // how the FIFO names this DMA channel; 0: there is no such channel
    tField dmaSelect;

    tField isEmpty, isFull, isTransferRequested;  // all five in one register
    tField isOverrun{}, hasBufferError;

    tCommand start, stop, clear;
    tField requestsHalf;
    tField modeOption{};

    // Output
    tField isResident{};
    tField acknowledgeUnderflow{};
    tField strobe{};
    bool isStrobeAPulse = false;  // the bit has another meaning, and is changed and changed back
};

// The registers of a FIFO of either direction. Control bits may share their register with the other FIFO,
// which changes them at interrupt level, and with the clock's route, which holds the register's group. So
// each change is an atomic sequence, and a task takes the group before it.
template <class Base, class Chip, const tCDIOFIFODescription<Chip>& kBits>
class tCDIOFIFO : public Base {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;
    using tMap = nKvChip100::tRegisterMap<Chip>;
    using tField = typename tMap::tField;

  public:
    tCDIOFIFO(const nSylRLP100::tCDIORecord& record, iCDIODispatcher& dispatcher, tMap& map, tStatus2& status)
        : Base(record, dispatcher, status), map_(map) {}
    ~tCDIOFIFO() override {
        nKvDiag100::runDropped([this](tStatus2& own) { this->uncommit(own); });
    }

    typename Base::tFlags readFlags(tStatus2& status) final {
        const u32 word = map_.readRegister(kBits.isEmpty.id, &status);
        if (status.code < 0)
            return {};
        const auto has = [word](tField field) { return field.width != 0 && field.extract(word) != 0; };
        return {has(kBits.isEmpty), has(kBits.isFull), has(kBits.isTransferRequested), has(kBits.isOverrun),
                has(kBits.hasBufferError)};
    }
    void start(tStatus2& status) final { store(kBits.start.field, kBits.start.value, status); }
    void stop(tStatus2& status) final { store(kBits.stop.field, kBits.stop.value, status); }
    void clear(tStatus2& status) final { store(kBits.clear.field, kBits.clear.value, status); }
    void requestSingleSamples(tStatus2& status) final { store(kBits.requestsHalf, 0, status); }

    void routeDmaRequest(u32 channel, tStatus2& status) final {
        const auto guard = lockGroupOf(kBits.dmaSelect, status);
        map_.writeField(kBits.dmaSelect, kBits.getSelectCode(channel), &status, nKvChip100::kForced);
    }
    iBus* getBus() const final { return map_.getBus(); }

  protected:
    // The data register is accessed directly, without the register map, which would keep a useless shadow of
    // every sample.
    static constexpr auto& kData = Chip::kRegisters[static_cast<u32>(kBits.data)];
    std::uintptr_t getDataAddress() const { return map_.getAddressSpace().base + kData.offset; }

    nKvChip100::tGroupGuard lockGroupOf(tField field, tStatus2& status) {
        return {map_, u32{Chip::kRegisters[static_cast<u32>(field.id)].group}, &status};
    }
    void store(tField field, u32 value, tStatus2& status) {
        if (field.width != 0)
            nKvChip100::runAtomically(getBus(), status, [&] { map_.writeField(field, value, &status); });
    }
    void storeLocked(tField field, u32 value, tStatus2& status) {
        if (field.width == 0)
            return;
        const auto guard = lockGroupOf(field, status);
        store(field, value, status);
    }

    tMap& map_;

  private:
    bool requestsHalf() const final { return map_.getField(kBits.requestsHalf, nullptr) != 0; }
    void writeRequestsHalf(bool on, tStatus2& status) final { storeLocked(kBits.requestsHalf, on, status); }
    void applyModeOption(u32 option, tStatus2& status) final {
        storeLocked(kBits.modeOption, option, status);
    }
};

// A sample stands in the low bytes of the data register, its least significant one first in memory.
inline constexpr u32 kBitsInSampleByte = 8;

template <class Chip, const tCDIOFIFODescription<Chip>& kBits>
class tCDIFIFO final : public tCDIOFIFO<tBaseCDIFIFO, Chip, kBits> {
  public:
    using tCDIOFIFO<tBaseCDIFIFO, Chip, kBits>::tCDIOFIFO;

    u32 read(u8* target, u32 bytes, nKvDiag100::tStatus2& status) override {
        if (status.code < 0 || !this->map_.getAddressSpace().isMapped(&status))
            return 0;
        const u32 size = this->getBytesPerSample(), whole = bytes - bytes % size;
        const std::uintptr_t data = this->getDataAddress();
        if (size == 1) {
            for (u32 done = 0; done < whole; ++done)
                target[done] = static_cast<u8>(load(data));
            return whole;
        }
        for (u32 done = 0; done < whole;) {
            const u32 sample = load(data);
            for (u32 byte = 0; byte < size; ++byte)
                target[done++] = static_cast<u8>(sample >> kBitsInSampleByte * byte);
        }
        return whole;
    }

  private:
    static u32 load(std::uintptr_t data) {
        return tCDIFIFO::kData.width == 16 ? volatileRead16(data) : volatileRead32(data);
    }
};

template <class Chip, const tCDIOFIFODescription<Chip>& kBits>
class tCDOFIFO final : public tCDIOFIFO<tBaseCDOFIFO, Chip, kBits> {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    using tCDIOFIFO<tBaseCDOFIFO, Chip, kBits>::tCDIOFIFO;

    u32 write(const u8* source, u32 bytes, tStatus2& status) override {
        if (status.code < 0 || !this->map_.getAddressSpace().isMapped(&status))
            return 0;
        const u32 size = this->getBytesPerSample(), whole = bytes - bytes % size;
        const std::uintptr_t data = this->getDataAddress();
        if (size == 1) {
            for (u32 done = 0; done < whole; ++done)
                put(data, source[done]);
            return whole;
        }
        for (u32 done = 0; done < whole;) {
            u32 sample = 0;
            for (u32 byte = 0; byte < size; ++byte)
                sample |= u32{source[done++]} << kBitsInSampleByte * byte;
            put(data, sample);
        }
        return whole;
    }
    void strobe(tStatus2& status) override {
        if (!kBits.isStrobeAPulse)
            return this->store(kBits.strobe, 1, status);
        const auto guard = this->lockGroupOf(kBits.strobe, status);
        nKvChip100::runAtomically(this->getBus(), status, [&] {
            const u32 level = this->map_.getField(kBits.strobe, &status);
            this->map_.writeField(kBits.strobe, level == 0, &status);
            this->map_.writeField(kBits.strobe, level, &status);
        });
    }
    void acknowledgeUnderflow(tStatus2& status) override {
        this->store(kBits.acknowledgeUnderflow, 1, status);
    }

  private:
    static void put(std::uintptr_t data, u32 sample) {
        if (tCDOFIFO::kData.width == 8)
            volatileWrite8(data, static_cast<u8>(sample));
        else
            volatileWrite32(data, sample);
    }
    void applyFIFOResidentMode(tStatus2& status) override {
        this->storeLocked(kBits.isResident, this->isResident, status);
    }
};

}  // namespace nSylP100
