#pragma once

#include <initializer_list>
#include <memory>
#include <utility>

#include "orvane/core/array.h"
#include "orvane/core/containers.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/model/class_descriptor.h"
#include "orvane/model/internal/encoding/stored_text.h"
#include "orvane/model/object.h"
#include "orvane/model/traverse_context.h"

namespace orvane_api {

/// The target of a reference.
struct Target {
  Object* object = nullptr;  // also null for a target in data of another format
  bool isFound = false;
};
using Targets = VectorOf<Target>;
bool Contains(Targets const& targets, Object const* object);

/// Whether `object` isn't null and has exactly this class or, for `IsKindOf`, a class derived from it.
bool Is(Object const* object, std::u16string_view className);
bool IsKindOf(Object const* object, std::u16string_view className);
/// Null when the object's class has no such attribute.
FieldDescriptor* FindAttribute(Object const* object, std::u16string_view name);

/// Reads the targets of an attribute's references, in order. `ReadTargets` takes only known ones,
/// `ResolveTargets` searches for the others. An attribute without a value gives a warning and no targets.
Result ReadTargets(Object* object, char16_t const* attribute, Targets& targets);
Result ResolveTargets(Object* object, char16_t const* attribute, Targets& targets);

/// Appends to a list, or replaces a single reference.
Result AddReference(Object* object, char16_t const* attribute, Object* target);
/// Throws `Exception` with the code and the message of a result that has an error.
void ThrowIfFailed(Result const& result);
/// `ResolveTargets` without warnings. Throws `Exception` when it fails.
Targets ResolveOrThrow(Object* object, char16_t const* attribute);

/// Whether an attribute has exactly this text.
class TextIs {
 public:
  TextIs(char16_t const* attribute, String const& text);
  TextIs(TextIs const&) = delete;
  TextIs& operator=(TextIs const&) = delete;
  ~TextIs() { text_.Release(); }

  bool operator()(Object const* object) const;

 private:
  std::u16string_view attribute_;
  StoredText text_;
};

/// Calls `use` for a document, for all objects below it, and likewise for the documents that it refers to,
/// until `use` returns false.
template <class Use>
void Search(Object* document, Use use) {
  class Walk : public TraverseContext {
   public:
    explicit Walk(Use& use) : use_(use) {}
    orvaneTraverseResult Visit(Object* object) override {
      return use_(object) ? orvaneTraverseContinue : orvaneTraverseStop;
    }

   private:
    Use& use_;
  };
  Walk walk(use);
  document->Traverse(&walk);
}

/// Objects in the order in which they were found, each once.
class FoundObjects {
 public:
  void Add(Object* object) {
    if (known_.insert(object).second) found_.Add(object);
  }
  void MoveTo(Array<Object*>& output) { output = std::move(found_); }

 private:
  Array<Object*> found_;
  HashSetOf<Object const*> known_;
};

/// Runs a product-structure function as a list of steps. The first step that fails ends the call. The caller
/// gets the result of the last step, which has replaced those of the steps before.
class Steps {
 public:
  template <class Body>
  static Result Run(Body body) {
    Steps steps;
    try {
      body(steps);
    } catch (End const&) {
    }
    return std::move(steps.result_);
  }
  Steps(Steps const&) = delete;
  Steps& operator=(Steps const&) = delete;

  struct Argument {
    char const* name;
    bool isRight;
  };
  /// Reports all wrong arguments, and ends the call if there are any.
  void CheckArguments(std::initializer_list<Argument> arguments);

  void Check(Result result) {
    result_ = std::move(result);
    if (result_.HasError()) throw End();
  }
  /// Drops the warnings of the steps so far.
  void DropWarnings() { result_ = Result(); }
  [[noreturn]] void Fail(String const& message, int code = kFailure);
  void Require(bool condition, char const* message) {
    if (!condition) Fail(message);
  }

  // --- Reading ---

  /// The first target of a reference or of a list.
  Target Resolve(Object* object, char16_t const* attribute);
  Target Read(Object* object, char16_t const* attribute);
  Targets ResolveAll(Object* object, char16_t const* attribute);
  /// The view that an instance or an occurrence places by its "partRef", or else by its "instancedRef"; null
  /// for none.
  Object* ResolvePlaced(Object* usage);

  /// The object's elements of exactly that class: the children, or all below it, in the order of the
  /// document. A warning tells when there are none.
  VectorOf<Object*> SelectChildren(Object* object, String const& className);
  VectorOf<Object*> SelectBelow(Object* object, String const& className);

  String GetText(Object const* object, char16_t const* attribute);
  Object* GetDocument(Object* object);

  // --- Making ---

  ClassDescriptor& FindClass(String const& name);
  /// Makes an object. The message of a failure consists of `article`, `name` and `suffix`.
  std::unique_ptr<Object> Make(ClassDescriptor const& objectClass, String const& name,
                               char const* suffix = "", char const* article = "a");
  /// The same by class name. The message doesn't tell whether the class is missing.
  std::unique_ptr<Object> Make(String const& className, char const* article = "a");
  void Attach(Object* child, Object* owner) { Check(owner->AddElement(child)); }
  /// Returns the child, which `owner` owns from now on.
  Object* Attach(std::unique_ptr<Object> child, Object* owner);
  void AddReference(Object* object, char16_t const* attribute, Object* target);
  void SetText(Object* object, char16_t const* attribute, String const& text);

 private:
  struct End {};

  Steps() = default;

  Result result_;
};

/// A new object for the output of a call. Unless the call gets as far as `Keep`, the object is deleted and
/// the caller gets null.
class Output {
 public:
  Output(Object*& output, std::unique_ptr<Object> made) : output_(output) { output_ = made.release(); }
  Output(Output const&) = delete;
  Output& operator=(Output const&) = delete;
  ~Output() {
    if (!isInPlace_) delete std::exchange(output_, nullptr);
  }

  void Keep() { isInPlace_ = true; }

 private:
  Object*& output_;
  bool isInPlace_ = false;
};

}  // namespace orvane_api
