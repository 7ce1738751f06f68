/*
 * Converts a Java string to the library's own string type and back again.
 */
#include "orvane/java/jnu.h"
#include "orvane_benchmark_JavaBenchmark.h"

jstring Java_orvane_benchmark_JavaBenchmark_convert(JNIEnv* env, jclass, jstring name) {
  orvane_api::String text;
  orvane_api::JNU_GetUString(env, name, text);
  return orvane_api::JNU_GetJString(env, text);
}
