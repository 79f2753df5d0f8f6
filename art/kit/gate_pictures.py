"""Draws the pictures of the age gate: four shapes to be dyed, nine little shirts, and the felt badges that are pinned on them.

/usr/bin/python3 art/kit/gate_pictures.py        (needs python3-cairo and python3-numpy)
"""
import math

import interface_atlas as atlas
from interface_atlas import ROOT, Sheet, piece, save_png

OUT = ROOT / "content/parents/Sprites"
SHIRTS = "coral teal honey plum moss apricot deep brick slate".split()


def soft(p, points, radius=5):
    """A polygon with round corners. A point can have a radius of its own."""
    count = len(points)
    for i, (x, y, *own) in enumerate(points):
        r = own[0] if own else radius
        ends = []
        for nx, ny, *_ in (points[i - 1], points[(i + 1) % count]):
            length = math.hypot(nx - x, ny - y)
            part = min(r, length / 2) / length
            ends.append((x + (nx - x) * part, y + (ny - y) * part))
        (p.c.line_to if i else p.c.move_to)(*ends[0])
        p.c.curve_to(x, y, x, y, *ends[1])
    p.c.close_path()


# ---- shapes ----------------------------------------------------------------------------------------------

def heart(p, x, y, r):
    c = p.c
    c.move_to(x, y + r)
    c.curve_to(x - r * 1.75, y - r * .1, x - r * .95, y - r * 1.35, x, y - r * .5)
    c.curve_to(x + r * .95, y - r * 1.35, x + r * 1.75, y - r * .1, x, y + r)
    c.close_path()


def shape(name, inset=0):
    """The outline of a shape on a sheet of 130 x 130."""
    i = inset
    return {
        "Triangle": lambda p: soft(p, [(65, 8 + i * 2), (126 - i * 1.73, 116 - i), (4 + i * 1.73, 116 - i)], 15 - i / 2),
        "Square": lambda p: p.round(11 + i, 11 + i, 108 - 2 * i, 108 - 2 * i, 18 - i / 2),
        "Circle": lambda p: p.disc(65, 65, 59 - i),
        "Heart": lambda p: heart(p, 65, 69 - i * .1, 55 - i * 1.15),
    }[name]


def draw_seam(p, name):
    """The stitches, and a little light on the wool. Without them, a shape that is dyed black would look like a hole."""
    c = p.c
    c.save()
    shape(name)(p)
    c.clip_preserve()
    c.set_source(p.grains["felt"])
    c.paint()
    c.set_source_rgba(1, 1, 1, .11)
    c.paint()
    c.set_source_rgba(1, 1, 1, .22)
    c.set_line_width(4)
    c.stroke()
    c.restore()
    p.stitch(lambda: shape(name, 11)(p), "coral", 3.2)


def draw_shapes():
    for name in ("Triangle", "Square", "Circle", "Heart"):
        piece(name, 130, 130, lambda p: p.piece(lambda: shape(name)(p), "white", "felt", 6), (8, 2, 8, 20), scale=1.5)
        piece(f"{name}Seam", 130, 130, lambda p: draw_seam(p, name), (1, 1, 1, 1), scale=1.5)


# ---- shirts ----------------------------------------------------------------------------------------------

def shirt(p):
    neck = [(75 - 25 * math.cos(a), 9 + 15 * math.sin(a), 3) for a in (i * math.pi / 8 for i in range(9))]
    soft(p, [(38, 7, 10), *neck, (112, 7, 10), (147, 42, 8), (126, 68, 8), (111, 56, 4), (112, 137, 9), (38, 137, 9), (39, 56, 4), (24, 68, 8), (3, 42, 8)])


def draw_shirt(p, dye):
    p.piece(lambda: shirt(p), dye, "felt", 6)
    c = p.c
    c.save()
    shirt(p)
    c.clip()
    for points in ([(39, 58), (38, 30), (43, 9)], [(111, 58), (112, 30), (107, 9)]):      # the seams of the sleeves
        p.line(points, atlas_shade(dye), 2.5)
    c.restore()
    for points in ([(45, 128), (105, 128)], [(11, 43), (25, 60)], [(139, 43), (125, 60)]):
        p.stitch(lambda: (c.new_path(), c.move_to(*points[0]), c.line_to(*points[1])), "cream", 2.4)
    p.stitch(lambda: (c.new_path(), c.arc_negative(75, 9, 31, math.pi * .93, math.pi * .07)), "cream", 2.4)


def atlas_shade(dye):
    return "".join(f"{round(v * 255):02X}" for v in atlas.rgb(dye, -.2))


# ---- badges: motifs around 0, 0, about 60 wide ------------------------------------------------------------

def felt(p, outline, dye, thick=2):
    p.piece(outline, dye, "felt", thick)


def apple(p):
    c = p.c

    def body():
        c.move_to(0, -11)
        c.curve_to(9, -21, 29, -16, 26, 6)
        c.curve_to(23, 25, 9, 31, 0, 25)
        c.curve_to(-9, 31, -23, 25, -26, 6)
        c.curve_to(-29, -16, -9, -21, 0, -11)
        c.close_path()
    p.line([(0, -10), (2, -24)], "walnut", 5)
    felt(p, body, "coral")

    def blade():
        c.move_to(3, -17)
        c.curve_to(7, -31, 20, -31, 25, -27)
        c.curve_to(21, -15, 10, -13, 3, -17)
        c.close_path()
    felt(p, blade, "moss", 1)


def cloud(p):
    def puffs():
        p.c.new_sub_path()
        for x, y, r, begin, end in ((-17, 8, 11.5, 90, 262), (-3, -5, 15.5, 200, 322), (15, 5, 14.5, 272, 450)):
            p.c.arc(x, y, r, math.radians(begin), math.radians(end))
        p.c.close_path()
    felt(p, puffs, "sea")


def flower(p):
    for i in (0, 2, 4, 1, 3, 5):
        a = i * math.pi / 3
        felt(p, lambda: p.disc(17.5 * math.sin(a), -17.5 * math.cos(a), 11), "plum", 1)
    felt(p, lambda: p.disc(0, 0, 11), "honey", 1)


def house(p):
    felt(p, lambda: p.round(-19, -5, 38, 31, 4), "honey")
    felt(p, lambda: soft(p, [(0, -31), (29, -1), (-29, -1)], 6), "teal")
    p.fill(lambda: p.round(-6, 9, 12, 17, 4), "walnut")


def leaf(p):
    c = p.c
    c.save()
    c.rotate(math.pi / 5)

    def blade():
        c.move_to(0, -31)
        c.curve_to(23, -18, 21, 12, 0, 23)
        c.curve_to(-21, 12, -23, -18, 0, -31)
        c.close_path()
    p.line([(0, 18), (0, 32)], "pine", 5)
    felt(p, blade, "moss")
    p.stitch(lambda: (c.new_path(), c.move_to(0, -21), c.line_to(0, 17)), "cream", 2.4)
    c.restore()


def airplane(p):
    c = p.c
    c.save()
    c.rotate(math.pi / 4)
    felt(p, lambda: soft(p, [(-31, 9), (-31, 2), (0, -12), (31, 2), (31, 9)], 5), "sea")
    felt(p, lambda: soft(p, [(-13, 28), (0, 17), (13, 28)], 3), "sea", 1)
    felt(p, lambda: soft(p, [(0, -34, 14), (7.5, -20), (6, 28), (-6, 28), (-7.5, -20)], 6), "deep")
    p.fill(lambda: p.disc(0, -17, 3.6), "cream")
    c.restore()


def star(p):
    corners = [(r * math.sin(i * math.pi / 5), 2 - r * math.cos(i * math.pi / 5), 5 if i % 2 == 0 else 3) for i in range(10) for r in ((31, 15.5)[i % 2],)]
    felt(p, lambda: soft(p, corners), "honey")


def sun(p):
    for i in range(10):
        a = i * math.pi / 5
        p.line([(22 * math.sin(a), 22 * math.cos(a)), (28 * math.sin(a), 28 * math.cos(a))], "honey", 6)
    felt(p, lambda: p.disc(0, 0, 17), "apricot")


BADGES = {"Apple": apple, "Cloud": cloud, "Flower": flower, "Heart": lambda p: felt(p, lambda: heart(p, 0, 2, 25), "brick"), "House": house, "Leaf": leaf,
          "Airplane": airplane, "Star": star, "Sun": sun}


def draw_badge(draw):
    sheet = Sheet(92, 92, (7, 2, 7, 12), 2, 256)
    sheet.piece(lambda: sheet.disc(46, 46, 46), "cream", "paper", 3)
    sheet.stitch(lambda: sheet.disc(46, 46, 40), "birch", 2.2)
    sheet.c.translate(46, 46)
    draw(sheet)
    return sheet.pixels()


if __name__ == "__main__":
    draw_shapes()
    for number, dye in enumerate(SHIRTS, 1):
        piece(f"Shirts/{dye.capitalize()}", 150, 144, lambda p: draw_shirt(p, dye), (8, 2, 8, 20), scale=1.5)
    atlas.write(OUT, "ShapesAndShirts", ".")
    (OUT / "ExitGate").mkdir(exist_ok=True)
    for name, draw in BADGES.items():
        save_png(OUT / "ExitGate" / f"{name}.png", draw_badge(draw))
