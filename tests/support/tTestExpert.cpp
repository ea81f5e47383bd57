/*
 * Provides a small analog input expert, and the device entry through which a task finds it, so
 * that the shared timing code can be tested inside a real task. serve() registers the classes and
 * adds the device, whose supplier names tTestExpert as the expert of each channel. The task then
 * initializes the expert, creates channels and compiles; compile() turns channels, timing and
 * stream into primitive settings and files them. The control operations are added in mirrored
 * order for start and stop and for commit and uncommit. The timing parts file through witness_,
 * which passes on to the task and lets a test look at them.
 */
#include "support/tTestExpert.h"

#include "kvdevcfgp/configuration.h"
#include "kvvarox/defaults/modelDefaults.h"
#include "kvvarox/tRange.h"

namespace nTest {

using namespace nKvAttributes;

class tTestSupplier : public nKvDevCfg100::iPhysicalChannelSupplier {
  public:
    void supplyPhysicalChannels(const nKvBroker100::tGUID& device,
                                nKvDevCfg100::tPhysicalChannelList& channels,
                                nKvDevCfg100::tDevCfgConfiguration& configuration,
                                tStatus2& status) override {
        const auto* const board = nSylRLP100::findBoardDescriptor(
            configuration.getDeviceConfiguration().getProductNumber(device, status), status);
        // Adding channels allocates memory; the wrapper turns a failure into a status code instead
        // of letting an exception out.
        tryAllocate(&status.code, [&] {
            for (u32 number = 0; number < board->aiRecord->channelCount; ++number) {
                // The name has one character after "ai", and createChannel subtracts u'0' from it
                // to get the number back: "ai3" gives 3.
                channels.emplace_back().setName(std::u16string(u"ai") + char16_t(u'0' + number), status);
                channels.back().setExpert("nTest::tTestExpert", status);
            }
        });
    }
};

// Units per volt as the analog trigger sees them.
class tTriggerScale final : public nSylX100::tScalingChannelExpert {
  public:
    using tScalingChannelExpert::tScalingChannelExpert;
    f64 scaleForward(f64 volts, u32, u32, u32* reversed, tStatus2&) override {
        return volts * takeSlope(reversed);
    }
    f64 scaleReverse(f64 value, u32, u32, u32* reversed, tStatus2&) override {
        return value / takeSlope(reversed);
    }

  private:
    // A negative slope swaps above and below for the trigger. The flag is toggled, not set, so
    // that two reversing scales in a row cancel out. With a slope of -2, 3 volts become -6 and a
    // flag of 0 becomes 1. The pointer may be null when the caller does not care.
    static f64 takeSlope(u32* reversed) {
        if (reversed != nullptr && tTestExpert::triggerScale < 0)
            *reversed = !*reversed;
        return tTestExpert::triggerScale;
    }
};

void tTestExpert::serve(const nAcquisition::tSimulatedDevice& device, tStatus2& status) {
    serve(device.getGUID(), device.getDescriptor().productID, status);
}

void tTestExpert::serve(const nKvBroker100::tGUID& device, u32 productID, tStatus2& status) {
    // Static, so the classes are registered at the first call and stay so for later tests.
    static const nKvBroker100::tClassImplementation classes[]{KV_CLASS(nTest::tTestSupplier),
                                                              KV_CLASS(nTest::tTestExpert)};
    // An entry from an earlier test may still be there, or none at all; either way the outcome of
    // the removal does not matter, hence the dropped status.
    nKvDiag100::runDropped([&](tStatus2& own) { nKelm100::removeDevice(device, own); });
    nKelm100::addDevice({.hostName = u"",
                         .guid = device,
                         .name = u"Dev1",
                         .productID = productID,
                         .channelSupplier = u"nTest::tTestSupplier",
                         .channelMapper = u""},
                        status);
}

// What the expert keeps for a channel: its attributes and the scale from codes to volts. The task
// gets plain pointers to both, which hold until disableChannel() or the end of the expert.
class tTestExpert::tChannel : public tPlainChannel, public nKvScale200::iInputProviderExpert {
  public:
    nSylX100::tAttributeList& getAttributes() override { return attributes; }
    nKvScale200::iInputExpression* getScaledInputExpression(u32&, tStatus2&) override { return &polynomial; }

    tName name;
    u32 number = 0;
    tAttribute<f64> rangeHigh{kAIRangeHigh};
    nSylX100::tAttributeList attributes{{&rangeHigh}};
    nKvScale200::tInputDataSpecification data;
    nKvScale200::tInputPolynomialScaleExpression polynomial;
};

// Both are defined here, where tChannel is complete, as destroying channels_ requires.
tTestExpert::tTestExpert() = default;
tTestExpert::~tTestExpert() = default;

nKvBroker100::tObject* tTestExpert::queryExpertInterface(const nKvBroker100::tClass& wanted, tStatus2&) {
    // The expert offers itself and two of its members. The first that is of the wanted class is
    // the answer, and null means that none is.
    for (tObject* const each : std::initializer_list<tObject*>{this, &timingExpert_, &clockWaiter_}) {
        if (wanted.isInstance(each))
            return each;
    }
    return nullptr;
}

iAttribute* tTestExpert::queryDeviceAttributePtr(i32 id, tStatus2& status) {
    return deviceAttributes_.getAttributePtr(id, status);
}

void tTestExpert::exportDeviceAttributes(nKvBroker100::iObjectWriter& writer, tStatus2& status) {
    deviceAttributes_.exportAttributes(writer, status);
}

void tTestExpert::initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) {
    // witness_ needs the task before anything below files or allocates through it.
    task_ = witness_.task = task;
    device_ = device;
    board_ = nSylRLP100::findBoardDescriptor(device.getU32Property(nKelm100::kProductID, status), status);
    const nKvBroker100::tGUID guid = device.getGUID(status);
    // Must come before the first use of *board_, which cannot be relied on when the lookup has
    // failed.
    if (status.code < 0)
        return;
    deviceAttributes_.setOwner(task);
    // The group for this board model fills in the defaults; createChannel does the same for the
    // attributes of a channel.
    nSylX100::findAIDefaultsGroup(*board_)->device(deviceAttributes_, status);
    timingExpert_.initialize(&witness_, device, *board_, status);
    flavor_ = nKvScale200::tStreamFlavorFactory::createBufferInputStreamFlavor(status);

    const nSylRLP100::tAIClassNames& names = *board_->aiRecord->classNames;
    const nKvRt100::tEnvironmentID atBoard = nSylX100::getBoardEnvironment();
    subsystem_.initialize(task, atBoard, {guid, "AISubsystem", 0}, names.subsystem, status);
    frontEnd_.initialize(task, atBoard, {guid, "AIScanningFrontEnd", 0}, names.frontEnd, status);
    // Goes through the witness, unlike its neighbours, so that a test can see the timing settings.
    timing_.initialize(&witness_, atBoard, {guid, "AITimingController", 0}, names.timingController, status);
    clockWait_.initialize(task, atBoard, {guid, "AIWFNSCPrimitive", 0}, names.waitForSampleClock, status);
    clockWait_.settings.waitMode = clockWait_.settings.uncheckedWaits = 0;
    // Takes the ID of clockWait_, which therefore has to be initialized first.
    clockWaiter_.initialize(clockWait_.getPrimitiveID(), &witness_, status);
    converter_.initialize(task, atBoard, {guid, "AIADC", 0}, names.converter, status);
    fifo_.initialize(task, atBoard, {guid, "AIDeviceFIFO", 0}, names.fifo, status);
    tap_.initialize(task, atBoard, {guid, "AIInterruptTap", 0}, names.interruptTap, status);
    // The stream lives in user mode and the buffer it reads from at the board; compileStream ties
    // them together by the buffer's ID.
    stream_.initialize(task, nSylX100::getUserModeEnvironment(), stream_.settings.getSupervisorClassName(),
                       status);
    buffer_.initialize(task, atBoard, buffer_.settings.getSupervisorClassName(), status);
}

iChannelExpert* tTestExpert::createChannel(const tName& name,
                                           const tPhysicalChannelConfigurationItr& physicalChannel,
                                           tStatus2& status) {
    auto channel = tryMake<tChannel>(&status.code);
    if (channel == nullptr)
        return nullptr;
    channel->name = name;
    channel->number = (*physicalChannel).names.front().str().back() - u'0';
    channel->attributes.setOwner(task_);
    nSylX100::findAIDefaultsGroup(*board_)->channel(channel->attributes, status);
    // After an error the channel is destroyed on return and the task gets null, so channels_ holds
    // only channels that are fully set up.
    return status.code >= 0 ? channels_.emplace_back(std::move(channel)).get() : nullptr;
}

// A name that is not there changes nothing.
void tTestExpert::disableChannel(const tName& name, tStatus2&) {
    std::erase_if(channels_, [&](const auto& channel) { return channel->name == name; });
}

// Can run many times: the compile steps write the settings anew, and commit files them.
void tTestExpert::compile(tStatus2& status) {
    ++compileCount;
    latest = &witness_;
    compileChannels(status);
    compileTiming(status);
    compileStream(status);
    for (nSylX100::tSettingsManagerBase* manager : std::initializer_list<nSylX100::tSettingsManagerBase*>{
             &subsystem_, &frontEnd_, &timing_, &converter_, &fifo_, &stream_, &buffer_, &tap_})
        manager->commit(1, status);
    // Only this mode waits for the sample clock. In the others uncommit takes back what a compile
    // in this mode may have filed before.
    if (timingExpert_.getSampleMode() == kHardwareTimedSinglePoint)
        clockWait_.commit(1, status);
    else
        clockWait_.uncommit(status);
}

void tTestExpert::compileChannels(tStatus2& status) {
    auto& entries = frontEnd_.settings.channels;
    // Without this a second compile would append the channels again, and the byte offsets would be
    // wrong.
    entries.clear();
    for (const auto& channel : channels_) {
        channel->data.setDataFormat(nKvScale200::kFormatI16, status);
        // Taken before the entry is added, so it is the channel's place within a scan: the third
        // channel starts at byte 4.
        channel->data.setByteOffset(entries.size() * sizeof(i16), status);
        channel->polynomial.setInputPtr(&channel->data, status);
        // Only the linear coefficient is set: volts are the code times kVoltsPerCode.
        channel->polynomial.setScalingValues({0, kVoltsPerCode, 0, 0}, status);

        nSylP100::tAIChannelEntry& entry = entries.emplace_back();
        // The last channel closes the scan; entries follow the order in which the channels were
        // created.
        entry.isGroupEnd = channel == channels_.back();
        entry.range = nSylRLP100::k10V;
        entry.positiveInput = board_->routingRecord->aiChannels[channel->number].keyA;
        entry.negativeInput = board_->routingRecord->aiChannels[channel->number].keyB;
        entry.channel = channel->number;
    }
}

void tTestExpert::compileTiming(tStatus2& status) {
    // An analog trigger watches one of the task's channels. If none is watched, the timing is
    // compiled without a source.
    const auto watched = std::ranges::find_if(
        channels_, [&](const auto& channel) { return timingExpert_.watches(channel->name, status); });
    if (watched == channels_.end()) {
        timingExpert_.compile(nullptr, timing_.settings, status);
    } else {
        tTriggerScale scale((*watched)->name, task_, nullptr, status);
        // Source and scale live just for the compile call below. The same scale serves both
        // directions, and its slope comes from tTestExpert::triggerScale.
        const nSylX100::tAnalogTriggerSourceInfo source{{-10, 10},          &scale,      &scale,
                                                        (*watched)->number, kCouplingDC, &nSylRLP100::k10V};
        timingExpert_.compile(&source, timing_.settings, status);
    }
    subsystem_.settings.acceptsStart = 1;
}

void tTestExpert::compileStream(tStatus2& status) {
    const nSylRLP100::tAIFIFORecord& memory = *board_->aiRecord->fifo;
    fifo_.settings.fifoMode = 1;
    // In samples: a FIFO word of 4 bytes with samples of 2 bytes gives a block of 2.
    fifo_.settings.transferBlockSize = memory.wordSizeInBytes / memory.sampleSizeInBytes;
    // The tap finds its FIFO and its buffer by ID. These were allocated in initialize(), so they
    // are known before the blocks are filed.
    tap_.settings.bufferSupervisorID = buffer_.getPrimitiveID();
    tap_.settings.fifoSupervisorID = fifo_.getPrimitiveID();

    const bool isFinite = timingExpert_.getSampleMode() == kFinite;
    auto& stream = stream_.settings;
    stream.setKernelPrimitiveID(buffer_.getPrimitiveID(), status);
    // A finite run gets a buffer for exactly its samples; otherwise the size follows from the
    // rate.
    stream.setMainBufferSizeInSampleAggregates(
        isFinite ? timingExpert_.getSamples()
                 : nKvScale200::getDefaultContinuousBufferSize(timingExpert_.getRate()),
        status);
    // An aggregate is one sample of each channel: 4 channels make 8 bytes. addTerminals hands this
    // width on, so it must run after a compile.
    stream.setSampleAggregateSizeInBytes(channels_.size() * sizeof(i16), status);
    stream.setIsContinuous(!isFinite, status);
    stream.setIsOverwritingInMainBufferAllowed(overwriteMode_.getValue(status) == kOverwrite, status);
    // There is no total outside finite mode, and 0 stands for that.
    stream.setTotalSampleAggregatesToAcquire(isFinite ? timingExpert_.getSamples() : 0, status);
}

// Timing first and the subsystem last; addUncommitControlOperations goes the other way.
void tTestExpert::addCommitControlOperations(tAdder& adder, tStatus2& status) {
    timingExpert_.addCommitControlOperations(adder, status);
    clockWait_.addToChangeList(nKvRt100::kControlCommit, adder, status);
    subsystem_.addToChangeList(nKvRt100::kControlCommit, adder, status);
}

// The stream starts first, so that there is a taker before the first sample comes. The subsystem
// starts last, when the clock wait and the subsystem itself are armed.
void tTestExpert::addStartControlOperations(tAdder& adder, tStatus2& status) {
    stream_.addToChangeList(nKvRt100::kControlStart, adder, status);
    clockWait_.addToChangeList(nKvRt100::kControlArm, adder, status);
    subsystem_.addToChangeList(nKvRt100::kControlArm, adder, status);
    subsystem_.addToChangeList(nKvRt100::kControlStart, adder, status);
}

// The exact reverse of the start: conversions end before the stream that takes their samples does.
void tTestExpert::addStopControlOperations(tAdder& adder, tStatus2& status) {
    subsystem_.addToChangeList(nKvRt100::kControlStop, adder, status);
    subsystem_.addToChangeList(nKvRt100::kControlDisarm, adder, status);
    clockWait_.addToChangeList(nKvRt100::kControlDisarm, adder, status);
    stream_.addToChangeList(nKvRt100::kControlStop, adder, status);
}

void tTestExpert::addUncommitControlOperations(tAdder& adder, tStatus2& status) {
    subsystem_.addToChangeList(nKvRt100::kControlUncommit, adder, status);
    clockWait_.addToChangeList(nKvRt100::kControlUncommit, adder, status);
    timingExpert_.addUncommitControlOperations(adder, status);
}

// Offers one terminal for all channels together, since a single stream carries them interleaved.
void tTestExpert::addTerminals(iItemAdder<nKvScale200::tTerminal>& collector, u32& provided,
                               tStatus2& status) {
    nKvScale200::tTerminal terminal;
    terminal.setStreamFlavor(flavor_.get(), status);
    terminal.setPrimitiveID(stream_.getPrimitiveID(), status);
    terminal.setRawDataWidth(stream_.settings.getSampleAggregateSizeInBytes(), status);
    collector.addItem(terminal, status);
    provided = 1;
}

}  // namespace nTest
