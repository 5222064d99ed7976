// The name trees and destinations of a PDFInput.
#include "linearizer/pages/dest.h"
#include "linearizer/pages/pdf_input.h"
#include "linearizer/pages/pdf_output.h"

namespace {

// `visit` sees the pairs of the nodes that `enters` lets in, until it answers false.
void WalkPDNameTree(PDFile& file, int64_t root, const std::function<bool(const PDValue& limits)>& enters,
                    const std::function<bool(const PDValue& key, const PDValue& value)>& visit) {
  bool goesOn = true;
  PDDescendKids(root, [&](int64_t number, int64_t) -> std::vector<int64_t> {
    const PDObjRef node(&file, goesOn ? number : 0);
    if (!node->IsDictionary() || !enters((*node)["/Limits"])) return {};
    const PDObjRef names(&file, (*node)["/Names"]);
    for (const PDValue* key = names->FirstElement(); goesOn && key && key->Next(); key = key->Next()->Next())
      goesOn = visit(*key, *key->Next());
    return file.GetKids(*node);
  });
}

// Narrowing UTF-16 changes the order of keys, so limits tell nothing unless they are plain or the key is as wide.
PDValuePtr FindInPDNameTree(PDFile& file, int64_t root, std::string_view wanted, bool keepWide) {
  auto enters = [&](const PDValue& limits) {
    if (keepWide && limits.GetCount() == 1) return false;  // the upper limit counts as empty
    if (!PDValue::OrNone(limits.GetElement(1)).IsString()) return true;
    const PDString low = limits.FirstElement()->GetBytes(), high = limits.GetElement(1)->GetBytes();
    return (!keepWide && high.IsWide()) || (std::string_view(low) <= wanted && wanted <= std::string_view(high));
  };
  PDValuePtr found;
  WalkPDNameTree(file, root, enters, [&](const PDValue& key, const PDValue& value) {
    if (key.IsString() && PDValue::DecodeString(key.GetText(), keepWide) == wanted) found = value.Copy();
    return !found;
  });
  return found;
}

// What a destination comes to behind references and the "D" of a dictionary.
PDValuePtr UnwrapDest(const PDValue* value, PDFile& file) {
  const PDObjRef outer(&file, PDValue::OrNone(value));
  const PDObjRef inner(&file, outer->Lookup("/D") ? (*outer)["/D"] : *outer);
  return inner->Copy();
}

}  // namespace

PDValuePtr PDFInput::LookupNameTree(PDFile& file, std::string_view key, int64_t node) {
  return FindInPDNameTree(file, node, key, false);
}

const PDValue* PDFInput::GetDestsNameTree() {
  const PDValue& names = Resolve(PDValue::OrNone(GetCatalogValue()).Lookup("/Names"));
  const PDValue* tree = names.Lookup("/Dests");
  if (!tree || tree->IsReference()) return tree;
  if (m_namesDests <= 0) m_namesDests = AddNewObject(tree->Copy())->GetNumber();  // once, though "Names" is read anew
  return &names.GetDict()->Set("/Dests", PDValue::NewReference(m_namesDests));
}

int64_t PDFInput::GetDestsNode(int64_t node) {
  return node > 0 ? node : PDValue::OrNone(GetDestsNameTree()).GetReference();
}

PDValuePtr PDFInput::LookupNamedDest(std::string_view name) {
  if (m_dests) return PDValue::Copy(Resolve(GetCatalogValue()->Lookup("/Dests")).Lookup(name));
  const PDValuePtr found = LookupNameTree(*this, name, GetDestsNode(0));
  return PDValue::Copy(Follow(found.get()));
}

PDValuePtr PDFInput::FindNamedDest(const PDString& encodedName, int64_t node) {
  const PDValuePtr found = FindInPDNameTree(*this, GetDestsNode(node), PDValue::DecodeString(encodedName, true), true);
  return found ? UnwrapDest(found.get(), *this) : nullptr;
}

int64_t PDFInput::GetDestPage(const PDValue& page, PDFile& file) {
  if (!page.IsReference()) return page.IsInteger() ? page.GetInteger() : -1;
  file.PDFile::GetPageCount();  // fills the page list, which spares a walk through the tree for each link
  return file.FindPageIndex(page.GetReference());
}

int64_t PDFInput::GetNamedDestPage(std::string_view name) {
  const PDValuePtr dest = UnwrapDest(LookupNameTree(*this, name, GetDestsNode(0)).get(), *this);
  return GetDestPage(PDValue::OrNone(dest->FirstElement()), *this);
}

bool PDFInput::ReadDest(PDDest& dest, const PDValue* value, PDFile& file, bool resolveNames, bool pageAsNumber) {
  PDValuePtr array = UnwrapDest(value, file);
  if (array->IsString() && resolveNames && From(&file)) array = From(&file)->FindNamedDest(array->GetText());
  const PDValue* page = array ? array->FirstElement() : nullptr;
  if (!page) return false;
  dest.page = pageAsNumber ? PDObjRef(&file, *page)->GetInteger() : GetDestPage(*page, file);
  return dest.ReadFit(page->Next());
}

bool PDFInput::ReadDestRef(PDDestRef& dest, const PDValue& value, PDFile& file) {
  if (value.IsArray()) {
    dest.form = PDDestRef::Explicit;
    ReadDest(dest.dest, &value, file, true, false);
    return true;
  }
  if (!value.IsString() && value.GetKind() != PDKind::Token) return false;
  dest.form = PDDestRef::Named;
  dest.name = ReadDecodedText(&file, value);
  if (PDFInput* input = From(&file)) ReadDest(dest.dest, input->LookupNamedDest(dest.name).get(), file, true, false);
  return true;
}

void PDFInput::ImportDestsNameTree(PDFOutput& output, int64_t node) {
  UseOutput(output);
  auto import = [&](const PDValue& key, const PDValue& value) {
    const int64_t page = PDValue::OrNone(UnwrapDest(&value, *this)->FirstElement()).GetReference();
    if (const auto copied = m_outputIndexes.find(page); copied != m_outputIndexes.end())
      output.AddNamedDestXYZ(ReadDecodedText(this, key, true), copied->second, 0, 0, 0);
    return true;
  };
  WalkPDNameTree(
      *this, GetDestsNode(node), [](const PDValue&) { return true; }, import);
}
