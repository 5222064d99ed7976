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
"$build/exercise" annotations tests/annotated/no_appearances.pdf "$work/drawn.pdf" generate
same annotations "$work/drawn.pdf"
same forms examples/sample.pdf

# One page with the operators of content streams, and a resource of each kind.
for road in copy schema-copy content-copy driver editor old-pages; do same $road tests/all_operators.pdf; done
same driver tests/all_operators.pdf resources
same editor tests/all_operators.pdf expand

# alike FILE FILE DIFFERENCE: the pictures differ by less than that on average, of 1.
alike() {
  test "$(convert "$1" "$2" -colorspace sRGB -alpha remove -compose Difference -composite -format "%[fx:mean<$3]" info:)" = 1
}

convert rose: "$work/rose.png"
heif-enc -q 95 -o "$work/rose.heic" "$work/rose.png" >/dev/null
convert "$work/rose.png" -orient RightTop "$work/rose.tif"
convert "$work/rose.png" -monochrome "$work/rose.cal"
if "$build/exercise" images "$work/rose.heic" "$work/copy.pdf" 2>"$work/check"; then exit 1; fi
grep -q 8030FFFF "$work/check"
for format in png heic tif cal; do
  echo images $format
  QMRK_LIBHEIF_PATH=$(pkg-config --variable=libdir libheif)/libheif.so.1 \
    "$build/exercise" images "$work/rose.$format" "$work/copy.pdf"
  rm -f "$work"/image-*
  "$build/exercise" export-images "$work/copy.pdf" "$work/image"
  alike "$work"/image-*.png "$work/rose.$format" 0.02
done

"$build/exercise" regions examples/sample.pdf "$work/whole.png" whole
for way in "" slices; do
  "$build/exercise" regions examples/sample.pdf "$work/regions.png" $way
  alike "$work/whole.png" "$work/regions.png" 0.0005
done
for way in "" tree extract; do same old-pages examples/sample.pdf $way; done

# A page in three whole fonts of different kinds, which `fonts` must make much smaller.
tests/page_with_fonts.py "$work/fonts.pdf"
same fonts "$work/fonts.pdf" unicode
test "$(wc -c <"$work/copy.pdf")" -lt $(($(wc -c <"$work/fonts.pdf") / 4))
"$build/exercise" font-files "$work/fonts.pdf" "$work/fonts"
tests/font_files.py "$work/fonts"
same editor examples/sample.pdf
same editor examples/sample.pdf expand
"$build/exercise" old-words examples/sample.pdf "$work/words"
test "$(cut -d ' ' -f 5 "$work/words" | xargs)" = "$(pdftotext -raw examples/sample.pdf - | tr -d '\f' | xargs)"
