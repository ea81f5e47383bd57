#pragma once

#include <cstdio>
#include <string>
#include <string_view>

// The one translation of the target's paths: drive letter dropped, backslash to slash, lower case, below the
// root folder. A path with a ".." component gives an empty text and names no file.
std::string toHostPath(std::string_view path);
std::string toHostPath(std::string_view path, std::string_view rootFolder);
std::FILE* hostOpenFile(const char* path, const char* mode);  // the module's fopen

namespace nKvHostSim {

void setRootFolder(std::string_view folder);  // at first `target` in the current folder

}  // namespace nKvHostSim
