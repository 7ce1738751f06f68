#pragma once

#include <memory>
#include <set>

#include "orvane/core/result.h"
#include "orvane/core/storage.h"
#include "orvane/documents/internal/locators.h"
#include "orvane/documents/internal/plugins/own_adapter.h"

namespace orvane_api {

class FileReplacements;
class Object;

/// Reads and writes packages: files that hold several documents, each as a member. The adapter above has the
/// member's name as its context; the root document is the member "RootDef". A package stays open from the
/// first operation that needs it until the chain is destroyed.
///
/// A save writes a new file, which replaces the old one at the end. The package in which the saved document
/// lies keeps the members that aren't written; any other package is replaced as a whole.
class PackageAdapter : public OwnAdapter<PackageAdapter> {
 public:
  static constexpr AdapterProperties kProperties{kPackageFormat, "VLB Format", "vlb;ovxvlb"};

  ~PackageAdapter() override { Reset(); }
  void Process(PluginProcessData* data) override;

  // What the native adapter needs to save several documents at once.

  /// `transport` if it is the adapter of a package, else null.
  static PackageAdapter* Cast(Adapter* transport);

  /// Opens a new member, named by the context of the adapter above, which replaces a former one. Unlike the
  /// stream of a GET, this one doesn't hold the whole text in memory.
  std::unique_ptr<Stream> OpenMember(Adapter& above, PluginProcessData const& operation, Result& result);
  /// Whether the package that is being written has a member of this name.
  bool HasMember(String const& name) const;
  /// Whether the package keeps the members that aren't written.
  bool KeepsMembers() const { return keepsMembers_; }
  /// Completes the new file, which then replaces the old one, either at once or together with `others`.
  /// Returns false on failure; `result` tells why.
  bool Finish(Result& result, FileReplacements* others = nullptr);

 private:
  friend class MemberStream;

  void Import(PluginProcessData& data);
  void Export(PluginProcessData& data);
  void Get(PluginProcessData const& data);
  Stream* ReadMember(String& name, Result& result);
  template <class Open>
  void ServeRoot(PluginProcessData& data, char const* failure, Open open);
  bool OpenForReading(PluginProcessData const& operation, Result& result);
  std::unique_ptr<Stream> OpenFormer(Object* document, PluginProcessData const& operation);
  bool OpenForWriting(Object* document, PluginProcessData const& operation, Result& result);
  bool OpenStorage(Result& result);
  /// Closes the package, and finishes its new file first if no save does so.
  void Reset();
  /// Closes the package, and discards a new file that isn't finished.
  void Close();

  std::unique_ptr<Stream> stream_;
  std::unique_ptr<Storage> storage_;
  std::set<String> names_;  // of the members, in lower case, while the package is being written
  bool isWriting_ = false;
  bool keepsMembers_ = false;
  bool endsWithChain_ = false;  // `Reset` finishes the file: the adapter above only asked for a stream
  Result lateResult_;           // of members that the destructors of their streams have stored
  bool isIncomplete_ = false;   // such a destructor has caught an exception
};

/// If the stream of a document turns out to be a package, adds an error that tells how to load it.
void ExplainPackage(Stream& stream, Pointer const& place, Result& result);

/// Turns a name into one that a member can have, with the number behind it unless that is 0.
String MakeMemberName(String name, int number = 0);

}  // namespace orvane_api
