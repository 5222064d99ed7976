#include "linearizer/core/stream.h"

#include <zlib.h>

#include <algorithm>

#include "bse/filters/ascii_filters.h"
#include "bse/filters/flate_filter.h"
#include "bse/filters/lzw_filter.h"
#include "bse/filters/prediction_filter.h"
#include "bse/stream/memory_stream.h"
#include "linearizer/core/file.h"

namespace {

using PDByteSource = BSE::CObjectPtr<BSE::IStream>;

unsigned GetParameter(const PDValue& parameters, const char* key, unsigned usual) {
  const PDValue* value = parameters.Lookup(key);
  return value ? static_cast<unsigned>(std::clamp<int64_t>(value->GetInteger(), 0, INT32_MAX)) : usual;
}

// Null for a filter that is not known.
BSE::IStream* MakeDecoder(const PDString& name, const PDValue& parameters, BSE::IStream* source) {
  if (name == "/FlateDecode") return new BSE::CFlateDecodeFilter(source, nullptr);
  if (name == "/ASCII85Decode" || name == "/A85") return new BSE::CASCII85DecodeFilter(source, nullptr);
  if (name == "/ASCIIHexDecode") return new BSE::CASCIIHexDecodeFilter(source, nullptr);
  if (name != "/LZWDecode") return nullptr;
  BSE::SLZWParameters lzw = {.earlyChange = GetParameter(parameters, "/EarlyChange", 1) != 0};
  return new BSE::CLZWDecodeFilter(source, &lzw, nullptr);
}

PDByteSource AddPredictor(const PDByteSource& source, const PDValue& parameters) {
  const BSE::SPredictionParameters prediction = {
      GetParameter(parameters, "/Predictor", 1), GetParameter(parameters, "/Colors", 1),
      GetParameter(parameters, "/Columns", 1), GetParameter(parameters, "/BitsPerComponent", 8)};
  return prediction.predictor > 1 ? PDByteSource(new BSE::CPredictionDecodeFilter(source.Get(), &prediction)) : source;
}

}  // namespace

void PDStream::AppendOp(std::string_view text) {
  if (!m_text.empty() && m_text.back() != ' ' && m_text.back() != '\n' && m_text.back() != '\r') m_text += ' ';
  m_text += text;
}

bool PDStream::Decode(PDObj& stream) { return stream.LoadStreamData() && Decode(stream.GetValue(), stream.GetFile()); }

bool PDStream::Decode(const PDValue* stream, PDFile* file) {
  if (!stream || !stream->At(PDSlot::Length)) return false;
  auto resolve = [&](const PDValue& value) { return file ? file->Resolve(value) : PDResolved(value, nullptr); };
  auto first = [](const PDValue& value) { return value.IsArray() ? value.FirstElement() : &value; };
  const PDResolved filters = resolve((*stream)[PDSlot::Filter]), parameters = resolve((*stream)["/DecodeParms"]);
  m_text = stream->GetData();
  if (filters->IsNone() || filters->Is("null")) return true;
  constexpr int64_t AlwaysAllowed = 64 << 20, GreatestRatio = 4096;  // beyond what any one filter reaches
  const int64_t mostBytes = AlwaysAllowed + GreatestRatio * m_text.GetLength();
  const PDValue* own = first(*parameters);
  for (const PDValue* filter = first(*filters); filter; filter = filter->Next(), own = own ? own->Next() : nullptr)
    if (!ApplyFilter(resolve(*filter)->GetText(), *resolve(PDValue::OrNone(own)), mostBytes)) return false;
  return true;
}

bool PDStream::ApplyFilter(const PDString& name, const PDValue& parameters, int64_t mostBytes) {
  if (name == "/Crypt") return true;  // done when the object was read
  const PDByteSource encoded(new BSE::CBufferStream(m_text.data(), m_text.size()));
  const PDByteSource decoder(MakeDecoder(name, parameters, encoded.Get()));
  if (!decoder) {
    PDTrace::Printf("cannot decode %s\n", name);
    return false;
  }
  const PDByteSource decoded = AddPredictor(decoder, parameters);
  m_text.clear();
  unsigned char block[BSE::AnyBufferSize];
  while (const size_t count = decoded->Read(block, sizeof block)) {
    AppendBytes(block, count);
    if (m_text.GetLength() > mostBytes) return false;
  }
  if (!decoder->IsValid()) m_text.clear();
  return true;
}

PDString PDStream::Deflate(std::string_view bytes) {
  PDString deflated;
  uLongf length = compressBound(bytes.size());
  auto* buffer = reinterpret_cast<Bytef*>(deflated.GetBuffer(length + 1));
  if (!buffer || compress(buffer, &length, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()) != Z_OK) {
    PDTrace::Printf("deflate error\n");
    return {};
  }
  deflated.resize(length);
  deflated += '\n';
  return deflated;
}

int64_t PDStream::Write(PDFile& file, int64_t number) {
  if (!number) number = file.NewObjectNumber();
  if (!file.BeginObject(number)) return number;
  file.WriteToken("<<");
  WriteDictEntries(file);
  const PDString deflated = m_compresses ? Deflate() : PDString();
  const PDString& data = deflated.empty() ? m_text : deflated;
  const int64_t stored = file.GetStoredLength(data.GetLength());
  if (!deflated.empty()) file.WriteToken("/Filter /FlateDecode");
  file.WriteToken("/Length");
  file.WriteInteger(stored);
  file.WriteToken(">>");
  file.EndStreamObject(data, stored, true);
  return number;
}

int64_t PDStream::WriteData(PDFile& file) {
  const PDString deflated = m_compresses ? Deflate() : PDString();
  if (deflated.empty()) return file.WriteString(m_text) ? m_text.GetLength() : 0;
  return file.Write(deflated.data(), deflated.GetLength()) ? deflated.GetLength() : 0;
}
