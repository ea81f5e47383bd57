/*
 * Sets up a simulated board together with its entry in the store, and starts and stops its driver
 * as the framework does. The constructor makes the board and the store entry, start adds the
 * device to the tree and starts the driver, and remove undoes just that second half, so a test can
 * restart while chip and store keep their contents. Errors gather in the inherited status until
 * takeCode fetches them. Other methods reach the EEPROM from three sides: directly on the chip,
 * through a manager or client, and in the stored calibration.
 */
#include "support/tEEPROMRig.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "kvdevcfgp/configuration.h"
#include "kvhostp/deviceRecord.h"
#include "kvvaror/configurationStore.h"
#include "kvvarorlp/boards/productIDs.h"

namespace nTest {

using nKvRt120::tDriverBroker;

namespace {

constexpr u32 kEEPROMRigID = 15;

}  // namespace

const nSylRLP100::tBoardDescriptor& findRigBoard(nSimulation::tModel model) {
    using namespace nSylRLP100::nProductID;
    using enum nSimulation::tModel;
    // Fixes one product for each model, so PCI or PXI is decided here. A new model needs a line,
    // or the search below ends in the exception.
    constexpr struct {
        nSimulation::tModel model;
        u32 productID;
    } kBoards[] = {{kR740, kPCI_R740}, {kR741, kPCI_R741}, {kR745, kPXI_R745}, {kR750, kPCI_R750},
                   {kR752, kPCI_R752}, {kR753, kPXI_R753}, {kR762, kPXI_R762}, {kR763, kPCI_R763},
                   {kR773, kPCI_R773}, {kR784, kPCI_R784}, {kR754, kPXIe_R754}};
    for (const auto& board : kBoards) {
        tStatus2 status;
        if (board.model == model)
            return *nSylRLP100::findBoardDescriptor(board.productID, status);
    }
    throw std::invalid_argument("findRigBoard lists no board of this model");
}

tEEPROMRig::tEEPROMRig(const tSetup& setup)
    : setup(setup),
      productID(findRigBoard(setup.model).productID),
      descriptor(findRigBoard(setup.model)),
      board(nSimulation::tBoard::create(setup.model, productID)),
      images_(nAcquisition::tImageFolder::provide(descriptor)) {
    // The store must know the device under this GUID before a driver starts, and it uses the same
    // mark for simulation as the device tree does in start.
    nKelm100::addDevice({.hostName = {setup.host.begin(), setup.host.end()},
                         .guid = kGUID,
                         .name = u"Dev1",
                         .productID = productID,
                         .simulated = setup.isMarkedSimulated},
                        status);
}

tEEPROMRig::~tEEPROMRig() {
    // The driver goes first, while the store still has its device.
    remove();
    nKelm100::removeDevice(kGUID, status);
    EXPECT_EQ(status.code, 0);
    // Fails the test if the driver touched a register that the simulated board does not know.
    EXPECT_TRUE(board->takeUnknownAccesses().empty());
}

i32 tEEPROMRig::start() {
    remove();
    // Set before the first step that can fail, so that a start that breaks off half way is still
    // cleaned up by remove.
    isPresent_ = true;
    nKvHostSim::addDevice({.id = kEEPROMRigID,
                           .productID = productID,
                           .kindTag = setup.isMarkedSimulated ? kTagSimulated : 0,
                           .board = setup.isMarkedSimulated ? nullptr : board.get(),
                           .dmaChannels = descriptor.busRecord->dmaChannelCount},
                          &status.code);
    nKvHostSim::startDevice(kEEPROMRigID, &status.code);
    // The generation decides the driver, and the names of its initialiser and client are formed
    // from it, as in "nSylR100::tDriverClient".
    const std::string driver = descriptor.generationTag == nSylRLP100::tGenerationTag::kQRT
                                   ? "nSylR100::tDriver"
                                   : "nSylR100::tTarselSylvarDriver";
    tDriverBroker::startDevice(
        {kGUID, kEEPROMRigID, setup.host, driver, driver + "Initializer", driver + "Client"}, status);
    return takeCode();
}

void tEEPROMRig::remove() {
    // Makes a second call harmless, which start and the destructor rely on, as they call this
    // without knowing whether a device is present.
    if (!std::exchange(isPresent_, false))
        return;
    tDriverBroker::stopDevice(kGUID, status);
    // Anything but 0 means that something of the driver still hangs on the device.
    EXPECT_EQ(nKvHostSim::removeDevice(kEEPROMRigID), 0u) << "left behind";
}

// The manager is returned even if reserving failed, so a test has to look at the status to know
// whether it holds the EEPROM.
std::unique_ptr<nSylR100::tVaroEEPROMRuntimeManager> tEEPROMRig::hold() {
    auto manager = std::make_unique<nSylR100::tVaroEEPROMRuntimeManager>();
    nKvRt120::tDriverProxy proxy(kGUID, status);
    manager->initialize(&proxy, status);
    manager->reserve(status);
    return manager;
}

std::unique_ptr<nKvRt120::iDriverClient> tEEPROMRig::makeClient() {
    return nKvBroker100::takeAs<nKvRt120::iDriverClient>(tDriverBroker::createDriverClient(kGUID, status),
                                                         &status.code);
}

i32 tEEPROMRig::verify() {
    // Without a client nothing is verified, and the code then tells why it could not be made.
    if (const auto client = makeClient())
        client->verifyDevice(status);
    return takeCode();
}

void tEEPROMRig::setChip(u32 address, const tBytes& bytes) {
    // Writes straight into the simulated chip, past driver and bus, so the board's log does not
    // depend on a driver for this.
    for (const u8 byte : bytes)
        board->setEEPROM(address++, byte);
}

tBytes tEEPROMRig::getStoredCalibration() {
    const std::u16string host(setup.host.begin(), setup.host.end());
    const IkelmObjectEZPtr device = nSylR100::openStore(host.c_str(), 0, status).openObject(kGUID, status);
    const IkelmObjectEZPtr data = nKvDevCfg100::tDevCfgConfiguration::getCapabilityByCLSID(
                                      device, nKelm100::kCalibrationSectionClass, status)
                                      .getObjectProperty(0xE2C00014, status);
    // The first read has no buffer and gives just the size, the second fills the bytes.
    tBytes bytes(data.readBytes(0, nullptr, status));
    data.readBytes(static_cast<u32>(bytes.size()), bytes.data(), status);
    return bytes;
}

bool tEEPROMRig::isAtRest() {
    using nKvHostSim::busSpace;
    // Taking the log uses it up, so the last value of each register is kept from call to call. A
    // register that was not written since the previous call is judged by its older value.
    for (const nKvHostSim::tRegisterAccess& access : board->takeLog())
        if (access.isWrite)
            lastStores_[{access.space, access.offset}] = access.value;
    const auto last = [this](u32 space, u32 offset) { return lastStores_[{space, offset}]; };
    // A register that was never written counts as 0. That satisfies the comparisons with 0, but
    // the ones with 0x80 and 1 need a real store to have been seen.
    return last(busSpace(1, 2), 0xC0) == 0x80 && last(busSpace(1, 2), 0xC4) == 0 &&
           last(busSpace(1, 2), 0xF4) == 1 && last(busSpace(3, 1), 0x30) == 0 &&
           last(busSpace(1, 3), 0x82) == 0;
}

}  // namespace nTest
