// Compares two trees of XMP values, or parts of them. Items are compared place by place, in bags too.
#pragma once

#include <unordered_set>

#include "meta/xmp/meta.h"

namespace XMP {

class CCompare {
public:
  explicit CCompare(XML::CUriPool* uriPool = nullptr) : m_uriPool(uriPool ? uriPool : new XML::CUriPool) {}
  virtual ~CCompare() = default;

  // Its values are not compared; that one side lacks it is still a difference.
  void AddIgnoredProperty(const CUri* ns, CTextRef name);
  void SetCompareAbout(bool compare) { m_comparesAbout = compare; }
  // At first every difference is reported, as a warning, to one of the two nodes.
  void SetReporting(bool reports) { m_reports = reports; }

  bool Compare(CNode* first, CNode* second);  // true when they are equal

protected:
  virtual void CompareQualifiers(CNode* first, CNode* second);
  virtual void CompareLiterals(CLiteral* first, CLiteral* second);
  virtual void CompareArrays(CArray* first, CArray* second);  // also of different kinds
  virtual void CompareSeqs(CSeq* first, CSeq* second) { CompareArrays(first, second); }
  virtual void CompareBags(CBag* first, CBag* second) { CompareArrays(first, second); }
  virtual void CompareAlts(CAlt* first, CAlt* second) { CompareArrays(first, second); }
  virtual void CompareStructures(CStructure* first, CStructure* second);
  virtual void CompareMetas(CMeta* first, CMeta* second);

private:
  void CompareNodes(CNode* first, CNode* second);
  void CompareFields(CStructure* first, CStructure* second, bool areRoots);
  void ComparePrefixes(CNode* reported, CTextRef first, CTextRef second);
  template <class... Properties>
  void Differ(CNode* reported, unsigned code, Properties... properties);

  BSE::CObjectPtr<XML::CUriPool> m_uriPool;
  std::unordered_set<const CUri*> m_ignored;
  bool m_comparesAbout = true;
  bool m_reports = true;
  bool m_isEqual = true;
};

}  // namespace XMP
