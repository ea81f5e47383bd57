#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "kvdiagp/statusHelpers.h"
#include "kvrtp/supervisors.h"

// The lines that a task uses of one device: device, port ("subdevice"), line. Ports and lines have the
// board's own numbers, which may differ from those in their names.
namespace nKvDigX100 {

using nKvDiag100::tStatus2;

inline constexpr u32 kMostLinesOfAPort = 32;

struct tDigLine {
    u32 port = 0, line = 0;
    std::u16string name;  // "port0/line3", without the device
};

// The root of the tree. A derived class holds what the experts and builders of a task share.
class tDeviceNode : public virtual nKvBroker100::tObject {};

class tSubdeviceNode;

class tLineNode : public virtual nKvBroker100::tObject {
  public:
    tLineNode(u32 lineNumber, tSubdeviceNode& subdevice, tStatus2&)
        : lineNumber_(lineNumber), subdevice_(subdevice) {}

    u32 getLineNumber() const { return lineNumber_; }
    tSubdeviceNode& getSubdeviceRef() const { return subdevice_; }
    const std::u16string& getPhysicalName() const { return name_; }

  private:
    friend class tLineTree;

    const u32 lineNumber_;
    tSubdeviceNode& subdevice_;
    std::u16string name_;
};

class tSubdeviceNode {
  public:
    explicit tSubdeviceNode(u32 number) : number_(number) {}

    u32 getNumber() const { return number_; }
    const std::vector<u32>& getLineNumbers() const { return lineNumbers_; }  // ascending
    u32 getLineMask() const;

    // The id of the port's static supervisor; none before the first compile.
    u32 getImmedPrimitiveID() const { return immedPrimitiveID_; }
    void setImmedPrimitiveID(u32 id) { immedPrimitiveID_ = id; }

  private:
    friend class tLineTree;

    const u32 number_;
    std::vector<u32> lineNumbers_;
    std::array<std::unique_ptr<tLineNode>, kMostLinesOfAPort> lines_;  // by number
    u32 immedPrimitiveID_ = nKvRt100::kNoPrimitiveID;
};

// A port that has lost its last line stays, with its id, until a compile has dropped its settings.
class tLineTree : public virtual nKvBroker100::tObject {
  public:
    using tSubdevices = std::vector<std::unique_ptr<tSubdeviceNode>>;

    void initialize(tStatus2& status);
    tDeviceNode& getDeviceNodeRef() { return *device_; }

    // The ports, ascending.
    tSubdevices::const_iterator begin() const { return subdevices_.begin(); }
    tSubdevices::const_iterator end() const { return subdevices_.end(); }
    tSubdevices::const_iterator findSubdevice(u32 port) const;
    tLineNode* find(u32 port, u32 line) const;  // null when absent

    void addLine(const tDigLine& line, tStatus2& status);
    void removeLine(const tDigLine& line);

    std::vector<tSubdeviceNode*> getUnusedSubdevices(tStatus2& status);
    void removeUnusedSubdevices(tStatus2& status);

  protected:
    virtual std::unique_ptr<tDeviceNode> _createDeviceNode(tStatus2& status);
    virtual std::unique_ptr<tLineNode> _createLineNode(u32 lineNumber, tSubdeviceNode& subdevice,
                                                       tStatus2& status);

  private:
    tSubdeviceNode* provideSubdevice(u32 port, tStatus2& status);

    std::unique_ptr<tDeviceNode> device_;
    tSubdevices subdevices_;
};

// Takes what a `_create...` operation has answered: nothing without an error means that there was no memory.
template <class T>
bool isCreated(const std::unique_ptr<T>& object, tStatus2& status) {
    if (object == nullptr)
        raise(status, kStatusNoMemory);
    return status.code >= 0;
}

}  // namespace nKvDigX100
