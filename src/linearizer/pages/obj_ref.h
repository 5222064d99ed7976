// Keeps an object of a file alive while it is looked at: the one that a PDFInput has loaded, with all changes made to
// it, or else one that is read for this holder alone.
#pragma once

#include "linearizer/core/file.h"

class PDObjRef {
public:
  PDObjRef(PDFile* file, int64_t number) : m_file(file) { Reset(number); }
  // The object that a reference leads to. Any other value stands for itself, and is borrowed.
  PDObjRef(PDFile* file, const PDValue& value);

  void Reset(int64_t number);

  PDObj* GetObject() const { return m_object.get(); }  // null when it cannot be read
  // Of no kind when there is none.
  const PDValue& operator*() const { return m_object ? m_object->Value() : PDValue::OrNone(m_direct); }
  const PDValue* operator->() const { return &**this; }

private:
  PDFile* m_file;
  std::shared_ptr<PDObj> m_object;
  const PDValue* m_direct = nullptr;
};

// The decoded text of a string or a name, which may be given by reference; empty for other values. See
// PDValue::DecodeString.
PDString ReadDecodedText(PDFile* file, const PDValue& value, bool keepWide = false);
