#include "orvane/documents/internal/references/reference_address.h"

#include "orvane/documents/internal/locators.h"

namespace orvane_api {

ReferenceAddress::ReferenceAddress(String const& text, String const& formatOfOwner) {
  std::u16string_view const view = text.View();
  std::size_t const hash = view.rfind(u'#');
  bool const hasId = hash != view.npos && IsPlainId(view.substr(hash + 1));
  if (formatOfOwner.IsEmpty() && view.find(u'(') == view.npos && (hasId || hash == view.npos)) {
    document = String(view.substr(0, hash));
    if (hasId) {
      locator = String(view.substr(hash + 1));
      format = kNativeFormat;
    }
    return;
  }
  Pointer pointer;
  if (!pointer.Parse(text).Ok()) {  // its chain of adapters has no ")": all of it is the document's place
    document = text;
    format = formatOfOwner;
    return;
  }
  if (!formatOfOwner.IsEmpty()) pointer.EnsureFormat(formatOfOwner);
  locator = pointer.GetLocatorString();
  format = pointer.GetFormat();
  pointer.SetLocatorString(String());
  document = pointer.GetString();
}

Pointer ReferenceAddress::MakePointer() const {
  Pointer pointer(document);
  pointer.EnsureFormat(format);
  return pointer;
}

}  // namespace orvane_api
