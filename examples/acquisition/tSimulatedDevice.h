#pragma once

#include <atomic>

#include "acquisition/tImageFolder.h"
#include "kvbrokerp/broker.h"
#include "kvdiagp/status.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "simulation/tBoard.h"

namespace nAcquisition {

using nKvDiag100::tStatus2;

// The driver module, where the framework has loaded it. One at a time; it outlives its devices.
class tLoadedModule {
  public:
    tLoadedModule();
    ~tLoadedModule();
    tLoadedModule(const tLoadedModule&) = delete;
    tLoadedModule& operator=(const tLoadedModule&) = delete;

  private:
    void* const module_;
};

// The boards that there are simulations of: the usual one first, the newer ones before the older.
std::span<const nSylRLP100::tBoardDescriptor* const> getSimulatedBoards();
// The first with this in its name: "R754", "PXI-R745". Throws when there is none.
const nSylRLP100::tBoardDescriptor& findSimulatedBoard(std::string_view model);
// A board alone, which no machine has yet.
std::unique_ptr<nSimulation::tBoard> createSimulatedBoard(const nSylRLP100::tBoardDescriptor& descriptor);

// A simulated board in the device tree, with the driver that the framework starts for it. Its inputs count
// the scans: whatever is lost, doubled or swapped on the way shows in the samples.
class tSimulatedDevice {
  public:
    // On the current host; with a parent, as a device behind that board.
    tSimulatedDevice(const nSylRLP100::tBoardDescriptor& descriptor, tStatus2& status,
                     const tSimulatedDevice* parent = nullptr);
    ~tSimulatedDevice();

    // Ends every task on the device, its driver and the device. Answers how many things nobody gave back.
    u32 remove();
    // The same board again, after it has been removed. An older one has forgotten its FPGA images.
    void insert(tStatus2& status);

    // The next scan is number 0 again. The inputs count in codes of this range, whichever they are read in.
    void restartInputs(const nSylRLP100::tScaledRange& range);
    void restartInputs();                        // the board's usual range
    u64 getScanCount() const { return scans_; }  // how many the inputs have counted
    // Of a converter with 16 bits; one with fewer goes round sooner.
    static i16 getExpectedSample(u32 channel, u64 scan) { return static_cast<i16>(10'000 * channel + scan); }
    static i16 getExpectedSample(const nSylRLP100::tBoardDescriptor& descriptor, u32 channel, u64 scan);

    const nSylRLP100::tBoardDescriptor& getDescriptor() const { return descriptor_; }
    const nKvBroker100::tGUID& getGUID() const { return guid_; }
    u32 getID() const { return id_; }  // in the device tree
    // "Dev1"; the store keeps it while the board is away.
    const std::string& getName() const { return name_; }
    nSimulation::tBoard& getBoard() { return *board_; }

  private:
    const nSylRLP100::tBoardDescriptor& descriptor_;
    const std::shared_ptr<tImageFolder> images_;
    const std::string host_;
    const u32 id_, parentID_;
    const nKvBroker100::tGUID guid_;
    const std::string name_;
    std::atomic<u64> scans_ = 0;
    const std::unique_ptr<nSimulation::tBoard> board_;
    std::atomic<bool> isPresent_ = false;
};

}  // namespace nAcquisition
