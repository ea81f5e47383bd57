#pragma once

#include <span>
#include <vector>

#include "kvrtp/supervisors.h"

// The way of a channel's values between the user's units and its place in a frame, which holds one sample of
// every channel of a stream. A channel expert holds the steps by value and chains them; the links are
// borrowed, and a missing one is kStatusObjectMissing.
namespace nKvScale200 {

// Little-endian; signed ones in two's complement.
enum tDataFormat : u32 { kFormatU8 = 1, kFormatI8, kFormatU16, kFormatI16, kFormatU32, kFormatI32 };

// Frames that follow each other in memory.
template <class Byte>
struct tFrames {
    Byte* first;
    u32 width;  // in bytes
    u32 count;

    std::span<Byte> operator[](u32 index) const { return {first + std::size_t{index} * width, width}; }
};

class iInputExpression {
  public:
    virtual ~iInputExpression() = default;
    virtual f64 evaluate(std::span<const u8> frame, nKvDiag100::tStatus2& status) const = 0;
    // The value of frame i goes to values[i * stride]. This body takes the frames one by one.
    virtual void evaluateBlock(tFrames<const u8> frames, f64* values, u32 stride,
                               nKvDiag100::tStatus2& status) const;
};

class iOutputExpression {
  public:
    virtual ~iOutputExpression() = default;
    virtual void evaluate(f64 value, std::span<u8> frame, nKvDiag100::tStatus2& status) const = 0;
    // One value for each frame; they are overwritten on the way. This body takes them one by one.
    virtual void evaluateBlock(f64* values, tFrames<u8> frames, nKvDiag100::tStatus2& status) const;
};

// Bases of the expressions that work on blocks: one frame is a block of one.
class tInputBlockExpression : public iInputExpression {
  public:
    f64 evaluate(std::span<const u8> frame, nKvDiag100::tStatus2& status) const final;
    void evaluateBlock(tFrames<const u8> frames, f64* values, u32 stride,
                       nKvDiag100::tStatus2& status) const override = 0;
};

class tOutputBlockExpression : public iOutputExpression {
  public:
    void evaluate(f64 value, std::span<u8> frame, nKvDiag100::tStatus2& status) const final;
    void evaluateBlock(f64* values, tFrames<u8> frames, nKvDiag100::tStatus2& status) const override = 0;
};

// Where a channel's sample stands. One that reaches beyond its frame is kStatusInconsistent.
class tDataSpecification {
  public:
    u32 getStreamPrimitiveID() const { return streamPrimitiveID_; }
    u32 getByteOffset() const { return byteOffset_; }
    u32 getDataFormat() const { return dataFormat_; }
    void setStreamPrimitiveID(u32 id, nKvDiag100::tStatus2& status);
    void setByteOffset(u32 offset, nKvDiag100::tStatus2& status);
    void setDataFormat(u32 format, nKvDiag100::tStatus2& status);

  private:
    u32 streamPrimitiveID_ = nKvRt100::kNoPrimitiveID;
    u32 byteOffset_ = 0;
    u32 dataFormat_ = kFormatU16;
};

class tInputDataSpecification : public tInputBlockExpression, public tDataSpecification {
  public:
    void evaluateBlock(tFrames<const u8> frames, f64* values, u32 stride,
                       nKvDiag100::tStatus2& status) const override;
};

// The sum of c[i] * x^i; 0.0 without coefficients.
class tInputPolynomialScaleExpression : public tInputBlockExpression {
  public:
    void setInputPtr(const iInputExpression* input, nKvDiag100::tStatus2& status);
    void setScalingValues(const std::vector<f64>& coefficients, nKvDiag100::tStatus2& status);
    void evaluateBlock(tFrames<const u8> frames, f64* values, u32 stride,
                       nKvDiag100::tStatus2& status) const override;

  private:
    const iInputExpression* input_ = nullptr;
    std::vector<f64> coefficients_;
};

class tInputLinearScaleExpression : public tInputBlockExpression {
  public:
    void setInputPtr(const iInputExpression* input, nKvDiag100::tStatus2& status);
    void setScalingValues(f64 slope, f64 intercept, nKvDiag100::tStatus2& status);
    void evaluateBlock(tFrames<const u8> frames, f64* values, u32 stride,
                       nKvDiag100::tStatus2& status) const override;

  private:
    const iInputExpression* input_ = nullptr;
    std::array<f64, 2> coefficients_{0, 1};
};

// Rounds to the nearest code, halves away from zero, and saturates at the ends of its format.
class tOutputDataSpecification : public tOutputBlockExpression, public tDataSpecification {
  public:
    void evaluateBlock(f64* values, tFrames<u8> frames, nKvDiag100::tStatus2& status) const override;
};

// A step that hands its results on.
class tOutputStepExpression : public tOutputBlockExpression {
  public:
    void setOutputPtr(const iOutputExpression* output, nKvDiag100::tStatus2& status);

  protected:
    void handOn(f64* values, tFrames<u8> frames, nKvDiag100::tStatus2& status) const;

  private:
    const iOutputExpression* output_ = nullptr;
};

class tOutputPolynomialScaleExpression : public tOutputStepExpression {
  public:
    void setScalingValues(const std::vector<f64>& coefficients, nKvDiag100::tStatus2& status);
    void evaluateBlock(f64* values, tFrames<u8> frames, nKvDiag100::tStatus2& status) const override;

  private:
    std::vector<f64> coefficients_;
};

class tOutputLinearScaleExpression : public tOutputStepExpression {
  public:
    void setScalingValues(f64 slope, f64 intercept, nKvDiag100::tStatus2& status);
    void evaluateBlock(f64* values, tFrames<u8> frames, nKvDiag100::tStatus2& status) const override;

  private:
    std::array<f64, 2> coefficients_{0, 1};
};

// Refuses a value outside the scaled limits, or one that is not a number, with kStatusValueOutOfRange. One
// between them and the coerced limits moves to the coerced end. Limits that were never set do not limit.
class tOutputLimitVerifyingExpression : public tOutputStepExpression {
  public:
    tOutputLimitVerifyingExpression();
    void setScaledLimits(f64 low, f64 high, nKvDiag100::tStatus2& status);
    void setCoercedScaledLimits(f64 low, f64 high, nKvDiag100::tStatus2& status);
    void evaluateBlock(f64* values, tFrames<u8> frames, nKvDiag100::tStatus2& status) const override;

  private:
    f64 low_, high_, coercedLow_, coercedHigh_;
};

// All channels of a stream, with one value of each for every frame. A channel without an expression reads as
// not a number; what no channel writes into a frame is zero. After an error of an output the answer is the
// channel that has refused a value.
void evaluateFrames(std::span<const iInputExpression* const> channels, tFrames<const u8> frames, f64* values,
                    nKvDiag100::tStatus2& status);
std::size_t evaluateFrames(std::span<const iOutputExpression* const> channels, const f64* values,
                           tFrames<u8> frames, nKvDiag100::tStatus2& status);

// Channel experts offer these; ask after each compile.
class iInputProviderExpert : public virtual nKvBroker100::tObject {
  public:
    // Sets `changed` to 1 when the expression has changed since the last call, else leaves it alone.
    virtual iInputExpression* getScaledInputExpression(u32& changed, nKvDiag100::tStatus2& status) = 0;
};

class iOutputProviderExpert : public virtual nKvBroker100::tObject {
  public:
    // The head of the chain, and a count of 1.
    virtual iOutputExpression* getScaledOutputExpression(u32& count, nKvDiag100::tStatus2& status) = 0;
};

// Samples per channel: those of one second, at least 1,000 and at most 1,000,000.
u32 getDefaultContinuousBufferSize(f64 rate);

}  // namespace nKvScale200
