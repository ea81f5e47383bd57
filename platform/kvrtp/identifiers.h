#pragma once

#include <string>
#include <string_view>

#include "kvbrokerp/externalFields.h"
#include "kvdiagp/status.h"

namespace nKvRt100 {

// Names a resource, or a part of one. The next identifier refines a request (lines of a port, filters of
// lines); it is borrowed and belongs to this one object: copies start without one, assignment keeps the
// target's, the external form does not contain it.
class iResourceIdentifier : public virtual nKvBroker100::iCloneableExternalizable {
  public:
    virtual u32 getHashCode() const = 0;
    virtual u32 equalTo(const iResourceIdentifier& other) const = 0;
    virtual iResourceIdentifier* getNextIdentifier() const;
    virtual void setNextIdentifier(iResourceIdentifier* next);

  private:
    struct tNext {
        iResourceIdentifier* identifier = nullptr;
        tNext() = default;
        tNext(const tNext&) {}
        tNext& operator=(const tNext&) { return *this; }
    };
    tNext next_;
};

// Equal to identifiers of its own class with the same fields. Setters store only on a clean status.
template <class Identifier>
class tListedIdentifier : public nKvBroker100::tListedObject<Identifier, iResourceIdentifier> {
  public:
    u32 equalTo(const iResourceIdentifier& other) const override {
        const auto* same = nKvBroker100::castTo<const Identifier>(&other);
        return same != nullptr && static_cast<const Identifier&>(*this) == *same;
    }
    friend bool operator==(const Identifier& first, const Identifier& second) {
        return nKvBroker100::haveEqualFields(first, second);
    }
};

// A device. Equal to every GUID identifier and general identifier of this GUID.
class tGUIDIdentifier : public tListedIdentifier<tGUIDIdentifier> {
  public:
    tGUIDIdentifier() = default;
    explicit tGUIDIdentifier(const nKvBroker100::tGUID& guid);
    static auto listFields(auto& r) { return nKvBroker100::fields(r.guid_); }

    const nKvBroker100::tGUID& getGUID() const { return guid_; }
    void setGUID(const nKvBroker100::tGUID& guid, nKvDiag100::tStatus2& status);

    u32 getHashCode() const override { return guid_.getHashCode(); }
    u32 equalTo(const iResourceIdentifier& other) const override;

  private:
    nKvBroker100::tGUID guid_;
};

// A resource of a device.
class tGeneralIdentifier : public tListedIdentifier<tGeneralIdentifier> {
  public:
    tGeneralIdentifier() = default;
    tGeneralIdentifier(const nKvBroker100::tGUID& device, std::string_view name, u32 number);
    static auto listFields(auto& r) { return nKvBroker100::fields(r.device_, r.name_, r.number_); }

    const nKvBroker100::tGUID& getDeviceGUID() const { return device_; }
    const std::string& getName() const { return name_; }
    u32 getNumber() const { return number_; }
    void setName(std::string_view name, nKvDiag100::tStatus2& status);
    void setNumber(u32 number, nKvDiag100::tStatus2& status);

    u32 getHashCode() const override { return device_.getHashCode(); }

  private:
    nKvBroker100::tGUID device_;
    std::string name_;
    u32 number_ = 0;
};

class tStringIdentifier : public tListedIdentifier<tStringIdentifier> {
  public:
    tStringIdentifier() = default;
    explicit tStringIdentifier(std::string_view name);
    static auto listFields(auto& r) { return nKvBroker100::fields(r.name_); }

    const std::string& getName() const { return name_; }

    u32 getHashCode() const override;

  private:
    std::string name_;
};

class tNumberIdentifier : public tListedIdentifier<tNumberIdentifier> {
  public:
    tNumberIdentifier() = default;
    explicit tNumberIdentifier(u32 number);
    static auto listFields(auto& r) { return nKvBroker100::fields(r.number_); }

    u32 getNumber() const { return number_; }

    u32 getHashCode() const override { return number_; }

  private:
    u32 number_ = 0;
};

// Some lines of a port. It equals no identifier of a derived class.
class tMaskedIdentifier : public tListedIdentifier<tMaskedIdentifier> {
  public:
    tMaskedIdentifier() = default;
    explicit tMaskedIdentifier(u32 mask);
    static auto listFields(auto& r) { return nKvBroker100::fields(r.mask_); }

    u32 getMask() const { return mask_; }

    u32 getHashCode() const override { return mask_; }
    u32 equalTo(const iResourceIdentifier& other) const override;

  private:
    u32 mask_ = 0;
};

}  // namespace nKvRt100
