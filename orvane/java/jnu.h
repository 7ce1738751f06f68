#pragma once

#include <jni.h>

#include "orvane/core/array.h"
#include "orvane/core/export.h"
#include "orvane/core/handle.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/field_info.h"
#include "orvane/model/object.h"

/// For native code of Java programs: converts values from Java, and values and objects to Java.
///
/// The calling thread must be attached to the Java virtual machine. A function that takes a value from Java
/// returns 0 on failure, and leaves its output argument as it is. One that gives a value to Java returns a
/// new local reference, or null on failure. Then a Java exception is pending if Java raised one.
namespace orvane_api {

// --- The virtual machine ---

ORVANE_EXPORT void JNU_setJVM(void* virtualMachine);
/// Whether the calling thread is attached to the Java virtual machine.
ORVANE_EXPORT int JNU_IsJavaActive();
/// Has no effect: peers are reset by the thread that destroys their object.
ORVANE_EXPORT void JNU_setGCInterface(JNIEnv* env);
/// Whether documents made from now on are deleted when Java doesn't use them any more.
ORVANE_EXPORT int JNU_IsObjectGC();
ORVANE_EXPORT void JNU_SetObjectGC(int isOn);

/// Owns a local reference. Must be destroyed on the thread that made the reference.
class ORVANE_EXPORT JNU_Ptr {
 public:
  JNU_Ptr(jobject object = nullptr) : object_(object) {}
  JNU_Ptr(JNU_Ptr const&) = delete;
  JNU_Ptr& operator=(JNU_Ptr const&) = delete;
  virtual ~JNU_Ptr();

  JNU_Ptr& operator=(jobject object) {
    Attach(object);
    return *this;
  }
  void Attach(jobject object);
  jobject Detach();

  int IsNull() const { return !object_; }
  jobject& GetObject() { return object_; }
  operator jobject() const { return object_; }
  operator jclass() const { return static_cast<jclass>(object_); }
  operator jstring() const { return static_cast<jstring>(object_); }

  /// Returns the text of the object's own `toString`. Throws `Exception` 2 when there is no text.
  String toString() const;

 private:
  jobject object_;
};

// --- Exceptions ---

class ORVANE_EXPORT JNU_Exception {
 public:
  enum JNU_ExceptionType { IllegalArgument = 0, NoSuchField = 1, SdkException = 2, IndexOutOfBounds = 4 };

  /// Each replaces a pending exception. Nothing is raised when Java lacks the class of the exception.
  static void Throw(JNIEnv* env, JNU_ExceptionType const& type);
  static void Throw(JNIEnv* env, JNU_ExceptionType const& type, char const* message);
  static void Throw(JNIEnv* env, JNU_ExceptionType type, Result const& result);
};

// --- Objects and their peers ---

/// Makes a peer: a Java object that stands for this one. The tree lives as long as Java has peers of it.
ORVANE_EXPORT jobject JNU_MakeORVANEObject(JNIEnv* env, Object* object);
/// The Java class for the peers of a class: its own, or that of the nearest base that has one. If none has
/// one, it is `GenericObject` with `isGeneric`, else `ObjectBase`.
ORVANE_EXPORT jclass JNU_GetORVANEClass(JNIEnv* env, ClassDescriptor* objectClass, int isGeneric);
ORVANE_EXPORT jobjectArray JNU_ObjectArray(JNIEnv* env, ClassDescriptor* objectClass,
                                           Array<Object*> const& objects, int unused, int isGeneric);
/// The address of the peer's object, 0 once that is deleted. Throws `Exception` 2 on failure.
ORVANE_EXPORT jlong JNU_GetHandle(JNIEnv* env, jobject peer);
/// Makes a peer forget its object. Throws `Exception` 2 on failure.
ORVANE_EXPORT void JNU_ResetObject(JNIEnv* env, jobject peer);
/// The number of peers that an object has.
ORVANE_EXPORT int JNU_GetRefCount(JNIEnv* env, jobject peer);
ORVANE_EXPORT int JNU_GetRefCount(Object* object);
/// The number of peers in the whole tree of a root; 0 for other objects.
ORVANE_EXPORT int JNU_GetRootRefCount(JNIEnv* env, jobject peer);
ORVANE_EXPORT int JNU_GetRootRefCount(Object* object);

/// Which Java packages have classes for the elements of a namespace, in the order in which they are searched.
class ORVANE_EXPORT PackageManager {
 public:
  /// Returns 0 for a package that was added before: it keeps its namespace.
  static int AddPackage(String const& package, String const& uri);
  /// Moves packages whose names end in other digits to the end of the search order.
  static void SetVersion(String const& version);
  /// Appends the names of all packages.
  static void GetPackages(Array<String>& packages);
};

// --- Classes and texts ---

/// A name without "/" means a class of the library's own Java package.
ORVANE_EXPORT jclass JNU_GetClass(JNIEnv* env, char const* name);
/// Null counts as a text, too.
ORVANE_EXPORT int JNU_IsString(JNIEnv* env, jobject object);

/// These five call a method of a Java object. `JNU_toString` throws `Exception` 2 when that fails.
ORVANE_EXPORT int JNU_CallObjectMethod(JNIEnv* env, jobject object, String const& name,
                                       String const& signature, jobject& result);
ORVANE_EXPORT int JNU_CallStringMethod(JNIEnv* env, jobject object, String const& name, String& result);
ORVANE_EXPORT String JNU_toString(JNIEnv* env, jobject object);
ORVANE_EXPORT int JNU_GetHashCode(JNIEnv* env, jobject object);
ORVANE_EXPORT jobject JNU_GetObjectFromReference(JNIEnv* env, jobject reference);

// --- Values from Java ---

/// Null is the empty text.
ORVANE_EXPORT int JNU_GetString(JNIEnv* env, jstring text, String& value);
ORVANE_EXPORT int JNU_GetUString(JNIEnv* env, jstring text, String& value);
/// Each takes only objects of its own class: an `Integer`, a `Double`, a `Boolean`.
ORVANE_EXPORT int JNU_GetInt(JNIEnv* env, jobject number, int& value);
ORVANE_EXPORT int JNU_GetDouble(JNIEnv* env, jobject number, double& value);
ORVANE_EXPORT int JNU_GetLogical(JNIEnv* env, jobject logical, int& value);
/// These three append to `values`. Null is an array without elements.
ORVANE_EXPORT int JNU_GetIntArray(JNIEnv* env, jintArray array, Array<int>& values);
ORVANE_EXPORT int JNU_GetDoubleArray(JNIEnv* env, jdoubleArray array, Array<double>& values);
ORVANE_EXPORT int JNU_GetLogicalArray(JNIEnv* env, jbooleanArray array, Array<int>& values);
/// Replaces the contents of `values`, unless `array` has no texts. None of them may be null.
ORVANE_EXPORT int JNU_GetStringArray(JNIEnv* env, jobjectArray array, Array<String>& values);

/// Converts a value to text: "t" or "f" for a logical one. Several values are separated by blanks. Logical
/// values and integers also have a blank after the last one.
ORVANE_EXPORT int JNU_GetUString(JNIEnv* env, jboolean const& value, String& text);
ORVANE_EXPORT int JNU_GetUString(JNIEnv* env, jint const& value, String& text);
ORVANE_EXPORT int JNU_GetUString(JNIEnv* env, jdouble const& value, String& text);
ORVANE_EXPORT int JNU_GetUString(JNIEnv* env, jbooleanArray const& values, String& text);
ORVANE_EXPORT int JNU_GetUString(JNIEnv* env, jintArray const& values, String& text);
ORVANE_EXPORT int JNU_GetUString(JNIEnv* env, jdoubleArray const& values, String& text);
ORVANE_EXPORT int JNU_GetUString(JNIEnv* env, jobjectArray const& values, String& text);

// --- Values to Java ---

ORVANE_EXPORT jstring JNU_GetJString(JNIEnv* env, String const& value);
ORVANE_EXPORT jobject JNU_GetJInt(JNIEnv* env, int value);
ORVANE_EXPORT jobject JNU_GetJDouble(JNIEnv* env, double value);
ORVANE_EXPORT jobject JNU_GetJLogical(JNIEnv* env, int value);
ORVANE_EXPORT jintArray JNU_GetJIntArray(JNIEnv* env, int const* values, int count);
ORVANE_EXPORT jdoubleArray JNU_GetJDoubleArray(JNIEnv* env, double const* values, int count);
ORVANE_EXPORT jbooleanArray JNU_GetJLogicalArray(JNIEnv* env, int const* values, int count);
ORVANE_EXPORT jobjectArray JNU_GetJStringArray(JNIEnv* env, Array<String> const& values);
ORVANE_EXPORT jobjectArray JNU_ObjectArray(JNIEnv* env, Array<String> const& values);
/// Return arrays of `count` nulls.
ORVANE_EXPORT jobjectArray JNU_ObjectArray(JNIEnv* env, jclass elementClass, int count);
ORVANE_EXPORT jobjectArray JNU_ObjectArray(JNIEnv* env, char const* className, int count);

/// Convert words that are separated by blanks. A word that isn't a number becomes 0, and only "t" is true.
ORVANE_EXPORT jintArray JNU_GetJIntArray(JNIEnv* env, String const& text);
ORVANE_EXPORT jdoubleArray JNU_GetJDoubleArray(JNIEnv* env, String const& text);
ORVANE_EXPORT int JNU_GetJIntArray(JNIEnv* env, String const& text, jintArray& array);
ORVANE_EXPORT int JNU_GetJBooleanArray(JNIEnv* env, String const& text, jbooleanArray& array);

// --- Structured values ---

class ORVANE_EXPORT JNU_Handle {
 public:
  static int getHandle(JNIEnv* env, jobject handle, Handle& value);
  static jobject getHandle(JNIEnv* env, Handle const& value);
  /// Appends the handles. Throws `Exception` 2 when one is null or can't be converted.
  static int getHandles(JNIEnv* env, jobjectArray handles, Array<Handle>& values);
  static jobjectArray getHandles(JNIEnv* env, Array<Handle> const& values);
  /// Gets the peer that a handle holds. Returns 0 if it holds none.
  static int getObject(JNIEnv* env, jobject handle, jobject& peer);
};

class ORVANE_EXPORT JNU_Result {
 public:
  /// Errors from Java all have code 2. Throws `Exception` 2 for one without message or severity.
  static Result getResult(JNIEnv* env, jobject result);
  static jobject getResult(JNIEnv* env, Result const& value);
  /// Adds errors to a Java result. Throws `Exception` 2 for an error of unknown severity.
  static int updateResult(JNIEnv* env, jobject result, Result const& value);
};

class ORVANE_EXPORT JNU_FieldInfo {
 public:
  static jobject getFieldInfo(JNIEnv* env, FieldInfo const& field, short classValue);
  static jobjectArray getFieldInfo(JNIEnv* env, Array<FieldInfo> const& fields, short classValue);
  /// Null for a kind that has no name.
  static jobject getFieldType(JNIEnv* env, int kind);
  /// The Java class of the field's values; null when the field names none.
  static jclass getFieldClass(JNIEnv* env, FieldInfo const& field);
};

/// Returns null for null. Throws `Exception` 2 on failure.
ORVANE_EXPORT jobject JNU_GetJClassDescriptor(JNIEnv* env, ClassDescriptor* objectClass);

/// Calls the methods of the Java class `ORVANESession`. An exception that they raise is printed.
class ORVANE_EXPORT JNU_Session {
 public:
  static int setOption(JNIEnv* env, String const& name, String const& value);
  static int deleteObject(JNIEnv* env, jobject peer);
};

}  // namespace orvane_api
