#pragma once

#include <memory>

#include "kvhostp/hostTypes.h"

class iThread {
  public:
    virtual ~iThread() = default;
    virtual u32 run() = 0;  // the answer is not used
};

// Destroying the controller waits for the end too. Neither is done on the thread itself.
class iThreadController {
  public:
    virtual ~iThreadController() = default;
    virtual void waitForEnd(i32* code) = 0;
};

struct tThreadControllerFactory {
    // Starts `run` at once on a new thread. The thread object is borrowed and outlives its run.
    static std::unique_ptr<iThreadController> create(iThread& thread, i32* code);
};

struct tThreadUtility {
    static void sleep(u32 milliseconds);  // at interrupt level it returns at once
    static void yield();
};
