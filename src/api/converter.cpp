/*
 * Opens a document, answers questions about it and renders its pages into an output codec, keeping
 * document and image independent of each other. Open makes the stream seekable, loads it and
 * attaches the renderer; later requests go through Read, which runs them under a memory and work
 * limit. When one is cut short, m_isCutShort makes the next Read rebuild document and renderer
 * from the kept source, password and layer choices. Rendering needs both an open document and a
 * codec from CreateImage, and CloseImage tells whether the output is complete.
 */
#include "api/converter.h"

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/error_handler.h"
#include "bse/memory_watch.h"
#include "bse/shield.h"
#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "image/codec/codec.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {
namespace {

constexpr char Component[] = "PDF Renderer";

// A document is read from its end: one that comes from a pipe must be there whole first.
BSE::CObjectPtr<BSE::IStream> MakeSeekable(BSE::IStream* stream) {
  // The length must be known too, not just seeking possible. Copying leaves the position at the
  // end, hence the rewind.
  if (stream->IsSeekable() && stream->GetLength() >= 0) return stream;
  BSE::CObjectPtr<BSE::IStream> copy = new BSE::CMemoryStream;
  return copy->CopyFrom(stream, BSE::CopyAll) && copy->Rewind() ? copy : nullptr;
}

}  // namespace

CVorlux::CVorlux(BSE::IErrorContext* context) : m_context(context), m_documentContext(context), m_inputWatch(context) {}

CVorlux::~CVorlux() { Close(); }

// What the function answers; or false, with the reason as the last error, when it asks for too much work or memory.
bool CVorlux::ReadWithinLimit(int64_t length, const std::function<bool()>& read) {
  // Stays true if `read` throws, so that the next Read starts from a fresh document.
  m_isCutShort = true;
  const BSE::CMemoryWatch memory;
  const BSE::CWorkLimit limit(length);
  bool isDone = false;
  limit.Run([&] { isDone = read(); });
  // A page that was not painted whole also forces a reopening, even if neither limit was hit and
  // the result below is isDone.
  m_isCutShort = memory.HasRunOut() || limit.WasReached() || !m_renderer->IsLastPageWhole();
  if (memory.HasRunOut()) {
    BSE::ReportError(m_context, new BSE::CError(BSE::Code::OutOfMemory));
    return false;
  }
  if (!limit.WasReached()) return isDone;
  BSE::CWorkLimit::ReportLoss(m_context, "Reading");
  return false;
}

// The way of all questions about the document; false without one.
//
// Much is kept of what has been read, and whatever was on its way there when memory or work ran out is half done. So
// after a call that did not end whole, the next one begins with the document as it was opened.
bool CVorlux::Read(const std::function<bool()>& read) {
  if (!m_input || (m_isCutShort && !Reopen())) return false;
  return ReadWithinLimit(m_document->GetInputLength(), read);
}

bool CVorlux::Open(BSE::IStream* stream, const CTextString& password) {
  // Comes before the null check: even a failed Open leaves the former document closed.
  Close();
  if (!stream) return false;
  m_inputWatch.Reset();
  try {
    m_input = stream;
    m_password = password;
    if (OpenDocument(MakeSeekable(stream))) {
      // Reopen reads from this and not from `stream`, which MakeSeekable may have used up.
      m_source = m_document->GetInput();
      for (int i = 0; i < m_document->GetOcgCount(); ++i) m_layers.push_back(m_document->GetOcg(i)->GetVisible());
      return true;
    }
  } catch (...) {
    BSE::Shield([this] { Close(); });
    throw;
  }
  Close();
  return false;
}

bool CVorlux::OpenDocument(BSE::IStream* source) {
  // Both objects serve one document after another; they are missing only at first and after
  // CloseDocument has dropped them.
  if (!m_document) m_document = std::make_unique<CDocument>(&m_documentContext);
  if (!m_renderer) m_renderer = std::make_unique<CImageRendererDocument>(*this);
  return ReadWithinLimit(source ? source->GetLength() : 0, [&] {
    const bool isOpen = m_document->Open(source, m_password);
    // The watch is asked first, so it is checked even when opening failed.
    return m_inputWatch.Check() && isOpen && Attach();
  });
}

bool CVorlux::Reopen() {
  const BSE::CErrorDiversion silence(m_documentContext, nullptr);  // the faults of the document have been told
  // Not Close, which would also forget the source, password and layers needed here. As
  // m_isCutShort is still true, document and renderer are dropped and built anew.
  CloseDocument();
  if (!OpenDocument(m_source)) {
    // ReadWithinLimit clears the flag when opening fails within the limits. Without this, the next
    // call would go on with a document that is not open.
    m_isCutShort = true;
    // An error already recorded, such as lack of memory, is more precise and stays.
    if (!m_context->GetErrorHandler()->GetLastCode()) BSE::ReportError(m_context, new CError(Code::CannotOpen));
    return false;
  }
  // Attach has just set the layers up as for a first opening; this brings back the caller's
  // choices.
  for (int i = 0; i < m_document->GetOcgCount(); ++i) m_document->GetOcg(i)->SetVisible(IsLayerVisible(i));
  return true;
}

bool CVorlux::Attach() {
  unsigned refusal = m_document->IsDynamicXFA()   ? Code::UnrenderedXFA
                     : m_document->IsCollection() ? Code::IsCollection
                                                  : 0;
  if (refusal) {
    BSE::ReportError(m_document->GetFile(), new BSE::CError(refusal));
    return false;
  }
  if (!(m_options2 & VORLUX_OPTION_PRINT)) m_document->ApplyOCGUsage(PDF::COptionalContent::View);
  m_renderer->Attach(m_document.get());
  return true;
}

bool CVorlux::Close() {
  // Must precede clearing the flag, which CloseDocument reads to decide whether the objects can be
  // used again.
  const bool isClosed = CloseDocument();
  m_isCutShort = false;
  m_input = m_source = nullptr;
  m_password = CTextString();
  m_layers.clear();
  return isClosed;
}

bool CVorlux::CloseDocument() {
  if (m_renderer) m_renderer->Detach();
  const bool isClosed = !m_document || m_document->Close();
  if (m_isCutShort) {
    m_renderer.reset();
    m_document.reset();
  }
  return isClosed;
}

int CVorlux::GetPageCount() {
  int count = 0;
  const auto read = [&] {
    count = m_document->GetPageCount();
    return true;
  };
  // `count` may be set although a limit was reached; it is then discarded and the answer is 0.
  return Read(read) ? count : 0;
}

bool CVorlux::HasColor(int page) {
  bool isGray = false;
  const bool isRead = Read([&] {
    isGray = !m_renderer->HasColor(page);
    return m_inputWatch.Check();
  });
  // Doubt counts as colour: with a document open, only a complete reading that found gray gives
  // false. Without a document the answer is false as well.
  return m_input && !(isRead && isGray);
}

bool CVorlux::AskLayer(int index, const std::function<void(const COCG&)>& ask) {
  return Read([&] {
    const COCG* const layer = m_document->GetOcg(index);
    if (layer) ask(*layer);
    return layer != nullptr;
  });
}

void CVorlux::SetLayerVisible(int index, bool visible) {
  if (index < 0 || index >= GetLayerCount()) return;
  m_layers[index] = visible;
  // After a cut-short call the document is left alone; the choice waits in m_layers until Reopen
  // applies it.
  if (COCG* const layer = m_isCutShort ? nullptr : m_document->GetOcg(index)) layer->SetVisible(visible);
}

std::unique_ptr<CCodec> CVorlux::CreateCodec(const char* name) const {
  return name ? CCodec::CreateForOutput(m_context, name) : nullptr;
}

bool CVorlux::CreateImage(BSE::IStream* stream, std::unique_ptr<CCodec> codec) {
  CloseImage();
  m_codec = std::move(codec);
  return m_codec && m_codec->Create(stream);
}

bool CVorlux::CloseImage() {
  // Taken out of the member first, so the image counts as closed even if finishing it fails, and a
  // second call returns false.
  std::unique_ptr<CCodec> codec = std::move(m_codec);
  if (!codec) return false;
  const bool hasPages = codec->GetPageCount() > 0;
  // Close stands on the left so that it also runs for an image without pages.
  return codec->Close() && hasPages;
}

bool CVorlux::RenderPage(int page) {
  if (!m_codec) return false;
  BSE::Trace("D", Component, "Rendering page %d.", page);
  return Read([&] { return RenderExistingPage(page); });
}

bool CVorlux::RenderExistingPage(int page) {
  if (page < 1 || page > m_document->GetPageCount()) return false;
  CScopedPage object = m_document->GetPage(page);
  // Before rendering, because the format may change colour space and depth to what it can store.
  m_renderer->AdaptParams(*m_codec);
  BSE::CObjectPtr<CImageRenderer> renderer = object ? m_renderer->RenderPage(object) : nullptr;
  // After a failed read of the input nothing is appended, even if a renderer came back.
  if (!m_inputWatch.Check() || !renderer) return false;
  m_unsupportedFeatures = renderer->GetUnsupportedFeatures();
  const bool isWritten = renderer->WritePage(m_codec.get());
  // An incomplete page has been written by now, yet the result is false: if page 3 of 5 is cut
  // short, the image holds its painted part and page 4 begins with a reopened document.
  if (m_renderer->IsLastPageWhole()) return isWritten;
  BSE::CWorkLimit::ReportLoss(m_context, "Rendering");  // after everything else, so that it stays the last error
  return false;
}

// Needs no open image, unlike RenderPage, since only the geometry is computed.
bool CVorlux::SetPage(int page) {
  BSE::Trace("D", Component, "Setting page %d.", page);
  return Read([&] {
    if (page < 1 || page > m_document->GetPageCount()) return false;
    CScopedPage object = m_document->GetPage(page);
    return object && m_renderer->ComputePageGeometry(object);
  });
}

}  // namespace PDF
