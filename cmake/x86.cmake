# Builds 32-bit x86 code with the x87, as the module's own target runs it. Where the machine does not execute such
# code, the emulator does.
set(CMAKE_SYSTEM_NAME Linux)
set(CMAKE_SYSTEM_PROCESSOR i686)
set(CMAKE_CXX_COMPILER i686-linux-gnu-g++)

# The programs name their loader and C library, because another 32-bit one may be on the machine.
set(libraries /usr/i686-linux-gnu/lib)
set(CMAKE_EXE_LINKER_FLAGS_INIT "-Wl,--dynamic-linker=${libraries}/ld-linux.so.2 -Wl,-rpath=${libraries}")
execute_process(COMMAND ${libraries}/ld-linux.so.2 --version OUTPUT_QUIET ERROR_QUIET RESULT_VARIABLE failure)
if(failure)
  set(CMAKE_CROSSCOMPILING_EMULATOR qemu-i386)
endif()
set(ZLIB_LIBRARY /usr/lib32/libz.a)
set(ZLIB_INCLUDE_DIR /usr/include)
