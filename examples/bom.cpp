// Prints the bill of materials of a document or a package as CSV: how many of each part go into the whole.
#include <orvane/orvane.h>
#include <orvane/schema60/main.h>

#include <algorithm>
#include <filesystem>
#include <iomanip>
#include <iostream>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

namespace {

using orvane60::ProductRevisionView;

// --- Texts ---

/// Converts to UTF-8. The text's own conversion writes characters beyond U+FFFF as two surrogates.
std::string ToBytes(orvane_api::String const& text) { return std::filesystem::path(text.View()).string(); }

orvane_api::String ToText(std::string const& bytes) {
  return orvane_api::String(bytes.data(), static_cast<int>(bytes.size()));
}

/// Adds quotes if CSV needs them.
std::string ToCell(std::string const& text) {
  if (text.find_first_of(",\"\n") == text.npos) return text;
  std::string cell;
  for (char const each : text) cell.append(each == '"' ? 2 : 1, each);
  return '"' + cell + '"';
}

// --- What the document says about a part ---

/// The number belongs to the product. A part is a view of one of the product's revisions.
std::string GetPartNumber(ProductRevisionView& part) {
  orvane_api::Handle target;
  part.ResolveRevisionURI(target, nullptr);
  auto* const revision = dynamic_cast<orvane60::ProductRevision*>(target.GetObject());
  if (!revision) return "";
  revision->ResolveMasterURI(target, nullptr);
  auto* const product = dynamic_cast<orvane60::Product*>(target.GetObject());
  return product ? ToBytes(product->GetProductId()) : "";
}

/// Two cells, for the number and its unit.
void PrintMass(ProductRevisionView const& part) {
  for (int i = 0; i < part.NumberOfAttributes(); ++i) {
    auto const* const properties = dynamic_cast<orvane60::MassProperties*>(part.GetAttribute(i));
    double mass = 0;
    if (!properties || !properties->GetMass() || properties->GetMass()->GetContent(mass).HasError()) continue;
    std::string const units = ToBytes(properties->GetUnits().ToString());  // like "kilograms,metres"
    std::cout << mass << ',' << units.substr(0, units.find(','));
    return;
  }
  std::cout << ',';
}

/// A part that an assembly uses directly.
struct Use {
  ProductRevisionView* part;
  double quantity;
};

std::vector<Use> GetUses(ProductRevisionView& assembly) {
  std::vector<Use> uses;
  for (int i = 0; i < assembly.NumberOfInstanceRefs(); ++i) {
    auto* const instance = dynamic_cast<orvane60::Instance*>(assembly.ResolveInstanceRef(i, nullptr));
    if (!instance) continue;
    orvane_api::Handle target;
    instance->ResolvePartURI(target, nullptr);
    auto* const part = dynamic_cast<ProductRevisionView*>(target.GetObject());
    if (part) uses.push_back({part, instance->HasQuantity() ? instance->GetQuantity() : 1});
  }
  return uses;
}

// --- The bill ---

/// Counts the parts on all levels. It visits each part once, however many assemblies use it.
class BillOfMaterials {
 public:
  void Add(ProductRevisionView& whole) {
    Collect(whole);
    quantities_[&whole] += 1;
  }

  void Print() {
    std::cout << std::setprecision(15) << "Part number,Name,Quantity,Mass of one,Unit\n";
    // Each part comes after all assemblies that use it, so its quantity is complete.
    for (auto part = parts_.rbegin(); part != parts_.rend(); ++part) {
      double const quantity = quantities_[*part];
      for (Use const& use : GetUses(**part)) quantities_[use.part] += quantity * use.quantity;
      std::cout << ToCell(GetPartNumber(**part)) << ',' << ToCell(ToBytes((*part)->GetName())) << ','
                << quantity << ',';
      PrintMass(**part);
      std::cout << '\n';
    }
  }

 private:
  void Collect(ProductRevisionView& part) {
    if (!quantities_.try_emplace(&part, 0).second) return;
    std::vector<Use> const uses = GetUses(part);
    for (auto use = uses.rbegin(); use != uses.rend(); ++use) Collect(*use->part);
    parts_.push_back(&part);
  }

  std::vector<ProductRevisionView*> parts_;  // each after all parts that it uses
  std::unordered_map<ProductRevisionView*, double> quantities_;
};

/// Prints errors and warnings, and returns whether the call succeeded.
bool Check(orvane_api::Result const& result) {
  for (int i = 0; i < result.NumberOfErrors(); ++i) {
    std::cerr << ToBytes(result.GetError(i)->GetMessage()) << '\n';
  }
  return result.Ok();
}

bool PrintBill(std::string const& file) {
  orvane_api::Array<orvane_api::Handle> documents;
  bool const isComplete = Check(orvane_api::Load(ToText(file), documents, nullptr));
  std::unique_ptr<orvane_api::Object> const document(documents.GetSize() > 0 ? documents[0].GetObject()
                                                                             : nullptr);
  if (!document || !isComplete) return false;  // a bill that lacks parts is worse than none

  orvane_api::Array<orvane_api::Object*> wholes;
  if (GetStructureRoots(document.get(), wholes).HasError()) {
    std::cerr << "there is an instance whose part can't be found\n";
    return false;
  }
  // Unused parts of a library are roots, too. So roots in other documents count only if this one has none.
  auto const isOwn = [&](orvane_api::Object const* each) { return each->GetDocument() == document.get(); };
  bool const hasOwn = std::ranges::any_of(wholes, isOwn);
  BillOfMaterials bill;
  for (orvane_api::Object* const each : wholes) {
    auto* const whole = dynamic_cast<ProductRevisionView*>(each);
    if (whole && isOwn(whole) == hasOwn) bill.Add(*whole);
  }
  bill.Print();
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) {
    std::cerr << "usage: bom FILE\n";
    return 2;
  }
  if (int const status = orvane_api::Initialise(0, nullptr, nullptr, nullptr)) {
    std::cerr << "the library did not start: code " << status << '\n';
    return 1;
  }
  bool const done = PrintBill(argv[1]);
  orvane_api::Terminate();
  return done ? 0 : 1;
}
