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
/// master. Of each object the references are checked first, as `Object::Validate` does; only one without
/// errors goes on to the rules. The result has all findings in the order of the document. Warnings leave it
/// `Ok`.
///
/// What a load reports isn't found here: missing attributes, words that aren't allowed, ids that come twice.
/// So look at both results.
///
/// References are resolved for it, which loads the documents that they lead to; the option
/// "validation/resolve_external" "false" keeps to what is loaded. "validation/rule/exclude" names rules that
/// don't run, with blanks between them, or "*" for all.
ORVANE_EXPORT orvane_api::Result Validate(orvane_api::Object* document, orvane_api::Configuration* options);

}  // namespace orvane60
