"""Houses, stalls and street furniture of the harbour town. Each function returns a Shape at the origin, facing -Y."""
import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parent))
from places import cabin, castle, cloud, crystal, hive, mushroom, palm, parasol, picket, pond, starfish, towel, tower, \
    vegetables, windwheel  # noqa: F401 (the town places them)
from props import *


# ---- signs: a painted picture says what a house sells ---------------------------------------------------

def plaque(colour, *picture):
    """A round enamel sign."""
    return join(cutout(disc(.34), .07, mix(colour, "white", .75), ENAMEL, .015),
                cutout(disc(.29), .09, colour, ENAMEL, .01), picture)


def bread_sign():
    loaf = felt([Lump((-.1, 0, 0), .11, (.1, 0, 0), .11)], .05).scale(1, .5, .8).paint("birch")
    cuts = [tube([(x - .03, -.07, -.05), (x + .03, -.07, .06)], .017, "cream", PAPER, 4) for x in (-.08, .01, .1)]
    return plaque("coral", loaf.move(0, -.06), cuts)


def letter_sign():
    sheet_ = box(.36, .04, .25, "cream", PAPER, .01).move(0, -.06, -.125)
    fold = tube([(-.15, -.09, .1), (0, -.09, -.02), (.15, -.09, .1)], .014, "slate", PAPER, 4)
    return plaque("deep", sheet_, fold, ball(.035, "coral", ENAMEL, 6).move(0, -.1, -.03))


def top_sign():
    toy = lathe([(.02, -.2), (.17, .02), (.17, .06), (.05, .1), (.03, .2)], "coral", ENAMEL, 10)
    return plaque("honey", toy.scale(1, .5, 1).turn(y=14).move(0, -.08))


def fish(colour="sea", size=.3):
    """A felt fish lying on its side, head to the left."""
    body = felt([Lump((0, 0, 0), .12, (.2, 0, 0), .06, colour), Lump((.3, 0, .07), .05, colour=colour),
                 Lump((.33, 0, .13), .035, colour=colour), Lump((.3, 0, -.07), .05, colour=colour), Lump((.33, 0, -.13), .035, colour=colour),
                 Lump((.02, 0, .12), .04, (.1, 0, .14), .03, colour)], .045, .02).scale(1, .55, 1)
    eye = ball(.022, "ink", ENAMEL, 5).move(-.05, -.07, .03)
    return join(body.fade("cream", .02, -.12, .7), eye).scale(size / .3)


# ---- houses ---------------------------------------------------------------------------------------------

def round_window(radius=.3, frame="cream"):
    return join(cutout(disc(radius + .08), .1, frame, WOOD, .015), cutout(disc(radius), .13, "FFE3A0", GLOW, 0),
                box(.045, .16, radius * 2, frame, round=0).move(0, 0, -radius),
                box(radius * 2, .16, .045, frame, round=0).move(0, 0, -.02))


def door(colour="teal", frame="cream", width=.7, height=1.34):
    planks = [box(width * .86, .02, .03, mix(colour, "ink", .3), round=0).move(0, -.05, z) for z in (.23, .93)]
    return join(opening(width, height, frame, colour), planks, ball(.05, "honey", ENAMEL, 8).move(width * .3, -.08, .55),
                box(width + .4, .44, .1, "stone").move(0, -.2, -.07))


def show_window(width=1.2, height=.95, frame="cream"):
    """A wide shop window with a deep sill."""
    return join(box(width + .16, .1, height + .16, frame).move(0, 0, -.08),
                box(width, .12, height, "FFE7AE", GLOW, 0),
                [box(.05, .16, height, frame, round=0).move(x * width / 2.9) for x in (-.5, .5)],
                box(width, .16, .05, frame, round=0).move(0, 0, height * .68),
                box(width + .3, .34, .08, frame, round=.02).move(0, -.1, -.13))


def shutters(colour, width=.5, height=.62):
    leaf = box(.2, .06, height, colour, round=.02)
    return [leaf.copy().vary(.05).move(x * (width / 2 + .2), -.02) for x in (-1, 1)]


def gable(width=2.7, deep=2.6, wall=2.2, colour="cream", tiles="teal", pitch=50, crown="curl", trim=None):
    """A tall house that turns its gable to the street, with a cut-out front board."""
    half, rise = width / 2, width / 2 * math.tan(math.radians(pitch))
    trim = trim or mix(colour, "white", .55)
    block = cutout([(-half, 0), (half, 0), (half, wall), (0, wall + rise), (-half, wall)], deep, colour, WOOD, .05)
    block.fade(mix(colour, "brick", .35), .7, 0, .5)
    slope = shingles(deep - .02, math.hypot(half, rise) + .2, tiles, 6).turn(x=pitch - 90).move(0, -.05, wall + rise + .06)
    ridge = tube([(0, -deep / 2, 0), (0, deep / 2 + .1, 0)], .085, mix(tiles, "ink", .25), WOOD, 8)
    if crown == "step":
        edge, steps = [], 4
        for i in range(steps):
            x, z = half + .12 - i * (half + .12) / steps, wall + .12 + (i + .6) * rise / steps
            edge += [(x, z), (x - (half + .12) / steps, z)]
        edge = [(half + .12, wall - .1)] + edge[:-1] + [(.22, edge[-1][1]), (.22, edge[-1][1] + .26)]
    elif crown == "curl":
        edge = [(half + .14, wall - .1), (half + .16, wall + .16), (half - .02, wall + .3), (half * .72, wall + rise * .42),
                (half * .62, wall + rise * .7), (half * .36, wall + rise * .86), (half * .28, wall + rise * 1.08),
                (half * .12, wall + rise * 1.22)]
    else:
        edge = [(half + .22, wall - .16), (half + .2, wall), (.1, wall + rise + .28)]
    outline = edge + [(-x, z) for x, z in edge[::-1]]
    board = cutout(outline, .16, trim, WOOD, .03).move(0, -deep / 2 + .02)
    return join(block, slope.copy().turn(z=90).move(0, .16), slope.turn(z=-90).move(0, .16), ridge.move(0, 0, wall + rise + .05), board,
                box(width + .12, deep + .1, .2, "stone"),
                [box(.15, .15, wall, trim).move(x * half, -deep / 2) for x in (-1, 1)])


def smoke():
    """Three wool puffs over a chimney."""
    return felt([Lump((0, 0, 0), .12, colour="white"), Lump((.12, 0, .22), .16, colour="white"),
                 Lump((.32, 0, .46), .21, colour="white")], .08, .02)


def chimney(height=.9, smoking=False):
    stack = join(box(.38, .38, height, "brick", WOOD, .04), box(.5, .5, .13, "cream").move(0, 0, height - .04))
    return join(stack, smoke().move(.04, 0, height + .24)) if smoking else stack


def loaves():
    loaf = felt([Lump((-.1, 0, 0), .09, (.1, 0, 0), .09)], .06).scale(1, 1, .85)
    colours = "birch", "apricot", "honey", "birch", "walnut"
    return [loaf.copy().paint(mix(c, "birch", .5)).turn(z=80 + 9 * i).move(-.5 + .25 * i, 0, 0) for i, c in enumerate(colours)]


def dormer(tiles="coral", colour="cream"):
    """A little window that looks out of a roof."""
    lid = cutout([(-.56, 0), (.56, 0), (.5, .1), (0, .52), (-.5, .1)], 1.1, mix(tiles, "ink", .12), PAPER, .03)
    return join(box(.82, 1.0, .62, colour), lid.move(0, 0, .58), window(.4, .5).move(0, -.52, .1))


def ivy(height=1.6, bloom="rose", width=.5):
    """Felt leaves that climb a wall; it stands against y = 0."""
    spots = [(width * .5 * sin(i * 2.4) * (1 - .5 * i / 9), height * (i + .4) / 9.5) for i in range(9)]
    leaves = felt([Lump((x, 0, z), .2 - .008 * i, colour=("moss", "leaf", "pine")[i % 3]) for i, (x, z) in enumerate(spots)], .1, .02).scale(1, .55, 1)
    return join(leaves, [ball(.055, bloom, FELT, 6).move(x + .08 * (-1) ** i, -.12, z + .04) for i, (x, z) in enumerate(spots[::2])])


def vane(colour="honey"):
    """A weather fish for a ridge."""
    arrow = join(tube([(-.42, 0, .5), (.42, 0, .5)], .025, "walnut"), cutout([(.36, .4), (.56, .5), (.36, .6)], .04, "walnut", round=0))
    return join(tube([(0, 0, 0), (0, 0, .62)], .03, "walnut"), arrow, fish(colour, .5).move(-.12, 0, .78)).turn(z=-16)


def bakery():
    """Low, coral and warm, with bread in the window and smoke over the oven."""
    front = -1.15
    body = house(3.5, 2.3, 1.95, "FBE0BC", "coral", "teal", 44)
    return join(body, awning(1.15, .6).move(0, front - .02, 1.86), bread_sign().move(0, front - .34, 2.22),
                chimney(1.0, True).move(-1.0, .45, 2.55),
                [dormer("coral", "FBE0BC").move(x, -.55, 2.2) for x in (-.95, .95)], ivy(1.5).move(1.74, front - .04))


def post():
    """Blue and upright: a clock in the gable, a letter over the door."""
    front = -1.3
    clock = join(cutout(disc(.36), .12, "cream", ENAMEL, .02), cutout(disc(.29), .15, "white", ENAMEL, .01),
                 tube([(0, -.09, 0), (0, -.09, .2)], .022, "deep", ENAMEL, 4),
                 tube([(0, -.09, 0), (.13, -.09, -.05)], .022, "deep", ENAMEL, 4))
    lights = [join(window(.46, .6), shutters("deep")).move(x, front, z) for x, z in ((-.78, 1.72), (.78, 1.72), (0, 1.72))]
    return join(gable(2.9, 2.6, 2.6, "CBE6DA", "deep", 48, "step"), clock.move(0, front - .06, 3.12), lights,
                door("coral").move(-.55, front, .08), letter_sign().scale(1.1).move(-.55, front - .1, 1.84 - .16),
                join(window(.6, .7), flower_box("coral").move(0, -.14, -.28)).move(.72, front, .62),
                letterbox().move(1.15, front - .55))


def toy_shop():
    """Teal roof, a wide window, and a big ball that balances on the gable."""
    front = -1.3
    goods = join(toy_ball(.16).move(-.42), lathe([(.02, 0), (.14, .13), (.14, .17), (.03, .2), (.02, .3)], "teal", ENAMEL, 10),
                 box(.2, .2, .2, "coral").move(.4), box(.17, .17, .17, "honey").turn(z=20).move(.4, 0, .2))
    return join(gable(3.1, 2.6, 2.15, "FAD0BE", "teal", 46, "curl"), round_window(.3).move(0, front - .04, 2.72),
                show_window(1.35).move(.55, front - .02, .55), goods.move(.55, front - .2, .5),
                door("honey").move(-.85, front, .08), awning(1.7, .5, ("teal", "cream")).move(.55, front - .05, 1.98),
                top_sign().move(-.85, front - .12, 1.86), toy_ball(.34).move(0, front + .1, 2.15 + 1.6 + .26))


def tea_house():
    """A teapot that one can walk into."""
    pot = [(1.05, 0), (1.12, .06), (1.3, .35), (1.5, .95), (1.42, 1.55), (1.12, 1.95), (.95, 2.02)]
    body = lathe(pot, "F6E3D2", ENAMEL, 28).fade("rose", 1.0, .1, .8)
    belt = lathe([(1.5, .9), (1.54, .97), (1.5, 1.04)], "coral", ENAMEL, 28)
    lid = [(1.2, 0), (1.25, .07), (1.1, .3), (.72, .58), (.2, .76), (0, .78)]
    top = join(lathe(lid, "coral", ENAMEL, 24), lathe([(.14, .74), (.1, .84), (.22, 1.0), (.18, 1.14), (0, 1.2)], "honey", ENAMEL, 12))
    spout = tube(curve([(1.25, 0, .55), (1.8, 0, .85), (2.0, 0, 1.4), (2.3, 0, 1.75)]), (.36, .33, .3, .26, .22, .2, .19, .19, .18, .2),
                 "coral", ENAMEL, 12)
    handle = tube(curve([(-1.3, 0, 1.6), (-2.0, 0, 1.75), (-2.25, 0, 1.15), (-1.9, 0, .6), (-1.35, 0, .5)]), .14, "coral", ENAMEL, 8)
    steam = smoke().scale(.9).move(2.35, 0, 2.1)
    lights = [round_window(.24).move(0, -1.47, 1.2).turn(z=a) for a in (-44, 44)]
    return join(body, belt, top.move(0, 0, 1.98), spout, handle, steam, lights, door("teal").move(0, -1.34, .06),
                lathe([(1.5, 0), (1.55, .05), (1.5, .1)], "stone", WOOD, 28))


def cottage(colour="F9E7C0", tiles="honey", front="plum", width=2.7, bloom="rose"):
    return join(house(width, 2.2, 1.8, colour, tiles, front, 46), dormer(tiles, colour).move(-width * .18, -.5, 2.05),
                ivy(1.7, bloom).move(-width / 2 + .05, -1.14))


def tall_house(colour="D9CDE6", tiles="plum", front="honey", crown="plain"):
    """Two floors, shutters and a balcony of flowers."""
    face = -1.25
    upper = [join(window(.48, .62), shutters(tiles), flower_box(front).move(0, -.14, -.27)).move(x, face, 1.75) for x in (-.62, .62)]
    return join(gable(2.6, 2.5, 2.65, colour, tiles, 50, crown), upper, round_window(.22).move(0, face - .04, 2.98),
                door(front).move(-.5, face, .08), join(window(.5, .66), shutters(tiles)).move(.62, face, .66),
                chimney(.8).move(.75, .5, 3.3), vane().move(0, .9, 4.28))


def fish_stall():
    """An open hut with the morning's catch on paper ice."""
    counter = join(box(2.3, .8, .75, "sea"), box(2.45, .95, .08, "cream").move(0, 0, .75),
                   [box(.05, .03, .62, mix("sea", "white", .4), round=0).move(x, -.41, .06) for x in np.linspace(-1, 1, 8)])
    ice = box(2.1, .7, .06, "EAF6F5", PAPER, .02).turn(x=10).move(0, 0, .84)
    catch = [fish(c, .36).turn(x=-70, z=a).move(x, y, .97 + y * .16)
             for c, a, x, y in (("coral", 70, -.8, 0), ("sea", 82, -.4, .03), ("teal", 95, 0, -.02), ("honey", 75, .4, 0), ("lilac", 88, .8, .02))]
    posts = [lathe([(.07, 0), (.05, .1), (.05, 2.0)], "cream", WOOD, 8).move(x, y) for x in (-1.15, 1.15) for y in (-.35, .75)]
    roof = awning(2.7, 1.5, ("sea", "cream")).turn(x=32).move(0, .86, 2.3)
    flag = fish("coral", .75).move(-.1, .1, 2.75)
    return join(counter, ice, catch, posts, roof, tube([(0, .1, 2.1), (0, .1, 2.7)], .03), flag,
                box(2.4, .1, 1.9, "teal").move(0, .85))


def lighthouse(height=3.6):
    """Coral and cream rings, a lit room and a honey knob."""
    radius = np.interp
    out, count = [], 6
    for i in range(count):
        low, high = ((.95 - .4 * t / count) for t in (i, i + 1))
        z = height * i / count
        out.append(lathe([(low, z), (low + .015, z + .04), (high + .012, z + height / count - .02), (high, z + height / count)],
                         ("cream", "coral")[i % 2], WOOD, 20))
    deck = lathe([(.6, 0), (.82, .06), (.82, .16), (.5, .18)], "cream", WOOD, 20).move(0, 0, height)
    rail = [ball(.05, "honey", ENAMEL, 6).move(x, y, height + .42) for x, y in around(10, .74)]
    rail += [tube([(x, y, height + .1), (x, y, height + .4)], .02, "cream") for x, y in around(10, .74)]
    lamp_ = lathe([(.36, 0), (.38, .3), (.36, .62)], "FFE08F", GLOW, 12).move(0, 0, height + .16)
    hood = lathe([(.56, 0), (.58, .04), (.4, .26), (.12, .46), (0, .5)], "teal", ENAMEL, 14).move(0, 0, height + .76)
    lights = [round_window(.17).move(0, .111 * z - .95, z).turn(z=a) for a, z in ((-14, 2.15), (38, 1.6), (24, 2.8))]
    return join(out, deck, rail, lamp_, hood, ball(.12, "honey", ENAMEL, 8).move(0, 0, height + 1.3), lights,
                door("teal").scale(.95).move(0, -.95, .05), lathe([(1.2, -.4), (1.25, .04), (1.1, .1)], "stone", WOOD, 16))


# ---- market and street ----------------------------------------------------------------------------------

def letterbox():
    return join(lathe([(.2, 0), (.21, .04), (.17, .08), (.17, .72), (.2, .76), (.2, .82), (.13, .95), (0, 1.0)], "coral", ENAMEL, 14),
                box(.2, .04, .045, "cream", ENAMEL, .01).move(0, -.17, .62))


def heap(colours, radius=.07, across=4, deep=3, surface=ENAMEL):
    """Round goods in rows, piled a little."""
    return [ball(radius, colours[(i + 2 * j) % len(colours)], surface, 7).vary(.05)
            .move((i - (across - 1) / 2) * radius * 1.95, (j - (deep - 1) / 2) * radius * 1.95, radius + .03 * ((i + j) % 2))
            for i in range(across) for j in range(deep)]


def tray(goods, colour="birch", width=.62, deep=.5):
    rim = [box(width, .05, .12, colour, round=.015).move(0, y) for y in (-deep / 2, deep / 2)]
    rim += [box(.05, deep, .12, colour, round=.015).move(x) for x in (-width / 2, width / 2)]
    return join(rim, box(width, deep, .04, mix(colour, "ink", .2), round=0), goods).turn(x=14)


def stall(cloth=("coral", "cream"), goods=()):
    """A market table with three trays under a striped roof."""
    wide = 2.2
    table_ = join(box(wide, .85, .66, mix(cloth[0], "cream", .55), FELT, .04), box(wide + .12, .95, .07, "birch").move(0, 0, .66))
    hem = cutout(scallops(wide + .1, .26, 8), .04, cloth[0], FELT, 0).move(0, -.47, .72)
    trays = [tray(g).move(x, -.08, .8) for g, x in zip(goods, (-.7, 0, .7))]
    posts = [lathe([(.065, 0), (.045, .1), (.045, z)], "walnut", WOOD, 8).move(x, y) for x in (-1.1, 1.1) for y, z in ((-.42, 1.72), (.55, 2.1))]
    roof = awning(wide + .5, 1.3, cloth).turn(x=-14).move(0, .68, 2.18)
    back = awning(wide + .5, .3, cloth).turn(z=180).move(0, .68, 2.18)
    return join(table_, hem, trays, posts, roof, back)


def fruit_stall():
    return stall(("coral", "cream"), (heap(("coral", "brick")), heap(("honey", "apricot")), heap(("leaf", "moss"))))


def yarn_stall():
    """Balls of wool in every dye."""
    return stall(("plum", "cream"), (heap(("rose", "plum", "lilac"), .1, 3, 2, FELT), heap(("teal", "mint", "sky"), .1, 3, 2, FELT),
                                     heap(("honey", "coral", "cream"), .1, 3, 2, FELT)))


def cake_stall():
    def cakes(*tones):
        cake = join(lathe([(.06, 0), (.085, .09)], "honey", PAPER, 8), ball(.085, "white", FELT, 7).move(0, 0, .12))
        return [join(cake.copy().paint(t, ((0, 0, .16), (.2, .2, .07))), ball(.025, "brick", ENAMEL, 5).move(0, 0, .21)).move(-.17 + .17 * (i % 3), -.1 + .2 * (i // 3))
                for i, t in enumerate(tones)]

    return stall(("teal", "cream"), (cakes("rose", "cream", "mint"), cakes("honey", "rose", "lilac"), cakes("cream", "apricot", "rose")))


def flower_stall():
    def bunch(*tones):
        return [flower(t, .26).scale(1.5).turn(x=10 * (i - 1), y=14 * (i - 1)).move(-.16 + .16 * i) for i, t in enumerate(tones)]

    return stall(("leaf", "cream"), (bunch("coral", "rose", "cream"), bunch("honey", "cream", "honey"), bunch("lilac", "rose", "plum")))


def fall(turn):
    """Cut-paper water that runs over a bowl's edge."""
    path = curve([(.62, 1.25), (.8, 1.24), (.94, 1.0), (1.0, .4)], 3)
    stripes = []
    for i in range(5):
        tone = ("CDEBEE", "8FCBD8")[i % 2]
        rows = [[(r, (i + side - 2.5) * (.055 + .07 * t), z) for side in (1, 0)] for t, (r, z) in zip(np.linspace(0, 1, len(path)), path)]
        stripes.append(sheet(rows, tone, PAPER))
    ring = lathe([(.3, .37), (.28, .4), (.2, .385)], "E4F4F4", PAPER, 12).move(1.0)
    return join(stripes, ring).turn(z=turn)


def fountain():
    """Two bowls of paper water and an enamel fish on top."""
    def water(radius, z):
        tones = ("sea", 1), ("6FB4C0", .8), ("mint", .55)
        return [lathe([(radius * k, z), (radius * k, z + .02 + .012 * i)], tone, PAPER, 24) for i, (tone, k) in enumerate(tones)]

    rim = lathe([(1.55, 0), (1.6, .06), (1.5, .12), (1.48, .4), (1.62, .44), (1.62, .54), (1.42, .56), (1.36, .3)], "E9D6C2", WOOD, 28)
    shells = [ball(.13, ("coral", "honey")[i % 2], ENAMEL, 8).scale(1, .5, 1).move(0, -1.53, .25).turn(z=i * 45) for i in range(8)]
    stem = lathe([(.36, .2), (.3, .5), (.16, .65), (.2, .9), (.5, 1.08), (.72, 1.16), (.74, 1.24), (.62, 1.22)], "E9D6C2", WOOD, 20)
    return join(rim, shells, water(1.42, .34), stem, water(.62, 1.18), [fall(i * 60 + 30) for i in range(6)],
                fish("coral", 1.0).turn(y=14, z=-14).move(-.3, 0, 1.72),
                lathe([(.2, 1.18), (.16, 1.3), (.08, 1.46), (.1, 1.5)], "honey", ENAMEL, 12))


def well():
    ring = [box(.42, .26, .24, mix("stone", "cream", dice.uniform(0, .6)), round=.05).move(0, -.62, .24 * row).turn(z=i * 40 + row * 20)
            for row in range(3) for i in range(9)]
    posts = [box(.12, .12, 1.75, "walnut").move(x) for x in (-.74, .74)]
    roof = shingles(1.9, .85, "teal", 3).turn(x=-45).move(0, -.04, 2.2)
    bucket = join(lathe([(.13, 0), (.17, .26), (.15, .26), (.12, .08)], "coral"), tube([(0, 0, .2), (0, 0, .62)], .018, "cream", FELT, 5))
    return join(ring, posts, roof, roof.copy().turn(z=180), tube([(-.8, 0, 1.5), (.95, 0, 1.5)], .07, "birch"), bucket.move(0, 0, .9),
                tube([(-.95, 0, 2.2), (.95, 0, 2.2)], .06, mix("teal", "ink", .25)), lathe([(.55, .4), (.5, .42)], "sea", PAPER))


def laundry(length=3.2):
    """A week's washing between two posts."""
    posts = [lathe([(.1, 0), (.05, .08), (.045, 1.75)], "walnut", WOOD, 7).move(x) for x in (-length / 2, length / 2)]
    line = [(x, 0, 1.68 - .22 * (1 - (2 * x / length) ** 2)) for x in np.linspace(-length / 2, length / 2, 9)]

    def cloth(outline, colour):
        return cutout(outline, .03, colour, FELT, 0)

    sock = [(-.09, 0), (.09, 0), (.09, -.34), (-.12, -.42), (-.2, -.33), (-.09, -.26)]
    shirt = [(-.2, 0), (.2, 0), (.42, -.16), (.32, -.28), (.2, -.2), (.2, -.58), (-.2, -.58), (-.2, -.2), (-.32, -.28), (-.42, -.16)]
    towel_ = [(-.26, 0), (.26, 0), (.26, -.62), (-.26, -.62)]
    things = ((towel_, "coral", -.42), (shirt, "sky", -.2), (sock, "honey", -.01), (sock, "honey", .1), (towel_, "cream", .28), (shirt, "rose", .45))
    hung = [cloth(o, c).turn(x=dice.uniform(-10, 10)).move(t * length * .94, 0, 1.68 - .22 * (1 - (2 * t * .94) ** 2)) for o, c, t in things]
    return join(posts, tube(line, .016, "cream", FELT, 4), hung)


def signpost():
    """Arrows with pictures: shell, flower, cloud."""
    def arrow(colour, way, picture):
        board = cutout([(-.1, -.13), (.55, -.13), (.72, 0), (.55, .13), (-.1, .13)], .07, colour, WOOD, .02).scale(way, 1, 1)
        return join(board, picture.move(.24 * way, -.06))

    shell = cutout([(0, -.08), (.09, .03), (.05, .09), (-.05, .09), (-.09, .03)], .05, "cream", ENAMEL, .01)
    bloom = join([ball(.035, "cream", ENAMEL, 5).move(x, 0, z) for x, z in disc(.055, sides=5)])
    puff = join([ball(r, "white", FELT, 6).scale(1, .5, 1).move(x) for r, x in ((.05, -.07), (.07, 0), (.05, .07))])
    return join(lathe([(.16, 0), (.17, .05), (.07, .1), (.06, 2.1), (.09, 2.14), (0, 2.25)], "walnut", WOOD, 8),
                arrow("coral", 1, shell).move(0, -.05, 1.85), arrow("moss", -1, bloom).move(0, -.05, 1.55), arrow("sea", 1, puff).move(0, -.05, 1.25))


def cart():
    """A two-wheeled cart full of flowers."""
    bed_ = join(box(1.3, .75, .08, "birch").move(0, 0, .42), [box(1.3, .06, .26, "teal").move(0, y, .46) for y in (-.36, .36)],
                [box(.06, .75, .26, "teal").move(x, 0, .46) for x in (-.63, .63)])
    wheel = join(tube([(x, 0, z) for x, z in disc(.33) + [(.33, 0)]], .05, "coral", WOOD, 6),
                 [box(.6, .05, .05, "cream", round=0).move(0, 0, -.02).turn(y=a) for a in (0, 60, 120)], ball(.08, "honey", ENAMEL, 7))
    shafts = [tube([(-.5, y, .45), (-1.4, y, .32)], .035, "walnut") for y in (-.28, .28)]
    blooms = [ball(.12, c, FELT, 7).move(-.45 + .225 * (i % 5), -.2 + .2 * (i // 5), .66 + .05 * (i % 2))
              for i, c in enumerate(("coral", "cream", "rose", "moss", "honey", "moss", "honey", "leaf", "coral", "cream", "rose", "cream", "lilac", "honey", "moss"))]
    return join(bed_, [wheel.copy().move(.1, y, .36) for y in (-.45, .45)], shafts, blooms, box(.07, .07, .4, "walnut").move(-.5))


def pot(bloom="coral", colour="apricot"):
    """A clay pot with a round bush."""
    return join(lathe([(.17, 0), (.25, .3), (.28, .31), (.28, .38), (.2, .38)], colour, WOOD, 12), bush(.34, "moss", bloom).move(0, 0, .3))


def planter(blooms=("coral", "cream", "rose", "honey"), length=1.6, colour="birch"):
    """A long box of tulips."""
    tulip = lathe([(.03, 0), (.08, .06), (.07, .14), (.02, .17)], "white", FELT, 6)
    stems = []
    for i, x in enumerate(np.linspace(-length / 2 + .16, length / 2 - .16, round(length / .17))):
        y, z = .09 * (-1) ** i, .56 + .07 * sin(i * 2.1)
        stems += [tube([(x, y, .3), (x, y, z)], .018, "moss", FELT, 4), tulip.copy().paint(blooms[i % len(blooms)]).move(x, y, z)]
    leaves = felt([Lump((x, 0, .36), .13, colour=("moss", "leaf")[i % 2]) for i, x in enumerate(np.arange(-length / 2 + .16, length / 2, .2))], .09, .02)
    return join(box(length, .42, .34, colour), box(length + .08, .5, .07, mix(colour, "cream", .5)).move(0, 0, .3), leaves, stems)


def cafe(cloth="coral"):
    """A tea table with two stools under a parasol."""
    stool_ = lathe([(.14, 0), (.15, .03), (.05, .08), (.05, .3), (.2, .36), (.21, .42), (.17, .45)], cloth, WOOD, 12)
    cup = lathe([(.045, 0), (.075, .08), (.06, .08)], "white", ENAMEL, 8)
    tea = join(lathe([(.07, 0), (.12, .08), (.1, .16), (.03, .2), (0, .23)], cloth, ENAMEL, 10), tube([(.1, 0, .07), (.2, 0, .16)], .022, cloth, ENAMEL, 5))
    return join(table("cream", .52), parasol(cloth).turn(x=-10).turn(y=12).move(0, 0, .3), [stool_.copy().move(x, -.12) for x in (-.82, .82)],
                cup.copy().move(-.25, -.12, .56), cup.move(.28, .05, .56), tea.move(0, -.22, .56))


# ---- harbour --------------------------------------------------------------------------------------------

def bollard():
    return lathe([(.13, -.6), (.13, .42), (.16, .45), (.15, .56), (0, .6)], "walnut", WOOD, 9)


def rope(length=2.2):
    """A slack rope from one bollard to the next along +Y."""
    return tube([(0, length * t, .42 - .5 * t * (1 - t)) for t in np.linspace(0, 1, 6)], .028, "cream", FELT, 5)


def coil():
    turns = np.linspace(0, 2 * pi * 4, 40)
    path = [(cos(a) * (.26 - .012 * (i % 10) / 5), sin(a) * .26, .04 + .05 * a / 2 / pi) for i, a in enumerate(turns)]
    return tube(path + [(.45, .1, .04), (.75, -.05, .03)], .035, "oat", FELT, 6)


def crane():
    """A wooden harbour crane lifting a gift."""
    foot = join(box(1.2, 1.2, .2, "stone"), lathe([(.5, .18), (.46, .4), (.3, .46)], "deep", WOOD, 14))
    cabin_ = join(box(.85, .85, .9, "honey", WOOD, .05).move(0, 0, .46), shingles(1.15, .62, "teal", 2).turn(x=-48).move(0, -.03, 1.82),
                  shingles(1.15, .62, "teal", 2).turn(x=-48).turn(z=180).move(0, .03, 1.82), window(.4, .42).move(0, -.43, .78))
    boom = join(tube([(.3, 0, 1.0), (2.5, 0, 3.0)], .08, "coral"), tube([(.3, .25, .7), (2.5, 0, 3.0)], .05, "coral"),
                tube([(0, 0, 1.85), (2.5, 0, 3.0)], .025, "cream", FELT, 5))
    wheel = join(tube([(x, 0, z) for x, z in disc(.17) + [(.17, 0)]], .04, "honey", ENAMEL, 6)).move(2.5, 0, 3.0)
    load = join(tube([(2.55, 0, 1.75), (2.55, 0, 2.95)], .025, "cream", FELT, 5), gift("teal", "cream").scale(1.1).move(2.55, 0, 1.25))
    return join(foot, cabin_, boom, wheel, load)


def lobster_pot():
    hoops = [tube([(x, .28 * cos(a), .28 * sin(a)) for a in np.linspace(0, pi, 7)], .025, "walnut") for x in (-.36, -.12, .12, .36)]
    bars = [tube([(-.38, .28 * cos(a), .28 * sin(a)), (.38, .28 * cos(a), .28 * sin(a))], .018, "birch", WOOD, 4) for a in np.linspace(.2, pi - .2, 6)]
    return join(hoops, bars, box(.8, .58, .05, "birch"), ball(.09, "coral", ENAMEL, 7).move(.3, -.34, .09))


def buoy():
    return join(lathe([(.1, -.5), (.42, -.1), (.44, .05), (.3, .2), (.12, .75), (.08, .8)], "cream", ENAMEL, 14).stripes(("coral", "coral", "cream"), 14, 1),
                ball(.13, "FFE08F", GLOW, 8).move(0, 0, .9))


def rowboat(colour="teal"):
    """A little tub with two oars."""
    half = [(.34, -.62), (.46, -.1), (.44, .45), (.32, .8)]
    plan = [(0, -1.05)] + half + [(-x, y) for x, y in half[::-1]]

    def layer(size, thick, z, tone):
        return cutout([(x * size, -y * size) for x, y in plan], thick, tone, WOOD, .04).turn(x=90).move(0, 0, z)

    oar = join(tube([(0, -.7, 0), (0, .7, 0)], .025, "birch"), box(.13, .36, .04, "cream").move(0, -.8, -.02))
    return join(layer(.84, .2, .1, mix(colour, "ink", .2)), layer(1, .2, .26, colour), layer(1.05, .06, .38, "cream"), layer(.86, .03, .40, mix("walnut", "birch", .5)),
                [box(.82, .2, .05, "birch").move(0, y, .42) for y in (-.25, .35)], [oar.copy().turn(z=8 * x).move(.2 * x, 0, .5) for x in (-1, 1)])


def trawler():
    """The harbour's round-bellied fishing boat."""
    half = [(.55, -1.3), (.9, -.6), (.98, .3), (.86, 1.2), (.6, 1.65)]
    plan = [(0, -2.1)] + half + [(-x, y) for x, y in half[::-1]]

    def layer(size, thick, z, tone):
        return cutout([(x * size, -y * size) for x, y in plan], thick, tone, WOOD, .06).turn(x=90).move(0, 0, z)

    wheelhouse = join(box(1.1, 1.1, 1.05, "cream", WOOD, .06), box(1.36, 1.4, .12, "coral").move(0, 0, 1.03), window(.5, .5).move(0, -.56, .42),
                      [window(.5, .5).turn(z=a).move(.56 * s, 0, .42) for a, s in ((90, 1), (-90, -1))],
                      lathe([(.17, 0), (.17, .5), (.19, .52), (.19, .64)], "teal", ENAMEL, 10).move(.2, .25, 1.1))
    tyres = [tube([(x * 1.0, y + a, .5 + b) for a, b in disc(.17) + [(.17, 0)]], .05, "slate", FELT, 5) for x in (-1, 1) for y in (-.5, .5)]
    mast = join(tube([(0, 0, 0), (0, 0, 2.2)], .05), cutout([(0, 0), (.5, .15), (0, .3)], .02, "honey", round=0).move(0, 0, 1.85))
    net = felt([Lump((-.3, 0, 0), .22, (.3, 0, 0), .2)], .1, .02).paint("mint")
    return join(layer(.84, .35, .0, mix("deep", "ink", .2)), layer(.95, .3, .3, "deep"), layer(1.03, .1, .5, "cream"), layer(.9, .04, .54, "birch"),
                wheelhouse.move(0, .55, .55), tyres, mast.move(0, -.55, .5), net.move(0, -1.0, .68), crate(.45).move(-.45, -.35, .55))


def gull(wing=False):
    """A felt gull, sitting or gliding."""
    body = felt([Lump((0, .05, .16), .13, (0, .22, .17), .07, "white"), Lump((0, -.1, .3), .085, colour="white")], .05, .02)
    beak = lathe([(.03, 0), (0, .09)], "honey", ENAMEL, 5).turn(x=90).move(0, -.17, .29)
    eyes = [ball(.016, "ink", ENAMEL, 5).move(x, -.165, .33) for x in (-.045, .045)]
    if wing:
        wings = [felt([Lump((0, 0, 0), .07, (.4, .03, .1), .06, "stone"), Lump((.4, .03, .1), .05, (.72, .14, .02), .03, "slate")], .05, .02)
                 .scale(s, 1, .6 if s > 0 else .6).move(.06 * s, .06, .2) for s in (1, -1)]
    else:
        wings = [felt([Lump((.1 * s, 0, .2), .07, (.07 * s, .26, .17), .035, "slate")], .05, .02) for s in (1, -1)]
    feet = [] if wing else [tube([(x, .06, 0), (x, .06, .08)], .016, "honey", WOOD, 4) for x in (-.05, .05)]
    return join(body, beak, eyes, wings, *feet)


def songbird(colour="coral"):
    """A round little bird."""
    body = felt([Lump((0, 0, .14), .13, colour=colour), Lump((0, -.05, .25), .09, colour=colour), Lump((0, .1, .15), .05, (0, .26, .2), .035, colour)], .05, .02)
    return join(body.paint("cream", ((0, -.12, .12), (.1, .06, .09))), lathe([(.03, 0), (0, .07)], "honey", ENAMEL, 5).turn(x=90).move(0, -.13, .25),
                [ball(.016, "ink", ENAMEL, 4).move(x, -.125, .28) for x in (-.04, .04)])


def crab(colour="coral"):
    shell_ = ball(.16, colour, ENAMEL, 10).scale(1.25, .95, .6).move(0, 0, .12)
    claws = [join(tube([(.12 * s, -.08, .1), (.28 * s, -.2, .12)], .03, colour, ENAMEL, 5), ball(.075, colour, ENAMEL, 7).move(.3 * s, -.25, .13)) for s in (-1, 1)]
    legs = [tube([(.14 * s, y, .1), (.3 * s, y * 1.3, .01)], .022, colour, ENAMEL, 4) for s in (-1, 1) for y in (-.02, .06, .13)]
    return join(shell_, claws, legs, [join(ball(.035, "white", ENAMEL, 6), ball(.02, "ink", ENAMEL, 5).move(0, -.025)).move(x, -.1, .24) for x in (-.05, .05)])


def snail(colour="rose"):
    turns = np.linspace(0, 4 * pi, 18)
    shell_ = tube([(0, r * cos(a) + .04, .17 + r * sin(a)) for a, r in zip(turns, np.linspace(.02, .12, 18))], np.linspace(.05, .07, 18), colour, ENAMEL, 6)
    body = felt([Lump((0, .2, .04), .04, (0, -.14, .05), .055, "oat"), Lump((0, -.17, .06), .05, (0, -.2, .18), .045, "oat")], .04, .015)
    return join(shell_, body, [join(tube([(x, -.2, .2), (x * 2, -.22, .3)], .012, "oat", FELT, 4), ball(.02, "ink", ENAMEL, 4).move(x * 2, -.22, .3)) for x in (-.02, .02)])


def butterfly(colour="coral", high=.9):
    """It hovers over the flowers."""
    wing = join(cutout([(0, 0), (.2, .16), (.22, .02), (.12, -.05)], .015, colour, round=0), cutout([(0, -.02), (.14, -.06), (.1, -.17), (.03, -.1)], .015, mix(colour, "cream", .5), round=0))
    return join([wing.copy().scale(s, 1, 1).turn(z=-24 * s) for s in (1, -1)], tube([(0, 0, -.12), (0, 0, .1)], .02, "walnut", FELT, 4)).turn(x=-48, z=20).move(0, 0, high)


def rock(size=.8, seed=0):
    lumps = [Lump((x * size * .4, y * size * .4, size * (.12 + .1 * sin(i * 2 + seed))), size * (.34 + .08 * sin(i + seed))) for i, (x, y) in enumerate(around(4, 1, seed))]
    return felt(lumps, size * .17, .02, PAPER).paint(mix("B5AAA8", "slate", .25 + .2 * sin(seed))).fade("DDD3CA", size * .1, size * .62, .9)


# ---- landmarks at the ways out --------------------------------------------------------------------------

def striped_post(height=1.5, colour="coral"):
    rings = [lathe([(.13, z), (.14, z + .02), (.14, z + .23), (.13, z + .25)], (colour, "cream")[i % 2], WOOD, 10) for i, z in enumerate(np.arange(0, height, .25))]
    return join(rings, ball(.17, "honey", ENAMEL, 9).move(0, 0, height + .1))


def beach_gate():
    """Two tall striped posts with a great shell between them."""
    posts = [striped_post(2.75).scale(1.25, 1.25, 1).move(x) for x in (-1.6, 1.6)]
    beam = tube(curve([(-1.6, 0, 2.5), (0, 0, 2.85), (1.6, 0, 2.5)], 4), .08, "birch")
    ribs = felt([Lump((0, 0, 0), .09, (.5 * sin(a), 0, .62 * cos(a)), .13, ("rose", "F7D5C8")[i % 2]) for i, a in enumerate(np.linspace(-1.2, 1.2, 7))], .06, .012).scale(1, .5, 1)
    flags = [cutout([(-.13, 0), (.13, 0), (0, -.3)], .015, ("teal", "cream", "honey")[i % 3], round=0).move(x, -.04, 2.52 + .3 * (1 - (x / 1.6) ** 2) - .02)
             for i, x in enumerate((-1.25, -.9, -.55, .55, .9, 1.25))]
    return join(posts, beam, ribs.move(0, -.06, 2.72), flags)


def hedge_arch():
    """A clipped hedge one walks through, with roses and two felt birds."""
    path = [(-1.5, z) for z in (.3, .9, 1.5)] + [(-1.5 * cos(a), 1.75 + 1.15 * sin(a)) for a in np.linspace(.25, pi - .25, 8)] + [(1.5, z) for z in (1.5, .9, .3)]
    hedge = felt([Lump((x, .12 * (-1) ** i, z), .5, colour=("moss", "leaf", "pine")[i % 3]) for i, (x, z) in enumerate(path)], .14, .04)
    hedge.verts[:, 2] = np.maximum(hedge.verts[:, 2], 0)
    spots = drape(hedge, [(x * 1.02 + .2 * sin(i * 5), -1.2, z + .25 * cos(i * 3)) for i, (x, z) in enumerate(path + path)], .03)
    roses = [ball(.1, ("rose", "coral", "cream")[i % 3], FELT, 7).move(*p) for i, p in enumerate(spots)]
    bird = songbird("coral").scale(1.35)
    return join(hedge, roses, bird.copy().turn(z=40).move(-.75, 0, 3.2), bird.turn(z=-50).move(.8, 0, 3.18))


def palace_gate():
    """Two lilac turrets with crystal tops and a golden gate that stands open."""
    arch = [(-1.62, 1.9), (-1.62, 3.05), (-.9, 3.3), (-.45, 3.75), (0, 3.95), (.45, 3.75), (.9, 3.3), (1.62, 3.05), (1.62, 1.9)]
    inner = [(1.62 * cos(a), 1.9 + 1.05 * sin(a)) for a in np.linspace(0, pi, 12)][1:-1]
    bridge_ = cutout(arch + inner[::-1], .7, "E4D8EE", WOOD, .05)
    star = cutout([(x * k, z * k) for (x, z), k in zip(around(16), (.42, .2) * 8)], .12, "honey", ENAMEL, .02)
    bars = []
    for x in np.linspace(.1, 1.1, 5):
        bars.append(tube([(x, 0, .12), (x, 0, 1.5 + .35 * x)], .035, "honey", ENAMEL, 6))
        bars.append(ball(.07, "honey", ENAMEL, 6).move(x, 0, 1.56 + .35 * x))
    leaf = join(bars, [tube([(0, 0, z), (1.2, 0, z)], .045, "honey", ENAMEL, 6) for z in (.25, 1.25)])
    leaves = [leaf.copy().scale(-1, 1, 1).turn(z=68).move(1.55, -.2), leaf.turn(z=-68).move(-1.55, -.2)]
    towers = join(turret(), round_window(.24).move(0, -.76, 1.9), lathe([(.76, 1.0), (.8, 1.06), (.76, 1.12)], "honey", ENAMEL, 20))
    return join([towers.copy().move(x) for x in (-2.4, 2.4)], bridge_, crystal(1.0, "rose", .2).move(0, 0, 3.9), star.move(0, -.38, 3.42), leaves)


def sky_stairs(count=13):
    """Wool puffs with paper treads that wind up into the sky."""
    out = []
    for i in range(count):
        a, z = -2.1 + i * .33, .12 + i * .3
        puff = felt([Lump((0, 0, -.1), .42, squash=(1, 1, .6)), Lump((.34, .1, -.12), .26), Lump((-.3, .16, -.14), .28), Lump((0, -.3, -.16), .24)], .16, .05)
        tread = lathe([(.42, 0), (.44, .04), (.4, .08)], ("FFE9C0", "D9CCEA", "C6E2EC")[i % 3], PAPER, 14)
        step = join(puff.paint("F6F1F8").fade("lilac", -.1, -.5, .7), tread.move(0, 0, .1))
        if i == 0:
            step.verts[:, 2] = np.maximum(step.verts[:, 2], -.1)
        out.append(step.turn(z=i * 50).move((2.1 + .03 * i) * cos(a), (2.1 + .03 * i) * sin(a), z))
    return join(out)


def flight_hoop(colour="coral", height=2.2):
    """A ring to fly through."""
    points = [(.78 * cos(a), 0, height + .78 * sin(a)) for a in np.linspace(0, 2 * pi, 25)]
    ring = tube(points, .085, "cream", FELT, 8)
    for i, z in enumerate(np.repeat(np.arange(25), 8)):
        if z % 4 < 2:
            ring.colours[i] = rgb(colour)
    return join(ring, lathe([(.26, 0), (.28, .05), (.1, .12), (.055, .2), (.05, height - .8)], "walnut", WOOD, 9),
                cutout([(0, 0), (.3, .1), (0, .2)], .015, "honey", round=0).move(0, 0, height + .84))


def windsock():
    rows = np.linspace(0, 1.3, 6)
    sock = [lathe([(.12 + .11 * a, a), (.12 + .11 * b, b)], ("coral", "cream")[i % 2], FELT, 12) for i, (a, b) in enumerate(zip(rows, rows[1:]))]
    return join(lathe([(.2, 0), (.21, .05), (.07, .12), (.05, 3.1), (.08, 3.14), (0, 3.2)], "cream", WOOD, 8), join(sock).turn(y=98).move(.06, 0, 2.9))


def grandstand(length=5):
    """Three rows of benches under a scalloped roof."""
    rows = [join(box(length, .8, .42 * (i + 1), mix("teal", "cream", .15 * i)), box(length - .1, .42, .08, ("coral", "honey", "coral")[i]).move(0, -.12, .42 * (i + 1)))
            .move(0, .8 * i) for i in range(3)]
    posts = [lathe([(.07, 0), (.055, .1), (.055, 2.9)], "cream", WOOD, 8).move(x, 2.3) for x in np.linspace(-length / 2 + .1, length / 2 - .1, 4)]
    roof = awning(length + .5, 1.75, ("coral", "cream")).turn(x=34).move(0, 2.3, 3.05)
    pennants = [join(tube([(0, 0, 0), (0, 0, .6)], .02), cutout([(0, .3), (.34, .42), (0, .56)], .015, c, round=0)).move(x, 2.32, 3.0)
                for x, c in zip(np.linspace(-length / 2, length / 2, 5), ("teal", "honey", "coral", "honey", "teal"))]
    return join(rows, posts, roof, pennants, box(length, .1, 1.1, "teal").move(0, 2.1, .9))


def pennant(colour="coral", height=2.6):
    flag = sheet([[(x, .06 * sin(x * 7), z + s * (.2 - .2 * x)) for x in np.linspace(0, .95, 6)] for s, z in ((-1, 0), (1, 0))], colour, FELT)
    back = flag.copy()
    back.faces, back.normals = back.faces[:, ::-1], -back.normals
    return join(lathe([(.13, 0), (.14, .04), (.05, .1), (.04, height), (.07, height + .03), (0, height + .12)], "cream", WOOD, 8),
                flag.move(.03, 0, height - .22), back.move(.03, 0, height - .22))


def kite(colour="coral", partner="honey"):
    """A paper kite high on its string; the origin is the peg in the ground."""
    body = join(cutout([(0, -.62), (.42, .1), (0, .45), (-.42, .1)], .03, colour, PAPER, 0), cutout([(0, -.62), (.42, .1), (0, .1)], .045, partner, PAPER, 0),
                cutout([(0, .1), (0, .45), (-.42, .1)], .045, partner, PAPER, 0))
    tail = curve([(0, 0, -.6), (.15, .05, -.95), (-.1, 0, -1.3), (.1, 0, -1.7)])
    bows = [join(cutout([(0, 0), (.12, .07), (.12, -.07)], .02, c, round=0), cutout([(0, 0), (-.12, .07), (-.12, -.07)], .02, c, round=0)).move(*tail[i])
            for i, c in ((2, "cream"), (5, colour), (8, partner))]
    high = join(body, tube(tail, .014, "cream", FELT, 4), bows).turn(x=-38, y=18).move(1.1, .9, 3.6)
    return join(high, tube(curve([(0, 0, .1), (.5, .45, 1.6), (1.1, .88, 3.6)], 4), .012, "cream", FELT, 4), lathe([(.08, 0), (.06, .16)], "walnut", WOOD, 6))


# ---- for the flight show --------------------------------------------------------------------------------

def plane(colour="coral"):
    """A wooden toy biplane with felt wings."""
    def wing(length, tone):
        half = length / 2
        plan = [(half * cos(a) if abs(cos(a)) > .999 else half - .3 + .3 * cos(a), .3 * sin(a)) for a in np.linspace(-pi / 2, pi / 2, 7)]
        plan += [(-x, y) for x, y in plan[::-1]]
        return cutout(plan, .1, tone, WOOD, .03).turn(x=90)

    body = lathe([(.1, -.95), (.16, -.9), (.36, .35), (.38, .7), (.3, .86), (.12, .9)], colour, WOOD, 14).turn(x=90).move(0, 0, .62)
    nose = join(lathe([(.13, 0), (.1, .12), (0, .18)], "honey", ENAMEL, 10).turn(x=90), [cutout([(-.07, 0), (.07, 0), (.1, .5), (0, .58), (-.1, .5)], .05, "walnut", WOOD).turn(y=a).move(0, -.08) for a in (35, 215)])
    struts = [tube([(x, y, .5), (x, y, 1.12)], .03, "birch") for x in (-.9, .9) for y in (-.52, -.2)]
    bands = [box(.2, .62, .115, colour, FELT, .02).move(x, -.36, z) for x in (-1.05, 1.05) for z in (.45, 1.08)]
    wheels = [lathe([(.19, -.05), (.2, 0), (.19, .05)], "deep", WOOD, 12).turn(y=90).move(x, -.4, .2) for x in (-.34, .34)]
    tail = join(wing(1.1, "cream").scale(1, .7, 1).move(0, .85, .66), cutout([(-.2, 0), (.2, 0), (.16, .42), (0, .48)], .07, "honey", WOOD).turn(z=90).move(0, .88, .68))
    seat = lathe([(.2, 0), (.22, .06), (.16, .08)], "walnut", FELT, 12).move(0, .1, .95)
    return join(body, nose.move(0, -.9, .62), wing(2.7, "cream").move(0, -.36, .5), wing(2.9, "cream").move(0, -.36, 1.13), struts, bands, wheels, tail, seat,
                tube([(-.34, -.4, .2), (.34, -.4, .2)], .035, "walnut"))


def ramp(length=3.4, width=1.6):
    """A ramp to take off from; it rises towards -Y."""
    steps = 12
    t = np.linspace(0, 1, steps + 1)
    rise = .05 + 1.05 * t ** 2
    boards = []
    for i in range(steps):
        tilt = math.degrees(math.atan2(rise[i + 1] - rise[i], length / steps))
        boards.append(box(width, length / steps - .02, .07, ("cream", "birch")[i % 2], round=.015).vary(.04).turn(x=-tilt)
                      .move(0, length / 2 - (t[i] + t[i + 1]) / 2 * length, (rise[i] + rise[i + 1]) / 2))
    side = cutout([(-length / 2, 0)] + [(length * (.5 - q), r - .02) for q, r in zip(t, rise)][::-1] + [(length / 2, 0)], .08, "teal", WOOD).turn(z=90)
    stars = [cutout([(x * k, z * k) for (x, z), k in zip(around(10, 1, pi / 2), (.15, .07) * 5)], .05, "honey", ENAMEL, 0).turn(z=a).move(s * (width / 2 + .03), y, r)
             for s, a in ((1, 90), (-1, 90)) for y, r in ((-1.3, .5), (-.8, .3))]
    return join(boards, [side.copy().move(x) for x in (-width / 2, width / 2)], stars, box(width, .08, 1.0, "teal").move(0, -length / 2 + .04))


def podium():
    """For first, second and third, with a cup."""
    cup = join(lathe([(.14, 0), (.15, .04), (.05, .1), (.05, .2), (.2, .34), (.24, .55), (.2, .56), (.1, .36)], "honey", ENAMEL, 14),
               [tube(curve([(.2 * s, 0, .5), (.34 * s, 0, .46), (.3 * s, 0, .32), (.17 * s, 0, .3)]), .025, "honey", ENAMEL, 5) for s in (-1, 1)])
    blocks = [join(box(.78, .7, h, c), cutout([(x * k, z * k) for (x, z), k in zip(around(10, 1, pi / 2), (.17, .08) * 5)], .05, "cream", ENAMEL, 0).move(0, -.37, h * .55)).move(x)
              for x, h, c in ((-.8, .42, "teal"), (0, .62, "coral"), (.8, .3, "deep"))]
    return join(blocks, cup.move(0, 0, .62))


def balloons():
    """A bunch of balloons tied to a gift."""
    out = [gift("honey", "coral").scale(.7)]
    for i, (x, y) in enumerate(around(8, .34)):
        r, z = .23, 1.55 + .26 * (i % 3)
        spot = x * (1 + .3 * (i % 2)), y * (1 + .3 * (i % 2)), z
        skin = lathe([(.03, -.27), (.05, -.24), (.15, -.14), (.22, .02), (.2, .15), (.1, .24), (0, .26)], ("coral", "honey", "teal", "rose", "sky", "cream", "apricot", "lilac")[i], ENAMEL, 12)
        out += [skin.scale(r / .21).turn(x=-y * 20, y=x * 20).move(*spot), tube([(0, 0, .42), (spot[0], spot[1], z - .28)], .011, "cream", FELT, 4)]
    return join(out)


# ---- for the way to the sky -----------------------------------------------------------------------------

def sky_balloon():
    """The balloon to Nimbrel Heights, moored on four pegs."""
    bag = lathe([(.34, 0), (.52, .2), (1.05, .85), (1.32, 1.6), (1.28, 2.2), (.95, 2.75), (.4, 3.05), (0, 3.1)], "cream", FELT, 24)
    bag.stripes(("sky", "cream", "coral", "cream", "honey", "cream"), 24, 2)
    hem = [ball(.1, ("honey", "coral")[i % 2], FELT, 7).move(x, y, 1.62) for i, (x, y) in enumerate(around(18, 1.36))]
    basket = join(lathe([(.46, 0), (.5, .05), (.58, .6), (.62, .64), (.6, .72), (.5, .7), (.48, .1)], "birch", WOOD, 14),
                  [lathe([(.5 + .13 * z, z), (.535 + .13 * z, z + .04), (.5 + .13 * z, z + .08)], "walnut", WOOD, 14) for z in (.16, .38)])
    ropes = [tube([(x * .56, y * .56, .68), (x * .5, y * .5, 1.72)], .025, "walnut") for x, y in around(4, 1, pi / 4)]
    sacks = [join(ball(.15, "oat", FELT, 8).scale(1, 1, 1.2), ball(.05, "coral", FELT, 5).move(0, 0, .18)).move(x, y, .42) for x, y in around(4, .7, .3)]
    pegs = [join(lathe([(.09, 0), (.06, .22), (.09, .26)], "coral", WOOD, 7).move(x * 1.5, y * 1.5), tube([(x * 1.5, y * 1.5, .2), (x * .62, y * .62, .66)], .02, "cream", FELT, 4))
            for x, y in around(4, 1, pi / 4)]
    return join(basket, ropes, sacks, pegs, join(bag, hem).move(0, 0, 1.6))


def telescope():
    """A brass telescope that looks at the clouds."""
    pipe = join(lathe([(.09, 0), (.1, .04), (.1, .5), (.13, .54), (.13, 1.0), (.17, 1.04), (.17, 1.12), (.1, 1.1)], "honey", ENAMEL, 12),
                lathe([(.105, .46), (.14, .5), (.105, .54)], "coral", ENAMEL, 12)).turn(x=58).move(0, .3, 1.0)
    return join(pipe, [tube([(0, 0, 1.15), (x, y, 0)], .045, "walnut") for x, y in around(3, .42, pi / 2)], ball(.1, "walnut", WOOD, 8).move(0, 0, 1.15))


def ticket_hut():
    """A lilac kiosk under a wool cloud: here one asks for the way up."""
    posts = [lathe([(.07, 0), (.05, .1), (.05, 1.75)], "cream", WOOD, 8).move(x, y) for x in (-.72, .72) for y in (-.42, .42)]
    counter = join(box(1.5, .9, .78, "D9CCEA"), box(1.68, 1.08, .08, "cream").move(0, 0, .78), box(1.4, .08, 1.0, "sky").move(0, .4, .8),
                   [cutout([(x * k, z * k) for (x, z), k in zip(around(10, 1, pi / 2), (.14, .065) * 5)], .04, "honey", ENAMEL, 0).move(x0, -.46, .4) for x0 in (-.45, 0, .45)])
    puffs = (0, 0, .2, .5), (-.55, -.05, .06, .42), (.55, -.05, .06, .42), (-.95, 0, -.04, .28), (.95, 0, -.04, .28), (-.25, -.32, .02, .36), (.3, -.34, .02, .34), (.2, .3, .08, .38)
    cloud_ = felt([Lump((x, y, z), r) for x, y, z, r in puffs], .13, .04).paint("F6F1F8").fade("lilac", 0, -.35, .7)
    bell = lathe([(.09, 0), (.075, .05), (.05, .1), (0, .12)], "honey", ENAMEL, 10).move(.45, -.2, .86)
    return join(posts, counter, cloud_.move(0, 0, 2.02), bell, [box(.22, .14, .02, c, PAPER, 0).turn(z=a).move(x, -.22, .865) for x, a, c in ((-.35, 12, "coral"), (-.2, -10, "cream"), (-.05, 20, "mint"))])


def sky_tower(colour="DDEBF0", tiles="coral"):
    return tower(2.0, colour, tiles, .8)


# ---- for the palace -------------------------------------------------------------------------------------

def turret(height=2.6, radius=.75, crystal_="mint", tiles="plum"):
    """A lilac tower with a paper hat and a crystal."""
    wall = lathe([(radius + .1, 0), (radius + .14, .1), (radius, .3), (radius - .02, height), (radius + .14, height + .2), (radius + .14, height + .4), (radius - .06, height + .42)],
                 "E4D8EE", WOOD, 20).fade("lilac", 1.2, 0, .7)
    hat = []
    for i in range(5):
        low, high = ((radius + .3) * max(.05, 1 - s / 5.2) for s in (i, i + 1.5))
        hat.append(lathe([(low, 0), (low + .015, .03), (high, .46)], mix(tiles, "lilac", .25 + i % 2 * .25), PAPER, 18).move(0, 0, height + .4 + i * .3))
    return join(wall, hat, crystal(.8, crystal_, .17).move(0, 0, height + 1.8))


def palace():
    """The Crystal Lumenhall, far behind its gate."""
    light = "FFE9B5"
    hall = join(box(9, 3, 4.2, "E4D8EE", WOOD, .06), box(9.4, 3.4, .3, "F5E8D0").move(0, 0, 4.1), shingles(9.2, 2.6, "plum", 5).turn(x=-50).move(0, -.1, 6.2))
    hall.fade("lilac", 2, 0, .5)
    panes = [join(opening(.8, 2.3, "F5E8D0", light, GLOW), [cutout(disc(.16, x, z, 6), .16, c, GLOW, 0) for x, z, c in ((-.18, .6, "F2A08C"), (.18, 1.1, "8FCFC2"), (-.12, 1.6, "B9A2E0"))])
             .move(x, -1.52, 1.0) for x in (-3.5, -2.1, 2.1, 3.5)]
    porch = join(opening(1.9, 3.0, "F5E8D0", light, GLOW).move(0, -1.56, .5), [box(4.2 - .5 * i, 2.6 - .5 * i, .16, "F5E8D0", WOOD, .04).move(0, -2.0, .16 * i) for i in range(4)],
                 [join(lathe([(.24, 0), (.26, .1), (.17, .2), (.17, 2.7), (.26, 2.8)], "F5E8D0", WOOD, 10), crystal(.6, "sky", .15).move(0, 0, 2.8)).move(x, -2.5, .5) for x in (-1.4, 1.4)])
    towers = [turret(h, r, c).move(x, y) for x, y, h, r, c in ((-5.2, -.6, 4.6, 1.1, "rose"), (5.2, -.6, 4.6, 1.1, "rose"), (-7.2, .6, 3.2, .9, "sky"), (7.2, .6, 3.2, .9, "sky"), (0, .8, 6.6, 1.5, "mint"))]
    return join(hall, panes, porch, towers)


def hedge(length=3, colour="moss"):
    """A clipped hedge with a soft top."""
    lumps = [Lump((x, .03 * (-1) ** i, z), .34 + .02 * sin(i * 2.3 + j), (x + .34, 0, z), .34, mix(colour, ("leaf", "pine")[j], .12 + .12 * sin(i * 1.9 + j)))
             for i, x in enumerate(np.arange(-length / 2 + .3, length / 2 - .4, .42)) for j, z in enumerate((.64, .2))]
    out = felt(lumps, .17, .05).fade("leaf", .5, 1.0, .5)
    out.verts[:, 2] = np.maximum(out.verts[:, 2], 0)
    blooms = [ball(.06, ("cream", "rose")[i % 2], FELT, 5).move(*p) for i, p in enumerate(drape(out, [(x, -.8 + .5 * (i % 2), .75) for i, x in enumerate(np.arange(-length / 2 + .4, length / 2 - .2, .37))], .02))]
    return join(out, blooms)


def topiary(colour="pine", pot_="honey"):
    """Three clipped balls in a pot."""
    balls = felt([Lump((0, 0, .72), .36, colour=colour), Lump((0, 0, 1.26), .27, colour="moss"), Lump((0, 0, 1.66), .18, colour="leaf")], .11, .02)
    return join(lathe([(.2, 0), (.28, .32), (.33, .34), (.33, .42), (.24, .42)], pot_, WOOD, 12), balls, ball(.06, "coral", ENAMEL, 6).move(0, 0, 1.87))


# ---- for the garden way ---------------------------------------------------------------------------------

def sunflower(colour="coral", height=1.7, middle="honey"):
    """A bloom as tall as a Trotling, from few pieces."""
    stem = tube(curve([(0, 0, 0), (.06, 0, height * .5), (0, -.1, height)]), .055, "moss", FELT)
    petal = ball(.16, colour, FELT, 6).scale(1.25, .85, .42).move(.3, 0, .02)
    leaf = ball(.2, "leaf", FELT, 6).scale(1.4, .7, .25).turn(y=-20).move(.28)
    head = join([petal.copy().vary(.05).turn(z=i * 45) for i in range(8)], ball(.2, middle, FELT, 10).scale(1, 1, .5).move(0, 0, .04))
    return join(stem, head.turn(x=38).move(0, -.12, height), leaf.copy().move(0, 0, height * .32), leaf.turn(z=170).move(0, 0, height * .14))


def greenhouse():
    """Glass and white bars, with tomatoes glowing inside."""
    glass = cutout([(-1.1, 0), (1.1, 0), (1.1, 1.3), (0, 2.1), (-1.1, 1.3)], 2.0, "A8D8BE", GLOW, .02).fade("E3F4DC", .2, 2.0, .5)
    bars = [cutout([(-1.16, 0), (-1.06, 0), (-1.06, 1.28), (0, 2.04), (1.06, 1.28), (1.06, 0), (1.16, 0), (1.16, 1.34), (0, 2.18), (-1.16, 1.34)], .07, "cream", WOOD, .015).move(0, y) for y in (-1, -.34, .34, 1)]
    rails = [tube([(x, -1.03, z), (x, 1.03, z)], .04, "cream") for x, z in ((-1.12, .1), (1.12, .1), (-1.12, 1.32), (1.12, 1.32), (0, 2.14), (-.56, 1.74), (.56, 1.74))]
    vines = [ball(.2, ("moss", "leaf")[i % 2], FELT, 7).scale(1, .25, 1).move(x, -1.02, z) for i, (x, z) in enumerate(((-.75, .25), (-.8, .6), (-.7, .95), (.75, .25), (.8, .62), (.72, 1.0)))]
    fruit = [ball(.075, "coral", ENAMEL, 6).move(x, -1.08, z) for x, z in ((-.7, .5), (-.85, .8), (.68, .42), (.85, .8), (.7, 1.1), (-.62, 1.1))]
    return join(glass, bars, rails, vines, fruit, door("leaf", "cream", .62, 1.25).move(0, -1.02, .02))


def scarecrow():
    """A turnip head with a straw hat, in somebody's old shirt."""
    shirt = cutout([(-.24, .55), (.24, .55), (.3, 1.0), (.75, 1.08), (.75, 1.28), (.2, 1.34), (-.2, 1.34), (-.75, 1.28), (-.75, 1.08), (-.3, 1.0)], .16, "sky", FELT, .05)
    hat = lathe([(.42, 0), (.44, .03), (.22, .08), (.2, .26), (0, .3)], "honey", FELT, 14)
    face = join(ball(.24, "F3D9E0", FELT, 10), [ball(.03, "ink", ENAMEL, 5).move(x, -.22, .04) for x in (-.08, .08)], ball(.04, "apricot", FELT, 5).scale(1, 2, 1).move(0, -.26, -.03))
    patch_ = box(.15, .04, .15, "coral", FELT, .01).turn(y=10).move(.08, -.09, .75)
    return join(tube([(0, 0, 0), (0, 0, 1.5)], .05, "walnut"), tube([(-.9, 0, 1.18), (.9, 0, 1.18)], .04, "walnut"), shirt, patch_, face.move(0, 0, 1.55), hat.turn(x=-8).move(0, .02, 1.68), songbird("coral").scale(.9).turn(z=50).move(.72, 0, 1.26))


def watering_can(colour="teal"):
    return join(lathe([(.17, 0), (.19, .03), (.16, .32), (.12, .34)], colour, ENAMEL, 12), tube([(.14, 0, .1), (.42, 0, .36)], .035, colour, ENAMEL, 6),
                lathe([(.05, 0), (.09, .07), (0, .08)], "honey", ENAMEL, 8).turn(y=48).move(.41, 0, .35), tube(curve([(-.14, 0, .08), (-.32, 0, .22), (-.1, 0, .46), (.08, 0, .33)]), .025, colour, ENAMEL, 5))


def duck(colour="honey"):
    body = felt([Lump((0, .03, .1), .15, (0, .2, .14), .09, colour), Lump((0, -.13, .28), .1, colour=colour)], .06, .02)
    return join(body, ball(.05, "coral", ENAMEL, 6).scale(1, 1.3, .5).move(0, -.24, .27), [ball(.016, "ink", ENAMEL, 4).move(x, -.21, .32) for x in (-.05, .05)])


def lily_pond():
    """Rings of blue paper with lily pads, a frog's stone and two ducks."""
    lily = join([ball(.08, "rose", FELT, 5).scale(1, .6, .6).move(.09).turn(z=a) for a in range(0, 360, 60)], ball(.05, "honey", FELT, 5)).move(0, 0, .17)
    return join(pond(), duck().turn(z=40).move(.1, .75, .1), duck("cream").scale(.75).turn(z=70).move(.65, .55, .1), lily.copy().move(-.5, .3), lily.scale(.8).move(.52, -.45, .02))


# ---- more for harbour and beach -------------------------------------------------------------------------

def whale():
    """A felt whale that looks in at the harbour."""
    body = felt([Lump((0, 0, 0), 1.0, (0, 1.0, -.1), .8, "sea", squash=(1, 1, .8)), Lump((0, 1.6, -.2), .42, (0, 2.5, .35), .22, "sea"),
                 Lump((0, 2.5, .4), .2, (.62, 2.85, .62), .13, "sea"), Lump((0, 2.5, .4), .2, (-.62, 2.85, .62), .13, "sea")], .19, .08)
    body.fade("cream", .36, .24)
    eyes = [join(ball(.1, "white", ENAMEL, 8), ball(.065, "ink", ENAMEL, 7).move(0, -.05)).turn(z=34 * s).move(.66 * s, -.62, .5) for s in (1, -1)]
    smile = stitches(drape(body, [(.75 * sin(a), -1.3 + .3 * a * a, .26 + .14 * a * a) for a in np.linspace(-1.1, 1.1, 14)], .012), "deep", .1, .024)
    spout = felt([Lump((0, .1, .75), .07, (0, .1, 1.2), .1), Lump((.22, .1, 1.38), .16), Lump((-.22, .1, 1.38), .16), Lump((0, .1, 1.34), .15), Lump((.4, .1, 1.22), .11), Lump((-.4, .1, 1.22), .11)], .09, .03)
    return join(body, eyes, smile, spout.paint("E3F3F4"))


def anchor():
    """A great enamel anchor on a stone, the harbour's keepsake."""
    arc = [(.62 * sin(a), 0, .72 - .62 * cos(a)) for a in np.linspace(-1.35, 1.35, 11)]
    ring = [(x, 0, z + 1.78) for x, z in disc(.16) + [(.16, 0)]]
    tips = [cutout([(-.14, 0), (.14, 0), (0, .26)], .12, "deep", ENAMEL, .02).turn(y=s * 24).move(.6 * s, 0, .55) for s in (1, -1)]
    return join(lathe([(.7, 0), (.74, .05), (.68, .2), (.5, .24)], "stone", WOOD, 14), join(tube(arc, .09, "deep", ENAMEL, 8), tips, tube([(0, 0, .1), (0, 0, 1.62)], .085, "deep", ENAMEL, 8),
                tube([(-.42, 0, 1.36), (.42, 0, 1.36)], .07, "honey", ENAMEL, 8), tube(ring, .05, "deep", ENAMEL, 6)).turn(x=-8, y=10).move(0, 0, .18),
                tube(curve([(.1, -.1, 1.9), (.3, -.2, 1.1), (-.1, -.24, .7), (.36, -.4, .3), (.66, -.5, .05)]), .04, "cream", FELT, 6))


def life_ring():
    """A ring on a post, should anybody fall in."""
    ring = tube([(x, 0, z) for x, z in disc(.3) + [(.3, 0)]], .1, "cream", FELT, 8)
    for i in range(len(ring.verts) - 2):
        if i // 8 % 4 == 0:
            ring.colours[i] = rgb("coral")
    return join(lathe([(.12, 0), (.13, .04), (.06, .1), (.06, 1.5)], "cream", WOOD, 8), box(.8, .07, .8, "teal").move(0, -.05, .78), ring.move(0, -.16, 1.18), box(.95, .22, .07, "teal").move(0, -.06, 1.56))


def ice_cream_cart():
    """Striped, with a cone as tall as the child who wants it."""
    body = join([box(.2, .8, .7, ("rose", "cream")[i % 2], round=.02).move(-.6 + .2 * i, 0, .34) for i in range(7)], box(1.55, .95, .08, "cream").move(0, 0, 1.02))
    wheel = join(tube([(x, 0, z) for x, z in disc(.28) + [(.28, 0)]], .045, "teal", WOOD, 6), [box(.5, .05, .05, "cream", round=0).move(0, 0, -.02).turn(y=a) for a in (0, 60, 120)], ball(.07, "honey", ENAMEL, 6))
    cone = join(lathe([(0, 0), (.26, .72), (.3, .74), (.24, .78)], "birch", PAPER, 12), felt([Lump((-.1, 0, .92), .2, colour="rose"), Lump((.13, 0, .94), .19, colour="mint"), Lump((0, 0, 1.16), .19, colour="cream")], .08, .012),
                ball(.06, "brick", ENAMEL, 7).move(0, 0, 1.38))
    tubs = [lathe([(.11, 0), (.12, .1), (.06, .16)], c, FELT, 10).move(x, -.15, 1.08) for x, c in ((-.5, "mint"), (-.22, "rose"), (.06, "honey"))]
    return join(body, [wheel.copy().move(x, y, .3) for x in (-.45, .45) for y in (-.45, .45)], cone.move(.48, .1, 1.06), tubs, tube([(-.85, 0, .9), (-1.2, 0, 1.0)], .04, "walnut"),
                parasol("rose").scale(.72).turn(x=-10).turn(y=12).move(-.35, .2, .95))


def deck_chair(colour="teal"):
    """Striped cloth that hangs in a folding frame."""
    path = curve([(.52, 1.16), (.26, .62), (.02, .3), (-.26, .34), (-.52, .46)], 3)
    normal = np.array([(-b, a) for a, b in np.gradient(path, axis=0)])
    under = path + normal / np.linalg.norm(normal, axis=1, keepdims=True) * .05
    cloth = [cutout([*path, *under[::-1]], .128, (colour, "cream")[i % 2], FELT, 0).turn(z=90).move(-.256 + .128 * i) for i in range(5)]
    frame = [[tube([(x, .56, 1.2), (x, -.5, .0)], .035, "birch"), tube([(x * 1.12, -.56, .5), (x * 1.12, .5, 0)], .035, "birch")] for x in (-.37, .37)]
    bars = [tube([(-.42, y, z), (.42, y, z)], .035, "birch") for y, z in ((.54, 1.17), (-.55, .48))]
    return join(cloth, frame, bars)


def surfboard(colour="teal", partner="cream"):
    """Stuck in the sand."""
    plan = [(.3 * sin(a) * (1 + .1 * cos(a)), .86 - .96 * cos(a)) for a in np.linspace(0, 2 * pi, 18)[:-1]]
    stripe = [(-.06, .02), (.06, .02), (.06, 1.74), (-.06, 1.74)]
    return join(cutout(plan, .1, colour, ENAMEL, .03), cutout(stripe, .12, partner, ENAMEL, 0)).turn(x=-10, y=6).move(0, 0, -.06)


def bucket(colour="coral"):
    pail = join(lathe([(.12, 0), (.17, .26), (.19, .28), (.14, .26), (.12, .2)], colour, ENAMEL, 12), tube(curve([(-.17, 0, .26), (-.12, -.12, .4), (.12, -.12, .4), (.17, 0, .26)]), .015, "cream", ENAMEL, 4))
    spade = join(tube([(0, 0, .2), (0, 0, .6)], .025, "birch"), box(.16, .04, .22, "honey", ENAMEL, .015), box(.14, .04, .04, "birch").move(0, 0, .58)).turn(x=16, y=-14).move(.34, .05, -.04)
    return join(pail, spade)


def shell(colour="rose"):
    ribs = felt([Lump((0, 0, .04), .05, (.22 * sin(a), -.26 * cos(a), .05), .065, (colour, "cream")[i % 2]) for i, a in enumerate(np.linspace(-1.1, 1.1, 5))], .05, .01)
    return ribs.scale(1, 1, .8)


def slack(length=2.4, high=1.15):
    """A rope between two posts along X."""
    return tube([(length * (t - .5), 0, high - .9 * t * (1 - t)) for t in np.linspace(0, 1, 7)], .035, "cream", FELT, 6)


# ---- drawn or laid on the ground ------------------------------------------------------------------------

def medallion(ground="teal", star="honey", heart="coral", radius=.95):
    """A painted star to set into a pavement."""
    points = [(x * k, y * k) for (x, y), k in zip(around(16), (.97 * radius, .36 * radius) * 8)]
    return join(lathe([(radius, -.06), (radius, .008), (radius - .02, .015)], ground, ENAMEL, 28), cutout(points, .04, star, ENAMEL, .01).turn(x=-90).move(0, 0, .012),
                lathe([(.2 * radius, .02), (.19 * radius, .045)], heart, ENAMEL))


def target(colours=("coral", "cream", "teal", "cream", "honey"), radius=2.3):
    """Felt rings to land on."""
    step = radius / len(colours)
    return join([lathe([(radius - step * i, 0), (radius - step * i - .02, .036 + .007 * i)], c, FELT, 32) for i, c in enumerate(colours)],
                stitches([(x, y, .044) for x, y in around(49, radius - .14) + [(radius - .14, 0)]], "white", .12, .016))


def chalk(points, wide=.05, colour="white"):
    """A chalk line through (x, y) points."""
    out = []
    for a, b in zip(np.array(points, float), np.array(points, float)[1:]):
        way = (b - a) / np.linalg.norm(b - a) * wide / 2
        side = np.array([-way[1], way[0]])
        out.append(sheet([[(*(a - way - side), .021), (*(b + way - side), .021)], [(*(a - way + side), .021), (*(b + way + side), .021)]], colour, PAPER))
    return join(out)


def hopscotch():
    """Squares to hop through, a sun at the end."""
    def square(x, y, size=.62):
        h = size / 2
        return chalk([(x - h, y - h), (x + h, y - h), (x + h, y + h), (x - h, y + h), (x - h, y - h)])

    spots = (0, 0), (0, .62), (-.31, 1.24), (.31, 1.24), (0, 1.86), (-.31, 2.48), (.31, 2.48)
    sun = [chalk([(x * .3, y * .3 + 3.4) for x, y in around(14) + [(1, 0)]], .05, "honey"), [chalk([(x * .42, y * .42 + 3.4), (x * .6, y * .6 + 3.4)], .05, "honey") for x, y in around(8)]]
    return join([square(x, y) for x, y in spots], sun)


def sand_path(points, width=1.5):
    """Old planks laid along a path."""
    line, out = curve(points, 10), []
    way = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(line, axis=0), axis=1))])
    for at in np.arange(.15, way[-1], .36):
        x, y = (np.interp(at, way, line[:, i]) for i in (0, 1))
        ahead = [np.interp(min(at + .2, way[-1]), way, line[:, i]) - np.interp(max(at - .2, 0), way, line[:, i]) for i in (0, 1)]
        plank = box(.3, width + dice.uniform(-.12, .12), .08, "birch", round=.02).vary(.08).fade("cream", 0, .1, .25)
        out.append(plank.turn(z=math.degrees(math.atan2(ahead[1], ahead[0])) + dice.uniform(-3, 3)).move(x, y, -.062))
    return join(out)


def tulip_rows(colours=("coral", "honey", "rose", "cream", "lilac"), length=6):
    """A field of flowers in rows, for looking at from afar."""
    out = []
    for i, colour in enumerate(colours):
        xs = np.arange(-length / 2, length / 2 + .01, .38)
        ridge = sheet([[(x, i * .8 + y, z + .06 * sin(x * 5.1 + i) * (z > 0)) for x in xs] for y, z in ((-.3, -.02), (-.14, .3), (.14, .3), (.3, -.02))], colour, FELT)
        ridge.fade("moss", .22, .02)
        out.append(ridge.dapple(.38, .08))
    return join(out).move(0, -.4 * (len(colours) - 1))


def haystack():
    """Sheaves tied round a pole."""
    straw = "EBCB7E"
    sheaf = join(lathe([(.3, 0), (.2, .5), (.13, .78), (.2, 1.02), (.08, 1.08)], straw, FELT, 9).fade("birch", .4, 0, .5), lathe([(.14, .72), (.17, .78), (.14, .84)], "coral", FELT, 9))
    return join([sheaf.copy().vary(.05).turn(x=13).move(0, -.36).turn(z=i * 72 + 20) for i in range(5)], ball(.2, straw, FELT, 8).move(0, 0, 1.0))
