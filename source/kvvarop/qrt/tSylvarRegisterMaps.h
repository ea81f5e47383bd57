#pragma once

#include "kvbrokerp/broker.h"
#include "kvvarop/qrt/tCDIOQRTDispatcher.h"
#include "kvvarop/qrt/tPellumQRTDispatcher.h"
#include "kvvarop/tDeviceWindows.h"
#include "kvvarorlp/registers/tCDIO.h"
#include "kvvarorlp/registers/tMemMappedHSAO.h"
#include "kvvarorlp/registers/tQRT_Sylvar.h"

namespace nSylP100 {

// The older boards' routing registers name a DMA channel by its bit; a channel beyond them is none.
constexpr u32 getDMAChannelBit(u32 channel) {
    return channel < nSylRLP100::nQRT::kAIDMAChannel.width ? 1u << channel : 0;
}

// The way to the hardware of an older board: its windows, register maps and interrupts; each uses only those
// above it. The device object builds it first and deletes it last. After a failed bring-up it is of no use.
struct tSylvarRegisterMaps {
    tSylvarRegisterMaps(iDevice& node, const nSylRLP100::tBoardDescriptor& descriptor,
                        const nKvBroker100::tGUID& deviceGUID, nKvDiag100::tStatus2& status);
    ~tSylvarRegisterMaps();

    // Leads the requests of the analog input or output to a DMA channel. The two share a register, and a
    // loss of samples ends DMA at interrupt level: so this is an atomic sequence and takes no lock.
    void routeDMA(nSylRLP100::nQRT::tBoardField field, u32 channel, nKvDiag100::tStatus2& status) const;

    const nKvBroker100::tGUID deviceGUID;
    tDeviceWindows windows;
    std::unique_ptr<nKvQrt200::tMemMappedQRT> chip;
    std::unique_ptr<nSylRLP100::tQRT_Sylvar> board;
    // Null where the board has no such block.
    std::unique_ptr<nSylRLP100::tCDIO> cdio;
    std::unique_ptr<nSylRLP100::tMemMappedHSAO> highSpeedAO;
    std::unique_ptr<nSylRLP100::tPellumInput> fpgaInput;
    std::unique_ptr<nSylRLP100::tPellumOutput> fpgaOutput;

    std::unique_ptr<nKvQrt200::tInterruptDispatcher> chipDispatcher;
    std::unique_ptr<tCDIOQRTDispatcher> cdioDispatcher;    // null without correlated digital I/O
    std::unique_ptr<tPellumQRTDispatcher> fpgaDispatcher;  // null without the FPGA's FIFOs

  private:
    void createFPGAMaps(u32 deviceID, const nSylRLP100::tBoardDescriptor& descriptor,
                        nKvDiag100::tStatus2& status);
};

}  // namespace nSylP100
