#pragma once

#include <algorithm>
#include <array>
#include <string_view>
#include <vector>

#include "kvhostp/hostTypes.h"

class iBus;
class iDevice;

// Tags are four characters, the first in the most significant byte.
constexpr u32 kTagPCI = 0x20706369;
constexpr u32 kTagUSB = 0x20757362;
constexpr u32 kTagSimulated = 0x2073696D;

// Class of a device in four characters. A filter without characters matches every class.
class tDeviceClassFilter {
  public:
    constexpr tDeviceClassFilter() = default;
    constexpr explicit tDeviceClassFilter(std::string_view characters) {
        std::copy_n(characters.begin(), std::min(characters.size(), characters_.size()), characters_.begin());
    }
    constexpr bool matches(const tDeviceClassFilter& deviceClass) const {
        return characters_ == std::array<char, 4>{} || *this == deviceClass;
    }
    constexpr bool operator==(const tDeviceClassFilter&) const = default;

  private:
    std::array<char, 4> characters_{};
};

namespace nKvHost170::nDeviceEvents {

class iObserverDeviceStarted {
  public:
    virtual ~iObserverDeviceStarted() = default;
    virtual u32 handleDeviceStarted(iDevice& device, i32* code) = 0;
};

class iObserverDeviceStopped {
  public:
    virtual ~iObserverDeviceStopped() = default;
    virtual void handleDeviceStopped(iDevice& device, i32* code) = 0;
};

// Exactly one of the two observers is set.
struct tRegistration {
    tDeviceClassFilter filter = {};
    iObserverDeviceStarted* started = nullptr;
    iObserverDeviceStopped* stopped = nullptr;
    bool operator==(const tRegistration&) const = default;
};

}  // namespace nKvHost170::nDeviceEvents

// A node of the tree, borrowed until its device is removed.
class iDevice {
  public:
    virtual ~iDevice() = default;
    // 0: device id; 2: product ID, all ones when the board does not answer.
    virtual u32 getAttribute(u32 index, i32* code) const = 0;
    // 1: bus; 2: kTagSimulated, or 0 for a real board.
    virtual u32 getTag(u32 index, i32* code) const = 0;
    // 0x4944: the GUID in bytes 8 to 23.
    virtual std::vector<u8> getBuffer(u32 property, i32* code) const = 0;

    // Null, without an error, when the device has no bus. Every successful call is paired with one
    // `releaseBus`, after the caller's windows are unmapped.
    virtual iBus* getBus(i32* code) = 0;
    virtual void releaseBus(iBus* bus, i32* code) = 0;
};

class iDeviceTree {
  public:
    virtual ~iDeviceTree() = default;
    static iDeviceTree* getDeviceTree();  // may be null

    virtual iDevice* findNode(u32 deviceID, i32* code) = 0;
    virtual std::vector<iDevice*> getNodes(i32* code) = 0;
    // Relation 4: the devices whose parent is `node`, running or not, whose class matches.
    virtual std::vector<iDevice*> getRelatedNodes(u32 relation, const iDevice& node,
                                                  tDeviceClassFilter filter, i32* code) = 0;

    // All registrations of a call are made, or none. Devices that run already are reported before it returns.
    // Events come one at a time, on the thread that starts or stops the device.
    virtual void registerObservers(const std::vector<nKvHost170::nDeviceEvents::tRegistration>& registrations,
                                   i32* code) = 0;
    // When it returns, the observer is not running and will not be called again; a handler may take itself
    // out.
    virtual void unregisterObserver(const nKvHost170::nDeviceEvents::tRegistration& registration,
                                    i32* code) = 0;
};
