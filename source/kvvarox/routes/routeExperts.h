#pragma once

#include "kvvarox/routes/routeSpecifierStrategy.h"
#include "kvvarox/tAttributeList.h"

// A route expert connects one signal of the board with terminals, and owns the attributes by which the user
// names them. The routing library chooses the path. Every route starts from the user's values; the coerced
// ones only tell the full names.
namespace nSylX100 {

// A route between terminals that its owner names. Until initialize has succeeded its operations give
// kStatusObjectMissing.
class tRouteExpert {
  public:
    tRouteExpert() = default;
    tRouteExpert(const tRouteExpert&) = delete;
    tRouteExpert& operator=(const tRouteExpert&) = delete;
    virtual ~tRouteExpert() = default;

    // Task and terminal utilities outlive the expert.
    void initialize(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device,
                    const iRouteSpecifierStrategyParamBlock* parameters, tStatus2& status);

    virtual iAttribute* queryAttribute(i32 id, tStatus2& status);
    virtual void exportAttributes(iObjectWriter& writer, tStatus2& status);
    void forgetCoercions(tStatus2& status);

    // Each replaces the route before it. Empty destinations get nothing.
    virtual void specifyRouteToList(const tName& source, const std::vector<tName>& destinations,
                                    u32 modifiers, tStatus2& status);
    virtual void specifyRoute(const tName& source, const tName& destination, u32 modifiers, tStatus2& status);
    virtual void releaseRoute(tStatus2& status);

    // They add nothing while there is no route.
    virtual void getCommitControlOperation(tControlAdder& adder, tStatus2& status);
    virtual void getUncommitControlOperation(tControlAdder& adder, tStatus2& status);

  protected:
    using tAttach = void (iRouteSpecifierStrategy::*)(i32 id, tStatus2& status);

    // After initialize: the attribute becomes the task's, is found and exported (the latest first), and is
    // named in the route's errors.
    void adopt(tAttributeBase& attribute, tAttach attach, tStatus2& status);
    bool isReady(tStatus2& status) const;
    bool isTerminal(const tName& name, const tName& terminal, tStatus2& status) const;
    tName expand(const tName& name, tStatus2& status) const;

  private:
    void compileRoute(const tName& source, u32 modifiers, tStatus2& status);

    iTaskFacade* owner_ = nullptr;
    iTerminalUtilities* terminals_ = nullptr;
    tGUID device_;
    std::unique_ptr<iRouteSpecifierStrategy> strategy_;
    tAttributeList attributes_;
};

// A route from a terminal that the user names.
class tInputRouteExpert : public tRouteExpert {
  public:
    // Whether "" and "OnboardClock" stand for the default source.
    enum tPlaceholders : bool { kNoPlaceholders = false, kWithPlaceholders = true };

    tInputRouteExpert(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device, i32 sourceID,
                      const iRouteSpecifierStrategyParamBlock* parameters, tPlaceholders placeholders,
                      tStatus2& status);

    tAttribute<tName>& getSource() { return source_; }
    bool isPlaceholderSource(const tStatus2& status) const;
    bool resolveSource(tStatus2& status) const;  // true: the source is the default one

    void specifyRouteFromSource(const tName& destination, u32 modifiers, tStatus2& status);
    // Routes from `source`, which the owner has found behind the user's source, and makes it the coerced
    // value.
    void specifyRouteFrom(const tName& source, const tName& destination, u32 modifiers, tStatus2& status);
    void expandSource(tStatus2& status);

  private:
    tAttribute<tName> source_;
    const tPlaceholders placeholders_;
};

// An input route with an attribute that can invert the signal: an edge or a level.
class tInvertableInputRouteExpert : public tInputRouteExpert {
  public:
    struct tPolarity {
        i32 attributeID;
        i32 invertingValue;
        bool invertsAll = false;  // inverts every route to one destination once more
    };

    tInvertableInputRouteExpert(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device,
                                i32 sourceID, const tPolarity& polarity,
                                const iRouteSpecifierStrategyParamBlock* parameters,
                                tPlaceholders placeholders, tStatus2& status);

    tAttribute<i32>& getPolarity() { return polarity_; }
    u32 getPolarityModifiers() const;

    void specifyRoute(const tName& source, const tName& destination, u32 modifiers,
                      tStatus2& status) override;
    void specifyRouteWithPolarity(const tName& destination, tStatus2& status);
    // Routes from `source`, which may be the board's own name for the coerced source. That only gets its full
    // name.
    void specifyRouteFromWithPolarity(const tName& source, const tName& destination, tStatus2& status);

  private:
    tAttribute<i32> polarity_;
    const tPolarity rule_;
};

class tEdgeInvertableInputRouteExpert final : public tInvertableInputRouteExpert {
  public:
    tEdgeInvertableInputRouteExpert(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device,
                                    i32 sourceID, i32 edgeID,
                                    const iRouteSpecifierStrategyParamBlock* parameters,
                                    tPlaceholders placeholders, tStatus2& status)
        : tInvertableInputRouteExpert(owner, terminals, device, sourceID, {edgeID, kFalling}, parameters,
                                      placeholders, status) {}
};
// Its polarity is {level attribute, kLow, fixed inversion}.
using tLevelInvertableInputRouteExpert = tInvertableInputRouteExpert;

// A route to a list of terminals that the user names.
class tOutputRouteExpert : public tRouteExpert, public virtual nKvBroker100::tObject {
  public:
    virtual void initialize(iTaskFacade* owner, iTerminalUtilities* terminals, const tGUID& device,
                            i32 destinationsID, const iRouteSpecifierStrategyParamBlock* parameters,
                            tStatus2& status);

    // `ownTerminal`, if not null, has the signal without a route: as a destination it is only kept for the
    // task.
    virtual void compileExport(const tName& source, u32 modifiers, const tName* ownTerminal,
                               tStatus2& status);
    void releaseRoute(tStatus2& status) override;

    void getCommitControlOperation(tControlAdder& adder, tStatus2& status) override;
    void getUncommitControlOperation(tControlAdder& adder, tStatus2& status) override;

  protected:
    void exportTo(const std::vector<tName>& destinations, const tName& source, u32 modifiers,
                  const tName* ownTerminal, tStatus2& status);

    tAttribute<std::vector<tName>> destinations_;

  private:
    nKvRoute230::tTerminalOperationSpecifier terminalOperation_;
};

}  // namespace nSylX100
