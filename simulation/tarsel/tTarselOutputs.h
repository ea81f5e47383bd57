#pragma once

#include "simulation/blocks/analog/tOutputs.h"

namespace nSimulation {

// The registers of the newer boards' analog outputs.
class tTarselOutputs final : public tOutputs {
  public:
    tTarselOutputs(const tModelRecord& model, tAnalogModel& analog);

    bool write(u32 key, u32 value);
    bool fetch(u32 samples) override;

  private:
    static constexpr u32 kPlaces = 16;

    void configure(u32 channel);

    std::array<u8, tAnalogModel::kOutputs> settings_{};
    std::array<bool, tAnalogModel::kOutputs> isDivided_{};
    std::array<u8, kPlaces> places_;  // of a channel in a set of samples
};

}  // namespace nSimulation
