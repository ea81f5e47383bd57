#include "kvbrokerp/broker.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <new>
#include <shared_mutex>
#include <typeindex>

#include "kvhostp/tPermanent.h"

namespace nKvBroker100 {

namespace {

// Equal keys keep the order of insertion, so the last of a range is the youngest record.
template <class Key>
class tIndex {
  public:
    void add(const Key& key, const tClassImplementation* record) { records_.emplace(key, record); }

    void remove(const Key& key, const tClassImplementation* record) {
        auto [first, last] = records_.equal_range(key);
        records_.erase(std::find_if(first, last, [&](const auto& entry) { return entry.second == record; }));
    }

    const tClassImplementation* find(const Key& key) const {
        auto [first, last] = records_.equal_range(key);
        return first == last ? nullptr : std::prev(last)->second;
    }

  private:
    std::multimap<Key, const tClassImplementation*> records_;
};

struct tRegistry {
    std::shared_mutex mutex;
    std::vector<const tClassImplementation*> inOrder;
    tIndex<std::string_view> byName;
    tIndex<std::type_index> byType;
};

// Never destroyed: records may end after every static object.
tRegistry& getRegistry() {
    static tPermanent<tRegistry> registry;
    return *registry;
}

}  // namespace

tClassImplementation::tClassImplementation(std::string_view name, tCreator creator, tDestroyer destroyer,
                                           const tClassToken* token)
    : name_(name), creator_(creator), destroyer_(destroyer), token_(token) {
    tRegistry& registry = getRegistry();
    std::unique_lock lock(registry.mutex);
    registry.inOrder.push_back(this);
    registry.byName.add(name_, this);
    registry.byType.add(token_->type, this);
}

tClassImplementation::~tClassImplementation() {
    tRegistry& registry = getRegistry();
    std::unique_lock lock(registry.mutex);
    std::erase(registry.inOrder, this);
    registry.byName.remove(name_, this);
    registry.byType.remove(token_->type, this);
}

const tClassImplementation* findRegistration(const std::type_info& type) {
    tRegistry& registry = getRegistry();
    std::shared_lock lock(registry.mutex);
    return registry.byType.find(type);
}

std::vector<std::string> getClassNames() {
    tRegistry& registry = getRegistry();
    std::shared_lock lock(registry.mutex);
    std::vector<std::string> names;
    names.reserve(registry.inOrder.size());
    for (const tClassImplementation* record : registry.inOrder)
        names.push_back(record->getName());
    return names;
}

void destroyBrokerObject(tObject* object, i32* code) {
    if (!hasFailed(code))
        delete object;
}

tObject* refuseCreation(i32* code) {
    setCode(code, kStatusAbstractClass);
    return nullptr;
}

void refuseDestruction(tObject*, i32* code) {
    setCode(code, kStatusAbstractClass);
}

const tClassImplementation* tClass::findImplementation() const {
    return isEmpty() ? nullptr : findRegistration(token_->type);
}

tClass tClass::forName(std::string_view name, i32* code) {
    if (hasFailed(code))
        return {};
    tRegistry& registry = getRegistry();
    std::shared_lock lock(registry.mutex);
    if (const tClassImplementation* implementation = registry.byName.find(name))
        return tClass(implementation->getToken());
    setCode(code, kStatusObjectMissing);
    return {};
}

std::unique_ptr<tObject> tClass::newInstance(i32* code) const {
    if (hasFailed(code))
        return nullptr;
    if (const tClassImplementation* implementation = findImplementation())
        return std::unique_ptr<tObject>(implementation->create(code));
    setCode(code, kStatusObjectMissing);
    return nullptr;
}

void tClass::deleteInstance(tObject* object, i32* code) const {
    const tClassImplementation* implementation = findImplementation();
    if (implementation == nullptr) {
        delete object;
        return;
    }
    i32 ownCode = 0;
    implementation->destroy(object, &ownCode);
    setCode(code, ownCode);
}

std::string tClass::getName() const {
    const tClassImplementation* implementation = findImplementation();
    return implementation != nullptr ? implementation->getName() : std::string();
}

tClass tObject::getClass(i32* code) const {
    if (hasFailed(code))
        return {};
    if (const tClassImplementation* implementation = findRegistration(typeid(*this)))
        return tClass(implementation->getToken());
    setCode(code, kStatusObjectMissing);
    return {};
}

void* tObject::operator new(std::size_t size) {
    if (void* memory = _memNewUsingCRT(size, 0, nullptr))
        return memory;
    throw std::bad_alloc();
}

void tObject::operator delete(void* memory) {
    _memDelete(memory);
}

void deleteBrokerObject(tObject* object, i32* code) {
    if (object != nullptr)
        object->getTObjectClass().deleteInstance(object, code);
}

}  // namespace nKvBroker100
