// Turns the operators of a page or form into elements, one for each thing that is painted.
#pragma once

#include <deque>
#include <vector>

#include "doc/content_stream.h"
#include "edit/elements/element.h"
#include "edit/elements/text_helper_cache.h"
#include "pdfdoc/adapter/path.h"

namespace PDF::Edit {

using CPath = PDFDOC::CPath;  // in memory, and of no document

class CContentExtractor final : public virtual BSE::CObject, public DOC::IExtractor<CElementPtr> {
public:
  // With expandForms the content of plain forms comes in their place. A form stays a group element where that would
  // lose something: when it has patterns or soft masks, which lie in its own space, or can't be read to its end, or
  // contains itself, or forms have grown out of proportion. Cache, context and base state may be null.
  CContentExtractor(DOC::IContentStream* source, bool expandForms, CTextHelperCache* cache, BSE::IErrorContext* context,
                    CElementState* baseState = nullptr);

  void Reset() override;  // call it first
  CElementPtr GetNext() override;
  bool HasStoppedEarly() const override { return m_operators && m_operators->HasStoppedEarly(); }

private:
  // The source, or a form that is being expanded.
  struct SFrame {
    CStatePtr base, current;
    std::vector<CStatePtr> saved = {};
    BSE::CObjectPtr<DOC::ITransparencyGroup> form = {};
    std::deque<DOC::COperator> operators = {};  // what is left of the form's
  };

  DOC::COperator NextOperator();
  CElementPtr Interpret(DOC::COperator op);
  void Restore();
  CElementPtr TakePath(DOC::COperator op);
  CElementPtr TakeText(DOC::COperator op);
  bool Expand(const DOC::CFormOperation& form);
  bool ReadPlainForm(DOC::ITransparencyGroup& form, std::deque<DOC::COperator>& operators);
  CStatePtr& Current() { return m_frames.back().current; }

  BSE::CObjectPtr<DOC::IContentStream> m_source;
  BSE::CObjectPtr<CTextHelperCache> m_cache;
  BSE::IErrorContext* m_context;
  CStatePtr m_baseState;
  bool m_expandsForms;
  BSE::CObjectPtr<DOC::IExtractor<DOC::COperator>> m_operators;
  std::deque<SFrame> m_frames;
  int m_expanded = 0;  // operators that have been read from forms
};

}  // namespace PDF::Edit
