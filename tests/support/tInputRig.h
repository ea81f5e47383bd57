/*
 * Builds an analog-input task from attributes on a simulated device and reads it in volts or raw
 * codes. The constructor adds the channels, a test then sets clock and triggers through
 * attributes, and reads size their buffers by channelCount. That count must therefore match the
 * task's channels, which addChannels and renewTask see to. Errors stay in the shared status until
 * a code is taken.
 */
#pragma once

#include <cmath>

#include "kvvaror/settings/aiSettings.h"
#include "support/loadedModule.h"
#include "support/tTaskRig.h"

namespace nTest {

using namespace nSylR100;
using nAcquisition::tSimulatedDevice;

// An analog-input task from attributes. Until a test sets voltages, the inputs count the scans.
class tInputRig : public tTaskRig {
  public:
    static constexpr f64 kOneCode = 20.2 / 65536;  // of a newer board's 10 V range

    explicit tInputRig(std::string_view model = "R754", u32 channels = 1, u64 accessTime = 1000)
        : tTaskRig(model, accessTime) {
        addChannels(channels);
    }

    // They are named "ai0", "ai1", ...
    void addChannels(u32 count) {
        // The count goes on from earlier calls, so adding 2 and then 1 gives ai0, ai1 and ai2. The
        // number is a single digit, which suits up to ten channels.
        for (; count > 0; --count, ++channelCount) {
            const std::u16string name = std::u16string(u"ai") + char16_t(u'0' + channelCount);
            task->createChannel(name, u"Dev1/" + name, status);
        }
    }
    void renewTask(u32 channels) {
        task = makeTask();
        // The new task has no channels yet, so the names must start at ai0 again.
        channelCount = 0;
        addChannels(channels);
    }

    // No scans: until it is stopped.
    void setClock(f64 rate, u64 scans = 0) {
        set(kSampleTimingType, kSampleClock);
        set(kSampleClockRate, rate);
        set(kSampleMode, scans != 0 ? kFinite : kContinuous);
        // A continuous task has no number of scans, so the attribute is left alone.
        if (scans != 0)
            set(kSamplesPerChannel, scans);
    }
    void setReferenceTrigger(u32 scansBefore) {
        set(kReferenceTriggerType, kDigitalEdge);
        set(kReferenceTriggerDigitalSource, u"PFI1");
        set(kPreTriggerSamples, scansBefore);
    }
    i32 verify() {
        task->verify(status);
        return takeCode();
    }

    std::vector<f64> read(u32 scans, u32 timeout = kPatience) {
        std::vector<f64> volts(scans * channelCount);
        // Shortened to what really came: if 60 of 100 scans arrive on 2 channels, 120 values are
        // returned. A test can thus tell a short read by the size.
        volts.resize(task->read(volts.data(), scans, timeout, status) * channelCount);
        return volts;
    }
    std::vector<i16> readRaw(u32 scans, u32 timeout = kPatience) {
        std::vector<i16> codes(scans * channelCount);
        codes.resize(task->readRaw(codes.data(), scans, timeout, status) * channelCount);
        return codes;
    }
    // What the counting inputs give.
    std::vector<i16> getScans(u64 first, u32 count) const {
        std::vector<i16> codes;
        // Scan by scan with the channels inside, the same order in which readRaw delivers, so the
        // two vectors can be compared directly.
        for (u64 scan = first; scan < first + count; ++scan)
            for (u32 channel = 0; channel < channelCount; ++channel)
                codes.push_back(tSimulatedDevice::getExpectedSample(device.getDescriptor(), channel, scan));
        return codes;
    }

    u32 channelCount = 0;
};

}  // namespace nTest
