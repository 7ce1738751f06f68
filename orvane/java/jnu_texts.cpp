// Converts values to texts, and texts to values.

#include <span>
#include <string_view>
#include <vector>

#include "orvane/java/internal/conversions.h"
#include "orvane/java/internal/jnu_call.h"
#include "orvane/java/jnu.h"
#include "orvane/model/internal/encoding/value_text.h"

namespace orvane_api {

// --- The texts of values ---

namespace {

void AppendText(int value, TextBuffer& out) { AppendNumber(value, out); }
void AppendText(double value, TextBuffer& out) { AppendNumber(value, out); }
void AppendText(bool value, TextBuffer& out) { out += value ? 't' : 'f'; }

template <class Value>
int SetText(Value value, String& text) {
  TextBuffer written;
  AppendText(value, written);
  text = written.c_str();
  return 1;
}

/// Appends the texts that `write` makes of an array's values. An array without values empties the text.
template <class Value, class JavaArray, class Write>
int AppendTexts(JNIEnv* env, JavaArray array, String& text, Write write) {
  Array<Value> values;
  if (!OrFalse([&] { return FromJava(env, array, values); })) return 0;
  if (values.GetSize() == 0) {
    text.Empty();
    return 1;
  }
  TextBuffer written;
  for (int i = 0; i < values.GetSize(); ++i) write(values[i], i == 0, written);
  text += written.c_str();
  return 1;
}

}  // namespace

int JNU_GetUString(JNIEnv*, jboolean const& value, String& text) { return SetText(value == JNI_TRUE, text); }
int JNU_GetUString(JNIEnv*, jint const& value, String& text) { return SetText(value, text); }
int JNU_GetUString(JNIEnv*, jdouble const& value, String& text) { return SetText(value, text); }

int JNU_GetUString(JNIEnv* env, jbooleanArray const& values, String& text) {
  return AppendTexts<int>(env, values, text, [](int value, bool, TextBuffer& out) {
    AppendText(value != 0, out);
    out += ' ';
  });
}
int JNU_GetUString(JNIEnv* env, jintArray const& values, String& text) {
  return AppendTexts<int>(env, values, text, [](int value, bool, TextBuffer& out) {
    AppendText(value, out);
    out += ' ';
  });
}
int JNU_GetUString(JNIEnv* env, jdoubleArray const& values, String& text) {
  return AppendTexts<double>(env, values, text, [](double value, bool isFirst, TextBuffer& out) {
    if (!isFirst) out += ' ';
    AppendText(value, out);
  });
}
int JNU_GetUString(JNIEnv* env, jobjectArray const& values, String& text) {
  String written;
  bool isFirst = true;
  bool const isTaken = ForEach(env, values, [&](jobject each) {
    if (!each) return false;
    if (!isFirst) written += " ";
    isFirst = false;
    written += JNU_toString(env, each);
    return true;
  });
  if (!isTaken) return 0;
  isFirst ? text.Empty() : static_cast<void>(text += written);
  return 1;
}

// --- The words of a text ---

namespace {

/// The results of `read` for all words, which are separated by blanks.
template <class Value, class Read>
std::vector<Value> ReadWords(String const& text, Read read) {
  std::vector<Value> values;
  ForEachToken(text.View(), u" ", [&](std::u16string_view word) { values.push_back(read(word)); });
  return values;
}

template <class Number>
std::vector<Number> ReadNumbers(String const& text) {
  return ReadWords<Number>(text, [](std::u16string_view word) {
    Number number = 0;
    ParseNumbers(word, std::span(&number, 1));
    return number;
  });
}

}  // namespace

jintArray JNU_GetJIntArray(JNIEnv* env, String const& text) {
  return OrNull([&] { return ToJava(env, std::span<int const>(ReadNumbers<int>(text))); });
}
jdoubleArray JNU_GetJDoubleArray(JNIEnv* env, String const& text) {
  return OrNull([&] { return ToJava(env, std::span<double const>(ReadNumbers<double>(text))); });
}
int JNU_GetJIntArray(JNIEnv* env, String const& text, jintArray& array) {
  jintArray const made = JNU_GetJIntArray(env, text);
  if (made) array = made;
  return made != nullptr;
}
int JNU_GetJBooleanArray(JNIEnv* env, String const& text, jbooleanArray& array) {
  auto const values = ReadWords<int>(text, [](std::u16string_view word) { return word == u"t"; });
  jbooleanArray const made = JNU_GetJLogicalArray(env, values.data(), static_cast<int>(values.size()));
  if (made) array = made;
  return made != nullptr;
}

}  // namespace orvane_api
