#!/usr/bin/python3
"""page_with_fonts.py OUT: a page with text in installed Type 1, OpenType and TrueType fonts, each embedded whole."""
import pathlib
import sys

FONTS = pathlib.Path("/usr/share/fonts")
objects = [b"<</Type/Catalog/Pages 2 0 R>>", b""]


def add(entries, data=None):
    if data is None:
        objects.append(f"<<{entries}>>".encode())
    else:
        objects.append(f"<<{entries}/Length {len(data)}>>stream\n".encode() + data + b"\nendstream")
    return f"{len(objects)} 0 R"


def describe(key, entries, path):
    program = add(entries, (FONTS / path).read_bytes())
    return "/BaseFont/F/FontDescriptor " + add(f"/Type/FontDescriptor/FontName/F/Flags 32/{key} {program}")


simple = "/Type/Font/Encoding/WinAnsiEncoding/FirstChar 0/LastChar 255/Widths[" + "700 " * 256 + "]"
sans, serif = "truetype/liberation/LiberationSans-Regular.ttf", "urw-base35/NimbusRoman-Regular"
descendant = add("/Type/Font/Subtype/CIDFontType2/CIDToGIDMap/Identity" + describe("FontFile2", "", sans) +
                 "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>")
unicode = add("", b"1 begincodespacerange <0000> <FFFF> endcodespacerange 1 beginbfrange <0024> <003D> <0041> endbfrange")
fonts = [add(simple + "/Subtype/Type1" + describe("FontFile", "", f"type1/{serif}.t1")),
         add(simple + "/Subtype/Type1" + describe("FontFile3", "/Subtype/OpenType", f"opentype/{serif}.otf")),
         add(simple + "/Subtype/TrueType" + describe("FontFile2", "", sans)),
         add(f"/Type/Font/Subtype/Type0/BaseFont/F/Encoding/Identity-H/DescendantFonts[{descendant}]/ToUnicode {unicode}")]
content = add("", b"BT 40 TL 10 190 Td /F0 30 Tf (Gr\\374\\337e)' /F1 30 Tf (d\\351j\\340)' /F2 30 Tf (\\305ngstr\\366m)' "
                  b"/F3 30 Tf <002400260028>' ET")
resources = "".join(f"/F{number} {font}" for number, font in enumerate(fonts))
page = add(f"/Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents {content}/Resources<</Font<<{resources}>>>>")
objects[1] = f"<</Type/Pages/Count 1/Kids[{page}]>>".encode()

file, table = b"%PDF-1.6\n", f"xref\n0 {len(objects) + 1}\n0000000000 65535 f \n"
for number, value in enumerate(objects, 1):
    table += f"{len(file):010} 00000 n \n"
    file += b"%d 0 obj\n%s\nendobj\n" % (number, value)
trailer = f"trailer<</Size {len(objects) + 1}/Root 1 0 R>>\nstartxref\n{len(file)}\n%%EOF\n"
pathlib.Path(sys.argv[1]).write_bytes(file + (table + trailer).encode())
