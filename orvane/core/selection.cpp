/*
 * Answers queries on selected strings and objects through two templates, one that copies the first
 * item and one that appends them all.
 */
#include "orvane/core/selection.h"

namespace orvane_api {
namespace {

template <class T>
int GetFirst(Array<T> const& from, T& to) {
  if (!from.GetSize()) return 0;
  to = from[0];
  return 1;
}

template <class T>
int AppendAll(Array<T> const& from, Array<T>& to) {
  // Adds behind what `to` already holds, so the return value reports on `from`, not on whether
  // `to` is empty.
  to.Add(from.GetSize(), from.GetData());
  return from.GetSize() > 0;
}

}  // namespace

SelectionData::SelectionData(Array<String> const& strings, Array<Handle> const& handles) : strings(strings) {
  // Null objects are kept, so objects[i] still belongs to handles[i].
  for (int i = 0; i < handles.GetSize(); ++i) objects.Add(handles[i].GetObject());
}

int Selection::Get(String& text) const { return GetFirst(data_.strings, text); }

int Selection::Get(Object*& object) const { return GetFirst(data_.objects, object); }

int Selection::Get(Array<String>& strings) const { return AppendAll(data_.strings, strings); }

int Selection::Get(Array<Object*>& objects) const { return AppendAll(data_.objects, objects); }

}  // namespace orvane_api
