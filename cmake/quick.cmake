# The build for the moment between an edit and its test: clang compiles the program and the tests unoptimised, on
# library headers that it has read before (measured: 3 s for a batch that takes g++ 15 s). Those lie outside the
# checkout, so that the compiler cache serves all checkouts.
set(source ${PROJECT_SOURCE_DIR}/cmake/library_headers.h)
set(flags -O0 -fPIC -std=c++20 ${TORVANE_CHECKS} -DQT_NO_KEYWORDS -DQT_NO_FOREACH -DQT_GUI_LIB
    -DQT_WIDGETS_LIB -DGTEST_HAS_PTHREAD=1)
foreach(folder ${Qt6Widgets_INCLUDE_DIRS} ${Qt6Network_INCLUDE_DIRS} ${Qt6Test_INCLUDE_DIRS})
  list(APPEND flags -isystem ${folder})
endforeach()
file(READ ${source} text)
string(SHA1 key "${text} ${flags} ${CMAKE_CXX_COMPILER_VERSION} ${Qt6_VERSION}")
set(header $ENV{HOME}/.cache/torvane/${key}.h)
file(LOCK ${header}.lock GUARD FILE)
if(NOT EXISTS ${header}.pch)
  file(WRITE ${header} "${text}")
  execute_process(COMMAND ${CMAKE_CXX_COMPILER} ${flags} -fpch-instantiate-templates -x c++-header ${header}
                          -o ${header}.pch COMMAND_ERROR_IS_FATAL ANY)
endif()
set(TORVANE_QUICK_OPTIONS -O0 "SHELL:-include-pch ${header}.pch")
