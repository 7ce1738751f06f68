// The members of generated classes that are written by hand.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "orvane/core/bound.h"
#include "orvane/core/internal/unicode.h"
#include "orvane/schema60/annotation.h"
#include "orvane/schema60/main.h"

namespace orvane60 {
namespace {

using orvane_api::Array;
using orvane_api::BoxBound;
using orvane_api::SphereBound;
using orvane_api::Vector;
using testing::ElementsAre;

// Copies the values into a standard vector for ElementsAre to match.
std::vector<double> ValuesOf(Bound const& bound) {
  Array<double> values;
  bound.GetValues(values);
  return {values.begin(), values.end()};
}

TEST(Ann3DTextItem, TellsTheFormatThatItIsGiven) {
  Ann3DTextItem item;
  // A refused format is quoted in the message, and the item still reports `ORVANE` afterwards.
  orvane_api::Result const result = item.SetFormat("qZV");
  EXPECT_EQ(result.GetCode(), 523);
  EXPECT_THAT(orvane_api::ToUtf8(result.GetMessage().View()), testing::HasSubstr("\"qZV\""));
  EXPECT_EQ(item.GetFormat().ToString(), "ORVANE");
}

TEST(Bound, HoldsABoxOrASphere) {
  Bound bound;
  BoxBound box;
  SphereBound sphere;
  // A new bound holds neither shape, so the read fails and leaves the box unset.
  EXPECT_FALSE(bound.GetBound(box));
  EXPECT_FALSE(box.IsSet());

  // A sphere is held as four values, the centre and then the radius.
  bound.SetBound(SphereBound(Vector(1, 2, 3), 4));
  EXPECT_THAT(ValuesOf(bound), ElementsAre(1, 2, 3, 4));
  EXPECT_TRUE(bound.GetBound(sphere));
  EXPECT_EQ(sphere.GetRadius(), 4);
  EXPECT_FALSE(bound.GetBound(box));

  // The second vector is the size, not the far corner: 1+1, 2+2 and 3+3 give the high corner (2,
  // 4, 6).
  bound.SetBound(BoxBound(Vector(1, 2, 3), Vector(1, 2, 3)));
  EXPECT_TRUE(bound.GetBound(box));
  EXPECT_EQ(box.GetHigh(), Vector(2, 4, 6));

  // Setting a box keeps a type of compound instead of replacing it.
  bound.SetType(eBoundingTypeCompound);
  bound.SetBound(box);
  EXPECT_EQ(bound.GetType(), eBoundingTypeCompound);
}

TEST(Bound, ChangesOnePartOfTheValues) {
  Bound bound;
  double const corner[] = {1, 2, 3};
  // With no values yet, setting the radius fills the centre with zeros; setting the centre then
  // keeps the radius.
  bound.SetRadius(5);
  EXPECT_THAT(ValuesOf(bound), ElementsAre(0, 0, 0, 5));
  bound.SetCentre(corner);
  EXPECT_THAT(ValuesOf(bound), ElementsAre(1, 2, 3, 5));

  bound.SetBound(BoxBound(Vector(0, 0, 0), Vector(4, 4, 4)));
  // Moving one corner must leave the other in place, although the values hold a corner and a size.
  bound.SetLowCorner(corner);
  BoxBound box;
  bound.GetBound(box);
  EXPECT_EQ(box.GetLow(), Vector(1, 2, 3));
  EXPECT_EQ(box.GetHigh(), Vector(4, 4, 4));
  double const high[] = {9, 8, 7};
  bound.SetHighCorner(high);
  bound.GetBound(box);
  EXPECT_EQ(box.GetLow(), Vector(1, 2, 3));
  EXPECT_EQ(box.GetHigh(), Vector(9, 8, 7));

  // The low corner now equals the high one, so the size that is stored drops to zero on each axis.
  bound.SetLowCorner(high);
  orvane_api::String text;
  bound.GetAttributeValue("values", text);
  EXPECT_EQ(text, u"9 8 7 0 0 0");
}

TEST(ViewControl, ReadsAndWritesThroughItsChildren) {
  ViewControl control;
  Vector value(7, 7, 7);
  // With no child to hold it, the value is lost: the read fails and leaves `value` untouched.
  control.SetViewTo(Vector(1, 0, 0));
  EXPECT_FALSE(control.GetViewTo(value));
  EXPECT_EQ(value, Vector(7, 7, 7));

  control.AddPerspective()->SetViewTo(Vector(0, 1, 0));
  // The orthographic child has no value yet, so the read falls back to the perspective one.
  control.AddOrthographic();
  EXPECT_TRUE(control.GetViewTo(value));
  EXPECT_EQ(value, Vector(0, 1, 0));
  // Once both children have a value, the orthographic one is read first.
  control.GetOrthographic()->SetViewTo(Vector(0, 0, 1));
  control.GetViewTo(value);
  EXPECT_EQ(value, Vector(0, 0, 1));
  // The write must reach the perspective child as well, although reads prefer the other.
  control.SetViewTo(Vector(2, 2, 2));
  control.GetPerspective()->GetViewTo(value);
  EXPECT_EQ(value, Vector(2, 2, 2));

  double low[2] = {};
  // Reading doesn't create the view port, whereas the write below works without one being added
  // first.
  EXPECT_FALSE(control.GetViewPortLow(low));
  EXPECT_EQ(control.GetViewPort(), nullptr);
  double const corner[] = {0.25, 0.75};
  control.SetViewPortLow(corner);
  EXPECT_TRUE(control.GetViewPortLow(low));
  EXPECT_THAT(low, ElementsAre(0.25, 0.75));
}

TEST(Material, KnowsThePlainMaterialOfAColour) {
  double const colour[] = {0.1, 0.2, 0.3};
  // This is 0.000001 away in one component, within the tolerance of 0.00001; `other` is 0.00002
  // away and falls outside it.
  double const near[] = {0.1, 0.2, 0.300001};
  double const other[] = {0.1, 0.2, 0.30002};
  Material material;
  EXPECT_FALSE(material.EqualTo(colour));
  material.Initialise(colour);
  EXPECT_TRUE(material.EqualTo(colour));
  EXPECT_TRUE(material.EqualTo(near));
  EXPECT_FALSE(material.EqualTo(other));

  Material copy;
  copy.Initialise(material);
  EXPECT_TRUE(copy.EqualTo(colour));
  // Copying an empty material must clear the ambient colour that the copy already had.
  copy.Initialise(Material());
  EXPECT_FALSE(copy.HasAmbient());
}

TEST(InstanceGraph, CountsOnlyProductViewsAsParts) {
  InstanceGraph graph;
  // This view comes first in the graph but isn't a part, so the first part still has index 0.
  graph.AddStructureRevisionView(new DesignRevisionView);
  ProductRevisionView* const first = graph.AddPart();
  ProductRevisionView* const second = new ProductRevisionView;
  EXPECT_TRUE(graph.AddPart(second).Ok());
  EXPECT_EQ(graph.AddPart(nullptr).GetCode(), 2);
  EXPECT_EQ(graph.GetPart(0), first);
  EXPECT_EQ(graph.GetPart(1), second);
  EXPECT_EQ(graph.GetPart(2), nullptr);
  // No part has index 2, so nothing goes; deleting index 0 then leaves one of the two.
  graph.DeletePart(2);
  graph.DeletePart(0);
  EXPECT_EQ(graph.NumberOfParts(), 1);
  graph.DeleteParts();
  EXPECT_EQ(graph.NumberOfParts(), 0);
  EXPECT_EQ(graph.NumberOfStructureRevisionViews(), 1);
}

TEST(InstanceGraph, FindsPartsByNumberWhateverChanges) {
  // The fixed seed makes a failing step repeatable.
  std::mt19937 random(1);
  InstanceGraph graph;
  for (int step = 0; step < 300; ++step) {
    int const count = graph.NumberOfStructureRevisionViews();
    if (random() % 3 == 0 && count > 0) {
      graph.DeleteStructureRevisionView(random() % count);
    } else if (random() % 2) {
      graph.AddPart();
    } else {
      graph.AddStructureRevisionView(new DesignRevisionView);
    }
    Array<StructureRevisionView*> views;
    graph.GetStructureRevisionViews(views);
    int parts = 0;
    for (StructureRevisionView* view : views) {
      if (!view->Is(orvaneClassPart)) continue;
      // Leaves out about one lookup in four, so that GetPart is also asked for numbers that don't
      // follow the last one asked.
      if (random() % 4) {
        ASSERT_EQ(graph.GetPart(parts), view) << step;
      }
      ++parts;
    }
    ASSERT_EQ(graph.NumberOfParts(), parts) << step;
    ASSERT_EQ(graph.GetPart(parts), nullptr);
  }
}

TEST(ProductRevisionView, IsABodyUnlessAnAssembly) {
  ProductRevisionView view;
  // A view whose type was not set counts as a body.
  EXPECT_TRUE(view.IsBody());
  view.SetType(ePartTypeAssembly);
  EXPECT_TRUE(view.IsAssembly());
  EXPECT_FALSE(view.IsBody());
}

TEST(VectorField, TakesItsContentFromAVector) {
  VectorField const field(Vector(1, 2, 3));
  Vector value;
  EXPECT_TRUE(field.GetContent(value).Ok());
  EXPECT_EQ(value, Vector(1, 2, 3));
}

}  // namespace
}  // namespace orvane60
