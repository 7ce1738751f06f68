#pragma once

#include "orvane/core/export.h"
#include "orvane/core/result.h"

namespace orvane_api {
class Configuration;
class Object;
}  // namespace orvane_api

namespace orvane60 {

/// Checks a document, and all documents that it refers to, against the rules of product data: that no
/// assembly contains itself, that an instance has one place, that a revision belongs to the right kind of
/// master. `Object::Validate` checks each object first, mainly its references; the rules run only for objects
/// without errors there. The result has all findings in the order of the document. It stays `Ok` when there
/// are only warnings.
///
/// `Validate` doesn't find what a load reports: missing attributes, words that aren't allowed, duplicate ids.
/// So look at both results.
///
/// The call resolves references, which loads the documents that they lead to. With the option
/// "validation/resolve_external" "false" it uses only loaded documents. "validation/rule/exclude" names rules
/// that don't run, separated by blanks, or "*" for all.
ORVANE_EXPORT orvane_api::Result Validate(orvane_api::Object* document, orvane_api::Configuration* options);

}  // namespace orvane60
