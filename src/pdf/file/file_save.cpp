// Writing. Files are only read so far: what was changed cannot be written, and says so.
#include "pdf/file/file.h"

namespace PDF {

bool CFile::WriteObject(CIndirectObject* object, bool withReferences) { return false; }

// Fails only where the caller wanted to append changes.
bool CFile::WriteChanges() { return !m_source; }

}  // namespace PDF
