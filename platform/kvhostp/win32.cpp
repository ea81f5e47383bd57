/*
 * Imitates a small part of the Win32 API on the host: modules, libraries, a file search and text
 * conversion. A module handle is the address of a stored image and a library handle that of a
 * stored name table, and both kinds live in one shared tLibraries. Its mutex guards the lists for
 * short moments, while a separate recursive lock keeps loading and unloading of modules in
 * sequence. Most failures leave a code in lastError, to be fetched by GetLastError on the same
 * thread.
 */
#include "kvhostp/win32.h"

#include <iconv.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <memory>
#include <mutex>
#include <string_view>
#include <utility>
#include <vector>

#include "kvhostp/hostFile.h"
#include "kvhostp/tPermanent.h"
#include "kvhostp/threading/tRecursiveLock.h"

namespace {

constexpr u32 kErrorFileNotFound = 2;
constexpr u32 kErrorInvalidParameter = 87;
constexpr u32 kErrorInsufficientBuffer = 122;
constexpr u32 kErrorModuleNotFound = 126;
constexpr u32 kErrorProcedureNotFound = 127;

// Successful calls do not reset it, so it means something only right after a call whose result
// reports a failure.
thread_local u32 lastError = 0;

using tLibrary = std::map<std::string, void*>;

struct tLibraries {
    std::mutex lock;
    std::map<std::string, tLibrary*> installed;  // by host path
    std::vector<std::unique_ptr<tLibrary>> all;  // the removed ones too, because handles stay valid
    std::vector<std::unique_ptr<tModuleImage>> modules;
    // Held while module code runs, so two threads cannot construct or destroy modules at once. It
    // is recursive because a module's entry may itself load or unload another module on the same
    // thread.
    tRecursiveLock loading;

    static tLibraries& get() {
        static tPermanent<tLibraries> libraries;
        return *libraries;
    }
};

// Compares addresses and does not follow the handle, so null or a stale pointer simply finds
// nothing.
const tModuleImage* findModule(const void* module) {
    tLibraries& libraries = tLibraries::get();
    const std::lock_guard lock(libraries.lock);
    for (const auto& candidate : libraries.modules) {
        if (candidate.get() == module)
            return candidate.get();
    }
    return nullptr;
}

void forgetModule(const void* module) {
    tLibraries& libraries = tLibraries::get();
    const std::lock_guard lock(libraries.lock);
    std::erase_if(libraries.modules, [&](const auto& candidate) { return candidate.get() == module; });
}

// The key of an installed library is its path without the root folder, so it stays when that folder changes.
std::string toLibraryKey(std::string_view path) {
    return toHostPath(path, {});
}

}  // namespace

// The handle is the address of the stored copy, so loading the same image twice gives two handles,
// and construct runs twice.
void* loadModule(const tModuleImage& image) {
    const tRecursiveLockGuard loading(tLibraries::get().loading);
    tModuleImage* module = nullptr;
    {
        tLibraries& libraries = tLibraries::get();
        const std::lock_guard lock(libraries.lock);
        // The copy is listed before any module code runs, so that entry can already pass its
        // handle to GetModuleFileNameA. The mutex is released first, because that call takes it
        // again and it is not recursive.
        module = libraries.modules.emplace_back(std::make_unique<tModuleImage>(image)).get();
    }
    image.construct();
    if (image.entry(module, 1, nullptr) != 0)
        return module;
    image.destroy();
    forgetModule(module);
    return nullptr;
}

// The copy stays listed until entry and destroy have run, because image points into it and entry
// may still ask for its own name. An unknown handle is ignored.
void unloadModule(void* module) {
    const tRecursiveLockGuard loading(tLibraries::get().loading);
    const tModuleImage* image = findModule(module);
    if (image == nullptr)
        return;
    image->entry(module, 0, nullptr);
    image->destroy();
    forgetModule(module);
}

// A name that does not fit is cut and still terminated: with capacity 5, "abcdefgh" becomes "abcd"
// and the result is 4. The result does not count the zero.
u32 GetModuleFileNameA(void* module, char* text, u32 capacity) {
    const tModuleImage* image = findModule(module);
    if (image == nullptr || capacity == 0)
        return 0;
    const std::string_view name = std::string_view(image->fileName).substr(0, capacity - 1);
    *std::copy(name.begin(), name.end(), text) = '\0';
    return static_cast<u32>(name.size());
}

void nKvHostSim::installLibrary(const char* path, std::map<std::string, void*> entries) {
    tLibraries& libraries = tLibraries::get();
    const std::lock_guard lock(libraries.lock);
    libraries.all.push_back(std::make_unique<tLibrary>(std::move(entries)));
    // Installing at a path already in use replaces the pointer, but the former table stays in all,
    // so handles to it still resolve names.
    libraries.installed[toLibraryKey(path)] = libraries.all.back().get();
}

void nKvHostSim::removeLibrary(const char* path) {
    tLibraries& libraries = tLibraries::get();
    const std::lock_guard lock(libraries.lock);
    libraries.installed.erase(toLibraryKey(path));
}

void* LoadLibraryA(const char* path) {
    tLibraries& libraries = tLibraries::get();
    const std::lock_guard lock(libraries.lock);
    const auto found = libraries.installed.find(toLibraryKey(path));
    if (found != libraries.installed.end())
        return found->second;
    lastError = kErrorModuleNotFound;
    return nullptr;
}

void* GetProcAddress(void* library, const char* name) {
    if (library != nullptr) {
        const tLibrary& entries = *static_cast<tLibrary*>(library);
        const auto found = entries.find(name);
        if (found != entries.end())
            return found->second;
    }
    lastError = kErrorProcedureNotFound;
    return nullptr;
}

void* FindFirstFileA(const char* path, void*) {
    // Its address serves as the handle of every successful search. Nothing is allocated for a
    // search, so FindClose has nothing to release.
    static char found;
    const std::string hostPath = toHostPath(path);
    std::error_code error;
    if (!hostPath.empty() && std::filesystem::exists(hostPath, error))
        return &found;
    lastError = kErrorFileNotFound;
    return INVALID_HANDLE_VALUE;
}

i32 FindClose(void*) {
    return 1;
}

namespace {

const char* getEncoding(u32 codePage) {
    switch (codePage) {
        case 0:
        case 1252: return "CP1252";
        case 932: return "CP932";
        case 936: return "CP936";
        case 949: return "CP949";
        default: return nullptr;
    }
}

// Gives how many source units one question mark replaces. The UTF-16 units 0xD83D 0xDE00 mask to
// 0xD800 and 0xDC00 and count as one character of two units; a lone surrogate or a byte counts as
// one.
template <class T>
std::size_t getCharacterLength(const T* source, std::size_t units) {
    const bool isPair =
        sizeof(T) == 2 && units > 1 && (source[0] & 0xFC00) == 0xD800 && (source[1] & 0xFC00) == 0xDC00;
    return isPair ? 2 : 1;
}

// Without a target it only counts. What cannot be converted becomes a question mark.
template <class tFrom, class tTo>
i32 convert(const char* from, const char* to, const tFrom* source, i32 length, tTo* target, i32 capacity) {
    const bool isValid = from != nullptr && to != nullptr && source != nullptr && length >= -1 &&
                         length != 0 && capacity >= 0 && (target != nullptr || capacity == 0);
    const iconv_t converter = isValid ? iconv_open(to, from) : iconv_t(-1);
    if (converter == iconv_t(-1)) {
        lastError = kErrorInvalidParameter;
        return 0;
    }
    // With length -1 the terminating zero is converted and counted as well: "ab" gives 3 units.
    const std::size_t units = length == -1 ? std::char_traits<tFrom>::length(source) + 1 : length;
    char* in = reinterpret_cast<char*>(const_cast<tFrom*>(source));  // iconv does not write there
    std::size_t inLeft = units * sizeof(tFrom);
    // When only counting, output goes here and is thrown away each time it is full. A result of
    // 300 units can be counted as 256 and then 44.
    std::array<tTo, 256> scratch;
    tTo* const out = capacity == 0 ? scratch.data() : target;
    const std::size_t room = (capacity == 0 ? scratch.size() : capacity) * sizeof(tTo);

    i32 counted = 0;
    char* end = reinterpret_cast<char*>(out);
    std::size_t outLeft = room;
    while (inLeft > 0) {
        if (iconv(converter, &in, &inLeft, &end, &outLeft) != std::size_t(-1))
            break;
        // The second test covers input that cannot be converted when there is no room left even
        // for the question mark. A real target then fails as too small; a count empties the
        // scratch buffer and tries the same input again.
        if (errno == E2BIG || outLeft < sizeof(tTo)) {
            if (capacity != 0) {
                iconv_close(converter);
                lastError = kErrorInsufficientBuffer;
                return 0;
            }
            counted += static_cast<i32>((room - outLeft) / sizeof(tTo));
            end = reinterpret_cast<char*>(out);
            outLeft = room;
            continue;
        }
        const tTo replacement = '?';
        std::memcpy(end, &replacement, sizeof replacement);
        end += sizeof replacement;
        outLeft -= sizeof replacement;
        const std::size_t skipped = std::min(
            inLeft,
            sizeof(tFrom) * getCharacterLength(reinterpret_cast<const tFrom*>(in), inLeft / sizeof(tFrom)));
        in += skipped;
        inLeft -= skipped;
    }
    iconv_close(converter);
    return counted + static_cast<i32>((room - outLeft) / sizeof(tTo));
}

}  // namespace

i32 MultiByteToWideChar(u32 codePage, u32, const char* source, i32 length, char16_t* target, i32 capacity) {
    return convert(getEncoding(codePage), "UTF-16LE", source, length, target, capacity);
}

i32 WideCharToMultiByte(u32 codePage, u32, const char16_t* source, i32 length, char* target, i32 capacity) {
    return convert("UTF-16LE", getEncoding(codePage), source, length, target, capacity);
}

u32 GetLastError() {
    return lastError;
}
