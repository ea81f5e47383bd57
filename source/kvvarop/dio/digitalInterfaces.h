#pragma once

#include <atomic>
#include <span>

#include "kvdigrp/digitalPrimitives.h"
#include "kvpwrupp/powerupStates.h"

// Static digital lines, as the module sees more of them than the framework does.
namespace nSylP100 {

class iImmedDigLatchablePrim : public nKvDigP100::iImmedDigPrim {
  public:
    // ISR-safe: takes no lock.
    virtual u32 readDirect(u32 mask, u32& value, nKvDiag100::tStatus2& status) = 0;
};

class iDigController : public iImmedDigLatchablePrim {
  public:
    // `states` begins with the entries for this controller. Lines without an entry become inputs.
    virtual void applyPowerUpState(std::span<const nKvPwrupR000::tPowerupState> states,
                                   nKvDiag100::tStatus2& status) = 0;
};

// Takes lines away from the tasks, for a user that is no task.
class iDigReserver {
  public:
    virtual ~iDigReserver() = default;
    virtual void reserve(u32 lines, nKvDiag100::tStatus2& status) = 0;
    virtual void release(u32 lines, nKvDiag100::tStatus2& status) = 0;
};

// Reads a controller's lines as they were at the last `latch`, which change detection calls at each change.
class tImmedDigLatchingPrim final : public nKvDigP100::iImmedDigPrim {
  public:
    explicit tImmedDigLatchingPrim(iImmedDigLatchablePrim& controller) : controller_(controller) {}

    iImmedDigLatchablePrim& getController() const { return controller_; }

    void latch(nKvDiag100::tStatus2& status) {
        u32 levels = 0;
        if (controller_.readDirect(nKvDigP100::kAllLines, levels, status) != 0)
            latched_.store(levels, std::memory_order_relaxed);
    }

    u32 read(u32 mask, u32& value, nKvDiag100::tStatus2& status) override {
        value = latched_.load(std::memory_order_relaxed) & mask;
        return status.code >= 0;
    }
    u32 write(u32 mask, u32 value, nKvDiag100::tStatus2& status) override {
        return controller_.write(mask, value, status);
    }
    void configureLines(u32 mask, u32 mode, nKvDiag100::tStatus2& status) override {
        controller_.configureLines(mask, mode, status);
    }

  private:
    iImmedDigLatchablePrim& controller_;
    std::atomic<u32> latched_ = 0;
};

}  // namespace nSylP100
