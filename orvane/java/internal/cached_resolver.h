#pragma once

namespace orvane_api {

class URIResolver;

/// The resolver by which all loads of the session find documents that are there, null while the option
/// "uri_caching" is off.
URIResolver* GetCachedResolver();

}  // namespace orvane_api
