#pragma once

#include "kvdigxp/tDigChannelExpert.h"

namespace nKvDigX100 {

// The channels of one device in a task, as a whole: all inputs or all outputs.
class tChannelGroup : public virtual nKvBroker100::tObject {
  public:
    using tChannelExperts = std::vector<std::unique_ptr<tDigChannelExpert>>;

    virtual void initialize(tDigDeviceCapabilities& capabilities, tChannelExperts& channelExperts,
                            tLineTree& lineTree, tStatus2& status);
    virtual void compile(tStatus2& status);
    virtual void setCoercedAndMarkVerified(tStatus2& status);

    u32 isOutput() const { return !channelExperts->empty() && channelExperts->front()->isOutput(); }
    // The lines of the port whose channel has the tristate value 0.
    u32 getUntristatedLines(const tSubdeviceNode& subdevice, tStatus2& status);

    // The streams that the last compile has published.
    u32 getInputStreamID() const { return inputStreamID_; }
    u32 getOutputStreamID() const { return outputStreamID_; }
    void setInputStreamID(u32 primitiveID, tStatus2& status);
    void setOutputStreamID(u32 primitiveID, tStatus2& status);

  protected:
    tDigDeviceCapabilities* capabilities = nullptr;
    tChannelExperts* channelExperts = nullptr;
    tLineTree* lineTree = nullptr;

  private:
    u32 inputStreamID_ = nKvRt100::kNoPrimitiveID, outputStreamID_ = nKvRt100::kNoPrimitiveID;
};

}  // namespace nKvDigX100
