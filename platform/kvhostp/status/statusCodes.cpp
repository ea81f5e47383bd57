/*
 * Searches a constant table, built from statusTable.h through KV_STATUS, for a code's sentence; an
 * unknown code gives an empty view.
 */
#include "kvhostp/status/statusCodes.h"

std::string_view describeStatusCode(std::int32_t code) {
    static constexpr struct {
        std::int32_t code;
        std::string_view text;
    } kSentences[] = {
#define KV_STATUS(name, number, sentence) {name, sentence},
#include "kvhostp/status/statusTable.h"
#undef KV_STATUS
    };
    for (const auto& row : kSentences)
        if (row.code == code)
            return row.text;
    return {};
}
