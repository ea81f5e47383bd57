#include "kvhostp/kernel.h"

#include <cstdio>

#include "kvhostp/threading/tInterruptLevel.h"

bool isInterruptLevel() {
    return tInterruptLevel::isEntered();
}

void consoleMessage(const char* text) {
    std::fprintf(stderr, "%s\n", text);
}
