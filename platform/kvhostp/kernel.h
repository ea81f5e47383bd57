#pragma once

// True inside a primary resolver and inside an atomic operation.
bool isInterruptLevel();
