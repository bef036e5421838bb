#!/usr/bin/python3
"""Writes src/fonts/FontTables.inc: standard encodings, glyph names with their characters, widths of the standard fonts.

Needs the Debian packages libpdfbox2-java (for the files by Adobe in it) and python3-fonttools. What neither has is given
here as the published annexes list it."""
import pathlib
import zipfile

from fontTools.cffLib import cffExpertSubsetStrings, cffIExpertStrings, cffISOAdobeStrings, cffStandardStrings
from fontTools.encodings.StandardEncoding import StandardEncoding
from fontTools.ttLib.standardGlyphOrder import standardGlyphOrder

archive = zipfile.ZipFile('/usr/share/java/pdfbox2.jar')


def read(name):
    return archive.read('org/apache/pdfbox/resources/' + name).decode('latin-1').splitlines()


def read_glyph_list(name):
    entries = (line.split(';') for line in read('glyphlist/' + name) if line and line[0] != '#')
    return {glyph: [int(value, 16) for value in values.split()] for glyph, values in entries}


def read_metrics(font):
    """Glyph name -> (code or -1, width)."""
    rows = (line.split() for line in read(f'afm/{font}.afm') if line.startswith('C '))
    return {row[7]: (int(row[1]), int(row[4])) for row in rows}


adobe = read_glyph_list('glyphlist.txt')
dingbats = read_glyph_list('zapfdingbats.txt')

# Encodings: code -> (name, character).

latin_names = {adobe[name][0]: name for name in cffISOAdobeStrings + ['Euro'] if name in adobe}
NONE = ('.notdef', 0)


def with_characters(names, characters=adobe):
    return [(name, characters[name][0]) if name in characters else NONE for name in names]


def from_codec(codec, exceptions):
    def entry(code):
        character = bytes([code]).decode(codec, 'replace') if code >= 32 else ''
        return exceptions.get(code) or (latin_names[ord(character)], ord(character)) if (
            code in exceptions or character and ord(character) in latin_names) else NONE
    return [entry(code) for code in range(256)]


MAC_EXPERT = '''
space 40 exclamsmall 41 Hungarumlautsmall 42 centoldstyle 43 dollaroldstyle 44 dollarsuperior 45 ampersandsmall 46
Acutesmall 47 parenleftsuperior 50 parenrightsuperior 51 twodotenleader 52 onedotenleader 53 comma 54 hyphen 55 period 56
fraction 57 zerooldstyle 60 oneoldstyle 61 twooldstyle 62 threeoldstyle 63 fouroldstyle 64 fiveoldstyle 65 sixoldstyle 66
sevenoldstyle 67 eightoldstyle 70 nineoldstyle 71 colon 72 semicolon 73 threequartersemdash 75 questionsmall 77
Ethsmall 104 onequarter 107 onehalf 110 threequarters 111 oneeighth 112 threeeighths 113 fiveeighths 114 seveneighths 115
onethird 116 twothirds 117 ff 126 fi 127 fl 130 ffi 131 ffl 132 parenleftinferior 133 parenrightinferior 135
Circumflexsmall 136 hypheninferior 137 Gravesmall 140 Asmall 141 Bsmall 142 Csmall 143 Dsmall 144 Esmall 145 Fsmall 146
Gsmall 147 Hsmall 150 Ismall 151 Jsmall 152 Ksmall 153 Lsmall 154 Msmall 155 Nsmall 156 Osmall 157 Psmall 160 Qsmall 161
Rsmall 162 Ssmall 163 Tsmall 164 Usmall 165 Vsmall 166 Wsmall 167 Xsmall 170 Ysmall 171 Zsmall 172 colonmonetary 173
onefitted 174 rupiah 175 Tildesmall 176 asuperior 201 centsuperior 202 Aacutesmall 207 Agravesmall 210
Acircumflexsmall 211 Adieresissmall 212 Atildesmall 213 Aringsmall 214 Ccedillasmall 215 Eacutesmall 216 Egravesmall 217
Ecircumflexsmall 220 Edieresissmall 221 Iacutesmall 222 Igravesmall 223 Icircumflexsmall 224 Idieresissmall 225
Ntildesmall 226 Oacutesmall 227 Ogravesmall 230 Ocircumflexsmall 231 Odieresissmall 232 Otildesmall 233 Uacutesmall 234
Ugravesmall 235 Ucircumflexsmall 236 Udieresissmall 237 eightsuperior 241 fourinferior 242 threeinferior 243
sixinferior 244 eightinferior 245 seveninferior 246 Scaronsmall 247 centinferior 251 twoinferior 252 Dieresissmall 254
Caronsmall 256 osuperior 257 fiveinferior 260 commainferior 262 periodinferior 263 Yacutesmall 264 dollarinferior 266
Thornsmall 271 nineinferior 273 zeroinferior 274 Zcaronsmall 275 AEsmall 276 Oslashsmall 277 questiondownsmall 300
oneinferior 301 Lslashsmall 302 Cedillasmall 311 OEsmall 317 figuredash 320 hyphensuperior 321 exclamdownsmall 326
Ydieresissmall 330 onesuperior 332 twosuperior 333 threesuperior 334 foursuperior 335 fivesuperior 336 sixsuperior 337
sevensuperior 340 ninesuperior 341 zerosuperior 342 esuperior 344 rsuperior 345 tsuperior 346 isuperior 351 ssuperior 352
dsuperior 353 lsuperior 361 Ogoneksmall 362 Brevesmall 363 Macronsmall 364 bsuperior 365 nsuperior 366 msuperior 367
commasuperior 370 periodsuperior 371 Dotaccentsmall 372 Ringsmall 373'''.split()


def mac_expert():
    codes = {int(code, 8): name for name, code in zip(MAC_EXPERT[::2], MAC_EXPERT[1::2])}
    assert sorted(codes.values()) == sorted(name for name in cffIExpertStrings if name != '.notdef')
    return with_characters([codes.get(code, '.notdef') for code in range(256)])


def from_metrics(font, characters):
    codes = {code: name for name, (code, _) in read_metrics(font).items() if code >= 0}
    return with_characters([codes.get(code, '.notdef') for code in range(256)], characters)


win_exceptions = {code: ('bullet', 0x2022) for code in (0x7F, 0x81, 0x8D, 0x8F, 0x90, 0x9D)}
win_exceptions.update({0xA0: ('space', 0xA0), 0xAD: ('hyphen', 0xAD)})
encodings = {
    'StandardEncoding': with_characters(StandardEncoding),
    'MacRomanEncoding': from_codec('mac_roman', {0xCA: ('space', 0xA0), 0xDB: ('currency', 0xA4)}),
    'WinAnsiEncoding': from_codec('cp1252', win_exceptions),
    'MacExpertEncoding': mac_expert(),
    'SymbolEncoding': from_metrics('Symbol', adobe),
    'ZapfDingbatsEncoding': from_metrics('ZapfDingbats', {**dingbats, 'space': [0x20]}),
}

# The character set of the Macintosh has a few more than the encoding of that name.
MAC_ONLY = {
    0xAD: 'notequal', 0xB0: 'infinity', 0xB2: 'lessequal', 0xB3: 'greaterequal', 0xB6: 'partialdiff', 0xB7: 'summation',
    0xB8: 'product', 0xB9: 'pi', 0xBA: 'integral', 0xBD: 'Omega', 0xC3: 'radical', 0xC5: 'approxequal', 0xC6: 'Delta',
    0xD7: 'lozenge', 0xDB: 'Euro', 0xF0: 'apple'}
mac_names = [MAC_ONLY.get(code, name) for code, (name, _) in enumerate(encodings['MacRomanEncoding'])]

# Runs of codes with consecutive string numbers, as (first code, first string, count).
EXPERT_RUNS = [
    (32, 1, 1), (33, 229, 2), (36, 231, 8), (44, 13, 3), (47, 99, 1), (48, 239, 10), (58, 27, 2), (60, 249, 4),
    (65, 253, 5), (73, 258, 1), (76, 259, 4), (82, 263, 3), (86, 266, 1), (87, 109, 2), (89, 267, 3), (93, 270, 34),
    (161, 304, 3), (166, 307, 5), (172, 312, 1), (175, 313, 1), (178, 314, 2), (182, 316, 3), (188, 158, 1), (189, 155, 1),
    (190, 163, 1), (191, 319, 7), (200, 326, 1), (201, 150, 1), (202, 164, 1), (203, 169, 1), (204, 327, 52)]


def expert_strings():
    codes = [0] * 256
    for code, string, count in EXPERT_RUNS:
        codes[code:code + count] = range(string, string + count)
    assert sorted(cffStandardStrings[string] for string in codes if string) == sorted(cffIExpertStrings[1:])
    return codes


def string_numbers(names):
    return [cffStandardStrings.index(name) for name in names]


# Widths, each table once.

families = {'Helvetica': 'Helvetica', 'HelveticaBold': 'Helvetica-Bold', 'Courier': 'Courier', 'TimesRoman': 'Times-Roman',
            'TimesBold': 'Times-Bold', 'TimesItalic': 'Times-Italic', 'TimesBoldItalic': 'Times-BoldItalic',
            'Symbol': 'Symbol', 'ZapfDingbats': 'ZapfDingbats'}
widths = {table: {name: width for name, (_, width) in read_metrics(font).items()} for table, font in families.items()}
widths['HelveticaBold']['dbldaggerumlaut'] = 556

# One pool for all names; a name is its position there.

all_names = sorted(set(adobe) | set(dingbats) | set(cffStandardStrings) | set(standardGlyphOrder) | set(mac_names) |
                   {name for table in widths.values() for name in table} | {'.notdef'})
positions = {}
end = 0
for name in all_names:
    positions[name] = end
    end += len(name) + 1
assert end <= 65536

out = ['// Made by tools/MakeFontTables.py.', '// clang-format off']


def write(declaration, items):
    out.append(f'constexpr {declaration} = {{')
    line = ''
    for item in items:
        if len(line) + len(item) > 118:
            out.append(line.rstrip())
            line = ''
        line += item + ', '
    out.extend([line.rstrip(), '};'])


def write_names(declaration, names):
    write('std::uint16_t ' + declaration, [str(positions[name]) for name in names])


out.append('constexpr char NamePool[] =')
line = ''
for name in all_names:
    if len(line) > 100:
        out.append(line)
        line = ''
    line += f'"{name}\\0" '
out.append(line.rstrip() + ';')

for table, entries in encodings.items():
    write(f'EncodingEntry {table}[256]', [f'{{{positions[name]}, 0x{character:X}}}' for name, character in entries])
write_names('MacRomanNames[256]', mac_names)
write_names('MacGlyphOrder[258]', standardGlyphOrder)
write_names('CFFStrings[391]', cffStandardStrings)
write('std::uint16_t CFFExpertCharset[]', map(str, string_numbers(cffIExpertStrings)))
write('std::uint16_t CFFExpertSubsetCharset[]', map(str, string_numbers(cffExpertSubsetStrings)))
write('std::uint16_t CFFStandardEncoding[256]', map(str, string_numbers(StandardEncoding)))
write('std::uint16_t CFFExpertEncoding[256]', map(str, expert_strings()))
for table, glyphs in (('AdobeGlyphs', adobe), ('DingbatGlyphs', dingbats)):
    write(f'GlyphText {table}[]', [f'{{{positions[name]}, {{{", ".join(hex(value) for value in values)}}}}}'
                                   for name, values in sorted(glyphs.items())])
for table, glyphs in widths.items():
    write(f'GlyphWidth {table}Widths[]', [f'{{{positions[name]}, {width}}}' for name, width in sorted(glyphs.items())])

target = pathlib.Path(__file__).parent.parent / 'src/fonts/FontTables.inc'
target.write_text('\n'.join(out) + '\n')
