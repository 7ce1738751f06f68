#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "orvane/core/allocator.h"
#include "orvane/core/result.h"
#include "orvane/documents/plugin.h"

namespace orvane_api {

class ParserImpl;

/// The base of plug-ins that read documents. A derived parser serves `kParse`: it reads the stream and
/// reports what it meets, tag by tag, and this class builds the objects from that. An instance serves one
/// load.
class ORVANE_EXPORT Parser : public Allocator {
 public:
  /// What `Process` is asked for. `kParse` finds the stream under key 8, and the load's options, or null,
  /// under key 1.
  enum Operation : int {
    kParse = 20,
    kTransformExport = 28,
    kSelect = 29,
    kForgetSelection = 30,
  };
  static constexpr int kSourceKey = 8;

  /// The names or the values of a tag's attributes, in the same order.
  using Texts = std::span<std::u16string_view const>;

  Parser();
  Parser(Parser const&) = delete;
  Parser& operator=(Parser const&) = delete;
  virtual ~Parser();

  virtual PluginDescriptor* GetPluginDescriptor() const;
  /// Answers every operation with code 6: a derived parser hands on what it doesn't serve itself.
  virtual void Process(PluginProcessData* data);

  /// The descriptor that every parser's own names as its base.
  static PluginDescriptor* GetStaticPluginDescriptor();

  ParserImpl* GetImplementation() const { return impl_.get(); }

  // The names are as the document writes them, with prefixes, and declarations of namespaces are among the
  // attributes. What is wrong with the document goes into the result; each of these throws `Exception` when
  // the load can't go on.

  void StartElement(std::u16string_view name, Texts names, Texts values, Result& result);
  /// May come in any number of pieces.
  void Characters(std::u16string_view text, Result& result);
  void EndElement(std::u16string_view name, Result& result);

 private:
  std::unique_ptr<ParserImpl> impl_;
};

}  // namespace orvane_api
