/*
 * Loads, saves, validates and compares documents for Java, and creates occurrence sets. Both ways
 * to load share LoadWithOptions, which holds the new documents natively until their Java peers
 * exist. Methods that make objects go through CallToMake, the others through Call. In each of them
 * the handles are resolved first, and errors turn into exceptions through Require. What a failed
 * call has already made must have an owner before Require can throw.
 */
#include <algorithm>
#include <list>
#include <memory>
#include <vector>

#include "orvane/core/internal/codes.h"
#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/options.h"
#include "orvane/documents/load.h"
#include "orvane/java/internal/load_options.h"
#include "orvane/java/internal/native_call.h"
#include "orvane/model/internal/objects/document_network.h"
#include "orvane/model/internal/objects/object_access_guard.h"
#include "orvane/schema60/delta.h"
#include "orvane/structure/occurrences.h"
#include "orvane/validation/validate.h"
#include "orvane_sdk_orvane_ObjectBase.h"

using namespace orvane_api;

namespace {

/// Whether the document is incomplete. A program that doesn't know this would lose the rest with a save.
bool IsCutOff(Handle const& document) {
  // The test for an object must come first, since a handle without one has no root to ask.
  return document.IsObject() && ObjectAccessGuard(document->GetRoot())->IsCutOff();
}

/// Keeps documents alive until Java has their peers. A document that gets no peer is deleted again.
std::list<Hold> HoldLoaded(Array<Handle> const& documents) {
  // A list never moves its elements as it grows, so each Hold stays where it was built.
  std::list<Hold> holds;
  for (Handle const& document : documents) {
    if (!document.IsObject()) continue;
    holds.emplace_back(document);
    HoldByJava(document->GetRoot());  // again: the load has marked documents that were there as the caller's
  }
  return holds;
}

/// Loads with the session's resolver, and returns the documents. Errors that don't make the load fail are
/// added to `result`. If that is null, an incomplete document is refused.
template <class LoadDocuments>
jobjectArray LoadWithOptions(JNIEnv* env, jobject options, jobject result, LoadDocuments load) {
  // Declared first and so destroyed last: the options outlive the documents' handles and the
  // holds, also when an exception ends the load.
  std::unique_ptr<Configuration> const own = MakeLoadOptions(Convert<Configuration*>(env, options));
  Array<Handle> documents;
  Result loaded = load(own.get(), documents);
  // Having no documents is what counts as a failed load. With at least one document the errors in
  // `loaded` don't throw by themselves; they go to `result` if there is one.
  if (documents.GetSize() == 0) throw JavaException(JNU_Exception::SdkException, loaded.GetMessage());

  std::list<Hold> const holds = HoldLoaded(documents);
  // With a Result, the caller can see from its errors that something is missing, so an incomplete
  // document is let through. Without one, the added error makes Require throw, and the holds then
  // give up the documents.
  if (!result && std::ranges::any_of(documents, IsCutOff)) {
    loaded.AddError(kDocumentFailure,
                    "The document isn't whole: a load with a Result gives what could be read.");
    Require(loaded);
  }
  // The peers are made while `holds` is still in scope. Local owns the array reference in case
  // AddErrors throws, and Detach gives it up for the return to Java.
  Local answer(env, ToJava(env, documents));
  if (result) AddErrors(env, result, loaded);
  return answer.Detach();
}

/// An occurrence and those below it. None of them has an owner: only references connect them.
std::vector<Object*> CollectOccurrences(Object* top) {
  std::vector<Object*> occurrences = {top};
  // The vector is both the result and the queue, so the loop goes by index: push_back may move the
  // elements. If top refers to A and B, and A to C, it grows to top, A, B, C. The references must
  // not form a cycle, because the loop ends only when nothing new is added.
  for (std::size_t next = 0; next < occurrences.size(); ++next) {
    Array<Reference> below;
    occurrences[next]->GetAttributeValue("occurrenceRefs", below);
    for (Reference const& reference : below) {
      // References that lead to no object are skipped, so the result has no null below the top.
      if (Object* const occurrence = reference.GetHandle().GetObject()) occurrences.push_back(occurrence);
    }
  }
  return occurrences;
}

}  // namespace

extern "C" {

jobjectArray Java_orvane_sdk_orvane_ObjectBase_JNI_1load(JNIEnv* env, jclass, jstring uri, jobject options,
                                                         jobject result) {
  return CallToMake(env, [&] {
    String const text = Convert<String>(env, uri);
    return LoadWithOptions(env, options, result, [&](Configuration* own, Array<Handle>& documents) {
      return Load(text, documents, own);
    });
  });
}

jobjectArray Java_orvane_sdk_orvane_ObjectBase_JNI_1resolveURI(JNIEnv* env, jclass, jstring uri,
                                                               jobject result) {
  return CallToMake(env, [&] {
    String const text = Convert<String>(env, uri);
    return LoadWithOptions(env, nullptr, result, [&](Configuration* own, Array<Handle>& documents) {
      // Active until this lambda returns, so the options apply to ResolveURI and not to the later
      // making of peers.
      ConfigurationRef const active(own);  // the only way to give it options
      return ResolveURI(text, documents);
    });
  });
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1save(JNIEnv* env, jobject, jlong handle, jstring uri,
                                                    jobject options) {
  return Call(env, [&] {
    Object const& object = GetObject(handle);
    String const text = Convert<String>(env, uri);
    Result const result = object.Save(text, Convert<Configuration*>(env, options));
    // Throws on errors, so a Result that reaches Java comes from a save that passed this check.
    Require(result);
    return ToJava(env, result);
  });
}

jstring Java_orvane_sdk_orvane_ObjectBase_JNI_1getXML(JNIEnv* env, jobject, jlong handle, jobject options) {
  return Call(env, [&] {
    Object const& object = GetObject(handle, kNoMessage);
    String text;
    Require(object.GetXML(text, Convert<Configuration*>(env, options)));
    return ToJava(env, text);
  });
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1validateObject(JNIEnv* env, jobject peer, jlong handle) {
  // Passes null options on, so both methods share one path and differ just in what GetOption
  // finds.
  Java_orvane_sdk_orvane_ObjectBase_JNI_1validateObject2(env, peer, handle, nullptr);
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1validateObject2(JNIEnv* env, jobject, jlong handle,
                                                            jobject options) {
  Call(env, [&] {
    Object& object = GetObject(handle);
    auto* const given = Convert<Configuration*>(env, options);
    bool const hasRules = GetOption(given, "validation/rule") == "on";
    // The option picks the validator: "on" leads to the one in orvane60, any other value to the
    // object's own. Both get the same options, and either result can throw.
    Require(hasRules ? orvane60::Validate(&object, given) : object.Validate(given));
  });
}

jobject Java_orvane_sdk_orvane_ObjectBase_JNI_1delta_1create(JNIEnv* env, jobject, jlong master,
                                                             jlong modified, jobject options) {
  return CallToMake(env, [&] {
    Object& original = GetObject(master, "obj1");
    Object& changed = GetObject(modified, "obj2");
    auto* const given = Convert<Configuration*>(env, options);
    orvane60::ORVANEDelta* made = nullptr;
    Result const result = orvane60::ORVANEDelta::Create(&original, &changed, made, given);
    // Takes ownership before the check below, so a delta that was made beside an error is deleted
    // when Require throws.
    std::unique_ptr<Object> delta(made);
    Require(result);  // beside an error, a delta lacks changes
    return HandOver(env, std::move(delta));
  });
}

void Java_orvane_sdk_orvane_ObjectBase_JNI_1delta_1apply(JNIEnv* env, jobject, jlong delta, jlong master,
                                                         jobject options) {
  Call(env, [&] {
    Object& given = GetObject(delta, "ORVANEDelta");
    Object& target = GetObject(master, "master");
    auto* const changes = dynamic_cast<orvane60::ORVANEDelta*>(&given);
    // Only a delta that stands by itself can be applied. One with an owner is refused just like an
    // object of another class.
    if (!changes || changes->GetOwner()) throw JavaException(JNU_Exception::IllegalArgument, "ORVANEDelta");
    Require(changes->Apply(&target, Convert<Configuration*>(env, options)));
  });
}

jobjectArray Java_orvane_sdk_orvane_ObjectBase_JNI_1createOccurrenceSet(JNIEnv* env, jobject, jlong handle,
                                                                        jobject options) {
  return CallToMake(env, [&] {
    Object& structure = GetObject(handle, kNoMessage);
    auto* const given = Convert<Configuration*>(env, options);
    Array<Object*> occurrences;
    Result const result = CreateOccurrenceSet(&structure, occurrences, given);
    // Comes before Require, so occurrences that were made beside an error are joined too. Each top
    // is joined with all that its references lead to, because no owner ties them together.
    for (Object* occurrence : occurrences) HeldObjects::Get().Join(CollectOccurrences(occurrence));
    Require(result);
    return MakeArray(env, java::peerClass.Get(env), occurrences);
  });
}

}  // extern "C"
