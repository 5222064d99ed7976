/*
 * Lets native code read and write through a Java object, and keeps native handles in Java fields.
 * CreateJavaStream looks up the five methods, holds the object by a global reference and fills a
 * table whose functions get the SJavaStream back as their context. Each callback asks the stored
 * VM for an environment, calls its Java method and turns an exception into a return value. Bytes
 * cross through one array that the stream's calls share without a lock, so transfers on one stream
 * must not overlap.
 */
#include "api/java_support.h"

#include "api/java_environment.h"
#include "api/object.h"
#include "bse/text/cstring.h"

#include <algorithm>
#include <memory>

namespace API {
namespace {

// Differs from 0, which Read answers at the end of the data.
constexpr size_t Failure = size_t(-1);
constexpr jsize LargestTransfer = 1 << 20;

jfieldID FindHandleField(JNIEnv* env, jobject object) {
  if (!object) return nullptr;
  jclass type = env->GetObjectClass(object);
  jfieldID field = env->GetFieldID(type, "_handle", "J");  // inherited ones too
  // Deleting a local reference is allowed while an exception is pending, so the error of a failed
  // lookup can wait for the next line.
  env->DeleteLocalRef(type);
  return ClearException(env) ? nullptr : field;
}

// A Java stream with its methods, and one array through which all bytes go.
struct SJavaStream {
  JavaVM* vm;
  jobject object;
  jmethodID getLength, seek, tell, read, write;
  jbyteArray transfer = nullptr;
  jsize transferSize = 0;

  // Makes the array as large as a transfer needs, within the limit. False without memory.
  bool Prepare(JNIEnv* env, size_t count) {
    // The array only grows: after a transfer of 5000 bytes one of 100 reuses it, and a count of
    // 3000000 asks for 1048576.
    jsize wanted = static_cast<jsize>(std::min<size_t>(count, LargestTransfer));
    if (wanted <= transferSize) return true;
    if (transfer) env->DeleteGlobalRef(transfer);
    // Both members are reset before the allocation, so a failure leaves an empty stream array that
    // the next call can try again, not a deleted reference.
    transfer = nullptr;
    transferSize = 0;
    jbyteArray array = env->NewByteArray(wanted);
    if (ClearException(env) || !array) return false;
    // The array outlives this call and may be used in another thread, which a local reference
    // doesn't allow.
    transfer = static_cast<jbyteArray>(env->NewGlobalRef(array));
    env->DeleteLocalRef(array);
    if (transfer) transferSize = wanted;
    return transfer;
  }
};

int64_t GetLength(void* context) {
  auto stream = static_cast<SJavaStream*>(context);
  CJavaEnvironment env(stream->vm);
  if (!env) return 0;
  jlong length = env->CallLongMethod(stream->object, stream->getLength);
  return ClearException(env.Get()) ? -1 : length;
}

int Seek(void* context, int64_t position) {
  auto stream = static_cast<SJavaStream*>(context);
  CJavaEnvironment env(stream->vm);
  if (!env) return 0;
  jboolean isDone = env->CallBooleanMethod(stream->object, stream->seek, static_cast<jlong>(position));
  // The exception is tested first, because the result of a Java call means nothing while one is
  // pending.
  return !ClearException(env.Get()) && isDone;
}

int64_t Tell(void* context) {
  auto stream = static_cast<SJavaStream*>(context);
  CJavaEnvironment env(stream->vm);
  if (!env) return -1;
  jlong position = env->CallLongMethod(stream->object, stream->tell);
  return ClearException(env.Get()) ? -1 : position;
}

size_t Read(void* context, void* buffer, size_t count) {
  auto stream = static_cast<SJavaStream*>(context);
  CJavaEnvironment env(stream->vm);
  if (!env || !stream->Prepare(env.Get(), count)) return Failure;
  // One call makes one Java read, so a large count is answered in part and the caller has to ask
  // again for the rest.
  jint wanted = static_cast<jint>(std::min<size_t>(count, stream->transferSize));
  jint read = env->CallIntMethod(stream->object, stream->read, stream->transfer, 0, wanted);
  // A count above `wanted` would make the copy below run past the caller's buffer. The -1 of a
  // Java stream at its end passes here and becomes 0.
  if (ClearException(env.Get()) || read < -1 || read > wanted) return Failure;
  if (read <= 0) return 0;
  env->GetByteArrayRegion(stream->transfer, 0, read, static_cast<jbyte*>(buffer));
  return ClearException(env.Get()) ? Failure : read;
}

size_t Write(void* context, const void* buffer, size_t count) {
  auto stream = static_cast<SJavaStream*>(context);
  CJavaEnvironment env(stream->vm);
  if (!env || !stream->Prepare(env.Get(), count)) return Failure;
  // Sends the data in pieces of the array's size: 2621440 bytes go as 1048576, 1048576 and 524288.
  // A count of 0 calls no Java method and answers 0.
  for (size_t done = 0; done < count;) {
    jint part = static_cast<jint>(std::min<size_t>(count - done, stream->transferSize));
    env->SetByteArrayRegion(stream->transfer, 0, part, static_cast<const jbyte*>(buffer) + done);
    if (ClearException(env.Get())) return Failure;
    env->CallVoidMethod(stream->object, stream->write, stream->transfer, 0, part);
    if (ClearException(env.Get())) return Failure;
    done += part;
  }
  return count;
}

void Release(void* context) {
  // Takes ownership at once, so the struct is freed on the early return too.
  std::unique_ptr<SJavaStream> stream(static_cast<SJavaStream*>(context));
  CJavaEnvironment env(stream->vm);
  if (!env) return;
  if (stream->transfer) env->DeleteGlobalRef(stream->transfer);
  env->DeleteGlobalRef(stream->object);
}

}  // namespace

// Most JNI calls are forbidden while an exception is pending, so the callbacks run this after each
// call into Java before they go on.
bool ClearException(JNIEnv* env) {
  if (!env->ExceptionCheck()) return false;
  env->ExceptionClear();
  return true;
}

jlong GetJavaHandle(JNIEnv* env, jobject object) {
  jfieldID field = FindHandleField(env, object);
  return field ? env->GetLongField(object, field) : 0;
}

bool SetJavaHandle(JNIEnv* env, jobject object, jlong handle) {
  jfieldID field = FindHandleField(env, object);
  if (field) env->SetLongField(object, field, handle);
  return field;
}

CJavaText::CJavaText(JNIEnv* env, jstring text) {
  if (!text) return;
  jsize length = env->GetStringLength(text);
  // The extra unit stays zero and ends the text, as GetStringRegion writes no terminator. An empty
  // string thus gives one unit and remains distinct from null, which leaves the vector empty.
  m_units.resize(length + size_t(1));
  env->GetStringRegion(text, 0, length, m_units.data());
}

jstring NewJavaString(JNIEnv* env, const VorluxChar* text) {
  return text ? env->NewString(text, static_cast<jsize>(BSE::StrLen(ToText(text)))) : nullptr;
}

bool CreateJavaStream(JNIEnv* env, jobject stream, VorluxStreamCallbacks& callbacks) {
  if (!stream) return false;
  auto context = std::make_unique<SJavaStream>();
  if (env->GetJavaVM(&context->vm) != JNI_OK) return false;
  jclass type = env->GetObjectClass(stream);
  struct {
    jmethodID& method;
    const char *name, *signature;
  } methods[] = {{context->getLength, "getLength", "()J"},
                 {context->seek, "seek", "(J)Z"},
                 {context->tell, "tell", "()J"},
                 {context->read, "read", "([BII)I"},
                 {context->write, "write", "([BII)V"}};
  bool isComplete = true;
  // A missing method doesn't end the loop. Its exception is cleared each time, so the next lookup
  // is allowed again.
  for (auto& m : methods) {
    m.method = env->GetMethodID(type, m.name, m.signature);
    if (ClearException(env) || !m.method) isComplete = false;
  }
  env->DeleteLocalRef(type);
  // The global reference is made only when every method was found, so the failures before it have
  // nothing but the struct to free. It also keeps the object's class loaded, on which the method
  // IDs depend.
  context->object = isComplete ? env->NewGlobalRef(stream) : nullptr;
  if (!context->object) return false;
  // From here the table owns the context, and its release function has to be called once.
  callbacks = {GetLength, Seek, Tell, Read, Write, Release, context.release()};
  return true;
}

}  // namespace API
