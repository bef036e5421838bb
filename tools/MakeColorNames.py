#!/usr/bin/python3
"""Writes the names of colours, out of npm's package color-name.

    MakeColorNames.py node_modules/color-name/index.js"""
import pathlib
import re
import sys

TARGET = pathlib.Path(__file__).parent.parent / "src/css/ColorNames.inc"

rows = re.findall(r"(\w+): \[(\d+), (\d+), (\d+)\]", pathlib.Path(sys.argv[1]).read_text())
lines = "".join(f'    {{"{name}", {{{", ".join(values)}}}}},\n' for name, *values in sorted(rows))
TARGET.write_text("// Written by tools/MakeColorNames.py.\n"
                  f"constexpr SNamedColor ColorNames[] = {{\n{lines}}};\n")
