#include "api/converter.h"

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/memory_watch.h"
#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "image/codec/codec.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {
namespace {

constexpr char Component[] = "PDF Renderer";

// A document is read from its end: one that comes from a pipe must be there whole first.
BSE::CObjectPtr<BSE::IStream> MakeSeekable(BSE::IStream* stream) {
  if (stream->IsSeekable() && stream->GetLength() >= 0) return stream;
  BSE::CObjectPtr<BSE::IStream> copy = new BSE::CMemoryStream;
  return copy->CopyFrom(stream, BSE::CopyAll) && copy->Rewind() ? copy : nullptr;
}

}  // namespace

CVorlux::CVorlux(BSE::IErrorContext* context)
    : m_context(context),
      m_inputWatch(context),
      m_document(context),
      m_renderer(std::make_unique<CImageRendererDocument>(*this)) {}

CVorlux::~CVorlux() { Close(); }

// What the function answers; or false, with the reason as the last error, when it asks for too much work or memory.
bool CVorlux::ReadWithinLimit(int64_t length, const std::function<bool()>& read) {
  const BSE::CMemoryWatch memory;
  const BSE::CWorkLimit limit(length);
  bool isDone = false;
  limit.Run([&] { isDone = read(); });
  if (memory.HasRunOut()) {
    m_renderer->ForgetAll();
    BSE::ReportError(m_context, new BSE::CError(BSE::Code::OutOfMemory));
    return false;
  }
  if (!limit.WasReached()) return isDone;
  BSE::CWorkLimit::ReportLoss(m_context, "Reading");
  return false;
}

bool CVorlux::Open(BSE::IStream* stream, const CTextString& password) {
  Close();
  if (!stream) return false;
  m_input = stream;
  m_inputWatch.Reset();
  const BSE::CObjectPtr<BSE::IStream> seekable = MakeSeekable(stream);
  const auto open = [&] {
    const bool isOpen = m_document.Open(seekable, password);
    return m_inputWatch.Check() && isOpen && Attach();
  };
  if (ReadWithinLimit(seekable ? seekable->GetLength() : 0, open)) return true;
  Close();
  return false;
}

int CVorlux::GetPageCount() {
  int count = 0;
  const auto read = [&] {
    count = m_document.GetPageCount();
    return true;
  };
  return ReadWithinLimit(m_document.GetInputLength(), read) ? count : 0;
}

bool CVorlux::Attach() {
  unsigned refusal = m_document.IsDynamicXFA()   ? Code::UnrenderedXFA
                     : m_document.IsCollection() ? Code::IsCollection
                                                 : 0;
  if (refusal) {
    BSE::ReportError(m_document.GetFile(), new BSE::CError(refusal));
    return false;
  }
  if (!(m_options2 & VORLUX_OPTION_PRINT)) m_document.ApplyOCGUsage(PDF::COptionalContent::View);
  m_renderer->Attach(&m_document);
  return true;
}

bool CVorlux::Close() {
  m_renderer->Detach();
  bool isClosed = m_document.Close();
  m_input = nullptr;
  return isClosed;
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
  std::unique_ptr<CCodec> codec = std::move(m_codec);
  if (!codec) return false;
  const bool hasPages = codec->GetPageCount() > 0;
  return codec->Close() && hasPages;
}

bool CVorlux::RenderPage(int page) {
  if (!m_codec) return false;
  BSE::Trace("D", Component, "Rendering page %d.", page);
  return ReadWithinLimit(m_document.GetInputLength(), [&] { return RenderExistingPage(page); });
}

bool CVorlux::RenderExistingPage(int page) {
  if (page < 1 || page > m_document.GetPageCount()) return false;
  CScopedPage object = m_document.GetPage(page);
  m_renderer->AdaptParams(*m_codec);
  BSE::CObjectPtr<CImageRenderer> renderer = object ? m_renderer->RenderPage(object) : nullptr;
  if (!m_inputWatch.Check() || !renderer) return false;
  m_unsupportedFeatures = renderer->GetUnsupportedFeatures();
  const bool isWritten = renderer->WritePage(m_codec.get());
  if (m_renderer->IsLastPageWhole()) return isWritten;
  BSE::CWorkLimit::ReportLoss(m_context, "Rendering");  // after everything else, so that it stays the last error
  return false;
}

bool CVorlux::SetPage(int page) {
  BSE::Trace("D", Component, "Setting page %d.", page);
  return ReadWithinLimit(m_document.GetInputLength(), [&] {
    if (page < 1 || page > m_document.GetPageCount()) return false;
    CScopedPage object = m_document.GetPage(page);
    return object && m_renderer->ComputePageGeometry(object);
  });
}

}  // namespace PDF
