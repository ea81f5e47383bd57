#pragma once

#include "kvrtp/identifiers.h"

namespace nSylR100 {

// A device as a whole: equal to every identifier of its GUID, whatever name and number that one carries.
class tVaro_GUIDIdentifier : public nKvRt100::iResourceIdentifier {
  public:
    tVaro_GUIDIdentifier() = default;
    explicit tVaro_GUIDIdentifier(const nKvBroker100::tGUID& guid) : guid_(guid) {}

    u32 getHashCode() const override { return guid_.getHashCode(); }
    u32 equalTo(const nKvRt100::iResourceIdentifier& other) const override;
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override;
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override;
    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override;

  private:
    nKvBroker100::tGUID guid_;
};

}  // namespace nSylR100
