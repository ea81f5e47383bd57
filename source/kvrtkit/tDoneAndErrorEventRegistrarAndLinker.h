#pragma once

#include <array>

#include "kvrtkit/linkers.h"
#include "kvrtkit/reservers.h"
#include "kvrtp/softwareActions.h"

namespace nKvRtkit100 {

// Registers the events that the application is to hear of when a run ends.
class tDoneAndErrorEventRegistrar : public iReserver {
  public:
    explicit tDoneAndErrorEventRegistrar(nKvRt100::iRuntimeFacade* const& runtime) : runtime_(runtime) {}

    // Asks the runtime for the task's event stream. To be called before reserve.
    void findStream(nKvDiag100::tStatus2& status);
    nKvRt110::iSoftwareActionStreamWritable* getStream() const { return stream_; }
    static constexpr bool kNoErrorEvents = false;
    void want(bool doneEvents, bool errorEvents) { isWanted_ = {doneEvents, errorEvents}; }

    void reserve(nKvDiag100::tStatus2& status) override;
    void release(nKvDiag100::tStatus2& status) override;

  protected:
    nKvRt110::iSoftwareActionStreamWritable* stream_ = nullptr;

  private:
    nKvRt100::iRuntimeFacade* const& runtime_;
    std::array<bool, 2> isWanted_{};  // done, error
    // The stream with which each kind is registered. It is kept, because a task can lose its links while it
    // is still reserved.
    std::array<nKvRt110::iSoftwareActionStreamWritable*, 2> registeredWith_{};
};

// The same, and it also hands the task's event stream to the client that posts the events.
template <class Client>
class tDoneAndErrorEventRegistrarAndLinker : public tDoneAndErrorEventRegistrar, public iLinker {
  public:
    using tSetter = void (Client::*)(nKvRt110::iSoftwareActionStreamWritable*);

    tDoneAndErrorEventRegistrarAndLinker(nKvRt100::iRuntimeFacade* const& runtime, Client* const& client,
                                         tSetter setter)
        : tDoneAndErrorEventRegistrar(runtime), client_(client), setter_(setter) {}

    void link(nKvRt100::iPrimitiveSupervisorMap&, nKvDiag100::tStatus2& status) override {
        findStream(status);
    }
    void linkResource(nKvDiag100::tStatus2& status) override {
        if (status.code >= 0)
            hand(stream_, nKvDiag100::tReportID{82}, status);
    }
    void unlinkResource(nKvDiag100::tStatus2& status) override {
        hand(nullptr, nKvDiag100::tReportID{101}, status);
    }
    void unlink(nKvDiag100::tStatus2&) override { stream_ = nullptr; }

  private:
    void hand(nKvRt110::iSoftwareActionStreamWritable* stream, nKvDiag100::tReportID id,
              nKvDiag100::tStatus2& status) {
        if (client_ != nullptr)
            (client_->*setter_)(stream);
        else
            raise(status, kStatusObjectMissing, {"tDoneAndErrorEventRegistrarAndLinker", id});
    }

    Client* const& client_;
    const tSetter setter_;
};

}  // namespace nKvRtkit100
