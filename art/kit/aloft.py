"""What stands and flies in Nimbrel Heights, and the island far below."""
from math import cos, pi, radians, sin

from clouds import TINTS
from garden import apart, free
from glb import trim
from motion import ANSWERS, HERE, MOTIONS, part, spin, sway, whole
from places import SAILS, tower
from props import *

# ---- far below ----------------------------------------------------------------------------------------------------


def shore_line(wide, deep, seed=0):
    """The outline of an island, with a bay in the south and a cape in the east."""
    out = []
    for a in np.linspace(0, 2 * pi, 49)[:-1]:
        r = 1 + .07 * sin(3 * a + seed * .2) + .05 * sin(5 * a + 1) + .12 * cos(a - .3) - .22 * max(0, cos(a + pi / 2 + .15)) ** 6
        out.append((r * wide * cos(a), r * deep * sin(a)))
    return out


def layer(outline, high, colour, thick=.5, surface=PAPER):
    """A flat sheet of cut paper with edges, but without an underside."""
    ring, middle = [(x, y, high) for x, y in outline], np.mean(outline, axis=0)
    top = Shape([*ring, (*middle, high)], [(i, (i + 1) % len(ring), len(ring)) for i in range(len(ring))], colour, surface)
    low = [(x, y, high - thick) for x, y in outline]
    return join(top, sheet([low + low[:1], ring + ring[:1]], mix(colour, "white", .3), surface))


def tiny_house(x, y, colour, tiles, size=1.0, turn=0):
    wall = lathe([(1.35, 0), (1.35, 1.7)], colour, PAPER, 4)
    roof = lathe([(1.75, 1.6), (0, 3.3)], tiles, PAPER, 4)
    return join(wall, roof).turn(z=45 + turn).scale(size).move(x, y)


def island_far():
    """The town as small as a toy, in layers of cut paper. It is only seen from the clouds."""
    chance, out = random.Random(8), []
    for scale_, high, colour in ((1.42, -1.1, "A5D6DE"), (1.2, -.7, "BFE6E0"), (1.07, -.35, "F4FAF6"), (1.0, 0, "F3DDB0"), (.86, .45, "BFD68E"), (.80, .8, "AFCB7E")):
        out.append(layer(shore_line(31 * scale_, 24 * scale_), high, colour))
    hills = ((-13, 10, 8, "98BE74"), (-6, 14, 6, "A9CB84"), (13, 11, 7, "8FB56E"))
    for x, y, r, colour in hills:
        for i in range(3):
            out.append(layer([(x + a, y + b * .75) for a, b in around(14, r * (1 - i * .27), i)], 1.3 + i * .9, mix(colour, "white", i * .12), .9))
    square = (0, -3)
    out.append(layer([(square[0] + a, square[1] + b * .9) for a, b in around(18, 5.2)], 1.15, "F6E6CC"))
    roads = ((0, -20), (0, -3)), ((0, -3), (-20, -2)), ((0, -3), (22, 1)), ((0, -3), (3, 15))
    for (x0, y0), (x1, y1) in roads:
        a = np.array([y0 - y1, x1 - x0]) / math.dist((x0, y0), (x1, y1)) * .75
        out.append(layer([(x0 - a[0], y0 - a[1]), (x1 - a[0], y1 - a[1]), (x1 + a[0], y1 + a[1]), (x0 + a[0], y0 + a[1])], 1.1, "F3E0BE", .3))
    walls, tiles = ("FBF1E0", "F6D9C9", "D9E8EE", "F9E7B8", "E6DAF0"), ("coral", "E98F62", "teal", "coral", "plum", "honey")
    taken = []
    for _ in range(900):
        x, y = chance.uniform(-21, 23), chance.uniform(-14, 9)
        on_road = min(abs(x) if y < 0 else 9, abs(y + 2.4 - x * .06))
        if len(taken) < 46 and (x / 24) ** 2 + ((y + 2) / 13) ** 2 < 1 and math.dist((x, y), square) > 6.6 and on_road > 2 and all(math.dist((x, y), p) > 3.3 for p in taken):
            taken.append((x, y))
            out.append(tiny_house(x, y, chance.choice(walls), chance.choice(tiles), chance.uniform(.8, 1.15), chance.uniform(-14, 14)).move(0, 0, 1))
    out.append(join(lathe([(1.5, 0), (1.3, 4.6)], "E4D8EE", PAPER, 8), lathe([(2, 4.4), (0, 8.6)], "plum", PAPER, 8)).move(0, 1.2, 1.1))  # the palace, from above
    out += [join(lathe([(.8, 0), (.7, 3)], "E4D8EE", PAPER, 6), lathe([(1.1, 2.9), (0, 5.4)], "lilac", PAPER, 6)).move(x, 1.6, 1.1) for x in (-2.7, 2.7)]
    light = join([lathe([(1.3 - i * .16, i * 1.5), (1.16 - i * .16, i * 1.5 + 1.5)], ("white", "coral")[i % 2], PAPER, 8) for i in range(5)], lathe([(.9, 7.4), (0, 9)], "coral", PAPER, 8))
    out.append(light.move(31, 5, .2))
    for i in range(40):
        x, y = chance.uniform(-24, 24), chance.uniform(3, 19)
        if (x / 26) ** 2 + (y / 19) ** 2 < 1 and all(math.dist((x, y), p) > 2.4 for p in taken) and math.dist((x, y), (0, 2)) > 6:
            high = 1 + max([0] + [2.4 * (1 - math.dist((x, y), hill[:2]) / hill[2]) for hill in hills])
            out.append(lathe([(.9, .3), (1.25, 1.1), (0, 3)], ("6E9F62", "86B06A", "5C8F6C", "E7A3A6")[i % 4], FELT, 5).scale(chance.uniform(.8, 1.3)).move(x, y, high))
    out.append(layer([(-1.1, -33), (1.1, -33), (1.1, -17), (-1.1, -17)], .7, "C99A6B"))  # the pier
    for x, y, tone in ((-12, -29, "coral"), (9, -32, "honey"), (-35, -12, "white"), (42, -10, "coral"), (24, -26, "teal"), (-2, -38, "coral"), (5, -42, "honey"), (12, -37, "teal"), (-8, -44, "white"), (-30, 24, "honey"), (-46, 6, "coral")):
        sail = join(lathe([(.4, 0), (1.1, .5), (.9, .6)], "F6EAD8", PAPER, 6).scale(1.6, .7, 1), cutout([(0, .6), (1.7, .9), (0, 4.2)], .1, tone, PAPER, 0), cutout([(-.2, .6), (-1.2, .9), (-.2, 3.4)], .1, "white", PAPER, 0))
        out.append(join(sail, layer([(2.0, -.3), (5.5, -.9), (5.5, .9), (2.0, .3)], -.1, "E4F3F4", .1)).scale(1.15).turn(z=x * 3).move(x, y, -.8))
    for scale_, high, colour in ((1.5, -1.0, "BFE6E0"), (1.2, -.6, "F4FAF6"), (1.0, -.2, "F3DDB0"), (.6, .2, "AFCB7E")):  # an islet below the square's window
        out.append(layer([(4 + x, -50 + y * .7) for x, y in around(16, 4.4 * scale_)], high, colour))
    out += [lathe([(.9, .3), (1.25, 1.1), (0, 3)], ("6E9F62", "E7A3A6", "86B06A")[i], FELT, 5).move(3 + 1.6 * i, -50 + i % 2, .2) for i in range(3)]
    return join(out)


def sea_far(radius=250):
    """Rings of blue paper, which reach as far as the haze."""
    tones = "8CC7D6", "7DBCD2", "86C2D6", "79B7D0", "82BDD5", "7AB5D0"
    rings = []
    for i, (a, b) in enumerate(zip((0, 52, 72, 98, 134, 180), (52, 72, 98, 134, 180, radius))):
        angles = np.linspace(0, 2 * pi, 49)
        wave = [1 + .035 * sin(7 * t + i) * (i < 5) for t in angles], [1 + .035 * sin(7 * t + i - 1) * (i > 0) for t in angles]
        rings.append(sheet([[(b * w * cos(t), b * w * sin(t), -i * .12) for t, w in zip(angles, wave[0])], [(a * .97 * w * cos(t), a * .97 * w * sin(t), -i * .12) for t, w in zip(angles, wave[1])]], tones[i], PAPER))
    return join(rings)


def clouds_below(apart=23):
    """A sea of clouds below the ones that can be walked on, and bluer, so that they don't look like ground. A gap in the middle shows the town."""
    chance, kinds, out = random.Random(5), [], []
    for kind in range(4):
        puffs = [Lump((0, 0, 0), 1, squash=(1.5, 1.05, .5))]
        for i in range(8):
            a = i * pi / 4 + chance.uniform(-.2, .2)
            puffs.append(Lump((1.55 * cos(a), .95 * sin(a), chance.uniform(-.12, .12)), chance.uniform(.45, .78)))
        puffs += [Lump((chance.uniform(-.8, .8), chance.uniform(-.4, .4), .32), chance.uniform(.45, .65)) for _ in range(3)]
        kinds.append(trim(felt(puffs, .5, .08, PAPER)))
    for row, y in enumerate(np.arange(-70, 71, apart * .72)):
        for x in np.arange(-100, 101, apart):
            x, z = x + row % 2 * apart / 2 + chance.uniform(-3, 3), y + chance.uniform(-2, 2)
            size, turn, tint = chance.uniform(5, 7.4), chance.uniform(0, 360), chance.choice(("CFDFF8", "C6D8F6", "D3D9F6", "D9D6F3"))
            if math.hypot(x / 27, z / 33) > 1 and abs(x) < 78 + z / 2:  # the camera never sees further to the sides
                cloud = kinds[chance.randrange(4)].copy().paint(tint).scale(size, size * .8, size * .75).turn(z=turn)
                cloud.grain = cloud.verts[:, :2] / 5
                out.append(cloud.fade("8FA6DE", 2.2, -2.6, .8).move(x, z, chance.uniform(-2, 2)))
    return join(out)


# ---- what flies -------------------------------------------------------------------------------------------------


def free_balloon(tones=("coral", "cream", "honey", "cream"), tall=1.0):
    """A balloon on its way: a basket with sacks, a scarf that hangs out, and flags along the hem."""
    bag = lathe([(.34, 0), (.52, .2), (1.05, .85), (1.34, 1.6), (1.3, 2.25), (.96, 2.8), (.4, 3.1), (0, 3.16)], "cream", FELT, 24).stripes(tones, 24, 2).scale(1, 1, tall)
    basket = join(lathe([(.42, 0), (.5, .05), (.58, .6), (.63, .64), (.6, .72), (.5, .7), (.46, .1)], "birch", WOOD, 12), lathe([(.57, .36), (.61, .41), (.58, .46)], tones[0], FELT, 12))
    ropes = [tube([(x * .56, y * .56, .68), (x * .5, y * .5, 1.75)], .025, "walnut", WOOD, 4) for x, y in around(4, 1, pi / 4)]
    sacks = [ball(.15, ("oat", tones[0])[i % 2], FELT, 7).scale(1, 1, 1.25).move(x, y, .4) for i, (x, y) in enumerate(around(5, .68, .3))]
    flags = [cutout([(-.13, 0), (.13, 0), (0, -.27)], .02, ("white", tones[0], tones[2])[i % 3], PAPER, 0).turn(z=math.degrees(i * 2 * pi / 14) + 90).move(1.2 * cos(i * 2 * pi / 14), 1.2 * sin(i * 2 * pi / 14), 1.6 + 1.05 * tall) for i in range(14)]
    return join(basket, ropes, sacks, flags, bag.move(0, 0, 1.6))


MOTIONS["FreeBalloon"] = whole(26, sway((1.5, 2, 22), (.9, .5, 3.2)))



def paper_flock(count=7):
    """The post: letters folded into birds, on their round over the roofs."""
    def bird(tone):
        wing = cutout([(0, -.10), (.42, .02), (.10, .16)], .018, mix(tone, "white", .45), PAPER, 0).turn(x=-90)
        return join(cutout([(-.12, 0), (.06, -.05), (.36, .03), (.05, .09), (-.2, .16)], .03, tone, PAPER, 0).turn(z=90), [wing.copy().scale(s, 1, 1).turn(y=-24 * s) for s in (-1, 1)])

    return join([bird(("coral", "white", "honey", "white", "sky", "rose", "white")[i % 7]).scale(1.25).move(*apart(i)).bone(f"bird{i}") for i in range(count)])


def _round(delay, wide=6.4, deep=3.6):
    def at(t):
        a = 2 * pi * (t - delay)
        x, y = wide * sin(a), deep * sin(2 * a) - 1
        dx, dy = wide * cos(a), 2 * deep * cos(2 * a)
        return (10 * sin(2 * a), 14 * sin(14 * pi * t + delay * 40), math.degrees(math.atan2(dx, -dy))), (x, y, 2.9 + .7 * sin(3 * a) + .12 * sin(30 * a))

    return at


MOTIONS["PaperFlock"] = 20, {f"bird{i}": free(i, _round(i * .028 + .006 * (i % 2))) for i in range(7)}


def garland(length=7.2):
    """Pennants between two towers; the wind is always in them."""
    def at(t):
        return length * (t - .5), 0, 2.38 - .62 * 4 * t * (1 - t)

    flags = [cutout([(-.17, 0), (.17, 0), (0, -.38)], .02, ("coral", "white", "honey", "sky", "white", "lilac")[i % 6], PAPER, 0).move(*at((i + .5) / 17)) for i in range(17)]
    return join(tube([at(t) for t in np.linspace(0, 1, 19)], .02, "cream", FELT, 4), flags).bone("flags")


MOTIONS["Garland"] = part(4, "flags", (0, 0, 2.38), sway((8, 0, 0)))


def wool_bush(seed=0):
    """A bush from a seed that flew up here: soft, pale, and always in blossom."""
    chance = random.Random(seed)
    shape = felt([Lump((x * .34, y * .26, .26 + .1 * (i % 2)), chance.uniform(.25, .36), colour=("8FC0A8", "A9D0B8", "B9D8BE")[i % 3]) for i, (x, y) in enumerate([(0, 0)] + around(5, 1, seed))], .27, .05).fade("D9EBD6", .35, .7, .5)
    shape.verts[:, 2] = np.maximum(shape.verts[:, 2], 0)
    spots = drape(shape, [(.6 * cos(a), .5 * sin(a) - .1, chance.uniform(.35, .9)) for a in np.linspace(pi * .9, pi * 2.1, 9)], .03)
    return join(shape, [star(chance.uniform(.09, .13), .04, ("white", "F6D98A", "rose")[(i + seed) % 3], round=0).turn(x=-55, z=30 * p[0]).move(*p) for i, p in enumerate(spots)])


# ---- what stands on the clouds ------------------------------------------------------------------------------------


def star(radius=.3, thick=.05, colour="honey", surface=FELT, round=.012):
    return cutout([(x * k, z * k) for (x, z), k in zip(around(10, radius, pi / 2), (1, .5) * 5)], thick, colour, surface, round)


def felt_sun():
    """A sun on a stand, with a crank: it is wound up each morning."""
    face = join(ball(.82, "F6C55A", FELT, 18).scale(1, .42, 1), [ball(.07, "3A3550", ENAMEL, 7).move(x, -.33, .12) for x in (-.24, .24)], [ball(.11, "F09A7A", FELT, 7).scale(1, .4, 1).move(x, -.31, -.1) for x in (-.44, .44)],
                tube([(x, -.36 + .12 * x * x, -.16 + .5 * x * x) for x in np.linspace(-.26, .26, 7)], .03, "A8573C", FELT, 5))
    rays = [lathe([(.19, 0), (.15, .2), (0, .52)], ("coral", "honey", "F6D98A")[i % 3], FELT, 7).move(0, 0, .8).turn(y=i * 30) for i in range(12)]
    stand = join([tube([(x * 1.35, .25, 0), (x * .9, .25, 1.9)], .08, "birch", WOOD, 7) for x in (-1, 1)], tube([(-1.3, .25, 1.85), (1.3, .25, 1.85)], .07, "birch", WOOD, 7), box(2.9, .6, .14, "lilac"))
    crank = join(lathe([(.3, 0), (.32, .04), (.3, .08)], "coral", WOOD, 12).turn(x=90).move(1.35, .1, 1.85), tube([(1.35, .05, 1.85), (1.35, .05, 1.5), (1.35, -.2, 1.5)], .035, "walnut", WOOD, 5))
    return join(stand, crank, join(face, rays).bone("sun").move(0, .02, 1.85))


MOTIONS["FeltSun"] = part(9, "sun", (0, .02, 1.85), sway((0, 16, 0)))
ANSWERS["FeltSun"] = {"Rise": (2.6, {"sun": lambda t: ((0, 32 * sin(2 * pi * t), 0), (0, 0, .3 * sin(pi * t)))})}  # if it turned all the way round, its rays would flash


def rain_jars():
    """Drizzle, shower and a very small storm."""
    out = [box(1.9, .62, .62, "D9CCEA"), box(2.05, .74, .07, "cream").move(0, 0, .62)]
    for x, tone, size in ((-.62, "A9D6EA", 1), (0, "86B9DE", 1.25), (.62, "9A93C9", .85)):
        drops = [ball(.035, "white", ENAMEL, 5).scale(1, 1, 1.6).move(a, -.19, .12 + .09 * i) for i, a in enumerate((-.07, .06, -.03))]
        jar = join(lathe([(.16, 0), (.2, .04), (.2, .4), (.15, .48)], tone, ENAMEL, 12), drops, felt([Lump((0, 0, .56), .13), Lump((.13, 0, .53), .1), Lump((-.13, .02, .53), .1)], .07, .03).paint("F6F1F8"))
        out.append(jar.scale(size).move(x, 0, .69))
    return join(out, ball(.2, "86B9DE", ENAMEL, 10).scale(1.6, 1, .1).move(.9, -.62, .01))


def spindles():
    """Spindles for clouds, which are spun here before they are knitted."""
    out = [box(1.7, .5, .12, "birch")]
    for i, (x, tone) in enumerate(((-.55, "rose"), (0, "F6F1F8"), (.55, "sky"))):
        out += [lathe([(.035, 0), (.035, 1.25), (.06, 1.3)], "walnut", WOOD, 6).move(x, 0, .1)] + [lathe([(r, z), (r + .04, z + .07), (r, z + .14)], mix(tone, "white", .2 * (k % 2)), FELT, 10).move(x, 0, .16) for k, (r, z) in enumerate(((.2, .02), (.23, .15), (.21, .28), (.17, .41), (.11, .54)))]
    return join(out, tube([(.55, -.1, .4), (.7, -.5, .06), (.3, -.8, .04), (-.1, -.62, .04), (.1, -.95, .04)], .025, "sky", FELT, 5), ball(.17, "sky", FELT, 9).move(.1, -1.05, .15))


def wind_organ():
    """An organ that is played by the wind. Its ribbons show how hard the wind blows."""
    tones = "coral", "honey", "mint", "sky", "lilac", "rose", "coral"
    out = [box(2.5, .7, .5, "E4D8EE"), box(2.65, .84, .08, "birch").move(0, 0, .5)]
    for i, high in enumerate((1.0, 1.35, 1.75, 2.1, 1.65, 1.3, .95)):
        x = (i - 3) * .34
        out.append(join(lathe([(.1, 0), (.13, .08), (.13, high), (.17, high + .12), (.11, high + .1)], tones[i], ENAMEL, 10), box(.13, .04, .09, "walnut", WOOD, .01).move(0, -.125, .26)).move(x, .05, .56))
    ribbons = [tube([(x, .05, 0), (x + .25, .0, .1), (x + .5, .05, -.02), (x + .78, .0, .08)], (.03, .035, .03, .012), tone, FELT, 5).move(0, 0, z) for x, z, tone in ((-.34, 2.45, "coral"), (0, 2.8, "white"), (.34, 2.36, "honey"))]
    return join(out, join(ribbons).bone("ribbons"))


MOTIONS["WindOrgan"] = part(3, "ribbons", (0, .05, 2.5), sway((6, 5, 14)))
ANSWERS["WindOrgan"] = {"Play": (2.2, {"ribbons": lambda t: ((14 * sin(10 * pi * t) * sin(pi * t), -24 * sin(pi * t), 30 * sin(8 * pi * t) * sin(pi * t)), (0, 0, .16 * sin(pi * t)))})}


def whirl(height=2.4, tones=SAILS):
    """A windwheel that spins when it is tapped, or when a friend comes near."""
    blade = [(0, 0), (.66, .02), (.46, .36), (.1, .2)]
    wheel = [cutout(blade, .025, tones[i % 4], PAPER, 0).turn(x=12).turn(y=i * 45) for i in range(8)]
    return join(lathe([(.14, 0), (.07, .1), (.045, height)], "birch", WOOD, 8), join(wheel, ball(.09, "honey", ENAMEL, 8)).bone("wheel").move(0, -.12, height))


for _name, _high in (("Whirl", 2.4), ("WhirlSmall", 1.8)):
    MOTIONS[_name] = part(7, "wheel", (0, -.12, _high), spin())
    ANSWERS[_name] = {"Spin": (4, {"wheel": lambda t: ((0, 360 * 7 * (1 - (1 - t) ** 2.4), 0), HERE)})}


def candy_stall():
    """Candy floss, picked fresh from the rim of the cloud."""
    def floss(tone, size):
        return join(lathe([(.03, 0), (.03, .5)], "cream", PAPER, 5), felt([Lump((0, 0, .62), .2), Lump((.13, 0, .7), .15), Lump((-.13, .03, .72), .15), Lump((0, -.03, .86), .14)], .09, .04).paint(tone)).scale(size)

    counter = join(box(1.9, .9, .8, "F3C9CF"), box(2.1, 1.05, .08, "cream").move(0, 0, .8), [box(.2, .02, .7, "white", PAPER, 0).move(x, -.46, .05) for x in (-.7, -.25, .25, .7)])
    posts = [lathe([(.05, .8), (.05, 2.2)], "birch", WOOD, 7).move(x, .38) for x in (-.9, .9)]
    roof = felt([Lump((x, y, 2.3 + z), r) for x, y, z, r in ((0, 0, .16, .5), (-.6, 0, 0, .42), (.62, .02, 0, .42), (-1.05, .05, -.06, .27), (1.07, 0, -.06, .27), (-.25, -.35, -.02, .34), (.33, -.34, 0, .34))], .14, .05).paint("F7CBD8").fade("lilac", 2.2, 1.85, .7)
    return join(counter, posts, roof, floss("F4B6C8", 1).move(-.6, -.1, .86), floss("BFE0F0", .9).move(0, -.16, .86), floss("D8C6EE", 1.05).move(.6, -.1, .86))


def lift_basket():
    """A lift for parcels, and for everybody who is afraid of stairs."""
    arm = join([tube([(x, .1, 0), (x * .8, .1, 2.5)], .075, "birch", WOOD, 7) for x in (-.75, .75)], tube([(-.75, .1, 2.45), (.75, .1, 2.45)], .07, "birch", WOOD, 7), lathe([(.2, -.04), (.15, 0), (.2, .04)], "coral", WOOD, 12).turn(x=90).move(0, .0, 2.3))
    basket = join(lathe([(.36, 0), (.42, .05), (.5, .46), (.54, .5), (.5, .54), (.4, .46), (.36, .1)], "birch", WOOD, 12), lathe([(.47, .24), (.51, .29), (.485, .34)], "teal", FELT, 12), gift("honey", "coral").scale(.7).move(.08, 0, .2), ball(.16, "rose", FELT, 8).move(-.2, -.08, .5),
                  [tube([(x * .5, y * .5, .5), (0, 0, 1.5)], .02, "walnut", WOOD, 4) for x, y in around(4, 1, pi / 4)], tube([(0, 0, 1.5), (0, 0, 1.95)], .025, "walnut", WOOD, 4)).move(0, 0, .35)
    return join(arm, basket.bone("basket"))


MOTIONS["LiftBasket"] = part(6, "basket", (0, 0, 2.3), sway((4, 6, 12)))
ANSWERS["LiftBasket"] = {"Ride": (2.6, {"basket": lambda t: ((20 * sin(4 * pi * t) * (1 - t), 0, 360 * t * t * (3 - 2 * t)), (0, 0, .22 * sin(pi * t) ** 2))})}


def luggage():
    """Luggage for a long holiday."""
    def case(x, y, z, tone, strap):
        return join(box(x, y, z, tone, FELT, .05), [box(.06, y + .02, z + .02, strap, PAPER, .01).move(a) for a in (-x * .28, x * .28)], tube([(-.12, -y / 2, z * .6), (-.1, -y / 2 - .08, z * .66), (.1, -y / 2 - .08, z * .66), (.12, -y / 2, z * .6)], .02, strap, WOOD, 5))

    hat_box = join(lathe([(.27, 0), (.27, .28)], "F3E4C9", PAPER, 16), lathe([(.3, .24), (.3, .34), (.26, .35)], "lilac", PAPER, 16))
    return join(case(1.0, .5, .42, "coral", "cream"), case(.8, .44, .34, "teal", "honey").turn(z=9).move(.05, 0, .42), hat_box.move(-.02, 0, .76), case(.62, .36, .48, "honey", "walnut").turn(z=-24).move(.86, -.12),
                ball(.16, "rose", FELT, 9).move(-.72, -.2, .16), ball(.12, "rose", FELT, 8).move(-.72, -.22, .38), [ball(.05, "rose", FELT, 6).move(-.72 + x, -.2, .49) for x in (-.09, .09)])


def bird_board():
    """A board for letters. Up here they are folded, and fly by themselves."""
    board = join([lathe([(.07, 0), (.05, .1), (.05, 1.9), (.08, 1.95)], "birch", WOOD, 7).move(x) for x in (-.85, .85)], box(1.6, .07, 1.0, "D9CCEA").move(0, 0, .8), box(1.8, .3, .07, "coral").move(0, 0, 1.84))

    def bird(tone):
        return join(cutout([(-.2, 0), (.06, -.06), (.22, .05), (.05, .07), (-.06, .22)], .02, tone, PAPER, 0), cutout([(-.05, .02), (.09, .03), (.1, .2)], .02, mix(tone, "white", .5), PAPER, 0).move(0, -.03))

    pinned = [bird(tone).turn(y=a).move(x, -.07, z) for x, z, a, tone in ((-.5, 1.5, 10, "coral"), (0, 1.58, -15, "white"), (.46, 1.42, 8, "honey"), (-.4, 1.05, -10, "sky"), (.14, 1.12, 16, "rose"))]
    return join(board, pinned, bird("white").scale(1.5).bone("bird").move(.55, -.25, 2.35))


MOTIONS["BirdBoard"] = part(5, "bird", (.55, -.25, 2.35), sway((8, 14, 30), (.35, .2, .18)))
ANSWERS["BirdBoard"] = {"Fly": (4, {"bird": lambda t: ((10 * sin(24 * pi * t), 20 * sin(pi * t), -360 * t), (1.5 * sin(2 * pi * t) - .55 * sin(pi * t), 1.1 * (cos(2 * pi * t) - 1), .9 * sin(pi * t) ** 2 + .1 * sin(10 * pi * t) * sin(pi * t)))})}

# The telescope of the look-out follows whatever sails by.
MOTIONS["SpyGlass"] = part(14, "pipe", (0, 0, 1.15), sway((2, 0, 16)))
ANSWERS["SpyGlass"] = {"Swivel": (3.2, {"pipe": lambda t: ((-16 * sin(pi * t), 0, 360 * t * t * (3 - 2 * t)), HERE)})}


def star_flowers(seed=0):
    """Flowers that open when the stars do. Some forget to close."""
    chance, out = random.Random(seed), []
    for i, (x, y) in enumerate([(0, 0)] + around(6, .42, seed)):
        high = chance.uniform(.45, .95)
        out.append(join(tube([(0, 0, 0), (.03, 0, high * .5), (0, -.05, high)], .025, "8DB79A", FELT, 5), star(chance.uniform(.17, .25), .05, ("honey", "white", "lilac", "F6D98A", "rose")[(i + seed) % 5], round=0).turn(x=-35, z=chance.uniform(-40, 40)).move(0, -.06, high)).move(x * chance.uniform(.8, 1.2), y))
    return join(out, felt([Lump((x, y, .02), .2, colour=TINTS[i % 6]) for i, (x, y) in enumerate(around(7, .45))], .28, .05).scale(1, 1, .6))


def rain_cloud():
    """A cloud above the flowers, which rains when it is tapped."""
    puffs = [Lump((x, y, 2 + z), r) for x, y, z, r in ((0, 0, 0, .34), (-.38, 0, -.05, .25), (.4, .02, -.04, .26), (-.16, -.1, .15, .24), (.2, -.06, .17, .22), (.05, .16, .1, .26))]
    cloud = felt(puffs, .11, .05).paint("C3D3F0").fade("9A9FD4", 2.0, 1.72, .8)
    face = [ball(.045, "3A3550", ENAMEL, 7).move(*p) for p in drape(cloud, [(x, -.6, 2.04) for x in (-.22, .24)], .01)] + [ball(.05, "F0A9B4", FELT, 6).scale(1, .5, 1).move(*p) for p in drape(cloud, [(x, -.6, 1.93) for x in (-.42, .44)], 0)]
    drops = [join([ball(.055, ("6FB4DC", "8FC8E8")[k % 2], ENAMEL, 6).scale(1, 1, 1.8).move(x, y) for k, (x, y) in enumerate(around(3, .26, i * .7))]).move(*apart(i)).bone(f"drops{i}") for i in range(3)]
    return join(join(cloud, face).bone("cloud"), drops)


def _shower(delay):
    """Each group of drops falls from the cloud to the ground four times. The groups start one after the other."""

    def at(share):
        t = (share - delay * .06) / .22
        return HERE, (0, 0, 2 - (1.9 * (t % 1) ** 1.4 if 0 < t < 4 else 0))

    return at


MOTIONS["RainCloud"] = 7, {"cloud": (None, HERE, sway((0, 0, 6), (.1, .04, .07)))} | {f"drops{i}": free(i, lambda share: (HERE, (0, 0, 2))) for i in range(3)}
ANSWERS["RainCloud"] = {"Rain": (3.2, {"cloud": lambda t: ((0, 4 * sin(10 * pi * t) * sin(pi * t), 0), HERE)} | {f"drops{i}": free(i, _shower(i))[2] for i in range(3)})}
