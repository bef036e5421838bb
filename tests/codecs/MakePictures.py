"""Writes pictures of many kinds, and beside each the pixels that a reader must get from all its pages: "name.raw"."""
import struct
from PIL import Image, ImageSequence

WIDTH, HEIGHT = 37, 23


def gradient(mode, step=7):
    pixels = [(x * step % 256, y * 11 % 256, (x + y) * 5 % 256, x * y % 256)
              for y in range(HEIGHT) for x in range(WIDTH)]
    picture = Image.new("RGBA", (WIDTH, HEIGHT))
    picture.putdata(pixels)
    return picture.convert("RGB").convert(mode) if mode not in ("RGBA",) else picture


def save(name, picture, expected_mode, **options):
    picture.save(name, **options)
    with open(name + ".raw", "wb") as raw:
        for page in ImageSequence.Iterator(Image.open(name)):
            raw.write(page.convert(expected_mode).tobytes())


rgb, rgba, grey = gradient("RGB"), gradient("RGBA"), gradient("L")
palette = rgb.quantize(16)
save("rgb.png", rgb, "RGB", dpi=(150, 150))
save("rgba.png", rgba, "RGBA")
save("grey.png", grey, "L")
save("bits.png", grey.convert("1"), "1")
save("palette.png", palette, "RGB", bits=4)
save("transparent.png", palette, "RGBA", bits=4, transparency=3)
save("rgb.bmp", rgb, "RGB")
save("palette.bmp", palette, "RGB")
save("bits.bmp", grey.convert("1"), "1")
save("grey.jpg", grey, "L")
save("rgb.jpg", rgb, "RGB", quality=95, progressive=True)
save("cmyk.jpg", rgb.convert("CMYK"), "CMYK")
save("pages.tif", rgb, "RGB", save_all=True, append_images=[gradient("RGB", n) for n in (3, 9)],
     compression="tiff_lzw")
save("cmyk.tif", rgb.convert("CMYK"), "CMYK", compression="tiff_deflate")
save("fax.tif", grey.convert("1"), "1", compression="group4")
save("alpha.tif", rgba, "RGBA")
save("palette.tif", palette, "RGB")
save("veiled.tif", Image.merge("LA", [grey, rgba.getchannel("A")]), "RGBA")
save("picture.jp2", rgb, "RGB", irreversible=False)
save("veiled.jp2", Image.merge("LA", [grey, rgba.getchannel("A")]), "RGBA", irreversible=False)
save("still.gif", palette, "RGB", interlace=1)
moving = palette.copy()
moving.paste(5, (9, 4, 20, 11))
save("moving.gif", palette, "RGB", save_all=True, append_images=[moving, palette])



def write_pieces(name, samples, photometric, pieces, tags):
    """A TIFF whose pieces, each some bytes, stand one behind the other."""
    places = [8 + sum(map(len, pieces[:index])) for index in range(len(pieces))]
    tile = 322 in tags
    tags |= {256: WIDTH, 257: HEIGHT, 259: 1, 262: photometric, 277: samples, 324 if tile else 273: places,
             325 if tile else 279: [len(piece) for piece in pieces]}
    data = b"".join(pieces)
    start, extra, entries = 8 + len(data), b"", b""
    for tag, value in sorted(tags.items()):
        values = value if isinstance(value, list) else [value]
        packed = struct.pack(f"<{len(values)}I", *values)
        if len(packed) > 4:
            extra, packed = extra + packed, struct.pack("<I", start + 6 + 12 * len(tags) + len(extra))
        entries += struct.pack("<HHI", tag, 4, len(values)) + packed
    with open(name, "wb") as file:
        file.write(b"II*\0" + struct.pack("<I", start) + data + struct.pack("<H", len(tags)) + entries + bytes(4) + extra)


# Inks of 16 bits in tiles, and colours plane by plane.
inks = rgb.convert("CMYK")
tiles = [b"".join(struct.pack("<4H", *(257 * ink for ink in inks.getpixel((min(x, WIDTH - 1), min(y, HEIGHT - 1)))))
                  for y in range(top, top + 16) for x in range(left, left + 32))
         for top in range(0, HEIGHT, 16) for left in range(0, WIDTH, 32)]
write_pieces("tiles.tif", 4, 5, tiles, {258: 16, 322: 32, 323: 16})
write_pieces("planes.tif", 3, 2, [band.tobytes() for band in rgb.split()], {258: 8, 278: HEIGHT, 284: 2})
for name, picture in ("tiles", inks), ("planes", rgb):
    with open(name + ".tif.raw", "wb") as raw:
        raw.write(picture.tobytes())

# Twelve bits a sample, packed row by row.
rows = b""
for y in range(HEIGHT):
    bits = "".join(f"{value:08b}0110" for x in range(WIDTH) for value in rgb.getpixel((x, y)))
    rows += int(bits.ljust(-len(bits) // 8 * -8, "0"), 2).to_bytes(-(-len(bits) // 8), "big")
write_pieces("twelve.tif", 3, 2, [rows], {258: 12, 278: HEIGHT})
with open("twelve.tif.raw", "wb") as raw:
    raw.write(rgb.tobytes())

# Alpha where the header says; a place for it that is empty hides nothing.
for name, source in ("veiled.bmp", rgba), ("bare.bmp", rgb.convert("RGBA")):
    if source is not rgba:
        source.putalpha(0)
    pixels = source.transpose(Image.Transpose.FLIP_TOP_BOTTOM).tobytes()
    with open(name, "wb") as file:
        file.write(b"BM" + struct.pack("<IIIIiiHHIIiiIIIIII", 70 + len(pixels), 0, 70, 56, WIDTH, HEIGHT, 1, 32, 3,
                                       len(pixels), 0, 0, 0, 0, 0xFF, 0xFF00, 0xFF0000, 0xFF000000) + pixels)
    with open(name + ".raw", "wb") as raw:
        raw.write((source if source is rgba else rgb).tobytes())

# An old file of 16 colours, packed in runs: four pixels, a jump, plain ones, the end of the row.
colors = b"".join(struct.pack("<I", n * 0x111111) for n in range(16))
packed = bytes([4, 0x12, 0, 3, 0x34, 0x50, 0, 0, 0, 2, 1, 0, 2, 0x66, 0, 1])
with open("packed.bmp", "wb") as file:
    start = 54 + len(colors)
    file.write(b"BM" + struct.pack("<IIIIiiHHIIiiII", start + len(packed), 0, start, 40, 8, 2, 1, 4, 2, len(packed),
                                   0, 0, 0, 0) + colors + packed)
rows = [[0, 6, 6, 0, 0, 0, 0, 0], [1, 2, 1, 2, 3, 4, 5, 0]]
with open("packed.bmp.raw", "wb") as raw:
    raw.write(bytes(17 * value for row in rows for value in row for _ in range(3)))

# Light in floating point, of which screens want another measure.
light = Image.new("F", (WIDTH, HEIGHT))
light.putdata([x / (WIDTH - 1) for y in range(HEIGHT) for x in range(WIDTH)])
light.save("light.tif")
with open("light.tif.raw", "wb") as raw:
    raw.write(bytes(int(255 * (12.92 * value if value <= 0.0031308 else 1.055 * value ** (1 / 2.4) - 0.055) + 0.5)
                    for value in light.getdata()))

# Two by two pixels with 16 bits a channel, steps of 4000 and 9000.
with open("deep.jxr", "wb") as file:
    file.write(bytes.fromhex(
    "4949bc012000000024c3dd6f034efe4bb1853d77768dc9150000000000000000080001bc0100100000000800000002bc04000100"
    "00000000000080bc0400010000000200000081bc0400010000000200000082bc0b00010000000000c04283bc0b00010000000000"
    "c042c0bc04000100000086000000c1bc040001000000b200000000000000574d50484f544f001100c07200010001600000c00000"
    "0c000000c000000000046fff0001000001004151b4440029e6003c2ab430ae6e30a8c0c2aec46145d085349a2b00000403c00000"
    "000000000000000000000000000023f01e195b218673b5186464c61976f60c30bf0618d4a2ec32b644c32326618617e018619ced"
    "530cbb788218d4ab0cad9130c8c9986185f8076195b24c3232674c30bf058619ced530cbb788218d4a0c339daa61976f10431a94"))
with open("deep.jxr.raw", "wb") as raw:
    raw.write(bytes((4000 * x + 9000 * y) >> 8 for y in range(2) for x in range(6)))
