"""Boats, and everything else that floats or stands in the sea."""
from math import cos, pi, sin

from cloth import *


def hull(length=2.6, wide=.62, colour="coral", inside="birch"):
    """An open boat, bow towards -Y: painted strakes outside, ribs and benches inside."""
    stations, outer = 11, []
    for t in np.linspace(0, 1, stations):
        beam = wide * (sin(pi * min(.99, t * .78 + .02)) ** .6 if t else .03)
        low, high, y = .16 * (1 - t) ** 3 + .02, .50 + .24 * (1 - t) ** 2.2 + .05 * t ** 4, (t - .5) * length
        arc = [(1, high), (.97, high * .66 + low * .34), (.78, high * .3 + low * .7), (.36, low)]
        ringlet = [(x * beam, y, z) for x, z in arc]
        outer.append(ringlet + [(-x, y, z) for x, y, z in ringlet[::-1]])
    strakes = [
        sheet([row[i:i + 2] for row in outer], tone, WOOD).vary(.03)
        for i, tone in enumerate(("cream", colour, mix(colour, "ink", .18), mix(colour, "ink", .3),
                                  mix(colour, "ink", .18), colour, "cream"))
    ]
    lining = sheet([[(x * .90, y * .93, z + .03) for x, y, z in row][::-1] for row in outer], inside, WOOD)
    stern = outer[-1]
    board = cutout([(x, z) for x, _, z in stern], .07, colour, WOOD, 0).move(0, stern[0][1])
    rims = [tube([row[i] for row in outer], .045, "walnut") for i in (0, -1)]
    return join(strakes, lining, board, rims), outer


def rowing_boat(colour="teal"):
    """A rowing boat on the sand, with the oars across its benches."""
    shape, ribs = hull(2.9, .68, colour)
    seats = [box(ribs[i][0][0] * 1.8, .26, .06, "birch").vary(.06).move(0, ribs[i][0][1], .40) for i in (4, 7, 9)]
    blade = cutout([(-.09, 0), (.09, 0), (.1, .4), (0, .47), (-.1, .4)], .04, "cream", WOOD, .01).move(0, 0, 1.0)
    oar = join(tube([(0, 0, -.7), (0, 0, 1.05)], .03, "birch"), blade).turn(x=-90)
    oars = [oar.copy().turn(z=turn).move(x, .1, .54) for x, turn in ((-.12, 9), (.15, -14))]
    return join(shape, seats, oars,
                lathe([(.12, .1), (.2, .13), (.2, .2), (.1, .22)], "cream", FELT, 10).move(.1, -.75, .12)).turn(y=7).seat(0, -.29, .46, [(-1.2, -.2, 0)]).seat(0, .58, .46, [(-1.2, -1.1, 0)])


def raft():
    """A pirate's raft of logs and rope, with a barrel and a patched sail."""
    logs = [
        tube([(x, -1.1 + .1 * (i % 2), 0), (x, 1.1 - .08 * (i % 3), 0)], .17, "birch", WOOD, 8).vary(.1)
        for i, x in enumerate(np.arange(-1.0, 1.1, .33))
    ]
    bars = [tube([(-1.15, y, .18), (1.15, y, .18)], .06, "walnut") for y in (-.75, .75)]
    cloth = sheet([[(x, .16 * sin((x + .7) / 1.4 * pi) * (.4 + sin(z / 1.3 * pi)), z) for x in np.linspace(-.7, .7, 5)]
                   for z in np.linspace(0, 1.3, 5)], "cream")
    patch = [
        box(.3, .02, .3, tone, FELT, .008).turn(x=8, y=9).move(x, y, z)
        for x, y, z, tone in ((-.3, -.02, .55, "coral"), (.28, -.0, .2, "sky"))
    ]
    sail = join(both(cloth).turn(z=180), patch, [tube([(-.78, 0, z), (.78, 0, z)], .035, "walnut") for z in (0, 1.3)])
    mast = join(tube([(0, 0, 0), (0, 0, 2.3)], .05, "walnut"), flag(.5, "teal", .35).move(0, 0, 2.1))
    return join(logs, bars, mast.move(0, .35, .1), sail.move(0, .27, .75),
                barrel("coral").scale(.75).move(.7, -.1, .15),
                crate(.42).turn(z=25).move(-.65, -.2, .16))


def swan_boat(colour="white"):
    """A round white swan with two seats."""
    white = "FBF6EE"
    body = felt([
        Lump((0, .1, .22), .62, squash=(.82, 1.35, .55), colour=white),
        Lump((0, .95, .42), .16, (0, 1.15, .62), .07, white)
    ], .11, .06)
    neck = felt(
        lock([(0, -.62, .3), (0, -.95, .62), (0, -.86, 1.05), (0, -.72, 1.32), (0, -.86, 1.46)], (.2, .13, .15), white),
        .07, .03)
    beak = lathe([(.07, 0), (.055, .12), (0, .22)], "apricot", ENAMEL, 8).turn(x=102).move(0, -.98, 1.44)
    eyes = [ball(.026, "ink", ENAMEL, 7).move(*p) for p in drape(neck, [(x * .2, -.95, 1.52) for x in (-1, 1)], .002)]
    wings = [
        felt([
            Lump((x * .46, .1 + .24 * i, .48 + .05 * i),
                 .17 - .02 * i, (x * .50, .35 + .24 * i, .56 + .07 * i),
                 .07,
                 white,
                 squash=(.5, 1, 1)) for i in range(3)
        ], .07, .02) for x in (-1, 1)
    ]
    seats = [box(.56, .30, .14, "coral", FELT, .05, 2).move(0, y, .52) for y in (-.12, .40)
             ] + [box(.6, .12, .34, "coral", FELT, .05, 2).move(0, .62, .5)]
    return join(body, neck, beak, eyes, wings, seats,
                lathe([(.09, 0), (.11, .05), (0, .09)], "honey", ENAMEL, 8).move(0, -.78, .62))


def swim_deck():
    """A deck on barrels, with a ladder and a slide."""
    barrels = [tube([(x, -1.05, -.08), (x, 1.05, -.08)], .24, "coral", WOOD, 10) for x in (-.8, .8)]
    deck = [box(2.5, .27, .09, "birch", round=.02).vary(.08).move(0, -.98 + .28 * i, .14) for i in range(8)]
    path = curve([(-.55, .1, 1.45), (-1.0, .1, 1.38), (-1.6, .1, .75), (-2.2, .1, .22), (-2.75, .1, .12)], 4)
    rows = [[(x, y - .1 + .1, z + lift) for y, lift in ((.48, .20), (.40, .02), (-.20, .02), (-.28, .20))]
            for x, _, z in path]
    chute = both(sheet(rows, "honey", ENAMEL))
    rails = [tube([row[i] for row in rows], .035, "cream", ENAMEL, 5) for i in (0, 3)]
    tower_ = [tube([(x, y, .2), (x, y, 1.95)], .05, "teal") for x in (-.5, .35) for y in (-.32, .52)
              ] + [box(.98, .95, .08, "birch").move(-.08, .1, 1.36)]
    steps = [
        tube([(.38 + .10 * i, -.25, 1.2 - .26 * i), (.38 + .10 * i, .45, 1.2 - .26 * i)], .035, "birch")
        for i in range(4)
    ]
    sides = [tube([(.36, y, 1.36), (.78, y, .18)], .04, "teal") for y in (-.27, .47)]
    return join(barrels, deck, chute, rails, tower_, steps, sides,
                flag(.5, "coral", .4).move(.35, .52, 1.9),
                swim_ring("teal", .3).scale(.9).move(.7, -.7, .2))


def buoy(colour="coral"):
    float_ = lathe([(.2, -.3), (.42, -.05), (.42, .12), (.3, .24)], colour, ENAMEL, 14)
    band = lathe([(.425, -.02), (.435, .04), (.425, .1)], "cream", ENAMEL, 14)
    cage = [tube([(x, y, .2), (x * .35, y * .35, .95)], .03, "walnut") for x, y in around(4, .24, .4)]
    bell = lathe([(.13, .6), (.15, .62), (.08, .8), (0, .84)], "honey", ENAMEL, 10)
    return join(float_, band, cage, bell, ball(.09, "honey", GLOW, 8).move(0, 0, 1.0))


def whale():
    """A paper whale that comes up between the waves, with a fountain of felt."""
    skin = mix("deep", "sea", .35)
    back = felt([Lump((0, 0, -.35), 1.0, (1.35, .05, -.7), .55, skin, squash=(1.1, 1, .95))], .2, .05, PAPER)
    back.fade(mix("sea", "sky", .4), .2, .7, .45)
    half = [(0, -.1), (.16, .22), (.55, .42), (.95, .38), (.85, .72), (.45, .82), (.1, .62)]
    fluke = cutout(half + [(-x, z) for x, z in half[::-1] if x], .14, skin, PAPER, .04)
    stalk = tube(curve([(1.5, .1, -.5), (2.05, .1, -.2), (2.25, .1, .35)], 4),
                 (.42, .38, .34, .30, .26, .23, .2, .18, .17), skin, PAPER, 9)
    spout = [
        tube(curve([(0, 0, .5), (x * .15, y * .15, 1.1), (x * .45, y * .45, 1.15), (x * .56, y * .56, .9)], 2),
             (.07, .07, .07, .065, .06, .05, .03), "white", FELT, 5) for x, y in around(5)
    ]
    eyes = [ball(.07, "ink", ENAMEL, 8).move(*p) for p in drape(back, [(-.8, -1.2, .15)], 0)]
    smile = tube(drape(back, curve([(-1.3, -1.1, -.05), (-1.0, -1.4, -.12), (-.6, -1.5, -.02)], 4), .01), .02, "cream",
                 PAPER, 4)
    return join(back, stalk, fluke.turn(x=-25).move(2.25, .1, .25), join(spout).move(-.15, 0, 0), eyes, smile)


def surfboard(colour="teal", stripe="honey"):
    """A surfboard that stands in the sand, tail first."""
    half = [(.20, 0), (.29, .45), (.30, .95), (.22, 1.45), (.08, 1.75)]
    plan = half + [(-x, z) for x, z in half[::-1]]
    band = [(x * .34, .06 + z * .93) for x, z in plan]
    return join(cutout(plan, .11, colour, ENAMEL, .035), cutout(band, .13, "cream", ENAMEL, .01),
                cutout([(x * .45, .1 + z * .9) for x, z in band], .15, stripe, ENAMEL,
                       .01)).turn(x=-9).move(0, 0, -.12)


def lobster_pot():
    """A wicker dome with a rope, and no lobster in it."""
    arc = np.linspace(0, pi, 9)
    basket = sheet([[(.31 * cos(a), y, .31 * sin(a) + .05) for a in arc[::-1]] for y in np.linspace(-.42, .42, 5)],
                   mix("walnut", "ink", .3), WOOD)
    ribs = [
        tube([(.34 * cos(a), y, .34 * sin(a) + .05) for a in arc], .035, "birch", WOOD, 5)
        for y in (-.42, -.14, .14, .42)
    ]
    bars = [
        tube([(.345 * cos(a), -.44, .345 * sin(a) + .05), (.345 * cos(a), .44, .345 * sin(a) + .05)], .024, "oat", WOOD,
             4) for a in arc[1:-1]
    ]
    ends = [
        cutout([(.31 * cos(a), .31 * sin(a) + .05) for a in arc], .03, mix("walnut", "ink", .2), WOOD, 0).move(0, y)
        for y in (-.43, .43)
    ]
    return join(box(.74, .94, .07, "birch"), basket, ribs, bars, ends,
                lathe([(.13, 0), (.17, .03), (.17, .08), (.1, .1)], "coral", FELT, 9).move(.1, -.1, .40))


def pier(length=4.2, wide=2.3):
    """A stretch of jetty with posts and rope on both sides; the next one joins at y = length."""
    out = [boardwalk(length, wide)]
    post = lathe([(.12, -1.0), (.12, .52), (.16, .56), (.15, .66), (0, .70)], "walnut", WOOD, 8)
    rope = tube([(0, 2.1 * t, .52 - .5 * t * (1 - t)) for t in np.linspace(0, 1, 6)], .03, "cream", FELT, 4)
    for x in (-wide / 2 - .02, wide / 2 + .02):
        out += [join(post, rope).copy().move(x, y + .02) for y in (0, 2.1)]
    beam = [tube([(x, 0, -.05), (x, length, -.05)], .08, "walnut", WOOD, 5) for x in (-.8, .8)]
    return join(out, beam).move(0, 0, -.09)


def jetty_head(size=4.4):
    """The broad end of the jetty; it joins at y = 0."""
    post = lathe([(.14, -1.0), (.14, .55), (.18, .59), (.17, .70), (0, .75)], "walnut", WOOD, 8)
    half, out = size / 2, [boardwalk(size, size)]
    corners = [(-half, 0), (-half, half), (-half, size), (0, size), (half, size), (half, half), (half, 0)]
    for a, b in zip(corners, corners[1:]):
        out.append(
            tube([(a[0] + (b[0] - a[0]) * t, a[1] + (b[1] - a[1]) * t, .55 - .5 * t * (1 - t))
                  for t in np.linspace(0, 1, 6)], .03, "cream", FELT, 4))
    return join(out, [post.copy().move(x, y) for x, y in corners]).move(0, 0, -.09)


def lighthouse():
    """Rings of painted wood, a gallery and a warm lamp under a paper hat."""
    out, height = [], 5.2
    for i in range(5):
        low, high = (1.0 - .42 * k / 5 for k in (i, i + 1))
        z = .3 + i * (height - .3) / 5
        out.append(lathe([(low, z), (high, z + (height - .3) / 5)], ("cream", "coral")[i % 2], WOOD, 20))
    rail = [tube([(x, y, height + .05), (x, y, height + .42)], .03, "deep") for x, y in around(9, .78)]
    hoop = tube([(x, y, height + .42) for x, y in ring(around(14, .78))], .035, "deep")
    hat = lathe([(.68, height + 1.0), (.70, height + 1.04), (.35, height + 1.4), (.06, height + 1.62),
                 (0, height + 1.7)], "deep", PAPER, 14)
    light = lathe([(.40, height + .08), (.44, height + .5), (.40, height + 1.02)], "FFE3A0", GLOW, 12)
    bars = [tube([(x, y, height + .08), (x, y, height + 1.04)], .03, "deep") for x, y in around(6, .45)]
    panes = [window(.3, .42).move(0, -r - .02, z).turn(z=a) for a, z, r in ((-12, 1.75, .84), (20, 3.3, .72))]
    return join(out, lathe([(1.25, 0), (1.28, .1), (1.2, .32)], "stone", WOOD, 18),
                lathe([(.8, height - .12), (.86, height), (.86, height + .07), (.4, height + .09)], "cream", WOOD, 18),
                rail, hoop, join(light, bars, hat, ball(.1, "honey", ENAMEL, 8).move(0, 0, height + 1.72)).bone("lamp"), panes,
                opening(.6, 1.15, "cream", "teal").move(0, -1.0, .3))
