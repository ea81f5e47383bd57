/*
 * Keeps the lines of a task as a tree of ports and line nodes. Within a port, the list of numbers
 * and the array of nodes describe the same lines and have to change together, which addLine and
 * removeLine see to. Removing lines may leave a port empty. A compile asks getUnusedSubdevices for
 * such ports, has their settings dropped and then calls removeUnusedSubdevices.
 */
#include "kvdigxp/tLineTree.h"

#include <algorithm>

#include "kvhostp/hostMemory.h"

namespace nKvDigX100 {

u32 tSubdeviceNode::getLineMask() const {
    u32 mask = 0;
    for (const u32 line : lineNumbers_)
        mask |= 1u << line;
    return mask;
}

void tLineTree::initialize(tStatus2& status) {
    if (status.code >= 0)
        isCreated(device_ = _createDeviceNode(status), status);
}

std::unique_ptr<tDeviceNode> tLineTree::_createDeviceNode(tStatus2& status) {
    return tryMake<tDeviceNode>(&status.code);
}

std::unique_ptr<tLineNode> tLineTree::_createLineNode(u32 lineNumber, tSubdeviceNode& subdevice,
                                                      tStatus2& status) {
    return tryMake<tLineNode>(&status.code, lineNumber, subdevice, status);
}

tLineTree::tSubdevices::const_iterator tLineTree::findSubdevice(u32 port) const {
    return std::ranges::find(subdevices_, port, &tSubdeviceNode::getNumber);
}

tLineNode* tLineTree::find(u32 port, u32 line) const {
    const auto subdevice = findSubdevice(port);
    // The limit is checked before the array is indexed. A line that the port does not use has a
    // null entry.
    return subdevice != end() && line < kMostLinesOfAPort ? (*subdevice)->lines_[line].get() : nullptr;
}

tSubdeviceNode* tLineTree::provideSubdevice(u32 port, tStatus2& status) {
    // This finds the port itself or the place where it belongs: with ports 0 and 2, port 1 goes in
    // before 2. That keeps the order on which this very search depends.
    auto place = std::ranges::lower_bound(subdevices_, port, {}, &tSubdeviceNode::getNumber);
    if (place == subdevices_.end() || (*place)->getNumber() != port)
        tryAllocate(&status.code,
                    [&] { place = subdevices_.insert(place, std::make_unique<tSubdeviceNode>(port)); });
    return status.code >= 0 ? place->get() : nullptr;
}

void tLineTree::addLine(const tDigLine& line, tStatus2& status) {
    // A line can be in the tree only once, so a second channel on it is an error.
    if (line.line >= kMostLinesOfAPort || find(line.port, line.line) != nullptr)
        raise(status, kStatusInconsistent);
    tSubdeviceNode* const subdevice = provideSubdevice(line.port, status);
    if (subdevice == nullptr)
        return;
    // If this fails, a port just created remains without lines, and a later compile removes it as
    // unused.
    std::unique_ptr<tLineNode> node = _createLineNode(line.line, *subdevice, status);
    if (!isCreated(node, status))
        return;
    tryAllocate(&status.code, [&] {
        // The steps that need memory come first. Moving the node in cannot fail, so number and
        // node are either both there or both absent.
        node->name_ = line.name;
        std::vector<u32>& numbers = subdevice->lineNumbers_;
        numbers.insert(std::ranges::lower_bound(numbers, line.line), line.line);
        subdevice->lines_[line.line] = std::move(node);
    });
}

void tLineTree::removeLine(const tDigLine& line) {
    if (const tLineNode* const node = find(line.port, line.line)) {
        // The port is taken from the node before the reset below destroys that node.
        tSubdeviceNode& subdevice = node->getSubdeviceRef();
        std::erase(subdevice.lineNumbers_, line.line);
        subdevice.lines_[line.line].reset();
    }
}

std::vector<tSubdeviceNode*> tLineTree::getUnusedSubdevices(tStatus2& status) {
    std::vector<tSubdeviceNode*> unused;
    for (const auto& subdevice : subdevices_)
        if (subdevice->lineNumbers_.empty())
            tryAllocate(&status.code, [&] { unused.push_back(subdevice.get()); });
    return unused;
}

void tLineTree::removeUnusedSubdevices(tStatus2& status) {
    // After an error the empty ports stay, because their settings may not have been dropped yet.
    if (status.code >= 0)
        std::erase_if(subdevices_, [](const auto& subdevice) { return subdevice->lineNumbers_.empty(); });
}

}  // namespace nKvDigX100
