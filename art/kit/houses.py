"""Houses and shops of the harbour town. Each function returns a Shape at the origin, facing -Y."""
from animals import fish
from props import *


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


def round_window(radius=.3, frame="cream"):
    return join(cutout(disc(radius + .08), .1, frame, WOOD, .015), cutout(disc(radius), .13, "FFE3A0", GLOW, 0),
                box(.045, .16, radius * 2, frame, round=0).move(0, 0, -radius),
                box(radius * 2, .16, .045, frame, round=0).move(0, 0, -.02))


def door(colour="teal", frame="cream", width=.7, height=1.34):
    planks = [box(width * .86, .02, .03, mix(colour, "ink", .3), round=0).move(0, -.05, z) for z in (.23, .93)]
    return join(opening(width, height, frame, colour), planks,
                ball(.05, "honey", ENAMEL, 8).move(width * .3, -.08, .55),
                box(width + .4, .44, .1, "stone").move(0, -.2, -.07))


def show_window(width=1.2, height=.95, frame="cream"):
    """A wide shop window with a deep sill."""
    return join(
        box(width + .16, .1, height + .16, frame).move(0, 0, -.08), box(width, .12, height, "FFE7AE", GLOW, 0),
        [box(.05, .16, height, frame, round=0).move(x * width / 2.9) for x in (-.5, .5)],
        box(width, .16, .05, frame, round=0).move(0, 0, height * .68),
        box(width + .3, .34, .08, frame, round=.02).move(0, -.1, -.13))


def shutter(colour, height=.62):
    return box(.2, .06, height, colour, round=.02).vary(.05).move(0, -.02)


def shutters(colour, width=.5, height=.62):
    return [shutter(colour, height).move(x * (width / 2 + .2)) for x in (-1, 1)]


def dormer(tiles="coral", colour="cream"):
    """A little window that looks out of a roof."""
    lid = cutout([(-.56, 0), (.56, 0), (.5, .1), (0, .52), (-.5, .1)], 1.1, mix(tiles, "ink", .12), PAPER, .03)
    return join(box(.82, 1.0, .62, colour), lid.move(0, 0, .58), window(.4, .5).move(0, -.52, .1))


def ivy(height=1.6, bloom="rose", width=.5):
    """Felt leaves that climb a wall; it stands against y = 0."""
    spots = [(width * .5 * sin(i * 2.4) * (1 - .5 * i / 9), height * (i + .4) / 9.5) for i in range(9)]
    leaves = felt(
        [Lump((x, 0, z), .2 - .008 * i, colour=("moss", "leaf", "pine")[i % 3]) for i, (x, z) in enumerate(spots)], .1,
        .02).scale(1, .55, 1)
    return join(
        leaves,
        [ball(.055, bloom, FELT, 6).move(x + .08 * (-1) ** i, -.12, z + .04) for i, (x, z) in enumerate(spots[::2])])


def vane(colour="honey"):
    """A weather fish for a ridge."""
    arrow = join(tube([(-.42, 0, .5), (.42, 0, .5)], .025, "walnut"),
                 cutout([(.36, .4), (.56, .5), (.36, .6)], .04, "walnut", round=0))
    return join(tube([(0, 0, 0), (0, 0, .62)], .03, "walnut"), arrow, fish(colour, .5).move(-.12, 0, .78)).turn(z=-16)


def smoke():
    """Three wool puffs over a chimney."""
    return felt([
        Lump((0, 0, 0), .12, colour="white"),
        Lump((.12, 0, .22), .16, colour="white"),
        Lump((.32, 0, .46), .21, colour="white")
    ], .08, .02)


def chimney(height=.9, smoking=False):
    stack = join(box(.38, .38, height, "brick", WOOD, .04), box(.5, .5, .13, "cream").move(0, 0, height - .04))
    return join(stack, smoke().move(.04, 0, height + .24)) if smoking else stack


def gable(width=2.7, deep=2.6, wall=2.2, colour="cream", tiles="teal", pitch=50, crown="curl", trim=None):
    """A tall house that turns its gable to the street, with a cut-out front board."""
    half, rise = width / 2, width / 2 * math.tan(math.radians(pitch))
    trim = trim or mix(colour, "white", .55)
    block = cutout([(-half, 0), (half, 0), (half, wall), (0, wall + rise), (-half, wall)], deep, colour, WOOD, .05)
    block.fade(mix(colour, "brick", .35), .7, 0, .5)
    # Every second row starts further back, and still has to reach the front board.
    slope = shingles(deep + .12,
                     math.hypot(half, rise) + .2, tiles, 6).turn(x=pitch - 90).move(0, -.05, wall + rise + .06)
    ridge = tube([(0, -deep / 2, 0), (0, deep / 2 + .1, 0)], .085, mix(tiles, "ink", .25), WOOD, 8)
    if crown == "step":
        edge, steps = [], 4
        for i in range(steps):
            x, z = half + .12 - i * (half + .12) / steps, wall + .12 + (i + .6) * rise / steps
            edge += [(x, z), (x - (half + .12) / steps, z)]
        edge = [(half + .12, wall - .1)] + edge[:-1] + [(.22, edge[-1][1]), (.22, edge[-1][1] + .26)]
    elif crown == "curl":
        edge = [(half + .14, wall - .1), (half + .16, wall + .16), (half - .02, wall + .3),
                (half * .72, wall + rise * .42), (half * .62, wall + rise * .7), (half * .36, wall + rise * .86),
                (half * .28, wall + rise * 1.08), (half * .12, wall + rise * 1.22)]
    else:
        edge = [(half + .22, wall - .16), (half + .2, wall), (.1, wall + rise + .28)]
    outline = edge + [(-x, z) for x, z in edge[::-1]]
    board = cutout(outline, .16, trim, WOOD, .03).move(0, -deep / 2 + .02)
    return join(block,
                slope.copy().turn(z=90).move(0, .09),
                slope.turn(z=-90).move(0, .09), ridge.move(0, 0, wall + rise + .05), board,
                box(width + .12, deep + .06, .2, "stone"),  # behind the front of the door
                [box(.15, .15, wall, trim).move(x * half, -deep / 2) for x in (-1, 1)])


def bakery():
    """Low, coral and warm, with bread in the window and smoke over the oven."""
    front = -1.15
    body = house(3.5, 2.3, 1.95, "FBE0BC", "coral", "teal", 44)
    return join(body,
                awning(1.15, .6).move(0, front - .02, 1.86),
                bread_sign().move(0, front - .34, 2.22),
                chimney(1.0, True).move(-1.0, .45, 2.55),
                [dormer("coral", "FBE0BC").move(x, -.55, 2.2) for x in (-.95, .95)],
                ivy(1.5).move(1.74, front - .04))


def post():
    """Blue and upright: a clock in the gable, a letter over the door."""
    front = -1.3
    clock = join(cutout(disc(.36), .12, "cream", ENAMEL, .02), cutout(disc(.29), .15, "white", ENAMEL, .01),
                 tube([(0, -.09, 0), (0, -.09, .2)], .022, "deep", ENAMEL, 4),
                 tube([(0, -.09, 0), (.13, -.09, -.05)], .022, "deep", ENAMEL, 4))
    lights = [window(.46, .6).move(x, front, 1.72) for x in (-.78, 0, .78)]
    lights += [shutter("deep").move(x, front, 1.72) for x in (-1.23, -.39, .39, 1.23)]  # neighbouring windows share a shutter
    return join(gable(2.9, 2.6, 2.6, "CBE6DA", "deep", 48, "step"), clock.move(0, front - .06, 3.12), lights,
                door("coral").move(-.55, front, .08),
                letter_sign().scale(1.1).move(-.55, front - .1, 1.84 - .16),
                join(window(.6, .7),
                     flower_box("coral").move(0, -.14, -.28)).move(.72, front, .62))


def toy_shop():
    """Teal roof, a wide window, and a big ball that balances on the gable."""
    front = -1.3
    goods = join(
        toy_ball(.16).move(-.42), lathe([(.02, 0), (.14, .13), (.14, .17), (.03, .2), (.02, .3)], "teal", ENAMEL, 10),
        box(.2, .2, .2, "coral").move(.4),
        box(.17, .17, .17, "honey").turn(z=20).move(.4, 0, .2))
    return join(gable(3.1, 2.6, 2.15, "FAD0BE", "teal", 46, "curl"),
                round_window(.3).move(0, front - .04, 2.72),
                show_window(1.35).move(.55, front - .02, .55), goods.move(.55, front - .2, .5),
                door("honey").move(-.85, front, .08),
                awning(1.7, .5, ("teal", "cream")).move(.55, front - .05, 1.98),
                top_sign().move(-.85, front - .12, 1.86),
                toy_ball(.34).move(0, front + .1, 2.15 + 1.6 + .26))


def tea_house():
    """A tea house in the shape of a teapot."""
    pot = [(1.05, 0), (1.12, .06), (1.3, .35), (1.5, .95), (1.42, 1.55), (1.12, 1.95), (.95, 2.02)]
    body = lathe(pot, "F6E3D2", ENAMEL, 28).fade("rose", 1.0, .1, .8)
    belt = lathe([(1.5, .9), (1.54, .97), (1.5, 1.04)], "coral", ENAMEL, 28)
    lid = [(1.2, 0), (1.25, .07), (1.1, .3), (.72, .58), (.2, .76), (0, .78)]
    top = join(lathe(lid, "coral", ENAMEL, 24),
               lathe([(.14, .74), (.1, .84), (.22, 1.0), (.18, 1.14), (0, 1.2)], "honey", ENAMEL, 12))
    spout = tube(curve([(1.25, 0, .55), (1.8, 0, .85), (2.0, 0, 1.4), (2.3, 0, 1.75)]),
                 (.36, .33, .3, .26, .22, .2, .19, .19, .18, .2), "coral", ENAMEL, 12)
    handle = tube(curve([(-1.3, 0, 1.6), (-2.0, 0, 1.75), (-2.25, 0, 1.15), (-1.9, 0, .6), (-1.35, 0, .5)]), .14,
                  "coral", ENAMEL, 8)
    steam = smoke().scale(.9).move(2.35, 0, 2.1)
    lights = [round_window(.24).move(0, -1.47, 1.2).turn(z=a) for a in (-44, 44)]
    return join(body, belt, top.move(0, 0, 1.98), spout, handle, steam, lights,
                door("teal").move(0, -1.34, .06), lathe([(1.5, 0), (1.55, .05), (1.5, .1)], "stone", WOOD, 28))


def cottage(colour="F9E7C0", tiles="honey", front="plum", width=2.7, bloom="rose"):
    return join(house(width, 2.2, 1.8, colour, tiles, front, 46),
                dormer(tiles, colour).move(-width * .18, -.5, 2.05),
                ivy(1.7, bloom).move(-width / 2 + .05, -1.14))


def tall_house(colour="D9CDE6", tiles="plum", front="honey", crown="plain", has_vane=True):
    """Two floors, shutters and a balcony of flowers."""
    face = -1.25
    upper = [
        join(window(.48, .62), shutters(tiles),
             flower_box(front).move(0, -.14, -.27)).move(x, face, 1.75) for x in (-.62, .62)
    ]
    return join(gable(2.6, 2.5, 2.65, colour, tiles, 50, crown), upper,
                round_window(.22).move(0, face - .04, 2.98),
                door(front).move(-.5, face, .08),
                join(window(.5, .66), shutters(tiles)).move(.62, face, .66),
                chimney(.8).move(.75, .5, 3.3),
                vane().move(0, .9, 4.28) if has_vane else [])


def lighthouse(height=3.6):
    """Coral and cream rings, a lit room and a honey knob."""
    out, count = [], 6
    for i in range(count):
        low, high = ((.95 - .4 * t / count) for t in (i, i + 1))
        z = height * i / count
        out.append(
            lathe([(low, z), (low + .015, z + .04), (high + .012, z + height / count - .02),
                   (high, z + height / count)], ("cream", "coral")[i % 2], WOOD, 20))
    deck = lathe([(.6, 0), (.82, .06), (.82, .16), (.5, .18)], "cream", WOOD, 20).move(0, 0, height)
    rail = [ball(.05, "honey", ENAMEL, 6).move(x, y, height + .42) for x, y in around(10, .74)]
    rail += [tube([(x, y, height + .1), (x, y, height + .4)], .02, "cream") for x, y in around(10, .74)]
    lamp_ = lathe([(.36, 0), (.38, .3), (.36, .62)], "FFE08F", GLOW, 12).move(0, 0, height + .16)
    hood = lathe([(.56, 0), (.58, .04), (.4, .26), (.12, .46), (0, .5)], "teal", ENAMEL, 14).move(0, 0, height + .76)
    lights = [round_window(.17).move(0, .111 * z - .95, z).turn(z=a) for a, z in ((-14, 2.15), (38, 1.6), (24, 2.8))]
    knob = ball(.12, "honey", ENAMEL, 8).move(0, 0, height + 1.3)
    return join(out, deck, rail, join(lamp_, hood, knob).bone("lamp"), lights,
                door("teal").scale(.95).move(0, -.95, .05),
                lathe([(1.2, -.4), (1.25, .04), (1.1, .1)], "stone", WOOD, 16))
