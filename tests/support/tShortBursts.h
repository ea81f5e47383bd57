#pragma once

#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

#include "kvvaror/calibration/qrt/pwmCalibrators.h"
#include "kvvaror/calibration/qrt/referenceSelectCalibrators.h"

namespace nTest {

// The board's own calibrator with shorter bursts, under its name. Against real noise it converts up to 140
// million samples; the simulated dither is even enough for a fiftieth of that. SYLRP_WHOLE_BURSTS=1 in the
// environment runs all tests with the calibrators as they are.
class tShortBursts {
    template <class Calibrator>
    struct tBrief final : Calibrator {
        tBrief() { this->burst_.samples = 377; }  // over a Fibonacci number the dither is most even
    };
    template <class Calibrator>
    void replace(const std::string& name) {
        rows_.push_back(std::make_unique<nKvBroker100::tClassImplementation>(
            "nSylR100::" + name, &nKvBroker100::createBrokerObject<tBrief<Calibrator>>,
            &nKvBroker100::destroyBrokerObject, nKvBroker100::getClassToken<tBrief<Calibrator>>()));
    }

  public:
    tShortBursts() {
        if (std::getenv("SYLRP_WHOLE_BURSTS") != nullptr)
            return;
        replace<nSylR100::tR7xxNoPellumBoardCalibrator>("tR7xxNoPellumBoardCalibrator");
        replace<nSylR100::tR745BoardCalibrator>("tR745BoardCalibrator");
        replace<nSylR100::tR750BoardCalibrator>("tR750BoardCalibrator");
        replace<nSylR100::tR753_R763BoardCalibrator>("tR753_R763BoardCalibrator");
        replace<nSylR100::tR773Calibrator>("tR773Calibrator");
    }
    void end() { rows_.clear(); }

  private:
    std::vector<std::unique_ptr<nKvBroker100::tClassImplementation>> rows_;
};

}  // namespace nTest
