#!/bin/sh
# programs.sh exports|install|java|loading|shortage BUILD-FOLDER, from the top of the project.
set -eu
build=$2
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT

case $1 in
exports)  # exactly what the header and the Java classes declare
  {
    sed -n 's/^VORLUX_API .*\(Vorlux[A-Za-z0-9]*\)(.*/\1/p' include/vorlux.h
    for class in Vorlux Ocg; do
      sed -n "s/^ *public .*native .* \([A-Za-z0-9]*\)(.*/Java_com_quillmark_vorluxapi_${class}_\1/p" \
        "examples/java/com/quillmark/vorluxapi/$class.java"
    done
  } | sort >"$work/declared"
  nm -D --defined-only --format=just-symbols "$build/libvorlux.so" | sort | diff "$work/declared" -
  ;;
install)
  cmake --install "$build" --prefix "$work" >/dev/null
  export PKG_CONFIG_PATH="$(dirname "$(find "$work" -name vorlux.pc)")"
  # shellcheck disable=SC2046
  cc -std=c89 -pedantic -Wall -Werror examples/convert.c $(pkg-config --cflags --libs vorlux) -o "$work/convert"
  export LD_LIBRARY_PATH="$(pkg-config --variable=libdir vorlux)"
  "$work/convert" examples/sample.pdf "$work/sample.tif"
  tiffinfo "$work/sample.tif" | grep 'Image Width: 875 Image Length: 619'
  "$work/convert" "$work/none.pdf" "$work/none.tif" 2>&1 | grep 'No such file'
  ;;
java)
  javac -d "$work" examples/java/Convert.java examples/java/com/quillmark/vorluxapi/*.java tests/java/*.java \
    tests/java/com/quill_mark/*.java
  run() { java -Xcheck:jni -Djava.library.path="$build" -cp "$work" "$@" 2>&1; }
  run Convert examples/sample.pdf "$work/sample.png"
  test -s "$work/sample.png"
  said=$(run InterfaceTest examples/sample.pdf) || true
  echo "$said"
  test "$said" = ok  # and no warning of the JNI checks
  said=$(run ValuesTest "$build/libjava_values.so") || true
  echo "$said"
  test -z "$said"
  ;;
loading)  # nothing of ours runs at load time, other libraries come only when needed, and unloading does no harm
  if nm "$build/libvorlux.so" | grep _GLOBAL__sub_I | grep -v '\.cc$'; then exit 1; fi  # .cc: the C++ library's own
  cc -Iinclude -pthread tests/loading/plug_in.c -o "$work/plug_in"
  "$work/plug_in" "$build/libvorlux.so" examples/sample.pdf tests/encrypted/r6.pdf "$work/out.png"
  ;;
shortage)  # all is well after a moment without memory
  cc -Iinclude -pthread tests/loading/shortage.c "$build/libvorlux.so" -o "$work/shortage"
  export LD_LIBRARY_PATH="$build" HOME="$work"
  for document in examples/sample.pdf tests/annotated/no_appearances.pdf tests/encrypted/r6.pdf; do
    "$work/shortage" $document owner
  done
  ;;
esac
