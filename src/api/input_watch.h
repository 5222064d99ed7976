// The error context of a document's source, which remembers that a read has failed.
//
// To the parser a part that can't be read looks like damage, and it makes do without. But a page that lacks something
// because a disk or the caller's stream failed must not pass for the page.
#pragma once

#include "api/stream_adapter.h"
#include "bse/error_codes.h"
#include "bse/error_context.h"

#include <cerrno>
#include <memory>

namespace API {

class CInputWatch : public BSE::CBasicErrorContext {
public:
  using CBasicErrorContext::CBasicErrorContext;

  void OnReport(BSE::IError* error) override {
    if (!m_failure && (IsReadFailure(error->GetCode()) || IsSeekFailure(*error))) m_failure.reset(error->Clone());
  }

  // False, with the failure as the last error again, once a read has failed.
  bool Check() {
    if (m_failure) BSE::ReportError(GetParentContext(), m_failure->Clone());
    return !m_failure;
  }

  void Reset() { m_failure.reset(); }

private:
  // Seeks fail for wrong offsets in a document too, but not within the stream.
  static bool IsSeekFailure(const BSE::IError& error) {
    const auto* described = dynamic_cast<const BSE::CContextError*>(&error);
    return described && described->GetProperties().Find(BSE::CCAPIStreamAdapter::WithinStream);
  }
  static bool IsReadFailure(unsigned code) {
    return code == BSE::Code::CannotRead || (BSE::IsErrnoCode(code) && code != EINVAL && code != ESPIPE);
  }

  std::unique_ptr<BSE::IError> m_failure;
};

}  // namespace API
