/*
 * Runs self-calibrations and external calibrations of a board and looks after the times,
 * temperatures, passwords and user text in its EEPROM. The work is done under a hold on the
 * EEPROM: withArea takes and ends one for a single call, while an external calibration keeps its
 * hold from open to close. Constants go from calibrate into the EEPROM's cache, and store commits
 * them inside whileWritable, which first clears the device for writing. Between calls, adjustment_
 * carries the outcome of an adjustment to the close, and isCalibrating_ tells whether routing
 * still has to be given back.
 */
#include "kvvaror/calibration/managers/tBoardCalibrationManager.h"

#include "kvdiagp/steps.h"
#include "kvtaskp/tReport.h"
#include "kvvaror/access/driverQueries.h"
#include "kvvaror/localHost.h"

namespace nSylR100 {

using namespace nSylP100;

// The status is checked before proxy_ and runtimes_ are dereferenced, because making them may have
// failed. routing_ comes last, since it is built from both.
void tBoardCalibrationManager::initialize(nKvRt120::tDriverProxy& proxy, tStatus2& status) {
    proxy_ = proxy.clone(status);
    children_ = tryMake<tChildDeviceDisabler>(&status.code, proxy, status);
    runtimes_ = tryMake<tCalibrationRuntimes>(&status.code, target_);
    if (status.code < 0)
        return;
    runtimes_->eeprom.initialize(proxy_.get(), status);
    routing_ = tryMake<tRoutingSuspension>(&status.code, *proxy_, *target_.descriptor, runtimes_->eeprom);
}

// ---- Self-calibration

void tBoardCalibrationManager::selfCalibrate(tStatus2& status) {
    // Neither of the two errors needs a return: withArea runs its job only while status holds no
    // error.
    if (!isLocalHostName(target_.hostName.c_str(), status))
        raise(status, kStatusInconsistent, at(tReportID{474}));
    if (isOpen())
        raise(status, kStatusCalibrationAlreadyOpen, {generation_.unit});
    withArea(kSelfCalibrationArea, status, [&] {
        beginCalibration(status);
        if (status.code >= 0)
            calibrate(std::nullopt, status);
        // calibrate reports results out of bounds by one code for both kinds of calibration, so
        // each caller puts its own code in its place.
        replaceError(status, kStatusCalibrationFailed, kStatusSelfCalibrationOutOfBounds, at(tReportID{507}));
        // After an error store returns at once, so nothing is committed. endCalibration follows in
        // either case, because routing and the runtimes must be given back.
        store(false, status);
        endCalibration(status);
    });
}

void tBoardCalibrationManager::restoreExternalCalibration(tStatus2& status) {
    if (isOpen())
        raise(status, kStatusCalibrationAlreadyOpen, {generation_.unit});
    withArea(kSelfCalibrationArea, status, [&] {
        whileWritable(kWithChildren, status, [&] {
            copyExternalArea(status);
            if (status.code >= 0)
                announceConstants(status);
        });
        // beginCalibration was not called here, so there is no suspension of its own to end, only
        // runtimes that the job may have taken.
        releaseRuntimes(status);
    });
}

// ---- External calibration

void tBoardCalibrationManager::openExternalCalibration(const std::u16string& password, std::uintptr_t& handle,
                                                       tStatus2& status) {
    // The password is checked under a hold of its own, which ends before the lasting one begins.
    checkPassword(password, tReportID{187}, status);
    if (isOpen())
        raise(status, kStatusCalibrationAlreadyOpen, at(tReportID{173}));
    // On success this hold stays until closeExternalCalibration. On an error holdEEPROM has kept
    // nothing, so the return below needs no release.
    holdEEPROM(kExternalCalibrationArea, status);
    if (status.code < 0)
        return;
    // Forgets the outcome of the calibration before, which would otherwise decide what this one
    // stores when it is closed.
    adjustment_ = tAdjustment::kNotAttempted;
    openHandle(handle);
}

// An adjustment that succeeds keeps the board until the calibration is closed; one that fails gives it back
// at once.
void tBoardCalibrationManager::adjustWithReference(f64 volts, tStatus2& status) {
    using namespace nKvExpert200;
    if (!isOpen())
        return raise(status, kStatusInvalidCalibrationHandle, {generation_.unit});
    const nSylRLP100::tVoltageSpan& accepted = getRecord().reference;
    // Written as a negation so that NaN is refused too: both comparisons are false for it.
    if (!(volts >= accepted.low && volts <= accepted.high))
        raise(status, kStatusReferenceOutOfRange,
              tReport().add(kItemLowLimit, accepted.low).add(kItemHighLimit, accepted.high),
              at(tReportID{590}));
    // A withArea call since the opening, for example to read the time, has left the
    // self-calibration area selected.
    runtimes_->eeprom.setArea(kExternalCalibrationArea, status);
    beginCalibration(status);
    if (status.code >= 0)
        calibrate(volts, status);
    replaceError(status, kStatusCalibrationFailed, kStatusAdjustmentOutOfBounds, at(tReportID{616}));
    // A reference out of range ends as kFailed too. The last attempt counts: if it fails after an
    // earlier success, closing with a commit stores nothing.
    adjustment_ = status.code >= 0 ? tAdjustment::kSucceeded : tAdjustment::kFailed;
    undoOnError(status, [this](tStatus2& own) { endCalibration(own); });
}

// Without an adjustment the board has only been verified, and only the time of that is stored.
void tBoardCalibrationManager::closeExternalCalibration(u32 action, std::uintptr_t& handle,
                                                        tStatus2& status) {
    if (!closeHandle(handle, at(tReportID{207}), status))
        return;
    // Every action other than kCloseAndCommit is a cancel. Whatever is decided here, the
    // calibration is ended and the EEPROM released below.
    if (action == nKvCalMgr100::kCloseAndCommit && adjustment_ != tAdjustment::kFailed) {
        runtimes_->eeprom.setArea(kExternalCalibrationArea, status);
        if (adjustment_ == tAdjustment::kSucceeded) {
            store(true, status);
        } else {
            // The constants have not changed, so there is nothing to copy or announce, and the
            // narrower scope leaves the child devices enabled.
            writeTime(status);
            whileWritable(kWholeDevice, status, [&] { runtimes_->eeprom.commit(status); });
        }
    }
    endCalibration(status);
    releaseEEPROM(status);
}

// Errors are dropped, since a destructor has nobody to give them to. When the base destructor
// runs, the virtual releaseRuntimes no longer reaches an override in a derived class, which is why
// such a class has to call this earlier, in its own destructor.
void tBoardCalibrationManager::cancelOpenCalibration() {
    std::uintptr_t handle = getHandle();
    // Any value but kCloseAndCommit would do.
    constexpr u32 kCancel = nKvCalMgr100::kCloseAndCommit + 1;
    if (isOpen())
        nKvDiag100::runDropped([&](tStatus2& own) { closeExternalCalibration(kCancel, handle, own); });
}

// ---- The steps of both kinds of calibration

// Reserves all inputs and outputs first. So a task that uses one of them is noticed before anything on the
// board has changed.
void tBoardCalibrationManager::beginCalibration(tStatus2& status) {
    runtimes_->inputs.reserve(status);
    if (const nSylRLP100::tAOCapabilityRecord* const outputs = target_.descriptor->aoRecord)
        for (u32 channel = 0; channel < outputs->channelCount; ++channel)
            runtimes_->outputs.configureChannel({.channel = channel}, status);
    // A second adjustment in the same external calibration finds routing already suspended. It
    // must not begin again, because endCalibration ends it only once.
    if (isCalibrating_)
        return;
    routing_->begin(status);
    // Stays false if the suspension failed, so that endCalibration does not end what never began.
    isCalibrating_ = status.code >= 0;
}

// The area of the external calibration is complete before the area in use is touched, so a loss of power
// spoils at most one of them.
void tBoardCalibrationManager::store(bool isAdjustment, tStatus2& status) {
    if (status.code < 0)
        return;
    // These go to the cache like the constants, so the one commit below writes them all.
    writeCircumstances(isAdjustment, status);
    writeTime(status);
    whileWritable(kWithChildren, status, [&] {
        runtimes_->eeprom.commit(status);
        // A self-calibration has been written to the area in use itself and needs no copy.
        if (isAdjustment && status.code >= 0)
            copyExternalArea(status);
        if (status.code >= 0)
            announceConstants(status);
    });
}

void tBoardCalibrationManager::endCalibration(tStatus2& status) {
    releaseRuntimes(status);
    // The flag is cleared before routing is ended, so a repeated call does nothing more. The job
    // gets a status of its own and runs even after an earlier error.
    if (std::exchange(isCalibrating_, false))
        runMerged(status, [this](tStatus2& own) { routing_->end(own); });
}

void tBoardCalibrationManager::releaseRuntimes(tStatus2& status) {
    runtimes_->source.release(status);
    runtimes_->inputs.release(status);
    runtimes_->outputs.release(status);
}

// ---- What the EEPROM stores besides constants: times, temperatures, passwords, user information

// An item that each area of the EEPROM has. The value 0 means that there was no calibration yet.
struct tBoardCalibrationManager::tBookEntry {
    struct tMissing {
        i32 code;
        tReportID id;
    };
    u32 item;
    tMissing missing[2];  // the error for a 0, by the application's number of the area
    tReportID wrongArea;
};

u64 tBoardCalibrationManager::readBookEntry(const tBookEntry& entry, u32 size, u32 area, tStatus2& status) {
    constexpr u32 kAreas[] = {kSelfCalibrationArea, kExternalCalibrationArea};
    u64 value = 0;
    // The application counts areas from 0: 0 is the self-calibration, 1 the external one. The same
    // number picks the error in entry.missing, so it is checked before either array is used.
    if (area >= std::size(kAreas)) {
        raise(status, kStatusNoSuchItem, at(entry.wrongArea));
        return value;
    }
    withArea(kAreas[area], status, [&] {
        // Only the first size bytes are filled. With a size of 4 the other four stay 0, and on a
        // little-endian host these are the upper half, so value is the stored 32-bit number.
        runtimes_->eeprom.readFixedItem(tEEPROMPath::kCached, entry.item, bytesOf(value).first(size), status);
    });
    if (value == 0)
        raise(status, entry.missing[area].code, at(entry.missing[area].id));
    // After an error value may hold part of a read, so the caller gets 0 instead.
    return status.code >= 0 ? value : 0;
}

void tBoardCalibrationManager::getCalibrationTime(tHostTimeAbsolute& time, u32 area, tStatus2& status) {
    constexpr tBookEntry kTime{
        .item = kCalibrationTimeItem,
        .missing = {{kStatusNoSelfCalibrationTime, tReportID{254}},
                    {kStatusNoExternalCalibrationTime, tReportID{263}}},
        .wrongArea = tReportID{268},
    };
    const u64 seconds = readBookEntry(kTime, generation_.timeSize, area, status);
    time = tHostTimeAbsolute::fromCount(static_cast<i64>(seconds), kTimeSeconds, &status.code);
}

void tBoardCalibrationManager::writeTime(tStatus2& status) {
    i64 seconds = tHostSysInfo::getTime().toCount(kTimeSeconds, &status.code);
    // Keeps the first timeSize bytes of the count, in the selected area's cache; the caller
    // commits. With 4 bytes, counts below 4,294,967,296 come back unchanged on a little-endian
    // host, because readBookEntry fills up with zeros.
    runtimes_->eeprom.writeFixedItem(tEEPROMPath::kCached, kCalibrationTimeItem,
                                     bytesOf(seconds).first(generation_.timeSize), status);
}

f64 tBoardCalibrationManager::getCalibrationTemperature(u32 area, tStatus2& status) {
    constexpr tBookEntry kTemperature{
        .item = kCalibrationTemperatureItem,
        .missing = {{kStatusNoSelfCalibrationTemperature, tReportID{305}},
                    {kStatusNoExternalCalibrationTemperature, tReportID{315}}},
        .wrongArea = tReportID{320},
    };
    const u64 stored = readBookEntry(kTemperature, sizeof(u32), area, status);
    // readBookEntry has turned a stored 0 into an error, so toDegrees never sees one.
    return status.code >= 0 ? toDegrees(static_cast<u32>(stored), status) : 0;
}

void tBoardCalibrationManager::checkPassword(const std::u16string& password, tReportID id, tStatus2& status) {
    withArea(kExternalCalibrationArea, status, [&] {
        // Either of the two passwords is enough. The return leaves only the job, and withArea
        // still releases the EEPROM.
        for (const u32 item : {kPasswordItem, kSecondPasswordItem})
            if (runtimes_->eeprom.readStringItemCached(item, kStringItemUnits, status) == password)
                return;
        raise(status, kStatusWrongPassword, at(id));
    });
}

void tBoardCalibrationManager::changePassword(const std::u16string& oldPassword,
                                              const std::u16string& newPassword, tStatus2& status) {
    // The longest password has kStringItemUnits - 1 units.
    if (newPassword.size() >= kStringItemUnits)
        raise(status, kStatusPasswordTooLong, at(tReportID{346}));
    withArea(kExternalCalibrationArea, status, [&] {
        checkPassword(oldPassword, tReportID{384}, status);
        whileWritable(kWithChildren, status,
                      [&] { runtimes_->eeprom.writeStringItem(kPasswordItem, newPassword, status); });
    });
}

void tBoardCalibrationManager::getUserInformation(std::u16string& text, tStatus2& status) {
    text.clear();
    withArea(kSelfCalibrationArea, status, [&] {
        text = runtimes_->eeprom.readStringItemCached(kUserInformationItem, kStringItemUnits, status);
    });
}

void tBoardCalibrationManager::setUserInformation(const std::u16string& text, tStatus2& status) {
    withArea(kSelfCalibrationArea, status, [&] {
        whileWritable(kWithChildren, status,
                      [&] { runtimes_->eeprom.writeStringItem(kUserInformationItem, text, status); });
    });
    // The text has been written by now, so excess length gives a warning and not a refusal. Unlike
    // a password, a text may have exactly kStringItemUnits units.
    if (text.size() > kStringItemUnits)
        raise(status, kWarningUserInformationCut, at(tReportID{445}));
}

// ---- Holding the board. Holds nest, and each gives back only what it took

// Refuses an EEPROM whose header is blank or damaged: it has no areas, and all items would be read from the
// header itself.
void tBoardCalibrationManager::holdEEPROM(u32 area, tStatus2& status) {
    if (!isReady(status))
        return;
    runtimes_->eeprom.reserveRuntime(status);
    if (status.code < 0)
        return;
    if (runtimes_->eeprom.getAreaBounds(area, status).size == 0)
        raise(status, kStatusBoardMemoryFault, {generation_.unit});
    runtimes_->eeprom.setArea(area, status);
    // Covers both a missing area and a failed selection, so a caller that gets an error owes no
    // release.
    undoOnError(status, [this](tStatus2& own) { releaseEEPROM(own); });
}

// Selects the area in use, because the next holder of the EEPROM expects that.
void tBoardCalibrationManager::releaseEEPROM(tStatus2& status) {
    // Runs with a status of its own, so the area is put back even after an error in the job.
    runMerged(status, [this](tStatus2& own) { runtimes_->eeprom.setArea(kSelfCalibrationArea, own); });
    runtimes_->eeprom.releaseRuntime(status);
}

void tBoardCalibrationManager::withArea(u32 area, tStatus2& status, tJob<> job) {
    holdEEPROM(area, status);
    if (status.code < 0)
        return;
    // An error in the job does not skip the release below, but a job must not throw, because
    // nothing here would catch it.
    job();
    releaseEEPROM(status);
}

// The caller holds the EEPROM. The whole device cannot be reserved while our own runtimes hold parts of it,
// so they are released. Whoever needs them afterwards gets new ones.
void tBoardCalibrationManager::whileWritable(tWriteScope scope, tStatus2& status, tJob<> job) {
    using tThis = tBoardCalibrationManager;
    // Each entry pairs a step with its undoing. The order goes from the widest effect to the
    // narrowest, so that a scope can leave out steps at the front.
    static constexpr nKvDiag100::tStep<tThis> kSteps[] = {
        {[](tThis& manager, tStatus2& own) { manager.routing_->begin(own); },
         [](tThis& manager, tStatus2& own) { manager.routing_->end(own); }},
        {[](tThis& manager, tStatus2& own) { manager.children_->disable(own); },
         [](tThis& manager, tStatus2& own) { manager.children_->enable(own); }},
        {[](tThis& manager, tStatus2& own) {
             manager.releaseRuntimes(own);
             manager.proxy_->control(kDriverReserveDevice, nullptr, nullptr, own);
         },
         [](tThis& manager, tStatus2& own) {
             manager.proxy_->control(kDriverReleaseDevice, nullptr, nullptr, own);
         }},
        {[](tThis& manager, tStatus2& own) { manager.runtimes_->eeprom.openForWrite(own); },
         [](tThis& manager, tStatus2& own) { manager.runtimes_->eeprom.close(own); }},
    };
    static constexpr std::size_t kFirstSteps[] = {0, 2, 3};  // by scope, which takes all steps from there on
    // kWithChildren starts at 0 and takes all four steps, kWholeDevice starts at 2 and reserves
    // the device and opens the EEPROM, kChipOnly starts at 3 and only opens it. A generation
    // without writesAlone gets kChipOnly whatever was asked for.
    const auto steps = std::span(kSteps).subspan(kFirstSteps[generation_.writesAlone ? scope : kChipOnly]);
    nKvDiag100::runSteps<tThis>(*this, steps, status);
    if (status.code < 0)
        return;
    job();
    nKvDiag100::undoSteps<tThis>(*this, steps, status);
}

}  // namespace nSylR100
