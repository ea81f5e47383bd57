#pragma once

#include "kvrtp/drivers.h"
#include "kvtaskp/calibration.h"
#include "kvvaror/access/tPrivateRuntime.h"
#include "kvvaror/eeprom/eepromProtocol.h"
#include "kvvaror/tJob.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylR100 {

// The client's end of the EEPROM protocol, for one device on any host. While it is not reserved its
// operations give kStatusObjectMissing. A buffer is written only by a read that succeeds.
class tVaroEEPROMRuntimeManager final : public nKvCalMgr110::iCalibrationStorage {
    using tStatus2 = nKvDiag100::tStatus2;
    using tPath = nSylP100::tEEPROMPath;

  public:
    void initialize(nKvRt120::tDriverProxy* proxy, tStatus2& status);

    // Reservations nest: an inner release only selects the area that its reserve found. The outermost closes
    // the EEPROM and drops what was not committed. Release only what was reserved without an error.
    void reserveRuntime(tStatus2& status);
    void releaseRuntime(tStatus2& status);  // whatever the status holds
    // False once the device has been reset or removed.
    bool holdsEEPROM() const { return runtime_.hasItsPrimitives(); }
    void reserve(tStatus2& status) override { reserveRuntime(status); }
    void release(tStatus2& status) override { releaseRuntime(status); }

    void setArea(u32 area, tStatus2& status) override;
    u32 getArea(tStatus2& status) override;
    nSylP100::tEEPROMPlace getAreaBounds(u32 area, tStatus2& status);
    u32 getLayoutDescriptorSize(tStatus2& status);
    void readLayoutDescriptor(std::span<u8> descriptor, tStatus2& status);
    u32 queryExtension(tStatus2& status);

    void openForRead(tStatus2& status) override;
    void openForWrite(tStatus2& status) override;
    void close(tStatus2& status) override;  // whatever the status holds
    void commit(tStatus2& status) override;
    void invalidateCache(tStatus2& status) override;
    void copyArea(tStatus2& status) override;

    void writeBytesDirect(u32 address, u8 value, tStatus2& status);
    void writeByteCached(u32 address, u8 value, tStatus2& status);
    // Both read from the cache: bytes as they are stored, floats in host byte order.
    void readBytes(u8* buffer, u32 address, u32 count, tStatus2& status);
    void readFloats(void* values, u32 address, u32 count, tStatus2& status);

    // One value in host byte order, as bytesOf gives it.
    void readValue(tPath path, u32 address, std::span<u8> value, tStatus2& status);
    void writeValue(tPath path, u32 address, std::span<const u8> value, tStatus2& status);
    void readCoefficient(tPath path, const nSylP100::tCalibrationItem& item, std::span<u8> value,
                         tStatus2& status);
    void writeCoefficient(tPath path, const nSylP100::tCalibrationItem& item, std::span<const u8> value,
                          tStatus2& status);
    void readFixedItem(tPath path, u32 item, std::span<u8> value, tStatus2& status);
    void writeFixedItem(tPath path, u32 item, std::span<const u8> value, tStatus2& status);

    // A text is cut to the five units that an item holds, and is read up to its first zero.
    void writeStringItem(u32 item, std::u16string_view text, tStatus2& status);
    void writeStringItemCached(u32 item, std::u16string_view text, tStatus2& status);
    std::u16string readStringItem(u32 item, u32 units, tStatus2& status);
    std::u16string readStringItemCached(u32 item, u32 units, tStatus2& status);

    // Sends any control code, with the caller's own blocks.
    void control(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                 tStatus2& status);

    // The operations that these EEPROMs do not offer.
    void eraseArea(tStatus2& status) override { raise(status, kStatusInconsistent); }
    void readItem(u32, std::vector<u8>&, tStatus2& status) override { raise(status, kStatusNoSuchItem); }
    void writeItem(u32, const std::vector<u8>&, tStatus2& status) override {
        raise(status, kStatusNoSuchItem);
    }
    void readItemCached(u32, std::vector<u8>&, tStatus2& status) override {
        raise(status, kStatusNoSuchItem);
    }
    void writeItemCached(u32, const std::vector<u8>&, tStatus2& status) override {
        raise(status, kStatusNoSuchItem);
    }

  private:
    void awaitStart(tStatus2& status) const;
    void send(tEEPROMCode code, const tEEPROMRequest& request, void* answer, tStatus2& status);
    void writeText(tEEPROMCode code, u32 item, std::u16string_view text, tStatus2& status);
    std::u16string readText(tEEPROMCode code, u32 item, u32 units, tStatus2& status);

    nKvBroker100::tGUID deviceGUID_;
    const nSylRLP100::tBoardDescriptor* descriptor_ = nullptr;
    tPrivateRuntime runtime_;
    u32 primitiveID_ = nKvRt100::kNoPrimitiveID;
    std::vector<u32> outerAreas_;  // one for each inner reservation
};

// Holds a device's EEPROM for the time of one job, which does not run when it cannot be had.
void withEEPROM(nKvRt120::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                nKvDiag100::tStatus2& status, tJob<tVaroEEPROMRuntimeManager&> job);
// The same for a job that must not be left out: waits for whoever has the EEPROM, but not for ever.
void withEEPROMWhenFree(nKvRt120::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                        nKvDiag100::tStatus2& status, tJob<tVaroEEPROMRuntimeManager&> job);

}  // namespace nSylR100
