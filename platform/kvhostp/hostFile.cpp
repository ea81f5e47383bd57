/*
 * Maps paths with drive letters and either kind of slash to files below a root folder of the host,
 * and opens them there. The folder is shared by the whole process under a lock. Paths become lower
 * case, so spellings that differ only in case lead to the same file, and an empty result means
 * that the path was refused.
 */
#include "kvhostp/hostFile.h"

#include <cctype>
#include <cerrno>
#include <mutex>

#include "kvhostp/tPermanent.h"

namespace {

struct tRoot {
    std::mutex lock;
    std::string folder = "target";

    static tRoot& get() {
        static tPermanent<tRoot> root;
        return *root;
    }
};

}  // namespace

void nKvHostSim::setRootFolder(std::string_view folder) {
    tRoot& root = tRoot::get();
    const std::lock_guard lock(root.lock);
    root.folder = folder;
}

std::string toHostPath(std::string_view path) {
    tRoot& root = tRoot::get();
    const std::lock_guard lock(root.lock);
    // The lock is held through the call, which reads the folder through a view that setRootFolder
    // could invalidate.
    return toHostPath(path, root.folder);
}

std::string toHostPath(std::string_view path, std::string_view rootFolder) {
    if (path.size() >= 2 && path[1] == ':')
        path.remove_prefix(2);
    std::string result(rootFolder);
    while (!path.empty()) {
        // Without a further separator the search answers npos, which min cuts to the rest of the
        // path.
        const std::size_t length = std::min(path.find_first_of("\\/"), path.size());
        const std::string_view component = path.substr(0, length);
        path.remove_prefix(std::min(length + 1, path.size()));
        // Even "a/../b" is refused, though it would stay below the root. "C:\Data\.\Log.TXT" below
        // "target" gives "target/data/log.txt".
        if (component == "..")
            return {};
        if (component.empty() || component == ".")
            continue;
        result += '/';
        for (const char c : component)
            result += static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
    }
    return result;
}

std::FILE* hostOpenFile(const char* path, const char* mode) {
    const std::string hostPath = toHostPath(path);
    if (!hostPath.empty())
        return std::fopen(hostPath.c_str(), mode);
    // fopen was not called, so errno is set here for callers that look at it.
    errno = ENOENT;
    return nullptr;
}
