#pragma once

#include <atomic>
#include <map>
#include <mutex>
#include <optional>

#include "kelm/kelm.h"

namespace nKelm100 {

// Any object of a store. Each holds a reference on its root, whose mutex guards the facts of all of them.
class tStoredObject final : public IkelmObject {
  public:
    struct tFacts {
        std::optional<nKvBroker100::tGUID> guid{}, classID{};
        std::map<u32, u32> numbers{};
        std::map<u32, std::u16string> texts{};
        std::map<u32, IkelmObjectEZPtr> objects{};
        std::map<u32, std::vector<IkelmObjectEZPtr>> lists{};
        std::optional<std::vector<u8>> bytes{};  // a byte value has these and nothing else
    };

    // An empty root makes the object the root of a new store.
    static IkelmObjectEZPtr create(const IkelmObjectEZPtr& root, tFacts facts);
    static tStoredObject& of(const IkelmObjectEZPtr& handle) {
        return *static_cast<tStoredObject*>(handle.get());
    }

    void append(u32 listID, const IkelmObjectEZPtr& object);
    // Removes from a list the objects that `goes` picks.
    template <class Predicate>
    void removeFrom(u32 listID, Predicate goes) {
        const auto changing = change();
        if (const auto list = facts_.lists.find(listID); list != facts_.lists.end())
            std::erase_if(list->second, goes);
    }

    u32 addReference() override;
    u32 release() override;
    i32 setBytes(u32 length, const void* bytes) override;
    i32 commitChanges(u32 argument, IkelmObject** object) override;
    i32 getU32Property(u32 id, u32* value) override;
    i32 getObjectProperty(u32 id, IkelmObject** object) override;
    i32 setU32Property(u32 id, u32 value) override;
    i32 getTextProperty(u32 id, std::u16string* value) override;
    i32 getListedObject(u32 id, u32 index, IkelmObject** object) override;
    i32 readBytes(u32 count, void* buffer, u32* bytesRead) override;
    i32 isOfClass(const nKvBroker100::tGUID& classID, u32* matches) override;
    i32 getGUID(nKvBroker100::tGUID* guid) override;
    i32 getStorage(IkelmObject** storage) override;
    i32 openObject(const nKvBroker100::tGUID& guid, IkelmObject** object) override;
    u32 getChangeCount() override;

  private:
    tStoredObject(IkelmObjectEZPtr root, tFacts facts) : root_(std::move(root)), facts_(std::move(facts)) {}

    tStoredObject& getRoot() { return root_ ? of(root_) : *this; }
    std::unique_lock<std::mutex> look();
    std::unique_lock<std::mutex> change();
    tStoredObject* find(const nKvBroker100::tGUID& guid);

    std::atomic<u32> references_ = 0;
    const IkelmObjectEZPtr root_;
    tFacts facts_;
    std::mutex mutex_;  // this and the next member are used in the root only
    u32 changeCount_ = 0;
};

}  // namespace nKelm100
