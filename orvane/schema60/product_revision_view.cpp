/*
 * A view of any type other than assembly counts as a body.
 */
#include "orvane/schema60/main.h"

namespace orvane60 {

int ProductRevisionView::IsAssembly() const { return GetType() == ePartTypeAssembly; }
int ProductRevisionView::IsBody() const { return !IsAssembly(); }

}  // namespace orvane60
