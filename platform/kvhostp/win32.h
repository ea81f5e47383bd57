#pragma once

#include <map>
#include <string>

#include "kvhostp/hostTypes.h"

// The module-wide objects are made by `construct`, in the module's own order, before `entry` runs with reason
// 1, and unmade by `destroy` after `entry` has run with reason 0.
struct tModuleImage {
    const char* fileName;
    void (*construct)();
    void (*destroy)();
    i32 (*entry)(void* module, u32 reason, void* reserved);
};

void* loadModule(const tModuleImage& image);  // null: the entry refused
void unloadModule(void* module);
u32 GetModuleFileNameA(void* module, char* text, u32 capacity);  // characters written; 0: unknown module

void* LoadLibraryA(const char* path);  // finds the installed libraries
void* GetProcAddress(void* library, const char* name);

inline void* const INVALID_HANDLE_VALUE = reinterpret_cast<void*>(~std::uintptr_t{0});
void* FindFirstFileA(const char* path, void* data);  // whether a file or folder exists; `data` is ignored
i32 FindClose(void* search);

// Code pages 0, 1252, 932, 936 and 949. Length -1: up to and with the terminating zero. Capacity 0 asks for
// the units needed.
i32 MultiByteToWideChar(u32 codePage, u32 flags, const char* source, i32 length, char16_t* target,
                        i32 capacity);
i32 WideCharToMultiByte(u32 codePage, u32 flags, const char16_t* source, i32 length, char* target,
                        i32 capacity);

u32 GetLastError();  // of the calling thread

namespace nKvHostSim {

// Puts a library behind a path and takes it away; handles already given stay valid.
void installLibrary(const char* path, std::map<std::string, void*> entries);
void removeLibrary(const char* path);

}  // namespace nKvHostSim
