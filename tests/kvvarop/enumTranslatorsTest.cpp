/*
 * Runs single values through the translators that turn a setting into a register code, and checks
 * both the code and the status, mainly at the edges of what each translator accepts.
 */
#include <gtest/gtest.h>

#include "kvvarop/enumTranslators.h"

namespace {

using namespace nSylP100::nTranslators;

TEST(EnumTranslators, AValueIsTakenOverTranslatedOrRefused) {
    const struct {
        const nSylP100::tTranslator& translator;
        // The code is compared for refused values too, and it need not be 0: kPLLReference answers
        // 11 for the value 0.
        u32 value, code;
        i32 status;
    } cases[] = {
        {kTarselAITiming.siTimebase, 0, 28, 0},
        {kTarselAITiming.siTimebase, 17, 17, 0},
        {kTarselAITiming.siTimebase, 18, 0, kStatusInconsistent},
        {kTarselAITiming.siTimebase, 28, 0, kStatusInconsistent},
        {kTarselAITiming.scanStart, 31, 31, 0},
        {kTarselAITiming.scanStart, 32, 0, kStatusInconsistent},
        {kTarselAITiming.recordReference, 18, 0, kStatusInconsistent},
        {kTarselAITiming.recordReference, 31, 31, 0},
        {kQRTAITiming.recordStart, 18, 18, 0},
        {kQRTAITiming.recordStart, 19, 0, kStatusInconsistent},
        {kTarselTriggerSource, 3, 2, 0},
        {kTarselTriggerSource, 4, 1, kStatusInconsistent},
        {kTriggerMode, 0, 0, 0},
        {kTriggerMode, 4, 6, 0},
        {kPLLReference, 0, 11, kStatusInconsistent},
        {kPLLReference, 8, 27, 0},
        {kHSDACReference, 0, 0, 0},
        {kHSDACReference, 1, 0, kStatusInconsistent},
        {kHSDACReference, 2, 1, 0},
    };
    for (const auto& row : cases) {
        // A fresh status for each row keeps one refusal from showing up in the next.
        nKvDiag100::tStatus2 status;
        EXPECT_EQ(row.translator(row.value, status), row.code) << row.value;
        EXPECT_EQ(status.code, row.status) << row.value;
    }
}

}  // namespace
