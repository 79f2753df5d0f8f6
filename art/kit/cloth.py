"""Striped cloth for sunny days: parasols, towels, tents, kites."""
from math import cos, pi, sin

from props import *

SAND = "F3DDB3"


def both(shape):
    """Adds the back of a sheet, so that it is visible from behind, too."""
    back = shape.copy()
    back.faces, back.normals = back.faces[:, ::-1], -back.normals
    return join(shape, back)


def ring(points):
    """A closed path."""
    return [*points, points[0]]


def flag(height=1, colour="coral", size=.4):
    cloth = cutout([(0, -.30 * size), (size, 0), (0, .30 * size)], .02, colour, FELT, 0)
    return join(tube([(0, 0, 0), (0, 0, height)], .018, "walnut"), cloth.move(0, 0, height - .32 * size))


def canopy(radius=1.3, rise=.6, cloth=("coral", "cream"), gores=10, hem=.15):
    """A cloth roof sewn from wedges, each hanging a little between its ribs, with a scalloped hem."""
    out, step = [], 2 * pi / gores
    for i in range(gores):
        spread = [(i + part / 4) * step for part in range(5)]
        sag = [sin(part / 4 * pi) for part in range(5)]

        def row(r, z, slack=0):
            return [(r * cos(a), r * sin(a), z - slack * s) for a, s in zip(spread, sag)]

        wedge = sheet([row(radius * r, rise * (1 - r ** 1.7), .05 * r) for r in (1, .75, .45, .05)])
        border = sheet([row(radius * 1.01, -hem * .45, hem * .55), row(radius, 0, .05)])
        out += [wedge.paint(cloth[i % len(cloth)]), border.paint(mix(cloth[i % len(cloth)], "plum", .06))]
    return both(join(out))


def parasol(colour="coral", other="cream", tilt=12):
    heap = lathe([(.34, -.02), (.2, .06), (.05, .1)], SAND, PAPER, 10)
    pole = lathe([(.045, 0), (.045, 1.5), (.04, 2.3)], "birch", WOOD, 8)
    knob = lathe([(.05, 0), (.08, .03), (.075, .1), (0, .15)], "honey", WOOD, 8)
    return join(heap,
                join(pole,
                     canopy(1.35, .55, (colour, other)).move(0, 0, 1.75), knob.move(0, 0, 2.29)).turn(x=tilt))


def folded_parasol(colour="sea"):
    """A parasol, closed and stuck into the sand."""
    pole = lathe([(.04, 0), (.04, 2.3)], "birch", WOOD, 8)
    cloth = lathe([(.05, .75), (.17, .78), (.15, 1.3), (.07, 2.15)], "cream", FELT, 12).stripes((colour, "cream"), 12)
    strap = lathe([(.165, 1.1), (.175, 1.13), (.165, 1.17)], "honey", FELT, 12)
    return join(pole, cloth, strap, ball(.07, "honey", WOOD, 8).move(0, 0, 2.3)).turn(x=5, y=6)


def towel(colour="sea", other="cream"):
    """A towel that lies on the sand in soft waves, one corner folded over."""
    out, bands = [], 9
    for i in range(bands):
        y0, y1 = (-.9 + 1.8 * (i + k) / bands for k in (0, 1))
        rows = [[(x, y, .05 + .022 * sin(x * 5 + y * 3) - (.06 if abs(x) > .5 else 0))
                 for x in (-.52, -.5, -.17, .17, .5, .52)] for y in np.linspace(y0, y1, 3)]
        out.append(sheet(rows, (colour, other)[i % 2], FELT))
    thread = tube([(0, 0, .04), (0, .09, .01)], .016, other, FELT, 3)
    fringe = [thread.copy().turn(z=180 * (y < 0)).move(x, y) for x in np.linspace(-.45, .45, 8) for y in (-.9, .9)]
    roll = lathe([(.02, -.5), (.12, -.49), (.13, -.3), (.12, 0), (.13, .3), (.12, .49), (.02, .5)], other, FELT, 9)
    return join(out, fringe, roll.turn(y=90).move(0, .72, .14))


def deck_chair(colour="coral", other="cream"):
    """A striped sling in a folding frame."""
    sling = [(-.62, .36), (-.40, .24), (-.12, .22), (.18, .42), (.42, .74), (.60, 1.06)]
    path, out = curve([(0, y, z) for y, z in sling], 2), []
    for i in range(5):
        x0, x1 = (-.35 + .14 * (i + k) for k in (0, 1))
        out.append(both(sheet([[(x0, y, z), (x1, y, z)] for _, y, z in path], (colour, other)[i % 2], FELT)))
    for x in (-.42, .42):
        out += [
            tube([(x, -.66, .36), (x, .62, .02)], .035, "birch"),
            tube([(x, -.45, .02), (x, .64, 1.10)], .035, "birch")
        ]
    return join(out,
                [tube([(-.45, y, z), (.45, y, z)], .04, "walnut") for y, z in ((-.62, .36), (.60, 1.06), (.56, .06))]).seat(0, 0, .42, [(0, -1.05, 0)])


def hammock():
    """A hammock between two stout posts."""
    posts = [tube([(x * 1.55, 0, -.05), (x * 1.7, 0, 1.5)], .08, "walnut") for x in (-1, 1)]
    out = []
    for i in range(6):
        y0, y1 = (-.42 + .14 * (i + k) for k in (0, 1))
        rows = [[(x, y * (1 - (abs(x) / 1.25) ** 4 * .7), .42 + .62 * (x / 1.25) ** 2 + .5 * y * y)
                 for y in (y0, y1)][::-1] for x in np.linspace(-1.25, 1.25, 9)]
        out.append(both(sheet(rows, ("teal", "cream")[i % 2], FELT)))
    ropes = [tube([(x * 1.2, y, 1.0), (x * 1.67, 0, 1.3)], .02, "cream", FELT, 4) for x in (-1, 1) for y in (-.12, .12)]
    return join(posts,
                join(out, ropes,
                     box(.34, .5, .14, "coral", FELT, .06, 2).turn(y=24).move(-.85, 0, .74)).bone("cloth")).seat(0, 0, .55, [(0, -1, 0)])


def tent(colour="coral", other="cream"):
    """Sewn stripes over two poles, one flap folded back."""
    out, long, half, high = [], 2.3, 1.0, 1.45
    for side in (-1, 1):
        for i in range(6):
            y0, y1 = (-long / 2 + long * (i + k) / 6 for k in (0, 1))
            rows = [[(side * half * (t + .10 * sin(t * pi)), y, high * (1 - t)) for y in (y0, y1)][::side]
                    for t in (1, .66, .33, 0)]
            out.append(both(sheet(rows, (colour, other)[i % 2], FELT)))
    back = cutout([(-half, 0), (half, 0), (0, high)], .04, other, FELT, 0).move(0, long / 2 - .04)
    flap = cutout([(half * .16, high * .80), (half * .98, 0), (half * .52, 0)], .04, mix(colour, "cream", .25), FELT, 0)
    inside = cutout([(-half * .9, .01), (half * .9, .01), (0, high * .9)], .03, mix(colour, "plum", .6), FELT,
                    0).move(0, -long / 2 + .5)
    poles = [tube([(0, y, 0), (0, y, high + .28)], .045, "birch") for y in (-long / 2 - .02, long / 2 + .02)]
    pegs = [
        join(tube([(x * 1.02, y, .35), (x * 1.42, y * 1.12, .03)], .014, "cream", FELT, 3),
             ball(.05, "walnut", WOOD, 6).move(x * 1.42, y * 1.12, .04)) for x in (-1, 1) for y in (-.9, .9)
    ]
    return join(out, back, inside, poles, pegs,
                flap.copy().move(0, -long / 2 - .03),
                flap.scale(-1, 1, 1).move(0, -long / 2 - .03),
                box(1.2, .9, .12, "honey", FELT, .05, 2).move(0, -.6, .01),
                flag(.45, "honey", .36).move(0, -long / 2, high + .2))


def washing():
    """A washing line: towels and a bathing suit dry in the wind."""
    posts = [
        lathe([(.14, 0), (.15, .04), (.05, .1), (.045, 1.65), (0, 1.75)], "cream", WOOD, 8).move(x) for x in (-1.7, 1.7)
    ]
    cord = [(x, 0, 1.62 - .14 * (1 - (x / 1.7) ** 2)) for x in np.linspace(-1.7, 1.7, 9)]
    out = []
    for x, wide, long, tones in ((-1.0, .75, .95, ("coral", "cream")), (0, .7, .8, ("sea", "cream")),
                                 (.95, .72, 1.0, ("honey", "cream"))):
        for i in range(5):
            rows = [[(x + u, .05 * sin(u * 9 + x) * k * 4 - .1 * k, 1.52 - long * (i + k2) / 5)
                     for u in np.linspace(-wide / 2, wide / 2, 4)] for k, k2 in (((i + 1) / 5, 1), (i / 5, 0))]
            out.append(both(sheet(rows, tones[i % 2], FELT)))
        out += [box(.05, .06, .11, "birch", round=.01).move(x + u, 0, 1.47) for u in (-wide / 2 + .06, wide / 2 - .06)]
    return join(posts, tube(cord, .014, "cream", FELT, 4), join(out).bone("wash"))


def kite(colour="coral", other="honey", high=3.4):
    """A kite that pulls at its peg. Its tail has paper bows."""
    four = [(0, -.62), (.46, .12), (0, .55), (-.46, .12)]
    sails = [cutout([(0, .12), four[i - 1], four[i]], .03, (colour, other)[i % 2], PAPER, 0) for i in range(4)]
    spars = [tube([(0, -.03, -.62), (0, -.03, .55)], .018), tube([(-.46, -.03, .12), (.46, -.03, .12)], .018)]
    tail = curve([(0, 0, -.62), (.14, .1, -1.0), (-.08, .2, -1.35), (.12, .3, -1.7)], 3)
    bow = join([cutout([(0, 0), (x, .07), (x, -.07)], .02, "cream", PAPER, 0) for x in (-.13, .13)])
    sail = join(sails, spars, tube(tail, .012, "cream", FELT, 3),
                [bow.copy().turn(y=20 * i).move(*tail[i]) for i in (3, 5, 7, 9)])
    string = curve([(0, 0, .2), (.5, .3, high * .45), (1.2, .8, high)], 4)
    peg = lathe([(.05, -.02), (.07, .2), (.1, .24), (0, .28)], "walnut", WOOD, 8)
    return join(
        peg,
        join(tube(string, .011, "cream", FELT, 3),
             sail.turn(x=-38, y=14).move(1.2, .8, high + .1)).bone("kite"))


def bunting_line(length=5):
    """Two thin posts with flags between them."""
    post = lathe([(.13, 0), (.14, .04), (.045, .1), (.04, 1.95), (.07, 1.99), (0, 2.08)], "cream", WOOD, 8)
    return join(post,
                post.copy().move(length),
                bunting((0, 0, 1.98), (length, 0, 1.98), .35, round(length * 1.7)).bone("flags")).move(-length / 2)


def swim_ring(colour="coral", radius=.4):
    """A fat felt ring in eight pieces."""
    arcs = [
        tube([(radius * cos(a), radius * sin(a), .13)
              for a in np.linspace(i, i + 1, 4) * pi / 4], .135, (colour, "cream")[i % 2], FELT, 7) for i in range(8)
    ]
    return join(arcs)
