#pragma once

#include "kvtaskp/calibration.h"
#include "kvvaror/access/remoteCall.h"
#include "kvvaror/settings/calibrationSettings.h"

// A board is calibrated on its own host. From another one each call is a control code to a supervisor that
// stands there for that call, with a manager of its own; so there is no external calibration from afar.
namespace nSylR100 {

using nKvDiag100::tReportID;

// clang-format off
enum tRemotingCode : u32 {           // in       out
    kRemoteGetTime            = 502, // area     four words, the most significant first
    kRemoteGetTemperature     = 503, // area     double
    kRemoteGetUserInformation = 505, //          text
    kRemoteGetMaximumLength   = 506, //          word
    kRemoteCanSelfCalibrate   = 507, //          word
    kRemoteSelfCalibrate      = 508,
    kRemoteGetInterval        = 509, //          word
    kRemoteRestore            = 510,
    kRemoteSetUserInformation = 513, // text
};
// clang-format on

// Calibrates a board on another host. For a board on this host, and before it is attached, it gives
// kStatusInconsistent.
class tRemotingCalibrationManager final : public virtual nKvCalMgr110::iCalibrationManager {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    void attachToDriver(nKvRt120::tDriverProxy& proxy, tStatus2& status) override;
    void setLocalManagerClassName(std::string_view className, tStatus2& status);

    void getCalibrationTime(tHostTimeAbsolute& time, u32 area, tStatus2& status) override;
    f64 getCalibrationTemperature(u32 area, tStatus2& status) override;  // -1 with an error
    void getUserInformation(std::u16string& text, tStatus2& status) override;
    void setUserInformation(const std::u16string& text, tStatus2& status) override;
    u32 getUserInformationMaximumLength(tStatus2& status) override;  // 0xFFFFFFFF with an error
    u32 isSelfCalibrationSupported(tStatus2& status) override;
    void selfCalibrate(tStatus2& status) override;
    u32 getCalibrationInterval(tStatus2& status) override;  // 0xFFFFFFFF with an error

    void openExternalCalibration(const std::u16string&, std::uintptr_t&, tStatus2& status) override {
        refuse(tReportID{129}, status);
    }
    void closeExternalCalibration(u32, std::uintptr_t&, tStatus2& status) override {
        refuse(tReportID{140}, status);
    }
    void changePassword(const std::u16string&, const std::u16string&, tStatus2& status) override {
        refuse(tReportID{223}, status);
    }
    void restoreExternalCalibration(tStatus2& status) override { refuse(tReportID{393}, status); }
    nKvCalMgr110::iCalibrationDataCollector* getDataCollector(const nKvBroker100::tClass&,
                                                              tStatus2&) override {
        return nullptr;
    }

  private:
    using tBlock = nKvRt100::iControlParameterBlock;

    static void refuse(tReportID id, tStatus2& status);
    void call(tRemotingCode code, tBlock* in, tBlock* out, tStatus2& status);
    void askAboutArea(tRemotingCode code, u32 area, tBlock& out, tStatus2& status);
    u32 askWord(tRemotingCode code, u32 onError, tStatus2& status);

    std::string hostName_;
    tRemotingCalibrationManagerSettings settings_;
};

class tRemotingCalibrationManagerSupervisor final
    : public tServiceSupervisor<nKvCalMgr110::iCalibrationManager, tRemotingCalibrationManagerSettings> {
  public:
    tRemotingCalibrationManagerSupervisor()
        : tServiceSupervisor({kUnitName, tReportID{117}}, {kUnitName, tReportID{228}}) {}

  private:
    static constexpr std::string_view kUnitName = "tRemotingCalibrationManagerSupervisor";

    std::unique_ptr<nKvCalMgr110::iCalibrationManager> makeService(nKvRt120::tDriverProxy& proxy,
                                                                   tStatus2& status) override;
    void serve(nKvCalMgr110::iCalibrationManager& manager, u32 code, iControlParameterBlock* in,
               iControlParameterBlock* out, tStatus2& status) override;
};

}  // namespace nSylR100
