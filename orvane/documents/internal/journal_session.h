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

/// The journal that is being written, until it is stopped, even if its file takes no more.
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

/// What a writer with these options makes of something.
std::string MakeJournalText(Configuration const* options, std::function<void(TextStream&)> const& write);
/// An object as markup, empty when it can't be written.
std::string GetJournalMarkup(Object* object);

}  // namespace orvane_api
