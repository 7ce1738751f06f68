# The classes of the vocabulary come from the schema files: a compiler of our own, built first, writes a header and
# a few sources for each of them into the build folder.
file(GLOB compiler_sources CONFIGURE_DEPENDS orvane/schema60/compiler/*.cpp)
list(FILTER compiler_sources EXCLUDE REGEX "_test\\.cpp$|/main\\.cpp$")
add_library(schema_compiler_parts STATIC ${compiler_sources})
target_include_directories(schema_compiler_parts PUBLIC ${PROJECT_SOURCE_DIR})
add_executable(schema_compiler orvane/schema60/compiler/main.cpp)
target_link_libraries(schema_compiler PRIVATE schema_compiler_parts)

set(generated_dir ${PROJECT_BINARY_DIR}/generated)
file(GLOB schemas CONFIGURE_DEPENDS orvane/schema60/*.schema)
set(modules)
set(generated_files ${generated_dir}/orvane/schema60/carried_files.cpp)
foreach(schema ${schemas})
  # Large modules are split, so that all processors share in compiling them.
  file(SIZE ${schema} size)
  math(EXPR parts "1 + ${size} / 20000")
  list(APPEND modules ${schema}:${parts})
  cmake_path(GET schema STEM name)
  list(APPEND generated_files ${generated_dir}/orvane/schema60/${name}.h)
  foreach(part RANGE 1 ${parts})
    list(APPEND generated_files ${generated_dir}/orvane/schema60/${name}_${part}.cpp)
  endforeach()
endforeach()
add_custom_command(
  OUTPUT ${generated_files}
  COMMAND schema_compiler ${generated_dir} ${modules}
  DEPENDS schema_compiler ${schemas}
  COMMENT "Writing the classes of the vocabulary"
  VERBATIM)

# The generated classes, and the subsystems that include their headers.
file(GLOB_RECURSE schema_sources CONFIGURE_DEPENDS
  orvane/schema60/*.cpp orvane/structure/*.cpp orvane/validation/*.cpp orvane/delta/*.cpp)
list(FILTER schema_sources EXCLUDE REGEX "_test\\.cpp$|/compiler/")
add_library(schema_objects OBJECT ${schema_sources} ${generated_files})
target_include_directories(schema_objects PUBLIC $<BUILD_INTERFACE:${generated_dir}>)
target_link_libraries(schema_objects PUBLIC orvane_objects)

target_sources(orvane PRIVATE $<TARGET_OBJECTS:schema_objects>)
target_include_directories(orvane PUBLIC $<BUILD_INTERFACE:${generated_dir}>)
install(DIRECTORY ${generated_dir}/orvane TYPE INCLUDE FILES_MATCHING PATTERN "*.h")
install(DIRECTORY ${generated_dir}/schemas/ DESTINATION ${CMAKE_INSTALL_DATADIR}/orvane/schemas)
