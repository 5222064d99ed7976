// Content in a stream of its own that is painted by other content: a form, a tiling pattern, a glyph procedure.
#pragma once

#include <optional>

#include "pdfdoc/adapter/content_stream.h"
#include "pdfdoc/adapter/context.h"
#include "pdfdoc/adapter/object_adapter.h"
#include "pdfdoc/interpreter/inherited_names.h"

namespace PDFDOC {

class CDependentContent : public CObjectAdapter, public CContentBase, public IContextDependentResource {
public:
  ~CDependentContent() override;

  // The stream is written when its content is set.
  void Finalize() override {}
  // Keeps a new stream from being written, with whatever refers to it, until then.
  void AwaitContent();

  PDF::CResources* GetResources(bool create) override;
  BSE::CObjectPtr<BSE::IStream> GetContentStream() override { return m_object->OnGetDecodedStream(); }
  bool SetContent(BSE::IStream* content) override;
  void SetContextDependency(uint32_t groups) override;
  const CGraphicsState* GetStartState() const override { return &m_state; }
  PDF::CObjectPtr GetContentObject() const override { return m_object; }
  void BeginContent(PDF::CContentGeneratorEx& writer) override;

  uint32_t GetContextDependency() override;
  bool IsDetermined() const { return m_isDetermined; }
  // Whether the names in content without resources mean the same when content with these paints it.
  bool FitsResources(const PDF::CResources& outer);
  CGraphicsState* GetGraphicsState() override { return &m_state; }
  bool GetStoredKnockout() override { return m_knockout; }

  // Public for the sake of CContentStream. `kind` names it in traces. The groups of `reset` are not inherited. `outer`
  // has the resources that the content lacks.
  CDependentContent(const char* kind, const PDF::CObjectPtr& object, CDocument* document, const CGraphicsState& state,
                    uint32_t reset, bool knockout = false, const PDF::CResources& outer = {});

protected:
  const PDF::CResources& GetOuterResources() const { return m_outer; }

private:
  const char* m_kind;
  CKeptState m_state;
  PDF::CResources m_outer, m_resources;
  std::optional<CInheritedNames> m_names;  // once another content paints this one
  uint32_t m_dependency;
  bool m_isDetermined = false;
  bool m_knockout;
  bool m_awaitsContent = false;
};

}  // namespace PDFDOC
