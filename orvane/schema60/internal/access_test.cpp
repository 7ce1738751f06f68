/*
 * Tests the accessors through generated classes such as `Colour`, `Managed` and `InstanceGraph`,
 * not through the access objects themselves. Each test builds its own objects, and there is no
 * shared fixture. Some tests change state of the whole process, namely a field's length in its
 * class or a function among the document services, and set it back before they end. Many checks
 * compare numeric codes, because accessors report a problem as an error, as a warning that still
 * counts as `Ok`, or as an exception.
 */
#include "orvane/schema60/internal/access.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <utility>
#include <vector>

#include "orvane/core/exception.h"
#include "orvane/core/reference.h"
#include "orvane/model/internal/services.h"
#include "orvane/schema60/main.h"

namespace orvane60 {
namespace {

using orvane_api::Array;
using orvane_api::Exception;
using orvane_api::Handle;
using orvane_api::Object;
using orvane_api::Result;
using orvane_api::String;
using orvane_api::Transf;
using orvane_api::Vector;
using testing::ElementsAre;

/// For matchers, which know the standard containers only.
template <class T>
std::vector<T> All(Array<T> const& array) {
  return {array.begin(), array.end()};
}

template <class Call>
int CodeThrownBy(Call call) {
  try {
    call();
  } catch (Exception const& exception) {
    return exception.GetCode();
  }
  // A call that throws nothing gives 0, so a missing exception fails the comparison with 16.
  // Exceptions of other types are not caught here.
  return 0;
}

TEST(Accessors, NumbersReadAsTheirDefaultUntilSet) {
  Colour colour;
  EXPECT_EQ(colour.GetAlpha(), 1.0);
  // A default counts as a value: the field is there although nothing has set it.
  EXPECT_TRUE(colour.HasAlpha());
  EXPECT_TRUE(colour.SetAlpha(0.5).Ok());
  EXPECT_EQ(colour.GetAlpha(), 0.5);
  EXPECT_TRUE(colour.UnsetAlpha().Ok());
  // Unsetting goes back to the default of 1, not to 0.
  EXPECT_EQ(colour.GetAlpha(), 1.0);

  Circle circle;
  // This field has no default, so it reads as 0 and counts as absent until it is set.
  EXPECT_EQ(circle.GetRadius(), 0.0);
  EXPECT_FALSE(circle.HasRadius());
  circle.SetRadius(2);
  EXPECT_TRUE(circle.HasRadius());

  Visibility visibility;
  EXPECT_EQ(visibility.GetValue(), 1);
  visibility.SetValue(-3);
  // The -3 isn't kept as given: it reads back as 0, so a negative number is false here.
  EXPECT_EQ(visibility.GetValue(), 0);

  PartBreakdownElement element;
  EXPECT_EQ(element.GetSequence(), 1);
  element.SetSequence(7);
  // A plain integer, by contrast, comes back as it was set.
  EXPECT_EQ(element.GetSequence(), 7);
}

TEST(Accessors, AFieldOfAnotherFormHasNoSingleNumber) {
  auto* const circles = orvane_api::ClassDescriptor::FindByName("Circle");
  // Changes the descriptor that every `Circle` shares, which is why the length is set back below.
  circles->SetFieldLength("radius", 3);
  Circle circle;
  EXPECT_TRUE(circle.SetAttributeValue("radius", "1 2 3").Ok());
  // Three values are not in the form of one number, so the short path of `Number::Get` declines,
  // the general read yields nothing, and the initial 0 is returned.
  EXPECT_EQ(circle.GetRadius(), 0.0);
  EXPECT_TRUE(circle.SetRadius(2).HasError());
  // Must come before the last checks, which need a single number again, and keeps the change from
  // reaching other tests.
  circles->SetFieldLength("radius", 1);
  EXPECT_TRUE(circle.SetRadius(2).Ok());
  EXPECT_EQ(circle.GetRadius(), 2.0);
}

/// Casts objects to wrong classes on purpose, so the sanitizer must not look.
__attribute__((no_sanitize("vptr"))) void UseAsAnotherClass() {
  Product product;
  Object* const found = &product;  // like the target of a reference
  auto* const circle = static_cast<Circle*>(found);
  // `Product` lacks the field, so the key falls back on the name and the lookup answers 525.
  // Reading has no such channel and gives 0.
  EXPECT_EQ(circle->SetRadius(2).GetCode(), 525);
  EXPECT_EQ(circle->GetRadius(), 0.0);
  auto* const instance = static_cast<ProductInstance*>(found);
  EXPECT_EQ(instance->SetQuantity(2).GetCode(), 525);
  EXPECT_TRUE(instance->SetPartURI("x.xml").HasError());
  EXPECT_EQ(instance->GetPartURI(), u"");
  InstanceGraph graph;
  // The message names the object's real class, although the C++ type of the argument is
  // `ProductInstance`.
  EXPECT_STREQ(graph.AddInstance(instance).GetMessage(),
               "Cannot add child of type: Product to parent of type: InstanceGraph.");
  ProductDef definition;
  Object* const owned = definition.AddProductView();
  // The owner is reported before the class: this child is cast to a wrong class too, yet the
  // message speaks of its owner only.
  EXPECT_STREQ(graph.AddInstance(static_cast<ProductInstance*>(owned)).GetMessage(),
               "Object already has owner");
  String text;
  EXPECT_TRUE(product.GetXML(text, nullptr).Ok());
  // The refused calls must leave no trace in the object, so neither name may turn up in its XML.
  EXPECT_EQ(text.Find("radius"), -1);
  EXPECT_EQ(text.Find("quantity"), -1);
}

// The casts stand in a function of their own because the attribute that turns the check off
// applies to a function, and the macro writes the test's body itself.
TEST(Accessors, AnObjectOfAnotherClassLacksTheField) { UseAsAnotherClass(); }

TEST(Accessors, TextsAndEnumerations) {
  DocumentBase document;
  EXPECT_EQ(document.GetLanguage(), u"en");
  Product product;
  EXPECT_EQ(product.GetSource(), eProductSourceEnumUnset);
  EXPECT_TRUE(product.SetSource(eProductSourceEnumMake).Ok());
  EXPECT_EQ(product.GetSource(), eProductSourceEnumMake);

  // A text outside the enumeration is stored all the same. Code 523 is a warning, so `Ok` stays
  // true and the value reads back as given.
  Result const outside = product.SetSource("lease");
  EXPECT_TRUE(outside.Ok());
  EXPECT_EQ(outside.GetCode(), 523);
  EXPECT_EQ(product.GetSource().ToString(), u"lease");

  product.SetDescription(u"a bolt");
  EXPECT_EQ(product.GetDescription(), u"a bolt");
  // Setting an empty text has the effect of unsetting the field.
  product.SetDescription(u"");
  EXPECT_FALSE(product.HasDescription());
}

TEST(Accessors, SeveralValues) {
  Colour colour;
  // One element more than the colour has values. The last 9 shows that the accessor writes no
  // further than three.
  double rgb[4] = {9, 9, 9, 9};
  Result const unset = colour.GetAmbient(rgb);
  EXPECT_TRUE(unset.Ok());
  // Code 2 with `Ok` is a warning: nothing was found, and the buffer keeps its nines.
  EXPECT_EQ(unset.GetCode(), 2);
  EXPECT_THAT(rgb, ElementsAre(9, 9, 9, 9));
  double const blue[] = {0, 0.25, 1};
  EXPECT_EQ(colour.SetAmbient(blue).GetCode(), 0);
  EXPECT_EQ(colour.GetAmbient(rgb).GetCode(), 0);
  EXPECT_THAT(rgb, ElementsAre(0, 0.25, 1, 9));
  // Null unsets the field instead of failing.
  EXPECT_EQ(colour.SetAmbient(nullptr).GetCode(), 0);
  EXPECT_FALSE(colour.HasAmbient());

  BSplineCurve curve;
  double const knots[] = {0, 0, 1, 1};
  curve.SetKnots(Array<double>(4, knots));
  Array<double> read;
  // The 5 is there to show that reading replaces what the array held.
  read.Add(5);
  curve.GetKnots(read);
  EXPECT_THAT(All(read), ElementsAre(0, 0, 1, 1));

  CoordinateSystem system;
  Vector axis;
  system.GetXAxis(axis);
  // An axis that was never set reads as its default.
  EXPECT_EQ(axis, Vector(1, 0, 0));
  system.SetXAxis(Vector(0, 1, 0));
  system.GetXAxis(axis);
  EXPECT_EQ(axis, Vector(0, 1, 0));
  // Beyond the range of stored numbers: -1e40 comes back limited to -1e36.
  axis.x() = -1e40;
  system.SetXAxis(axis);
  system.GetXAxis(axis);
  EXPECT_EQ(axis.x(), -1e36);

  ViewControl control;
  Transf matrix;
  // An empty text and one with too few numbers must look the same to the caller: an error that
  // names the field, where other compound values only warn.
  for (char const* incomplete : {"", "1 2 3"}) {
    control.SetAttributeValue("ViewMatrix", String(incomplete));
    EXPECT_STREQ(control.GetViewMatrix(matrix).GetMessage(), "ViewMatrix has not been set.");
    EXPECT_FALSE(control.GetViewMatrix(matrix).Ok());
  }
  EXPECT_TRUE(control.SetViewMatrix(Transf(Vector(1, 2, 3))).Ok());
  EXPECT_TRUE(control.GetViewMatrix(matrix).Ok());
  EXPECT_EQ(matrix.GetTranslation(), Vector(1, 2, 3));
}

TEST(Accessors, ASingleChildIsNeverReplaced) {
  MassProperties properties;
  EXPECT_EQ(properties.GetArea(), nullptr);
  EXPECT_EQ(properties.SetArea(nullptr).GetCode(), 2);

  Area* area = properties.AddArea();
  ASSERT_NE(area, nullptr);
  EXPECT_EQ(area->GetOwner(), &properties);
  EXPECT_EQ(properties.GetArea(), area);
  // A second child can't be made while the first is there; null tells the caller so.
  EXPECT_EQ(properties.AddArea(), nullptr);

  // Lives on the stack, so a refused call must not take it over: the owner would delete it a
  // second time.
  Area other;
  EXPECT_STREQ(properties.SetArea(&other).GetMessage(),
               "Cannot add child of type: Area to parent of type: MassProperties.");
  EXPECT_EQ(properties.GetArea(), area);
  properties.DeleteArea();
  EXPECT_EQ(properties.GetArea(), nullptr);
}

TEST(Accessors, ListsOfChildrenKeepTheirOrder) {
  Bound bound;
  Bound* const first = bound.AddBound();
  // Created here but owned by `bound` once it has been added, so the test doesn't delete it.
  Bound* const second = new Bound;
  EXPECT_TRUE(bound.AddBound(second).Ok());
  Bound* const third = bound.AddBound();
  Array<Bound*> bounds;
  // This null must be gone afterwards, since `GetBounds` empties the array before it fills it.
  bounds.Add(nullptr);
  bound.GetBounds(bounds);
  EXPECT_THAT(All(bounds), ElementsAre(first, second, third));
  EXPECT_EQ(bound.GetBound(1), second);
  // Reading outside the list gives null, while deleting there throws 16, as checked below.
  EXPECT_EQ(bound.GetBound(3), nullptr);
  EXPECT_EQ(bound.GetBound(-1), nullptr);

  bound.DeleteBound(1);
  bound.GetBounds(bounds);
  EXPECT_THAT(All(bounds), ElementsAre(first, third));
  EXPECT_EQ(CodeThrownBy([&] { bound.DeleteBound(2); }), 16);
  EXPECT_EQ(CodeThrownBy([&] { bound.DeleteBound(-1); }), 16);
  // Deleting null does nothing. Two children are left at this point, and only the removal of
  // `first` brings the count to 1.
  bound.DeleteBound(static_cast<Bound*>(nullptr));
  bound.DeleteBound(first);
  EXPECT_EQ(bound.NumberOfBounds(), 1);
  bound.DeleteBounds();
  EXPECT_EQ(bound.NumberOfBounds(), 0);
}

TEST(Accessors, NewChildrenAreOfExactlyTheFieldsClass) {
  And expression;
  LogicalExpression* const child = expression.AddLogicalExpression();
  ASSERT_NE(child, nullptr);
  // The pointer's type proves nothing, since the accessor casts whatever was made; the class has
  // to be asked.
  EXPECT_TRUE(child->Is(orvaneClassLogicalExpression));
}

TEST(Accessors, AListAsASingleChild) {
  Representation representation;
  EXPECT_TRUE(representation.SetInternalRep(new ZQRep).Ok());
  // Refused because the list already has a child, so it can stay on the stack.
  ZQRep second;
  EXPECT_STREQ(representation.SetInternalRep(&second).GetMessage(),
               "Cannot add child of type: InternalRep to parent of type: Representation.");
  EXPECT_EQ(representation.GetInternalRep(), representation.GetInternalRep(0));
  representation.AddInternalRep();
  representation.DeleteInternalRep();
  // Deleting as a single child works only when there is exactly one. With two in the list the call
  // leaves both.
  EXPECT_EQ(representation.NumberOfInternalReps(), 2);
}

TEST(Accessors, AReferenceByURI) {
  Document document;
  auto* const path = static_cast<InstancePath*>(new InstancePath);
  ASSERT_TRUE(document.AddAttribOwner(path).Ok());
  auto* const target = new AbsoluteOccurrence;
  ASSERT_TRUE(document.AddAttribOwner(target).Ok());

  // Starts with a target, so that the check for null proves that the failed read cleared the
  // handle.
  Handle handle(&document);
  EXPECT_EQ(path->GetAbsoluteOccurrenceURI(handle).GetCode(), 2);
  EXPECT_EQ(handle.GetObject(), nullptr);

  EXPECT_TRUE(path->SetAbsoluteOccurrenceURI(Handle(target)).Ok());
  // The target lies in the same document, so its URI is just `#` and the id.
  EXPECT_EQ(path->GetAbsoluteOccurrenceURI(), String(u"#") += target->GetId());
  EXPECT_EQ(path->GetAbsoluteOccurrenceURI(handle).GetCode(), 0);
  // A reference set from a handle knows its target at once, with no call to resolve it.
  EXPECT_EQ(handle.GetObject(), target);

  EXPECT_TRUE(path->DeleteAbsoluteOccurrenceURI().Ok());
  EXPECT_FALSE(path->HasAbsoluteOccurrenceURI());
}

TEST(Accessors, ListsOfReferencesByURI) {
  Managed managed;
  // Starts with a target again, this time to show that an index outside leaves the handle alone.
  Handle handle(&managed);
  // An unset list reports the 7 of reading it before the 16 for the index; a filled list gives 16
  // further down.
  EXPECT_EQ(managed.GetAccessURI(0, handle).GetCode(), 7);
  EXPECT_EQ(handle.GetObject(), &managed);
  EXPECT_EQ(CodeThrownBy([&] { managed.GetAccessURI(0); }), 16);
  EXPECT_EQ(managed.SetAccessURI(0, u"a").GetCode(), 7);

  // `%25` is an escaped percent sign: unescaping the second text once gives `b%41`, and doing it
  // twice would give `bA`.
  for (char16_t const* uri : {u"a", u"b%2541", u"c"}) EXPECT_TRUE(managed.AddAccessURI(uri).Ok());
  EXPECT_EQ(managed.NumberOfAccessURIs(), 3);
  // Setting one leaves the others as they are: a text is unescaped once only.
  String const kept = managed.GetAccessURI(1);
  EXPECT_TRUE(managed.SetAccessURI(0, u"first").Ok());
  EXPECT_EQ(managed.GetAccessURI(0), u"first");
  EXPECT_EQ(managed.GetAccessURI(1), kept);

  EXPECT_EQ(managed.SetAccessURI(3, u"d").GetCode(), 16);
  EXPECT_EQ(managed.DeleteAccessURI(-1).GetCode(), 16);
  // An empty text removes the entry: three become two, and `c` moves from index 2 to 1.
  EXPECT_TRUE(managed.SetAccessURI(1, u"").Ok());
  EXPECT_EQ(managed.NumberOfAccessURIs(), 2);
  EXPECT_EQ(managed.GetAccessURI(1), u"c");
  EXPECT_TRUE(managed.DeleteAccessURI(0).Ok());
  EXPECT_EQ(managed.GetAccessURI(0), u"c");
  EXPECT_TRUE(managed.DeleteAccessURI(0).Ok());
  // A list that has lost its last entry counts as unset.
  EXPECT_FALSE(managed.HasAccessURIs());
}

TEST(Accessors, AURISetByPositionReplacesTheWholeEntry) {
  Product target;
  target.SetId(u"id7");
  Managed managed;
  managed.AddAccessURI(Handle(&target));
  Handle handle;
  managed.GetAccessURI(0, handle);
  EXPECT_EQ(handle.GetObject(), &target);
  // The new text must also drop the known target; otherwise the handle would still lead to
  // `target`.
  managed.SetAccessURI(0, u"elsewhere");
  managed.GetAccessURI(0, handle);
  EXPECT_EQ(handle.GetObject(), nullptr);
}

TEST(Accessors, AskingForOneURIResolvesAllThatHaveNoTarget) {
  // Static because the replacement service below captures nothing and still has to reach both
  // variables.
  static Product* target;
  static int count;
  auto& resolve = orvane_api::GetDocumentServices().resolve;
  auto const former = std::exchange(resolve, [](orvane_api::ExternalRep& uri, Object* owner, auto*,
                                                orvane_api::Configuration*, int, Result&) {
    // Every URI but `missing` finds the current target, so one entry can be kept open on purpose.
    if (uri.GetString(owner) != u"missing") uri.SetTarget(target);
    ++count;
  });
  auto const countAfter = [&](Managed& managed, auto change) {
    change();
    // Reset after the change, so only the calls that resolving makes are counted.
    count = 0;
    for (int i = 0; i < managed.NumberOfAccessURIs(); ++i) {
      Handle handle;
      EXPECT_TRUE(managed.ResolveAccessURI(i, handle, nullptr).Ok());
      EXPECT_EQ(handle.GetObject(), target);
    }
    return count;
  };
  auto first = std::make_unique<Product>();
  Product second;
  target = first.get();
  Managed managed;
  for (char16_t const* uri : {u"a", u"b", u"c"}) managed.AddAccessURI(uri);
  // The first call resolves all three entries and the other two find nothing to do: 3 + 0 + 0.
  EXPECT_EQ(countAfter(managed, [] {}), 3);
  EXPECT_EQ(countAfter(managed, [] {}), 0);
  // The exact number is left open: the changed entry must be resolved again, and the others may
  // be.
  EXPECT_GT(countAfter(managed, [&] { managed.SetAccessURI(1, u"d"); }), 0);
  EXPECT_EQ(countAfter(managed, [] {}), 0);
  // Switched before `first` is destroyed, so that the service never hands out a deleted product.
  // The entries that lose their target must then be resolved to `second`.
  target = &second;
  EXPECT_GT(countAfter(managed, [&] { first.reset(); }), 0);

  // A missing target is searched for on each call. References that are added later are resolved, too.
  managed.SetAccessURI(1, u"missing");
  count = 0;
  Handle handle;
  for (int i : {0, 1, 2}) managed.ResolveAccessURI(i, handle, nullptr);
  // The entries at 0 and 2 keep their targets, so each of the three calls searches for the missing
  // one only.
  EXPECT_EQ(count, 3);
  managed.DeleteAccessURI(1);
  // Two resolved entries and the new `e` remain, so one call to the service is enough.
  EXPECT_EQ(countAfter(managed, [&] { managed.AddAccessURI(u"e"); }), 1);
  resolve = former;
}

TEST(Accessors, EmptyReferencesThatCountAsSet) {
  auto& keepsEmpty = orvane_api::GetDocumentServices().keepsEmptyAttributes;
  // Makes empty attributes count as set until the former function is put back at the end.
  auto const former = std::exchange(keepsEmpty, [] { return true; });
  Managed managed;
  managed.AddAccessURI(u"a");
  managed.AddAccessURI(u"b");
  managed.SetAccessURI(0, u"");
  // The empty entry keeps its place now, where by default it would have been removed.
  EXPECT_EQ(managed.NumberOfAccessURIs(), 2);
  managed.DeleteAccessURI(0);
  EXPECT_EQ(managed.NumberOfAccessURIs(), 1) << "deleting leaves no empty one";
  // Adding an empty reference is refused even so, and the count stays at 1.
  EXPECT_EQ(managed.AddAccessURI(u"").GetCode(), 2);
  EXPECT_EQ(managed.NumberOfAccessURIs(), 1);

  Line line;
  line.AddEntityURI(u"a");
  // Replacing the whole list by an empty text leaves one empty entry instead of none.
  EXPECT_TRUE(line.SetEntityURI(u"").Ok());
  EXPECT_EQ(line.NumberOfEntityURIs(), 1);
  EXPECT_EQ(line.GetEntityURI(), u"");
  keepsEmpty = former;
}

TEST(Accessors, HandlesThatAListCantHoldAreRefused) {
  Managed managed;
  managed.AddAccessURI(u"a");
  int data;
  // A pointer to foreign data has no URI to store. The refusal must leave the old entry as it was.
  EXPECT_EQ(managed.SetAccessURI(0, Handle(&data, u"STEP")).GetCode(), 2);
  EXPECT_EQ(managed.GetAccessURI(0), u"a");
  // An empty handle, by contrast, is accepted and removes the entry.
  EXPECT_TRUE(managed.SetAccessURI(0, Handle()).Ok());
  EXPECT_EQ(managed.NumberOfAccessURIs(), 0);
}

TEST(Accessors, AListOfURIsAsASingleOne) {
  Line line;
  line.AddEntityURI(u"a");
  line.AddEntityURI(u"b");
  // Both earlier entries go; the new reference is the only one left.
  EXPECT_TRUE(line.SetEntityURI(u"c").Ok());
  EXPECT_EQ(line.NumberOfEntityURIs(), 1);
  EXPECT_EQ(line.GetEntityURI(), u"c");
  // Setting the whole list refuses an empty handle, while setting by position takes it as a
  // removal.
  EXPECT_FALSE(line.SetEntityURI(Handle()).Ok());
  EXPECT_EQ(line.GetEntityURI(), u"c");
  line.DeleteEntityURI();
  // The list is empty now, so even its first entry lies outside.
  EXPECT_EQ(CodeThrownBy([&] { line.GetEntityURI(); }), 16);
}

TEST(Accessors, AReferenceById) {
  InstanceGraph graph;
  EXPECT_EQ(graph.GetDisplayControlId(), u"");
  EXPECT_EQ(graph.ResolveDisplayControlRef(nullptr), nullptr);
  // The id needs no object to be accepted; only resolving it gives null.
  EXPECT_EQ(graph.SetDisplayControlId(u"id12"), 1);
  EXPECT_EQ(graph.GetDisplayControlId(), u"id12");
  EXPECT_EQ(graph.ResolveDisplayControlRef(nullptr), nullptr);
  // Null unsets the reference and reports success.
  EXPECT_EQ(graph.SetDisplayControlRef(nullptr), 1);
  EXPECT_FALSE(graph.HasDisplayControlRef());
}

TEST(Accessors, ListsOfReferencesById) {
  InstanceGraph graph;
  ProductInstance* const instances[] = {new ProductInstance, new ProductInstance, new ProductInstance};
  for (ProductInstance* instance : instances) {
    // The instances must join the graph's tree first, since ids are resolved within that tree. The
    // graph owns them from here on.
    ASSERT_TRUE(graph.AddInstance(instance).Ok());
    EXPECT_EQ(graph.AddRootRef(instance), 1);
  }
  EXPECT_EQ(graph.NumberOfRootRefs(), 3);
  EXPECT_EQ(graph.GetRootId(1), instances[1]->GetId());
  EXPECT_EQ(graph.ResolveRootRef(1, nullptr), instances[1]);
  // Resolving outside the list gives null, whereas asking for the id there throws.
  EXPECT_EQ(graph.ResolveRootRef(3, nullptr), nullptr);
  EXPECT_EQ(CodeThrownBy([&] { graph.GetRootId(3); }), 16);
  EXPECT_EQ(CodeThrownBy([&] { graph.RemoveRootRef(-1); }), 16);

  EXPECT_EQ(graph.SetRootId(1, u"nowhere"), 1);
  // The list has three entries, so index 3 is refused with 0; index 1 took the same unknown id.
  EXPECT_EQ(graph.SetRootId(3, u"nowhere"), 0);
  Array<IdObject*> targets;
  graph.ResolveRootRefs(targets, nullptr);
  // The null in the middle keeps the targets in step with the ids.
  EXPECT_THAT(All(targets), ElementsAre(instances[0], nullptr, instances[2]));

  graph.RemoveRootRef(String(u"nowhere"));
  graph.RemoveRootRef(instances[0]);
  Array<String> ids;
  // Must survive, because reading ids appends to the array.
  ids.Add(u"kept");
  graph.GetRootIds(ids);
  EXPECT_THAT(All(ids), ElementsAre(String(u"kept"), instances[2]->GetId()));
  // One entry is left at this point; a null target removes it, and the field counts as unset.
  EXPECT_EQ(graph.SetRootRef(0, nullptr), 1);
  EXPECT_FALSE(graph.HasRootRefs());
}

TEST(Accessors, TheExternalReferenceOfARepresentation) {
  Representation representation;
  Array<Handle> handles;
  EXPECT_EQ(representation.GetExternalRef(handles).GetCode(), 2);
  EXPECT_EQ(representation.NumberOfHandles(), 0);
  EXPECT_EQ(representation.GetHandle(0), nullptr);

  // The format set here comes back as the type of the detached handles below.
  representation.SetFormat(eRepresentationFormatTypeSTEP);
  int data[2];
  representation.AddHandle(&data[0]);
  representation.AddHandle(&data[1]);
  EXPECT_EQ(representation.GetHandle(1), &data[1]);
  EXPECT_EQ(representation.GetHandle(2), nullptr);
  representation.SetExternalRefLoad(5);
  // The 5 isn't kept: the load reads back as 32, and still does after the handles are detached and
  // a URI is set.
  EXPECT_EQ(representation.GetExternalRefLoad(), 32);

  representation.DetachHandles(handles);
  ASSERT_EQ(handles.GetSize(), 2);
  EXPECT_EQ(handles[0], Handle(&data[0], u"STEP"));
  // Detaching hands the pointers over, so the representation holds none afterwards.
  EXPECT_EQ(representation.NumberOfHandles(), 0);

  EXPECT_TRUE(representation.SetExternalRefURI(u"a.step").Ok());
  EXPECT_EQ(representation.GetExternalRefLoad(), 32);
  EXPECT_EQ(representation.GetExternalRefURI(), u"a.step");
  EXPECT_TRUE(representation.DeleteExternalRef().Ok());
  EXPECT_FALSE(representation.HasExternalRefURI());
}

TEST(Constructors, AttachToAnOwnerOrThrow) {
  MassProperties properties;
  // Owned by `properties` from its construction on, so the test must not delete it.
  Area* const area = new Area(&properties);
  EXPECT_EQ(properties.GetArea(), area);
  // A null owner is allowed and leaves the new object free.
  EXPECT_EQ(Area(nullptr).GetOwner(), nullptr);

  Line line;
  try {
    // The constructor throws, so the object never comes to exist and the next line is reached only
    // if the owner wrongly accepts it.
    Area refused(&line);
    ADD_FAILURE();
  } catch (Exception const& exception) {
    EXPECT_EQ(exception.GetCode(), 2);
    // The exception carries the message of the refused attachment unchanged.
    EXPECT_STREQ(exception.GetMessage(), "Cannot add child of type: Area to parent of type: Line.");
  }
}

}  // namespace
}  // namespace orvane60
