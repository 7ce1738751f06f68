#include "orvane/core/parser_platform.h"

#include <algorithm>
#include <mutex>
#include <new>
#include <xalanc/XalanTransformer/XalanTransformer.hpp>
#include <xercesc/framework/MemoryManager.hpp>
#include <xercesc/sax/SAXParseException.hpp>
#include <xercesc/util/PlatformUtils.hpp>

#include "orvane/core/allocator.h"
#include "orvane/core/string.h"

namespace orvane_parser {
namespace {

class ParserMemory : public xercesc::MemoryManager {
 public:
  MemoryManager* getExceptionMemoryManager() override { return this; }
  void* allocate(XMLSize_t size) override {
    void* block = orvane_api::Allocator::allocate(size);
    if (!block) throw std::bad_alloc();  // the parser cleans up after any exception but its own for this
    return block;
  }
  void deallocate(void* block) override {
    if (block) orvane_api::Allocator::deallocate(block);
  }
};

std::mutex mutex;
bool started = false;

}  // namespace

int InitialisePlatform() {
  std::lock_guard lock(mutex);
  if (started) return 1;
  static auto& memory = *new ParserMemory;  // what the parser keeps until the process ends goes back there
  try {
    xercesc::XMLPlatformUtils::Initialize("en_US", nullptr, nullptr, &memory);
    xalanc::XalanTransformer::initialize(memory);
  } catch (xercesc::SAXParseException const&) {
    return 0;
  }
  started = true;
  return 1;
}

int TerminatePlatform() {
  std::lock_guard lock(mutex);
  if (!started) return 1;
  try {
    // The processor stands on the parser, so it goes first.
    xalanc::XalanTransformer::terminate();
    xercesc::XMLPlatformUtils::Terminate();
  } catch (...) {
    return 0;
  }
  started = false;
  return 1;
}

int TranscodeToUTF16(char const* text, unsigned length, char16_t* out) {
  orvane_api::String units(text, static_cast<int>(length));
  *std::copy(units.View().begin(), units.View().end(), out) = 0;
  return 1;
}

}  // namespace orvane_parser
