#pragma once

#include <array>

#include "kvrtp/identifiers.h"
#include "kvvarop/tarsel/tarselModes.h"

namespace nSylR100 {

// Reserves the filters of single lines of a device. It follows a general identifier in a request.
class tTarselLineFilterIdentifier : public nKvRt100::iResourceIdentifier {
  public:
    static constexpr u32 kNotPartOfThis = 4;           // other values: a tLineFilter
    static constexpr u32 kPFILines = 16, kLines = 24;  // trigger lines follow the PFI lines

    tTarselLineFilterIdentifier();

    const nKvRt100::tGUIDIdentifier& getDeviceId() const { return deviceId_; }
    void setDeviceId(const nKvRt100::tGUIDIdentifier& device, nKvDiag100::tStatus2& status);
    void setFilter(u32 line, u32 lineGroup, u32 filter, nKvDiag100::tStatus2& status);
    const u32* filters(u32 lineGroup, nKvDiag100::tStatus2& status) const;  // null: no such group
    u32 getFilter(u32 line) const { return filters_[line]; }                // counted through both groups

    u32 getHashCode() const override;
    u32 equalTo(const iResourceIdentifier& other) const override;
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override;
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override;
    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override;

  private:
    nKvRt100::tGUIDIdentifier deviceId_;
    std::array<u32, kLines> filters_;
};

}  // namespace nSylR100
