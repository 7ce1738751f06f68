#pragma once

#include <functional>
#include <memory>

#include "orvane/core/containers.h"
#include "orvane/model/object.h"

namespace orvane60::validation {

struct Examination;

/// A cache of what rules compute about objects. Very many objects may need the same result, which may take a
/// search through very many others.
class ResultCache {
 public:
  /// Calls `question` unless the cache has its result for `object`. The result lives as long as the cache.
  template <class Answer>
  Answer const& Get(Answer (*question)(Examination const&, orvane_api::Object*), Examination const& asker,
                    orvane_api::Object* object) {
    Key const key{reinterpret_cast<Question>(question), object};
    auto known = results_.find(key);
    if (known == results_.end())
      known = results_.emplace(key, std::make_shared<Answer const>(question(asker, object))).first;
    return *static_cast<Answer const*>(known->second.get());
  }

 private:
  using Question = void (*)();
  struct Key {
    Question question;
    orvane_api::Object const* object;
    friend bool operator==(Key const&, Key const&) = default;
  };
  struct Hash {
    std::size_t operator()(Key const& key) const {
      return std::hash<Question>()(key.question) * 31 + std::hash<void const*>()(key.object);
    }
  };

  orvane_api::HashMapOf<Key, std::shared_ptr<void const>, Hash> results_;
};

}  // namespace orvane60::validation
