#include "orvane/documents/internal/plugins/permission.h"

#include <string>
#include <typeinfo>

#include "orvane/core/internal/unicode.h"
#include "orvane/documents/internal/plugins/plugin_lock.h"
#include "orvane/model/internal/classes/field_descriptor.h"

namespace orvane_api {

Permission::Permission(URIResolver& resolver, Configuration* options)
    : resolver_(resolver), options_(options), isAsked_(typeid(resolver) != typeid(URIResolver)) {}

bool Permission::Ask(URIResolver::Operation question, ReferenceSite site, Pointer pointer,
                     Result& result) const {
  std::string field = site.field ? ToUtf8(site.field->GetName().View()) : std::string();
  int notes = 0;  // the resolver's own
  int answer = 0;
  PluginProcessData data(question);
  data.Set(0, &result);
  data.Set(1, options_);
  data.Set(2, site.owner);
  data.Set(3, site.field ? field.data() : nullptr);
  data.Set(4, &pointer);
  data.Set(5, &notes);
  data.Set(6, &answer);
  Send(resolver_, data);
  return answer == 1;
}

}  // namespace orvane_api
