#include "package/moduleImage.h"

#include <optional>

#include "kelm/kelm.h"
#include "kvbufp/registerClasses.h"
#include "kvdiagp/registerClasses.h"
#include "kvdigrp/registerClasses.h"
#include "kvdigxp/registerClasses.h"
#include "kvhostp/tPermanent.h"
#include "kvhostp/win32.h"
#include "kvroute2p/registerClasses.h"
#include "kvrtp/registerClasses.h"
#include "package/moduleEntry.h"
#include "package/tModuleObjects.h"

// Static objects may load the module, too.
static constinit tPermanent<std::optional<tModuleObjects>> objects;

const tModuleImage& getModuleImage() {
    static constexpr tModuleImage image{
        .fileName = "sylrp.dll",
        .construct =
            [] {
                nKelm100::installLibraries();
                nKvDiag100::registerClasses();
                nKvRt100::registerClasses();
                nKvRoute210::registerClasses();
                nKvBufR100::registerClasses();
                nKvDigR100::registerClasses();
                nKvDigX100::registerClasses();
                objects->emplace();
            },
        .destroy = [] { objects->reset(); },
        .entry = &DllMain,
    };
    return image;
}
