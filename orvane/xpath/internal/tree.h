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

/// The numbers of a node and of all nodes below it, which follow one another.
struct Extent {
  std::uint64_t first, last;
};

/// A document as expressions see it. It must not change while this object is in use.
///
/// Elements and texts have the order in which the document is written. The attributes of an object come
/// before its content: the one that was set last comes first, the id last.
class Tree {
 public:
  explicit Tree(Object* object);
  Tree(Tree const&) = delete;
  Tree& operator=(Tree const&) = delete;

  Node GetDocument() const { return Node(Node::kDocument, root_, nullptr); }
  Node GetElement(Object* object) const;
  /// An empty node for the document.
  Node GetParent(Node node) const;
  bool IsBelow(Node node, Node above) const;
  /// A number by which nodes with the same parent are sorted.
  std::uint64_t GetPlace(Node node);
  /// The numbers of a node in the order of the whole document. The first call numbers all nodes but
  /// attributes. An attribute has the number of its element, as the element's content comes after it.
  Extent GetExtent(Node node);

  /// Whether a node on the axis of a step passes the node test.
  bool Passes(Node node, Step const& step);
  /// The number of nodes that were visited so far.
  std::size_t GetSteps() const { return steps_; }
  /// The name without its prefix.
  String GetName(Node node);
  String GetPrefix(Node node);
  String GetNamespace(Node node);

  /// The text of a node and of all below it, valid until the buffer changes.
  std::string_view GetText(Node node, TextBuffer& buffer);
  double GetNumber(Node node);

  /// Returns false when `visit` stopped it.
  bool ForEachAttribute(Node node, Visit visit) const;

  /// The first object with this id; an empty node when there is none.
  Node FindById(std::string_view id) const;
  /// Whether any id belongs to several objects.
  bool HasTwins() const;

  /// Sorts nodes into the order of the document and removes duplicates. Visits only them and the nodes above.
  void Sort(NodeSet& set);

 private:
  friend class Walker;

  /// The element name of one class's objects in one field.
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
  Tag tags_[64];  // a cache by hash, with the latest only
  HashMapOf<short, FieldOrder> orders_;
  VectorOf<std::pair<Node, Extent>> extents_;  // by node
  TextBuffer number_;
  std::size_t steps_ = 0;
};

/// Walks through the nodes below a node in the order of the document. Backwards, the last children come
/// first.
class Walker {
 public:
  enum Scope { kElements, kElementsAndTexts };
  enum Direction { kForwards, kBackwards };
  Walker(Tree& tree, Scope scope, Direction direction = kForwards)
      : tree_(tree), scope_(scope), direction_(direction) {}

  /// Makes the children of a node come next.
  void Enter(Node node);
  /// Makes the siblings of a node come next: those after it or, backwards, those before it.
  void EnterBeside(Node node);
  /// An empty node at the end.
  Node Next();
  /// The depth of the last node that `Next` returned. Later nodes lie below it as long as they are deeper.
  std::size_t GetDepth() const { return depth_; }

 private:
  struct Place {
    Object* object;
    FieldDescriptor* field;  // that holds elements, or the value of one
    std::uint32_t next;      // child; for a value, 1 after it was returned
    bool isText;
  };

  Tree& tree_;
  Scope scope_;
  Direction direction_;
  VectorOf<Place> places_;
  std::size_t depth_ = 0;
};

/// The nodes that a walk must visit for a node test.
inline Walker::Scope GetScope(NodeTest const& test) {
  bool const findsTexts = test.kind == NodeTest::kAnyNode || test.kind == NodeTest::kText;
  return findsTexts ? Walker::kElementsAndTexts : Walker::kElements;
}

}  // namespace orvane_xpath
