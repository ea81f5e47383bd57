#pragma once

#include <span>

#include "kvchipp/registerTable.h"
#include "kvdiagp/statusHelpers.h"
#include "kvhostp/iSync.h"

namespace nKvChip100 {

using nKvDiag100::tStatus2;

// The lock of registers that several primitives program. Waits without limit; never taken at interrupt level
// or inside an atomic sequence.
class tRegisterGroup {
  public:
    void open(u32 id, tStatus2* status);
    u32 getID() const { return id_; }

    bool lock(tStatus2* status);
    void unlock();  // works whatever has failed meanwhile

  private:
    u32 id_ = 0;
    tSyncPointer lock_;
};

// Locks the groups in ascending order. Answers what it has locked, which is nothing if one of them fails.
tRegisterGroupSet lockGroups(std::span<tRegisterGroup> groups, tRegisterGroupSet wanted, tStatus2* status);
// Unlocks the groups in descending order.
void unlockGroups(std::span<tRegisterGroup> groups, tRegisterGroupSet held);

// Holds one group of a map or several for a scope and gives back exactly what it took.
class tGroupGuard {
  public:
    template <class Map>
    tGroupGuard(Map& map, tRegisterGroupSet wanted, tStatus2* status)
        : groups_(map.getGroups()), held_(lockGroups(groups_, wanted, status)) {}
    ~tGroupGuard() { release(); }
    tGroupGuard(const tGroupGuard&) = delete;
    tGroupGuard& operator=(const tGroupGuard&) = delete;

    void release() {
        unlockGroups(groups_, held_);
        held_ = {};
    }

  private:
    const std::span<tRegisterGroup> groups_;
    tRegisterGroupSet held_;
};

}  // namespace nKvChip100
