# The code in the documents is built as it stands there, so that it stays right.
set_property(DIRECTORY ${PROJECT_SOURCE_DIR} APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS README.md docs/usage.md)

# The README's program, by the README's own lines. The project that they take in is there already, so it is empty.
function(readme_program)
  file(READ ${PROJECT_SOURCE_DIR}/README.md text)
  set(folder ${PROJECT_BINARY_DIR}/readme)
  string(REGEX MATCH "```cpp\n([^`]*)```" found "${text}")
  file(CONFIGURE OUTPUT ${folder}/volts.cpp CONTENT "${CMAKE_MATCH_1}" @ONLY)
  string(REGEX MATCH "```cmake\n([^`]*)```" found "${text}")
  file(CONFIGURE OUTPUT ${folder}/CMakeLists.txt CONTENT "${CMAKE_MATCH_1}" @ONLY)
  file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/sylrp/CMakeLists.txt CONTENT "")
  unset(CMAKE_CXX_STANDARD)
  add_subdirectory(${folder} ${folder})
endfunction()

# Each example of the user's guide, which is the code right behind a heading, as a file with the heading's name.
function(guide_examples folder)
  file(READ ${PROJECT_SOURCE_DIR}/docs/usage.md text)
  while(text MATCHES "\n### ([^\n]*)\n\n```cpp\n([^`]*)```(.*)")
    set(text "${CMAKE_MATCH_3}")
    file(CONFIGURE OUTPUT "${folder}/${CMAKE_MATCH_1}.inc" CONTENT "${CMAKE_MATCH_2}" @ONLY)
  endwhile()
endfunction()
