/*
 * Turns the failures of reading and writing values into results with a fixed code, message and
 * severity. Each constant is called like a function, with up to two texts that fill the message's
 * placeholders in order, and the result can be returned or merged by the caller.
 */
#pragma once

#include "orvane/core/exception.h"
#include "orvane/core/internal/codes.h"
#include "orvane/core/result.h"
#include "orvane/core/string.h"

/// The errors and warnings of reading and writing values.
namespace orvane_api {

// An aggregate of plain members, so that the constants below can be `constexpr`. A message may
// have at most two "%s", as no more texts are passed to it. The severity is an error unless a
// constant says otherwise.
struct ValueError {
  int code;
  char const* message;
  ErrorSeverity severity = ErrorSeverity::Error;

  // Both texts are passed even if the message uses fewer. `kOverflow` with "99999999999" gives:
  // Unable to convert one of: "99999999999" to integer. Overflow?.
  Result operator()(String const& first = String(), String const& second = String()) const {
    auto const bytes = [](String const& text) {
      // An empty string is replaced by a literal, so that "%s" gets a terminated text in that case
      // too.
      return text.IsEmpty() ? "" : static_cast<char const*>(text);
    };
    return Result(code, severity, String::Format(message, bytes(first), bytes(second)));
  }
};

// The attribute's name comes first, then the element's; swapped arguments would compile unnoticed.
inline constexpr ValueError kNoSuchAttribute{kUnknownName, "\"%s\" is not an allowed attribute of: \"%s\"."};
inline constexpr ValueError kNotSet{kFailure, "Attribute: \"%s\" is not set."};
// The same code and message as `kNotSet`, so only the severity tells the two apart.
inline constexpr ValueError kNotSetWarning{kFailure, "Attribute: \"%s\" is not set.", ErrorSeverity::Warning};
inline constexpr ValueError kIdIsNoNumber{kFailure, "Id attribute cannot be represented as an int."};
inline constexpr ValueError kWrongType{kFailure,
                                       "Cannot get attribute: \"%s\". Attribute field is of the wrong type."};
inline constexpr ValueError kNotCreated{kFailure, "Unable to create attribute: \"%s\" of class: \"%s\""};
inline constexpr ValueError kRefused{kFailure, "Unable to set attribute: \"%s\"."};
inline constexpr ValueError kUnsupported{kFailure, "Unsupported data type"};
inline constexpr ValueError kValuesNotRead{kFailure, "Unable to get attribute values: %s"};
inline constexpr ValueError kValueNotRead{kFailure, "Unable to get attribute value \"%s\": %s"};
inline constexpr ValueError kMissing{kFlawedDocument, "Missing attribute: \"%s\", element: \"%s\"",
                                     ErrorSeverity::Warning};

// Of texts.
inline constexpr ValueError kOverflow{kFailure, "Unable to convert one of: \"%s\" to integer. Overflow?."};
// Has to stay a warning: `ConvertWord` returns it along with a stored value, and an error would
// make `StoreText` drop that value.
inline constexpr ValueError kUnknownWord{kWrongWord, "\"%s\" is not an allowed value of the enum: \"%s\".",
                                         ErrorSeverity::Warning};
inline constexpr ValueError kWrongContentClass{kFailure, "Unexpected element class: \"%s\"."};
// Carries only a code. When it comes from `SetText`, `kRefused` is merged in and names the
// attribute.
inline constexpr ValueError kNoTextForm{kWrongArgument, ""};
inline constexpr ValueError kNoTransformContent{kFailure, "Unable to set transform content."};
// Stands for a failed `ParseTransform` as well as a failed `PlaceNumbers`.
inline constexpr ValueError kZeroScale{kFailure, "0 scale transform specified."};
inline constexpr ValueError kUnknownTransform{kFailure, "Unknown transformation type."};

// Of references.
inline constexpr ValueError kOtherRoot{
    kFailure, "Unable to set attribute: \"%s\". The reference \"%s\" must be in the same root as object."};
inline constexpr ValueError kSeveralReferences{kFailure,
                                               "Unable to set attribute: \"%s\". Field is of type "
                                               "\"orvaneFieldSingleReference\" and size of Reference array "
                                               "!= 1."};
inline constexpr ValueError kSeveralHandles{
    kFailure, "Unable to set attribute, multiple handles in ExternalReference: \"%s\"."};
inline constexpr ValueError kNoReference{kUnresolvedReference, "Unexpected field type."};
inline constexpr ValueError kNotOneId{kUnresolvedReference, "More then one IDREF value exists."};
inline constexpr ValueError kNotOneURI{kUnresolvedReference, "More then one URI ref exists"};
// Has no message either, so callers have to go by the code.
inline constexpr ValueError kNoSuchIndex{Exception::kOutOfRange, ""};
inline constexpr ValueError kWrongFlags{kWrongArgument, "flags"};
inline constexpr ValueError kExistsAlready{kAlreadyThere, "At least one supplied reference already exists."};
inline constexpr ValueError kNoReferenceList{kFailure, "Incorrect Field Type."};

}  // namespace orvane_api
