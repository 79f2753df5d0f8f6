"""Draws all pieces of the user interface into one atlas, and writes a sprite for each: content/interface/Sprites.

/usr/bin/python3 art/kit/interface_atlas.py        (needs python3-cairo and python3-numpy)

Pieces are drawn in units of the screen, which is 768 high. Edges and shadows are in the margin of a piece: the rectangle of a widget is only the face.
Pieces that can be stretched have borders. Between them the grain repeats, after 256 pixels in large pieces and after 128 in small ones.
"""
import json
import math
import pathlib
import struct
import zlib

import cairo
import numpy as np

import interface_sheet as icons
from interface import Paper, rgb

ROOT = pathlib.Path(__file__).resolve().parents[2]
GRAIN = ROOT / "content/looks/Textures/Grain.png"
OUT = ROOT / "content/interface/Sprites"
WIDTH = 2048
DYES = "coral teal plum brick deep apricot moss honey slate cream stone pine walnut".split()


class Sheet(Paper):
    """One piece on a sheet of its own. The origin is the upper left corner of the face, inside the margin."""

    def __init__(self, width, height, margin, scale, tile):
        left, top, right, bottom = margin
        self.size = [round((left + width + right) * scale), round((top + height + bottom) * scale)]
        self.surface = cairo.ImageSurface(cairo.FORMAT_ARGB32, *self.size)
        self.c = cairo.Context(self.surface)
        self.c.scale(scale, scale)
        self.c.translate(left, top)
        self.grains = grains(tile, scale)

    def pixels(self):
        """Red, green, blue, alpha, not premultiplied. Transparent pixels get the colour of their neighbours, or edges would turn dark."""
        raw = np.ndarray((self.size[1], self.surface.get_stride() // 4, 4), np.uint8, self.surface.get_data())[:, :self.size[0]]
        colour, alpha = raw[..., 2::-1].astype(float), raw[..., 3].astype(float)
        known = alpha > 0
        colour[known] *= 255 / alpha[known][:, None]
        for _ in range(4):
            weight, sum_ = np.zeros(alpha.shape), np.zeros(colour.shape)
            for dy, dx in ((0, 1), (0, -1), (1, 0), (-1, 0), (1, 1), (1, -1), (-1, 1), (-1, -1)):
                near = np.roll(known, (dy, dx), (0, 1))
                weight += near
                sum_ += np.roll(colour, (dy, dx), (0, 1)) * near[..., None]
            grown = ~known & (weight > 0)
            colour[grown] = sum_[grown] / weight[grown][:, None]
            known = known | grown
        return np.dstack([np.clip(colour, 0, 255), alpha]).astype(np.uint8)


_kept = {}


def grains(tile, scale):
    """The game's grain, with one of its pixels for each pixel here. It is half as long if it has to repeat within a small piece."""
    if (tile, scale) in _kept:
        return _kept[tile, scale]
    source = cairo.ImageSurface.create_from_png(str(GRAIN))
    size = source.get_width()
    sheet = np.ndarray((size, size, 4), np.uint8, bytes(source.get_data())).astype(float) - 128
    if tile < size:
        turn = np.arange(tile) / tile * math.pi / 2
        near, far = np.cos(turn), np.sin(turn)
        sheet = sheet[:, :tile] * near[None, :, None] + sheet[:, tile:] * far[None, :, None]
        sheet = sheet[:tile] * near[:, None, None] + sheet[tile:] * far[:, None, None]
    out = {}
    for name, channel, strength in (("felt", 2, .26), ("wood", 1, .20), ("paper", 0, .07)):
        value = sheet[..., channel]
        alpha = np.clip(np.abs(value) * strength, 0, 255).astype(np.uint8)
        light = np.where(value > 0, alpha, 0)
        image = np.ascontiguousarray(np.dstack([light, light, light, alpha]).astype(np.uint8))
        pattern = cairo.SurfacePattern(cairo.ImageSurface.create_for_data(image, cairo.FORMAT_ARGB32, *image.shape[1::-1]))
        pattern.set_extend(cairo.EXTEND_REPEAT)
        pattern.set_matrix(cairo.Matrix(xx=scale, yy=scale))
        out[name] = pattern
        _kept[name, tile, scale] = image
    _kept[tile, scale] = out
    return out


PIECES = []


def piece(name, width, height, draw, margin=(0, 0, 0, 0), border=None, scale=2.0, tile=0):
    """Margin: left, top, right, bottom. Border: how far the corners reach into the face. The rest can be stretched."""
    sheet = Sheet(width, height, margin, scale, tile or 256)
    draw(sheet)
    PIECES.append((name, sheet.pixels(), [m * scale for m in margin], border and border * scale, scale, tile > 0))


def growing(name, radius, draw, margin=(12, 8, 12, 20), tile=128, scale=1.5):
    """A round rectangle that can be stretched to any size."""
    size = 2 * radius + tile / scale
    piece(name, size, size, lambda p: draw(p, size, size), margin, radius, scale, tile)


def block(p, w, h, r, dye, surface, thick):
    p.piece(lambda: p.round(0, 0, w, h, r), dye, surface, thick)


def seat(p, outline, dye, thick=6):
    """What is left when a face sinks: its shadow and its edge."""
    for spread in range(5):
        p.c.save()
        p.c.translate(0, thick + 2 + spread * 1.6)
        outline()
        p.c.restore()
        p.c.set_source_rgba(.22, .14, .24, .065)
        p.c.fill()
    for step in range(thick, 0, -1):
        p.c.save()
        p.c.translate(0, step)
        p.fill(outline, dye, -.28)
        p.c.restore()


def hollow(p, outline, dye, surface):
    """A face that is lower than its surroundings: a shadow falls on it from above."""
    c = p.c
    p.fill(outline, dye)
    c.save()
    outline()
    c.clip()
    c.set_source(p.grains[surface])
    c.paint()
    c.set_operator(cairo.OPERATOR_ATOP)
    for depth in range(1, 6):
        outline()
        c.set_source_rgba(.22, .14, .24, .075)
        c.set_line_width(depth * 1.7)
        c.save()
        c.translate(0, 1.5)
        c.stroke()
        c.restore()
    c.restore()


# ---- faces and their frames ------------------------------------------------------------------------------

def draw_all():
    piece("Ring", 100, 100, lambda p: p.piece(lambda: p.disc(50, 50, 50), "birch", "wood", 7), (10, 4, 10, 20))
    for dye in DYES:
        title = dye.capitalize()
        piece(f"Disc/{title}", 84, 84, lambda p: face(p, lambda: p.disc(42, 42, 42), dye, "paper"), (1, 1, 1, 1))
        piece(f"DiscSeat/{title}", 84, 84, lambda p: seat(p, lambda: p.disc(42, 42, 42), dye), (10, 2, 10, 20), scale=1.5)
        growing(f"Button/{title}", 26, lambda p, w, h: face(p, lambda: p.round(0, 0, w, h, 26), dye, "felt"), (1, 1, 1, 1))
        piece(f"ButtonSeat/{title}", 60, 60, lambda p: seat(p, lambda: p.round(0, 0, 60, 60, 26), dye), (10, 2, 10, 20), 27, 1.5)
    growing("Panel", 34, lambda p, w, h: block(p, w, h, 34, "cream", "paper", 9), tile=256)
    growing("Frame", 34, lambda p, w, h: block(p, w, h, 34, "birch", "wood", 9), tile=256)
    growing("Card", 18, lambda p, w, h: block(p, w, h, 18, "cream", "paper", 6))
    growing("CardChosen", 18, lambda p, w, h: block(p, w, h, 18, "honey", "felt", 6))
    growing("CardAsleep", 18, lambda p, w, h: block(p, w, h, 18, "stone", "felt", 6))
    growing("Tag", 15, lambda p, w, h: block(p, w, h, 15, "cream", "paper", 4))
    for dye in ("teal", "deep", "slate", "honey", "oat"):
        growing(f"Inlay/{dye.capitalize()}", 22, lambda p, w, h: hollow(p, lambda: p.round(0, 0, w, h, 22), dye, "felt"), (1, 1, 1, 1))
    growing("Field", 20, field, tile=256)
    growing("Groove", 16, groove)
    for dye in ("honey", "moss"):
        growing(f"Filling/{dye.capitalize()}", 9, lambda p, w, h: face(p, lambda: p.round(0, 0, w, h, 9), dye, "felt"), (1, 1, 1, 1))
    piece("Bead", 9, 9, lambda p: p.fill(lambda: p.disc(4.5, 4.5, 4.5), "cream"), (1, 1, 1, 1))
    piece("Shimmer", 68, 68, shimmer, (8, 3, 8, 16))
    growing("Bar", 7, lambda p, w, h: face(p, lambda: p.round(0, 0, w, h, 7), "birch", "wood"), (1, 1, 1, 1))
    piece("Knob", 44, 44, knob, (8, 3, 8, 16))
    piece("Dash", 11, 3.4, lambda p: p.line([(1.7, 1.7), (9.3, 1.7)], "white", 3), (1, 1, 1, 1), scale=4)
    for name, draw in ICONS.items():
        piece(f"Icons/{name}", 68, 68, lambda p: (p.c.translate(34, 34), draw(p)), scale=2)


def face(p, outline, dye, surface):
    """The part that sinks: the grain and the pale rim, without edge and shadow."""
    p.fill(outline, dye)
    p.c.save()
    outline()
    p.c.clip_preserve()
    p.c.set_source(p.grains[surface])
    p.c.paint()
    p.c.set_source_rgba(1, 1, 1, .34)
    p.c.set_line_width(4)
    p.c.stroke()
    p.c.restore()


def field(p, w, h):
    """Paper to write on, in a thin wooden frame."""
    block(p, w, h, 20, "birch", "wood", 5)
    hollow(p, lambda: p.round(6, 6, w - 12, h - 12, 14), "cream", "paper")


def groove(p, w, h):
    block(p, w, h, 16, "birch", "wood", 5)
    hollow(p, lambda: p.round(7, 7, w - 14, h - 14, 9), "walnut", "wood")


def shimmer(p):
    p.piece(lambda: p.disc(34, 34, 34), "honey", "wood", 5)
    p.fill(lambda: p.disc(34, 34, 25), "deep")
    p.fill(lambda: p.star(34, 34, 23), "FFE7A0")


def knob(p):
    p.piece(lambda: p.disc(22, 22, 22), "birch", "wood", 5)
    p.piece(lambda: p.disc(22, 21, 14), "coral", "paper", 2)


# ---- icons that the sheet does not have ------------------------------------------------------------------

def cross(p):
    p.line([(-14, -14), (14, 14)], "cream", 10)
    p.line([(14, -14), (-14, 14)], "cream", 10)


def plus(p):
    p.line([(-17, 0), (17, 0)], "cream", 10)
    p.line([(0, -17), (0, 17)], "cream", 10)


def minus(p):
    p.line([(-17, 0), (17, 0)], "cream", 10)


def down(p):
    p.line([(-15, -7), (0, 9), (15, -7)], "cream", 9)


def up(p):
    p.line([(-15, 7), (0, -9), (15, 7)], "cream", 9)


def play(p):
    p.poly([(-11, -19), (19, 0), (-11, 19)])
    p.c.set_source_rgb(*rgb("cream"))
    p.c.set_line_join(cairo.LINE_JOIN_ROUND)
    p.c.set_line_width(6)
    p.c.fill_preserve()
    p.c.stroke()


def pause(p):
    p.line([(-9, -15), (-9, 15)], "cream", 11)
    p.line([(9, -15), (9, 15)], "cream", 11)


def gear(p):
    for i in range(8):
        a = i * math.pi / 4
        p.line([(12 * math.cos(a), 12 * math.sin(a)), (21 * math.cos(a), 21 * math.sin(a))], "cream", 10)
    p.c.new_path()
    p.c.arc(0, 0, 12, 0, 2 * math.pi)
    p.c.set_source_rgb(*rgb("cream"))
    p.c.set_line_width(11)
    p.c.stroke()


def speaker(p, waves=2):
    p.poly([(-23, -7), (-14, -7), (-3, -17), (-3, 17), (-14, 7), (-23, 7)])
    p.c.set_source_rgb(*rgb("cream"))
    p.c.set_line_join(cairo.LINE_JOIN_ROUND)
    p.c.set_line_width(5)
    p.c.fill_preserve()
    p.c.stroke()
    for i in range(waves):
        p.c.new_path()
        p.c.arc(-2, 0, 13 + i * 10, -.7, .7)
        p.c.set_line_width(5.5)
        p.c.set_line_cap(cairo.LINE_CAP_ROUND)
        p.c.stroke()


def quiet(p):
    speaker(p, 0)
    p.line([(9, -8), (24, 8)], "cream", 6)
    p.line([(24, -8), (9, 8)], "cream", 6)


def lock(p):
    p.c.new_path()
    p.c.arc(0, -6, 11, math.pi, 2 * math.pi)
    p.c.set_source_rgb(*rgb("cream"))
    p.c.set_line_width(7)
    p.c.stroke()
    p.fill(lambda: p.round(-18, -6, 36, 28, 7), "cream")


def globe(p):
    p.c.set_source_rgb(*rgb("cream"))
    p.c.set_line_width(5)
    p.disc(0, 0, 21)
    p.c.stroke()
    p.c.save()
    p.c.scale(.45, 1)
    p.disc(0, 0, 21)
    p.c.restore()
    p.c.stroke()
    p.line([(-20, 0), (20, 0)], "cream", 5)


def pencil(p):
    p.c.save()
    p.c.rotate(math.pi / 4)
    p.fill(lambda: p.round(-7, -25, 14, 9, 4), "cream")
    p.fill(lambda: p.round(-7, -13, 14, 23, 1), "cream")
    p.fill(lambda: p.poly([(-7, 12), (7, 12), (0, 25)]), "cream")
    p.c.restore()


def question(p):
    p.c.new_path()
    p.c.arc(0, -9, 11, math.pi * 1.05, math.pi * .38 + 2 * math.pi)
    p.c.line_to(0, 8)
    p.c.set_source_rgb(*rgb("cream"))
    p.c.set_line_width(8)
    p.c.set_line_cap(cairo.LINE_CAP_ROUND)
    p.c.set_line_join(cairo.LINE_JOIN_ROUND)
    p.c.stroke()
    p.fill(lambda: p.disc(0, 21, 5), "cream")


def speech(p):
    p.fill(lambda: p.round(-23, -21, 46, 33, 13), "cream")
    p.fill(lambda: p.poly([(-13, 8), (3, 8), (-13, 23)]), "cream")
    p.c.save()
    p.c.set_operator(cairo.OPERATOR_DEST_OUT)
    for x in (-11, 0, 11):
        p.disc(x, -4.5, 3.4)
        p.c.fill()
    p.c.restore()


ICONS = {
    "Home": icons.home, "Map": icons.chart, "Hanger": icons.hanger, "Heart": icons.heart, "Music": icons.music, "Star": icons.star,
    "Back": icons.back, "Forth": icons.forth, "Yes": icons.yes, "Gift": icons.gift, "Cupcake": icons.cupcake, "Lamp": icons.lamp,
    "Sofa": icons.sofa, "Plant": icons.plant, "Cross": cross, "Plus": plus, "Minus": minus, "Down": down, "Up": up, "Play": play,
    "Pause": pause, "Gear": gear, "Speaker": speaker, "Quiet": quiet, "Lock": lock, "Globe": globe, "Pencil": pencil, "Question": question,
    "Speech": speech,
}


# ---- packing ---------------------------------------------------------------------------------------------

def pack():
    """Places the pieces in rows from the top, the highest first, with two transparent pixels between neighbours."""
    spots, x, y, row = {}, 2, 2, 0
    for name, pixels, *_ in sorted(PIECES, key=lambda part: -part[1].shape[0]):
        h, w = pixels.shape[:2]
        if x + w + 2 > WIDTH:
            x, y, row = 2, y + row + 2, 0
        spots[name] = x, y
        x, row = x + w + 2, max(row, h)
    return spots, y + row + 2


def save_png(path, pixels):
    chunk = lambda kind, data: struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
    height, width = pixels.shape[:2]
    rows = b"".join(b"\0" + row.tobytes() for row in pixels)
    path.write_bytes(b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">IIBBBBB", width, height, 8, 6, 0, 0, 0))
                     + chunk(b"IDAT", zlib.compress(rows, 9)) + chunk(b"IEND", b""))


def number(value):
    return round(value, 2) if value % 1 else int(value)


def write(out, texture, folder):
    """Writes all pieces that were drawn so far: one atlas, and a sprite for each piece."""
    spots, height = pack()
    height += -height % 4
    atlas = np.zeros((height, WIDTH, 4), np.uint8)
    for name, pixels, (left, top, right, bottom), border, scale, repeats in PIECES:
        (x, y), (h, w) = spots[name], pixels.shape[:2]
        atlas[y:y + h, x:x + w] = pixels
        sprite = {"type": "Sprite", "Texture": f"Sprites/{texture}", "Rect": [x, height - y - h, w, h], "PixelsPerUnit": scale}
        if border:
            sprite["Border"] = [number(v) for v in (left + border, bottom + border, right + border, top + border)]
            sprite["Repeats"] = repeats
        if left or top or right or bottom:
            sprite["Margin"] = [number(v) for v in (left, bottom, right, top)]
        file = out / folder / f"{name}.asset.json"
        file.parent.mkdir(parents=True, exist_ok=True)
        file.write_text(json.dumps(sprite) + "\n")
    save_png(out / f"{texture}.png", atlas)
    print(f"{len(PIECES)} pieces on {WIDTH} x {height}")


if __name__ == "__main__":
    draw_all()
    write(OUT, "Interface", "Interface")
