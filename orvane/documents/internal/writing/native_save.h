#pragma once

#include "orvane/core/result.h"

namespace orvane_api {

class Adapter;
class Object;
class PluginProcessData;
class URIResolver;

/// Gives a document an author, a date and a time, where they are missing.
void SignDocument(Object* document);

/// Saves the document of an object, with all others that its references need, on top of the adapter below. It
/// decides what has to be written; it writes everything; and then it puts the files in place, the document's
/// own last. Another document that its file refuses goes to a new one. Where that fails, too, the result says
/// so, and nothing is changed. Throws when the document itself can't be written.
void SaveNetwork(Object* object, Adapter& adapter, PluginProcessData const& call, URIResolver& resolver,
                 Result& result);
/// For the handler of an exception: says which document couldn't be written, and why.
void ReportFailedSave(String const& name, Result& result);

}  // namespace orvane_api
