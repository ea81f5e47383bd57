#include "kvvarox/accessories/accessoriesExperts.h"
#include "kvvarox/accessories/connectionExperts.h"
#include "kvvarox/accessories/rangeInitializers.h"
#include "kvvarox/accessories/tChildAccessoriesPhysicalChannelMapper.h"
#include "kvvarox/ai/tAIDeviceExpert.h"
#include "kvvarox/ai/tAISampleLevelTimingExpert.h"
#include "kvvarox/ao/tAORefactorDeviceExpert.h"
#include "kvvarox/cdio/streamBuilders.h"
#include "kvvarox/cdio/tCDIOChannelExpert.h"
#include "kvvarox/cdio/tCDIODeviceExpert.h"
#include "kvvarox/channels/tPhysicalChannelSupplier.h"
#include "kvvarox/channels/tScalingChannelExpert.h"
#include "kvvarox/retrievers/storedRetrievers.h"
#include "kvvarox/routes/sampleOutputRouteExperts.h"
#include "kvvarox/tarsel/ctr/frequencyOutputExperts.h"
#include "kvvarox/tarsel/tTarselLineFilterExpert.h"
#include "kvvarox/timing/tTimingExpert.h"
#include "kvvarox/timing/tWaitForNextSampleClockExpert.h"
#include "kvvarox/triggers/chipAnalogTriggerSubExperts.h"
#include "package/classRows.h"

tClassRows registerAccessoryRangeClasses() {
    return tClassRows(new nKvBroker100::tClassImplementation[13]{
        KV_CLASS(nSylX100::tTQ_701CJCChanARI),
        KV_CLASS(nSylX100::tTQ_701AIChanARI),
        KV_CLASS(nSylX100::tTQ_601CJCChanARI),
        KV_CLASS(nSylX100::tTQ_601AIChanARI),
        KV_CLASS(nSylX100::tTQ_602CJCChanARI),
        KV_CLASS(nSylX100::tTQ_602AIChanARI),
        KV_CLASS(nSylX100::tTQ_803CJCChanARI),
        KV_CLASS(nSylX100::tTQ_803AIChanARI),
        KV_CLASS(nSylX100::tTQ_701CJCSensorARI),
        KV_CLASS(nSylX100::tTQ_601CJCSensorARI),
        KV_CLASS(nSylX100::tTQ_803CJCSensorARI),
        KV_CLASS(nSylX100::tTQ_602CJCSensorARI),
        KV_CLASS(nSylX100::nICTempSensor::tSensorChannelARI),
    });
}

tClassRows registerExpertClasses() {
    return tClassRows(new nKvBroker100::tClassImplementation[50]{
        KV_CLASS(nSylX100::tAccessoriesChannelExpert),
        KV_CLASS(nSylX100::tAccessoriesDeviceExpert),
        KV_CLASS(nSylX100::tChildAccessoriesPhysicalChannelMapper),
        KV_CLASS(nSylX100::tConnectionExpert),
        KV_ABSTRACT_CLASS(nSylX100::iAICalibrationDataRetriever),
        KV_CLASS(nSylX100::tAIChannelExpert),
        KV_CLASS(nSylX100::tAIDeviceExpert),
        KV_CLASS(nSylX100::tAISampleLevelTimingExpert),
        KV_ABSTRACT_CLASS(nSylX100::tAITimingExpert),
        KV_CLASS(nSylX100::tDummyAICalibrationDataRetriever),
        KV_ABSTRACT_CLASS(nSylX100::iAOCalibrationDataRetriever),
        KV_CLASS(nSylX100::tAODeviceExpert),
        KV_CLASS(nSylX100::tDummyAOCalibrationDataRetriever),
        KV_CLASS(nSylX100::tAORefactorChannelExpert),
        KV_CLASS(nSylX100::tAORefactorDeviceExpert),
        KV_CLASS(nSylX100::tAORefactorTimingExpert),
        KV_CLASS(nSylX100::tCDIOChannelExpert),
        KV_CLASS(nSylX100::tCDIODeviceExpert),
        KV_CLASS(nSylX100::tCDIOInputStreamSettingsBuilder),
        KV_CLASS(nSylX100::tCDIOOutputStreamSettingsBuilder),
        KV_CLASS(nSylX100::tVaroDigDeviceExpert),
        KV_CLASS(nSylX100::tNonTristatingDigChannelExpert),
        KV_CLASS(nSylX100::tNonTristatingDigDeviceExpert),
        KV_ABSTRACT_CLASS(nSylX100::iAnalogTriggerCalibrationDataRetriever),
        KV_ABSTRACT_CLASS(nSylX100::iCapsProvider),
        KV_ABSTRACT_CLASS(nSylX100::iChipAnalogTriggerSubExpert),
        KV_ABSTRACT_CLASS(nSylX100::iRouteSpecifierStrategy),
        KV_ABSTRACT_CLASS(nSylX100::iRouteSpecifierStrategyParamBlock),
        KV_CLASS(nSylX100::tTarselSampleOutputRouteExpert),
        KV_CLASS(nSylX100::tTarselFREQOUTDeviceExpert),
        KV_CLASS(nSylX100::tTarselFREQOUTTimingExpert),
        KV_CLASS(nSylX100::tTarselSylvarAICalibrationDataRetriever),
        KV_CLASS(nSylX100::tTarselSylvarAOCalibrationDataRetriever),
        KV_CLASS(nSylX100::tTarselAnalogTriggerSubExpert),
        KV_CLASS(nSylX100::tTarselLineFilterExpert),
        KV_CLASS(nSylX100::tQRTSampleOutputRouteExpert),
        KV_CLASS(nSylX100::tR753_R763AnalogTriggerCalibrationDataRetriever),
        KV_CLASS(nSylX100::tQRTAnalogTriggerSubExpert),
        KV_ABSTRACT_CLASS(nSylX100::tChannelExpertScaler),
        KV_CLASS(nSylX100::tFixedFreqTimebaseSubExpert),
        KV_CLASS(nSylX100::tMasterTimebaseSubExpert),
        KV_CLASS(nSylX100::tVaroPhysicalChannelSupplier),
        KV_CLASS(nSylX100::tRTGRouteSpecifierStrategy),
        KV_CLASS(nSylX100::tRTGRouteSpecifierStrategyParamBlock),
        KV_CLASS(nSylX100::tPhysicalChannelSupplier),
        KV_CLASS(nSylX100::tOutputRouteExpert),
        KV_ABSTRACT_CLASS(nSylX100::tScalingChannelExpert),
        KV_ABSTRACT_CLASS(nSylX100::tTimebaseSubExpert),
        KV_CLASS(nSylX100::tTimingExpert),
        KV_CLASS(nSylX100::tWaitForNextSampleClockExpert),
    });
}
