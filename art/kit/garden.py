"""Flowers, plants and small animals of a garden."""
from math import cos, pi, sin

from animals import duck, snail, songbird
from motion import ANSWERS, HERE, MOTIONS, hop, part, sway, whole
from mathutils import Vector
from mathutils.bvhtree import BVHTree

from props import *


def apart(i):
    """The position where a part is modelled that moves freely, so that no other part shades it."""
    return 4 + 2 * i, 0, 6


def free(i, mover):
    """The joint for such a part. Its mover returns positions relative to the middle of the toy."""

    def at(share):
        turn, move = mover(share)
        return turn, tuple(np.subtract(move, apart(i)))

    return None, apart(i), at


def bloom(colour, radius=.2, petals=6, heart="honey", cup=.22):
    """A flat blossom that looks up, from a few triangles, over a green cup."""
    rim = []
    for k in range(petals):
        for off, far in ((-.5, .5), (-.29, .93), (0, 1.04), (.29, .93)):
            a = (k + off) * 2 * pi / petals
            rim.append((radius * far * cos(a), radius * far * sin(a), cup * radius * far))
    count = len(rim)
    face = Shape([(0, 0, 0), *rim], [(0, i + 1, (i + 1) % count + 1) for i in range(count)], colour, FELT)
    face.colours[0] = mix(colour, heart, .45)
    cone = [(x, y, cup * radius * .5) for x, y in around(5, radius * .75)]
    under = Shape([(0, 0, -.45 * radius), *cone], [(0, (i + 1) % 5 + 1, i + 1) for i in range(5)], "moss", FELT)
    middle = lathe([(radius * .31, 0), (radius * .26, radius * .17), (0, radius * .26)], heart, FELT, 6)
    return join(face.vary(.05), under, middle)


def stem(height, lean=(0, 0), thick=.02, colour="moss"):
    x, y = lean
    return tube([(0, 0, 0), (x * .3, y * .3, height * .5), (x, y, height)], thick, colour, FELT, 3)


def leaf(long=.35, wide=.12, colour="leaf"):
    """A single leaf that rises from the ground and bends over; both sides can be seen."""
    rows = [[(long * t, s * wide * sin(pi * min(1, t * 1.05 + .08)) ** .7, long * (1.1 * t - 1.0 * t * t)) for s in (-1, 0, 1)]
            for t in (0, .35, .7, 1)]
    top = sheet(rows, colour, FELT)
    under = top.copy()
    under.faces, under.normals = under.faces[:, ::-1], -under.normals
    return join(top, under)


def clump(heads, spread=.32, height=(.35, .6), leaves=6, green=("moss", "leaf"), seed=1):
    """Stems of different heights from one spot; `heads` are shapes that stand on them."""
    chance, out = random.Random(seed), []
    for i, (x, y) in enumerate(around(len(heads), spread, seed)):
        far, tall = chance.uniform(.35, 1), chance.uniform(*height)
        x, y = x * far, y * far
        out += [
            stem(tall, (x * .5, y * .5), .018, green[0]).move(x * .5, y * .5),
            heads[i].copy().turn(x=24 - 14 * y / spread, y=14 * x / spread).turn(z=chance.uniform(-25, 25)).move(x, y, tall)
        ]
    out += [
        leaf(chance.uniform(.26, .4), .08, green[i % 2]).vary(.08).turn(z=i * 360 / leaves + chance.uniform(-15, 15))
        for i in range(leaves)
    ]
    return join(out)


def daisies(colour="cream", heart="honey"):
    return clump([bloom(colour, .13, 7, heart) for _ in range(7)], .36, (.2, .42), 5, seed=3)


def poppies(colour="coral"):
    return clump([bloom(colour, .17, 4, "plum", .5) for _ in range(5)], .34, (.35, .62), 6, seed=5)


def alliums(colour="lilac"):
    """Woolly balls on high stems."""
    return clump([ball(r, colour, FELT, 9).vary(.06) for r in (.17, .14, .19, .12)], .34, (.75, 1.2), 7, seed=8)


def lupins(colours=("rose", "coral", "lilac")):
    """Spires of small balls."""

    def spire(colour, high):
        return lathe([(.11, 0), (.13, .08), (.10, high * .5), (.05, high * .88), (0, high)],
                     colour, FELT, 7).fade("cream", high * .4, high, .55).move(0, 0, -.1)

    return clump([spire(c, h) for c, h in zip(colours * 2, (.62, .5, .7, .45, .55))], .36, (.3, .5), 8, seed=11)


def tulips(colour="coral", count=7):
    cup = lathe([(.03, 0), (.085, .06), (.08, .14), (.05, .19)], colour, FELT, 6)
    return clump([cup.copy().vary(.07) for _ in range(count)], .34, (.36, .52), 6, ("moss", "7FA36B"), 13)


def lavender():
    ear = lathe([(.03, 0), (.05, .05), (.03, .24), (0, .27)], "lilac", FELT, 5).fade("plum", .2, 0, .35)
    return clump([ear.copy().vary(.08) for _ in range(13)], .42, (.26, .44), 7, ("8FA77B", "A9BB93"), 17)


def hydrangea(colour="sky", size=.55):
    """Round heads on a round bush."""
    green = felt([Lump((0, 0, size * .45), size * .62, colour="moss"), Lump((size * .4, 0, size * .3), size * .42, colour="pine"),
                  Lump((-size * .42, .05, size * .3), size * .44, colour="moss")], size * .2, .03)
    green.verts[:, 2] = np.maximum(green.verts[:, 2], 0)
    spots = drape(green, [(x * size, y * size, z * size) for x, y, z in (
        (0, -.3, 1.5), (.6, -.5, 1.0), (-.6, -.5, 1.0), (0, -1.1, .6), (.95, .1, .7), (-.95, .1, .7), (.2, .5, 1.3))])
    return join(green, [ball(size * .27, mix(colour, ("white", "lilac")[i % 2], .18 * (i % 3)), FELT, 8).move(*p)
                        for i, p in enumerate(spots)])


def hollyhock(colour="rose", height=2.0):
    """Blossoms all the way up."""
    line = curve([(0, 0, 0), (.05, 0, height * .5), (.16, -.06, height)], 4)
    out = [tube(line, np.linspace(.045, .02, len(line)), "moss", FELT, 5)]
    for i, t in enumerate(np.linspace(.3, .97, 9)):
        x, y, z = line[int(t * (len(line) - 1))]
        side = (-1, 1)[i % 2]
        out.append(bloom(mix(colour, "white", .12 * (i % 3)), .19 - .1 * t, 5, "cream", .4).turn(x=62, z=side * 32).move(
            x + side * .09, y - .07, z))
    out += [leaf(.5, .17, ("moss", "leaf")[i % 2]).turn(z=i * 72 + 20) for i in range(5)]
    return join(out)


def sunflower_nodding(colour="honey", height=1.9, heart="walnut", size=1.0):
    """A sunflower that nods its heavy head when a friend comes near."""
    line = curve([(0, 0, 0), (.05, .03, height * .5), (0, -.06, height)], 3)
    petal = Shape([(0, -.07, 0), (.24, -.10, .03), (.40, 0, -.01), (.24, .10, .03), (0, .07, 0)],
                  [(0, 1, 4), (1, 3, 4), (1, 2, 3)], colour, FELT)
    back = petal.copy().paint(mix(colour, "moss", .3)).move(0, 0, -.015)
    back.faces, back.normals = back.faces[:, ::-1], -back.normals
    petal = join(petal, back)
    rings = [petal.copy().vary(.07).turn(y=tilt).move(.2).turn(z=i * 360 / 11 + off) for i in range(11)
             for tilt, off in ((-16, 0), (-34, 16))]
    seeds = [ball(.03, mix(heart, "honey", .45), FELT, 4).move(x, y, .12 - r * .16)
             for count, r in ((5, .09), (9, .17)) for x, y in around(count, r, r * 9)]
    face = lathe([(.27, -.02), (.27, .04), (.17, .10), (0, .12)], heart, FELT, 14)
    cup = lathe([(.06, -.16), (.27, -.04), (0, -.03)], "moss", FELT, 9)
    head = join(rings, face, seeds, cup).scale(size).turn(x=58).move(0, -.1, height)
    leaves = [leaf(.5, .17, "leaf").turn(z=a).move(0, 0, height * t) for t, a in ((.2, 15), (.36, 200), (.52, -50))]
    return join(join(tube(line, .05, "moss", FELT, 6), leaves).bone("stem"), head.bone("head"))


for _tall, _name in ((1.9, "NodHoney"), (2.3, "NodTall"), (1.45, "NodSmall"), (1.7, "NodCoral")):
    MOTIONS[_name] = 6, {
        "stem": (None, HERE, sway((2, 2.5, 0))), "head": ("stem", (0, -.02, _tall), sway((4, 2, 5), lag=.15))
    }
    ANSWERS[_name] = {
        "Nod": (1.8, {
            "stem": lambda share: ((5 * sin(pi * share) ** 2, 0, 0), HERE),
            "head": lambda share: ((24 * sin(pi * share) * abs(sin(3 * pi * share)), 0, 0), HERE)
        })
    }


def speckled(profile, colour, rings, sides=16):
    """A cap with soft dots in rings; each ring is (how far down the cap, count, size)."""
    cap = lathe(profile, colour, FELT, sides)
    radii, heights = np.array(profile[1:][::-1]).T  # from the top to the hem
    shares = np.linspace(0, 1, len(radii))
    dots = []
    for k, (down, count, size) in enumerate(rings):
        r, z = np.interp(down, shares, radii), np.interp(down, shares, heights)
        slope = math.degrees(math.atan2(np.interp(down - .1, shares, heights) - np.interp(down + .1, shares, heights), np.interp(down + .1, shares, radii) - np.interp(down - .1, shares, radii)))
        for i, (x, y) in enumerate(around(count, r, k * 1.1 + .4)):
            dot = ball(size * (1 + .3 * (i % 2)), "FBF4E4", FELT, 7).scale(1, 1, .45).turn(y=slope)
            dots.append(dot.turn(z=math.degrees(math.atan2(y, x))).move(x, y, z))
    return join(cap, dots)


def toadstool(height=.9, colour="coral", wide=1.0):
    """A toadstool that wobbles on its fat foot."""
    foot = lathe([(.17, 0), (.19, .05), (.11, height * .45), (.13, height * .72)], "F7EBD3", FELT, 9)
    skirt = lathe([(.12, height * .52), (.2, height * .46), (.13, height * .56)], "cream", FELT, 9)
    r = .48 * wide
    hem = height * .70
    profile = [(.12, hem), (r * .96, hem - .04 * height), (r * 1.02, hem), (r * .86, hem + r * .34), (r * .48, hem + r * .62), (0, hem + r * .72)]
    cap = speckled(profile, colour, ((.05, 1, r * .17), (.36, 5, r * .13), (.66, 7, r * .14)))
    return join(foot, skirt, cap.fade("cream", hem, hem - .05 * height, .8))


MOTIONS["Toadstool"] = whole(5, sway((1.2, 1.2, 0)))
ANSWERS["Toadstool"] = {
    "Wobble": (1.6, {"all": lambda t: ((15 * sin(5 * pi * t) * (1 - t), 15 * sin(5 * pi * t + 1.2) * (1 - t) * min(1, 9 * t), 0), HERE)})
}


def toadstool_house():
    """A house with a door, a window, a chimney with a hat, and washing on the handle of an umbrella."""
    foot = lathe([(.78, 0), (.82, .12), (.62, .75), (.66, 1.25)], "F7EBD3", FELT, 16).fade("oat", .5, 0, .6)
    cap = speckled([(.6, 1.18), (1.32, 1.10), (1.42, 1.20), (1.22, 1.66), (.75, 2.06), (0, 2.24)], "coral", ((.02, 1, .24), (.34, 6, .17), (.62, 9, .2)), 22)
    cap.fade("cream", 1.18, 1.08, .85)
    entry = join(opening(.46, .86, "birch", "teal"), ball(.035, "honey", ENAMEL, 6).move(.14, -.07, .4)).move(0, -.74, .02)
    pane = window(.26, .3, "birch").scale(.9).turn(z=52).move(.56, -.46, .62)
    chimney_ = join(lathe([(.10, 0), (.09, .5), (.13, .52), (.12, .58)], "stone", WOOD, 8),
                    lathe([(.2, .66), (.05, .78), (0, .8)], "teal", ENAMEL, 8)).move(.55, .2, 1.72)
    step = lathe([(.34, 0), (.36, .04), (.32, .07)], "stone", WOOD, 10).move(0, -.98)
    return join(foot, cap, entry, pane, chimney_, step)


def frog():
    """A felt frog that can hardly sit still."""
    body = felt([
        Lump((0, .02, .15), .15, (0, .10, .10), .13, "7FB069"), Lump((0, -.1, .25), .11, colour="7FB069"),
        Lump((.065, -.10, .35), .05, colour="7FB069"), Lump((-.065, -.10, .35), .05, colour="7FB069"),
        Lump((.17, .1, .07), .075, (.2, -.06, .045), .045, "6A9C5B"), Lump((-.17, .1, .07), .075, (-.2, -.06, .045), .045, "6A9C5B")
    ], .05, .02).paint("F1EFC4", ((0, -.16, .13), (.11, .09, .13)), .05)
    eyes = [ball(.024, "ink", ENAMEL, 5).move(x, -.145, .365) for x in (-.068, .068)]
    smile = tube([(.08 * s, -.19 + .02 * abs(s), .235 + .02 * s * s) for s in (-1, -.5, 0, .5, 1)], .009, "pine", FELT, 4)
    return join(body, eyes, smile).scale(1.5)


def _leap(share):
    """Jumps to the next pad and, after a look around, back."""
    def jump(t):
        return t * t * (3 - 2 * t), 4 * t * (1 - t)

    if share < .2:
        far, high = jump(share / .2)
        return (-18 * sin(2 * pi * share / .2), 0, 0), (0, -1.25 * far, .75 * high)
    if share < .7:
        return (0, 0, 28 * sin((share - .2) * 4 * pi)), (0, -1.25, 0)
    if share < .78:
        return (0, 0, 180 * (share - .7) / .08), (0, -1.25, .06)
    if share < .95:
        far, high = jump((share - .78) / .17)
        return (-18 * sin(2 * pi * (share - .78) / .17), 0, 180), (0, -1.25 * (1 - far), .75 * high)
    return (0, 0, 180 + 180 * (share - .95) / .05), HERE


MOTIONS["Frog"] = whole(7, lambda t: ((0, 0, 22 * max(0, sin(2 * pi * t)) ** 3), (0, 0, .02 * sin(14 * pi * t))))
ANSWERS["Frog"] = {"Hop": (4.5, {"all": _leap})}


def lily_pads(big=True):
    """Two pads a frog's leap apart, and a lily."""
    def pad(r, a):
        cut = cutout(disc(r, sides=14)[1:] + [(0, 0)], .04, "6F9B57", FELT, .012).turn(x=-90, z=a)
        return cut.fade("leaf", 0, .03, .4)

    petals = [ball(.11, ("rose", "F9E3E0")[i % 2], FELT, 6).scale(1.3, .6, .5).turn(y=-34 + 16 * (i % 2)).move(.12).turn(z=i * 40)
              for i in range(9)]
    lily = join(petals, ball(.07, "honey", FELT, 6).move(0, 0, .05)).move(0, 0, .06)
    pads = [pad(.46, 40), pad(.42, 200).move(0, -1.25)] if big else [pad(.3, 100), pad(.24, -30).move(.5, .2)]
    return join(pads, pad(.26, 80).move(.75, -.55), lily.copy().move(.75, -.55) if big else lily.scale(.8).move(-.05, -.05))


MOTIONS["LilyPads"] = whole(6, sway((.6, .8, 0), (.02, .02, .008)))


def duck_family():
    """A mother and her three, once around the pond."""
    ducks = [duck("cream").scale(1.25), *[duck("honey").scale(.66) for _ in range(3)]]
    return join([one.move(*apart(i)).bone(f"duck{i}") for i, one in enumerate(ducks)])


POND_ROUND = 1.5, .85  # the half axes of the path on which the ducks swim, in metres


def _swim(delay):
    def at(t):
        a = 2 * pi * (t - delay)
        (x, y), direction = (POND_ROUND[0] * cos(a), POND_ROUND[1] * sin(a)), (-POND_ROUND[0] * sin(a), POND_ROUND[1] * cos(a))
        heading = math.degrees(math.atan2(direction[0], -direction[1]))
        return (0, 3 * sin(16 * pi * t + delay * 9), heading), (x, y, .015 * sin(20 * pi * t + delay * 30))

    return at


MOTIONS["DuckFamily"] = 26, {f"duck{i}": free(i, _swim(delay)) for i, delay in enumerate((0, .085, .135, .19))}


def bee(colour="honey"):
    body = ball(.1, colour, FELT, 9).scale(1, 1.35, 1)
    for i, (_, y, _) in enumerate(body.verts):
        if -.015 < y < .05 or y > .1:
            body.colours[i] = rgb("walnut")
    wing = ball(.085, "EAF4F4", PAPER, 6).scale(1, .62, .16)
    return join(body, ball(.06, "walnut", FELT, 7).move(0, -.14, .01), [ball(.015, "white", ENAMEL, 4).move(x, -.19, .03) for x in (-.03, .03)],
                [wing.copy().turn(y=-28 * s, z=-20 * s).move(.085 * s, .01, .1) for s in (1, -1)])


def bees(count=3):
    return join([bee().scale(1.15).move(*apart(i)).bone(f"bee{i}") for i in range(count)])


def _buzz(phase, far=.75, high=1.15):
    def at(t):
        a = 2 * pi * t + phase
        x, y = far * cos(a) + .28 * sin(3 * a + phase), .55 * far * sin(2 * a + phase) - .5
        dx, dy = -far * sin(a) + .84 * cos(3 * a + phase), 1.1 * far * cos(2 * a + phase)
        return (8 * sin(18 * a), 0, math.degrees(math.atan2(dx, -dy))), (x, y, high + .22 * sin(3 * a + phase * 2))

    return at


MOTIONS["Bees"] = 9, {f"bee{i}": free(i, _buzz(i * 2.1)) for i in range(3)}


def dragonfly(colour="teal"):
    wing = ball(.19, "DDEFF2", PAPER, 6).scale(1.2, .28, .08)
    return join(tube([(0, .42, 0), (0, -.05, 0)], [.02, .035], colour, ENAMEL, 5), ball(.055, colour, ENAMEL, 6).move(0, -.1),
                [wing.copy().turn(z=s * a).move(.2 * s, y, .03) for s in (1, -1) for a, y in ((16, 0), (-14, .09))]).scale(.75).move(0, 0, .7)


MOTIONS["Dragonfly"] = whole(8, lambda t: ((0, 0, 70 * sin(2 * pi * t)), (1.1 * sin(2 * pi * t), .6 * sin(4 * pi * t), .14 * sin(10 * pi * t))))


def reeds():
    """Cat's tails that rustle."""
    chance, out = random.Random(4), []
    for i in range(6):
        x, y, tall = chance.uniform(-.35, .35), chance.uniform(-.2, .2), chance.uniform(.9, 1.45)
        out += [tube([(x, y, 0), (x * 1.25, y, tall)], .018, "moss", FELT, 4),
                lathe([(.03, 0), (.055, .04), (.055, .24), (.02, .28)], "walnut", FELT, 7).move(x * 1.25, y, tall - .05)]
    blades = [leaf(chance.uniform(.7, 1.1), .05, ("moss", "leaf", "7FA36B")[i % 3]).scale(.5, 1, 2.4).turn(z=i * 40) for i in range(9)]
    return join(out, blades)


MOTIONS["Reeds"] = whole(5, sway((2.5, 3.5, 0)))


def fern(colours=("7DA05A", "leaf")):
    """A crown of long leaves."""
    return join([leaf(.62 - .05 * (i % 3), .09, colours[i % 2]).scale(1, 1, 1.25).vary(.06).turn(z=i * 40 + 9 * (i % 2)) for i in range(9)],
                [leaf(.36, .07, "C2D27C").scale(.8, 1, 2).turn(z=i * 90 + 20) for i in range(4)])


def flower_bed(colours=("coral", "cream", "honey", "cream", "lilac"), wide=1.5, deep=.5):
    """A green cushion full of blossoms, colour by colour from one end to the other, within a hem of wooden pegs."""
    cushion = lathe([(1, 0), (.98, .1), (.8, .2), (.45, .27), (0, .3)], "moss", FELT, 18).scale(wide, deep, 1)
    pegs = [lathe([(.075, -.02), (.075, .13), (.04, .17), (0, .18)], ("birch", "E9D6C2")[i % 2], WOOD, 6).vary(.05).move(x * wide * 1.03, y * deep * 1.08) for i, (x, y) in enumerate(around(26))]
    blooms = []
    for i in range(27):
        x, y = -.84 + 1.68 * (i // 3 + .5 * (i % 3 == 1)) / 8.5, (-.62, .02, .6)[i % 3]
        far = math.hypot(x, y)
        if far < .95:
            tone = colours[min(len(colours) - 1, int((x + .9) / 1.8 * len(colours)))]
            blooms.append(bloom(tone, .14, 5, "honey" if tone != "honey" else "apricot").turn(x=22 - 20 * y, y=16 * x).move(x * wide, y * deep, .36 - .17 * far * far))
    return join(cushion, pegs, blooms)


def tiny_toadstools(colour="coral"):
    """A family of six."""
    one = join(lathe([(.045, 0), (.03, .12)], "cream", FELT, 5), lathe([(.11, .11), (.09, .18), (0, .22)], colour, FELT, 8).fade("cream", .125, .105, .7), [ball(.018, "FBF4E4", FELT, 4).move(x, y, .19) for x, y in around(3, .05)])
    return join([one.copy().scale(size).turn(x=8 * sin(i), y=8 * cos(i)).move(x, y) for i, (size, x, y) in enumerate(((1.7, 0, 0), (1.1, .26, -.1), (.8, -.2, -.18), (1.3, -.3, .12), (.7, .1, -.3), (.9, .38, .16)))])


def rhubarb():
    """Leaves as large as umbrellas on red stalks."""
    out = []
    for i, (x, y) in enumerate(around(6, .42, .3)):
        far, high = (1, .62, .85)[i % 3], .42 + .16 * (i % 3)
        plate = lathe([(.04, -.07), (.30, -.02), (.33, .01), (.2, 0), (0, -.05)], ("moss", "7FA35A", "8FAE62")[i % 3], FELT, 8)
        out += [tube([(0, 0, 0), (x * far * .5, y * far * .5, high * .7), (x * far, y * far, high)], .035, "D0686A", FELT, 4),
                plate.scale(1, .85, 1).turn(x=-y * 45, y=x * 45).vary(.05).move(x * far, y * far, high + .03)]
    return join(out)


def stump():
    """What is left of a tree: a table for small guests."""
    rings = [lathe([(r, .40 + .004 * i), (r - .02, .41 + .004 * i), (0, .41 + .004 * i)], t, WOOD, 14) for i, (r, t) in enumerate(((.40, "birch"), (.3, "D2A368"), (.2, "birch"), (.09, "D2A368")))]
    roots = [tube([(x * .3, y * .3, .16), (x * .55, y * .55, .05), (x * .8, y * .8, -.03)], [.13, .10, .05], "8A6350", WOOD, 6) for x, y in around(5, 1, .5)]
    caps = [join(lathe([(.03, 0), (.025, .12)], "cream", FELT, 5), lathe([(.09, .10), (.07, .16), (0, .19)], "honey", FELT, 8)).move(x, y, z) for x, y, z in ((.5, -.25, 0), (.62, -.08, 0), (.43, -.42, .0))]
    return join(lathe([(.5, -.02), (.44, .12), (.41, .38), (.40, .41)], "8A6350", WOOD, 14), rings, roots, caps, [ball(.12, "leaf", FELT, 6).scale(1.5, 1, .5).move(x, y, z) for x, y, z in ((-.3, -.3, .2), (.1, .42, .1))], snail("sea").turn(z=60).move(-.08, -.05, .42))


def hedgehog():
    """A hedgehog that has found the cake."""
    spikes = felt([Lump((0, .05, .14), .17, (0, .16, .12), .14, "walnut")], .05, .02)
    quills = [lathe([(.03, 0), (0, .08)], mix("walnut", "oat", .5), FELT, 4).turn(x=-50 + 30 * (i % 3), y=(x * 260)).move(x, y, z)
              for i, (x, y, z) in enumerate(drape(spikes, [(a * .2, .05 + b * .2, .5) for a, b in around(7, 1) + around(5, .5)], -.01))]
    face = felt([Lump((0, -.1, .11), .095, (0, -.22, .09), .035, "oat")], .04, .015)
    return join(spikes, quills, face, ball(.022, "ink", ENAMEL, 5).move(0, -.265, .1),
                [ball(.014, "ink", ENAMEL, 4).move(x, -.175, .155) for x in (-.05, .05)],
                [ball(.035, "oat", FELT, 5).move(x, y, .03) for x in (-.08, .08) for y in (-.08, .14)]).scale(1.35)


MOTIONS["Hedgehog"] = whole(4, lambda t: ((9 * max(0, sin(6 * pi * t)) * (t < .7), 0, 14 * sin(2 * pi * t)), (0, -.03 * sin(2 * pi * t), 0)))


def willow():
    """A willow whose long hair hangs over the water and sways."""
    trunk = tube(curve([(0, 0, 0), (.12, 0, .9), (-.02, 0, 1.9), (.1, 0, 2.7)], 4), np.linspace(.26, .14, 13), "8A6350", WOOD, 9)
    crown = felt([Lump((0, 0, 3.0), .85, colour="A9BE6E"), Lump((.5, .1, 2.8), .6, colour="leaf"), Lump((-.55, .1, 2.8), .62, colour="8FAE62")], .26, .06)
    locks = []
    for i, (x, y) in enumerate(around(17, 1)):
        long, far = 1.35 + .35 * sin(i * 2.3), 1.0 + .18 * sin(i * 1.7)
        path = curve([(x * .65, y * .6, 3.15), (x * far, y * far * .9, 2.85), (x * far * 1.18, y * far, 2.85 - long * .55), (x * far * 1.14, y * far, 2.85 - long)], 2)
        locks.append(tube(path, np.interp(np.linspace(0, 1, len(path)), (0, .4, 1), (.15, .17, .05)), ("A9BE6E", "leaf", "8FAE62")[i % 3], FELT, 5).vary(.05))
    return join(trunk, join(crown, locks).fade("DDE0A0", 2.6, 3.9, .4).bone("crown"))


MOTIONS["Willow"] = part(8, "crown", (0, 0, 2.6), sway((1.6, 1.6, 2)))


def apple_tree(height=3.0, fruit="coral", blossom=False):
    """A low wide crown on a crooked trunk."""
    trunk = [tube(curve([(0, 0, 0), (.08, 0, .5), (-.05, 0, 1.1), (.04, 0, height * .55)], 3), np.linspace(.2, .1, 10), "8A6350", WOOD, 8),
             tube([(0, 0, .95), (.5, -.1, 1.5)], [.08, .05], "8A6350", WOOD, 6), tube([(-.02, 0, 1.1), (-.5, .1, 1.55)], [.08, .05], "8A6350", WOOD, 6)]
    green = ("rose", "F4CDC4") if blossom else ("moss", "leaf")
    z = height * .62
    lumps = [Lump((0, 0, z + .25), .72, colour=mix(*green, .5)), Lump((.72, -.1, z), .5, colour=green[0]), Lump((-.74, 0, z - .05), .52, colour=green[1]),
             Lump((.1, .6, z), .5, colour=green[0]), Lump((-.1, -.55, z - .08), .46, colour=mix(*green, .7)), Lump((.2, .05, z + .75), .42, colour=green[1])]
    crown = felt(lumps, .24, .05).fade("F2E3A8", z, z + 1.2, .35)
    count = 44 if blossom else 26
    tilt = [1 - 1.5 * (i + .5) / count for i in range(count)]
    directions = [(sin(i * 2.4) * math.sqrt(1 - h * h), cos(i * 2.4) * math.sqrt(1 - h * h), h) for i, h in enumerate(tilt)]
    tree_ = BVHTree.FromPolygons(crown.verts.tolist(), crown.faces.tolist(), all_triangles=True)
    hits = [tree_.ray_cast(Vector((4 * x, 4 * y, z + .2 + 4 * h)), Vector((-x, -y, -h)))[:2] for x, y, h in directions if y < .5]
    if blossom:
        return join(trunk, crown, [bloom("FFF6F2", .12, 5, "rose").turn(x=40).move(*(p + n * .03)) for p, n in hits if p])
    return join(trunk, crown, [ball(.09, fruit, ENAMEL, 6).vary(.1).move(*p) for p, _ in hits[2:] if p])


def topiary_snail():
    """A clipped hedge that looks like a snail."""
    coil = [Lump((0, .32 * cos(a) * r, .62 + .32 * sin(a) * r), .17, colour=("moss", "pine")[i % 2])
            for i, (a, r) in enumerate(zip(np.linspace(0, 4 * pi, 15), np.linspace(.15, 1.35, 15)))]
    body = [Lump((0, .7, .16), .15, (0, -.65, .2), .2, "leaf"), Lump((0, -.65, .25), .19, (0, -.82, .68), .16, "leaf")]
    shape = felt(coil + body, .11, .03)
    shape.verts[:, 2] = np.maximum(shape.verts[:, 2], 0)
    return join(shape, [join(tube([(x, -.84, .78), (2.4 * x, -.92, 1.05)], .025, "moss", FELT, 4), ball(.06, "coral", FELT, 6).move(2.4 * x, -.92, 1.07))
                        for x in (-.07, .07)])


def topiary_duck():
    shape = felt([Lump((0, .1, .62), .42, (0, .45, .66), .22, "moss"), Lump((0, -.24, 1.1), .25, colour="leaf"), Lump((0, .5, .72), .14, (0, .78, .95), .08, "leaf"),
                  Lump((0, .1, .2), .3, colour="pine")], .13, .04)
    shape.verts[:, 2] = np.maximum(shape.verts[:, 2], 0)
    return join(shape, ball(.11, "honey", FELT, 7).scale(1, 1.5, .5).move(0, -.52, 1.06), [ball(.035, "ink", ENAMEL, 5).move(x, -.42, 1.2) for x in (-.12, .12)])


def pumpkin(size=.32, colour="apricot"):
    ribs = [Lump((x * size * .52, y * size * .52, size * .72), size * .56, colour=mix(colour, "coral", .25 * (i % 2)), squash=(1, 1, 1.25))
            for i, (x, y) in enumerate(around(7))]
    body = felt(ribs, size * .27, size * .05)
    return join(body, tube([(0, 0, size * 1.2), (.02, 0, size * 1.5), (size * .22, 0, size * 1.66)], [size * .13, size * .09, size * .07], "moss", WOOD, 6))


def carrot():
    """A carrot that can be pulled along by its green."""
    root = lathe([(0, -.36), (.05, -.3), (.12, 0), (.13, .1), (.08, .15)], "apricot", FELT, 9).fade("coral", .1, -.3, .35)
    rings = [tube([(x * r, y * r, z) for x, y in around(9)[2:7]], .008, "coral", FELT, 3) for r, z in ((.125, .03), (.09, -.12))]
    green = [leaf(.3, .07, ("leaf", "moss")[i % 2]).turn(y=-38).turn(z=i * 72).move(0, 0, .13) for i in range(5)]
    return join(root, rings, green).turn(x=78).move(0, 0, .12)


def robin():
    """A songbird on the handle of a spade."""
    spade = join(tube([(0, 0, .25), (0, 0, 1.05)], .03, "birch"), box(.24, .05, .34, "slate", ENAMEL, .02).move(0, 0, -.05), box(.2, .05, .05, "birch").move(0, 0, 1.03)).turn(x=9, y=-7)
    return join(spade, songbird("coral").scale(1.05).turn(z=-25).move(-.13, -.16, 1.05).bone("bird"))


MOTIONS["SpadeRobin"] = part(7, "bird", (-.13, -.16, 1.05), hop(.07, 50))
ANSWERS["SpadeRobin"] = {"Fly": (3, {"bird": lambda t: ((18 * sin(20 * pi * t) * sin(pi * t), 0, 360 * t), (.9 * sin(2 * pi * t), .9 * (cos(2 * pi * t) - 1) * .6, .8 * sin(pi * t)))})}
