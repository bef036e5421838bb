"""Reads an ink file and prints its strokes, one a line: a second opinion on what our writer makes."""
import struct
import sys

TABLES = [[0, 1, 2, 4, 6, 8, 12, 16, 24, 32], [0, 1, 1, 2, 4, 8, 12, 16, 24, 32], [0, 1, 1, 1, 2, 4, 8, 14, 22, 32],
          [0, 2, 2, 3, 5, 8, 12, 16, 24, 32], [0, 3, 4, 5, 8, 12, 16, 24, 32], [0, 4, 6, 8, 12, 16, 24, 32],
          [0, 6, 8, 12, 16, 24, 32], [0, 7, 8, 12, 16, 24, 32]]
TRANSFORMS = {16: 6, 17: 1, 18: 2, 19: 1, 20: 2, 21: 4}


def signed(value, bits=32):
    value &= (1 << bits) - 1
    return value - (1 << bits) if value >> (bits - 1) else value


class Data:
    def __init__(self, data):
        self.data, self.place = data, 0

    def take(self, count):
        self.place += count
        assert self.place <= len(self.data)
        return self.data[self.place - count:self.place]

    def number(self):
        value = shift = 0
        while True:
            byte = self.take(1)[0]
            value |= (byte & 127) << shift
            shift += 7
            if byte < 128:
                return value

    def block(self):
        return Data(self.take(self.number()))

    def __bool__(self):
        return self.place < len(self.data)


def column(data, count):
    kind = data.take(1)[0]
    bits = iter("".join(f"{byte:08b}" for byte in data.data[data.place:]))
    used = 0

    def take(width):
        nonlocal used
        used += width
        return int("0" + "".join(next(bits) for _ in range(width)), 2)

    values = []
    for _ in range(count):
        if kind < 64:
            width = kind & 31 or 32
            values.append(signed(take(width), width))
            continue
        widths, row = TABLES[kind & 31], 0
        while take(1):
            row += 1
        start = 0 if row == 0 else 1 + sum(2 ** (width - 1) for width in widths[1:row])
        rest = take(widths[row])
        difference = -(start + (rest >> 1)) if rest & 1 else start + (rest >> 1)
        before = ([0, 0] + values)[-2:]
        values.append(signed(2 * before[1] - before[0] + difference))
    data.take((used + 7) // 8)
    return values


def attributes(data):
    found = {}
    while data:
        key = data.number()
        found[key] = data.number()
    return [found.get(68, 0), found.get(80, 255), found.get(72, 0), found.get(71, 0), found.get(69, 1)]


def transform(tag, data):
    return [tag] + [round(value, 3) for value in struct.unpack(f"<{TRANSFORMS[tag]}f", data.take(4 * TRANSFORMS[tag]))]


ink = Data(open(sys.argv[1], "rb").read())
assert ink.number() == 0
ink = ink.block()
looks, places, look, place = [attributes(Data(b""))], [], 0, 0
while ink:
    tag = ink.number()
    if tag == 0:
        print("bounds", *[value >> 1 if value % 2 == 0 else -(value >> 1) for value in (ink.number() for _ in range(4))])
    elif tag == 2:
        table, looks = ink.block(), []
        while table:
            block = table.block()
            assert block
            looks.append(attributes(block))
    elif tag == 3:
        looks = [attributes(ink.block())]
    elif tag == 15:
        table = ink.block()
        while table:
            places.append(transform(table.number(), table))
    elif tag in TRANSFORMS:
        places.append(transform(tag, ink))
    elif tag == 9:
        look = ink.number()
    elif tag == 23:
        place = ink.number()
    else:
        assert tag == 10
        stroke = ink.block()
        count = stroke.number()
        points = list(zip(column(stroke, count), column(stroke, count)))
        assert not stroke
        print(*looks[look], *places[place], *[f"{x},{y}" for x, y in points])
