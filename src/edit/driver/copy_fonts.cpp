// The driver's copies of fonts, and of what only fonts use: encodings, ToUnicode maps, glyph procedures.
#include "edit/driver/document_driver.h"

namespace DOC {

// What all kinds of fonts have.
struct CDocumentDriver::SFontBasics {
  std::u16string name;
  CPtr<IToUnicode> toUnicode;  // the copy
  // Comes from DescribeIfPossible, so isAssumed is set in it when the source gave no description.
  CFontDescription description;
  CWidthTable widths;
};

// A font that the source doesn't describe still has its name and widths: its text is not to be lost.
static CFontDescription DescribeIfPossible(const IFont& font) {
  // The fallback is narrow: one error code counts as "no description", and any other error ends
  // the copying of this font.
  CFontDescription description;
  try {
    font.GetDescriptor(description);
  } catch (const BSE::CContextError* error) {
    // The rethrown error reaches the Complete around CopyFont, which reports it and answers null,
    // or passes it on if memory has run out.
    if (error->GetCode() != BSE::UnknownError) throw;
    // Errors are thrown as pointers, so a handler that swallows one has to delete it. One that is
    // rethrown is left to the next handler.
    BSE::DeleteError(error);
    // Whatever GetDescriptor filled in before it threw is kept; the flag tells the target not to
    // take it for the source's own word.
    description.isAssumed = true;
  }
  return description;
}

// Without its program a font is shown by another one: better than not at all, but a loss.
BSE::CObjectPtr<BSE::IStream> CDocumentDriver::OpenFontFile(const IStreamFont& font) {
  // Null is an answer that the callers pass on to the target. It counts as a loss only if the font
  // says that it has a program: a font that was never embedded leaves IsComplete as it is.
  CPtr<BSE::IStream> program = font.GetFontFile();
  if (font.HasFontFile() && !program) m_isComplete = false;
  return program;
}

// Reads what the font kinds have in common, then lets the first interface that matches choose the
// copier. The three copiers neither finalize nor catch: the Complete here does both for them.
BSE::CObjectPtr<IFont> CDocumentDriver::CopyFont(IFont* font, CContainer source, CContainer target) {
  // The return type is spelled out because the branches answer different types, a CPtr and the
  // nullptr_t of ReportUnsupported, from which none could be deduced.
  return Complete([&]() -> CPtr<IFont> {
    SFontBasics basics;
    font->GetName(basics.name);
    basics.description = DescribeIfPossible(*font);
    font->GetWidths(basics.widths);
    // A map that can't be copied gives null, and the font is still made without it. The loss is
    // noted by CopyResource, through which CopyOptional goes.
    basics.toUnicode = CopyOptional<IToUnicode>(font->GetToUnicode(), source, target);
    if (auto* type3 = dynamic_cast<IType3Font*>(font)) return CopyType3Font(type3, basics, source, target);
    if (auto* simple = dynamic_cast<ISimpleStreamFont*>(font)) return CopySimpleFont(simple, basics, source, target);
    if (auto* keyed = dynamic_cast<ICidKeyedStreamFont*>(font)) return CopyCidKeyedFont(keyed, basics, source, target);
    return ReportUnsupported("unknown font type");
  });
}

// Makes the font empty and then adds its glyph procedures one by one, all before CopyFont's
// Complete finalizes it.
BSE::CObjectPtr<IFont> CDocumentDriver::CopyType3Font(IType3Font* font, const SFontBasics& basics, CContainer source,
                                                      CContainer target) {
  // CopyOptional gives null both for no encoding and for a failed one. The original is kept to
  // tell the two apart.
  const CPtr<ISimpleEncoding> original = font->GetEncoding(), encoding = CopyOptional(original.Get(), source, target);
  // A font without an encoding goes on; one whose encoding failed is given up, since its codes
  // could then select the wrong glyphs.
  if (original && !encoding) return nullptr;
  BSE::CRect box;
  font->GetFontBBox(box);
  const auto copy = target->CreateType3Font(basics.name, basics.description, encoding, basics.toUnicode, basics.widths,
                                            box, font->GetFontMatrix());
  // AddCharProc needs the Type 3 interface. The cast also catches a font that was not created,
  // because a null pointer casts to null.
  auto* type3 = dynamic_cast<IType3Font*>(copy.Get());
  if (!type3) return nullptr;
  const auto procedures = font->CreateCharProcExtractor();
  // A glyph that fails is left out and the others still go in: the font is worth keeping with a
  // gap, and CopyResource has noted the loss.
  while (const CPtr<ICharProc> procedure = procedures->GetNext())
    if (const auto glyph = CopyAs(procedure.Get(), source, target)) type3->AddCharProc(glyph);
  return copy;
}

BSE::CObjectPtr<IFont> CDocumentDriver::CopySimpleFont(ISimpleStreamFont* font, const SFontBasics& basics,
                                                       CContainer source, CContainer target) {
  // As for Type 3 fonts, the original tells "has none" from "failed", and only the second gives up
  // the font.
  const CPtr<ISimpleEncoding> original = font->GetEncoding(), encoding = CopyOptional(original.Get(), source, target);
  if (original && !encoding) return nullptr;
  const CPtr<BSE::IStream> program = OpenFontFile(*font);
  // The program may be null here. The file type is still the one that the source states, and the
  // description and widths go along as usual.
  return target->CreateSimpleFont(basics.name, basics.description, encoding, basics.toUnicode, font->GetFontFileType(),
                                  program, basics.widths, program);
}

BSE::CObjectPtr<IFont> CDocumentDriver::CopyCidKeyedFont(ICidKeyedStreamFont* font, const SFontBasics& basics,
                                                         CContainer source, CContainer target) {
  // This encoding is a CMap, which turns the bytes of the text into CIDs. If it was there and
  // failed, the font is given up.
  const CPtr<ICmapEncoding> original = font->GetEncoding(), encoding = CopyOptional(original.Get(), source, target);
  if (original && !encoding) return nullptr;
  CCidSystemInfo systemInfo;
  font->GetCidSystemInfo(systemInfo);
  CVerticalMetricsTable verticalMetrics;
  font->GetVerticalMetrics(verticalMetrics);
  // Called with an empty span, the getter answers how many entries there are. The clamp keeps a
  // negative answer from becoming a huge unsigned size: 300 gives 300 entries, -1 gives none.
  std::vector<uint16_t> glyphs(std::max(font->GetCidToGidMap({}), 0));
  // For an empty map a second call would only ask for the count again. The target then gets an
  // empty list.
  if (!glyphs.empty()) font->GetCidToGidMap(glyphs);
  const CPtr<BSE::IStream> program = OpenFontFile(*font);
  return target->CreateCidKeyedFont(basics.name, basics.description, encoding, basics.toUnicode,
                                    font->GetFontFileType(), program, basics.widths, verticalMetrics, systemInfo,
                                    glyphs, program);
}

// Has two ways: a map with a name is looked up in the target, any other is made from its stream.
BSE::CObjectPtr<IToUnicode> CDocumentDriver::CopyToUnicode(IToUnicode* map, CContainer source, CContainer target) {
  return Complete([&] {
    if (const std::string name = map->GetName(); !name.empty()) return target->GetStandardToUnicode(name.c_str());
    // The base goes through CopyResource, so maps that stand on the same base share its copy. If
    // it fails, the map is made without it.
    const auto base = CopyOptional<IToUnicode>(map->GetUseCMap(), source, target);
    return target->CreateToUnicode(map->GetStream(), base);
  });
}

// The source container is not needed, as CopyContent takes just the two streams.
BSE::CObjectPtr<ICharProc> CDocumentDriver::CopyCharProc(ICharProc* procedure, CContainer, CContainer target) {
  return Complete([&] {
    std::string name;
    procedure->GetName(name);
    BSE::CRect box;
    // Only an uncoloured glyph is asked for its box, as in PDF, where d1 states a box and d0 just
    // a width. For a coloured one the box stays as constructed.
    if (!procedure->IsColored()) procedure->GetBBox(box);
    auto copy = target->CreateCharProc(name.c_str(), procedure->IsColored(), box, procedure->GetWidth());
    // The content goes in while the copy is still open: Complete finalizes it after the lambda has
    // returned.
    if (copy) CopyContent(procedure, copy);
    return copy;
  });
}

BSE::CObjectPtr<ISimpleEncoding> CDocumentDriver::CopySimpleEncoding(ISimpleEncoding* encoding, CContainer source,
                                                                     CContainer target) {
  return Complete([&]() -> CPtr<ISimpleEncoding> {
    if (auto* predefined = dynamic_cast<IPredefinedSimpleEncoding*>(encoding))
      return CopyPredefinedSimpleEncoding(predefined, target);
    if (auto* differences = dynamic_cast<IDifferenceEncoding*>(encoding))
      return CopyDifferenceEncoding(differences, source, target);
    return ReportUnsupported("unknown simple encoding type");
  });
}

BSE::CObjectPtr<ISimpleEncoding> CDocumentDriver::CopyPredefinedSimpleEncoding(IPredefinedSimpleEncoding* encoding,
                                                                               CContainer target) {
  // Nothing is made from the source's object: its kind is enough to get the target's own encoding.
  return target->GetPredefinedSimpleEncoding(encoding->GetKind());
}

BSE::CObjectPtr<ISimpleEncoding> CDocumentDriver::CopyDifferenceEncoding(IDifferenceEncoding* encoding,
                                                                         CContainer source, CContainer target) {
  // A base that is missing, or that fails, gives null; the differences are still copied.
  const auto base = CopyOptional<IPredefinedSimpleEncoding>(encoding->GetBaseEncoding(), source, target);
  // All slots start as null, so a code that GetDifferences doesn't fill reaches the target as null
  // and not as garbage. The names are pointers to text that is not owned here.
  const char* names[IDifferenceEncoding::CodeCount] = {};
  encoding->GetDifferences(names);
  return target->CreateDifferenceEncoding(names, base);
}

// Tells standard CMaps, which need no more than their name, from custom ones, which are made anew
// from their stream. The Complete here finalizes both.
BSE::CObjectPtr<ICmapEncoding> CDocumentDriver::CopyCmapEncoding(ICmapEncoding* encoding, CContainer source,
                                                                 CContainer target) {
  return Complete([&]() -> CPtr<ICmapEncoding> {
    if (auto* standard = dynamic_cast<IStandardCmapEncoding*>(encoding))
      return CopyStandardCmapEncoding(standard, target);
    if (auto* custom = dynamic_cast<ICustomCmapEncoding*>(encoding))
      return CopyCustomCmapEncoding(custom, source, target);
    return ReportUnsupported("unknown CMap encoding type");
  });
}

BSE::CObjectPtr<ICmapEncoding> CDocumentDriver::CopyStandardCmapEncoding(IStandardCmapEncoding* encoding,
                                                                         CContainer target) {
  std::string name;
  encoding->GetName(name);
  return target->GetStandardCmapEncoding(name.c_str());
}

BSE::CObjectPtr<ICmapEncoding> CDocumentDriver::CopyCustomCmapEncoding(ICustomCmapEncoding* encoding, CContainer source,
                                                                       CContainer target) {
  std::string name;
  encoding->GetName(name);
  // The base may itself be a custom CMap with a base, so this can recurse through CopyResource.
  // Its in-progress mark ends a chain that comes back to itself.
  const auto base = CopyOptional<ICmapEncoding>(encoding->GetUseCMap(), source, target);
  CCidSystemInfo systemInfo;
  encoding->GetCidSystemInfo(systemInfo);
  return target->CreateCustomCmapEncoding(name.c_str(), encoding->GetStream(), base, encoding->GetWMode(), systemInfo);
}

}  // namespace DOC
