"""Sand, shells, stones and plants of a beach."""
from math import cos, pi, sin

from cloth import *

DAMP = "DDB684"  # wet sand


def keep(radius=.2, height=.4, pennant=None):
    """A tower from a bucket: teeth on top."""
    colour = "E8C48A"
    wall = lathe([(radius * 1.06, 0), (radius * .92, height), (radius * 1.04, height + .02),
                  (radius * 1.02, height + .07), (0, height + .07)], colour, PAPER, 12)
    teeth = [
        box(.09, .07, .09, colour, PAPER, .015).turn(z=i * 60).move(x, y, height + .05)
        for i, (x, y) in enumerate(around(6, radius * .82))
    ]
    mast = [flag(.42, pennant, .24).move(0, 0, height + .05)] if pennant else []
    return join(wall, teeth, mast).vary(.03)


def sand_castle():
    """Four towers, a keep, a gate, shells on the walls and a moat with a plank over it."""
    colour, spots = "E8C48A", ((-.62, -.5), (.62, -.5), (.66, .55), (-.66, .55))
    out = [
        lathe([(1.28, -.02), (1.2, .03), (1.14, .015)], DAMP, PAPER, 22),
        lathe([(1.17, 0), (1.15, .022)], "9FD3CB", PAPER, 22),
        lathe([(.96, 0), (.93, .05), (.88, .075)], mix(SAND, DAMP, .4), PAPER, 20)
    ]
    for i, (x, y) in enumerate(spots):
        (u, v), turn = spots[i - 1], i * 90
        wall = box(math.dist((x, y), (u, v)), .16, .3, colour, PAPER, .03)
        out += [
            keep(.21, .42, ("coral", None, "teal", None)[i]).move(x, y),
            wall.turn(z=math.degrees(math.atan2(y - v, x - u))).move((x + u) / 2, (y + v) / 2)
        ]
    shells = [scallop(tone, .14).turn(x=90).move(x, -.62, .24) for x, tone in ((-.33, "rose"), (.33, "cream"))]
    gate = opening(.2, .26, colour, mix(DAMP, "walnut", .5), PAPER).move(0, -.57, .02)
    bridge = [box(.3, .09, .04, "birch", round=.01).vary(.1).move(0, -1.2 + .1 * i, .05) for i in range(5)]
    return join(out, shells, gate, bridge, keep(.3, .62, "honey").move(0, .08))


def little_castle():
    return join(
        keep(.2, .26).move(-.24, 0),
        keep(.18, .22).move(.22, .08),
        keep(.17, .4, "sea").move(0, .3),
        lathe([(.62, -.02), (.5, .03), (.3, .05)], mix(SAND, DAMP, .4), PAPER, 14).move(0, .1))


def bucket(colour="coral"):
    """With a spade in it."""
    pail = lathe([(.15, 0), (.16, .02), (.22, .32), (.235, .33), (.235, .37), (.2, .36), (.15, .1)], colour, ENAMEL, 14)
    handle = tube([(.23 * cos(a), -.02, .35 - .17 * sin(a)) for a in np.linspace(0, pi, 7)], .016, "cream", FELT, 4)
    blade = cutout([(-.09, .16), (.09, .16), (.1, -.02), (0, -.12), (-.1, -.02)], .035, "honey", ENAMEL, .01)
    spade = join(blade.move(0, 0, .12), tube([(0, 0, .25), (0, 0, .66)], .022, "birch"),
                 tube([(-.07, 0, .66), (.07, 0, .66)], .025, "walnut"))
    return join(pail, handle.move(0, -.03), lathe([(.19, .22), (.1, .29)], SAND, PAPER, 10),
                spade.turn(x=-14, y=16).move(.03, .02, .1))


def drawing():
    """A sun that was drawn in the sand with a stick."""

    def groove(path):
        return tube([(x, y, .0) for x, y in path], .045, "D7B079", PAPER, 5).scale(1, 1, .35)

    face = [
        groove(ring(around(22, .62))),
        groove([(.30 * sin(a), -.08 - .24 * cos(a)) for a in np.linspace(-1.1, 1.1, 8)])
    ]
    face += [groove([(x - .03, .18), (x + .03, .20)]) for x in (-.2, .2)]
    return join(face, [
        groove([(x * .78, y * .78), (x * (1.1 + .12 * (i % 2)), y * (1.1 + .12 * (i % 2)))])
        for i, (x, y) in enumerate(around(12))
    ]).move(0, 0, .012)


def hoofprints():
    """A trail in the sand: dents with a pale rim, left and right."""
    out = []
    for i in range(7):
        x, y = (.14 if i % 2 else -.14) + .05 * sin(i), i * .30
        print_ = [(.085 * cos(a), .09 * sin(a)) for a in np.linspace(-.9, pi + .9, 9)]
        out.append(cutout(print_, .012, "DDBB88", PAPER, 0).turn(x=-90).move(x, y, .014))
    return join(out)


def raked():
    """Rings that were raked in the sand: a dark groove, and the pale ridge beside it. The origin is the middle. The sand is trodden down at the entrance."""
    out = []
    for i, radius in enumerate((2.45, 2.7, 2.95, 3.2, 3.45)):
        for low, high in ((-62, 32), (66, 196), (226, 284)):
            angles = np.radians(np.arange(low + 3 * (i % 2), high - 4 * (i % 3), 5))
            for off, wide, tone in ((0, .045, "E3C08D"), (.09, .05, "FBE9C6")):
                line = [((radius + off + .03 * sin(9 * a + i)) * cos(a), (radius + off + .03 * sin(9 * a + i)) * sin(a)) for a in angles]
                out.append(sheet([[(x * (1 - side * wide / radius), y * (1 - side * wide / radius), .012 if side else .026) for x, y in line] for side in (-1, 0, 1)], tone, PAPER))
    return join(out)


def rake():
    """A rake that lies on its back, so that its teeth are out of the way."""
    handle = tube([(0, 0, .07), (.02, .8, .08), (0, 1.6, .06)], .04, "birch", WOOD, 8)
    teeth = [lathe([(.035, 0), (.02, .14), (0, .15)], "birch", WOOD, 6).move(x, 1.62, .08) for x in np.linspace(-.32, .32, 6)]
    return join(handle, box(.78, .11, .09, "coral", round=.03).move(0, 1.62, .02), teeth, lathe([(.055, -.08), (.055, .08)], "coral", WOOD, 8).turn(x=90).move(0, .12, .07))


def scallop(colour="rose", size=.2):
    """A fan shell lying on its back edge, pale ribs like a pleated paper."""
    ribs, out = 7, []
    for i in range(ribs):
        a, b = (pi * (i + k) / ribs for k in (.02, .98))
        middle = (a + b) / 2
        out.append(
            sheet([[(size * cos(a), size * sin(a), .04 * size),
                    (size * 1.1 * cos(middle), size * 1.1 * sin(middle), .2 * size),
                    (size * cos(b), size * sin(b), .04 * size)][::-1],
                   [(size * .1 * cos(a), 0, .35 * size), (0, 0, .5 * size), (size * .1 * cos(b), 0, .35 * size)][::-1]],
                  mix(colour, "cream", i % 2 * .45), ENAMEL))
    hinge = box(size * .5, size * .25, size * .3, mix(colour, "cream", .3), ENAMEL, .02)
    return join(both(join(out)), hinge.move(0, -.03))


def snail(colour="apricot"):
    """A turret shell like Coralie's horn, but lost on the beach."""
    whorls = [(r * (1 - i / 6.4), i * .085 + z) for i in range(6) for r, z in ((.11, 0), (.135, .04))]
    shape = lathe(whorls + [(0, .54)], "cream", ENAMEL, 10)
    shape.colours[:] = [mix("cream", colour, .8 * (round(z / .0425) % 2 == 0)) for z in shape.verts[:, 2]]
    return shape.turn(y=82).move(-.2, 0, .12)


def starfish(colour="coral"):
    """Five plump arms with sewn dots."""
    body = felt([Lump((0, 0, .05), .10, (x, y, .03), .05, colour) for x, y in around(5, .27, .3)], .066,
                .02).scale(1, 1, .7)
    spots = [(0, 0, .3)] + [(x, y, .3) for r in (.12, .21) for x, y in around(5, r, .3)]
    return join(body, [ball(.022, "cream", ENAMEL, 4).move(*p) for p in drape(body, spots, .004)])


def shells():
    """A handful of shells that the sea has left behind."""
    return join(
        scallop("rose", .17).turn(z=30),
        scallop("lilac", .12).turn(z=-70).move(.42, .1),
        snail("apricot").scale(.55).turn(z=110).move(.1, .4), [
            ball(r, tone, PAPER, 7).scale(1.2, 1, .5).move(x, y, .03)
            for x, y, r, tone in ((-.3, .2, .09, "stone"), (-.4, -.05, .06, "slate"), (.3, -.25, .07, "cream"),
                                  (-.1, -.32, .05, "stone"))
        ])


def crab(colour="coral"):
    """A crab that lives in the rock pools."""
    body = felt([Lump((0, 0, .14), .17, squash=(1.35, 1, .7), colour=colour)], .05, .02)
    out = [body]
    for x in (-1, 1):
        out += [
            tube([(x * .16, -.06, .14), (x * .30, -.18, .17), (x * .28, -.28, .2)], .035, colour, FELT, 5),
            felt([Lump((x * .28, -.34, .21), .07, squash=(.8, 1.2, .7), colour=mix(colour, "brick", .3))], .04),
            tube([(x * .06, -.10, .2), (x * .06, -.13, .30)], .018, colour),
            ball(.035, "ink", ENAMEL, 7).move(x * .06, -.135, .32)
        ]
        out += [
            tube([(x * .17, y, .12), (x * .31, y * 1.4, .13), (x * .36, y * 1.7, .01)], .024, colour, FELT, 4)
            for y in (-.02, .07, .14)
        ]
    return join(out)


def pebble(size, tone="stone", spin=0):
    """A big smooth stone, pale where the sun bleached it and dark where it was wet."""
    stone = felt([Lump((0, 0, size * .3), size, squash=(1.15, .95, .72))], size * .30, .02, PAPER)
    stone.paint(mix("stone", tone, .3)).fade("cream", size * .25, size * .95,
                                             .6).fade(mix("plum", "slate", .5), size * .05, -size * .4, .35)
    return stone.turn(z=spin)


def boulder(size=1, seed=0, moss=True):
    """Stones that lean on one another, with a cap of felt moss."""
    chance, out = random.Random(seed), []
    for i, (x, y) in enumerate(around(4, .52 * size, seed)):
        big = size * chance.uniform(.28, .46)
        out.append(pebble(big, ("lilac", "slate", "oat", "lilac")[i], i * 70).move(x, y, -.03))
    out.append(pebble(size * .36, "oat", seed * 90).move(size * .18, size * .34, size * .22))
    top = pebble(size * .44, "lilac", seed * 50).move(-size * .06, -size * .05, size * .20)
    out.append(top)
    if moss:
        dots = [(x, y, size * 2) for r, n in ((.06, 3), (.26, 6)) for x, y in around(n, r * size, seed)]
        soft = [
            Lump(p, .10 * size, colour=mix("moss", "leaf", i % 3 / 2), squash=(1.3, 1.3, .6))
            for i, p in enumerate(drape(top, dots, -.02))
        ]
        out.append(felt(soft, size * .10, .02))
    return join(out)


def rock_pool():
    """A ring of stones around clear paper water with a starfish, weed and two fishes."""
    chance, out = random.Random(5), []
    for i, (x, y) in enumerate(around(13, 1.25)):
        size = chance.uniform(.22, .42)
        out.append(pebble(size, ("lilac", "slate", "oat")[i % 3], i * 50).move(x * chance.uniform(.95, 1.1), y * .8))
    water = [
        lathe([(r, 0), (r, .06 + .012 * i)], tone, PAPER, 22).scale(1, .8, 1)
        for i, (r, tone) in enumerate(((1.2, "6FB9BC"), (.95, "8ACCC8"), (.6, "A9DDD3")))
    ]
    fish = [(-.15, 0), (-.05, -.07), (.06, -.025), (.15, -.08), (.15, .08), (.06, .025), (-.05, .07)]
    fishes = [
        cutout(fish, .02, tone, PAPER, 0).turn(x=-90).turn(z=turn).move(x, y, .105)
        for x, y, turn, tone in ((-.3, .25, 30, "apricot"), (.05, .42, 75, "coral"))
    ]
    weed = [
        both(sheet([[(-w, 0, z), (w, 0, z)] for w, z in ((.04, 0), (.06, .15), (.045, .3), (.005, .42))], "pine",
                   FELT)).turn(x=tilt, z=tilt * 4).move(.75, .3) for tilt in (-22, 4, 26, 50)
    ]
    return join(out, water, fishes, weed,
                starfish("rose").turn(z=20).move(.3, -.3, .08),
                starfish("honey").scale(.6).turn(x=30).move(-.95, -.62, .3))


def chest():
    """A chest that is half sunk in the sand and not quite shut."""
    gold = "honey"
    base = join(box(.95, .6, .42, "walnut"), [box(.09, .64, .44, gold, ENAMEL, .015).move(x) for x in (-.32, .32)])
    lid = tube([(-.47, 0, 0), (.47, 0, 0)], .31, mix("walnut", "birch", .25), WOOD, 10).scale(1, 1, .72)
    straps = [tube([(x - .045, 0, 0), (x + .045, 0, 0)], .325, gold, ENAMEL, 10).scale(1, 1, .74) for x in (-.32, .32)]
    coins = [
        lathe([(.07, 0), (.075, .015), (.06, .03)], gold, ENAMEL, 9).turn(x=a).move(x, y, .44)
        for x, y, a in ((-.1, -.27, 30), (.12, -.29, 50), (.02, -.24, 10), (.3, -.75, -85), (-.15, -.6, -88))
    ]
    coins[-1].move(0, 0, -.42), coins[-2].move(0, 0, -.42)
    return join(base, join(lid, straps).turn(x=-24).move(0, .1, .52), coins).turn(x=7, y=-6).move(0, 0, -.06)


def driftwood():
    trunk = tube(curve([(-.95, 0, .15), (-.3, .06, .17), (.4, -.04, .16), (1.0, .1, .2)]),
                 (.12, .15, .16, .17, .17, .16, .15, .14, .13, .1), mix("birch", "stone", .5), WOOD, 8)
    return join(trunk,
                tube([(.35, 0, .25), (.55, -.12, .52), (.62, -.16, .62)], (.07, .05, .035), mix("birch", "stone", .4)),
                tube([(-.4, 0, .2), (-.6, .2, .45)], (.06, .035), mix("birch", "stone", .4))).seat(-.12, 0, .33, [(0, .95, 0)])


def frond(length=1.5, colours=("leaf", "moss")):
    """A folded felt leaf with a notched edge."""
    path = curve([(0, 0, 0), (length * .35, 0, length * .2), (length * .72, 0, length * .14),
                  (length, 0, -length * .16)], 4)
    steps, halves = len(path) - 1, []
    for side in (1, -1):
        rows = []
        for i, (x, _, z) in enumerate(path):
            t = i / steps
            wide = length * (.05 + .19 * sin(pi * min(1, t * .9 + .08)) ** .8) * (1 if i % 2 else .66) * (t < 1)
            row = [(x, 0, z), (x + wide * .25, side * wide, z - wide * .5)]
            rows.append(row if side < 0 else row[::-1])
        halves.append(sheet(rows, colours[side < 0], FELT))
    return both(join(halves)).fade("honey", -length * .02, -length * .2, .35)


def palm(height=2.8, lean=.9):
    """Turned rings, one on the other, under notched felt leaves."""
    count, out = round(height / .25), []
    for i in range(count):
        t = i / count
        ringlet = lathe([(.15 - .04 * t, 0), (.20 - .05 * t, .2), (.14 - .04 * t, .27)],
                        mix("walnut", "birch", .25 + i % 2 * .45), WOOD, 9)
        out.append(ringlet.turn(y=lean * 28 * t).move(lean * t ** 1.6, 0, height * t))
    top = lean, 0, height + .02
    leaves = [frond(1.55 + .15 * (i % 3)).turn(y=(i % 2) * 14 - 6).turn(z=i * 45 + 8) for i in range(8)]
    leaves += [frond(1.0, ("C2CF74", "leaf")).turn(y=-28).turn(z=i * 120 + 30) for i in range(3)]
    nuts = [ball(.13, "walnut", WOOD, 8).move(x, y, -.1) for x, y in around(3, .17)]
    return join(out,
                join(leaves, nuts).move(*top).bone("crown"), lathe([(.5, -.03), (.3, .05), (.16, .09)], SAND, PAPER,
                                                                   12))


def dune_grass(colour="A9B673", blades=15):
    """Long felt blades that the wind combs to one side."""
    out = []
    for i in range(blades):
        angle, reach = i * 2.4, .05 + .035 * math.sqrt(i)
        x, y, high = reach * cos(angle) * 1.6, reach * sin(angle) * 1.6, .75 - .03 * i + .1 * (i % 3)
        over = .12 + x * 1.2
        rows = [[(-w + over * t * t * high, 0, t * high), (w + over * t * t * high, 0, t * high)]
                for w, t in ((.032, 0), (.036, .45), (.006, 1))]
        blade = sheet(rows, mix(colour, ("moss", "oat", "leaf")[i % 3], .35), FELT)
        out.append(both(blade).turn(z=i * 67 % 70 - 35).turn(x=-y * 90).move(x, y))
    return join(out).fade("oat", .45, .95, .5)


def thrift(colour="rose"):
    """A mossy cushion full of pink pompoms."""
    cushion = felt([Lump((0, 0, .06), .26, (.16, .05, .05), .2, "moss", squash=(1, 1, .7))], .12, .02)
    spots = [(x, y) for r, n in ((.1, 3), (.28, 5)) for x, y in around(n, r, r)]
    blooms = [
        join(tube([(0, 0, 0), (0, 0, .2)], .014, "moss", FELT, 3),
             ball(.075, mix(colour, "white", i % 3 * .2), FELT,
                  6).move(0, 0, .24)).turn(x=-y * 60, y=x * 60).move(x + .07, y, .14) for i, (x, y) in enumerate(spots)
    ]
    return join(cushion, blooms)


def islet():
    """A hill of sand with its own surf."""

    def patch(r, z, tone, surface=PAPER, seed=0):
        path = [(r * (1 + .10 * sin(a * 3 + seed) + .05 * sin(a * 5)) * cos(a),
                 r * .8 * (1 + .10 * sin(a * 3 + seed)) * sin(a)) for a in np.linspace(0, 2 * pi, 29)[:-1]]
        return cutout(path, .05, tone, surface, .015).turn(x=-90).move(0, 0, z)

    sand = lathe([(2.1, -.30), (1.9, -.12), (1.5, .05), (.9, .22), (.3, .30), (0, .31)], SAND, PAPER,
                 22).scale(1, .8, 1).fade(DAMP, .06, -.14)
    foam = [patch(2.75, -.20, "9AD6CB"), patch(2.45, -.165, "FFFFFF"), patch(2.33, -.14, "C6EADD")]
    return join(foam, sand, dune_grass().move(.9, .4, .18))
