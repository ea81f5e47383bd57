#include "kvdevcfgp/physicalChannelInfo.h"

namespace nKvDevCfg100 {

using nKvDiag100::tStatus2;

void tPhysicalChannelInfo::setName(std::u16string_view name, tStatus2& status) {
    tryAllocate(&status.code, [&] { name_ = name; });
}

void tPhysicalChannelInfo::setSupportedTerminalConfigurationTypes(const std::vector<i32>& types,
                                                                  tStatus2& status) {
    tryAllocate(&status.code, [&] { terminalConfigurations_ = types; });
}

void tPhysicalChannelInfo::setExpert(std::string_view className, tStatus2& status) {
    tryAllocate(&status.code, [&] { expert_ = className; });
}

void tPhysicalChannelInfo::setUsageTypes(const std::vector<i32>& types, tStatus2& status) {
    tryAllocate(&status.code, [&] { usageTypes_ = types; });
}

void tPhysicalChannelInfo::setExpansionList(const std::vector<std::u16string>& lines, tStatus2& status) {
    tryAllocate(&status.code, [&] { lines_ = lines; });
}

void tPhysicalChannelInfo::setAliases(const std::vector<std::u16string>& aliases, tStatus2& status) {
    tryAllocate(&status.code, [&] { aliases_ = aliases; });
}

}  // namespace nKvDevCfg100
