#include "orvane/documents/internal/writing/document_name.h"

#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plain_names.h"

namespace orvane_api {
namespace {

/// The part of a name that is made of an adapter's control string.
String CleanControl(String control) {
  control = ReplaceEach(kNotInDocumentNames, control);
  while (control.Replace("__", "_") > 0) {
  }
  if (control.EndsWith("_")) control = control.Substring(0, control.GetLength() - 1);
  if (control.StartsWith("_")) control = control.Substring(1);
  control.Replace("body_index_", "");
  return control;
}

bool TellsNothing(String const& control) {
  return control.IsEmpty() || control == "Facetmesh" || control == "body";
}

String Join(String const& a, String const& b) {
  if (a.IsEmpty() || b.IsEmpty()) return a + b;
  return a + "_" + b;
}

/// Joins the names in the reference: that of the file, and the control strings of the adapters.
String MakeNameOfReference(NameSource const& source) {
  Pointer const& reference = source.reference;
  String const& file = reference.GetFile();
  String name = file;
  int const count = reference.GetAdapterCount() - (source.needsLocator ? 1 : 0);
  for (int i = 0; i < count; ++i) {
    if (TellsNothing(reference.GetControlString(i))) continue;
    String const control = CleanControl(reference.GetControlString(i));
    bool const hasFile = i == 0 && !file.IsEmpty() && control.StartsWith(file);
    name = hasFile ? control : Join(name, control);
  }
  return name;
}

/// For a reference without any name: made of the document's place, else of the element that refers to it.
String MakeNameOfPlace(NameSource const& source) {
  bool const isNative = IsNative(source.reference);
  String name = source.place.GetFile();
  if (name.IsEmpty() || !isNative) {
    constexpr int kLongest = 60;  // or names would grow along a chain of documents
    String const& file = name.IsEmpty() ? source.ownersPlace.GetFile() : name;
    name = Join(file.GetLength() > kLongest ? file.Substring(0, kLongest) : file, source.ownersId);
  }
  return ReplaceEach(kNotInDocumentNames, name);
}

}  // namespace

String MakeDocumentName(NameSource const& source) {
  String name = MakeNameOfReference(source);
  if (name.IsEmpty()) name = MakeNameOfPlace(source);
  if (name.IsEmpty()) name = "document";

  String const format = source.reference.GetFormat().LowerCase();
  bool const needsFormat = !IsNative(source.reference) && !format.IsEmpty();
  if (needsFormat && !name.EndsWith("_" + format)) name = Join(name, format);
  return ReplaceEach(u"#", ReplaceEach(kNotInFileNames, name));  // it would begin a locator
}

}  // namespace orvane_api
