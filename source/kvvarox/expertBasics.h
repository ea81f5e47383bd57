#pragma once

#include "kvtaskp/attributeNames.h"
#include "kvtaskp/experts.h"
#include "kvvarorlp/boards/terminalNames.h"
#include "kvvarorlp/statusDescriptions.h"
#include "kvvarorlp/values/tolerance.h"

// The framework's words that every expert uses, under their short names.
namespace nSylX100 {

using namespace nKvAttributes;
namespace nTerminal = nSylRLP100::nTerminal;

using nKvBroker100::castTo;
using nKvBroker100::iObjectWriter;
using nKvBroker100::tGUID;
using nKvDiag100::tReportID;
using nKvDiag100::tStatus2;
using enum nKvDiag100::tItemNumber;

using nKvExpert200::castToAttribute;
using nKvExpert200::iAttribute;
using nKvExpert200::iAttributeProvider;
using nKvExpert200::iTaskFacade;
using nKvExpert200::kLinksChanged;
using nKvExpert200::kLinksKept;
using nKvExpert200::tAttribute;
using nKvExpert200::tAttributeBase;
using nKvExpert200::tAttributeEnum;
using nKvExpert200::tName;
using nKvExpert200::tReport;
using enum nKvExpert200::tAttributeState;
using tControlAdder = nKvExpert200::iControlProviderExpert::tAdder;
using tConflicts = nSylR100::nKvUmbrel_1_0::tConflictingAttributesStatusDescription;

using nSylRLP100::approximatelyEqual;
using nSylRLP100::definitelyLess;
using nSylRLP100::lessOrApproxEqualTol;

}  // namespace nSylX100
