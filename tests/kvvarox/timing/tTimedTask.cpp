/*
 * Puts a two-channel acquisition task on a made-up Dev1 and turns its answers into strings, sets
 * and scan times that tests can compare directly. Dev1 is either merely registered in the host,
 * routing and device stores, which is enough to verify a task, or simulated with inputs and lines,
 * so that the task can also run. Either must exist before a task names Dev1 and must outlive that
 * task. On the simulated board a read of ai1 records the time of a scan, and tests take those
 * added since their last look.
 */
#include "tTimedTask.h"

#include <sstream>

#include "kvhostp/deviceRecord.h"
#include "kvroute2p/tRouteSupervisor.h"
#include "kvvaror/topographies/tTopography.h"
#include "support/handMade/tAcquisition.h"

namespace nTest {

using namespace nKvDiag100;
using nKvBroker100::castTo;

// The values are those of tModel: 0 is the R754, 1 the R784. Instantiated here, the suite also
// runs the TEST_P cases that other linked files define.
INSTANTIATE_TEST_SUITE_P(, OnBothBoards, testing::Values(0, 1));

// Keeps the report's own order and the 12 digits that item() in the header uses, since tests
// compare whole strings. Without a report the text is empty, so success reads as a bare "0".
static std::string listItems(const tStatus2& status) {
    const auto* const report = castTo<const tStatus2Description>(status.getDescription());
    if (report == nullptr)
        return "";
    std::ostringstream out;
    out.precision(12);
    for (const tReportItem& item : report->getReportItems()) {
        const iVariantReportable* const value = item.value.get();
        if (item.number == kItemDevice)
            continue;
        out << ' ' << item.number << '=';
        if (const auto* id = castTo<const tPropertyIDReportable>(value))
            out << id->getValue();
        if (const auto* enumerated = castTo<const tEnumPropertyReportable>(value))
            out << '#' << enumerated->getValue();
        if (const auto* real = castTo<const tIntrinsicTypeReportable<f64>>(value))
            out << real->getValues().at(0);
        if (const auto* count = castTo<const tIntrinsicTypeReportable<u32>>(value))
            out << count->getValues().at(0);
        // Texts are joined without a separator: "level" and "Dev1/ai1" give "levelDev1/ai1". The
        // narrowing copy suits ASCII names.
        if (const auto* texts = castTo<const tIntrinsicTypeReportable<std::u16string>>(value))
            for (const std::u16string& text : texts->getValues())
                out << std::string(text.begin(), text.end());
    }
    return out.str();
}

// ---- The task

tTimedTask::tTimedTask() {
    task.createChannel(u"level", u"Dev1/ai0", setUp_);
    task.createChannel(u"", u"Dev1/ai1", setUp_);
    EXPECT_EQ(setUp_.code, 0);
    nAcquisition::allowPauseTrigger(task);
    set(kSampleTimingType, kSampleClock).set(kSampleMode, kFinite).set(kSamplesPerChannel, 100);
    set(kSampleClockRate, 10'000);
}

void tTimedTask::scaleLevel(f64 unitsPerVolt) {
    struct tScale final : nSylX100::tScalingChannelExpert {
        using tScalingChannelExpert::tScalingChannelExpert;
        f64 scaleForward(f64 volts, u32, u32, u32* reversed, tStatus2&) override {
            return volts * takeSlope(reversed);
        }
        f64 scaleReverse(f64 value, u32, u32, u32* reversed, tStatus2&) override {
            return value / takeSlope(reversed);
        }
        // A negative slope flips the flag rather than setting it, so two such scales in a chain
        // cancel out.
        f64 takeSlope(u32* reversed) const {
            if (reversed != nullptr && slope < 0)
                *reversed = !*reversed;
            return slope;
        }
        f64 slope = 1;
    };
    // A channel looks for its scale once, so "level" is made anew; it is then the second of a scan.
    task.removeChannel(u"level", setUp_);
    iChannelExpert* const level = task.createChannel(u"level", u"Dev1/ai0", setUp_);
    auto* const input =
        castTo<iChannelExpert>(queryTowardsParent<nKvScale200::iInputProviderExpert>(*level, setUp_));
    auto scale = std::make_unique<tScale>(u"level", &task, input, setUp_);
    scale->slope = unitsPerVolt;
    input->setChildChannelExpert(scale.get(), setUp_);
    // The input holds a raw pointer. scale_ is declared before task, so the task is destroyed
    // first; on a second call the old scale is freed here, after its channel was removed above.
    scale_ = std::move(scale);
    EXPECT_EQ(setUp_.code, 0);
}

i32 tTimedTask::run(void (tTask::*operation)(tStatus2&)) {
    tStatus2 status;
    (task.*operation)(status);
    return status.code;
}

std::string tTimedTask::verify() {
    tStatus2 status;
    task.verify(status);
    return std::to_string(status.code) + listItems(status);
}

tTexts tTimedTask::getRoutes() const {
    tTexts routes;
    for (const nKvRt100::iPrimitiveSettings* block : task.getFiledSettings())
        if (const auto* const settings = dynamic_cast<const nKvRoute210::tRouteSettings*>(block))
            for (const nKvRoute210::tRoute& route : settings->routes)
                routes.insert(route.source + ">" + route.destination + (route.modifiers != 0 ? "~" : ""));
    return routes;
}

// ---- Devices

namespace {

constexpr u32 kPaperID = 9999;
// Shared by constructor and destructor, so only one paper device may exist at a time.
nSylR100::nTopographies::tKind paperKind;

}  // namespace

tPaperDevice::tPaperDevice(const nSylRLP100::tBoardDescriptor& board) {
    using namespace nSylR100::nTopographies;
    const bool isPCI = board.busRecord->kind == nSylRLP100::tBusKind::kPCI;
    paperKind = board.qrtRecord != nullptr ? (isPCI ? kPCI : kPXI) : (isPCI ? kPCI37Pin : kPXIe);
    tStatus2 status;
    nKvHostSim::tDeviceRecord record;
    record.id = kPaperID;
    nKvHostSim::addDevice(record, nullptr);
    // The host record has to be added before this, because the node is looked up by its ID.
    nSylR100::addRoutingDevice(
        paperKind, *iDeviceTree::getDeviceTree()->findNode(kPaperID, nullptr), kGUID,
        std::vector<nKvRoute210::iRoutableResource*>(kRecords[paperKind].family.groups.size()),
        std::vector<std::string_view>{"AI", "ATC", "TRIGBUS"}, status);
    nKelm100::addDevice(
        {.hostName = u"", .guid = kGUID, .name = u"Dev1", .productID = board.productID, .simulated = 1},
        status);
    EXPECT_EQ(status.code, 0);
}

// Takes the first match and dereferences it at once, so the model must be among the descriptors.
tPaperDevice::tPaperDevice(std::string_view model)
    : tPaperDevice(*std::ranges::find_if(nSylRLP100::getBoardDescriptors(), [&](const auto& board) {
          return board.name.ends_with(model) && (board.name.starts_with("PCI") || model == "R754");
      })) {}

tPaperDevice::~tPaperDevice() {
    tStatus2 status;
    nSylR100::removeRoutingDevice(paperKind, kGUID, status);
    nKvHostSim::removeDevice(kPaperID);
    nKelm100::clearStores();
}

tOnBoard::tOnBoard(tModel model)
    : model(model), device(nAcquisition::findSimulatedBoard(model == kR754 ? "R754" : "R784"), status) {
    board.setInput(0, 0.0);
    // ai1 is read once per scan. The time is stored before the count rises, so a reader of the
    // count finds that many times written.
    board.setInput(1, [this](u64 now) {
        scanTimes_.at(scanCount_) = now;
        ++scanCount_;
        return 0.0;
    });
    task.emplace();
}

tOnBoard::~tOnBoard() {
    task.reset();
    EXPECT_EQ(status.code, 0);
    EXPECT_EQ(device.remove(), 0u);
    nKelm100::clearStores();
}

std::vector<u64> tOnBoard::takeScans() {
    tThreadUtility::sleep(5);
    board.getLine(tLines::kPFI, 0);  // brings the board to the present
    const std::size_t first = std::exchange(scansTaken_, scanCount_);
    return {scanTimes_.begin() + first, scanTimes_.begin() + scansTaken_};
}

void tOnBoard::pulse(tLines lines, u32 line) {
    for (const bool level : {true, false}) {
        setLine(lines, line, level);
        tThreadUtility::sleep(1);
    }
}

void tOnBoard::acquire() {
    task->task.start(status);
    EXPECT_EQ(task->task.waitUntilDone(5000, status), 1u);
    task->task.stop(status);
    EXPECT_EQ(status.code, 0);
}

}  // namespace nTest
