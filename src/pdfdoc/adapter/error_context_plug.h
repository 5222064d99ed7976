// The error context of a document adapter: whoever works with the document plugs their own context in behind it.
#pragma once

#include "bse/error_context.h"
#include "bse/object.h"

namespace PDFDOC {

class CErrorContextPlug : public BSE::CBasicErrorContext, public BSE::CObject {
public:
  using CBasicErrorContext::CBasicErrorContext;

  // While it lives, reports go to the given context, which may be null.
  class CConnection : public BSE::CErrorDiversion {
  public:
    CConnection(CErrorContextPlug& plug, BSE::IErrorContext* context)
        : CErrorDiversion(plug, context == &plug ? plug.GetParentContext() : context) {}
  };
};

}  // namespace PDFDOC
