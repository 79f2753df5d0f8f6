"""Landmarks at the exits of the town, and what belongs to them: beach, flight show, sky, palace, garden."""
from animals import songbird
from houses import door, round_window
from places import crystal, pond, tower
from props import *


def striped_post(height=1.5, colour="coral"):
    rings = [
        lathe([(.13, z), (.14, z + .02), (.14, z + .23), (.13, z + .25)], (colour, "cream")[i % 2], WOOD, 10)
        for i, z in enumerate(np.arange(0, height, .25))
    ]
    return join(rings, ball(.17, "honey", ENAMEL, 9).move(0, 0, height + .1))


def slack(length=2.4, high=1.15):
    """A rope between two posts along X."""
    return tube([(length * (t - .5), 0, high - .9 * t * (1 - t)) for t in np.linspace(0, 1, 7)], .035, "cream", FELT, 6)


def beach_gate():
    """Two tall striped posts with a great shell between them."""
    posts = [striped_post(2.75).scale(1.25, 1.25, 1).move(x) for x in (-1.6, 1.6)]
    beam = tube(curve([(-1.6, 0, 2.5), (0, 0, 2.85), (1.6, 0, 2.5)], 4), .08, "birch")
    ribs = felt([
        Lump((0, 0, 0), .09, (.5 * sin(a), 0, .62 * cos(a)), .13, ("rose", "F7D5C8")[i % 2])
        for i, a in enumerate(np.linspace(-1.2, 1.2, 7))
    ], .06, .012).scale(1, .5, 1)
    flags = [
        cutout([(-.13, 0), (.13, 0), (0, -.3)], .015, ("teal", "cream", "honey")[i % 3],
               round=0).move(x, -.04, 2.52 + .3 * (1 - (x / 1.6) ** 2) - .02)
        for i, x in enumerate((-1.25, -.9, -.55, .55, .9, 1.25))
    ]
    return join(posts, beam, ribs.move(0, -.06, 2.72), flags)


def deck_chair(colour="teal"):
    """Striped cloth that hangs in a folding frame."""
    path = curve([(.52, 1.16), (.26, .62), (.02, .3), (-.26, .34), (-.52, .46)], 3)
    normal = np.array([(-b, a) for a, b in np.gradient(path, axis=0)])
    under = path + normal / np.linalg.norm(normal, axis=1, keepdims=True) * .05
    cloth = [
        cutout([*path, *under[::-1]], .128, (colour, "cream")[i % 2], FELT, 0).turn(z=90).move(-.256 + .128 * i)
        for i in range(5)
    ]
    frame = [[
        tube([(x, .56, 1.2), (x, -.5, .0)], .035, "birch"),
        tube([(x * 1.12, -.56, .5), (x * 1.12, .5, 0)], .035, "birch")
    ] for x in (-.37, .37)]
    bars = [tube([(-.42, y, z), (.42, y, z)], .035, "birch") for y, z in ((.54, 1.17), (-.55, .48))]
    return join(cloth, frame, bars).seat(0, 0, .42, [(0, -1.05, 0)])


def surfboard(colour="teal", partner="cream"):
    """A surfboard that is stuck in the sand."""
    plan = [(.3 * sin(a) * (1 + .1 * cos(a)), .86 - .96 * cos(a)) for a in np.linspace(0, 2 * pi, 18)[:-1]]
    stripe = [(-.06, .02), (.06, .02), (.06, 1.74), (-.06, 1.74)]
    return join(cutout(plan, .1, colour, ENAMEL, .03), cutout(stripe, .12, partner, ENAMEL,
                                                              0)).turn(x=-10, y=6).move(0, 0, -.06)


def bucket(colour="coral"):
    pail = join(
        lathe([(.12, 0), (.17, .26), (.19, .28), (.14, .26), (.12, .2)], colour, ENAMEL, 12),
        tube(curve([(-.17, 0, .26), (-.12, -.12, .4), (.12, -.12, .4), (.17, 0, .26)]), .015, "cream", ENAMEL, 4))
    spade = join(tube([(0, 0, .2), (0, 0, .6)], .025, "birch"), box(.16, .04, .22, "honey", ENAMEL, .015),
                 box(.14, .04, .04, "birch").move(0, 0, .58)).turn(x=16, y=-14).move(.34, .05, -.04)
    return join(pail, spade)


def shell(colour="rose"):
    ribs = felt([
        Lump((0, 0, .04), .05, (.22 * sin(a), -.26 * cos(a), .05), .065, (colour, "cream")[i % 2])
        for i, a in enumerate(np.linspace(-1.1, 1.1, 5))
    ], .05, .01)
    return ribs.scale(1, 1, .8)


# ---- for the flight show ------------------------------------------------------------------------------------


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
    sock = [
        lathe([(.12 + .11 * a, a), (.12 + .11 * b, b)], ("coral", "cream")[i % 2], FELT, 12)
        for i, (a, b) in enumerate(zip(rows, rows[1:]))
    ]
    return join(lathe([(.2, 0), (.21, .05), (.07, .12), (.05, 3.1), (.08, 3.14), (0, 3.2)], "cream", WOOD, 8),
                join(sock).turn(y=98).move(.06, 0, 2.9).bone("sock"))


STAND = 5  # length of the grandstand


def stand_row(number):
    """A row of the grandstand, with four seats. Each row is a step on the way to the next one, whose number is higher."""
    def on_row(x, i):
        return np.array([x, .8 * i - .1, .42 * i + .5])

    step = box(STAND, .8, .42 * (number + 1), mix("teal", "cream", .15 * number))
    out = join(step, box(STAND - .1, .42, .08, ("coral", "honey", "coral")[number]).move(0, -.12, .42 * (number + 1))).move(0, .8 * number)
    for x, gap in ((-.55, 0), (.55, 0), (-1.65, -1.1), (1.65, 1.1)):  # friends climb through the gap beside their seat
        seat = on_row(x, number)
        way = [(0, -1.3, 0), *(on_row(gap, i) for i in range(number + 1) if number)]
        out.seat(*seat, [point - seat for point in way])
    return out


def grandstand():
    """The scalloped roof over three rows of benches."""
    posts = [
        lathe([(.07, 0), (.055, .1), (.055, 2.9)], "cream", WOOD, 8).move(x, 2.3)
        for x in np.linspace(-STAND / 2 + .1, STAND / 2 - .1, 4)
    ]
    roof = awning(STAND + .5, 1.75, ("coral", "cream")).turn(x=34).move(0, 2.3, 3.05)
    pennants = [
        join(tube([(0, 0, 0), (0, 0, .6)], .02), cutout([(0, .3), (.34, .42), (0, .56)], .015, c,
                                                        round=0)).move(x, 2.32, 3.0)
        for x, c in zip(np.linspace(-STAND / 2, STAND / 2, 5), ("teal", "honey", "coral", "honey", "teal"))
    ]
    return join(posts, roof, pennants, box(STAND, .1, 1.1, "teal").move(0, 2.1, .9))


def pennant(colour="coral", height=2.6):
    flag = sheet(
        [[(x, .06 * sin(x * 7), z + s * (.2 - .2 * x)) for x in np.linspace(0, .95, 6)] for s, z in ((-1, 0), (1, 0))],
        colour, FELT)
    back = flag.copy()
    back.faces, back.normals = back.faces[:, ::-1], -back.normals
    return join(
        lathe([(.13, 0), (.14, .04), (.05, .1), (.04, height), (.07, height + .03), (0, height + .12)], "cream", WOOD,
              8),
        join(flag, back).move(.03, 0, height - .22).bone("flag"))


def plane(colour="coral"):
    """A wooden toy biplane with felt wings."""

    def wing(length, tone):
        half = length / 2
        plan = [(half * cos(a) if abs(cos(a)) > .999 else half - .3 + .3 * cos(a), .3 * sin(a))
                for a in np.linspace(-pi / 2, pi / 2, 7)]
        plan += [(-x, y) for x, y in plan[::-1]]
        return cutout(plan, .1, tone, WOOD, .03).turn(x=90)

    body = lathe([(.1, -.95), (.16, -.9), (.36, .35), (.38, .7), (.3, .86), (.12, .9)], colour, WOOD,
                 14).turn(x=90).move(0, 0, .62)
    nose = join(
        lathe([(.13, 0), (.1, .12), (0, .18)], "honey", ENAMEL, 10).turn(x=90), [
            cutout([(-.07, 0), (.07, 0), (.1, .5), (0, .58), (-.1, .5)], .05, "walnut", WOOD).turn(y=a).move(0, -.08)
            for a in (35, 215)
        ])
    struts = [tube([(x, y, .5), (x, y, 1.12)], .03, "birch") for x in (-.9, .9) for y in (-.52, -.2)]
    bands = [box(.2, .62, .115, colour, FELT, .02).move(x, -.36, z) for x in (-1.05, 1.05) for z in (.45, 1.08)]
    wheels = [
        lathe([(.19, -.05), (.2, 0), (.19, .05)], "deep", WOOD, 12).turn(y=90).move(x, -.4, .2) for x in (-.34, .34)
    ]
    tail = join(
        wing(1.1, "cream").scale(1, .7, 1).move(0, .85, .66),
        cutout([(-.2, 0), (.2, 0), (.16, .42), (0, .48)], .07, "honey", WOOD).turn(z=90).move(0, .88, .68))
    seat = lathe([(.2, 0), (.22, .06), (.16, .08)], "walnut", FELT, 12).move(0, .1, .95)
    return join(body,
                nose.bone("propeller").move(0, -.9, .62),
                wing(2.7, "cream").move(0, -.36, .5),
                wing(2.9, "cream").move(0, -.36, 1.13), struts, bands, wheels, tail, seat,
                tube([(-.34, -.4, .2), (.34, -.4, .2)], .035, "walnut"))


def ramp(length=3.4, width=1.6):
    """A ramp to take off from; it rises towards -Y."""
    steps = 12
    t = np.linspace(0, 1, steps + 1)
    rise = .05 + 1.05 * t ** 2
    boards = []
    for i in range(steps):
        tilt = math.degrees(math.atan2(rise[i + 1] - rise[i], length / steps))
        boards.append(
            box(width, length / steps - .02, .07, ("cream", "birch")[i % 2],
                round=.015).vary(.04).turn(x=-tilt).move(0, length / 2 - (t[i] + t[i + 1]) / 2 * length,
                                                         (rise[i] + rise[i + 1]) / 2))
    side = cutout([(-length / 2, 0)] + [(length * (.5 - q), r - .02) for q, r in zip(t, rise)][::-1] +
                  [(length / 2, 0)], .08, "teal", WOOD).turn(z=90)
    stars = [
        cutout([(x * k, z * k) for (x, z), k in zip(around(10, 1, pi / 2), (.15, .07) * 5)], .05, "honey", ENAMEL,
               0).turn(z=a).move(s * (width / 2 + .03), y, r) for s, a in ((1, 90), (-1, 90))
        for y, r in ((-1.3, .5), (-.8, .3))
    ]
    return join(boards, [side.copy().move(x) for x in (-width / 2, width / 2)], stars,
                box(width, .08, 1.0, "teal").move(0, -length / 2 + .04))


def podium():
    """For first, second and third, with a cup."""
    cup = join(
        lathe([(.14, 0), (.15, .04), (.05, .1), (.05, .2), (.2, .34), (.24, .55), (.2, .56), (.1, .36)], "honey",
              ENAMEL, 14), [
                  tube(curve([(.2 * s, 0, .5), (.34 * s, 0, .46), (.3 * s, 0, .32),
                              (.17 * s, 0, .3)]), .025, "honey", ENAMEL, 5) for s in (-1, 1)
              ])
    blocks = [
        join(
            box(.78, .7, h, c),
            cutout([(x * k, z * k) for (x, z), k in zip(around(10, 1, pi / 2), (.17, .08) * 5)], .05, "cream", ENAMEL,
                   0).move(0, -.37, h * .55)).move(x)
        for x, h, c in ((-.8, .42, "teal"), (0, .62, "coral"), (.8, .3, "deep"))
    ]
    return join(blocks, cup.move(0, 0, .62))


# ---- the exit to the sky ------------------------------------------------------------------------------------


def sky_stairs(count=13):
    """Wool puffs with paper treads that wind up into the sky."""
    out = []
    for i in range(count):
        a, z = -2.1 + i * .33, .12 + i * .3
        puff = felt([
            Lump((0, 0, -.1), .42, squash=(1, 1, .6)),
            Lump((.34, .1, -.12), .26),
            Lump((-.3, .16, -.14), .28),
            Lump((0, -.3, -.16), .24)
        ], .16, .05)
        tread = lathe([(.42, 0), (.44, .04), (.4, .08)], ("FFE9C0", "D9CCEA", "C6E2EC")[i % 3], PAPER, 14)
        step = join(puff.paint("F6F1F8").fade("lilac", -.1, -.5, .7), tread.move(0, 0, .1))
        if i == 0:
            step.verts[:, 2] = np.maximum(step.verts[:, 2], -.1)
        out.append(step.bone(f"step{i}").turn(z=i * 50).move((2.1 + .03 * i) * cos(a), (2.1 + .03 * i) * sin(a), z))
    return join(out)


def sky_balloon():
    """The balloon to Nimbrel Heights, moored on four pegs."""
    bag = lathe([(.34, 0), (.52, .2), (1.05, .85), (1.32, 1.6), (1.28, 2.2), (.95, 2.75), (.4, 3.05), (0, 3.1)],
                "cream", FELT, 24)
    bag.stripes(("sky", "cream", "coral", "cream", "honey", "cream"), 24, 2)
    hem = [ball(.1, ("honey", "coral")[i % 2], FELT, 7).move(x, y, 1.62) for i, (x, y) in enumerate(around(18, 1.36))]
    basket = join(
        lathe([(.46, 0), (.5, .05), (.58, .6), (.62, .64), (.6, .72), (.5, .7), (.48, .1)], "birch", WOOD, 14), [
            lathe([(.5 + .13 * z, z), (.535 + .13 * z, z + .04), (.5 + .13 * z, z + .08)], "walnut", WOOD, 14)
            for z in (.16, .38)
        ])
    ropes = [tube([(x * .56, y * .56, .68), (x * .5, y * .5, 1.72)], .025, "walnut") for x, y in around(4, 1, pi / 4)]
    sacks = [
        join(ball(.15, "oat", FELT, 8).scale(1, 1, 1.2),
             ball(.05, "coral", FELT, 5).move(0, 0, .18)).move(x, y, .42) for x, y in around(4, .7, .3)
    ]
    pegs = [
        join(
            lathe([(.09, 0), (.06, .22), (.09, .26)], "coral", WOOD, 7).move(x * 1.5, y * 1.5),
            tube([(x * 1.5, y * 1.5, .2), (x * .62, y * .62, .66)], .02, "cream", FELT, 4))
        for x, y in around(4, 1, pi / 4)
    ]
    return join(basket, ropes, sacks, pegs, join(bag, hem).bone("bag").move(0, 0, 1.6))


def telescope():
    """A brass telescope that looks at the clouds."""
    pipe = join(
        lathe([(.09, 0), (.1, .04), (.1, .5), (.13, .54), (.13, 1.0), (.17, 1.04),
               (.17, 1.12), (.1, 1.1)], "honey", ENAMEL, 12),
        lathe([(.105, .46), (.14, .5), (.105, .54)], "coral", ENAMEL, 12)).turn(x=58).move(0, .3, 1.0)
    return join(pipe.bone("pipe"), [tube([(0, 0, 1.15), (x, y, 0)], .045, "walnut") for x, y in around(3, .42, pi / 2)],
                ball(.1, "walnut", WOOD, 8).move(0, 0, 1.15))


def ticket_hut():
    """A lilac kiosk under a wool cloud, which sells tickets to the sky."""
    posts = [
        lathe([(.07, 0), (.05, .1), (.05, 1.75)], "cream", WOOD, 8).move(x, y) for x in (-.72, .72) for y in (-.42, .42)
    ]
    counter = join(box(1.5, .9, .78, "D9CCEA"),
                   box(1.68, 1.08, .08, "cream").move(0, 0, .78),
                   box(1.4, .08, 1.0, "sky").move(0, .4, .8), [
                       cutout([(x * k, z * k) for (x, z), k in zip(around(10, 1, pi / 2), (.14, .065) * 5)], .04,
                              "honey", ENAMEL, 0).move(x0, -.46, .4) for x0 in (-.45, 0, .45)
                   ])
    puffs = (0, 0, .2, .5), (-.55, -.05, .06, .42), (.55, -.05, .06,
                                                     .42), (-.95, 0, -.04, .28), (.95, 0, -.04,
                                                                                  .28), (-.25, -.32, .02,
                                                                                         .36), (.3, -.34, .02,
                                                                                                .34), (.2, .3, .08, .38)
    cloud_ = felt([Lump((x, y, z), r) for x, y, z, r in puffs], .13, .04).paint("F6F1F8").fade("lilac", 0, -.35, .7)
    bell = lathe([(.09, 0), (.075, .05), (.05, .1), (0, .12)], "honey", ENAMEL, 10).move(.45, -.2, .86)
    return join(posts, counter, cloud_.move(0, 0, 2.02), bell, [
        box(.22, .14, .02, c, PAPER, 0).turn(z=a).move(x, -.22, .865)
        for x, a, c in ((-.35, 12, "coral"), (-.2, -10, "cream"), (-.05, 20, "mint"))
    ])


def sky_tower(colour="DDEBF0", tiles="coral"):
    return tower(2.0, colour, tiles, .8)


# ---- the palace and its gate --------------------------------------------------------------------------------


def turret(height=2.6, radius=.75, crystal_="mint", tiles="plum"):
    """A lilac tower with a paper hat and a crystal."""
    wall = lathe([(radius + .1, 0), (radius + .14, .1), (radius, .3),
                  (radius - .02, height), (radius + .14, height + .2), (radius + .14, height + .4),
                  (radius - .06, height + .42)], "E4D8EE", WOOD, 20).fade("lilac", 1.2, 0, .7)
    hat = []
    for i in range(5):
        low, high = ((radius + .3) * max(.05, 1 - s / 5.2) for s in (i, i + 1.5))
        hat.append(
            lathe([(low, 0), (low + .015, .03), (high, .46)], mix(tiles, "lilac", .25 + i % 2 * .25), PAPER,
                  18).move(0, 0, height + .4 + i * .3))
    return join(wall, hat, crystal(.8, crystal_, .17).move(0, 0, height + 1.8))


def palace_gate():
    """Two lilac turrets with crystal tops and a golden gate that stands open."""
    arch = [(-1.9, 1.9), (-1.9, 3.05), (-.9, 3.3), (-.45, 3.75), (0, 3.95), (.45, 3.75), (.9, 3.3), (1.9, 3.05),
            (1.9, 1.9)]
    inner = [(1.62 * cos(a), 1.9 + 1.05 * sin(a)) for a in np.linspace(0, pi, 12)]
    bridge_ = cutout(arch + inner, .7, "E4D8EE", WOOD, .05)
    star = cutout([(x * k, z * k) for (x, z), k in zip(around(16), (.42, .2) * 8)], .12, "honey", ENAMEL, .02)
    bars = []
    for x in np.linspace(.1, 1.1, 5):
        bars.append(tube([(x, 0, .12), (x, 0, 1.5 + .35 * x)], .035, "honey", ENAMEL, 6))
        bars.append(ball(.07, "honey", ENAMEL, 6).move(x, 0, 1.56 + .35 * x))
    leaf = join(bars, [tube([(0, 0, z), (1.2, 0, z)], .045, "honey", ENAMEL, 6) for z in (.25, 1.25)])
    leaves = [leaf.copy().scale(-1, 1, 1).turn(z=68).move(1.55, -.2), leaf.turn(z=-68).move(-1.55, -.2)]
    towers = join(turret(),
                  round_window(.24).move(0, -.76, 1.9), lathe([(.76, 1.0), (.8, 1.06), (.76, 1.12)], "honey", ENAMEL,
                                                              20))
    return join([towers.copy().move(x) for x in (-2.4, 2.4)], bridge_,
                crystal(1.0, "rose", .2).move(0, 0, 3.9), star.move(0, -.38, 3.42), leaves)


def palace():
    """The Crystal Lumenhall, far behind its gate."""
    light = "FFE9B5"
    hall = join(box(9, 3, 4.2, "E4D8EE", WOOD, .06),
                box(9.4, 3.4, .3, "F5E8D0").move(0, 0, 4.1),
                shingles(9.2, 2.6, "plum", 5).turn(x=-50).move(0, -.1, 6.2))
    hall.fade("lilac", 2, 0, .5)
    panes = [
        join(opening(.8, 2.3, "F5E8D0", light, GLOW), [
            cutout(disc(.16, x, z, 6), .16, c, GLOW, 0)
            for x, z, c in ((-.18, .6, "F2A08C"), (.18, 1.1, "8FCFC2"), (-.12, 1.6, "B9A2E0"))
        ]).move(x, -1.52, 1.0) for x in (-3.5, -2.1, 2.1, 3.5)
    ]
    porch = join(
        opening(1.9, 3.0, "F5E8D0", light, GLOW).move(0, -1.56, .5),
        [box(4.2 - .5 * i, 2.6 - .5 * i, .16, "F5E8D0", WOOD, .04).move(0, -2.0, .16 * i) for i in range(4)], [
            join(lathe([(.24, 0), (.26, .1), (.17, .2), (.17, 2.7), (.26, 2.8)], "F5E8D0", WOOD, 10),
                 crystal(.6, "sky", .15).move(0, 0, 2.8)).move(x, -2.5, .5) for x in (-1.4, 1.4)
        ])
    towers = [
        turret(h, r, c).move(x, y)
        for x, y, h, r, c in ((-5.2, -.6, 4.6, 1.1, "rose"), (5.2, -.6, 4.6, 1.1, "rose"), (-7.2, .6, 3.2, .9, "sky"),
                              (7.2, .6, 3.2, .9, "sky"), (0, .8, 6.6, 1.5, "mint"))
    ]
    return join(hall, panes, porch, towers)


# ---- the garden ---------------------------------------------------------------------------------------------


def hedge_arch():
    """A clipped hedge to walk through, with roses and two felt birds."""
    path = [(-1.5, z) for z in (.3, .9, 1.5)] + [
        (-1.5 * cos(a), 1.75 + 1.15 * sin(a)) for a in np.linspace(.25, pi - .25, 8)
    ] + [(1.5, z) for z in (1.5, .9, .3)]
    hedge = felt(
        [Lump((x, .12 * (-1) ** i, z), .5, colour=("moss", "leaf", "pine")[i % 3]) for i, (x, z) in enumerate(path)],
        .14, .04)
    hedge.verts[:, 2] = np.maximum(hedge.verts[:, 2], 0)
    spots = drape(hedge,
                  [(x * 1.02 + .2 * sin(i * 5), -1.2, z + .25 * cos(i * 3)) for i, (x, z) in enumerate(path + path)],
                  .03)
    roses = [ball(.1, ("rose", "coral", "cream")[i % 3], FELT, 7).move(*p) for i, p in enumerate(spots)]
    bird = songbird("coral").scale(1.35)
    return join(hedge, roses, bird.copy().turn(z=40).move(-.75, 0, 3.2), bird.turn(z=-50).move(.8, 0, 3.18))


def sunflower(colour="coral", height=1.7, middle="honey"):
    """A bloom as tall as a Trotling, from few pieces."""
    stem = tube(curve([(0, 0, 0), (.06, 0, height * .5), (0, -.1, height)]), .055, "moss", FELT)
    petal = ball(.16, colour, FELT, 6).scale(1.25, .85, .42).move(.3, 0, .02)
    leaf = ball(.2, "leaf", FELT, 6).scale(1.4, .7, .25).turn(y=-20).move(.28)
    head = join([petal.copy().vary(.05).turn(z=i * 45) for i in range(8)],
                ball(.2, middle, FELT, 10).scale(1, 1, .5).move(0, 0, .04))
    return join(stem,
                head.turn(x=38).move(0, -.12, height),
                leaf.copy().move(0, 0, height * .32),
                leaf.turn(z=170).move(0, 0, height * .14))


def greenhouse():
    """Glass and white bars, with tomatoes glowing inside."""
    glass = cutout([(-1.1, 0), (1.1, 0), (1.1, 1.3), (0, 2.1), (-1.1, 1.3)], 2.0, "A8D8BE", GLOW,
                   .02).fade("E3F4DC", .2, 2.0, .5)
    bars = [
        cutout([(-1.16, 0), (-1.06, 0), (-1.06, 1.28), (0, 2.04), (1.06, 1.28), (1.06, 0), (1.16, 0), (1.16, 1.34),
                (0, 2.18), (-1.16, 1.34)], .07, "cream", WOOD, .015).move(0, y) for y in (-1, -.34, .34, 1)
    ]
    rails = [
        tube([(x, -1.03, z), (x, 1.03, z)], .04, "cream")
        for x, z in ((-1.12, .1), (1.12, .1), (-1.12, 1.32), (1.12, 1.32), (0, 2.14), (-.56, 1.74), (.56, 1.74))
    ]
    vines = [
        ball(.2, ("moss", "leaf")[i % 2], FELT, 7).scale(1, .25, 1).move(x, -1.02, z)
        for i, (x, z) in enumerate(((-.75, .25), (-.8, .6), (-.7, .95), (.75, .25), (.8, .62), (.72, 1.0)))
    ]
    fruit = [
        ball(.075, "coral", ENAMEL, 6).move(x, -1.08, z)
        for x, z in ((-.7, .5), (-.85, .8), (.68, .42), (.85, .8), (.7, 1.1), (-.62, 1.1))
    ]
    return join(glass, bars, rails, vines, fruit, door("leaf", "cream", .62, 1.25).move(0, -1.02, .02))


def scarecrow():
    """A turnip head with a straw hat, in an old shirt."""
    shirt = cutout([(-.24, .55), (.24, .55), (.3, 1.0), (.75, 1.08), (.75, 1.28), (.2, 1.34), (-.2, 1.34), (-.75, 1.28),
                    (-.75, 1.08), (-.3, 1.0)], .16, "sky", FELT, .05)
    hat = lathe([(.42, 0), (.44, .03), (.22, .08), (.2, .26), (0, .3)], "honey", FELT, 14)
    face = join(ball(.24, "F3D9E0", FELT, 10), [ball(.03, "ink", ENAMEL, 5).move(x, -.22, .04) for x in (-.08, .08)],
                ball(.04, "apricot", FELT, 5).scale(1, 2, 1).move(0, -.26, -.03))
    patch_ = box(.15, .04, .15, "coral", FELT, .01).turn(y=10).move(.08, -.09, .75)
    return join(tube([(0, 0, 0), (0, 0, 1.5)], .05, "walnut"), tube([(-.9, 0, 1.18), (.9, 0, 1.18)], .04, "walnut"),
                shirt, patch_, face.move(0, 0, 1.55),
                hat.turn(x=-8).move(0, .02, 1.68),
                songbird("coral").scale(.9).turn(z=50).move(.72, 0, 1.26))


def watering_can(colour="teal"):
    return join(lathe([(.17, 0), (.19, .03), (.16, .32), (.12, .34)], colour, ENAMEL, 12),
                tube([(.14, 0, .1), (.42, 0, .36)], .035, colour, ENAMEL, 6),
                lathe([(.05, 0), (.09, .07), (0, .08)], "honey", ENAMEL, 8).turn(y=48).move(.41, 0, .35),
                tube(curve([(-.14, 0, .08), (-.32, 0, .22), (-.1, 0, .46), (.08, 0, .33)]), .025, colour, ENAMEL, 5))


def lily_pond():
    """Rings of blue paper with lily pads and a frog's stone."""
    lily = join([ball(.08, "rose", FELT, 5).scale(1, .6, .6).move(.09).turn(z=a) for a in range(0, 360, 60)],
                ball(.05, "honey", FELT, 5)).move(0, 0, .17)
    return join(pond(),
                lily.copy().move(-.5, .3),
                lily.scale(.8).move(.52, -.45, .02))


def tulip_rows(colours=("coral", "honey", "rose", "cream", "lilac"), length=6):
    """A field of flowers in rows, for the distance."""
    out = []
    for i, colour in enumerate(colours):
        xs = np.arange(-length / 2, length / 2 + .01, .38)
        ridge = sheet([[(x, i * .8 + y, z + .06 * sin(x * 5.1 + i) * (z > 0)) for x in xs]
                       for y, z in ((-.3, -.02), (-.14, .3), (.14, .3), (.3, -.02))], colour, FELT)
        ridge.fade("moss", .22, .02)
        out.append(ridge.dapple(.38, .08))
    return join(out).move(0, -.4 * (len(colours) - 1))


def haystack():
    """Sheaves tied round a pole."""
    straw = "EBCB7E"
    sheaf = join(
        lathe([(.3, 0), (.2, .5), (.13, .78), (.2, 1.02), (.08, 1.08)], straw, FELT, 9).fade("birch", .4, 0, .5),
        lathe([(.14, .72), (.17, .78), (.14, .84)], "coral", FELT, 9))
    return join([sheaf.copy().vary(.05).turn(x=13).move(0, -.36).turn(z=i * 72 + 20) for i in range(5)],
                ball(.2, straw, FELT, 8).move(0, 0, 1.0))


# ---- painted or laid on the ground --------------------------------------------------------------------------


def medallion(ground="teal", star="honey", heart="coral", radius=.95):
    """A painted star to set into a pavement."""
    points = [(x * k, y * k) for (x, y), k in zip(around(16), (.97 * radius, .36 * radius) * 8)]
    return join(lathe([(radius, -.06), (radius, .008), (radius - .02, .015)], ground, ENAMEL, 28),
                cutout(points, .04, star, ENAMEL, .01).turn(x=-90).move(0, 0, .012),
                lathe([(.2 * radius, .02), (.19 * radius, .045)], heart, ENAMEL))


def target(colours=("coral", "cream", "teal", "cream", "honey"), radius=2.3):
    """Felt rings to land on."""
    step = radius / len(colours)
    return join([
        lathe([(radius - step * i, 0), (radius - step * i - .02, .036 + .007 * i)], c, FELT, 32)
        for i, c in enumerate(colours)
    ], stitches([(x, y, .044) for x, y in around(49, radius - .14) + [(radius - .14, 0)]], "white", .12, .016))


def chalk(points, wide=.05, colour="white"):
    """A chalk line through (x, y) points."""
    out = []
    for a, b in zip(np.array(points, float), np.array(points, float)[1:]):
        direction = (b - a) / np.linalg.norm(b - a) * wide / 2
        side = np.array([-direction[1], direction[0]])
        out.append(
            sheet([[(*(a - direction - side), .021),
                    (*(b + direction - side), .021)], [(*(a - direction + side), .021), (*(b + direction + side), .021)]], colour, PAPER))
    return join(out)


def hopscotch():
    """Squares to hop through, a sun at the end."""

    def square(x, y, size=.62):
        h = size / 2
        return chalk([(x - h, y - h), (x + h, y - h), (x + h, y + h), (x - h, y + h), (x - h, y - h)])

    spots = (0, 0), (0, .62), (-.31, 1.24), (.31, 1.24), (0, 1.86), (-.31, 2.48), (.31, 2.48)
    sun = [
        chalk([(x * .3, y * .3 + 3.4) for x, y in around(14) + [(1, 0)]], .05, "honey"),
        [chalk([(x * .42, y * .42 + 3.4), (x * .6, y * .6 + 3.4)], .05, "honey") for x, y in around(8)]
    ]
    return join([square(x, y) for x, y in spots], sun)


def sand_path(points, width=1.5):
    """Old planks laid along a path."""
    line, out = curve(points, 10), []
    distances = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(line, axis=0), axis=1))])
    for at in np.arange(.15, distances[-1], .36):
        x, y = (np.interp(at, distances, line[:, i]) for i in (0, 1))
        ahead = [
            np.interp(min(at + .2, distances[-1]), distances, line[:, i]) - np.interp(max(at - .2, 0), distances, line[:, i])
            for i in (0, 1)
        ]
        plank = box(.3, width + dice.uniform(-.12, .12), .08, "birch", round=.02).vary(.08).fade("cream", 0, .1, .25)
        out.append(plank.turn(z=math.degrees(math.atan2(ahead[1], ahead[0])) + dice.uniform(-3, 3)).move(x, y, -.062))
    return join(out)


def sleeping_moon():
    """Hangs in the gate of a location that is not available yet: a felt moon in a nightcap."""
    curve_of = np.linspace(.95, 5.35, 15)
    moon = felt([Lump((.52 * cos(a), 0, .52 * sin(a)), .06 + .17 * sin((a - .95) / 4.4 * pi), colour="FBE3A2", squash=(1, .7, 1)) for a in curve_of], .075, .03)
    lid = tube([(-.50 + .075 * cos(a), -.165, .10 + .05 * sin(a)) for a in np.linspace(pi + .2, 2 * pi - .2, 7)], .013, "ink", FELT, 5)
    smile = tube([(-.40 + .07 * cos(a), -.165, -.13 + .05 * sin(a)) for a in np.linspace(pi + .3, 2 * pi - .1, 7)], .012, "plum", FELT, 5)
    cheek = ball(.05, "rose", PAPER, 8).scale(1, .3, .8).move(-.55, -.15, -.05)
    cap = felt([Lump((-.06, 0, .56), .19, (.22, 0, .68), .13, "plum"), Lump((.22, 0, .68), .12, (.46, 0, .42), .06, "plum")], .06, .02)
    rim = felt([Lump((-.23, 0, .46), .07, (-.02, 0, .74), .07, "cream")], .045, .01)
    return join(moon, lid, smile, cheek, cap, rim, ball(.10, "cream", FELT, 10).move(.49, 0, .33))
