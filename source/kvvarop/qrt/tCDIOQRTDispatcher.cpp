/*
 * Ties the interrupt kinds of correlated digital I/O to their status and enable fields through one
 * table. A row's index is the source number that the base class passes to isEnabled(),
 * isAsserted() and writeEnable(). makeSource() searches the table to turn a kind into that number.
 */
#include "kvvarop/qrt/tCDIOQRTDispatcher.h"

namespace nSylP100 {

using namespace nSylRLP100::nQRT;

namespace {

struct tCDIOSourceRow {
    tCDIOInterruptKind kind;
    tCDIOField asserted, enable;
};

// In the order of service: a loss is known before any sample moves.
// clang-format off
constexpr std::array<tCDIOSourceRow, kCDIOQRTSourceCount> kCDIOSources{{
    {tCDIOInterruptKind::kCDIBufferError, kHasCDIOverflowed,  kEnableCDIOverflow},
    {tCDIOInterruptKind::kCDOBufferError, kHasCDOUnderflowed, kEnableCDOUnderflow},
    {tCDIOInterruptKind::kCDIFIFO,        kIsCDIRequesting,   kEnableCDIRequest},
    {tCDIOInterruptKind::kCDOFIFO,        kIsCDORequesting,   kEnableCDORequest},
}};
// clang-format on

}  // namespace

std::unique_ptr<iInterruptSource> tCDIOQRTDispatcher::makeSource(tCDIOInterruptKind kind) {
    for (u32 source = 0; source < kCDIOSources.size(); ++source) {
        if (kCDIOSources[source].kind == kind)
            return sourceOf(*this, source);
    }
    // Reached only by a kind that has no row in the table.
    return nullptr;
}

bool tCDIOQRTDispatcher::isEnabled(u32 source) const {
    return map_.getField(kCDIOSources[source].enable, nullptr) != 0;
}

bool tCDIOQRTDispatcher::isAsserted(u32 source, tStatus2& status) {
    // The register is read before the status is tested, so a read that fails counts as not
    // asserted.
    return kCDIOSources[source].asserted.extract(map_.readRegister(kCDIOStatus, &status)) != 0 &&
           status.code >= 0;
}

void tCDIOQRTDispatcher::writeEnable(u32 source, bool on, tStatus2& status) {
    map_.writeField(kCDIOSources[source].enable, on, &status);
}

}  // namespace nSylP100
