/*
 * Puts calibration questions to the driver's client during a round and compares each answer with a
 * value known beforehand. draw decides whether the temperature is measured and tells the round
 * which resources that takes. run then obtains a client and asks one to four questions at random
 * moments, the measurement first if there is one. The client may outlive a run, so later runs meet
 * both a fresh one and one already in use.
 */
#include "kvrtp/drivers.h"
#include "kvtaskp/calibration.h"
#include "stress/users.h"

namespace nStress {
namespace {

using namespace nKvCalMgr100;

// Asks the driver's client what the EEPROM and the thermometer say, while the tasks run.
class tCalibrationUser final : public tUser {
  public:
    tCalibrationUser(tScene& scene, tRandom random) : tUser("calibration queries", scene, random) {}

  private:
    void draw() override {
        const bool isAnalog =
            scene_.descriptor.calRecord->temperatureSensor == nSylRLP100::tTemperatureSensorKind::kLM50;
        // An analog sensor is read through the analog inputs, so it is asked less often, and not
        // at all in a real-time scene or in a round with an input fault or a stall.
        measures_ =
            random_.oneIn(isAnalog ? 8 : 2) &&
            !(isAnalog && (scene_.isRealTime() || scene_.round.hasInputFault || scene_.round.stall != 0));
        // The round learns of the need here, at the draw, and counts one DMA channel more if the
        // inputs are used.
        needsInputs_ = scene_.round.needsInputsForTemperature = measures_ && isAnalog;
        scene_.round.dmaChannels += needsInputs_;
    }

    void run() override {
        const bool hasClient = succeeds("get the client", [&](tStatus2& s) {
            // A client kept from an earlier run is used again, and only a missing one is created.
            if (client_ == nullptr)
                client_ = nKvBroker100::takeAs<nKvRt120::iDriverClient>(
                    nKvRt120::tDriverBroker::createDriverClient(scene_.device.getGUID(), s), &s.code);
        });
        if (!hasClient)
            return;
        for (u32 questions = random_.spreadCount(1, 4); questions > 0; --questions) {
            sleepFor(scene_.round.duration * random_.spread(0.001, 0.5));
            // The exchange clears the flag, so a draw leads to one measurement at most and the
            // remaining questions go to the EEPROM.
            if (std::exchange(measures_, false))
                measure();
            else
                askEEPROM();
        }
        if (random_.oneIn(2))
            client_.reset();
    }

    // A client has codes of its own for a driver that is not there, or that has no board at present. One that
    // starts reads the EEPROM itself.
    bool isCancel(i32 code) const override {
        return tUser::isCancel(code) ||
               (scene_.isUpset &&
                (code == kStatusObjectMissing || code == kStatusNotInThisMode || code == kStatusHeldByOther));
    }

    void measure() {
        // Whole degrees from 0 to 69, so that a reading through the inputs can be rounded before
        // it is compared: 41.8 counts as 42.
        const f64 degrees = random_.below(70);
        scene_.board.setTemperature(degrees);
        f64 found = 0;
        const i32 code = take("read the temperature", [&](tStatus2& s) {
            if (auto* const thermometer = query<iCalibrationTemperature>(s))
                found = thermometer->readTemperature(s);
        });
        // If the round holds the inputs, a refusal of a measurement that needs them is a valid
        // answer, and there is nothing to compare.
        if (!(code == kStatusHeldByOther && needsInputs_ && scene_.round.holdsInputs) && expect("it", code))
            compare(needsInputs_ ? std::round(found) : found, degrees);
    }

    // The boards come from the factory: calibrated on 2020-01-01 at 25 degrees, without a user's text.
    void askEEPROM() {
        constexpr f64 kFactoryTime = 0xDA319180, kFactoryDegrees = 25;
        const u32 question = random_.below(3), area = random_.below(2);
        // No right answer is -1, and the text below starts with one character where none is
        // expected, so a call that succeeds without filling in its result is noticed.
        f64 found = -1;
        const i32 code = take(join("question ", question, " about area ", area), [&](tStatus2& s) {
            auto* const broker = query<iCalibrationManagerBroker>(s);
            iCalibrationManager* const manager =
                broker != nullptr ? broker->getCalibrationManager(s) : nullptr;
            tHostTimeAbsolute time{};
            std::u16string text = u"?";
            if (manager == nullptr)
                return;
            if (question == 0) {
                manager->getCalibrationTime(time, area, s);
                found = static_cast<f64>(time.toCount(kTimeSeconds, nullptr));
            } else if (question == 1)
                found = std::round(manager->getCalibrationTemperature(area, s));
            else {
                manager->getUserInformation(text, s);
                found = static_cast<f64>(text.size());
            }
        });
        if (expect("it", code))
            compare(found, question == 0 ? kFactoryTime : question == 1 ? kFactoryDegrees : 0);
    }

    // Exact equality suits these values: they are whole numbers, which f64 holds exactly even for
    // the time in seconds.
    void compare(f64 found, f64 expected) {
        check(found == expected, "the answer is ", found, ", not ", expected);
        countCompared(1);
    }

    // Needs client_, which run ensures. The cast gives null if the query does or if the object
    // lacks the interface, so callers test the result.
    template <class Interface>
    Interface* query(tStatus2& status) {
        return dynamic_cast<Interface*>(
            client_->queryInterface(nKvBroker100::staticGetClass<Interface>(), status));
    }

    std::unique_ptr<nKvRt120::iDriverClient> client_;
    bool measures_ = false, needsInputs_ = false;
};

}  // namespace

std::unique_ptr<tUser> makeCalibrationUser(tScene& scene, tRandom random) {
    return std::make_unique<tCalibrationUser>(scene, random);
}

}  // namespace nStress
