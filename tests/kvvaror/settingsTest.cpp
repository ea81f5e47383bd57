/*
 * Fixes the serialised form of settings blocks, of the records inside them and of some library
 * types, by comparing default objects with a written pattern. A pattern lists the items in the
 * order of the stream, as kind and value, with *n for repetition. Further tests give fields
 * distinct values where the defaults can't show the order, and check what happens when an error
 * stands at entry. The last one covers how a line filter identifier compares, hashes, refuses bad
 * lines and clones.
 */
#include <gtest/gtest.h>

#include "kvdigrp/immediateDigital.h"
#include "kvroute2p/tRouteSupervisor.h"
#include "kvvaror/children/tRemoteChildDeviceDisabler.h"
#include "kvvaror/settings/aiSettings.h"
#include "kvvaror/settings/aoSettings.h"
#include "kvvaror/settings/calibrationSettings.h"
#include "kvvaror/settings/cdioSettings.h"
#include "kvvaror/settings/tTarselLineFilterIdentifier.h"
#include "kvvaror/settings/tarselSettings.h"
#include "support/loadedModule.h"
#include "support/serialisedForm.h"

using namespace nKvBroker100;
using namespace nSylP100;
using namespace nSylR100;
using nTest::describe;
using nTest::expand;
using nTest::write;

// The patterns hold defaults as well as order, so changing the initial value of a field fails here
// just as moving it does. In the first line, 8:1 says that acceptsStart begins as 1.
TEST(settings, eachBlockTravelsAsItIsLaidOut) {
    EXPECT_SERIALISED(tAISubsystemSettings, "ID 8:1 -", primitiveId, acceptsStart);
    EXPECT_SERIALISED(tAIADCSettings, "ID 8:0 - -", primitiveId, converterValueList, converterValue);
    EXPECT_SERIALISED(tAIDeviceFIFOSettings, "7:0*2 8:1 8:0*3 - ID -", requestCondition, thresholdSelect,
                      transferBlockSize, fifoMode, customLevel, dualLevel, sampleWidth, primitiveId);
    EXPECT_SERIALISED(tAIDMATapSettings, "ID -*3 8:0*2 ID 8:0*2 -", primitiveId, fifoSupervisorID,
                      dmaChannelSupervisorID, transferCoordinatorSupervisorID, readsRemainder, streamFlag,
                      dmaChannelId, spare, streamOverride);
    EXPECT_SERIALISED(tAIInterruptTapSettings, "-*2 ID -", bufferSupervisorID, fifoSupervisorID, primitiveId);
    // The five 8:0 after the unit 8:4 are the four skip counts and skipping. The 8:0*4 further on
    // is timeValue, which is written as four words.
    EXPECT_SERIALISED(tAIImmediateTapSettings,
                      "10:0 8:1 8:0 8:100 8:0*2 8:1 - 8:4 8:0*5 - 8:0 8:0*4 8:1 8:0*3 ID -", processID,
                      primed, counted, backlogGraceReads, backlogIsWarning, draining, waiterMode, timeout,
                      timeoutUnit, skipBeforeFirst, skipBeforeLater, skipAfterFirst, skipAfterLater, skipping,
                      schedulerActionID, timedLoopAttachKind, timeValue, sampleAggregateSize, spare1, spare2,
                      streamMode, primitiveId);
    EXPECT_SERIALISED(tAIWFNSCSettings, "7:0 7:1 8:100 8:1 8:0 ID -", missedClockIsWarning, waitMode,
                      uncheckedWaits, waitAfterMiss, skipWait, primitiveId);
    EXPECT_SERIALISED(tAIScanningFrontEndSettings, "8:0*2 ID 8:0 - -", channels, frontEndSetting, primitiveId,
                      frontEndValueList, frontEndValue);
    // A source takes two items, 7:0 7:-1, and a trigger four, 7:0 7:-1*3, so convertSource and
    // scanStart can be found in the pattern by their shape. Mind the order of the load values:
    // si2LoadB comes before si2LoadA, but siLoadA before siLoadB.
    EXPECT_SERIALISED(tAITimingControllerSettings,
                      "10:0 8:0 7:0 8:0*2 7:0 7:0 7:-1 7:0 8:0*3 8:1 7:0 7:-1*3 7:0 7:-1*3 7:0 7:-1 7:0 7:-1 "
                      "8:0*2 7:0 8:1 8:0 7:0 7:-1*3 7:1 7:0 7:-1*3 8:0*6 - 8:0*2 ID 8:0 - 10:0 -",
                      processID, sourcesEnabled, timingMode, earlyStopExpected, retriggerable, convertOption,
                      convertSource, siClockOverride, si2LoadB, si2LoadA, sampleEndPeriod, internalConvert,
                      scanStart, scanStop, siTimebase, pauseTrigger, siLoadA, siLoadB, siOption, divisor,
                      auxiliaryCount, recordStart, acquisitionKind, recordReference, preTriggerScans,
                      scanCount, recordStartOption1, recordStartOption2, spare1, spare2, schedulerActionID,
                      timedLoopAttachKind, sampleStartPeriod, primitiveId, timingValueList, timingValue,
                      timingValue64);
    EXPECT_SERIALISED(tAnalogTriggerSettings, "7:0*2 6:0*2 7:0 8:0 - ID -", sourceSelector, triggerMode,
                      upperThreshold, lowerThreshold, coupling, channel, spare, primitiveId);

    EXPECT_SERIALISED(tAO_DACSettings, "8:0*2 -", channels, auxWord);
    EXPECT_SERIALISED(tAO_DMAWriterSettings, "7:0 8:0 -*3 1: ID -", isContinuous, useOnlyOnboardMemory,
                      dmaChannelSupervisorID, transferCoordinatorSupervisorID, timingSupervisorID,
                      factoryClassName, identifier);
    EXPECT_SERIALISED(tAOImmedWriterSettings, "8:0*2 -*2 1: 8:0 -", stride, softwareUpdate, dacSupervisorID,
                      timingSupervisorID, factoryClassName, noDoneEvents);
    EXPECT_SERIALISED(tAOInterruptWriterSettings, "10:0 8:0*3 7:0 8:0*3 -*2 1: -", totalBytes, refillBytes,
                      altRefillBytes, maxBytesPerInterrupt, isContinuous, useOnlyOnboardMemory, prefillBytes,
                      adaptiveRefill, timingSupervisorID, outputBufferSupervisorID, factoryClassName);
    // Begins with the whole pattern of tAOTimingRecord, which is written in place. A change to
    // that record must be made here and in the test of the records.
    EXPECT_SERIALISED(tAORefactorTimingSettings,
                      "8:0*4 7:0 7:1*2 7:0 7:1 7:0 8:2 7:0*3 8:1 7:0 8:0 8:0 8:1 8:0*3 10:0 8:0 ID 8:0*3 -",
                      timingRecord, identifier, auxWord, noRuntimeControl, refuseCommit);
    // The first three items are tAOWFNSCRecord, again written in place.
    EXPECT_SERIALISED(tAOWaitForNextSampleClockSettings, "8:100 8:0 7:1 - 8:0 -", wfnscRecord,
                      timingSupervisorID, skipWait);

    EXPECT_SERIALISED(tCDIFIFOSettings, "7:0 8:1 ID -", transferCondition, fifoModeWord, primitiveId);
    EXPECT_SERIALISED(tCDOFIFOSettings, "7:0 8:1 ID -", transferCondition, fifoModeWord, primitiveId);
    EXPECT_SERIALISED(tCDIDMATapSettings, "ID -*2 7:0 ID -", primitiveId, dmaChannelSupervisorId,
                      transferCoordinatorSupervisorId, sampleMode, auxiliaryId);
    EXPECT_SERIALISED(tCDODMATapSettings, "ID -*2 7:0*3 ID -", primitiveId, dmaChannelSupervisorId,
                      transferCoordinatorSupervisorId, sampleMode, sampleCount, fifoRequestCount,
                      auxiliaryId);
    // The interrupt and immediate taps start with sample mode 3, the DMA taps above with 0.
    EXPECT_SERIALISED(tCDIInterruptTapSettings, "-*2 8:0 7:3 8:0*2 ID -", bufferSupervisorId,
                      fifoSupervisorId, samplesPerInterrupt, sampleMode, samplesPerTransfer, totalSamples,
                      primitiveId);
    // Differs from the input tap by one more 8:0, the initialFill before the identifier.
    EXPECT_SERIALISED(tCDOInterruptTapSettings, "-*2 8:0 7:3 8:0*3 ID -", bufferSupervisorId,
                      fifoSupervisorId, samplesPerInterrupt, sampleMode, samplesPerTransfer, totalSamples,
                      initialFill, primitiveId);
    EXPECT_SERIALISED(tCDIImmediateTapSettings, "- 8:0 7:3 8:0*3 8:0*4 ID -", fifoSupervisorId, fifoSize,
                      sampleMode, totalSamples, keepNewest, warnOnLeftovers, samplePeriod, primitiveId);
    EXPECT_SERIALISED(tCDOImmediateTapSettings, "- 8:0 7:3 8:0*3 ID -", fifoSupervisorId, fifoSize,
                      sampleMode, totalSamples, spare, writeAndWait, primitiveId);

    EXPECT_SERIALISED(tCalPWMSettings, "ID -", primitiveId);
    EXPECT_SERIALISED(tTemperatureSensorSettings, "ID -", primitiveId);
    EXPECT_SERIALISED(tRefVoltageControllerSettings, "ID -", primitiveId);
    EXPECT_SERIALISED(tEEPROMSettings, "ID - -", primitiveId, eepromSetting);
    // Five words for two fields: one for productID and four for the GUID.
    EXPECT_SERIALISED(tRemotingCalibrationManagerSettings, "8:0*5 1: -", productID, deviceGUID,
                      managerClassName);
    EXPECT_SERIALISED(tRemoteChildDeviceDisablerSettings, "8:0*4 -", deviceGUID);

    // Here the - stands in front and belongs to none of the listed fields, whereas the blocks
    // above end with it. tTarselLineFilterSettings is laid out the same way.
    EXPECT_SERIALISED(tTarselFREQOUTPrimitiveSettings, "- ID 8:0 6:1", primitiveId, clockSelectFlag, divider);
    EXPECT_SERIALISED(tChangeDetectionSettings, "-*3 ID 8:0*5 10:0 -", digitalInputSupervisorID,
                      dmaTapSupervisorID, schedulerActionID, primitiveId, risingLines, fallingLines,
                      changeDetectionMode, sampleWidth, spare, spareValue);
    EXPECT_SERIALISED(tTarselLineFilterSettings, "- ID 8:0", primitiveId, lineFilters);
}

// The patterns of the records are the pieces of which the block patterns are made, so a mismatch
// here explains one there.
TEST(settings, eachRecordTravelsAsItIsLaidOut) {
    // The range is written as two numbers of three items, by default -10 and 10. negativeInput
    // comes before positiveInput, whose default is 257.
    EXPECT_SERIALISED(
        tAIChannelEntry,
        "8:0*3 7:-10 5:0 5:1 7:10 5:0 5:1 7:0 7:257 7:0 8:0*4 7:4 8:0*2 7:0 7:0 5:0 5:1 7:33 7:0 8:0",
        isGroupEnd, reserved, interval, range, negativeInput, positiveInput, coupling, channel, filter,
        autoZero, reserved2, bridge, bridgeOption1, bridgeOption2, excitation, measurement, resistance,
        extra);
    EXPECT_SERIALISED(nSylRLP100::tScaledNumber, "7:0 5:0 5:1", mantissa, power, unit);
    EXPECT_SERIALISED(nSylRLP100::tScaledRange, "7:0 5:0 5:1 7:0 5:0 5:1", minimum, maximum);
    // The kind comes first, followed by the three items of a tScaledNumber.
    EXPECT_SERIALISED(nSylRLP100::tKindedValue, "7:0 7:0 5:0 5:1", kind, value);
    EXPECT_SERIALISED(tSourceSetting, "7:0 7:-1", source, polarity);
    EXPECT_SERIALISED(tTriggerSetting, "7:0 7:-1*3", source, polarity, edge, synchronous);
    EXPECT_SERIALISED(tAODACChannelRecord, "8:0 7:0 7:1 7:0*2 7:7", channel, updateMode, polarity, reserved,
                      referenceSource, offsetSource);
    // The same items as tAODACChannelRecord, followed by the identifier.
    EXPECT_SERIALISED(tAO_DACChannelRecord, "8:0 7:0 7:1 7:0*2 7:7 ID", record, identifier);
    EXPECT_SERIALISED(
        tAOTimingRecord, "8:0*4 7:0 7:1*2 7:0 7:1 7:0 8:2 7:0*3 8:1 7:0 8:0 8:0 8:1 8:0*3 10:0 8:0",
        updateInterval, firstBufferUpdates, laterBufferUpdates, buffers, stopMode, startEdge,
        startSynchronous, startOption, triggerOnce, startDelayOption, startDelay, stopOption1, stopOption2,
        stopOption3, takesSamplesFromFIFO, requestCondition, regeneratesFromFIFO, channels,
        waitsForPendingWrites, padsOddScans, hasOwnMemoryWindow, memoryWindow, totalBytes, halfWindow);
    EXPECT_SERIALISED(tAOWFNSCRecord, "8:100 8:0 7:1", exemptWaits, lateIsWarning, pollingMode);
    EXPECT_SERIALISED(lineFilterEntry, "8:0*3", lineGroup, line, filter);
}

TEST(settings, theLibrariesBlocksTravelAsTheyAreLaidOut) {
    EXPECT_SERIALISED(nKvDigR110::tImmedDigSettings, "ID 8:0*7 -", getPrimitiveIdentifier(), getLineMask(),
                      getSelectedLineMask(), getLineMode(), getInitialWriteMask(), getOverrideMask(),
                      getOverrideValues(), getBypass());
    EXPECT_SERIALISED(nKvDigR100::tImmedDigPort, "8:0 - 8:1 8:4", lineMask, immedPrimitiveID, rawDataWidth,
                      primitiveWidth);
    // A list is written as its length and then its entries: 8:1 is one port, and 8:0 - 8:1 8:4 is
    // that port as in the pattern above. A default block thus already has a port.
    EXPECT_SERIALISED(nKvDigR100::tImmedDigStreamSettings, "8:1 8:0 - 8:1 8:4 -", getPorts());
    EXPECT_SERIALISED(nKvDigR100::tDigStreamSettings, "- 8:1 8:4 8:1 -", getReaderPrimitiveID(),
                      getRawDataWidth(), getPrimitiveWidth(), getReadOnDemand());
    EXPECT_SERIALISED(nKvRoute210::tRoute, "1:*2 8:0", source, destination, modifiers);
    // The six zeros fit four words for the device and one length for each of the two empty lists.
    EXPECT_SERIALISED(nKvRoute210::tRouteSettings, "8:0*6 -", device, routes, terminals);
}

TEST(settings, valuesThatTravelInAnOrderOfTheirOwn) {
    tAnalogTriggerSettings trigger;
    // Distinct values tell the neighbours apart: coupling appears as -3 before channel as 7, the
    // reverse of the order in which they are set here.
    trigger.channel = 7;
    trigger.coupling = nSylP100::tComparatorCoupling{-3};
    EXPECT_EQ(describe(write(trigger)), expand("7:0*2 6:0*2 7:-3 8:7 - ID -"));

    tAIImmediateTapSettings tap;
    // The words go out from the last to the first, as 4 3 2 1. The further 8:1 in the search text
    // is the default of sampleAggregateSize, which follows them.
    tap.timeValue.words = {1, 2, 3, 4};
    EXPECT_NE(describe(write(tap)).find("8:4 8:3 8:2 8:1 8:1"), std::string::npos);

    tTarselLineFilterSettings filters;
    // An entry is filled as line, filter, group but written as group, line, filter. After the
    // length 2 the first entry gives 0, 3, 2 and the second 1, 1, 1, which the pattern shortens to
    // 8:1*3.
    filters.lineFilters = {{3, kMediumFilter}, {1, kSmallFilter, kFilteredTriggers}};
    const std::vector<u8> bytes = write(filters);
    EXPECT_EQ(describe(bytes), expand("- ID 8:2 8:0 8:3 8:2 8:1*3"));
    tTarselLineFilterSettings target;
    // One entry stands here before the read and two arrive, hence 3. A target that is to equal the
    // source must start with an empty list.
    target.lineFilters = {{5, kSmallFilter}};
    tBufferObjectReader reader(bytes);
    target.readExternal(reader, nullptr);
    EXPECT_EQ(target.lineFilters.size(), 3u) << "the entries read join the one that stood there";
}

TEST(settings, anErrorOnEntryStopsAllButTheBlocksWithoutACheck) {
    // Counts the calls and ignores the status, so that the count shows whether a block looks at
    // the error itself before it writes.
    struct tCountingWriter : iObjectWriter {
        u32 calls = 0;
        void writeString(std::string_view, i32*) override { ++calls; }
        void writeWideString(std::u16string_view, i32*) override { ++calls; }
        void writeI16(i16, i32*) override { ++calls; }
        void writeU16(u16, i32*) override { ++calls; }
        void writeI32(i32, i32*) override { ++calls; }
        void writeU32(u32, i32*) override { ++calls; }
        void writeU64(u64, i32*) override { ++calls; }
        void writeF64(f64, i32*) override { ++calls; }
    } writer;
    // The error is there before the first write. The timing controller block then writes nothing,
    // the FREQOUT block writes regardless, and neither replaces the code.
    i32 code = kStatusInconsistent;
    tAITimingControllerSettings().writeExternal(writer, &code);
    EXPECT_EQ(writer.calls, 0u);
    tTarselFREQOUTPrimitiveSettings().writeExternal(writer, &code);
    EXPECT_GT(writer.calls, 0u);
    EXPECT_EQ(code, kStatusInconsistent);
}

TEST(settings, aLineFilterIdentifierComparesDeviceAndLines) {
    nKvDiag100::tStatus2 status;
    const nKvRt100::tGUIDIdentifier one(tGUID(std::array<u32, 4>{1})), other(tGUID(std::array<u32, 4>{2}));
    tTarselLineFilterIdentifier a, b;
    a.setDeviceId(one, status);
    b.setDeviceId(one, status);
    // One filter is enough to make the two unequal although the device is the same.
    a.setFilter(3, kFilteredPFI, kMediumFilter, status);
    EXPECT_FALSE(a.equalTo(b));
    b.setFilter(3, kFilteredPFI, kMediumFilter, status);
    // A wrong group is ignored without an error, as the status of 0 checked further down shows,
    // while a wrong line is reported.
    b.setFilter(0, 2, 1, status);  // no such group
    EXPECT_TRUE(a.equalTo(b));
    b.setDeviceId(other, status);
    EXPECT_FALSE(a.equalTo(b));
    // The identifiers are unequal at this point but share a hash, so the device has no part in it.
    // That is allowed: equal identifiers must have equal hashes, unequal ones may.
    EXPECT_EQ(a.getHashCode(), b.getHashCode());

    // The bytes serve as a snapshot to show that the refused calls below leave no trace.
    const std::vector<u8> before = write(a);
    EXPECT_EQ(status.code, 0);
    a.setFilter(16, kFilteredPFI, kSmallFilter, status);
    EXPECT_EQ(status.code, kStatusInconsistent);
    // Must come before the second attempt, which would otherwise find the old code and prove
    // nothing.
    status.clear();
    a.setFilter(8, kFilteredTriggers, kSmallFilter, status);
    EXPECT_EQ(status.code, kStatusInconsistent);
    EXPECT_EQ(write(a), before) << "a line out of range changes nothing";

    i32 code = 0;
    // The clone comes back as a general object, so it has to be cast to iResourceIdentifier before
    // equalTo() can take it; the null check comes first because it is dereferenced there.
    const auto copy = a.clone(&code);
    ASSERT_NE(copy, nullptr);
    EXPECT_TRUE(a.equalTo(*castTo<nKvRt100::iResourceIdentifier>(copy.get())));
}
