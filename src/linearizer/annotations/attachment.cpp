#include "linearizer/annotations/attachment.h"

#include <algorithm>
#include <cstdlib>

#include "linearizer/annotations/text_strings.h"
#include "linearizer/core/stream.h"
#include "linearizer/pages/token_writer.h"

namespace {

constexpr int PDOpaque = 100;
constexpr char PDPlayerName[] = "AudioPlayer.swf";

struct SPDIcon {
  std::string_view name;
  float width, height;
  std::string_view path;
};

constexpr SPDIcon PDIcons[] = {
#include "linearizer/annotations/attachment_icons.inc"
};

void WriteFormGeometry(PDFile& file, const PDRect& box) {
  PDTokenWriter(file) << "/Matrix [1 0 0 1 0 0]" << PDLineEnd{} << "/BBox"
                      << "[0 0 " << box.GetWidth() << box.GetHeight() << "]" << PDLineEnd{};
}

class pvtFAStream final : public PDStream {
public:
  explicit pvtFAStream(const PDRect& box) : m_box(box) { SetCompress(true); }

private:
  void WriteDictEntries(PDFile& file) override {
    for (const char* entry : {"/Type /XObject", "/Subtype /Form", "/FormType 1"}) file.WriteLine({entry});
    WriteFormGeometry(file, m_box);
    file.WriteLine({"/Resources <</ProcSet [/PDF]>>"});
  }

  const PDRect m_box;
};

class pvtMp3APStream final : public PDStream {
public:
  pvtMp3APStream(const PDRect& box, int64_t poster) : m_box(box), m_poster(poster) { SetCompress(true); }

private:
  void WriteDictEntries(PDFile& file) override {
    file.WriteLine({"/Subtype /Form"});
    WriteFormGeometry(file, m_box);
    PDTokenWriter(file) << "/Resources << /ProcSet [ /PDF /ImageC ]"
                        << "/XObject << /Im0" << PDRef{m_poster} << ">>" << PDLineEnd{} << ">>" << PDLineEnd{};
  }

  const PDRect m_box;
  const int64_t m_poster;
};

class pvtFileDataStream final : public PDStream {
public:
  pvtFileDataStream(PDFile& output, PDInputStream* source, std::string_view mimeType)
      : m_output(output), m_source(source), m_mimeType(mimeType) {}

  int64_t FillAndWrite() {
    if (!m_source) return 0;
    char chunk[10'000];
    for (int64_t count; (count = m_source->Read(chunk, sizeof chunk)) > 0;) AppendBytes(chunk, count);
    SetCompress(true);
    return Write(m_output);
  }

private:
  void WriteDictEntries(PDFile& file) override {
    PDTokenWriter(file) << "/DL" << PDString::FromInteger(m_text.GetLength());
    if (!m_mimeType.empty()) PDTokenWriter(file) << "/Subtype" << PDValue::EncodeName(m_mimeType);
  }

  PDFile& m_output;
  PDInputStream* m_source;
  std::string_view m_mimeType;
};

int64_t WritePDFileSpec(PDFile& output, int64_t stream, const PDString& plainName, const PDString& wideName) {
  if (!stream) return 0;
  return PDWriteObject(output, [&](PDTokenWriter out) {
    out << "<</Type /Filespec" << PDLineEnd{} << "/F" << PDQuoted{plainName};
    if (!wideName.empty()) out << "/UF" << PDQuoted{wideName};
    out << "/EF << /F" << PDRef{stream} << ">>" << PDLineEnd{} << ">>";
  });
}

void WriteTextEntry(PDFile& output, const char* key, const PDString& text) {
  if (!text.empty() && output.WriteToken(key)) WriteTextString(output, text);
}

int64_t EmbedAudioPlayer(PDFile& output) {
  const char* chosen = getenv("AUDIOPLAYER");
  const PDString path = chosen ? PDString(chosen) : PDString("/", PDPlayerName);
  PDFileInputStream player;
  if (player.Open(path.c_str()) != 0) return 0;
  return WriteEmbeddedFile(output, &player, PDPlayerName, "application/x-shockwave-flash");
}

}  // namespace

int64_t WriteEmbeddedFile(PDFile& output, PDInputStream* source, const PDString& name, std::string_view mimeType) {
  return WritePDFileSpec(output, pvtFileDataStream(output, source, mimeType).FillAndWrite(), name, name);
}

// File attachments.

bool PDFileAttachmentData::WriteAppearance(PDFile& output) {
  const auto icon = std::ranges::find(PDIcons, std::string_view(iconName), &SPDIcon::name);
  if (opacity < PDOpaque || icon == std::end(PDIcons)) return true;
  iconBox.x1 = icon->width;
  iconBox.y1 = icon->height;
  pvtFAStream stream(iconBox);
  const auto [red, green, blue] = PDColor::Unpack(color);
  stream.AppendOp("0 G ");
  for (float component : {red, green, blue}) stream.AppendOp(PDString::FromReal(component));
  stream.AppendOp("rg\n");
  stream.AppendOp(icon->path);
  appearance = stream.Write(output);
  return true;
}

bool PDFileAttachmentData::WriteFileSpec(PDFile& output) {
  const bool isWide = IsUtf16BE(fileName);
  PDString plainName = fileName;
  if (isWide && !Utf16BEToWinAnsi(fileName, plainName)) plainName = "file.ext";
  const int64_t stream = pvtFileDataStream(output, source, {}).FillAndWrite();
  const int64_t written = WritePDFileSpec(output, stream, plainName, isWide ? fileName : PDString());
  if (written) fileSpec = written;
  return written != 0;
}

void PDFileAttachmentData::WriteEntries(PDFile& output) const {
  PDAnnotData::WriteEntries(output);
  const PDTokenWriter out(output);
  out << "/Name";
  out << (iconName.empty() ? PDString("null") : iconName.starts_with('/') ? iconName : PDValue::EncodeName(iconName));
  WriteTextEntry(output, "/Contents", fileName);
  WriteTextEntry(output, "/T", title);
  const auto [red, green, blue] = PDColor::Unpack(color);
  out << "/C"
      << "[" << red << green << blue << "]";
  if (opacity >= 0 && opacity < PDOpaque) out << "/CA" << static_cast<float>(opacity) / PDOpaque << PDLineEnd{};
  WriteTextEntry(output, "/Subj", subject);
  out << PDLineEnd{};
  if (appearance) out << "/AP << /N" << PDRef{appearance} << ">>" << PDLineEnd{};
  output.WriteReferenceEntry("/FS", fileSpec);
}

// Sounds.

int64_t PDMp3AttachmentData::WriteInstances(PDFile& output) const {
  const int64_t instance = PDWriteObject(output, [&](PDTokenWriter out) {
    out << "<< /Asset" << PDRef{m_player} << "/Params << /Binding /Background /FlashVars"
        << PDQuoted{"source=" + fileName + "&autoPlay=true&volume=1.00"} << ">>" << PDLineEnd{} << ">>";
  });
  return PDWriteObject(output, [&](PDTokenWriter out) { out << "[" << PDRef{instance} << "]"; });
}

int64_t PDMp3AttachmentData::WriteAssets(PDFile& output) const {
  return PDWriteObject(output, [&](PDTokenWriter out) {
    out << "<<"
        << "/Names [" << PDQuoted{fileName} << PDRef{m_sound} << PDQuoted{PDPlayerName} << PDRef{m_player} << "]"
        << ">>";
  });
}

int64_t PDMp3AttachmentData::WritePosterAppearance(PDFile& output) const {
  pvtMp3APStream stream(rect, poster);
  stream.AppendOp("q " + PDString::FromReal(posterWidth) + " 0 0 " + PDString::FromReal(posterHeight) +
                  " 0 0 cm /Im0 Do Q");
  return stream.Write(output);
}

bool PDMp3AttachmentData::WriteRichMedia(PDFile& output, int64_t& playerCache) {
  m_sound = WriteEmbeddedFile(output, source, fileName, "audio/mpeg");
  if (m_sound && !playerCache) playerCache = EmbedAudioPlayer(output);
  if (!m_sound || !playerCache) return false;
  m_player = playerCache;
  const PDRef instances{WriteInstances(output)}, assets{WriteAssets(output)};
  m_content = PDWriteObject(output, [&](PDTokenWriter out) {
    out << "<<"
        << "/Assets" << assets << "/Configurations ["
        << "<<"
        << "/Subtype /Sound /Instances" << instances << ">>" << PDLineEnd{} << "]"
        << ">>";
  });
  m_configuration = PDWriteObject(output, [&](PDTokenWriter out) {
    out << "<< /Instances" << instances << "/Subtype /Sound" << PDLineEnd{} << ">>";
  });
  m_appearance = WritePosterAppearance(output);
  return m_content && m_configuration;
}

void PDMp3AttachmentData::WriteEntries(PDFile& output) const {
  PDAnnotData::WriteEntries(output);
  const PDTokenWriter out(output);
  out << "/AP << /N" << PDRef{m_appearance} << ">>" << PDLineEnd{};
  out << "/RichMediaContent" << PDRef{m_content};
  out << "/RichMediaSettings << /Activation << /Condition /XA /Configuration" << PDRef{m_configuration};
  out << "/Presentation <</NavigationPane false /PassContextClick false /Style /Windowed /Toolbar false "
         "/Transparent false";
  output.WriteLine({">>"});
  output.WriteLine({"/Type /RichMediaActivation", ">>"});
  output.WriteLine({"/Deactivation << /Condition /XD /Type /RichMediaDeactivation >>", ">>"});
}
