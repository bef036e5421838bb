"""What archives ask of fonts, held against their programs for the text that a file shows."""
import functools
import glob
import io
import re
import struct

from fontTools import agl
from fontTools.cffLib import CFFFontSet
from fontTools.encodings.StandardEncoding import StandardEncoding
from fontTools.misc import eexec
from fontTools.misc.psCharStrings import T1CharString
from fontTools.pens.basePen import NullPen
from fontTools.ttLib import TTFont

TOKEN = re.compile(rb"%[^\r\n]*|<<|>>|<[0-9A-Fa-f\s]*>|/[^\s()<>\[\]{}/%]*|[\[\]{}]|\(|[^\s()<>\[\]{}/%]+")
ESCAPES = {b"n": b"\n", b"r": b"\r", b"t": b"\t", b"b": b"\b", b"f": b"\f"}
INVISIBLE = b"3"
SYMBOLIC = 4
TOLERANCE = 1.01
COLLECTIONS_WITH_TEXT = {"u:GB1", "u:CNS1", "u:Japan1", "u:Korea1", "u:KR"}


def find_font_faults(document, part, conformance):
    texts = {}
    for content, resources in get_drawn(document):
        for name, text in get_shown_texts(content):
            font = document.get(resources, "/Font", name)
            if isinstance(font, dict):
                texts.setdefault(id(font), (font, set()))[1].add(text)
    for font, shown in texts.values():
        name = font.get("/BaseFont", font.get("/Name", "without a name"))
        for fault in sorted(set(judge_font(document, font, shown, part, conformance))):
            yield f"font {name}: {fault}"


def get_drawn(document):
    """All content, with the resources that it draws with."""
    for number, value in document.objects.items():
        if not isinstance(value, dict):
            continue
        if value.get("/Type") == "/Page":
            holder = value
            while holder and "/Resources" not in holder:
                holder = document.get(holder, "/Parent")
            yield document.get_content(value.get("/Contents")), document.get(holder, "/Resources")
        elif number in document.data and "/Resources" in value:
            yield document.get_content(number), document.get(value, "/Resources")
        elif value.get("/Subtype") == "/Type3":
            for glyph in (document.get(value, "/CharProcs") or {}).values():
                yield document.get_content(glyph), document.get(value, "/Resources")


def read_string(data, start):
    """The string whose bracket ends before `start`, and where it ends."""
    depth, text, place = 1, b"", start
    for found in re.compile(rb"\\(?:[0-7]{1,3}|\r\n|.)|[()]", re.S).finditer(data, start):
        sign = found[0]
        text += data[place:found.start()]
        place = found.end()
        depth += (sign == b"(") - (sign == b")")
        if not depth:
            break
        if sign[:1] != b"\\":
            text += sign
        elif sign[1:2].isdigit():
            text += bytes([int(sign[1:], 8) & 255])
        elif sign[1:] not in (b"\n", b"\r", b"\r\n"):
            text += ESCAPES.get(sign[1:], sign[1:])
    return text, place


def get_shown_texts(content):
    """Names of fonts with bytes; nothing that is invisible."""
    operands, saved, font, mode, place = [], [], None, b"0", 0
    while found := TOKEN.search(content, place):
        token, place = found[0], found.end()
        if token == b"(":
            text, place = read_string(content, place)
            operands.append((text,))
        elif token[:1] == b"<" and token != b"<<":
            digits = re.sub(rb"\s", b"", token[1:-1])
            operands.append((bytes.fromhex((digits + b"0" * (len(digits) % 2)).decode()),))
        elif re.match(rb"[-+.\d/\[\]<>%]", token):
            operands.append(token)
        else:
            if token == b"q":
                saved.append((font, mode))
            elif token == b"Q" and saved:
                font, mode = saved.pop()
            elif token == b"Tf" and len(operands) > 1:
                font = operands[-2].decode("latin-1")
            elif token == b"Tr" and operands:
                mode = operands[-1]
            elif token in (b"Tj", b"TJ", b"'", b'"') and font and mode != INVISIBLE:
                yield from ((font, operand[0]) for operand in operands if isinstance(operand, tuple))
            elif token == b"ID":
                end = re.compile(rb"\sEI(?=\s|$)").search(content, place)
                place = end.end() if end else len(content)
            operands = []


class TrueTypeProgram:
    """Glyphs have names that only count them: those of the program may be missing or damaged. Advances are in
    thousandths, here and below."""

    def __init__(self, font):
        self.order = [f"glyph{number:05d}" for number in range(struct.unpack(">4xH", font.reader["maxp"][:6])[0])]
        font.setGlyphOrder(self.order)
        self.font = font
        count = struct.unpack(">34xH", font.reader["hhea"][:36])[0]
        self.advances = struct.unpack(f">{2 * count}H", font.reader["hmtx"][:4 * count])[::2]
        if len(font.reader["hmtx"]) < 2 * (count + len(self.order)):
            raise ValueError("hmtx is too short")
        self.scale = 1000 / struct.unpack(">18xH", font.reader["head"][:20])[0]

    def has(self, glyph):
        return glyph in self.order[1:]

    def get_advance(self, glyph):
        return self.advances[min(int(glyph[5:]), len(self.advances) - 1)] * self.scale

    def find_simple_glyph(self, name, code):
        tables = {(table.platformID, table.platEncID): table.cmap for table in self.font["cmap"].tables}
        others = tables.get((1, 0), {})
        if not name:
            symbols = tables.get((3, 0), {})
            found = [symbols.get(high | code) for high in (0xF000, 0, 0xF100, 0xF200)] + [others.get(code)]
            return next((glyph for glyph in found if glyph), None)
        character, macintosh = agl.toUnicode(name), ENCODINGS["/MacRomanEncoding"]
        glyph = tables.get((3, 1), {}).get(ord(character)) if len(character) == 1 else None
        return glyph or (others.get(macintosh.index(name)) if name in macintosh else None)

    def find_glyph_of_character(self, character):
        return self.order[character] if character < len(self.order) else None


class CFFProgram:
    def __init__(self, fonts):
        self.top = fonts[0]
        self.top.rawDict.setdefault("charset", 0)
        self.order, self.strings = self.top.charset, self.top.CharStrings

    def has(self, glyph):
        return glyph != ".notdef" and glyph in self.strings

    def get_advance(self, glyph):
        string, scale = self.strings[glyph], self.top.FontMatrix[0]
        string.draw(NullPen())
        if hasattr(self.top, "FDArray"):
            part = self.top.FDArray[self.top.FDSelect[self.order.index(glyph)]].rawDict.get("FontMatrix")
            scale = part[0] * (scale if "FontMatrix" in self.top.rawDict else 1) if part else scale
        return string.width * scale * 1000

    def find_simple_glyph(self, name, code):
        if name or self.top.Encoding == "StandardEncoding":
            return name or StandardEncoding[code]
        return self.top.Encoding[code]

    def find_glyph_of_character(self, character):
        if hasattr(self.top, "ROS"):
            return f"cid{character:05d}"
        return self.order[character] if character < len(self.order) else None


class Type1Program:
    def __init__(self, data):
        clear, hidden = re.split(rb"currentfile\s+eexec\s+", data, maxsplit=1)
        if re.match(rb"[0-9A-Fa-f]{8}", hidden):
            hidden = bytes.fromhex(re.match(rb"[0-9A-Fa-f\s]*", hidden)[0].decode())
        private = eexec.decrypt(hidden, 55665)[0][4:]
        scale = re.search(rb"/FontMatrix\s*\[\s*([-+.\deE]+)", clear)
        self.scale = float(scale[1]) if scale else 0.001
        self.encoding = {int(code): name.decode() for code, name in re.findall(rb"dup\s+(\d+)\s*/(\S+)\s+put", clear)}
        skipped = re.search(rb"/lenIV\s+(\d+)", private)
        self.skipped = int(skipped[1]) if skipped else 4
        start = re.search(rb"/CharStrings\s.*?\sbegin", private, re.S)
        parts = dict(self.read_strings(private, rb"dup\s+(\d+)", private.find(b"/Subrs"), start.start()))
        parts = [T1CharString(parts.get(str(number).encode(), b"\x0B")) for number in range(len(parts))]
        self.strings = {name.decode("latin-1"): T1CharString(string, subrs=parts)
                        for name, string in self.read_strings(private, rb"/(\S+)", start.end(), len(private))}

    def read_strings(self, private, name, place, end):
        while found := re.compile(name + rb"\s+(\d+)\s+\S+ ").search(private, place, end):
            place = found.end() + int(found[2])
            yield found[1], eexec.decrypt(private[found.end():place], 4330)[0][self.skipped:]

    def has(self, glyph):
        return glyph != ".notdef" and glyph in self.strings

    def get_advance(self, glyph):
        string = self.strings[glyph]
        string.draw(NullPen())
        # Width and height, which fontTools passes over.
        width = string.program[2] if "sbw" in string.program[:5] else string.width
        return width * self.scale * 1000

    def find_simple_glyph(self, name, code):
        return name or (self.encoding.get(code) if self.encoding else StandardEncoding[code])


def open_program(document, descriptor):
    key = next(key for key in ("/FontFile", "/FontFile2", "/FontFile3") if key in descriptor)
    data = document.get_content(descriptor[key])
    if data[:4] in (b"\0\1\0\0", b"true", b"OTTO"):
        font = TTFont(io.BytesIO(data), fontNumber=0)
        return CFFProgram(font["CFF "].cff) if "CFF " in font else TrueTypeProgram(font)
    if key == "/FontFile":
        return Type1Program(data)
    fonts = CFFFontSet()
    fonts.decompile(io.BytesIO(data), None)
    return CFFProgram(fonts)


def get_codec_names(codec, others):
    names = [agl.UV2AGL.get(ord(bytes([code]).decode(codec, "replace")), ".notdef") for code in range(256)]
    for code, name in others.items():
        names[code] = name
    return names


ENCODINGS = {
    "/WinAnsiEncoding": get_codec_names("cp1252", {0xA0: "space", 0xAD: "hyphen", 0xB2: "twosuperior",
                                                   0xB3: "threesuperior", 0xB9: "onesuperior"} |
                                        {code: "bullet" for code in (0x7F, 0x81, 0x8D, 0x8F, 0x90, 0x9D)}),
    "/MacRomanEncoding": get_codec_names("mac_roman", {0xBD: "Omega", 0xCA: "space", 0xDB: "currency", 0xDE: "fi",
                                                         0xDF: "fl"}),
    "/StandardEncoding": StandardEncoding,
}


def get_glyph_names(document, font):
    """By code; null where the program decides."""
    encoding = document.get(font, "/Encoding")
    base = encoding if isinstance(encoding, str) else document.get(encoding, "/BaseEncoding")
    names = list(ENCODINGS.get(base, [None] * 256))
    code = 0
    for item in document.get_items(encoding, "/Differences") if isinstance(encoding, dict) else []:
        if isinstance(item, str):
            names[code] = item[1:]
            code += 1
        else:
            code = int(item)
    return names


class CharacterMap:
    """From codes to the numbers of characters, or to texts in hexadecimal digits."""

    def __init__(self, data):
        self.spaces, self.codes = [], {}
        used = re.search(rb"/([-\w]+)\s+usecmap", data)
        if used:
            other = load_named_map(used[1].decode())
            self.spaces, self.codes = list(other.spaces), dict(other.codes)
        for kind, rows in re.findall(rb"begin(codespacerange|cidrange|cidchar|bfrange|bfchar)(.*?)end\1", data, re.S):
            items = re.findall(rb"<([^>]*)>|(\d+)|(\[)|(\])", rows)
            values = [bytes.fromhex(re.sub(rb"\s", b"", digits).decode()) if not number + begin + end else
                      int(number) if number else (begin + end) for digits, number, begin, end in items]
            self.take(kind, values)

    def take(self, kind, values):
        place = 0
        while place < len(values):
            first = last = values[place]
            if kind.endswith(b"range"):
                place += 1
                last = values[place]
            if kind == b"codespacerange":
                self.spaces.append((first, last))
                place += 1
                continue
            place += 1
            value = values[place]
            start, steps = int.from_bytes(first, "big"), int.from_bytes(last, "big") - int.from_bytes(first, "big")
            texts = None
            if value == b"[":
                end = values.index(b"]", place)
                texts, place = values[place + 1:end], end
            for step in range(min(steps, 0xFFFF) + 1):
                code = (start + step).to_bytes(len(first), "big")
                if texts is not None:
                    self.codes[code] = texts[step] if step < len(texts) else b""
                elif isinstance(value, int):
                    self.codes[code] = value + step
                else:
                    number = int.from_bytes(value, "big") + step
                    self.codes[code] = number.to_bytes(max(len(value), (number.bit_length() + 7) // 8), "big")
            place += 1

    def split(self, text):
        place = 0
        while place < len(text):
            lengths = [len(first) for first, last in self.spaces
                       if all(a <= c <= b for a, b, c in zip(first, last, text[place:place + len(first)]))]
            length = min(lengths, default=1)
            yield text[place:place + length]
            place += length


@functools.cache
def load_named_map(name):
    if name.startswith("Identity"):
        identity = CharacterMap(b"")
        identity.spaces = [(b"\0\0", b"\xFF\xFF")]
        identity.codes = {code.to_bytes(2, "big"): code for code in range(0x10000)}
        return identity
    with open(glob.glob(f"/usr/share/poppler/cMap/*/{name}")[0], "rb") as file:
        return CharacterMap(file.read())


def read_widths(document, font):
    """Of a composite font, by character."""
    widths, items, place = {}, document.get_items(font, "/W"), 0
    while place + 1 < len(items):
        first, second = int(items[place]), items[place + 1]
        if isinstance(second, list):
            widths.update((first + index, document.get(width)) for index, width in enumerate(second))
            place += 2
        else:
            widths.update((character, items[place + 2]) for character in range(first, int(second) + 1))
            place += 3
    return widths


def judge_font(document, font, texts, part, conformance):
    if font["/Subtype"] == "/Type3":
        yield from judge_drawn_glyphs(document, font, texts)
        return
    owner = document.get_items(font, "/DescendantFonts")[0] if font["/Subtype"] == "/Type0" else font
    descriptor = document.get(owner, "/FontDescriptor") or {}
    if not any(key.startswith("/FontFile") for key in descriptor):
        yield "not embedded"
        return
    try:
        program = open_program(document, descriptor)
    except Exception as error:  # Whatever fontTools stumbles over is a fault of the program.
        yield f"program can't be read: {error!r}"
        return
    if max(map(len, texts)) > (65535 if part == 1 else 32767):
        yield "shows texts that are too long"
    judge = judge_composite if font["/Subtype"] == "/Type0" else judge_simple
    shown = {}
    for code, glyph, width in judge(document, font, owner, program, texts, part):
        if isinstance(code, str):
            yield code
            continue
        shown[code] = glyph
        if not glyph or not program.has(glyph):
            yield f"code {code.hex()} has no glyph"
        elif abs(program.get_advance(glyph) - width) > TOLERANCE:
            yield f"code {code.hex()} is {width:g} wide, its glyph {program.get_advance(glyph):g}"
    if conformance in ("a", "u"):
        yield from judge_text(document, font, owner, shown)


def knows_encoding(program):
    """False for what fontTools can't read: the encoding for experts, and codes beside the usual list."""
    try:
        return not getattr(program, "top", None) or program.top.Encoding != "ExpertEncoding"
    except NotImplementedError:
        return False


def judge_simple(document, font, _, program, texts, part):
    is_symbolic = bool(document.get(font, "/FontDescriptor", "/Flags") & SYMBOLIC)
    encoding = document.get(font, "/Encoding")
    if font["/Subtype"] == "/TrueType":
        base = encoding if isinstance(encoding, str) else document.get(encoding, "/BaseEncoding")
        if is_symbolic and encoding is not None:
            yield "symbolic, with an encoding", None, 0
        if not is_symbolic and base not in ("/WinAnsiEncoding", "/MacRomanEncoding"):
            yield "not symbolic, without an encoding", None, 0
    if not knows_encoding(program):
        return
    names = get_glyph_names(document, font)
    widths, first = document.get_items(font, "/Widths"), document.get(font, "/FirstChar") or 0
    otherwise = document.get(font, "/FontDescriptor", "/MissingWidth") or 0
    for code in sorted(set(b"".join(texts))):
        width = widths[code - first] if 0 <= code - first < len(widths) else otherwise
        name = None if is_symbolic and font["/Subtype"] == "/TrueType" else names[code]
        yield bytes([code]), program.find_simple_glyph(name, code), width


def judge_composite(document, font, owner, program, texts, part):
    encoding = document.get(font, "/Encoding")
    if isinstance(encoding, str):
        characters = load_named_map(encoding[1:])
        if part == 1 and not encoding.startswith("/Identity"):
            yield "character map is not embedded", None, 0
    else:
        data = document.get_content(font["/Encoding"])
        characters = CharacterMap(data)
        used = document.get(encoding, "/UseCMap")
        if isinstance(used, dict):
            yield "character map stands on one of the document's own", None, 0
        if isinstance(used, str):
            characters.codes = load_named_map(used[1:]).codes | characters.codes
        mode = re.search(rb"/WMode\s+(\d)", data)
        if int(mode[1] if mode else 0) != (document.get(encoding, "/WMode") or 0):
            yield "character map has two directions", None, 0
    if owner["/Subtype"] == "/CIDFontType2" and "/CIDToGIDMap" not in owner:
        yield "no CIDToGIDMap", None, 0
        return
    widths, otherwise = read_widths(document, owner), document.get(owner, "/DW")
    has_table = owner["/Subtype"] == "/CIDFontType2" and document.get(owner, "/CIDToGIDMap") != "/Identity"
    table = document.get_content(owner["/CIDToGIDMap"]) if has_table else b""
    for code in sorted({code for text in texts for code in characters.split(text)}):
        character = characters.codes.get(code, 0)
        width = widths.get(character, 1000 if otherwise is None else otherwise)
        number = int.from_bytes(table[2 * character:2 * character + 2], "big") if has_table else character
        yield code, program.find_glyph_of_character(number), width


def judge_drawn_glyphs(document, font, texts):
    names = get_glyph_names(document, font)
    widths, first = document.get_items(font, "/Widths"), document.get(font, "/FirstChar") or 0
    for code in sorted(set(b"".join(texts))):
        glyph = (document.get(font, "/CharProcs") or {}).get(f"/{names[code]}")
        content = document.get_content(glyph) if glyph else b""
        stated = re.match(rb"\s*([-+.\d]+)(?:\s+[-+.\d]+)+\s+d[01]\b", content)
        width = widths[code - first] if 0 <= code - first < len(widths) else 0
        if not glyph:
            yield f"code {code:02x} has no glyph"
        elif stated and abs(float(stated[1]) - width) > TOLERANCE:
            yield f"code {code:02x} is {width:g} wide, its glyph {stated[1].decode()}"


def judge_text(document, font, owner, shown):
    """Whether each code can be read as text. Readers know the names of Latin letters."""
    encoding = document.get(font, "/Encoding")
    if "/ToUnicode" not in font:
        is_named = isinstance(encoding, str) and encoding in ENCODINGS
        is_known = document.get(owner, "/CIDSystemInfo", "/Ordering") in COLLECTIONS_WITH_TEXT
        is_latin = font["/Subtype"] == "/Type1" and set(shown.values()) <= set(sum(ENCODINGS.values(), []))
        if not is_named and not is_known and not is_latin:
            yield "no ToUnicode"
        return
    known = CharacterMap(document.get_content(font["/ToUnicode"])).codes
    for code in sorted(shown):
        # Of glyphs that stand for a text together, only one has it.
        text = known.get(code)
        if not isinstance(text, bytes) or text in (b"\0\0", b"\xFE\xFF", b"\xFF\xFE"):
            yield f"code {code.hex()} has no text"
