#pragma once

#include "kvvarop/devices/tTarselSylvarDevice.h"
#include "kvvaror/dio/digReservers.h"
#include "kvvaror/dio/tPCITarselChangeDetectionPrim.h"

namespace nSylR100 {

// What the driver of a newer board keeps for its digital lines, besides their pools. Its constructor gives
// the lines their power-up states.
class tTarselDigitalResources {
  public:
    tTarselDigitalResources(nSylP100::tTarselSylvarDevice& device, const nSylP100::tDeviceInfo& info,
                            nKvDiag100::tStatus2& status);
    ~tTarselDigitalResources();

    void applyPowerupStates(nKvDiag100::tStatus2& status);

    // Who holds which line of a port: a controller and its latching primitive have the same lines.
    std::array<std::unique_ptr<nKvDigR110::tImmedDigResource>,
               nSylP100::tTarselSylvarDIOSubsystem::kPortCount>
        ports;
    // Each of these is null on a board without it.
    std::unique_ptr<tPCITarselChangeDetectionPrim> changeDetection;
    std::unique_ptr<nKvPwrupR000::iProgPowerupPrim> powerup;

  private:
    nSylP100::tTarselSylvarDIOSubsystem& dio_;
    tTarselFrontConnectorDigReserver portReserver_;
    tTarselPFIDigReserver pfiReserver_;
};

}  // namespace nSylR100
