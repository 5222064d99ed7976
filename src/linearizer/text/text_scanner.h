// Finds the text of a page and of the forms that it draws, word by word in the order of the content. Faults of the
// content are traced, and the scan goes on where it can. A derived class can take over any group of operators.
#pragma once

#include <optional>

#include "bse/work_limit.h"
#include "linearizer/text/font_dict.h"
#include "linearizer/text/operand_stack.h"
#include "linearizer/text/text_input.h"
#include "linearizer/text/text_state.h"
#include "linearizer/text/text_word.h"

class PDTextScanner {
public:
  explicit PDTextScanner(PDPage& page);  // its input must stay open
  // Content without resources, in which every font is Helvetica. The bytes are borrowed.
  PDTextScanner(const char* content, int64_t length);
  virtual ~PDTextScanner();

  bool GetNextWord(PDTextWord& word);  // false at the end
  // False when something was left out because it lay too deep, drew itself, or would never have ended.
  bool IsComplete() const { return !m_hasLeftOut && !m_operands.WasTooDeep(); }

  void ScanUntilWord();

  const PDValue* GetColorSpace(std::string_view name);  // of the current resources; null unless it is an array
  static int64_t GetFontObjectNumber(PDPage& page, std::string_view name);  // 0 for none
  static const char* GetGlyphName(uint8_t code);                            // as in WinAnsi; null for none

protected:
  // Each handler gets the code of a PDOperator, and may take from m_operands.
  virtual bool AcceptOperator(int code) { return true; }
  virtual bool OnGraphicsParameter(int code) { return true; }
  virtual bool OnGraphicsState(int code);
  virtual bool OnColor(int code) { return true; }
  virtual bool OnTextOperator(int code);
  virtual bool OnPathConstruction(int code) { return true; }
  virtual bool OnPathPainting(int code) { return true; }
  virtual bool OnClip(int code) { return true; }
  virtual bool OnMarkedContent(int code) { return true; }
  virtual bool OnTextObject(int code);
  virtual bool OnXObject(PDPage* object);  // null when the resources lack it
  virtual bool OnOtherOperator(int code) { return true; }

  virtual const PDFontData* GetFontData(const PDString& name);  // null for none
  virtual void SetFontName(const PDString& name);
  virtual void ShowText(const PDString& token);  // a string as the content has it
  virtual void MoveText(double distance);        // in units of the font size
  virtual void EndWord();
  void MakeWord(PDTextWord& word);

  // Null for none. A form without resources has those of what draws it.
  virtual PDPage* GetResourceOwner();
  virtual PDPage* GetResource(int slot, std::string_view name);

  PDTextState m_text;
  BSE::CMatrix m_ctm;

private:
  struct SavedState {
    PDTextState text;
    BSE::CMatrix ctm;
  };

  bool ProcessOperator();  // or one operand; false at the end
  void Dispatch(int code);
  bool CanEnterForm(const PDPage& form) const;
  void LeaveForm();
  void SaveState() { m_savedStates.Append({m_text, m_ctm}); }
  void RestoreState();
  BSE::CMatrix TakeMatrix();
  void MoveLine(double x, double y);
  void ShowArray(const PDStreamToken& array);
  const PDFontData* GetFont();
  void MoveAlongLine(BSE::CPoint& point, double distance) const;

  PDFInput* m_document = nullptr;  // null over a buffer
  PDFontDict m_fonts;
  PDArr<std::unique_ptr<PDText_PageInput>> m_inputs;  // the page's, then those of the forms that are being drawn
  PDScan m_scan;
  PDArr<SavedState> m_savedStates;
  bool m_hasEnded = false, m_hasLeftOut = false;
  std::optional<BSE::CWorkLimit::SAccount> m_workLeft;  // one limit for the whole scan, however many words it yields

  BSE::CPoint m_position, m_advance;  // in user space: where the word starts, and from there to its end
  std::optional<PDText> m_word;       // in progress
  PDString m_baseFontName;
  PDWordQueue m_finishedWords;

protected:
  PDOperandStack m_operands{m_scan};
};
