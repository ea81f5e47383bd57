#pragma once

#include <type_traits>
#include <vector>

#include "kvrtp/findSupervisor.h"
#include "kvrtp/scheduler.h"
#include "kvvarorlp/statusHelpers.h"

namespace nKvRtkit100 {

// A connection of a supervisor to others of its task, in the four steps that the framework takes all
// supervisors through. A step forward that fails leaves nothing connected.
class iLinker {
  public:
    virtual ~iLinker() = default;
    virtual void link(nKvRt100::iPrimitiveSupervisorMap& map, nKvDiag100::tStatus2& status) = 0;
    virtual void linkResource(nKvDiag100::tStatus2& status) = 0;
    virtual void unlinkResource(nKvDiag100::tStatus2& status) = 0;
    virtual void unlink(nKvDiag100::tStatus2& status) = 0;
};

enum class tLinkNeed { kRequired, kOptional };  // optional: the id may say that there is no supervisor

// Fetches what another supervisor offers and hands it to a client, usually its own supervisor's primitive.
template <class Client, class Supervisor, class Offer, class Setter = void (Client::*)(Offer)>
class tSingularLinker : public iLinker {
  public:
    using tGetter = Offer (Supervisor::*)(nKvDiag100::tStatus2&);
    using tSetter = Setter;

    // `supervisorID` and `client` are read at each step; `nothing` is what the client gets at the end.
    tSingularLinker(const u32& supervisorID, Client* const& client, tGetter getter, tSetter setter,
                    Offer nothing = {}, tLinkNeed need = tLinkNeed::kRequired)
        : supervisorID_(supervisorID),
          client_(client),
          getter_(getter),
          setter_(setter),
          nothing_(nothing),
          need_(need) {}

    void link(nKvRt100::iPrimitiveSupervisorMap& map, nKvDiag100::tStatus2& status) override {
        if (need_ == tLinkNeed::kRequired || supervisorID_ != nKvRt100::kNoPrimitiveID)
            supervisor_ = nKvRt100::findSupervisor<Supervisor>(map, supervisorID_, status);
    }
    void linkResource(nKvDiag100::tStatus2& status) override {
        if (supervisor_ == nullptr && need_ == tLinkNeed::kOptional)
            return;
        if (supervisor_ == nullptr || client_ == nullptr)
            return raise(status, kStatusObjectMissing, {"tSingularLinker", nKvDiag100::tReportID{95}});
        const Offer offer = (supervisor_->*getter_)(status);
        if (status.code >= 0)
            hand(offer, status);
    }
    void unlinkResource(nKvDiag100::tStatus2& status) override {
        if (client_ != nullptr)
            runMerged(status, [this](nKvDiag100::tStatus2& own) { hand(nothing_, own); });
        else
            raise(status, kStatusObjectMissing, {"tSingularLinker", nKvDiag100::tReportID{114}});
    }
    void unlink(nKvDiag100::tStatus2&) override { supervisor_ = nullptr; }

  private:
    void hand(Offer offer, nKvDiag100::tStatus2& status) {
        if constexpr (std::is_invocable_v<Setter, Client&, Offer>)
            (client_->*setter_)(offer);
        else
            (client_->*setter_)(offer, status);
    }

    const u32& supervisorID_;
    Client* const& client_;
    const tGetter getter_;
    const tSetter setter_;
    const Offer nothing_;
    const tLinkNeed need_;
    Supervisor* supervisor_ = nullptr;
};

// The same for a client that may refuse what it is offered.
template <class Client, class Supervisor, class Offer>
using tRefusableLinker =
    tSingularLinker<Client, Supervisor, Offer, void (Client::*)(Offer, nKvDiag100::tStatus2&)>;

// Lets a timed loop, if there is one, hear of the client's scans.
template <class Client>
class tSchedulerActionLinker
    : public tSingularLinker<Client, nKvSync100::iSchedulerActionSupervisor, nKvSync100::iSchedulerAction*> {
  public:
    tSchedulerActionLinker(const u32& supervisorID, Client* const& client)
        : tSchedulerActionLinker::tSingularLinker(
              supervisorID, client, &nKvSync100::iSchedulerActionSupervisor::getSchedulerAction,
              &Client::setSchedulerAction, nullptr, tLinkNeed::kOptional) {}
};

// Links its members in their order or, after an error, none of them; unlinks them in reverse.
class tMultiLinker : public iLinker {
  public:
    std::vector<iLinker*> members;

    void link(nKvRt100::iPrimitiveSupervisorMap& map, nKvDiag100::tStatus2& status) override;
    void linkResource(nKvDiag100::tStatus2& status) override;
    void unlinkResource(nKvDiag100::tStatus2& status) override;
    void unlink(nKvDiag100::tStatus2& status) override;
};

}  // namespace nKvRtkit100
