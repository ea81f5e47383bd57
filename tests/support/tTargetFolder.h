#pragma once

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

#include "kvhostp/hostFile.h"

// The target's files, in a folder of their own for the time of a test.
class tTargetFolder {
  public:
    tTargetFolder() {
        std::filesystem::create_directory(folder_);
        nKvHostSim::setRootFolder(folder_.string());
    }
    ~tTargetFolder() {
        nKvHostSim::setRootFolder("target");
        std::filesystem::remove_all(folder_);
    }
    tTargetFolder(const tTargetFolder&) = delete;
    tTargetFolder& operator=(const tTargetFolder&) = delete;

    void write(const std::string& name, std::string_view text) const {
        std::filesystem::remove(folder_ / name);  // ext4 waits for the disk when a file is emptied
        std::ofstream(folder_ / name, std::ios::binary) << text;
    }
    void createFolder(const std::string& name) const { std::filesystem::create_directory(folder_ / name); }

  private:
    const std::filesystem::path folder_ =
        std::filesystem::temp_directory_path() / ("sylrp_target_" + std::to_string(getpid()));
};
