#pragma once

#include <atomic>
#include <span>

#include "kvhostp/iSync.h"
#include "kvroute2p/routing.h"
#include "kvroute2p/topography.h"
#include "kvvaror/topographies/topographyRecords.h"

namespace nSylR100 {

// A packed table that is expanded while anybody uses it. `Data` is the topography or the first of its nodes.
template <class Data>
class tSharedExpansion {
  public:
    tSharedExpansion() = default;
    ~tSharedExpansion();

    const Data* get() const { return data_; }
    void addReference(nTopographies::tKind kind, nKvDiag100::tStatus2& status);
    void releaseReference(nKvDiag100::tStatus2& status);

  private:
    void expand(nTopographies::tKind kind, nKvDiag100::tStatus2& status);
    void cleanUp(nKvDiag100::tStatus2& status);

    i32 lockCode_ = 0;
    const tSyncPointer lock_{syncOpen({.kind = kSyncLock}, &lockCode_)};
    std::atomic<const Data*> data_ = nullptr;
    nKvRoute230::tDecompression* handle_ = nullptr;
    u64 useCount_ = 0;
};

// Module-wide: what the boards of each topography share.
struct tSharedTopographies {
    template <class Data>
    using tByKind = std::array<tSharedExpansion<Data>, nTopographies::kKindCount>;

    tByKind<nKvRoute210::tTopographyInformation> topographies;
    tByKind<nKvRoute210::tComponentConfigurationNode> components;
};

// Makes a board known to the routing library. `routables` holds one for each group of the topography, null
// where settings are to go nowhere; terminal sets that it does not know are ignored. Null after an error.
nKvRoute210::tRoutingDeviceNode* addRoutingDevice(nTopographies::tKind kind, iDevice& device,
                                                  const nKvBroker100::tGUID& guid,
                                                  std::span<nKvRoute210::iRoutableResource* const> routables,
                                                  std::span<const std::string_view> terminalSets,
                                                  nKvDiag100::tStatus2& status);
void removeRoutingDevice(nTopographies::tKind kind, const nKvBroker100::tGUID& guid,
                         nKvDiag100::tStatus2& status);

// What the routing library creates by the name in a device's node. It has no state of its own.
class tBaseTopography : public virtual nKvRoute230::iReferenceCountingTopography {
  public:
    const nKvRoute210::tTopographyInformation* getTopography() const override;
    void addReference(nKvDiag100::tStatus2& status) override;
    void releaseReference(nKvDiag100::tStatus2& status) override;
    void writeExternal(nKvBroker100::iObjectWriter&, i32*) const override {}
    void readExternal(nKvBroker100::iObjectReader&, i32*) override {}

  protected:
    explicit tBaseTopography(nTopographies::tKind kind) : kind_(kind) {}

  private:
    nTopographies::tKind kind_;
};

template <nTopographies::tKind kKind>
class tTopography final : public tBaseTopography {
  public:
    tTopography() : tBaseTopography(kKind) {}
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override {
        return nKvBroker100::copyObject(*this, code);
    }
};

}  // namespace nSylR100

// clang-format off
namespace nPCISylvar            { using tTopography = nSylR100::tTopography<nSylR100::nTopographies::kPCI>; }
namespace nPXISylvar            { using tTopography = nSylR100::tTopography<nSylR100::nTopographies::kPXI>; }
namespace nTarselSylvarPCI37Pin { using tTopography = nSylR100::tTopography<nSylR100::nTopographies::kPCI37Pin>; }
namespace nTarselSylvarPXI37Pin { using tTopography = nSylR100::tTopography<nSylR100::nTopographies::kPXI37Pin>; }
namespace nPCIeTarselSylvar     { using tTopography = nSylR100::tTopography<nSylR100::nTopographies::kPCIe>; }
namespace nPXIeTarselSylvar     { using tTopography = nSylR100::tTopography<nSylR100::nTopographies::kPXIe>; }
// clang-format on
