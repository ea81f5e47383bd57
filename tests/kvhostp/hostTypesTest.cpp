#include <gtest/gtest.h>

#include "kvhostp/hostTypes.h"

TEST(hostTypes, anErrorIsNeverReplacedAndAWarningOnlyByAnError) {
    struct tCase {
        i32 held, offered, result;
    };
    for (const tCase& c :
         {tCase{0, 0, 0}, {0, 7, 7}, {7, 9, 7}, {7, -1, -1}, {-2, -1, -2}, {-2, 5, -2}, {7, 0, 7}}) {
        i32 code = c.held;
        setCode(&code, c.offered);
        EXPECT_EQ(code, c.result) << c.held << " then " << c.offered;
        EXPECT_EQ(hasFailed(&code), c.result < 0);
    }
    setCode(nullptr, -1);
    EXPECT_FALSE(hasFailed(nullptr));
}
