#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "orvane/core/allocator.h"
#include "orvane/core/result.h"
#include "orvane/documents/plugin.h"

namespace orvane_api {

class ParserImpl;

/// The base of plug-ins that read documents. A derived parser serves `kParse`: it reads the stream and calls
/// `StartElement`, `Characters` and `EndElement` for each tag and text. From these, this class builds the
/// objects. An instance serves one load.
///
/// The library reads all documents of its own format with the most derived parser, which must therefore read
/// XML. For another format, write an `Adapter`. It may turn a file into the text of a document, and pass that
/// to `LoadDocument`.
class ORVANE_EXPORT Parser : public Allocator {
 public:
  /// The operations of `Process`. Under `kConfigurationKey` each finds the options, or null.
  enum Operation : int {
    kParse = 20,            ///< Reads the stream under `kSourceKey`.
    kTransformExport = 28,  ///< Replaces the document in that stream with the output of the style sheets.
    kSelect = 29,           ///< Evaluates an expression; its arguments have the keys of `SelectionKey`.
    kForgetSelection = 30,  ///< Frees what the parser has cached of an object for selections.
  };
  static constexpr int kSourceKey = 8;

  /// The arguments of `kSelect`.
  enum SelectionKey : int {
    kContextKey = 2,      ///< The `Object` from which the expression starts.
    kIsChangedKey = 5,    ///< An `int`: whether the document changed since it was read.
    kObjectsKey = 10,     ///< An `Array<Handle>`, to which the parser appends the selected objects.
    kExpressionKey = 12,  ///< A `String`.
    kTextKey = 13,        ///< A `String`: the parser may put a single text here instead of into the array.
    kTextsKey = 14,       ///< An `Array<String>`, to which the parser appends the selected texts.
  };

  /// The names of a tag's attributes, or their values in the same order.
  using Texts = std::span<std::u16string_view const>;

  Parser();
  Parser(Parser const&) = delete;
  Parser& operator=(Parser const&) = delete;
  virtual ~Parser();

  virtual PluginDescriptor* GetPluginDescriptor() const;
  /// Reports error 6 for every operation: a derived parser calls it for those that it doesn't serve itself.
  virtual void Process(PluginProcessData* data);

  /// The base of all parsers' descriptors, for `PluginDescriptor::SetBase`.
  static PluginDescriptor* GetStaticPluginDescriptor();

  ParserImpl* GetImplementation() const { return impl_.get(); }

  // Pass names as the document writes them, with their prefixes, and declarations of namespaces as
  // attributes. `result` takes the errors of the document. Each function throws `Exception` when the load
  // can't go on.

  void StartElement(std::u16string_view name, Texts names, Texts values, Result& result);
  /// Takes a text, which may come in any number of pieces.
  void Characters(std::u16string_view text, Result& result);
  void EndElement(std::u16string_view name, Result& result);

 private:
  std::unique_ptr<ParserImpl> impl_;
};

}  // namespace orvane_api
