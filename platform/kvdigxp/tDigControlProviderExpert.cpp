#include "kvdigxp/tDigControlProviderExpert.h"

#include <ranges>

#include "kvdiagp/statusHelpers.h"

namespace nKvDigX100 {

void tDigControlProviderExpert::resetControlProviders(tStatus2& status) {
    if (status.code < 0)
        return;
    committing_.clear();
    starting_.clear();
}

void tDigControlProviderExpert::registerControlProvider(iControlProviderExpert* provider, u32 withCommit,
                                                        u32 withStart, tStatus2& status) {
    if (provider == nullptr)
        raise(status, kStatusObjectMissing);
    tryAllocate(&status.code, [&] {
        if (withCommit != 0)
            committing_.push_back(provider);
        if (withStart != 0)
            starting_.push_back(provider);
    });
}

void tDigControlProviderExpert::addCommitControlOperations(tAdder& adder, tStatus2& status) {
    for (iControlProviderExpert* provider : committing_)
        provider->addCommitControlOperations(adder, status);
}

void tDigControlProviderExpert::addStartControlOperations(tAdder& adder, tStatus2& status) {
    for (iControlProviderExpert* provider : starting_)
        provider->addStartControlOperations(adder, status);
}

void tDigControlProviderExpert::addStopControlOperations(tAdder& adder, tStatus2& status) {
    for (iControlProviderExpert* provider : starting_ | std::views::reverse)
        provider->addStopControlOperations(adder, status);
}

void tDigControlProviderExpert::addUncommitControlOperations(tAdder& adder, tStatus2& status) {
    for (iControlProviderExpert* provider : committing_ | std::views::reverse)
        provider->addUncommitControlOperations(adder, status);
}

}  // namespace nKvDigX100
