#pragma once

#include <memory>

#include "kvrtp/runtime.h"
#include "kvtaskp/itemAdder.h"

// How experts tell their task where its samples are.
namespace nKvScale200 {

class iStreamFlavor : public virtual nKvBroker100::tObject {
  public:
    virtual u32 isInput() const = 0;
    virtual u32 isBuffered() const = 0;
};

class iBufferInputStreamFlavor : public virtual iStreamFlavor {
  public:
    virtual void setReadPositionCode(i32 code, nKvDiag100::tStatus2& status) = 0;
    virtual i32 getReadPositionCode() const = 0;
};

class tStreamFlavorFactory {
  public:
    static std::unique_ptr<iStreamFlavor> createInputStreamFlavor(nKvDiag100::tStatus2& status);
    // An iBufferInputStreamFlavor.
    static std::unique_ptr<iStreamFlavor> createBufferInputStreamFlavor(nKvDiag100::tStatus2& status);
    static std::unique_ptr<iStreamFlavor> createOutputStreamFlavor(nKvDiag100::tStatus2& status);
    static std::unique_ptr<iStreamFlavor> createBufferOutputStreamFlavor(nKvDiag100::tStatus2& status);
};

// The samples of a device pass through the supervisor with this primitive id, in frames of so many bytes. A
// value; the flavour is borrowed.
class tTerminal {
  public:
    void setStreamFlavor(iStreamFlavor* flavor, nKvDiag100::tStatus2& status);
    void setEnvironment(const nKvRt100::tEnvironmentID& environment, nKvDiag100::tStatus2& status);
    void setRawDataWidth(u32 bytes, nKvDiag100::tStatus2& status);
    void setPrimitiveID(u32 id, nKvDiag100::tStatus2& status);
    void setMaskingEnabled(u32 enabled, nKvDiag100::tStatus2& status);  // the stream takes single channels

    iStreamFlavor* getStreamFlavor() const { return flavor_; }
    const nKvRt100::tEnvironmentID& getEnvironment() const { return environment_; }
    u32 getRawDataWidth() const { return rawDataWidth_; }
    u32 getPrimitiveID() const { return primitiveID_; }
    u32 getMaskingEnabled() const { return maskingEnabled_; }

  private:
    iStreamFlavor* flavor_ = nullptr;
    nKvRt100::tEnvironmentID environment_;
    u32 rawDataWidth_ = 0;
    u32 primitiveID_ = nKvRt100::kNoPrimitiveID;
    u32 maskingEnabled_ = 0;
};

class iTerminalProviderExpert : public virtual nKvBroker100::tObject {
  public:
    // Sets `provided` to 1 when it has added one. An output may add an input terminal too, for reading back.
    virtual void addTerminals(nKvExpert200::iItemAdder<tTerminal>& collector, u32& provided,
                              nKvDiag100::tStatus2& status) = 0;
};

}  // namespace nKvScale200
