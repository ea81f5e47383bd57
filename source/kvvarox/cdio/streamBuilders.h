#pragma once

#include "kvvaror/settings/cdioSettings.h"
#include "kvvarox/cdio/tCDIODeviceCapabilities.h"
#include "kvvarox/cdio/tCDIOLineTree.h"
#include "kvvarox/tStreamPaths.h"

// The stream of a timed digital task: between the port's FIFO and a buffer by DMA or by interrupts, or
// between the FIFO and the application itself.
namespace nSylX100 {

// clang-format off
struct tCDIParts {
    using tFIFO         = nSylR100::tCDIFIFOSettings;
    using tDMATap       = nSylR100::tCDIDMATapSettings;
    using tInterruptTap = nSylR100::tCDIInterruptTapSettings;
    using tImmediateTap = nSylR100::tCDIImmediateTapSettings;
    using tLibrary      = tInputLibrary;
    static constexpr tDigChannelType kDirection = kDigChannelInput;
};
struct tCDOParts {
    using tFIFO         = nSylR100::tCDOFIFOSettings;
    using tDMATap       = nSylR100::tCDODMATapSettings;
    using tInterruptTap = nSylR100::tCDOInterruptTapSettings;
    using tImmediateTap = nSylR100::tCDOImmediateTapSettings;
    using tLibrary      = tOutputLibrary;
    static constexpr tDigChannelType kDirection = kDigChannelOutput;
};
// clang-format on

// What both directions do alike. Every compile writes the same fields, so none keeps a value from an earlier
// compile.
template <class Parts>
class tCDIOStreamSettingsBuilder : public nKvDigX100::iDigStreamBuilder,
                                   public nKvExpert200::iControlProviderExpert {
  public:
    void initialize(iTaskFacade* task, nKvDigX100::iDigControlProviderExpert& controlProvider,
                    tDigDeviceCapabilities& capabilities, tLineTree& lineTree,
                    nKvDigX100::tChannelGroup& channelGroup, tStatus2& status) override;
    void compile(tStatus2& status) final;
    void removeSubdevice(tSubdeviceNode&, tStatus2&) final {}  // there is one correlated port
    void removeSettings(tStatus2& status) override;
    void addTerminals(nKvDigX100::tTerminalAdder& collector, u32& provided, tStatus2& status) override;

  protected:
    // What a direction adds to each path, after the common fields are written and before the blocks are
    // filed.
    virtual void completeDMAPath(nKvBufD100::tDMAConfigParamBlock& configuration, tStatus2& status) = 0;
    virtual void completeInterruptPath(tStatus2& status) = 0;
    virtual void completeImmediatePath() = 0;
    virtual void publish(u32 streamID, tStatus2& status) = 0;

    const tCDIOStream& getPlan() const { return node_->stream; }
    const tCDIOTransfer& getTransfer() const { return node_->transfers[Parts::kDirection]; }

    const tCDIODeviceCapabilities* board_ = nullptr;
    tLineTree* lineTree_ = nullptr;
    nKvDigX100::tChannelGroup* channelGroup_ = nullptr;

    tSettingsManager<typename Parts::tFIFO> fifo_;
    tSettingsManager<typename Parts::tDMATap> dmaTap_;
    tSettingsManager<typename Parts::tInterruptTap> interruptTap_;
    tSettingsManager<typename Parts::tImmediateTap> immediateTap_;
    tStreamPaths<typename Parts::tLibrary> paths_{dmaTap_, interruptTap_, {&immediateTap_}};

  private:
    u32 compileDMAPath(tStatus2& status);
    u32 compileInterruptPath(tStatus2& status);
    u32 compileImmediatePath(tStatus2& status);

    nKvDigX100::iDigControlProviderExpert* controlProvider_ = nullptr;
    const tCDIODeviceNode* node_ = nullptr;
};

extern template class tCDIOStreamSettingsBuilder<tCDIParts>;
extern template class tCDIOStreamSettingsBuilder<tCDOParts>;

class tCDIOInputStreamSettingsBuilder final : public tCDIOStreamSettingsBuilder<tCDIParts> {
  public:
    void addCommitControlOperations(tAdder& adder, tStatus2& status) override;
    void addStartControlOperations(tAdder& adder, tStatus2& status) override;
    void addStopControlOperations(tAdder& adder, tStatus2& status) override;
    void addUncommitControlOperations(tAdder& adder, tStatus2& status) override;

  private:
    void completeDMAPath(nKvBufD100::tDMAConfigParamBlock& configuration, tStatus2& status) override;
    void completeInterruptPath(tStatus2& status) override;
    void completeImmediatePath() override;
    void publish(u32 streamID, tStatus2& status) override;
};

// Also files the stream through which the lines are read back.
class tCDIOOutputStreamSettingsBuilder final : public tCDIOStreamSettingsBuilder<tCDOParts> {
  public:
    void initialize(iTaskFacade* task, nKvDigX100::iDigControlProviderExpert& controlProvider,
                    tDigDeviceCapabilities& capabilities, tLineTree& lineTree,
                    nKvDigX100::tChannelGroup& channelGroup, tStatus2& status) override;
    void removeSettings(tStatus2& status) override;
    void addTerminals(nKvDigX100::tTerminalAdder& collector, u32& provided, tStatus2& status) override;

    void addCommitControlOperations(tAdder& adder, tStatus2& status) override;
    void addStartControlOperations(tAdder& adder, tStatus2& status) override;
    void addStopControlOperations(tAdder& adder, tStatus2& status) override;
    void addUncommitControlOperations(tAdder& adder, tStatus2& status) override;

  private:
    void completeDMAPath(nKvBufD100::tDMAConfigParamBlock& configuration, tStatus2& status) override;
    void completeInterruptPath(tStatus2& status) override;
    void completeImmediatePath() override;
    void publish(u32 streamID, tStatus2& status) override;
    // Whether the user wants a continuous output to repeat its samples from the FIFO alone. A board that
    // cannot do that gives kStatusOnboardOnlyNeedsRegeneration.
    bool isResident(tStatus2& status) const;

    nKvDigX100::tOnDemandInput readBack_;
};

}  // namespace nSylX100
