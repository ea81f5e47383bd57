/*
 * Lists the settings and supervisor classes of buffered streams, DMA and stream proxies for the
 * broker, a settings class followed by its supervisor.
 */
#include "kvbufp/registerClasses.h"

#include "kvbufp/dmaSupervisors.h"
#include "kvbufp/streamProxy.h"
#include "kvbufp/streamSupervisors.h"
#include "kvhostp/tPermanent.h"

namespace nKvBufR100 {

void registerClasses() {
    // A static local is initialised once, even with concurrent callers, so later calls change
    // nothing. The size must grow with the list, as a seventeenth row would not compile. The
    // stream settings spell their supervisor's name in getSupervisorClassName, so a rename must
    // reach that string too.
    static const tPermanent<std::array<nKvBroker100::tClassImplementation, 16>> rows{{{
        KV_CLASS(nKvBufR100::tBufferInputStreamUserModeSettings),
        KV_CLASS(nKvBufR100::tBufferInputStreamUserModeSupervisor),
        KV_CLASS(nKvBufR100::tBufferInputStreamKernelModeSettings),
        KV_CLASS(nKvBufR100::tBufferInputStreamKernelModeSupervisor),
        KV_CLASS(nKvBufR100::tBufferOutputStreamUserModeSettings),
        KV_CLASS(nKvBufR100::tBufferOutputStreamUserModeSupervisor),
        KV_CLASS(nKvBufR100::tBufferOutputStreamKernelModeSettings),
        KV_CLASS(nKvBufR100::tBufferOutputStreamKernelModeSupervisor),
        KV_CLASS(nKvBufD100::tDMATapPrimitiveSettings),
        KV_CLASS(nKvBufD100::tDMATapPrimitiveSupervisor),
        KV_CLASS(nKvBufD100::tDMATransferCoordinatorPrimitiveSettingsEx),
        KV_CLASS(nKvBufD100::tDMATransferCoordinatorPrimitiveSupervisor),
        KV_CLASS(nKvBufR100::tStreamDispatcherSettings),
        KV_CLASS(nKvBufR100::tStreamDispatcherSupervisor),
        KV_CLASS(nKvBufR100::tStreamProxySettings),
        KV_CLASS(nKvBufR100::tStreamProxySupervisor),
    }}};
}

}  // namespace nKvBufR100
