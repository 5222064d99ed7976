// Encodings and ToUnicode maps behind the abstract interfaces.
#include "doc/encoding.h"

#include <cstring>

#include "bse/error_codes.h"
#include "bse/system/trace.h"
#include "font/cmap/embedded_cmap_encoding.h"
#include "font/pdf/font.h"
#include "font/pdf/font_dictionaries.h"
#include "font/pdf/font_encoding.h"
#include "pdfdoc/adapter/document.h"
#include "pdfdoc/fonts/cid_system.h"
#include "pdfdoc/fonts/to_unicode.h"

namespace PDFDOC {
namespace {

// By DOC::IPredefinedSimpleEncoding::EKind.
constexpr char PredefinedNames[][18] = {"MacRomanEncoding", "MacExpertEncoding", "WinAnsiEncoding"};

// Gives the index of the encoding's name in PredefinedNames, or -1 for one outside it, such as
// StandardEncoding, which GetSimpleEncoding therefore has to handle apart.
int FindPredefinedKind(const PDF::CEncoding& encoding) {
  for (int kind = 0; kind < std::ssize(PredefinedNames); ++kind)
    if (std::strcmp(encoding.GetName(), PredefinedNames[kind]) == 0) return kind;
  return -1;
}

// An encoding that is its own, or that of a font, which it then keeps.
using CEncodingPtr = std::shared_ptr<const PDF::CEncoding>;

CEncodingPtr BorrowFrom(PDF::CFont* font, const PDF::CEncoding* encoding) {
  // The deleter frees nothing, as the encoding belongs to the font; its capture holds a reference
  // to the font, so the encoding stays valid while a copy of the pointer exists.
  return {encoding, [held = BSE::CObjectPtr<PDF::CFont>(font)](const PDF::CEncoding*) {}};
}

// Its object may be null: the encodings that were read have none, but for CMaps in streams.
class CEncodingBase : public CObjectAdapter {
public:
  CEncodingBase(CEncodingPtr encoding, const PDF::CObjectPtr& object)
      : CObjectAdapter(object), m_encoding(std::move(encoding)) {}

protected:
  CEncodingPtr m_encoding;
};

class CPredefinedSimpleEncoding : public CEncodingBase, public DOC::IPredefinedSimpleEncoding {
public:
  using CEncodingBase::CEncodingBase;

  int GetKind() const override {
    const int kind = FindPredefinedKind(*m_encoding);
    if (kind < 0) BSE::Trace("E", TraceComponent, "invalid predefined simple encoding");
    // A name outside the table, traced above, is answered as 0, the kind of MacRomanEncoding, so
    // that -1 never reaches a caller.
    return std::max(kind, 0);
  }
};

// The differences from an encoding that has no adapter are all that a font lists, also where they change nothing: in
// its own encoding, and for Type 3 fonts, those codes may have other names or none. One that is whole has all names.
class CDifferenceEncoding : public CEncodingBase, public DOC::IDifferenceEncoding {
public:
  CDifferenceEncoding(CEncodingPtr encoding, const PDF::CObjectPtr& object, DOC::IPredefinedSimpleEncoding* base,
                      bool isWhole = false)
      : CEncodingBase(std::move(encoding), object), m_base(base), m_isWhole(isWhole) {}

  BSE::CObjectPtr<DOC::IPredefinedSimpleEncoding> GetBaseEncoding() const override { return m_base; }
  void GetDifferences(std::span<const char*, CodeCount> names) const override {
    // Codes without a difference are skipped, not cleared, so the caller must hand in an array
    // already filled with null. The entries are pointers to names, not copies.
    for (size_t code = 0; code < CodeCount; ++code)
      if (IsDifference(code)) names[code] = m_encoding->GetGlyphName(code);
  }

private:
  // A code counts by one of three tests: in a whole encoding, if it has a name; with a base, if
  // the two names differ; with neither, if the font lists it. With /Differences[65/A/Z] over
  // WinAnsiEncoding, 65 is A in both and drops out, while 66 is Z instead of B and counts.
  bool IsDifference(unsigned char code) const {
    const char* name = m_encoding->GetGlyphName(code);
    // This has to come before the cast: a font whose Encoding is just the name StandardEncoding
    // gets here with an encoding that is no CDifferenceEncoding.
    if (m_isWhole) return *name;
    const auto& encoding = static_cast<const PDF::CDifferenceEncoding&>(*m_encoding);
    return m_base ? std::strcmp(name, encoding.GetBase()->GetGlyphName(code)) != 0 : encoding.HasDifference(code);
  }

  BSE::CObjectPtr<DOC::IPredefinedSimpleEncoding> m_base;
  bool m_isWhole;
};

// Null for any other encoding.
BSE::CObjectPtr<CPredefinedSimpleEncoding> AdaptPredefined(PDF::CFont* font, const PDF::CEncoding* encoding) {
  if (!encoding || FindPredefinedKind(*encoding) < 0) return nullptr;
  return new CPredefinedSimpleEncoding(BorrowFrom(font, encoding), nullptr);
}

class CStandardCmapEncoding : public CEncodingBase, public DOC::IStandardCmapEncoding {
public:
  // Passes no object on, since the name says it all: GetCmapEncodingObject writes such an encoding
  // as a name.
  CStandardCmapEncoding(CEncodingPtr encoding, unsigned versionCode)
      : CEncodingBase(std::move(encoding), nullptr), m_versionCode(versionCode) {}

  void GetName(std::string& name) const override { name = m_encoding->GetName(); }
  void GetCidSystemInfo(DOC::CCidSystemInfo& info) const override {
    info = GetCidSystemOfCMap(m_encoding->GetName(), m_versionCode);
  }

private:
  unsigned m_versionCode;
};

class CCustomCmapEncoding : public CEncodingBase, public DOC::ICustomCmapEncoding {
public:
  CCustomCmapEncoding(CEncodingPtr encoding, const PDF::CObjectPtr& object, DOC::ICmapEncoding* base)
      : CEncodingBase(std::move(encoding), object), m_base(base) {}

  void GetName(std::string& name) const override { name = m_encoding->GetName(); }
  void GetCidSystemInfo(DOC::CCidSystemInfo& info) const override {
    // The cast needs no check, as both places that create this adapter pass a
    // CEmbeddedCMapEncoding: CResources::GetCmapEncoding after a dynamic_cast,
    // CreateCustomCmapEncoding by making one.
    const auto& cmap = static_cast<const PDF::CEmbeddedCMapEncoding&>(*m_encoding);
    const std::string& ordering = cmap.GetDeclaredOrdering();
    info = {cmap.GetRegistry(), ordering.empty() ? "Identity" : ordering, cmap.GetSupplement()};
  }
  BSE::CObjectPtr<DOC::ICmapEncoding> GetUseCMap() const override { return m_base; }
  BSE::CObjectPtr<BSE::IStream> GetStream() const override { return m_object->OnGetDecodedStream(); }
  bool GetWMode() const override { return m_encoding->GetWMode() != 0; }

private:
  BSE::CObjectPtr<DOC::ICmapEncoding> m_base;
};

}  // namespace

// Reading.

BSE::CObjectPtr<DOC::ISimpleEncoding> CResources::GetSimpleEncoding(PDF::CFont* font, const PDF::CEncoding* encoding) {
  if (const auto predefined = AdaptPredefined(font, encoding)) return predefined.Get();
  const auto* differences = dynamic_cast<const PDF::CDifferenceEncoding*>(encoding);
  const PDF::CObjectPtr entry = font->Get("Encoding");
  // Without an entry of that name the font would have its own encoding.
  const bool isStandard = PDF::EqualsName(differences ? entry["BaseEncoding"] : entry, "StandardEncoding");
  // Null tells the caller that the font uses its own encoding.
  if (!differences && !isStandard) return nullptr;
  // A base outside PredefinedNames gives a null adapter here, and the new encoding then falls back
  // on what the font lists or, for StandardEncoding, on the full set of names.
  const auto base = differences ? AdaptPredefined(font, differences->GetBase()) : nullptr;
  return new CDifferenceEncoding(BorrowFrom(font, encoding), nullptr, base, isStandard);
}

// Walks two chains in step: object is the CMap entry as stored, encoding its parsed form, and an
// embedded CMap goes on with UseCMap and GetParent. The walk ends at a predefined CMap or where
// there is no parent. Each level borrows from the same font, which keeps the whole chain alive.
BSE::CObjectPtr<DOC::ICmapEncoding> CResources::GetCmapEncoding(PDF::CFont* font, const PDF::CObjectPtr& object,
                                                                const PDF::CEncoding* encoding) {
  if (!encoding || dynamic_cast<const PDF::CIntrinsicEncoding*>(encoding)) return nullptr;
  if (dynamic_cast<const PDF::CStandardCMapEncoding*>(encoding))
    return new CStandardCmapEncoding(BorrowFrom(font, encoding), m_versionCode);
  if (auto* embedded = dynamic_cast<const PDF::CEmbeddedCMapEncoding*>(encoding))
    return new CCustomCmapEncoding(BorrowFrom(font, encoding), object,
                                   GetCmapEncoding(font, object["UseCMap"], embedded->GetParent()));
  BSE::Trace("E", TraceComponent, "Invalid CMap encoding");
  return nullptr;
}

// Creating.

BSE::CObjectPtr<DOC::IToUnicode> CDocument::CreateToUnicode(BSE::IStream* cmap, DOC::IToUnicode* base) {
  return cmap ? new CToUnicode(NewStream({{"UseCMap", GetObjectOf(base)}}, cmap)) : nullptr;
}

BSE::CObjectPtr<DOC::IToUnicode> CDocument::GetStandardToUnicode(const char* name) {
  return name ? new CToUnicode(PDF::MakeName(name)) : nullptr;
}

BSE::CObjectPtr<DOC::IPredefinedSimpleEncoding> CDocument::GetPredefinedSimpleEncoding(int kind) {
  // The cast turns a negative kind into a huge number, so one comparison covers both ends: -1 and
  // 3 alike give no name and no object.
  const char* name = size_t(kind) < std::size(PredefinedNames) ? PredefinedNames[kind] : nullptr;
  return new CPredefinedSimpleEncoding(PDF::CEncoding::Create(name, false), name ? PDF::MakeName(name) : nullptr);
}

BSE::CObjectPtr<DOC::ISimpleEncoding> CDocument::CreateDifferenceEncoding(CNames glyphNames,
                                                                          DOC::IPredefinedSimpleEncoding* base) {
  const PDF::CObjectPtr baseName = GetObjectOf(base);
  auto encoding = std::make_unique<PDF::CDifferenceEncoding>(baseName->GetName());
  // Run by MakeDifferences, this does two jobs in one pass: it returns the name for the dictionary
  // and sets it in the encoding. Null names and codes past the end of glyphNames are not set,
  // which leaves them to the base. An empty name is set in the encoding but kept out of the
  // dictionary.
  const auto nameOf = [&](int code) {
    const char* name = size_t(code) < glyphNames.size() ? glyphNames[code] : nullptr;
    if (name) encoding->SetGlyphName(code, name);
    return name && *name ? name : nullptr;
  };
  // Must come before the encoding is moved away below, as nameOf still writes to it.
  const PDF::CObjectPtr object = PDF::MakeDictionary(
      {{"Type", PDF::MakeName("Encoding")}, {"BaseEncoding", baseName}, {"Differences", PDF::MakeDifferences(nameOf)}});
  return new CDifferenceEncoding(std::move(encoding), object, base);
}

BSE::CObjectPtr<DOC::ICmapEncoding> CDocument::GetStandardCmapEncoding(const char* name) {
  auto encoding = PDF::CStandardCMapEncoding::Create(name);
  // An unknown name is an error here, not a null result. The test of name within the message
  // matters because a std::string can't be built from null.
  if (!encoding)
    BSE::Throw(BSE::Code::FeatureNotImplemented, "feature", ("encoding type " + std::string(name ? name : "")).c_str());
  return new CStandardCmapEncoding(std::move(encoding), GetConformanceCode());
}

BSE::CObjectPtr<DOC::ICustomCmapEncoding> CDocument::CreateCustomCmapEncoding(const char* name, BSE::IStream* cmap,
                                                                              DOC::ICmapEncoding* base, bool vertical,
                                                                              const DOC::CCidSystemInfo& systemInfo) {
  const PDF::CObjectPtr object = NewStream({{"Type", PDF::MakeName("CMap")},
                                            {"CMapName", PDF::MakeName(name)},
                                            {"WMode", PDF::MakeInteger(vertical)},
                                            {"CIDSystemInfo", CreateCidSystemInfo(systemInfo)},
                                            {"UseCMap", GetCmapEncodingObject(base)}},
                                           cmap);
  // The encoding is parsed from the object just made, so what the adapter reports comes from what
  // was written.
  return new CCustomCmapEncoding(std::make_shared<PDF::CEmbeddedCMapEncoding>(*object), object, base);
}

PDF::CObjectPtr CDocument::GetCmapEncodingObject(DOC::ICmapEncoding* encoding) const {
  // A cast of null gives null, so a null encoding passes on to GetObjectOf. A standard CMap is
  // written by name because its adapter holds no object.
  if (std::string name; dynamic_cast<DOC::IStandardCmapEncoding*>(encoding)) {
    encoding->GetName(name);
    return PDF::MakeName(name.c_str());
  }
  PDF::CObjectPtr object = GetObjectOf(encoding);
  // Having no encoding is a regular case and goes untraced; one for which the document has no
  // object is traced, and the caller gets null.
  if (encoding && !object) BSE::Trace("E", TraceComponent, "Unknown/invalid CMap encoding type");
  return object;
}

}  // namespace PDFDOC
