#pragma once

#include <memory>

#include "kvdigrp/digitalPrimitives.h"
#include "kvqrt2p/tMemMappedQRT.h"

namespace nKvQrtR100 {

// The chip's eight static lines, and its link to a signal-conditioning chassis. The map outlives them.
struct tDIOPrimitives {
    std::unique_ptr<nKvDigP100::iCNDX_HWTimingController> hwTimingController;
    std::unique_ptr<nKvDigP100::iCNDX_SWTimingController> swTimingController;
    std::unique_ptr<nKvDigP100::iImmedDigPrim> immedDigPrim;
};

// All null on an error.
tDIOPrimitives createDIOPrimitives(nKvQrt200::tMemMappedQRT& map, nKvDiag100::tStatus2& status);

}  // namespace nKvQrtR100
