#pragma once

#include <climits>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <new>
#include <type_traits>
#include <utility>

#include "orvane/core/allocator.h"
#include "orvane/core/export.h"

namespace orvane_api {

/// A growable array whose elements stand side by side in one block.
///
/// Elements are moved bit by bit, so their type must not rely on its own address, as with a pointer into
/// itself. A new slot holds an element made by the default constructor if that is `noexcept`. For all other
/// types, and for trivially copyable ones, it is all zero bits, which their destructors must accept. No index
/// is checked, except where a function says so.
///
/// When memory runs out, the array throws `std::bad_alloc` and keeps its elements; only an assignment leaves
/// it empty.
template <class T>
class ORVANE_EXPORT Array {
 public:
  Array() noexcept = default;
  explicit Array(int capacity) {
    if (capacity > 0) Reallocate(capacity);
  }
  Array(int count, T const* items) : Array() { Array::Add(count, items); }
  Array(Array const& other) : Array(other.size_, other.data_) {}
  Array(Array&& other) noexcept { Swap(other); }
  virtual ~Array() {
    if (data_) Free();
  }

  Array const& operator=(Array const& other) {
    if (this == &other) return *this;
    RemoveAll();
    Add(other.size_, other.data_);
    return *this;
  }
  Array& operator=(Array&& other) noexcept {
    Array taken(std::move(other));
    Swap(taken);
    return *this;
  }

  /// Both return the new size. The items may be elements of this array.
  virtual int Add(int count, T const* items);
  virtual int Add(T const& item) {
    T const* source = Extend(1, &item);
    return Fill(size_ - 1, [&](int added) { SetAt(added, *source); });
  }

  virtual T const& GetAt(int index) const ORVANE_LENT { return data_[index]; }
  virtual T& operator[](int index) ORVANE_LENT { return data_[index]; }
  virtual T const& operator[](int index) const ORVANE_LENT { return GetAt(index); }
  virtual void SetAt(int index, T const& item) {
    if constexpr (kHasEmptyElements) {
      data_[index] = item;
    } else {
      T copy(item);
      Exchange(data_[index], copy);
    }
  }

  int GetSize() const { return size_; }
  /// The elements; null before the first allocation. Any growth may invalidate the pointer.
  T* GetData() const ORVANE_LENT { return data_; }

  T* begin() const ORVANE_LENT { return data_; }
  T* end() const ORVANE_LENT { return data_ + size_; }

  void SetSize(int size) { SetSizeEx(size, 1); }
  /// A smaller size only hides elements: they reappear if the size grows again without a reallocation. With
  /// `grow`, a reallocation makes room for twice `size` elements.
  void SetSizeEx(int size, int grow);

  /// An index outside the array changes nothing; one equal to the size appends.
  void InsertAt(int index, T const& item);
  /// An index outside the array changes nothing.
  void RemoveAt(int index);
  /// Keeps the capacity.
  void RemoveAll();
  void Reverse() {
    for (int low = 0, high = size_ - 1; low < high; ++low, --high) Exchange(data_[low], data_[high]);
  }

  /// The first index whose element equals the item, or -1.
  int Lookup(T const& item) const {
    for (int i = 0; i < size_; ++i) {
      if (data_[i] == item) return i;
    }
    return -1;
  }

 private:
  /// Whether a new slot holds a valid element, to which a value can be assigned.
  static constexpr bool kHasEmptyElements =
      std::is_trivially_copyable_v<T> || std::is_nothrow_default_constructible_v<T>;

  void Swap(Array& other) noexcept {
    std::swap(data_, other.data_);
    std::swap(size_, other.size_);
    std::swap(capacity_, other.capacity_);
  }

  /// Grows by `count` elements. Returns the address of `items`, which changes if they are elements of this
  /// array and it is reallocated.
  T const* Extend(int count, T const* items) {
    if (count > INT_MAX - size_) throw std::bad_alloc();
    std::size_t offset = reinterpret_cast<std::uintptr_t>(items) - reinterpret_cast<std::uintptr_t>(data_);
    bool own = offset < size_ * sizeof(T);
    SetSizeEx(size_ + count, 1);
    return own ? data_ + offset / sizeof(T) : items;
  }

  /// Lets `store` fill the new elements, from `first` on, and removes them if it throws.
  template <class Store>
  int Fill(int first, Store store) {
    try {
      store(first);
    } catch (...) {
      size_ = first;
      throw;
    }
    return size_;
  }

  void Reallocate(int capacity);
  void Free();

  static void Destroy(T* from, T* to) {
    if constexpr (!std::is_trivially_destructible_v<T>) {
      for (; from != to; ++from) from->T::~T();  // not a virtual call: zero bits have no virtual table
    }
  }
  /// Makes empty elements.
  static void Clear(T* from, T* to) {
    if constexpr (kHasEmptyElements && !std::is_trivially_copyable_v<T>) {
      for (; from != to; ++from) ::new (static_cast<void*>(from)) T();
    } else {
      Allocator::set(from, 0, (to - from) * sizeof(T));
    }
  }
  static void Move(T* to, T const* from, int count) { Allocator::move(to, from, count * sizeof(T)); }
  static void Exchange(T& a, T& b) {
    char bits[sizeof(T)];
    std::memcpy(bits, static_cast<void*>(&a), sizeof(T));
    std::memcpy(static_cast<void*>(&a), static_cast<void*>(&b), sizeof(T));
    std::memcpy(static_cast<void*>(&b), bits, sizeof(T));
  }

  T* data_ = nullptr;
  int size_ = 0;
  int capacity_ = 0;
};

template <class T>
int Array<T>::Add(int count, T const* items) {
  if (count < 1 || !items) return size_;
  items = Extend(count, items);
  return Fill(size_ - count, [&](int first) {
    int single = std::is_trivially_copyable_v<T> && count > 3 ? 3 : count;
    for (int i = 0; i < single; ++i) SetAt(first + i, items[i]);
    if (single == count) return;

    // If the `SetAt` of a derived class stored the first items unchanged, the others can be copied at once.
    if (Allocator::compare(data_ + first, items, single * sizeof(T)) == 0) {
      Move(data_ + first + single, items + single, count - single);
    } else {
      for (int i = single; i < count; ++i) SetAt(first + i, items[i]);
    }
  });
}

template <class T>
void Array<T>::SetSizeEx(int size, int grow) {
  if (size < 0) return;
  if (size > capacity_) Reallocate(grow && size > 1 && size <= INT_MAX / 2 ? 2 * size : size);
  size_ = size;
}

template <class T>
void Array<T>::InsertAt(int index, T const& item) {
  if (index < 0 || index > size_) return;
  if (index == size_) {
    Array::Add(item);  // not a virtual call: the derived class's `Add` may be the caller
    return;
  }
  T copy(item);
  Extend(1, nullptr);
  Destroy(data_ + size_ - 1, data_ + size_);
  Move(data_ + index + 1, data_ + index, size_ - 1 - index);
  Clear(data_ + index, data_ + index + 1);
  Exchange(data_[index], copy);
}

template <class T>
void Array<T>::RemoveAt(int index) {
  if (index < 0 || index >= size_) return;
  Destroy(data_ + index, data_ + index + 1);
  Move(data_ + index, data_ + index + 1, size_ - 1 - index);
  --size_;
  Clear(data_ + size_, data_ + size_ + 1);
}

template <class T>
void Array<T>::RemoveAll() {
  if (size_ == 0) return;
  Destroy(begin(), end());
  Clear(begin(), end());
  size_ = 0;
}

template <class T>
void Array<T>::Reallocate(int capacity) {
  T* block = static_cast<T*>(Allocator::allocate(capacity * sizeof(T)));
  if (!block) throw std::bad_alloc();
  if (data_) {
    Move(block, data_, size_);
    Destroy(data_ + size_, data_ + capacity_);
    Allocator::deallocate(data_);
  }
  Clear(block + size_, block + capacity);
  data_ = block;
  capacity_ = capacity;
}

template <class T>
void Array<T>::Free() {
  Destroy(data_, data_ + capacity_);
  Allocator::deallocate(data_);
}

}  // namespace orvane_api
