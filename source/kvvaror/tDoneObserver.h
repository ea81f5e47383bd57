#pragma once

#include "kvrtp/softwareActions.h"
#include "kvvarop/iDoneObserver.h"

namespace nSylR100 {

// Tells the application that a primitive has come to its end, and of the error that ended it.
class tDoneObserver final : public nSylP100::iDoneObserver {
  public:
    explicit tDoneObserver(nKvRt110::iSoftwareActionStreamWritable& events) : events_(events) {}

    void done(const nKvDiag100::tStatus2& result, nKvDiag100::tStatus2& status) override {
        nKvRt110::postEnd(&events_, result, status);
    }
    void done() override {
        nKvDiag100::tStatus2 dropped;
        done({}, dropped);
    }

  private:
    nKvRt110::iSoftwareActionStreamWritable& events_;
};

}  // namespace nSylR100
