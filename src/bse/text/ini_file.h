// Configuration files of sections in brackets, lines "key = value" and comments behind ";". Case doesn't count in the
// names of sections and keys.
#pragma once

#include "bse/object.h"
#include "bse/text/string.h"

#include <cstdint>
#include <vector>

namespace BSE {

template <class T>
class IBasicStream;

class CIniFile : public CObject {
public:
  class CSection : public CObject {
  public:
    bool IsValid() const override { return true; }

    const WChar* GetString(const WChar* key) const;       // null when there is no such key
    bool GetBool(const WChar* key, bool standard) const;  // "true" and "false" in any case, else the standard
    int64_t GetInteger(const WChar* key, int64_t standard) const;
    void SetString(const WChar* key, const WChar* value, size_t length = CWString::NotFound);
    void Remove(const WChar* key);

    struct SEntry {
      CWString key;  // as it was written
      CWString value;
    };
    // In the order of the file.
    const std::vector<SEntry>& GetEntries() const { return m_entries; }

  private:
    std::vector<SEntry> m_entries;
  };

  // Reads a file from its start; what isn't understood is left out. Encodings are those of CTextInputStream, 0 detects.
  static CObjectPtr<CIniFile> Load(IBasicStream<unsigned char>* stream, int encoding = 0);

  // Writes UTF-8. False when not everything has arrived.
  bool Save(IBasicStream<unsigned char>* stream) const;

  bool IsValid() const override { return true; }
  CSection* GetSection(const WChar* name) const;  // null when there is none
  CSection* AddSection(const WChar* name);        // replaces one of the same name

private:
  struct SNamedSection {
    CWString key;  // in lower case
    CObjectPtr<CSection> section;
  };
  std::vector<SNamedSection> m_sections;
};

}  // namespace BSE
