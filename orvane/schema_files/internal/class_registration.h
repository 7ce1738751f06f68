#pragma once

#include <cstddef>
#include <memory>
#include <set>
#include <vector>

#include "orvane/core/result.h"
#include "orvane/model/internal/classes/class_descriptor_impl.h"
#include "orvane/schema_files/internal/schema_element.h"

namespace orvane_api {

struct ReleaseClass {
  void operator()(ClassDescriptorImpl* released) const;
};
/// A class that isn't registered yet.
using DescribedClass = std::unique_ptr<ClassDescriptorImpl, ReleaseClass>;

/// Brings the classes of one schema into the registry, where there may be others of their names.
class ClassRegistration {
 public:
  enum class Mode {
    kProgram,   // the program itself loads the schema
    kDocument,  // it came with a document, and takes nothing away from the program's classes
    kTest,      // all classes must be there already, and be the same
  };

  /// The result takes warnings.
  ClassRegistration(Mode mode, Result& result);

  bool IsOfProgram() const { return mode_ == Mode::kProgram; }
  /// `type` is what the class was made of. Throws `Exception` 520 for one that contradicts a class of the
  /// library, or in a test any other, and when a document describes too many fields.
  void Add(DescribedClass described, SchemaElement const& type);
  /// Lets the classes name one that comes with a later schema.
  void Expect(String const& className) { expected_.insert(className); }
  /// Tells of a type that has no class, so that documents can't hold its elements.
  void Miss(String const& type) { missing_.insert(type); }
  /// Warns of such types. Throws `Exception` 520 when the classes name others that don't exist.
  void Check() const;
  /// Those that are new or have changed. Each has one use more, for the caller.
  std::vector<ClassDescriptorImpl*> const& GetClasses() const { return classes_; }

 private:
  void CountFields(ClassDescriptorImpl* known, ClassDescriptorImpl& described);
  void Compare(ClassDescriptorImpl& known, ClassDescriptorImpl& described, bool isNewer,
               SchemaElement const& type);

  Mode const mode_;
  Result& result_;
  std::ptrdiff_t freeFields_;  // that the document may still describe
  std::vector<ClassDescriptorImpl*> classes_;
  std::set<String> expected_;
  std::set<String> missing_;
};

}  // namespace orvane_api
