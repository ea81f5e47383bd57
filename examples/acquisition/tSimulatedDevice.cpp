#include "acquisition/tSimulatedDevice.h"

#include <atomic>

#include "kelm/kelm.h"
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

// As the machine's device detection does it: under the first name that is free, which is answered.
std::string fileInStore(const nSylRLP100::tBoardDescriptor& descriptor, const nKvBroker100::tGUID& guid,
                        tStatus2& status) {
    const nSylRLP100::tAOCapabilityRecord* const outputs = descriptor.aoRecord;
    for (u32 number = 1; status.code >= 0; ++number) {
        const std::string name = "Dev" + std::to_string(number);
        tStatus2 attempt;
        nKelm100::addDevice(
            {.hostName = u"",
             .guid = guid,
             .name = {name.begin(), name.end()},
             .productID = descriptor.productID,
             .aiMemoryBytes = descriptor.aiRecord->fifo->sizeInBytes,
             .aoMemoryBytes = outputs != nullptr ? outputs->fifoSize * outputs->sampleSizeInBytes : 0},
            attempt);
        if (attempt.code >= 0)
            return name;
        if (attempt.code != kStatusInconsistent)
            status.mergeStatus(attempt);
    }
    return {};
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
      name_(fileInStore(descriptor, guid_, status)),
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
                                          .initializerClassName = "nSylR100::tTarselSylvarDriverInitializer",
                                          .clientClassName = "nSylR100::tTarselSylvarDriverClient"},
                                         status);
}

tSimulatedDevice::~tSimulatedDevice() {
    remove();
    tStatus2 dropped;
    nKelm100::removeDevice(guid_, dropped);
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
