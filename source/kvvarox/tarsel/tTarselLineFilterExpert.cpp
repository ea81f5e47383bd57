/*
 * Collects the filter that each counter terminal of a task wants and hands the joint list to the
 * filter blocks. requestFilter parses the terminal into a line and group, looks up the width and
 * stores the result in requests_, where two terminals on one line must agree. commit then gives
 * every block the whole list and closes the compile; the control operations only put those blocks
 * on a change list. Requests outlive a compile as leftovers that the next one may overwrite.
 */
#include "kvvarox/tarsel/tTarselLineFilterExpert.h"

#include <algorithm>
#include <charconv>

#include "kvvaror/access/driverQueries.h"
#include "kvvarorlp/values/textConversion.h"
#include "kvvarox/routes/routeSpecifierStrategy.h"

namespace nSylX100 {

using enum nSylP100::tFilteredLines;
using enum nSylP100::tLineFilter;
using nSylP100::tLineFilter;
using nSylR100::lineFilterEntry;

namespace {

// By position in the board's list of widths.
constexpr tLineFilter kFilters[]{kNoFilter, kLargeFilter, kMediumFilter, kSmallFilter};
// By tLineFilter.
constexpr const char16_t* kFilterTexts[]{u"No Filter", u"1.25e-007", u"6.425e-006", u"0.00256"};

// Asks the driver of the device for its product ID, a single u32, and looks the descriptor up by
// it. The host name is fetched only when the settings manager reports a host kind other than 0.
const nSylRLP100::tBoardDescriptor* askForBoard(const tGUID& device, iTaskFacade* task, tStatus2& status) {
    nKvRoute220::iPrimitiveSettingsManager* const owner = castToPrimitiveSettingsManagerOrFail(task, status);
    std::u16string host;
    if (owner != nullptr && owner->getHostKind() != 0)
        tryAllocate(&status.code, [&] { owner->getHostName(host); });
    nKvRt100::tFixedSizeControlParameterBlock answer(sizeof(u32), status);
    nKvRt120::tDriverBroker::controlDriver(device, nSylRLP100::wideStringToNarrow(host, 0, status),
                                           nSylR100::kDriverGetProductID, nullptr, &answer, status);
    return nSylRLP100::findBoardDescriptor(answer.readU32(&status.code), status);
}

// The number at the end of a name; beyond every line when there is none.
u32 getTrailingNumber(std::string_view name) {
    // For PFI12 this leaves 12. A name of digits alone makes find_last_not_of return npos, and
    // npos + 1 wraps to 0, so the whole name is taken.
    const std::string_view digits = name.substr(name.find_last_not_of("0123456789") + 1);
    // from_chars leaves the number as it is when there are no digits or when they exceed a u32, so
    // both cases yield the largest u32, which is below no line count.
    u32 number = std::numeric_limits<u32>::max();
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return number;
}

}  // namespace

void tTarselLineFilterExpert::initialize(const tGUID& device, u32 blockCount, iTaskFacade* task,
                                         nKvRoute220::iTerminalUtilities* terminalUtilities,
                                         tStatus2& status) {
    const nSylRLP100::tBoardDescriptor* const board = askForBoard(device, task, status);
    if (status.code < 0)
        return;
    device_ = device;
    terminals_ = terminalUtilities;
    record_ = board->lineFilterRecord;
    for (u32 number = 0; number < blockCount; ++number)
        tryAllocate(&status.code, [&] {
            blocks_.emplace_back().initialize(task, getBoardEnvironment(),
                                              {device, "tTarselLineFilterPrimitive", number},
                                              "nSylR100::tTarselLineFilterSupervisor", status);
        });
}

// ---- Requests

void tTarselLineFilterExpert::requestFilter(tAttribute<tName>& terminal, tAttribute<u32>& filterEnable,
                                            tAttributeBase&, tAttribute<f64>& minimumPulseWidth,
                                            tAttributeBase& unsupported, tAttributeBase&, tStatus2& status) {
    // A terminal asks once in each compile. If it asks again, the compile before has failed behind the
    // requests.
    if (std::ranges::count(askers_, &terminal) != 0)
        endCompile();
    tryAllocate(&status.code, [&] { askers_.push_back(&terminal); });
    if (unsupported.isUserSet(status))
        raise(status, kStatusAttributeNotSupported, tReport().device(device_).attribute(unsupported.getID()));
    const bool isEnabled = filterEnable.getValue(status) != 0;
    // A disabled filter is recorded as kNoFilter too, so it collides with another terminal that
    // wants a filter on the same line. For a terminal without a filter line, only an enabled
    // filter is an error.
    if (std::optional<lineFilterEntry> wanted = parseFilterLine(terminal.getValue(status), status)) {
        wanted->filter = isEnabled ? findFilter(minimumPulseWidth, status) : kNoFilter;
        record(*wanted, status);
    } else if (isEnabled) {
        raise(status, kStatusLineHasNoFilter);
    }
    // A failed request ends the compile at once, so what was recorded so far becomes replaceable
    // and cannot clash with the next attempt.
    if (status.code < 0)
        endCompile();
}

std::optional<lineFilterEntry> tTarselLineFilterExpert::parseFilterLine(const tName& terminal,
                                                                        tStatus2& status) {
    using nKvTaskS100::startsWithIgnoreCase;
    // The tests below look only at the beginning and the end of a name, so this limit turns away
    // longer names that match in both.
    constexpr std::size_t kLongestName = nTerminal::kPXITrig[0].size();
    if (terminals_ == nullptr)
        raise(status, kStatusObjectMissing);
    if (status.code < 0 || record_ == nullptr || terminal.empty())
        return std::nullopt;
    tGUID device;
    std::string localName;
    terminals_->parseTerminalName(terminal, device_, device, localName, status);
    const std::u16string name = nSylRLP100::bytesToWideString(localName, status);
    if (status.code < 0 || device != device_ || name.size() > kLongestName)
        return std::nullopt;

    const u32 line = getTrailingNumber(localName);
    if (startsWithIgnoreCase(name, u"PFI") && line < record_->pfiLineCount)
        return lineFilterEntry{.line = line, .lineGroup = kFilteredPFI};
    const bool isTriggerLine = startsWithIgnoreCase(name, u"XSYN") || startsWithIgnoreCase(name, u"PXI_Trig");
    if (isTriggerLine && line < record_->triggerLineCount)
        return lineFilterEntry{.line = line, .lineGroup = kFilteredTriggers};
    return std::nullopt;
}

// The tolerance is relative: the usual one is nearly as large as the smallest width.
nSylP100::tLineFilter tTarselLineFilterExpert::findFilter(tAttribute<f64>& width, tStatus2& status) const {
    // An enabled filter needs a width from the user. The lookup goes on after the failure, but
    // record stores nothing once the status has failed.
    if (!width.isUserSet(status))
        raise(status, kStatusFilterWidthNotSet, tReport().device(device_).attribute(width.getID()));
    const f64 wanted = width.getValue(status);
    for (std::size_t position = 0; position < record_->widths.size(); ++position) {
        const f64 listed = record_->widths[position];
        if (approximatelyEqual(wanted, listed, nSylRLP100::kUsualTolerance * listed))
            return position < std::size(kFilters) ? kFilters[position] : kNoFilter;
    }
    raise(status, kStatusValueOutOfRange, tReport().notInList(width.getID(), wanted, record_->widths));
    return kNoFilter;
}

void tTarselLineFilterExpert::record(const lineFilterEntry& wanted, tStatus2& status) {
    // PFI and trigger lines are both numbered from 0, so the group is part of the key.
    const auto request = std::ranges::find_if(requests_, [&](const tRequest& other) {
        return other.line == wanted.line && other.lineGroup == wanted.lineGroup;
    });
    if (status.code < 0)
        return;
    // Example: on PFI 3 one terminal records kSmallFilter. A second one with kSmallFilter changes
    // nothing, but one with kNoFilter fails. In the next compile the entry is a leftover, so the
    // first request replaces it, whatever it held, and those after it must agree with the new
    // filter.
    if (request == requests_.end()) {
        tryAllocate(&status.code, [&] { requests_.push_back({wanted}); });
    } else if (request->isLeftover || request->filter == wanted.filter) {
        request->filter = wanted.filter;
        request->isLeftover = false;
    } else {
        raise(status, request->wasCommitted ? kStatusFilterWidthInUse : kStatusFilterWidthsDisagree,
              tReport()
                  .device(device_)
                  .add(kItemTerminal, nTerminal::kPFI[wanted.line])
                  .add(kItemRequestedValue, kFilterTexts[wanted.filter])
                  .add(kItemCurrentValue, kFilterTexts[request->filter]));
    }
}

// The next request belongs to a new compile.
void tTarselLineFilterExpert::endCompile() {
    // Entries are marked and not erased, since commit still has to send the lines that nobody asks
    // for again.
    askers_.clear();
    for (tRequest& request : requests_)
        request.isLeftover = true;
}

// ---- Blocks

void tTarselLineFilterExpert::commit(tStatus2& status) {
    for (auto& block : blocks_) {
        tryAllocate(&status.code,
                    [&] { block.settings.lineFilters.assign(requests_.begin(), requests_.end()); });
        block.commit(kLinksKept, status);
    }
    // The flag is never taken back: a later commit that fails leaves it set.
    for (tRequest& request : requests_)
        request.wasCommitted = request.wasCommitted || status.code >= 0;
    endCompile();
}

void tTarselLineFilterExpert::getCommitControlOperations(tAdder& adder, tStatus2& status) {
    for (const auto& block : blocks_)
        block.addToChangeList(nKvRt100::kControlCommit, adder, status);
}

void tTarselLineFilterExpert::getUncommitControlOperations(tAdder& adder, tStatus2& status) {
    for (const auto& block : blocks_)
        block.addToChangeList(nKvRt100::kControlUncommit, adder, status);
}

}  // namespace nSylX100
