#pragma once

#include "orvane/model/internal/classes/class_descriptor_impl.h"

namespace orvane_api {

/// A class's own field of the same name and group as another field; null when there is none.
FieldDescriptor* FindOwnField(ClassDescriptorImpl& owner, FieldDescriptor const& like);

/// Whether a registered class and its description by a schema are the same.
bool IsSameClass(ClassDescriptorImpl& registered, ClassDescriptorImpl& described);

/// Whether a new description keeps all fields on which the program's accessors rely, and their kinds.
bool KeepsFields(ClassDescriptorImpl& registered, ClassDescriptorImpl& described);

/// Whether each description can read the values in documents of the other, for the fields that both have.
bool AgreeOnValues(ClassDescriptorImpl& registered, ClassDescriptorImpl& described);
/// Marks the fields for which a document has another default than the program's class.
void NoteOtherDefaults(ClassDescriptorImpl& registered, ClassDescriptorImpl& described);
/// Changes both, so that documents of both can be read and saved: a field that differs then holds anything
/// that documents write there, and only fields that both require stay required.
void Reconcile(ClassDescriptorImpl& registered, ClassDescriptorImpl& described);

}  // namespace orvane_api
