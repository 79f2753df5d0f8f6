"""Small neighbours of the Trotlings, in felt and enamel: something to find in every view."""
from props import *


def fish(colour="sea", size=.3):
    """A felt fish lying on its side, head to the left."""
    body = felt([
        Lump((0, 0, 0), .12, (.2, 0, 0), .06, colour),
        Lump((.3, 0, .07), .05, colour=colour),
        Lump((.33, 0, .13), .035, colour=colour),
        Lump((.3, 0, -.07), .05, colour=colour),
        Lump((.33, 0, -.13), .035, colour=colour),
        Lump((.02, 0, .12), .04, (.1, 0, .14), .03, colour)
    ], .045, .02).scale(1, .55, 1)
    eye = ball(.022, "ink", ENAMEL, 5).move(-.05, -.07, .03)
    return join(body.fade("cream", .02, -.12, .7), eye).scale(size / .3)


def gull(wing=False):
    """A felt gull, sitting or gliding."""
    body = felt([Lump((0, .05, .16), .13, (0, .22, .17), .07, "white"),
                 Lump((0, -.1, .3), .085, colour="white")], .05, .02)
    beak = lathe([(.03, 0), (0, .09)], "honey", ENAMEL, 5).turn(x=90).move(0, -.17, .29)
    eyes = [ball(.016, "ink", ENAMEL, 5).move(x, -.165, .33) for x in (-.045, .045)]
    if wing:
        wings = [
            felt([
                Lump((0, 0, 0), .07, (.4, .03, .1), .06, "stone"),
                Lump((.4, .03, .1), .05, (.72, .14, .02), .03, "slate")
            ], .05, .02).scale(s, 1, .6 if s > 0 else .6).move(.06 * s, .06, .2) for s in (1, -1)
        ]
        wings = [wing_.bone(side) for wing_, side in zip(wings, ("right", "left"))]
    else:
        wings = [felt([Lump((.1 * s, 0, .2), .07, (.07 * s, .26, .17), .035, "slate")], .05, .02) for s in (1, -1)]
    feet = [] if wing else [tube([(x, .06, 0), (x, .06, .08)], .016, "honey", WOOD, 4) for x in (-.05, .05)]
    return join(join(body, beak, eyes).bone("gull"), wings, *feet)


def songbird(colour="coral"):
    """A round little bird."""
    body = felt([
        Lump((0, 0, .14), .13, colour=colour),
        Lump((0, -.05, .25), .09, colour=colour),
        Lump((0, .1, .15), .05, (0, .26, .2), .035, colour)
    ], .05, .02)
    return join(body.paint("cream", ((0, -.12, .12), (.1, .06, .09))),
                lathe([(.03, 0), (0, .07)], "honey", ENAMEL, 5).turn(x=90).move(0, -.13, .25),
                [ball(.016, "ink", ENAMEL, 4).move(x, -.125, .28) for x in (-.04, .04)])


def duck(colour="honey"):
    body = felt([Lump((0, .03, .1), .15, (0, .2, .14), .09, colour), Lump((0, -.13, .28), .1, colour=colour)], .06, .02)
    return join(body,
                ball(.05, "coral", ENAMEL, 6).scale(1, 1.3, .5).move(0, -.24, .27),
                [ball(.016, "ink", ENAMEL, 4).move(x, -.21, .32) for x in (-.05, .05)])


def crab(colour="coral"):
    shell_ = ball(.16, colour, ENAMEL, 10).scale(1.25, .95, .6).move(0, 0, .12)
    claws = [
        join(tube([(.12 * s, -.08, .1), (.28 * s, -.2, .12)], .03, colour, ENAMEL, 5),
             ball(.075, colour, ENAMEL, 7).move(.3 * s, -.25, .13)) for s in (-1, 1)
    ]
    legs = [
        tube([(.14 * s, y, .1), (.3 * s, y * 1.3, .01)], .022, colour, ENAMEL, 4) for s in (-1, 1)
        for y in (-.02, .06, .13)
    ]
    return join(shell_, claws, legs, [
        join(ball(.035, "white", ENAMEL, 6),
             ball(.02, "ink", ENAMEL, 5).move(0, -.025)).move(x, -.1, .24) for x in (-.05, .05)
    ])


def snail(colour="rose"):
    turns = np.linspace(0, 4 * pi, 18)
    shell_ = tube([(0, r * cos(a) + .04, .17 + r * sin(a)) for a, r in zip(turns, np.linspace(.02, .12, 18))],
                  np.linspace(.05, .07, 18), colour, ENAMEL, 6)
    body = felt(
        [Lump((0, .2, .04), .04, (0, -.14, .05), .055, "oat"),
         Lump((0, -.17, .06), .05, (0, -.2, .18), .045, "oat")], .04, .015)
    return join(shell_, body, [
        join(tube([(x, -.2, .2), (x * 2, -.22, .3)], .012, "oat", FELT, 4),
             ball(.02, "ink", ENAMEL, 4).move(x * 2, -.22, .3)) for x in (-.02, .02)
    ])


def butterfly(colour="coral", high=.9):
    """A butterfly that hovers over the flowers."""
    wing = join(cutout([(0, 0), (.2, .16), (.22, .02), (.12, -.05)], .015, colour, round=0),
                cutout([(0, -.02), (.14, -.06), (.1, -.17), (.03, -.1)], .015, mix(colour, "cream", .5), round=0))
    return join([wing.copy().scale(s, 1, 1).turn(z=-24 * s) for s in (1, -1)],
                tube([(0, 0, -.12), (0, 0, .1)], .02, "walnut", FELT, 4)).turn(x=-48, z=20).move(0, 0, high)


def whale():
    """A felt whale that looks in at the harbour."""
    body = felt([
        Lump((0, 0, 0), 1.0, (0, 1.0, -.1), .8, "sea", squash=(1, 1, .8)),
        Lump((0, 1.6, -.2), .42, (0, 2.5, .35), .22, "sea"),
        Lump((0, 2.5, .4), .2, (.62, 2.85, .62), .13, "sea"),
        Lump((0, 2.5, .4), .2, (-.62, 2.85, .62), .13, "sea")
    ], .19, .08)
    body.fade("cream", .36, .24)
    eyes = [ball(.085, "ink", ENAMEL, 8).move(*p) for p in drape(body, [(.78 * s, -1.1, .62) for s in (1, -1)], .01)]
    smile = stitches(
        drape(body, [(.75 * sin(a), -1.3 + .3 * a * a, .26 + .14 * a * a) for a in np.linspace(-1.1, 1.1, 14)], .012),
        "deep", .1, .024)
    spout = felt([
        Lump((0, .1, .75), .07, (0, .1, 1.2), .1),
        Lump((.22, .1, 1.38), .16),
        Lump((-.22, .1, 1.38), .16),
        Lump((0, .1, 1.34), .15),
        Lump((.4, .1, 1.22), .11),
        Lump((-.4, .1, 1.22), .11)
    ], .09, .03)
    return join(body, eyes, smile, spout.paint("E3F3F4"))
