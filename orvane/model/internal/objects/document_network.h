#pragma once

#include <vector>

namespace orvane_api {

class Object;

/// The library owns the documents that it loads by itself because references lead to them. It deletes them
/// once no document of a caller reaches them any more. Documents that a caller made or was given stay, and so
/// do all that they reach.
///
/// The library also owns the documents that a Java program was given. These stay, too, as long as the program
/// holds one of their objects.

/// Keeps the target's document alive for the referrer's document. `isLoadedForIt` says that the target was
/// loaded only for the reference, so that no caller owns it. `SetTargetObject` calls this.
void HoldTarget(Object* referrer, Object* target, bool isLoadedForIt = false);
/// The same for all references in a tree that `Detach` has just separated.
void HoldTargets(Object* root);
/// For a root that `Attach` puts into another tree: that tree now keeps the documents that were loaded for
/// `child` alive, and the library no longer owns `child`.
void JoinLoadedDocuments(Object* child, Object* root);
/// Ties a further document of a file to the first one, so that they are deleted together.
void AddDocumentOfSameFile(Object* first, Object* further);
/// The given document, and all that are tied to it because one was loaded for references of another.
std::vector<Object*> GetLoadedNetwork(Object* document);
/// Makes a caller the owner of a document, even if it was loaded for a reference.
void GiveToCaller(Object* document);

/// Makes the library the owner of a new document as soon as a Java program gets an object of it.
void MakeCollectable(Object* document);
/// Keeps a tree alive until `ReleaseByJava`.
void HoldByJava(Object* root);
/// Releases these trees, and deletes each that no caller owns and no document that stays reaches.
void ReleaseByJava(std::vector<Object*> const& roots);

/// Must be called before a root is destroyed. Deletes the documents that only this one keeps alive. The root
/// may be any object: a file may hold elements without a document around them.
void DeleteDocumentNetwork(Object* document);

}  // namespace orvane_api
