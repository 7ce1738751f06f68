#pragma once

#include <memory>
#include <set>
#include <vector>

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

  explicit ClassRegistration(Mode mode) : mode_(mode) {}

  /// `type` is what the class was made of. Throws `Exception` 520 for one that contradicts a class of the
  /// library, or in a test any other.
  void Add(DescribedClass described, SchemaElement const& type);
  /// Lets the classes name one that comes with a later schema.
  void Expect(String const& className) { expected_.insert(className); }
  /// Throws `Exception` 520 when the classes name others that don't exist.
  void Check() const;
  /// Those that are new or have changed. Each has one use more, for the caller.
  std::vector<ClassDescriptorImpl*> const& GetClasses() const { return classes_; }

 private:
  Mode const mode_;
  std::vector<ClassDescriptorImpl*> classes_;
  std::set<String> expected_;
};

}  // namespace orvane_api
