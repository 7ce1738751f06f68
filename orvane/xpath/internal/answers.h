#pragma once

#include <cstddef>
#include <optional>

#include "orvane/xpath/internal/node.h"

namespace orvane_xpath {

/// What looks at no more nodes than this finds its answer again as fast as that is remembered.
constexpr std::size_t kEasy = 100;

/// Remembers what tests said of nodes, where that takes long: those within other tests are put to the same
/// nodes again and again.
class Answers {
 public:
  /// A test may look at so many nodes before anything is remembered of it. With 0, nearly all is.
  explicit Answers(std::size_t patience) : patience_(patience) {}

  // Tests have indices, and so have all expressions and steps in them.

  void CountSteps(unsigned index, std::size_t steps);
  /// Whether it takes so long that its answers are worth remembering.
  bool IsHard(unsigned index) const;

  // The context holds only what the answer depends on.

  std::optional<bool> Find(unsigned test, Context const& context) const;
  void Add(unsigned test, Context const& context, bool answer);

 private:
  struct Effort {
    std::size_t steps = 0;
    std::size_t answers = 0;
  };
  struct Question {
    unsigned test;
    Context context;
    friend bool operator==(Question const&, Question const&) = default;
  };
  struct Hash {
    std::size_t operator()(Question const& question) const;
  };

  std::size_t const patience_;
  VectorOf<Effort> efforts_;  // by the indices of tests and steps
  HashMapOf<Question, bool, Hash> answers_;
};

}  // namespace orvane_xpath
