// Annotations that embed a file. Their own objects must be written before the output is closed, at a moment when it is
// not within an object; the annotation then refers to them.
#pragma once

#include "linearizer/annotations/annot_data.h"
#include "linearizer/core/io.h"

// Answers the number of the file specification; 0 on failure.
int64_t WriteEmbeddedFile(PDFile& output, PDInputStream* source, const PDString& name, std::string_view mimeType = {});

class PDFileAttachmentData final : public PDAnnotData {
public:
  explicit PDFileAttachmentData(const PDRect& rect)
      : PDAnnotData(FileAttachment, rect), iconBox{0, 0, rect.GetWidth(), rect.GetHeight()} {}

  bool WriteAppearance(PDFile& output);  // only if it is opaque, for "/Paperclip", "/PushPin", "/Graph" and "/Tag"
  bool WriteFileSpec(PDFile& output);
  void WriteEntries(PDFile& output) const override;
  std::string_view GetSubtype() const override { return "/FileAttachment"; }

  PDString fileName;
  PDInputStream* source = nullptr;  // borrowed
  PDString title, subject;
  int32_t color = 0;      // red in the lowest byte
  int32_t opacity = 100;  // in percent
  PDString iconName;
  PDRect iconBox;
  int64_t appearance = 0, fileSpec = 0;  // objects of the output; after an import the latter is still the input's
};

class PDMp3AttachmentData final : public PDAnnotData {
public:
  explicit PDMp3AttachmentData(const PDRect& rect) : PDAnnotData(Mp3Attachment, rect) {}

  // Embeds the sound and, unless the caller's `playerCache` (0 at first) has it, the player that the variable
  // AUDIOPLAYER names, or "/AudioPlayer.swf". False when one of them cannot be read.
  bool WriteRichMedia(PDFile& output, int64_t& playerCache);
  void WriteEntries(PDFile& output) const override;
  std::string_view GetSubtype() const override { return "/RichMedia"; }

  PDString fileName;
  PDInputStream* source = nullptr;  // borrowed
  float posterWidth = 0, posterHeight = 0;
  int64_t poster = 0;  // an image in the output

private:
  int64_t WriteInstances(PDFile& output) const;
  int64_t WriteAssets(PDFile& output) const;
  int64_t WritePosterAppearance(PDFile& output) const;

  int64_t m_appearance = 0, m_sound = 0, m_player = 0, m_content = 0, m_configuration = 0;
};
