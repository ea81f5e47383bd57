/*
 * Plays the device side of an output task without hardware and records in the shared `script` what
 * the task asks for. tChannels names the channels and their expert class and maps ao2 to a chain
 * of three devices. The expert of a device files a tSettings block when it is compiled, and from
 * that block the runtime makes a tSupervisor. Both write entries such as "A.compile" or "A.2"
 * through note(), while samples go through the channel's scaling to the supervisor of the board,
 * which appends them to script.written. The hooks in `script` run on whichever thread makes the
 * call, so a test can hold a step up at a known point.
 */
#pragma once

#include <algorithm>
#include <functional>

#include "kvdevcfgp/configuration.h"
#include "kvrtp/tListedSettings.h"
#include "kvtaskp/scaling.h"
#include "kvtaskp/streams.h"
#include "kvvarox/tAttributeList.h"
#include "kvvarox/tSettingsManager.h"

// Output experts and a supervisor without a board. They write down what is asked of them and fail where the
// test says so. An expert's name is the last word of its component's GUID, as a letter.
namespace nScripted {

using namespace nKvExpert200;
using nKvBroker100::tGUID;
using nKvDiag100::tStatus2;

inline constexpr i32 kScriptedFailure = -12345;

inline struct tScript {
    std::string journal;
    std::string failing;                   // the entry that fails
    std::function<void()> whileCompiling;  // called when an expert has read its values
    std::function<void()> whileWaiting;    // called in a wait for the sample clock
    std::function<void()> whileEnding;     // called in a stop or a cancel
    std::vector<i16> written;              // to the streams
    std::vector<u32> deployed;
    u32 supervisors = 0;

    // A step that arrives with an error leaves no entry, so a journal normally ends with the step
    // that failed. The failing entry itself is written before the error is raised.
    void note(const std::string& entry, tStatus2& status) {
        if (status.code < 0)
            return;
        journal += entry + " ";
        if (entry == failing)
            raise(status, kScriptedFailure);
    }
    std::string take() { return std::exchange(journal, {}); }
} script;

// The letter is the last of the four words, so 'A' gives {1, 2, 3, 65}. tExpert::initialize()
// reads it back from there.
inline tGUID getGUID(char letter) {
    return tGUID({1, 2, 3, static_cast<u32>(letter)});
}

// `letter` tells the supervisor its name for the journal; `value` is the buffer size that the
// expert read when it compiled.
struct tSettings : nKvRt100::tListedSettings<tSettings> {
    u32 letter = 0, value = 0;
    static auto listFields(auto& r) { return nKvBroker100::fields(r.letter, r.value); }
};

// Primitive and stream in one object: getOutputStream() hands out the supervisor itself, so the
// stream lives exactly as long as the primitive.
class tSupervisor : public nKvStream100::iOutputStreamPrimitiveSupervisor,
                    public nKvStream100::iOutputStream {
  public:
    // The count goes up here and down in the destructor, so a test can see how many supervisors
    // the runtime holds at the moment.
    tSupervisor() { ++script.supervisors; }
    ~tSupervisor() override { --script.supervisors; }

    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade*,
                    tStatus2& status) override {
        // The first deployment takes the same way as later ones, so both leave a ".deploy" entry
        // and a value.
        deploy(settings, status);
    }
    void deploy(const nKvRt100::iPrimitiveSettings& settings, tStatus2& status) override {
        const auto& own = dynamic_cast<const tSettings&>(settings);
        name_ = std::string(1, static_cast<char>(own.letter));
        // Stored before the entry is noted, so a deployment that the script lets fail is in
        // `deployed` as well.
        script.deployed.push_back(own.value);
        script.note(name_ + ".deploy", status);
    }
    void link(nKvRt100::iPrimitiveSupervisorMap&, tStatus2&) override {}
    void reserveResource(tStatus2&) override {}
    void linkResource(tStatus2&) override {}
    void unlinkResource(tStatus2&) override {}
    void releaseResource(tStatus2& status) override { script.note(name_ + ".release", status); }
    void unlink(tStatus2&) override {}
    void control(u32 code, nKvRt100::iControlParameterBlock*, nKvRt100::iControlParameterBlock*,
                 tStatus2& status) override {
        // The code goes into the journal as a plain number, as in "A.4100". For a stop the hook
        // runs after the entry, and it runs even if that entry has failed.
        script.note(name_ + "." + std::to_string(code), status);
        if (code == nKvRt100::kControlStop && script.whileEnding)
            script.whileEnding();
    }
    void requestCancel(tStatus2&) override {}
    void commitCancel(tStatus2& status) override {
        script.note(name_ + ".cancel", status);
        if (script.whileEnding)
            script.whileEnding();
    }

    iOutputStream* getOutputStream(tStatus2&) override { return this; }
    // Takes whole frames and accepts them all at once. 600 samples append 600 * 3 = 1800 codes.
    u32 write(u32 samples, u32, const void* buffer, u32, tStatus2&) override {
        const auto* codes = static_cast<const i16*>(buffer);
        script.written.insert(script.written.end(), codes, codes + samples * kCodesPerFrame);
        return samples;
    }
    u32 getSampleSizeInBytes() override { return kCodesPerFrame * sizeof(i16); }

    static constexpr u32 kCodesPerFrame = 3;

  private:
    std::string name_;
};

// 10 V are 32,767 codes, and channel "aoN" is code N of the frame.
// A channel that is no more than its attributes and its interfaces.
class tPlainChannel : public iChannelExpert {
  public:
    virtual nSylX100::tAttributeList& getAttributes() = 0;

    void setChildChannelExpert(iChannelExpert*, tStatus2&) override {}
    iAttribute* queryChannelAttributePtr(i32, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* queryChannelAttributePtr(i32 id, tStatus2& status) override {
        return getAttributes().getAttributePtr(id, status);
    }
    // Answers for this object alone. The query is not passed on to a parent, and the one towards
    // the child below finds nothing.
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

class tChannel : public tPlainChannel, public nKvScale200::iOutputProviderExpert {
  public:
    // Links the three stages that a value passes: the limits refuse what lies outside -10 to 10,
    // the line multiplies by 3276.7, and the last stage stores an i16 at the channel's place in
    // the frame. For ao2 that place is byte 2 * 2 = 4. The stages hold pointers to each other
    // inside this object, so a channel must stay at its address.
    tChannel(const tName& name, u32 number, tStatus2& status) : name(name) {
        limits_.setScaledLimits(-10, 10, status);
        limits_.setOutputPtr(&line_, status);
        line_.setScalingValues(3276.7, 0, status);
        line_.setOutputPtr(&data_, status);
        data_.setDataFormat(nKvScale200::kFormatI16, status);
        data_.setByteOffset(number * sizeof(i16), status);
    }
    nSylX100::tAttributeList& getAttributes() override { return attributes_; }
    nKvScale200::iOutputExpression* getScaledOutputExpression(u32&, tStatus2&) override { return &limits_; }

    const tName name;

  private:
    nSylX100::tAttributeList attributes_{{}};
    nKvScale200::tOutputLimitVerifyingExpression limits_;
    nKvScale200::tOutputLinearScaleExpression line_;
    nKvScale200::tOutputDataSpecification data_;
};

// A buffer size of 0 withdraws its block; the rate can be changed while the task runs.
class tExpert : public iDeviceExpert,
                public iControlProviderExpert,
                public nKvScale200::iTerminalProviderExpert,
                public iWaitForNextSampleClockExpert,
                iAttributeCommittalStrategy {
  public:
    // Written straight into the journal, since a destructor has no status to pass to note(). The
    // end of an expert is therefore recorded after a failure too.
    ~tExpert() override { script.journal += name_ + ".end "; }

    tObject* queryExpertInterface(const nKvBroker100::tClass& wanted, tStatus2&) override {
        return wanted.isInstance(this) ? this : nullptr;
    }
    iAttribute* queryDeviceAttributePtr(i32, const tName&, tStatus2&) override { return nullptr; }
    iAttribute* queryDeviceAttributePtr(i32 id, tStatus2& status) override {
        return attributes_.getAttributePtr(id, status);
    }
    void initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) override {
        task_ = task;
        // The letter comes first because the name is made from it, and note() needs the name. The
        // entry is the last step, so an expert whose initialization is made to fail has already
        // been set up.
        block_.settings.letter = device.getGUID(status).words.back();
        name_ = std::string(1, static_cast<char>(block_.settings.letter));
        attributes_.setOwner(task);
        size_.setDefault(1, status);
        rate_.setDefault(1000, status);
        rate_.setCommittalStrategy(this);
        block_.initialize(task, {}, "nScripted::tSupervisor", status);
        flavor_ = nKvScale200::tStreamFlavorFactory::createOutputStreamFlavor(status);
        note("initialize", status);
    }
    void setParentExpert(iDeviceExpert* parent, tStatus2& status) override {
        // Stays null for the board. createChannel(), disableChannel() and addTerminals() tell the
        // board from an accessory by this.
        parent_ = parent;
        note("parent", status);
    }
    void addChildExpert(iDeviceExpert*, tStatus2& status) override { note("child", status); }
    // The task asks the outermost expert. An accessory notes the request and passes it to its
    // parent with the configuration of the parent's level, until the board makes the channel and
    // owns it. A failure on the way returns null and leaves the inner experts unasked. The number
    // is the last character of the name, so "ao2" gives 2; names with two digits would not work.
    iChannelExpert* createChannel(const tName& name, const tPhysicalChannelConfigurationItr& level,
                                  tStatus2& status) override {
        note("create", status);
        if (status.code < 0)
            return nullptr;
        if (parent_ != nullptr)
            return parent_->createChannel(name, level.getParentPhysicalChannelConfigurationItr(), status);
        return channels_
            .emplace_back(std::make_unique<tChannel>(name, (*level).names[0].str().back() - u'0', status))
            .get();
    }
    // Goes the same way as createChannel(). An accessory's own list is empty, so the erase takes
    // effect at the board.
    void disableChannel(const tName& name, tStatus2& status) override {
        note("disable", status);
        std::erase_if(channels_, [&](const auto& channel) { return channel->name == name; });
        if (parent_ != nullptr)
            parent_->disableChannel(name, status);
    }
    void exportDeviceAttributes(nKvBroker100::iObjectWriter&, tStatus2&) override {}
    void analyzeChannels(tStatus2& status) override { note("channels", status); }
    void analyzeTiming(tStatus2& status) override { note("timing", status); }
    void compile(tStatus2& status) override {
        note("compile", status);
        // The size is read once, here. A value that is set later has to wait for the next compile.
        block_.settings.value = size_.getValue(status);
        if (block_.settings.value != 0)
            block_.commit(nKvExpert200::kLinksKept, status);
        else
            block_.uncommit(status);
        // Changes the expert's own settings after they were filed. If the filed block were not a
        // copy, 999 would turn up in script.deployed.
        block_.settings.value = 999;  // too late
        if (script.whileCompiling)
            script.whileCompiling();
    }

    void waitForNextSampleClock(f64, u32&, tStatus2& status) override {
        // Called without a check, so a test that lets a thread wait must have set this hook; an
        // empty std::function throws. The entry follows the hook and marks the end of the wait.
        script.whileWaiting();
        note("wait", status);
    }

    void addCommitControlOperations(tAdder& adder, tStatus2& status) override {
        add({nKvRt100::kControlCommit}, adder, status);
    }
    void addStartControlOperations(tAdder& adder, tStatus2& status) override {
        // The order in the list is the order in the journal: arm (4100) before start (2). Stopping
        // below mirrors it with stop (3) before disarm (4101).
        add({nKvRt100::kControlArm, nKvRt100::kControlStart}, adder, status);
    }
    void addStopControlOperations(tAdder& adder, tStatus2& status) override {
        add({nKvRt100::kControlStop, nKvRt100::kControlDisarm}, adder, status);
    }
    void addUncommitControlOperations(tAdder& adder, tStatus2& status) override {
        add({nKvRt100::kControlUncommit}, adder, status);
    }
    // Only the board offers a terminal, so a chain of three experts still has one stream. The
    // terminal names the board's own block, whose supervisor then gets the frames, 3 * 2 = 6 bytes
    // each.
    void addTerminals(iItemAdder<nKvScale200::tTerminal>& collector, u32&, tStatus2& status) override {
        nKvScale200::tTerminal terminal;
        terminal.setStreamFlavor(flavor_.get(), status);
        terminal.setPrimitiveID(block_.getPrimitiveID(), status);
        terminal.setRawDataWidth(tSupervisor::kCodesPerFrame * sizeof(i16), status);
        if (parent_ == nullptr)
            collector.addItem(terminal, status);
    }

  private:
    // Called for the rate, the attribute that has this strategy. It sends code 257 to the expert's
    // own supervisor; an error from there comes back in `status` and keeps the new value from
    // being taken over.
    u32 commit(iAttribute&, tStatus2& status) override {
        task_->controlPrimitive({block_.getPrimitiveID(), 257}, nullptr, nullptr, status);
        return 0;
    }
    void note(const std::string& step, tStatus2& status) { script.note(name_ + "." + step, status); }
    void add(std::initializer_list<u32> codes, tAdder& adder, tStatus2& status) {
        for (const u32 code : codes)
            block_.addToChangeList(code, adder, status);
    }

    std::string name_;
    iTaskFacade* task_ = nullptr;
    iDeviceExpert* parent_ = nullptr;
    // Held by pointer, because a channel must not move when the vector grows.
    std::vector<std::unique_ptr<tChannel>> channels_;
    std::unique_ptr<nKvScale200::iStreamFlavor> flavor_;
    tAttribute<u32> size_{nKvAttributes::kOutputBufferSize};
    tAttribute<f64> rate_{nKvAttributes::kSampleClockRate};
    // Keeps pointers to the two attributes above and so has to be declared after them.
    nSylX100::tAttributeList attributes_{{&size_, &rate_}};
    nSylX100::tSettingsManager<tSettings> block_;
};

// "ao0" to "ao2"; the last has accessory B on it, and C on that.
class tChannels : public nKvDevCfg100::iPhysicalChannelSupplier,
                  public nKvDevCfg100::iParentPhysicalChannelMapper {
  public:
    void supplyPhysicalChannels(const tGUID&, nKvDevCfg100::tPhysicalChannelList& channels,
                                nKvDevCfg100::tDevCfgConfiguration&, tStatus2& status) override {
        for (const char16_t* name : {u"ao0", u"ao1", u"ao2"}) {
            channels.emplace_back().setName(name, status);
            channels.back().setExpert("nScripted::tExpert", status);
        }
    }
    // The board's level comes first, then the accessories outwards. ao0 gives one level; ao2 gives
    // three, for A, B and C. The accessories carry the same channel names and expert class as the
    // board.
    void mapPhysicalChannel(nKvDevCfg100::tDevCfgConfiguration&, const tPhysicalChannelConfiguration& channel,
                            nKvDevCfg100::tChannelConfigurationList& levels, tStatus2&) override {
        levels.push_back(channel);
        if (channel.names[0] == u"ao2")
            for (const char letter : {'B', 'C'})
                levels.push_back({getGUID(letter), channel.names, channel.expertClassName, {}});
    }
};

}  // namespace nScripted
