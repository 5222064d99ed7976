// The scanner's way through content, forms and resources.
#include "linearizer/text/text_scanner.h"

#include "linearizer/core/stream.h"
#include "linearizer/pages/pdf_input.h"
#include "linearizer/text/operator.h"
#include "linearizer/text/standard_font.h"

namespace {

// Through the input's cache, so that changes made to the page show.
std::unique_ptr<PDStream> JoinContents(const PDPage& page) {
  auto content = std::make_unique<PDStream>();
  auto append = [&](const PDObjRef& element) {
    PDStream stream;
    if (element.GetObject() && stream.Decode(*element.GetObject())) content->GetText() += stream.GetText();
    // Keeps tokens apart where two parts meet: "q" and "BT" would otherwise read as "qBT". A part
    // that can't be decoded is left out.
    content->GetText() += ' ';
  };
  const PDObjRef contents(page.GetInput(), page.Value()[PDSlot::Contents]);
  if (!contents->IsArray()) append(contents);
  for (const PDValue& element : *contents) append(PDObjRef(page.GetInput(), element));
  return content;
}

// A page that is not counted stays the caller's business.
PDPagePtr KeepAlive(PDPage& object) { return PDPagePtr(object.weak_from_this().lock(), &object); }

template <class... Source>
PDArr<std::unique_ptr<PDText_PageInput>> MakeInputStack(Source... source) {
  PDArr<std::unique_ptr<PDText_PageInput>> inputs;
  inputs.Append(std::make_unique<PDText_PageInput>(std::move(source)...));
  return inputs;
}

// The entry of a category of resources, which may be a reference; of no kind when there is none.
template <class Key>
const PDValue& FindResourceEntry(PDPage* owner, Key category, std::string_view name) {
  const PDValue* resources = owner && owner->GetInput() ? owner->FindResources() : nullptr;
  if (!resources) return PDValue::OrNone(nullptr);
  // The category is resolved, but the entry is not, as callers want its object number.
  return owner->GetInput()->Resolve(&(*resources)[category])[name];
}

BSE::CMatrix ReadFormMatrix(const PDValue& array) {
  // Elements that are missing count as 0.
  auto at = [&](int i) { return PDValue::OrNone(array.GetElement(i)).GetReal(); };
  return array.IsArray() ? BSE::CMatrix(at(0), at(1), at(2), at(3), at(4), at(5)) : BSE::CMatrix();
}

}  // namespace

// The scanner refers to the first input, so m_inputs has to be declared before m_scan. The inputs
// are on the heap and stay in place when the array grows.
PDTextScanner::PDTextScanner(PDPage& page)
    : m_document(page.GetInput()), m_inputs(MakeInputStack(JoinContents(page))), m_scan(*m_inputs[0], false) {
  m_inputs[0]->context = KeepAlive(page);
}

PDTextScanner::PDTextScanner(const char* content, int64_t length)
    : m_inputs(MakeInputStack(content, length)), m_scan(*m_inputs[0], false) {}

PDTextScanner::~PDTextScanner() = default;

void PDTextScanner::ScanUntilWord() {
  // The first call sets the limit by the length of the document; later calls go on with what the
  // last one left.
  const BSE::CWorkLimit limit =
      m_workLeft ? BSE::CWorkLimit(*m_workLeft) : BSE::CWorkLimit(m_document ? m_document->GetLength() : 0);
  while (!m_word && m_finishedWords.empty() && ProcessOperator()) continue;
  // Has to be noted while the limit is still in force.
  m_workLeft = BSE::CWorkLimit::GetAccount();
}

bool PDTextScanner::ProcessOperator() {
  // Once the page has ended nothing more is read, even if a stray "]" ended it and content
  // follows.
  if (m_hasEnded) return false;
  PDStreamTokenPtr token;
  while (!(token = m_operands.ReadToken()) && m_inputs.size() > 1) LeaveForm();
  m_hasEnded = !token;
  if (m_hasEnded) return false;
  if (token->kind != PDToken::Word) {
    m_operands.operands.Append(std::move(token));
    return true;
  }
  // An unknown word comes here too, and goes to OnOtherOperator if it is accepted.
  if (const int code = PDOperator::GetCode(token->text); AcceptOperator(code)) Dispatch(code);
  // Operands that the handler left must not reach the next operator.
  m_operands.operands.clear();
  return true;
}

void PDTextScanner::Dispatch(int code) {
  // clang-format off
  switch (PDOperator::GetGroup(code)) {
    case PDOperator::GraphicsParameter: OnGraphicsParameter(code); break;
    case PDOperator::GraphicsState: OnGraphicsState(code); break;
    case PDOperator::Color: OnColor(code); break;
    case PDOperator::Text: OnTextOperator(code); break;
    case PDOperator::PathConstruction: OnPathConstruction(code); break;
    case PDOperator::PathPainting: OnPathPainting(code); break;
    case PDOperator::Clip: OnClip(code); break;
    case PDOperator::MarkedContent: OnMarkedContent(code); break;
    case PDOperator::TextObject: OnTextObject(code); break;
    // The operand is taken here, so the handler gets the object instead of the name.
    case PDOperator::XObject: OnXObject(GetResource(PDSlot::XObject, m_operands.TakeText())); break;
    case PDOperator::Other: OnOtherOperator(code); break;
  }
  // clang-format on
}

// The graphics state.

bool PDTextScanner::OnGraphicsState(int code) {
  // What is neither "q" nor "cm" is "Q". It restores no state from below the current stream: a
  // form entered with 1 state saved has outerStates 1, and a "Q" at its start is just traced.
  if (code == PDOperator::GetCode("q"))
    SaveState();
  else if (code == PDOperator::GetCode("cm"))
    m_ctm.Concat(TakeMatrix());
  else if (m_savedStates.size() > m_inputs.back()->outerStates)
    RestoreState();
  else
    PDTrace::Printf("PDArr::Take - m_count is 0\n");
  return true;
}

void PDTextScanner::RestoreState() {
  m_text = std::move(m_savedStates.back().text);
  m_ctm = m_savedStates.back().ctm;
  m_savedStates.pop_back();
}

// The last operand comes off first, hence from f to a. Missing ones give 0, so a bare "cm" makes a
// matrix of zeros.
BSE::CMatrix PDTextScanner::TakeMatrix() {
  BSE::CMatrix matrix;
  for (double* number : {&matrix.f, &matrix.e, &matrix.d, &matrix.c, &matrix.b, &matrix.a})
    *number = m_operands.TakeNumber();
  return matrix;
}

// Forms.

bool PDTextScanner::CanEnterForm(const PDPage& form) const {
  // A form is known by its object number, and may not be drawn while it is being drawn already,
  // even by way of others.
  auto isThisForm = [&](const auto& input) {
    return input->context && input->context->GetNumber() == form.GetNumber();
  };
  return m_inputs.size() <= BSE::MaxNesting && std::ranges::none_of(m_inputs, isThisForm) &&
         !BSE::CWorkLimit::IsUsedUp();
}

bool PDTextScanner::OnXObject(PDPage* object) {
  constexpr int64_t WorkOfForm = 3000, WorkOfByte = 30;
  // These are passed over without counting as left out. A dictionary without a subtype is taken
  // for a form.
  if (!object || !object->Value().IsDictionary() || object->Value()["/Subtype"].Is("/Image")) return true;
  if (!CanEnterForm(*object)) {
    m_hasLeftOut = true;
    return true;
  }
  auto stream = std::make_unique<PDStream>();
  const bool isDecoded = stream->Decode(*object);
  // Paid even if decoding fails: 1000 bytes cost 3000 + 30 * 1000 = 33000. Forms that multiply
  // thus use up the limit.
  BSE::CWorkLimit::Spend(WorkOfForm + WorkOfByte * stream->GetText().GetLength());
  if (!isDecoded) return true;

  // The form inherits the font, but the font's name may mean another one there.
  GetFont();
  // LeaveForm brings this state back. It must be saved after the font is looked up, and before the
  // name and matrix change.
  SaveState();
  m_text.fontName.clear();
  m_ctm.Concat(ReadFormMatrix(*PDObjRef(m_document, object->Value()["/Matrix"])));

  // The scanner has already taken this character from the input, so it would be lost on return.
  m_inputs.back()->readAhead = m_scan.GetCurrent();
  m_inputs.Append(std::make_unique<PDText_PageInput>(std::move(stream)));
  m_inputs.back()->context = KeepAlive(*object);
  // Includes the state just saved. With 2 saved before the form this is 3.
  m_inputs.back()->outerStates = m_savedStates.size();
  m_scan.SetInput(*m_inputs.back());
  m_scan.SetCurrent(' ');
  return true;
}

void PDTextScanner::LeaveForm() {
  // Drops what the form saved and didn't restore, so that the top one is the state from before the
  // form. With outerStates 3, the 2 older ones remain.
  m_savedStates.resize(m_inputs.back()->outerStates);
  RestoreState();
  // The scanner refers to a destroyed input until the next line, so nothing may be read between.
  m_inputs.pop_back();
  m_scan.SetInput(*m_inputs.back());
  m_scan.SetCurrent(m_inputs.back()->readAhead);
}

// Resources.

PDPage* PDTextScanner::GetResourceOwner() {
  // From the innermost form outwards.
  for (auto input = m_inputs.rbegin(); input != m_inputs.rend(); ++input)
    if (PDPage* context = (*input)->context.get(); context && context->GetResources()) return context;
  return nullptr;
}

PDPage* PDTextScanner::GetResource(int slot, std::string_view name) {
  const int64_t number = FindResourceEntry(GetResourceOwner(), slot, name).GetReference();
  // A number is found only under a context, which needs a document, so m_document is set here. An
  // entry that is no reference gives null.
  return number ? m_document->GetObj(number) : nullptr;
}

const PDValue* PDTextScanner::GetColorSpace(std::string_view name) {
  const PDValue& entry = FindResourceEntry(GetResourceOwner(), "/ColorSpace", name);
  const PDValue& space = entry.IsReference() ? m_document->Resolve(&entry) : entry;
  // A plain name such as /DeviceRGB gives null.
  return space.IsArray() ? &space : nullptr;
}

int64_t PDTextScanner::GetFontObjectNumber(PDPage& page, std::string_view name) {
  return FindResourceEntry(&page, PDSlot::Font, name).GetReference();
}

const PDFontData* PDTextScanner::GetFontData(const PDString& name) {
  if (!m_document) return PDStandardFont::Find("Helvetica");
  const PDPage* font = GetResource(PDSlot::Font, name);
  return font ? m_fonts.GetFont(m_document, font->GetNumber()) : nullptr;
}

const char* PDTextScanner::GetGlyphName(uint8_t code) {
  // Codes without a name in the WinAnsi table are looked up in a second one.
  const char* name = PDWinAnsiGlyphs().GetGlyphName(code);
  return name ? name : PDGlyphCodes::GetGlyphName(code);
}
