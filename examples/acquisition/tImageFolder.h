#pragma once

#include <filesystem>
#include <memory>
#include <vector>

#include "kvvarorlp/boards/boardDescriptor.h"

namespace nAcquisition {

// The FPGA images that the older boards' driver looks for on its target. A simulated board takes any bytes,
// so stand-ins will do. They lie below a temporary folder, which is the target's root while anybody uses it.
class tImageFolder {
  public:
    // With the files of this board in it; null for a board that needs none. Throws when it can't be written.
    static std::shared_ptr<tImageFolder> provide(const nSylRLP100::tBoardDescriptor& descriptor);
    ~tImageFolder();

    // In the order in which they are loaded.
    static std::vector<std::string_view> listImages(const nSylRLP100::tBoardDescriptor& descriptor);
    static std::vector<u8> makeStandIn(std::string_view name);
    static std::filesystem::path getPath(std::string_view name);

  private:
    tImageFolder();

    std::filesystem::path root_;
};

}  // namespace nAcquisition
