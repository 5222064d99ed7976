// What the native methods of the Java classes share: handles, texts, and Java streams as callback tables.
#pragma once

#include <jni.h>

#include <vector>

#include "vorlux.h"

namespace API {

// The value of the field "_handle" of a Java object; 0 when it has none.
jlong GetJavaHandle(JNIEnv* env, jobject object);
bool SetJavaHandle(JNIEnv* env, jobject object, jlong handle);

// Clears a pending exception and tells whether there was one.
bool ClearException(JNIEnv* env);

// A Java string as terminated UTF-16 text; null stays null.
class CJavaText {
public:
  CJavaText(JNIEnv* env, jstring text);
  operator const VorluxChar*() const { return m_units.empty() ? nullptr : m_units.data(); }

private:
  std::vector<VorluxChar> m_units;
};

// A new Java string, or null.
jstring NewJavaString(JNIEnv* env, const VorluxChar* text);

// Fills a callback table over a Java object with the methods getLength, seek, tell, read and write. The table's release
// frees everything. False, with nothing to free, when a method is missing.
bool CreateJavaStream(JNIEnv* env, jobject stream, VorluxStreamCallbacks& callbacks);

}  // namespace API
