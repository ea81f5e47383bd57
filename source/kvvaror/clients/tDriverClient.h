#pragma once

#include "kvvaror/clients/tBaseDriverClient.h"

namespace nSylR100 {

// The client of an older board. verifyDevice works while a task uses the board.
class tDriverClient final : public tBaseDriverClient {
  public:
    void initialize(nKvRt120::iDriverClientContext& context, tStatus2& status) override;
    void enable(tStatus2& status) override;

  private:
    bool isIdentified(tStatus2& status) override;
};

}  // namespace nSylR100
