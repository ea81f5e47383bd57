/*
 * Puts an interface between the route experts and the routing library's route specifier. The class
 * of a parameter block decides which strategy the factory builds. An expert then initialises it
 * with the task, sets the default device and attaches attribute IDs. For each route it sets
 * destinations, source and modifiers before it compiles, and afterwards asks for control
 * operations or releases the route. Errors travel in the status that each call takes.
 */
#pragma once

#include "kvroute2p/taskRoutes.h"
#include "kvvarox/expertBasics.h"

// How route experts reach the routing library.
namespace nSylX100 {

using nKvRoute210::kSignalInverted;
using nKvRoute210::kSignalUnchanged;
using nKvRoute220::iTerminalUtilities;

// Its class says which strategy is built.
class iRouteSpecifierStrategyParamBlock : public virtual nKvBroker100::tObject {};
// Empty on purpose: createRouteSpecifierStrategy looks only at the type. A further strategy needs
// a block class of its own and a case in that function.
class tRTGRouteSpecifierStrategyParamBlock final : public iRouteSpecifierStrategyParamBlock {};

// The operations of nKvRoute220::tRouteSpecifier.
class iRouteSpecifierStrategy : public virtual nKvBroker100::tObject {
  public:
    // The owner must also be an iPrimitiveSettingsManager, or the status becomes
    // kStatusWrongClass.
    virtual void initialize(nKvBroker100::tObject* owner, tStatus2& status) = 0;
    virtual void setDefaultDevice(const tGUID& device, tStatus2& status) = 0;
    virtual void setSource(const tName& source, tStatus2& status) = 0;
    // A route is given either this or the list below; the experts call one of them before each
    // compile.
    virtual void setDestination(const tName& destination, tStatus2& status) = 0;
    virtual void setDestinations(const std::vector<tName>& destinations, tStatus2& status) = 0;
    virtual void setSignalModifiers(u32 modifiers, tStatus2& status) = 0;
    // The attach calls take the ID of an attribute, not its value. The values reach the route
    // through the setters.
    virtual void attachAttributeToPolarity(i32 id, tStatus2& status) = 0;
    virtual void attachAttributeToSource(i32 id, tStatus2& status) = 0;
    virtual void attachAttributeToDestination(i32 id, tStatus2& status) = 0;
    virtual void setErrorOnIdenticalTerminals(u32 enabled, tStatus2& status) = 0;
    // Nonzero if the route has operations to add; the experts ask this before they fetch a commit
    // or uncommit operation.
    virtual u32 expectsControlOperations(tStatus2& status) = 0;
    // Works on what the setters have stored, so it comes after them.
    virtual void compile(tStatus2& status) = 0;
    virtual nKvRt100::tControlOperation getCommitControlOperation(tStatus2& status) = 0;
    virtual nKvRt100::tControlOperation getUncommitControlOperation(tStatus2& status) = 0;
    virtual void release(tStatus2& status) = 0;
};

// Null, with kStatusWrongClass, for an owner that is not the task's.
nKvRoute220::iPrimitiveSettingsManager* castToPrimitiveSettingsManagerOrFail(nKvBroker100::tObject* owner,
                                                                             tStatus2& status);
// Creates the terminal utilities of the task's host; null after an error.
std::unique_ptr<iTerminalUtilities> createTerminalUtilities(iTaskFacade* task, tStatus2& status);

// Forwards each call unchanged to the library's specifier; only initialize converts something,
// namely the owner.
class tRTGRouteSpecifierStrategy final : public iRouteSpecifierStrategy {
  public:
    // clang-format off
    void initialize(nKvBroker100::tObject* owner, tStatus2& s) override {
        // The cast is evaluated before the call and shares its status, so a wrong owner reaches
        // the library as a null manager together with the error.
        route_.initialize(castToPrimitiveSettingsManagerOrFail(owner, s), s);
    }
    void setDefaultDevice(const tGUID& device, tStatus2& s) override           { route_.setDefaultDevice(device, s); }
    void setSource(const tName& source, tStatus2& s) override                  { route_.setSource(source, s); }
    void setDestination(const tName& destination, tStatus2& s) override        { route_.setDestination(destination, s); }
    void setDestinations(const std::vector<tName>& all, tStatus2& s) override  { route_.setDestinations(all, s); }
    void setSignalModifiers(u32 modifiers, tStatus2& s) override               { route_.setSignalModifiers(modifiers, s); }
    void attachAttributeToPolarity(i32 id, tStatus2& s) override               { route_.attachAttributeToPolarity(id, s); }
    void attachAttributeToSource(i32 id, tStatus2& s) override                 { route_.attachAttributeToSource(id, s); }
    void attachAttributeToDestination(i32 id, tStatus2& s) override            { route_.attachAttributeToDestination(id, s); }
    void setErrorOnIdenticalTerminals(u32 enabled, tStatus2& s) override       { route_.setErrorOnIdenticalTerminals(enabled, s); }
    u32 expectsControlOperations(tStatus2& s) override                         { return route_.expectsControlOperations(s); }
    void compile(tStatus2& s) override                                         { route_.compile(s); }
    nKvRt100::tControlOperation getCommitControlOperation(tStatus2& s) override   { return route_.getCommitControlOperation(s); }
    nKvRt100::tControlOperation getUncommitControlOperation(tStatus2& s) override { return route_.getUncommitControlOperation(s); }
    void release(tStatus2& s) override                                         { route_.release(s); }
    // clang-format on

  private:
    // Held by value, so the specifier lives exactly as long as the strategy.
    nKvRoute220::tRouteSpecifier route_;
};

// Null after an error; kStatusWrongClass for a block of an unknown class.
std::unique_ptr<iRouteSpecifierStrategy> createRouteSpecifierStrategy(
    const iRouteSpecifierStrategyParamBlock& parameters, tStatus2& status);

}  // namespace nSylX100
