/*
 * Gives the report items their fixed numbers, as a plain u32 enum that converts to the item number
 * tStatus2Description takes. The numbers are written to streams as they are, so changing one would
 * give stored items another label. A number that is not listed is still accepted and shown as, for
 * example, "Item 3".
 */
#pragma once

#include "kvhostp/hostTypes.h"

namespace nKvDiag100 {

// The numbers under which a description holds its items. Anything may stand under any number; it only decides
// the label in the text.
// clang-format off
enum tItemNumber : u32 {
    kItemChannel                   =   0,
    // Also the number under which getDeviceGUID looks for a tGUIDReportable, so a device stored
    // elsewhere is not found by it.
    kItemDevice                    =   1,
    kItemTerminal                  =   2,
    kItemSource                    =   5,
    kItemAllowedValues             =  19,
    // Shows the same label as kItemValue; only the number tells them apart.
    kItemConflictingValue          =  25,
    kItemPhysicalChannel           =  30,
    kItemNewChannel                =  31,
    kItemRequestedValue            =  36,
    kItemAllowedSources            =  42,
    kItemAttribute                 =  43,
    kItemTaskChannelCount          =  45,
    kItemSamplesPerChannel         =  48,
    kItemChannelCount              =  51,
    kItemScanEntriesNeeded         =  67,
    kItemScanEntriesAvailable      =  68,
    kItemRequestedChannel          =  69,
    kItemRate                      =  81,
    kItemValue                     =  83,
    kItemBufferSize                =  84,
    kItemMinimumPostTriggerSamples =  85,
    kItemOtherValue                = 100,
    kItemPhysicalChannelName       = 108,
    kItemMaximum                   = 115,
    kItemMinimum                   = 116,
    kItemMissingAttribute          = 122,
    kItemMaximumRate               = 136,
    kItemFIFOSize                  = 141,
    kItemCustomScale               = 145,
    kItemMaximumSamples            = 153,
    kItemProperty                  = 166,
    kItemLowLimit                  = 179,
    kItemHighLimit                 = 180,
    kItemTimeout                   = 200,
    kItemMaximumPostTriggerSamples = 205,
    kItemCurrentValue              = 227,
    // A new number also needs a row in kLabels to get a label of its own.
    kItemOnboardSamples            = 263,
};
// clang-format on

}  // namespace nKvDiag100
