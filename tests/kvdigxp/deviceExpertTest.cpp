/*
 * Follows the digital expert from channels to the blocks it files with a task, and checks the
 * order in which control operations are handed out. A recording task notes what is added, relinked
 * and released; compile returns those notes, and list turns a provider's operations into pairs
 * that can be compared. Channel changes show at the next compile, and the control provider
 * interface is there only after the first one.
 */
#include "kvdigxp/tDigDeviceExpert.h"
#include "kvtaskp/attributeNames.h"
#include "support/expertRig.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"

namespace nKvDigX100 {
namespace {

using nKvExpert200::iControlProviderExpert;
using tList = void (iControlProviderExpert::*)(iControlProviderExpert::tAdder&, tStatus2&);
using tOperations = std::vector<std::pair<u32, u32>>;  // primitive, code

// Takes the phase as a member pointer, so one helper serves commit, start, stop and uncommit.
tOperations list(iControlProviderExpert& provider, tList add) {
    tStatus2 status;
    nKvExpert200::tItemList<nKvRt100::tControlOperation> items;
    (provider.*add)(items, status);
    tOperations operations;
    for (const nKvRt100::tControlOperation& item : items.items)
        operations.emplace_back(item.primitiveID, item.controlCode);
    return operations;
}

// The library's own expert, for a task that only writes down what is filed.
struct DigitalExpert : testing::Test, nTest::tTaskRig {
    DigitalExpert() { expert.initialize(&facade, nExpertRig::openStored(device.getGUID(), status), status); }

    void addOutput(const tName& lines) {
        const std::vector<nKvExpert200::tPhysicalChannelConfiguration> levels{
            {device.getGUID(), {lines}, "", u"Dev1"}};
        // A line the device lacks gives no channel; the type is then left unset and the failure
        // stays in status for takeCode.
        if (auto* const channel = expert.createChannel(lines, {levels, 0}, status))
            nKvExpert200::castToAttribute<i32>(
                channel->queryChannelAttributePtr(nKvAttributes::kChannelType, status))
                ->setValue(nKvExpert200::kStateExpertSet, nKvAttributes::kDigitalOutput, status);
    }
    std::string compile() {
        expert.compile(status);
        // The exchange empties the journal, so a compile shows its own steps alone.
        return std::exchange(facade.journal, {});
    }

    // Declared before expert, which is given its address: it is built first and destroyed last.
    nTest::tRecordingTask facade;
    tDigDeviceExpert expert;
};

TEST_F(DigitalExpert, FilesABlockForEachPortInUseAndThenTheStreams) {
    addOutput(u"port2/line0");
    addOutput(u"port0/line0:3");
    addOutput(u"port0/line9");
    EXPECT_EQ(takeCode(), kStatusNoSuchChannel);
    EXPECT_EQ(nKvExpert200::queryInterface<iControlProviderExpert>(expert, status), nullptr);
    EXPECT_EQ(compile(),
              "add nKvDigR110::tImmedDigSup 4, add nKvDigR110::tImmedDigSup 5, "
              "add nKvDigR100::tImmedDigReaderSup 1, add nKvDigR100::tDigInputStreamSup 2, "
              "add nKvDigR100::tImmedDigWriterSup 3, ");
    auto& controls = *nKvExpert200::queryInterface<iControlProviderExpert>(expert, status);
    // The port blocks 4 and 5 have something to commit; the streams 1 to 3 add nothing.
    EXPECT_EQ(list(controls, &iControlProviderExpert::addCommitControlOperations),
              (tOperations{{4, 1}, {5, 1}}));
    EXPECT_EQ(list(controls, &iControlProviderExpert::addUncommitControlOperations), tOperations());

    // A port that is used again before the next compile keeps its block.
    expert.disableChannel(u"port2/line0", status);
    addOutput(u"port1/line0");
    EXPECT_EQ(compile(), "relink 4, relink 5, relink 1, relink 2, relink 3, ");
    expert.disableChannel(u"port0/line0:3", status);
    // Block 4 turns out to be port0's although port2 was added first; port1 stays on 5.
    EXPECT_EQ(compile(), "release 4, relink 5, relink 1, relink 2, relink 3, ");
}

// The id says who acted and the code which phase asked, so one list shows both.
struct tNumberedProvider : iControlProviderExpert {
    explicit tNumberedProvider(u32 id) : id(id) {}
    void addCommitControlOperations(tAdder& adder, tStatus2& s) override { adder.addItem({id, 1}, s); }
    void addStartControlOperations(tAdder& adder, tStatus2& s) override { adder.addItem({id, 2}, s); }
    void addStopControlOperations(tAdder& adder, tStatus2& s) override { adder.addItem({id, 3}, s); }
    void addUncommitControlOperations(tAdder& adder, tStatus2& s) override { adder.addItem({id, 4}, s); }
    const u32 id;
};

TEST(ControlProviders, GoUpInTheirOrderAndDownInReverse) {
    tStatus2 status;
    tNumberedProvider forgotten(6), both(7), committing(8), starting(9);
    tDigControlProviderExpert all;
    // Registered and then reset, so no 6 may appear in the lists below.
    all.registerControlProvider(&forgotten, 1, 1, status);
    all.resetControlProviders(status);
    all.registerControlProvider(&both, 1, 1, status);
    // The two figures choose commit and start: 8 takes part in commit and uncommit alone, 9 in
    // start and stop alone. Teardown runs backwards, so commit 7, 8 becomes uncommit 8, 7.
    all.registerControlProvider(&committing, 1, 0, status);
    all.registerControlProvider(&starting, 0, 1, status);
    EXPECT_EQ(list(all, &iControlProviderExpert::addCommitControlOperations), (tOperations{{7, 1}, {8, 1}}));
    EXPECT_EQ(list(all, &iControlProviderExpert::addStartControlOperations), (tOperations{{7, 2}, {9, 2}}));
    EXPECT_EQ(list(all, &iControlProviderExpert::addStopControlOperations), (tOperations{{9, 3}, {7, 3}}));
    EXPECT_EQ(list(all, &iControlProviderExpert::addUncommitControlOperations),
              (tOperations{{8, 4}, {7, 4}}));
}

}  // namespace
}  // namespace nKvDigX100
