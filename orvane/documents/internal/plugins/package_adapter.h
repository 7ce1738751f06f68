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
/// first operation that needs it to the end of the chain.
///
/// A save writes a new file, which takes the place of the old one in the end. Members that it doesn't write
/// stay when a document is saved into the package in which it lies; any other package is replaced whole.
class PackageAdapter : public OwnAdapter<PackageAdapter> {
 public:
  static constexpr AdapterProperties kProperties{kPackageFormat, "VLB Format", "vlb;ovxvlb"};

  ~PackageAdapter() override { Reset(); }
  void Process(PluginProcessData* data) override;

  // What the native adapter needs to save several documents at once.

  /// The package on which an adapter stands; null when it stands on none.
  static PackageAdapter* Find(Adapter* transport);

  /// Opens the member that the adapter above has as its context, in place of a former one. Unlike the stream
  /// of a GET, this takes the text in pieces.
  std::unique_ptr<Stream> OpenMember(Adapter& above, PluginProcessData const& operation, Result& result);
  /// Whether the package that is being written has a member of this name.
  bool HasMember(String const& name) const;
  /// Whether members stay that aren't written.
  bool KeepsMembers() const { return keepsMembers_; }
  /// Completes the new file, which takes the place of the old one, or waits with others for that. Answers
  /// false when that fails, and the result says why.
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
  /// Ends the use of the package.
  void Reset();
  /// Drops what isn't finished.
  void Close();

  std::unique_ptr<Stream> stream_;
  std::unique_ptr<Storage> storage_;
  std::set<String> names_;  // in lower case, while the package is being written
  bool isWriting_ = false;
  bool keepsMembers_ = false;
  bool endsWithChain_ = false;  // no save finishes it: the adapter above only asked for a stream
  Result lateResult_;           // of members that were stored when their streams went
  bool isIncomplete_ = false;   // one of them couldn't even say what was wrong
};

/// Tells how a package is read that was taken for a document. Says nothing of any other stream.
void ExplainPackage(Stream& stream, Pointer const& place, Result& result);

/// The name that a package gives a member which is asked for by this one, with a number behind it if there is
/// one.
String MakeMemberName(String name, int number = 0);

}  // namespace orvane_api
