// An analog-input task from its attributes to its samples. Every call does nothing once the status holds an
// error, so one look at it after the start and one after each read are enough.
#include "acquire.h"

#include <algorithm>
#include <vector>

#include "kvtaskp_task/task.h"

using namespace nKvAttributes;

void acquire(const std::string& device, const tOptions& options, tReceiver& receiver, tStatus2& status) {
    nKvExpert200::tTask task(u"", status);
    for (u32 channel = 0; channel < options.channels; ++channel) {
        const std::string name = device + "/ai" + std::to_string(channel);
        task.createChannel({}, std::u16string(name.begin(), name.end()), status);
    }
    task.setAttribute(kSampleTimingType, kSampleClock, status);
    task.setAttribute(kSampleClockRate, options.rate, status);
    task.setAttribute(kSampleMode, kFinite, status);
    task.setAttribute(kSamplesPerChannel, options.scans, status);
    task.setAttribute(kAITransferMechanism, options.usesInterrupts ? kInterrupts : kDMA, status);

    // Left alone, the buffer holds the whole record, and interrupts wait for half a FIFO of even slow scans.
    constexpr f64 kEnoughScans = 1e6, kSlowRate = 1000;
    if (const f64 enough = std::max(kEnoughScans, options.rate); options.scans > enough)
        task.setAttribute(kInputBufferSize, static_cast<u32>(enough), status);
    if (options.rate <= kSlowRate)
        task.setAttribute(kInputTransferGranule, 1, status);

    task.start(status);
    receiver.begin(task.getAttribute(kSampleClockRate, {}, status));  // the next rate that the board has

    constexpr u32 kBlock = 10'000, kTimeout = 100;  // scans; milliseconds
    std::vector<f64> volts(kBlock * options.channels);
    std::vector<i16> codes(kBlock * options.channels);
    while (status.code >= 0 && receiver.countWanted() != 0) {
        const u32 wanted = std::min(kBlock, receiver.countWanted());
        if (options.isRaw)
            receiver.take(codes.data(), task.readRaw(codes.data(), wanted, kTimeout, status));
        else
            receiver.take(volts.data(), task.read(volts.data(), wanted, kTimeout, status));
        if (status.code == kStatusTimeout)  // fewer have come so far
            status.clear();
    }
    task.stop(status);
}
