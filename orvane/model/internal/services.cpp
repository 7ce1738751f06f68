/*
 * Hands out one static instance of each service table, initialized at compile time by `constinit`.
 */
#include "orvane/model/internal/services.h"

namespace orvane_api {

DocumentServices& GetDocumentServices() {
  static constinit DocumentServices services;
  return services;
}

JavaServices& GetJavaServices() {
  static constinit JavaServices services;
  return services;
}

}  // namespace orvane_api
