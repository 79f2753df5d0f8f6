"""Huts, a café and games of a seaside place."""
from math import cos, pi, sin

from afloat import *
from shore import *


def bathing_hut(colour="sea", roof="deep", door="honey", sign="star"):
    """A little house of painted boards with a scalloped gable. The picture over the door shows whose it is."""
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


def cafe():
    """An eight-sided kiosk with ice cream on its roof, which is visible from everywhere."""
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


def ice_cream(size=1):
    """A waffle and two scoops."""
    waffle = lathe([(.02, 0), (.30, .95), (.34, .98), (.33, 1.08), (.2, 1.08)], "honey", PAPER, 14)
    waffle.colours *= np.array([1 - .12 * ((i // 2) % 2) for i in range(len(waffle.verts))])[:, None]
    scoops = felt([Lump((.0, 0, 1.22), .31, colour="rose"), Lump((.02, .02, 1.60), .26, colour="mint")], .085, .015)
    drips = felt([Lump((x, y, 1.08), .09, colour="rose") for x, y in around(7, .27)], .07, .02)
    return join(waffle, drips, scoops, ball(.09, "brick", ENAMEL, 8).move(.03, 0, 1.92)).scale(size)


def stool(colour="coral"):
    """A round cushion on a turned foot."""
    foot = lathe([(.2, 0), (.21, .03), (.08, .08), (.07, .24), (.15, .3)], "walnut", WOOD, 9)
    return join(foot, lathe([(.2, .29), (.27, .33), (.27, .40), (.2, .44), (0, .45)], colour, FELT, 12),
                ball(.035, "cream", ENAMEL, 6).move(0, 0, .45)).seat(0, 0, .45)


def cafe_table(colour="coral"):
    """A small round table under its own parasol, laid for two."""
    shade = canopy(1.1, .42, (colour, "cream"), 8, .13).move(0, 0, 1.95)
    return join(table("cream", .52), tube([(0, 0, .5), (0, 0, 2.4)], .035, "birch"), shade,
                ball(.07, "honey", WOOD, 8).move(0, 0, 2.42),
                cupcake("rose").scale(.5).move(-.26, -.16, .56),
                cupcake("mint").scale(.5).move(.25, .12, .56))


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
    return join(legs, cross, deck, posts, rails, ladder, roof, scope, buoy_ring.bone("ring"),
                flag(.7, "honey", .5).move(0, 0, 3.8),
                box(.9, .4, .32, "teal", FELT, .08, 2).move(0, .3, 1.94))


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


def town_gate():
    """The exit to the town: two striped posts, and a board with the roofs of the town on it."""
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


def planks(length=4, wide=1.9):
    """A board path over the sand."""
    return boardwalk(length, wide).move(0, 0, -.09)


def dune_fence(length=3):
    """Split laths on two wires, which keep the sand from drifting."""
    chance, out = random.Random(9), []
    for x in np.arange(-length / 2 + .1, length / 2, .2):
        lath = cutout([(-.05, 0), (.05, 0), (.045, .62), (0, .70), (-.045, .62)], .04, "birch", WOOD, 0)
        out.append(
            lath.vary(.1).turn(y=chance.uniform(-6, 6), x=chance.uniform(-5, 5)).move(x, 0, chance.uniform(-.1, .03)))
    return join(
        out,
        [tube([(-length / 2, 0, z), (0, 0, z - .04), (length / 2, 0, z)], .016, "cream", FELT, 3) for z in (.2, .46)])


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


def pinwheel(colour="coral", height=1.0):
    blade = [(0, 0), (.34, .02), (.23, .19), (.06, .11)]
    wheel = [cutout(blade, .02, (colour, "cream")[i % 2], PAPER, 0).turn(x=14).turn(y=i * 60) for i in range(6)]
    return join(tube([(0, 0, 0), (0, 0, height)], .022, "birch"),
                join(wheel, ball(.045, "honey", ENAMEL, 7)).move(0, -.06, height).bone("wheel"))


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
