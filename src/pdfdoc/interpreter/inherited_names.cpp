/*
 * Collects the names that a content, and the contents it leads to, look up in resources given from
 * outside, and tells whether two sets of resources mean the same by them. The constructor works
 * through a stack of streams: CNameReader gathers the names of each, and AddContents pushes the
 * streams behind those names that have no resources of their own. MeanTheSame then compares what
 * both sides hold under each name.
 */
#include "pdfdoc/interpreter/inherited_names.h"

#include <algorithm>
#include <vector>

#include "pdf/content/read/content_parser_base.h"
#include "pdf/content/read/inline_image.h"
#include "pdf/object/digest.h"
#include "pdf/object/met_objects.h"

namespace PDFDOC {
namespace {

// The reader does not note which operator used a name, so each name is looked up in all of these.
constexpr const char* Categories[] = {"ColorSpace", "ExtGState", "Font", "Pattern", "Properties", "Shading", "XObject"};
// These can stand in for the device colour spaces without the content naming them, so the names
// collected don't show them.
constexpr const char* DefaultSpaces[] = {"DefaultGray", "DefaultRGB", "DefaultCMYK"};

class CNameReader : public PDF::CContentParserBase {
public:
  CNameReader(PDF::CDocument* document, BSE::IStream* content) : CContentParserBase(document, content) {
    SetErrorContext(&m_silence);  // the content is also read for what it paints
  }

  std::set<std::string> Read() {
    // Invalid content ends the reading too; the names found up to there count. The set is moved
    // out, so a reader serves for one call.
    for (int result = 0; result != PDF::TokEnd && result != PDF::TokInvalid;) result = ReadOperands();
    return std::move(m_names);
  }

protected:
  int ProcessOperator(int op) override {
    for (int i = 1; i <= GetOperandCount(); ++i)
      if (GetOperand(i).IsName()) m_names.emplace(GetOperand(i).GetText());
    // The image's dictionary is not among the operands of "BI". Reading it as written keeps short
    // keys short, hence the two spellings below.
    if (op == PDF::Op_BI) {
      PDF::CInlineImageReader reader(m_scanner, m_document, nullptr);
      reader.Read(PDF::CInlineImageReader::AsWritten);
      for (const char* key : {"CS", "ColorSpace"})
        if (const char* space = reader.GetImage()[key]->GetName()) m_names.emplace(space);
    }
    return AllOperands;
  }

private:
  std::set<std::string> m_names;
  BSE::CBasicErrorContext m_silence;
};

// The contents that look their names up where the one that has named this resource does.
void AddContents(const PDF::CObjectPtr& resource, std::vector<PDF::CObjectPtr>& contents) {
  const PDF::CObjectPtr mask = resource["SMask"]["G"], glyphs = resource["CharProcs"];
  // A form with its own resources looks its names up there, so they don't matter here. The same
  // holds for masks and for the glyphs of a font.
  if (PDF::EqualsName(resource["Subtype"], "Form") && !resource["Resources"]) contents.push_back(resource);
  if (mask && !mask["Resources"]) contents.push_back(mask);
  if (resource["Resources"]) return;
  for (int i = glyphs->GetBegin(); i != glyphs->GetEnd(); i = glyphs->GetNext(i))
    contents.push_back(glyphs->GetValue(i));
}

// Objects without a number are the same when they say the same.
bool AreSame(const PDF::CObjectPtr& one, const PDF::CObjectPtr& other) {
  if (!one || !other) return !one == !other;
  if (one->IsIndirect() || other->IsIndirect()) return *one == *other;
  return PDF::CObjectHasher().GetHash(one) == PDF::CObjectHasher().GetHash(other);
}

}  // namespace

CInheritedNames::CInheritedNames(PDF::CDocument* document, const PDF::CObjectPtr& content,
                                 const PDF::CResources& resources) {
  PDF::CMetObjects met;
  for (std::vector<PDF::CObjectPtr> contents = {content}; !contents.empty();) {
    const PDF::CObjectPtr next = std::exchange(contents.back(), nullptr);
    contents.pop_back();
    // Contents can lead back to each other; taking each object only once ends the loop.
    const PDF::CStreamPtr data = met.IsNew(next) ? next->OnGetDecodedStream() : nullptr;
    if (!data) continue;
    for (const std::string& name : CNameReader(document, data).Read()) {
      // All contents here share the same resources, so a name met before has already added what it
      // leads to.
      if (!m_names.insert(name).second) continue;
      for (const char* category : Categories) AddContents(resources.Lookup(category, name.c_str()), contents);
    }
  }
}

bool CInheritedNames::MeanTheSame(const PDF::CResources& one, const PDF::CResources& other,
                                  bool withDefaultSpaces) const {
  const auto isSame = [&](const char* category, const char* name) {
    return AreSame(one.Lookup(category, name), other.Lookup(category, name));
  };
  if (withDefaultSpaces && !std::ranges::all_of(DefaultSpaces, [&](auto* name) { return isSame("ColorSpace", name); }))
    return false;
  // A name missing on both sides counts as the same, and without names the answer is true.
  return std::ranges::all_of(m_names, [&](const std::string& name) {
    return std::ranges::all_of(Categories, [&](const char* category) { return isSame(category, name.c_str()); });
  });
}

}  // namespace PDFDOC
