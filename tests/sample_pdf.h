// Small PDF files for tests, written with their cross-reference table.
#pragma once

#include <cstdio>
#include <string>
#include <vector>

// Numbers the objects from 1 as they come. The first must be the catalog.
inline std::string MakePDF(const std::vector<std::string>& objects) {
  std::string file = "%PDF-1.7\n", table;
  for (size_t i = 0; i < objects.size(); ++i) {
    char entry[24];
    snprintf(entry, sizeof entry, "%010zu 00000 n \n", file.size());
    table += entry;
    file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
  }
  std::string size = std::to_string(objects.size() + 1), start = std::to_string(file.size());
  return file + "xref\n0 " + size + "\n0000000000 65535 f \n" + table + "trailer\n<</Size " + size +
         "/Root 1 0 R>>\nstartxref\n" + start + "\n%%EOF\n";
}

inline std::string MakeStream(const std::string& data, const std::string& entries = "") {
  return "<<" + entries + "/Length " + std::to_string(data.size()) + ">>stream\n" + data + "\nendstream";
}

// Pages of the size, all with the same content. More objects may follow, from number 5 + pages on, and entries of the
// catalog.
inline std::string MakePages(int pages, const std::string& size, const std::string& content,
                             const std::string& resources = "", const std::string& catalog = "",
                             const std::vector<std::string>& more = {}) {
  std::string kids;
  for (int i = 0; i < pages; ++i) kids += std::to_string(5 + i) + " 0 R ";
  std::vector<std::string> objects = {
      "<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
      "<</Type/Pages/Count " + std::to_string(pages) + "/Kids[" + kids + "]/MediaBox[" + size + "]/Resources 4 0 R>>",
      MakeStream(content), "<<" + resources + ">>"};
  for (int i = 0; i < pages; ++i) objects.push_back("<</Type/Page/Parent 2 0 R/Contents 3 0 R>>");
  objects.insert(objects.end(), more.begin(), more.end());
  return MakePDF(objects);
}

// The text with every `from` replaced.
inline std::string Replaced(std::string text, const std::string& from, const std::string& to) {
  for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size()) text.replace(at, from.size(), to);
  return text;
}

inline std::string Repeated(const std::string& text, int count) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

inline std::string Reference(int number) { return " " + std::to_string(number) + " 0 R"; }
