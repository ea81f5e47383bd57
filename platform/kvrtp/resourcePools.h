#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "kvhostp/iSync.h"
#include "kvhostp/tPermanent.h"
#include "kvhostp/tWaitPoint.h"
#include "kvrtp/identifiers.h"

namespace nKvRt100 {

class iRuntimeFacade;

// A copy of the chain of identifiers in a request, so that what a holder has asked for stays as it was.
class tKeptChain {
  public:
    tKeptChain() = default;
    tKeptChain(const iResourceIdentifier* first, nKvDiag100::tStatus2& status);

    iResourceIdentifier* getFirst() const {
        return identifiers_.empty() ? nullptr : identifiers_.front().get();
    }
    bool isEqual(const iResourceIdentifier* other) const;

  private:
    std::vector<std::unique_ptr<iResourceIdentifier>> identifiers_;
};

// Decides who gets a primitive. A pool is filed under the first identifier of a request; the strategy gets
// the one that follows it, or null.
class iReservationStrategy {
  public:
    virtual ~iReservationStrategy() = default;
    virtual u32 reserve(iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) = 0;
    virtual void release(iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) = 0;
};

class iResourcePool : public virtual nKvBroker100::tObject {
  public:
    virtual void addResource(const iResourceIdentifier& identifier, iResourcePool* pool,
                             nKvDiag100::tStatus2& status) = 0;
    virtual void removeResource(const iResourceIdentifier& identifier, nKvDiag100::tStatus2& status) = 0;
    virtual iResourcePool* reserveResource(iResourceIdentifier* identifier, iRuntimeFacade* runtime,
                                           nKvDiag100::tStatus2& status) = 0;
    virtual void releaseResource(iResourceIdentifier* identifier, iRuntimeFacade* runtime,
                                 nKvDiag100::tStatus2& status) = 0;
    virtual u32 isEmpty(nKvDiag100::tStatus2& status) = 0;
    // Whether the pool stands in the way of reserving the whole device.
    virtual u32 isReserved(nKvDiag100::tStatus2& status) = 0;
};

// A pool of one primitive: it grants what its own reserve grants.
class iLeafResourcePool : public iResourcePool, public iReservationStrategy {
  public:
    void addResource(const iResourceIdentifier& identifier, iResourcePool* pool,
                     nKvDiag100::tStatus2& status) override;
    void removeResource(const iResourceIdentifier& identifier, nKvDiag100::tStatus2& status) override;
    iResourcePool* reserveResource(iResourceIdentifier* identifier, iRuntimeFacade* runtime,
                                   nKvDiag100::tStatus2& status) override;
    void releaseResource(iResourceIdentifier* identifier, iRuntimeFacade* runtime,
                         nKvDiag100::tStatus2& status) override;
    u32 isEmpty(nKvDiag100::tStatus2& status) override;
};

// One holder at a time.
class tExclusiveReservationStrategy : public iReservationStrategy {
  public:
    u32 holder = 0;
    u32 reserve(iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override;
    void release(iResourceIdentifier* identifier, nKvDiag100::tStatus2& status) override;
};

// The root under which every driver files the pools of its device. One lock serialises everything, so pools
// and strategies need none; a pool may call the root again from inside.
class tResourcePool {
  public:
    static tResourcePool* instance(nKvDiag100::tStatus2& status);

    void addResource(const iResourceIdentifier& identifier, iResourcePool* pool,
                     nKvDiag100::tStatus2& status);
    // Removes the resources. Before that it ends every runtime that holds one of them.
    void removeResource(const iResourceIdentifier& identifier, nKvDiag100::tStatus2& status);
    // A tGeneralIdentifier reserves one resource. The identifier of a device reserves the whole device, and
    // then the answer is null.
    iResourcePool* reserveResource(const iResourceIdentifier& identifier, iRuntimeFacade* runtime,
                                   nKvDiag100::tStatus2& status);
    void releaseResource(const iResourceIdentifier& identifier, iRuntimeFacade* runtime,
                         nKvDiag100::tStatus2& status);

    // Returns when no removal is ending this runtime any more. Whoever deletes a facade calls it first, with
    // no lock held that its abortRun takes.
    void waitForRemovals(const iRuntimeFacade& runtime);

  private:
    struct tHold;
    struct tEntry;
    struct tDeviceHold;
    struct tRemoval;
    friend tPermanent<tResourcePool>;

    tResourcePool();
    ~tResourcePool();
    tEntry* findEntry(const tGeneralIdentifier& identifier);
    bool isDeviceHeld(const iResourceIdentifier& identifier) const;
    bool isBeingRemoved(const iResourceIdentifier& identifier) const;
    iResourcePool* reserveOne(const tGeneralIdentifier& identifier, iRuntimeFacade* runtime,
                              nKvDiag100::tStatus2& status);
    void reserveDevice(const iResourceIdentifier& identifier, iRuntimeFacade* runtime,
                       nKvDiag100::tStatus2& status);
    bool isBeingEnded(const iRuntimeFacade& runtime) const;
    bool beginEndingHolder(tRemoval& removal);
    void finishEndingHolder(tRemoval& removal);

    tSyncPointer lock_;
    std::vector<std::unique_ptr<tEntry>> entries_;
    std::vector<tDeviceHold> devices_;  // reserved as a whole

    std::mutex endingMutex_;
    tWaitPoint ended_;
    tRemoval* removals_ = nullptr;  // under way; changed under both locks, read under either
};

}  // namespace nKvRt100

namespace nKvRt120 {

// Where a reserver reads the primitive of a pool. T is a pointer type.
template <class T>
class iTypeSafeResource {
  public:
    explicit iTypeSafeResource(T resource) : resource(resource) {}
    virtual ~iTypeSafeResource() = default;
    T resource;
};

}  // namespace nKvRt120
