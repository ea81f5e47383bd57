#include "kvvarox/channels/tPhysicalChannelSupplier.h"
#include "kvvarox/channels/tScalingChannelExpert.h"
#include "kvvarox/routes/sampleOutputRouteExperts.h"
#include "kvvarox/timing/tTimingExpert.h"
#include "kvvarox/timing/tWaitForNextSampleClockExpert.h"
#include "kvvarox/triggers/chipAnalogTriggerSubExperts.h"
#include "package/classRows.h"

tClassRows registerExpertClasses() {
    return tClassRows(new nKvBroker100::tClassImplementation[]{
        KV_ABSTRACT_CLASS(nSylX100::iAnalogTriggerCalibrationDataRetriever),
        KV_ABSTRACT_CLASS(nSylX100::iChipAnalogTriggerSubExpert),
        KV_ABSTRACT_CLASS(nSylX100::iRouteSpecifierStrategy),
        KV_ABSTRACT_CLASS(nSylX100::iRouteSpecifierStrategyParamBlock),
        KV_CLASS(nSylX100::tTarselSampleOutputRouteExpert),
        KV_CLASS(nSylX100::tTarselAnalogTriggerSubExpert),
        KV_CLASS(nSylX100::tQRTSampleOutputRouteExpert),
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
