#!/bin/bash
# roads.sh BUILD-FOLDER, from the top of the project: the project's own files go down every road of `exercise`, and
# independent tools judge what comes out.
set -Eeuo pipefail
shopt -s inherit_errexit
build=$1
work=$(mktemp -d)
copy=$work/copy.pdf
trap 'rm -rf "$work"' EXIT
trap 'echo "roads.sh: failed in line $LINENO, called from ${BASH_LINENO[*]}" >&2' ERR

exercise() {
  echo "$*" | tee -a "$work/taken" >&2
  "$build/exercise" "$@"
}

# agree VIEW FILE FILE: the command prints something for the first file, and the same for the second.
agree() {
  $1 "$2" >"$work/first"
  $1 "$3" >"$work/second"
  grep -q '[[:alnum:]]' "$work/first"
  diff "$work/first" "$work/second"
}

text() { pdftotext -q -upw "${PDF_PASSWORD-}" "$1" -; }
pictures() { pdftoppm -q -upw "${PDF_PASSWORD-}" -r 50 "$1" | cksum; }
json() { qpdf --password="${PDF_PASSWORD-}" --json --json-key="$1" "$2"; }
links() { pdfinfo -upw "${PDF_PASSWORD-}" -url "$1"; }
fields() { json acroform "$1" | grep -E '"(fullname|value|pageposfrom1)"'; }
encryption() { qpdf --password="${PDF_PASSWORD-}" --show-encryption "$1" | grep -E '^[RP] =|method'; }
catalog() {
  json outlines "$1" | grep -E '"(title|destpageposfrom1)"'
  json pagelabels "$1" | grep -E '"(index|/S|/P)"'
  pdfinfo -upw "${PDF_PASSWORD-}" -dests "$1"
  qpdf --password="${PDF_PASSWORD-}" --show-attachment=note.txt "$1"
}

# sound FILE: without so much as a warning.
sound() { qpdf --password="${PDF_PASSWORD-}" --check "$1" >"$work/check"; }

# same ROAD FILE [OPTION]: the copy is a sound new file with the pictures and the text of its source.
same() {
  rm -f "$copy"
  exercise "$1" "$2" "$copy" "${@:3}"
  if cmp -s "$2" "$copy"; then false; fi
  sound "$copy"
  agree text "$2" "$copy"
  agree pictures "$2" "$copy"
}

# alike FILE FILE DIFFERENCE: the pictures have one size, and differ by less than that on average, of 1.
alike() {
  agree "identify -format %wx%h" "$1" "$2"
  test "$(convert "$1" "$2" -colorspace sRGB -alpha remove -compose Difference -composite -format "%[fx:mean<$3]" info:)" = 1
}

# ---- Pages: the sample, and one with every operator of content streams and a resource of each kind.
for file in examples/sample.pdf tests/all_operators.pdf; do
  for road in update copy schema-copy content-copy; do same $road $file; done
  for way in "" resources; do same driver $file $way; done
  for way in "" expand; do same editor $file $way; done
  for way in "" tree extract; do same old-pages $file $way; done
done

# ---- A document with bookmarks, links, labels, fields and an attachment: plain, and packed and encrypted.
document=tests/three_pages.pdf
qpdf --object-streams=generate --encrypt user owner 256 --print=none -- $document "$work/locked.pdf"
for file in $document "$work/locked.pdf"; do
  test "$file" = $document || export PDF_PASSWORD=user
  for road in update copy schema-copy content-copy editor annotations forms; do
    same $road "$file"
    for view in catalog links fields; do agree $view "$file" "$copy"; done
    test "$file" = $document || agree encryption "$file" "$copy"
  done
  json qpdf "$copy" | grep -c '"/TM": "u:person.name"' >/dev/null
  same old-pages "$file"
  for view in links fields; do agree $view "$file" "$copy"; done
done
unset PDF_PASSWORD

for road in copy schema-copy; do
  exercise $road $document "$copy" 2-3
  sound "$copy"
  test "$(text "$copy" | tr -d '\f' | xargs)" = "Second page Ada Third page"
done

# ---- Linearization. qpdf expects a form's objects elsewhere than our hints put them, so the form goes first.
qpdf --flatten-annotations=all $document "$work/flat.pdf"
for way in "" update alone; do
  for file in examples/sample.pdf "$work/flat.pdf"; do
    same linearize "$file" $way
    grep -q "File is linearized" "$work/check"
  done
  agree catalog "$work/flat.pdf" "$copy"
done

# ---- Metadata: the packet follows the new title.
exercise update tests/metadata/old_title.pdf "$copy"
sound "$copy"
test "$(pdfinfo "$copy" | sed -n 's/^Title: *//p')" = Updated
test "$(exercise xmp "$copy" "$work/packet.xmp")" = invalid
test "$(xmllint --xpath 'string(//*[name()="dc:title"]//*[@xml:lang="x-default"])' "$work/packet.xmp")" = Updated

# ---- Annotations: the appearances that are stored look like those that are made for the moment.
bare=tests/annotated/no_appearances.pdf
exercise annotations $bare "$work/drawn.pdf" generate
json qpdf "$work/drawn.pdf" | grep -c '"/AP"' >/dev/null
exercise regions $bare "$work/bare.png" whole
exercise regions "$work/drawn.pdf" "$work/drawn.png" whole
alike "$work/bare.png" "$work/drawn.png" 0.0005
same annotations "$work/drawn.pdf"

# ---- Images: into a document, and out of it by us and by poppler.
rose=$work/rose
convert rose: "$rose.png"
heif-enc -q 95 -o "$rose.heic" "$rose.png" >/dev/null
convert "$rose.png" -orient RightTop "$rose.tif"
convert "$rose.png" -monochrome "$rose.cal"
for format in jpg gif bmp ppm jp2; do convert "$rose.png" "$rose.$format"; done
if exercise images "$rose.heic" "$copy" 2>"$work/check"; then false; fi
grep -q 8030FFFF "$work/check"
QMRK_LIBHEIF_PATH=$(pkg-config --variable=libdir libheif)/libheif.so.1
export QMRK_LIBHEIF_PATH

# imported FILE OPTION EXPECTED DIFFERENCE
imported() {
  rm -f "$work"/image-* "$work"/poppler-*
  exercise images "$1" "$copy" "$2"
  sound "$copy"
  exercise export-images "$copy" "$work/image"
  pdfimages -png "$copy" "$work/poppler"
  for image in "$work"/image-*.png "$work"/poppler-*.png; do alike "$image" "$3" "$4"; done
}
for format in png heic tif cal jpg gif bmp ppm jp2; do imported "$rose.$format" "" "$rose.$format" 0.02; done
for way in rgb compress; do imported "$rose.png" $way "$rose.png" 0.02; done
imported "$rose.gif" base "$rose.gif" 0.001
convert "$rose.png" -negate "$work/negative.png"
imported "$rose.png" invert "$work/negative.png" 0.001
convert "$rose.png" -grayscale Rec601Luma "$work/gray.png"
imported "$rose.png" gray "$work/gray.png" 0.04
convert "$work/gray.png" "PNG24:$work/gray-as-rgb.png"
imported "$work/gray-as-rgb.png" simplify "$work/gray.png" 0.001
pdfimages -list "$copy" | grep -c ' gray ' >/dev/null
convert "$rose.png" -scale 50% "$work/half.png"
imported "$rose.png" half "$work/half.png" 0.03

# ---- Regions add up to the page.
exercise regions examples/sample.pdf "$work/whole.png" whole
pdftoppm -r 72 -png -singlefile examples/sample.pdf "$work/theirs"
alike "$work/whole.png" "$work/theirs.png" 0.03
for way in "" slices; do
  exercise regions examples/sample.pdf "$work/regions.png" $way
  alike "$work/whole.png" "$work/regions.png" 0.0005
done

# ---- Fonts: a page in three whole fonts of different kinds, which `fonts` must make much smaller.
tests/page_with_fonts.py "$work/fonts.pdf"
for road in driver editor old-pages; do same $road "$work/fonts.pdf"; done
same fonts "$work/fonts.pdf" unicode
test "$(wc -c <"$copy")" -lt $(($(wc -c <"$work/fonts.pdf") / 4))
exercise font-files "$work/fonts.pdf" "$work/fonts"
ls "$work"/fonts/*.{ttf,otf,pfb} >/dev/null
tests/font_files.py "$work/fonts"

# ---- Words.
exercise old-words "$work/fonts.pdf" "$work/words"
test "$(tail -n 1 "$work/words" | cut -d ' ' -f 5)" = ACE
exercise old-words examples/sample.pdf "$work/words"
test -s "$work/words"
test "$(cut -d ' ' -f 5 "$work/words" | xargs)" = "$(pdftotext -raw examples/sample.pdf - | tr -d '\f' | xargs)"

# ---- No road is left out.
"$build/exercise" 2>"$work/usage" || true
diff <(sed -n 's/^roads: //p' "$work/usage" | xargs -n 1 | sort) <(cut -d ' ' -f 1 "$work/taken" | sort -u)
