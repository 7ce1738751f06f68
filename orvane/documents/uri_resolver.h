#pragma once

#include <memory>

#include "orvane/core/allocator.h"
#include "orvane/core/handle.h"
#include "orvane/core/result.h"
#include "orvane/documents/plugin.h"

namespace orvane_api {

class DocumentRegistry;
class Pointer;

/// The bit in the mode of `URIResolver::kOpen` that refuses pipes and devices. A load that opens one for a
/// reference could block, or consume input that is meant for the program.
inline constexpr unsigned kRegularFileMode = 0x200000;

/// Opens locations and remembers which documents were loaded from where, for as long as they live. An
/// application may derive from it to decide what is opened, and attach the instance to a configuration under
/// "uri_resolver/instance". Threads may load different documents with it at the same time, unless these refer
/// to a common document: that one would belong to both threads.
class ORVANE_EXPORT URIResolver : public Allocator {
 public:
  enum Operation : int {
    kMayResolve = 1,  // whether a reference may be followed, before its place is known
    kMayLoad = 2,     // whether a file may be opened that a document, a schema or a style sheet names
    // Opens `kPathKey` in the mode `kModeKey`, and puts the stream under `kStreamKey`. A stream for writing
    // must replace the old document only in `Close`: if a save fails, it is destroyed without that call.
    kOpen = 3,
  };
  /// The arguments of `kMayResolve` and `kMayLoad`, beside those that all plug-ins get. Owner and field are
  /// null if no element refers to the file.
  enum QuestionKey : int {
    kOwnerKey = 2,    // Object*
    kFieldKey = 3,    // char const*, its name
    kPointerKey = 4,  // Pointer*, where the reference leads
    kNotesKey = 5,    // int*, which the resolver may use as it likes
    kAnswerKey = 6,   // int*, which the resolver sets to 1 for yes
  };

  URIResolver();
  URIResolver(URIResolver const&) = delete;
  URIResolver& operator=(URIResolver const&) = delete;
  virtual ~URIResolver();

  virtual PluginDescriptor* GetPluginDescriptor() const;
  virtual void Process(PluginProcessData* data);

  virtual Result RegisterObject(Handle const& document, Pointer const& pointer);
  /// Replaces the array's elements with the documents of a place. Returns 0 when there are none.
  virtual int FindObjects(Pointer const& pointer, Array<Handle>& documents);
  virtual int FindPointer(Handle const& document, Pointer& pointer);
  virtual int ReplaceObject(Handle const& document, Handle const& replacement);
  Result DeregisterObject(Handle const& document);

  static PluginDescriptor* GetStaticPluginDescriptor();

 private:
  std::unique_ptr<DocumentRegistry> registry_;
};

/// Chooses the resolver for a load or save: the given one, else the one that this thread uses already, else a
/// new one. Without "multithreading", all loads and saves of the thread use it as long as the instance lives,
/// so that no document is read twice. A load that needs copies of its own needs a `URIResolver` of its own.
/// Destroy instances in the reverse order of their construction.
class ORVANE_EXPORT URIResolverRef {
 public:
  explicit URIResolverRef(URIResolver* given);
  URIResolverRef(URIResolverRef const&) = delete;
  URIResolverRef& operator=(URIResolverRef const&) = delete;
  ~URIResolverRef();

  URIResolver* Get() const { return resolver_; }
  URIResolver* operator->() const { return resolver_; }

  /// The resolver that this thread uses now, or null.
  static URIResolver* GetURIResolver();

 private:
  std::unique_ptr<URIResolver> own_;
  URIResolver* resolver_;
  URIResolver* outer_;
};

}  // namespace orvane_api
