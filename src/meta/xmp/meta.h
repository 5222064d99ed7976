// The root of a tree of XMP values: its fields are the properties. It makes the nodes and knows the names and prefixes.
#pragma once

#include <array>

#include "meta/rdf/uri_namespace_pool.h"
#include "meta/xmp/namespaces.h"
#include "meta/xmp/node.h"

namespace XMP {

class CMeta final : public CStructure {
public:
  enum ETracking : unsigned { RemoveTracking, KeepTracking, AlwaysTrack };

  // Each may be null: the empty URI, a new pool, nobody to report to.
  CMeta(CUri* about, XML::CUriPool* uriPool, BSE::IErrorContext* parent);

  void Accept(IVisitor& visitor) override { visitor.Visit(this); }

  CUri* GetAbout() const { return m_about; }
  void SetAbout(CUri* about);

  RDF::CUriNamespacePool* GetNamespacePool() const { return m_names; }
  XML::CUriPool* GetUriPool() const { return m_names->GetUriPool(); }
  CUri* GetUri(CTextRef text) const { return m_names->GetUri(text); }
  CUri* GetNamespace(int number);  // an ENamespace; null for any other number
  CTextRef GetPrefix(const CUri* ns) const { return m_names->GetPrefix(GetUriPool()->Find(ns)); }
  void SetPrefix(CUri* ns, CTextRef prefix) { m_names->SetPrefix(m_names->Intern(ns), prefix); }
  // The namespace with that number. It gets its usual prefix unless it has one.
  CUri* UseNamespace(ENamespace number);
  // The given namespace. It gets its usual prefix, whatever prefix it had.
  CUri* UseWithUsualPrefix(const SNamespace& ns);

  using CStructure::GetProperty;
  using CStructure::RemoveProperty;
  CNode* GetProperty(ENamespace ns, CTextRef name) { return GetProperty(GetNamespace(ns), name); }
  CNodePtr RemoveProperty(ENamespace ns, CTextRef name) { return RemoveProperty(GetNamespace(ns), name); }

  CLiteral* CreateLiteral(CTextRef text, CTextRef language = nullptr) { return new CLiteral(this, text, language); }
  CLiteral* CreateLiteral(const BSE::CDate& date);
  CLiteral* CreateLiteral(int number) { return CreateLiteral(XML::ToDecimal(number)); }
  CLiteral* CreateLiteral(double number);
  template <std::same_as<bool> T>  // a pointer to a text is no truth value
  CLiteral* CreateLiteral(T value) {
    return CreateLiteral(value ? u"True" : u"False");
  }
  CSeq* CreateSeq() { return new CSeq(this); }
  CBag* CreateBag() { return new CBag(this); }
  CAlt* CreateAlt() { return new CAlt(this); }
  CArray* CreateArray(EArrayKind kind);
  CStructure* CreateStructure() { return new CStructure(this); }

  // Gives the document a new xmpMM:InstanceID and, with an action, adds an event to xmpMM:History. KeepTracking does
  // each only where such things are recorded already. The texts may be null.
  void UpdateMediaManagement(unsigned mode, bool keepInstanceId, CTextRef softwareAgent, const BSE::CDate& when,
                             CTextRef action, CTextRef parameters);

private:
  BSE::CObjectPtr<RDF::CUriNamespacePool> m_names;
  CUri* m_about;
  std::array<CUri*, NamespaceCount> m_namespaces{};
};

// The text of one of our own namespaces.
std::u16string MakeOwnNamespace(std::string_view path);

}  // namespace XMP
