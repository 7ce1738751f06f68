/*
 * Checks which properties, representations and transforms are found for an object, on small
 * documents written as XML in each test. The helpers of the fixture turn each outcome into text,
 * so that one table can hold ids, coordinates and messages alike. The documents give different
 * values to several levels, from the occurrence through its instance up to the revision view and
 * beyond, so that the answer shows the level from which it came.
 */
#include "orvane/structure/resolve.h"

#include "orvane/structure/testing/structure_test.h"

namespace orvane_api {
namespace {

class ResolveTest : public StructureTest {
 protected:
  /// The id of the property, or else the messages.
  std::string FindProperty(char const* object, char const* kind, char const* context = "") {
    Object* property = nullptr;
    // An empty context id must give null here, which stands for the revision view that owns an
    // entity.
    Result const result = ResolveProperty(Get(object), kind, Get(context), property);
    if (result.HasError()) return JoinMessages(result);
    return property ? ToUtf8(property->GetId().View()) : "null";
  }
  /// The ids of the representations, each with its compounds, or else the messages.
  std::string FindRepresentations(char const* object) {
    // The same `found` serves one object after another, so leftovers of an earlier one would show
    // up in the text.
    Result const result = ResolveRepresentations(Get(object), found);
    if (result.HasError()) return JoinMessages(result);
    Array<Object*> representations, compounds;
    found.GetRepresentations(representations);
    std::string text;
    for (Object* representation : representations) {
      found.GetCompoundReps(representation, compounds);
      text += (text.empty() ? "" : " ") + ToUtf8(representation->GetId().View());
      if (compounds.GetSize() > 0) text += "(" + Ids(compounds) + ")";
    }
    return text;
  }
  /// Where the transform moves the origin, or else the messages.
  std::string FindPlace(char const* object) {
    Transf place;
    Result const result = ResolveTransform(Get(object), place);
    return result.HasError() ? JoinMessages(result) : PrintOrigin(place);
  }
  static std::string PrintOrigin(Transf const& place) {
    // Only the origin is compared. A rotation shows up just where something inside it is
    // translated: the place of turned alone would be the same without its rotation.
    Vector const origin = place * Vector(0, 0, 0);
    char text[100];
    std::snprintf(text, sizeof text, "%g %g %g", origin[0], origin[1], origin[2]);
    return text;
  }

  Representations found;
};

// --- Properties ---

std::string Group(std::string const& properties) {
  return "<PropertyGroup>" + properties + "</PropertyGroup>";
}
// Each such group also holds a reference to nowhere and a repeated one: neither may cause an error
// or make a property count twice.
std::string GroupFor(std::string const& entity, std::string const& properties) {
  return "<EntityPropertyGroup entityRefs='#nowhere #" + entity + " #" + entity + "'>" + properties +
         "</EntityPropertyGroup>";
}

// o1 has the path plain, i: the last instance counts, so the colour is ofI, and the part alone
// isn't asked. v gets vr from its revision before vs of the structure is reached. A view without a
// revision, like alone, ends the search with null, while an instance or occurrence that leads to
// nothing is an error.
TEST_F(ResolveTest, TheLowestLevelWithAPropertyCounts) {
  Load(
      "<Product id='s'>" + Group("<Colour id='ofS'/><Density id='d'/><Visibility id='vs'/>") +
      "</Product><ProductRevision id='r' revision='A' masterRef='#s'>" + Group("<Visibility id='vr'/>") +
      "</ProductRevision><ProductRevisionView id='v' revisionRef='#r' propertyRefs='#ofV #d'/>"
      "<ProductRevisionView id='alone'/>"
      "<ProductInstance id='i' partRef='#v'>" +
      Group("<Colour id='ofI'/>") +
      "</ProductInstance>"
      "<ProductInstance id='plain' instancedRef='#v'/><ProductInstance id='empty'/>"
      "<Translucency id='t'/><Colour id='ofV'/><ProductView>"
      "<Occurrence id='o1' instanceRefs='#plain #i' partRef='#alone'>" +
      Group("<Translucency id='ofO'/>") +
      "</Occurrence><Occurrence id='o2' instanceRefs='#plain'/><Occurrence id='o3' partRef='#v'/><Occurrence "
      "id='o4'/>"
      "<Occurrence id='o5' instanceRefs='#v' partRef='#v'/><Occurrence id='o6' partRef='#s'/></ProductView>");
  struct Case {
    char const* object;
    char const* kind;
    char const* property;
  };
  // o5 has a usable part, but its instance reference leads to a view, which fails instead of
  // falling back to the part. A kind must be a class derived from Property; Property itself isn't
  // accepted.
  for (auto const& [object, kind, property] : {
           Case{"o1", "Translucency", "ofO"},
           Case{"o1", "Colour", "ofI"},
           Case{"o2", "Colour", "ofV"},
           Case{"o3", "Colour", "ofV"},
           Case{"i", "Density", "d"},
           Case{"v", "Visibility", "vr"},
           Case{"r", "Colour", "ofS"},
           Case{"s", "Layer", "null"},
           Case{"alone", "Colour", "null"},
           Case{"empty", "Colour",
                "2 Attribute: \"instancedRef\" is not set.|"
                "!2 Cannot find related StructureRevisionView of Instance object."},
           Case{"o4", "Colour",
                "2 Attribute: \"instancedRef\" is not set.|"
                "!2 Cannot find related Instance or StructureRevisionView of Occurrence object."},
           Case{"o5", "Colour", "!2 Cannot find related Instance of Occurrence object."},
           Case{"o6", "Colour", "!2 Cannot find related StructureRevisionView of Occurrence object."},
           Case{"t", "", "!19 object|!19 name"},
           Case{"s", "Property", "!2 \"Property\" is not derived from \"Property\"."},
           Case{"s", "ValidationLength", "!2 \"ValidationLength\" is not derived from \"Property\"."},
           Case{"s", "Object", "!2 \"Object\" is not derived from \"Property\"."},
           Case{"s", "Weight", "!2 \"Weight\" is not a valid element name."},
       }) {
    EXPECT_EQ(FindProperty(object, kind), property) << object << " " << kind;
  }
}

// a and b lie at one level, so neither wins. c is in a group of its product and is also referred
// to, but counts once. A property reference that leads nowhere is an error, unlike an entity
// reference in a group.
TEST_F(ResolveTest, OneLevelHasOnePropertyOfAKind) {
  Load("<Product id='two'>" + Group("<Colour id='a'/><Colour id='b'/>") +
       "</Product><Product id='same' propertyRefs='#c'>" + Group("<Colour id='c'/>") +
       "</Product><Product id='lost' propertyRefs='#nowhere'/>");
  EXPECT_EQ(FindProperty("two", "Colour"),
            "2 Attribute: \"propertyRefs\" is not set.|!2 object has too many \"Colour\" properties.");
  EXPECT_EQ(FindProperty("same", "Colour"), "c");
  EXPECT_EQ(FindProperty("lost", "Colour"), "!2 propertyRefs attribute does not reference a Property.");
}

TEST_F(ResolveTest, AnEntityHasWhatItsContextSays) {
  Load("<ProductRevisionView id='v'><RepresentationEntity id='e'/><RepresentationEntity id='f'/>" +
       GroupFor("e", "<Colour id='ofV'/>") + Group("<Layer id='layer'/>") +
       "</ProductRevisionView>"
       "<ProductRevisionView id='other'/><ProductInstance id='i' partRef='#v'>" +
       GroupFor("e", "<Colour id='ofI'/>") + "</ProductInstance><ProductInstance id='j' partRef='#v'>" +
       Group("<Colour id='plain'/>") +
       "</ProductInstance>"
       "<ProductInstance id='k' partRef='#other'/>"
       "<ProductView><Occurrence id='o' instanceRefs='#i'/><Occurrence id='p' instanceRefs='#i'>" +
       GroupFor("e", "<Colour id='ofP'/>") + Group("<Colour id='own'/>") + "</Occurrence></ProductView>");
  struct Case {
    char const* entity;
    char const* context;
    char const* property;
  };
  // Properties that name the entity go before plain ones, even those of a lower level. In j, e
  // gets ofV from the view above although j has a plain colour; nothing names f, so f gets plain.
  // A context must lead to v, which owns the entities: other is a different view and k places that
  // one, so both fail. A Layer can't be a context at all, hence the other code.
  for (auto const& [entity, context, property] : {
           Case{"e", "", "ofV"}, Case{"e", "v", "ofV"}, Case{"e", "i", "ofI"}, Case{"e", "j", "ofV"},
           Case{"e", "o", "ofI"}, Case{"e", "p", "ofP"}, Case{"f", "p", "own"}, Case{"f", "j", "plain"},
           Case{"f", "", "null"}, Case{"e", "other", "!2 context is not a valid context of object."},
           Case{"e", "k", "!2 context is not a valid context of object."}, Case{"e", "layer", "!19 context"},
           Case{"j", "layer", "plain"},  // only entities have contexts
       }) {
    EXPECT_EQ(FindProperty(entity, "Colour", context), property) << entity << " in " << context;
  }
}

// --- Representations ---

TEST_F(ResolveTest, OwnRepresentationsReplaceWhatIsTakenOver) {
  // X is a child of v and is referred to as well, but must be listed once.
  Load(
      "<ProductRevisionView id='v' representationRefs='X Z'><Representation id='X'><CompoundRep id='x1'/>"
      "<CompoundRep id='x2'/></Representation><Representation id='Y'/></ProductRevisionView><Representation "
      "id='Z'/>"
      "<ProductInstance id='i' partRef='#v'/><ProductInstance id='j' instancedRef='#v'>"
      "<Representation id='J'/></ProductInstance><ProductInstance id='k' partRef='#v'><Representation id='K' "
      "baseRef='#X'>"
      "<CompoundRep id='k1'/></Representation><Representation id='L'/></ProductInstance>"
      "<ProductInstance id='m' partRef='#v'><Representation id='M'><CompoundRep id='m1' "
      "baseRef='#x1'/></Representation>"
      "</ProductInstance><ProductInstance id='wrong' partRef='#v'><Representation "
      "baseRef='#x1'/></ProductInstance>"
      "<ProductInstance id='lost' representationRefs='#i'/><ProductInstance id='alone'/>"
      "<ProductView><Occurrence id='o' instanceRefs='#i #k'/><Occurrence id='p' instanceRefs='#nowhere' "
      "partRef='#v'/>"
      "<Occurrence id='q'/><Occurrence id='r' partRef='#Z'/></ProductView>");
  struct Case {
    char const* object;
    char const* representations;
  };
  // In k, K replaces X and goes to the end; L has no base and doesn't count beside K. In m, M
  // itself isn't listed: its compound m1 replaces x1 within X. o follows the last of its
  // instances, k. The instance reference of p finds nothing, so its part is used.
  for (auto const& [object, representations] : {
           Case{"v", "X(x1 x2) Y Z"},
           Case{"i", "X(x1 x2) Y Z"},
           Case{"j", "J"},
           Case{"k", "Y Z K(k1)"},
           Case{"m", "X(x2 m1) Y Z"},
           Case{"o", "Y Z K(k1)"},
           Case{"p", "X(x1 x2) Y Z"},
           Case{"wrong", "!2 baseRef attribute does not reference a Representation."},
           Case{"lost", "!2 representationRefs attribute does not reference a Representation."},
           Case{"alone",
                "2 Attribute: \"instancedRef\" is not set.|"
                "!2 Cannot find related ProductRevisionView of Instance object."},
           Case{"q",
                "2 Attribute: \"instancedRef\" is not set.|"
                "!2 Cannot find related Instance or ProductRevisionView of Occurrence object."},
           Case{"r", "!2 Cannot find related ProductRevisionView of Occurrence object."},
           Case{"X", "!19 object"},
       }) {
    EXPECT_EQ(FindRepresentations(object), representations) << object;
  }
  Array<Object*> compounds;
  EXPECT_EQ(JoinMessages(found.GetCompoundReps(nullptr, compounds)), "!19 representation");
}

// --- Places ---

std::string Move(std::string const& by) { return "<Transform type='translate'>" + by + "</Transform>"; }

TEST_F(ResolveTest, PlacesAddUpFromTheOutside) {
  // A rotation by 90 degrees around the z axis, and a translation by 10 along the x axis.
  std::string const turn = "<Transform>0 1 0 0 -1 0 0 0 0 0 1 0 10 0 0 1</Transform>";
  Load("<ProductInstance id='turned'>" + turn +
       "</ProductInstance><ProductInstance id='moved' transformRef='t'/>"
       "<ProductDef><InstanceGraph><Transform id='t' type='translate'>1 2 "
       "3</Transform></InstanceGraph></ProductDef><ProductInstance id='plain'/>"
       "<ProductInstance id='empty'><Transform/></ProductInstance><ProductInstance id='wrong' "
       "transformRef='plain'/><ProductView>"
       "<Occurrence id='own' instanceRefs='#turned'>" +
       Move("5 5 5") +
       "</Occurrence>"
       "<Occurrence id='top' instanceRefs='#turned'/><Occurrence id='below' instanceRefs='#moved' "
       "parentRef='#top'/>"
       "<Occurrence id='last' instanceRefs='#plain' parentRef='#below'/><Occurrence id='path' "
       "parentRef='#own' "
       "instanceRefs='#turned #empty #moved'/><Occurrence id='nothing'/><Occurrence id='part' "
       "instanceRefs='#t'/>"
       "<Occurrence id='child' instanceRefs='#plain' parentRef='#plain'/>"
       "<Occurrence id='ring' instanceRefs='#moved' parentRef='#ring'/></ProductView>"
       "<Representation id='R'>" +
       turn + "<CompoundRep id='c'>" + Move("1 2 3") +
       "</CompoundRep><CompoundRep id='d'/>"
       "</Representation>");
  struct Case {
    char const* object;
    char const* place;
  };
  // own has a transform, so its instance turned doesn't count. below combines turned from its
  // parent with its own instance moved, and last adds a plain instance, which changes nothing.
  // path has three instances, so its parent own is ignored; otherwise its place would be 13 6 8. c
  // is moved within R, while d has no transform and stays where R is. A missing transform is no
  // error, but a reference to an object of the wrong class is, as in wrong, part and child.
  for (auto const& [object, place] : {
           Case{"turned", "10 0 0"},
           Case{"moved", "1 2 3"},
           Case{"plain", "0 0 0"},
           Case{"empty", "0 0 0"},
           Case{"own", "5 5 5"},
           Case{"top", "10 0 0"},
           Case{"below", "8 1 3"},
           Case{"last", "8 1 3"},
           Case{"path", "8 1 3"},
           Case{"nothing", "0 0 0"},
           Case{"R", "10 0 0"},
           Case{"c", "8 1 3"},
           Case{"d", "10 0 0"},
           Case{"wrong", "!2 pObject does not have a valid Transform."},
           Case{"part", "!2 instanceRefs attribute of object does not reference an Instance."},
           Case{"child", "!2 parentRef attribute of object does not reference an Occurrence."},
           Case{"ring", "!2 The references form a loop."},
           Case{"t", "!19 object"},
           Case{"nowhere", "!19 object"},
       }) {
    EXPECT_EQ(FindPlace(object), place) << object;
  }

  Transf place;
  // These are the instances of the occurrence path, so the place must be the same.
  Object* path[] = {Get("turned"), Get("empty"), Get("moved")};
  EXPECT_EQ(JoinMessages(ResolveTransform(Array<Object*>(3, path), place)), "");
  EXPECT_EQ(PrintOrigin(place), "8 1 3");
  // A null between valid instances fails the call instead of being skipped.
  path[1] = nullptr;
  EXPECT_EQ(JoinMessages(ResolveTransform(Array<Object*>(3, path), place)),
            "!2 instances does not contain an Instance.");
  // An empty array is a wrong argument, while the occurrence nothing, which has no instances
  // either, stays at the origin.
  EXPECT_EQ(JoinMessages(ResolveTransform(Array<Object*>(), place)), "!19 instances");
}

}  // namespace
}  // namespace orvane_api
