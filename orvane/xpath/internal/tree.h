#pragma once

#include <string_view>
#include <utility>

#include "orvane/model/internal/classes/field_order.h"
#include "orvane/model/internal/encoding/value_text.h"
#include "orvane/model/internal/objects/class_data.h"
#include "orvane/xpath/internal/expression.h"
#include "orvane/xpath/internal/node.h"

namespace orvane_xpath {

using orvane_api::ClassData;
using orvane_api::ClassDescriptorImpl;
using orvane_api::ElementName;
using orvane_api::FieldOrder;
using orvane_api::TextBuffer;

/// The numbers that a node and all below it have in a row.
struct Extent {
  std::uint64_t first, last;
};

/// What expressions ask of a document, which must not change meanwhile.
///
/// Elements and texts come in the order in which the document is written, and before those of an object its
/// attributes: the one that was set last first, and its id at the end.
class Tree {
 public:
  explicit Tree(Object* object);
  Tree(Tree const&) = delete;
  Tree& operator=(Tree const&) = delete;

  Node GetDocument() const { return Node(Node::kDocument, root_, nullptr); }
  Node GetElement(Object* object) const;
  /// Nothing for the document.
  Node GetParent(Node node) const;
  bool IsBelow(Node node, Node above) const;
  /// A number that tells the place of a node among those with the same parent.
  std::uint64_t GetPlace(Node node);
  /// Those in the order of the whole document, in which the first call numbers all nodes but attributes. An
  /// attribute has the number of its element: what that holds comes behind it.
  Extent GetExtent(Node node);

  /// Whether a node on the axis of a step is what its test asks for.
  bool Passes(Node node, Step const& step);
  /// How many nodes have been looked at.
  std::size_t GetSteps() const { return steps_; }
  /// The name without its prefix.
  String GetName(Node node);
  String GetPrefix(Node node);
  String GetNamespace(Node node);

  /// The text of a node and of all below it, valid until the buffer changes.
  std::string_view GetText(Node node, TextBuffer& buffer);
  double GetNumber(Node node);

  /// Answers false when it was stopped.
  bool ForEachAttribute(Node node, Visit visit) const;

  /// The object that has an id, the first of several. Nothing when there is none.
  Node FindById(std::string_view id) const;
  /// Whether several objects have the same id somewhere.
  bool HasTwins() const;

  /// Makes a set of nodes that come in any order and more than once. It looks only at them and what is above.
  void Sort(NodeSet& set);

 private:
  friend class Walker;

  /// What the elements of one class are called in one field.
  struct Tag {
    FieldDescriptor const* field = nullptr;
    short classValue = 0;
    ElementName elementName = ElementName::kUnset;
    String const* name = nullptr;
    ClassDescriptorImpl* namespaceClass = nullptr;
  };

  Tag const& GetTag(Node element);
  FieldOrder& GetOrder(ClassData& store);
  void NumberAll();

  Object* root_;
  Tag tags_[64];  // by hash, the latest only
  HashMapOf<short, FieldOrder> orders_;
  VectorOf<std::pair<Node, Extent>> extents_;  // by node
  TextBuffer number_;
  std::size_t steps_ = 0;
};

/// Steps through what lies below a node, in the order of documents. Backwards, it has the last children come
/// first.
class Walker {
 public:
  enum Scope { kElements, kElementsAndTexts };
  enum Direction { kForwards, kBackwards };
  Walker(Tree& tree, Scope scope, Direction direction = kForwards)
      : tree_(tree), scope_(scope), direction_(direction) {}

  /// Has the children of a node come next.
  void Enter(Node node);
  /// Has the siblings come next that a node has on the way: behind it, or else before it.
  void EnterBeside(Node node);
  /// Nothing at the end.
  Node Next();
  /// How deep the node lies that came last. What lies below a node is deeper until a node comes that isn't.
  std::size_t GetDepth() const { return depth_; }

 private:
  struct Place {
    Object* object;
    FieldDescriptor* field;  // that holds elements, or the value of one
    std::uint32_t next;      // on the way
    bool isText;
  };

  Tree& tree_;
  Scope scope_;
  Direction direction_;
  VectorOf<Place> places_;
  std::size_t depth_ = 0;
};

/// What a walk has to come to for a test.
inline Walker::Scope GetScope(NodeTest const& test) {
  bool const findsTexts = test.kind == NodeTest::kAnyNode || test.kind == NodeTest::kText;
  return findsTexts ? Walker::kElementsAndTexts : Walker::kElements;
}

}  // namespace orvane_xpath
