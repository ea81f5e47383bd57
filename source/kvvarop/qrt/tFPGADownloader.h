#pragma once

#include <memory>
#include <span>

#include "kvhostp/iDMAChannel.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarorlp/registers/tQRT_Sylvar.h"
#include "kvvarorlp/registers/tVELT.h"

namespace nSylP100 {

// Loads an FPGA of an older board: a DMA channel streams the image, between three steps that depend on how
// the FPGA is wired. The board has no primitives meanwhile, so nobody else touches its registers.
class tFPGADownloader {
  public:
    virtual ~tFPGADownloader();
    tFPGADownloader(const tFPGADownloader&) = delete;
    tFPGADownloader& operator=(const tFPGADownloader&) = delete;

    void download(std::span<const u8> image, nKvDiag100::tStatus2& status);

  protected:
    tFPGADownloader(iDevice& node, const nSylRLP100::tFPGAImage& parameters, nKvDiag100::tStatus2& status);

    virtual void prepare(iDMAChannel& channel, nKvDiag100::tStatus2& status) = 0;
    virtual void finish(nKvDiag100::tStatus2& status) = 0;
    virtual void restore(nKvDiag100::tStatus2& status) = 0;  // after every prepare, however it went

    const nSylRLP100::tFPGAImage& parameters_;
    iBus* bus_ = nullptr;
    nSylRLP100::tMemMappedAddressSpace localWindow_;  // the registers of the DMA chip
    nSylRLP100::tMemMappedAddressSpace boardWindow_;  // the board behind the DMA chip

  private:
    void configure(iDMAChannel& channel, nKvDiag100::tStatus2& status) const;
    void stream(iDMAChannel& channel, u32 bytes, nKvDiag100::tStatus2& status) const;

    iDevice& node_;
};

// The first FPGA, which holds the board's registers: the DMA chip drives its configuration pins.
class tSylvarFPGADownloader final : public tFPGADownloader {
  public:
    tSylvarFPGADownloader(iDevice& node, const nSylRLP100::tFPGAImage& parameters,
                          nKvDiag100::tStatus2& status)
        : tFPGADownloader(node, parameters, status), local_(bus_, localWindow_.handle, &status) {}

  private:
    void prepare(iDMAChannel& channel, nKvDiag100::tStatus2& status) override;
    void finish(nKvDiag100::tStatus2& status) override;
    void restore(nKvDiag100::tStatus2& status) override;
    bool awaitPin(u16 pin, nKvDiag100::tStatus2& status) const;

    nSylRLP100::tVELTLocal local_;
    u32 usualPinMode_ = 0;
};

// The second FPGA, which holds a FIFO: board registers drive its configuration.
class tSylvarPellumDownloader final : public tFPGADownloader {
  public:
    tSylvarPellumDownloader(iDevice& node, const nSylRLP100::tFPGAImage& parameters, u32 programMode,
                            nKvDiag100::tStatus2& status);

  private:
    void prepare(iDMAChannel& channel, nKvDiag100::tStatus2& status) override;
    void finish(nKvDiag100::tStatus2& status) override;
    void restore(nKvDiag100::tStatus2& status) override;
    void driveProgram(bool on, nKvDiag100::tStatus2& status);

    nSylRLP100::tQRT_Sylvar board_;
    const u32 programMode_;
};

// The bytes of memory behind a FIFO of the second FPGA: as its memory-detect image has measured them, or as a
// board without such an image reports them. kStatusBoardMemoryFault for a size that no memory has.
u32 detectFPGAMemory(u32 deviceID, const nSylRLP100::tFPGAWindow& window, nKvDiag100::tStatus2& status);
u32 awaitReportedMemory(u32 deviceID, nKvDiag100::tStatus2& status);

}  // namespace nSylP100
