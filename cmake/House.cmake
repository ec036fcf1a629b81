# Each folder of src/ is one library, built from all the sources that lie in it.
#
#   house_library(platform/data USES platform/system)           without widgets: runs in a test or a batch
#   house_library(platform/forms WIDGETS USES platform/data)
#
# Two precompiled headers serve them all, one without and one with widgets; what a library may include is what it USES.

# ccache takes files with a precompiled header only when told so; relative paths let build folders and checkouts share its copies.
find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
endif()
find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

add_library(house_plain INTERFACE)
target_compile_options(house_plain INTERFACE -Wall -Wextra -Werror -Wno-missing-field-initializers)
target_compile_definitions(house_plain INTERFACE QT_NO_CAST_TO_ASCII)
target_include_directories(house_plain INTERFACE ${PROJECT_SOURCE_DIR}/src)
target_link_libraries(house_plain INTERFACE Qt6::Core Qt6::Gui Qt6::Sql Qt6::Network)

add_library(house_widgets INTERFACE)
target_link_libraries(house_widgets INTERFACE house_plain Qt6::Widgets Qt6::Svg)

foreach(kind plain widgets)
  file(WRITE ${PROJECT_BINARY_DIR}/pch_${kind}.cpp "// carries the precompiled header\n")
  add_library(pch_${kind} OBJECT ${PROJECT_BINARY_DIR}/pch_${kind}.cpp)
  target_link_libraries(pch_${kind} PRIVATE house_${kind})
endforeach()
# Only what most files need: each header here costs every one of them.
set(plain <QDate> <QHash> <QSqlQuery> <QString> <QStringList> <QVariant> <algorithm> <functional> <memory> <vector>)
target_precompile_headers(pch_plain PRIVATE ${plain})
target_precompile_headers(pch_widgets PRIVATE ${plain} <QBoxLayout> <QDialog> <QKeyEvent> <QPainter> <QWidget>)

function(house_target target kind)
  target_link_libraries(${target} PUBLIC house_${kind})
  target_precompile_headers(${target} REUSE_FROM pch_${kind})
endfunction()

function(house_library folder)
  cmake_parse_arguments(ARG "WIDGETS" "" "USES;ALSO" ${ARGN})
  string(REPLACE "/" "_" target ${folder})
  file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${folder}/*.cpp ${PROJECT_SOURCE_DIR}/src/${folder}/*.h)
  if(folder STREQUAL "plans")
    file(GLOB modules CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/plans/modules/*.cpp)
    list(APPEND sources ${modules})
  endif()
  add_library(${target} STATIC ${sources})
  if(ARG_WIDGETS)
    house_target(${target} widgets)
  else()
    house_target(${target} plain)
  endif()
  foreach(used ${ARG_USES})
    string(REPLACE "/" "_" used ${used})
    target_link_libraries(${target} PUBLIC ${used})
  endforeach()
  target_link_libraries(${target} PUBLIC ${ARG_ALSO})
endfunction()
