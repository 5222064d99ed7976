/*
 * Compares two trees of metadata and tells whether and where they differ. Compare hands both roots
 * to CompareNodes, which chooses a comparison by the kinds of the two nodes; those for arrays,
 * fields and qualifiers return to it for the values inside. Differ records a difference and may
 * report it, and the walk then goes on, so one run can find several.
 */
#include "meta/xmp/compare.h"

#include "meta/xmp/error_codes.h"

namespace XMP {
namespace {

// What is neither array nor literal counts as a structure, a CMeta included; CompareStructures
// tells roots from inner structures.
CTextRef GetKindName(const CNode* node) {
  if (const auto* array = dynamic_cast<const CArray*>(node)) return GetName(array->GetKind());
  return dynamic_cast<const CLiteral*>(node) ? u"literal" : u"structure";
}

}  // namespace

void CCompare::AddIgnoredProperty(const CUri* ns, CTextRef name) {
  // The key is the namespace with the name right behind it: "urn:a" and "b" give "urn:ab".
  // Interning it lets CompareFields look properties up by address.
  m_ignored.insert(m_uriPool->Intern(XML::GetText(ns).ToString().append(name.GetView())));
}

bool CCompare::Compare(CNode* first, CNode* second) {
  // Reset for each run, while the ignored properties stay.
  m_isEqual = true;
  CompareNodes(first, second);
  return m_isEqual;
}

template <class... Properties>
void CCompare::Differ(CNode* reported, unsigned code, Properties... properties) {
  // Set whether or not reports are wanted, so the answer doesn't depend on m_reports.
  m_isEqual = false;
  if (m_reports) reported->ReportFinding(code, properties...);
}

void CCompare::CompareNodes(CNode* first, CNode* second) {
  if (!first || !second) {  // items that were left out
    // Two nulls are equal; a single one makes the trees differ without a report.
    m_isEqual &= first == second;
    return;
  }
  // Different kinds don't end the comparison. Two arrays of different kinds can still meet in
  // CompareArrays, while a literal and a structure get as far as their qualifiers.
  if (GetKindName(first) != GetKindName(second))
    Differ(first, Code::DifferentKinds, "type1", GetKindName(first), "type2", GetKindName(second));
  if (auto* a = dynamic_cast<CLiteral*>(first), *b = dynamic_cast<CLiteral*>(second); a && b)
    return CompareLiterals(a, b);
  if (auto* a = dynamic_cast<CSeq*>(first), *b = dynamic_cast<CSeq*>(second); a && b) return CompareSeqs(a, b);
  if (auto* a = dynamic_cast<CBag*>(first), *b = dynamic_cast<CBag*>(second); a && b) return CompareBags(a, b);
  if (auto* a = dynamic_cast<CAlt*>(first), *b = dynamic_cast<CAlt*>(second); a && b) return CompareAlts(a, b);
  if (auto* a = dynamic_cast<CArray*>(first), *b = dynamic_cast<CArray*>(second); a && b) return CompareArrays(a, b);
  // Must come before the test for CStructure, which two CMetas would pass as well.
  if (auto* a = dynamic_cast<CMeta*>(first), *b = dynamic_cast<CMeta*>(second); a && b) return CompareMetas(a, b);
  if (auto* a = dynamic_cast<CStructure*>(first), *b = dynamic_cast<CStructure*>(second); a && b)
    return CompareStructures(a, b);
  CompareQualifiers(first, second);
}

void CCompare::ComparePrefixes(CNode* reported, CTextRef first, CTextRef second) {
  // Different prefixes make the trees unequal even when they stand for the same namespace.
  if (first != second) Differ(reported, Code::DifferentPrefixes, "prefix1", first, "prefix2", second);
}

void CCompare::CompareQualifiers(CNode* first, CNode* second) {
  // This pass compares shared qualifiers and reports those the second node lacks; the next looks
  // just for those the first lacks, so shared ones aren't handled twice. "lr" is the side without
  // the qualifier: 1 for the first, 2 for the second.
  for (const auto& [key, ns, name, value] : first->GetQualifiers()) {
    const CTextRef prefix = first->GetMeta()->GetPrefix(ns);
    if (CNode* other = second->GetQualifier(ns, name)) {
      ComparePrefixes(first, prefix, second->GetMeta()->GetPrefix(ns));
      CompareNodes(value, other);
    } else {
      Differ(first, Code::QualifierOnOneSide, "prefix", prefix, "name", name, "lr", 2);
    }
  }
  for (const auto& [key, ns, name, value] : second->GetQualifiers())
    if (!first->GetQualifier(ns, name))
      Differ(second, Code::QualifierOnOneSide, "prefix", second->GetMeta()->GetPrefix(ns), "name", name, "lr", 1);
}

void CCompare::CompareLiterals(CLiteral* first, CLiteral* second) {
  CompareQualifiers(first, second);
  if (first->GetValue() != second->GetValue())
    Differ(first, Code::DifferentTexts, "content1", first->GetValue(), "content2", second->GetValue());
  if (first->GetLanguage() != second->GetLanguage())
    Differ(first, Code::DifferentLanguages, "language1", first->GetLanguage(), "language2", second->GetLanguage());
}

void CCompare::CompareArrays(CArray* first, CArray* second) {
  CompareQualifiers(first, second);
  if (first->GetCount() != second->GetCount())
    Differ(first, Code::DifferentSizes, "size1", first->GetCount(), "size2", second->GetCount());
  // After a difference in size the common front is still compared: with 3 and 5 items, those at 0
  // to 2.
  for (size_t i = 0; i < first->GetCount() && i < second->GetCount(); ++i)
    CompareNodes(first->GetAt(i), second->GetAt(i));
}

void CCompare::CompareStructures(CStructure* first, CStructure* second) {
  // A root is its own meta. Two roots go to CompareMetas, so this finds a root that is compared
  // with an inner structure.
  const bool isRoot = first == first->GetMeta();
  if (isRoot != (second == second->GetMeta()))
    Differ(first, Code::DifferentKinds, "type1", isRoot ? "meta" : "structure", "type2", isRoot ? "structure" : "meta");
  CompareQualifiers(first, second);
  const CTextRef a = XML::GetText(first->GetCommonNamespace()), b = XML::GetText(second->GetCommonNamespace());
  if (a && b && a != b) Differ(first, Code::DifferentFieldNamespaces, "ns1", a, "ns2", b);
  CompareFields(first, second, false);
}

void CCompare::CompareMetas(CMeta* first, CMeta* second) {
  if (m_comparesAbout && first->GetAbout() != second->GetAbout())
    Differ(first, Code::DifferentSubjects, "uri1", first->GetAbout()->GetText(), "uri2", second->GetAbout()->GetText());
  // Fields of roots are matched by namespace and name, even if a root has a common namespace.
  CompareFields(first, second, true);
}

// The fields of two structures that each have one namespace are matched by their local names alone.
void CCompare::CompareFields(CStructure* first, CStructure* second, bool areRoots) {
  const bool byName = !areRoots && first->GetCommonNamespace() && second->GetCommonNamespace();
  const auto getNamespace = [byName](const CStructure* side, const SField& field) {
    // If the first side has "urn:a" throughout and the second "urn:b", the first side's x is
    // looked up as x of "urn:b".
    return byName ? side->GetCommonNamespace() : field.ns;
  };
  const auto getPrefix = [&](const CStructure* side, const SField& field) {
    return side->GetMeta()->GetPrefix(getNamespace(side, field));
  };
  const auto findIn = [&](CStructure* side, const CStructure* owner, const SField& field) {
    // A missing field is reported on the side that lacks it. The prefix is that side's own if it
    // has one for the namespace, otherwise the owner's; for roots it is the owner's.
    CNode* found = side->GetProperty(getNamespace(side, field), field.name);
    if (!found)
      Differ(side, areRoots ? Code::PropertyOnOneSide : Code::FieldOnOneSide, "prefix",
             getPrefix(areRoots || !getPrefix(side, field) ? owner : side, field), "name", field.name, "lr",
             side == first ? 1 : 2);
    return found;
  };
  for (const SField& field : first->GetFields()) {
    CNode* other = findIn(second, first, field);
    // Ignoring covers prefix and value alone: findIn has run by now, so an ignored property that
    // one side lacks still counts as a difference.
    if (!other || m_ignored.contains(m_uriPool->Find(field.key))) continue;
    ComparePrefixes(field.value, getPrefix(first, field), getPrefix(second, field));
    CompareNodes(field.value, other);
  }
  // Run for its reports; fields found on both sides were compared in the loop above.
  for (const SField& field : second->GetFields()) findIn(first, second, field);
}

}  // namespace XMP
