#pragma once

#include <functional>
#include <memory>
#include <utility>

#include "kvrtp/drivers.h"

namespace nTest {

// Passes controls on to the driver. Beside the first one with a certain code something else happens, as if
// another thread had come in just then.
class tProxyWithMishap : public nKvRt120::tDriverProxy {
    using tStatus2 = nKvDiag100::tStatus2;

  public:
    struct tMishap {
        u32 code;
        std::function<void()> before = [] {}, after = [] {};
        bool hasHappened = false;
    };

    tProxyWithMishap(const nKvBroker100::tGUID& deviceGUID, tMishap mishap, tStatus2& status)
        : tDriverProxy(deviceGUID, status), mishap_(std::make_shared<tMishap>(std::move(mishap))) {}

    std::unique_ptr<tDriverProxy> clone(tStatus2&) const override {
        return std::make_unique<tProxyWithMishap>(*this);
    }
    void control(u32 code, nKvRt100::iControlParameterBlock* in, nKvRt100::iControlParameterBlock* out,
                 tStatus2& status) override {
        const bool isMet = code == mishap_->code && !std::exchange(mishap_->hasHappened, true);
        if (isMet)
            mishap_->before();
        tDriverProxy::control(code, in, out, status);
        if (isMet)
            mishap_->after();
    }

  private:
    const std::shared_ptr<tMishap> mishap_;
};

}  // namespace nTest
