/*
 * Holds constant records for timebases, buses, line filters and function values, which board
 * descriptions can share. Several of them are made of parallel arrays, where an entry and its name
 * are matched by position alone. An entry added to or moved in one array therefore needs the same
 * change in its partner.
 */
#pragma once

#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarorlp/boards/terminalNames.h"

// Timebases, buses, filters and fixed answers, by generation.
namespace nSylRLP100::nBoards {

// On some boards nothing is connected to the pass-through inputs, which then stay high.
inline constexpr tQRTRecord kQRTWithoutBlocks{1, 0, 1, 1};
// Differs from the record above in the last two values, the levels of the pass-through inputs: 0
// here, 1 where nothing is connected.
inline constexpr tQRTRecord kQRTWithBlocks{1, 0, 0, 0};

// Divisors of the 20 MHz timebase, in the order of both name tables below: 20 MHz / 1 = 20 MHz and
// 20 MHz / 200 = 100 kHz.
inline constexpr u32 kDivisors[] = {1, 200};
inline constexpr std::u16string_view kTimebaseNames[] = {nTerminal::k20MHzTimebase,
                                                         nTerminal::k100kHzTimebase};
inline constexpr std::u16string_view kMasterTimebaseNames[] = {nTerminal::kMasterTimebase,
                                                               nTerminal::kMasterTimebaseDiv200};
// In hertz, entry by entry with the names that follow.
inline constexpr f64 kReferenceClockRates[] = {10.0e6, 20.0e6};
inline constexpr std::u16string_view kReferenceClockRateNames[] = {nTerminal::k10MHzRefClockRate,
                                                                   nTerminal::k20MHzRefClockRate};

inline constexpr tTimebaseRecord kQRTTimebases{.divisors = kDivisors,
                                               .names = kTimebaseNames,
                                               .exportsMasterTimebase = true,
                                               .masterTimebaseNames = kMasterTimebaseNames,
                                               .subExpertName = "nSylX100::tMasterTimebaseSubExpert"};
// Has a reference clock and no exported master timebase, the reverse of the record above. The
// preset rate of 10.0e6 is also the first of the selectable rates.
inline constexpr tTimebaseRecord kTarselTimebases{.divisors = kDivisors,
                                                  .names = kTimebaseNames,
                                                  .hasReferenceClock = true,
                                                  .referenceClockRate = 10.0e6,
                                                  .referenceClockRates = kReferenceClockRates,
                                                  .referenceClockRateNames = kReferenceClockRateNames,
                                                  .subExpertName = "nSylX100::tFixedFreqTimebaseSubExpert"};

//                                   DMA channels, counter DMA selected, channel maps, reported
inline constexpr tBusRecord kQRTPCI{tBusKind::kPCI, 3, true, true, 3};
inline constexpr tBusRecord kQRTPXI{tBusKind::kPXI, 3, true, true, 3};
// The number of DMA channels and the number reported are separate values: both records of this
// family have 8 channels, but PCI reports 4 and PXIe 6.
inline constexpr tBusRecord kTarselPCI{tBusKind::kPCI, 8, false, true, 4};
inline constexpr tBusRecord kTarselPXIe{tBusKind::kPXIe, 8, false, true, 6};

// Not in ascending order: after 0.0 the widths fall from 0.00256 to 1.25e-7, so a search must not
// assume a sorted table.
inline constexpr f64 kFilterWidths[] = {0.0, 0.00256, 6.425e-6, 1.25e-7};
inline constexpr tLineFilterRecord kR784Filters{.pfiLineCount = 6, .widths = kFilterWidths};
inline constexpr tLineFilterRecord kR754Filters{.pfiLineCount = 16, .widths = kFilterWidths};

// Keeps the defaults of the record throughout; the next one replaces aoValue and nothing else.
inline constexpr tFunctionValueRecord kFunctionValues{};
inline constexpr tFunctionValueRecord kFunctionValuesWithOutput{.aoValue =
                                                                    900.0};  // older boards with outputs

inline constexpr tFPGAImage kR762Image{"kvR762/pxiR762.cfg"};
inline constexpr tFPGAImage kR763Image{"kvR763/pxiR763.cfg"};

}  // namespace nSylRLP100::nBoards
