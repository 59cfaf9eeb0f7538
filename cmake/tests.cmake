# One test program; CTest runs it in shards so that all cores work.
enable_testing()

find_package(GTest QUIET)
if(NOT GTest_FOUND OR CMAKE_CROSSCOMPILING)
  # The cross compiler has no GoogleTest of its own; Debian ships the sources.
  add_subdirectory(/usr/src/googletest ${CMAKE_BINARY_DIR}/googletest EXCLUDE_FROM_ALL)
  if(NOT TARGET GTest::gtest_main)
    add_library(GTest::gtest_main ALIAS gtest_main)
  endif()
endif()

# Tools that measure are programs of their own.
list(FILTER TEST_SOURCES EXCLUDE REGEX "/tests/bench/")
add_executable(keplow-bench
  tests/bench/bench.cpp tests/pixel_core/sample_scene.cpp tests/render/sample_world.cpp
  tests/stack_engine/sample_stack.cpp tests/voxel_engine/sample_voxels.cpp)
target_link_libraries(keplow-bench PRIVATE keplow-parts)
add_executable(render-bench tests/bench/render_bench.cpp)
target_link_libraries(render-bench PRIVATE keplow-parts)
add_executable(frames tests/bench/frames.cpp)
target_link_libraries(frames PRIVATE keplow-parts)

# The audio bridge is a program of its own; its tests call it in a process that they start.
add_executable(keplow-tests ${TEST_SOURCES} audio-bridge/bridge.cpp)
target_link_libraries(keplow-tests PRIVATE authors keplow-parts GTest::gtest_main)
# The authors' documents are compared with what the console does.
watch_readers(keplow-tests)
# tests/ui/drawn_texts.cpp stands between all screens and the font.
target_link_options(keplow-tests PRIVATE
  LINKER:--wrap=_ZN4font9draw_textER5LayerIjEiiSt17basic_string_viewIcSt11char_traitsIcEEjSt8optionalIjEi)
set_property(SOURCE tests/docs/cart_reference_test.cpp tests/docs/scripts_test.cpp APPEND PROPERTY COMPILE_DEFINITIONS
             KEPLOW_DOCS="${CMAKE_SOURCE_DIR}/docs")
# An emulated test program cannot start another one, nor itself again.
target_compile_definitions(keplow-tests PRIVATE KEPLOW_EMULATED=$<BOOL:${CMAKE_CROSSCOMPILING}>)

set(SHARDS 8)
math(EXPR LAST_SHARD "${SHARDS} - 1")
foreach(SHARD RANGE ${LAST_SHARD})
  add_test(NAME tests-${SHARD} COMMAND keplow-tests --gtest_brief=1)
  set_tests_properties(tests-${SHARD} PROPERTIES
    ENVIRONMENT "GTEST_TOTAL_SHARDS=${SHARDS};GTEST_SHARD_INDEX=${SHARD}" TIMEOUT 900)
endforeach()
