// The way into the Java VM from a thread that it may not know.
#pragma once

#include <jni.h>

#include "bse/system/trace.h"

namespace API {

// The JNI environment of the current thread, which is attached to the VM for as long as that takes.
class CJavaEnvironment {
public:
  explicit CJavaEnvironment(JavaVM* vm) : m_vm(vm) {
    jint result = vm->GetEnv(reinterpret_cast<void**>(&m_env), JNI_VERSION_1_4);
    if (result == JNI_EDETACHED) {
      m_isAttached = vm->AttachCurrentThread(reinterpret_cast<void**>(&m_env), nullptr) == JNI_OK;
      if (!m_isAttached) {
        m_env = nullptr;
        BSE::Trace("E", "JNI", "Failed to attach current thread to Java VM.");
      }
    } else if (result != JNI_OK) {
      m_env = nullptr;
      BSE::Trace("E", "JNI", "The specified JNI version is not supported.");
    }
  }
  ~CJavaEnvironment() {
    if (m_isAttached) m_vm->DetachCurrentThread();
  }
  CJavaEnvironment(const CJavaEnvironment&) = delete;
  CJavaEnvironment& operator=(const CJavaEnvironment&) = delete;

  explicit operator bool() const { return m_env; }
  JNIEnv* operator->() const { return m_env; }
  JNIEnv* Get() const { return m_env; }

private:
  JavaVM* m_vm;
  JNIEnv* m_env = nullptr;
  bool m_isAttached = false;
};

}  // namespace API
