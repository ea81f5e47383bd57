/*
 * Compares the serialised form of the stream settings with fixed texts, so that a field that was
 * moved, added or given another type shows. An item such as 8:1 is a tag and a value, *2 repeats
 * it, and the items follow the order of the getters. The other two tests cover setters that are
 * called with an error and the order inside a DMA configuration.
 */
#include <gtest/gtest.h>

#include "kvbufp/dma.h"
#include "kvbufp/streamProxy.h"
#include "kvbufp/streamSettings.h"
#include "support/serialisedForm.h"

namespace {

using namespace nKvBufD100;
using namespace nKvBufR100;
using nKvDiag100::tStatus2;

TEST(StreamSettings, TravelAsTheyAreLaidOut) {
    EXPECT_SERIALISED(tBufferStreamUserModeSettings, "- 8:0 8:1*2 1: 8:4 8:1*2 -", getKernelPrimitiveID(),
                      getMainBufferSizeInSampleAggregates(), getSampleAggregateSizeInBytes(),
                      getAccessorDeployment(), getBufferUpdaterDispatcherName(), getBehavior(),
                      getSleepTime(), getIsEventMessagingEnabled());
    // Six values of its own come first, then the text of tBufferStreamUserModeSettings from its
    // first dash to its last.
    EXPECT_SERIALISED(tBufferInputStreamUserModeSettings, "8:0*4 10:0 12:0 - 8:0 8:1*2 1: 8:4 8:1*2 -",
                      getMirrorBufferSizeInSampleAggregates(), getIsContinuous(),
                      getIsOverwritingInMainBufferAllowed(), getPreReferenceTriggerSampleAggregates(),
                      getTotalSampleAggregatesToAcquire(), getSampleAggregatesPerSecond());
    // The same tail follows here after five items, of which the dash belongs to the primitive ID.
    EXPECT_SERIALISED(tBufferOutputStreamUserModeSettings, "8:0*3 - 8:0 - 8:0 8:1*2 1: 8:4 8:1*2 -",
                      getIsRegenerationFromMainBufferAllowed(), getUseOnlyOnboardMemory(),
                      getDeviceFIFOTransferRequestConditionInBytes(),
                      getSampleAggregatesProducedPrimitiveID(), getSampleAggregatesProducedControlCode());
    EXPECT_SERIALISED(tBufferInputStreamKernelModeSettings, "8:1 1: -", getAccessorDeployment(),
                      getBufferUpdaterDispatcherName());
    EXPECT_SERIALISED(tBufferOutputStreamKernelModeSettings, "8:1 1: -", getAccessorDeployment(),
                      getBufferUpdaterDispatcherName());
    // The GUID takes four of the five values, and the fifth is the count of an empty
    // configuration.
    EXPECT_SERIALISED(tDMATapPrimitiveSettings, "8:0*5 -", getDeviceGUID(), getDMAConfiguration());
    EXPECT_SERIALISED(tDMATransferCoordinatorPrimitiveSettingsEx, "-*2 8:0*4 8:1 10:0 8:0*9 -",
                      getKernelModeStreamPrimitiveID(), getDMATapPrimitiveID(), getDeviceGUID(),
                      getSampleAggregateSizeInBytes(), getTotalSampleAggregatesToTransfer(),
                      getIsContinuous(), getIsOverTransferAllowed(),
                      getPageLockedBufferSizeInSampleAggregates(), getTransferThreshold(),
                      getBufferCoordinator(), getIsTransferredEventEnabled(), getIsCompleteEventEnabled(),
                      getIsErrorEventObserved(), getIsPauseEventObserved());
    EXPECT_SERIALISED(tStreamProxySettings, "1:*2 8:1 -", getCommonName(), getHostName(),
                      getSampleSizeInBytes());
    // Behind the dash of the stream's ID comes the text of tStreamProxySettings.
    EXPECT_SERIALISED(tStreamDispatcherSettings, "- 1:*2 8:1 -", getStreamPrimitiveID());
}

TEST(StreamSettings, AnErrorOnEntryChangesNothing) {
    tStatus2 status;
    tBufferInputStreamUserModeSettings block;
    block.setSleepTime(8, status);
    // With an error already in the status, a setter leaves its field as it is, so the 8 stays.
    status.code = -1;
    block.setSleepTime(99, status);
    EXPECT_EQ(block.getSleepTime(), 8u);
}

TEST(StreamSettings, ADMAConfigurationKeepsTheOrderInWhichItWasSet) {
    tStatus2 status;
    tDMAConfigParamBlock configuration;
    configuration.set(2, 1, status);
    configuration.setEnumerated(2, 7, status);
    configuration.set(0, 8, status);
    configuration.set(2, 4, status);
    // The count 3 is followed by three values for an entry, the last two being id and value: 0 2
    // 4, 1 2 7 and 0 0 8. The final set() finds its id 2 and replaces the 1 by 4 in place, while
    // the enumerated entry with the same id stays separate.
    EXPECT_EQ(nTest::describe(nTest::write(configuration)), "8:3 8:0 8:2 8:4 8:1 8:2 8:7 8:0 8:0 8:8");
}

}  // namespace
