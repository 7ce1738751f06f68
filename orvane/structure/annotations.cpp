/*
 * Creates annotations of a 3D model with their displays and instances, and lists the instances of
 * a revision view. Both `CreatePMI` functions check the arguments, see that annotation and display
 * are in the document, and leave the rest to `MakeInstance`, which refers to both from a new
 * instance. `Place` decides where this instance goes and what the view refers to; `GetPMI` reads
 * the same two forms back, so they must change together.
 */
#include <algorithm>

#include "orvane/documents/internal/options.h"
#include "orvane/structure/create.h"
#include "orvane/structure/internal/steps.h"
#include "orvane/structure/query.h"

namespace orvane_api {
namespace {

// A class belongs here only if there is also one with "Display" behind its name, since the code
// builds one name from the other.
constexpr std::u16string_view kAnnotations[] = {
    u"AttributeNote",
    u"Ann3DeMarking",
    u"Ann3DOrganisation",
    u"Balloon",
    u"BundleDressingNote",
    u"CircleCentre",
    u"CoordinateNote",
    u"Crosshatch",
    u"CuttingPlaneSymbol",
    u"DatumFeatureSymbol",
    u"DatumTarget",
    u"Dimension",
    u"Fastener",
    u"FeatureControlFrame",
    u"LineWeld",
    u"Locator",
    u"MaterialSpec",
    u"MeasurementPoint",
    u"Note",
    u"PartSpec",
    u"ProcessSpec",
    u"SpotWeld",
    u"SurfaceFinish",
    u"UserDefinedSymbol",
};

// False for an empty name, which `CreatePMI` relies on for objects that are absent or of a wrong
// kind.
bool IsAnnotationClass(String const& className) {
  return std::ranges::find(kAnnotations, className.View()) != std::end(kAnnotations);
}

String GetDisplayClass(String const& annotationClass) { return annotationClass + "Display"; }

// The reverse of `GetDisplayClass`: "BalloonDisplay" gives "Balloon".
String GetAnnotationClass(Object const* display) {
  String className = display->GetClassName();
  className.Replace("Display", "");
  return className;
}

bool IsOwnerOfPMI(Object const* owner) {
  return IsKindOf(owner, u"StructureRevisionView") || Is(owner, u"Ann3DInstanceGroup");
}

/// The object that owns the annotation instances of a revision view.
Object* FindPlace(Steps& steps, Object* revisionView) {
  Object* const place = revisionView->GetOwner();
  steps.Require(place, "Could not get the owner of owner.");
  steps.Require(Is(place, u"Document") || Is(place, u"InstanceGraph"),
                "The owner of owner is not an InstanceGraph.");
  return place;
}

/// Attaches an instance to `owner` if this is a group. Otherwise `owner` is the revision view that lists it.
void Place(Steps& steps, Object* instance, Object* owner, bool usesGroup) {
  // The owner gets no reference in this case: `GetPMI` finds the instance among the elements of
  // the group.
  if (Is(owner, u"Ann3DInstanceGroup")) return steps.Attach(instance, owner);
  Object* place = FindPlace(steps, owner);
  // Each call makes a new group for its one instance. From here on `place` is the group, so the
  // instance goes into it and the view refers to the group instead of the instance.
  if (usesGroup) place = steps.Attach(steps.Make("Ann3DInstanceGroup", "an"), place);
  steps.Attach(instance, place);
  steps.AddReference(owner, u"gdeInstanceRefs", usesGroup ? place : instance);
}

void MakeInstance(Steps& steps, Object* annotation, Object* display, Object* owner, Object*& instance,
                  Configuration const* configuration) {
  // If `Make` throws, the caller finds null and not the pointer from before.
  instance = nullptr;
  instance = steps.Make("Ann3DInstance", "an").release();
  // The caller's pointer is set already, so the instance can be seen there even if one of the next
  // steps fails.
  Place(steps, instance, owner, IsOn(configuration, "API/create_pmi/use_ann3d_instance_group"));
  steps.AddReference(instance, u"instancedRef", annotation);
  steps.AddReference(instance, u"displayRef", display);
}

/// Makes the annotation or the display, whichever the caller didn't give.
void MakePartner(Steps& steps, String const& className, Object* document, Object*& partner) {
  // `partner` is the caller's own pointer, so the new object is also returned through it.
  partner = steps.Make(className).release();
  steps.Attach(partner, document);
}

}  // namespace

Result CreatePMI(Object*& ann3D, Object*& ann3DDisplay, Object* owner, Object*& ann3DInstance,
                 Configuration* configuration) {
  return Steps::Run([&](Steps& steps) {
    // The class is read only from an object of the right kind. An empty name stands for the
    // others.
    String const annotationClass = IsKindOf(ann3D, u"Annotation3D") ? ann3D->GetClassName() : String();
    String const classOfDisplay =
        IsKindOf(ann3DDisplay, u"Ann3DDisplay") ? GetAnnotationClass(ann3DDisplay) : String();
    bool const isAnnotation = IsAnnotationClass(annotationClass);
    bool const isDisplay = IsAnnotationClass(classOfDisplay);
    // Two classes are compared only if both are known. "Note" with "NoteDisplay" fits, and with
    // "BalloonDisplay" it doesn't, which makes both arguments wrong.
    bool const fit = !isAnnotation || !isDisplay || annotationClass == classOfDisplay;
    // An argument that is null is accepted if the other one is good, since its partner can be made
    // from that. If both are null, both are wrong.
    steps.CheckArguments({{"ann3D", ann3D ? isAnnotation && fit : isDisplay},
                          {"ann3DDisplay", ann3DDisplay ? isDisplay && fit : isAnnotation},
                          {"owner", IsOwnerOfPMI(owner)}});
    Object* const document = steps.GetDocument(owner);
    // At most one of these two lines makes an object, as the check refuses two nulls. The class
    // name that it needs is therefore known.
    if (!ann3DDisplay) MakePartner(steps, GetDisplayClass(annotationClass), document, ann3DDisplay);
    if (!ann3D) MakePartner(steps, classOfDisplay, document, ann3D);
    MakeInstance(steps, ann3D, ann3DDisplay, owner, ann3DInstance, configuration);
  });
}

Result CreatePMI(String const& subClass, Object* owner, Object*& ann3DInstance,
                 Configuration* configuration) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments({{"subClass", IsAnnotationClass(subClass)}, {"owner", IsOwnerOfPMI(owner)}});
    Object* const document = steps.GetDocument(owner);
    // Both objects are made before one is attached. If the display can't be made, the annotation
    // is deleted with its pointer and never gets into the document.
    std::unique_ptr<Object> annotation = steps.Make(subClass);
    std::unique_ptr<Object> display = steps.Make(GetDisplayClass(subClass));
    Object* const attached = steps.Attach(std::move(annotation), document);
    MakeInstance(steps, attached, steps.Attach(std::move(display), document), owner, ann3DInstance,
                 configuration);
  });
}

Result GetPMI(Object* structureRevisionView, Array<Object*>& pmi, Configuration*) {
  return Steps::Run([&](Steps& steps) {
    steps.CheckArguments(
        {{"structureRevisionView", IsKindOf(structureRevisionView, u"StructureRevisionView")}});
    // Adds to `pmi` without emptying it. A view may refer to instances and to groups side by side,
    // as the option may differ between calls of `CreatePMI`.
    for (Target const& listed : steps.ResolveAll(structureRevisionView, u"gdeInstanceRefs")) {
      if (Is(listed.object, u"Ann3DInstance")) pmi.Add(listed.object);
      // A group itself isn't listed, only the instances in it.
      if (Is(listed.object, u"Ann3DInstanceGroup")) {
        steps.Check(listed.object->GetElementsByClass("Ann3DInstance", pmi));
      }
    }
  });
}

}  // namespace orvane_api
