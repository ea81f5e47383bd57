#pragma once

// True inside a primary resolver and inside an atomic operation.
bool isInterruptLevel();

void consoleMessage(const char* text);  // one line to standard error
