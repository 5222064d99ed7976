/*
 * Answers what the makers of stages ask of a stream's dictionary: which filter a name stands for,
 * what the fax parameters are, and how the samples of an image are laid out. The lookups from name
 * to EFilter and back read one table, so the two stay in step. Image entries go through
 * GetImageEntry, which tries the full key before the short one. SImageFormat gathers them,
 * together with the colour space that CImageColorSpace resolves.
 */
#include "pdf/filters/filter_stage.h"

#include <algorithm>
#include <string_view>

#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/filter_chain.h"

namespace PDF {

namespace {

struct SFilterName {
  EFilter filter;
  std::string_view name;
  std::string_view abbreviation;  // empty: none

  // An empty text must not match, since the filters without an abbreviation hold an empty one.
  bool IsAbbreviatedAs(std::string_view text) const { return !text.empty() && text == abbreviation; }
};

constexpr SFilterName FilterNames[] = {
    {EFilter::Flate, "FlateDecode", "Fl"},
    {EFilter::DCT, "DCTDecode", "DCT"},
    {EFilter::CCITTFax, "CCITTFaxDecode", "CCF"},
    {EFilter::ASCII85, "ASCII85Decode", "A85"},
    {EFilter::ASCIIHex, "ASCIIHexDecode", "AHx"},
    {EFilter::RunLength, "RunLengthDecode", "RL"},
    {EFilter::LZW, "LZWDecode", "LZW"},
    {EFilter::JBIG2, "JBIG2Decode", ""},
    {EFilter::JPX, "JPXDecode", ""},
    {EFilter::Crypt, "Crypt", ""},
};

}  // namespace

EFilter FindFilter(const char* name) {
  if (!name) return EFilter::Unknown;
  for (const SFilterName& known : FilterNames)
    if (known.name == name || known.IsAbbreviatedAs(name)) return known.filter;
  return EFilter::Unknown;
}

const char* GetNameOfFilter(EFilter filter, bool abbreviated) {
  const auto known = std::ranges::find(FilterNames, filter, &SFilterName::filter);
  if (known == std::end(FilterNames)) return nullptr;
  // Callers read the result as a C string, which works because the views in the table cover whole
  // literals that end in a null. A filter without a short name gives its full one, so JBIG2 is
  // JBIG2Decode either way.
  return (abbreviated && !known->abbreviation.empty() ? known->abbreviation : known->name).data();
}

bool HasFilter(const CObjectPtr& entry, EFilter filter) {
  const char* const names[] = {GetNameOfFilter(filter, false), GetNameOfFilter(filter, true)};
  return std::ranges::any_of(
      names, [&](const char* name) { return EqualsName(entry, name) || ArrayContainsName(entry, name); });
}

bool IsAbbreviatedFilterName(const char* name) {
  return name && std::ranges::any_of(FilterNames, [name](auto& known) { return known.IsAbbreviatedAs(name); });
}

CObjectPtr GetImageEntry(const CObjectPtr& image, const char* key, const char* abbreviation) {
  CObjectPtr entry = image[key];
  return entry ? entry : image[abbreviation];
}

int GetPdfAPart(const CObjectPtr& stream) {
  return stream->GetFile() ? stream->GetFile()->GetConformance().GetPart() : 0;
}

BSE::SCCITTFaxParameters GetFaxParameters(const CObjectPtr& parameters) {
  BSE::SCCITTFaxParameters fax;
  // The fields serve as their own defaults: where an entry is absent, the value that
  // SCCITTFaxParameters starts with is kept.
  fax.k = GetInteger(parameters["K"], fax.k);
  fax.columns = GetInteger(parameters["Columns"], fax.columns);
  fax.rows = GetInteger(parameters["Rows"], fax.rows);
  fax.damagedRowsBeforeError = GetInteger(parameters["DamagedRowsBeforeError"], fax.damagedRowsBeforeError);
  fax.blackIs1 = GetBoolean(parameters["BlackIs1"], fax.blackIs1);
  fax.encodedByteAlign = GetBoolean(parameters["EncodedByteAlign"], fax.encodedByteAlign);
  fax.endOfLine = GetBoolean(parameters["EndOfLine"], fax.endOfLine);
  fax.endOfBlock = GetBoolean(parameters["EndOfBlock"], fax.endOfBlock);
  return fax;
}

CImageColorSpace::CImageColorSpace(const CObjectPtr& image) {
  const CObjectPtr definition = GetImageEntry(image, "ColorSpace", "CS");
  if (!definition) return;
  CDocument* document = GetDocument(image);
  if (!document) {
    // Create takes a document, so an image outside of one gets an empty document of its own, which
    // has to live as long as m_space is used.
    m_standIn = std::make_unique<CDocument>();
    document = m_standIn.get();
  }
  m_space = CColorSpace::Create(document, definition);
}

// Defined here because deleting m_standIn needs the complete CDocument.
CImageColorSpace::~CImageColorSpace() = default;

// Members are initialised in the order of their declaration, so space must stay ahead of
// components, which asks it. Missing sizes become 0 and a missing depth 1 bit; without a colour
// space one component is assumed.
SImageFormat::SImageFormat(const CObjectPtr& image)
    : width(GetInteger(GetImageEntry(image, "Width", "W"), 0)),
      height(GetInteger(GetImageEntry(image, "Height", "H"), 0)),
      bitsPerComponent(GetInteger(GetImageEntry(image, "BitsPerComponent", "BPC"), 1)),
      space(image),
      components(space ? space->GetNumberOfComponents() : 1) {}

}  // namespace PDF
