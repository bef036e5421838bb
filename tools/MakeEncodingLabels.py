#!/usr/bin/python3
"""Writes src/system/EncodingLabels.inc: the encoding names that browsers accept, with their code pages.

Needs the Debian package python3-webencodings."""
import pathlib
from webencodings.labels import LABELS

CODE_PAGES = {
    'big5': 950, 'euc-jp': 51932, 'euc-kr': 949, 'gb18030': 54936, 'gbk': 936, 'ibm866': 866, 'iso-2022-jp': 50220,
    'iso-8859-8-i': 28598, 'koi8-r': 20866, 'koi8-u': 21866, 'macintosh': 10000, 'shift_jis': 932, 'utf-8': 65001,
    'utf-16be': 1201, 'utf-16le': 1200, 'x-mac-cyrillic': 10007}


def code_page(encoding):
    if encoding in CODE_PAGES:
        return CODE_PAGES[encoding]
    family, _, number = encoding.rpartition('-')
    if not number.isdigit():
        return None
    return {'windows': 0, 'iso-8859': 28590}.get(family, -99999) + int(number)


target = pathlib.Path(__file__).parent.parent / 'src/system/EncodingLabels.inc'
with target.open('w') as out:
    out.write('// Made by tools/MakeEncodingLabels.py. Sorted by name.\n')
    for label, encoding in sorted(LABELS.items()):
        page = code_page(encoding)
        # ICU has no table for ISO 8859-16.
        if page and page > 0 and page != 28606:
            out.write(f'{{"{label}", {page}}},\n')
