#pragma once

#include <memory>

#include "orvane/core/allocator.h"
#include "orvane/core/string.h"
#include "orvane/documents/plugin.h"

namespace orvane_api {

struct AdapterRecord;
class Pointer;

/// What an adapter is asked to do. The documents are those under `kDocumentsKey`; errors go to `kResultKey`.
enum AdapterOperation : int {
  /// Appends the documents that it reads, for a caller's `Load`.
  ORVANE_OP_ADAPTER_IMPORT = 1,
  /// Writes the document, for a caller's `Save`. If a program has set a reference to an object of another
  /// document, its text is only "#id5". `FindPointer` of a `URIResolverRef` tells that document's file, if
  /// there has been one since the load.
  ORVANE_OP_ADAPTER_EXPORT = 2,
  /// Opens a stream for the adapter above, which deletes it. What that adapter has written replaces the old
  /// file only when it calls `Close`.
  ORVANE_OP_ADAPTER_GET = 3,
  /// Like IMPORT, for a reference, and for a caller's locator that names the format.
  ORVANE_OP_ADAPTER_LOAD = 4,
  /// Like EXPORT, for a reference.
  ORVANE_OP_ADAPTER_SAVE = 5,
  /// With a locator, finds the elements that it names in the documents. Without one, it gets elements, and
  /// finds their documents. Needed only where the data isn't made of objects.
  ORVANE_OP_ADAPTER_LOCATE = 6,
  /// Deletes the documents.
  ORVANE_OP_ADAPTER_DESTROY = 7,
  ORVANE_OP_ADAPTER_RESET = 8,
  ORVANE_OP_ADAPTER_CLONE = 9,
  ORVANE_OP_ADAPTER_INITALISE = 10,
  ORVANE_OP_ADAPTER_TERMINATE = 11,
};

/// The bit of a GET's mode that asks for handles of documents instead of a stream.
constexpr unsigned ORVANE_ADAPTER_GET_MODE_HANDLE = 0x20000;

/// The keys under which an adapter's operation finds its arguments.
enum AdapterKey : int {
  kResultKey = 0,         // Result*
  kConfigurationKey = 1,  // Configuration*
  kModeKey = 5,           // unsigned*, of the stream that a GET asks for
  kStreamKey = 7,         // Stream**, what the GET found
  kPathKey = 9,           // String*, the path that a resolver is to open
  kDocumentsKey = 10,     // Array<Handle>*
  kTargetsKey = 11,       // Array<Handle>*, what a LOCATE found
  kLocatorKey = 12,       // String*
  kCloneKey = 16,         // Adapter**
  kLocatorTextKey = -1,   // char16_t const*, takes precedence over kLocatorKey
  kResolverKey = -2,      // URIResolver*
};

/// Converts between bytes and documents, as part of a chain. The lowest adapter knows the folder or its URL.
/// Each one above it reads and writes one format by way of the adapter below. A derived adapter serves the
/// operations that it knows and passes the others to this class, which serves GET and reports error 6 for the
/// rest.
class ORVANE_EXPORT Adapter : public Allocator {
 public:
  Adapter();
  Adapter(Adapter const&) = delete;
  Adapter& operator=(Adapter const&) = delete;
  /// Deletes the adapters below, too, unless they have another owner.
  virtual ~Adapter();

  virtual PluginDescriptor* GetPluginDescriptor() const;
  virtual void Process(PluginProcessData* data);

  /// The base of all adapters' descriptors, for `PluginDescriptor::SetBase`.
  static PluginDescriptor* GetStaticPluginDescriptor();

  /// Empty for the lowest adapter of a chain.
  String const& GetFormat() const;
  /// The name by which the adapter below finds this adapter's document. For the lowest adapter of a chain, a
  /// folder or its URL.
  String const& GetContext() const;
  void SetContext(String const& context);
  Adapter* GetPrevious() const;
  void SetPrevious(Adapter* below);
  Adapter* GetNext() const;
  void SetNext(Adapter* above);

  /// The locator from which the same chain can be built again.
  void ConstructPointer(Pointer& pointer) const;

 private:
  friend struct AdapterRecord;

  String GetPath(String const& name) const;
  void OpenStream(PluginProcessData const& data);

  std::unique_ptr<AdapterRecord> record_;
};

}  // namespace orvane_api
