#pragma once

#include "kvtaskp/calibration.h"
#include "kvvaror/calibration/calibrationBasics.h"

namespace nSylR100 {

// What the managers of real and of simulated boards share: their device, the handle of an external
// calibration, and the way from a calibration context to an adjustment. Before it is attached to a driver a
// manager gives kStatusObjectMissing.
class tBaseVaroCalibrationManager : public virtual nKvCalMgr110::iCalibrationManager,
                                    public virtual nKvCalMgr110::iCalibrationDataCollector {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;
    using tCalibrationContext = nKvCalMgr110::tCalibrationContext;

  public:
    void attachToDriver(nKvRt120::tDriverProxy& proxy, tStatus2& status) final;
    iCalibrationDataCollector* getDataCollector(const nKvBroker100::tClass& interfaceClass,
                                                tStatus2& status) final;
    void setCalibrationContext(const tCalibrationContext& context, tStatus2& status) final;

    u32 getUserInformationMaximumLength(tStatus2& status) final;
    u32 isSelfCalibrationSupported(tStatus2& status) final;
    u32 getCalibrationInterval(tStatus2& status) final;

    // One reference is all that these boards need: nothing is collected.
    void beginCollection(tStatus2& status) final { refuse(tReportID{60}, status); }
    void addDataPoint(f64, f64, tStatus2& status) final { refuse(tReportID{86}, status); }
    void clearDataPoints(tStatus2& status) final { refuse(tReportID{94}, status); }
    void getCalibrationContext(tCalibrationContext&, tStatus2& status) final {
        refuse(tReportID{101}, status);
    }
    void endCollection(tStatus2& status) final { refuse(tReportID{107}, status); }
    u32 getDataPointCount(tStatus2& status) final {
        refuse(tReportID{113}, status);
        return 0;
    }

  protected:
    // Called when `target_` is known. The proxy is valid only during the call.
    virtual void initialize(nKvRt120::tDriverProxy& proxy, tStatus2& status) = 0;
    virtual void adjustWithReference(f64 volts, tStatus2& status) = 0;

    // Whether an operation may go on.
    bool isReady(tStatus2& status) const;
    const nSylRLP100::tCalRecord& getRecord() const { return *target_.descriptor->calRecord; }

    bool isOpen() const { return handle_ != 0; }
    std::uintptr_t getHandle() const { return handle_; }
    void openHandle(std::uintptr_t& handle) { handle = handle_ = reinterpret_cast<std::uintptr_t>(this); }
    // Returns false, with kStatusInvalidCalibrationHandle, unless `handle` is that of the open calibration.
    bool closeHandle(std::uintptr_t& handle, const nKvDiag100::tOrigin& origin, tStatus2& status);

    tCalibrationTarget target_;

  private:
    static void refuse(tReportID id, tStatus2& status);

    std::uintptr_t handle_ = 0;
};

}  // namespace nSylR100
