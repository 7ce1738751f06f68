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

/// Has the document of a reference's target stay for the referrer's. A target that was loaded only for the
/// reference belongs to nobody else. `SetTargetObject` does it by itself.
void HoldTarget(Object* referrer, Object* target, bool isLoadedForIt = false);
/// The same for all references of an object that `Detach` has made a root.
void HoldTargets(Object* root);
/// For a root that `Attach` puts into another tree: what was loaded for it stays as long as that, and the
/// root itself is the caller's.
void JoinLoadedDocuments(Object* child, Object* root);
/// Has a further document that was read from one file with the first go together with it.
void AddDocumentOfSameFile(Object* first, Object* further);
/// The documents that were loaded for references from or to one another, the given one first.
std::vector<Object*> GetLoadedNetwork(Object* document);
/// Gives a document to a caller, even if it was loaded for a reference before.
void KeepDocument(Object* document);

/// Has a new document belong to nobody once a Java program gets an object of it.
void MakeCollectable(Object* document);
/// Has a tree stay until `ReleaseByJava`.
void HoldByJava(Object* root);
/// Destroys each of these trees, which go together, unless somebody else has its document or reaches it.
void ReleaseByJava(std::vector<Object*> const& roots);

/// Destroys what a document that is about to go would leave to nobody. Passes over any other object, unless
/// documents were loaded for it: a file may hold elements without a document around them.
void DeleteDocumentNetwork(Object* document);

}  // namespace orvane_api
