/*
 * Decides how a reference is written so that its format can be found again on reading.
 * `GetReferenceText` asks `FindOwnerFormat` what the short text would be taken for, and writes the
 * full text if that isn't the target's format.
 */
#include "orvane/documents/internal/references/owner_format.h"

#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/plugin_registry.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/model/internal/values/reference_values.h"
#include "orvane/model/internal/values/target_format.h"

namespace orvane_api {

String FindOwnerFormat(ReferenceSite site, String const& text, Object** related) {
  if (LeadsToFile(site.field)) return FindFileFormat(site.owner, related);
  String const format = FindFileFormat(site.owner);
  if (format.IsEmpty()) return format;
  Pointer const pointer(text);
  String told = pointer.GetFormat();
  // The extension is tried only if the text names no format. Empty means that the text speaks for
  // itself.
  bool const isTold = !told.IsEmpty() || PluginRegistry::FindFormat(GetExtension(pointer), told);
  return isTold ? String() : format;
}

String GetReferenceText(ReferenceSite site, Pointer const& target) {
  String const format = FindOwnerFormat(site, target.GetFileName());
  // If the owner's format X would be assumed, a target in X can stay short, but one in Y can't.
  bool const isKnown =
      format.IsEmpty() ? TellsFormat(target) : LeadsToFile(site.field) || format == target.GetFormat();
  bool const needsHash = site.owner && IsPartReference(*ObjectAccessGuard(site.owner), site.field);
  return isKnown && !needsHash ? target.GetString() : GetFullText(target);
}

}  // namespace orvane_api
