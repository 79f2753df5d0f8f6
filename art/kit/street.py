"""Stalls, wells, carts and other things that stand in a street."""
from animals import fish
from places import parasol
from props import *


def heap(colours, radius=.07, across=4, deep=3, surface=ENAMEL):
    """Round goods in rows, piled a little."""
    return [
        ball(radius, colours[(i + 2 * j) % len(colours)], surface, 7).vary(.05).move(
            (i - (across - 1) / 2) * radius * 1.95, (j - (deep - 1) / 2) * radius * 1.95, radius + .03 * ((i + j) % 2))
        for i in range(across) for j in range(deep)
    ]


def tray(goods, colour="birch", width=.62, deep=.5):
    rim = [box(width, .05, .12, colour, round=.015).move(0, y) for y in (-deep / 2, deep / 2)]
    rim += [box(.05, deep, .12, colour, round=.015).move(x) for x in (-width / 2, width / 2)]
    return join(rim, box(width, deep, .04, mix(colour, "ink", .2), round=0), goods).turn(x=14)


def stall(cloth=("coral", "cream"), goods=()):
    """A market table with three trays under a striped roof."""
    wide = 2.2
    table_ = join(box(wide, .85, .66, mix(cloth[0], "cream", .55), FELT, .04),
                  box(wide + .12, .95, .07, "birch").move(0, 0, .66))
    hem = cutout(scallops(wide + .1, .26, 8), .04, cloth[0], FELT, 0).move(0, -.47, .72)
    trays = [tray(g).move(x, -.08, .8) for g, x in zip(goods, (-.7, 0, .7))]
    posts = [
        lathe([(.065, 0), (.045, .1), (.045, z)], "walnut", WOOD, 8).move(x, y) for x in (-1.1, 1.1)
        for y, z in ((-.42, 1.72), (.55, 2.1))
    ]
    roof = awning(wide + .5, 1.3, cloth).turn(x=-14).move(0, .68, 2.18)
    back = awning(wide + .5, .3, cloth).turn(z=180).move(0, .68, 2.18)
    return join(table_, hem, trays, posts, roof, back)


def fruit_stall():
    return stall(("coral", "cream"), (heap(("coral", "brick")), heap(("honey", "apricot")), heap(("leaf", "moss"))))


def yarn_stall():
    """Balls of wool in every dye."""
    return stall(("plum", "cream"), (heap(
        ("rose", "plum", "lilac"), .1, 3, 2, FELT), heap(
            ("teal", "mint", "sky"), .1, 3, 2, FELT), heap(("honey", "coral", "cream"), .1, 3, 2, FELT)))


def cake_stall():

    def cakes(*tones):
        cake = join(lathe([(.06, 0), (.085, .09)], "honey", PAPER, 8), ball(.085, "white", FELT, 7).move(0, 0, .12))
        return [
            join(cake.copy().paint(t, ((0, 0, .16), (.2, .2, .07))),
                 ball(.025, "brick", ENAMEL, 5).move(0, 0, .21)).move(-.17 + .17 * (i % 3), -.1 + .2 * (i // 3))
            for i, t in enumerate(tones)
        ]

    return stall(("teal", "cream"),
                 (cakes("rose", "cream", "mint"), cakes("honey", "rose", "lilac"), cakes("cream", "apricot", "rose")))


def flower_stall():

    def bunch(*tones):
        return [
            flower(t, .26).scale(1.5).turn(x=10 * (i - 1), y=14 * (i - 1)).move(-.16 + .16 * i)
            for i, t in enumerate(tones)
        ]

    return stall(("leaf", "cream"),
                 (bunch("coral", "rose", "cream"), bunch("honey", "cream", "honey"), bunch("lilac", "rose", "plum")))


def fish_stall():
    """An open hut with the morning's catch on paper ice."""
    counter = join(
        box(2.3, .8, .75, "sea"),
        box(2.45, .95, .08, "cream").move(0, 0, .75),
        [box(.05, .03, .62, mix("sea", "white", .4), round=0).move(x, -.41, .06) for x in np.linspace(-1, 1, 8)])
    ice = box(2.1, .7, .06, "EAF6F5", PAPER, .02).turn(x=10).move(0, 0, .84)
    catch = [
        fish(c, .36).turn(x=-70, z=a).move(x, y, .97 + y * .16)
        for c, a, x, y in (("coral", 70, -.8, 0), ("sea", 82, -.4, .03), ("teal", 95, 0, -.02), ("honey", 75, .4, 0),
                           ("lilac", 88, .8, .02))
    ]
    posts = [
        lathe([(.07, 0), (.05, .1), (.05, 2.0)], "cream", WOOD, 8).move(x, y) for x in (-1.15, 1.15)
        for y in (-.35, .75)
    ]
    roof = awning(2.7, 1.5, ("sea", "cream")).turn(x=32).move(0, .86, 2.3)
    flag = fish("coral", .75).move(-.1, .1, 2.75)
    return join(counter, ice, catch, posts, roof, tube([(0, .1, 2.1), (0, .1, 2.7)], .03), flag,
                box(2.4, .1, 1.9, "teal").move(0, .85))


def ice_cream_cart():
    """A striped cart, with a cone as tall as a child."""
    body = join([box(.2, .8, .7, ("rose", "cream")[i % 2], round=.02).move(-.6 + .2 * i, 0, .34) for i in range(7)],
                box(1.55, .95, .08, "cream").move(0, 0, 1.02))
    wheel = join(tube([(x, 0, z) for x, z in disc(.28) + [(.28, 0)]], .045, "teal", WOOD, 6),
                 [box(.5, .05, .05, "cream", round=0).move(0, 0, -.02).turn(y=a) for a in (0, 60, 120)],
                 ball(.07, "honey", ENAMEL, 6))
    cone = join(
        lathe([(0, 0), (.26, .72), (.3, .74), (.24, .78)], "birch", PAPER, 12),
        felt([
            Lump((-.1, 0, .92), .2, colour="rose"),
            Lump((.13, 0, .94), .19, colour="mint"),
            Lump((0, 0, 1.16), .19, colour="cream")
        ], .08, .012),
        ball(.06, "brick", ENAMEL, 7).move(0, 0, 1.38))
    tubs = [
        lathe([(.11, 0), (.12, .1), (.06, .16)], c, FELT, 10).move(x, -.15, 1.08)
        for x, c in ((-.5, "mint"), (-.22, "rose"), (.06, "honey"))
    ]
    return join(body, [wheel.copy().move(x, y, .3) for x in (-.45, .45) for y in (-.45, .45)], cone.move(.48, .1, 1.06),
                tubs, tube([(-.85, 0, .9), (-1.2, 0, 1.0)], .04, "walnut"),
                parasol("rose").scale(.72).turn(x=-10).turn(y=12).move(-.35, .2, .95))


def fall(turn):
    """Cut-paper water that runs over a bowl's edge."""
    path = curve([(.62, 1.25), (.8, 1.24), (.94, 1.0), (1.0, .4)], 3)
    stripes = []
    for i in range(5):
        tone = ("CDEBEE", "8FCBD8")[i % 2]
        rows = [[(r, (i + side - 2.5) * (.055 + .07 * t), z) for side in (1, 0)]
                for t, (r, z) in zip(np.linspace(0, 1, len(path)), path)]
        stripes.append(sheet(rows, tone, PAPER))
    ring = lathe([(.3, .37), (.28, .4), (.2, .385)], "E4F4F4", PAPER, 12).move(1.0)
    return join(stripes, ring).turn(z=turn)


def fountain():
    """Two bowls of paper water and an enamel fish on top."""

    def water(radius, z):
        tones = ("sea", 1), ("6FB4C0", .8), ("mint", .55)
        return [
            lathe([(radius * k, z), (radius * k, z + .02 + .012 * i)], tone, PAPER, 24)
            for i, (tone, k) in enumerate(tones)
        ]

    rim = lathe([(1.55, 0), (1.6, .06), (1.5, .12), (1.48, .4), (1.62, .44), (1.62, .54), (1.42, .56), (1.36, .3)],
                "E9D6C2", WOOD, 28)
    shells = [
        ball(.13, ("coral", "honey")[i % 2], ENAMEL, 8).scale(1, .5, 1).move(0, -1.53, .25).turn(z=i * 45)
        for i in range(8)
    ]
    stem = lathe([(.36, .2), (.3, .5), (.16, .65), (.2, .9), (.5, 1.08), (.72, 1.16), (.74, 1.24), (.62, 1.22)],
                 "E9D6C2", WOOD, 20)
    return join(rim, shells, water(1.42, .34), stem, water(.62, 1.18), [fall(i * 60 + 30) for i in range(6)],
                fish("coral", 1.0).turn(y=14, z=-14).move(-.3, 0, 1.72).bone("fish"),
                lathe([(.2, 1.18), (.16, 1.3), (.08, 1.46), (.1, 1.5)], "honey", ENAMEL, 12))


def well():
    ring = [
        box(.42, .26, .24, mix("stone", "cream", dice.uniform(0, .6)),
            round=.05).move(0, -.62, .24 * row).turn(z=i * 40 + row * 20) for row in range(3) for i in range(9)
    ]
    posts = [box(.12, .12, 1.75, "walnut").move(x) for x in (-.74, .74)]
    roof = shingles(1.9, .85, "teal", 3).turn(x=-45).move(0, -.04, 2.2)
    bucket = join(lathe([(.13, 0), (.17, .26), (.15, .26), (.12, .08)], "coral"),
                  tube([(0, 0, .2), (0, 0, .62)], .018, "cream", FELT, 5))
    return join(ring, posts, roof,
                roof.copy().turn(z=180), tube([(-.8, 0, 1.5), (.95, 0, 1.5)], .07, "birch"), bucket.move(0, 0, .9).bone("bucket"),
                tube([(-.95, 0, 2.2), (.95, 0, 2.2)], .06, mix("teal", "ink", .25)),
                lathe([(.55, .4), (.5, .42)], "sea", PAPER))


def laundry(length=3.2):
    """A week's washing between two posts."""
    posts = [lathe([(.1, 0), (.05, .08), (.045, 1.75)], "walnut", WOOD, 7).move(x) for x in (-length / 2, length / 2)]
    line = [(x, 0, 1.68 - .22 * (1 - (2 * x / length) ** 2)) for x in np.linspace(-length / 2, length / 2, 9)]

    def cloth(outline, colour):
        return cutout(outline, .03, colour, FELT, 0)

    sock = [(-.09, 0), (.09, 0), (.09, -.34), (-.12, -.42), (-.2, -.33), (-.09, -.26)]
    shirt = [(-.2, 0), (.2, 0), (.42, -.16), (.32, -.28), (.2, -.2), (.2, -.58), (-.2, -.58), (-.2, -.2), (-.32, -.28),
             (-.42, -.16)]
    towel_ = [(-.26, 0), (.26, 0), (.26, -.62), (-.26, -.62)]
    things = ((towel_, "coral", -.42), (shirt, "sky", -.2), (sock, "honey", -.01), (sock, "honey", .1),
              (towel_, "cream", .28), (shirt, "rose", .45))
    hung = [
        cloth(o, c).turn(x=dice.uniform(-10, 10)).move(t * length * .94, 0, 1.68 - .22 * (1 - (2 * t * .94) ** 2))
        for o, c, t in things
    ]
    return join(posts, tube(line, .016, "cream", FELT, 4), join(hung[::2]).bone("wash"), join(hung[1::2]).bone("more"))


def signpost():
    """Arrows with pictures: shell, flower, cloud."""

    def arrow(colour, side, picture):
        board = cutout([(-.1, -.13), (.55, -.13), (.72, 0), (.55, .13), (-.1, .13)], .07, colour, WOOD,
                       .02).scale(side, 1, 1)
        return join(board, picture.move(.24 * side, -.06))

    shell = cutout([(0, -.08), (.09, .03), (.05, .09), (-.05, .09), (-.09, .03)], .05, "cream", ENAMEL, .01)
    bloom = join([ball(.035, "cream", ENAMEL, 5).move(x, 0, z) for x, z in disc(.055, sides=5)])
    puff = join([ball(r, "white", FELT, 6).scale(1, .5, 1).move(x) for r, x in ((.05, -.07), (.07, 0), (.05, .07))])
    return join(lathe([(.16, 0), (.17, .05), (.07, .1), (.06, 2.1), (.09, 2.14), (0, 2.25)], "walnut", WOOD, 8),
                arrow("coral", 1, shell).move(0, -.05, 1.85),
                arrow("moss", -1, bloom).move(0, -.05, 1.55),
                arrow("sea", 1, puff).move(0, -.05, 1.25))


def cart():
    """A two-wheeled cart full of flowers."""
    bed_ = join(
        box(1.3, .75, .08, "birch").move(0, 0, .42), [box(1.3, .06, .26, "teal").move(0, y, .46) for y in (-.36, .36)],
        [box(.06, .75, .26, "teal").move(x, 0, .46) for x in (-.63, .63)])
    wheel = join(tube([(x, 0, z) for x, z in disc(.33) + [(.33, 0)]], .05, "coral", WOOD, 6),
                 [box(.6, .05, .05, "cream", round=0).move(0, 0, -.02).turn(y=a) for a in (0, 60, 120)],
                 ball(.08, "honey", ENAMEL, 7))
    shafts = [tube([(-.5, y, .45), (-1.4, y, .32)], .035, "walnut") for y in (-.28, .28)]
    blooms = [
        ball(.12, c, FELT, 7).move(-.45 + .225 * (i % 5), -.2 + .2 * (i // 5), .66 + .05 * (i % 2))
        for i, c in enumerate(("coral", "cream", "rose", "moss", "honey", "moss", "honey", "leaf", "coral", "cream",
                               "rose", "cream", "lilac", "honey", "moss"))
    ]
    return join(bed_, [wheel.copy().move(.1, y, .36) for y in (-.45, .45)], shafts, blooms,
                box(.07, .07, .4, "walnut").move(-.5))


def pot(bloom="coral", colour="apricot"):
    """A clay pot with a round bush."""
    return join(lathe([(.17, 0), (.25, .3), (.28, .31), (.28, .38), (.2, .38)], colour, WOOD, 12),
                bush(.34, "moss", bloom).move(0, 0, .3))


def planter(blooms=("coral", "cream", "rose", "honey"), length=1.6, colour="birch"):
    """A long box of tulips."""
    tulip = lathe([(.03, 0), (.08, .06), (.07, .14), (.02, .17)], "white", FELT, 6)
    stems = []
    for i, x in enumerate(np.linspace(-length / 2 + .16, length / 2 - .16, round(length / .17))):
        y, z = .09 * (-1) ** i, .56 + .07 * sin(i * 2.1)
        stems += [
            tube([(x, y, .3), (x, y, z)], .018, "moss", FELT, 4),
            tulip.copy().paint(blooms[i % len(blooms)]).move(x, y, z)
        ]
    leaves = felt([
        Lump((x, 0, .36), .13, colour=("moss", "leaf")[i % 2])
        for i, x in enumerate(np.arange(-length / 2 + .16, length / 2, .2))
    ], .09, .02)
    return join(box(length, .42, .34, colour),
                box(length + .08, .5, .07, mix(colour, "cream", .5)).move(0, 0, .3), leaves, stems)


def cafe(cloth="coral"):
    """A tea table for two under a parasol. The stools are props of their own."""
    cup = lathe([(.045, 0), (.075, .08), (.06, .08)], "white", ENAMEL, 8)
    tea = join(lathe([(.07, 0), (.12, .08), (.1, .16), (.03, .2), (0, .23)], cloth, ENAMEL, 10),
               tube([(.1, 0, .07), (.2, 0, .16)], .022, cloth, ENAMEL, 5))
    return join(table("cream", .52),
                parasol(cloth).turn(x=-10).turn(y=12).move(0, 0, .55),  # high enough to show who sits below
                cup.copy().move(-.25, -.12, .56), cup.move(.28, .05, .56), tea.move(0, -.22, .56))


def balloons():
    """A bunch of balloons tied to a gift."""
    out = [gift("honey", "coral").scale(.7)]
    for i, (x, y) in enumerate(around(8, .34)):
        r, z = .23, 1.55 + .26 * (i % 3)
        spot = x * (1 + .3 * (i % 2)), y * (1 + .3 * (i % 2)), z
        skin = lathe([(.03, -.27), (.05, -.24), (.15, -.14), (.22, .02), (.2, .15), (.1, .24), (0, .26)],
                     ("coral", "honey", "teal", "rose", "sky", "cream", "apricot", "lilac")[i], ENAMEL, 12)
        string = tube([(0, 0, .42), (spot[0], spot[1], z - .28)], .011, "cream", FELT, 4)
        out.append(join(skin.scale(r / .21).turn(x=-y * 20, y=x * 20).move(*spot), string).bone("bunch"))
    return join(out)


def hedge(length=3, colour="moss"):
    """A clipped hedge with a soft top."""
    lumps = [
        Lump((x, .03 * (-1) ** i, z), .34 + .02 * sin(i * 2.3 + j), (x + .34, 0, z), .34,
             mix(colour, ("leaf", "pine")[j], .12 + .12 * sin(i * 1.9 + j)))
        for i, x in enumerate(np.arange(-length / 2 + .3, length / 2 - .4, .42)) for j, z in enumerate((.64, .2))
    ]
    out = felt(lumps, .17, .05).fade("leaf", .5, 1.0, .5)
    out.verts[:, 2] = np.maximum(out.verts[:, 2], 0)
    blooms = [
        ball(.06, ("cream", "rose")[i % 2], FELT, 5).move(*p) for i, p in enumerate(
            drape(out, [(x, -.8 + .5 * (i % 2), .75)
                        for i, x in enumerate(np.arange(-length / 2 + .4, length / 2 - .2, .37))], .02))
    ]
    return join(out, blooms)


def topiary(colour="pine", pot_="honey"):
    """Three clipped balls in a pot."""
    balls = felt([
        Lump((0, 0, .72), .36, colour=colour),
        Lump((0, 0, 1.26), .27, colour="moss"),
        Lump((0, 0, 1.66), .18, colour="leaf")
    ], .11, .02)
    return join(lathe([(.2, 0), (.28, .32), (.33, .34), (.33, .42), (.24, .42)], pot_, WOOD, 12), balls,
                ball(.06, "coral", ENAMEL, 6).move(0, 0, 1.87))


def kite(colour="coral", partner="honey"):
    """A paper kite high on its string; the origin is the peg in the ground."""
    body = join(cutout([(0, -.62), (.42, .1), (0, .45), (-.42, .1)], .03, colour, PAPER, 0),
                cutout([(0, -.62), (.42, .1), (0, .1)], .045, partner, PAPER, 0),
                cutout([(0, .1), (0, .45), (-.42, .1)], .045, partner, PAPER, 0))
    tail = curve([(0, 0, -.6), (.15, .05, -.95), (-.1, 0, -1.3), (.1, 0, -1.7)])
    bows = [
        join(cutout([(0, 0), (.12, .07), (.12, -.07)], .02, c, round=0),
             cutout([(0, 0), (-.12, .07), (-.12, -.07)], .02, c, round=0)).move(*tail[i])
        for i, c in ((2, "cream"), (5, colour), (8, partner))
    ]
    high = join(body, tube(tail, .014, "cream", FELT, 4), bows).turn(x=-38, y=18).move(1.1, .9, 3.6)
    string = tube(curve([(0, 0, .1), (.5, .45, 1.6), (1.1, .88, 3.6)], 4), .012, "cream", FELT, 4)
    return join(join(high, string).bone("kite"), lathe([(.08, 0), (.06, .16)], "walnut", WOOD, 6))
