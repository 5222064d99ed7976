/*
 * Turns generated content into form XObjects, either stored in the file or kept in memory for
 * painting. A CFormBuilder gathers content and resources while a generator writes, and Finish
 * closes that generator and builds the form from both. An existing form can also be put into a
 * wrapper that paints it with an opacity, and be taken out again.
 */
#include "interactive/appearance/form_builder.h"

#include "bse/stream/memory_stream.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/indirect_object.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

// Wrappers are recognised by these names. With other names, those in files already saved would no
// longer be found.
constexpr char WrappedForm[] = "MWFOForm", WrapperState[] = "R0";

CObjectPtr CreateForm(CFile& file, EFormUse use, BSE::CBufferStream& content, const CObjectPtr& resources,
                      const BSE::CRect& box) {
  const BSE::CByteArray& bytes = content.GetArray();
  const CObjectPtr form =
      CreateAppearanceStream(file, use, {reinterpret_cast<const char*>(bytes.GetData()), bytes.GetSize()});
  if (!form) return nullptr;
  return AddEntries(form, {{"Type", MakeName("XObject")},
                           {"Subtype", MakeName("Form")},
                           {"FormType", MakeInteger(1)},
                           {"BBox", CreateRectArray(box)},
                           {"Resources", resources}});
}

}  // namespace

CObjectPtr CreateAppearanceObject(CFile& file, EFormUse use) {
  if (use == EFormUse::Stored) return file.CreateObject();
  return new CIndirectObject(CIndirectObject::FoundByPlace, &file, CIndirectObject::InMemory);
}

CObjectPtr CreateAppearanceStream(CFile& file, EFormUse use, std::string_view data) {
  const CObjectPtr stream = CreateAppearanceObject(file, use);
  if (use == EFormUse::Painted)
    return stream->Encode(new BSE::CBufferStream(data.data(), data.size()), nullptr, nullptr) ? stream : nullptr;
  return StoreDeflated(stream, data.data(), data.size()) ? stream : nullptr;
}

CFormBuilder::CFormBuilder(CDocument& document, EFormUse use)
    : m_document(document), m_use(use), m_resources(MakeDictionary()), m_content(new BSE::CBufferStream) {}
CFormBuilder::~CFormBuilder() = default;

BSE::IStream* CFormBuilder::GetContent() const { return m_content; }

CObjectPtr CFormBuilder::Draw(const BSE::CRect& box, const FDraw& draw) {
  CContentGeneratorEx generator(GetGeneratorDocument(), m_resources, m_content);
  generator.precision = AppearancePrecision;
  draw(generator);
  return Finish(generator, box);
}

CObjectPtr CFormBuilder::Finish(CContentGenerator& generator, const BSE::CRect& box) {
  // Closing comes before the content is read, so that all the generator has written is in the
  // buffer. A generator without a stream is not closed again.
  if (generator.GetStream() && !generator.Close()) return nullptr;
  return CreateForm(*m_document.GetFile(), m_use, *m_content, m_resources, box);
}

CObjectPtr WrapAppearanceWithOpacity(CFile* file, const CObjectPtr& form, double opacity, EFormUse use) {
  if (!file) return form;
  // Without a group the opacity would apply to each object in the form, and overlapping ones would
  // show through each other. At opacity 1 this makes no difference, and a group that is already
  // there is kept. The caller's form itself is changed.
  if (opacity != 1 && !form["Group"]) form->AddEntry("Group", MakeDictionary({{"S", MakeName("Transparency")}}));
  BSE::CRect box = GetRect(form["BBox"]);
  // The form is painted through its own matrix, so the box must be taken after it. A result of 10
  // 20 110 70 is moved by -10 -20 and gives the wrapper the box 0 0 100 50.
  GetMatrix(form["Matrix"]).TransformRect(box);

  const auto content = BSE::MakeObject<BSE::CBufferStream>();
  CContentGenerator generator(content);
  // The state must be set before the form is painted, or the opacity would have no effect on it.
  generator.WriteExtGState(WrapperState);
  generator.ConcatMatrix({1, 0, 0, 1, -box.x1, -box.y1});
  generator.PaintXObject(WrappedForm);
  if (!generator.Close()) return nullptr;

  const CObjectPtr state = MakeDictionary({{"Type", MakeName("ExtGState")},
                                           {"AIS", MakeBoolean(false)},
                                           {"CA", MakeReal(opacity)},
                                           {"ca", MakeReal(opacity)}});
  const CObjectPtr resources = MakeDictionary(
      {{"XObject", MakeDictionary({{WrappedForm, form}})}, {"ExtGState", MakeDictionary({{WrapperState, state}})}});
  CObjectPtr wrapper = CreateForm(*file, use, *content, resources, {0, 0, box.GetWidth(), box.GetHeight()});
  wrapper->AddEntry("Matrix", CreateMatrixArray({}));
  return wrapper;
}

CObjectPtr GetWrappedAppearance(const CObjectPtr& wrapper) {
  const CObjectPtr resources = wrapper["Resources"], form = resources["XObject"][WrappedForm];
  // Both names must be present, and the inner object must be a stream, before a form counts as a
  // wrapper.
  return resources["ExtGState"][WrapperState] && form->IsStream() ? form : nullptr;
}

}  // namespace PDF
