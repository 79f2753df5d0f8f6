"""Boats, ropes and other equipment of a quay."""
from houses import window
from props import *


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
    cabin_ = join(
        box(.85, .85, .9, "honey", WOOD, .05).move(0, 0, .46),
        shingles(1.15, .62, "teal", 2).turn(x=-48).move(0, -.03, 1.82),
        shingles(1.15, .62, "teal", 2).turn(x=-48).turn(z=180).move(0, .03, 1.82),
        window(.4, .42).move(0, -.43, .78))
    boom = join(tube([(.3, 0, 1.0), (2.5, 0, 3.0)], .08, "coral"), tube([(.3, .25, .7), (2.5, 0, 3.0)], .05, "coral"),
                tube([(0, 0, 1.85), (2.5, 0, 3.0)], .025, "cream", FELT, 5))
    wheel = join(tube([(x, 0, z) for x, z in disc(.17) + [(.17, 0)]], .04, "honey", ENAMEL, 6)).move(2.5, 0, 3.0)
    load = join(tube([(2.55, 0, 1.75), (2.55, 0, 2.95)], .025, "cream", FELT, 5),
                gift("teal", "cream").scale(1.1).move(2.55, 0, 1.25))
    return join(foot, cabin_, boom, wheel, load.bone("load"))


def lobster_pot():
    hoops = [
        tube([(x, .28 * cos(a), .28 * sin(a)) for a in np.linspace(0, pi, 7)], .025, "walnut")
        for x in (-.36, -.12, .12, .36)
    ]
    bars = [
        tube([(-.38, .28 * cos(a), .28 * sin(a)), (.38, .28 * cos(a), .28 * sin(a))], .018, "birch", WOOD, 4)
        for a in np.linspace(.2, pi - .2, 6)
    ]
    return join(hoops, bars, box(.8, .58, .05, "birch"), ball(.09, "coral", ENAMEL, 7).move(.3, -.34, .09))


def buoy():
    return join(
        lathe([(.1, -.18), (.42, -.08), (.44, .05), (.3, .2), (.12, .75), (.08, .8)], "cream", ENAMEL, 14).stripes(
            ("coral", "coral", "cream"), 14, 1),
        ball(.13, "FFE08F", GLOW, 8).move(0, 0, .9))


def rowboat(colour="teal"):
    """A little tub with two oars."""
    half = [(.34, -.62), (.46, -.1), (.44, .45), (.32, .8)]
    plan = [(0, -1.05)] + half + [(-x, y) for x, y in half[::-1]]

    def layer(size, thick, z, tone):
        return cutout([(x * size, -y * size) for x, y in plan], thick, tone, WOOD, .04).turn(x=90).move(0, 0, z)

    oar = join(tube([(0, -.7, 0), (0, .7, 0)], .025, "birch"), box(.13, .36, .04, "cream").move(0, -.8, -.02))
    return join(layer(.84, .2, .1, mix(colour, "ink", .2)), layer(1, .2, .26, colour), layer(1.05, .06, .38, "cream"),
                layer(.86, .03, .40, mix("walnut", "birch",
                                         .5)), [box(.82, .2, .05, "birch").move(0, y, .42) for y in (-.25, .35)],
                [oar.copy().turn(z=8 * x).move(.2 * x, 0, .5) for x in (-1, 1)])


def trawler():
    """The harbour's round-bellied fishing boat."""
    half = [(.55, -1.3), (.9, -.6), (.98, .3), (.86, 1.2), (.6, 1.65)]
    plan = [(0, -2.1)] + half + [(-x, y) for x, y in half[::-1]]

    def layer(size, thick, z, tone):
        return cutout([(x * size, -y * size) for x, y in plan], thick, tone, WOOD, .06).turn(x=90).move(0, 0, z)

    wheelhouse = join(box(1.1, 1.1, 1.05, "cream", WOOD, .06),
                      box(1.36, 1.4, .12, "coral").move(0, 0, 1.03),
                      window(.5, .5).move(0, -.56, .42),
                      [window(.5, .5).turn(z=a).move(.56 * s, 0, .42) for a, s in ((90, 1), (-90, -1))],
                      lathe([(.17, 0), (.17, .5), (.19, .52), (.19, .64)], "teal", ENAMEL, 10).move(.2, .25, 1.1))
    tyres = [
        tube([(x * 1.0, y + a, .5 + b) for a, b in disc(.17) + [(.17, 0)]], .05, "slate", FELT, 5) for x in (-1, 1)
        for y in (-.5, .5)
    ]
    mast = join(tube([(0, 0, 0), (0, 0, 2.2)], .05),
                cutout([(0, 0), (.5, .15), (0, .3)], .02, "honey", round=0).move(0, 0, 1.85))
    net = felt([Lump((-.3, 0, 0), .22, (.3, 0, 0), .2)], .1, .02).paint("mint")
    return join(layer(.84, .35, .0, mix("deep", "ink", .2)), layer(.95, .3, .3, "deep"), layer(1.03, .1, .5, "cream"),
                layer(.9, .04, .54, "birch"), wheelhouse.move(0, .55, .55), tyres, mast.move(0, -.55, .5),
                net.move(0, -1.0, .68),
                crate(.45).move(-.45, -.35, .55))


def rock(size=.8, seed=0):
    lumps = [
        Lump((x * size * .4, y * size * .4, size * (.12 + .1 * sin(i * 2 + seed))), size * (.34 + .08 * sin(i + seed)))
        for i, (x, y) in enumerate(around(4, 1, seed))
    ]
    return felt(lumps, size * .17, .02,
                PAPER).paint(mix("B5AAA8", "slate", .25 + .2 * sin(seed))).fade("DDD3CA", size * .1, size * .62, .9)


def anchor():
    """A great enamel anchor on a stone, the harbour's keepsake."""
    arc = [(.62 * sin(a), 0, .72 - .62 * cos(a)) for a in np.linspace(-1.35, 1.35, 11)]
    ring = [(x, 0, z + 1.78) for x, z in disc(.16) + [(.16, 0)]]
    tips = [
        cutout([(-.14, 0), (.14, 0), (0, .26)], .12, "deep", ENAMEL, .02).turn(y=s * 24).move(.6 * s, 0, .55)
        for s in (1, -1)
    ]
    return join(
        lathe([(.7, 0), (.74, .05), (.68, .2), (.5, .24)], "stone", WOOD, 14),
        join(tube(arc, .09, "deep", ENAMEL, 8), tips, tube([(0, 0, .1), (0, 0, 1.62)], .085, "deep", ENAMEL, 8),
             tube([(-.42, 0, 1.36), (.42, 0, 1.36)], .07, "honey", ENAMEL, 8),
             tube(ring, .05, "deep", ENAMEL, 6)).turn(x=-8, y=10).move(0, 0, .18),
        tube(curve([(.1, -.1, 1.9), (.3, -.2, 1.1), (-.1, -.24, .7), (.36, -.4, .3), (.66, -.5, .05)]), .04, "cream",
             FELT, 6))


def life_ring():
    """A life ring on a post."""
    ring = tube([(x, 0, z) for x, z in disc(.3) + [(.3, 0)]], .1, "cream", FELT, 8)
    for i in range(len(ring.verts) - 2):
        if i // 8 % 4 == 0:
            ring.colours[i] = rgb("coral")
    return join(lathe([(.12, 0), (.13, .04), (.06, .1), (.06, 1.5)], "cream", WOOD, 8),
                box(.8, .07, .8, "teal").move(0, -.05, .78), ring.move(0, -.16, 1.18),
                box(.95, .22, .07, "teal").move(0, -.06, 1.56))
