#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "kvrtp/parameterBlocks.h"
#include "kvvarorlp/boards/boardDescriptor.h"
#include "kvvarox/expertBasics.h"
#include "support/items.h"
#include "support/tRecordingTask.h"

// For tests of single experts, without a task object and without a board.
namespace nExpertRig {

using namespace nSylX100;

// The name must be that of a listed board, for the result of the search is dereferenced without a
// test for the end.
inline const nSylRLP100::tBoardDescriptor& findBoard(std::string_view name) {
    return *std::ranges::find(nSylRLP100::getBoardDescriptors(), name, &nSylRLP100::tBoardDescriptor::name);
}

inline constexpr tGUID kDevice{{7, 0, 0, 1}};

inline IkelmObjectEZPtr openStored(const tGUID& guid, tStatus2& status) {
    IkelmObject* root = nullptr;
    kelmGetConfiguration(nullptr, 0, &root);
    return IkelmObjectEZPtr::adopt(root).openObject(guid, status);
}

// "Dev1" in the store, and nothing else.
class tStoredDevice {
  public:
    explicit tStoredDevice(const nSylRLP100::tBoardDescriptor& board, bool isSimulated = false) {
        nKelm100::tDeviceRecord record;
        record.guid = kDevice;
        record.name = u"Dev1";
        record.productID = board.productID;
        record.simulated = isSimulated;
        tStatus2 status;
        nKelm100::addDevice(record, status);
        // The record has to be in the store by now, since the handle is found there by its GUID.
        handle = openStored(kDevice, status);
        EXPECT_EQ(status.code, 0);
    }
    ~tStoredDevice() { nKelm100::clearStores(); }

    IkelmObjectEZPtr handle;
};

// Keeps what experts file and send.
struct tKeepingTask : nTest::tRecordingTask, nKvExpert200::iChannelTaskFacade {
    struct tControl {
        u32 code;
        std::vector<u8> in;
    };

    // Adding and updating end in the same place, so a test sees the latest block whichever way it
    // was filed.
    void addPrimitiveSettings(const nKvRt100::iPrimitiveSettings& block, std::string_view,
                              const nKvRt100::tEnvironmentID& environment, tStatus2& status) override {
        updatePrimitiveSettings(block, environment, nKvExpert200::kLinksKept, status);
    }
    void updatePrimitiveSettings(const nKvRt100::iPrimitiveSettings& block, const nKvRt100::tEnvironmentID&,
                                 u32, tStatus2& status) override {
        // The key is the block's dynamic type, so a later block of the same type replaces the
        // earlier one. The clone stays valid after the expert's own block is gone.
        blocks[typeid(block).name()] = block.clone(&status.code);
    }
    void controlPrimitive(const nKvRt100::tControlOperation& operation, nKvRt100::iControlParameterBlock* in,
                          nKvRt100::iControlParameterBlock*, tStatus2& status) override {
        // The bytes are copied, so they can be compared after the call. An input block is
        // required; the operation is recorded even when controlResult makes it fail.
        controls.push_back({operation.controlCode, {in->getBufferPtr(), in->getBufferPtr() + in->getSize()}});
        setCode(&status.code, controlResult);
    }
    nKvExpert200::iChannelExpert* getChannelExpert(const tName& name, tStatus2&) override {
        // An unknown name gives null and leaves the status as it was.
        return channels[name];
    }

    template <class Block>
    const Block& getBlock() const {
        // Block must be the exact type that was filed, as a base class has another key. A type
        // that was never filed makes at() throw.
        return dynamic_cast<const Block&>(*blocks.at(typeid(Block).name()));
    }

    i32 controlResult = 0;
    std::map<std::string, std::unique_ptr<nKvBroker100::iCloneable>> blocks;
    std::vector<tControl> controls;
    std::map<tName, nKvExpert200::iChannelExpert*> channels;
};

// The numbers of an error's report items, in their order.
inline tItems getItemNumbers(const tStatus2& status) {
    tItems numbers;
    if (const auto* report = castTo<const nKvDiag100::tStatus2Description>(status.getDescription()))
        for (const nKvDiag100::tReportItem& item : report->getReportItems())
            numbers.push_back(item.number);
    return numbers;
}

// Empty if the status has no report, or the report has no item with this number and value type.
template <class T>
std::vector<T> getItemValues(const tStatus2& status, u32 number) {
    const auto* report = castTo<const nKvDiag100::tStatus2Description>(status.getDescription());
    const auto* item =
        report != nullptr ? report->findReportItem<nKvDiag100::tIntrinsicTypeReportable<T>>(number) : nullptr;
    return item != nullptr ? item->getValues() : std::vector<T>();
}

// 0 if no attribute was reported.
inline i32 getReportedAttribute(const tStatus2& status) {
    const auto* report = castTo<const nKvDiag100::tStatus2Description>(status.getDescription());
    const auto* item = report != nullptr
                           ? report->findReportItem<nKvDiag100::tPropertyIDReportable>(kItemAttribute)
                           : nullptr;
    return item != nullptr ? item->getValue() : 0;
}

}  // namespace nExpertRig
