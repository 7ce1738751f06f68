#include "orvane/core/parser_platform.h"

#include <algorithm>
#include <mutex>
#include <new>
#include <xalanc/XalanTransformer/XalanTransformer.hpp>
#include <xercesc/sax/SAXParseException.hpp>
#include <xercesc/util/PlatformUtils.hpp>

#include "orvane/core/internal/parser_memory.h"
#include "orvane/core/string.h"

namespace orvane_parser {
namespace {

/// The parser's default handler ends the program.
class ThrowingPanic : public xercesc::PanicHandler {
 public:
  void panic(PanicReasons) override { throw std::bad_alloc(); }
};

enum class State {
  kStopped,
  kRunning,
  kBroken,  // a start that ended half-way can neither go on nor be undone
};

std::mutex mutex;
State state = State::kStopped;

ParserMemory& GetMemory() {
  static auto& memory = *new ParserMemory;  // never destroyed: the parser frees some blocks at process exit
  return memory;
}

void StopBoth() {
  xalanc::XalanTransformer::terminate();  // first, since it uses the parser
  xercesc::XMLPlatformUtils::Terminate();
  state = State::kStopped;
}

}  // namespace

int InitialisePlatform() {
  std::lock_guard lock(mutex);
  if (state != State::kStopped) return state == State::kRunning;
  try {
    static auto& panic = *new ThrowingPanic;
    ParserMemory::Loan const loan(GetMemory());
    state = State::kBroken;
    xercesc::XMLPlatformUtils::Initialize("en_US", nullptr, &panic, &GetMemory());
    xalanc::XalanTransformer::initialize(GetMemory());
    state = State::kRunning;
    if (loan.IsUsed()) StopBoth();  // there isn't enough memory
  } catch (xercesc::SAXParseException const&) {
  } catch (std::bad_alloc const&) {
  }
  return state == State::kRunning;
}

int TerminatePlatform() {
  std::lock_guard lock(mutex);
  if (state != State::kRunning) return state == State::kStopped;
  try {
    ParserMemory::Loan const loan(GetMemory());
    StopBoth();
  } catch (...) {
    return 0;
  }
  return 1;
}

int TranscodeToUTF16(char const* text, unsigned length, char16_t* out) {
  orvane_api::String units(text, static_cast<int>(length));
  *std::copy(units.View().begin(), units.View().end(), out) = 0;
  return 1;
}

}  // namespace orvane_parser
