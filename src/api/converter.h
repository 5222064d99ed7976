// What stands behind a converter handle: the settings, one document, and the image that pages are rendered into.
#pragma once

#include "api/input_watch.h"
#include "bse/stream/stream.h"
#include "pdf/document/document.h"
#include "render/page/params.h"

#include <functional>
#include <memory>
#include <vector>

namespace PDF {

class CCodec;
class CImageRendererDocument;

// Document and image are independent: either may be opened and closed while the other is open.
class CVorlux : public CImageRendererParams {
public:
  // Everything is reported to the context, which must outlive the converter.
  explicit CVorlux(BSE::IErrorContext* context);
  ~CVorlux() override;

  // The context to make a document's stream with: once that has failed to read, nothing succeeds with the document.
  BSE::IErrorContext* GetInputContext() { return &m_inputWatch; }

  // Closes what was open. Keeps the stream until the document is closed.
  bool Open(BSE::IStream* stream, const CTextString& password);
  bool Close();
  int GetPageCount();
  // Whether the page has colour; true as well when it could not be looked through.
  bool HasColor(int page);
  BSE::IStream* GetInput() const { return m_input; }  // null without a document

  // Layers by their place in the document's list.
  int GetLayerCount() const { return m_layers.size(); }
  bool AskLayer(int index, const std::function<void(const COCG&)>& ask);  // false when it can't be asked
  bool IsLayerVisible(int index) const { return index >= 0 && index < GetLayerCount() && m_layers[index]; }
  void SetLayerVisible(int index, bool visible);

  // The codec for a name, null when its extension is unknown.
  std::unique_ptr<CCodec> CreateCodec(const char* name) const;

  // Closes the image that was open. CloseImage tells whether the encoded data is complete in the stream; that the
  // stream has kept it is the caller's to find out.
  bool CreateImage(BSE::IStream* stream, std::unique_ptr<CCodec> codec);
  bool CloseImage();

  // Pages are numbered from 1.
  bool RenderPage(int page);
  bool SetPage(int page);

private:
  bool OpenDocument(BSE::IStream* source);
  bool Reopen();
  bool CloseDocument();
  bool Read(const std::function<bool()>& read);
  bool ReadWithinLimit(int64_t length, const std::function<bool()>& read);
  bool Attach();
  bool RenderExistingPage(int page);

  BSE::IErrorContext* m_context;
  BSE::CBasicErrorContext m_documentContext;
  API::CInputWatch m_inputWatch;
  // Null only while no document is open: both go when something in them may be half done.
  std::unique_ptr<CDocument> m_document;
  std::unique_ptr<CImageRendererDocument> m_renderer;
  bool m_isCutShort = false;  // from the beginning of each call that reads the document until it has ended whole
  // To open the document with once more. The source is the input, or what had to be made of it first.
  BSE::CObjectPtr<BSE::IStream> m_input, m_source;
  CTextString m_password;
  std::vector<bool> m_layers;  // which are visible
  std::unique_ptr<CCodec> m_codec;
};

}  // namespace PDF
