#pragma once

/// What the codes of results and exceptions mean. The messages say more.
namespace orvane_api {

inline constexpr int kFailure = 2;
inline constexpr int kDocumentFailure = 4;  // a document can't be read, written or named
inline constexpr int kNotImplemented = 6;
inline constexpr int kSeveralErrors = 7;
inline constexpr int kWrongArgument = 19;
inline constexpr int kAlreadyThere = 20;  // in a list of references
inline constexpr int kNoParser = 82;
inline constexpr int kDuplicateId = 513;
inline constexpr int kFinding = 515;  // of a validation
inline constexpr int kUnresolvedReference = 517;
inline constexpr int kFlawedDocument = 518;  // it could be read, but not all is well with it
inline constexpr int kUnfitContent = 520;    // schemas, texts or XML have no place for it
inline constexpr int kWrongMode = 522;
inline constexpr int kWrongWord = 523;    // not one of those that an enumeration or a schema may have
inline constexpr int kUnknownName = 525;  // of a class, a field or a format
inline constexpr int kNothingSelected = 526;
inline constexpr int kStoreFailure = 527;  // an idle object can't leave memory, or come back

}  // namespace orvane_api
