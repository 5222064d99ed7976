/*
 * Answers questions about a PDF image from its dictionary and opens its data for reading. A
 * decoder that was opened early, to learn the colour space or to reduce the size, waits in
 * m_decoded until TakeDecodedStream hands it on; GetSampleStream then makes m_samples of it,
 * inverted where the Decode array asks for just that. Once m_samples exists, AllowReduction has no
 * effect. The setters for size, colour space and data also reset what was cached from the old
 * entries.
 */
#include "image/pdf/image.h"

#include <algorithm>
#include <climits>

#include "bse/filters/dct_filter.h"
#include "bse/filters/invert_filter.h"
#include "bse/filters/jpx_filter.h"
#include "bse/limits.h"
#include "image/samples/channel_filter.h"
#include "pdf/color/color_array.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/values.h"

namespace PDF {

CObjectPtr CImage::GetEntry(const char* key, const char* abbreviation) const {
  CObjectPtr entry = Get(key);
  return entry ? entry : Get(abbreviation);
}

// A size left by AllowReduction goes before the dictionary; 0 means that there is none.
int CImage::GetWidth() const { return m_decodedWidth ? m_decodedWidth : GetInteger(GetEntry("Width", "W")); }
int CImage::GetHeight() const { return m_decodedHeight ? m_decodedHeight : GetInteger(GetEntry("Height", "H")); }
bool CImage::GetImageMask() const { return GetEntry("ImageMask", "IM")->GetBooleanValue(); }
bool CImage::GetInterpolate() const { return GetEntry("Interpolate", "I")->GetBooleanValue(); }
CObjectPtr CImage::GetDecode() const { return GetEntry("Decode", "D"); }
CObjectPtr CImage::GetMask() const { return Get("Mask"); }
CImage CImage::GetSMask() const { return CImage(Get("SMask")); }
CObjectPtr CImage::GetAlternates() const { return Get("Alternates"); }

int CImage::GetBitsPerComponent() const {
  constexpr int BitsOfJPEG = 8;
  // The dictionary's own depth is not consulted for JPEG data, unless the image is a mask.
  if (HasLastFilter("DCTDecode") && !GetImageMask()) return BitsOfJPEG;
  return GetInteger(GetEntry("BitsPerComponent", "BPC"), 1);
}

bool CImage::GetMatte(DOC::CColor& matte) const {
  const CObjectPtr values = Get("Matte");
  if (!values->IsArray()) return false;
  matte = GetColorFromArray(values);
  return true;
}

bool CImage::IsJPEG2000() const { return HasLastFilter("JPXDecode"); }

// Filters in an array are applied in order when decoding, so the last one is the one that yields
// the samples.
bool CImage::HasLastFilter(const char* name) const {
  const CObjectPtr filter = Get("Filter");
  return EqualsName(filter->IsArray() ? filter[filter->GetSize() - 1] : filter, name);
}

// Only a space made from the dictionary is cached. The document's initial space is handed out
// afresh each time, so an entry that is added later is still found.
CColorSpace* CImage::GetColorSpace() {
  const CFile* file = (*this)->IsIndirect() ? (*this)->GetFile() : nullptr;
  CDocument* document = file ? file->GetDocument() : nullptr;
  if (m_colorSpace || !document) return m_colorSpace;
  if (!GetImageMask()) {
    // Opening JPEG 2000 data enters its own colour space into the dictionary.
    if (!Get("ColorSpace") && IsJPEG2000() && !m_decoded) m_decoded = (*this)->OnGetDecodedStream();
    if (const CObjectPtr space = GetEntry("ColorSpace", "CS")) m_colorSpace = CColorSpace::Create(document, space);
  }
  return m_colorSpace ? m_colorSpace : document->GetInitialColorSpace();
}

int CImage::GetComponentCount() {
  const CColorSpace* space = GetColorSpace();
  return space ? space->GetNumberOfComponents() : 1;
}

int64_t CImage::GetBytesPerRow() {
  // Opening JPEG 2000 data can change the dictionary, so the depth must be read after this call.
  const int components = GetComponentCount();  // first: it may settle the depth too
  return BSE::RowBytes(GetWidth(), components, GetBitsPerComponent()).value_or(0);
}

int64_t CImage::GetDataSize() { return BSE::CheckedMultiply({GetBytesPerRow(), GetHeight()}).value_or(0); }

bool CImage::IsBitonal() { return GetComponentCount() == 1 && GetBitsPerComponent() == 1; }

bool CImage::IsGray() {
  const CColorSpace* space = GetColorSpace();
  return space && GetBitsPerComponent() > 1 && space->IsGray();
}

bool CImage::IsColor() {
  const CColorSpace* space = GetColorSpace();
  return space && GetBitsPerComponent() > 1 && space->IsColor();
}

// What the samples mean without a Decode array.
std::vector<double> CImage::GetDefaultDecode() {
  constexpr int MaxBits = 16;
  const CColorSpace* space = GetColorSpace();
  if (!space) return {0, 1};
  // An index stands for itself: 8 bits give {0, 255}. The clamp keeps the shift within range
  // whatever depth the dictionary states.
  if (space->GetFamily() == DOC::Indexed) return {0, (1 << std::clamp(GetBitsPerComponent(), 1, MaxBits)) - 1.0};
  const std::span<const double> ranges = space->GetRanges();
  return {ranges.begin(), ranges.end()};
}

// Compares the array with the default pairs. For three components with the default 0 1 0 1 0 1,
// the array 1 0 1 0 1 0 is Reversed, while 1 0 0 1 0 1 is Other. For masks only the order of the
// first two values counts, and pairs stays untouched.
CImage::EDecode CImage::ClassifyDecode(std::vector<double>& pairs) {
  const CObjectPtr decode = GetDecode();
  if (!decode->IsArray() || decode->GetSize() < 2) return Plain;
  if (GetImageMask()) return decode[0]->GetRealValue() > decode[1]->GetRealValue() ? Reversed : Plain;

  const std::vector<double> usual = GetDefaultDecode();
  // Rounded down to whole pairs, and never more than the colour space has.
  const int given = std::min<int>(decode->GetSize(), usual.size()) / 2 * 2;
  pairs = usual;  // for components that the array leaves out
  bool isPlain = true, isReversed = true;
  for (int i = 0; i < given; ++i) {
    pairs[i] = decode[i]->GetRealValue();
    isPlain = isPlain && pairs[i] == usual[i];
    // i ^ 1 is the other place of the same pair: 0 and 1 change places, as do 2 and 3.
    isReversed = isReversed && pairs[i] == usual[i ^ 1];
  }
  return isPlain ? Plain : isReversed ? Reversed : Other;
}

// Reversed arrays are left out because the sample stream has applied them already; a reader doing
// it again would undo the inversion.
bool CImage::GetDecodeToApply(std::vector<double>& pairs) { return ClassifyDecode(pairs) == Other; }

bool CImage::HasReversedSamples() {
  std::vector<double> pairs;
  return ClassifyDecode(pairs) == Reversed;
}

CStreamPtr CImage::InvertIfReversed(const CStreamPtr& samples) {
  return HasReversedSamples() ? new BSE::CInvertDecodeFilter(samples) : samples;
}

// The decoded data, for the caller alone: that which was opened to learn the colour space, or else new.
CStreamPtr CImage::TakeDecodedStream() {
  // Called for its side effect: it may open the data into m_decoded, which is then handed on
  // instead of being opened twice.
  GetColorSpace();
  if (m_decoded) return std::move(m_decoded);
  return (*this)->IsStream() ? (*this)->OnGetDecodedStream() : nullptr;
}

void CImage::AllowReduction(int leastWidth, int leastHeight) {
  constexpr int LargestDivisor = 32;
  if (m_samples || GetImageMask()) return;
  m_decoded = TakeDecodedStream();
  // Indexes can't be averaged into smaller images, since the number between two palette entries
  // may be an unrelated colour.
  if (const CColorSpace* space = GetColorSpace(); !space || space->GetFamily() == DOC::Indexed) return;
  const auto reduce = [&](auto* decoder) {
    if (!decoder || !decoder->IsValid()) return;
    // Rows below the stated height only fill the last blocks, or were never scanned.
    const int64_t rows = decoder->GetHeight();
    const bool hasSurplus = decoder->GetWidth() == GetWidth() && GetHeight() > 0 && GetHeight() < rows;
    const int64_t shownRows = hasSurplus ? GetHeight() : rows;
    // Tries 32, 16, 8, 4 and 2, and stops at the first divisor that is large enough and that the
    // decoder accepts. For 3200 x 2400 pixels and a least size of 400 x 300 that is 8 at best.
    for (int divisor = LargestDivisor; divisor > 1; divisor /= 2) {
      const bool isEnough = decoder->GetWidth() / divisor >= leastWidth && shownRows / divisor >= leastHeight;
      if (isEnough && decoder->SetReduction(divisor)) break;
    }
    m_decodedWidth = decoder->GetWidth();
    // Scales the stated height like the decoder's, rounding up. With 1000 rows stated, 1008
    // decoded and 126 left after reduction, this gives 125.
    m_decodedHeight =
        static_cast<int>(hasSurplus ? (shownRows * decoder->GetHeight() + rows - 1) / rows : decoder->GetHeight());
  };
  reduce(dynamic_cast<BSE::CDCTDecodeFilter*>(m_decoded.Get()));
  reduce(dynamic_cast<BSE::CJPXDecodeFilter*>(m_decoded.Get()));
}

BSE::IStream* CImage::GetSampleStream() {
  if (m_samples) return m_samples;
  const CStreamPtr decoded = TakeDecodedStream();
  if (!decoded) return nullptr;
  if (auto decoder = dynamic_cast<BSE::CJPXDecodeFilter*>(decoded.Get()); decoder && decoder->IsValid()) {
    // Channels beyond those of the colour space are dropped, or the rows would be longer than
    // GetBytesPerRow says.
    const unsigned components = GetComponentCount();
    if (decoder->GetParameters().components > components) decoder->SetChannels(components);
  }
  m_samples = InvertIfReversed(decoded);
  return m_samples;
}

// Succeeds only for 8-bit data with exactly one channel more than the colour space has. The
// dictionary is not changed until all checks have passed.
bool CImage::GetSMaskInData(CStreamPtr& color, CStreamPtr& alpha) {
  constexpr int Bits = 8;
  if (Get("SMaskInData")->GetIntegerValue() == 0) return false;
  if (Get("BitsPerComponent") && GetBitsPerComponent() != Bits) return false;
  const CStreamPtr decoded = TakeDecodedStream();
  auto decoder = dynamic_cast<BSE::CJPXDecodeFilter*>(decoded.Get());
  if (!decoder || !decoder->IsValid()) return false;
  const BSE::CJPXParameters& data = decoder->GetParameters();
  const int channels = data.components;
  // Where the data names no opacity channel, the last one is taken.
  const int opacity = data.opacityChannel < 0 ? channels - 1 : data.opacityChannel;
  if (data.bitsPerComponent != Bits || opacity >= channels || channels != GetComponentCount() + 1) return false;
  // Without this entry GetBitsPerComponent would answer 1, and the row size would not fit the
  // samples.
  if (!Get("BitsPerComponent")) SetBitsPerComponent(Bits);

  std::vector<bool> selected(channels);
  selected[opacity] = true;
  alpha = new CChannelFilter(decoded, selected);
  // For four channels with the opacity last, alpha selects 0001 and the colours 1110. Only the
  // colours are inverted, as the Decode array does not speak of opacity.
  selected.flip();
  color = InvertIfReversed(new CChannelFilter(decoded, selected));
  return true;
}

void CImage::SetEntry(const char* key, const CObjectPtr& value) {
  if (*this) (*this)->AddEntry(key, value);
}

void CImage::SetXObjectImageType() {
  SetEntry("Type", new CNameObject("XObject"));
  SetEntry("Subtype", new CNameObject("Image"));
}

void CImage::SetWidth(int width) {
  SetEntry("Width", new CIntegerObject(width));
  // Otherwise GetWidth would go on answering the reduced width instead of the new entry.
  m_decodedWidth = 0;
}

void CImage::SetHeight(int height) {
  SetEntry("Height", new CIntegerObject(height));
  m_decodedHeight = 0;
}

void CImage::SetBitsPerComponent(int bits) { SetEntry("BitsPerComponent", new CIntegerObject(bits)); }
void CImage::SetInterpolate(bool interpolate) { SetEntry("Interpolate", new CBooleanObject(interpolate)); }
void CImage::SetIntent(const char* intent) { SetEntry("Intent", new CNameObject(intent)); }
void CImage::SetMask(const CObjectPtr& mask) { SetEntry("Mask", mask); }
void CImage::SetSMask(const CObjectPtr& mask) { SetEntry("SMask", mask); }
void CImage::SetMatte(const CObjectPtr& matte) { SetEntry("Matte", matte); }
void CImage::SetOPI(const CObjectPtr& opi) { SetEntry("OPI", opi); }

void CImage::SetImageMask(bool mask) {
  if (!*this) return;
  SetEntry("ImageMask", new CBooleanObject(mask));
  (*this)->DeleteEntry("ColorSpace");
  // The cached space came from the entry just deleted.
  m_colorSpace = nullptr;
}

void CImage::SetColorSpace(const CObjectPtr& colorSpace) {
  SetEntry("ColorSpace", colorSpace);
  m_colorSpace = nullptr;
}

void CImage::AddAlternate(const CObjectPtr& alternate) {
  if (!*this) return;
  if (!GetAlternates()) SetEntry("Alternates", new CArrayObject);
  GetAlternates()->Add(alternate);
}

void CImage::SetData(BSE::IStream* data, const char* filter, const CObjectPtr& parameters) {
  if (!*this) return;
  // The array described the old samples, and may stand under either key.
  for (const char* key : {"Decode", "D"}) (*this)->DeleteEntry(key);
  (*this)->Encode(data, filter, parameters);
  // These belong to the old data. The colour space is kept, so a caller whose new samples are in
  // another one has to set that too.
  m_decoded = m_samples = nullptr;
  m_decodedWidth = m_decodedHeight = 0;
}

}  // namespace PDF
