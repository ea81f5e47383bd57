/*
 * Reads the device's GUID and configuration once, then turns a channel name into lines with board
 * numbers by matching the names it expands to against the configuration's records of physical
 * channels.
 */
#include "kvdigxp/tDigDeviceCapabilities.h"

#include "kvtaskp/tReport.h"

namespace nKvDigX100 {

void tDigDeviceCapabilities::initialize(IkelmObjectEZPtr device, tStatus2& status) {
    if (status.code < 0)
        return;
    guid_ = device.getGUID(status);
    configuration_ = nKvDevCfg100::tDevCfgConfiguration::initialize2(device.queryObject(status), status);
}

std::vector<tDigLine> tDigDeviceCapabilities::expandPhysicalChannel(const tName& name, tStatus2& status) {
    if (configuration_ == nullptr)
        raise(status, kStatusNoSuchChannel,
              nKvExpert200::tReport().device(guid_).add(nKvDiag100::kItemPhysicalChannel, name));
    if (status.code < 0)
        return {};
    nKvDevCfg100::tDeviceConfiguration& devices = configuration_->getDeviceConfiguration();
    std::vector<tName> lineNames;
    devices.expandPortPhysicalChannel(guid_, name, lineNames, status);
    const auto records = devices.getPhysicalChannels(guid_, status);

    // The result follows the order of the expanded names, not that of the records.
    std::vector<tDigLine> lines;
    tryAllocate(&status.code, [&] {
        for (const tName& lineName : lineNames)
            for (const nKvDevCfg100::tPhysicalChannelInfo& record : *records)
                if (record.getName() == lineName.str())
                    lines.push_back({record.portNumber, record.lineNumber, record.getName()});
    });
    // After an error a list that may be only partly filled is dropped, so the caller gets none of
    // the lines.
    return status.code >= 0 ? std::move(lines) : std::vector<tDigLine>();
}

}  // namespace nKvDigX100
