/*
 * Turns schema documents into registered classes and hands these to the caller as handles. Process
 * sends loads and imports to Load, which gets each schema from a SchemaLoader, runs a ClassMaker
 * over every part of it and gathers the classes in one ClassRegistration before it checks and
 * returns them. A returned handle carries one use of its class, which the destroy operation gives
 * back to the registry. Exceptions during a load end as messages in the result.
 */
#include "orvane/schema_files/internal/schema_adapter.h"

#include <string>

#include "orvane/core/array.h"
#include "orvane/core/exception.h"
#include "orvane/core/handle.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/result.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/internal/plugins/adapter_operation.h"
#include "orvane/documents/internal/plugins/adapter_record.h"
#include "orvane/documents/internal/plugins/stream_adapter.h"
#include "orvane/model/internal/classes/class_registry.h"
#include "orvane/schema_files/internal/carried_file.h"
#include "orvane/schema_files/internal/class_maker.h"
#include "orvane/schema_files/internal/class_registration.h"
#include "orvane/schema_files/internal/schema_loader.h"

namespace orvane_adapter {

using namespace orvane_api;

namespace {

SchemaAdapter::Registration const registration;

/// The schemas that the caller passes instead of a location: as streams, or as trees of objects that were
/// loaded from them.
std::vector<std::unique_ptr<SchemaElement>> TakeSchemas(Array<Handle> const* handles, Result& result) {
  std::vector<std::unique_ptr<SchemaElement>> schemas;
  for (int i = 0; handles && i < handles->GetSize(); ++i) {
    Handle const& handle = (*handles)[i];
    // The format tells what the handle's untyped data points to, so the cast to a stream holds
    // only behind this test.
    if (handle.GetFormat() == kStreamFormat) {
      schemas.push_back(ReadSchemaFile(*static_cast<Stream*>(handle.GetData()), result));
    } else {
      // A handle without an object becomes a null entry, which the check below refuses.
      schemas.push_back(handle.GetObject() ? ReadSchemaObject(handle.GetObject()) : nullptr);
    }
    // One bad entry refuses the whole list before the loader has seen any of it.
    if (!schemas.back()) throw RefuseSchema("Invalid root <schema> element");
  }
  return schemas;
}

ClassRegistration::Mode GetMode(Adapter const& adapter, Configuration const* options) {
  // A current document decides first; the test option counts only for schemas loaded outside one.
  if (AdapterRecord::Of(adapter).currentDocument) return ClassRegistration::Mode::kDocument;
  bool const isTest = GetOption(options, "adapters/XSD/import/test_client") == "true";
  return isTest ? ClassRegistration::Mode::kTest : ClassRegistration::Mode::kProgram;
}

/// A process has a limited number of classes. No document may take more than half of those that are left, so
/// that some remain for the program and for other documents.
void CheckSize(ClassMaker const& maker) {
  int const count = maker.CountNewClasses();
  // The division rounds down: with 101 free values, 50 new classes pass and 51 are refused.
  if (count > ClassRegistry::Get().CountFreeValues() / 2)
    throw RefuseSchema("The schema of a document has too many types: " +
                       String(std::to_string(count).c_str()));
}

/// Whether callers get the class: not those of the format to which every schema adds something.
bool IsShown(ClassDescriptorImpl const& registered) {
  if (!registered.IsInFormatNamespace()) return true;
  String const& name = registered.GetName();
  return !(name == u"Reference" || name == u"Description" || name == u"SchemaChange");
}

void ReleaseClasses(Array<Handle> const& handles) {
  for (Handle const& handle : handles) {
    auto* const released = static_cast<ClassDescriptor*>(handle.GetData());
    // Handles of other formats hold other data, and empty ones hold no class to release.
    if (released && handle.GetFormat() == kSchemaFormat)
      ClassRegistry::Get().Release(released->GetImplementation());
  }
}

void ReportFailedLoad(String const& file, Result& result) {
  result.AddError(kDocumentFailure, "ORVANE Schema Adapter: Exception whilst loading stream " + file);
}

}  // namespace

void SchemaAdapter::Process(PluginProcessData* data) {
  switch (data->operation) {
    case ORVANE_OP_ADAPTER_IMPORT:
    case ORVANE_OP_ADAPTER_LOAD:
      return Load(*data);
    case ORVANE_OP_ADAPTER_DESTROY:
      if (auto* handles = data->Get<Array<Handle>>(kDocumentsKey)) ReleaseClasses(*handles);
      return;
    case ORVANE_OP_ADAPTER_TERMINATE:
      CarriedFile::ForgetRoots();
      [[fallthrough]];  // callers still see the operation refused
    default:
      Adapter::Process(data);
  }
}

void SchemaAdapter::Load(PluginProcessData const& data) {
  OperationResult report(data);
  Result& result = report;
  auto* const handles = data.Get<Array<Handle>>(kDocumentsKey);
  try {
    SchemaLoader loader(*this, data);
    std::vector<SchemaDocument const*> schemas;
    for (auto& root : TakeSchemas(handles, result)) schemas.push_back(loader.Load(std::move(root), result));
    // Nothing was passed in handles, so the loader finds the schema by itself.
    if (schemas.empty()) schemas.push_back(loader.Load(result));
    for (SchemaDocument const* schema : schemas) {
      // Ends the load without the message about an exception. Schemas handled before this one keep
      // their handles.
      if (!schema) return;
      ClassRegistration::Mode const mode = GetMode(*this, data.Get<Configuration>(kConfigurationKey));
      // Shared by all parts of one schema, so that Check sees their classes together.
      ClassRegistration classes(mode, result);
      for (SchemaDocument const* part : loader.CollectParts(*schema)) {
        ClassMaker maker(*part, loader.GetDefinitions(), classes);
        // Must come before Run, which makes the classes that are counted here.
        if (mode == ClassRegistration::Mode::kDocument) CheckSize(maker);
        maker.Run();
      }
      classes.Check();
      for (ClassDescriptorImpl* registered : classes.GetClasses()) {
        if (!IsShown(*registered)) {
          // No handle will carry this class, so its use is given back at once.
          ClassRegistry::Get().Release(registered);
        } else if (handles) {
          handles->Add(Handle(registered->GetDescriptor(), kSchemaFormat));
        }
      }
    }
  } catch (Exception const& exception) {
    // The cause comes first and the name of the file last.
    result.AddError(exception.GetCode(), exception.GetMessage());
    ReportFailedLoad(GetContext(), result);
  } catch (...) {
    ReportFailedLoad(GetContext(), result);
  }
}

}  // namespace orvane_adapter
