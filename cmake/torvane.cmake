# What every target of the project shares: language, warnings, Qt.
option(TORVANE_SANITIZE "Build with address and undefined-behaviour checks" OFF)
option(TORVANE_BENCHMARKS "Build the benchmarks" OFF)

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_AUTOMOC ON)
set(CMAKE_AUTORCC ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
# Libraries lie beside the program, where it looks for controls by name.
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/bin)

find_package(Qt6 6.4 REQUIRED COMPONENTS Core Gui Widgets Network SerialPort PrintSupport Svg)

add_library(torvane_common INTERFACE)
target_include_directories(torvane_common INTERFACE ${PROJECT_SOURCE_DIR})
target_link_libraries(torvane_common INTERFACE Qt6::Widgets Qt6::Network Qt6::SerialPort Qt6::PrintSupport Qt6::Svg)
target_compile_definitions(torvane_common INTERFACE QT_NO_KEYWORDS QT_NO_FOREACH)
target_compile_options(torvane_common INTERFACE -Wall -Wextra -Werror)
if(TORVANE_SANITIZE)
  target_compile_options(torvane_common INTERFACE -fsanitize=address,undefined -fno-sanitize=vptr
                         -fno-sanitize-recover=all -fno-omit-frame-pointer)
  target_link_options(torvane_common INTERFACE -fsanitize=address,undefined)
endif()
find_program(TORVANE_MOLD mold)
if(TORVANE_MOLD)
  target_link_options(torvane_common INTERFACE -fuse-ld=mold)
endif()

# No precompiled header: with the compiler cache it costs more than it saves (measured: 10 s against 3 s a file).

# torvane_target(NAME SHARED|STATIC|PROGRAM FOLDER [libraries...]): a target of all sources of a folder.
function(torvane_target name kind folder)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h ${folder}/*.qrc)
  if(kind STREQUAL "PROGRAM")
    add_executable(${name} ${sources})
  else()
    add_library(${name} ${kind} ${sources})
    set_target_properties(${name} PROPERTIES LINKER_LANGUAGE CXX DEFINE_SYMBOL "")
  endif()
  target_link_libraries(${name} PUBLIC torvane_common ${ARGN})
  torvane_moc_new_files(${name} "${sources}")
endfunction()

# Signals of a header that is new in a folder are generated only when the generator runs again: without this not before
# the next clean build.
function(torvane_moc_new_files name sources)
  set(known ${CMAKE_CURRENT_BINARY_DIR}/${name}_sources.txt)
  if(EXISTS ${known})
    file(READ ${known} before)
    if(NOT "${before}" STREQUAL "${sources}")
      file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${name}_autogen/timestamp)
    endif()
  endif()
  file(WRITE ${known} "${sources}")
endfunction()
