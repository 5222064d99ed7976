#include "bse/file/file_name_sequence.h"

#include <climits>
#include <cstdio>
#include <string_view>

namespace BSE {
namespace {

bool PrintsOneNumber(std::string_view format) {
  int conversions = 0;
  for (size_t at = format.find('%'); at != format.npos; at = format.find('%', at + 1)) {
    if (format.substr(++at).starts_with('%')) continue;
    at = format.find_first_not_of("0123456789.", at);
    if (at == format.npos || std::string_view("duxX").find(format[at]) == format.npos) return false;
    ++conversions;
  }
  return conversions == 1;
}

}  // namespace

CFileNameSequence::CFileNameSequence(const CFile& model, const char* format, bool keepExtension, unsigned start)
    : m_stem(model), m_file(model.GetErrorContext()), m_format(format ? format : ""), m_counter(start) {
  if (keepExtension && model.GetExtension()) {
    m_extension = std::string(".") + model.GetExtension();
    m_stem.RemoveExtension();
  }
  Next();
}

void CFileNameSequence::Next() {
  if (!m_stem.HasPath() || !PrintsOneNumber(m_format)) return;
  char suffix[NAME_MAX + 1] = {};
  snprintf(suffix, sizeof suffix, m_format.c_str(), m_counter++);
  m_file.SetPath((m_stem.GetPath() + (suffix + m_extension)).c_str());
}

}  // namespace BSE
