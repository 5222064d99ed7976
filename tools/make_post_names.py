#!/usr/bin/python3
"""Writes src/font/truetype/standard_names_table.inc: the 258 glyph names that post tables refer to by number.

Needs the Debian package python3-fonttools.
"""
import pathlib

from fontTools.ttLib.standardGlyphOrder import standardGlyphOrder

lines, line = ["// Written by tools/make_post_names.py."], ""
for name in standardGlyphOrder:
    if len(line) + len(name) + 5 > 120:
        lines.append(line.rstrip())
        line = ""
    line += f'"{name}\\0" '
target = pathlib.Path(__file__).parent.parent / "src/font/truetype/standard_names_table.inc"
target.write_text("\n".join(lines + [line.rstrip()]) + "\n")
