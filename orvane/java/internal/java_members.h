/*
 * Turns the names of Java classes and members into C++ objects through which native code reaches
 * them. `JavaMember` gets its kind of lookup as a template argument, and the classes for methods
 * and constructors add calls that turn a Java exception into `JavaExceptionPending`. The constants
 * in `java` tie each member to its class. They are initialized at compile time, and the virtual
 * machine is first asked in `Get`, so a misspelled name or signature shows up when it is first
 * used and not in the build.
 */
#pragma once

#include <jni.h>

#include <atomic>
#include <type_traits>

/// Every Java class and member that the library uses. Each is looked up when it is first needed, and cached
/// until the virtual machine unloads the library.
namespace orvane_api {

/// Thrown when a Java exception is pending. It ends the native method, and Java gets its own exception.
struct JavaExceptionPending {};

// Must come between a call that can raise a Java exception and the next ordinary JNI call, since
// JNI allows just a few functions while an exception is pending.
inline void ThrowPending(JNIEnv* env) {
  if (env->ExceptionCheck()) throw JavaExceptionPending();
}

/// Must be called when the library is unloaded, since Java may unload the classes, too.
void ForgetJavaMembers();
/// A number that changes with each call of `ForgetJavaMembers`.
unsigned GetCurrentLoad();

class JavaClass {
 public:
  // Keeps the pointer and not a copy of the text, so `name` must last as long as the object, as a
  // literal does.
  constexpr explicit JavaClass(char const* name) : name_(name) {}
  JavaClass(JavaClass const&) = delete;

  /// Throws `Exception` 2 when there is no such class, and prints the virtual machine's message.
  jclass Get(JNIEnv* env);
  /// Null is an instance of no class.
  bool IsInstance(JNIEnv* env, jobject object) { return object && env->IsInstanceOf(object, Get(env)); }

 private:
  char const* name_;
  std::atomic<jobject> known_ =
      nullptr;  // a weak reference, which doesn't keep the class from being unloaded
  // Starts at 0 while the count of loads starts at 1, so the first `Get` does a lookup instead of
  // returning the null in `known_`.
  std::atomic<unsigned> load_ = 0;
};

/// The common base of methods and fields. `Id` is the virtual machine's type for their ids.
template <class Id, Id (*Find)(JNIEnv*, jclass, char const* name, char const* signature)>
class JavaMember {
 public:
  // The signature is a JNI descriptor, with the parameters in parentheses and the result after
  // them. `(JLjava/lang/String;)V` takes a long and a string and returns nothing. It must match
  // the Java declaration exactly, or the lookup fails.
  constexpr JavaMember(JavaClass& owner, char const* name, char const* signature)
      : owner_(owner), name_(name), signature_(signature) {}
  JavaMember(JavaMember const&) = delete;

  // Constructors and static methods need the class for the call itself, besides the id.
  JavaClass& GetOwner() const { return owner_; }
  /// Throws `Exception` 2 when the class has no such member.
  Id Get(JNIEnv* env);

 private:
  // A reference to the shared class object, so that members of one class use the same cached
  // class. The owner must live as long as the member.
  JavaClass& owner_;
  char const* name_;
  char const* signature_;
  std::atomic<Id> known_ = nullptr;
  std::atomic<unsigned> load_ = 0;
};

// Finds constructors as well, under the name `<init>`. As template arguments, this function and
// the next one keep instance and static methods apart, although both have ids of the type
// `jmethodID`.
inline jmethodID FindMethod(JNIEnv* env, jclass owner, char const* name, char const* signature) {
  return env->GetMethodID(owner, name, signature);
}
inline jmethodID FindStaticMethod(JNIEnv* env, jclass owner, char const* name, char const* signature) {
  return env->GetStaticMethodID(owner, name, signature);
}
// The two functions for fields differ in the same way: an id from one must not be used with the
// JNI functions for the other.
inline jfieldID FindField(JNIEnv* env, jclass owner, char const* name, char const* signature) {
  return env->GetFieldID(owner, name, signature);
}
inline jfieldID FindStaticField(JNIEnv* env, jclass owner, char const* name, char const* signature) {
  return env->GetStaticFieldID(owner, name, signature);
}

// Calls are virtual, as in Java: an id found in a base class runs the override of the object's own
// class.
class JavaMethod : public JavaMember<jmethodID, FindMethod> {
 public:
  using JavaMember::JavaMember;

  /// Throws `JavaExceptionPending` when the method does.
  template <class Answer = void, class... Arguments>
  Answer Call(JNIEnv* env, jobject object, Arguments... arguments) {
    jmethodID const id = Get(env);
    // The JNI function is chosen at compile time by `Answer`, which must fit the result in the
    // signature. For a method that ends in `()I`, `Call<jint>` leads to `CallIntMethod`.
    if constexpr (std::is_void_v<Answer>) {
      env->CallVoidMethod(object, id, arguments...);
      ThrowPending(env);
    } else {
      Answer answer;
      if constexpr (std::is_same_v<Answer, jboolean>) {
        answer = env->CallBooleanMethod(object, id, arguments...);
      } else if constexpr (std::is_same_v<Answer, jint>) {
        answer = env->CallIntMethod(object, id, arguments...);
      } else if constexpr (std::is_same_v<Answer, jlong>) {
        answer = env->CallLongMethod(object, id, arguments...);
      } else if constexpr (std::is_same_v<Answer, jdouble>) {
        answer = env->CallDoubleMethod(object, id, arguments...);
      } else {
        // Every type without a branch above is taken for a reference. A `jfloat` doesn't compile
        // here and would need its own branch. The cast isn't checked at run time, and the answer
        // is a new local reference or null.
        answer = static_cast<Answer>(env->CallObjectMethod(object, id, arguments...));
      }
      // Comes before the return because the answer means nothing when the method has thrown.
      ThrowPending(env);
      return answer;
    }
  }
};

class JavaConstructor : public JavaMember<jmethodID, FindMethod> {
 public:
  constexpr JavaConstructor(JavaClass& owner, char const* signature)
      : JavaMember(owner, "<init>", signature) {}

  /// Throws `JavaExceptionPending` when the constructor does.
  template <class... Arguments>
  jobject New(JNIEnv* env, Arguments... arguments) {
    // The arguments pass through C varargs, which don't convert them to the types in the
    // signature. A parameter `J` needs a `jlong`; a plain `int` in its place would be misread. The
    // same holds for the method calls in this file.
    jobject const made = env->NewObject(GetOwner().Get(env), Get(env), arguments...);
    ThrowPending(env);
    return made;
  }
};

// Offers calls for methods that return nothing or an object. A static method with a primitive
// result would need another call here.
class JavaStaticMethod : public JavaMember<jmethodID, FindStaticMethod> {
 public:
  using JavaMember::JavaMember;

  template <class... Arguments>
  void Call(JNIEnv* env, Arguments... arguments) {
    env->CallStaticVoidMethod(GetOwner().Get(env), Get(env), arguments...);
    ThrowPending(env);
  }
  template <class... Arguments>
  jobject CallObject(JNIEnv* env, Arguments... arguments) {
    // The answer is a local reference, which takes up a slot until it is deleted or the native
    // method returns.
    jobject const answer = env->CallStaticObjectMethod(GetOwner().Get(env), Get(env), arguments...);
    ThrowPending(env);
    return answer;
  }
};

using JavaField = JavaMember<jfieldID, FindField>;
using JavaStaticField = JavaMember<jfieldID, FindStaticField>;

namespace java {

inline constinit JavaClass booleanClass("java/lang/Boolean");
inline constinit JavaConstructor makeBoolean(booleanClass, "(Z)V");
inline constinit JavaMethod booleanValue(booleanClass, "booleanValue", "()Z");

inline constinit JavaClass doubleClass("java/lang/Double");
inline constinit JavaConstructor makeDouble(doubleClass, "(D)V");
// `TYPE` is the class object of the primitive `double`, which differs from the boxed class in
// `doubleClass`. The same goes for `intType` below.
inline constinit JavaStaticField doubleType(doubleClass, "TYPE", "Ljava/lang/Class;");
inline constinit JavaMethod doubleValue(doubleClass, "doubleValue", "()D");

inline constinit JavaClass integerClass("java/lang/Integer");
inline constinit JavaConstructor makeInteger(integerClass, "(I)V");
inline constinit JavaStaticField intType(integerClass, "TYPE", "Ljava/lang/Class;");
inline constinit JavaMethod intValue(integerClass, "intValue", "()I");

// Members found here work with objects of every Java class, since all of them inherit from this
// one.
inline constinit JavaClass objectClass("java/lang/Object");
inline constinit JavaMethod toString(objectClass, "toString", "()Ljava/lang/String;");
inline constinit JavaMethod hashCode(objectClass, "hashCode", "()I");

// The base of Java's weak, soft and phantom references, not to be confused with `referenceClass`
// below. `getReferent` gives null once the referent has been cleared.
inline constinit JavaClass referentClass("java/lang/ref/Reference");
inline constinit JavaMethod getReferent(referentClass, "get", "()Ljava/lang/Object;");

inline constinit JavaClass classClass("java/lang/Class");
// The answer is a set of bits as in `java.lang.reflect.Modifier`, so single flags must be masked
// out.
inline constinit JavaMethod getModifiers(classClass, "getModifiers", "()I");

inline constinit JavaClass systemClass("java/lang/System");
// This is a request: the virtual machine may collect later or not at all, so no code may rely on
// its effect.
inline constinit JavaStaticMethod collectGarbage(systemClass, "gc", "()V");

inline constinit JavaClass stringClass("java/lang/String");
// Array classes are looked up by their descriptors: `[Z` for booleans, and `[L`, the name and a
// semicolon for objects. Plain classes have neither the `L` nor the semicolon.
inline constinit JavaClass booleansClass("[Z");
inline constinit JavaClass intsClass("[I");
inline constinit JavaClass doublesClass("[D");

inline constinit JavaClass illegalArgument("java/lang/IllegalArgumentException");
inline constinit JavaConstructor makeIllegalArgument(illegalArgument, "(Ljava/lang/String;)V");
inline constinit JavaClass noSuchField("java/lang/NoSuchFieldException");
inline constinit JavaConstructor makeNoSuchField(noSuchField, "(Ljava/lang/String;)V");
inline constinit JavaClass indexOutOfBounds("java/lang/IndexOutOfBoundsException");
inline constinit JavaConstructor makeIndexOutOfBounds(indexOutOfBounds, "(Ljava/lang/String;)V");
inline constinit JavaClass sdkException("orvane/sdk/orvane/ORVANEException");
inline constinit JavaConstructor makeSdkException(sdkException, "(Ljava/lang/String;)V");

inline constinit JavaClass peerClass("orvane/sdk/orvane/ObjectBase");
// Accesses the field directly, without running Java code. `HeldObjects::ReleasePeer` compares it
// with the released address to tell a peer that still has its handle from one that was reset.
inline constinit JavaField peerHandle(peerClass, "_handle", "J");
inline constinit JavaMethod getPeerHandle(peerClass, "getHandle", "()J");
inline constinit JavaMethod resetPeer(peerClass, "reset", "()V");

inline constinit JavaClass handleClass("orvane/sdk/orvane/Handle");
// A handle is made either from a peer or from a number with a format. The second constructor needs
// a real `jlong` as its first argument.
inline constinit JavaConstructor makeObjectHandle(handleClass, "(Lorvane/sdk/orvane/ObjectBase;)V");
inline constinit JavaConstructor makeDataHandle(handleClass, "(JLjava/lang/String;)V");
inline constinit JavaMethod getObject(handleClass, "getObject", "()Lorvane/sdk/orvane/ObjectBase;");
inline constinit JavaMethod getFormat(handleClass, "getFormat", "()Ljava/lang/String;");
inline constinit JavaMethod getData(handleClass, "getData", "()J");

inline constinit JavaClass referenceClass("orvane/sdk/orvane/Reference");
inline constinit JavaClass referencesClass("[Lorvane/sdk/orvane/Reference;");
inline constinit JavaConstructor makeReference(referenceClass,
                                               "(Ljava/lang/String;[Lorvane/sdk/orvane/Handle;)V");
inline constinit JavaMethod getString(referenceClass, "getString", "()Ljava/lang/String;");
inline constinit JavaMethod getHandles(referenceClass, "getHandles", "()[Lorvane/sdk/orvane/Handle;");

inline constinit JavaClass resultClass("orvane/sdk/orvane/Result");
// Makes a result without arguments; errors are added to it one by one with `addError`.
inline constinit JavaConstructor makeResult(resultClass, "()V");
inline constinit JavaMethod getError(resultClass, "getError", "(I)Lorvane/sdk/orvane/Result$Error;");
inline constinit JavaMethod addError(resultClass, "addError", "(Lorvane/sdk/orvane/Result$Error;)V");
inline constinit JavaMethod getNumberOfErrors(resultClass, "getNumberOfErrors", "()I");

// The dollar sign separates a nested class from its outer class in the names that the virtual
// machine uses.
inline constinit JavaClass errorClass("orvane/sdk/orvane/Result$Error");
inline constinit JavaConstructor makeError(errorClass,
                                           "(Ljava/lang/String;Lorvane/sdk/orvane/Result$ErrorSeverity;)V");
inline constinit JavaMethod getMessage(errorClass, "getMessage", "()Ljava/lang/String;");
inline constinit JavaMethod getSeverity(errorClass, "getSeverity",
                                        "()Lorvane/sdk/orvane/Result$ErrorSeverity;");

// The constants of an enum are static fields whose type is the enum itself. In the array below,
// `severities[2]` is `WARNING`, and an index must lie between 0 and 6.
inline constinit JavaClass severityClass("orvane/sdk/orvane/Result$ErrorSeverity");
/// In the order of `ErrorSeverity`.
inline constinit JavaStaticField severities[] = {
    {severityClass, "UNSET", "Lorvane/sdk/orvane/Result$ErrorSeverity;"},
    {severityClass, "MESSAGE", "Lorvane/sdk/orvane/Result$ErrorSeverity;"},
    {severityClass, "WARNING", "Lorvane/sdk/orvane/Result$ErrorSeverity;"},
    {severityClass, "ERROR", "Lorvane/sdk/orvane/Result$ErrorSeverity;"},
    {severityClass, "SEVERE", "Lorvane/sdk/orvane/Result$ErrorSeverity;"},
    {severityClass, "FATAL", "Lorvane/sdk/orvane/Result$ErrorSeverity;"},
    {severityClass, "MULTIPLE", "Lorvane/sdk/orvane/Result$ErrorSeverity;"},
};

inline constinit JavaClass fieldInfoClass("orvane/sdk/orvane/FieldInfo");
// Takes an int, a string and another int. Swapped ints would go unnoticed, since both have the
// same type.
inline constinit JavaConstructor makeFieldInfo(fieldInfoClass, "(ILjava/lang/String;I)V");
inline constinit JavaClass fieldTypeClass("orvane/sdk/orvane/eFieldType");
// Returns an object, so it goes through `CallObject` and not `Call`.
inline constinit JavaStaticMethod getFieldType(fieldTypeClass, "fromString",
                                               "(Ljava/lang/String;)Lorvane/sdk/orvane/eFieldType;");

inline constinit JavaClass classDescriptorClass("orvane/sdk/orvane/ClassDescriptor");
inline constinit JavaConstructor makeClassDescriptor(classDescriptorClass, "(I)V");

inline constinit JavaClass sessionClass("orvane/sdk/orvane/ORVANESession");
inline constinit JavaStaticMethod setOption(sessionClass, "setOption",
                                            "(Ljava/lang/String;Ljava/lang/String;)V");
// The Java method is named `delete`, which is a keyword in C++ and can't name the constant.
inline constinit JavaStaticMethod deleteObject(sessionClass, "delete", "(Lorvane/sdk/orvane/ObjectBase;)V");

}  // namespace java
}  // namespace orvane_api
