#pragma once

#include "kvvarop/ai/tBaseAISubsystem.h"
#include "kvvarop/qrt/tCTRDMATap.h"
#include "kvvarop/qrt/tSylvarRegisterMaps.h"

namespace nSylP100 {

class tRefVoltageController;

// The analog input of an older board. After an error in its construction it is of no use.
class tAISubsystem final : public tBaseAISubsystem {
  public:
    // `memorySize`: the bytes behind a FIFO in the second FPGA.
    tAISubsystem(const nSylRLP100::tBoardDescriptor& descriptor, const tSylvarRegisterMaps& maps,
                 const tCTRDMATap& counters, tRefVoltageController& trims, bool isSimulated, u32 memorySize,
                 nKvDiag100::tStatus2& status);

  private:
    void initializeChip(const nSylRLP100::tAIRecord& record, nKvDiag100::tStatus2& status);
    void initializeConverters(const nSylRLP100::tAIConverterParameters& parameters,
                              nKvDiag100::tStatus2& status);
    void createFrontEnd(const nSylRLP100::tBoardDescriptor& descriptor, tRefVoltageController& trims,
                        nKvDiag100::tStatus2& status);
    void createFIFO(const nSylRLP100::tBoardDescriptor& descriptor, bool isSimulated, u32 memorySize,
                    nKvDiag100::tStatus2& status);
    void reportCounterDMA(i32 code, nKvDiag100::tStatus2& status) const override;

    const tSylvarRegisterMaps& maps_;
    const tCTRDMATap& counters_;
};

}  // namespace nSylP100
