# orvane.jar with the Java classes, and the native functions behind them. Headers are generated from the declarations in
# Java, so that the C++ compiler checks the functions.
find_package(Java 11 REQUIRED COMPONENTS Development)
find_package(JNI REQUIRED COMPONENTS JVM)
include(UseJava)

# With -parameters, editors show the names of parameters.
set(CMAKE_JAVA_COMPILE_FLAGS -encoding UTF-8 --release 11 -Xlint:all -g -parameters)
file(GLOB java_classes CONFIGURE_DEPENDS orvane/java/sdk/*.java)
add_jar(orvane_jar SOURCES ${java_classes} OUTPUT_NAME orvane GENERATE_NATIVE_HEADERS native_headers)
install_jar(orvane_jar DESTINATION ${CMAKE_INSTALL_DATADIR}/java)

file(GLOB java_sources CONFIGURE_DEPENDS orvane/java/*.cpp orvane/java/internal/*.cpp)
list(FILTER java_sources EXCLUDE REGEX "_test\\.cpp$")
add_library(java_objects OBJECT ${java_sources})
# The library isn't linked to a Java virtual machine: the one that loads it has the functions that it calls.
target_include_directories(java_objects PUBLIC ${JNI_INCLUDE_DIRS})
target_link_libraries(java_objects PUBLIC schema_objects PRIVATE native_headers)

target_sources(orvane PRIVATE $<TARGET_OBJECTS:java_objects>)
add_dependencies(orvane orvane_jar)
