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
  /// What `Process` is asked for. Under `kConfigurationKey` are the options, or null.
  enum Operation : int {
    kParse = 20,            ///< Reads the stream under `kSourceKey`.
    kTransformExport = 28,  ///< Replaces the document in that stream by what the style sheets make of it.
    kSelect = 29,           ///< Has the keys of `SelectionKey`.
    kForgetSelection = 30,  ///< What was kept of an object for selections may go.
  };
  static constexpr int kSourceKey = 8;

  /// A selection finds an `Object` and a `String` as the expression, and appends what it selects to an
  /// `Array<Handle>` and an `Array<String>`. A parser may put a single text into another `String` instead.
  enum SelectionKey : int {
    kContextKey = 2,
    kIsChangedKey = 5,  ///< An `int`: whether the document changed since it was read.
    kObjectsKey = 10,
    kExpressionKey = 12,
    kTextKey = 13,
    kTextsKey = 14,
  };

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
