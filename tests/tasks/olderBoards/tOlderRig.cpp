/*
 * Runs one simulated board through acquisitions and checks each sample that is read against what
 * the device predicts for it. A request passes from start, which builds and commits the task, to
 * startAgain, which rewinds the inputs and the scan count together, and then to readScans and
 * stop. These steps share the inherited status, and many methods end by handing its code to the
 * test. A task has to be gone before its device is removed, so the destructor and restart both
 * drop it first.
 */
#include "tOlderRig.h"

namespace nAcquisition {

// The name must stand in the table, because the result of the search is dereferenced as it is. The
// descriptor has to be initialised first: the device and the lag are made from it, and the board
// belongs to the device.
tOlderRig::tOlderRig(std::string_view name)
    : descriptor(
          *std::ranges::find(nSylRLP100::getBoardDescriptors(), name, &nSylRLP100::tBoardDescriptor::name)),
      device(descriptor, status),
      board(device.getBoard()),
      lag(descriptor.aiRecord->converter->parameters->scanCountOffset) {
    EXPECT_EQ(takeCode(), 0);
}

tOlderRig::~tOlderRig() {
    // Looked at before the teardown, so a code that the test never took makes it fail here.
    EXPECT_EQ(status.code, 0);
    acquisition.reset();
    EXPECT_EQ(device.remove(), 0u);
    for (const tRegisterAccess& access : board.takeUnknownAccesses())
        ADD_FAILURE() << "unknown access to " << std::hex << access.offset;
}

void tOlderRig::restart(const std::function<void()>& change) {
    acquisition.reset();
    EXPECT_EQ(device.remove(), 0u);
    // The change runs while the device is out, so the insertion that follows starts from the
    // changed state.
    change();
    device.insert(status);
    EXPECT_EQ(takeCode(), 0);
}

tRequest tOlderRig::makeRequest(tTransfer transfer) const {
    const tLimits limits = getLimits(descriptor);
    return {.channels = limits.channels, .range = limits.usualRange, .rate = 20'000, .transfer = transfer};
}

i32 tOlderRig::start(const tRequest& request) {
    // Kept because startAgain needs the range, and readScans the number of channels.
    request_ = request;
    acquisition.reset();
    acquisition.emplace(descriptor, device.getGUID(), request, status);
    acquisition->commit(status);
    return startAgain();
}

i32 tOlderRig::startAgain() {
    // The simulated inputs and next both go back to the beginning before the task starts.
    // Otherwise the first scan would be compared with the sample of another one.
    device.restartInputs(request_.range);
    next = 0;
    acquisition->start(status);
    return takeCode();
}

// Samples lie scan by scan. With 4 channels, a wrong sample at i = 10 is ai2 of scan next + 2, and
// the answer is 2, the whole scans before it. In that case next stays where it was.
u32 tOlderRig::readScans(u32 scans) {
    constexpr u32 kTimeout = 5000;
    const u32 channels = request_.channels;
    std::vector<i16> samples(std::size_t{scans} * channels);
    const u32 count = acquisition->read(samples.data(), scans, kTimeout, status);
    for (u32 i = 0; i < count * channels; ++i) {
        const u64 scan = next + i / channels;
        const i16 expected = tSimulatedDevice::getExpectedSample(descriptor, i % channels, scan);
        if (samples[i] != expected) {
            ADD_FAILURE() << "ai" << i % channels << " of scan " << scan << ": " << samples[i] << " for "
                          << expected;
            return i / channels;
        }
    }
    next += count;
    return count;
}

i32 tOlderRig::stop() {
    acquisition->stop(status);
    return takeCode();
}

std::unique_ptr<nSylR100::tAITask> tOlderRig::makeTask(nSylR100::tAITask::tWay way, u32 channels,
                                                       u32 scans) const {
    auto task = std::make_unique<nSylR100::tAITask>(way, channels, scans);
    task->device = device.getGUID();
    task->engine.siLoadA = task->engine.siLoadB = 1000;
    // A converter that lags needs this many scans more before the wanted ones are complete.
    task->engine.scanCount += lag;
    task->fifo.dualLevel = way == nSylR100::tAITask::kByDMA && descriptor.aiRecord->hasProgrammableThreshold;
    for (nSylP100::tAIChannelEntry& entry : task->frontEnd.channels)
        entry.range = getLimits(descriptor).usualRange;
    return task;
}

// The plan is a copy, so the caller's own stays as it was while the board's limits are filled in.
std::unique_ptr<nSylR100::tAOTask> tOlderRig::makeOutput(nSylR100::tAOTask::tPlan plan, u32 fifoSize) const {
    const nSylRLP100::tAOCapabilityRecord& outputs = *descriptor.aoRecord;
    plan.fifoSize = fifoSize;
    plan.granularity = outputs.transferGranularity;
    plan.hasRing = outputs.outputWindow != nullptr;
    plan.resolution = outputs.resolution;
    plan.endlessCount = outputs.countsPerBuffer - 1;
    return std::make_unique<nSylR100::tAOTask>(device.getGUID(), plan);
}

i32 tOlderRig::control(u32 code, nKvRt100::iControlParameterBlock* in,
                       nKvRt100::iControlParameterBlock* out) {
    nKvRt120::tDriverProxy(device.getGUID(), status).control(code, in, out, status);
    return takeCode();
}

i64 tOlderRig::ask(u32 code) {
    nKvRt100::tFixedSizeControlParameterBlock out(sizeof(u32), status);
    const i32 result = control(code, nullptr, &out);
    // A warning is above 0 and still lets the word be read. The wide result keeps words and errors
    // apart: 0xFFFFFFFF comes back as 4294967295, not as -1. An error of readU32 itself stays in
    // status, as the code has been taken by then.
    return result < 0 ? i64{result} : out.readU32(&status.code);
}

i32 tOlderRig::tell(u32 code, i32 word) {
    nKvRt100::tFixedSizeControlParameterBlock in(sizeof(word), status);
    in.writeI32(word, &status.code);
    return control(code, &in);
}

i32 tOlderRig::runInitializer() {
    nKvRt120::tDriverProxy proxy(device.getGUID(), status);
    return runInitializer(proxy);
}

i32 tOlderRig::runInitializer(nKvRt120::tDriverProxy& proxy) {
    nKvBroker100::createByName<nKvRt100::iDriverInitializer>("nSylR100::tDriverInitializer", &status.code)
        ->initialize(proxy, status);
    return takeCode();
}

// Reserving is the way to reach the pool, and the reservation is given back at once, so the caller
// holds a bare pointer and no claim. On failure it is null and the reason is in status, which is
// what tryToReserve answers.
nKvRt100::iResourcePool* tOlderRig::findPool(std::string_view name, u32 number) {
    const nKvRt100::tGeneralIdentifier identifier(device.getGUID(), name, number);
    nKvRt100::tResourcePool* const root = nKvRt100::tResourcePool::instance(status);
    nKvRt100::iResourcePool* const pool = root->reserveResource(identifier, nullptr, status);
    if (pool != nullptr)
        root->releaseResource(identifier, nullptr, status);
    return pool;
}

i32 tOlderRig::tryToReserve(std::string_view name) {
    findPool(name);
    return takeCode();
}

std::vector<tRegisterAccess> tOlderRig::takeStores(u32 offset) {
    // This takes the whole log, so stores to other offsets are lost too. Two offsets cannot be
    // looked up in the same stretch of the log by two calls.
    std::vector<tRegisterAccess> stores = board.takeLog();
    std::erase_if(stores, [&](const auto& access) { return !access.isWrite || access.offset != offset; });
    return stores;
}

// The chip is reached through a pair of 16-bit registers: offset 0 selects an address and offset 2
// stores to it. The stores 5 to offset 0, then 7 and 9 to offset 2, give {7, 9} for address 5. The
// selection must be in the same log, as each call begins with address 0.
std::vector<u32> tOlderRig::takeChipStores(u32 address) {
    std::vector<u32> values;
    u32 selected = 0;
    for (const tRegisterAccess& access : board.takeLog()) {
        if (access.isWrite && access.width == 16 && access.offset == 0)
            selected = access.value;
        if (access.isWrite && access.width == 16 && access.offset == 2 && selected == address)
            values.push_back(access.value);
    }
    return values;
}

}  // namespace nAcquisition
