// The little pictures that stand for notes and attached files.
#pragma once

#include <string_view>

#include "bse/geometry.h"
#include "doc/color.h"

namespace PDF {

class CColorSpace;
class CContentGeneratorEx;

enum class EIcon { Comment, Note, Graph, Paperclip, Tag, PushPin };

// Names that have no picture of their own get the note and the push-pin.
EIcon GetNoteIcon(std::string_view name);
EIcon GetAttachmentIcon(std::string_view name);

BSE::CRect GetIconBox(EIcon icon);
// In a device colour with black outlines.
void DrawIcon(CContentGeneratorEx& generator, EIcon icon, CColorSpace* space, const DOC::CColor& color);

}  // namespace PDF
