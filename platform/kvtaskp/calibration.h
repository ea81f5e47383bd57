#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"
#include "kvhostp/hostInfo.h"

namespace nKvRt120 {
class tDriverProxy;
}

// What a driver offers to applications that calibrate its devices. They ask the driver client for the
// iCalibrationManagerBroker, and that for the manager.
namespace nKvCalMgr100 {

enum tCalibrationArea : u32 { kSelfCalibration = 0, kExternalCalibration = 1 };
inline constexpr u32 kCloseAndCommit = 0;  // any other action cancels

// Temperatures are in degrees Celsius.
class iCalibrationManager : public virtual nKvBroker100::tObject {
  public:
    // The handle is not 0 while the calibration is open.
    virtual void openExternalCalibration(const std::u16string& password, std::uintptr_t& handle,
                                         nKvDiag100::tStatus2& status) = 0;
    virtual void closeExternalCalibration(u32 action, std::uintptr_t& handle,
                                          nKvDiag100::tStatus2& status) = 0;
    virtual void getCalibrationTime(tHostTimeAbsolute& time, u32 area, nKvDiag100::tStatus2& status) = 0;
    virtual f64 getCalibrationTemperature(u32 area, nKvDiag100::tStatus2& status) = 0;
    virtual void changePassword(const std::u16string& oldPassword, const std::u16string& newPassword,
                                nKvDiag100::tStatus2& status) = 0;
    virtual void getUserInformation(std::u16string& text, nKvDiag100::tStatus2& status) = 0;
    virtual void setUserInformation(const std::u16string& text, nKvDiag100::tStatus2& status) = 0;
    virtual u32 getUserInformationMaximumLength(nKvDiag100::tStatus2& status) = 0;
    virtual u32 isSelfCalibrationSupported(nKvDiag100::tStatus2& status) = 0;
    virtual void selfCalibrate(nKvDiag100::tStatus2& status) = 0;
    virtual u32 getCalibrationInterval(nKvDiag100::tStatus2& status) = 0;
    virtual void restoreExternalCalibration(nKvDiag100::tStatus2& status) = 0;
};

class iCalibrationManagerBroker : public virtual nKvBroker100::tObject {
  public:
    virtual iCalibrationManager* getCalibrationManager(
        nKvDiag100::tStatus2& status) = 0;  // the client keeps it
    virtual void releaseCalibrationManager() = 0;
};

class iCalibrationTemperature : public virtual nKvBroker100::tObject {
  public:
    virtual f64 readTemperature(nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nKvCalMgr100

namespace nKvCalMgr110 {

// What an application tells about one point of an adjustment, by attribute id. A missing value gives
// kStatusInconsistent.
class tCalibrationContext {
  public:
    void setU32(i32 id, u32 value) { wholeNumbers_[id] = value; }
    void setF64(i32 id, f64 value) { realNumbers_[id] = value; }
    u32 getU32(i32 id, nKvDiag100::tStatus2& status) const;  // 0xFFFFFFFF with an error
    f64 getF64(i32 id, nKvDiag100::tStatus2& status) const;  // 0 with an error

  private:
    std::map<i32, u32> wholeNumbers_;
    std::map<i32, f64> realNumbers_;
};

// An external adjustment is: open, getDataCollector, setCalibrationContext for each reference, close.
class iCalibrationDataCollector : public virtual nKvBroker100::tObject {
  public:
    virtual void beginCollection(nKvDiag100::tStatus2& status) = 0;
    virtual iCalibrationDataCollector* getDataCollector(const nKvBroker100::tClass& interfaceClass,
                                                        nKvDiag100::tStatus2& status) = 0;
    virtual void addDataPoint(f64 reference, f64 measured, nKvDiag100::tStatus2& status) = 0;
    virtual void clearDataPoints(nKvDiag100::tStatus2& status) = 0;
    virtual void setCalibrationContext(const tCalibrationContext& context, nKvDiag100::tStatus2& status) = 0;
    virtual void getCalibrationContext(tCalibrationContext& context, nKvDiag100::tStatus2& status) = 0;
    virtual void endCollection(nKvDiag100::tStatus2& status) = 0;
    virtual u32 getDataPointCount(nKvDiag100::tStatus2& status) = 0;
};

class iCalibrationManager : public virtual nKvCalMgr100::iCalibrationManager {
  public:
    // Once, by the driver client.
    virtual void attachToDriver(nKvRt120::tDriverProxy& proxy, nKvDiag100::tStatus2& status) = 0;
    virtual iCalibrationDataCollector* getDataCollector(const nKvBroker100::tClass& interfaceClass,
                                                        nKvDiag100::tStatus2& status) = 0;
};

// Where a device keeps its constants.
class iCalibrationStorage : public virtual nKvBroker100::tObject {
  public:
    virtual void reserve(nKvDiag100::tStatus2& status) = 0;
    virtual void release(nKvDiag100::tStatus2& status) = 0;
    virtual void setArea(u32 area, nKvDiag100::tStatus2& status) = 0;
    virtual u32 getArea(nKvDiag100::tStatus2& status) = 0;
    virtual void eraseArea(nKvDiag100::tStatus2& status) = 0;
    virtual void openForRead(nKvDiag100::tStatus2& status) = 0;
    virtual void openForWrite(nKvDiag100::tStatus2& status) = 0;
    virtual void close(nKvDiag100::tStatus2& status) = 0;
    virtual void commit(nKvDiag100::tStatus2& status) = 0;
    virtual void invalidateCache(nKvDiag100::tStatus2& status) = 0;
    virtual void copyArea(nKvDiag100::tStatus2& status) = 0;  // the external calibration onto the one in use
    virtual void readItem(u32 itemID, std::vector<u8>& value, nKvDiag100::tStatus2& status) = 0;
    virtual void writeItem(u32 itemID, const std::vector<u8>& value, nKvDiag100::tStatus2& status) = 0;
    virtual void readItemCached(u32 itemID, std::vector<u8>& value, nKvDiag100::tStatus2& status) = 0;
    virtual void writeItemCached(u32 itemID, const std::vector<u8>& value, nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nKvCalMgr110
