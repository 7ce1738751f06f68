/*
 * Reads and writes an object's external reference, which is kept in its `location` attribute as a
 * URI or as handles to data, with a `load` flag beside it. Each method works on the object passed
 * to it. Reads take a Reference out of the attribute; the methods that change the data build a new
 * list of handles and write the whole attribute again through Set.
 */
#include "orvane/core/reference.h"
#include "orvane/schema60/internal/access.h"

namespace orvane_api::access {
namespace {

String const kLocation = u"location";
String const kLoad = u"load";

/// `GetLoad` has always returned this number for a set flag.
constexpr int kToBeLoaded = 32;

/// The object's own name for the format of its data.
String GetFormat(Object const& object) {
  // Handles made by AddData and SetData carry this name, and `unset` stands in when the object
  // gives an empty one.
  String format;
  object.GetAttributeValue(u"format", format);
  return format.IsEmpty() ? String(u"unset") : format;
}

Reference GetReference(Object const& object) {
  Reference reference;
  object.GetAttributeValue(kLocation, reference);
  return reference;
}

// Adds to what the array already holds, so callers of Get and Resolve keep their earlier handles.
void Append(Array<Handle>& handles, Reference const& reference) {
  for (Handle const& handle : reference.GetHandles()) handles.Add(handle);
}

}  // namespace

Result ExternalReference::Get(Object const& object, Array<Handle>& handles) const {
  Reference reference;
  Result result = object.GetAttributeValue(kLocation, reference);
  Append(handles, reference);
  return result;
}

Result ExternalReference::Resolve(Object& object, Array<Handle>& handles,
                                  Configuration* configuration) const {
  Reference reference;
  Result result = object.ResolveAttributeValue(kLocation, reference, configuration);
  Append(handles, reference);
  return result;
}

Result ExternalReference::Set(Object& object, Reference const& reference) const {
  return object.SetAttributeValue(kLocation, reference);
}

Result ExternalReference::Set(Object& object, String const& uri) const {
  return object.SetAttributeValue(kLocation, uri);
}

Result ExternalReference::Delete(Object& object) const { return object.ResetAttributeValue(kLocation); }
int ExternalReference::Has(Object const& object) const { return object.HasField(kLocation, kAttributes); }

String ExternalReference::GetURI(Object const& object) const {
  String uri;
  object.GetAttributeValue(kLocation, uri);
  return uri;
}

int ExternalReference::GetLoad(Object const& object) const {
  int load = 0;
  object.GetAttributeValue(kLoad, load);
  return load ? kToBeLoaded : 0;
}

void ExternalReference::SetLoad(Object& object, int load) const { object.SetAttributeValue(kLoad, load); }

int ExternalReference::Count(Object const& object) const {
  return GetReference(object).GetHandles().GetSize();
}

void* ExternalReference::GetData(Object const& object, int index) const {
  // Kept in a local because `handles` may refer into it until the return.
  Reference const reference = GetReference(object);
  Array<Handle> const& handles = reference.GetHandles();
  return index >= 0 && index < handles.GetSize() ? handles[index].GetData() : nullptr;
}

void ExternalReference::AddData(Object& object, void* data) const {
  Array<Handle> handles = GetReference(object).GetHandles();
  handles.Add(Handle(data, GetFormat(object)));
  Set(object, handles);
}

void ExternalReference::SetData(Object& object, int count, void* const* data) const {
  String const format = GetFormat(object);
  Array<Handle> handles;
  for (int i = 0; i < count; ++i) handles.Add(Handle(data[i], format));
  Set(object, handles);
}

// Hands the data to the caller: `handles` is replaced here, not added to as in Get. If there is a
// URI, the attribute is written again with the URI alone.
void ExternalReference::Detach(Object& object, Array<Handle>& handles) const {
  Reference const reference = GetReference(object);
  handles = reference.GetHandles();
  if (!reference.GetString().IsEmpty()) {
    Set(object, Reference(reference.GetString()));
    return;
  }
  // Without a URI there is nothing to keep but the load flag.
  int const load = GetLoad(object);
  // The flag has to be read before this reset. A set flag is written back as 32, the one nonzero
  // value that GetLoad returns.
  Delete(object);
  if (load) SetLoad(object, load);
}

}  // namespace orvane_api::access
