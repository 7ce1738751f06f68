#pragma once

#include <memory>

#include "orvane/core/allocator.h"
#include "orvane/core/handle.h"
#include "orvane/core/result.h"
#include "orvane/documents/plugin.h"

namespace orvane_api {

class DocumentRegistry;
class Pointer;

/// The bit in the mode of `URIResolver::kOpen` that refuses pipes and devices: a document that refers to one
/// would wait for it, or take what is meant for the program.
inline constexpr unsigned kRegularFileMode = 0x200000;

/// Opens locations and remembers which documents were loaded from where, for as long as they live. An
/// application may derive from it to decide what is opened, and attach the instance to a configuration under
/// "uri_resolver/instance". It may serve several threads at the same time that load different documents: one
/// that two of them refer to would belong to both.
class ORVANE_EXPORT URIResolver : public Allocator {
 public:
  enum Operation : int {
    kMayResolve = 1,  // whether a reference may be followed
    kMayLoad = 2,     // the same, once its place is known; also for what schemas and style sheets name
    kOpen = 3,        // the path under `kPathKey`, in the mode under `kModeKey`, as a stream for `kStreamKey`
  };
  /// The arguments of the first two, beside those that all plug-ins have. There is no owner and no field
  /// where it isn't an element that refers to the file.
  enum QuestionKey : int {
    kOwnerKey = 2,    // Object*
    kFieldKey = 3,    // char const*, its name
    kPointerKey = 4,  // Pointer*, where the reference leads
    kNotesKey = 5,    // int*, the resolver's own
    kAnswerKey = 6,   // int*, takes 1 for yes
  };

  URIResolver();
  URIResolver(URIResolver const&) = delete;
  URIResolver& operator=(URIResolver const&) = delete;
  virtual ~URIResolver();

  virtual PluginDescriptor* GetPluginDescriptor() const;
  virtual void Process(PluginProcessData* data);

  virtual Result RegisterObject(Handle const& document, Pointer const& pointer);
  /// Replaces what the array holds by the documents of a place; answers 0 when there are none.
  virtual int FindObjects(Pointer const& pointer, Array<Handle>& documents);
  virtual int FindPointer(Handle const& document, Pointer& pointer);
  virtual int ReplaceObject(Handle const& document, Handle const& replacement);
  Result DeregisterObject(Handle const& document);

  static PluginDescriptor* GetStaticPluginDescriptor();

 private:
  std::unique_ptr<DocumentRegistry> registry_;
};

/// Chooses the resolver for a load or save: the given one, else the one that serves this thread already, else
/// a new one. Without "multithreading" it serves whatever else the same thread loads and saves as long as the
/// instance lives, so that no document is read twice: for copies of its own, a load needs a `URIResolver` of
/// its own. Instances end in the reverse order of their making.
class ORVANE_EXPORT URIResolverRef {
 public:
  explicit URIResolverRef(URIResolver* given);
  URIResolverRef(URIResolverRef const&) = delete;
  URIResolverRef& operator=(URIResolverRef const&) = delete;
  ~URIResolverRef();

  URIResolver* Get() const { return resolver_; }
  URIResolver* operator->() const { return resolver_; }

  /// The one that serves this thread now, or null.
  static URIResolver* GetURIResolver();

 private:
  std::unique_ptr<URIResolver> own_;
  URIResolver* resolver_;
  URIResolver* outer_;
};

}  // namespace orvane_api
