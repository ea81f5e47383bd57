/*
 * Makes a simulated board appear as a device with a running driver, and feeds its inputs with
 * numbers that tell channel and scan. Construction files a name in the store, creates the board,
 * sets its inputs and calls insert, which enters the device tree and then has the driver started.
 * remove goes the other way but leaves the store entry, so that insert can bring the same device
 * back; the destructor clears that too.
 */
#include "acquisition/tSimulatedDevice.h"

#include <atomic>
#include <limits>
#include <stdexcept>

#include "acquisition/boardLimits.h"
#include "kelm/kelm.h"
#include "kvhostp/deviceRecord.h"
#include "kvhostp/win32.h"
#include "kvrtp/drivers.h"
#include "kvvarorlp/boards/productIDs.h"
#include "package/moduleImage.h"

namespace nAcquisition {

namespace {

// The order of the table counts: getSimulatedBoards keeps it, and findSimulatedBoard answers the
// first name that matches.
struct tSimulation {
    u32 productID;
    nSimulation::tModel model;
};
using namespace nSylRLP100::nProductID;
using enum nSimulation::tModel;
// clang-format off
constexpr tSimulation kSimulations[]{
    {kPXIe_R754, kR754}, {kPCI_R784, kR784},
    {kPCI_R740,  kR740}, {kPCI_R741, kR741},
    {kPCI_R745,  kR745}, {kPXI_R745, kR745},
    {kPCI_R750,  kR750}, {kPXI_R750, kR750},
    {kPCI_R752,  kR752}, {kPXI_R752, kR752},
    {kPCI_R753,  kR753}, {kPXI_R753, kR753},
    {kPCI_R762,  kR762}, {kPXI_R762, kR762},
    {kPCI_R763,  kR763}, {kPXI_R763, kR763},
    {kPCI_R773,  kR773}, {kPXI_R773, kR773},
};
// clang-format on

// What differs between the generations.
struct tGeneration {
    const char *driver, *initializer, *client;
    // A factor: with 1.01, a range named 10 V reaches 10.1 V.
    f64 overrange;  // how far a range reaches beyond its name
};
constexpr tGeneration kOlderGeneration{"nSylR100::tDriver", "nSylR100::tDriverInitializer",
                                       "nSylR100::tDriverClient", 1.0};
constexpr tGeneration kNewerGeneration{"nSylR100::tTarselSylvarDriver",
                                       "nSylR100::tTarselSylvarDriverInitializer",
                                       "nSylR100::tTarselSylvarDriverClient", 1.01};

const tGeneration& getGeneration(const nSylRLP100::tBoardDescriptor& descriptor) {
    return descriptor.generationTag == nSylRLP100::tGenerationTag::kQRT ? kOlderGeneration : kNewerGeneration;
}

u32 countUnusedBits(const nSylRLP100::tBoardDescriptor& descriptor) {
    return std::numeric_limits<u16>::digits - descriptor.aiRecord->converter->parameters->resolution;
}

// What the inputs count, in the upper bits of a sample.
i16 getLeftJustified(u32 unusedBits, u32 channel, u64 scan) {
    // With 14 bits, 2 are unused: channel 1 and scan 5 give 10005 << 2 = 40020, which the cast
    // turns into -25516. Bits beyond the sixteenth fall away, so the count goes round after 16384
    // scans.
    return static_cast<i16>(tSimulatedDevice::getExpectedSample(channel, scan) << unusedBits);
}

constexpr u32 kNoParent = nKvHostSim::tDeviceRecord().parentID;

u32 makeDeviceID() {
    static std::atomic<u32> last = 0;
    return ++last;
}

// As the machine's device detection does it: under the first name that is free, which is answered.
std::string fileInStore(const nSylRLP100::tBoardDescriptor& descriptor, const std::string& host,
                        const nKvBroker100::tGUID& guid, tStatus2& status) {
    const nSylRLP100::tAOCapabilityRecord* const outputs = descriptor.aoRecord;
    // Each name is tried with a status of its own. kStatusInconsistent is taken to mean that the
    // name is in use and leads to the next number; another error is merged, which ends the loop
    // with an empty name. A status that has failed before files nothing.
    for (u32 number = 1; status.code >= 0; ++number) {
        const std::string name = "Dev" + std::to_string(number);
        tStatus2 attempt;
        nKelm100::addDevice(
            {.hostName = {host.begin(), host.end()},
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
    // Looked up at the first call and kept from then on. When the lookup throws, the next call
    // tries again.
    static const auto boards = [] {
        std::array<const nSylRLP100::tBoardDescriptor*, std::size(kSimulations)> found;
        tStatus2 status;
        std::ranges::transform(kSimulations, found.begin(), [&](const tSimulation& simulation) {
            return nSylRLP100::findBoardDescriptor(simulation.productID, status);
        });
        if (status.code < 0)
            throw std::logic_error("a simulated board has no descriptor");
        return found;
    }();
    return boards;
}

const nSylRLP100::tBoardDescriptor& findSimulatedBoard(std::string_view model) {
    for (const nSylRLP100::tBoardDescriptor* board : getSimulatedBoards())
        if (board->name.find(model) != std::string_view::npos)
            return *board;
    throw std::invalid_argument("no simulation of " + std::string(model));
}

// Wants a descriptor whose product ID is in kSimulations, as those from getSimulatedBoards and
// findSimulatedBoard are.
std::unique_ptr<nSimulation::tBoard> createSimulatedBoard(const nSylRLP100::tBoardDescriptor& descriptor) {
    const auto* simulation = std::ranges::find(kSimulations, descriptor.productID, &tSimulation::productID);
    return nSimulation::tBoard::create(simulation->model, descriptor.productID);
}

// Members are initialized in the order of the class, and it matters: guid_ is built from id_, and
// name_ needs host_ and guid_. The images are written before insert starts a driver that may load
// them.
tSimulatedDevice::tSimulatedDevice(const nSylRLP100::tBoardDescriptor& descriptor, tStatus2& status,
                                   const tSimulatedDevice* parent)
    : descriptor_(descriptor),
      images_(tImageFolder::provide(descriptor)),
      host_(nKvHostSim::tHostScope::getCurrentHost()),
      id_(makeDeviceID()),
      parentID_(parent != nullptr ? parent->id_ : kNoParent),
      guid_(std::array<u32, 4>{descriptor.productID, 0, 0, id_}),
      name_(fileInStore(descriptor, host_, guid_, status)),
      board_(createSimulatedBoard(descriptor)) {
    restartInputs();
    insert(status);
}

void tSimulatedDevice::insert(tStatus2& status) {
    // Set first, so that remove also clears up after an insertion that failed halfway.
    isPresent_ = true;
    board_->coldStart();
    nKvHostSim::addDevice({.id = id_,
                           .productID = descriptor_.productID,
                           .parentID = parentID_,
                           .deviceClass = tDeviceClassFilter(parentID_ != kNoParent ? "dxev" : ""),
                           .guid = std::bit_cast<tHostGUID>(guid_),
                           .board = board_.get(),
                           .dmaChannels = descriptor_.busRecord->dmaChannelCount},
                          &status.code);
    nKvHostSim::startDevice(id_, &status.code);
    const tGeneration& generation = getGeneration(descriptor_);
    // Comes last, since the driver works on the device that has just been started under the same
    // ID.
    nKvRt120::tDriverBroker::startDevice({.guid = guid_,
                                          .deviceID = id_,
                                          .hostName = host_,
                                          .driverClassName = generation.driver,
                                          .initializerClassName = generation.initializer,
                                          .clientClassName = generation.client},
                                         status);
}

tSimulatedDevice::~tSimulatedDevice() {
    remove();
    tStatus2 dropped;
    nKelm100::removeDevice(guid_, dropped);
}

u32 tSimulatedDevice::remove() {
    // The exchange lets one call do the work; a second one, such as the destructor's after an
    // explicit remove, gets 0.
    if (!isPresent_.exchange(false))
        return 0;
    tStatus2 dropped;
    nKvRt120::tDriverBroker::stopDevice(guid_, dropped);
    return nKvHostSim::removeDevice(id_);
}

i16 tSimulatedDevice::getExpectedSample(const nSylRLP100::tBoardDescriptor& descriptor, u32 channel,
                                        u64 scan) {
    const u32 unusedBits = countUnusedBits(descriptor);
    const i16 sample = getLeftJustified(unusedBits, channel, scan);
    // The shift back keeps the sign: with 14 bits, -25516 becomes -6379.
    return descriptor.aiRecord->fifo->isLeftJustified ? sample : static_cast<i16>(sample >> unusedBits);
}

void tSimulatedDevice::restartInputs() {
    restartInputs(getLimits(descriptor_).usualRange);
}

void tSimulatedDevice::restartInputs(const nSylRLP100::tScaledRange& range) {
    // The inputs count in left-justified codes whatever the resolution, so full scale is 32768: on
    // a 10 V range without overrange, code 16384 is 5 V.
    const f64 voltsPerCode =
        range.maximum.toDouble() * getGeneration(descriptor_).overrange / -std::numeric_limits<i16>::min();
    const u32 unusedBits = countUnusedBits(descriptor_);
    scans_ = 0;
    for (u32 channel = 0; channel < descriptor_.aiRecord->channelCount; ++channel) {
        // Each channel's function has its own scan number and moves it on with every call, so the
        // value depends on how often the channel was converted. Channel 0 alone tells the count of
        // scans. The functions reach scans_ through this; it is declared before board_ and so
        // outlives the board that holds them.
        board_->setInput(channel, [=, this, scan = u64{0}](u64) mutable {
            if (channel == 0)
                scans_ = scan + 1;
            return voltsPerCode * getLeftJustified(unusedBits, channel, scan++);
        });
    }
}

}  // namespace nAcquisition
