#pragma once

#include "kvvarop/dio/digitalInterfaces.h"
#include "kvvarorlp/registers/tTarsel.h"
#include "kvvarorlp/registers/tTarselSylvar.h"

// The static lines of the newer boards. Levels, directions and modes stand in the registers' shadows and
// nowhere else, because routes change some of them too; who changes one holds its group.
namespace nSylP100 {

// A reading is one access to the board and needs no lock.
class tTarselBaseDigController : public iDigController {
  public:
    explicit tTarselBaseDigController(nSylRLP100::nTarsel::tTarsel& map) : map_(map) {}

    u32 read(u32 mask, u32& value, nKvDiag100::tStatus2& status) final {
        return readDirect(mask, value, status);
    }
    u32 readDirect(u32 mask, u32& value, nKvDiag100::tStatus2& status) final;

  protected:
    virtual u32 readLevels(nKvDiag100::tStatus2& status) = 0;

    nSylRLP100::nTarsel::tTarsel& map_;
};

// The port, which correlated input and output share.
class tTarselDigController final : public tTarselBaseDigController {
  public:
    using tTarselBaseDigController::tTarselBaseDigController;

    u32 write(u32 mask, u32 value, nKvDiag100::tStatus2& status) override;
    // The mask of a correlated mode names all lines that are to have it: other lines that had the mode lose
    // it.
    void configureLines(u32 mask, u32 mode, nKvDiag100::tStatus2& status) override;
    void applyPowerUpState(std::span<const nKvPwrupR000::tPowerupState> states,
                           nKvDiag100::tStatus2& status) override;

  private:
    u32 readLevels(nKvDiag100::tStatus2& status) override;
};

// The sixteen PFI lines.
class tTarselPFIDigController final : public tTarselBaseDigController {
  public:
    using tTarselBaseDigController::tTarselBaseDigController;

    u32 write(u32 mask, u32 value, nKvDiag100::tStatus2& status) override;
    void configureLines(u32 mask, u32 mode, nKvDiag100::tStatus2& status) override;
    void applyPowerUpState(std::span<const nKvPwrupR000::tPowerupState> states,
                           nKvDiag100::tStatus2& status) override;

  private:
    u32 readLevels(nKvDiag100::tStatus2& status) override;
};

// PFI0 to PFI5 of a board whose lines have fixed directions.
class tTarselFixedInputDigController final : public tTarselBaseDigController {
  public:
    using tTarselBaseDigController::tTarselBaseDigController;

    u32 write(u32, u32, nKvDiag100::tStatus2&) override { return 0; }
    void configureLines(u32, u32, nKvDiag100::tStatus2&) override {}
    void applyPowerUpState(std::span<const nKvPwrupR000::tPowerupState>, nKvDiag100::tStatus2&) override {}

  private:
    u32 readLevels(nKvDiag100::tStatus2& status) override;
};

// PFI6 to PFI9 of such a board, as lines 0 to 3. They read as they were written, and after the board's start
// none drives before the first write.
class tTarselSylvarFixedOutputDigController final : public tTarselBaseDigController {
  public:
    tTarselSylvarFixedOutputDigController(nSylRLP100::nTarsel::tTarsel& map, nSylRLP100::tTarselSylvar& board)
        : tTarselBaseDigController(map), board_(board) {}

    u32 write(u32 mask, u32 value, nKvDiag100::tStatus2& status) override;
    void configureLines(u32 mask, u32 mode, nKvDiag100::tStatus2& status) override;
    void applyPowerUpState(std::span<const nKvPwrupR000::tPowerupState>,
                           nKvDiag100::tStatus2& status) override;

  private:
    u32 readLevels(nKvDiag100::tStatus2& status) override;
    void switchDrivers(bool on, nKvDiag100::tStatus2& status);

    nSylRLP100::tTarselSylvar& board_;
    // Protected by the group of the PFI lines.
    bool awaitsFirstWrite_ = false, isOutputWaiting_ = false;
};

}  // namespace nSylP100
