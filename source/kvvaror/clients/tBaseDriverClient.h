#pragma once

#include <mutex>

#include "kvrtp/drivers.h"
#include "kvvaror/access/driverControls.h"
#include "kvvaror/calibration/runtimes/thermometers.h"
#include "kvvaror/capabilities/tAttributeReflector.h"
#include "kvvarorlp/boards/boardDescriptor.h"

namespace nSylR100 {

// An application's handle on a board, on the application's host. All it does goes through the driver's proxy
// or a runtime, so it may outlive the driver.
class tBaseDriverClient : public nKvRt120::iDriverClient,
                          public nKvRt100::iDriverClientCompatibilityAdapter,
                          public nKvCalMgr100::iCalibrationManagerBroker {
  protected:
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    void initialize(nKvRt120::iDriverClientContext& context, tStatus2& status) override;
    // Checks that the board's EEPROM answers and is that of this model, and else gives
    // kStatusWrongIdentification.
    void verifyDevice(tStatus2& status) final;
    // The way out of every state: a task that holds anything of the board is ended, with kStatusCancelled.
    // Only a start that is loading an FPGA refuses it, with kStatusNotInThisMode.
    void reset(tStatus2& status) final;
    nKvBroker100::tObject* queryInterface(const nKvBroker100::tClass& interfaceClass,
                                          tStatus2& status) override;

    // While a task uses the board, this gives kStatusHeldByOther and leaves the task alone.
    void disable(tStatus2& status) final;
    void enable(tStatus2& status) override;

    // There is one manager for simulated devices, one for boards on this host and one for those on another.
    // Its release cancels an external calibration that is open.
    nKvCalMgr100::iCalibrationManager* getCalibrationManager(tStatus2& status) final;
    void releaseCalibrationManager() final { calibrationManager_.reset(); }

  protected:
    static constexpr u32 kProductIDAddress = 0;  // of the product ID's low 16 bits in the EEPROM

    // Whether the EEPROM of a real board is that of its model, as read from the chip itself.
    virtual bool isIdentified(tStatus2& status) = 0;
    // Gives kStatusObjectMissing before initialize.
    void tellDriver(tDriverControl code, tStatus2& status);

    std::unique_ptr<nKvRt120::tDriverProxy> proxy_;
    const nSylRLP100::tBoardDescriptor* descriptor_ = nullptr;  // null until initialize has succeeded
    bool isSimulated_ = false;
    std::unique_ptr<iCalibrationTemperatureDataScalar> temperatureScalar_;  // for an LM50

  private:
    nKvCalMgr100::iCalibrationTemperature* getThermometer(tStatus2& status);
    tAttributeReflector* getReflector(tStatus2& status);

    std::unique_ptr<nKvCalMgr110::iCalibrationManager> calibrationManager_;
    std::unique_ptr<nKvCalMgr100::iCalibrationTemperature> thermometer_;
    tAttributeReflector reflector_;
    std::once_flag reflectorStart_;
};

}  // namespace nSylR100
