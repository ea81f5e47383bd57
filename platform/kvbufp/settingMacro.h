#pragma once

#include "kvrtp/tListedSettings.h"

namespace nKvBufR100 {

using nKvBroker100::fields;
using nKvRt100::tListedSettings;

}  // namespace nKvBufR100

// Declares a field with its default, a getter and a setter. The setter does nothing on an error.
//
// What is "for the real library alone" makes no difference to this stand-in of the framework's library. Those
// who fill a block set it all the same.
#define KV_SETTING(type, name, initial)                        \
  public:                                                      \
    void set##name(type value, nKvDiag100::tStatus2& status) { \
        if (status.code >= 0)                                  \
            name##_ = std::move(value);                        \
    }                                                          \
    const type& get##name() const {                            \
        return name##_;                                        \
    }                                                          \
                                                               \
  private:                                                     \
    type name##_ = initial;
