#include "kvchipp/tRegisterGroup.h"

namespace nKvChip100 {

void tRegisterGroup::open(u32 id, tStatus2* status) {
    id_ = id;
    lock_.reset(syncOpen({}, codeOf(status)));
}

bool tRegisterGroup::lock(tStatus2* status) {
    if (hasError(status))
        return false;
    if (lock_ == nullptr) {
        raise(status, kStatusObjectMissing);
        return false;
    }
    return lock_->wait(kWaitForever, codeOf(status)) == 1;
}

void tRegisterGroup::unlock() {
    if (lock_ != nullptr)
        lock_->signal(nullptr);
}

tRegisterGroupSet lockGroups(std::span<tRegisterGroup> groups, tRegisterGroupSet wanted, tStatus2* status) {
    tRegisterGroupSet held;
    for (tRegisterGroup& group : groups) {
        if (!wanted.contains(group.getID()))
            continue;
        if (!group.lock(status)) {
            unlockGroups(groups, held);
            return {};
        }
        held.select(group.getID());
    }
    return held;
}

void unlockGroups(std::span<tRegisterGroup> groups, tRegisterGroupSet held) {
    for (std::size_t n = groups.size(); n-- > 0;) {
        if (held.contains(groups[n].getID()))
            groups[n].unlock();
    }
}

}  // namespace nKvChip100
