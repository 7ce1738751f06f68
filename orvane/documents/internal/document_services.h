#pragma once

#include "orvane/core/containers.h"
#include "orvane/core/handle.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"

/// What objects ask of the documents. The table in `document_services.cpp` hands these functions down; each
/// is implemented where its subject is.
namespace orvane_api {

class Configuration;
class ExternalRep;
class FieldDescriptor;
class Object;
class Selection;
struct ReferenceData;

// object_resolve: finds the target of a reference, also in documents that have to be loaded. With the load
// flag, the option says whether others are.
void ResolveReference(ExternalRep& value, Object* owner, FieldDescriptor* field, Configuration* options,
                      int loadFlag, Result& result);
// The same for references of one document that lead to others: as by a load, each of these is looked up once.
void ResolveReferences(Object* document, VectorOf<ReferenceData> references, Configuration* options,
                       Result& result);

// object_save
Result SaveObject(Object* object, String const& uri, Configuration* options);

// object_select
Result SelectFromObject(Object* object, String const& path, Selection& selection);

// object_text
Result GetXMLOfObject(Object* object, String& text, Configuration* options);

// adapter: has that of the format destroy the one thing that it knows a handle by. What it says of it is
// lost.
void DestroyDesignated(Handle const& handle);

// configuration: whether the active one counts empty attributes as set
bool CountsEmptyAttributes();

}  // namespace orvane_api
