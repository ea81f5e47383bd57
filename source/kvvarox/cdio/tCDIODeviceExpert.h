#pragma once

#include "kvvarox/cdio/tCDIODeviceCapabilities.h"
#include "kvvarox/cdio/tCDIOLineTree.h"
#include "kvvarox/routes/routeExperts.h"
#include "kvvarox/tAttributeList.h"

namespace nSylX100 {

// Gives the lines of a timed task to the FIFO of their direction.
class tCDIOImmedDigSettingsBuilder : public tVaroDigSettingsBuilder {
  protected:
    std::string _populateIDAndAdditionalSettings(nKvDigR110::tImmedDigSettings& settings,
                                                 const tSubdeviceNode& subdevice, const tGUID& device,
                                                 std::string_view resourceName, tStatus2& status) override;
};

// The digital lines of a board with a correlated port: on demand as on any other, or by a sample clock
// through a FIFO. The lines have no clock of their own, so it is also their timing expert, with little more
// than a route.
class tCDIODeviceExpert : public tVaroDigDeviceExpert,
                          public nKvExpert200::iTimingExpert,
                          public nKvExpert200::iControlProviderExpert {
  public:
    void initialize(iTaskFacade* task, IkelmObjectEZPtr device, tStatus2& status) override;
    void compile(tStatus2& status) override;

    using tVaroDigDeviceExpert::getAttributePtr;
    using tVaroDigDeviceExpert::queryDeviceAttributePtr;
    tObject* queryExpertInterface(const nKvBroker100::tClass& wanted, tStatus2& status) override;
    iAttribute* queryDeviceAttributePtr(i32 id,
                                        tStatus2& status) override;  // of the first channel's direction
    iAttribute* queryAttribute(i32 id, tStatus2& status) override;
    iAttribute* getAttributePtr(i32 id, tStatus2& status) override;
    void exportDeviceAttributes(iObjectWriter& writer, tStatus2& status) override;
    void exportUserDesiredValues(iObjectWriter& writer, tStatus2& status) override;

    void addCommitControlOperations(tAdder& adder, tStatus2& status) override;
    void addStartControlOperations(tAdder&, tStatus2&) override {}
    void addStopControlOperations(tAdder&, tStatus2&) override {}
    void addUncommitControlOperations(tAdder& adder, tStatus2& status) override;

  protected:
    std::unique_ptr<tDigDeviceCapabilities> _createDeviceCapabilities(tStatus2& status) override;
    std::unique_ptr<tLineTree> _createLineTree(tStatus2& status) override;
    std::unique_ptr<nKvDigX100::tChannelGroup> _createChannelGroup(tStatus2& status) override;
    std::unique_ptr<tDigChannelExpert> _createChannelExpert(tStatus2& status) override;
    std::unique_ptr<nKvDigX100::tImmedDigSettingsBuilder> _createImmedSettingsBuilder(
        tStatus2& status) override;

  private:
    struct tDirectionRow {
        i32 mechanism, bufferSize, onboardBufferSize, bufferMode, waitMode, sleepTime, transferGranule;
        nTerminal::tText sampleClock;
        tCDIOStreamKind streamKind;
        std::string_view streamBuilderName;
    };
    static const tDirectionRow kInputRow, kOutputRow;

    // The attributes that each direction has for itself.
    struct tDirection {
        explicit tDirection(const tDirectionRow& row) : row(row) {}

        const tDirectionRow& row;
        tAttribute<u32> bufferSize{row.bufferSize}, onboardBufferSize{row.onboardBufferSize};
        tAttribute<i32> bufferMode{row.bufferMode};  // whether an input overwrites, an output regenerates
        tAttribute<i32> waitMode{row.waitMode};
        tAttribute<f64> sleepTime{row.sleepTime};
        tAttribute<u32> transferGranule{row.transferGranule};  // belongs to the timing attributes
    };

    void createRoutes(tStatus2& status);
    void keepStreamBuilder(bool isTimed, tStatus2& status);
    void routeClock(tStatus2& status);

    // The analysis, which stands in cdioAnalysis.cpp and leaves its results in the device node.
    bool isOutput() const { return channelGroup->isOutput() != 0; }
    tDirection& getDirection() { return isOutput() ? output_ : input_; }
    tCDIOTransfer& getTransfer() { return node_->transfers[isOutput()]; }
    void analyzeOnDemand(tStatus2& status);
    void analyzeHardwareTimed(tStatus2& status);
    void checkTimedLines(tStatus2& status);
    void chooseMechanism(tStatus2& status);
    void analyzeInputTransfer(tStatus2& status);
    u32 computeInputBufferSize(tStatus2& status);
    void analyzeOutputTransfer(tStatus2& status);
    void analyzeOutputBuffer(tStatus2& status);
    void checkOnboardOnly(tStatus2& status);
    void resolveWaitMode(tStatus2& status);

    tAttribute<i32> timingType_{kSampleTimingType}, acquisitionType_{kSampleMode};
    tAttribute<u64> samplesPerChannel_{kSamplesPerChannel};
    tAttribute<f64> rate_{kSampleClockRate};
    tAttribute<u32> attribute12540_{kTimingAttribute12540};
    tDirection input_{kInputRow}, output_{kOutputRow};
    tAttributeList timingAttributes_{{&timingType_, &acquisitionType_, &samplesPerChannel_, &rate_,
                                      &attribute12540_, &input_.transferGranule, &output_.transferGranule}};
    tAttributeList inputAttributes_{
        {&input_.bufferSize, &input_.bufferMode, &input_.waitMode, &input_.sleepTime},
        {&input_.onboardBufferSize}};
    tAttributeList outputAttributes_{{&output_.bufferSize, &output_.onboardBufferSize, &output_.bufferMode,
                                      &output_.waitMode, &output_.sleepTime}};

    std::unique_ptr<iTerminalUtilities> terminalUtilities_;
    std::unique_ptr<tEdgeInvertableInputRouteExpert> clockSource_;
    tOutputRouteExpert clockExport_;
    const tCDIODeviceCapabilities* board_ = nullptr;
    tCDIODeviceNode* node_ = nullptr;  // null until it is initialised
};

}  // namespace nSylX100
