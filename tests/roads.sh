#!/bin/sh
# roads.sh BUILD-FOLDER, from the top of the project: the project's own files go down every road of `exercise`, and
# independent tools judge what comes out.
set -eu
build=$1
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT

# same ROAD FILE [OPTION]: the copy is sound, and has the pages, pictures and text of its source.
same() {
  echo "$*"
  "$build/exercise" "$1" "$2" "$work/copy.pdf" ${3+"$3"}
  qpdf --check "$work/copy.pdf" >"$work/check" || { cat "$work/check"; exit 1; }
  test "$(pdftotext "$2" - | cksum)" = "$(pdftotext "$work/copy.pdf" - | cksum)"
  test "$(pdftoppm -r 50 "$2" | cksum)" = "$(pdftoppm -r 50 "$work/copy.pdf" | cksum)"
}

same update examples/sample.pdf

same update tests/metadata/old_title.pdf
test "$("$build/exercise" xmp "$work/copy.pdf" "$work/packet.xmp")" = invalid
test "$(xmllint --xpath 'string(//*[name()="dc:title"]//*[@xml:lang="x-default"])' "$work/packet.xmp")" = Updated
for way in "" update alone; do
  same linearize examples/sample.pdf $way
  grep -q "File is linearized" "$work/check"
done
same driver examples/sample.pdf
same driver examples/sample.pdf resources
same content-copy examples/sample.pdf
same copy examples/sample.pdf
same schema-copy examples/sample.pdf
same annotations tests/annotated/no_appearances.pdf
"$build/exercise" annotations tests/annotated/no_appearances.pdf "$work/drawn.pdf" generate
same annotations "$work/drawn.pdf"
same forms examples/sample.pdf
