#pragma once

#include "orvane/core/array.h"
#include "orvane/core/handle.h"
#include "orvane/core/result.h"
#include "orvane/core/selection.h"
#include "orvane/core/string.h"

namespace orvane_api {

class Configuration;
class ExternalRep;
class FieldDescriptor;
class LinkNode;
class Object;

/// What objects need from the documents above them. The documents fill it in when the library is loaded;
/// until then references don't resolve, options have their defaults, and saving answers that it isn't
/// implemented.
struct DocumentServices {
  void (*resolve)(ExternalRep& value, Object* owner, FieldDescriptor* field, Configuration* options,
                  int loadFlag, Result& result) = nullptr;
  /// Gives documents back that a reference held.
  void (*release)(String const& format, Array<Handle>& handles) = nullptr;
  Result (*save)(Object* object, String const& uri, Configuration* options) = nullptr;
  Result (*getXML)(Object* object, String& text, Configuration* options) = nullptr;
  Result (*select)(Object* object, String const& path, Selection& selection) = nullptr;
  /// The value of an option, from the given options or the active ones; false when neither has it.
  bool (*getOption)(Configuration* options, char const* path, String& value) = nullptr;
  /// Sets it in the same ones.
  void (*setOption)(Configuration* options, char const* path, char const* value) = nullptr;
  /// Whether empty attributes count as set.
  bool (*keepsEmptyAttributes)() = nullptr;
  /// A node of the kind `kPlugin` calls the first at the end of its construction, and the second, with the
  /// descriptor that it was given by `SetObject`, when it goes. Nodes from before the documents were ready
  /// are found in the list.
  void (*addPlugin)(LinkNode& node) = nullptr;
  void (*removePlugin)(void* descriptor) = nullptr;
  /// Takes back an object's extension `kPluginInstances` when the object goes. Whoever sets one fills this in
  /// before.
  void (*destroyPluginInstances)(void* instances) = nullptr;
};

/// What the Java binding does with the objects that Java programs hold.
struct JavaServices {
  /// Whether a document that is made now goes with the last object of it that a Java program holds.
  bool (*collectsDocuments)() = [] { return false; };
  /// The object, and with it all below it, belongs to another tree from now on.
  void (*changeRoot)(Object* object, Object* formerRoot) = [](Object*, Object*) {};
  /// An object goes that has or had Java peers, or is the root of some that have.
  void (*reset)(Object* object) = [](Object*) {};
  /// Frees the memory of such an object once no Java program can name it by its address any more.
  void (*takeBlock)(void* block) = Allocator::deallocate;
};

inline DocumentServices& GetDocumentServices() {
  static constinit DocumentServices services;
  return services;
}

/// Whether the active configuration counts empty attributes as set.
inline bool KeepsEmptyAttributes() {
  auto const keeps = GetDocumentServices().keepsEmptyAttributes;
  return keeps && keeps();
}

inline JavaServices& GetJavaServices() {
  static constinit JavaServices services;
  return services;
}

}  // namespace orvane_api
