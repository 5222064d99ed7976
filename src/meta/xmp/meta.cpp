/*
 * Sets up the root of a tree, turns numbers and dates into literals and keeps the record of
 * instances and events. Namespaces go through the root's own pool, so that equal URIs become one
 * pointer that can be compared and cached. Updating the media management builds on the rest: it
 * looks up namespaces, gives them prefixes, and makes the nodes it stores.
 */
#include "meta/xmp/meta.h"

#include <charconv>

#include "bse/maker.h"
#include "bse/system/uuid.h"
#include "bse/text/date.h"

namespace XMP {

// The root is its own meta. Its parent context is the caller's, so reports that climb the tree
// leave it there.
CMeta::CMeta(CUri* about, XML::CUriPool* uriPool, BSE::IErrorContext* parent)
    : CStructure(this, parent), m_names(new RDF::CUriNamespacePool(uriPool)) {
  SetAbout(about);
}

// Interned, because the URI may come from another pool than the tree's.
void CMeta::SetAbout(CUri* about) { m_about = XML::GetText(about) ? m_names->Intern(about) : GetUri(u""); }

CUri* CMeta::GetNamespace(int number) {
  if (number < 0 || number >= NamespaceCount) return nullptr;
  // Looked up on first use and then cached. Valid numbers run from 0 to 17; 18, which is
  // NamespaceCount, gives null.
  if (!m_namespaces[number]) m_namespaces[number] = GetUri(Namespaces[number].uri);
  return m_namespaces[number];
}

CUri* CMeta::UseNamespace(ENamespace number) {
  return GetPrefix(GetNamespace(number)) ? GetNamespace(number) : UseWithUsualPrefix(Namespaces[number]);
}

CUri* CMeta::UseWithUsualPrefix(const SNamespace& ns) {
  CUri* uri = GetUri(ns.uri);
  SetPrefix(uri, ns.prefix);
  return uri;
}

CLiteral* CMeta::CreateLiteral(const BSE::CDate& date) {
  BSE::WChar text[40];
  return CreateLiteral(date.Format(text, std::size(text), BSE::eDateFormatXMP) ? CTextRef(text) : nullptr);
}

CLiteral* CMeta::CreateLiteral(double number) {
  char text[32];
  // Six significant digits, in the shorter of fixed and exponent form: 0.1234567 gives 0.123457
  // and 1234567 gives 1.23457e+06.
  return CreateLiteral(
      XML::FromUtf8({text, std::to_chars(text, std::end(text), number, std::chars_format::general, 6).ptr}));
}

CArray* CMeta::CreateArray(EArrayKind kind) {
  if (kind == BagKind) return CreateBag();
  if (kind == AltKind) return CreateAlt();
  return CreateSeq();
}

void CMeta::UpdateMediaManagement(unsigned mode, bool keepInstanceId, CTextRef softwareAgent, const BSE::CDate& when,
                                  CTextRef action, CTextRef parameters) {
  CUri* ns = GetNamespace(MediaManagement);
  if (mode == RemoveTracking) {
    RemoveProperty(ns, u"InstanceID");
    RemoveProperty(ns, u"History");
  }
  // Read after the removal, so RemoveTracking finds no history and returns at the next test.
  CNode* history = GetProperty(ns, u"History");
  if (mode != AlwaysTrack && !(mode == KeepTracking && (history || GetProperty(ns, u"InstanceID")))) return;
  UseNamespace(MediaManagement);
  const std::u16string identifier = keepInstanceId ? u"" : u"urn:uuid:" + XML::FromUtf8(BSE::CreateUUID());
  if (!keepInstanceId) SetLiteralProperty(ns, u"InstanceID", identifier);
  // With KeepTracking and an InstanceID but no History, the identifier is renewed and no event is
  // added.
  if (!action || (mode != AlwaysTrack && !history)) return;

  // A missing History, or one that is no array, is replaced by a new sequence.
  if (!dynamic_cast<CArray*>(history)) history = SetProperty(ns, u"History", CreateSeq());
  if (!history) return;
  CStructure* event = CreateStructure();
  static_cast<CArray*>(history)->Append(event);
  CUri* fields = UseWithUsualPrefix(Namespaces[ResourceEvent]);
  event->SetLiteralProperty(fields, u"action", action);
  // The same identifier as the document's InstanceID, which ties the event to this instance.
  if (!keepInstanceId) event->SetLiteralProperty(fields, u"instanceID", identifier);
  if (parameters) event->SetLiteralProperty(fields, u"parameters", parameters);
  if (softwareAgent) event->SetLiteralProperty(fields, u"softwareAgent", softwareAgent);
  event->SetProperty(fields, u"when", CreateLiteral(when));
}

std::u16string MakeOwnNamespace(std::string_view path) {
  return XML::FromUtf8(std::string(PDF::MakerAddress).append(path));
}

}  // namespace XMP
