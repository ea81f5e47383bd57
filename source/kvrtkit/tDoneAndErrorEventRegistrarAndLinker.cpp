#include "kvrtkit/tDoneAndErrorEventRegistrarAndLinker.h"

#include <utility>

namespace nKvRtkit100 {

using nKvDiag100::tStatus2;
using nKvRt110::iSoftwareActionStreamWritable;

namespace {

constexpr u32 kKinds[] = {nKvRt110::kActionDone, nKvRt110::kActionStatus};

}  // namespace

void tDoneAndErrorEventRegistrar::findStream(tStatus2& status) {
    if (status.code < 0)
        return;
    const nKvBroker100::tClass wanted = nKvBroker100::staticGetClass<iSoftwareActionStreamWritable>();
    stream_ = nKvBroker100::castTo<iSoftwareActionStreamWritable>(runtime_->getService(wanted, status));
    if (stream_ == nullptr)
        setCode(&status.code, kStatusWrongClass);
}

void tDoneAndErrorEventRegistrar::reserve(tStatus2& status) {
    if (status.code < 0)
        return;
    for (std::size_t i = 0; i < isWanted_.size() && status.code >= 0; ++i) {
        if (!isWanted_[i] || registeredWith_[i] != nullptr)
            continue;
        if (stream_ == nullptr)
            return raise(status, kStatusObjectMissing);
        stream_->registerAction(kKinds[i], status);
        if (status.code >= 0)
            registeredWith_[i] = stream_;
    }
    undoOnError(status, [this](tStatus2& own) { release(own); });
}

void tDoneAndErrorEventRegistrar::release(tStatus2& status) {
    for (std::size_t i = 0; i < registeredWith_.size(); ++i)
        if (iSoftwareActionStreamWritable* const stream = std::exchange(registeredWith_[i], nullptr))
            runMerged(status, [&](tStatus2& own) { stream->unregisterAction(kKinds[i], own); });
}

}  // namespace nKvRtkit100
