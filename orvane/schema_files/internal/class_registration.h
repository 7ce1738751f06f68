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

/// Registers the classes of one schema. The registry may already have classes of the same names.
class ClassRegistration {
 public:
  enum class Mode {
    kProgram,   // the program itself loads the schema
    kDocument,  // it came with a document, and takes nothing away from the program's classes
    kTest,      // all classes must be there already, and be the same
  };

  /// `result` gets the warnings.
  ClassRegistration(Mode mode, Result& result);

  bool IsOfProgram() const { return mode_ == Mode::kProgram; }
  /// `type` is the definition of the class. Throws `Exception` 520 for a class that contradicts one of the
  /// library (with `kTest`, any registered one), and when a document describes too many fields.
  void Add(DescribedClass described, SchemaElement const& type);
  /// Allows classes to refer to one that a later schema brings.
  void Expect(String const& className) { expected_.insert(className); }
  /// Reports a type without a class: `Check` warns that documents can't hold its elements.
  void NoteMissingType(String const& type) { missing_.insert(type); }
  /// Warns of types without a class. Throws `Exception` 520 when a class refers to one that doesn't exist.
  void Check() const;
  /// The new and the changed classes. Each has an additional use, which the caller releases.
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
