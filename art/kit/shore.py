"""Props of the seaside: striped cloth, driftwood, shells. Each function returns a Shape at the origin, facing -Y."""
from math import cos, pi, sin

from props import *

SAND, DAMP = "F3DDB3", "DDB684"


def both(shape):
    """A sheet that can be seen from behind, too."""
    back = shape.copy()
    back.faces, back.normals = back.faces[:, ::-1], -back.normals
    return join(shape, back)


def ring(points):
    """A closed path."""
    return [*points, points[0]]


def flag(height=1, colour="coral", size=.4):
    cloth = cutout([(0, -.30 * size), (size, 0), (0, .30 * size)], .02, colour, FELT, 0)
    return join(tube([(0, 0, 0), (0, 0, height)], .018, "walnut"), cloth.move(0, 0, height - .32 * size))


# ---- striped cloth --------------------------------------------------------------------------------------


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
    """Closed and stuck into the sand."""
    pole = lathe([(.04, 0), (.04, 2.3)], "birch", WOOD, 8)
    cloth = lathe([(.05, .75), (.17, .78), (.15, 1.3), (.07, 2.15)], "cream", FELT, 12).stripes((colour, "cream"), 12)
    strap = lathe([(.165, 1.1), (.175, 1.13), (.165, 1.17)], "honey", FELT, 12)
    return join(pole, cloth, strap, ball(.07, "honey", WOOD, 8).move(0, 0, 2.3)).turn(x=5, y=6)


def towel(colour="sea", other="cream"):
    """Lies on the sand in soft waves, one corner folded over."""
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
                [tube([(-.45, y, z), (.45, y, z)], .04, "walnut") for y, z in ((-.62, .36), (.60, 1.06), (.56, .06))])


def bathing_hut(colour="sea", roof="deep", door="honey", sign="star"):
    """A little house of painted boards with a scalloped gable; the picture over the door tells whose it is."""
    wide, deep, wall, rise = 1.7, 1.6, 1.75, .85
    half, pitch = wide / 2, math.degrees(math.atan2(rise, wide / 2))
    gable = [(-half, 0), (half, 0), (half, wall), (0, wall + rise), (-half, wall)]
    out = [cutout(gable, deep, colour, WOOD, .03)]
    for i in range(7):  # pale boards on the front and the sides
        x = (i - 3) * wide / 7
        if i % 2 == 0:
            high = wall + rise * (1 - (abs(x) + .1) / half) - .04
            out.append(box(wide / 7 - .02, .05, high, "cream", round=.012).vary(.03).move(x, -deep / 2 - .01))
    for side in (-1, 1):
        out += [
            box(.05, .2, wall - .06, "cream", round=.012).vary(.03).move(side * (half + .01), y) for y in (-.5, 0, .5)
        ]
        slope = shingles(deep + .55, math.hypot(half, rise) + .26, roof, 4).turn(x=pitch - 90).turn(z=side * 90)
        trim = cutout(scallops(math.hypot(half, rise) + .24, .16, 5), .05, "cream", PAPER, 0).turn(y=side * pitch)
        out += [
            slope.move(0, 0, wall + rise + .09),
            trim.move(side * (half / 2 + .05), -deep / 2 - .27, wall + rise / 2 - .01)
        ]
    ridge = tube([(0, -deep / 2 - .3, 0), (0, deep / 2 + .3, 0)], .075, mix(roof, "ink", .2), WOOD, 8)
    planks = [
        box(wide + .5, .27, .1, "birch", round=.02).vary(.08).move(0, -deep / 2 - .78 + .29 * i) for i in range(3)
    ]
    entry = join(opening(.62, 1.18, "cream", door),
                 ball(.045, "cream", ENAMEL, 8).move(.19, -.08, .52),
                 [box(.56, .03, .03, mix(door, "ink", .25), round=0).move(0, -.05, z) for z in (.2, .8)])
    return join(out, ridge.move(0, 0, wall + rise + .08), planks, box(wide + .2, deep + .1, .14, "walnut"),
                entry.move(0, -deep / 2 - .03, .12),
                badge(sign).move(0, -deep / 2 - .08, 1.72))


def badge(sign):
    """A round enamel plate with a picture that needs no reading."""
    star = [(x * k, z * k) for (x, z), k in zip(around(10, .14, pi / 2), (1, .45) * 5)]
    fish = [(-.15, 0), (-.05, -.07), (.06, -.03), (.14, -.08), (.14, .08), (.06, .03), (-.05, .07)]
    sun = [(x * k, z * k) for (x, z), k in zip(around(20, .15), (1, .68) * 10)]
    sail = [(-.13, -.07), (.13, -.07), (.08, -.12), (-.08, -.12)], [(-.1, -.04), (.02, -.04), (.02, .14)]
    pictures = {
        "star": ([star], "coral"),
        "fish": ([fish], "coral"),
        "sun": ([sun], "honey"),
        "boat": (sail, "deep"),
        "shell": ([[(x * 2.6, z * 2.6) for x, z in FAN]], "rose"),
        "drop": ([DROP], "sea")
    }
    outlines, colour = pictures[sign]
    return join(cutout(disc(.21), .05, "cream", ENAMEL, .012),
                cutout(disc(.17), .06, mix(colour, "white", .72), ENAMEL, 0),
                [cutout(outline, .09, colour, ENAMEL, 0) for outline in outlines])


FAN = [(.052 * cos(a) * (1 + .09 * cos(a * 10)), -.022 + .08 * sin(a) * (1 + .07 * cos(a * 10)))
       for a in np.linspace(0, pi, 17)] + [(-.014, -.042), (.014, -.042)]
DROP = [(0, .15), (-.07, .02), (-.08, -.06), (-.04, -.12), (.04, -.12), (.08, -.06), (.07, .02)]

# ---- sand and shells ------------------------------------------------------------------------------------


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
    """A turret shell like Coralie's horn, but lost by somebody on the beach."""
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
    """A handful that the sea left behind."""
    return join(
        scallop("rose", .17).turn(z=30),
        scallop("lilac", .12).turn(z=-70).move(.42, .1),
        snail("apricot").scale(.55).turn(z=110).move(.1, .4), [
            ball(r, tone, PAPER, 7).scale(1.2, 1, .5).move(x, y, .03)
            for x, y, r, tone in ((-.3, .2, .09, "stone"), (-.4, -.05, .06, "slate"), (.3, -.25, .07, "cream"),
                                  (-.1, -.32, .05, "stone"))
        ])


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


# ---- plants ---------------------------------------------------------------------------------------------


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


# ---- boats and the sea ----------------------------------------------------------------------------------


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
    """Pulled onto the sand, oars laid across the benches."""
    shape, ribs = hull(2.9, .68, colour)
    seats = [box(ribs[i][0][0] * 1.8, .26, .06, "birch").vary(.06).move(0, ribs[i][0][1], .40) for i in (4, 7, 9)]
    blade = cutout([(-.09, 0), (.09, 0), (.1, .4), (0, .47), (-.1, .4)], .04, "cream", WOOD, .01).move(0, 0, 1.0)
    oar = join(tube([(0, 0, -.7), (0, 0, 1.05)], .03, "birch"), blade).turn(x=-90)
    oars = [oar.copy().turn(z=turn).move(x, .1, .54) for x, turn in ((-.12, 9), (.15, -14))]
    return join(shape, seats, oars,
                lathe([(.12, .1), (.2, .13), (.2, .2), (.1, .22)], "cream", FELT, 10).move(.1, -.75, .12)).turn(y=7)


def raft():
    """Logs, rope, a barrel and a patched sail: somebody plays pirates."""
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


def buoy(colour="coral"):
    float_ = lathe([(.2, -.3), (.42, -.05), (.42, .12), (.3, .24)], colour, ENAMEL, 14)
    band = lathe([(.425, -.02), (.435, .04), (.425, .1)], "cream", ENAMEL, 14)
    cage = [tube([(x, y, .2), (x * .35, y * .35, .95)], .03, "walnut") for x, y in around(4, .24, .4)]
    bell = lathe([(.13, .6), (.15, .62), (.08, .8), (0, .84)], "honey", ENAMEL, 10)
    return join(float_, band, cage, bell, ball(.09, "honey", GLOW, 8).move(0, 0, 1.0))


def swim_ring(colour="coral", radius=.4):
    """A fat felt ring in eight pieces."""
    arcs = [
        tube([(radius * cos(a), radius * sin(a), .13)
              for a in np.linspace(i, i + 1, 4) * pi / 4], .135, (colour, "cream")[i % 2], FELT, 7) for i in range(8)
    ]
    return join(arcs)


def surfboard(colour="teal", stripe="honey"):
    """Stands in the sand, tail first."""
    half = [(.20, 0), (.29, .45), (.30, .95), (.22, 1.45), (.08, 1.75)]
    plan = half + [(-x, z) for x, z in half[::-1]]
    band = [(x * .34, .06 + z * .93) for x, z in plan]
    return join(cutout(plan, .11, colour, ENAMEL, .035), cutout(band, .13, "cream", ENAMEL, .01),
                cutout([(x * .45, .1 + z * .9) for x, z in band], .15, stripe, ENAMEL,
                       .01)).turn(x=-9).move(0, 0, -.12)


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
                rail, hoop, light, bars, hat,
                ball(.1, "honey", ENAMEL, 8).move(0, 0, height + 1.72), panes,
                opening(.6, 1.15, "cream", "teal").move(0, -1.0, .3))


def crab(colour="coral"):
    """Sidles along the rock pools."""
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


# ---- places to be ---------------------------------------------------------------------------------------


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


def planks(length=4, wide=1.9):
    """A board path over the sand."""
    return boardwalk(length, wide).move(0, 0, -.09)


def lookout():
    """The lifeguard's high seat: ladder, striped roof, telescope, ring."""
    legs = [tube([(x * 1.0, y * .95, 0), (x * .62, y * .6, 1.9)], .07, "cream") for x in (-1, 1) for y in (-1, 1)]
    cross = [tube([(x * .92, -.86, .4), (x * .68, .66, 1.5)], .035, "cream") for x in (-1, 1)]
    deck = [box(1.6, .24, .08, "birch", round=.02).vary(.08).move(0, -.62 + .25 * i, 1.86) for i in range(6)]
    posts = [tube([(x * .72, y * .62, 1.9), (x * .72, y * .62, 3.35)], .045, "cream") for x in (-1, 1) for y in (-1, 1)]
    rails = [tube([(x * .72, -.62, z), (x * .72, .62, z)], .035, "coral") for x in (-1, 1) for z in (2.2, 2.45)]
    rails += [tube([(-.72, .62, z), (.72, .62, z)], .035, "coral") for z in (2.2, 2.45)]
    ladder = [tube([(x, -1.45, 0), (x, -.72, 1.95)], .04, "coral") for x in (-.27, .27)]
    ladder += [
        tube([(-.27, -1.45 + .73 * t, 1.95 * t), (.27, -1.45 + .73 * t, 1.95 * t)], .035, "birch")
        for t in (.18, .36, .54, .72, .9)
    ]
    roof = canopy(1.25, .55, ("coral", "cream"), 8, .18).turn(z=22.5).move(0, 0, 3.3)
    scope = join(
        lathe([(.05, -.3), (.05, 0), (.07, .02), (.075, .28), (.05, .28)], "honey", ENAMEL,
              9).turn(x=82).move(.35, -.55, 2.62), tube([(.35, -.52, 1.95), (.35, -.52, 2.6)], .03, "walnut"))
    buoy_ring = swim_ring("coral", .25).scale(.9).turn(x=90).move(-.45, -.72, 2.05)
    return join(legs, cross, deck, posts, rails, ladder, roof, scope, buoy_ring,
                flag(.7, "honey", .5).move(0, 0, 3.8),
                box(.9, .4, .32, "teal", FELT, .08, 2).move(0, .3, 1.94))


def ice_cream(size=1):
    """A waffle and two scoops."""
    waffle = lathe([(.02, 0), (.30, .95), (.34, .98), (.33, 1.08), (.2, 1.08)], "honey", PAPER, 14)
    waffle.colours *= np.array([1 - .12 * ((i // 2) % 2) for i in range(len(waffle.verts))])[:, None]
    scoops = felt([Lump((.0, 0, 1.22), .31, colour="rose"), Lump((.02, .02, 1.60), .26, colour="mint")], .085, .015)
    drips = felt([Lump((x, y, 1.08), .09, colour="rose") for x, y in around(7, .27)], .07, .02)
    return join(waffle, drips, scoops, ball(.09, "brick", ENAMEL, 8).move(.03, 0, 1.92)).scale(size)


def cafe():
    """An eight-sided kiosk; the ice cream on its roof can be seen from everywhere."""
    sides, radius = 8, 1.3
    out = [lathe([(radius + .5, 0), (radius + .5, .06), (radius + .42, .12)], "birch", WOOD, 16)]
    for i in range(sides):
        middle = (i + .5) * 45
        board = [
            box(.31, .07, .95, (("teal", "cream", "teal")[k]), round=.015).vary(.03).move((k - 1) * .32, -radius * .94,
                                                                                          .1) for k in range(3)
        ]
        if i != 5 - 3:
            out.append(join(board).turn(z=middle - 22.5 + 22.5))
        out.append(
            lathe([(.07, 0), (.06, .1), (.05, 1.2), (.075, 1.26)], "cream", WOOD, 7).move(0, -radius * 1.02,
                                                                                          .98).turn(z=i * 45 + 22.5))
    top = lathe([(radius + .10, 1.02), (radius + .16, 1.05), (radius + .16, 1.11), (radius - .35, 1.12),
                 (radius - .35, 1.0)], "birch", WOOD, 8).turn(z=22.5)
    roof = canopy(2.05, .85, ("coral", "cream"), 16, .24).move(0, 0, 2.25)
    sweets = [
        cupcake(tone).scale(.62).turn(z=a).move(*(1.24 * np.array([sin(math.radians(a)), -cos(math.radians(a))])), 1.11)
        for a, tone in ((-34, "rose"), (-14, "cream"), (36, "mint"))
    ]
    glass = join(lathe([(.07, 0), (.09, .22), (.07, .21)], "apricot", ENAMEL, 9),
                 tube([(0, 0, .1), (.05, 0, .34)], .014, "coral", PAPER, 4))
    drinks = [glass.copy().move(1.22 * sin(a), -1.22 * cos(a), 1.11) for a in (.12, .32)]
    lamp_ = ball(.17, "FFE7AA", GLOW, 9).move(0, -.2, 1.95)
    stove = box(.9, .6, 1.0, "cream").move(0, .5, .1)
    return join(out, top, roof, sweets, drinks, lamp_, stove, ice_cream(.92).turn(y=8).move(0, 0, 2.75))


def stool(colour="coral"):
    """A round cushion on a turned foot."""
    foot = lathe([(.2, 0), (.21, .03), (.08, .08), (.07, .24), (.15, .3)], "walnut", WOOD, 9)
    return join(foot, lathe([(.2, .29), (.27, .33), (.27, .40), (.2, .44), (0, .45)], colour, FELT, 12),
                ball(.035, "cream", ENAMEL, 6).move(0, 0, .45))


def cafe_table(colour="coral"):
    """A small round table under its own parasol, laid for two."""
    shade = canopy(1.1, .42, (colour, "cream"), 8, .13).move(0, 0, 1.95)
    return join(table("cream", .52), tube([(0, 0, .5), (0, 0, 2.4)], .035, "birch"), shade,
                ball(.07, "honey", WOOD, 8).move(0, 0, 2.42),
                cupcake("rose").scale(.5).move(-.26, -.16, .56),
                cupcake("mint").scale(.5).move(.25, .12, .56))


def town_gate():
    """The way home: two striped posts and a board with the roofs of the town on it."""
    out = []
    for x in (-1.45, 1.45):
        bands = [
            lathe([(.13, z), (.13, z + .42)], ("cream", "teal")[i % 2], WOOD, 10).move(x)
            for i, z in enumerate(np.arange(.1, 2.6, .42))
        ]
        out += [
            bands,
            lathe([(.26, 0), (.28, .05), (.18, .14)], "walnut", WOOD, 10).move(x),
            lathe([(.15, 2.6), (.17, 2.63), (.12, 2.68)], "honey", ENAMEL, 10).move(x),
            ball(.15, "FFE3A0", GLOW, 9).move(x, 0, 2.8)
        ]
    arc = [(1.42 * cos(a), 2.05 + .42 * sin(a)) for a in np.linspace(0, pi, 11)]
    board = cutout([(-1.42, 1.78), (1.42, 1.78)] + arc, .09, "cream", WOOD, .02)
    houses = []
    for x, wide, high, wall_, roof in ((-.62, .5, .26, "oat", "coral"), (0, .56, .36, "sky", "deep"), (.62, .5, .24,
                                                                                                       "rose", "teal")):
        houses += [
            cutout([(x - wide / 2, 1.86), (x + wide / 2, 1.86), (x + wide / 2, 1.86 + high),
                    (x - wide / 2, 1.86 + high)], .12, wall_, PAPER, 0),
            cutout([(x - wide * .62, 1.86 + high), (x + wide * .62, 1.86 + high), (x, 1.86 + high + .26)], .15, roof,
                   PAPER, 0),
            cutout([(x - .06, 1.86), (x + .06, 1.86), (x + .06, 1.98), (x - .06, 1.98)], .15, "honey", PAPER, 0)
        ]
    return join(out, board, houses)


def net():
    """Two posts and a felt net for the ball game."""
    posts = [
        lathe([(.18, 0), (.19, .05), (.06, .12), (.05, 1.7), (.09, 1.74), (0, 1.85)], "coral", WOOD, 9).move(x)
        for x in (-1.9, 1.9)
    ]

    def along(t, z):
        return -1.9 + 3.8 * t, 0, z - .14 * sin(pi * t)

    bars = [
        tube([along(t, z) for t in np.linspace(0, 1, 9)], r, "cream", FELT, 4)
        for z, r in ((1.62, .04), (1.38, .018), (1.15, .018), (.92, .03))
    ]
    return join(posts, bars,
                [tube([along(t, 1.62), along(t, .92)], .016, "cream", FELT, 3) for t in np.linspace(.06, .94, 13)])


def kite(colour="coral", other="honey", high=3.4):
    """Pulls at its peg; the tail has paper bows."""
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


def driftwood():
    trunk = tube(curve([(-.95, 0, .15), (-.3, .06, .17), (.4, -.04, .16), (1.0, .1, .2)]),
                 (.12, .15, .16, .17, .17, .16, .15, .14, .13, .1), mix("birch", "stone", .5), WOOD, 8)
    return join(trunk,
                tube([(.35, 0, .25), (.55, -.12, .52), (.62, -.16, .62)], (.07, .05, .035), mix("birch", "stone", .4)),
                tube([(-.4, 0, .2), (-.6, .2, .45)], (.06, .035), mix("birch", "stone", .4)))


def campfire():
    """Logs in a ring of stones and a felt flame for the evening."""
    stones = [
        ball(.13, mix("stone", "lilac", i % 3 * .2), PAPER, 7).scale(1, 1, .75).move(x, y, .07)
        for i, (x, y) in enumerate(around(9, .52))
    ]
    logs = [tube([(x, y, .06), (-x * .1, -y * .1, .42)], .06, "walnut") for x, y in around(5, .34)]
    flames = [
        lathe([(.05, 0), (r, h * .28), (r * .6, h * .65), (0, h)], tone, GLOW, 7).move(x, y, .2)
        for x, y, r, h, tone in ((0, 0, .17, .62, "F6A04D"), (.09, -.08, .11, .42, "FFD070"), (-.1, -.05, .1, .36,
                                                                                               "FFD070"))
    ]
    return join(stones, logs, join(flames).bone("fire"))


def chest():
    """Half sunk in the sand and not quite shut."""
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


def hammock():
    """Between two stout posts."""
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
                     box(.34, .5, .14, "coral", FELT, .06, 2).turn(y=24).move(-.85, 0, .74)).bone("cloth"))


def pinwheel(colour="coral", height=1.0):
    blade = [(0, 0), (.34, .02), (.23, .19), (.06, .11)]
    wheel = [cutout(blade, .02, (colour, "cream")[i % 2], PAPER, 0).turn(x=14).turn(y=i * 60) for i in range(6)]
    return join(tube([(0, 0, 0), (0, 0, height)], .022, "birch"),
                join(wheel, ball(.045, "honey", ENAMEL, 7)).move(0, -.06, height).bone("wheel"))


def bunting_line(length=5):
    """Two thin posts with flags between them."""
    post = lathe([(.13, 0), (.14, .04), (.045, .1), (.04, 1.95), (.07, 1.99), (0, 2.08)], "cream", WOOD, 8)
    return join(post,
                post.copy().move(length),
                bunting((0, 0, 1.98), (length, 0, 1.98), .35, round(length * 1.7)).bone("flags")).move(-length / 2)


def hoofprints():
    """Somebody trotted here: dents with a pale rim, left and right."""
    out = []
    for i in range(7):
        x, y = (.14 if i % 2 else -.14) + .05 * sin(i), i * .30
        print_ = [(.085 * cos(a), .09 * sin(a)) for a in np.linspace(-.9, pi + .9, 9)]
        out.append(cutout(print_, .012, "DDBB88", PAPER, 0).turn(x=-90).move(x, y, .014))
    return join(out)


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


def puppet_booth():
    """A striped theatre; the sun and the moon are talking."""
    boards = [
        box(.22, 1.0, 1.12, ("coral", "cream")[i % 2], round=.012).vary(.03).move(-.88 + .22 * i, 0) for i in range(9)
    ]
    posts = [box(.16, .16, 2.55, "teal", WOOD, .03).move(x, -.42) for x in (-.98, .98)]
    stage = box(2.2, .42, .1, "birch").move(0, -.5, 1.1)
    back = box(1.9, .08, 1.3, "deep", FELT, .01).move(0, .42, 1.15)
    drapes = [
        lathe([(.16, 1.2), (.20, 1.55), (.10, 2.0), (.30, 2.42)], "honey", FELT, 10).scale(1, .5, 1).move(x, -.30)
        for x in (-.72, .72)
    ]
    arc = [(1.16 * cos(a), 2.42 + .52 * sin(a)) for a in np.linspace(0, pi, 15)]
    crown = join(
        cutout([(-1.16, 2.3), (1.16, 2.3)] + arc, .12, "teal", WOOD, .03),
        cutout(scallops(2.2, .2, 8), .05, "cream", FELT, 0).move(0, -.10, 2.36),
        cutout([(x * k, z * k) for (x, z), k in zip(around(10, .2, pi / 2), (1, .46) * 5)], .2, "honey", ENAMEL,
               .01).move(0, 0, 2.64))
    rays = cutout([(x * k, z * k) for (x, z), k in zip(around(20, .27), (1, .72) * 10)], .08, "honey", FELT, .015)
    sun = join(rays, ball(.17, "F7D27A", FELT, 10).scale(1, .5, 1).move(0, -.05)).move(-.34, -.18, 1.52)
    moon = felt([
        Lump((.17 * cos(a), 0, .17 * sin(a)), .03 + .055 * sin((a - 1) / 4.28 * pi), colour="lilac", squash=(1, .7, 1))
        for a in np.linspace(1, 5.28, 11)
    ], .035, .01).move(.40, -.18, 1.52)
    sleeves = [
        lathe([(.11, 1.14), (.07, 1.36)], tone, FELT, 8).move(x, -.16) for x, tone in ((-.34, "coral"), (.36, "sky"))
    ]
    sun, moon = (join(puppet, sleeve).bone(name) for puppet, sleeve, name in zip((sun, moon), sleeves, ("sun", "moon")))
    return join(boards, posts, stage, back, drapes, crown, sun, moon, box(2.1, 1.1, .08, "walnut"))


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


def dune_fence(length=3):
    """Split laths on two wires keep the sand where it is."""
    chance, out = random.Random(9), []
    for x in np.arange(-length / 2 + .1, length / 2, .2):
        lath = cutout([(-.05, 0), (.05, 0), (.045, .62), (0, .70), (-.045, .62)], .04, "birch", WOOD, 0)
        out.append(
            lath.vary(.1).turn(y=chance.uniform(-6, 6), x=chance.uniform(-5, 5)).move(x, 0, chance.uniform(-.1, .03)))
    return join(
        out,
        [tube([(-length / 2, 0, z), (0, 0, z - .04), (length / 2, 0, z)], .016, "cream", FELT, 3) for z in (.2, .46)])


def drawing():
    """Somebody drew the sun with a stick."""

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


def lobster_pot():
    """A wicker dome with a rope and nobody in it."""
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


def islet():
    """A hill of sand with its own surf, a palm and a secret."""

    def patch(r, z, tone, surface=PAPER, seed=0):
        path = [(r * (1 + .10 * sin(a * 3 + seed) + .05 * sin(a * 5)) * cos(a),
                 r * .8 * (1 + .10 * sin(a * 3 + seed)) * sin(a)) for a in np.linspace(0, 2 * pi, 29)[:-1]]
        return cutout(path, .05, tone, surface, .015).turn(x=-90).move(0, 0, z)

    sand = lathe([(2.1, -.30), (1.9, -.12), (1.5, .05), (.9, .22), (.3, .30), (0, .31)], SAND, PAPER,
                 22).scale(1, .8, 1).fade(DAMP, .06, -.14)
    foam = [patch(2.75, -.20, "9AD6CB"), patch(2.45, -.165, "FFFFFF"), patch(2.33, -.14, "C6EADD")]
    return join(foam, sand,
                palm(2.6, .7).turn(z=200).move(.2, .3, .2),
                chest().scale(.75).turn(z=-24).move(-.75, -.45, .16),
                starfish("coral").scale(.8).move(.7, -.7, .14),
                dune_grass().move(.9, .4, .18))


def swim_deck():
    """Barrels under boards, a ladder and a slide."""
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


def washing():
    """Towels and a bathing suit dry in the wind."""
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


# No floor shades these.
HIGH = "Bunting", "Kite", "KiteTeal", "Raft", "SwanBoat", "SwimDeck", "AfloatRing", "Buoy", "Whale", "Islet"

VARIANTS = {
    "ParasolCoral": lambda: parasol(),
    "ParasolTeal": lambda: parasol("teal"),
    "ParasolHoney": lambda: parasol("honey"),
    "ParasolSea": lambda: parasol("sea", "cream", -9),
    "FoldedParasol": folded_parasol,
    "TowelSea": lambda: towel(),
    "TowelCoral": lambda: towel("coral"),
    "TowelHoney": lambda: towel("honey"),
    "TowelMint": lambda: towel("teal", "mint"),
    "DeckChairCoral": lambda: deck_chair(),
    "DeckChairTeal": lambda: deck_chair("teal"),
    "DeckChairHoney": lambda: deck_chair("honey"),
    "HutSea": lambda: bathing_hut(),
    "HutCoral": lambda: bathing_hut("coral", "brick", "teal", "fish"),
    "HutTeal": lambda: bathing_hut("teal", "coral", "honey", "sun"),
    "HutHoney": lambda: bathing_hut("honey", "teal", "coral", "boat"),
    "HutRose": lambda: bathing_hut("rose", "deep", "sea", "shell"),
    "SandCastle": sand_castle,
    "LittleCastle": little_castle,
    "BucketCoral": lambda: bucket(),
    "BucketTeal": lambda: bucket("teal"),
    "Shells": shells,
    "Scallop": scallop,
    "TurretShell": snail,
    "StarfishCoral": lambda: starfish(),
    "StarfishHoney": lambda: starfish("honey"),
    "StarfishRose": lambda: starfish("rose"),
    "Boulder": boulder,
    "BoulderWide": lambda: boulder(1.5, 3),
    "Stone": lambda: pebble(.42, "lilac", 20),
    "RockPool": rock_pool,
    "Palm": palm,
    "PalmSmall": lambda: palm(2.0, .5),
    "DuneGrass": dune_grass,
    "DuneGrassPale": lambda: dune_grass("C9C08A", 11),
    "Thrift": thrift,
    "RowingBoat": rowing_boat,
    "Raft": raft,
    "Buoy": buoy,
    "SwimRing": swim_ring,
    "SwimRingTeal": lambda: swim_ring("teal"),
    "AfloatRing": swim_ring,
    "SurfboardTeal": lambda: surfboard(),
    "SurfboardCoral": lambda: surfboard("coral", "sea"),
    "SurfboardHoney": lambda: surfboard("honey", "coral"),
    "Lighthouse": lighthouse,
    "Crab": crab,
    "Pier": pier,
    "JettyHead": jetty_head,
    "Planks": planks,
    "Lookout": lookout,
    "Cafe": cafe,
    "Stool": stool,
    "StoolTeal": lambda: stool("teal"),
    "CafeTable": cafe_table,
    "CafeTableTeal": lambda: cafe_table("teal"),
    "TownGate": town_gate,
    "Net": net,
    "Kite": kite,
    "KiteTeal": lambda: kite("teal", "cream", 2.8),
    "Driftwood": driftwood,
    "Campfire": campfire,
    "Chest": chest,
    "Hammock": hammock,
    "Pinwheel": pinwheel,
    "PinwheelTeal": lambda: pinwheel("teal"),
    "Bunting": bunting_line,
    "Hoofprints": hoofprints,
    "Whale": whale,
    "TentCoral": tent,
    "TentSea": lambda: tent("sea"),
    "PuppetBooth": puppet_booth,
    "SwanBoat": swan_boat,
    "DuneFence": dune_fence,
    "Drawing": drawing,
    "LobsterPot": lobster_pot,
    "Islet": islet,
    "SwimDeck": swim_deck,
    "Washing": washing,
}
