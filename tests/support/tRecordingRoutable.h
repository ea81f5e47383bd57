#pragma once

#include <sstream>

#include "kvdiagp/statusHelpers.h"
#include "kvroute2p/routing.h"

// Adds a line to the log at each flush: its name, then "id=value" for each pair, ids in hexadecimal.
class tRecordingRoutable final : public nKvRoute210::iRoutableResource {
  public:
    tRecordingRoutable(std::string name, std::vector<std::string>& log) : name_(std::move(name)), log_(log) {}

    void setRoutingAttribute(u32, u32, nKvDiag100::tStatus2&) override { log_.push_back("a single pair"); }
    void setRoutingAttributes(const std::vector<nKvRoute210::tSettingPair>& pairs,
                              nKvDiag100::tStatus2&) override {
        pairs_ = pairs;
    }
    void flush(nKvDiag100::tStatus2& status) override {
        std::ostringstream line;
        line << name_;
        for (const nKvRoute210::tSettingPair& pair : pairs_)
            line << ' ' << std::hex << pair.id << '=' << std::dec << pair.value;
        pairs_.clear();
        log_.push_back(line.str());
        raise(status, failure);
    }

    i32 failure = 0;  // of every flush

  private:
    std::string name_;
    std::vector<std::string>& log_;
    std::vector<nKvRoute210::tSettingPair> pairs_;
};
