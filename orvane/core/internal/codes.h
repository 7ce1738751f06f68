#pragma once

/// The codes of results and exceptions. Their messages say more.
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
inline constexpr int kFlawedDocument = 518;  // it was read, but has errors
inline constexpr int kUnfitContent = 520;    // schemas, texts or XML can't hold it
inline constexpr int kWrongMode = 522;
inline constexpr int kWrongWord = 523;    // not an allowed value of an enumeration or in a schema
inline constexpr int kUnknownName = 525;  // of a class, a field or a format
inline constexpr int kNothingSelected = 526;
inline constexpr int kStoreFailure = 527;  // the record of an idle object can't be written or read

}  // namespace orvane_api
