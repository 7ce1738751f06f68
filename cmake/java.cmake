# orvane.jar, which holds the Java side, and the natives behind it. From their declarations in Java come headers by
# which the C++ compiler checks them.
find_package(Java 11 REQUIRED COMPONENTS Development)
find_package(JNI REQUIRED COMPONENTS JVM)
include(UseJava)

# Editors show the names of parameters.
set(CMAKE_JAVA_COMPILE_FLAGS -encoding UTF-8 --release 11 -Xlint:all -g -parameters)
file(GLOB java_classes CONFIGURE_DEPENDS orvane/java/sdk/*.java)
add_jar(orvane_jar SOURCES ${java_classes} OUTPUT_NAME orvane GENERATE_NATIVE_HEADERS native_headers)
install_jar(orvane_jar DESTINATION ${CMAKE_INSTALL_DATADIR}/java)

file(GLOB java_sources CONFIGURE_DEPENDS orvane/java/*.cpp orvane/java/internal/*.cpp)
list(FILTER java_sources EXCLUDE REGEX "_test\\.cpp$")
add_library(java_objects OBJECT ${java_sources})
# The library needs no virtual machine: one that loads it brings what it calls.
target_include_directories(java_objects PUBLIC ${JNI_INCLUDE_DIRS})
target_link_libraries(java_objects PUBLIC schema_objects PRIVATE native_headers)

target_sources(orvane PRIVATE $<TARGET_OBJECTS:java_objects>)
add_dependencies(orvane orvane_jar)
