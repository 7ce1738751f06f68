#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "orvane/documents/configuration.h"
#include "orvane/documents/internal/journal_file.h"
#include "orvane/documents/internal/writing/text_stream.h"

namespace orvane_api {

struct JournalSession {
  JournalSession(std::string const& path, Configuration const* options);

  std::unique_ptr<Configuration> const options;
  JournalFile file;
};

/// The journal from its start to its stop, even if its file can't be written any more.
struct CurrentJournal {
  std::shared_ptr<JournalSession> Get() {
    std::lock_guard const lock(mutex);
    return session;
  }

  std::mutex mutex;
  std::shared_ptr<JournalSession> session;
  std::atomic<bool> exists = false;
};
inline CurrentJournal currentJournal;

/// The text that `write` writes to a stream with these options.
std::string MakeJournalText(Configuration const* options, std::function<void(TextStream&)> const& write);
/// An object as markup, empty when it can't be written.
std::string GetJournalMarkup(Object* object);

}  // namespace orvane_api
