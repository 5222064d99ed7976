// What text fragments need to know of a font, loaded once for each font object, which it keeps alive.
#pragma once

#include <optional>
#include <unordered_map>

#include "doc/font.h"
#include "doc/font_description.h"
#include "font/edit/unicode_decoder.h"
#include "font/edit/widths_decoder.h"

namespace PDF::Edit {

// The results live as long as the cache, and are null only for a null font. What fails to load is traced, and stays as
// far as it came.
class CTextHelperCache : public BSE::CObject {
public:
  explicit CTextHelperCache(BSE::IErrorContext* context) : m_context(context) {}

  const DOC::CWidthsDecoder* GetWidths(DOC::IFont* font);
  const DOC::CWidthsDecoder* GetVerticalMetrics(DOC::IFont* font);
  const DOC::CUnicodeDecoder* GetUnicodeMap(DOC::IFont* font);
  const DOC::CFontDescription* GetFontMetrics(DOC::IFont* font);

private:
  struct SEntry {
    BSE::CObjectPtr<DOC::IFont> font;
    std::optional<DOC::CWidthsDecoder> widths, verticalMetrics;
    std::optional<DOC::CUnicodeDecoder> unicodes;
    std::optional<DOC::CFontDescription> description;
  };

  template <class T, class Fill>
  const T* Find(DOC::IFont* font, std::optional<T> SEntry::*member, const char* failure, Fill fill);

  std::unordered_map<const DOC::IFont*, SEntry> m_entries;
  BSE::IErrorContext* m_context;
};

}  // namespace PDF::Edit
