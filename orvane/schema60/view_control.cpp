/*
 * Offers one set of accessors for a view whose camera lies in an Orthographic or a Perspective
 * child and whose corners lie in a ViewPort child. The getters go through Read, which returns 0
 * and leaves the output as it was when the child or the value is absent. The camera setters change
 * only children that are there and otherwise do nothing. The view port setters go through
 * UseViewPort, which adds a port first if there is none.
 */
#include "orvane/schema60/main.h"

namespace orvane60 {

using orvane_api::Result;
using orvane_api::Vector;

/// Reads a value of a child. Returns 0 when there is no such child or value.
template <class View, class Value>
static int Read(View const* view, int (View::*has)() const, Result (View::*get)(Value) const, Value value) {
  // The null check must come first, since `has` is called through the pointer.
  if (!view || !(view->*has)()) return 0;
  (view->*get)(value);
  return 1;
}

int ViewControl::GetViewDirection(Vector& direction) const {
  return Read<Orthographic, Vector&>(GetOrthographic(), &Orthographic::HasViewDirection,
                                     &Orthographic::GetViewDirection, direction);
}

int ViewControl::GetViewFrom(Vector& from) const {
  return Read<Perspective, Vector&>(GetPerspective(), &Perspective::HasViewFrom, &Perspective::GetViewFrom,
                                    from);
}

int ViewControl::GetViewTo(Vector& to) const {
  // The orthographic child is asked first, and || stops there if it has the value. The perspective
  // child counts only when that fails.
  return Read<Orthographic, Vector&>(GetOrthographic(), &Orthographic::HasViewTo, &Orthographic::GetViewTo,
                                     to) ||
         Read<Perspective, Vector&>(GetPerspective(), &Perspective::HasViewTo, &Perspective::GetViewTo, to);
}

int ViewControl::GetViewVertical(Vector& vertical) const {
  return Read<Orthographic, Vector&>(GetOrthographic(), &Orthographic::HasViewVertical,
                                     &Orthographic::GetViewVertical, vertical) ||
         Read<Perspective, Vector&>(GetPerspective(), &Perspective::HasViewVertical,
                                    &Perspective::GetViewVertical, vertical);
}

int ViewControl::GetViewPortLow(double* corner) const {
  return Read(GetViewPort(), &ViewPort::HasViewPortLow, &ViewPort::GetViewPortLow, corner);
}

int ViewControl::GetViewPortHigh(double* corner) const {
  return Read(GetViewPort(), &ViewPort::HasViewPortHigh, &ViewPort::GetViewPortHigh, corner);
}

void ViewControl::SetViewDirection(Vector const& direction) {
  if (Orthographic* view = GetOrthographic()) view->SetViewDirection(direction);
}

void ViewControl::SetViewFrom(Vector const& from) {
  if (Perspective* view = GetPerspective()) view->SetViewFrom(from);
}

void ViewControl::SetViewTo(Vector const& to) {
  // Two separate tests without an else: if both children exist, both get the value, so it doesn't
  // matter which one GetViewTo reads.
  if (Orthographic* view = GetOrthographic()) view->SetViewTo(to);
  if (Perspective* view = GetPerspective()) view->SetViewTo(to);
}

void ViewControl::SetViewVertical(Vector const& vertical) {
  if (Orthographic* view = GetOrthographic()) view->SetViewVertical(vertical);
  if (Perspective* view = GetPerspective()) view->SetViewVertical(vertical);
}

/// The view port, made when there is none.
static ViewPort* UseViewPort(ViewControl& control) {
  ViewPort* port = control.GetViewPort();
  return port ? port : control.AddViewPort();
}

void ViewControl::SetViewPortLow(double const* corner) {
  // The result of AddViewPort is tested as well, so without a port the corner is dropped.
  if (ViewPort* port = UseViewPort(*this)) port->SetViewPortLow(corner);
}

void ViewControl::SetViewPortHigh(double const* corner) {
  if (ViewPort* port = UseViewPort(*this)) port->SetViewPortHigh(corner);
}

}  // namespace orvane60
