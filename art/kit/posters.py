"""Pencil drawings that hang all over the town, and how they look in colour.

/usr/bin/python3 art/kit/posters.py content/posters        draws the pictures (needs python3-cairo and python3-numpy)
blender -t 2 -b --python art/kit/posters.py -- content/posters        makes the sheet and the board behind it
"""
import math
import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parent))
WIDE, HIGH = 384, 512
PAPER = "FBF4E4"


class Sketch:
    """A sheet on which each shape is drawn with a soft pencil, and filled if `is_coloured` is true."""

    def __init__(self, is_coloured):
        import cairo
        from interface import rgb
        self.cairo, self.rgb, self.is_coloured = cairo, rgb, is_coloured
        self.surface = cairo.ImageSurface(cairo.FORMAT_ARGB32, WIDE, HIGH)
        self.c = cairo.Context(self.surface)
        self.c.set_line_join(cairo.LINE_JOIN_ROUND)
        self.c.set_line_cap(cairo.LINE_CAP_ROUND)
        self.c.set_source_rgb(*rgb(PAPER))
        self.c.paint()

    def path(self, points, close=True):
        """A round line through the points."""
        c, n = self.c, len(points)
        at = (lambda i: points[i % n]) if close else (lambda i: points[min(max(i, 0), n - 1)])
        c.new_path()
        c.move_to(*points[0])
        for i in range(n if close else n - 1):
            (ax, ay), (bx, by), (cx, cy), (dx, dy) = (at(i + k) for k in (-1, 0, 1, 2))
            c.curve_to(bx + (cx - ax) / 6, by + (cy - ay) / 6, cx - (dx - bx) / 6, cy - (dy - by) / 6, cx, cy)
        if close:
            c.close_path()

    def corners(self, points, close=True):
        self.c.new_path()
        for point in points:
            self.c.line_to(*point)
        if close:
            self.c.close_path()

    def oval(self, x, y, wide, high=None):
        high = high or wide
        self.path([(x + wide * math.cos(a), y + high * math.sin(a)) for a in (i * math.pi / 4 for i in range(8))])

    def fill(self, colour):
        """Fills the path with the colour, or with a few pencil strokes where shade would be."""
        c = self.c
        outline = c.copy_path()
        c.save()
        c.clip()
        if self.is_coloured:
            c.set_source_rgb(*self.rgb(colour))
            c.paint()
            self.hatch(9, (1, 1, 1, .16), 5)
        else:
            c.set_source_rgb(*self.rgb(PAPER))
            c.paint()
            if colour not in ("white", "cream"):
                self.hatch(15, (*self.rgb("ink"), .2), 2.4)
        c.restore()
        c.new_path()
        c.append_path(outline)
        self.line()

    def hatch(self, gap, colour, thick):
        self.c.set_source_rgba(*colour)
        self.c.set_line_width(thick)
        for x in range(-HIGH, WIDE, gap):
            self.c.move_to(x, HIGH)
            self.c.line_to(x + HIGH * .8, 0)
        self.c.stroke()

    def line(self, thick=6):
        """Draws the line twice, and not exactly in the same position."""
        c, outline = self.c, self.c.copy_path()
        for shift, width, alpha in ((0, thick, .82), (1.8, thick * .5, .45)):
            c.save()
            c.translate(shift, -shift)
            c.new_path()
            c.append_path(outline)
            c.restore()
            c.set_source_rgba(*self.rgb("ink" if not self.is_coloured else "6B4A5E"), alpha)
            c.set_line_width(width)
            c.stroke()

    def pixels(self):
        import numpy as np
        data = np.frombuffer(bytes(self.surface.get_data()), np.uint8).reshape(HIGH, self.surface.get_stride() // 4, 4)[:, :WIDE]
        return np.ascontiguousarray(data[..., [2, 1, 0, 3]])


def waves(s, top, colour="sea", step=48):
    line = [(x, top + (10 if i % 2 else -8)) for i, x in enumerate(range(-step, WIDE + 2 * step, step))]
    s.path([*line, (WIDE + 90, HIGH + 60), (-90, HIGH + 60)])
    s.fill(colour)


def sun(s, x, y, size):
    for i in range(10):
        a = i * math.pi / 5
        s.corners([(x + size * 1.25 * math.cos(a), y + size * 1.25 * math.sin(a)), (x + size * 1.65 * math.cos(a), y + size * 1.65 * math.sin(a))], close=False)
        s.line()
    s.oval(x, y, size)
    s.fill("honey")


def cloud(s, x, y, size):
    puffs = [(-.62, -.08, .4), (-.05, -.32, .52), (.58, -.1, .42), (0, .06, .42)]
    for u, v, r in puffs:
        s.oval(x + u * size, y + v * size, r * size)
        s.line()
    for u, v, r in puffs:
        s.oval(x + u * size, y + v * size, r * size - 3)
        s.c.set_source_rgb(*s.rgb("white" if s.is_coloured else PAPER))
        s.c.fill()


def sky(s, colour):
    s.corners([(-20, -20), (WIDE + 20, -20), (WIDE + 20, HIGH + 20), (-20, HIGH + 20)])
    if s.is_coloured:
        s.fill(colour)


def boat(s):
    sky(s, "sky")
    sun(s, 300, 92, 36)
    cloud(s, 86, 118, 56)
    s.corners([(196, 96), (196, 372)], close=False)
    s.line(9)
    s.path([(206, 106), (322, 300), (206, 318)])
    s.fill("coral")
    s.path([(186, 130), (92, 306), (186, 318)])
    s.fill("cream")
    waves(s, 392, "deep")
    s.path([(58, 338), (200, 352), (338, 336), (292, 420), (198, 432), (106, 420)])
    s.fill("apricot")
    waves(s, 440)


def whale(s):
    sky(s, "mint")
    s.c.save()
    s.c.translate(8, 40)
    s.c.scale(.9, .9)
    for lean in (-1, 1):
        s.path([(196, 166), (196 + 22 * lean, 96), (196 + 74 * lean, 84), (196 + 86 * lean, 128)], close=False)
        s.line(8)
        s.oval(196 + 88 * lean, 150, 9, 14)
        s.fill("sky")
    s.path([(300, 290), (352, 214), (326, 176), (368, 184), (398, 146), (398, 214), (352, 330)])
    s.fill("sea")
    s.path([(38, 316), (66, 208), (182, 170), (292, 222), (350, 318), (292, 398), (168, 420), (72, 394)])
    s.fill("sea")
    s.path([(46, 344), (120, 366), (236, 360), (276, 398), (168, 420), (72, 394)])
    s.fill("cream")
    s.oval(116, 282, 11, 14)
    s.c.set_source_rgb(*s.rgb("ink"))
    s.c.fill()
    s.oval(94, 322, 15, 9)
    s.fill("rose")
    s.c.restore()
    waves(s, 420, "deep")


def balloon(s):
    sky(s, "sky")
    cloud(s, 82, 372, 56)
    cloud(s, 322, 108, 46)
    for x in (150, 232):
        s.corners([(x, 300), (170 + (x - 150) * .5, 396)], close=False)
        s.line(5)
    bag = [(191, 52), (300, 100), (318, 206), (232, 322), (150, 322), (64, 206), (82, 100)]
    s.path(bag)
    s.fill("coral")
    s.path([(191, 52), (252, 108), (262, 212), (212, 324), (170, 324), (120, 212), (130, 108)])
    s.fill("cream")
    s.path([(191, 52), (212, 110), (216, 212), (200, 324), (182, 324), (166, 212), (170, 110)])
    s.fill("teal")
    s.path([(156, 396), (228, 396), (220, 448), (164, 448)])
    s.fill("birch")
    cloud(s, 300, 448, 62)


def cake(s):
    sky(s, "rose")
    s.path([(44, 424), (192, 404), (340, 424), (300, 462), (84, 462)])
    s.fill("teal")
    for top, left, right, colour in ((300, 72, 312, "birch"), (196, 116, 268, "apricot")):
        s.path([(left, top), (192, top - 12), (right, top), (right - 6, top + 116), (192, top + 126), (left + 6, top + 116)])
        s.fill(colour)
        drops = [(left + (right - left) * i / 8, top + (44 if i % 2 else 18)) for i in range(9)]
        s.path([(left - 6, top - 6), (192, top - 22), (right + 6, top - 6), *drops[::-1]])
        s.fill("cream" if colour == "birch" else "lilac")
    s.oval(192, 152, 29, 28)
    s.fill("brick")
    s.path([(192, 126), (200, 96), (226, 80)], close=False)
    s.line(7)
    for x, y in ((118, 368), (174, 384), (232, 382), (278, 364)):
        s.oval(x, y, 10)
        s.fill("coral")


PICTURES = {"Boat": boat, "Whale": whale, "Balloon": balloon, "Cake": cake}


def draw(folder):
    from interface_atlas import save_png
    for name, picture in PICTURES.items():
        for suffix, is_coloured in (("Pencil", False), ("Colour", True)):
            sketch = Sketch(is_coloured)
            picture(sketch)
            save_png(Path(folder) / f"Textures/Posters/{name}{suffix}.png", sketch.pixels())


def build(folder):
    import numpy as np
    from glb import save
    from toykit import ENAMEL, FELT, PAPER, WOOD, ball, box, dice, join, sheet

    wide, high = .84, 1.12
    rows = [[(wide * (u - .5), -.05 - .035 * abs(2 * u - 1) ** 3 * abs(2 * v - 1) ** 2 - .012 * math.sin(v * 5), high * v) for u in np.linspace(0, 1, 7)] for v in np.linspace(0, 1, 9)]
    paper = sheet(rows, "white", PAPER)
    paper.grain = np.stack([.5 - paper.verts[:, 0] / wide, paper.verts[:, 2] / high], 1)
    dice.seed("board")
    slats = [box(.31, .04, high + .16, ("birch", "D2A66F", "E0BC8A")[i], WOOD, .015).move((i - 1) * .315, .0, -.08) for i in range(3)]
    posts = [box(.09, .07, 1.72, "walnut", WOOD, .02).move(x, .05, -.42) for x in (-.3, .3)]
    pins = [ball(.035, "coral", ENAMEL, 8).move(x, -.075, high - .06) for x in (-.34, .34)]
    folder = Path(folder) / "Models/Posters"
    save(folder / "Sheet.glb", paper, ground=False)
    save(folder / "Board.glb", join(slats, posts, pins), ground=False)


if __name__ == "__main__":
    if "--" in sys.argv:
        build(sys.argv[-1])
    else:
        draw(sys.argv[-1])
