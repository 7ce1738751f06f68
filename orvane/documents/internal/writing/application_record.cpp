/*
 * Enters this library in a document's header for the time of a save or longer: what the
 * constructor had to add is removed by the destructor, while an entry found there is only updated
 * and stays.
 */
#include "orvane/documents/internal/writing/application_record.h"

#include "orvane/documents/library.h"

namespace orvane_api {
namespace {

constexpr char kName[] = "Orvane SDK";

Object* FindSdk(Object const& header) {
  Array<Object*> applications;
  header.GetElementsByField("Application", applications);
  for (Object* application : applications) {
    String name;
    application->GetAttributeValue("name", name);
    if (name == kName) return application;
  }
  return nullptr;
}

}  // namespace

ApplicationRecord::ApplicationRecord(Object* document) {
  Array<Object*> headers;
  document->GetElementsByField("Header", headers);
  Object* header = headers.GetSize() > 0 ? headers[0] : nullptr;
  if (!header) {
    document->AddElement("Header", "Header", header);
    added_ = header;
  }
  Object* application = header ? FindSdk(*header) : nullptr;
  if (header && !application) {
    header->AddElement("Application", "Application", application);
    // If the header is new too, added_ already holds it, and deleting it takes the application
    // along. Setting it here would leave an empty header behind.
    if (!added_) added_ = application;
  }
  if (!application) return;
  String version;
  GetBuildInfo().GetVersionText(version);
  application->SetAttributeValue("name", String(kName));
  application->SetAttributeValue("version", version);
}

ApplicationRecord::~ApplicationRecord() { delete added_; }

}  // namespace orvane_api
