#pragma once

#include "kvchipp/tRegisterMap.h"

namespace nKvChip100 {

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
        writeRegister(id, value, status, true);
    for (const tRow& row : Chip::kRegisters) {
        if (row.reset == tReset::kRefresh)
            refresh(row.id, status);
        if (hasError(status))
            return;
        switch (row.reset) {
            case tReset::kStore:
                writeRegister(row.id, row.resetValue, status, true);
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
        found.flush(status, true);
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
