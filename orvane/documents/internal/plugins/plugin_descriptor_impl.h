#pragma once

#include <atomic>
#include <memory>
#include <mutex>

#include "orvane/core/allocator.h"
#include "orvane/documents/plugin.h"

namespace orvane_api {

class Adapter;

/// The registry's data about a plug-in.
class PluginDescriptorImpl : public Allocator {
 public:
  /// Null for a plug-in whose calls may run at the same time. The plug-in is asked once, on the first call.
  std::recursive_mutex* GetMutex(PluginDescriptor const& descriptor);

  int type = 0;
  String name;
  PluginDescriptor* base = nullptr;
  void* (*make)() = nullptr;
  void (*properties)(PluginDescriptor*, Configuration*) = nullptr;
  /// The adapter that was sent INITALISE, until it is sent TERMINATE.
  std::atomic<Adapter*> initialised = nullptr;

 private:
  std::once_flag threadingIsKnown_;
  std::unique_ptr<std::recursive_mutex> mutex_;
};

}  // namespace orvane_api
