"""Paints for walls, floors and cushions: cut paper and felt that repeat after a metre, and a swatch of each for the tray.

/usr/bin/python3 art/kit/patterns.py content        (needs python3-cairo and imagemagick; add names such as Hearts to make only those)
"""
import math
import subprocess
import sys
import tempfile
from pathlib import Path
from random import Random

import cairo

from interface import Paper, rgb
from items import COLOURS, PATTERNS

GRAIN = Path(__file__).parents[2] / "content/looks/Textures/Grain.png"
METRE = 1024  # pixels per metre while drawing; the saved texture has half as many
SWATCH = 512

# For each family the colour of the ground, and the dyes of the pale, the strong and the night version.
DYES = {
    "Dots": ("cream rose apricot", "F3CB62 cream coral", "5B3A5E lilac honey"),
    "Hearts": ("FBEFE6 rose E9989C", "coral FBE3D6 B24A42", "7C4A6B rose F3CFC6"),
    "Stars": ("E3F0F4 white honey", "sea cream F3CB62", "2F4468 F3CB62 sky"),
    "Stripes": ("cream sky", "teal cream", "2F5F83 4C7FA3"),
    "TripleStripes": ("FBF3E2 mint apricot rose", "F09A5B cream brick cream", "5B3A5E lilac rose lilac"),
    "Chevrons": ("FBF3E2 F0D9A0 rose", "honey cream teal", "39506E 5E7FA0 sky"),
    "Rainbows": ("F4F1FA rose F0D9A0 mint", "8CC3DC coral honey cream", "47406B E9989C F3CB62 8CC3DC"),
    "DotRainbows": ("FDF6EA rose F3CB62 mint", "EE9A82 cream 7C4A6B F3CB62", "2F4F6E F09A5B F3CB62 A5D3BC"),
    "Botanicals": ("F3F3DF A5C39A C7D7A4", "A3BC5C 42705C F7EBD3", "2F5550 74A07E C9D79B"),
    "BubbleDots": ("E6F2EF mint 8CC3DC", "3C8F86 A5D3BC cream", "2B4A6B 4C93AE A5D3BC"),
    "BubbleLines": ("FBEFE6 rose lilac E9989C", "B9A2CF cream 7C4A6B honey", "4A3A5E 9C7FB8 E9989C F3CB62"),
    "NightSky": ("EDE8F6 F0D9A0 B9A2CF", "6D7FB8 F3CB62 cream", "39324A F3CB62 B9A2CF"),
}


class Cloth(Paper):
    """A square of one metre. Pieces that cross an edge continue on the opposite side."""

    def __init__(self, ground, surface="felt"):
        super().__init__(METRE, METRE, GRAIN)
        for grain in self.grains.values():
            grain.set_matrix(cairo.Matrix())  # four repeats of the grain fit exactly
        self.c.rectangle(0, 0, METRE, METRE)
        self.lay(ground, surface)

    def lay(self, dye, surface, shade=0):
        self.c.set_source_rgb(*rgb(dye, shade))
        self.c.fill_preserve()
        self.c.set_source(self.grains[surface])
        self.c.fill()

    def put(self, outline, x, y, dye, size=1.0, turn=0.0, shade=0.0, surface="paper"):
        """A piece of cut paper with its shadow, at a position in metres. The outline is in metres, too."""
        for ox in (-1, 0, 1):
            for oy in (-1, 0, 1):
                px, py = (x + ox) * METRE, (y + oy) * METRE
                if not (-.6 * METRE < px < 1.4 * METRE and -.4 * METRE < py < 1.4 * METRE):
                    continue
                for down, tone in ((7, None), (0, dye)):
                    self.c.save()
                    self.c.translate(px + down * .4, py + down)
                    self.c.rotate(turn)
                    self.c.scale(METRE * size, METRE * size)
                    self.c.new_path()
                    outline(self.c)
                    self.c.restore()
                    if tone:
                        self.lay(tone, surface, shade)
                    else:
                        self.c.set_source_rgba(.22, .17, .26, .16)
                        self.c.fill()


# ---- outlines, about a tenth of a metre large --------------------------------------------------------------------------

def disc(radius):
    return lambda c: c.arc(0, 0, radius, 0, 2 * math.pi)


def ring(radius, thick):
    def outline(c):
        c.arc(0, 0, radius, 0, 2 * math.pi)
        c.new_sub_path()
        c.arc_negative(0, 0, radius - thick, 2 * math.pi, 0)
    return outline


def bow(radius, thick):
    """Half a ring with round ends."""
    def outline(c):
        c.arc(0, 0, radius, math.pi, 0)
        c.arc(radius - thick / 2, 0, thick / 2, 0, math.pi)
        c.arc_negative(0, 0, radius - thick, 0, math.pi)
        c.arc(-radius + thick / 2, 0, thick / 2, 0, math.pi)
    return outline


def heart(c):
    c.move_to(0, .055)
    c.curve_to(-.03, .03, -.075, .005, -.06, -.035)
    c.curve_to(-.05, -.062, -.012, -.062, 0, -.03)
    c.curve_to(.012, -.062, .05, -.062, .06, -.035)
    c.curve_to(.075, .005, .03, .03, 0, .055)


def star(c):
    c.set_line_join(cairo.LINE_JOIN_ROUND)
    for i in range(10):
        r, a = (.062, .03)[i % 2], i * math.pi / 5 - math.pi / 2
        c.line_to(r * math.cos(a), r * math.sin(a))
    c.close_path()


def moon(c):
    c.arc(0, 0, .075, .9, 2 * math.pi - .9)
    c.curve_to(-.012, -.045, -.012, .045, .075 * math.cos(.9), .075 * math.sin(.9))


def leaf(c):
    c.move_to(0, 0)
    c.curve_to(.028, -.02, .03, -.06, 0, -.095)
    c.curve_to(-.03, -.06, -.028, -.02, 0, 0)


def band(width):
    """An upright stripe from one edge to the other."""
    return lambda c: c.rectangle(-width / 2, -1, width, 3)


# ---- the families -----------------------------------------------------------------------------------------------------

def rows(across, down, shift=.5):
    """Positions in rows. Every other row is shifted. `down` has to be even."""
    return [((i + .25 + shift * (j % 2)) / across, (j + .5) / down, i + j) for j in range(down) for i in range(across)]


def dots(p, a, b):
    for x, y, i in rows(4, 6):
        p.put(disc(.05), x, y, (a, b)[round(y * 6 - .5) % 2], surface="felt")


def hearts(p, a, b):
    for x, y, i in rows(4, 6):
        p.put(heart, x, y, (a, b)[round(y * 6 - .5) % 2], turn=(-.22, .2)[i % 2], surface="felt")


def stars(p, a, b):
    for x, y, i in rows(3, 4):
        p.put(star, x, y, b, 1.15, i * 1.3, surface="felt")
        p.put(disc(.016), x + 1 / 6, y + .01, a)


def stripes(p, a):
    for i in range(4):
        p.put(band(.125), (i + .5) / 4, 0, a, surface="felt")


def triple_stripes(p, a, b, c):
    for i in range(3):
        for x, dye, wide in ((-.06, a, .034), (0, b, .05), (.06, c, .034)):
            p.put(band(wide), (i + .5) / 3 + x, 0, dye)


def chevrons(p, a, b):
    def zigzag(c):
        steps, high = 5, .07
        upper = [(-1 + i / steps / 2, -high * (i % 2)) for i in range(6 * steps + 1)]
        for x, y in upper + [(x, y + .085) for x, y in reversed(upper)]:
            c.line_to(x, y)
        c.close_path()
    for j in range(4):
        p.put(zigzag, 0, (j + .5) / 4, (a, b)[j % 2])


def rainbows(p, a, b, c):
    for x, y, i in rows(3, 4):
        for radius, dye in ((.12, a), (.085, b), (.05, c)):
            p.put(bow(radius, .03), x, y + .04, dye)


def dot_rainbows(p, a, b, c):
    for x, y, _ in rows(3, 4):
        for radius, dye, count in ((.125, a, 9), (.085, b, 6), (.045, c, 3)):
            for i in range(count):
                angle = math.pi * (i / (count - 1))
                p.put(disc(.0135), x - radius * math.cos(angle), y + .045 - radius * math.sin(angle), dye)


def botanicals(p, a, b):
    for x, y, i in rows(3, 4):
        lean, dye = (-.35, .3)[i % 2], (a, b)[i % 2]
        ux, uy = math.sin(lean), -math.cos(lean)
        p.put(lambda c: c.rectangle(-.005, -.2, .01, .2), x - ux * .09, y - uy * .09, a, turn=lean)
        for k in range(3):
            for side in (-1, 1):
                p.put(leaf, x + ux * (k * .055 - .05), y + uy * (k * .055 - .05), dye, .8 - k * .08, lean + side * .95)
        p.put(leaf, x + ux * .1, y + uy * .1, dye, .75, lean)


def bubble_dots(p, a, b):
    chance, placed = Random(5), []
    for size in [.085] * 7 + [.055] * 14 + [.03] * 26:
        for _ in range(400):
            x, y = chance.random(), chance.random()
            if all(math.hypot((x - u + .5) % 1 - .5, (y - v + .5) % 1 - .5) > size + other + .016 for u, v, other in placed):
                placed.append((x, y, size))
                p.put(ring(size, size * .36), x, y, (a, b)[len(placed) % 2])
                break


def bubble_lines(p, a, b, c):
    beads = (.034, .02, .026, .02, .042, .02, .026, .02)
    for i in range(6):
        x = (i + .5) / 6
        p.put(band(.005), x, 0, a)
        for j in range(16):
            p.put(disc(beads[(j + 3 * i) % 8]), x, j / 16, (a, b, a, c)[(j + i) % 4], surface="felt")


def night_sky(p, a, b):
    for x, y, i in rows(2, 4):
        p.put(moon, x, y, a, turn=-.5 + .25 * (i % 2), surface="felt")
        p.put(star, x + .23, y - .03, b, .55, i)
        p.put(disc(.01), x + .13, y + .07, b)
        p.put(disc(.014), x + .34, y + .06, a)


FAMILIES = {"Dots": dots, "Hearts": hearts, "Stars": stars, "Stripes": stripes, "TripleStripes": triple_stripes, "Chevrons": chevrons, "Rainbows": rainbows,
            "DotRainbows": dot_rainbows, "Botanicals": botanicals, "BubbleDots": bubble_dots, "BubbleLines": bubble_lines, "NightSky": night_sky}


# ---- floors -----------------------------------------------------------------------------------------------------------

def block(x, y, w, h, r):
    """A rounded rectangle with its corner at a point."""
    def outline(c):
        for i, (cx, cy) in enumerate(((x + w - r, y + r), (x + w - r, y + h - r), (x + r, y + h - r), (x + r, y + r))):
            c.arc(cx, cy, r, (i - 1) * math.pi / 2, i * math.pi / 2)
        c.close_path()
    return outline


def wood_floor():
    p, chance = Cloth("A87B52", "wood"), Random(2)
    for row in range(6):
        start = (row * .37) % 1
        for long, at in ((.55, start), (.45, start + .55)):
            p.put(block(.003, .003, long - .006, 1 / 6 - .006, .012), at % 1, row / 6, chance.choice(("birch", "E0BC8C", "CFA370", "DDB27F")), shade=chance.uniform(-.04, .06), surface="wood")
    return p


def stone_floor():
    p, chance = Cloth("B3A697", "paper"), Random(4)
    for x, y, w, h in ((0, 0, .5, .33), (.5, 0, .27, .33), (.77, 0, .23, .6), (0, .33, .3, .37), (.3, .33, .47, .27), (.3, .6, .3, .4), (.6, .6, .4, .22), (0, .7, .3, .3), (.6, .82, .4, .18)):
        p.put(block(.008, .008, w - .016, h - .016, .05), x, y, chance.choice(("stone", "D9CDBF", "C9C2BC", "D3C4BB")), shade=chance.uniform(-.03, .08))
    return p


# ---- pictures ---------------------------------------------------------------------------------------------------------

def pattern(name):
    if name.startswith("CLLR"):
        return {"CLLR_WoodFloor": wood_floor, "CLLR_StoneFloor": stone_floor}[name]()
    family, version = name.rsplit("_", 1)
    ground, *dyes = DYES[family][int(version) - 1].split()
    cloth = Cloth(ground)
    FAMILIES[family](cloth, *dyes)
    return cloth


def swatch(cloth, edge, far):
    """A piece of the pattern for the tray. `edge` draws the outline of the piece, `far` is how much of a metre is visible."""
    p = Paper(SWATCH, SWATCH, GRAIN)
    source = cairo.SurfacePattern(cloth.surface)
    source.set_extend(cairo.EXTEND_REPEAT)
    source.set_matrix(cairo.Matrix(xx=far * METRE / SWATCH, yy=far * METRE / SWATCH))
    p.c.translate(0, 14)
    edge(p)
    p.c.set_source_rgba(.22, .17, .26, .3)
    p.c.fill()
    p.c.translate(0, -14)
    edge(p)
    p.c.set_source(source)
    p.c.fill_preserve()
    p.c.set_source_rgba(1, 1, 1, .35)
    p.c.set_line_width(5)
    p.c.stroke()
    return p


def pinked(p):
    """Cut with zigzag shears."""
    low, high, teeth = 46, SWATCH - 46, 14
    step = (high - low) / teeth
    side = [(low + i * step / 2, low - 12 * (i % 2)) for i in range(2 * teeth)]
    for turn in range(4):
        for x, y in side:
            for _ in range(turn):
                x, y = SWATCH - y, x
            p.c.line_to(x, y)
    p.c.close_path()


def scalloped(p):
    middle, count = SWATCH / 2, 18
    for i in range(count * 8):
        a = i * math.pi / count / 4
        r = 188 + 14 * abs(math.sin(a * count / 2))
        p.c.line_to(middle + r * math.cos(a), middle + r * math.sin(a))
    p.c.close_path()


def running_stitch(p, radius, dye):
    p.c.set_dash([20, 15])
    p.c.set_line_cap(cairo.LINE_CAP_ROUND)
    p.c.set_line_width(8)
    p.c.set_source_rgb(*dye)
    p.c.new_path()
    p.c.arc(SWATCH / 2, SWATCH / 2, radius, 0, 2 * math.pi)
    p.c.stroke()


def save(paper, path, size):
    path.parent.mkdir(parents=True, exist_ok=True)
    with tempfile.NamedTemporaryFile(suffix=".png") as file:
        paper.surface.write_to_png(file.name)
        subprocess.run(["convert", file.name, "-resize", f"{size}x{size}", "-quality", "84", str(path)], check=True)


if __name__ == "__main__":
    room, wanted = Path(sys.argv[1]) / "items" / "Room", sys.argv[2:]
    for name in PATTERNS:
        if not wanted or any(name.startswith(start) for start in wanted):
            cloth = pattern(name)
            save(cloth, room / "Paint" / f"T_Pattern_{name}.jpg", 512)
            save(swatch(cloth, pinked, .62), room / "Icons" / f"T_Pattern_{name}.webp", 256)
    for name, dye in COLOURS.items():
        if not wanted or name in wanted:
            cloth = Cloth(dye)
            save(cloth, room / "Paint" / f"Colour_CLLR_{name}.jpg", 256)
            picture = swatch(cloth, scalloped, .5)
            running_stitch(picture, 150, rgb(dye, .45 if sum(rgb(dye)) < 2.3 else -.16))
            save(picture, room / "Icons" / f"Colour_CLLR_{name}.webp", 256)
