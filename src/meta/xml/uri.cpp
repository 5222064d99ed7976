/*
 * Splits URIs into parts, joins parts into texts and keeps one object per text. A CUri made from a
 * text alone is split when a part is first asked for; one made from parts has them at once.
 * CUriPool::Resolve joins parts of two URIs and interns the result, so equal results share an
 * address.
 */
#include "meta/xml/uri.h"

#include <array>
#include <optional>
#include <vector>

namespace XML {
namespace {

// A null part takes its delimiter with it, while an empty one keeps it: path "a" with an empty
// query gives "a?".
std::u16string ComposeUri(CTextRef scheme, CTextRef authority, CTextRef path, CTextRef query, CTextRef fragment) {
  std::u16string text;
  if (scheme) text.append(scheme.GetView()) += u':';
  if (authority) text.append(u"//").append(authority.GetView());
  text += path.GetView();
  if (query) text.append(u"?").append(query.GetView());
  if (fragment) text.append(u"#").append(fragment.GetView());
  return text;
}

std::u16string RemoveDotSegments(std::u16string_view path) {
  std::u16string result;
  // Works as a stack for going back up. In "/b/c/../g" the segments start at 0 and 2; ".." cuts
  // the result back to 2, and "/g" makes it "/b/g". With nothing left to cut, ".." is dropped.
  std::vector<size_t> starts;  // of the segments in the result
  bool endsWithDots = false;
  while (!path.empty()) {
    const bool hasSlash = Take(path, u"/");
    const std::u16string_view segment = TakeUntil(path, u"/");
    endsWithDots = segment == u"." || segment == u"..";
    if (!endsWithDots) {
      starts.push_back(result.size());
      if (hasSlash) result += u'/';
      result += segment;
    } else if (segment == u".." && !starts.empty()) {
      result.resize(starts.back());
      starts.pop_back();
    }
  }
  // A path that ends in dots names a directory: "/b/c/.." gives "/b/".
  return endsWithDots ? result + u'/' : result;
}

std::u16string MergePaths(const CUri& base, std::u16string_view path) {
  if (path.starts_with(u'/')) return std::u16string(path);
  const std::u16string_view basePath = base.GetPath().GetView();
  if (base.GetAuthority() && basePath.empty()) return std::u16string(u"/").append(path);
  // Without a slash rfind gives npos, and npos + 1 is 0, so nothing of the base path stays.
  // "/b/c/d" and "g" give "/b/c/g".
  return std::u16string(basePath.substr(0, basePath.rfind(u'/') + 1)).append(path);
}

}  // namespace

struct CUri::SParts : std::array<std::optional<std::u16string>, PartCount> {
  SParts() = default;
  explicit SParts(std::u16string_view text) {
    // A colon after a slash, "?" or "#" ends no scheme: "a/b:c" is all path.
    if (const size_t end = text.find_first_of(u":/?#"); end != text.npos && text[end] == u':') {
      at(Scheme) = text.substr(0, end);
      text.remove_prefix(end + 1);
    }
    if (Take(text, u"//")) at(Authority) = TakeUntil(text, u"/?#");
    // Set even when empty, unlike the others, which need their delimiter.
    at(Path) = TakeUntil(text, u"?#");
    if (Take(text, u"?")) at(Query) = TakeUntil(text, u"#");
    if (Take(text, u"#")) at(Fragment) = text;
  }
};

// Null makes the URI invalid; an empty text is a valid one.
CUri::CUri(CTextRef text) : m_text(text.GetView()), m_isValid(text) {}

CUri::CUri(CTextRef scheme, CTextRef authority, CTextRef path, CTextRef query, CTextRef fragment)
    : CUri(ComposeUri(scheme, authority, path, query, fragment), scheme, authority, path, query, fragment) {}

CUri::CUri(CTextRef text, CTextRef scheme, CTextRef authority, CTextRef path, CTextRef query, CTextRef fragment)
    : CUri(path ? text : nullptr) {
  // Filled here, so GetPart gives back the parts as they were passed and doesn't split the text.
  m_parts = std::make_unique<SParts>();
  const CTextRef parts[] = {scheme, authority, path, query, fragment};
  for (int i = 0; i < PartCount; ++i)
    if (parts[i]) m_parts->at(i) = parts[i].GetView();
}

CUri::~CUri() = default;

CTextRef CUri::GetPart(EPart part) const {
  if (!m_isValid) return nullptr;
  if (!m_parts) m_parts = std::make_unique<SParts>(m_text);
  const auto& text = m_parts->at(part);
  return text ? CTextRef(*text) : nullptr;
}

CUri* CUriPool::Intern(CTextRef text) {
  if (!text) return nullptr;
  const auto found = m_uris.find(text.GetView());
  return found != m_uris.end() ? found->second.Get() : Add(BSE::MakeObject<CUri>(text));
}

CUri* CUriPool::Find(const CUri* uri) const {
  if (!GetText(uri)) return nullptr;
  const auto found = m_uris.find(uri->GetText().GetView());
  return found != m_uris.end() ? found->second.Get() : nullptr;
}

CUri* CUriPool::Add(CUri* uri) {
  // The key is a view into the text of the URI that the entry holds, so both last equally long.
  return GetText(uri) ? m_uris.try_emplace(uri->GetText().GetView(), uri).first->second.Get() : nullptr;
}

CUri* CUriPool::Resolve(const CUri* base, CUri* reference) {
  if (!base || !GetText(reference) || !reference->IsRelative()) return reference;
  CTextRef authority = reference->GetAuthority(), query = reference->GetQuery();
  std::u16string path = reference->GetPath().ToString();
  if (!authority) {
    authority = base->GetAuthority();
    if (path.empty() && !query) query = base->GetQuery();
    path = path.empty() ? base->GetPath().ToString() : RemoveDotSegments(MergePaths(*base, path));
  }
  return Intern(ComposeUri(base->GetScheme(), authority, path, query, reference->GetFragment()));
}

}  // namespace XML
