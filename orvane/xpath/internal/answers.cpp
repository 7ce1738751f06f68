/*
 * Adds up the steps that tests cost by index, and keeps their answers in a map by test and
 * context. The counts only tell whether a test is hard; finding and adding answers doesn't look at
 * them.
 */
#include "orvane/xpath/internal/answers.h"

namespace orvane_xpath {
namespace {

/// They take some 100 MB.
constexpr std::size_t kMostAnswers = 1'000'000;

}  // namespace

void Answers::CountSteps(unsigned index, std::size_t steps) {
  if (steps == 0 || index == 0) return;
  if (index >= efforts_.size()) efforts_.resize(index + 1);
  efforts_[index].steps += steps;
  ++efforts_[index].answers;
}

bool Answers::IsHard(unsigned index) const {
  if (index >= efforts_.size()) return false;
  Effort const& effort = efforts_[index];
  // With a patience of 500, 3 answers that took 1000 steps are hard, as 1000 / 100 = 10 >= 3, but
  // 20 answers in as many steps aren't.
  return effort.steps > patience_ && (patience_ == 0 || effort.steps / kEasy >= effort.answers);
}

std::size_t Answers::Hash::operator()(Question const& question) const {
  std::size_t const place = question.context.position * 31 + question.context.size;
  return Node::Hash()(question.context.node) + (question.test + (place << 10)) * 0x9e3779b97f4a7c15;
}

std::optional<bool> Answers::Find(unsigned test, Context const& context) const {
  auto const known = answers_.find({test, context});
  return known == answers_.end() ? std::nullopt : std::optional(known->second);
}

void Answers::Add(unsigned test, Context const& context, bool answer) {
  // Whoever asks needs the answers to the tests right within his own, and these are soon there again.
  if (answers_.size() >= kMostAnswers) answers_.clear();
  answers_.emplace(Question{test, context}, answer);
}

}  // namespace orvane_xpath
