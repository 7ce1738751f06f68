#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <sstream>

#include "orvane/schema60/compiler/linker.h"
#include "orvane/schema60/compiler/naming.h"
#include "orvane/schema60/compiler/parser.h"
#include "orvane/schema60/compiler/writer.h"

namespace {

using namespace schema_compiler;

std::string Read(std::string const& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error(path + ": can't be read");
  std::ostringstream text;
  text << file.rdbuf();
  return text.str();
}

/// Writes a file only if its text changes, so that nothing which depends on it is built again for no reason.
void Write(std::filesystem::path const& path, std::string const& text) {
  if (std::filesystem::exists(path) && Read(path.string()) == text) return;
  std::filesystem::create_directories(path.parent_path());
  std::ofstream file(path, std::ios::binary);
  if (!(file << text).flush()) throw std::runtime_error(path.string() + ": can't be written");
}

}  // namespace

/// schema_compiler FOLDER {FILE.schema:SOURCES}...
///
/// Writes below the folder, for each schema file, a header, the given number of sources and an XML Schema
/// file; and one source that embeds all XML Schema files.
int main(int argc, char** argv) try {
  if (argc < 3) {
    std::cerr << "usage: schema_compiler FOLDER {FILE.schema:SOURCES}...\n";
    return 2;
  }
  std::filesystem::path const folder = argv[1];
  Vocabulary vocabulary;
  std::vector<int> sourceCounts;
  for (int i = 2; i < argc; ++i) {
    std::string const argument = argv[i];
    auto const colon = argument.rfind(':');
    std::string const file = argument.substr(0, colon);
    sourceCounts.push_back(colon == std::string::npos ? 1 : std::stoi(argument.substr(colon + 1)));
    vocabulary.push_back(Parse(file, Read(file)));
  }
  Link(vocabulary);

  std::vector<std::pair<std::string, std::string>> xmlSchemas;
  for (std::size_t i = 0; i < vocabulary.size(); ++i) {
    std::filesystem::path const header = folder / HeaderPath(vocabulary[i]);
    Write(header, WriteHeader(vocabulary[i]));
    int number = 0;
    for (std::string const& source : WriteSources(vocabulary[i], sourceCounts[i])) {
      Write(header.parent_path() / (vocabulary[i].name + "_" + std::to_string(++number) + ".cpp"), source);
    }
    if (vocabulary[i].schemaFile.empty()) continue;
    xmlSchemas.emplace_back(vocabulary[i].schemaFile, WriteXmlSchema(vocabulary[i], vocabulary));
    Write(folder / "schemas" / xmlSchemas.back().first, xmlSchemas.back().second);
  }
  Write(folder / "orvane/schema60/carried_files.cpp", WriteCarriedFiles(xmlSchemas));
  return 0;
} catch (std::exception const& error) {
  std::cerr << error.what() << "\n";
  return 1;
}
