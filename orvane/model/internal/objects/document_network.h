#pragma once

#include <vector>

namespace orvane_api {

class Object;

/// Documents that the library loads by itself, because references lead to them, belong to nobody but the
/// documents that reach them, and go with the last of these that is reached itself. Documents that a caller
/// made or was given stay, and so do all that they reach.
///
/// Those that a Java program was given belong to nobody either, and stay as long as it holds an object of
/// theirs, too.

/// Must be called for each document that was loaded only for a reference, with the document that holds this.
void AddLoadedDocument(Object* referrer, Object* loaded);
/// The same for a further document that was read from one file with the first: they go together.
void AddDocumentOfSameFile(Object* first, Object* further);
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

/// Must be called for a document that belongs to nobody once a Java program gets an object of it.
void MakeCollectable(Object* document);
/// Must be called when a Java program gets the first object of a tree.
void HoldByJava(Object* root);
/// Must be called when it has let go of the last of trees that go together: destroys each, unless somebody
/// else has its document or reaches it.
void ReleaseByJava(std::vector<Object*> const& roots);

/// Destroys what a document that is about to go would leave to nobody. Passes over any other object, unless
/// documents were loaded for it: a file may hold elements without a document around them.
void DeleteDocumentNetwork(Object* document);

}  // namespace orvane_api
