/*
 * Looks up driver parameters in a list of ini files and keeps the numbers in a cache for the
 * module. A number comes from the cache if it is there, otherwise from the provider, and is the
 * default if neither has it. For texts an empty result counts as missing. Both free functions also
 * work without the module-wide object and then give the default.
 */
#include "kvrtkit/driverParameters.h"

#include "kvhostp/hostMemory.h"
#include "kvrtkit/tIniFile.h"
#include "kvvarorlp/statusHelpers.h"
#include "kvvarorlp/tModuleWide.h"

namespace nKvRtkit100 {

using nKvDiag100::tStatus2;

// Uses only the low byte of each UTF-16 unit of the key.
bool tFileDriverParametersDataProvider::getValue(std::string_view section, std::u16string_view key,
                                                 u32& value, tStatus2& status) {
    std::string narrowKey;
    if (!tryAllocate(nullptr, [&] { narrowKey.assign(key.begin(), key.end()); }))
        raise(status, kStatusNoMemory, {"tFileDriverParametersDataProvider", nKvDiag100::tReportID{38}});
    for (const std::string& path : paths_) {
        tIniFile file;
        // The first file that has the item decides. If its value cannot be read, later files are
        // not tried.
        if (file.open(path.c_str(), status) && file.itemExists(section, narrowKey))
            return file.getValue(section, narrowKey, value, status);
    }
    return false;
}

std::string tFileDriverParametersDataProvider::getText(std::string_view section, std::string_view key,
                                                       tStatus2& status) {
    std::string text;
    for (const std::string& path : paths_) {
        tIniFile file;
        // Unlike in getValue(), an item that is empty in one file does not hide the text in a
        // later one.
        if (text.empty() && file.open(path.c_str(), status))
            tryAllocate(&status.code, [&] { text = file.getText(section, key); });
    }
    return text;
}

u32 tGlobalDriverParametersImpl::getParameter(std::u16string_view key, u32 defaultValue, tStatus2& status,
                                              bool bypassesCache, std::string_view section) {
    if (status.code < 0)
        return defaultValue;
    // Held through the file lookup and the insertion, so a second thread asking for the same key
    // waits and then finds the value.
    const tRecursiveLockGuard guard(lock_);
    if (const auto known = values_.find(key); known != values_.end() && !bypassesCache)
        return known->second;
    u32 value = defaultValue;
    // The provider may have changed the value before it failed, so the default is set again.
    if (!provider_.getValue(section, key, value, status))
        value = defaultValue;
    // Defaults are cached too, which spares another search for a missing item. After an error
    // nothing is cached, so a later call tries again. A bypassing call replaces the cached value,
    // hence insert_or_assign.
    if (status.code >= 0 &&
        !tryAllocate(nullptr, [&] { values_.insert_or_assign(std::u16string(key), value); }))
        raise(status, kStatusNoMemory, {"tGlobalDriverParametersImpl"});
    return value;
}

u32 getDriverParameter(std::u16string_view key, u32 defaultValue, tStatus2& status, bool bypassesCache,
                       std::string_view section) {
    tGlobalDriverParametersImpl* const parameters =
        nSylRLP100::tModuleWide<tGlobalDriverParametersImpl>::get();
    return parameters != nullptr ? parameters->getParameter(key, defaultValue, status, bypassesCache, section)
                                 : defaultValue;
}

std::string getDriverText(std::string_view key, std::string_view defaultText, tStatus2& status,
                          std::string_view section) {
    tGlobalDriverParametersImpl* const parameters =
        nSylRLP100::tModuleWide<tGlobalDriverParametersImpl>::get();
    std::string text = parameters != nullptr ? parameters->getText(key, status, section) : std::string();
    // A file therefore cannot override a default with an empty text.
    if (text.empty() && !tryAllocate(nullptr, [&] { text = defaultText; }))
        raise(status, kStatusNoMemory);
    return text;
}

}  // namespace nKvRtkit100
