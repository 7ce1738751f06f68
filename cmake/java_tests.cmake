# The Java classes are tested by a Java program, which has native code of its own.
file(GLOB_RECURSE java_tests CONFIGURE_DEPENDS orvane/java/tests/*.java)
add_jar(java_tests_jar SOURCES ${java_tests} INCLUDE_JARS orvane_jar OUTPUT_NAME java_tests
        GENERATE_NATIVE_HEADERS test_headers)
add_library(jnu_test SHARED orvane/java/tests/jnu_test.cpp)
target_include_directories(jnu_test PRIVATE ${JNI_INCLUDE_DIRS})
target_link_libraries(jnu_test PRIVATE orvane test_headers)

get_target_property(jar orvane_jar JAR_FILE)
get_target_property(tests_jar java_tests_jar JAR_FILE)
set(run_java ${Java_JAVA_EXECUTABLE} -Xcheck:jni -Xmx256m -cp ${jar}:${tests_jar}
  -Djava.library.path=${PROJECT_BINARY_DIR} -Dvice=${PROJECT_SOURCE_DIR}/examples/bench_vice.xml)
add_test(NAME java COMMAND ${run_java} orvane.sdk.tests.Tests)
add_test(NAME java_reload COMMAND ${run_java} orvane.sdk.tests.ReloadTest ${jar})
set_tests_properties(java java_reload PROPERTIES
  FAIL_REGULAR_EXPRESSION "WARNING in native;FATAL ERROR in native")
if(ORVANE_SANITIZE)
  # Java itself isn't built with the sanitizer. It handles some segmentation faults itself, and never frees all memory.
  execute_process(COMMAND ${CMAKE_CXX_COMPILER} -print-file-name=libclang_rt.asan-${CMAKE_SYSTEM_PROCESSOR}.so
                  OUTPUT_VARIABLE sanitizer OUTPUT_STRIP_TRAILING_WHITESPACE)
  set_property(TEST java java_reload PROPERTY ENVIRONMENT
    LD_PRELOAD=${sanitizer} ASAN_OPTIONS=detect_leaks=0:handle_segv=0)
endif()
