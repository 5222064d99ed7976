/* plug_in LIBRARY PLAIN.pdf ENCRYPTED.pdf IMAGE
 *
 * Loads and unloads the library again and again, as a host of plug-ins does, also from threads that end afterwards. */
#include <dlfcn.h>
#include <pthread.h>
#include <stdio.h>
#include <stdlib.h>

#include "vorlux.h"

/* Takes the type of the function from the header, so arguments are checked although the program
   looks the function up at run time. */
#define CALL(library, name) ((__typeof__(name)*)dlsym(library, #name))

static const char *libraryPath, *imagePath;
static int options;

static void Expect(int holds, const char* what) {
  if (holds) return;
  fprintf(stderr, "Expected: %s\n", what);
  exit(1);
}

/* RTLD_NOLOAD loads nothing and gives a handle only for a library that is already there. */
static int IsLoaded(const char* name) { return dlopen(name, RTLD_LAZY | RTLD_NOLOAD) != NULL; }

/* Returns the input when it was converted. */
static void* LoadConvertUnload(void* input) {
  void* library = dlopen(libraryPath, RTLD_NOW);
  Expect(library != NULL, "the library loads");
  CALL(library, VorluxInitialize)();
  VorluxHandle converter = CALL(library, VorluxCreateObject)();
  if (options) CALL(library, VorluxSetOptions2)(converter, options);
  int isDone = CALL(library, VorluxConvertFileA)(converter, input, imagePath, "owner");
  CALL(library, VorluxDestroyObject)(converter);
  CALL(library, VorluxUnInitialize)();
  Expect(dlclose(library) == 0, "the library unloads");
  return isDone ? input : NULL;
}

/* The thread ends after the library was unloaded, so anything the library left to run at its end
   would jump into missing code. */
static void* InThread(const char* input) {
  pthread_t thread;
  void* result;
  pthread_create(&thread, NULL, LoadConvertUnload, (void*)input);
  pthread_join(thread, &result);
  return result;
}

int main(int argc, char** argv) {
  Expect(argc == 5, "four arguments");
  libraryPath = argv[1];
  imagePath = argv[4];
  Expect(InThread(argv[2]) != NULL, "a plain document converts");
  /* Must precede the encrypted document, which may bring in libcrypto for good. */
  Expect(!IsLoaded("libcrypto.so.3") && !IsLoaded("libxml2.so.2"), "it does so without libcrypto and libxml2");
  Expect(!IsLoaded("libopenjp2.so.7") && !IsLoaded("libstdc++.so.6"), "and without OpenJPEG and the C++ library");
  for (int round = 0; round < 3; ++round) {
    /* Failure and success alternate, so that a failed conversion must leave the next load intact. */
    Expect(InThread("/no/such.pdf") == NULL, "a missing document fails");
    Expect(InThread(argv[3]) != NULL, "an encrypted document converts");
  }
  Expect(LoadConvertUnload(argv[2]) != NULL, "the main thread converts");
  /* Applies to the loads from here on. The polygon library is looked for after the unloading, so
     it must have stayed. */
  options = VORLUX_OPTION_FIT_POLYGONS;
  Expect(LoadConvertUnload(argv[2]) && IsLoaded("libpolyclipping.so.22"), "polygons bring their library");
  return 0;
}
