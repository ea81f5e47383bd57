#pragma once

#include "kvdigxp/tDigDeviceExpert.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/expertBasics.h"

// What the boards' records add to the library's experts for static lines.
namespace nSylX100 {

using nKvDigX100::tDigChannelExpert;
using nKvDigX100::tDigDeviceCapabilities;
using nKvDigX100::tLineTree;
using nKvDigX100::tSubdeviceNode;

// Casts a part of an expert to its derived class. Null comes with kStatusWrongClass.
template <class Derived, class Part>
Derived* castPart(Part& part, tStatus2& status) {
    Derived* const derived = castTo<Derived>(&part);
    if (derived == nullptr)
        raise(status, kStatusWrongClass);
    return derived;
}

class tVaroDigDeviceCapabilities : public tDigDeviceCapabilities {
  public:
    void initialize(IkelmObjectEZPtr device, tStatus2& status) override;

    // Before a successful initialize these give kStatusObjectMissing.
    const nSylRLP100::tBoardDescriptor* getBoardDescriptor(tStatus2& status) const;
    std::string getPortSupervisorName(u32 port, tStatus2& status) const;
    // Null without an error for a line that has no record.
    const nSylRLP100::tPhysicalChannelEntry* findPhysicalChannelRecord(u32 port, u32 line,
                                                                       tStatus2& status) const;

  protected:
    const nSylRLP100::tDigitalPort* findPort(u32 port, tStatus2& status) const;  // null comes with an error

  private:
    const nSylRLP100::tBoardDescriptor* board_ = nullptr;
};

// Has each port run under the supervisor that its record names.
class tVaroDigSettingsBuilder : public nKvDigX100::tImmedDigSettingsBuilder {
  protected:
    std::string _populateIDAndAdditionalSettings(nKvDigR110::tImmedDigSettings& settings,
                                                 const tSubdeviceNode& subdevice, const tGUID& device,
                                                 std::string_view resourceName, tStatus2& status) override;
};

class tVaroDigDeviceExpert : public nKvDigX100::tDigDeviceExpert {
  public:
    void compile(tStatus2& status) override;

  protected:
    std::unique_ptr<tDigDeviceCapabilities> _createDeviceCapabilities(tStatus2& status) override;
    std::unique_ptr<nKvDigX100::tImmedDigSettingsBuilder> _createImmedSettingsBuilder(
        tStatus2& status) override;
    void _verifyLines(
        tStatus2& status) override;  // kStatusLineCannotDrive for an output on a line that cannot drive
};

// A channel of lines that always drive.
class tNonTristatingDigChannelExpert : public tDigChannelExpert {
  protected:
    void _setTristateDefaultAndRange(tAttribute<u32>& tristate, tStatus2& status) override;
};

class tNonTristatingDigDeviceExpert : public tVaroDigDeviceExpert {
  protected:
    std::unique_ptr<tDigChannelExpert> _createChannelExpert(tStatus2& status) override;
};

}  // namespace nSylX100
