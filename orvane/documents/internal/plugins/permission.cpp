/*
 * Puts a question about a reference to the resolver as an ordinary plug-in call, and holds the
 * rule for files from the web that applies when no caller's resolver is there to decide.
 */
#include "orvane/documents/internal/plugins/permission.h"

#include <string>
#include <typeinfo>

#include "orvane/core/internal/codes.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/model/internal/classes/field_descriptor.h"

namespace orvane_api {

// The exact class counts: even a derived resolver that overrides nothing is asked.
Permission::Permission(URIResolver& resolver, Configuration* options)
    : resolver_(resolver), options_(options), hasCallersResolver_(typeid(resolver) != typeid(URIResolver)) {}

bool Permission::Ask(URIResolver::Operation question, ReferenceSite site, Pointer pointer,
                     Result& result) const {
  // The copy must live until `Send` returns, since the data only points into it.
  std::string field = site.field ? ToUtf8(site.field->GetName().View()) : std::string();
  int notes = 0;
  // A resolver that leaves the answer untouched refuses.
  int answer = 0;
  PluginProcessData data(question);
  data.Set(kResultKey, &result);
  data.Set(kConfigurationKey, options_);
  data.Set(URIResolver::kOwnerKey, site.owner);
  data.Set(URIResolver::kFieldKey, site.field ? field.data() : nullptr);
  data.Set(URIResolver::kPointerKey, &pointer);
  data.Set(URIResolver::kNotesKey, &notes);
  data.Set(URIResolver::kAnswerKey, &answer);
  Send(resolver_, data);
  return answer == 1;
}

bool Permission::StaysOnWeb(Pointer const& place, Result& result) {
  if (IsOnWeb(place)) return true;
  result.AddError(kUnresolvedReference, ErrorSeverity::Warning,
                  "A document from the web can't open local files: " + place.GetString());
  return false;
}

}  // namespace orvane_api
