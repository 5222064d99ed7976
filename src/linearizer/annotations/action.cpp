/*
 * Writes actions as the "A" entry of an annotation. Write sets the frame: it opens the dictionary
 * up to "S", lets the virtual WriteEntries give the type name and what belongs to it, and closes
 * the dictionary. An action that leads into another file reuses the target of the plain one and
 * adds the file's name.
 */
#include "linearizer/annotations/action.h"

#include <cmath>

#include "linearizer/core/file.h"

namespace {

PDDest MakeZoomedDest(int64_t page, int left, int top, float zoom) {
  constexpr uint32_t Fits[] = {PDDest::Fit, PDDest::FitH, PDDest::FitB, PDDest::FitV};
  PDDest dest = PDDest::AtPoint(PDDest::XYZ, page, left, top);
  for (int i = 0; i < 4; ++i)
    if (std::fabs(zoom + 1 + i) < 0.5f) dest.kind = Fits[i];
  dest.zoom = zoom;
  return dest;
}

// Takes the high byte of each UTF-16 unit first. The bytes 00 5C, a backslash, become "/", and a
// unit with a high byte other than 0 becomes ".".
PDString MakePlainPath(const PDString& wide) {
  PDString plain;
  for (size_t i = PDString::ByteOrderMark.size(); i + 1 < wide.size(); i += 2)
    plain += wide[i] ? '.' : wide[i + 1] == '\\' ? '/' : wide[i + 1];
  return plain;
}

}  // namespace

bool PDAction::BeginWrite(PDFile& output) { return output.WriteToken("/A << /S"); }

bool PDAction::EndWrite(PDFile& output) { return output.WriteToken(">>"); }

void PDAction::Write(PDFile* output) const {
  // With neither an output nor a file of its own, the action writes nothing.
  if (!output) output = m_ownFile;
  if (!output || !BeginWrite(*output)) return;
  WriteEntries(*output);
  EndWrite(*output);
}

PDString PDTextAction::Describe() const {
  return (m_kind == Launch ? "Launch " : m_kind == URI ? "URI " : "JS ") + m_text;
}

void PDTextAction::WriteEntries(PDFile& output) const {
  output.WriteToken(m_kind == Launch ? "/Launch /F" : m_kind == URI ? "/URI /URI" : "/JavaScript /JS");
  output.WriteStringBytes(m_text);
}

// A negative page makes the target a named one with an empty name.
PDGoToAction::PDGoToAction(const PDDest& dest, PDFile* ownFile)
    : PDAction(ownFile), m_target{dest, {}, dest.page < 0 ? PDDestRef::Named : PDDestRef::Explicit} {}

PDGoToAction::PDGoToAction(PDString name, PDFile* ownFile)
    : PDAction(ownFile), m_target{{}, std::move(name), PDDestRef::Named} {}

void PDGoToAction::WriteEntries(PDFile& output) const {
  output.WriteToken("/GoTo /D");
  m_target.WriteValue(output);
}

PDGoToRAction::PDGoToRAction(PDString file, const PDDest& dest, PDFile* ownFile)
    : PDGoToAction(dest, ownFile), m_file(std::move(file)) {
  // A reference to a page object has meaning only inside its own file.
  m_target.dest.kind |= PDDest::PageAsNumber;
}

PDGoToRAction::PDGoToRAction(PDString file, PDString name, PDFile* ownFile)
    : PDGoToAction(std::move(name), ownFile), m_file(std::move(file)) {}

PDGoToRAction::PDGoToRAction(PDString file, int64_t page, PDFile* ownFile, int left, int top, float zoom)
    : PDGoToRAction(std::move(file), MakeZoomedDest(page, left, top, zoom), ownFile) {}

void PDGoToRAction::WriteEntries(PDFile& output) const {
  output.WriteToken("/GoToR");
  output.WriteToken("/F");
  // A wide name is written twice: simplified under "F" for readers that know only that key, and in
  // full under "UF". A narrow name goes under "F" alone, through the same last call.
  if (m_file.IsWide()) {
    output.WriteStringBytes(MakePlainPath(m_file));
    output.WriteToken("/UF");
  }
  output.WriteStringBytes(m_file, m_file.IsWide());
  output.WriteEOL();
  output.WriteToken("/D");
  m_target.WriteValue(output);
}

void ResolveRelativePath(std::string_view base, PDString& path) {
  // Paths from the root or with a drive letter stay as they are.
  if (path.starts_with('/') || (path.size() > 1 && path[1] == ':')) return;
  // Each ".." drops one directory of the base. With base "a/b/c.pdf", "../d.pdf" first loses its
  // "../", then gets "a/" in front: "a/d.pdf".
  for (size_t slash = base.rfind('/'); slash != 0 && slash != base.npos; slash = base.rfind('/', slash - 1)) {
    if (!path.starts_with("..")) {
      path.insert(0, base.substr(0, slash + 1));
      return;
    }
    path.erase(0, 3);
  }
}
