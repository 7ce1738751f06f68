/*
 * Generates a synthetic assembly as XML text. It first draws which part uses which, then writes
 * part after part straight to the file, the instances that a part holds just before the part
 * itself. One seeded generator feeds both steps, so an added or moved draw changes everything
 * after it. The number of elements is computed from the counters at the end, not counted while
 * writing.
 */
#include "document.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <random>
#include <stdexcept>
#include <vector>

int WriteDocument(std::string const& path, int parts, unsigned seed) {
  std::mt19937 random(seed);
  // Gives 0 to end - 1, so end must not be 0.
  auto const below = [&](unsigned end) { return static_cast<int>(random() % end); };
  auto const coordinate = [&] { return (below(4'000'001) - 2'000'000) / 1e6; };

  // A part is used by parts a little before it: a wide tree of moderate depth.
  std::vector<std::vector<int>> uses(parts);
  for (int part = 1; part < parts; ++part) {
    int const instances = 1 + below(5) / 2;
    // The user is one of the 400 parts before this one, or of all before it if there are fewer:
    // part 1 is used by part 0, part 1000 by one of 600 to 999. So there are no cycles, and part
    // 0, which is id10, is the only root.
    for (int i = 0; i < instances; ++i) uses[part - 1 - below(std::min(part, 400))].push_back(part);
  }

  std::unique_ptr<std::FILE, int (*)(std::FILE*)> const file(std::fopen(path.c_str(), "w"), std::fclose);
  if (!file) throw std::runtime_error("cannot write " + path);
  std::FILE* const out = file.get();
  std::fputs(
      "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n"
      "<ORVANE xmlns=\"http://www.orvane.example/Schemas/ORVANESchema\" schemaVersion=\"6.0\" "
      "date=\"2026-01-02\""
      " time=\"03:04:05\" author=\"benchmark\">\n"
      "<ProductDef id=\"id1\">\n<InstanceGraph id=\"id2\" rootRefs=\"id10\">\n",
      out);
  // Ids lie in ranges that don't meet. With n parts, the parts start at 10, instances at 10 + n,
  // transforms at 10 + 5n, user data at 10 + 8n, representations at 10 + 9n and bounds at 10 +
  // 10n. Instances fit in 3n ids because a part gets at most three.
  int instance = 10 + parts;
  for (int part = 0; part < parts; ++part) {
    std::string instances;
    for (int const used : uses[part]) {
      std::fprintf(
          out,
          "<ProductInstance id=\"id%d\" name=\"occurrence %d\" partRef=\"#id%d\" quantity=\"1\">\n"
          "<Transform id=\"id%d\">1 0 0 0 0 1 0 0 0 0 1 0 %.6f %.6f %.6f 1</Transform>\n</ProductInstance>\n",
          instance, instance, 10 + used, instance + 4 * parts, coordinate(), coordinate(), coordinate());
      instances += (instances.empty() ? "id" : " id") + std::to_string(instance++);
    }
    int const id = 10 + part;
    std::fprintf(out, "<ProductRevisionView id=\"id%d\" name=\"Part %d &amp; co\" type=\"%s\"", id, part,
                 instances.empty() ? "solid" : "assembly");
    if (!instances.empty()) std::fprintf(out, " instanceRefs=\"%s\"", instances.c_str());
    std::fprintf(out, ">\n<UserData id=\"id%d\" type=\"attributes\">\n", id + 8 * parts);
    for (int i = 0; i < 6; ++i) {
      std::fprintf(out, "<UserValue title=\"Property %d\" value=\"value %d of é%d\"></UserValue>\n", i,
                   below(1'000'000), i);
    }
    std::fprintf(out,
                 "</UserData>\n<Representation id=\"id%d\" name=\"body %d\" format=\"ORVANE\">\n"
                 "<Bound id=\"id%d\" values=\"0 0 0 %.1f 1 2.5\"></Bound>\n</Representation>\n"
                 "</ProductRevisionView>\n",
                 id + 9 * parts, part, id + 10 * parts, part % 97 / 10.0);
  }
  std::fputs("</InstanceGraph>\n</ProductDef>\n</ORVANE>\n", out);
  // Three elements enclose the rest. Each part makes ten: itself, UserData, six values,
  // Representation and Bound. Each instance makes two with its Transform. A single part gives 13.
  // Update this with any element written above.
  return 3 + 10 * parts + 2 * (instance - 10 - parts);
}
