/*
 * Tests the device store through its object handles. A fixture adds one board, root() opens the
 * configuration of a host, and from there calls lead to devices, their sections and their data.
 * One status runs through a whole chain and keeps its first error, which takeCode answers so that
 * the next step starts afresh. The stores outlive a test, so the fixture clears them at its end.
 */
#include <gtest/gtest.h>

#include "kelm/kelm.h"
#include "kvhostp/hostInfo.h"
#include "support/tStatusHolder.h"

using namespace nKelm100;
using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;

namespace {

constexpr tGUID kBoard{{1, 0, 0, 0}}, kOtherBoard{{2, 0, 0, 0}}, kBlock{{3, 0, 0, 0}}, kEntry{{4, 0, 0, 0}};

class Store : public testing::Test, public tStatusHolder {
  protected:
    Store() { addDevice(record(kBoard, u"Dev1"), status); }
    // Without this the next test would find kBoard already there, and adding it would fail as
    // inconsistent.
    ~Store() override { clearStores(); }

    static tDeviceRecord record(const tGUID& guid, const char16_t* name, const char16_t* host = u"") {
        // The numbers are what the first test reads back: 0x7411, 1, 100 and 200.
        return {host, guid, name, 0x7411, 1, 100, 200};
    }
    static IkelmObjectEZPtr root(const char16_t* host = nullptr) {
        // Stays null for a host without a store, and the handle is then empty.
        IkelmObject* delivered = nullptr;
        kelmGetConfiguration(host, 0, &delivered);
        return IkelmObjectEZPtr::adopt(delivered);
    }
    static u32 references(const IkelmObjectEZPtr& handle) {
        // Adds a reference and gives it back, because release answers the count that remains. The
        // count is unchanged afterwards and includes the handle's own reference.
        handle.get()->addReference();
        return handle.get()->release();
    }
    IkelmObjectEZPtr calibrationData() {
        // at(0) throws if the board has no section.
        const auto sections = root().openObject(kBoard, status).getObjectList(kSections, status);
        EXPECT_EQ(sections.at(0).isOfClass(kCalibrationSectionClass, status), 1u);
        return sections.at(0).getObjectProperty(kCalibrationData, status);
    }
};

TEST_F(Store, AnswersWhatADeviceWasAddedWith) {
    const IkelmObjectEZPtr device = root().openObject(kBoard, status);
    EXPECT_EQ(device.getGUID(status), kBoard);
    EXPECT_EQ(device.getU32Property(0x58C00010, status), 0x7411u);
    EXPECT_EQ(device.getU32Property(0x58C00025, status), 1u);
    EXPECT_EQ(device.getU32Property(0x58C003E8, status), 100u);
    // Written through a number and read through a name: both reach the same property, so 200 + 1
    // is found as 201.
    device.setU32Property(0x58C003E9, device.getU32Property(0x58C003E9, status) + 1, status);
    EXPECT_EQ(device.getU32Property(kAOMemoryBytes, status), 201u);
    EXPECT_EQ(device.getTextProperty(0x44C00040, status), u"Dev1");
    EXPECT_EQ(device.getTextProperty(0x44C00041, status), u"nSylX100::tVaroPhysicalChannelSupplier");
    EXPECT_EQ(device.queryObject(status).get(), root().get());
    // Without a buffer readBytes answers the size, which is 0 until something is written.
    EXPECT_EQ(calibrationData().readBytes(0, nullptr, status), 0u);
    // A missing accessory is an empty handle and no error, unlike the missing number further down.
    EXPECT_FALSE(device.getObjectProperty(kAccessory, status));
    EXPECT_TRUE(device.getObjectList(kAccessoryEntries, status).empty());
    EXPECT_EQ(takeCode(), 0);

    EXPECT_EQ(device.getU32Property(kConnectorNumber, status), 0u);
    EXPECT_EQ(takeCode(), kStatusNotInStore);
    // A device is not a data object, so it takes no bytes.
    device.writeBytes(1, "x", status);
    EXPECT_EQ(takeCode(), kStatusNotInStore);
}

TEST_F(Store, AChainKeepsItsFirstError) {
    // The failed opening leaves an empty handle. The call on it keeps kStatusNotInStore and does
    // not put kStatusObjectMissing in its place.
    EXPECT_EQ(root().openObject(kOtherBoard, status).getU32Property(kProductID, status), 0u);
    // This board exists, but a status that already holds an error stops the opening.
    EXPECT_FALSE(root().openObject(kBoard, status));
    EXPECT_EQ(takeCode(), kStatusNotInStore);
    // A warning, unlike an error, lets the call go on and stays in the status.
    status.code = kWarningStoppedEarly;
    EXPECT_TRUE(root().openObject(kBoard, status));
    EXPECT_EQ(status.code, kWarningStoppedEarly);
    IkelmObjectEZPtr().getGUID(status);
    EXPECT_EQ(takeCode(), kStatusObjectMissing);

    const IkelmObjectEZPtr data = calibrationData();
    // Lets no allocation succeed until the test ends, so the handle is fetched before it.
    const nKvHostSim::tAllocationLimit none(0);
    data.writeBytes(1, "x", status);
    EXPECT_EQ(takeCode(), kStatusNoMemory);
}

TEST_F(Store, BytesAreSeenThroughAnOlderHandle) {
    const IkelmObjectEZPtr before = calibrationData();
    const u32 changes = root().get()->getChangeCount();
    calibrationData().writeBytes(5, "abcde", status);
    // Replaces the content rather than overwriting its start: the size falls from 5 to 3.
    calibrationData().writeBytes(3, "xyz", status);
    char bytes[8] = "-------";
    EXPECT_EQ(before.readBytes(0, nullptr, status), 3u);
    EXPECT_EQ(before.readBytes(2, bytes, status), 2u);
    // Five bytes are asked for and three come. Reading starts from the front again, so "xyz" lands
    // behind "xy", and the dashes show that nothing was written beyond.
    EXPECT_EQ(before.readBytes(5, bytes + 2, status), 3u);
    EXPECT_STREQ(bytes, "xyxyz--");
    EXPECT_EQ(before.commitChanges(0, status).get(), before.get());
    // Two writes and one commit.
    EXPECT_EQ(root().get()->getChangeCount(), changes + 3);
    EXPECT_EQ(status.code, 0);
}

TEST_F(Store, AccessoriesGoWithTheirBoardAndNothingIsLeft) {
    addAccessory({kBoard, kBlock, kEntry, 77, 1, 1}, status);
    {
        const IkelmObjectEZPtr board = root().openObject(kBoard, status);
        const IkelmObjectEZPtr entry = board.getObjectList(kAccessoryEntries, status).at(0);
        // The list and the lookup by identifier lead to the same object, not to copies.
        EXPECT_EQ(entry.get(), board.openObject(kEntry, status).get());
        EXPECT_EQ(entry.getU32Property(kConnectorNumber, status), 1u);
        EXPECT_EQ(entry.getObjectProperty(kAccessory, status).getGUID(status), kBlock);
        EXPECT_EQ(root().openObject(kBlock, status).getU32Property(kProductID, status), 77u);
        const IkelmObjectEZPtr sensor = entry.getObjectList(kSections, status).at(0);
        EXPECT_EQ(sensor.isOfClass(kSensorSectionClass, status), 1u);
        EXPECT_EQ(sensor.getU32Property(kSensorEnabled, status), 0u);

        // The handles still open keep the removed board and its entry usable, while a new lookup
        // from the root no longer finds the block.
        removeDevice(kBoard, status);
        EXPECT_EQ(entry.getObjectProperty(kParentBoard, status).getTextProperty(kDeviceName, status),
                  u"Dev1");
        EXPECT_EQ(takeCode(), 0);
        EXPECT_FALSE(root().openObject(kBlock, status));
    }
    // Every living object holds the root.
    EXPECT_EQ(references(root()), 2u);
}

TEST_F(Store, EachHostHasItsOwnDevices) {
    EXPECT_FALSE(root(u"target7"));
    // Names are compared without regard to case, so "DEV1" clashes with "Dev1".
    addDevice(record(kOtherBoard, u"DEV1"), status);
    EXPECT_EQ(takeCode(), kStatusInconsistent);
    // An identifier must be unique across hosts, though a name need not be, as the later "Dev1" on
    // target7 shows.
    addDevice(record(kBoard, u"Dev2", u"target7"), status);
    EXPECT_EQ(takeCode(), kStatusInconsistent);
    // The other board was refused above, so there is nothing to attach to.
    addAccessory({kOtherBoard, kBlock, kEntry}, status);
    EXPECT_EQ(takeCode(), kStatusNotInStore);

    addDevice(record(kOtherBoard, u"Dev1", u"target7"), status);
    EXPECT_EQ(root().getObjectList(kDevices, status).size(), 1u);
    // Makes target7 the local host for the rest of the test, so root() without a name now means
    // its store.
    const nKvHostSim::tHostScope there("target7");
    EXPECT_EQ(root().get(), root(u"target7").get());
    EXPECT_EQ(root().getObjectList(kDevices, status).at(0).getGUID(status), kOtherBoard);
    EXPECT_EQ(status.code, 0);
    clearStores();
    EXPECT_FALSE(root());
}

}  // namespace
