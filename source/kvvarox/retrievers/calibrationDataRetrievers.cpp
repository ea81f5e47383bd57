/*
 * Supplies calibration polynomials without reading stored data, and reads the channel number off
 * the end of a physical channel's name.
 */
#include "kvvarox/retrievers/calibrationDataRetrievers.h"

#include <algorithm>

namespace nSylX100 {

void tDummyAICalibrationDataRetriever::getCoefficients(std::vector<f64>& coefficients, const tScaledRange&,
                                                       u32, const tName&, tStatus2& status) {
    tryAllocate(&status.code, [&] { coefficients.insert(coefficients.end(), {offset_, gain_}); });
}

void tDummyAOCalibrationDataRetriever::getCoefficients(std::vector<f64>& coefficients, i32, u32,
                                                       tStatus2& status) {
    // The identity, since getOffset and getGain deliver the nominal line afterwards.
    tryAllocate(&status.code, [&] { coefficients.insert(coefficients.end(), {0.0, 1.0}); });
}

std::optional<tChannelNumber> channelNumberFromName(std::u16string_view name, tStatus2& status) {
    constexpr std::size_t kMostDigits = 9;
    const std::size_t lastLetter = name.find_last_not_of(u"0123456789");
    if (lastLetter == name.npos)
        raise(status, kStatusInconsistent, {"iAICalibrationDataRetriever", tReportID{43}});
    const std::u16string_view digits = name.substr(lastLetter + 1);
    if (status.code < 0 || digits.empty())
        return std::nullopt;

    // The last digit never counts as a leading zero: "ai00" has one here and "ai0" has none.
    const std::size_t zeros = std::min(digits.find_first_not_of(u'0'), digits.size() - 1);
    // Nine digits reach 999999999, which fits u32; ten might not.
    if (digits.size() - zeros > kMostDigits)
        return std::nullopt;
    // "ai007" gives number 7 and width 3, while "ai7" gives width 0.
    tChannelNumber found{0, zeros > 0 ? static_cast<u32>(digits.size()) : 0};
    for (const char16_t digit : digits)
        found.number = 10 * found.number + (digit - u'0');
    return found;
}

}  // namespace nSylX100
