#!/usr/bin/python3
"""Draws the icons and stamps of the resource packs into resources/. Run it by hand after a change, and look at the result.

The library gives a template another colour by replacing its first "rg" that isn't black, for the paperclip its first "RG":
that operator must set the colour of the body. Outlines are black. Letters are paths, so that no template needs a font.
"""
import math
import pathlib
import subprocess

from fontTools.pens.basePen import BasePen
from fontTools.t1Lib import T1Font

RESOURCES = pathlib.Path(__file__).parent.parent / 'resources'
FONT = T1Font('/usr/share/texmf/fonts/type1/public/tex-gyre/qhvb.pfb')
FONT.parse()
GLYPHS = FONT.getGlyphSet()
NAMES = {' ': 'space', '?': 'question', '!': 'exclam', '¶': 'paragraph', 'Ö': 'Odieresis', 'Ü': 'Udieresis',
         'Ä': 'Adieresis'}

YELLOW, GREEN, RED, BLUE, GREY = (1, .82, .25), (.35, .72, .35), (.88, .3, .27), (.4, .62, .9), (.78, .8, .83)
BLACK, WHITE = (0, 0, 0), (1, 1, 1)


def number(value):
    return f'{round(value, 2) + 0:.2f}'.rstrip('0').rstrip('.')


def operator(name, *values):
    return ' '.join([*(number(value) for value in values), name])


class LetterPen(BasePen):
    def __init__(self, size, x, y):
        super().__init__(GLYPHS)
        self.scale, self.x, self.y, self.path = size / 1000, x, y, []

    def add(self, name, *points):
        self.path.append(operator(name, *(value for x, y in points
                                          for value in (self.x + x * self.scale, self.y + y * self.scale))))

    def _moveTo(self, point): self.add('m', point)
    def _lineTo(self, point): self.add('l', point)
    def _curveToOne(self, *points): self.add('c', *points)
    def _closePath(self): self.path.append('h')


def measure(text, size):
    width = 0
    for letter in text:
        glyph = GLYPHS[NAMES.get(letter, letter)]
        glyph.draw(LetterPen(size, 0, 0))
        width += glyph.width * size / 1000
    return width


def letters(text, size, center, baseline):
    x, path = center - measure(text, size) / 2, []
    for letter in text:
        glyph = GLYPHS[NAMES.get(letter, letter)]
        pen = LetterPen(size, x, baseline)
        glyph.draw(pen)
        path += pen.path
        x += glyph.width * size / 1000
    return path


def polygon(*points):
    return [operator('l' if index else 'm', *point) for index, point in enumerate(points)] + ['h']


def line(*points):
    return polygon(*points)[:-1]


def circle(x, y, radius):
    k = radius * .5523
    return [operator('m', x + radius, y), operator('c', x + radius, y + k, x + k, y + radius, x, y + radius),
            operator('c', x - k, y + radius, x - radius, y + k, x - radius, y),
            operator('c', x - radius, y - k, x - k, y - radius, x, y - radius),
            operator('c', x + k, y - radius, x + radius, y - k, x + radius, y), 'h']


def rounded(x, y, width, height, radius):
    k, right, top = radius * .4477, x + width, y + height
    return [operator('m', x + radius, y), operator('l', right - radius, y),
            operator('c', right - k, y, right, y + k, right, y + radius), operator('l', right, top - radius),
            operator('c', right, top - k, right - k, top, right - radius, top), operator('l', x + radius, top),
            operator('c', x + k, top, x, top - k, x, top - radius), operator('l', x, y + radius),
            operator('c', x, y + k, x + k, y, x + radius, y), 'h']


def fill(color, path, rule='f'):
    return [operator('rg', *color), *path, rule]


def stroke(width, path, color=BLACK):
    return [operator('RG', *color), operator('w', width), *path, 'S']


def body(color, path, width=.8):
    """Filled, with a black outline."""
    return [operator('rg', *color), operator('RG', *BLACK), operator('w', width), '1 j', *path, 'B*']


def turned(points, degrees, center=(10, 10)):
    sine, cosine = math.sin(math.radians(degrees)), math.cos(math.radians(degrees))
    return [(center[0] + (x - center[0]) * cosine - (y - center[1]) * sine,
             center[1] + (x - center[0]) * sine + (y - center[1]) * cosine) for x, y in points]


ARROW = [(2, 7), (10, 7), (10, 2.5), (18, 10), (10, 17.5), (10, 13), (2, 13)]
CHECK = [(2, 9.5), (5, 12.5), (8, 9.5), (15.5, 17), (18.5, 14), (8, 3.5)]
CROSS = turned([(8, 1), (12, 1), (12, 8), (19, 8), (19, 12), (12, 12), (12, 19), (8, 19), (8, 12), (1, 12), (1, 8),
                (8, 8)], 45)


def star(outer, inner, points, center=(10, 10)):
    corners = ((math.pi * index / points, inner if index % 2 else outer) for index in range(2 * points))
    return [(center[0] + radius * math.sin(angle), center[1] + radius * math.cos(angle)) for angle, radius in corners]


def small(points, scale, x, y):
    return [(x + px * scale, y + py * scale) for px, py in points]


COMMENTS = {
    'Check': body(GREEN, polygon(*CHECK)),
    'Circle': body(BLUE, circle(10, 10, 8.5) + circle(10, 10, 4.5)),
    'Comment': body(YELLOW, polygon((1, 18.5), (19, 18.5), (19, 6), (10, 6), (5, 1.5), (5, 6), (1, 6)))
    + stroke(1, line((4, 14.8), (16, 14.8)) + line((4, 12.2), (16, 12.2)) + line((4, 9.6), (11, 9.6))),
    'Cross': body(RED, polygon(*CROSS)),
    'Help': body(BLUE, circle(10, 10, 9)) + fill(BLACK, letters('?', 15, 10, 4.7)),
    'Insert': body(BLUE, polygon((10, 17), (18, 3), (10, 7), (2, 3))),
    'Key': body(YELLOW, circle(6, 10, 4.6) + circle(5, 10, 1.5)
                + polygon((10.3, 11.2), (19, 11.2), (19, 6), (17, 6), (17, 8.6), (15.5, 8.6), (15.5, 6.6), (13.5, 6.6),
                          (13.5, 8.6), (10.3, 8.6))),
    'NewParagraph': body(YELLOW, rounded(1, 1, 18, 18, 2)) + fill(BLACK, letters('¶', 13, 7, 6.5))
    + stroke(1.8, line((14.4, 3), (14.4, 9.4)) + line((11.2, 6.2), (17.6, 6.2))),
    'Note': body(YELLOW, polygon((3, 1), (3, 19), (12, 19), (17, 14), (17, 1)))
    + stroke(.8, line((12, 19), (12, 14), (17, 14)))
    + stroke(1, line((5.5, 10.8), (14.5, 10.8)) + line((5.5, 7.8), (14.5, 7.8)) + line((5.5, 4.8), (11.5, 4.8))),
    'Paragraph': body(YELLOW, rounded(1, 1, 18, 18, 2)) + fill(BLACK, letters('¶', 14, 10, 6)),
    'RightArrow': body(BLUE, polygon(*ARROW)),
    'RightPointer': body(BLUE, polygon((2, 2), (18.5, 10), (2, 18), (7, 10))),
    'Star': body(YELLOW, polygon(*star(9.5, 4, 5, (10, 9.4)))),
    'UpArrow': body(BLUE, polygon(*turned(ARROW, 90))),
    'UpLeftArrow': body(BLUE, polygon(*turned(ARROW, 135))),
}

PAPERCLIP = ['6 12.5 m', '6 5 l', '6 2.8 7.8 1.2 10 1.2 c', '12.2 1.2 14 2.8 14 5 c', '14 15.5 l',
             '14 17.4 12.7 18.8 11 18.8 c', '9.3 18.8 8 17.4 8 15.5 c', '8 6 l', '8 4.9 8.9 4 10 4 c',
             '11.1 4 12 4.9 12 6 c', '12 13.5 l']

ATTACHMENT = {
    'Graph': body(BLUE, polygon((4, 3), (4, 8), (7.5, 8), (7.5, 3)) + polygon((8.8, 3), (8.8, 12.5), (12.3, 12.5), (12.3, 3))
                  + polygon((13.6, 3), (13.6, 17), (17.1, 17), (17.1, 3))) + stroke(1.4, line((2, 19), (2, 2.3), (19, 2.3))),
    'PushPin': stroke(1.4, line((10, 7), (10, .8)))
    + body(RED, polygon((6, 19), (14, 19), (14, 17), (12.6, 16), (13, 11), (16, 8.8), (16, 6.8), (4, 6.8), (4, 8.8), (7, 11),
                        (7.4, 16), (6, 17))),
    # The first "RG" colours the wire, so its outline is a grey of 0.
    'Paperclip': ['0 G', '1 J', '1 j', '2.2 w', *PAPERCLIP, 'S', operator('RG', .72, .76, .82), '1.1 w', *PAPERCLIP, 'S'],
    'Tag': body(YELLOW, polygon((1, 10), (6, 16), (19, 16), (19, 4), (6, 4)) + circle(5.6, 10, 1.5)),
}

def clock(x, y, radius):
    hands = line((x, y + .56 * radius), (x, y), (x + .4 * radius, y - .24 * radius))
    return body(WHITE, circle(x, y, radius), 1) + stroke(1.1, hands)


WARNING = body(YELLOW, polygon((14.5, 9.5), (19.5, .8), (9.5, .8)), .7) + fill(BLACK, letters('!', 7.5, 14.5, 1.9))
ROSETTE = body(BLUE, polygon((5, 8), (3.5, .8), (10, 4), (16.5, .8), (15, 8))) \
    + polygon(*star(7.6, 6.3, 12, (10, 12))) + ['B*']
VALID = body(GREEN, polygon(*CHECK))

SIGN = {
    'sign-e': body(GREY, polygon((4, 6), (2.5, 2.5), (6, 4), (18, 16), (16, 18)))
    + stroke(1, line((8, 1.2), (18.5, 1.2))),
    'sign-ts': body(BLUE, circle(10, 10, 9)) + clock(10, 10, 6.5),
    'sign-ct': ROSETTE + fill(WHITE, polygon(*small(CHECK, .42, 5.7, 7.8))),
    'sign-cm': ROSETTE + fill(WHITE, polygon(*small(CHECK, .42, 5.7, 7.8))) + WARNING,
    'sign-vt': VALID + clock(14.7, 5.3, 4.4),
    'sign-vu': VALID + WARNING,
    'sign-v': VALID,
    'sign-x': body(RED, polygon(*CROSS)),
}

SOUND = {
    'Mic': body(GREY, rounded(7, 8, 6, 11, 3))
    + stroke(1.2, ['4.5 11.5 m', '4.5 8 7 5.6 10 5.6 c', '13 5.6 15.5 8 15.5 11.5 c'] + line((10, 5.6), (10, 1.6))
             + line((6.5, 1.6), (13.5, 1.6))),
    'Speaker': body(GREY, polygon((1.5, 7), (1.5, 13), (5, 13), (10.5, 18), (10.5, 2), (5, 7)))
    + stroke(1.2, ['13 6.5 m', '14.9 8.5 14.9 11.5 13 13.5 c', '15.8 4 m', '19 7.5 19 12.5 15.8 16 c']),
}

MEDIA = {
    'audio-icon': body(GREY, rounded(1, 1, 18, 18, 2.5))
    + body(BLUE, polygon((3.5, 8), (3.5, 12), (6, 12), (10, 15.5), (10, 4.5), (6, 8)))
    + stroke(1, ['12 7.5 m', '13.4 9 13.4 11 12 12.5 c', '14.2 5.5 m', '16.7 8.3 16.7 11.7 14.2 14.5 c']),
    'video-icon': body(GREY, rounded(1, 3, 18, 14, 2)) + body(BLUE, polygon((7.5, 6), (14, 10), (7.5, 14)))
    + fill(BLACK, [part for x in (2.4, 16.2) for y in (4.8, 8, 11.2, 14.2)
                   for part in polygon((x, y), (x + 1.4, y), (x + 1.4, y + 1.2), (x, y + 1.2))]),
    '3d-icon': body(BLUE, polygon((10, 9), (18, 13.5), (18, 5), (10, .8)))
    + body(GREY, polygon((10, 9), (2, 13.5), (2, 5), (10, .8)))
    + body(WHITE, polygon((10, 9), (18, 13.5), (10, 18.6), (2, 13.5))),
}

# Its tip, the middle of the lower edge, is what a note points at.
STICKY = body(YELLOW, ['2.7 14.3 m', '16.3 14.3 l', '17.4 14.3 18.3 13.4 18.3 12.3 c', '18.3 6 l',
                       '18.3 4.9 17.4 4 16.3 4 c', '11.5 4 l', '9.5 .5 l', '7.5 4 l', '2.7 4 l',
                       '1.6 4 .7 4.9 .7 6 c', '.7 12.3 l', '.7 13.4 1.6 14.3 2.7 14.3 c', 'h']) \
    + stroke(1, line((4, 11.2), (15, 11.2)) + line((4, 8.9), (15, 8.9)) + line((4, 6.6), (11, 6.6)))

STAMPS = [
    ('Approved', GREEN, 'Approved', 'Genehmigt'),
    ('Experimental', BLUE, 'Experimental', 'Experimentell'),
    ('NotApproved', RED, 'Not approved', 'Nicht genehmigt'),
    ('AsIs', GREY, 'As is', 'Wie vorliegend'),
    ('Expired', RED, 'Expired', 'Abgelaufen'),
    ('NotForPublicRelease', RED, 'Not for public release', 'Nicht zur Veröffentlichung'),
    ('Confidential', RED, 'Confidential', 'Vertraulich'),
    ('Final', GREEN, 'Final', 'Endgültig'),
    ('Sold', BLUE, 'Sold', 'Verkauft'),
    ('Departmental', BLUE, 'Departmental', 'Abteilungsintern'),
    ('ForComment', YELLOW, 'For comment', 'Zur Stellungnahme'),
    ('TopSecret', RED, 'Top secret', 'Streng geheim'),
    ('Draft', YELLOW, 'Draft', 'Entwurf'),
    ('ForPublicRelease', GREEN, 'For public release', 'Zur Veröffentlichung'),
    ('Completed', GREEN, 'Completed', 'Abgeschlossen'),
    ('InformationOnly', BLUE, 'Information only', 'Nur zur Information'),
    ('PreliminaryResults', YELLOW, 'Preliminary results', 'Vorläufige Ergebnisse'),
    ('Void', RED, 'Void', 'Ungültig'),
]


def light(color):
    return tuple(1 - (1 - part) * .55 for part in color)


def stamp(color, text):
    """About 40 points high, as wide as its words."""
    text, size, height = text.upper(), 20, 40
    width = round(measure(text, size)) + 32
    return width, height, body(light(color), rounded(1.5, 1.5, width - 3, height - 3, 7), 2) \
        + stroke(.7, rounded(4.5, 4.5, width - 9, height - 9, 4.5)) \
        + fill(BLACK, letters(text, size, width / 2, height / 2 - .36 * size))


def write(path, width, height, operators):
    content = '\n'.join(operators)
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_text(f'<</Type/XObject/Subtype/Form/BBox[0 0 {number(width)} {number(height)}]/Resources<<>>'
                    f'/Length {len(content)}>>stream\n{content}\nendstream\n', newline='\n')


def write_picture(path, operators, width=20, height=20, pixels=128):
    """So many pixels on its longer side, and transparent where nothing is drawn."""
    content = '\n'.join(operators)
    page = path.with_suffix('.pdf')
    path.parent.mkdir(parents=True, exist_ok=True)
    # Without a table of its objects; the converter finds them.
    page.write_text('%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj\n'
                    f'3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 {width} {height}]/Resources<<>>/Contents 4 0 R>>endobj\n'
                    f'4 0 obj<</Length {len(content)}>>stream\n{content}\nendstream endobj\ntrailer<</Root 1 0 R>>\n')
    subprocess.run(['pdftocairo', '-png', '-singlefile', '-transp', '-scale-to', str(pixels), page, path.with_suffix('')],
                   check=True, stderr=subprocess.DEVNULL)
    page.unlink()


for name, drawing in MEDIA.items():
    write_picture(RESOURCES / 'main/images' / f'{name}.png', drawing)
write_picture(RESOURCES / 'main/images/sticky-icon.png', STICKY, 19, 15, 190)
for folder, icons in (('comments', COMMENTS), ('attachment', ATTACHMENT), ('sign', SIGN), ('sound', SOUND)):
    for name, drawing in icons.items():
        write(RESOURCES / 'main/appear' / folder / f'{name}.xo', 20, 20, drawing)
for name, color, english, german in STAMPS:
    write(RESOURCES / 'en/stamps' / f'{name}.xo', *stamp(color, english))
    write(RESOURCES / 'de/stamps' / f'{name}.xo', *stamp(color, german))
