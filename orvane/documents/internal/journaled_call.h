#pragma once

#include <memory>
#include <optional>
#include <string>

#include "orvane/core/result.h"
#include "orvane/core/string.h"
#include "orvane/documents/internal/journal_file.h"

namespace orvane_api {

struct JournalSession;
class Object;

/// While an instance lives, this thread's calls don't enter the journal: they are the library's own.
class JournalPause {
 public:
  JournalPause() { ++count_; }
  JournalPause(JournalPause const&) = delete;
  JournalPause& operator=(JournalPause const&) = delete;
  ~JournalPause() { --count_; }
  static bool Exists() { return count_ > 0; }

 private:
  static inline thread_local int count_ = 0;
};

/// A caller's call in the journal, from beginning to end. Errors of the journal don't affect the call itself.
class JournaledCall {
 public:
  /// Whether there is a journal, and this thread isn't in a `JournalPause`.
  static bool IsNeeded();

  JournaledCall(char const* name, Object* context);
  JournaledCall(JournaledCall const&) = delete;
  JournaledCall& operator=(JournaledCall const&) = delete;
  /// A call that ended by an exception stays without a result.
  ~JournaledCall();

  void AddParameter(char const* name, String const& value);
  /// Null for an argument that wasn't given.
  void AddParameter(char const* name, Object* value);
  void Begin();
  void End(Result const& result);

 private:
  template <class Step>
  void Try(Step step);
  void Finish();

  std::shared_ptr<JournalSession> session_;  // null when there is no journal, or no memory for it
  std::string text_;                         // without the end tag
  std::optional<JournalFile::Piece> piece_;
};

}  // namespace orvane_api
