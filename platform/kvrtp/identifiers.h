#pragma once

#include <string>
#include <string_view>

#include "kvbrokerp/broker.h"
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

// A device. Equal to every GUID identifier and general identifier of this GUID.
class tGUIDIdentifier : public iResourceIdentifier {
  public:
    tGUIDIdentifier() = default;
    explicit tGUIDIdentifier(const nKvBroker100::tGUID& guid);
    const nKvBroker100::tGUID& getGUID() const;
    void setGUID(const nKvBroker100::tGUID& guid, nKvDiag100::tStatus2& status);
    bool operator==(const tGUIDIdentifier& other) const;

    u32 getHashCode() const override;
    u32 equalTo(const iResourceIdentifier& other) const override;
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override;
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override;
    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override;

  private:
    nKvBroker100::tGUID guid_;
};

// A resource of a device.
class tGeneralIdentifier : public iResourceIdentifier {
  public:
    tGeneralIdentifier() = default;
    tGeneralIdentifier(const nKvBroker100::tGUID& device, std::string_view name, u32 number);
    const nKvBroker100::tGUID& getDeviceGUID() const;
    const std::string& getName() const;
    u32 getNumber() const;
    void setDeviceGUID(const nKvBroker100::tGUID& device, nKvDiag100::tStatus2& status);
    void setGUIDIdentifier(const tGUIDIdentifier& device, nKvDiag100::tStatus2& status);
    void setName(std::string_view name, nKvDiag100::tStatus2& status);
    void setNumber(u32 number, nKvDiag100::tStatus2& status);
    bool operator==(const tGeneralIdentifier& other) const;

    u32 getHashCode() const override;
    u32 equalTo(const iResourceIdentifier& other) const override;
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override;
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override;
    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override;

  private:
    nKvBroker100::tGUID device_;
    std::string name_;
    u32 number_ = 0;
};

class tStringIdentifier : public iResourceIdentifier {
  public:
    tStringIdentifier() = default;
    explicit tStringIdentifier(std::string_view name);
    const std::string& getName() const;
    void setName(std::string_view name, nKvDiag100::tStatus2& status);
    bool operator==(const tStringIdentifier& other) const;

    u32 getHashCode() const override;
    u32 equalTo(const iResourceIdentifier& other) const override;
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override;
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override;
    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override;

  private:
    std::string name_;
};

class tNumberIdentifier : public iResourceIdentifier {
  public:
    tNumberIdentifier() = default;
    explicit tNumberIdentifier(u32 number);
    u32 getNumber() const;
    void setNumber(u32 number, nKvDiag100::tStatus2& status);
    bool operator==(const tNumberIdentifier& other) const;

    u32 getHashCode() const override;
    u32 equalTo(const iResourceIdentifier& other) const override;
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override;
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override;
    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override;

  private:
    u32 number_ = 0;
};

// Some lines of a port. Equal only to an identifier of the same class and mask.
class tMaskedIdentifier : public iResourceIdentifier {
  public:
    tMaskedIdentifier() = default;
    explicit tMaskedIdentifier(u32 mask);
    u32 getMask() const;
    void setMask(u32 mask, nKvDiag100::tStatus2& status);
    bool operator==(const tMaskedIdentifier& other) const;

    u32 getHashCode() const override;
    u32 equalTo(const iResourceIdentifier& other) const override;
    std::unique_ptr<nKvBroker100::iCloneable> clone(i32* code) const override;
    void writeExternal(nKvBroker100::iObjectWriter& writer, i32* code) const override;
    void readExternal(nKvBroker100::iObjectReader& reader, i32* code) override;

  private:
    u32 mask_ = 0;
};

}  // namespace nKvRt100
