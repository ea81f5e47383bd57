#pragma once

#include "kvrtp/identifiers.h"
#include "kvvarop/dio/digitalInterfaces.h"

namespace nSylR100 {

// PFI lines are terminals of routes too, so this takes them from the device's routing, all or none.
class tTarselPFIDigReserver final : public nSylP100::iDigReserver {
  public:
    // Line n is the terminal first + n.
    struct tLineTable {
        u32 first = 0, count = 16;
    };

    tTarselPFIDigReserver(const nKvBroker100::tGUID& device, tLineTable table)
        : device_(device), table_(table) {}

    void reserve(u32 lines, nKvDiag100::tStatus2& status) override;
    void release(u32 lines, nKvDiag100::tStatus2& status) override;

  private:
    const nKvRt100::tGUIDIdentifier device_;
    const tLineTable table_;
};

// Takes lines of port 0 from their pool, as a task does.
class tTarselFrontConnectorDigReserver final : public nSylP100::iDigReserver {
  public:
    explicit tTarselFrontConnectorDigReserver(const nKvBroker100::tGUID& device)
        : port_(device, nKvDigR100::kImmedDigPrimName, 0) {
        port_.setNextIdentifier(&lines_);
    }

    void reserve(u32 lines, nKvDiag100::tStatus2& status) override;
    void release(u32 lines, nKvDiag100::tStatus2& status) override;

  private:
    const nKvRt100::tGeneralIdentifier& identify(u32 lines);

    nKvRt100::tGeneralIdentifier port_;
    nKvDigR100::tCNDXMaskedIdentifier lines_;
};

}  // namespace nSylR100
