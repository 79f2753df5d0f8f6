"""Toys of a harbour town and its beach that react to taps: bells, doors, music boxes. Also adds such reactions to the toys of other modules."""
from math import cos, pi, sin

import numpy as np

from animals import songbird
from motion import ANSWERS, HERE, MOTIONS, part, sway
from props import *


def fading(t, times, turn=HERE, move=HERE):
    """Swings to and fro, less and less."""
    step = sin(2 * pi * times * t) * (1 - t) ** 1.4
    return [a * step for a in turn], [a * abs(step) for a in move]


def glide(t):
    """From 0 to 1, gently at both ends."""
    t = min(1, max(0, t))
    return t * t * (3 - 2 * t)


def there_and_back(t, out, back):
    """Rises from 0 to 1 during `out`, stays there, and returns to 0 during `back`. Both are (begin, end)."""
    return glide((t - out[0]) / (out[1] - out[0])) * (1 - glide((t - back[0]) / (back[1] - back[0])))


# ---- doors to knock at ----


def neighbour(coat, mane):
    """The front of a Trotling behind a door, from the hooves on the doorstep to the tuft."""
    body = felt([Lump((0, .12, .42), .22, colour=coat), Lump((0, .02, .72), .13, colour=coat), Lump((0, -.04, .93), .165, colour=coat)], .08, .02)
    nose = ball(.125, "cream", FELT, 9).scale(1.1, .95, .8).move(0, -.2, .87)
    ears = [felt([Lump((.13 * s, -.01, 1.03), .05, (.3 * s, .02, 1.05), .045, coat)], .04, .02) for s in (-1, 1)]
    tuft_ = felt([Lump((0, .03, 1.1), .08, colour=mane), Lump((.05, -.06, 1.12), .055, colour=mane), Lump((-.04, .1, 1.02), .08, (0, .14, .78), .06, mane)], .05, .02)
    face = [ball(.021, "ink", ENAMEL, 6).move(x, -.185, .985) for x in (-.075, .075)] + [ball(.012, "walnut", ENAMEL, 5).move(x, -.315, .895) for x in (-.035, .035)]
    legs = [lathe([(.07, 0), (.075, .08), (.055, .1), (.06, .3)], mix(coat, "cream", .2), WOOD, 8).move(x, .08) for x in (-.1, .1)]
    return join(body, nose, ears, tuft_, face, legs)


OUTSIDE = 1.5, -1.5, 0  # the neighbour is modelled in the open, to be shaded there, and moved behind the door by the clips


def caller(colour="teal", coat="birch", mane="plum"):
    """A door with a neighbour behind it. Place it in front of the painted door of a house."""
    def arch(wide, high):
        r = wide / 2
        return [(-r, 0), (r, 0)] + [(r * cos(a), high - r + r * sin(a)) for a in np.linspace(0, pi, 9)]

    dark = cutout(arch(.62, 1.3), .07, mix("plum", "ink", .72), PAPER, 0).move(0, -.095)
    leaf_ = join(cutout(arch(.64, 1.32), .05, colour, WOOD, .012), [box(.54, .02, .03, mix(colour, "ink", .3), round=0).move(0, -.03, z) for z in (.22, .92)],
                 cutout([(.11 * x, 1.02 + .11 * z) for x, z in disc(1)], .07, "FFE3A0", GLOW, 0), ball(.045, "honey", ENAMEL, 8).move(.21, -.05, .58))
    return join(dark, leaf_.move(0, -.16).bone("leaf"), neighbour(coat, mane).scale(.93).move(*OUTSIDE).bone("guest"))


def _look_out(t):
    """While the door is closed, the neighbour waits below the floor. The house may fade out, and must not reveal it."""
    out = there_and_back(t, (.24, .36), (.74, .84))
    below = 1.5 * (1 - there_and_back(t, (.08, .12), (.96, .99)))
    return (4 * sin(18 * pi * t) * out, 0, 34 * sin(2 * pi * (t - .36) / .4) * (.36 < t < .76)), (-OUTSIDE[0], .55 - OUTSIDE[1] - .86 * out, .03 * abs(sin(12 * pi * t)) * (.24 < t < .36) - below)


MOTIONS["Caller"] = 8, {"leaf": (None, (-.32, -.16, 0), lambda t: (HERE, HERE)), "guest": (None, OUTSIDE, lambda t: _look_out(0))}
ANSWERS["Caller"] = {"Open": (4.2, {
    "leaf": lambda t: ((0, 0, -112 * there_and_back(t, (.13, .25), (.86, .95)) + 3 * sin(50 * pi * t) * (t < .1)), HERE),
    "guest": _look_out
})}

# ---- new in the town ----


def quay_bell():
    """A bell that welcomes boats."""
    posts = [lathe([(.13, 0), (.14, .05), (.075, .14), (.06, 1.0), (.09, 1.05), (.06, 1.1), (.06, 1.72), (.1, 1.76), (0, 1.86)], "cream", WOOD, 10).stripes(("coral", "cream"), 10, 5).move(x) for x in (-.46, .46)]
    beam = join(box(1.2, .14, .13, "teal").move(0, 0, 1.58), cutout([(-.3, 0), (.3, 0), (.2, .16), (0, .24), (-.2, .16)], .1, "teal", WOOD, .02).move(0, 0, 1.7))
    bell = join(lathe([(.3, -.62), (.31, -.56), (.25, -.46), (.2, -.2), (.14, -.08), (.04, -.04), (.04, .02)], "honey", ENAMEL, 18), lathe([(.252, -.47), (.265, -.44), (.24, -.41)], "coral", ENAMEL, 18),
                tube([(0, 0, -.3), (0, 0, -.68)], .025, "walnut"), ball(.07, "walnut", WOOD, 8).move(0, 0, -.7), tube([(0, 0, -.74), (.02, -.02, -1.0)], .02, "cream", FELT, 5), ball(.05, "coral", FELT, 7).move(.02, -.02, -1.02))
    return join(posts, beam, bell.move(0, 0, 1.56).bone("bell"))


MOTIONS["QuayBell"] = part(5, "bell", (0, 0, 1.56), sway((3, 2, 0)))
ANSWERS["QuayBell"] = {"Ring": (3, {"bell": lambda t: fading(t, 4, (14, 42, 0))})}


def letter_box():
    """A letter box: its flag goes up, and a letter looks out."""
    body = lathe([(.2, 0), (.21, .04), (.17, .08), (.17, .72), (.2, .76), (.2, .82), (.13, .95), (0, 1.0)], "coral", ENAMEL, 16)
    slot = box(.2, .04, .045, "cream", ENAMEL, .01).move(0, -.17, .62)
    letter = join(box(.17, .02, .13, "white", PAPER, .005), tube([(-.07, -.015, .11), (0, -.015, .05), (.07, -.015, .11)], .008, "slate", PAPER, 4), ball(.018, "coral", ENAMEL, 5).move(0, -.02, .05)).move(0, -.4, .56)
    flag = join(tube([(0, 0, 0), (0, 0, .34)], .018, "cream"), cutout([(0, .2), (.2, .2), (.16, .27), (.2, .34), (0, .34)], .03, "honey", ENAMEL, .005)).turn(y=90)
    return join(body, slot, letter.bone("letter"), flag.move(.2, 0, .55).bone("flag"))


MOTIONS["LetterBox"] = 8, {"letter": (None, (0, -.4, .56), lambda t: (HERE, (0, .35, 0))), "flag": (None, (.2, 0, .55), lambda t: (HERE, HERE))}
ANSWERS["LetterBox"] = {"Post": (2.4, {
    "flag": lambda t: ((0, -90 * there_and_back(t, (0, .12), (.8, .95)) + 12 * sin(14 * pi * t) * max(0, .45 - t), 0), HERE),
    "letter": lambda t: ((8 * sin(12 * pi * t), 0, 6 * sin(9 * pi * t)), (0, .35 - .2 * there_and_back(t, (.1, .2), (.72, .85)), .06 * abs(sin(6 * pi * t)) * (.1 < t < .8)))
})}


def weathercock():
    """A fish that knows where the wind comes from."""
    from houses import vane
    post = lathe([(.16, 0), (.17, .05), (.07, .14), (.055, 1.5), (.09, 1.56), (.05, 1.62)], "birch", WOOD, 10)
    return join(post, vane("coral").scale(1.1).move(0, 0, 1.5).bone("vane"))


MOTIONS["Weathercock"] = part(7, "vane", (0, 0, 1.5), sway((0, 0, 26)))
ANSWERS["Weathercock"] = {"Spin": (2.4, {"vane": lambda t: ((0, 0, 1080 * (1 - (1 - t) ** 2.4)), HERE)})}


def music_box():
    """A bird on a lid, a crank, and a tune."""
    chest_ = join(lathe([(.3, 0), (.32, .04), (.28, .1), (.28, .5), (.33, .55), (.33, .61), (.25, .63)], "teal", WOOD, 16).stripes(("teal", "cream"), 16, 2), [ball(.035, "honey", ENAMEL, 6).move(x, y, .58) for x, y in around(8, .33)])
    dancer = join(lathe([(.2, 0), (.21, .04), (.17, .06)], "honey", ENAMEL, 14), songbird("coral").scale(1.15).move(0, 0, .05), [join(tube([(x, y, .04), (x, y, .12)], .012, "moss", FELT, 4), ball(.035, c, FELT, 6).move(x, y, .13)) for (x, y), c in zip(around(5, .165), ("rose", "cream", "honey", "rose", "cream"))])
    crank = join(tube([(0, 0, 0), (.14, 0, 0), (.14, 0, .16), (.24, 0, .16)], .022, "walnut"), ball(.045, "coral", ENAMEL, 7).move(.27, 0, .16))
    legs = [lathe([(.05, 0), (.06, .05), (.035, .1), (.045, .36)], "walnut", WOOD, 7).move(x, y) for x, y in around(3, .2)]
    return join(legs, chest_.move(0, 0, .32), dancer.move(0, 0, .95).bone("dancer"), crank.move(.29, 0, .62).bone("crank"))


MOTIONS["MusicBox"] = 6, {"dancer": (None, (0, 0, .95), sway((0, 0, 8))), "crank": (None, (.29, 0, .62), lambda t: (HERE, HERE))}
ANSWERS["MusicBox"] = {"Play": (6, {"dancer": lambda t: ((0, 0, 1080 * t), (0, 0, .05 * abs(sin(12 * pi * t)))), "crank": lambda t: ((2160 * t, 0, 0), HERE)})}


def tumbler():
    """A toy that always gets up again, no matter how hard it is pushed."""
    body = join(lathe([(0, 0), (.2, .03), (.33, .16), (.36, .32), (.28, .5), (.16, .57)], "coral", ENAMEL, 20), lathe([(.345, .36), (.365, .4), (.33, .44)], "cream", ENAMEL, 20), [ball(.035, "honey", ENAMEL, 7).move(0, -.335, z) for z in (.2, .28)])
    head = ball(.2, "FBDDB8", ENAMEL, 14).move(0, 0, .74)
    face = [ball(.022, "ink", ENAMEL, 6).move(x, -.185, .77) for x in (-.065, .065)] + [ball(.03, "coral", ENAMEL, 6).scale(1, .4, .7).move(x, -.175, .7) for x in (-.11, .11)]
    hat = join(lathe([(.22, 0), (.2, .05), (.08, .26), (0, .34)], "teal", FELT, 14), ball(.055, "honey", FELT, 7).move(0, 0, .35)).turn(x=6, y=10).move(0, 0, .84)
    return join(body, head, face, hat)


MOTIONS["Tumbler"] = 5, {"all": (None, (0, 0, .12), sway((2, 3, 0)))}
ANSWERS["Tumbler"] = {"Rock": (3.4, {"all": lambda t: (fading(t, 5, (26, 58, 0))[0], HERE)})}


def leaf_heap():
    """Leaves, swept together for a while."""
    tones = "honey", "apricot", "coral", "leaf", "brick", "birch"
    heap_ = felt([Lump((x * .3, y * .3, .08), .24, colour=tones[i % 3]) for i, (x, y) in enumerate(around(6))] + [Lump((0, 0, .2), .26, colour="apricot")], .14, .03).scale(1, 1, .8)
    leaf_ = cutout([(0, 0), (.07, .05), (.06, .12), (0, .2), (-.06, .12), (-.07, .05)], .015, "honey", PAPER, 0)
    loose = [leaf_.copy().paint(tones[i % 6]).turn(x=62 + i * 17 % 40, y=i * 23 % 50 - 25, z=i * 47).move(r * cos(i * 2.4), r * sin(i * 2.4), .38 - .58 * r * r) for i, r in enumerate(np.linspace(.05, .66, 46))]
    return join(heap_, loose)


# ---- on the beach ----


def skittle(colour="coral"):
    """A pin with a face."""
    body = lathe([(.085, 0), (.1, .02), (.125, .14), (.12, .26), (.07, .38), (.062, .43), (.085, .5), (.075, .58), (0, .63)], "cream", ENAMEL, 14)
    bands = [lathe([(r, z), (r + .008, z + .02), (r - .004, z + .04)], colour, ENAMEL, 14) for r, z in ((.125, .2), (.066, .39))]
    return join(body, bands, [ball(.014, "ink", ENAMEL, 5).move(x, -.08, .52) for x in (-.03, .03)])


def goal():
    """A goal of driftwood, with a net."""
    posts = [tube([(x, 0, 0), (x * 1.02, .02, 1.25)], .05, "birch", WOOD, 7) for x in (-1, 1)] + [tube([(-1.1, 0, 1.24), (1.1, .02, 1.27)], .05, "birch", WOOD, 7)]
    posts += [tube([(x, 0, 1.24), (x * .95, .8, .04)], .03, "walnut", WOOD, 6) for x in (-1, 1)] + [tube([(-.95, .8, .04), (.95, .8, .04)], .03, "walnut", WOOD, 6)]
    mesh = [tube([(x, .02, 1.24), (x * .96, .42, .72), (x * .95, .8, .05)], .011, "white", FELT, 3) for x in np.linspace(-.9, .9, 11)]
    mesh += [tube([(-1, .8 * t, 1.24 - 1.2 * t), (0, .8 * t + .05, 1.2 - 1.2 * t), (1, .8 * t, 1.24 - 1.2 * t)], .011, "white", FELT, 3) for t in np.linspace(.12, .9, 7)]
    flags = [cutout([(0, 0), (.2, .06), (0, .13)], .02, c, PAPER, 0).move(x, 0, 1.3) for x, c in ((-1.02, "coral"), (1.02, "teal"))]
    return join(posts, mesh, flags)


def shell_post():
    """A big shell in which the sea can be heard, even far away from it."""
    from landmarks import shell
    return join(lathe([(.2, -.02), (.21, .04), (.08, .12), (.065, .72), (.13, .78), (.12, .84)], "birch", WOOD, 10), shell("rose").scale(1.9).turn(x=-76).move(0, -.04, .8))


# ---- reactions of other toys to a tap ----

def _up_and_round(t, wide=.9, high=1.1, rounds=1):
    """Startled into the air, once around, and back to the same spot."""
    up = there_and_back(t, (0, .18), (.72, .97))
    turn = 2 * pi * rounds * glide((t - .08) / .8)
    return (12 * sin(30 * pi * t) * up, 22 * up, 360 * rounds * glide((t - .08) / .8)), (wide * sin(turn) * up, wide * (1 - cos(turn)) * up, high * up + .05 * sin(24 * pi * t) * up)


def _rock(t):
    turn, move = fading(t, 3, (9, 17, 0), (0, 0, .1))
    return turn, move


ANSWERS |= {
    "Afloat": {"Rock": (3.2, {"all": _rock})}, "Rowboat": {"Rock": (3.2, {"all": _rock})}, "Sail": {"Rock": (3.2, {"all": _rock})}, "Raft": {"Rock": (3.2, {"all": _rock})}, "Swan": {"Rock": (3.2, {"all": _rock})},
    "Trawler": {"Rock": (3.6, {"all": lambda t: fading(t, 3, (6, 9, 0), (0, 0, .08))})},
    "Buoy": {"Ring": (2.8, {"all": lambda t: fading(t, 4, (24, 30, 0), (0, 0, .14))})},
    "Whale": {"Dive": (4, {"all": lambda t: ((-34 * sin(2 * pi * glide(t)), 0, 0), (0, .5 * sin(pi * glide(t)), -.75 * sin(pi * glide(t)) ** 2))})},
    "Balloons": {"Bob": (2.2, {"bunch": lambda t: fading(t, 3, (16, 22, 40), (0, 0, .3))})},
    "Gull": {"Fly": (3.4, {"all": lambda t: _up_and_round(t, 1.1, 1.6)})},
    "GullFlying": {"Fly": (3.4, {"gull": lambda t: _up_and_round(t, 1.1, .8)})},
    "Songbird": {"Fly": (2.6, {"all": lambda t: _up_and_round(t, .55, .7, 2)})},
    "Butterfly": {"Fly": (2.8, {"all": lambda t: _up_and_round(t, .5, .8, 2)})},
    "Duck": {"Dive": (2.2, {"all": lambda t: ((-95 * there_and_back(t, (.05, .3), (.6, .85)), 0, 14 * sin(16 * pi * t) * (t > .8)), (0, 0, -.06 * sin(pi * t)))})},
    "Crab": {"Scuttle": (2.6, {"all": lambda t: ((0, 8 * sin(40 * pi * t), 25 * sin(2 * pi * t)), (.8 * sin(2 * pi * t) * (1 - .3 * t), 0, .03 * abs(sin(20 * pi * t))))})},
    "Snail": {"Hurry": (3.6, {"all": lambda t: ((0, 0, 18 * sin(6 * pi * t)), (0, -.7 * there_and_back(t, (0, .4), (.6, 1)), .04 * abs(sin(16 * pi * t))))})},
    "Crane": {"Lift": (3.8, {"load": lambda t: (fading(t, 3, (10, 16, 60))[0], (0, 0, .8 * sin(pi * glide(t)) ** 2))})},
    "Lighthouse": {"Shine": (1.8, {"lamp": lambda t: (HERE, (0, 0, .34 * abs(sin(3 * pi * t)) * (1 - t)))})},
    "Lookout": {"Swing": (2.8, {"ring": lambda t: fading(t, 4, (0, 34, 0))})},
    "Laundry": {"Flap": (2, {"wash": lambda t: fading(t, 4, (64, 0, 0)), "more": lambda t: fading(t, 3.5, (-58, 0, 0))})},
    "Washing": {"Flap": (2.4, {"wash": lambda t: fading(t, 3, (50, 0, 0))})},
    **{name: {"Flap": (1.8, {"flags": lambda t: fading(t, 5, (48, 0, 0))})} for name in ("Bunting", "Garland")},
    "Kite": {"Loop": (2.8, {"kite": lambda t: ((14 * sin(2 * pi * t), 24 * sin(4 * pi * t) * (1 - t), 0), HERE)})},
    "Pennant": {"Flap": (1.8, {"flag": lambda t: fading(t, 6, (0, 0, 58))})},
    "Plane": {"Start": (3.4, {"propeller": lambda t: ((0, 3600 * glide(t), 0), HERE)})},
    "Windwheel": {"Spin": (3, {"wheel": lambda t: ((0, 1080 * (1 - (1 - t) ** 2.2), 0), HERE)})},
    "Pinwheel": {"Spin": (2.4, {"wheel": lambda t: ((0, 1440 * (1 - (1 - t) ** 2.2), 0), HERE)})},
    "Windsock": {"Blow": (2.6, {"sock": lambda t: fading(t, 3, (0, 24, 60))})},
    "SkyBalloon": {"Breathe": (3, {"bag": lambda t: fading(t, 2, (3, 4, 5), (0, 0, .4))})},
    "Palm": {"Shake": (2.7, {"crown": lambda t: fading(t, 4, (6, 8, 10))})},
    "Hammock": {"Swing": (3, {"cloth": lambda t: fading(t, 3, (36, 0, 0))})},
    "Campfire": {"Blaze": (2, {"fire": lambda t: fading(t, 5, (12, 16, 90), (0, 0, .3))})},
    "PuppetBooth": {"Play": (5, {
        "sun": lambda t: ((0, 34 * sin(10 * pi * t), 0), (.3 * sin(2 * pi * t), 0, .16 * abs(sin(8 * pi * t)))),
        "moon": lambda t: ((0, -34 * sin(10 * pi * t), 0), (-.3 * sin(2 * pi * t), 0, .16 * abs(cos(8 * pi * t)) * sin(pi * t)))
    })}
}
MOTIONS["Fountain"] = 4, {"fish": (None, (0, 0, 1.5), sway((0, 5, 10), (0, 0, .03)))}
ANSWERS["Fountain"] = {"Leap": (2.2, {"fish": lambda t: ((0, 0, 720 * glide(t)), (0, 0, .9 * sin(pi * t)))})}
MOTIONS["Well"] = 7, {"bucket": (None, (0, 0, 1.5), sway((3, 4, 0)))}
ANSWERS["Well"] = {"Draw": (3.2, {"bucket": lambda t: ((5 * sin(10 * pi * t), 8 * sin(8 * pi * t) * (t > .5), 0), (0, 0, -.75 * sin(pi * glide(t))))})}
