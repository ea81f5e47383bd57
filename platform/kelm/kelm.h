#pragma once

#include <string>
#include <utility>
#include <vector>

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"

// The configuration store: a tree of counted objects with numbered properties, one store per host, in the
// memory of the process. Every operation may be called from any thread, none at interrupt level.

// Results below 0 are failures; an out-argument is then null or 0. Every delivered object carries a reference
// for the receiver. An object that was taken out of the store stays readable.
class IkelmObject {
  public:
    virtual u32 addReference() = 0;  // both answer the new count
    virtual u32 release() = 0;       // deletes at 0
    virtual i32 setBytes(u32 length, const void* bytes) = 0;
    // Writes are visible at once, so this only counts as a change. Delivers the object itself.
    virtual i32 commitChanges(u32 argument, IkelmObject** object) = 0;
    virtual i32 getU32Property(u32 id, u32* value) = 0;
    virtual i32 getObjectProperty(u32 id, IkelmObject** object) = 0;  // absent: 0 and null
    virtual i32 setU32Property(u32 id, u32 value) = 0;
    virtual i32 getTextProperty(u32 id, std::u16string* value) = 0;
    virtual i32 getListedObject(u32 id, u32 index, IkelmObject** object) = 0;  // past the end: 0 and null
    virtual i32 readBytes(u32 count, void* buffer, u32* bytesRead) = 0;        // without a buffer: the size
    virtual i32 isOfClass(const nKvBroker100::tGUID& classID, u32* matches) = 0;
    virtual i32 getGUID(nKvBroker100::tGUID* guid) = 0;
    virtual i32 getStorage(IkelmObject** storage) = 0;  // the root of the object's store
    virtual i32 openObject(const nKvBroker100::tGUID& guid, IkelmObject** object) = 0;
    virtual u32 getChangeCount() = 0;  // raised by every write to the store

  protected:
    virtual ~IkelmObject() = default;
};
using IkelmStorage = IkelmObject;

// "Not found" becomes kStatusNotInStore, "no memory" kStatusNoMemory; every other result is its own status
// code.
i32 mapConfigStoreError(i32 result);

// Holds one reference. On an empty handle an operation gives kStatusObjectMissing; after an error it answers
// nothing, so calls may be chained.
class IkelmObjectEZPtr {
  public:
    IkelmObjectEZPtr() = default;
    explicit IkelmObjectEZPtr(IkelmObject* object) : object_(object) {
        if (object_ != nullptr)
            object_->addReference();
    }
    IkelmObjectEZPtr(const IkelmObjectEZPtr& other) : IkelmObjectEZPtr(other.object_) {}
    IkelmObjectEZPtr(IkelmObjectEZPtr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    IkelmObjectEZPtr& operator=(IkelmObjectEZPtr other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~IkelmObjectEZPtr() {
        if (object_ != nullptr)
            object_->release();
    }

    // Takes over the reference that a delivered object carries.
    static IkelmObjectEZPtr adopt(IkelmObject* delivered) {
        IkelmObjectEZPtr handle;
        handle.object_ = delivered;
        return handle;
    }

    explicit operator bool() const { return object_ != nullptr; }
    IkelmObject* get() const { return object_; }

    nKvBroker100::tGUID getGUID(nKvDiag100::tStatus2& status) const;
    IkelmObjectEZPtr queryObject(nKvDiag100::tStatus2& status) const;  // the root of the store
    IkelmObjectEZPtr openObject(const nKvBroker100::tGUID& guid, nKvDiag100::tStatus2& status) const;
    u32 getU32Property(u32 id, nKvDiag100::tStatus2& status) const;
    void setU32Property(u32 id, u32 value, nKvDiag100::tStatus2& status) const;
    std::u16string getTextProperty(u32 id, nKvDiag100::tStatus2& status) const;
    IkelmObjectEZPtr getObjectProperty(u32 id,
                                       nKvDiag100::tStatus2& status) const;  // absent: empty, no error
    std::vector<IkelmObjectEZPtr> getObjectList(u32 id, nKvDiag100::tStatus2& status) const;
    u32 isOfClass(const nKvBroker100::tGUID& classID, nKvDiag100::tStatus2& status) const;
    void writeBytes(u32 length, const void* bytes, nKvDiag100::tStatus2& status) const;
    // Answers the bytes read, or without a buffer the size of the value.
    u32 readBytes(u32 count, void* buffer, nKvDiag100::tStatus2& status) const;
    IkelmObjectEZPtr commitChanges(u32 argument, nKvDiag100::tStatus2& status) const;

  private:
    IkelmObject* object_ = nullptr;
};

// What the module finds by name in "kelm.dll".
extern "C" {
i32 kelmInitialize(u32 reserved);
// The root of a host's store. A null or empty name is the current host. This machine always has a store,
// another host from its first device on.
i32 kelmGetConfiguration(const char16_t* hostName, u32 flags, IkelmObject** configuration);
}

namespace nKelm100 {

inline constexpr i32 kResultNotFound = static_cast<i32>(0x80040309);
inline constexpr i32 kResultFailure = static_cast<i32>(0x80004005);
inline constexpr i32 kResultNoMemory = static_cast<i32>(0x8007000E);

// clang-format off
//                                                       kind     on
inline constexpr u32 kProductID        = 0x58C00010;  // u32      device, accessory
inline constexpr u32 kIsSimulated      = 0x58C00025;  // u32      device
inline constexpr u32 kAIMemoryBytes    = 0x58C003E8;  // u32      device
inline constexpr u32 kAOMemoryBytes    = 0x58C003E9;  // u32      device
inline constexpr u32 kSections         = 0xEEC00020;  // list     device, accessory entry
inline constexpr u32 kCalibrationData  = 0xE2C00014;  // bytes    calibration section
inline constexpr u32 kConnectorNumber  = 0x58C00021;  // u32      accessory entry
inline constexpr u32 kParentBoard      = 0x20C0001E;  // object   accessory entry
inline constexpr u32 kAccessory        = 0x20C0001F;  // object   accessory entry
inline constexpr u32 kSensorEnabled    = 0x58C00015;  // u32      sensor section
inline constexpr u32 kDeviceName       = 0x44C00040;  // text     device
inline constexpr u32 kChannelSupplier  = 0x44C00041;  // text     device: a class name
inline constexpr u32 kChannelMapper    = 0x44C00042;  // text     device: a class name, or empty
inline constexpr u32 kDevices          = 0xEEC00043;  // list     root
inline constexpr u32 kAccessoryEntries = 0xEEC00044;  // list     device

inline constexpr nKvBroker100::tGUID kCalibrationSectionClass{{0xD516205E, 0x38032FE4, 0xEF8B5B11, 0x965D8728}};
inline constexpr nKvBroker100::tGUID kSensorSectionClass     {{0xF217FAF1, 0x3FD94D84, 0x0ACFE839, 0x83EEA0F3}};
// clang-format on

// Hands "kelm.dll" and "kelmutils.dll" to the platform's loader. The module looks for them once.
void installLibraries();

// What the machine's device detection puts into the store before it starts a driver.
struct tDeviceRecord {
    std::u16string hostName;  // empty: this machine
    nKvBroker100::tGUID guid;
    std::u16string name;
    u32 productID = 0, simulated = 0, aiMemoryBytes = 0, aoMemoryBytes = 0;
    std::u16string channelSupplier = u"nSylX100::tVaroPhysicalChannelSupplier";
    std::u16string channelMapper = u"nSylX100::tChildAccessoriesPhysicalChannelMapper";
};

struct tAccessoryRecord {
    nKvBroker100::tGUID board, accessory, entry;  // three different GUIDs; the board must exist
    u32 productID = 0, connector = 0, sensorSwitchedOff = 0;
};

// A GUID that any store has already, or a name that this one has, gives kStatusInconsistent.
void addDevice(const tDeviceRecord& record, nKvDiag100::tStatus2& status);
void addAccessory(const tAccessoryRecord& record, nKvDiag100::tStatus2& status);
// Removes the device with its accessories, whatever the status holds.
void removeDevice(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);
// Takes all devices out of the stores. This machine's root stays the same object.
void clearStores();

}  // namespace nKelm100
