// Files that are held open for reading, by their path. Only those can be removed or renamed through it.
#pragma once

#include "bse/containers/map.h"
#include "bse/file/file_stream.h"

namespace BSE {

class CFileRegistry {
public:
  // Null for a file that is registered already or cannot be opened.
  CObjectPtr<CFileStream> Open(const CFile& file) {
    if (!file.HasPath() || IsRegistered(file)) return nullptr;
    auto stream = MakeObject<CFileStream>(file.GetPath(), CFileStream::ForReading, file.GetErrorContext());
    if (!stream->IsValid()) return nullptr;
    m_streams.SetAt(file.GetPath(), stream);
    return stream;
  }

  bool IsRegistered(const CFile& file) const { return file.HasPath() && m_streams.Lookup(file.GetPath()); }
  bool Remove(const CFile& file) const { return IsRegistered(file) && file.Remove(); }
  bool Rename(const CFile& file, const CFile& target, bool overwrite) const {
    return IsRegistered(file) && file.Rename(target, overwrite);
  }
  bool RenameUnique(const CFile& file, CFile& target, const char* format, bool keepExtension, unsigned start) const {
    return IsRegistered(file) && file.RenameUnique(target, format, keepExtension, start);
  }

private:
  CStringKeyIObjectMap<char, CFileStream> m_streams;
};

}  // namespace BSE
