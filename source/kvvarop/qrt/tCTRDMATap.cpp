/*
 * Routes a counter's DMA request by writing its channel field and, on boards with a selector, its
 * selector bit. Both directions write under one register group and keep a flag per counter, which
 * the header's queries report. Counter numbers from 2 up are ignored.
 */
#include "kvvarop/qrt/tCTRDMATap.h"

#include "kvvarop/qrt/tSylvarRegisterMaps.h"

namespace nSylP100 {

using namespace nSylRLP100;
using namespace nSylRLP100::nQRT;

namespace {

constexpr tBoardField kCounterSelectors[] = {kCounter0DMA, kCounter1DMA};
constexpr tBoardField kCounterChannels[] = {kCounter0DMAChannel, kCounter1DMAChannel};

}  // namespace

// The two counters share both registers, which have one group.
void tCTRDMATap::enable(u32 counter, u32 dmaChannel, u32 useSelector, tStatus2& status) {
    if (status.code < 0 || counter >= isEnabled_.size())
        return;
    const tGroupGuard counters(board_, kCounterDMARoutingGroup, &status);
    if (hasSelector_ && useSelector != 0)
        board_.writeField(kCounterSelectors[counter], 1, &status);
    board_.writeField(kCounterChannels[counter], getDMAChannelBit(dmaChannel), &status);
    if (status.code >= 0)
        isEnabled_[counter] = true;
}

void tCTRDMATap::disable(u32 counter, tStatus2* status) {
    if (counter >= isEnabled_.size())
        return;
    // Works on a fresh status, so the fields are cleared even when the caller already carries an
    // error; the caller may also pass null.
    tStatus2 own;
    const tGroupGuard counters(board_, kCounterDMARoutingGroup, &own);
    if (hasSelector_)
        board_.writeField(kCounterSelectors[counter], 0, &own);
    board_.writeField(kCounterChannels[counter], 0, &own);
    isEnabled_[counter] = false;
    if (status != nullptr)
        status->mergeStatus(own);
}

}  // namespace nSylP100
