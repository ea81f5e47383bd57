#pragma once

#include "kvvarop/aoRefactor/aoRecords.h"
#include "kvvarox/ao/tAOBoard.h"

namespace nSylX100 {

// The reference or the offset of one DAC: a voltage of the board's own, or a terminal whose voltage the user
// tells.
class tDACSourceSubExpert {
  public:
    enum tRole { kReference, kOffset };

    tDACSourceSubExpert(tRole role, const tAOBoard* device, u32 channel);

    // Goes back to the user's values, and checks the terminal of an external source.
    void resolveTerminal(tStatus2& status);
    // Checks the voltage that the user has set, and answers it as the board has it.
    f64 coerceValue(tStatus2& status);
    // Once the voltage is settled: finds the internal source that has it.
    void resolveVoltage(tStatus2& status);

    bool isExternal() const { return selection.getCoercedValue() == kSourceSelectionExternal; }
    std::span<const f64> getInternalVoltages() const;
    std::span<const std::string_view> getExternalSources() const;
    nSylP100::tDACSource getCode() const { return code_; }

    tAttributeEnum<tSourceSelection> selection;
    tAttribute<tName> terminal;
    tAttribute<f64> value;

  private:
    tName findLocalName(tName& fullName, tStatus2& status) const;
    tName buildSourceTerminalName(const tName& localName, tStatus2& status) const;

    const tRole role_;
    const tAOBoard* const device_;
    const u32 channel_;
    nSylP100::tDACSource code_;
};

}  // namespace nSylX100
