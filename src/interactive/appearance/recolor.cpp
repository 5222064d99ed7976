/*
 * Makes a copy of an appearance form in which one colour operator is replaced.
 * AddColorReplacements prepares pairs of operator texts, and RecolorForm searches the start of the
 * decoded content for them, without parsing it. If the form sets none of these colours, the forms
 * it paints are tried in turn, and the first that can be recoloured is put into copied resources.
 * The given form is not altered, and the result is null when nothing was replaced.
 */
#include "interactive/appearance/recolor.h"

#include "bse/limits.h"
#include "bse/stream/read_at_most.h"
#include "bse/system/trace.h"
#include "bse/text/cstring.h"
#include "interactive/appearance/device_color.h"
#include "interactive/appearance/form_builder.h"
#include "pdf/content/write/content_generator.h"
#include "pdf/object/characters.h"
#include "pdf/object/make.h"
#include "pdf/object/met_objects.h"

namespace PDF {

namespace {

constexpr std::string_view NumberCharacters = "0123456789.+-";

// Each operand is followed by a space, then comes the name. The search compares text, so a colour
// is found only where the content writes its numbers and spaces the same way.
std::string FormatColorOperator(const DOC::CColor& color, const char* name) {
  std::string text;
  char number[64];
  for (int i = 0; i < color.GetCount(); ++i) (text += BSE::FormatReal(number, sizeof number, -1, -1, color[i])) += ' ';
  return text + name;
}

std::string FormatDeviceOperator(const DOC::CColor& color, bool stroke) {
  return FormatColorOperator(color, CContentGenerator::GetColorOperator(GetDeviceFamily(color), stroke));
}

// Whether the text begins with all operands of an operator and ends with its whole name.
bool IsWholeOperator(std::string_view content, size_t begin, size_t end) {
  const auto endsToken = [](unsigned char c) { return !IsRegular(c); };
  // Rejects matches that are part of a longer token, such as "0 g" in "0 gs" or in "10 g".
  if ((end < content.size() && !endsToken(content[end])) || (begin > 0 && !endsToken(content[begin - 1]))) return false;
  // A number in front means that the operator has more operands than the text: "1 sc" must not
  // match within "0 0 1 sc".
  const size_t last = content.substr(0, begin).find_last_not_of(" \t\r\n\f");
  return last == content.npos || NumberCharacters.find(content[last]) == NumberCharacters.npos;
}

size_t FindOperator(std::string_view content, std::string_view text) {
  constexpr size_t Searched = 255;
  // The match must lie entirely within this part, but the check of its surroundings sees the whole
  // content.
  const std::string_view start = content.substr(0, Searched);
  size_t at = start.find(text);
  while (at != start.npos && !IsWholeOperator(content, at, at + text.size())) at = start.find(text, at + 1);
  return at;
}

CObjectPtr CopyForm(CFile& file, const CObjectPtr& form, std::string_view content) {
  CObjectPtr copy = CreateAppearanceStream(file, EFormUse::Stored, content);
  for (int i = form->GetBegin(); i != form->GetEnd(); i = form->GetNext(i)) {
    const std::string_view key = form->GetKey(i);
    // The filter entries and the length describe the old encoded data and would not fit the new
    // content.
    if (key != "AS" && key != "Filter" && key != "DecodeParms" && key != "Length")
      copy->AddEntry(key.data(), form->GetValue(i));
  }
  return copy;
}

class CFormRecoloring {
public:
  CFormRecoloring(CFile& file, const CColorReplacements& replacements) : m_file(file), m_replacements(replacements) {}

  CObjectPtr Copy(const CObjectPtr& form) {
    constexpr size_t LongestContent = 256 << 20;
    const BSE::CNesting level(m_depth);
    // A form may paint itself through its resources. The depth limit and the record of forms
    // already met end the recursion.
    if (!level || !m_met.IsNew(form)) return nullptr;
    const CStreamPtr data = form->OnGetDecodedStream();
    std::string content = data ? BSE::ReadAtMost(*data, LongestContent) : "";
    // Content that fills the limit may have been cut off there, and a copy would lose the rest.
    if (content.size() == LongestContent) return nullptr;
    size_t first = content.npos;
    const CColorReplacements::value_type* found = nullptr;
    // Takes the match nearest to the start, whichever replacement it belongs to. Later operators
    // stay as they are.
    for (const auto& replacement : m_replacements)
      if (const size_t at = FindOperator(content, replacement.first); at < first) first = at, found = &replacement;
    if (!found) return CopyWithPaintedForm(form, content);
    BSE::Trace("I", AnnotationTrace, "Color operator replacement: %s -> %s", found->first.c_str(),
               found->second.c_str());
    return CopyForm(m_file, form, content.replace(first, found->first.size(), found->second));
  }

private:
  // The colour may be set in a form that this one only paints, perhaps with an opacity.
  CObjectPtr CopyWithPaintedForm(const CObjectPtr& form, std::string_view content) {
    const CObjectPtr resources = form["Resources"], objects = resources["XObject"];
    for (int i = objects->GetBegin(); i != objects->GetEnd(); i = objects->GetNext(i)) {
      // A form has a "BBox" but an image has none, so images are skipped.
      const CObjectPtr painted = objects->GetValue(i), recolored = painted["BBox"] ? Copy(painted) : nullptr;
      if (!recolored) continue;
      // Both dictionaries are copied before the change, because other forms may share the
      // originals.
      const CObjectPtr newObjects = AddEntriesOf(MakeDictionary(), objects);
      newObjects->AddEntry(objects->GetKey(i), recolored);
      const CObjectPtr newResources = AddEntriesOf(MakeDictionary(), resources);
      newResources->AddEntry("XObject", newObjects);
      CObjectPtr copy = CopyForm(m_file, form, content);
      copy->AddEntry("Resources", newResources);
      return copy;
    }
    return nullptr;
  }

  CFile& m_file;
  const CColorReplacements& m_replacements;
  CMetObjects m_met;
  int m_depth = 0;
};

}  // namespace

void AddColorReplacements(CColorReplacements& replacements, const DOC::CColor& from, const DOC::CColor& to) {
  if (!IsDeviceColor(from) || !IsDeviceColor(to)) return;
  // These operators take their colour space from an earlier one, so the same numbers may stand
  // before any of them, for filling or stroking.
  for (const char* name : {"scn", "SCN", "sc", "SC"})
    replacements[FormatColorOperator(from, name)] = FormatColorOperator(to, name);
  for (bool stroke : {true, false}) replacements[FormatDeviceOperator(from, stroke)] = FormatDeviceOperator(to, stroke);
  // A grey in RGB may also be written with one number, so 0 0 0 is looked for as a single 0 too.
  // The inner call has one component and goes no deeper.
  if (from.GetCount() == 3 && from[0] == from[1] && from[1] == from[2])
    AddColorReplacements(replacements, DOC::CColor{from[0]}, to);
}

CObjectPtr RecolorForm(CFile& file, const CObjectPtr& form, const CColorReplacements& replacements) {
  return CFormRecoloring(file, replacements).Copy(form);
}

}  // namespace PDF
