/*
 * Records one call as a `Function` element. The constructor and `AddParameter` collect its text,
 * `Begin` puts it into the file as an open piece, and `End` adds the result and makes the piece
 * final. Once `session_` is null, the remaining steps do nothing.
 */
#include "orvane/documents/internal/journaled_call.h"

#include <new>

#include "orvane/core/exception.h"
#include "orvane/documents/internal/journal_session.h"
#include "orvane/model/class_descriptor.h"

namespace orvane_api {
namespace {

// Added only to what goes into the file, so that `text_` can still grow after `Begin`.
constexpr char kCallEnd[] = "</Function>";

void WriteResult(TextStream& out, Result const& result) {
  static constexpr char const* kSeverities[] = {"unknown", "message", "warning", "error",
                                                "severe",  "fatal",   "multiple"};
  out.StartElement("Returns");
  out.WriteAttribute(result.HasError() != 0, "hasError", true);
  for (int i = 0; i < result.NumberOfErrors(); ++i) {
    Error const& error = *result.GetError(i);
    std::size_t const severity = error.GetSeverity();
    out.StartElement("Error");
    out.WriteAttribute(error.GetCode(), "code");
    // A severity of 7 or more is outside the table and becomes "unknown". So does a negative one,
    // which turns into a huge `size_t`.
    out.WriteAttribute(kSeverities[severity < std::size(kSeverities) ? severity : 0], "severity", true);
    out.WriteText(error.GetMessage());
    out.EndElement("Error");
  }
  out.EndElement("Returns");
}

}  // namespace

bool JournaledCall::IsNeeded() {
  // A cheap first look, for which relaxed order is enough: the constructor fetches the session
  // under the mutex and copes with null.
  return currentJournal.exists.load(std::memory_order_relaxed) && !JournalPause::Exists();
}

template <class Step>
void JournaledCall::Try(Step step) {
  // A step that fails ends the record: `Finish` resets `session_`, which makes each later step
  // return here.
  if (!session_) return;
  try {
    step();
  } catch (std::bad_alloc const&) {
    Finish();
  } catch (Exception const&) {
    Finish();
  }
}

// `context` must not be null when there is a journal.
JournaledCall::JournaledCall(char const* name, Object* context) : session_(currentJournal.Get()) {
  Try([&] {
    text_ = MakeJournalText(session_->options.get(), [&](TextStream& out) {
      out.StartElement("Function");
      out.WriteAttribute(name, "name");
      if (!context->GetId().IsEmpty()) out.WriteAttribute(context->GetId(), "contextId");
      ClassDescriptor* const contextClass = context->GetClassDescriptor();
      if (contextClass) out.WriteAttribute(contextClass->GetQualifiedName(), "context");
      out.CloseStartTag();
    });
  });
}

// Does nothing after `End`. Otherwise it makes the piece final with the text collected so far.
JournaledCall::~JournaledCall() { Finish(); }

void JournaledCall::AddParameter(char const* name, String const& value) {
  Try([&] {
    text_ += MakeJournalText(session_->options.get(), [&](TextStream& out) {
      out.StartElement("Param");
      out.WriteAttribute(name, "name");
      out.WriteAttribute(value, "value", true);
      out.EndElement("Param");
    });
  });
}

void JournaledCall::AddParameter(char const* name, Object* value) {
  Try([&] {
    text_ += MakeJournalText(session_->options.get(), [&](TextStream& out) {
      out.StartElement("Param");
      out.WriteAttribute(name, "name", true);
      // For null the markup is empty, which leaves a `Param` with just its name.
      out.Write(GetJournalMarkup(value).c_str());
      out.EndElement("Param");
    });
  });
}

void JournaledCall::Begin() {
  Try([&] { piece_ = session_->file.Add(text_ + kCallEnd); });
}

void JournaledCall::End(Result const& result) {
  Try([&] {
    text_ += MakeJournalText(session_->options.get(), [&](TextStream& out) { WriteResult(out, result); });
  });
  Finish();
}

void JournaledCall::Finish() {
  try {
    // `text_` only ever grows, so this is at least as long as the text from `Begin`, as
    // `JournalFile::Finish` requires.
    if (piece_) session_->file.Finish(*piece_, text_ + kCallEnd);
  } catch (std::bad_alloc const&) {
    // The call stays in the file as `Begin` wrote it, without a result.
  }
  piece_.reset();
  // May close the file, if nobody else holds the session any more.
  session_.reset();
}

}  // namespace orvane_api
