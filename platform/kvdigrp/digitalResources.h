#pragma once

#include "kvdigrp/digitalPrimitives.h"
#include "kvrtp/tPool.h"

// Lines are reserved one by one: a masked identifier behind the port's says which.
namespace nKvDigR100 {

class tCNDXMaskedIdentifier : public nKvRt100::tMaskedIdentifier {
  public:
    static constexpr u32 kFrontConnector = 1;

    tCNDXMaskedIdentifier() = default;
    tCNDXMaskedIdentifier(u32 mask, u32 lineSet) : tMaskedIdentifier(mask), lineSet_(lineSet) {}

    u32 equalTo(const iResourceIdentifier& other) const override;
    std::unique_ptr<iCloneable> clone(i32* code) const override;
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override;
    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override;

  private:
    u32 lineSet_ = 0;
};

}  // namespace nKvDigR100

namespace nKvDigR110 {

// Each line has one holder. A request without lines is always granted. The error of a refused one carries the
// mask of the lines that are held.
class tDigMaskedReservationStrategy : public nKvRt100::iReservationStrategy {
  public:
    u32 reserve(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override;
    void release(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override;

    u32 heldLines = 0;
    u32 openHolders = 0;  // that asked for no line
};

class tImmedDigResource
    : public nKvRt100::tPool<nKvDigP100::iImmedDigPrim*,
                             nKvRt100::tVirtualReservationStrategy2<tDigMaskedReservationStrategy>> {
  public:
    tImmedDigResource(nKvDigP100::iImmedDigPrim* primitive, nKvDiag100::tStatus2&) : tPool(primitive) {}
};

// The lines of the link to a signal-conditioning chassis. The error of a refused request names the device.
class tCNDXImmedDigResource : public tImmedDigResource {
  public:
    tCNDXImmedDigResource(nKvDigP100::iImmedDigPrim* primitive, const nKvBroker100::tGUID& device,
                          nKvDiag100::tStatus2& status)
        : tImmedDigResource(primitive, status), device_(device) {}

    u32 reserve(nKvRt100::iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override;

  private:
    const nKvBroker100::tGUID device_;
};

}  // namespace nKvDigR110
