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

/// Functions of the documents layer, which lies above the objects. It sets them when the library is loaded.
/// Until then references don't resolve, options have their defaults, and a save fails as not implemented.
struct DocumentServices {
  void (*resolve)(ExternalRep& value, Object* owner, FieldDescriptor* field, Configuration* options,
                  int loadFlag, Result& result) = nullptr;
  /// Releases the documents whose handles a reference held.
  void (*release)(String const& format, Array<Handle>& handles) = nullptr;
  Result (*save)(Object* object, String const& uri, Configuration* options) = nullptr;
  Result (*getXML)(Object* object, String& text, Configuration* options) = nullptr;
  Result (*select)(Object* object, String const& path, Selection& selection) = nullptr;
  /// Reads an option from `options`, or from the active ones if null. Returns false when it isn't set.
  bool (*getOption)(Configuration* options, char const* path, String& value) = nullptr;
  /// Sets an option in the same configuration.
  void (*setOption)(Configuration* options, char const* path, char const* value) = nullptr;
  /// Whether empty attributes count as set.
  bool (*keepsEmptyAttributes)() = nullptr;
  /// The constructor of a node of the kind `kPlugin` calls `addPlugin`. Its destructor calls `removePlugin`
  /// with the descriptor from `SetObject`. Nodes made before `addPlugin` was set are found in the list of
  /// nodes.
  void (*addPlugin)(LinkNode& node) = nullptr;
  void (*removePlugin)(void* descriptor) = nullptr;
  /// Deletes the extension `kPluginInstances` of an object that is destroyed. Must be set before any object
  /// gets that extension.
  void (*destroyPluginInstances)(void* instances) = nullptr;
};

/// Functions of the Java binding for the objects that Java programs hold.
struct JavaServices {
  /// Whether a new document is deleted once Java programs have released all objects of it.
  bool (*collectsDocuments)() = [] { return false; };
  /// Called when an object, with all below it, has become part of another tree.
  void (*onRootChange)(Object* object, Object* formerRoot) = [](Object*, Object*) {};
  /// Called when an object is destroyed that has or had Java peers, or is the root of objects that have some.
  void (*onDestroy)(Object* object) = [](Object*) {};
  /// Frees the memory of such an object once no Java program can still use its address.
  void (*freeBlock)(void* block) = Allocator::deallocate;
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
