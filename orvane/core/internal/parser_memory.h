#pragma once

#include <xercesc/framework/MemoryManager.hpp>

namespace orvane_parser {

/// Gives the XML parser and the XSLT processor their memory from `Allocator`.
///
/// A failed allocation while they start or stop would end the program. So while a `Loan` lives, malloc
/// provides the memory that `Allocator` refuses.
class ParserMemory : public xercesc::MemoryManager {
 public:
  class Loan {
   public:
    explicit Loan(ParserMemory& memory) : memory_(memory) { memory.isLending_ = true; }
    Loan(Loan const&) = delete;
    Loan& operator=(Loan const&) = delete;
    ~Loan() { memory_.isLending_ = false; }

    /// Whether blocks from malloc are in use.
    bool IsUsed() const { return memory_.lent_; }

   private:
    ParserMemory& memory_;
  };

  MemoryManager* getExceptionMemoryManager() override { return this; }
  void* allocate(XMLSize_t size) override;
  void deallocate(void* block) override;

 private:
  struct Lent;

  void* Lend(XMLSize_t size);
  bool TakeBack(void* block);

  bool isLending_ = false;
  Lent* lent_ = nullptr;
};

}  // namespace orvane_parser
