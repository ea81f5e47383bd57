#pragma once

#include "kvqrtrp/dioPrimitives.h"
#include "kvvarop/devices/tSylvarDevice.h"
#include "kvvaror/driver/fpgaImages.h"
#include "kvvaror/driver/tBaseDriver.h"
#include "kvvaror/pools/tDriverLoadFailureResourcePool.h"

namespace nSylR100 {

// The driver of an older board. It builds nothing by itself: its initialiser first has it load the FPGAs,
// then create the resources. When that fails, every reservation of the device is told why.
class tDriver final : public tBaseDriver {
  public:
    tDriver() = default;
    ~tDriver() override;

    void initialize(const nKvBroker100::tGUID& deviceGUID, u32 deviceID,
                    nKvDiag100::tStatus2& status) override;

    // The board's objects. Each uses only those before it.
    struct tBoard {
        std::unique_ptr<nSylP100::tSylvarDevice> device;
        std::unique_ptr<nKvRoute210::iRoutableResource> chipRoutable, aiRoutable, aoRoutable, cdioRoutable;
        nKvQrtR100::tDIOPrimitives lines;
    };

  private:
    std::span<const tControl> getOwnControls() const override;
    void createBoard(nKvDiag100::tStatus2& status) override;
    void registerRoutables(nKvDiag100::tStatus2& status) override;
    void destroyBoard() override;
    bool canRelease() const override { return poolRoot_ != nullptr; }

    // Controls
    void rebuild(nKvDiag100::tStatus2& status);
    void suspendRouting(const tCall& call, nKvDiag100::tStatus2& status);
    void resumeRouting(const tCall& call, nKvDiag100::tStatus2& status);
    void buildUnlessInUse(nKvDiag100::tStatus2& status);
    void tearDownUnlessInUse(nKvDiag100::tStatus2& status);
    void noteLoadFailure(const tCall& call, nKvDiag100::tStatus2& status);
    void download(const tCall& call, nKvDiag100::tStatus2& status);

    void checkDevice(nKvDiag100::tStatus2& status) const;
    void checkImages(nKvDiag100::tStatus2& status) const;
    bool isRegistered() const { return board_ != nullptr && loadFailure_ == nullptr; }
    void downloadFirst(std::span<const u8> image, nKvDiag100::tStatus2& status);
    void downloadSecond(const nSylRLP100::tFPGAWindow* window, std::span<const u8> image,
                        nKvDiag100::tStatus2& status);

    const nSylRLP100::tBoardDescriptor* descriptor_ = nullptr;  // null until initialize has found it
    tMemorySizes memory_;
    // Output, input: whether the last image for the FPGA is the one that only finds its memory.
    std::array<bool, 2> isMeasuring_{};
    bool wasCreatedBefore_ = false;  // only the first start puts the outputs at 0 V
    std::unique_ptr<tBoard> board_;
    std::unique_ptr<tDriverLoadFailureResourcePool> loadFailure_;
};

}  // namespace nSylR100
