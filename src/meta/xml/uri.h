// URIs, and the pool that keeps one object for each text, so that the metadata code compares them by their address.
#pragma once

#include <memory>
#include <unordered_map>

#include "bse/object.h"
#include "meta/xml/text_ref.h"

namespace XML {

// scheme://authority/path?query#fragment. A part that is not there is null; one that is there may be empty.
class CUri : public BSE::CObject {
public:
  explicit CUri(CTextRef text);
  // Without a path the URI is invalid and has no text and no parts.
  CUri(CTextRef scheme, CTextRef authority, CTextRef path, CTextRef query, CTextRef fragment);
  CUri(CTextRef text, CTextRef scheme, CTextRef authority, CTextRef path, CTextRef query, CTextRef fragment);
  ~CUri() override;

  bool IsValid() const override { return m_isValid; }
  bool IsRelative() const { return !GetScheme(); }
  CTextRef GetText() const { return m_isValid ? CTextRef(m_text) : nullptr; }
  size_t GetLength() const { return m_text.size(); }
  CTextRef GetScheme() const { return GetPart(Scheme); }
  CTextRef GetAuthority() const { return GetPart(Authority); }
  CTextRef GetPath() const { return GetPart(Path); }
  CTextRef GetQuery() const { return GetPart(Query); }
  CTextRef GetFragment() const { return GetPart(Fragment); }

private:
  enum EPart { Scheme, Authority, Path, Query, Fragment, PartCount };
  struct SParts;

  CTextRef GetPart(EPart part) const;

  std::u16string m_text;
  mutable std::unique_ptr<SParts> m_parts;  // most URIs are never asked for theirs
  bool m_isValid;
};

// The text of a URI that may be null.
inline CTextRef GetText(const CUri* uri) { return uri ? uri->GetText() : nullptr; }

// Only grows. Its URIs live as long as it does; null and invalid arguments give null.
class CUriPool : public BSE::CObject {
public:
  CUri* Intern(CTextRef text);
  CUri* Find(const CUri* uri) const;  // the pool's own URI of the same text
  CUri* Add(CUri* uri);               // the pool's own URI of the same text; the given one when there was none

  // The reference resolved against the base as in RFC 3986; the reference itself when it has a scheme or there is no
  // base.
  CUri* Resolve(const CUri* base, CUri* reference);

private:
  std::unordered_map<std::u16string_view, BSE::CObjectPtr<CUri>> m_uris;
};

}  // namespace XML
