#pragma once

#include "kvbufp/settingMacro.h"
#include "kvbufp/tBufferSupervisor.h"
#include "kvtaskp/streams.h"

// An input stream of a runtime on another host: a dispatcher stands beside it, the reader goes through a
// proxy, and the two find each other by a common name.
namespace nKvBufR100 {

class tStreamProxySettings : public tListedSettings<tStreamProxySettings, nKvRt100::tPrimitiveSettings> {
    KV_SETTING(std::string, CommonName, {})
    KV_SETTING(std::string, HostName, {})  // for the real library alone, like the next
    KV_SETTING(u32, SampleSizeInBytes, 1)

  public:
    static auto listFields(auto& r) { return fields(r.CommonName_, r.HostName_, r.SampleSizeInBytes_); }
    const char* getSupervisorClassName() const { return "nKvBufR100::tStreamProxySupervisor"; }
};

class tStreamDispatcherSettings : public tListedSettings<tStreamDispatcherSettings, tStreamProxySettings> {
    KV_SETTING(u32, StreamPrimitiveID, nKvRt100::kNoPrimitiveID)

  public:
    static auto listFields(auto& r) { return fields(r.StreamPrimitiveID_); }
    const char* getSupervisorClassName() const { return "nKvBufR100::tStreamDispatcherSupervisor"; }
};

// Offers the stream from linkResource to unlinkResource. A name that is taken gives kStatusHeldByOther.
class tStreamDispatcherSupervisor final : public tBufferSupervisor<tStreamDispatcherSettings> {
  public:
    void link(nKvRt100::iPrimitiveSupervisorMap& map, nKvDiag100::tStatus2& status) override;
    void linkResource(nKvDiag100::tStatus2& status) override;
    void unlinkResource(nKvDiag100::tStatus2& status) override;
    void unlink(nKvDiag100::tStatus2&) override { source_ = nullptr; }

  private:
    bool acceptsControls() const override { return false; }

    nKvStream100::iInputStreamPrimitiveSupervisor* source_ = nullptr;
};

class tStreamProxySupervisor final : public tBufferSupervisor<tStreamProxySettings>,
                                     public nKvStream100::iInputStreamPrimitiveSupervisor {
  public:
    // kStatusObjectMissing while nothing is offered under the name.
    nKvStream100::iInputStream* getInputStream(nKvDiag100::tStatus2& status) override;

  private:
    bool acceptsControls() const override { return false; }
};

}  // namespace nKvBufR100
