#!/usr/bin/python3
"""Writes samples/welcome.pdf: two pages that show what a renderer must know.

Needs the Debian packages of packages.txt (fonts-dejavu-core, python3-fonttools, python3-pil)."""
import io
import math
import pathlib
import zlib

from fontTools import subset
from fontTools.ttLib import TTFont
from PIL import Image, ImageDraw, ImageFilter

INK, BLUE, GOLD, GREEN, ROSE = (.13, .16, .22), (.12, .35, .60), (.90, .62, .16), (.20, .55, .42), (.80, .27, .36)


class Pdf:
    def __init__(self):
        self.objects = []

    def add(self, text, data=None):
        """Adds an object, or with data a stream that is compressed unless its dictionary names a filter."""
        if data is not None:
            if '/Filter' not in text:
                data = zlib.compress(data, 9)
                text = text[:-2] + ' /Filter /FlateDecode >>'
            text = text[:-2] + f' /Length {len(data)} >>'
        self.objects.append((text, data))
        return len(self.objects)

    def write(self, path, root, info):
        out = io.BytesIO(b'')
        out.write(b'%PDF-1.7\n%\xe2\xe3\xcf\xd3\n')
        offsets = []
        for number, (text, data) in enumerate(self.objects, 1):
            offsets.append(out.tell())
            out.write(f'{number} 0 obj\n{text}\n'.encode('latin-1'))
            if data is not None:
                out.write(b'stream\n' + data + b'\nendstream\n')
            out.write(b'endobj\n')
        start = out.tell()
        out.write(f'xref\n0 {len(offsets) + 1}\n0000000000 65535 f \n'.encode())
        out.write(''.join(f'{offset:010d} 00000 n \n' for offset in offsets).encode())
        out.write(f'trailer\n<< /Size {len(offsets) + 1} /Root {root} 0 R /Info {info} 0 R >>\n'
                  f'startxref\n{start}\n%%EOF\n'.encode())
        path.write_bytes(out.getvalue())


class EmbeddedFont:
    """A TrueType font with the characters of one text, shown with two-byte glyph numbers."""

    def __init__(self, pdf, file, name, characters):
        options = subset.Options(layout_features=[], hinting=False, notdef_outline=True, name_IDs=[])
        font = TTFont(file)
        subsetter = subset.Subsetter(options)
        subsetter.populate(text=characters)
        subsetter.subset(font)
        data = io.BytesIO()
        font.save(data)
        self.glyphs = {chr(code): font.getGlyphID(glyph) for code, glyph in font.getBestCmap().items()}
        self.scale = 1000 / font['head'].unitsPerEm
        self.widths = {font.getGlyphID(glyph): round(width * self.scale) for glyph, (width, _) in font['hmtx'].metrics.items()}
        head, hhea = font['head'], font['hhea']
        file_object = pdf.add(f'<< /Length1 {len(data.getvalue())} >>', data.getvalue())
        box = ' '.join(str(round(value * self.scale)) for value in (head.xMin, head.yMin, head.xMax, head.yMax))
        descriptor = pdf.add(f'<< /Type /FontDescriptor /FontName /{name} /Flags 4 /FontBBox [{box}] /ItalicAngle 0 '
                             f'/Ascent {round(hhea.ascent * self.scale)} /Descent {round(hhea.descent * self.scale)} '
                             f'/CapHeight 729 /StemV 80 /FontFile2 {file_object} 0 R >>')
        widths = ' '.join(str(self.widths[glyph]) for glyph in range(len(self.widths)))
        descendant = pdf.add(f'<< /Type /Font /Subtype /CIDFontType2 /BaseFont /{name} /CIDSystemInfo << /Registry (Adobe) '
                             f'/Ordering (Identity) /Supplement 0 >> /FontDescriptor {descriptor} 0 R '
                             f'/CIDToGIDMap /Identity /W [0 [{widths}]] >>')
        pairs = '\n'.join(f'<{glyph:04X}> <{char.encode("utf-16-be").hex().upper()}>' for char, glyph in sorted(self.glyphs.items()))
        unicode_map = pdf.add('<< >>', f'''/CIDInit /ProcSet findresource begin 12 dict begin begincmap
/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def /CMapName /Adobe-Identity-UCS def /CMapType 2 def
1 begincodespacerange <0000> <FFFF> endcodespacerange
{len(self.glyphs)} beginbfchar
{pairs}
endbfchar endcmap CMapName currentdict /CMap defineresource pop end end'''.encode())
        self.object = pdf.add(f'<< /Type /Font /Subtype /Type0 /BaseFont /{name} /Encoding /Identity-H '
                              f'/DescendantFonts [{descendant} 0 R] /ToUnicode {unicode_map} 0 R >>')

    def encode(self, text):
        return '<' + ''.join(f'{self.glyphs[char]:04X}' for char in text) + '>'


def fill(colour):
    return '{:.2f} {:.2f} {:.2f} rg'.format(*colour)


def stroke(colour):
    return '{:.2f} {:.2f} {:.2f} RG'.format(*colour)


def show(font, size, x, y, text, colour=INK):
    if not text.startswith('<'):
        text = '(' + text.replace('\\', r'\\').replace('(', r'\(').replace(')', r'\)') + ')'
    return f'{fill(colour)} BT /{font} {size} Tf {x} {y} Td {text} Tj ET'


def circle(x, y, r):
    k = r * .5523
    return (f'{x + r:.2f} {y:.2f} m {x + r:.2f} {y + k:.2f} {x + k:.2f} {y + r:.2f} {x:.2f} {y + r:.2f} c '
            f'{x - k:.2f} {y + r:.2f} {x - r:.2f} {y + k:.2f} {x - r:.2f} {y:.2f} c '
            f'{x - r:.2f} {y - k:.2f} {x - k:.2f} {y - r:.2f} {x:.2f} {y - r:.2f} c '
            f'{x + k:.2f} {y - r:.2f} {x + r:.2f} {y - k:.2f} {x + r:.2f} {y:.2f} c h')


def star(x, y, r, points=5):
    corners = [(x + r * math.sin(4 * math.pi * i / points), y + r * math.cos(4 * math.pi * i / points)) for i in range(points)]
    return ' '.join(f'{px:.2f} {py:.2f} {"l" if i else "m"}' for i, (px, py) in enumerate(corners)) + ' h'


def picture(width=720, height=360):
    """Hills at sunset, drawn here, so that nobody else's rights are touched."""
    image = Image.new('RGB', (width, height))
    draw = ImageDraw.Draw(image)
    for y in range(height):
        t = y / height
        draw.line([(0, y), (width, y)], fill=(int(40 + 215 * t), int(60 + 110 * t), int(120 - 20 * t)))
    draw.ellipse([440, 130, 540, 230], fill=(255, 236, 170))
    image = image.filter(ImageFilter.GaussianBlur(3))
    draw = ImageDraw.Draw(image)
    for layer, colour in enumerate([(120, 84, 110), (78, 62, 96), (38, 40, 66)]):
        ridge = [(x, 215 + 42 * layer + 26 * math.sin(x / (70 - 12 * layer) + layer * 2) + 9 * math.sin(x / 17 + layer))
                 for x in range(0, width + 8, 4)]
        draw.polygon(ridge + [(width, height), (0, height)], fill=colour)
    data = io.BytesIO()
    image.save(data, 'JPEG', quality=82)
    return width, height, data.getvalue()


def first_page(dejavu, greeting):
    parts = [
        f'q {fill(BLUE)} 0 742 595 100 re f Q',
        'q /Glow gs 1 1 1 rg', circle(520, 800, 70), 'f', circle(455, 760, 38), 'f Q',
        show('Bold', 34, 56, 778, 'Welcome', (1, 1, 1)),
        show('Regular', 13, 57, 757, 'This page came out of a PDF file.', (.85, .91, .97)),
        show('Serif', 17, 56, 700, 'Letters'),
        show('Regular', 12, 56, 676, 'Helvetica for what is short and clear,'),
        show('Serif', 12, 56, 659, 'Times for what is read for long, '),
        show('Italic', 12, 222, 659, 'and its italic for what matters;'),
        show('Mono', 11, 56, 642, 'Courier for (code) { and = tables }.'),
        show('DejaVu', 15, 56, 612, dejavu.encode(greeting)),
    ]
    for index, size in enumerate((7, 9, 12, 16, 21, 27)):
        parts.append(show('Bold', size, 56 + (0, 34, 78, 134, 206, 298)[index], 574, f'{size} pt', (BLUE, GREEN)[index % 2]))
    parts += [
        f'q {fill(ROSE)} {stroke(INK)} .6 w BT /Bold 44 Tf 2 Tr 56 520 Td (Outlined) Tj ET Q',
        f'q {stroke(BLUE)} 1 w BT /Bold 44 Tf 1 Tr 290 520 Td (Hollow) Tj ET Q',
        show('Serif', 17, 56, 470, 'Shapes and colours'),
        f'q {fill(GOLD)} {star(110, 400, 44)} f Q',
        f'q {fill(GOLD)} {stroke(INK)} 1 w {star(215, 400, 44)} B* Q',
        f'q {stroke(GREEN)} 5 w 1 J 1 j 275 365 m 305 435 l 335 365 l 365 435 l S Q',
        f'q {stroke(ROSE)} 2 w [8 4 1 4] 0 d 395 365 70 70 re S Q',
        f'q {stroke(BLUE)} 3 w 490 365 m 500 450 520 340 545 435 c S Q',
        'q 56 270 240 60 re W n 240 0 0 60 56 270 cm /Band sh Q',
        'q 1 0 0 1 376 300 cm /Ball sh Q',
        'q /Pattern cs /Tiles scn 450 270 95 60 re f Q',
        show('Serif', 17, 56, 222, 'Glass'),
        'q /Mix gs', f'{fill(BLUE)}', circle(110, 150, 46), 'f', f'{fill(ROSE)}', circle(165, 150, 46), 'f',
        f'{fill(GOLD)}', circle(137, 108, 46), 'f Q',
        'q .85 0 0 0 k 250 90 60 100 re f 0 .85 0 0 k 310 90 60 100 re f 0 0 .9 0 k 370 90 60 100 re f 0 0 0 .9 k 430 90 60 100 re f Q',
        show('Regular', 9, 250, 76, 'Cyan, magenta, yellow and black, as printers see them'),
        show('Regular', 9, 290, 34, '1', (.4, .4, .4)),
    ]
    return '\n'.join(parts).encode('cp1252')


def second_page():
    lines = ['A file of this kind is a small world: objects that refer to each', 'other, a table that says where they are, and pages that are drawn',
             'step by step. Whoever opens it sees the same thing everywhere,', 'today and in thirty years.']
    parts = [show('Serif', 17, 56, 770, 'A picture'),
             'q 483 0 0 241.5 56 510 cm /Hills Do Q',
             f'q {stroke(INK)} .5 w 56 510 483 241.5 re S Q',
             'q ' + circle(470, 440, 44) + ' W n 176 0 0 88 375 396 cm /Hills Do Q',
             show('Serif', 17, 56, 470, 'and a few words'),
             f'{fill(INK)} BT /Regular 11 Tf 16 TL 56 444 Td ' + ' '.join(f'({line}) Tj T*' for line in lines) + ' ET']
    for step in range(12):
        angle = step * math.pi / 6
        c, s = math.cos(angle), math.sin(angle)
        shade = tuple(a + (b - a) * abs(6 - step) / 6 for a, b in zip(BLUE, ROSE))
        parts.append(f'{fill(shade)} BT /Bold 13 Tf {c:.4f} {s:.4f} {-s:.4f} {c:.4f} 180 240 Tm (      turning) Tj ET')
    rows = [('Piece', 'Number', 'Price'), ('Paper', '500', '4.90'), ('Ink', '2', '31.00'), ('Patience', '1', '0.00')]
    for index, row in enumerate(rows):
        y = 300 - 24 * index
        parts.append(f'q {fill((.90, .93, .97) if index % 2 else (1, 1, 1)) if index else fill(BLUE)} 330 {y - 7} 209 24 re f Q')
        colour = INK if index else (1, 1, 1)
        font = 'Regular' if index else 'Bold'
        parts += [show(font, 11, 340, y, row[0], colour), show('Mono', 11, 420, y, row[1], colour), show('Mono', 11, 484, y, row[2], colour)]
    parts.append(f'q {stroke(BLUE)} .75 w 330 221 209 96 re S Q')
    parts += [show('Regular', 11, 56, 90, 'Page one is over there.', BLUE), f'q {stroke(BLUE)} .5 w 56 88 m 172 88 l S Q',
              show('Regular', 9, 290, 34, '2', (.4, .4, .4))]
    return '\n'.join(parts).encode('cp1252')


def main():
    pdf = Pdf()
    greeting = 'Καλημέρα · Здравствуйте · Grüß dich · Dzień dobry'
    dejavu = EmbeddedFont(pdf, '/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf', 'WELCOM+DejaVuSans', greeting)
    fonts = {name: pdf.add(f'<< /Type /Font /Subtype /Type1 /BaseFont /{base} /Encoding /WinAnsiEncoding >>')
             for name, base in (('Regular', 'Helvetica'), ('Bold', 'Helvetica-Bold'), ('Serif', 'Times-Roman'),
                                ('Italic', 'Times-Italic'), ('Mono', 'Courier'))}
    fonts['DejaVu'] = dejavu.object
    width, height, jpeg = picture()
    hills = pdf.add(f'<< /Type /XObject /Subtype /Image /Width {width} /Height {height} /ColorSpace /DeviceRGB '
                    f'/BitsPerComponent 8 /Filter /DCTDecode >>', jpeg)
    ramp = pdf.add('<< /FunctionType 3 /Domain [0 1] /Bounds [.5] /Encode [0 1 0 1] /Functions ['
                   '<< /FunctionType 2 /Domain [0 1] /C0 [.12 .35 .6] /C1 [.2 .55 .42] /N 1 >> '
                   '<< /FunctionType 2 /Domain [0 1] /C0 [.2 .55 .42] /C1 [.9 .62 .16] /N 1 >>] >>')
    light = pdf.add('<< /FunctionType 2 /Domain [0 1] /C0 [1 .92 .93] /C1 [.65 .12 .22] /N 1.4 >>')
    tiles = pdf.add('<< /Type /Pattern /PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 12 12] /XStep 12 /YStep 12 '
                    '/Resources << >> >>',
                    f'{fill(GREEN)} 0 0 6 6 re 6 6 6 6 re f {fill((.85, .93, .89))} 6 0 6 6 re 0 6 6 6 re f'.encode())
    font_list = ' '.join(f'/{name} {number} 0 R' for name, number in fonts.items())
    resources = pdf.add(f'''<< /Font << {font_list} >> /XObject << /Hills {hills} 0 R >> /Pattern << /Tiles {tiles} 0 R >>
/Shading << /Band << /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 1 0] /Function {ramp} 0 R >>
/Ball << /ShadingType 3 /ColorSpace /DeviceRGB /Coords [-10 10 2 0 0 32] /Function {light} 0 R >> >>
/ExtGState << /Glow << /ca .12 >> /Mix << /ca .75 /BM /Multiply >> >> >>''')
    pages = len(pdf.objects) + 6
    contents = [pdf.add('<< >>', first_page(dejavu, greeting)), pdf.add('<< >>', second_page())]
    link = pdf.add(f'<< /Type /Annot /Subtype /Link /Rect [56 84 172 102] /Border [0 0 0] /Dest [{pages - 2} 0 R /Fit] >>')
    for index, content in enumerate(contents):
        annotations = f' /Annots [{link} 0 R]' if index else ''
        number = pdf.add(f'<< /Type /Page /Parent {pages} 0 R /MediaBox [0 0 595 842] /Resources {resources} 0 R '
                         f'/Contents {content} 0 R{annotations} >>')
        assert number == pages - 2 + index
    assert pdf.add(f'<< /Type /Pages /Count 2 /Kids [{pages - 2} 0 R {pages - 1} 0 R] >>') == pages
    root = pdf.add(f'<< /Type /Catalog /Pages {pages} 0 R /Lang (en) >>')
    info = pdf.add('<< /Title (Welcome) /Creator (MakeWelcome) /CreationDate (D:20261223060000Z) >>')
    pdf.write(pathlib.Path(__file__).parent.parent / 'samples/welcome.pdf', root, info)


if __name__ == '__main__':
    main()
