#pragma once

#include <array>
#include <string>
#include <vector>

#include "kvtaskp/experts.h"

// How accessories that scan several signals over one board channel take part in an analog-input task. Experts
// ask each other for the interfaces by class; only the thread that configures the task uses them.
namespace nKvCond100 {

using nKvDiag100::tStatus2;
using tName = nKvTaskS100::tCaseInsensitiveWString;

// What accessories want done at eight points of a task's life.
class iAccessoryControlOperationSequence : public virtual nKvBroker100::tObject {
  public:
    using tAdder = nKvExpert200::iItemAdder<nKvRt100::tControlOperation>;
    enum class tStage : u32 {
        triggerRoutingCommit,
        scanningCommit,
        preScanningStart,
        scanningStart,
        scanningStop,
        postScanningStop,
        scanningUncommit,
        triggerRoutingUncommit
    };

    virtual void clear(tStatus2& status) = 0;  // at every compile
    virtual void append(tStage stage, const nKvRt100::tControlOperation& operation, tStatus2& status) = 0;
    virtual void addOperations(tStage stage, tAdder& adder, tStatus2& status) = 0;

    // clang-format off
    void addTriggerRoutingCommitOperations(tAdder& a, tStatus2& s)   { addOperations(tStage::triggerRoutingCommit, a, s); }
    void addScanningCommitOperations(tAdder& a, tStatus2& s)         { addOperations(tStage::scanningCommit, a, s); }
    void addPreScanningStartOperations(tAdder& a, tStatus2& s)       { addOperations(tStage::preScanningStart, a, s); }
    void addScanningStartOperations(tAdder& a, tStatus2& s)          { addOperations(tStage::scanningStart, a, s); }
    void addScanningStopOperations(tAdder& a, tStatus2& s)           { addOperations(tStage::scanningStop, a, s); }
    void addPostScanningStopOperations(tAdder& a, tStatus2& s)       { addOperations(tStage::postScanningStop, a, s); }
    void addScanningUncommitOperations(tAdder& a, tStatus2& s)       { addOperations(tStage::scanningUncommit, a, s); }
    void addTriggerRoutingUncommitOperations(tAdder& a, tStatus2& s) { addOperations(tStage::triggerRoutingUncommit, a, s); }
    // clang-format on
};

// One for each channel. A scanned channel has no input selection and no raw data of its own.
class iSynchronousScanningProtocol : public virtual nKvBroker100::tObject {
  public:
    virtual const tName& getModuleName() const = 0;
    virtual void setChannelName(const tName& name, tStatus2& status) = 0;
    virtual void setDataFormat(u32 format, tStatus2& status) = 0;
    virtual bool isScanned() const = 0;
    virtual const tName& getFollowedModuleName() const = 0;
    virtual void setByteOffset(u32 offset, tStatus2& status) = 0;  // of the channel inside one scan
    virtual void setScanned(bool scanned, const tName& moduleName, const tName& followedModuleName,
                            tStatus2& status) = 0;
};

// One for each channel; times in seconds.
class iTrackHoldProtocol : public virtual nKvBroker100::tObject {
  public:
    virtual f64 getHoldTime() const = 0;
    virtual f64 getTrackTime() const = 0;
    virtual bool isHoldTimeSet() const = 0;
    virtual void setTimes(f64 holdTime, f64 trackTime) = 0;
};

class iScannedAccessory {
  public:
    virtual ~iScannedAccessory() = default;
    virtual f64 getSettlingTime(tStatus2& status) = 0;  // seconds
    virtual void setSettlingTime(f64 seconds, tStatus2& status) = 0;
};

// One for each board and task. Protocols and accessories are borrowed.
class iSynchronousScanningMaster : public virtual nKvBroker100::tObject {
  public:
    virtual void initialize(const nKvBroker100::tGUID& device, tStatus2& status) = 0;
    virtual void setAdvanceOutputTerminalAttribute(i32 attributeID, tStatus2& status) = 0;
    virtual void setAdvancePulsePolarityAttribute(i32 attributeID, tStatus2& status) = 0;
    // Modes 0 to 2; any other is kStatusInconsistent.
    virtual void setCommunicationPins(u32 mode, std::u16string_view advance, std::u16string_view sync,
                                      std::u16string_view trackAndHold, tStatus2& status) = 0;
    // In the order of the task's channels, null for a channel without one.
    virtual void setScanningProtocolPtrVtr(const std::vector<iSynchronousScanningProtocol*>& protocols,
                                           tStatus2& status) = 0;
    virtual const std::vector<iScannedAccessory*>& getScannedAccessories() const = 0;
    virtual void addScannedAccessory(iScannedAccessory* accessory, tStatus2& status) = 0;
};

class tAccessoryControlOperationSequence final : public iAccessoryControlOperationSequence {
  public:
    void clear(tStatus2& status) override;
    void append(tStage stage, const nKvRt100::tControlOperation& operation, tStatus2& status) override;
    void addOperations(tStage stage, tAdder& adder, tStatus2& status) override;

  private:
    std::vector<std::pair<tStage, nKvRt100::tControlOperation>> operations_;
};

class tSynchronousScanningProtocol final : public iSynchronousScanningProtocol {
  public:
    explicit tSynchronousScanningProtocol(tStatus2&) {}

    const tName& getModuleName() const override { return moduleName_; }
    void setChannelName(const tName& name, tStatus2& status) override;
    void setDataFormat(u32 format, tStatus2& status) override;
    bool isScanned() const override { return isScanned_; }
    const tName& getFollowedModuleName() const override { return followedModuleName_; }
    void setByteOffset(u32 offset, tStatus2& status) override;
    void setScanned(bool scanned, const tName& moduleName, const tName& followedModuleName,
                    tStatus2& status) override;

  private:
    tName channelName_, moduleName_, followedModuleName_;
    u32 dataFormat_ = 0;
    u32 byteOffset_ = 0;
    bool isScanned_ = false;
};

class tTrackHoldProtocol final : public iTrackHoldProtocol {
  public:
    f64 getHoldTime() const override { return holdTime_; }
    f64 getTrackTime() const override { return trackTime_; }
    bool isHoldTimeSet() const override { return isSet_; }
    void setTimes(f64 holdTime, f64 trackTime) override;

  private:
    f64 holdTime_ = 0, trackTime_ = 0;
    bool isSet_ = false;
};

class tSynchronousScanningMaster final : public iSynchronousScanningMaster {
  public:
    explicit tSynchronousScanningMaster(tStatus2&) {}

    void initialize(const nKvBroker100::tGUID& device, tStatus2& status) override;
    void setAdvanceOutputTerminalAttribute(i32 attributeID, tStatus2& status) override;
    void setAdvancePulsePolarityAttribute(i32 attributeID, tStatus2& status) override;
    void setCommunicationPins(u32 mode, std::u16string_view advance, std::u16string_view sync,
                              std::u16string_view trackAndHold, tStatus2& status) override;
    void setScanningProtocolPtrVtr(const std::vector<iSynchronousScanningProtocol*>& protocols,
                                   tStatus2& status) override;
    const std::vector<iScannedAccessory*>& getScannedAccessories() const override { return accessories_; }
    void addScannedAccessory(iScannedAccessory* accessory, tStatus2& status) override;

    const std::vector<iSynchronousScanningProtocol*>& getScanningProtocols() const { return protocols_; }

  private:
    struct tPins {
        std::u16string advance, sync, trackAndHold;
    };

    nKvBroker100::tGUID device_;
    i32 advanceTerminalAttribute_ = 0, advancePolarityAttribute_ = 0;
    std::array<tPins, 3> pins_;
    std::vector<iSynchronousScanningProtocol*> protocols_;
    std::vector<iScannedAccessory*> accessories_;
};

}  // namespace nKvCond100
