#include "simulation/tModelRecord.h"

namespace nSimulation {
namespace {

// clang-format off
constexpr tModelRecord kModels[] = {
    // model          inputs bits ticks FIFO  outputs port  isolated
    {tModel::kR784,   4,     16,  80,   4095, 4,      0,    true },
    {tModel::kR754,   4,     16,  5,    8191, 2,      8,    false},
};
// clang-format on

}  // namespace

const tModelRecord* findModel(tModel model) {
    for (const tModelRecord& record : kModels) {
        if (record.model == model)
            return &record;
    }
    return nullptr;
}

}  // namespace nSimulation
