#pragma once

#include <optional>

#include "kvroute2p/iPrimitiveSettingsManager.h"
#include "kvroute2p/tRouteSupervisor.h"
#include "kvtaskp/caseInsensitiveString.h"

// Terminal names and routes as a task's experts use them.
namespace nKvRoute220 {

using tName = nKvTaskS100::tCaseInsensitiveWString;

// "/Dev1/ai/StartTrigger", "Dev1/ai/StartTrigger" and, on Dev1, "ai/StartTrigger" are one terminal. No
// topography is consulted. A name that begins with "/" and no known device gives kStatusNoSuchTerminal.
class iTerminalUtilities {
  public:
    virtual ~iTerminalUtilities() = default;
    // An empty name stays empty. `fullName` may be `name`.
    virtual void expandTerminalName(const tName& name, const nKvBroker100::tGUID& device, tName& fullName,
                                    nKvDiag100::tStatus2& status) = 0;
    // An empty name, or one of an unknown device, equals nothing and is no error.
    virtual u32 namesSameTerminal(const tName& first, const tName& second, const nKvBroker100::tGUID& device,
                                  nKvDiag100::tStatus2& status) = 0;
    // In the local name, characters beyond ASCII become "?".
    virtual void parseTerminalName(const tName& name, const nKvBroker100::tGUID& defaultDevice,
                                   nKvBroker100::tGUID& device, std::string& localName,
                                   nKvDiag100::tStatus2& status) = 0;
};

// Creates the utilities for one host, whose device names count.
class tTerminalUtilitiesFactory {
  public:
    static std::unique_ptr<iTerminalUtilities> createTerminalUtilities(u32 hostKind,
                                                                       const std::u16string& hostName,
                                                                       nKvDiag100::tStatus2& status);
    // Creates them for the host of this task.
    static std::unique_ptr<iTerminalUtilities> createTerminalUtilities(iPrimitiveSettingsManager& task,
                                                                       nKvDiag100::tStatus2& status);
};

// Keeps one tRouteSettings block filed with a task, from a successful compile to the release. A compile that
// fails releases, so that nothing stale is committed.
class tRouteFiler {
  public:
    tRouteFiler(const tRouteFiler&) = delete;
    tRouteFiler& operator=(const tRouteFiler&) = delete;

    void initialize(iPrimitiveSettingsManager* manager, nKvDiag100::tStatus2& status);  // it outlives this
    void setDefaultDevice(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);
    void release(nKvDiag100::tStatus2& status);

    nKvRt100::tControlOperation getCommitControlOperation(nKvDiag100::tStatus2& status) const;
    nKvRt100::tControlOperation getUncommitControlOperation(nKvDiag100::tStatus2& status) const;

  protected:
    tRouteFiler() = default;
    ~tRouteFiler();

    u32 isFiled(const nKvDiag100::tStatus2& status) const { return status.code >= 0 && filed_.has_value(); }
    // `fill(utilities, block)` says what is wanted; a block that it leaves empty is not filed.
    template <class Fill>
    void compileWith(nKvDiag100::tStatus2& status, Fill fill);

    nKvBroker100::tGUID defaultDevice_;

  private:
    void file(nKvRoute210::tRouteSettings& block, nKvDiag100::tStatus2& status);

    iPrimitiveSettingsManager* manager_ = nullptr;
    std::unique_ptr<iTerminalUtilities> utilities_;
    u32 primitiveID_ = nKvRt100::kNoPrimitiveID;
    std::optional<nKvRoute210::tRouteSettings> filed_;
};

// One signal on its way to any number of terminals. All settings stay for the next compile.
class tRouteSpecifier final : public tRouteFiler {
  public:
    void setSource(const tName& source, nKvDiag100::tStatus2& status);
    void setDestination(const tName& destination, nKvDiag100::tStatus2& status);
    void setDestinations(const std::vector<tName>& destinations, nKvDiag100::tStatus2& status);
    void setSignalModifiers(u32 modifiers, nKvDiag100::tStatus2& status);
    // The attributes that an error names.
    void attachAttributeToPolarity(i32 attributeID, nKvDiag100::tStatus2& status);
    void attachAttributeToSource(i32 attributeID, nKvDiag100::tStatus2& status);
    void attachAttributeToDestination(i32 attributeID, nKvDiag100::tStatus2& status);
    // When this is off, a destination that is the source is dropped without an error.
    void setErrorOnIdenticalTerminals(u32 enabled, nKvDiag100::tStatus2& status);

    // Checks that the board has the paths, free or not. Empty destinations are dropped; with none left there
    // is no route and no error.
    void compile(nKvDiag100::tStatus2& status);
    u32 expectsControlOperations(nKvDiag100::tStatus2& status) const { return isFiled(status); }

  private:
    void addRoute(const tName& destination, iTerminalUtilities& utilities, nKvRoute210::tRouteSettings& block,
                  nKvDiag100::tStatus2& status) const;

    tName source_;
    std::vector<tName> destinations_;
    u32 modifiers_ = nKvRoute210::kSignalUnchanged;
    std::optional<i32> sourceAttribute_, destinationAttribute_, polarityAttribute_;
    bool refusesIdentical_ = true;
};

}  // namespace nKvRoute220

namespace nKvRoute230 {

// Keeps a terminal for the task, without a route.
class tTerminalOperationSpecifier final : public nKvRoute220::tRouteFiler {
  public:
    static constexpr u32 kKeepTerminal = 0;  // the only flavour

    void setWhatToDo(u32 flavour, nKvDiag100::tStatus2& status);
    void setTerminal(const nKvRoute220::tName& terminal, nKvDiag100::tStatus2& status);
    void compile(nKvDiag100::tStatus2& status);
    u32 expectsCommitControlOperation(nKvDiag100::tStatus2& status) const { return isFiled(status); }
    u32 expectsUncommitControlOperation(nKvDiag100::tStatus2& status) const { return isFiled(status); }

  private:
    nKvRoute220::tName terminal_;
};

}  // namespace nKvRoute230
