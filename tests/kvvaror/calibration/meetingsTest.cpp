#include "kvvaror/access/driverControls.h"
#include "kvvaror/driver/tDriverInitializer.h"
#include "support/loadedModule.h"
#include "support/tCalibrationRig.h"
#include "support/tProxyWithMishap.h"

// Clients of a board beside its reset, its removal and its start.

using namespace nTest;

namespace {

TEST(Meetings, ARefreshThatLosesItsBoardLeavesTheNextOneAlone) {
    tCalibrationRig rig({tModel::kR753});
    rig.restart();
    tProxyWithMishap proxy(rig.kGUID,
                           {.code = nSylR100::kDriverDownload,
                            .before = [&] { rig.remove(); },
                            .after = [&] { EXPECT_EQ(rig.start(), 0); }},
                           rig.status);
    tStatus2 status;
    nSylR100::tDriverInitializer::bringUp(proxy, rig.descriptor, status);
    EXPECT_EQ(status.code, kStatusObjectMissing);
    EXPECT_EQ(rig.verify(), 0);
}

}  // namespace
