/*
 * Reads a whole file into a memory block that the reader owns. read builds the path from the
 * folder, opens the file, measures it and fills the block. The span it returns points into that
 * block, so the next read makes it invalid.
 */
#include "kvvaror/driver/tFileReader.h"

#include <limits>
#include <memory>

#include "kvdiagp/statusHelpers.h"
#include "kvhostp/hostFile.h"
#include "kvhostp/hostMemory.h"
#include "kvvaror/configurationStore.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

namespace {

// std::unique_ptr calls this only for a file that was opened, so fclose gets no null pointer.
struct tFileCloser {
    void operator()(std::FILE* file) const { std::fclose(file); }
};

// kAsGiven adds no folder. With kFPGAFolder, the name "a.bin" becomes the driver's system path
// followed by "fpgafile/a.bin".
std::string makeFilePath(std::string_view fileName, tFileReader::tFolder folder, tStatus2& status) {
    std::string path;
    if (folder == tFileReader::kSharedFolder)
        appendSharedSystemPath(path, status);
    if (folder == tFileReader::kDriverFolder || folder == tFileReader::kFPGAFolder)
        appendDriverSystemPath(path, status);
    tryAllocate(&status.code,
                [&] { path.append(folder == tFileReader::kFPGAFolder ? "fpgafile/" : "").append(fileName); });
    return path;
}

u32 measureFile(std::FILE* file, tStatus2& status) {
    if (std::fseek(file, 0, SEEK_END) != 0)
        raise(status, kStatusFileSeekFailed);
    const i64 size = std::ftell(file);
    // ftell returns -1 on failure. The upper limit is 2147483647 bytes, so the size fits the u32
    // returned.
    if (size < 0 || size > std::numeric_limits<i32>::max())
        raise(status, kStatusFileFault);
    // Back to the start, or fread would begin at the end and get nothing.
    if (std::fseek(file, 0, SEEK_SET) != 0)
        raise(status, kStatusFileSeekFailed);
    return status.code < 0 ? 0 : static_cast<u32>(size);
}

}  // namespace

std::span<const u8> tFileReader::read(std::string_view fileName, tFolder folder, tStatus2& status) {
    constexpr u32 kFlags = 4, kAlignment = 8;
    // The old contents go first, so they are gone even if this read fails.
    contents_.free(nullptr);
    const std::string path = makeFilePath(fileName, folder, status);
    std::unique_ptr<std::FILE, tFileCloser> file;
    tryAllocate(&status.code, [&] { file.reset(hostOpenFile(path.c_str(), "rb")); });
    if (file == nullptr) {
        raise(status, kStatusFileNotOpened);
        return {};
    }
    const u32 size = measureFile(file.get(), status);
    contents_.allocate(size, kFlags, kAlignment, &status.code);
    // An empty file is no error: nothing is read, and the span has size 0.
    if (status.code >= 0 && size != 0 && std::fread(contents_.getPointer(), 1, size, file.get()) != size)
        raise(status, kStatusFileNotRead);
    if (status.code < 0)
        return {};
    return {static_cast<const u8*>(contents_.getPointer()), size};
}

}  // namespace nSylR100
