/*
 * Describes the output timing of one ASIC as a traits struct with which the tAOTimingEngine
 * template is instantiated; the class derived from that engine adds only a constructor. Constants
 * and tables are static, while the map and the options belong to each object and are held by
 * reference.
 */
#pragma once

#include <array>
#include <utility>

#include "kvvarop/aoRefactor/tAOTimingEngine.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarorlp/interrupts/tTarselInterruptDispatcher.h"

namespace nSylP100 {

// The AO timing block of the newer boards' ASIC.
struct tTarselAOTimingChip {
    using tField = nSylRLP100::nTarsel::tField;
    using tRegisterID = nSylRLP100::nTarsel::tRegisterID;

    static constexpr u32 kGroup = nSylRLP100::nTarsel::kAOConfigurationGroup;
    static constexpr u32 kIdleUISource = 28;
    static constexpr u32 kFirstUCLoadOffset = 1;
    static constexpr bool kCountsBeforeDisarm = false;
    static constexpr std::string_view kUICounterUnit = "tTarselAO_UICounter";
    // The tables are defined in the .cpp, so other sources cannot use their contents in constant
    // expressions. The array sizes stand in both places and must be changed together.
    static const tAOTimingFields<tField, tRegisterID> kFields;
    static const std::array<std::pair<tRegisterID, u32>, 9> kInitialValues;
    static const std::array<tRegisterID, 5> kBoardOptions;
    static const std::array<tRegisterID, 24> kConfiguration;
    static const std::array<tRegisterID, 3> kSelections;

    // The struct being const does not make the map const, because the member is a reference.
    nSylRLP100::nTarsel::tTarsel& getMap() const { return map; }
    void setBoardOptions(nKvDiag100::tStatus2& status);
    void checkFree(nKvDiag100::tStatus2&) {}  // the output shares nothing
    void warnIfTaken(nKvDiag100::tStatus2&) {}

    // The constructor of the timing fills these two by position, so their order matters.
    nSylRLP100::nTarsel::tTarsel& map;
    const nSylRLP100::tTarselAOOptions& options;
};

class tTarselAORefactorTiming final : public tAOTimingEngine<tTarselAOTimingChip> {
  public:
    tTarselAORefactorTiming(nSylRLP100::nTarsel::tTarsel& map, const nSylRLP100::tTarselAOOptions& options,
                            nSylRLP100::tTarselInterruptDispatcher& dispatcher, tBaseAO_FIFO& fifo,
                            nKvDiag100::tStatus2& status);
};

}  // namespace nSylP100
