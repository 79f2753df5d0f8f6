"""Draws the topics of conversations for speech bubbles: a picture for each topic of `art/sound/townsfolk.txt`, cut out of paper and felt.

/usr/bin/python3 art/screens/talk.py content        (needs python3-cairo)
"""
import math
import sys
from pathlib import Path

HERE = Path(__file__).parent
sys.path.append(str(HERE.parent / "kit"))
from interface import Paper  # noqa: E402

content = Path(sys.argv[1])
GRAIN = str(content / "looks" / "Textures" / "Grain.png")
OUT = content / "townsfolk" / "Textures" / "Talk"
SIZE = 128


def curve(p, start, *bends):
    """A closed outline of curves, each with two control points and its end."""
    p.c.new_sub_path()
    p.c.move_to(*start)
    for a, b, end in bends:
        p.c.curve_to(*a, *b, *end)
    p.c.close_path()


def oval(p, x, y, w, h, turn=0):
    p.c.save()
    p.c.translate(x, y)
    p.c.rotate(turn)
    p.c.scale(w, h)
    p.disc(0, 0, 1)
    p.c.restore()


def dots(p, colour, *discs):
    for x, y, r in discs:
        p.fill(lambda x=x, y=y, r=r: p.disc(x, y, r), colour)


def sun(p):
    for i in range(10):
        a = i * math.tau / 10
        p.piece(lambda a=a: p.disc(64 + 47 * math.cos(a), 62 + 47 * math.sin(a), 8.5), "apricot", thick=2)
    p.piece(lambda: p.disc(64, 62, 32), "honey", thick=3)


def heart(p):
    p.piece(lambda: curve(p, (64, 112), ((20, 78), (8, 58), (12, 38)), ((18, 10), (54, 10), (64, 36)), ((74, 10), (110, 10), (116, 38)), ((120, 58), (108, 78), (64, 112))), "coral", thick=4)


def sea(p):
    """Three rows of paper waves."""
    def row(y, shift, low):
        p.c.new_sub_path()
        p.c.move_to(10, y)
        for i in range(3):
            x = 10 + i * 36
            p.c.curve_to(x + 6 + shift, y - 24, x + 30 + shift, y - 24, x + 36, y)
        p.c.line_to(118, low - 10)
        p.c.curve_to(118, low, 112, low, 108, low)
        p.c.line_to(20, low)
        p.c.curve_to(12, low, 10, low, 10, low - 10)
        p.c.close_path()
    for y, shift, tone in ((42, 4, "white"), (50, 4, "sky"), (72, -4, "sea"), (92, 4, "deep")):
        p.piece(lambda y=y, shift=shift: row(y, shift, 112), tone, "paper", thick=2)


def way(p):
    """A path over a hill: let's go for a walk."""
    p.piece(lambda: p.round(87, 34, 9, 34, 3), "walnut", "wood", thick=1)
    p.piece(lambda: p.disc(92, 30, 22), "moss", thick=3)
    p.piece(lambda: curve(p, (8, 112), ((10, 74), (40, 52), (68, 52)), ((96, 52), (118, 74), (120, 112)), ((90, 118), (38, 118), (8, 112))), "leaf", thick=3)
    p.piece(lambda: curve(p, (34, 115), ((40, 96), (80, 92), (76, 80)), ((74, 70), (54, 68), (60, 53)), ((62, 52), (66, 52), (70, 52)), ((68, 64), (98, 66), (98, 82)), ((98, 98), (76, 100), (72, 116))), "cream", "paper", thick=0)


def bread(p):
    p.piece(lambda: oval(p, 64, 68, 54, 31, -.22), "apricot", thick=4)
    for x, y in ((34, 76), (54, 70), (74, 65), (94, 59)):
        p.line([(x - 6, y + 9), (x + 6, y - 13)], "cream", 8)


def gull(p):
    """The face of a gull in front of the sky."""
    p.piece(lambda: p.disc(64, 64, 52), "sky", "paper", thick=3)
    p.piece(lambda: curve(p, (30, 112), ((30, 60), (34, 26), (62, 26)), ((90, 26), (94, 60), (94, 112)), ((74, 120), (50, 120), (30, 112))), "white", thick=2)
    p.piece(lambda: curve(p, (46, 62), ((58, 54), (70, 54), (82, 62)), ((78, 76), (70, 84), (64, 86)), ((58, 84), (50, 76), (46, 62))), "honey", "paper", thick=2)
    dots(p, "ink", (48, 52, 5.5), (80, 52, 5.5))


def carrot(p):
    for x, y, turn in ((76, 26, -.5), (92, 24, .2), (104, 38, .9)):
        p.piece(lambda x=x, y=y, turn=turn: oval(p, x, y, 8, 20, turn), "moss", thick=2)
    p.piece(lambda: curve(p, (18, 112), ((22, 80), (46, 40), (72, 36)), ((92, 36), (98, 52), (92, 64)), ((80, 86), (44, 110), (18, 112))), "apricot", thick=4)
    for x, y in ((52, 64), (70, 82), (46, 88)):
        p.line([(x - 6, y - 4), (x + 6, y + 5)], "coral", 5)


def sprout(p):
    """A plant in soft earth."""
    p.piece(lambda: p.round(60, 48, 8, 46, 4), "moss", thick=1)
    for side in (-1, 1):
        p.piece(lambda side=side: curve(p, (64, 60), ((64 + side * 8, 26), (64 + side * 30, 18), (64 + side * 48, 24)), ((64 + side * 46, 48), (64 + side * 26, 62), (64, 60))), "leaf", thick=3)
    p.piece(lambda: curve(p, (10, 108), ((20, 76), (44, 78), (64, 78)), ((84, 78), (108, 76), (118, 108)), ((90, 114), (38, 114), (10, 108))), "walnut", thick=4)


def toadstool(p):
    p.piece(lambda: curve(p, (50, 60), ((54, 80), (46, 100), (44, 110)), ((56, 116), (72, 116), (84, 110)), ((82, 100), (74, 80), (78, 60))), "oat", thick=3)
    p.piece(lambda: curve(p, (10, 68), ((8, 30), (36, 12), (64, 12)), ((92, 12), (120, 30), (118, 68)), ((90, 80), (38, 80), (10, 68))), "coral", thick=4)
    dots(p, "white", (36, 46, 9), (66, 32, 10), (94, 48, 8.5), (62, 62, 7.5))


def tea(p):
    p.piece(lambda: oval(p, 60, 106, 46, 9), "honey", "paper", thick=3)
    p.piece(lambda: (p.disc(98, 70, 18), p.c.new_sub_path(), p.c.arc_negative(98, 70, 9, math.tau, 0), p.c.close_path()), "teal", "paper", thick=3)
    p.piece(lambda: curve(p, (18, 52), ((18, 90), (34, 104), (60, 104)), ((86, 104), (102, 90), (102, 52))), "teal", "paper", thick=4)
    dots(p, "cream", (40, 74, 6), (62, 84, 6), (80, 70, 6))
    for x in (44, 72):
        p.c.move_to(x, 40)
        p.c.curve_to(x - 12, 30, x + 12, 22, x, 10)
        p.c.set_source_rgb(.6, .64, .72)
        p.c.set_line_width(7)
        p.c.stroke()


def bee(p):
    for x, y, turn in ((56, 34, -.35), (82, 34, .35)):
        p.piece(lambda x=x, y=y, turn=turn: oval(p, x, y, 17, 26, turn), "sky", "paper", thick=2)
    body = lambda: oval(p, 64, 76, 50, 34)
    p.piece(body, "honey", thick=4)
    p.c.save()
    body()
    p.c.clip()
    for x in (62, 88):
        p.line([(x, 30), (x, 120)], "ink", 13)
    p.c.restore()
    dots(p, "ink", (34, 70, 6))


def hat(p):
    """A hat that the wind has taken."""
    for y, begin, end in ((26, 12, 48), (104, 14, 74), (116, 44, 98)):
        p.line([(begin, y), (end, y)], "sea", 7)
    p.piece(lambda: oval(p, 68, 76, 52, 17, -.25), "honey", thick=4)
    p.piece(lambda: curve(p, (40, 76), ((34, 34), (50, 22), (64, 20)), ((82, 18), (94, 34), (94, 62)), ((80, 76), (56, 82), (40, 76))), "honey", thick=1)
    p.piece(lambda: curve(p, (39, 64), ((56, 72), (80, 66), (93, 50)), ((94, 56), (94, 60), (94, 64)), ((80, 80), (56, 84), (40, 78))), "coral", "paper", thick=1)


def house(p):
    p.piece(lambda: p.round(26, 56, 76, 56, 4), "white", "paper", thick=3)
    p.piece(lambda: p.poly(((64, 10), (116, 62), (12, 62))), "coral", "paper", thick=4)
    p.piece(lambda: p.round(51, 76, 26, 36, 10), "teal", "wood", thick=2)


def candy(p):
    """A cloud of sugar."""
    p.piece(lambda: p.poly(((52, 72), (76, 72), (66, 122), (62, 122))), "honey", "paper", thick=2)
    for x, y, r in ((64, 28, 20), (44, 38, 22), (84, 38, 22), (64, 70, 21), (40, 62, 21), (88, 62, 21), (64, 50, 22)):
        p.piece(lambda x=x, y=y, r=r: p.disc(x, y, r), "rose", thick=2)


def bridge(p):
    """A bridge that sings."""
    for i in range(4):
        x, y = 20 + i * 29, 100 + 12 * math.sin(i * math.pi / 3)
        p.piece(lambda x=x, y=y: p.round(x - 13, y - 12, 26, 20, 5), "birch", "wood", thick=4)
    for x, y in ((42, 64), (86, 56)):
        p.piece(lambda x=x, y=y: oval(p, x, y, 15, 12, -.3), "plum", "paper", thick=2)
    p.piece(lambda: p.poly(((48, 18), (100, 8), (100, 56), (91, 56), (91, 27), (57, 34), (57, 64), (48, 64))), "plum", "paper", thick=2)


def balloon(p):
    p.piece(lambda: p.round(50, 98, 28, 20, 5), "walnut", "wood", thick=3)
    for x in (54, 74):
        p.line([(x, 78), (x, 98)], "walnut", 3)
    hull = lambda: curve(p, (64, 8), ((120, 8), (112, 62), (78, 86)), ((72, 88), (56, 88), (50, 86)), ((16, 62), (8, 8), (64, 8)))
    p.piece(hull, "coral", "paper", thick=4)
    p.c.save()
    hull()
    p.c.clip()
    p.fill(lambda: oval(p, 64, 46, 17, 44), "cream")
    p.c.restore()


OUT.mkdir(parents=True, exist_ok=True)
for draw in (sun, heart, sea, way, bread, gull, carrot, sprout, toadstool, tea, bee, hat, house, candy, bridge, balloon):
    paper = Paper(SIZE, SIZE, GRAIN)
    draw(paper)
    paper.surface.write_to_png(str(OUT / f"{draw.__name__.title()}.png"))
