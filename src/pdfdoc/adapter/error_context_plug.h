// The error context of a document adapter: whoever works with the document plugs their own context in behind it.
#pragma once

#include "bse/error_context.h"
#include "bse/object.h"

namespace PDFDOC {

class CErrorContextPlug : public BSE::CBasicErrorContext, public BSE::CObject {
public:
  using CBasicErrorContext::CBasicErrorContext;

  // While it lives, reports go to the given context, which may be null.
  class CConnection {
  public:
    CConnection(CErrorContextPlug& plug, BSE::IErrorContext* context)
        : m_plug(plug), m_previous(plug.GetParentContext()) {
      if (context != &plug) plug.SetParentContext(context);
    }
    ~CConnection() { m_plug.SetParentContext(m_previous); }
    CConnection(const CConnection&) = delete;
    CConnection& operator=(const CConnection&) = delete;

  private:
    CErrorContextPlug& m_plug;
    BSE::IErrorContext* m_previous;
  };
};

}  // namespace PDFDOC
