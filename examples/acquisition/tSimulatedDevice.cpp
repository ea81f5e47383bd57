#include "acquisition/tSimulatedDevice.h"

#include <atomic>

#include "kvhostp/deviceRecord.h"
#include "kvhostp/win32.h"
#include "kvrtp/drivers.h"
#include "kvvarorlp/boards/productIDs.h"
#include "package/moduleImage.h"

namespace nAcquisition {

namespace {

struct tSimulation {
    u32 productID;
    nSimulation::tModel model;
};
constexpr tSimulation kSimulations[]{
    {nSylRLP100::nProductID::kPXIe_R754, nSimulation::tModel::kR754},
    {nSylRLP100::nProductID::kPCI_R784, nSimulation::tModel::kR784},
};

std::unique_ptr<nSimulation::tBoard> createBoard(u32 productID) {
    const auto* simulation = std::ranges::find(kSimulations, productID, &tSimulation::productID);
    return nSimulation::tBoard::create(simulation->model, productID);
}

u32 makeDeviceID() {
    static std::atomic<u32> last = 0;
    return ++last;
}

}  // namespace

tLoadedModule::tLoadedModule() : module_(loadModule(getModuleImage())) {}

tLoadedModule::~tLoadedModule() {
    unloadModule(module_);
}

std::span<const nSylRLP100::tBoardDescriptor* const> getSimulatedBoards() {
    static const auto boards = [] {
        std::array<const nSylRLP100::tBoardDescriptor*, std::size(kSimulations)> found;
        tStatus2 status;
        std::ranges::transform(kSimulations, found.begin(), [&](const tSimulation& simulation) {
            return nSylRLP100::findBoardDescriptor(simulation.productID, status);
        });
        return found;
    }();
    return boards;
}

tSimulatedDevice::tSimulatedDevice(const nSylRLP100::tBoardDescriptor& descriptor, tStatus2& status)
    : descriptor_(descriptor),
      id_(makeDeviceID()),
      guid_(std::array<u32, 4>{descriptor.productID, 0, 0, id_}),
      board_(createBoard(descriptor.productID)) {
    restartInputs();
    insert(status);
}

void tSimulatedDevice::insert(tStatus2& status) {
    isPresent_ = true;
    nKvHostSim::addDevice({.id = id_, .productID = descriptor_.productID, .board = board_.get()},
                          &status.code);
    nKvHostSim::startDevice(id_, &status.code);
    nKvRt120::tDriverBroker::startDevice({.guid = guid_,
                                          .deviceID = id_,
                                          .hostName = "",
                                          .driverClassName = "nSylR100::tTarselSylvarDriver",
                                          .initializerClassName = "",
                                          .clientClassName = ""},
                                         status);
}

tSimulatedDevice::~tSimulatedDevice() {
    remove();
}

u32 tSimulatedDevice::remove() {
    if (!isPresent_.exchange(false))
        return 0;
    tStatus2 dropped;
    nKvRt120::tDriverBroker::stopDevice(guid_, dropped);
    return nKvHostSim::removeDevice(id_);
}

void tSimulatedDevice::restartInputs(const nSylRLP100::tScaledRange& range) {
    const f64 voltsPerCode =
        2 * range.maximum.toDouble() * 1.01 / 65536;  // a range reaches a little beyond its name
    scans_ = 0;
    for (u32 channel = 0; channel < descriptor_.aiRecord->channelCount; ++channel) {
        board_->setInput(channel, [=, this, scan = u64{0}](u64) mutable {
            if (channel == 0)
                scans_ = scan + 1;
            return voltsPerCode * getExpectedSample(channel, scan++);
        });
    }
}

}  // namespace nAcquisition
