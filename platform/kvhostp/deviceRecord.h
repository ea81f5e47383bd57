#pragma once

#include "kvhostp/hostInfo.h"
#include "kvhostp/iDeviceTree.h"

namespace nKvHostSim {

class tSimulatedBoard;

struct tDeviceRecord {
    u32 id = 0;
    u32 productID = 0;
    u32 busTag = kTagPCI;
    u32 kindTag = 0;
    u32 parentID = 0xFFFFFFFF;
    tDeviceClassFilter deviceClass = {};
    tHostGUID guid = {};
    tSimulatedBoard* board = nullptr;  // borrowed; null: plain zeroed memory behind every window
    u32 memorySize = 0x10000;          // per space, without a board
    u32 dmaChannels = 8;
    bool hasBus = true;
};

void addDevice(const tDeviceRecord& record, i32* code);
void startDevice(u32 id, i32* code);
void stopDevice(u32 id, i32* code);
// Stops the device, ends the threads of its bus and answers how many things nobody gave back: windows, bus
// references, attachments, DMA channels.
u32 removeDevice(u32 id);
void setDeviceTreePresent(bool present);

}  // namespace nKvHostSim
