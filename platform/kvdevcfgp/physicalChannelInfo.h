#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"

namespace nKvDevCfg100 {

// One physical channel of a device: an analog channel, a counter, a digital line or a port of lines.
class tPhysicalChannelInfo {
  public:
    void setName(std::u16string_view name, nKvDiag100::tStatus2& status);
    void setSupportedTerminalConfigurationTypes(const std::vector<i32>& types, nKvDiag100::tStatus2& status);
    void setExpert(std::string_view className, nKvDiag100::tStatus2& status);
    void setUsageTypes(const std::vector<i32>& types, nKvDiag100::tStatus2& status);
    void setExpansionList(const std::vector<std::u16string>& lines, nKvDiag100::tStatus2& status);
    void setAliases(const std::vector<std::u16string>& aliases, nKvDiag100::tStatus2& status);

    const std::u16string& getName() const { return name_; }  // "ai0", "port0/line3"
    const std::vector<i32>& getSupportedTerminalConfigurationTypes() const { return terminalConfigurations_; }
    const std::string& getExpert() const { return expert_; }  // class of the device expert; empty on ports
    // Each is the prefix of a kind of channel x 1,000,000 + a usage code.
    const std::vector<i32>& getUsageTypes() const { return usageTypes_; }
    const std::vector<std::u16string>& getExpansionList() const { return lines_; }  // of a port
    const std::vector<std::u16string>& getAliases() const { return aliases_; }      // "line0", "PFI0"

    nKvBroker100::tGUID device;
    u32 isLine = 0;
    u32 kind = 0;
    u32 isNotPort = 0, isPort = 0;
    u32 portNumber = 0, lineNumber = 0;  // the board's own, which may differ from those in the name
    std::array<u32, 4> reserved{};

  private:
    std::u16string name_;
    std::vector<i32> terminalConfigurations_;
    std::string expert_;
    std::vector<i32> usageTypes_;
    std::vector<std::u16string> lines_;
    std::vector<std::u16string> aliases_;
};

}  // namespace nKvDevCfg100
