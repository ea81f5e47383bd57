# The files of one folder are compiled as one unit, so that their headers and templates are compiled once. Names
# that are local to a file must therefore differ within its folder.
function(compile_by_folder target)
  set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
  foreach(source ${ARGN})
    cmake_path(GET source PARENT_PATH folder)
    cmake_path(RELATIVE_PATH folder BASE_DIRECTORY ${PROJECT_SOURCE_DIR})
    string(REPLACE / _ group ${folder})
    set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${group})
  endforeach()
endfunction()

# A target of nothing but these headers, parsed once for all who reuse it, and anew after an update of the compiler,
# which does not take what another version has parsed.
execute_process(COMMAND ${CMAKE_CXX_COMPILER} --version OUTPUT_VARIABLE compiler)
file(CONFIGURE OUTPUT compiler.h CONTENT "/* ${compiler} */" @ONLY)
function(precompiled name)
  file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
  add_library(${name} OBJECT ${PROJECT_BINARY_DIR}/${name}.cpp)
  target_precompile_headers(${name} PRIVATE ${PROJECT_BINARY_DIR}/compiler.h ${ARGN})
endfunction()

set(common_headers <algorithm> <array> <atomic> <cmath> <cstring> <memory> <mutex> <optional> <span> <string>
                   <vector>)
precompiled(standard_headers ${common_headers})

# A room is one folder built as one static library. Its headers are included as FOLDER/NAME.h, seen from the folder
# above it.
function(room name folder)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*.cpp)
  cmake_path(GET folder PARENT_PATH above)
  if(sources)
    add_library(${name} STATIC ${sources})
    compile_by_folder(${name} ${sources})
    target_precompile_headers(${name} REUSE_FROM standard_headers)
    set(scope PUBLIC)
  else()
    add_library(${name} INTERFACE)
    set(scope INTERFACE)
  endif()
  target_include_directories(${name} ${scope} ${PROJECT_SOURCE_DIR}/${above})
  target_link_libraries(${name} ${scope} ${ARGN})
endfunction()

# Each folder with files named *Test.cpp is one program and one CTest entry: tests/kvvarop/ai makes
# kvvarop_ai_test. Fixtures that several programs use stand in the folder `support`. The tests' own code is not
# optimised, but for that of the stress test, which handles millions of samples.
function(tests top)
  set(top ${PROJECT_SOURCE_DIR}/${top})
  function(test_code target)
    compile_by_folder(${target} ${ARGN})
    if(NOT target STREQUAL stress_test)
      target_compile_options(${target} PRIVATE -O0)
      target_precompile_headers(${target} REUSE_FROM test_headers)
    endif()
  endfunction()

  precompiled(test_headers ${common_headers} <gtest/gtest.h>)
  target_compile_options(test_headers PRIVATE -O0)
  target_link_libraries(test_headers PRIVATE GTest::gtest)

  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${top}/support/*.cpp)
  add_library(test_support STATIC ${sources})
  test_code(test_support ${sources})
  target_include_directories(test_support PUBLIC ${top})
  target_link_libraries(test_support PUBLIC ${ARGN} GTest::gtest)

  file(GLOB_RECURSE folders CONFIGURE_DEPENDS RELATIVE ${top} ${top}/*Test.cpp)
  list(TRANSFORM folders REPLACE "/[^/]*$" "")
  list(REMOVE_DUPLICATES folders)
  foreach(folder ${folders})
    string(REPLACE / _ name ${folder})
    file(GLOB sources CONFIGURE_DEPENDS ${top}/${folder}/*.cpp)
    add_executable(${name}_test ${sources})
    test_code(${name}_test ${sources})
    target_link_libraries(${name}_test PRIVATE test_support GTest::gtest_main)
    add_test(NAME ${name} COMMAND ${name}_test --gtest_brief=1)
    set_tests_properties(${name} PROPERTIES TIMEOUT 900)
  endforeach()
endfunction()

# Each benchmarks/NAME.cpp is a program of its own, NAME_benchmark.
function(benchmarks folder)
  file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*.cpp)
  add_custom_target(benchmarks)
  foreach(source ${sources})
    cmake_path(GET source STEM name)
    add_executable(${name}_benchmark ${source})
    target_link_libraries(${name}_benchmark PRIVATE ${ARGN} benchmark::benchmark)
    add_dependencies(benchmarks ${name}_benchmark)
  endforeach()
endfunction()
