#pragma once

#include "kvhostp/hostTypes.h"

// What the platform's loader calls: 1 or 0 for the reasons 1 process attach, 2 thread attach, 3 thread detach
// and 0 process detach.
i32 DllMain(void* module, u32 reason, void* reserved);

// The module's package callback, with a code for an answer. Events: 0 and 2 process attach, 4 thread attach,
// 5 thread detach, 3 and 1 process detach.
i32 hostMain(u32 event);

// Takes the callback through the stages of attaching and detaching, and remembers how far it came.
class tModuleEntry {
  public:
    using tCallback = i32 (*)(u32 event);

    explicit constexpr tModuleEntry(tCallback callback) : callback_(callback) {}
    i32 handle(void* module, u32 reason);

  private:
    i32 attachProcess(void* module);
    i32 attachThread(void* module);
    void leaveStage(u32 event) const;
    void logEvent(u32 event) const;

    tCallback callback_;
    u32 stagesAttached_ = 0;
};
