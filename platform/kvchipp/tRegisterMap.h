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

// For a write or a flush that stores the register even if the hardware has seen its shadow.
inline constexpr bool kForced = true;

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
        return {Chip::kUnit, place, Chip::kComponent};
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

// ---- The operations

template <class Chip>
void tRegisterMap<Chip>::initialize(tStatus2* status) {
    for (u32 n = 0; n < groups_.size(); ++n)
        groups_[n].open(n + 1, status);
    if (getAddressSpace().base != 0)
        reset(status);
}

template <class Chip>
void tRegisterMap<Chip>::synchronize(tStatus2* status) {
    if (hasError(status))
        return;
    if (getBus() == nullptr)
        return fail(kStatusWindowMapFailed, status);
    getBus()->synchronize(codeOf(status));
}

template <class Chip>
void tRegisterMap<Chip>::reset(tStatus2* status) {
    for (const auto& [id, value] : Chip::kStops)
        writeRegister(id, value, status, kForced);
    for (const tRow& row : Chip::kRegisters) {
        if (row.reset == tReset::kRefresh)
            refresh(row.id, status);
        if (hasError(status))
            return;
        switch (row.reset) {
            case tReset::kStore:
                writeRegister(row.id, row.resetValue, status, kForced);
                mark(row.id, true);
                break;
            case tReset::kSet:
                setShadow(row.id, row.resetValue);
                mark(row.id, true);
                break;
            case tReset::kClear: setShadow(row.id, 0); break;
            case tReset::kRefresh:
            case tReset::kLeave: break;
        }
    }
}

// ---- One register. Inlined, so that a constant id leaves one load or store of its width.

template <class Chip>
[[gnu::always_inline]] inline u32 tRegisterMap<Chip>::load(const tRow& row, tStatus2* status) const {
    const tMemMappedAddressSpace& space = getAddressSpace();
    if constexpr (Chip::kHasOwnAccess)
        return Chip::load(window_, row, status);
    switch (row.width) {
        case 8: return space.read8(row.offset, status);
        case 16: return space.read16(row.offset, status);
        default: return space.read32(row.offset, status);
    }
}

template <class Chip>
[[gnu::always_inline]] inline bool tRegisterMap<Chip>::store(const tRow& row, u32 value, tStatus2* status) {
    const tMemMappedAddressSpace& space = getAddressSpace();
    if (!space.isMapped(status)) [[unlikely]]
        return false;
    if constexpr (Chip::kHasOwnAccess) {
        Chip::store(window_, row, value);
        return true;
    }
    if (row.access == tAccess::kWindowed) {
        volatileWrite16(space.base + Chip::kAddressPort, row.offset);
        volatileWrite16(space.base + Chip::kDataPort, static_cast<u16>(value));
        return true;
    }
    switch (row.width) {
        case 8: volatileWrite8(space.base + row.offset, static_cast<u8>(value)); break;
        case 16: volatileWrite16(space.base + row.offset, static_cast<u16>(value)); break;
        default: volatileWrite32(space.base + row.offset, value); break;
    }
    return true;
}

template <class Chip>
inline void tRegisterMap<Chip>::setRegister(tRegisterID id, u32 value, tStatus2* status) {
    const tRow& row = rowOf(id);
    if (hasError(status))
        return;
    if (!hasShadow(row.access))
        return fail(kStatusRegisterNotWritable, status);
    value &= widthMask(row.width);
    if (value == shadowOf(id))
        return;
    setShadow(id, value);
    if (row.access != tAccess::kRead && row.access != tAccess::kNeverRead)
        mark(id, true);
}

template <class Chip>
inline void tRegisterMap<Chip>::writeRegister(tRegisterID id, u32 value, tStatus2* status, bool force) {
    const tRow& row = rowOf(id);
    if (row.access == tAccess::kDirect)
        return writeDirect(id, value, status);
    if (hasError(status))
        return;
    if (!canWrite(row.access))
        return fail(kStatusRegisterNotWritable, status);
    value &= widthMask(row.width);
    if (Chip::kHasDirtyFlags && value == shadowOf(id) && !force && !isMarked(id))
        return;
    if (store(row, value, status)) [[likely]] {
        setShadow(id, value & row.keep);
        mark(id, false);
    }
}

template <class Chip>
inline void tRegisterMap<Chip>::writeDirect(tRegisterID id, u32 value, tStatus2* status) {
    if (hasError(status))
        return;
    if (rowOf(id).access != tAccess::kDirect)
        return fail(kStatusRegisterNotWritable, status);
    store(rowOf(id), value, status);
}

template <class Chip>
inline void tRegisterMap<Chip>::flush(tRegisterID id, tStatus2* status, bool force) {
    if (hasError(status))
        return;
    if (!canWrite(rowOf(id).access))
        return fail(kStatusRegisterNotWritable, status);
    writeRegister(id, shadowOf(id), status, force);
}

template <class Chip>
inline u32 tRegisterMap<Chip>::getRegister(tRegisterID id, tStatus2* status) const {
    if (hasError(status))
        return 0xFFFFFFFF;
    if (!hasShadow(rowOf(id).access)) {
        fail(kStatusRegisterNotReadable, status);
        return kNotReadable;
    }
    return shadowOf(id);
}

template <class Chip>
inline u32 tRegisterMap<Chip>::readRegister(tRegisterID id, tStatus2* status) {
    if (hasError(status))
        return 0xFFFFFFFF;
    return canRead(rowOf(id).access) ? refreshShadow(id, status) : getRegister(id, status);
}

template <class Chip>
[[gnu::always_inline]] inline u32 tRegisterMap<Chip>::refreshShadow(tRegisterID id, tStatus2* status) {
    const tRow& row = rowOf(id);
    if (!canRead(row.access)) {
        fail(kStatusRegisterNotReadable, status);
        return kNotReadable;
    }
    const u32 value = load(row, status);
    if (row.access != tAccess::kReadOnce)
        setShadow(id, value);
    return value;
}

// ---- Dirty flags by number

template <class Chip>
bool tRegisterMap<Chip>::isDirty(u32 id, tStatus2* status) const {
    const u32 number = tCompositeID(id).id;
    if (hasError(status))
        return false;
    if (number < kCount)
        return isMarked(static_cast<tRegisterID>(number));
    fail(kStatusRegisterIdOutOfRange, status);
    return false;
}

template <class Chip>
void tRegisterMap<Chip>::markDirty(u32 id, tStatus2* status) {
    const u32 number = tCompositeID(id).id;
    if (hasError(status))
        return;
    if (number >= kCount)
        return fail(kStatusRegisterIdOutOfRange, status);
    mark(static_cast<tRegisterID>(number), true);
}

template <class Chip>
void tRegisterMap<Chip>::clearDirty(u32 id, tStatus2* status) {
    const u32 number = tCompositeID(id).id;
    if (hasError(status))
        return;
    if (number >= kCount)
        return fail(kStatusRegisterIdOutOfRange, status);
    mark(static_cast<tRegisterID>(number), false);
}

// ---- Registers and fields by number

template <class Chip>
typename tRegisterMap<Chip>::tRegister tRegisterMap<Chip>::findRegister(u32 id, tStatus2* status) {
    // The registers that have numbered fields.
    static constexpr auto kIsNumbered = [] {
        std::array<bool, kCount> isNumbered{};
        for (const auto& field : Chip::kNumberedFields)
            isNumbered[static_cast<u32>(field.id)] = true;
        return isNumbered;
    }();
    if (hasError(status))
        return {};
    if (id < kCount && kIsNumbered[id])
        return {*this, static_cast<tRegisterID>(id)};
    fail(kStatusRegisterIdOutOfRange, status);
    return {};
}

template <class Chip>
void tRegisterMap<Chip>::flushById(u32 compositeID, tStatus2* status, bool force) {
    const u32 id = tCompositeID(compositeID).id;
    tRegister found = findRegister(id, status);
    if (found && (force || isMarked(static_cast<tRegisterID>(id))))
        found.flush(status, kForced);
}

template <class Chip>
void tRegisterMap<Chip>::setFieldById(u32 compositeID, u32 value, tStatus2* status) {
    const tCompositeID composite(compositeID);
    if (tRegister found = findRegister(composite.id, status))
        found.setField(composite.field, value, status);
}

template <class Chip>
void tRegisterMap<Chip>::writeFieldById(u32 compositeID, u32 value, tStatus2* status, bool force) {
    const tCompositeID composite(compositeID);
    if (tRegister found = findRegister(composite.id, status))
        found.writeField(composite.field, value, status, force);
}

template <class Chip>
u32 tRegisterMap<Chip>::readFieldById(u32 compositeID, tStatus2* status) {
    const tCompositeID composite(compositeID);
    tRegister found = findRegister(composite.id, status);
    return found ? found.readField(composite.field, status) : 0xFFFFFFFF;
}

template <class Chip>
void tRegisterMap<Chip>::writeFieldLocked(u32 compositeID, u32 value, tStatus2* status, bool force) {
    const tCompositeID composite(compositeID);
    if (tRegister found = findRegister(composite.id, status)) {
        const tGroupGuard guard(*this, found.getRegisterGroup(), status);
        found.writeField(composite.field, value, status, force);
    }
}

template <class Chip>
void tRegisterMap<Chip>::tRegister::flush(tStatus2* status, bool force) {
    if (hasError(status))
        return;
    if (canWrite(row().access))
        map_->flush(id_, status, force);
    else if (row().access != tAccess::kDirect || !Chip::kFlushesDirect)
        fail(kStatusRegisterNotWritable, status);
}

template <class Chip>
void tRegisterMap<Chip>::tRegister::refresh(tStatus2* status) {
    map_->refresh(id_, status);
}

template <class Chip>
void tRegisterMap<Chip>::tRegister::setField(u32 number, u32 value, tStatus2* status) {
    tField field;
    if (hasError(status))
        return;
    if (!hasShadow(row().access))
        return fail(kStatusRegisterNotWritable, status);
    if (findFieldFor(number, value, field, status))
        map_->setField(field, value, status);
}

template <class Chip>
void tRegisterMap<Chip>::tRegister::writeField(u32 number, u32 value, tStatus2* status, bool force) {
    tField field;
    if (hasError(status))
        return;
    if (!isWritable())
        return fail(kStatusRegisterNotWritable, status);
    if (findFieldFor(number, value, field, status))
        map_->writeField(field, value, status, force);
}

template <class Chip>
u32 tRegisterMap<Chip>::tRegister::look(u32 number, bool isRead, tStatus2* status) const {
    tField field;
    if (hasError(status))
        return 0xFFFFFFFF;
    if (!hasShadow(row().access)) {
        fail(kStatusRegisterNotReadable, status);
        return kNotReadable;
    }
    if (!findField(number, field, status))
        return widthMask(row().width);
    return isRead ? map_->readField(field, status) : map_->getField(field, status);
}

template <class Chip>
bool tRegisterMap<Chip>::tRegister::findField(u32 number, tField& field, tStatus2* status) const {
    bool isReachable = false;
    if (describe(id_, number, field, isReachable, nullptr) && isReachable)
        return true;
    fail(kStatusRegisterIdOutOfRange, status);
    return false;
}

template <class Chip>
bool tRegisterMap<Chip>::tRegister::findFieldFor(u32 number, u32 value, tField& field,
                                                 tStatus2* status) const {
    if (!findField(number, field, status))
        return false;
    if ((value & ~widthMask(field.width)) == 0)
        return true;
    fail(kStatusFieldValueTooWide, status);
    return false;
}

template <class Chip>
u32 tRegisterMap<Chip>::tRegister::getFieldMask(tRegisterID id, u32 number, tStatus2* status) {
    tField field;
    bool isReachable;
    return describe(id, number, field, isReachable, status) ? field.mask() : 0xFFFFFFFF;
}

template <class Chip>
u32 tRegisterMap<Chip>::tRegister::getFieldShift(tRegisterID id, u32 number, tStatus2* status) {
    tField field;
    bool isReachable;
    return describe(id, number, field, isReachable, status) ? field.low : 0xFFFFFFFF;
}

// False beyond the register's last field. A number without a field gives one of width 0.
template <class Chip>
bool tRegisterMap<Chip>::tRegister::describe(tRegisterID id, u32 number, tField& field, bool& isReachable,
                                             tStatus2* status) {
    // Where the rows of each register begin; they stand together, in the order of the ids.
    static constexpr auto kFirstRows = [] {
        std::array<u16, kCount + 1> first{};
        std::size_t row = 0;
        for (std::size_t id = 0; id <= kCount; ++id) {
            first[id] = static_cast<u16>(row);
            while (row < Chip::kNumberedFields.size() &&
                   static_cast<std::size_t>(Chip::kNumberedFields[row].id) == id)
                ++row;
        }
        if (row != Chip::kNumberedFields.size())
            throw "the numbered fields are not in the order of the ids";
        return first;
    }();

    field = {id, 0, rowOf(id).width};
    isReachable = true;
    if (number == 0)
        return true;
    field.width = 0;
    isReachable = false;
    u32 last = 0;
    const std::span<const tNumberedField<tRegisterID>> rows(Chip::kNumberedFields);
    const u32 first = kFirstRows[static_cast<u32>(id)];
    for (const auto& row : rows.subspan(first, kFirstRows[static_cast<u32>(id) + 1] - first)) {
        last = row.first + row.count - 1u;
        if (number >= row.first && number <= last) {
            field = {id, static_cast<u8>(row.low + (number - row.first) * row.width), row.width};
            isReachable = row.isReachable;
            return true;
        }
    }
    if (number < last)
        return true;
    fail(kStatusRegisterIdOutOfRange, status);
    return false;
}

}  // namespace nKvChip100
