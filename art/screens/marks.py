"""Draws the markers around characters and on the ground: a felt ring, a glow, a ring of stitches, a flock of wool. Also draws the signs that point to
objects. The names of the functions are the names of the files.

/usr/bin/python3 art/screens/marks.py content        (needs python3-cairo)
"""
import math
import sys
from pathlib import Path

import cairo

HERE = Path(__file__).parent
sys.path.append(str(HERE.parent / "kit"))
from interface import Paper, rgb  # noqa: E402

content = Path(sys.argv[1])
GRAIN = str(content / "looks" / "Textures" / "Grain.png")
OUT = content / "trotlings" / "Textures" / "Marks"


def ring(p, outer, inner):
    p.disc(128, 128, outer)
    p.c.new_sub_path()
    p.c.arc_negative(128, 128, inner, 2 * math.pi, 0)
    p.c.close_path()


def mark():
    """Marks where the player has tapped: a washer of coral felt with a running stitch."""
    p = Paper(256, 256, GRAIN)
    p.piece(lambda: ring(p, 112, 66), "coral", thick=4)
    around = 2 * math.pi * 89
    p.disc(128, 128, 89)
    p.c.set_source_rgba(*rgb("cream"), 1)
    p.c.set_line_width(9)
    p.c.set_line_cap(cairo.LINE_CAP_ROUND)
    p.c.set_dash([around / 14 * .5, around / 14 * .5])
    p.c.stroke()
    return p


def glow():
    """The glow around the hooves of the chosen character."""
    p = Paper(256, 256, GRAIN)
    for step in range(24):
        p.disc(128, 128, 92)
        p.c.set_source_rgba(*rgb("honey", .25), .07)
        p.c.set_line_width(4 + step * 2.4)
        p.c.stroke()
    return p


def stitches():
    """The ring around quest givers: a running stitch of thick yarn, and a little light."""
    p = Paper(256, 256, GRAIN)
    radius, count, width = 103, 15, 13
    sewn = [((i + .025 * math.sin(i * 2.4)) * math.tau / count, math.pi / count * (.47 + .04 * math.sin(i * 3.9)), radius + 1.2 * math.sin(i * 5.1)) for i in range(count)]

    def sew(colour, wide, alpha=1, low=0):
        p.c.set_source_rgba(*colour, alpha)
        p.c.set_line_width(wide)
        p.c.set_line_cap(cairo.LINE_CAP_ROUND)
        for middle, half, far in sewn:
            p.c.new_sub_path()
            p.c.arc(128, 128 + low, far, middle - half, middle + half)
        p.c.stroke()

    for step in range(12):
        p.disc(128, 128, radius - 6)
        p.c.set_source_rgba(*rgb("honey", .45), .05)
        p.c.set_line_width(4 + step * 3.2)
        p.c.stroke()
    for spread in range(4):
        sew((.22, .14, .24), width + spread * 2, .07, 3)
    sew(rgb("honey", -.2), width)
    sew((1, .79, .34), width - 2, low=-.7)
    p.c.set_line_width(1.6)
    for middle, half, far in sewn:                                             # the strands are twisted
        for k in range(-3, 4):
            a, twist = middle + k * half / 3, .032
            p.c.move_to(128 + (far - 4) * math.cos(a - twist), 127.3 + (far - 4) * math.sin(a - twist))
            p.c.line_to(128 + (far + 4) * math.cos(a + twist), 127.3 + (far + 4) * math.sin(a + twist))
    p.c.set_source_rgba(*rgb("apricot"), .5)
    p.c.stroke()
    sew((1, .95, .76), 3.4, .75, -2.6)                                         # sunlight on the top of the yarn
    return p


def wool():
    """A flock of wool, lighter on the sunny side."""
    p = Paper(64, 64, GRAIN)
    for x, y, r in ((24, 36, 17), (40, 38, 16), (32, 25, 17), (32, 34, 19)):
        p.disc(x, y, r)
        p.c.set_source_rgb(*rgb("cream", -.1))
        p.c.fill()
    for x, y, r in ((23, 33, 13), (38, 33, 12), (31, 22, 13)):
        p.disc(x, y, r)
        p.c.set_source_rgb(1, 1, 1)
        p.c.fill()
    return p


def drop(p, r, tip):
    """A disc with a tip at the bottom."""
    bend = math.acos(r / tip)
    p.c.new_sub_path()
    p.c.arc(128, 112, r, math.pi / 2 + bend, math.pi / 2 - bend + 2 * math.pi)
    p.c.line_to(128, 112 + tip)
    p.c.close_path()


def pointer():
    """A wooden drop that points to an object. The icon is on a separate felt disc, which stays upright."""
    p = Paper(256, 256, GRAIN)
    p.piece(lambda: drop(p, 84, 134), "birch", "wood", thick=5)
    return p


def button(colour="teal"):
    p = Paper(256, 256, GRAIN)
    p.piece(lambda: p.disc(128, 112, 74), colour, thick=0)
    p.stitch(lambda: p.disc(128, 112, 64), width=4)
    return p


def button_plum():
    """For the first tutorial, whose marker must stand out from teal parasols."""
    return button("plum")


def signpost():
    """The arrow of a signpost, which points to an exit. The board in front of it stays upright."""
    p = Paper(256, 256, GRAIN)
    p.piece(lambda: p.poly(((58, 112), (198, 112), (128, 244))), "honey", "wood", thick=4)
    return p


def signboard():
    """The board of a signpost, for a picture of the place: a plank in a frame."""
    p = Paper(256, 256, GRAIN)
    p.piece(lambda: p.round(54, 50, 148, 124, 26), "birch", "wood", thick=5)
    p.piece(lambda: p.round(66, 62, 124, 100, 18), "walnut", "wood", thick=0)
    return p


def news():
    """The badge for something new."""
    p = Paper(256, 256, GRAIN)
    p.piece(lambda: p.star(128, 110, 58), "honey", "paper", thick=4)
    return p


def way_beach():
    """Leads to something new on the beach: a parasol."""
    p = Paper(256, 256, GRAIN)
    p.piece(lambda: p.round(124, 74, 8, 88, 4), "birch", "wood", thick=2)

    def shade(begin, end):
        p.c.new_sub_path()
        p.c.move_to(128, 116)
        p.c.arc(128, 116, 52, math.pi * (1 + begin), math.pi * (1 + end))
        p.c.close_path()
    p.piece(lambda: shade(0, 1), "cream", thick=4)
    for begin in (0, .4, .8):
        p.piece(lambda begin=begin: shade(begin, begin + .2), "coral", thick=0)
    return p


def way_garden():
    p = Paper(256, 256, GRAIN)
    p.piece(lambda: p.round(124, 110, 8, 56, 4), "leaf", thick=2)
    for i in range(5):
        a = i * math.tau / 5 - math.pi / 2
        p.piece(lambda a=a: p.disc(128 + 25 * math.cos(a), 96 + 25 * math.sin(a), 18), "rose", thick=2)
    p.piece(lambda: p.disc(128, 96, 14), "honey", "paper", thick=2)
    return p


def way_nimbrel_heights():
    """A tower on a cloud."""
    p = Paper(256, 256, GRAIN)
    p.piece(lambda: p.round(112, 88, 32, 44, 3), "cream", "paper", thick=3)
    p.piece(lambda: p.poly(((128, 50), (154, 92), (102, 92))), "lilac", "paper", thick=3)
    for x, y, r in ((96, 136, 19), (162, 136, 18), (142, 126, 22), (116, 126, 22), (128, 140, 19)):
        p.piece(lambda x=x, y=y, r=r: p.disc(x, y, r), "white", thick=2)
    return p


def way_crystal_lumenhall():
    p = Paper(256, 256, GRAIN)
    for low, high, top, tone in ((92, 118, 84, "lilac"), (138, 164, 96, "sky"), (108, 148, 56, "rose")):
        middle = (low + high) / 2
        p.piece(lambda low=low, high=high, top=top, middle=middle: p.poly(((middle, top), (high, top + 24), (high, 156), (low, 156), (low, top + 24))), tone, "paper", thick=3)
    return p


def way_saltmere_bay():
    p = Paper(256, 256, GRAIN)
    p.piece(lambda: p.round(92, 104, 72, 52, 3), "cream", "paper", thick=3)
    p.piece(lambda: p.poly(((128, 58), (176, 108), (80, 108))), "coral", "paper", thick=4)
    p.piece(lambda: p.round(117, 122, 22, 34, 8), "teal", "wood", thick=2)
    return p


def way_flight_show():
    """The red biplane that stands at the show and on the map, seen from above: its shape stays clear on a small sign. A star would stand for a quest giver."""
    p = Paper(256, 256, GRAIN)
    p.c.translate(126, 112)
    p.c.rotate(.6)

    def body():
        p.c.move_to(-16, -44)
        p.c.curve_to(-12, -56, 12, -56, 16, -44)
        p.c.curve_to(18, -10, 12, 20, 6, 52)
        p.c.line_to(-6, 52)
        p.c.curve_to(-12, 20, -18, -10, -16, -44)
        p.c.close_path()

    p.piece(lambda: p.round(-26, -62, 52, 9, 4), "honey", "wood", thick=2)         # propeller
    p.piece(lambda: p.round(-58, -16, 116, 26, 12), "coral", "paper", thick=2)     # lower wing
    p.piece(lambda: p.round(-28, 36, 56, 18, 8), "cream", "paper", thick=2)        # tail
    p.piece(body, "coral", "paper", thick=3)
    p.piece(lambda: p.round(-62, -34, 124, 28, 13), "cream", "paper", thick=4)     # upper wing
    return p


def speech():
    """Floats above speaking characters: a bubble of cream felt, with space for a picture of the topic."""
    p = Paper(192, 192, GRAIN)

    def bubble():
        p.round(14, 8, 164, 146, 62)
        p.poly(((116, 148), (96, 182), (76, 148)))
    p.piece(bubble, "cream", thick=4)
    p.stitch(lambda: p.round(23, 17, 146, 128, 54), "birch", 4)
    return p


def search():
    """Floats above a friend who searches: a wooden magnifying glass. The middle of the picture is the middle of the glass."""
    p = Paper(256, 256, GRAIN)

    def handle():
        p.c.save()
        p.c.translate(128, 128)
        p.c.rotate(math.pi / 4)
        p.round(52, -13, 84, 26, 12)
        p.c.restore()
    p.piece(handle, "walnut", "wood", thick=4)
    p.piece(lambda: ring(p, 66, 47), "honey", "wood", thick=4)
    p.disc(128, 128, 48)
    p.c.set_source_rgba(*rgb("sky", .3), .55)
    p.c.fill()
    p.c.new_sub_path()
    p.c.arc(128, 128, 33, math.pi * 1.05, math.pi * 1.45)
    p.c.set_source_rgba(1, 1, 1, .9)
    p.c.set_line_width(9)
    p.c.set_line_cap(cairo.LINE_CAP_ROUND)
    p.c.stroke()
    return p


def rays():
    """Rotates behind an item that was found. It is blended additively, so black is transparent."""
    p = Paper(256, 256, GRAIN)
    for i in range(12):
        p.c.save()
        p.c.translate(128, 128)
        p.c.rotate(i * math.pi / 6)
        long = 124 if i % 2 else 96
        light = cairo.RadialGradient(0, 0, 10, 0, 0, long)
        light.add_color_stop_rgba(0, 1, 1, 1, .85)
        light.add_color_stop_rgba(.35, 1, 1, 1, .5)
        light.add_color_stop_rgba(1, 1, 1, 1, 0)
        p.poly(((0, 0), (long, -18), (long, 18)))
        p.c.set_source(light)
        p.c.fill()
        p.c.restore()
    return p


def clock(face="cream"):
    """A wooden stopwatch. The game writes the seconds on it."""
    p = Paper(256, 256, GRAIN)
    p.piece(lambda: p.round(112, 14, 32, 30, 8), "walnut", "wood", thick=4)
    p.piece(lambda: p.disc(128, 134, 92), "birch", "wood", thick=6)
    p.piece(lambda: p.disc(128, 134, 74), face, "paper", thick=0)
    for i in range(12):
        a = i * math.pi / 6
        p.disc(128 + 64 * math.sin(a), 134 - 64 * math.cos(a), 5 if i % 3 else 7)
        p.c.set_source_rgba(*rgb("walnut"), .8)
        p.c.fill()
    return p


def clock_last():
    """The stopwatch in its last seconds. Not red: that would look like an alarm."""
    return clock("honey")


OUT.mkdir(parents=True, exist_ok=True)
for draw in (mark, glow, stitches, wool, pointer, button, button_plum, signpost, signboard, news, way_beach, way_garden, way_nimbrel_heights, way_crystal_lumenhall, way_saltmere_bay, way_flight_show, speech, search, rays, clock, clock_last):
    draw().surface.write_to_png(str(OUT / f"{draw.__name__.title().replace('_', '')}.png"))
