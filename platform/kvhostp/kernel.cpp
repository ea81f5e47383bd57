/*
 * Passes the question about interrupt level on to tInterruptLevel.
 */
#include "kvhostp/kernel.h"

#include "kvhostp/threading/tInterruptLevel.h"

bool isInterruptLevel() {
    return tInterruptLevel::isEntered();
}
