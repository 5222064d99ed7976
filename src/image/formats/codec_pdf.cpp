/*
 * Writes images into a PDF document, each on a page of its own size. OnCreate opens the document,
 * then for each page OnBeginPage sets up the image object and a stream for its rows, OnWriteLine
 * feeds that stream, and OnEndPage finishes it and adds the page, before OnClose ends the
 * document. Uncompressed rows go to the file's stream, others through an encoder. m_image and
 * m_rows hold the state of the page in progress.
 */
#include "image/formats/codec_pdf.h"

#include <bit>

#include "bse/file/file_stream.h"
#include "bse/stream/memory_stream.h"
#include "edit/creator/creator.h"
#include "image/convert/new_image.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdf/file/file.h"

namespace PDF {

CCodecPDF::CCodecPDF(BSE::IErrorContext* errorContext) : CCodec(errorContext) {}

CCodecPDF::~CCodecPDF() = default;

bool CCodecPDF::OnCreate() {
  m_document = std::make_unique<CCreator>(m_errorContext);
  m_document->SetVersion(CConformance::Pdf15);
  return m_document->Create(m_output->GetStream(), {.writeDirectly = true});  // nothing is read back
}

// The page's stream and image are let go before the document they belong to. Moving the document
// out means that it is gone even when Close fails, and that a second call returns false.
bool CCodecPDF::OnClose() {
  m_rows = nullptr;
  m_image = nullptr;
  const std::unique_ptr<CCreator> document = std::move(m_document);
  return document && document->Close();
}

// Null for samples that a PDF image can't have.
const char* CCodecPDF::GetColorSpaceName() const {
  // Lets depths such as 1, 8 and 16 through, but not 12 or 0.
  if (!std::has_single_bit(unsigned(m_bitsPerComponent))) return nullptr;
  const int components = m_colorSpace == Gray ? 1 : m_colorSpace == RGB ? 3 : 4;
  return !HasAlpha() && m_components == components ? GetDeviceSpaceName(m_colorSpace) : nullptr;
}

// Falls back to Flate where the wanted method doesn't suit the samples: Group4 for 8-bit gray
// becomes Flate, as does JPEG for an image with a side over the limit.
int CCodecPDF::ChooseCompression() const {
  if (IsFax(m_compression) || m_compression == JBIG2)
    return m_bitsPerComponent == 1 && m_components == 1 ? m_compression : Flate;
  if (m_compression == JPEG)
    return m_bitsPerComponent == 8 && std::max(m_width, m_height) <= LargestJPEGSide ? JPEG : Flate;
  // Readers scale fewer bits of JPEG 2000 wrongly: white turns gray.
  return m_compression == JPEG2000 && m_bitsPerComponent < 8 ? Flate : m_compression;
}

CObjectPtr CCodecPDF::MakeFilterParameters(int compression) const {
  return IsFax(compression) ? CreateFaxParameters(compression, m_width)
                            : MakeDictionary({{"Quality", MakeInteger(m_quality)}});
}

bool CCodecPDF::OnBeginPage() {
  const char* colorSpace = GetColorSpaceName();
  if (!m_document || !colorSpace) return false;
  CImage image(m_document->GetFile()->CreateObject());
  image.SetXObjectImageType();
  image.SetWidth(m_width);
  image.SetHeight(m_height);
  image.SetBitsPerComponent(m_bitsPerComponent);
  image.SetColorSpace(MakeName(colorSpace));
  m_image = image;
  m_rows = m_compression == None ? BeginPlainImage() : BeginEncodedImage();
  return BSE::IsValidStream(m_rows.Get());
}

// So many bytes are not worth a detour through memory.
CStreamPtr CCodecPDF::BeginPlainImage() {
  CStreamPtr target = m_document->GetFile()->BeginStream(m_image, m_imageSize);
  // Only an output that is a file can set space aside for the rows.
  if (auto* file = dynamic_cast<BSE::CFileStream*>(m_output->GetStream())) file->Reserve(file->Tell(), m_imageSize);
  return target;
}

CStreamPtr CCodecPDF::BeginEncodedImage() {
  const int compression = ChooseCompression();
  // Fax variants share one filter name and are told apart by their parameters. A compression
  // without a filter name is written as Flate.
  const char* filter = GetFilterName(IsFax(compression) ? Group4 : compression);
  CStreamPtr encoder = m_image->OnGetEncodeFilter(filter ? filter : "FlateDecode", MakeFilterParameters(compression));
  if (m_image["DecodeParms"]["Quality"]) m_image->DeleteEntry("DecodeParms");  // only the encoder cares
  return encoder;
}

bool CCodecPDF::OnWriteLine(int, const unsigned char* bytes) { return m_rows->WriteAll(bytes, m_bytesPerRow); }

bool CCodecPDF::OnEndPage() {
  // The local keeps the stream alive until the page is added, while the member is already empty
  // for the next one.
  const CStreamPtr rows = std::move(m_rows);
  const bool isComplete = m_compression == None ? m_document->GetFile()->EndStream() : rows->Finish();
  return isComplete && AddPage(std::exchange(m_image, nullptr));
}

bool CCodecPDF::AddPage(const CObjectPtr& image) {
  const double width = ToPoints(m_width, m_resolutionX), height = ToPoints(m_height, m_resolutionY);
  const CObjectPtr resources = MakeDictionary();
  const CStreamPtr content = new BSE::CMemoryStream;
  CContentGeneratorEx generator(m_document.get(), resources, content);
  // Drawing fills both the content and the resources, so the generator must be closed before
  // either goes to the page. A failure up to here leaves no page behind.
  if (!generator.DrawXObject(image, 0, 0, width, height) || !generator.Close()) return false;

  CScopedPage page = m_document->CreatePage();
  page.SetMediaBox({0, 0, width, height});
  return page.AppendContents(content) && page.SetResources(resources) && m_document->AddPage(page);
}

}  // namespace PDF
