# keplow-fuzz feeds random and mutated inputs to the readers; see tests/fuzz/main.cpp.
file(GLOB_RECURSE FUZZ_SOURCES CONFIGURE_DEPENDS tests/fuzz/*.cpp)
add_executable(keplow-fuzz ${FUZZ_SOURCES})
target_link_libraries(keplow-fuzz PRIVATE keplow-parts)
target_compile_definitions(keplow-fuzz PRIVATE FUZZ_SAMPLES="${CMAKE_SOURCE_DIR}/tests/fuzz/samples")
