/*
 * Declares a device expert for analog input and a base for channels that consist of little but an
 * attribute list. A task hands itself and its device to initialize, adds channels, has compile
 * work out channels, timing and stream, and then collects control operations for commit, start,
 * stop and uncommit. The timing rules live in tTestTimingExpert, and each block of settings has a
 * manager of its own here. The static members belong to the process or the thread rather than to
 * one expert, so they carry over from one test to the next.
 */
#pragma once

#include "acquisition/tSimulatedDevice.h"
#include "kvbufp/streamSettings.h"
#include "kvtaskp/scaling.h"
#include "kvtaskp/terminals.h"
#include "kvvaror/settings/aiSettings.h"
#include "kvvarox/tAttributeList.h"
#include "kvvarox/tSettingsManager.h"
#include "kvvarox/timing/tWaitForNextSampleClockExpert.h"
#include "support/tTestTimingExpert.h"
#include "support/tWitnessedTask.h"

namespace nTest {

using namespace nKvExpert200;
using nKvDiag100::tStatus2;

// A channel that is no more than its attributes and its interfaces.
class tPlainChannel : public iChannelExpert {
  public:
    // The subclass owns the list. Attribute queries by id and the export both go through it, so it
    // has to live as long as the attributes handed out from it.
    virtual nSylX100::tAttributeList& getAttributes() = 0;

    void setChildChannelExpert(iChannelExpert*, tStatus2&) override {}
    // A lookup by name finds nothing and leaves the status alone, so a caller sees "not here"
    // rather than an error.
    iAttribute* queryChannelAttributePtr(i32, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* queryChannelAttributePtr(i32 id, tStatus2& status) override {
        return getAttributes().getAttributePtr(id, status);
    }
    // The search ends at this channel: it answers with itself if it is an instance of the wanted
    // class, and otherwise with null, without asking a parent.
    tObject* queryChannelExpertInterfaceChainToParent(const nKvBroker100::tClass& wanted,
                                                      tStatus2&) override {
        return wanted.isInstance(this) ? this : nullptr;
    }
    tObject* queryChannelExpertInterfaceChainToChild(const nKvBroker100::tClass&, tStatus2&) override {
        return nullptr;
    }
    void exportChannelAttributes(nKvBroker100::iObjectWriter& writer, tStatus2& status) override {
        getAttributes().exportAttributes(writer, status);
    }
};

// The least that makes a newer board acquire from attributes: the 10 V range, samples by interrupts. A
// hardware-timed single-point task is a continuous one whose sample clock can be waited for.
class tTestExpert : public iDeviceExpert,
                    public iControlProviderExpert,
                    public nKvScale200::iTerminalProviderExpert {
  public:
    // The span from -10 V to 10 V, widened by one percent and divided among the 65536 codes of 16
    // bits: 20.2 / 65536 is about 308 microvolts, so code 1000 is about 0.308 V.
    static constexpr f64 kVoltsPerCode = 20 * 1.01 / 65536;
    // One count for all experts of the process; a test that wants the compiles of its own task has
    // to take a difference or set it back first.
    static inline u32 compileCount = 0;
    // At 1 the trigger works in plain volts. A test that changes this has to restore it, or later
    // tests inherit the scale.
    static inline f64 triggerScale = 1;  // the user's units per volt, for the analog trigger alone
    // Does not own what it points to: the witness is a member of an expert and dies with it.
    // Another thread has a pointer of its own, which starts as null.
    static inline thread_local const tWitnessedTask* latest = nullptr;  // of the expert that compiled last

    // Has the analog inputs of the device served by this class, under the name "Dev1".
    static void serve(const nAcquisition::tSimulatedDevice& device, tStatus2& status);
    static void serve(const nKvBroker100::tGUID& device, u32 productID, tStatus2& status);

    // Constructor and destructor are only declared here, because destroying the vector of channels
    // needs the full definition of tChannel, which this header does not give.
    tTestExpert();
    ~tTestExpert() override;

    tObject* queryExpertInterface(const nKvBroker100::tClass& wanted, tStatus2& status) override;
    iAttribute* queryDeviceAttributePtr(i32, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* queryDeviceAttributePtr(i32 id, tStatus2& status) override;
    void initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) override;
    void setParentExpert(iDeviceExpert*, tStatus2&) override {}
    void addChildExpert(iDeviceExpert*, tStatus2&) override {}
    iChannelExpert* createChannel(const tName& name, const tPhysicalChannelConfigurationItr& physicalChannel,
                                  tStatus2& status) override;
    void disableChannel(const tName& name, tStatus2& status) override;
    void exportDeviceAttributes(nKvBroker100::iObjectWriter& writer, tStatus2& status) override;
    // Both analysis steps are empty, so compile can't count on anything prepared by them.
    void analyzeChannels(tStatus2&) override {}
    void analyzeTiming(tStatus2&) override {}
    void compile(tStatus2& status) override;

    void addCommitControlOperations(tAdder& adder, tStatus2& status) override;
    void addStartControlOperations(tAdder& adder, tStatus2& status) override;
    void addStopControlOperations(tAdder& adder, tStatus2& status) override;
    void addUncommitControlOperations(tAdder& adder, tStatus2& status) override;
    void addTerminals(iItemAdder<nKvScale200::tTerminal>& collector, u32& provided,
                      tStatus2& status) override;

  private:
    class tChannel;
    template <class Block>
    using tManager = nSylX100::tSettingsManager<Block>;

    void compileChannels(tStatus2& status);
    void compileTiming(tStatus2& status);
    void compileStream(tStatus2& status);

    iTaskFacade* task_ = nullptr;
    // Stands before the settings managers and is therefore destroyed after them; a manager that
    // still reaches the task through it while being destroyed finds it alive.
    tWitnessedTask witness_;
    IkelmObjectEZPtr device_;
    const nSylRLP100::tBoardDescriptor* board_ = nullptr;
    // Each channel has its own allocation, so raw pointers to channels stay valid while the vector
    // grows.
    std::vector<std::unique_ptr<tChannel>> channels_;
    std::unique_ptr<nKvScale200::iStreamFlavor> flavor_;

    tAttribute<i32> overwriteMode_{nKvAttributes::kOverwriteMode};
    // Built from the address of the attribute above, which must therefore be declared first and
    // never move.
    nSylX100::tAttributeList deviceAttributes_{{&overwriteMode_}};
    tTestTimingExpert timingExpert_;
    nSylX100::tWaitForNextSampleClockExpert clockWaiter_;

    tManager<nSylR100::tAISubsystemSettings> subsystem_;
    tManager<nSylR100::tAIScanningFrontEndSettings> frontEnd_;
    tManager<nSylR100::tAITimingControllerSettings> timing_;
    tManager<nSylR100::tAIWFNSCSettings> clockWait_;
    tManager<nSylR100::tAIADCSettings> converter_;
    tManager<nSylR100::tAIDeviceFIFOSettings> fifo_;
    tManager<nSylR100::tAIInterruptTapSettings> tap_;
    tManager<nKvBufR100::tBufferInputStreamUserModeSettings> stream_;
    tManager<nKvBufR100::tBufferInputStreamKernelModeSettings> buffer_;
};

}  // namespace nTest
