#!/usr/bin/python3
"""Writes src/font/cff/standard_strings_table.inc: the strings, charsets and encodings that CFF predefines.

Needs the Debian package python3-fonttools.
"""
import pathlib

from fontTools import cffLib
from fontTools.encodings.StandardEncoding import StandardEncoding

strings = cffLib.cffStandardStrings
sid = {name: i for i, name in enumerate(strings)}

# The Expert encoding as runs of (first code, first SID, number of codes).
EXPERT = [(32, 1, 1), (33, 229, 2), (36, 231, 8), (44, 13, 3), (47, 99, 1), (48, 239, 10), (58, 27, 2), (60, 249, 4),
          (65, 253, 5), (73, 258, 1), (76, 259, 4), (82, 263, 3), (86, 266, 1), (87, 109, 2), (89, 267, 3), (93, 270, 34),
          (161, 304, 3), (166, 307, 5), (172, 312, 1), (175, 313, 1), (178, 314, 2), (182, 316, 3), (188, 158, 1),
          (189, 155, 1), (190, 163, 1), (191, 319, 7), (200, 326, 1), (201, 150, 1), (202, 164, 1), (203, 169, 1),
          (204, 327, 52)]


def numbers(name, values):
    lines = [f"constexpr uint16_t {name}[{len(values)}] = {{"]
    line = " "
    for value in values:
        if len(line) + len(str(value)) + 2 > 118:
            lines.append(line)
            line = " "
        line += f" {value},"
    return lines + [line, "};", ""]


expert = [0] * 256
for code, first, count in EXPERT:
    expert[code:code + count] = range(first, first + count)
standard = [sid.get(name, 0) for name in StandardEncoding]

out = ["// Written by tools/make_cff_tables.py.", "", "// All strings one after the other, each with its 0 byte.",
       "constexpr char StandardStrings[] ="]
line = "   "
for name in strings:
    if len(line) + len(name) + 5 > 118:
        out.append(line)
        line = "   "
    line += f' "{name}\\0"'
out += [line + ";", ""]
offsets, position = [], 0
for name in strings:
    offsets.append(position)
    position += len(name) + 1
out += numbers("StandardStringOffsets", offsets)
out += ["// SIDs in the order of their strings."]
out += numbers("SortedStandardStrings", sorted(range(len(strings)), key=lambda i: strings[i].encode()))
out += numbers("ISOAdobeCharset", [sid[name] for name in cffLib.cffISOAdobeStrings])
out += numbers("ExpertCharset", [sid[name] for name in cffLib.cffIExpertStrings])
out += numbers("ExpertSubsetCharset", [sid[name] for name in cffLib.cffExpertSubsetStrings])
out += numbers("StandardEncoding", standard)
out += numbers("ExpertEncoding", expert)
target = pathlib.Path(__file__).parent.parent / "src/font/cff/standard_strings_table.inc"
target.write_text("\n".join(out[:-1]) + "\n")
