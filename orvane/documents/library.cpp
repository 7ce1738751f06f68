#include "orvane/documents/library.h"

#include <dlfcn.h>

#include <algorithm>
#include <span>
#include <string>

#include "orvane/core/parser_platform.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/documents/internal/serialisation_options.h"
#include "orvane/documents/load.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/model/internal/idle/idle_stores.h"

namespace orvane_api {
namespace {

constexpr int kMostClasses = 7978;

int isMultithreading = 0;

bool RegisterHandlers(AllocatorBase* allocator, DeAllocatorBase* deallocator) {
  if (!allocator && !deallocator) return true;
  if (!allocator || !deallocator || Allocator::GetAllocator() || Allocator::GetDeAllocator()) return false;
  Allocator::RegisterHandlers(allocator, deallocator);
  return true;
}

bool RegisterClassesAndPlugins() {
  try {
    PluginRegistry::SetUpLocks();
    return ClassRegistry::Get().GetCount() <= kMostClasses;
  } catch (...) {
    return false;
  }
}

/// Whether there is an option like "multithreading=true". Case matters in its name, but not in its value.
bool IsSwitchedOn(std::span<char* const> options, char const* name) {
  return std::ranges::any_of(options, [&](String const& option) {
    return option.StartsWith(name) && option.LowerCase().EndsWith("true");
  });
}

void BuildConfiguration(std::span<char* const> options, Configuration& configuration) {
  for (char const* option : options) {
    Array<String> parts;
    String(option).Split("=", parts);
    if (parts.GetSize() == 2) configuration.Set(parts[0], parts[1]);
  }
}

/// Opens a dynamic library, which then registers its classes and plug-ins itself. A name without a folder may
/// lack the "lib" and the ".so" of the file's name.
bool LoadDynamicLibrary(std::string const& name) {
  if (dlopen(name.c_str(), RTLD_NOW)) return true;
  bool isBare = name.find('/') == std::string::npos;
  return isBare && dlopen(("lib" + name + ".so").c_str(), RTLD_NOW);
}

/// Loading a schema registers its classes. The handles that its adapter returns aren't needed.
bool LoadLibraryOrSchema(char const* name) {
  if (!String(name).LowerCase().EndsWith(".xsd")) return LoadDynamicLibrary(name);
  Array<Handle> ignored;
  return Load(name, ignored, nullptr).Ok();
}

}  // namespace

int Multithreading() { return isMultithreading; }

int Initialise(int libraryCount, char** libraries, int optionCount, char** options, AllocatorBase* allocator,
               DeAllocatorBase* deallocator) {
  if (!RegisterHandlers(allocator, deallocator)) return kHandlersRefused;
  if (!orvane_parser::InitialisePlatform()) return kParserFailed;
  if (!RegisterClassesAndPlugins()) return kRegistrationFailed;

  std::span<char* const> optionTexts(options, options ? std::max(optionCount, 0) : 0);
  isMultithreading = IsSwitchedOn(optionTexts, "multithreading");
  Configuration configuration;
  BuildConfiguration(optionTexts, configuration);
  ApplySerialisationOptions(configuration);

  // If one of the following steps fails, the others are done all the same.
  bool isComplete = true;
  if (GetOption(&configuration, "adapters/ORVANE/initial_schema_support").LowerCase() == "enhanced") {
    isComplete &= LoadDynamicLibrary("orvaneExtensions");
  }
  for (char const* name : std::span(libraries, libraries ? std::max(libraryCount, 0) : 0)) {
    isComplete &= LoadLibraryOrSchema(name);
  }
  isComplete &= PluginRegistry::InitialiseAdapters(configuration);
  return isComplete ? kLibraryReady : kLibraryOrSchemaFailed;
}

int Initialise(int libraryCount, char** libraries, AllocatorBase* allocator, DeAllocatorBase* deallocator) {
  return Initialise(libraryCount, libraries, 0, nullptr, allocator, deallocator);
}

int Terminate() {
  IdleStores::Terminate();
  try {
    PluginRegistry::TerminateAdapters();
  } catch (...) {
    return kLibraryOrSchemaFailed;
  }
  try {
    ClassRegistry::Get().Terminate();
  } catch (...) {
    return kRegistrationFailed;
  }
  return orvane_parser::TerminatePlatform() ? kLibraryReady : kParserFailed;
}

}  // namespace orvane_api

void StringDataInit(int, int) {}
void StringDataFini() {}
