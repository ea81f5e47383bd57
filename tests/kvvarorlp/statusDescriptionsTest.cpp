/*
 * Checks the descriptions that travel with an error status: the items they collect, the text they
 * print, and what remains of them when memory runs out. Items are printed in the order they were
 * added, as label and value pairs joined by semicolons.
 */
#include "kvvarorlp/statusDescriptions.h"

#include <gtest/gtest.h>

#include "kvvarorlp/statusHelpers.h"

using namespace nSylR100::nKvUmbrel_1_0;
using namespace nKvDiag100;

TEST(statusDescriptions, tellWhatAnErrorIsAbout) {
    const nKvBroker100::tGUID device({1, 2, 3, 4});
    tStatus2 status;
    {
        tGenericStatusDescription description;
        description.addGUIDReportItem(kItemDevice, device);
        description.addWideStringReportItem(kItemTerminal, u"PFI2");
        description.addNarrowStringReportItem(kItemSource, "\xB5V");
        // The status must keep the description beyond this block, since it is read after the local
        // one is gone.
        status.setStatusCodeWithDescription(kStatusTerminalInUse, description, "sylrp", "", 0);
    }
    EXPECT_EQ(*status.getDescription()->getDeviceGUID(), device);
    tStatus2 printing;
    // Just the end is compared, as the device item added first is printed ahead of it. The narrow
    // byte 0xB5 comes out as the character U+00B5.
    EXPECT_TRUE(status.getDescription()
                    ->toString(nKvDiag100::tPlainReportableTranslator(), printing)
                    .ends_with(u"Terminal: PFI2; Source: \u00B5V"));
}

TEST(statusDescriptions, listConflictingAttributes) {
    tConflictingAttributesStatusDescription description;
    description.addConflict(6287, 10204);
    description.addConflict(308, 7u);
    description.addConflict(309, 0.5);
    description.addConflict(310, u"ai0");
    tStatus2 status;
    EXPECT_EQ(description.toString(nKvDiag100::tPlainReportableTranslator(), status),
              u"Property: 6287; Value: 10204; Property: 308; Value: 7; Property: 309; Value: 0.5; "
              u"Property: 310; Value: ai0");
}

TEST(statusDescriptions, shrinkWithoutMemory) {
    tGenericStatusDescription description;
    description.addNarrowStringReportItem(kItemTerminal, "PFI0");
    {
        // No allocation succeeds until the end of this block.
        const nKvHostSim::tAllocationLimit noMemory(0);
        description.addNarrowStringReportItem(kItemSource, "PFI1");
    }
    description.addNarrowStringReportItem(kItemAllowedSources, "PFI2");
    // One failed addition closes the description for good: PFI2 is dropped although memory is
    // back, and PFI0 stays.
    EXPECT_EQ(description.getReportItems().size(), 1u);

    // A value never comes to stand behind the attribute before its own.
    tConflictingAttributesStatusDescription conflicts;
    {
        const nKvHostSim::tAllocationLimit noMemory(0);
        conflicts.addConflict(308, 7u);
    }
    EXPECT_TRUE(conflicts.addConflict(309, 0.5).getReportItems().empty());
}
