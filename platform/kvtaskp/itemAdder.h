#pragma once

#include <vector>

#include "kvdiagp/status.h"
#include "kvhostp/hostMemory.h"

namespace nKvExpert200 {

// What the framework collects an expert's control operations and terminals with.
template <class T>
class iItemAdder {
  public:
    virtual ~iItemAdder() = default;
    virtual void addItem(const T& item, nKvDiag100::tStatus2& status) = 0;
};

template <class T>
class tItemList : public iItemAdder<T> {
  public:
    void addItem(const T& item, nKvDiag100::tStatus2& status) override {
        tryAllocate(&status.code, [&] { items.push_back(item); });
    }

    std::vector<T> items;
};

}  // namespace nKvExpert200
