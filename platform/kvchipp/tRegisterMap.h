#pragma once

#include <atomic>
#include <utility>

#include "kvchipp/tMemMappedAddressSpace.h"
#include "kvchipp/tRegisterGroup.h"
#include "kvhostp/iBus.h"

namespace nKvChip100 {

// What a chip says of itself besides its tables. A chip derives from this and gives kUnit (the name under
// which it reports), kRegisters and, where they exist, the rest.
template <class RegisterID>
struct tChipDefaults {
    using tRegisterID = RegisterID;

    static constexpr std::string_view kComponent = "sylrp";
    static constexpr std::array<tNumberedField<RegisterID>, 0> kNumberedFields{};
    static constexpr std::array<std::pair<RegisterID, u32>, 0> kStops{};  // stored before a reset
    static constexpr u32 kGroupCount = 0;
    static constexpr u32 kWindowSize = 0;   // of a window that the map finds itself
    static constexpr u32 kAddressPort = 0;  // of windowed registers
    static constexpr u32 kDataPort = 0;
    static constexpr bool kHasDirtyFlags = true;  // false: every flush stores
    static constexpr bool kHasOwnAccess = false;  // true: the chip gives `load` and `store` of a row
    static constexpr bool kFlushesDirect = true;  // false: to flush a direct register is an error
};

// The one engine under all register maps. Software changes a register's shadow; the map remembers which
// shadows the hardware has not seen, and a flush stores them. With constant arguments an operation folds to
// "compare with the shadow, store".
//
// An operation does nothing on an error in the status; a get or read then answers all ones. Shadows have no
// lock: a register belongs to one primitive, or its users hold its group, or they change it in atomic
// sequences.
template <class Chip>
class tRegisterMap {
  public:
    using tRegisterID = typename Chip::tRegisterID;
    using tField = tRegisterField<tRegisterID>;
    class tRegister;

    static constexpr std::size_t kCount = Chip::kRegisters.size();
    static constexpr u32 kNotReadable = 0xDEADBEEF;

    // Over a window that the board's device object has mapped.
    tRegisterMap(iBus* bus, u32 window, tStatus2* status) : window_(bus, window, originOf(), status) {
        initialize(status);
    }
    // Over a window that the map finds through the device tree and owns.
    tRegisterMap(u32 deviceID, u64 offset, tStatus2* status)
        : window_(deviceID, offset, Chip::kWindowSize, originOf(), status) {
        initialize(status);
    }

    iBus* getBus() const { return window_.getBus(); }
    const tMemMappedAddressSpace& getAddressSpace() const { return window_.getAddressSpace(); }
    // When it returns, every store so far has reached the board.
    void synchronize(tStatus2* status);

    // Puts every register back to its reset value. Afterwards all writable ones are dirty.
    void reset(tStatus2* status);

    // Set changes the shadow, write also flushes, get looks at the shadow, read at the hardware if it can be
    // read. Bits beyond a field's width are dropped.
    [[gnu::always_inline]] void setField(tField field, u32 value, tStatus2* status) {
        setRegister(field.id, (shadowOf(field.id) & ~field.mask()) | field.place(value), status);
    }
    [[gnu::always_inline]] void writeField(tField field, u32 value, tStatus2* status, bool force = false) {
        const u32 rest = rowOf(field.id).access == tAccess::kDirect ? 0 : shadowOf(field.id) & ~field.mask();
        writeRegister(field.id, rest | field.place(value), status, force);
    }
    [[gnu::always_inline]] u32 getField(tField field, tStatus2* status) const {
        const u32 value = getRegister(field.id, status);
        return hasError(status) ? value : field.extract(value);
    }
    [[gnu::always_inline]] u32 readField(tField field, tStatus2* status) {
        const u32 value = readRegister(field.id, status);
        return hasError(status) ? value : field.extract(value);
    }

    [[gnu::always_inline]] void setRegister(tRegisterID id, u32 value, tStatus2* status);
    // Stores at once, unless the hardware has the value already and `force` is not given.
    [[gnu::always_inline]] void writeRegister(tRegisterID id, u32 value, tStatus2* status,
                                              bool force = false);
    [[gnu::always_inline]] void writeDirect(tRegisterID id, u32 value, tStatus2* status);
    [[gnu::always_inline]] void flush(tRegisterID id, tStatus2* status, bool force = false);
    [[gnu::always_inline]] u32 getRegister(tRegisterID id, tStatus2* status) const;
    [[gnu::always_inline]] u32 readRegister(tRegisterID id, tStatus2* status);
    // Reads the register into its shadow. Unlike the other operations it goes on after an error; then the
    // shadow is all ones.
    [[gnu::always_inline]] void refresh(tRegisterID id, tStatus2* status) { refreshShadow(id, status); }

    // These take a register and its field by number, for data that names them. They know only the registers
    // with numbered fields, and a value must fit its field. A composite id holds both numbers.
    tRegister findRegister(u32 id, tStatus2* status);
    void flushById(u32 compositeID, tStatus2* status, bool force = false);
    void setFieldById(u32 compositeID, u32 value, tStatus2* status);
    void writeFieldById(u32 compositeID, u32 value, tStatus2* status, bool force = false);
    u32 readFieldById(u32 compositeID, tStatus2* status);
    // Writes under the lock of the register's group, if it has one.
    void writeFieldLocked(u32 compositeID, u32 value, tStatus2* status, bool force = false);

    bool isDirty(u32 id, tStatus2* status) const;
    bool isDirty(tRegisterID id) const { return isMarked(id); }
    void markDirty(u32 id, tStatus2* status);
    void clearDirty(u32 id, tStatus2* status);

    std::span<tRegisterGroup> getGroups() { return groups_; }
    // Answers what it locked; that is what goes to unlockGroups. tGroupGuard does both.
    tRegisterGroupSet lockGroups(tRegisterGroupSet groups, tStatus2* status) {
        return nKvChip100::lockGroups(groups_, groups, status);
    }
    void unlockGroups(tRegisterGroupSet held) { nKvChip100::unlockGroups(groups_, held); }

  private:
    using tRow = tRegisterRow<tRegisterID>;

    static constexpr const tRow& rowOf(tRegisterID id) { return Chip::kRegisters[static_cast<u32>(id)]; }
    static constexpr bool canWrite(tAccess access) {
        return access == tAccess::kWrite || access == tAccess::kWindowed || access == tAccess::kReadWrite;
    }
    static constexpr bool canRead(tAccess access) {
        return access == tAccess::kRead || access == tAccess::kReadWrite || access == tAccess::kReadOnce;
    }
    static constexpr bool hasShadow(tAccess access) {
        return access != tAccess::kDirect && access != tAccess::kReadOnce && access != tAccess::kUnused;
    }

    void initialize(tStatus2* status);
    u32 load(const tRow& row, tStatus2* status) const;
    bool store(const tRow& row, u32 value, tStatus2* status);
    u32 refreshShadow(tRegisterID id, tStatus2* status);

    // The primary stage may refresh or flush a register while a task uses its shadow. So each access to a
    // shadow is atomic, which costs no more than a plain load or store.
    u32 shadowOf(tRegisterID id) const {
        return shadows_[static_cast<u32>(id)].load(std::memory_order_relaxed);
    }
    void setShadow(tRegisterID id, u32 value) {
        shadows_[static_cast<u32>(id)].store(value, std::memory_order_relaxed);
    }
    bool isMarked(tRegisterID id) const {
        return Chip::kHasDirtyFlags && dirty_[static_cast<u32>(id)].load(std::memory_order_relaxed);
    }
    void mark(tRegisterID id, bool isDirty) {
        if (Chip::kHasDirtyFlags)
            dirty_[static_cast<u32>(id)].store(isDirty, std::memory_order_relaxed);
    }

    static constexpr tOrigin originOf(std::source_location place = std::source_location::current()) {
        return {Chip::kUnit, static_cast<i32>(place.line()), Chip::kComponent};
    }
    [[gnu::cold, gnu::noinline]] static void fail(
        i32 code, tStatus2* status, std::source_location place = std::source_location::current()) {
        raise(status, code, originOf(place));
    }

    tRegisterWindow window_;
    std::array<tRegisterGroup, Chip::kGroupCount> groups_;
    std::array<std::atomic<u32>, kCount> shadows_{};
    std::array<std::atomic<bool>, kCount> dirty_{};
};

// One register by number, with everything that can be done to it.
template <class Chip>
class tRegisterMap<Chip>::tRegister {
  public:
    tRegister() = default;
    tRegister(tRegisterMap& map, tRegisterID id) : map_(&map), id_(id) {}
    explicit operator bool() const { return map_ != nullptr; }

    void flush(tStatus2* status, bool force = false);
    void refresh(tStatus2* status);
    void setField(u32 field, u32 value, tStatus2* status);
    void writeField(u32 field, u32 value, tStatus2* status, bool force = false);
    u32 getField(u32 field, tStatus2* status) const { return look(field, false, status); }
    u32 readField(u32 field, tStatus2* status) { return look(field, true, status); }
    u32 getRegisterGroup() const { return row().group; }  // 0: none
    bool isWritable() const { return canWrite(row().access) || row().access == tAccess::kDirect; }
    bool isReadable() const { return canRead(row().access); }

    // These know every field in the table, also those that the operations refuse. A number without a field
    // has mask 0; one beyond the last field gives kStatusRegisterIdOutOfRange and all ones.
    static u32 getFieldMask(tRegisterID id, u32 field, tStatus2* status);
    static u32 getFieldShift(tRegisterID id, u32 field, tStatus2* status);

  private:
    const tRow& row() const { return rowOf(id_); }
    bool findField(u32 number, tField& field, tStatus2* status) const;
    bool findFieldFor(u32 number, u32 value, tField& field, tStatus2* status) const;
    u32 look(u32 number, bool isRead, tStatus2* status) const;
    static bool describe(tRegisterID id, u32 number, tField& field, bool& isReachable, tStatus2* status);

    tRegisterMap* map_ = nullptr;
    tRegisterID id_{};
};

}  // namespace nKvChip100

#include "kvchipp/tRegisterMapImplementation.h"
