#pragma once

#include <vector>

namespace orvane_api {

class Object;

/// Documents that the library loads by itself, because references lead to them, belong to nobody but the
/// documents that reach them, and go with the last of these that is reached itself. Documents that a caller
/// made or was given stay, and so do all that they reach.

/// Must be called for each document that was loaded only for a reference, with the document that holds this.
void AddLoadedDocument(Object* referrer, Object* loaded);
/// Must be called when a caller attaches a former root to another tree: what was loaded for it stays as long
/// as that, and the root itself is the caller's.
void JoinLoadedDocuments(Object* child, Object* root);
/// Must be called when a caller has a reference lead to an object: its document stays for this one, too.
void HoldTarget(Object* referrer, Object* target);
/// The same for all references of an object that has become a root.
void HoldTargets(Object* root);
/// The documents that were loaded for references from or to one another, the given one first.
std::vector<Object*> GetLoadedNetwork(Object* document);
/// Must be called when such a document is given to a caller after all.
void KeepDocument(Object* document);

/// Destroys what a document that is about to go would leave to nobody. Passes over any other object, unless
/// documents were loaded for it: a file may hold elements without a document around them.
void DeleteDocumentNetwork(Object* document);

}  // namespace orvane_api
