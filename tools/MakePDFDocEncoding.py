#!/usr/bin/python3
"""Writes src/pdf/core/text/PDFDocEncoding.inc from the codec of Debian's python3-pikepdf."""
import pathlib
import pikepdf  # registers the codec


def character(code):
    try:
        return ord(bytes([code]).decode('pdfdoc'))
    except UnicodeDecodeError:
        return 0


codes = [f'0x{character(code):04X}' for code in range(256)]
lines = [', '.join(codes[row:row + 12]) + ',' for row in range(0, 256, 12)]
target = pathlib.Path(__file__).parent.parent / 'src/pdf/core/text/PDFDocEncoding.inc'
target.write_text('// Made by tools/MakePDFDocEncoding.py.\n' + '\n'.join(lines) + '\n')
