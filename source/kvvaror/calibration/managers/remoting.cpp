/*
 * Carries calibration calls to the board's host and brings the answers back. On the application's
 * side the manager packs arguments into a parameter block, sends a control code through call() and
 * unpacks the answer. On the board's side the supervisor creates a manager by the class name in
 * the settings and attaches it; serve() looks up the code in a table, reads the input, runs the
 * operation and writes the answer. The two sides must agree on the order and size of what is in
 * the blocks.
 */
#include "kvvaror/calibration/managers/remoting.h"

#include <algorithm>

#include "kvrtkit/tParameterBlockValidateHelper.h"
#include "kvvaror/access/driverQueries.h"
#include "kvvaror/calibration/calibrationBasics.h"
#include "kvvaror/localHost.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;
using nKvRt100::tFixedSizeControlParameterBlock;
using nKvRtkit100::tParameterBlockValidateHelper;

// ---- The application's host

namespace {

constexpr std::string_view kRemotingUnit = "tRemotingCalibrationManager";
constexpr u32 kUnknownWord = 0xFFFFFFFF;
constexpr u32 kLongestText = 0xFFFF;  // units: more than any board's EEPROM holds

// Room for a u32 and the units after it: 10 units need 4 + 20 = 24 bytes.
u32 getTextSize(std::size_t units) {
    return static_cast<u32>(sizeof(u32) + units * sizeof(char16_t));
}

}  // namespace

// Keeps the host name, GUID and product ID but not the proxy: later calls need no more than these
// and the class name.
void tRemotingCalibrationManager::attachToDriver(nKvRt120::tDriverProxy& proxy, tStatus2& status) {
    const u32 productID = askDriver(proxy, kDriverGetProductID, status);
    tryAllocate(&status.code, [&] {
        settings_.productID = productID;
        settings_.deviceGUID = proxy.getDeviceGUID();
        hostName_ = proxy.getHostName();
    });
}

// Names the class that makeService() creates on the board's host, so it has to be known there.
void tRemotingCalibrationManager::setLocalManagerClassName(std::string_view className, tStatus2& status) {
    tryAllocate(&status.code, [&] { settings_.managerClassName = className; });
}

void tRemotingCalibrationManager::getCalibrationTime(tHostTimeAbsolute& time, u32 area, tStatus2& status) {
    tFixedSizeControlParameterBlock out(sizeof time.words, status);
    askAboutArea(kRemoteGetTime, area, out, status);
    // The most significant word comes first and belongs in the last element, hence the reverse
    // order. Once there is an error, the words still to be filled become 0.
    for (auto word = time.words.rbegin(); word != time.words.rend(); ++word)
        *word = status.code >= 0 ? out.readU32(&status.code) : 0;
}

f64 tRemotingCalibrationManager::getCalibrationTemperature(u32 area, tStatus2& status) {
    tFixedSizeControlParameterBlock out(sizeof(f64), status);
    askAboutArea(kRemoteGetTemperature, area, out, status);
    return status.code >= 0 ? out.readF64(&status.code) : -1;
}

// The other host tells both lengths, so neither is trusted.
void tRemotingCalibrationManager::getUserInformation(std::u16string& text, tStatus2& status) {
    // Cleared first, so that a failure does not leave the caller's old text.
    text.clear();
    const u32 units = getUserInformationMaximumLength(status);
    // A failed query gives kUnknownWord, which is above the limit too, so this return covers both
    // cases. The limit also keeps the size below within u32: 0xFFFF units need 131,074 bytes.
    if (units > kLongestText)
        return raise(status, kStatusInconsistent);
    tFixedSizeControlParameterBlock out(getTextSize(units) + u32{sizeof(u32)}, status);
    call(kRemoteGetUserInformation, nullptr, &out, status);
    // A separate code keeps a failed read apart from a failed call until checkReadStatus() brings
    // it into the status.
    i32 code = 0;
    if (status.code >= 0)
        text = out.readWideString(&code);
    tParameterBlockValidateHelper::checkReadStatus(code, status);
}

void tRemotingCalibrationManager::setUserInformation(const std::u16string& text, tStatus2& status) {
    // Text beyond 65,535 units is cut off without an error, which keeps the block's size in range.
    const std::u16string_view sent = std::u16string_view(text).substr(0, kLongestText);
    tFixedSizeControlParameterBlock in(getTextSize(sent.size()), status);
    in.writeWideString(sent, &status.code);
    call(kRemoteSetUserInformation, &in, nullptr, status);
}

u32 tRemotingCalibrationManager::getUserInformationMaximumLength(tStatus2& status) {
    return askWord(kRemoteGetMaximumLength, kUnknownWord, status);
}

u32 tRemotingCalibrationManager::isSelfCalibrationSupported(tStatus2& status) {
    return askWord(kRemoteCanSelfCalibrate, 0, status);
}

void tRemotingCalibrationManager::selfCalibrate(tStatus2& status) {
    // Without this return, a kStatusCalibrationFailed from before the call would be replaced below
    // as if this calibration had caused it.
    if (status.code < 0)
        return;
    call(kRemoteSelfCalibrate, nullptr, nullptr, status);
    replaceError(status, kStatusCalibrationFailed, kStatusSelfCalibrationOutOfBounds,
                 {kRemotingUnit, tReportID{356}});
}

u32 tRemotingCalibrationManager::getCalibrationInterval(tStatus2& status) {
    return askWord(kRemoteGetInterval, kUnknownWord, status);
}

void tRemotingCalibrationManager::refuse(tReportID id, tStatus2& status) {
    raise(status, kStatusNotSupported, {kRemotingUnit, id});
}

void tRemotingCalibrationManager::call(tRemotingCode code, tBlock* in, tBlock* out, tStatus2& status) {
    // An empty name means this host, so a manager that is not yet attached ends here as well.
    if (isLocalHostName(hostName_.c_str(), status))
        raise(status, kStatusInconsistent, {kRemotingUnit, tReportID{411}});
    callOnHost(hostName_, settings_, "nSylR100::tRemotingCalibrationManagerSupervisor", code, in, out,
               status);
}

// The area is all that goes in. The caller must have given the output block the size of the
// answer.
void tRemotingCalibrationManager::askAboutArea(tRemotingCode code, u32 area, tBlock& out, tStatus2& status) {
    tFixedSizeControlParameterBlock in(sizeof area, status);
    in.writeU32(area, &status.code);
    call(code, &in, &out, status);
}

// For questions without input that have one word as answer. The caller chooses the result for a
// failed call: 0 where it means no, kUnknownWord where 0 could be a real value.
u32 tRemotingCalibrationManager::askWord(tRemotingCode code, u32 onError, tStatus2& status) {
    tFixedSizeControlParameterBlock out(sizeof(u32), status);
    call(code, nullptr, &out, status);
    return status.code >= 0 ? out.readU32(&status.code) : onError;
}

// ---- The board's host

namespace {

// What one operation works with. serve() fills in area or text before the operation runs; out may
// be null if the operation has no answer.
struct tRemotedCall {
    nKvCalMgr110::iCalibrationManager& manager;
    tStatus2& status;
    u32 area = 0;
    std::u16string text{};
    nKvRt100::iControlParameterBlock* out = nullptr;
    i32 written = 0;  // whether the answer had room
};

// A row of the table in serve(). The input tells what to read before run is called, and answers
// tells that an output block must be present, so that run can write without a check.
struct tRemotedOperation {
    enum tInput { kNothing, kArea, kText };

    tRemotingCode code;
    tInput input;
    bool answers;
    void (*run)(tRemotedCall& call);
};

// With the query as a template argument, each instance is a plain function that fits the run
// pointer in the table.
template <u32 (nKvCalMgr100::iCalibrationManager::*kQuery)(tStatus2&)>
void answerWord(tRemotedCall& call) {
    call.out->writeU32((call.manager.*kQuery)(call.status), &call.written);
}

void answerTime(tRemotedCall& call) {
    tHostTimeAbsolute time;
    call.manager.getCalibrationTime(time, call.area, call.status);
    // Must keep the order in which getCalibrationTime() of the remoting manager reads: last
    // element first.
    for (auto word = time.words.rbegin(); word != time.words.rend(); ++word)
        call.out->writeU32(*word, &call.written);
}

void answerTemperature(tRemotedCall& call) {
    call.out->writeF64(call.manager.getCalibrationTemperature(call.area, call.status), &call.written);
}

void answerUserInformation(tRemotedCall& call) {
    call.manager.getUserInformation(call.text, call.status);
    call.out->writeWideString(call.text, &call.written);
}

}  // namespace

std::unique_ptr<nKvCalMgr110::iCalibrationManager> tRemotingCalibrationManagerSupervisor::makeService(
    nKvRt120::tDriverProxy& proxy, tStatus2& status) {
    auto manager = nKvBroker100::createByName<nKvCalMgr110::iCalibrationManager>(settings_.managerClassName,
                                                                                 &status.code);
    // The manager is returned even if attaching fails, so the status, not the pointer, tells
    // whether it can be used.
    if (manager != nullptr)
        manager->attachToDriver(proxy, status);
    return manager;
}

void tRemotingCalibrationManagerSupervisor::serve(nKvCalMgr110::iCalibrationManager& manager, u32 code,
                                                  iControlParameterBlock* in, iControlParameterBlock* out,
                                                  tStatus2& status) {
    using enum tRemotedOperation::tInput;
    using tManager = nKvCalMgr100::iCalibrationManager;
    // clang-format off
    static constexpr tRemotedOperation kOperations[] = {
        {kRemoteGetTime,            kArea,    true,  answerTime},
        {kRemoteGetTemperature,     kArea,    true,  answerTemperature},
        {kRemoteGetUserInformation, kNothing, true,  answerUserInformation},
        {kRemoteGetMaximumLength,   kNothing, true,  answerWord<&tManager::getUserInformationMaximumLength>},
        {kRemoteCanSelfCalibrate,   kNothing, true,  answerWord<&tManager::isSelfCalibrationSupported>},
        {kRemoteSelfCalibrate,      kNothing, false, [](tRemotedCall& call) { call.manager.selfCalibrate(call.status); }},
        {kRemoteGetInterval,        kNothing, true,  answerWord<&tManager::getCalibrationInterval>},
        {kRemoteRestore,            kNothing, false, [](tRemotedCall& call) { call.manager.restoreExternalCalibration(call.status); }},
        {kRemoteSetUserInformation, kText,    false, [](tRemotedCall& call) { call.manager.setUserInformation(call.text, call.status); }},
    };
    // clang-format on
    const auto* const operation = std::ranges::find(kOperations, code, &tRemotedOperation::code);
    if (operation == std::end(kOperations))
        return raise(status, kStatusNotSupported, {kUnitName, tReportID{353}});
    // A block is required only if the operation uses it; kRemoteRestore, for example, can come
    // with two null blocks.
    if (operation->input != kNothing)
        tParameterBlockValidateHelper::checkPresent(in, status);
    if (operation->answers)
        tParameterBlockValidateHelper::checkPresent(out, status);
    if (status.code < 0)
        return;

    tRemotedCall call{.manager = manager, .status = status, .out = out};
    i32 read = 0;
    if (operation->input == kArea)
        call.area = in->readU32(&read);
    else if (operation->input == kText)
        call.text = in->readWideString(&read);
    tParameterBlockValidateHelper::checkReadStatus(read, status);
    // Input that could not be read must not reach the manager: kRemoteSetUserInformation would
    // otherwise pass on a text that nobody sent.
    if (status.code >= 0)
        operation->run(call);
    // An answer that did not fit becomes an error here. For operations that write nothing, written
    // is still 0.
    tParameterBlockValidateHelper::checkReadStatus(call.written, status);
}

}  // namespace nSylR100
