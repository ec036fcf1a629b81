# Each folder of src/ is one library, built from all the sources in it and in the folders below it, but for those that are libraries of
# their own: `ui`, with the windows of a subsystem whose rules need no widgets, and what was declared before the folder around it.
#
#   house_library(platform/data USES platform/system)           without widgets: runs in a test or a batch
#   house_library(platform/forms WIDGETS USES platform/data)
#   house_program(Trivenska2 USES programs)                     src/programs/main/Trivenska2.cpp
#
# A library may include what it USES, and what those use; the test house/Includes holds it to that. ALSO names libraries of others.

# ccache takes files with a precompiled header only when told so; relative paths let build folders and checkouts share its copies.
find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1
    CCACHE_PCH_EXTSUM=1 ${CCACHE})
endif()
find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

add_library(house_plain INTERFACE)
target_compile_options(house_plain INTERFACE -Wall -Wextra -Werror -Wno-missing-field-initializers)
target_compile_options(house_plain INTERFACE "$<$<CXX_COMPILER_ID:Clang>:SHELL:-Xclang -fno-pch-timestamp -Wno-unused-lambda-capture>")
target_compile_definitions(house_plain INTERFACE QT_NO_CAST_TO_ASCII)
target_include_directories(house_plain INTERFACE ${PROJECT_SOURCE_DIR}/src)
target_link_libraries(house_plain INTERFACE Qt6::Core Qt6::Gui Qt6::Sql Qt6::Network)

add_library(house_widgets INTERFACE)
target_link_libraries(house_widgets INTERFACE house_plain Qt6::Widgets Qt6::Svg)

add_library(house_tests INTERFACE)
set_property(TARGET Qt6::Test PROPERTY INTERFACE_COMPILE_DEFINITIONS QT_TESTLIB_LIB)    # without its folders, so that checkouts share compiled files
target_include_directories(house_tests INTERFACE ${PROJECT_SOURCE_DIR}/tests)
target_link_libraries(house_tests INTERFACE house_widgets Qt6::Test GTest::gtest GTest::gmock)

# Three precompiled headers serve all targets. They hold only what most files need, since each header here costs every one of them.
foreach(kind plain widgets tests)
  file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/pch_${kind}.cpp CONTENT "// carries the precompiled header\n")
  add_library(pch_${kind} OBJECT ${PROJECT_BINARY_DIR}/pch_${kind}.cpp)
  target_link_libraries(pch_${kind} PRIVATE house_${kind})
  if(CCACHE)
    set_target_properties(pch_${kind} PROPERTIES CXX_COMPILER_LAUNCHER "${PROJECT_SOURCE_DIR}/cmake/sum-header.sh;${CMAKE_CXX_COMPILER_LAUNCHER}")
  endif()
endforeach()
set(plain <QAbstractTableModel> <QColor> <QDate> <QHash> <QImage> <QRegularExpression> <QSet> <QSqlQuery> <QString> <QStringList> <QVariant>
  <algorithm> <functional> <map> <memory> <optional> <set> <vector>)
set(widgets ${plain} <QApplication> <QBoxLayout> <QDialog> <QKeyEvent> <QPainter> <QWidget>)
target_precompile_headers(pch_plain PRIVATE ${plain})
target_precompile_headers(pch_widgets PRIVATE ${widgets})
target_precompile_headers(pch_tests PRIVATE ${widgets} <QTest> <gmock/gmock.h> <gtest/gtest.h>)

# house_target(TARGET plain|widgets|tests FOLDER...): compiles it with that header and links the libraries of these folders.
function(house_target target kind)
  list(TRANSFORM ARGN REPLACE "/" "_" OUTPUT_VARIABLE used)
  target_link_libraries(${target} PUBLIC house_${kind} ${used})
  target_precompile_headers(${target} REUSE_FROM pch_${kind})
endfunction()

file(WRITE ${PROJECT_BINARY_DIR}/libraries.txt "")    # each library and what it uses, for the test

function(house_library folder)
  cmake_parse_arguments(ARG "WIDGETS" "" "USES;ALSO" ${ARGN})
  string(REPLACE "/" "_" target ${folder})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR}/src ${folder}/*.cpp ${folder}/*.h)
  get_property(declared GLOBAL PROPERTY house_libraries)
  list(FILTER declared INCLUDE REGEX "^${folder}/")
  foreach(other ${folder}/ui programs/main ${declared})
    list(FILTER sources EXCLUDE REGEX "^${other}/")
  endforeach()
  set_property(GLOBAL APPEND PROPERTY house_libraries ${folder})
  add_library(${target} STATIC ${sources})
  if(ARG_WIDGETS)
    house_target(${target} widgets ${ARG_USES})
  else()
    house_target(${target} plain ${ARG_USES})
  endif()
  target_link_libraries(${target} PUBLIC ${ARG_ALSO})
  list(JOIN ARG_USES " " uses)
  file(APPEND ${PROJECT_BINARY_DIR}/libraries.txt "${folder} ${uses}\n")
endfunction()

add_custom_target(executables)

function(house_program name)
  cmake_parse_arguments(ARG "" "" "USES" ${ARGN})
  add_executable(${name} programs/main/${name}.cpp)
  house_target(${name} widgets ${ARG_USES})
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/bin)
  add_dependencies(executables ${name})
  set_property(GLOBAL APPEND PROPERTY house_programs ${name})
  list(JOIN ARG_USES " " uses)
  file(APPEND ${PROJECT_BINARY_DIR}/libraries.txt "programs/main/${name}.cpp ${uses}\n")
endfunction()
