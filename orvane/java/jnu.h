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

/// For native code of Java programs: takes values from Java, and hands values and objects to it.
///
/// All of it needs a thread that runs Java. A function that takes a value from Java answers 0 when it can't,
/// and leaves the argument for the value alone; one that gives a value to Java answers a new local reference,
/// or null when it fails. In both cases a Java exception is pending if the virtual machine raised one.
namespace orvane_api {

// --- The virtual machine ---

ORVANE_EXPORT void JNU_setJVM(void* virtualMachine);
/// Whether the calling thread runs Java.
ORVANE_EXPORT int JNU_IsJavaActive();
/// Has no effect: peers are reset by the thread that destroys their object.
ORVANE_EXPORT void JNU_setGCInterface(JNIEnv* env);
/// Whether documents made from now on go once Java has let go of them.
ORVANE_EXPORT int JNU_IsObjectGC();
ORVANE_EXPORT void JNU_SetObjectGC(int isOn);

/// Owns a local reference. It ends on the thread that made the reference.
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

  /// What the object's own `toString` answers. Throws `Exception` 2 when there is no text.
  String toString() const;

 private:
  jobject object_;
};

// --- Exceptions ---

class ORVANE_EXPORT JNU_Exception {
 public:
  enum JNU_ExceptionType { IllegalArgument = 0, NoSuchField = 1, SdkException = 2, IndexOutOfBounds = 4 };

  /// Each takes the place of an exception that is pending. Nothing is raised when Java lacks the class.
  static void Throw(JNIEnv* env, JNU_ExceptionType const& type);
  static void Throw(JNIEnv* env, JNU_ExceptionType const& type, char const* message);
  static void Throw(JNIEnv* env, JNU_ExceptionType type, Result const& result);
};

// --- Objects and their peers ---

/// A new Java object that stands for this one. The tree stays as long as Java has such peers.
ORVANE_EXPORT jobject JNU_MakeORVANEObject(JNIEnv* env, Object* object);
/// The Java class that stands for a class: its own, or that of the nearest base that has one. The last are
/// `ObjectBase` and, with `isGeneric`, `GenericObject`.
ORVANE_EXPORT jclass JNU_GetORVANEClass(JNIEnv* env, ClassDescriptor* objectClass, int isGeneric);
ORVANE_EXPORT jobjectArray JNU_ObjectArray(JNIEnv* env, ClassDescriptor* objectClass,
                                           Array<Object*> const& objects, int unused, int isGeneric);
/// The address of the peer's object, 0 once that is gone. Throws `Exception` 2 when the peer can't tell.
ORVANE_EXPORT jlong JNU_GetHandle(JNIEnv* env, jobject peer);
/// Has a peer forget its object. Throws `Exception` 2 when that fails.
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
  /// Answers 0 for a package that is there already: it keeps its namespace.
  static int AddPackage(String const& package, String const& uri);
  /// Has packages whose names end in digits other than these searched behind the others.
  static void SetVersion(String const& version);
  /// Appends them all.
  static void GetPackages(Array<String>& packages);
};

// --- Classes and texts ---

/// A name without "/" means a class of the library's own Java package.
ORVANE_EXPORT jclass JNU_GetClass(JNIEnv* env, char const* name);
/// Null counts as one, too.
ORVANE_EXPORT int JNU_IsString(JNIEnv* env, jobject object);

/// These five answer, or set, a text by Java's own methods. `JNU_toString` throws `Exception` 2 when it
/// can't.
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
/// Each takes an object of its own class alone: an `Integer`, a `Double`, a `Boolean`.
ORVANE_EXPORT int JNU_GetInt(JNIEnv* env, jobject number, int& value);
ORVANE_EXPORT int JNU_GetDouble(JNIEnv* env, jobject number, double& value);
ORVANE_EXPORT int JNU_GetLogical(JNIEnv* env, jobject logical, int& value);
/// These three append. Null is an array without elements.
ORVANE_EXPORT int JNU_GetIntArray(JNIEnv* env, jintArray array, Array<int>& values);
ORVANE_EXPORT int JNU_GetDoubleArray(JNIEnv* env, jdoubleArray array, Array<double>& values);
ORVANE_EXPORT int JNU_GetLogicalArray(JNIEnv* env, jbooleanArray array, Array<int>& values);
/// Replaces what the array holds, unless there are no texts. None may be null.
ORVANE_EXPORT int JNU_GetStringArray(JNIEnv* env, jobjectArray array, Array<String>& values);

/// The text of a value: "t" or "f" for a logical one. Those of several stand behind one another, with blanks
/// between them; logical values and integers have one behind the last, too.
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
/// Arrays of so many nulls.
ORVANE_EXPORT jobjectArray JNU_ObjectArray(JNIEnv* env, jclass elementClass, int count);
ORVANE_EXPORT jobjectArray JNU_ObjectArray(JNIEnv* env, char const* className, int count);

/// The words of a text, between blanks. What isn't a number is 0, and only "t" is true.
ORVANE_EXPORT jintArray JNU_GetJIntArray(JNIEnv* env, String const& text);
ORVANE_EXPORT jdoubleArray JNU_GetJDoubleArray(JNIEnv* env, String const& text);
ORVANE_EXPORT int JNU_GetJIntArray(JNIEnv* env, String const& text, jintArray& array);
ORVANE_EXPORT int JNU_GetJBooleanArray(JNIEnv* env, String const& text, jbooleanArray& array);

// --- Structured values ---

class ORVANE_EXPORT JNU_Handle {
 public:
  static int getHandle(JNIEnv* env, jobject handle, Handle& value);
  static jobject getHandle(JNIEnv* env, Handle const& value);
  /// Appends. Throws `Exception` 2 when one of them is null or can't be taken.
  static int getHandles(JNIEnv* env, jobjectArray handles, Array<Handle>& values);
  static jobjectArray getHandles(JNIEnv* env, Array<Handle> const& values);
  /// The peer that a handle holds; 0 for one without.
  static int getObject(JNIEnv* env, jobject handle, jobject& peer);
};

class ORVANE_EXPORT JNU_Result {
 public:
  /// All errors that come from Java have code 2. Throws `Exception` 2 for one without message or severity.
  static Result getResult(JNIEnv* env, jobject result);
  static jobject getResult(JNIEnv* env, Result const& value);
  /// Adds the errors to a result that Java has. Throws `Exception` 2 for one whose severity means nothing.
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

/// Throws `Exception` 2 when it can't be made; null for null.
ORVANE_EXPORT jobject JNU_GetJClassDescriptor(JNIEnv* env, ClassDescriptor* objectClass);

/// Calls the methods of the Java class `ORVANESession`. An exception that they raise is printed.
class ORVANE_EXPORT JNU_Session {
 public:
  static int setOption(JNIEnv* env, String const& name, String const& value);
  static int deleteObject(JNIEnv* env, jobject peer);
};

}  // namespace orvane_api
