#pragma once

#include "orvane/core/result.h"

namespace orvane_api {

class Adapter;
class Object;
class PluginProcessData;
class URIResolver;

/// Gives a document an author, a date and a time, where they are missing.
void SignDocument(Object* document);

/// Saves the document of an object, and the documents to which it refers as far as necessary, through the
/// adapter below `adapter`. It decides what has to be written, writes all of it, and then puts the files in
/// place. Another document whose file can't be written goes to a new one. If that fails as well, the result
/// says so, and nothing is changed. Throws when the document itself can't be written.
void SaveNetwork(Object* object, Adapter& adapter, PluginProcessData const& call, URIResolver& resolver,
                 Result& result);
/// For the handler of an exception: says which document couldn't be written, and why.
void ReportFailedSave(String const& name, Result& result);

}  // namespace orvane_api
