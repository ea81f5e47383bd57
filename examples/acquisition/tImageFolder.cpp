/*
 * Writes files of reproducible random bytes into a temporary folder and makes it the root of the
 * host's paths. Ownership is shared: the first caller of provide creates the folder, later ones
 * join it and add the files still lacking, and the last owner to go deletes it and sets the root
 * back. The weak pointer and the root change under one mutex.
 */
#include "acquisition/tImageFolder.h"

#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <mutex>
#include <random>

#include "kvhostp/hostFile.h"
#include "kvhostp/tPermanent.h"

namespace nAcquisition {

namespace {

std::mutex folderMutex;
tPermanent<std::weak_ptr<tImageFolder>> folderInUse;

void writeStandIn(std::string_view name) {
    const std::filesystem::path path = tImageFolder::getPath(name);
    // Boards may share an image. Its bytes depend on the name alone, so the file already there
    // will do.
    if (std::filesystem::exists(path))
        return;
    std::filesystem::create_directories(path.parent_path());
    const std::vector<u8> image = tImageFolder::makeStandIn(name);
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(image.data()), std::ssize(image));
    // Closed before the check, as an error may show only when the last bytes are flushed.
    file.close();
    if (!file)
        throw std::system_error(errno, std::generic_category(), "can't write " + path.string());
}

}  // namespace

std::shared_ptr<tImageFolder> tImageFolder::provide(const nSylRLP100::tBoardDescriptor& descriptor) {
    const std::vector<std::string_view> names = listImages(descriptor);
    if (names.empty())
        return nullptr;
    // When writing throws, this may be the last owner, and its destructor locks folderMutex, which
    // a thread can't lock twice.
    std::shared_ptr<tImageFolder> folder;  // goes after the lock
    const std::lock_guard lock(folderMutex);
    folder = folderInUse->lock();
    if (folder == nullptr)
        *folderInUse = folder = std::shared_ptr<tImageFolder>(new tImageFolder);
    for (const std::string_view name : names)
        writeStandIn(name);
    return folder;
}

tImageFolder::tImageFolder() {
    const char* const chosen = std::getenv("TMPDIR");
    std::string name = chosen != nullptr && *chosen != '\0' ? chosen : "/tmp";
    name += "/sylrp-XXXXXX";
    // mkdtemp replaces the six X within name, so name is the real path from here on.
    if (mkdtemp(name.data()) == nullptr)
        throw std::system_error(errno, std::generic_category(), "can't make " + name);
    root_ = name;
    nKvHostSim::setRootFolder(name);
}

tImageFolder::~tImageFolder() {
    std::error_code dropped;
    // An error is dropped, since it mustn't leave a destructor as an exception.
    std::filesystem::remove_all(root_, dropped);
    const std::lock_guard lock(folderMutex);
    if (folderInUse->expired())  // else another one has taken its place meanwhile
        nKvHostSim::setRootFolder("target");
}

std::vector<std::string_view> tImageFolder::listImages(const nSylRLP100::tBoardDescriptor& descriptor) {
    std::vector<std::string_view> names;
    if (descriptor.fpgaRecord != nullptr)
        names.push_back(descriptor.fpgaRecord->fileName);
    for (const nSylRLP100::tFPGAWindow* window :
         {descriptor.aiRecord->fifo->inputWindow,
          descriptor.aoRecord != nullptr ? descriptor.aoRecord->outputWindow : nullptr}) {
        if (window != nullptr)
            names.insert(names.end(), {window->memoryDetectImageName, window->image->fileName});
    }
    return names;
}

// Of even length, as the download moves words.
std::vector<u8> tImageFolder::makeStandIn(std::string_view name) {
    constexpr u32 kLeastWords = 1024;
    // The same name gives the same bytes in every run, as the standard fixes both algorithms.
    std::seed_seq seed(name.begin(), name.end());
    std::mt19937 random(seed);
    // 1024 to 2047 words, thus 2048 to 4094 bytes.
    std::vector<u8> image(sizeof(u16) * (kLeastWords + random() % kLeastWords));
    for (u8& byte : image)
        byte = static_cast<u8>(random());
    return image;
}

std::filesystem::path tImageFolder::getPath(std::string_view name) {
    return toHostPath("/kv-rt/system/kv-acq/fpgafile/" + std::string(name));
}

}  // namespace nAcquisition
