#pragma once

#include "orvane/core/array.h"
#include "orvane/core/export.h"

namespace orvane_api {

/// Keeps its entries in the order in which they were added, and finds them by key through a sorted index.
///
/// The key type needs `==` and `<`; keys and values follow the rules for the elements of an `Array`. A key
/// can be added more than once: each time makes an entry of its own.
///
/// Any change may invalidate references to keys and values. A change that throws because memory runs out
/// leaves the entries as they were.
template <class K, class V>
class ORVANE_EXPORT Map {
 public:
  Map() = default;
  explicit Map(int capacity) : keys_(capacity), values_(capacity), order_(capacity) {}
  Map(Map const&) = default;
  Map(Map&&) = default;
  Map& operator=(Map const& other) { return *this = Map(other); }
  Map& operator=(Map&&) = default;

  void Add(K const& key, V const& value) {
    int position;
    Search(key, position);
    last_key_ = key;
    int const entry = values_.Add(value) - 1;
    try {
      keys_.Add(last_key_);
      order_.InsertAt(position, entry);
    } catch (...) {
      keys_.RemoveAt(entry);
      values_.RemoveAt(entry);
      throw;
    }
  }

  /// Returns 0, and doesn't change `value`, when there is no such key.
  int Lookup(K const& key, V& value) const {
    int entry = LookupIndex(key);
    if (entry < 0) return 0;
    value = values_.GetData()[entry];
    return 1;
  }

  /// The entry's number for `GetKey` and `GetValue`, or -1.
  int LookupIndex(K const& key) const {
    int position;
    return Search(key, position) ? order_.GetData()[position] : -1;
  }

  /// Removes one entry with this key; the numbers of those behind it decrease by one.
  void Remove(K const& key) {
    int position;
    if (!Search(key, position)) return;
    int entry = order_.GetData()[position];
    keys_.RemoveAt(entry);
    values_.RemoveAt(entry);
    order_.RemoveAt(position);
    for (int& other : order_) other -= other > entry;
  }

  void RemoveAll() {
    keys_.RemoveAll();
    values_.RemoveAll();
    order_.RemoveAll();
  }

  int GetSize() const { return keys_.GetSize(); }
  K const& GetKey(int entry) const ORVANE_LENT { return keys_.GetAt(entry); }
  V const& GetValue(int entry) const ORVANE_LENT { return values_.GetAt(entry); }
  /// The key that was added last, even if it has been removed since.
  K const& GetLastKey() const ORVANE_LENT { return last_key_; }

 private:
  /// Sets `position` to where the key is, or belongs, in `order_`. Which of several equal keys it finds is
  /// part of the contract: `Add` puts the new entry in front of that one, and `Remove` removes it.
  bool Search(K const& key, int& position) const {
    int low = 0;
    int high = GetSize() - 1;
    while (low <= high) {
      int middle = low + (high - low) / 2;
      K const& found = keys_.GetData()[order_.GetData()[middle]];
      if (found == key) {
        position = middle;
        return true;
      }
      if (key < found) {
        high = middle - 1;
      } else {
        low = middle + 1;
      }
    }
    position = low;
    return false;
  }

  K last_key_{};
  Array<K> keys_;
  Array<V> values_;
  Array<int> order_;
};

}  // namespace orvane_api
