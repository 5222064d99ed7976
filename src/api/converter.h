// What stands behind a converter handle: the settings, one document, and the image that pages are rendered into.
#pragma once

#include "bse/stream/stream.h"
#include "pdf/document/document.h"
#include "render/page/params.h"

#include <memory>

namespace BSE {
class CFileStream;
class IErrorContext;
}  // namespace BSE

namespace PDF {

class CCodec;
class CImageRendererDocument;

// Document and image are independent: either may be opened and closed while the other is open.
class CVorlux : public CImageRendererParams {
public:
  // Everything is reported to the context, which must outlive the converter.
  explicit CVorlux(BSE::IErrorContext* context);
  ~CVorlux() override;

  // Closes what was open. Keeps the stream until the document is closed.
  bool Open(BSE::IStream* stream, const CTextString& password);
  bool Close();
  int GetPageCount() { return m_document.GetPageCount(); }
  CDocument& GetDocument() { return m_document; }

  // Whether this is the file that the open document is read from.
  bool IsOpenFile(const BSE::CFileStream& file) const;

  // The codec for a name, null when its extension is unknown.
  std::unique_ptr<CCodec> CreateCodec(const char* name) const;

  // Closes the image that was open. CloseImage tells whether the encoded data is complete in the stream; that the
  // stream has kept it is the caller's to find out.
  bool CreateImage(BSE::IStream* stream, std::unique_ptr<CCodec> codec);
  bool CloseImage();
  bool HasImage() const { return m_codec != nullptr; }

  // Pages are numbered from 1.
  bool RenderPage(int page);
  bool SetPage(int page);

private:
  bool Attach();

  BSE::IErrorContext* m_context;
  CDocument m_document;
  std::unique_ptr<CImageRendererDocument> m_renderer;
  std::unique_ptr<CCodec> m_codec;
  BSE::CObjectPtr<BSE::IStream> m_input;
};

}  // namespace PDF
