#!/usr/bin/python3
"""Writes src/font/program/code_pages_table.inc: for ranges of characters, the Windows code pages that have them.

Needs the Debian packages python3-fonttools and fonts-urw-base35.
"""
import collections
import pathlib
import re

from fontTools import agl

# By their bits in the field ulCodePageRange1 of the OS/2 table.
CODE_PAGES = {0: 1252, 1: 1250, 2: 1251, 3: 1253, 4: 1254, 5: 1255, 6: 1256, 7: 1257, 8: 1258, 16: 874, 17: 932,
              18: 936, 19: 949, 20: 950}
# Two bits that the field leaves free stand for the encodings of Symbol and ZapfDingbats.
FONTS = {22: "StandardSymbolsPS", 23: "D050000L"}

masks = collections.Counter()
for bit, number in CODE_PAGES.items():
    codes = [bytes([low]) for low in range(256)] + [bytes([high, low]) for high in range(128, 256) for low in range(256)]
    for code in codes:
        try:
            text = code.decode(f"cp{number}")
        except UnicodeDecodeError:
            continue
        if len(text) == 1 and not 0xE000 <= ord(text) <= 0xF8FF:
            masks[ord(text)] |= 1 << bit
masks[0x20AC] |= 1 << 18  # Windows has the euro sign in 936, Python does not
for bit, font in FONTS.items():
    metrics = pathlib.Path(f"/usr/share/fonts/type1/urw-base35/{font}.afm").read_text()
    for name in re.findall(r"^C \d+ ;.*? N (\w+) ;", metrics, re.MULTILINE):
        for character in agl.toUnicode(name, isZapfDingbats=True):
            masks[ord(character)] |= 1 << bit

rows = []
for character, mask in sorted(masks.items()):
    if rows and rows[-1][1:] == [character - 1, mask]:
        rows[-1][1] = character
    else:
        rows.append([character, character, mask])
cells = [f"{{0x{first:04X}, 0x{last:04X}, 0x{mask:06X}}}," for first, last, mask in rows]
lines = ["// Written by tools/make_code_pages.py."] + [" ".join(cells[i:i + 4]) for i in range(0, len(cells), 4)]
(pathlib.Path(__file__).parent.parent / "src/font/program/code_pages_table.inc").write_text("\n".join(lines) + "\n")
