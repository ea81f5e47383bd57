#pragma once

#include <array>
#include <bit>
#include <concepts>
#include <cstddef>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "kvhostp/hostMemory.h"
#include "kvhostp/hostTypes.h"

struct tHostGUID;

// Creates, casts and streams objects by the qualified name of their class. Operations store their status code
// as setCode does; with a null pointer they store none. Lookups may run on any thread; registrations change
// only while nobody creates by name.
namespace nKvBroker100 {

class tClass;
class tClassImplementation;
class tObject;
class iObjectReader;
class iObjectWriter;

// The youngest living registration of the type, or null.
const tClassImplementation* findRegistration(const std::type_info& type);

// A class's identity, registered or not.
struct tClassToken {
    const std::type_info& type;
    void* (*___CPPKRLCast)(tObject* object);  // the object viewed as the class, or null
    const tClassImplementation* ___myClassImplementation() const { return findRegistration(type); }
};

template <class T>
inline constinit const tClassToken ___classID{
    typeid(T), [](tObject* object) -> void* { return dynamic_cast<T*>(object); }};

template <class T>
const tClassToken* getClassToken() {
    return &___classID<T>;
}

using tCreator = tObject* (*)(i32* code);
using tDestroyer = void (*)(tObject* object, i32* code);

// A class is registered under its name while this record lives. Of two records of one name or type the
// younger answers.
class tClassImplementation {
  public:
    tClassImplementation(std::string_view name, tCreator creator, tDestroyer destroyer,
                         const tClassToken* token);
    ~tClassImplementation();
    tClassImplementation(const tClassImplementation&) = delete;
    tClassImplementation& operator=(const tClassImplementation&) = delete;

    const std::string& getName() const { return name_; }
    const tClassToken* getToken() const { return token_; }
    tObject* create(i32* code) const { return creator_(code); }
    void destroy(tObject* object, i32* code) const { destroyer_(object, code); }

  private:
    std::string name_;
    tCreator creator_;
    tDestroyer destroyer_;
    const tClassToken* token_;
};

// All registered names, in order of registration.
std::vector<std::string> getClassNames();

template <class T>
tObject* createBrokerObject(i32* code);
void destroyBrokerObject(tObject* object, i32* code);
tObject* refuseCreation(i32* code);
void refuseDestruction(tObject* object, i32* code);

// The rows of a registration table: a class that can be created by name, and one that only has an identity.
#define KV_CLASS(...)                                                                                    \
    ::nKvBroker100::tClassImplementation(#__VA_ARGS__, &::nKvBroker100::createBrokerObject<__VA_ARGS__>, \
                                         &::nKvBroker100::destroyBrokerObject,                           \
                                         ::nKvBroker100::getClassToken<__VA_ARGS__>())
#define KV_ABSTRACT_CLASS(...)                                                          \
    ::nKvBroker100::tClassImplementation(#__VA_ARGS__, &::nKvBroker100::refuseCreation, \
                                         &::nKvBroker100::refuseDestruction,            \
                                         ::nKvBroker100::getClassToken<__VA_ARGS__>())

// The handle of a class. It may outlive the registration.
class tClass {
  public:
    tClass() = default;
    explicit tClass(const tClassToken* token) : token_(token) {}

    static tClass forName(std::string_view name, i32* code);
    std::unique_ptr<tObject> newInstance(i32* code) const;
    void deleteInstance(tObject* object, i32* code) const;

    bool isEmpty() const { return token_ == nullptr; }
    std::string getName() const;  // empty when not registered
    bool isInstance(const tObject* object) const;

    friend bool sameClass(const tClass& first, const tClass& second) {
        return first.token_ != nullptr && second.token_ != nullptr &&
               first.token_->type == second.token_->type;
    }

  private:
    const tClassImplementation* findImplementation() const;

    const tClassToken* token_ = nullptr;
};

bool sameClass(const tClass& first, const tClass& second);

template <class T>
tClass staticGetClass() {
    return tClass(getClassToken<T>());
}

// Base of every broker object, always a virtual base.
class tObject {
  public:
    const void* ___CPPKRLDynamicCast(const tClassToken* token) const {
        return token->___CPPKRLCast(const_cast<tObject*>(this));
    }
    void* ___CPPKRLDynamicCast(const tClassToken* token) { return token->___CPPKRLCast(this); }
    virtual tClass getClass(i32* code) const;
    tObject* ___ORBGetTObject() { return this; }
    virtual ~tObject() = default;
    tObject() = default;
    tObject(const tObject&) = default;
    tObject& operator=(const tObject&) = default;
    tClass getTObjectClass() const { return getClass(nullptr); }

    static void* operator new(std::size_t size);
    static void operator delete(void* memory);
};

inline bool tClass::isInstance(const tObject* object) const {
    return token_ != nullptr && object != nullptr && object->___CPPKRLDynamicCast(token_) != nullptr;
}

template <class T>
tObject* createBrokerObject(i32* code) {
    tObject* object = nullptr;
    tryAllocate(code, [&] { object = new T(); });
    return object;
}

template <class T, class O>
T* castTo(O* object) {
    return dynamic_cast<T*>(object);
}

// The object as a T; one that is none is deleted, with kStatusWrongClass.
template <class T>
std::unique_ptr<T> takeAs(std::unique_ptr<tObject> object, i32* code) {
    std::unique_ptr<T> wanted(castTo<T>(object.get()));
    if (wanted != nullptr)
        static_cast<void>(object.release());
    else if (object != nullptr)
        setCode(code, kStatusWrongClass);
    return wanted;
}

template <class T>
std::unique_ptr<T> createByName(std::string_view name, i32* code) {
    return takeAs<T>(tClass::forName(name, code).newInstance(code), code);
}

// Deletes the complete object through its class, whatever the code holds.
void deleteBrokerObject(tObject* object, i32* code);

class iCloneable : public virtual tObject {
  public:
    virtual std::unique_ptr<iCloneable> clone(i32* code) const = 0;
};

// readExternal reads with the operations of writeExternal, in their order, into an object that may already
// hold values.
class iExternalizable : public virtual tObject {
  public:
    virtual void writeExternal(iObjectWriter& writer, i32* code) const = 0;
    virtual void readExternal(iObjectReader& reader, i32* code) = 0;
};

class iCloneableExternalizable : public virtual iCloneable, public virtual iExternalizable {};

// A copy by T's own constructor: the body of a clone that works without a registration.
template <class T, class Held = T>
std::unique_ptr<Held> copyObject(const T& source, i32* code) {
    Held* copy = nullptr;
    tryAllocate(code, [&] { copy = new T(source); });
    return std::unique_ptr<Held>(copy);
}

// The body of a registered class's clone.
template <class T>
std::unique_ptr<iCloneable> cloneObject(const T& source, i32* code) {
    std::unique_ptr<T> copy = takeAs<T>(source.getClass(code).newInstance(code), code);
    if (copy != nullptr && !tryAllocate(code, [&] { *copy = source; }))
        copy.reset();
    return copy;
}

class iObjectWriter {
  public:
    virtual ~iObjectWriter() = default;
    virtual void writeString(std::string_view value, i32* code) = 0;         // operation 1
    virtual void writeWideString(std::u16string_view value, i32* code) = 0;  // 2
    virtual void writeI16(i16 value, i32* code) = 0;                         // 5
    virtual void writeU16(u16 value, i32* code) = 0;                         // 6
    virtual void writeI32(i32 value, i32* code) = 0;                         // 7
    virtual void writeU32(u32 value, i32* code) = 0;                         // 8
    virtual void writeU64(u64 value, i32* code) = 0;                         // 10
    virtual void writeF64(f64 value, i32* code) = 0;                         // 12
};

class iObjectReader {
  public:
    virtual ~iObjectReader() = default;
    virtual std::string readString(i32* code) = 0;
    virtual std::u16string readWideString(i32* code) = 0;
    virtual i16 readI16(i32* code) = 0;
    virtual u16 readU16(i32* code) = 0;
    virtual i32 readI32(i32* code) = 0;
    virtual u32 readU32(i32* code) = 0;
    virtual u64 readU64(i32* code) = 0;
    virtual f64 readF64(i32* code) = 0;
    virtual std::size_t getBytesLeft() const = 0;  // an upper bound for what can still follow
};

// The length of a list: one that the bytes left can't hold gives kStatusNoMemory and 0.
u32 readCount(iObjectReader& reader, i32* code);

// A value is one byte with its operation's number, then the value, little-endian; a text is its length and
// its units. After the first failed value every further one fails.
class tBufferObjectWriter final : public iObjectWriter {
  public:
    tBufferObjectWriter() = default;
    explicit tBufferObjectWriter(std::span<u8> place) : place_(place), isFixed_(true) {}
    tBufferObjectWriter(const tBufferObjectWriter&) = delete;
    tBufferObjectWriter& operator=(const tBufferObjectWriter&) = delete;

    void writeString(std::string_view value, i32* code) override;
    void writeWideString(std::u16string_view value, i32* code) override;
    void writeI16(i16 value, i32* code) override;
    void writeU16(u16 value, i32* code) override;
    void writeI32(i32 value, i32* code) override;
    void writeU32(u32 value, i32* code) override;
    void writeU64(u64 value, i32* code) override;
    void writeF64(f64 value, i32* code) override;
    std::span<const u8> getBytes() const { return {isFixed_ ? place_.data() : grown_.data(), length_}; }

  private:
    u8* append(u8 operation, std::size_t size, i32* code);
    template <class T>
    void put(u8 operation, T value, i32* code);
    template <class Text>
    void putText(u8 operation, Text text, i32* code);

    std::vector<u8> grown_;
    std::span<u8> place_;
    std::size_t length_ = 0;
    bool isFixed_ = false;
    i32 failure_ = 0;
};

class tBufferObjectReader final : public iObjectReader {
  public:
    explicit tBufferObjectReader(std::span<const u8> bytes) : left_(bytes) {}

    std::string readString(i32* code) override;
    std::u16string readWideString(i32* code) override;
    i16 readI16(i32* code) override;
    u16 readU16(i32* code) override;
    i32 readI32(i32* code) override;
    u32 readU32(i32* code) override;
    u64 readU64(i32* code) override;
    f64 readF64(i32* code) override;
    std::size_t getBytesLeft() const override { return left_.size(); }
    u32 getNextOperation() const { return left_.empty() ? 0 : left_.front(); }

  private:
    bool expect(u8 operation, std::size_t size, i32* code);
    template <class T>
    T take(u8 operation, i32* code);
    template <class Text>
    Text takeText(u8 operation, i32* code);

    std::span<const u8> left_;
    i32 failure_ = 0;
};

// The class's registered name, then the object; an empty name stands for null.
void writeObject(iObjectWriter& writer, const iExternalizable* object, i32* code);
std::unique_ptr<tObject> readObject(iObjectReader& reader, const tClass& wanted, i32* code);

// The name comes from outside: ask for the narrowest T.
template <class T>
std::unique_ptr<T> readObject(iObjectReader& reader, i32* code) {
    return takeAs<T>(readObject(reader, staticGetClass<T>(), code), code);
}

class tGUID {
  public:
    std::array<u32, 4> words{};

    constexpr tGUID() = default;
    constexpr explicit tGUID(const std::array<u32, 4>& words) : words(words) {}
    // Takes the 16 bytes of the platform's GUID. This is a template, so that a list in braces always means
    // the four words.
    template <std::same_as<tHostGUID> HostGUID>
    constexpr tGUID(const HostGUID& guid) : words(std::bit_cast<std::array<u32, 4>>(guid)) {}

    bool operator==(const tGUID&) const = default;
    bool isValid() const { return words != std::array<u32, 4>{}; }
    u32 getHashCode() const { return words[0] ^ words[1] ^ words[2] ^ words[3]; }
    std::string toString() const;
    void writeExternal(iObjectWriter& writer, i32* code) const;
    void readExternal(iObjectReader& reader, i32* code);
};

}  // namespace nKvBroker100
