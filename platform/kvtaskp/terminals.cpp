#include "kvtaskp/terminals.h"

#include "kvtaskp/attributeNames.h"

namespace nKvScale200 {

using nKvDiag100::tStatus2;

namespace {

class tPlainFlavor final : public iStreamFlavor {
  public:
    tPlainFlavor(bool isInput, bool isBuffered) : isInput_(isInput), isBuffered_(isBuffered) {}
    u32 isInput() const override { return isInput_; }
    u32 isBuffered() const override { return isBuffered_; }

  private:
    const bool isInput_, isBuffered_;
};

class tBufferInputFlavor final : public iBufferInputStreamFlavor {
  public:
    u32 isInput() const override { return 1; }
    u32 isBuffered() const override { return 1; }
    void setReadPositionCode(i32 code, tStatus2& status) override {
        if (status.code >= 0)
            readPosition_ = code;
    }
    i32 getReadPositionCode() const override { return readPosition_; }

  private:
    i32 readPosition_ = nKvAttributes::kReadWithoutReferenceTrigger;
};

}  // namespace

std::unique_ptr<iStreamFlavor> tStreamFlavorFactory::createInputStreamFlavor(tStatus2& status) {
    return tryMake<tPlainFlavor>(&status.code, true, false);
}

std::unique_ptr<iStreamFlavor> tStreamFlavorFactory::createBufferInputStreamFlavor(tStatus2& status) {
    return tryMake<tBufferInputFlavor>(&status.code);
}

std::unique_ptr<iStreamFlavor> tStreamFlavorFactory::createOutputStreamFlavor(tStatus2& status) {
    return tryMake<tPlainFlavor>(&status.code, false, false);
}

std::unique_ptr<iStreamFlavor> tStreamFlavorFactory::createBufferOutputStreamFlavor(tStatus2& status) {
    return tryMake<tPlainFlavor>(&status.code, false, true);
}

void tTerminal::setStreamFlavor(iStreamFlavor* flavor, tStatus2& status) {
    if (status.code >= 0)
        flavor_ = flavor;
}

void tTerminal::setEnvironment(const nKvRt100::tEnvironmentID& environment, tStatus2& status) {
    tryAllocate(&status.code, [&] { environment_ = environment; });
}

void tTerminal::setRawDataWidth(u32 bytes, tStatus2& status) {
    if (status.code >= 0)
        rawDataWidth_ = bytes;
}

void tTerminal::setPrimitiveID(u32 id, tStatus2& status) {
    if (status.code >= 0)
        primitiveID_ = id;
}

void tTerminal::setMaskingEnabled(u32 enabled, tStatus2& status) {
    if (status.code >= 0)
        maskingEnabled_ = enabled;
}

}  // namespace nKvScale200
