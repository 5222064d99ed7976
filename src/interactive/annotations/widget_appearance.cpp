// What a widget shows, by the type, the flags and the value of its field.
#include <algorithm>

#include "bse/scoped_value.h"
#include "bse/system/trace.h"
#include "bse/text/surrogates.h"
#include "bse/work_limit.h"
#include "interactive/annotations/entries.h"
#include "interactive/annotations/widget_annotation.h"
#include "interactive/appearance/field_painter.h"
#include "interactive/appearance/form_defaults.h"
#include "interactive/appearance/form_geometry.h"
#include "interactive/appearance/number_format.h"
#include "pdf/document/document.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

std::u16string_view ToView(const CTextString& text) { return {GetUnits(text).begin(), GetUnits(text).end()}; }

// Low surrogates are not counted, so a character outside the basic plane gives one asterisk: a
// letter and a surrogate pair are three units, but two asterisks.
CTextString MaskPassword(const CTextString& text) {
  return CString(std::string(std::ranges::count_if(GetUnits(text), std::not_fn(BSE::IsLowSurrogate)), '*'));
}

// An element of "Opt": one text for both, or a pair.
struct SOption {
  explicit SOption(const CObjectPtr& option) : isPair(option->IsArray() && option->GetSize() == 2) {
    exported = (isPair ? option[0] : option)->GetStringValue();
    shown = (isPair ? option[1] : option)->GetStringValue();
    // Paid for each option that is read: two texts of length 20 cost 500 + 10 * 40 = 900. The
    // result is not looked at here; the loops that create options ask IsUsedUp themselves.
    BSE::CWorkLimit::Spend(500 + 10 * int64_t(exported.GetLength() + shown.GetLength()));
  }

  bool isPair;
  CTextString exported, shown;
};

bool IsAmongValues(const CTextString& exported, const CObjectPtr& value) {
  // An option without an exported text never counts as selected, even where the value is empty
  // too.
  if (exported.IsEmpty()) return false;
  if (!value->IsArray()) return exported == CTextString(value->GetStringValue());
  for (int i = 0; i < value->GetSize() && BSE::CWorkLimit::Spend(200 + value[i]->GetLength()); ++i)
    if (exported == CTextString(value[i]->GetStringValue())) return true;
  return false;
}

// False, and no change, unless there are indices and all of them stand for rows that are shown.
bool SelectByIndices(std::span<CFieldPainter::SListRow> rows, int top, const CObjectPtr& indices) {
  const int count = indices->IsArray() ? indices->GetSize() : 0;
  for (int i = 0; i < count; ++i) {
    const int64_t index = indices[i]->GetIntegerValue();
    // Indices count from the first option, rows from `top`: with top 3 and 5 rows, 3 to 7 are
    // accepted. Checking all of them before the first row is marked is what keeps a refusal free
    // of changes.
    if (!indices[i]->IsInteger() || index < top || index - top >= std::ssize(rows)) return false;
  }
  for (int i = 0; i < count; ++i) rows[indices[i]->GetIntegerValue() - top].isSelected = true;
  return count > 0;
}

// The content of one appearance.
class CWidgetContent {
public:
  enum EOutcome { Drawn, Failed, LeftAlone };

  // Reads once what the drawing methods share. The widget is held by reference and must outlive
  // this object; the appearance characteristics may be null.
  CWidgetContent(const CWidgetAnnotation& widget, const CObjectPtr& acroForm)
      : m_widget(widget),
        m_acroForm(acroForm),
        m_looks(widget.GetAppearanceCharacteristics()),
        m_type(widget.GetFieldType()),
        m_flags(widget.GetFieldFlags()),
        m_value(widget.GetInheritedFieldEntry("V", acroForm)) {}

  bool CanBeDrawn();
  EOutcome Draw(CFieldPainter& painter, CAnnotation::EAppearance kind, const char* state);
  bool MayBeFaulty() const { return m_mayBeFaulty; }

private:
  bool Has(int flag) const { return m_flags & flag; }
  int GetObjectNumber() const { return m_widget.GetObject()->GetObjNumber(); }
  CFieldPainter::STextLayout GetLayout() const {
    return {Has(CAnnotation::Multiline), GetInteger(m_widget.GetInheritedFieldEntry("Q", m_acroForm))};
  }

  bool DrawTextField(CFieldPainter& painter);
  void ApplyFormatAction(CTextString& text, DOC::CColor& color);
  bool DrawComboBox(CFieldPainter& painter);
  bool DrawListBox(CFieldPainter& painter);
  bool DrawPushButton(CFieldPainter& painter);
  bool DrawCheckBox(CFieldPainter& painter, CAnnotation::EAppearance kind, const char* state);
  bool DrawRadioButton(CFieldPainter& painter, CAnnotation::EAppearance kind, const char* state);
  bool NeedsFrame(bool isFlatOneWanted) const;
  bool HasOtherOnState(CAnnotation::EAppearance kind, std::string_view state) const;
  BSE::WChar GetCheckMark() const;

  const CWidgetAnnotation& m_widget;
  const CObjectPtr m_acroForm;
  const CAppearanceCharacts* const m_looks;
  const CAnnotation::EFieldType m_type;
  const int m_flags;
  const CObjectPtr m_value;
  bool m_mayBeFaulty = false;
};

bool CWidgetContent::CanBeDrawn() {
  if (m_type == CAnnotation::TextField) {
    const bool isStyled = Has(CAnnotation::RichText) && m_widget.GetFieldEntry("DS")->GetLength() > 0;
    const bool isEmpty = m_value->GetLength() == 0 && !m_value->IsStream();
    // Without a value there is nothing to style or to divide into cells, so even these
    // combinations can be drawn. Every text field returns within this block; its format action is
    // dealt with in DrawTextField, not by the check further down.
    if (isEmpty || !(isStyled || (Has(CAnnotation::Multiline) && Has(CAnnotation::Comb)))) return true;
    BSE::Trace("E", AnnotationTrace,
               "Failed to create appearance stream for text field Widget annotation, flags=%d, obj=%d.", m_flags,
               GetObjectNumber());
    return false;
  }
  if (m_type == CAnnotation::Choice && Has(CAnnotation::MultiSelect)) {
    BSE::Trace("I", AnnotationTrace,
               "Appearance for Widget annotation of type Ch may be faulty because MultiSelect field-flag is set.");
    m_mayBeFaulty = true;
  }
  // The action is not carried out for choices and buttons, so what is drawn may differ from the
  // formatted value. The appearance is still made, but GenerateAppearance then returns false.
  if (m_widget.GetAdditionalActions()["F"]) {
    BSE::Trace("I", AnnotationTrace,
               "Appearance for Widget annotation of type %d may be faulty because AA contains F (JavaScript formatting "
               "action).",
               int(m_type));
    m_mayBeFaulty = true;
  }
  return true;
}

CWidgetContent::EOutcome CWidgetContent::Draw(CFieldPainter& painter, CAnnotation::EAppearance kind,
                                              const char* state) {
  const bool isRadio = m_type == CAnnotation::Button && Has(CAnnotation::Radio);
  // On Failed or LeftAlone the caller returns before it finishes the form, so this background is
  // then dropped. A radio button is left out here because its frame is a ring, drawn later.
  if (m_looks && !isRadio) painter.DrawBackground(m_looks->GetBackground(), m_looks->GetBorderColor());
  bool isDrawn;
  // The order matters for buttons: Pushbutton is tested first, so a push button is drawn even when
  // read-only, while a read-only check box or radio button is left as it is.
  if (m_type == CAnnotation::TextField)
    isDrawn = DrawTextField(painter);
  else if (m_type == CAnnotation::Choice)
    isDrawn = Has(CAnnotation::Combo) ? DrawComboBox(painter) : DrawListBox(painter);
  else if (Has(CAnnotation::Pushbutton))
    isDrawn = DrawPushButton(painter);
  else if (Has(CAnnotation::ReadOnly))
    return LeftAlone;
  else
    isDrawn = isRadio ? DrawRadioButton(painter, kind, state) : DrawCheckBox(painter, kind, state);
  m_mayBeFaulty |= painter.HasMissingCharacters();
  return isDrawn ? Drawn : Failed;
}

// Text fields.

bool CWidgetContent::DrawTextField(CFieldPainter& painter) {
  CTextString text = Entry::ReadText(m_value);
  if (GetUnits(text).empty()) return true;
  // Masking comes before formatting, so the format action and the painter get only asterisks.
  if (Has(CAnnotation::Password)) text = MaskPassword(text);
  CFieldPainter::STextLayout layout = GetLayout();
  ApplyFormatAction(text, layout.color);
  if (Has(CAnnotation::Comb)) layout.combCells = GetInteger(m_widget.GetInheritedFieldEntry("MaxLen", m_acroForm));
  return painter.DrawValue(text, layout);
}

// No script is run: ApplyNumberFormat either finds a number format in its first line or does not.
// Without a script, text and colour stay as they are.
void CWidgetContent::ApplyFormatAction(CTextString& text, DOC::CColor& color) {
  const CObjectPtr action = m_widget.GetAdditionalActions()["F"];
  const CTextString script = EqualsName(action["S"], "JavaScript") ? Entry::ReadText(action["JS"]) : CString();
  const std::u16string_view lines = ToView(script);
  if (lines.empty()) return;
  std::u16string formatted;
  // Without a line break find_first_of returns npos, and substr then takes the whole script. The
  // result goes to a string of its own because the view still points into `text`.
  const ENumberFormat result =
      ApplyNumberFormat(formatted, ToView(text), lines.substr(0, lines.find_first_of(u"\r\n")));
  if (result == NotANumberFormat) {
    BSE::Trace("I", AnnotationTrace, "Unable to perform JavaScript formatting action for Widget annotation.");
    m_mayBeFaulty = true;
    return;
  }
  text.Set(formatted.c_str());
  // NumberInOwnColor leaves the colour untouched; otherwise it is set outright, to red for
  // NumberInRed and to black for the rest.
  if (result != NumberInOwnColor) color = {result == NumberInRed ? 1.0 : 0.0, 0, 0};
}

// Choices.

bool CWidgetContent::DrawComboBox(CFieldPainter& painter) {
  CTextString text = (m_value->IsArray() ? m_value[0] : m_value)->GetStringValue();
  const CObjectPtr options = m_widget.GetFieldEntry("Opt");
  for (int i = 0; i < options->GetSize() && !text.IsEmpty() && !BSE::CWorkLimit::IsUsedUp(); ++i) {
    // The value holds the exported text, and the first pair that matches supplies the shown one. A
    // text that matches none stays as it is, and so does one whose search the work limit cut
    // short.
    if (const SOption option(options[i]); option.isPair && option.exported.GetView() == text.GetView()) {
      text = option.shown;
      break;
    }
  }
  return GetUnits(text).empty() || painter.DrawValue(text, GetLayout());
}

bool CWidgetContent::DrawListBox(CFieldPainter& painter) {
  constexpr int64_t RoomForByte = 10;
  const CObjectPtr options = m_widget.GetFieldEntry("Opt");
  if (!options->IsArray()) {
    BSE::Trace("E", AnnotationTrace, "Failed to create appearance for list box field: missing Opt.");
    return true;
  }
  // Clamping keeps the number of remaining options from going below 0: with 10 options a "TI" of
  // 12 gives top 10 and none left.
  const int top = std::clamp(GetInteger(m_widget.GetFieldEntry("TI")), 0, options->GetSize());
  const int count = painter.CountVisibleRows(options->GetSize() - top);
  std::vector<CFieldPainter::SListRow> rows;
  BSE::CWorkLimit::CRoom room;  // one long text may stand for all options
  for (int i = 0; i < count && !BSE::CWorkLimit::IsUsedUp(); ++i) {
    const SOption option(options[top + i]);
    if (!room.Take(RoomForByte * option.shown.GetLength())) break;
    rows.push_back({option.shown, false});
  }
  // With valid indices the value is not consulted. Otherwise the options are read a second time,
  // since the rows keep only the shown text and the value is compared with the exported one.
  if (!SelectByIndices(rows, top, m_widget.GetFieldEntry("I")))
    for (int i = 0; i < std::ssize(rows) && !BSE::CWorkLimit::IsUsedUp(); ++i)
      rows[i].isSelected = IsAmongValues(SOption(options[top + i]).exported, m_value);
  return painter.DrawList(rows);
}

// Buttons.

bool CWidgetContent::DrawPushButton(CFieldPainter& painter) {
  if (!m_looks) {
    BSE::Trace("D", AnnotationTrace,
               "Created empty appearance for push-button Widget annotation because of missing appearance "
               "characteristics dictionary.");
    return true;
  }
  // The caption decides first: a button with caption and icon shows the caption, and only an icon
  // alone makes this fail.
  if (const CTextString caption = m_looks->GetCaption(); !caption.IsEmpty()) return painter.DrawCaption(caption);
  if (!m_looks->GetIcon()) return true;
  BSE::Trace("E", AnnotationTrace,
             "Failed to create appearance stream for button Widget annotation because of icon, flags=%d, obj=%d.",
             m_flags, GetObjectNumber());
  return false;
}

// A border with a shadow always gets one; a flat one must have a width, and be wanted.
bool CWidgetContent::NeedsFrame(bool isFlatOneWanted) const {
  const CBaseAnnotBorder& border = *m_widget.GetBorder();
  return border.GetStyle() == CBaseAnnotBorder::Beveled || border.GetStyle() == CBaseAnnotBorder::Inset ||
         (border.GetWidth() > 0 && isFlatOneWanted);
}

bool CWidgetContent::HasOtherOnState(CAnnotation::EAppearance kind, std::string_view state) const {
  const std::vector<const char*> states = m_widget.GetAppearanceStates();
  BSE::CWorkLimit::Spend(500 * states.size());
  // With state "1" asked for, an existing appearance for "Yes" makes this true. Off never does,
  // and nothing does when there is an appearance for a null state. The views were made from C
  // strings, so data() is null-terminated.
  return !m_widget.GetAppearance(kind, nullptr) && std::ranges::any_of(states, [&](std::string_view other) {
    return other != state && other != OffState && m_widget.GetAppearance(kind, other.data());
  });
}

BSE::WChar CWidgetContent::GetCheckMark() const {
  constexpr BSE::WChar Tick = '4';
  const CTextString caption = m_looks ? m_looks->GetCaption() : CTextString();
  if (GetUnits(caption).empty()) return Tick;
  // With a byte order mark the caption is Unicode and its first unit counts; without one its first
  // character is taken unconverted, as a code of the symbol font.
  return caption.HasByteOrderMark() ? GetUnits(caption)[0] : caption[0];
}

bool CWidgetContent::DrawCheckBox(CFieldPainter& painter, CAnnotation::EAppearance kind, const char* state) {
  if (kind == CAnnotation::Rollover) {
    BSE::Trace("E", AnnotationTrace, "Creation of rollover appearance stream for check box not supported, obj=%d.",
               GetObjectNumber());
    return false;
  }
  // With appearance characteristics, Draw has already passed their border colour to
  // DrawBackground, so a flat frame is wanted only without them.
  if (NeedsFrame(!m_looks)) painter.DrawCheckBoxFrame(kind == CAnnotation::Down);
  // Off, no state, or another on state that already has an appearance gives a box without a mark,
  // and that counts as success.
  const bool isOn = state && std::string_view(state) != OffState && !HasOtherOnState(kind, state);
  return !isOn || painter.DrawCheckMark(GetCheckMark());
}

bool CWidgetContent::DrawRadioButton(CFieldPainter& painter, CAnnotation::EAppearance kind, const char* state) {
  if (kind == CAnnotation::Rollover || !state) {
    BSE::Trace("E", AnnotationTrace,
               kind == CAnnotation::Rollover
                   ? "Creation of rollover appearance stream for radio button not supported, obj=%d."
                   : "Appearance stream for radio button cannot be created without appearance state, obj=%d",
               GetObjectNumber());
    return false;
  }
  // Draw skips DrawBackground for radio buttons, so here the border colour itself decides on a
  // flat ring.
  if (NeedsFrame(!m_looks || m_looks->GetBorderColor().IsSet())) painter.DrawRadioRing(kind == CAnnotation::Down);
  if (std::string_view(state) != OffState) painter.DrawRadioDot();
  return true;
}

}  // namespace

// A form without one gets the usual one, and the font that this names.
CString CWidgetAnnotation::GetOrCreateDefaultAppearance() const {
  const CObjectPtr form = GetAcroForm(), own = GetInheritedFieldEntry("DA", form);
  if (own->IsString()) return own->GetStringValue();
  // The form is changed only when not painting; the returned string is the same either way.
  if (form->IsDictionary() && !IsPainting()) ProvideFormDefaults(*GetDocument(), form);
  return UsualDefaultAppearance;
}

// The result can be false although an appearance was stored, namely when the content may be
// faulty. It is true without a new one when a read-only check box or radio button is left alone.
bool CWidgetAnnotation::GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) {
  const EFieldType type = GetFieldType();
  if (type == NoField || !GetDocument()) return false;
  const BSE::CScopedValue generating(m_isGeneratingState, true);
  // These are the annotation's flags, not the field's, which CWidgetContent reads. An appearance
  // that is not to be seen is removed instead of drawn.
  if (m_flags & (Hidden | NoView) || type == Signature) return RemoveAppearance(kind, state);
  CWidgetContent content(*this, GetAcroForm());
  if (!content.CanBeDrawn()) return false;

  const int rotation = GetAppearanceCharacteristics() ? GetAppearanceCharacteristics()->GetRotation() : 0;
  BSE::CRect box(0, 0, m_rect.GetWidth(), m_rect.GetHeight());
  // At a quarter turn the content is laid out in a box with its sides exchanged: a widget of 100
  // by 20 turned by 90 is drawn in 20 by 100, and the matrix below turns it into place.
  if (rotation % 180 != 0) std::swap(box.x2, box.y2);
  CFormBuilder builder(*GetDocument(), GetFormUse());
  CAPGenerator generator(builder, skipCreatorFonts);
  // Leaving out what nobody sees suits painting only; otherwise the form must hold the whole text.
  if (IsPainting()) generator.SetVisibleArea(box);
  CFieldPainter painter(generator, box, GetOrCreateDefaultAppearance());
  const CWidgetContent::EOutcome outcome = content.Draw(painter, kind, state);
  if (outcome != CWidgetContent::Drawn) return outcome == CWidgetContent::LeftAlone;

  const CObjectPtr form = builder.Finish(generator, box);
  if (rotation != 0) form->AddEntry("Matrix", CreateMatrixArray(TurnLeft(rotation, 0, 0)));
  return StoreAppearance(kind, state, form) && !content.MayBeFaulty();
}

}  // namespace PDF
