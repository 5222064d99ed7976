/* shortage INPUT.pdf PASSWORD
 *
 * Refuses one allocation after the other to the rendering of a page. A page comes out right or fails with a reason, and
 * afterwards all is well, for the same converter and for others. */
#include <errno.h>
#include <pthread.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/wait.h>
#include <unistd.h>

#include "vorlux.h"

enum { kMostTries = 100, kMostPixels = 1 << 22 };

extern void *__libc_malloc(size_t), *__libc_calloc(size_t, size_t), *__libc_realloc(void*, size_t);
static _Thread_local int isCounting;
static long count, refused;
static int Refuse(void) { return isCounting && ++count == refused ? (errno = ENOMEM, 1) : 0; }
void* malloc(size_t size) { return Refuse() ? NULL : __libc_malloc(size); }
void* calloc(size_t number, size_t size) { return Refuse() ? NULL : __libc_calloc(number, size); }
void* realloc(void* block, size_t size) { return Refuse() ? NULL : __libc_realloc(block, size); }

static char **arguments, expected[kMostPixels];
static size_t expectedSize;

static VorluxHandle Open(void) {
  VorluxHandle converter = VorluxCreateObject();
  VorluxSetDPI(converter, 30);
  VorluxOpenA(converter, arguments[1], arguments[2]);
  VorluxCreateImageInMemoryA(converter, ".ppm");
  return converter;
}

static int IsRight(VorluxHandle converter) {
  const VorluxByteArray* image = VorluxGetImage(converter);
  return image && image->size == expectedSize && !memcmp(image->data, expected, expectedSize);
}

static int RendersRight(VorluxHandle converter) {
  VorluxCreateImageInMemoryA(converter, ".ppm");
  return VorluxRenderPage(converter, 1) && IsRight(converter);
}

/* In a process of its own: libraries of the system may not survive the refusal. */
static int IsWellAfterwards(void) {
  VorluxHandle converter = Open();
  isCounting = 1;
  const int isRendered = VorluxRenderPage(converter, 1);
  isCounting = 0;
  const int isSound = isRendered ? IsRight(converter) : VorluxGetErrorCode(converter) != 0;
  return isSound && RendersRight(converter) && RendersRight(Open());
}

static void* Run(void* context) {
  int *failures = context, deaths = 0, tries = 0;
  VorluxHandle converter = Open();
  isCounting = 1;
  VorluxRenderPage(converter, 1);
  isCounting = 0;
  const VorluxByteArray* image = VorluxGetImage(converter);
  if (!image || image->size > kMostPixels) exit(2);
  memcpy(expected, image->data, expectedSize = image->size);
  VorluxDestroyObject(converter);

  const long step = count / kMostTries + 1, end = count;
  for (refused = 1; refused <= end; refused += step, ++tries) {
    int status;
    const pid_t child = fork();
    if (!child) {
      count = 0;
      _exit(!IsWellAfterwards());
    }
    waitpid(child, &status, 0);
    deaths += WIFSIGNALED(status);
    if (WIFEXITED(status) && WEXITSTATUS(status)) fprintf(stderr, "wrong after allocation %ld\n", refused), ++*failures;
  }
  printf("%d tries, %d deaths, %d failures\n", tries, deaths, *failures);
  *failures += deaths > tries / 10;
  return NULL;
}

int main(int argc, char** argv) {
  pthread_t thread;
  int failures = 0;
  if (argc != 3) return 2;
  arguments = argv;
  VorluxDestroyObject(
      VorluxCreateObject()); /* the first thread has the library's own heap, others are served by malloc */
  pthread_create(&thread, NULL, Run, &failures);
  pthread_join(thread, NULL);
  return failures > 0;
}
