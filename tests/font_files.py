#!/usr/bin/python3
"""font_files.py FOLDER: fontTools and t1disasm read all of each font file that `exercise font-files` has left there."""
import logging
import pathlib
import subprocess
import sys

from fontTools import cffLib, t1Lib, ttLib
from fontTools.pens.boundsPen import ControlBoundsPen


def draw(glyphs):
    for name in list(glyphs.keys())[:300]:
        glyphs[name].draw(ControlBoundsPen(glyphs))


def read(path):
    if path.suffix in (".ttf", ".otf"):
        font = ttLib.TTFont(path, checkChecksums=2)
        for tag in font.keys():
            font[tag]
        draw(font.getGlyphSet())
    elif path.suffix == ".cff":
        fonts = cffLib.CFFFontSet()
        fonts.decompile(path.open("rb"), None)
        draw(fonts[0].CharStrings)
    elif path.suffix in (".pfb", ".t1"):
        draw(t1Lib.T1Font(path, encoding="latin-1", kind="PFB" if path.suffix == ".pfb" else "OTHER").getGlyphSet())
        subprocess.run(["t1disasm", path], stdout=subprocess.DEVNULL, check=True)


logging.disable(logging.WARNING)
failures = 0
for file in sorted(pathlib.Path(sys.argv[1]).iterdir()):
    try:
        read(file)
    except Exception as error:
        print(f"{file}: {error!r}"[:200])
        failures += 1
sys.exit(failures != 0)
