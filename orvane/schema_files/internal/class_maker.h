#pragma once

#include <unordered_set>

#include "orvane/model/internal/classes/class_descriptor_impl.h"
#include "orvane/schema_files/internal/class_names.h"
#include "orvane/schema_files/internal/class_registration.h"
#include "orvane/schema_files/internal/element_uses.h"
#include "orvane/schema_files/internal/simple_types.h"

namespace orvane_api {

/// Makes classes of the types in a schema file. The definitions that they use may stand in other files.
class ClassMaker {
 public:
  ClassMaker(SchemaDocument const& document, SchemaDefinitions const& definitions,
             ClassRegistration& classes);

  /// The number of classes that `Run` will make and that aren't registered yet.
  int CountNewClasses() const;
  /// Throws `Exception` for the first type that the library can't make a class of.
  void Run();

 private:
  void MakeValueClass(SchemaElement const& simpleType);
  void MakeClass(SchemaElement const& type);
  void MakeClassOfElement(SchemaElement const& element);
  /// A class with its names, but without fields.
  DescribedClass Describe(String const& className) const;
  void SetBase(ClassDescriptorImpl& made, SchemaElement const& type);
  /// If the element may replace another one, its class may replace that one's class, too.
  void SetEquivalence(ClassDescriptorImpl& made, SchemaElement const& element);
  /// The type that `type` extends, or whose content it restricts; null for none and for a simple type.
  SchemaElement const* FindBase(SchemaElement const& type) const;
  /// Whether a definition is in a file that imports this one, so that its class is registered later.
  bool IsRegisteredLater(SchemaElement const& definition) const {
    return users_.contains(&definition.GetRoot());
  }
  /// The class name by which another class refers to a type, or to an element that has its own class.
  XmlQualifiedName ReferToClass(SchemaElement const& definition);
  /// The same for an element of a type: takes the one that has the class.
  XmlQualifiedName ReferToClass(SchemaElement const& element, SchemaElement const& type);

  void AddContent(ClassDescriptorImpl& made, SchemaElement const& type);
  void AddElements(ClassDescriptorImpl& made, SchemaElement const& type);
  /// `occurrences` comes from the type's annotation: how often its elements occur.
  void AddElement(ClassDescriptorImpl& made, SchemaElement const& element, bool isList,
                  String const& occurrences);
  void UseNamespace(SchemaElement const& declaration, String const& reference);
  /// Whether an element holds nothing but a value.
  bool HoldsValue(SchemaElement const& declaration) const;
  /// The type of such an element; null for others.
  SimpleType const* FindValueType(SchemaElement const& declaration);
  String GetElementClass(SchemaElement const& declaration, bool isReference);

  SchemaDocument const& document_;
  SchemaDefinitions const& definitions_;
  ClassNames const names_;
  ClassRegistration& classes_;
  SimpleTypes types_;
  ElementCollector elements_;
  std::unordered_set<SchemaElement const*> const users_;  // the roots of files that import this one
};

}  // namespace orvane_api
