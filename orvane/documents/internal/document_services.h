#pragma once

#include "orvane/core/containers.h"
#include "orvane/core/handle.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"

/// The functions for documents that objects call. The object model can't include this folder, so
/// `document_services.cpp` enters them in the model's tables. The comments name the sources.
namespace orvane_api {

class Configuration;
class ExternalRep;
class FieldDescriptor;
class Object;
class Selection;
struct ReferenceData;

// object_resolve: finds the target of a reference, and loads its document if necessary. With `loadFlag`, the
// option `references` decides whether that is allowed.
void ResolveReference(ExternalRep& value, Object* owner, FieldDescriptor* field, Configuration* options,
                      int loadFlag, Result& result);
// The same for a document's references to other documents. As in a load, each of these is looked up once.
void ResolveReferences(Object* document, VectorOf<ReferenceData> references, Configuration* options,
                       Result& result);

// object_save
Result SaveObject(Object* object, String const& uri, Configuration* options);

// object_select
Result SelectFromObject(Object* object, String const& path, Selection& selection);

// object_text
Result GetXMLOfObject(Object* object, String& text, Configuration* options);

// adapter: has the adapter for the handle's format destroy what the handle designates. Errors are ignored.
void DestroyDesignated(Handle const& handle);

// configuration: whether the active configuration counts empty attributes as set
bool CountsEmptyAttributes();

}  // namespace orvane_api
