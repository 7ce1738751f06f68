# One test program for each subsystem, of the tests that stand beside its sources.
find_package(GTest REQUIRED)

foreach(subsystem core model xpath documents schema_files schema60 structure validation delta)
  file(GLOB_RECURSE tests CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/orvane/${subsystem}/*_test.cpp)
  if(tests)
    add_executable(${subsystem}_test ${tests})
    target_link_libraries(${subsystem}_test PRIVATE orvane_objects GTest::gmock_main)
    add_test(NAME ${subsystem} COMMAND ${subsystem}_test)
    if(NOT subsystem STREQUAL core)
      target_sources(${subsystem}_test PRIVATE ${PROJECT_SOURCE_DIR}/orvane/model/testing/every_object_leaves.cpp)
    endif()
    if(NOT subsystem MATCHES "^(core|model)$")
      target_link_libraries(${subsystem}_test PRIVATE schema_objects)
      target_compile_definitions(${subsystem}_test PRIVATE ORVANE_VERSION_TEXT="${PROJECT_VERSION}.001")
    endif()
  endif()
endforeach()

if(ORVANE_SANITIZE)
  # In these tests, each object leaves memory after each access, so the largest trees would take minutes.
  set(large_trees *AnyDepth*:*AnyNumberOfTimes:*DoesNotGrow*:*FarAway*:*DeepExpressions*)
  foreach(subsystem model xpath documents schema60 structure validation delta)
    add_test(NAME ${subsystem}_while_objects_leave COMMAND ${subsystem}_test --gtest_filter=-${large_trees})
    set_tests_properties(${subsystem}_while_objects_leave PROPERTIES
      ENVIRONMENT "ORVANE_OBJECTS_LEAVE=1;SEEDS=50;ASAN_OPTIONS=malloc_context_size=0")
  endforeach()
endif()
target_link_libraries(schema60_test PRIVATE schema_compiler_parts)
find_package(LibXml2 REQUIRED)  # to compare with
target_link_libraries(xpath_test PRIVATE LibXml2::LibXml2)

# A program of its own, since it replaces the allocator of the whole process.
add_executable(out_of_memory_test ${PROJECT_SOURCE_DIR}/orvane/out_of_memory_test.cpp)
target_link_libraries(out_of_memory_test PRIVATE orvane_objects schema_objects GTest::gtest_main)
add_test(NAME out_of_memory COMMAND out_of_memory_test)
if(IS_DIRECTORY /dev/shm)  # it saves some thousand times, and would wait for the disk each time
  set_tests_properties(out_of_memory PROPERTIES ENVIRONMENT TMPDIR=/dev/shm)
endif()

# Checks that other tools can use the format's schema files, too.
add_test(NAME format_files COMMAND sh -c
  "for schema in schemas/*.xsd; do xmllint --nonet --noout --schema $schema '${PROJECT_SOURCE_DIR}/examples/bench_vice.xml' || exit 1; done"
  WORKING_DIRECTORY ${generated_dir})
