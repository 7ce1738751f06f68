#pragma once

#include "orvane/model/internal/classes/class_descriptor_impl.h"

namespace orvane_api {

/// A class's own field of the same name and group as another field; null when there is none.
FieldDescriptor* FindOwnField(ClassDescriptorImpl& owner, FieldDescriptor const& like);

/// Whether a schema describes a registered class as it is.
bool IsSameClass(ClassDescriptorImpl& registered, ClassDescriptorImpl& described);

/// Whether a new description leaves a class all the fields that the program's accessors rely on, and their
/// kinds.
bool KeepsFields(ClassDescriptorImpl& registered, ClassDescriptorImpl& described);

/// Whether a document that follows one description can be read by the other, as far as both have a field.
bool AgreeOnValues(ClassDescriptorImpl& registered, ClassDescriptorImpl& described);
/// Remembers where a program's class has another default than a document.
void NoteOtherDefaults(ClassDescriptorImpl& registered, ClassDescriptorImpl& described);
/// Has them agree, so that documents of both can be read and saved: where they differ, a field holds whatever
/// documents write there, and only what both require stays required. A description of the program's own is
/// the last that changes its class.
void Reconcile(ClassDescriptorImpl& registered, ClassDescriptorImpl& described, bool isOfProgram);

}  // namespace orvane_api
