#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>

#include "kvdiagp/status.h"
#include "kvhostp/threading/tRecursiveLock.h"

// Unsigned numbers and texts that tune a driver on its target, without a new build:
//
//     [sylrp]
//     BypassProgramConfigFIFODelay = 1
namespace nKvRtkit100 {

class iGlobalDriverParametersDataProvider {
  public:
    virtual ~iGlobalDriverParametersDataProvider() = default;
    // False, with or without an error: there is no value.
    virtual bool getValue(std::string_view section, std::u16string_view key, u32& value,
                          nKvDiag100::tStatus2& status) = 0;
    // Empty when there is none.
    virtual std::string getText(std::string_view section, std::string_view key,
                                nKvDiag100::tStatus2& status) = 0;
};

// Looks into two INI files; the first that has the key counts. A file that does not exist is no error.
class tFileDriverParametersDataProvider final : public iGlobalDriverParametersDataProvider {
  public:
    tFileDriverParametersDataProvider(std::string firstPath, std::string secondPath)
        : paths_{std::move(firstPath), std::move(secondPath)} {}
    bool getValue(std::string_view section, std::u16string_view key, u32& value,
                  nKvDiag100::tStatus2& status) override;
    std::string getText(std::string_view section, std::string_view key,
                        nKvDiag100::tStatus2& status) override;

  private:
    const std::array<std::string, 2> paths_;
};

// Remembers what the provider has said, for every thread.
class tGlobalDriverParametersImpl {
  public:
    explicit tGlobalDriverParametersImpl(iGlobalDriverParametersDataProvider& provider)
        : provider_(provider) {}
    u32 getParameter(std::u16string_view key, u32 defaultValue, nKvDiag100::tStatus2& status,
                     bool bypassesCache, std::string_view section);
    // A text may be a secret and is not remembered.
    std::string getText(std::string_view key, nKvDiag100::tStatus2& status, std::string_view section) {
        return provider_.getText(section, key, status);
    }

  private:
    iGlobalDriverParametersDataProvider& provider_;
    tRecursiveLock lock_;
    std::map<std::u16string, u32, std::less<>> values_;
};

// Asks the loaded module's parameters; without a module, and after an error, the default.
u32 getDriverParameter(std::u16string_view key, u32 defaultValue, nKvDiag100::tStatus2& status,
                       bool bypassesCache = true, std::string_view section = "sylrp");
// The same for a text; one that is empty counts as absent.
std::string getDriverText(std::string_view key, std::string_view defaultText, nKvDiag100::tStatus2& status,
                          std::string_view section = "sylrp");

}  // namespace nKvRtkit100
