#pragma once

#include <set>
#include <string>
#include <vector>

#include "orvane/schema60/compiler/model.h"

namespace schema_compiler {

/// A member function that reads or changes one field.
struct Accessor {
  std::string returns;
  std::string signature;  ///< Name, parameters and qualifiers: "GetName() const".
  std::string call;       ///< The call of the field's object in `access.h`: "Get(*this)".
};

/// The accessors of a field; none for a field that callers reach in another way.
std::vector<Accessor> AccessorsOf(Field const& field, Module const& user);

/// The class in `access.h` that implements the field's accessors: "Text", "Child<Area>".
std::string AccessType(Field const& field, Module const& user);

/// The names of the members that a class declares itself, accessors and others.
std::set<std::string> MemberNames(Class const& owner);

/// The members of bases that a class's own members would hide: "AttribOwner::GetAttribute".
std::vector<std::string> HiddenMembers(Class const& owner);

}  // namespace schema_compiler
