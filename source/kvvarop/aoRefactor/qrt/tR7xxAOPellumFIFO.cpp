#include "kvvarop/aoRefactor/qrt/tR7xxAOPellumFIFO.h"

#include <limits>

namespace nSylP100 {

using namespace nSylRLP100::nQRT;
using nKvChip100::runAtomically;
using nKvDiag100::tStatus2;

tR7xxAOPellumFIFO::tR7xxAOPellumFIFO(const nSylRLP100::tAOCapabilityRecord& outputs,
                                     const tSylvarRegisterMaps& maps, u32 memoryInBytes, tStatus2& status)
    : tQRT_AO_FIFO(outputs, maps, sourceOf(*maps.fpgaDispatcher, kPellumAOFIFO), status),
      ring_(*maps.fpgaOutput),
      window_(*outputs.outputWindow),
      memory_(memoryInBytes / window_.unitSizeInBytes),
      size_(memory_) {}

// The data register keeps nothing, so the samples go past its shadow.
u32 tR7xxAOPellumFIFO::write(const u16* samples, u32 bytes, tStatus2& status) {
    if (status.code < 0 || !ring_.getAddressSpace().isMapped(&status))
        return 0;
    const u32 count = bytes / u32{sizeof(u16)};
    storeSamples(ring_.getAddressSpace().base + kPellumOutputRegisters[static_cast<u32>(kOutputData)].offset,
                 samples, count);
    ring_.synchronize(&status);
    return count * u32{sizeof(u16)};
}

u32 tR7xxAOPellumFIFO::countFree(tStatus2& status) {
    const u32 read = ring_.readRegister(kOutputReadPosition, &status);
    const u32 written = ring_.readRegister(kOutputWritePosition, &status);
    return written < read ? read - written : size_ - written + read;
}

bool tR7xxAOPellumFIFO::isDataRequested(tStatus2& status) {
    return ring_.readField(kIsOutputLevelFree, &status) != 0 && status.code >= 0;
}

void tR7xxAOPellumFIFO::clear(tStatus2& status) {
    setLimits(0, 0, status);
}

void tR7xxAOPellumFIFO::setLimits(u32 lastWritten, u32 readLimit, tStatus2& status) {
    ring_.writeRegister(kOutputWriteLimit, lastWritten, &status);
    ring_.writeDirect(kSetOutputWritePosition, 0, &status);
    ring_.writeRegister(kOutputReadLimit, readLimit, &status);
    ring_.writeDirect(kSetOutputReadPosition, 0, &status);
}

// The interrupt dispatcher changes a bit of the control register too, so every change of it is an atomic
// sequence.
void tR7xxAOPellumFIFO::clearAndPrime(tStatus2& status) {
    runAtomically(ring_.getBus(), status, [&] {
        beginSamples();
        ring_.writeField(kOutputRuns, 0, &status, nKvChip100::kForced);
        setLimits(size_ - 1, total_ && *total_ < size_ ? static_cast<u32>(*total_) : size_, status);
        ring_.writeField(kOutputRuns, 1, &status, nKvChip100::kForced);
        ring_.writeField(kRestartOutput, 1, &status);
        if (!total_)
            return;
        ring_.writeRegister(kOutputTotalLow, static_cast<u32>(*total_), &status, nKvChip100::kForced);
        ring_.writeRegister(kOutputTotalHigh, static_cast<u32>(*total_ >> std::numeric_limits<u32>::digits),
                            &status, nKvChip100::kForced);
        ring_.writeField(kLoadOutputTotal, 1, &status);
    });
}

// ---- For the timing engine

void tR7xxAOPellumFIFO::setTimingContext(const tAOTimingRecord& record, iAO_DACWriteSignal& dacWrite,
                                         tStatus2& status) {
    tQRT_AO_FIFO::setTimingContext(record, dacWrite, status);
    ring_.writeRegister(kOutputControl, 0, &status);
    ring_.writeRegister(kOutputReadLimit, size_, &status);
    ring_.writeRegister(kOutputWriteLimit, size_ - 1, &status);
    ring_.writeField(kOutputRequestEntries, 0, &status);
    clear(status);
}

// DMA does not go by the request level. So the level is set to that of an empty ring, and then tells an empty
// ring from a full one.
void tR7xxAOPellumFIFO::commitFIFO(tStatus2& status) {
    const bool isByDMA = dmaChannel_ != kNoChannel;
    disableFIFOHandler(status);
    runAtomically(ring_.getBus(), status, [&] {
        ring_.setField(kOutputDMA, 0, &status);
        ring_.writeField(kOutputIsCommitted, 0, &status);
        takeSizes(status);
        ring_.writeField(kOutputRequestEntries, isByDMA ? 0 : size_ - requestLevel_, &status);
        ring_.setField(kOutputDMA, isByDMA, &status);
        routeRequests(status);
        ring_.writeField(kOutputIsCommitted, 1, &status);
    });
}

void tR7xxAOPellumFIFO::takeSizes(tStatus2& status) {
    const tAOTimingRecord& record = *record_;
    const u32 entry = window_.unitSizeInBytes;
    const bool hasOwn = record.hasOwnMemoryWindow != 0, regenerates = record.regeneratesFromFIFO != 0;
    const u32 size = hasOwn ? record.memoryWindow / entry : memory_;
    const u32 half =
        hasOwn ? record.halfWindow / entry : std::min(window_.halfLevelInBytes / entry, size / 2);
    const u64 total = record.totalBytes / entry + (record.totalBytes % entry != 0);
    const bool hasTotal =
        record.takesSamplesFromFIFO != 0 && (record.stopMode == kAOEndsWithLastBuffer || regenerates);
    // With any of these the ring would put out what was never written, or overwrite what still waits.
    if (size == 0 || size > memory_ || half > size ||
        (hasTotal && (total == 0 || (regenerates && total > size))))
        raise(status, kStatusInconsistent);
    if (status.code < 0)
        return;
    size_ = size;
    requestLevel_ = record.requestCondition == kAORequestWhenEmpty ? 0 : half;
    // A run that does not repeat in the ring may end with a spare update, which an entry holds.
    const bool takesSpare = total > size && dmaChannel_ != kNoChannel;
    total_ = hasTotal ? std::optional(total + takesSpare) : std::nullopt;
    regenerates_ = regenerates;
}

}  // namespace nSylP100
