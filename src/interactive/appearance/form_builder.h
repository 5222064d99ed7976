// Makes the form of a generated appearance: content, resources and box.
#pragma once

#include <functional>
#include <string_view>

#include "bse/geometry.h"
#include "pdf/object/object.h"

namespace BSE {
class CBufferStream;
}

namespace PDF {

class CContentGenerator;
class CContentGeneratorEx;
class CDocument;

// The source of the traces about annotations.
inline constexpr char AnnotationTrace[] = "PDF Annotation";
// Significant digits of the numbers in appearances.
inline constexpr int AppearancePrecision = 6;

enum class EFormUse {
  Stored,  // numbered objects of the file, compressed
  Painted  // objects in no table with plain data: they are gone with their last reference, and cannot be saved
};

using FDraw = std::function<void(CContentGeneratorEx&)>;

// An empty object, and a stream with its data. Null on failure.
CObjectPtr CreateAppearanceObject(CFile& file, EFormUse use);
CObjectPtr CreateAppearanceStream(CFile& file, EFormUse use, std::string_view data);

// For one form: either Draw, or a generator of the caller's on the resources and the content, and then Finish. Both
// answer null on failure.
class CFormBuilder {
public:
  CFormBuilder(CDocument& document, EFormUse use);
  ~CFormBuilder();

  CObjectPtr Draw(const BSE::CRect& box, const FDraw& draw);

  CDocument& GetDocument() const { return m_document; }
  EFormUse GetUse() const { return m_use; }
  // Null for a form that is only painted: the generator would have the metadata read to learn the document's version.
  CDocument* GetGeneratorDocument() const { return m_use == EFormUse::Stored ? &m_document : nullptr; }
  const CObjectPtr& GetResources() const { return m_resources; }
  BSE::IStream* GetContent() const;
  CObjectPtr Finish(CContentGenerator& generator, const BSE::CRect& box);  // closes the generator if it is open

private:
  CDocument& m_document;
  EFormUse m_use;
  CObjectPtr m_resources;
  BSE::CObjectPtr<BSE::CBufferStream> m_content;
};

// A form that paints the given one as a whole with that opacity; for this the given one becomes a transparency group.
// Without a file the form itself.
CObjectPtr WrapAppearanceWithOpacity(CFile* file, const CObjectPtr& form, double opacity,
                                     EFormUse use = EFormUse::Stored);
// The form within such a wrapper; null for any other.
CObjectPtr GetWrappedAppearance(const CObjectPtr& wrapper);

}  // namespace PDF
