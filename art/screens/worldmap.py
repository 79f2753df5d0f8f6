"""Renders the world map: a felt island in a tray of paper sea, and six toy locations on turned stands.

blender -b --python art/screens/worldmap.py -- content/worldmap/Textures/WorldMap [background | names of locations ...]

All pictures are taken from the same direction, without perspective, so that each location can be moved or scaled on the map.
A unit is 60 pixels of a screen with a height of 720.
"""
import sys
from math import cos, pi, radians, sin
from pathlib import Path

HERE = Path(__file__).parent
sys.path.insert(0, str(HERE.parent / "kit"))
import landmarks
from places import *
from seaside import *
from studio import Studio, fade_edges

PITCH = 45  # angle at which the camera looks down, in degrees
DOWN, UP = sin(radians(PITCH)), cos(radians(PITCH))
HIGH, MIDDLE = 5.4, .72  # of a location's picture: its height in units, and the height of its middle above the stand
SPOTS = {  # the middle of each stand, in pixels from the middle of a 1280 x 720 screen
    "NimbrelHeights": (-312, 122), "CrystalLumenhall": (4, 142), "Garden": (314, 104),
    "FlightShow": (-312, -176), "SaltmereBay": (-4, -126), "Beach": (314, -182),
}


def stand(top, rim="birch", radius=2.0, surface=FELT):
    """A turned wooden disc with a cushion of felt."""
    wood = lathe([(radius + .02, -.30), (radius + .12, -.26), (radius + .12, -.14), (radius, -.08)], rim, WOOD, 56)
    cloth = lathe([(radius - .02, -.10), (radius + .03, -.05), (radius, 0), (radius - .10, .03)], top, surface, 56)
    seam = stitches([(x, y, .035) for x, y in ring(around(72, radius - .16))], "cream", .12, .016)
    return join(wood, cloth, seam)


def small(make, size, x, y, turn=0, *look):
    return (make(*look) if callable(make) else make).scale(size).turn(z=turn).move(x, y, .03)


# ---- the six locations --------------------------------------------------------------------------------------


def saltmere_bay():
    pool = cutout([(1.88 * cos(a), 1.88 * sin(a)) for a in np.linspace(-pi * .93, -pi * .07, 26)], .06, "5DADB9", PAPER,
                  .01).turn(x=-90).move(0, 0, .06)
    crests = [
        cutout(scallops(w, .30, n), .02, tone, PAPER, 0).turn(x=-96).move(x, y, .10)
        for w, n, y, x, tone in ((3.3, 7, -.66, 0, "8FD0CE"), (3.0, 6, -.92, .05, "74C0C6"),
                                 (2.3, 5, -1.18, 0, "8FD0CE"), (1.3, 3, -1.44, 0, "A9DDD6"))
    ]
    quay = [box(.2, .34, .07, "birch", round=.012).vary(.08).move(-1.68 + .21 * i, -.46, .04) for i in range(17)]
    houses = [
        small(house, .40, -1.12, .42, 14, 2.9, 2.0, 1.9, "FBE0BC", "coral", "teal"),
        small(house, .43, .02, .78, 0, 2.6, 2.0, 2.5, "CBE6DA", "deep", "coral", 50),
        small(house, .40, 1.15, .42, -14, 2.9, 2.0, 1.9, "FAD0BE", "teal", "honey")
    ]
    return join(stand("F1DCB4", "birch", 2.0, PAPER), pool, crests, quay, houses,
                small(boat, .52, .62, -1.05, -64, "coral"), small(lantern, .42, -.52, -.12, 0),
                small(lantern, .42, .56, -.12, 0), bunting((-.52, -.12, .92), (.56, -.12, .92), .12, 6),
                small(barrel, .45, -1.25, -.42), small(crate, .42, 1.3, -.40, 20))


def the_beach():
    tide = cutout([(1.9 * cos(a), 1.9 * sin(a)) for a in np.linspace(-pi * .86, -pi * .02, 24)], .05, "7CC8C6", PAPER,
                  .01).turn(x=-90).move(0, 0, .055)
    foam = [
        cutout(scallops(w, .16, n), .025, tone, PAPER, 0).turn(x=-90).turn(z=9).move(x, y, z)
        for w, n, x, y, z, tone in ((3.3, 7, .14, -.44, .09, "FFFFFF"), (3.1, 6, .2, -.60, .10, "A9DDD3"))
    ]
    return join(stand("F6E0B4", "birch", 2.0, PAPER), tide, foam,
                small(parasol, .82, .98, .78, -20, "coral", "cream", 14), small(palm, .74, -1.1, .72, 20, 2.7, .6),
                small(towel, .70, .12, .28, 14, "sea"), small(sand_castle, .50, 1.08, -.12, 15),
                small(toy_ball, 1.0, -.62, -.05), small(starfish, 1.0, -1.45, -.05, 0, "coral"),
                small(rowing_boat, .50, -.1, -1.15, 74, "honey"))


def the_garden():
    flowers = [
        small(giant, s, x, y, t, tone, h, m)
        for x, y, t, s, tone, h, m in ((-1.1, .95, 14, .95, "coral", 1.7, "honey"), (-.15, 1.2, 0, 1.02, "honey", 2.0,
                                                                                     "walnut"),
                                       (.85, 1.05, -12, .95, "rose", 1.7, "honey"), (1.45, .45, -20, .8, "lilac", 1.2,
                                                                                     "honey"))
    ]
    return join(stand("9DBF5B", "birch"), flowers, small(picket, .62, -.9, .28, 8, 2.4),
                small(picket, .62, .9, .25, -8, 1.8), small(pond, .50, .72, -.72),
                small(mushroom, 1.35, -1.15, -.62, 0), small(mushroom, .95, -.62, -.95, 0, "honey"),
                small(bush, .62, -1.55, .15, 0, .7, "moss", "rose"), small(flower, 1.2, -.35, -.45, 0, "cream", .4),
                small(flower, 1.2, .05, -1.35, 0, "coral", .35))


def nimbrel_heights():
    base = cloud(3.9, 3.3, 2).scale(1, 1, .9).move(0, 0, .06)
    base.colours *= .87
    return join(base, small(tower, .66, -.55, .55, 0, 2.3, "cream", "lilac"),
                small(tower, .54, .85, .35, 0, 1.7, "F9D8CC", "sea", .85), small(windwheel, .62, -1.45, -.25, 0),
                small(tower, .40, .15, -.35, 0, 1.3, "DDEBF0", "coral", .85),
                small(balloon, .62, 1.55, -.55, 0, "coral").move(0, 0, .75), small(lantern, .42, -.55, -.65))


def crystal_lumenhall():
    lilac, pale = "CDBDE2", "EFE6F6"
    hall = [
        lathe([(1.12, 0), (1.15, .08), (1.05, .14), (1.02, .95), (1.14, 1.0), (1.14, 1.08), (.9, 1.1)], lilac, WOOD,
              28),
        lathe([(.98, 1.08), (.94, 1.3), (.74, 1.62), (.42, 1.84), (.16, 1.94), (0, 1.96)], "9C7FB8", PAPER, 12),
        lathe([(1.06, .98), (1.09, 1.03), (1.06, 1.08)], "honey", ENAMEL, 32),
        crystal(1.05, "mint", .2).move(0, 0, 1.88)
    ]
    windows = [opening(.26, .5, pale, "FFE3A0", GLOW).move(0, -1.04, .28).turn(z=a) for a in (-62, -36, 36, 62)]
    gate = join(opening(.44, .72, "honey", "plum")).move(0, -1.08, .05)
    wings = []
    for x in (-1.42, 1.42):
        wings += [
            lathe([(.36, 0), (.38, .05), (.32, .12), (.30, 1.15), (.38, 1.22), (.38, 1.3), (.3, 1.31)], pale, WOOD,
                  16).move(x, .1),
            lathe([(.42, 1.29), (.28, 1.62), (.09, 1.98), (0, 2.06)], "plum", PAPER, 12).fade("lilac", 1.3, 2.2,
                                                                                              .6).move(x, .1),
            crystal(.55, "rose", .1).move(x, .1, 1.95),
            opening(.16, .34, "honey", "FFE3A0", GLOW).move(x, -.22, .55)
        ]
    steps = [box(.95 - .12 * i, .24, .07, pale, round=.015).move(0, -1.42 + .12 * i, .02 + .06 * i) for i in range(3)]
    shards = [
        crystal(h, tone, r).turn(x=a, y=b).move(x, y, .02)
        for x, y, h, r, a, b, tone in ((-.95, -1.2, .62, .13, 8, -12, "sky"), (-1.2, -1.0, .4, .09, 0, -24, "rose"),
                                       (1.0, -1.18, .7, .14, 8, 12, "mint"), (1.28, -.98, .42, .09, 0, 22, "lilac"))
    ]
    return join(stand("C5B4DC", "birch"), hall, windows, gate, wings, steps, shards)


def flight_show():
    """A target to land on, hoops to fly through, and a plane on its way."""
    star = [(x * k, z * k) for (x, z), k in zip(around(10, .52, pi / 2), (1, .46) * 5)]
    ground = [
        lathe([(r, .02), (r - .02, .045 + .012 * i)], tone, FELT, 40)
        for i, (r, tone) in enumerate(((1.42, "cream"), (1.28, "coral"), (.94, "cream"), (.80, "sky")))
    ]
    return join(stand("A9C66A", "birch"), ground,
                cutout(star, .05, "honey", ENAMEL, .01).turn(x=-90).move(0, -.1, .10),
                hoop("coral", 2.0).turn(z=28).move(-1.02, .55),
                hoop("teal", 2.6).turn(z=-24).move(.95, .95), small(landmarks.windsock, .62, 1.45, -.25, 0),
                glider().scale(1.5).turn(x=14, y=-16).turn(z=-38).move(.0, -.15, 1.75),
                small(landmarks.pennant, .62, -1.72, -.05, 0, "honey"))


def hoop(colour, height, radius=.72):
    """A ring in eight pieces on a turned post."""
    arcs = [
        tube([(radius * cos(a), 0, height + radius * sin(a))
              for a in np.linspace(i, i + 1, 5) * pi / 4], .10, (colour, "cream")[i % 2], FELT, 9) for i in range(8)
    ]
    return join(arcs,
                lathe([(.22, .02), (.24, .07), (.08, .14), (.055, .2), (.055, height - radius)], "walnut", WOOD, 12))


def glider():
    """A wooden plane with paper wings."""
    body = tube([(0, -.5, 0), (0, -.3, .02), (0, .1, .02), (0, .55, .05)], (.07, .12, .11, .045), "coral", WOOD, 12)
    half = [(0, -.16), (.55, -.14), (.78, -.02), (.72, .12), (0, .16)]
    plan = half + [(-x, y) for x, y in half[::-1]]
    wing = cutout([(x, -y) for x, y in plan], .04, "cream", PAPER, .01).turn(x=90)
    tips = [cutout([(x * s, -y) for x, y in half if x > .5], .05, "teal", PAPER, 0).turn(x=90) for s in (1, -1)]
    tail = join(wing.copy().scale(.38, .6, 1).move(0, .5, .06),
                cutout([(0, 0), (.16, 0), (.1, .24), (.02, .2)], .03, "teal", PAPER, 0).turn(z=-90).move(0, .62, .06))
    return join(body,
                join(wing, tips).move(0, -.14, .1), tail,
                ball(.07, "honey", ENAMEL, 10).move(0, -.56, 0),
                ball(.09, "sky", ENAMEL, 10).move(0, -.05, .12))


PLACES = {
    "SaltmereBay": saltmere_bay,
    "Beach": the_beach,
    "Garden": the_garden,
    "NimbrelHeights": nimbrel_heights,
    "CrystalLumenhall": crystal_lumenhall,
    "FlightShow": flight_show
}


def asleep(shape):
    """A location that is not available yet: the same model in pale paper, with only a hint of its colours."""
    grey = shape.colours @ np.array([.3, .6, .1])
    pale = rgb("E9E3EC") * (.80 + .22 * grey[:, None]) * .86 + shape.colours * .14
    shape.colours, shape.surface = np.clip(pale, 0, 1), np.full(len(pale), PAPER)
    return shape


def moon():
    """A felt moon on a pin: not today."""
    lumps = [
        Lump((.36 * cos(a), 0, .36 * sin(a)),
             .045 + .115 * sin((a - 1.0) / 4.28 * pi),
             colour="F6D67F",
             squash=(1, .6, 1)) for a in np.linspace(1.0, 5.28, 17)
    ]
    eye = tube([(-.36 + .05 * cos(a), -.085, .02 + .05 * sin(a)) for a in np.linspace(pi + .3, 2 * pi - .3, 6)], .012,
               "plum", PAPER, 5)
    return join(felt(lumps, .035, .02), eye).turn(x=-20).turn(y=-18)


# ---- the board ----------------------------------------------------------------------------------------------


def spot(name, lift=0):
    """The position of a location on the board."""
    x, y = SPOTS[name]
    return x / 60, (y / 60 - lift * UP) / DOWN


def crests(width, depth, count):
    """The outline of a paper wave: round scales with fine points between them."""
    step, edge = width / count, []
    for i in range(count):
        edge += [(step * (i + .5 - .5 * cos(a)) - width / 2, -depth * (.66 + .34 * sin(a)))
                 for a in np.linspace(0, pi, 13)[:-1]]
    return [(width / 2, 0), (-width / 2, 0)] + edge + [(width / 2, -depth * .66)]


WIDE, DEEP, BACK = 22.4, 15.3, .55  # size of the tray, and its distance from the middle


def board():
    """A painted tray on a wooden table, open where the sea is."""
    wide, deep, back = WIDE, DEEP, BACK
    table = []
    for y in np.arange(-15, 17, 1.6):
        if abs(y - back) < deep / 2 - .8:
            side = 23 - wide / 2
            table += [box(side, 1.55, .4, "birch", round=.03).vary(.05).move(x * (23 - side / 2), y, -1.3) for x in (-1, 1)]
        else:
            table.append(box(46, 1.55, .4, "birch", round=.03).vary(.05).move(0, y, -1.3))
    frame = [box(wide + 1.2, .62, .75, "F4E4C6", WOOD, .12, 3).move(0, y + back, -.85) for y in (-deep / 2, deep / 2)]
    frame += [
        box(.62, deep - .6, .74, "F4E4C6", WOOD, .12, 3).move(x, back, -.85) for x in (-wide / 2 - .29, wide / 2 + .29)
    ]
    frame += [
        lathe([(.16, 0), (.2, .03), (.18, .1), (0, .13)], "honey", ENAMEL, 20).move(x, y + back, -.12)
        for x in (-wide / 2 - .25, wide / 2 + .25) for y in (-deep / 2, deep / 2)
    ]
    return join(table, frame)


def sea():
    """Rows of paper waves, a little wider than the tray, so that they can slide in it."""
    wide, deep, back = WIDE + 2, DEEP + 1, BACK
    rows, row = [box(wide, deep, .1, "58A5B5", PAPER, 0).move(0, back, -.9)], .80
    for i in range(round(deep / row) - 1):
        tone = mix("8BCDCB", "58A8B8", .5 + .45 * sin(i * 2.1 + 1))
        strip = cutout(crests(wide, row * 1.6, 20), .03, tone, PAPER, 0).turn(x=-95).vary(.012)
        rim = cutout(crests(wide, row * 1.6 + .05, 20), .02, mix(tone, "white", .5), PAPER,
                     0).turn(x=-95).move(0, 0, -.02)
        rows.append(join(rim, strip).move((i % 2 - .5) * wide / 40, deep / 2 - i * row + back - .1, -.74))
    return join(rows)


def island(outline, z, thick, colour, surface=FELT, seam="cream", inset=.22):
    """A soft sheet with a sewn edge."""
    path = curve(list(outline) + [outline[0]], 8)[:-1]
    middle = path.mean(axis=0)
    cloth = cutout(path.tolist(), thick, colour, surface, .05).turn(x=-90).move(0, 0, z + thick / 2)
    if not seam:
        return cloth
    along = np.roll(path, -1, axis=0) - np.roll(path, 1, axis=0)
    normal = np.stack([-along[:, 1], along[:, 0]], 1) / np.linalg.norm(along, axis=1, keepdims=True)
    normal *= np.sign(((middle - path) * normal).sum(axis=1).mean())
    return join(cloth, stitches([(x, y, z + thick + .012) for x, y in ring(path + normal * inset)], seam, .16, .024))


LAND = [(-7.2, -5.4), (-4.2, -6.1), (-1.0, -5.2), (2.2, -5.6), (5.4, -6.3), (8.0, -4.4), (8.2, -1.2), (8.3, 2.2),
        (7.2, 5.2), (4.0, 5.7), (1.0, 6.4), (-2.4, 6.0), (-5.4, 5.9), (-8.0, 4.6), (-8.3, 1.4), (-7.5, -1.6),
        (-8.4, -3.8)]


def grow(outline, by):
    middle = np.mean(outline, axis=0)
    return [tuple(np.array(p) + (np.array(p) - middle) / np.linalg.norm(np.array(p) - middle) * by) for p in outline]


def trail(a, b, bend):
    """A path sewn from one location to another."""
    (x0, y0), (x1, y1) = spot(a), spot(b)
    middle = (x0 + x1) / 2 - (y1 - y0) * bend, (y0 + y1) / 2 + (x1 - x0) * bend
    path = curve([(x0, y0, .02), (*middle, .02), (x1, y1, .02)], 12)
    return join(tube(path, .17, "F2DDB2", FELT, 8).scale(1, 1, .35), stitches(path + [0, 0, .075], "coral", .2, .035))


def background():
    lands = [
        island(grow(LAND, .62), -.62, .12, "D9F0E4", PAPER, None),
        island(grow(LAND, .28), -.52, .16, "F4DFB0", PAPER, None),
        island(LAND, -.38, .26, "A9C86C")
    ]
    patches = [
        island([(3.2, -5.3), (5.6, -5.9), (7.6, -4.2), (7.7, -2.0), (5.6, -1.2), (3.4, -2.4)], -.14, .09, "F3DDA9",
               FELT, "cream", .16),
        island([(-2.9, .9), (0, .5), (2.8, 1.0), (3.1, 4.2), (1.0, 5.7), (-2.2, 5.3), (-3.2, 3.2)], -.14, .09, "C9BAE0",
               FELT, "cream", .16),
        island([(3.8, .2), (7.6, .3), (7.5, 3.6), (5.8, 4.9), (3.9, 4.0)], -.14, .09, "86AE52", FELT, "cream", .16)
    ]
    trails = [
        trail("SaltmereBay", other, bend)
        for other, bend in (("Beach", -.12), ("Garden", .12), ("CrystalLumenhall", .1), ("FlightShow", .14),
                            ("NimbrelHeights", -.1))
    ]
    chance, trees = random.Random(4), []
    for x, y, s in ((-2.9, -4.5, .62), (-3.4, -3.9, .5), (2.6, -4.3, .55), (3.1, .0, .5), (2.7, -.5, .62),
                    (-2.4, -.2, .55), (-2.9, .25, .45), (-3.3, 5.2, .55), (7.5, -.4, .5), (3.4, 5.3, .6),
                    (2.9, 5.6, .5), (-7.4, -.9, .55), (-6.9, -.4, .45), (-7.45, .1, .45), (7.0, -.9, .45)):
        trees.append(tree(2.4, (("moss", "leaf"), ("pine", "moss"))[chance.random() < .4]).scale(s).move(x, y, -.1))
    rose_ = compass().move(-9.7, -1.0, -.5)
    return join(board(), lands, patches, trails, trees, rose_)


def swims(shape, deep=0):
    """Removes the part of a shape that is below the water."""
    shape.verts[:, 2] = np.maximum(shape.verts[:, 2], deep)
    return shape


AFLOAT = {  # what floats around the island, and its position on the board
    "BoatCoral": (lambda: swims(small(boat, .62, 0, 0, 50, "coral")), (-9.6, -4.6, -.75)),
    "BoatTeal": (lambda: swims(small(boat, .55, 0, 0, -70, "teal")), (9.6, 3.2, -.75)),
    "Whale": (lambda: swims(small(whale, .48, 0, 0, 12), -.14), (9.3, -2.5, -.6)),
    "Buoy": (lambda: swims(small(buoy, .7, 0, 0), -.24), (-9.4, 3.4, -.5)),
    "Cloud": (lambda: felt([Lump((x * .5, 0, .4), .42 - abs(x) * .12, colour="white", squash=(1.1, .8, .7)) for x in (-1, 0, 1)], .1, .05), (-9.2, 6.0, .9))
}


def compass():
    star = [(x * k, z * k) for (x, z), k in zip(around(16, .95, pi / 2), (1, .3, .55, .3) * 4)]
    return join(lathe([(1.0, -.1), (1.05, 0), (1.0, .06)], "cream", WOOD, 36),
                lathe([(.82, .05), (.8, .075)], "teal", ENAMEL, 36),
                cutout(star, .06, "honey", ENAMEL, .015).turn(x=-90).move(0, 0, .10),
                lathe([(.15, .1), (.13, .17), (0, .19)], "coral", ENAMEL, 16))


def shoot(studio, path, size, middle, high, clear, samples, shift=0):
    """Takes a picture from above, with `middle` in its centre. `high` is its height in units."""
    x, y, z = middle
    eye = x, y - 60 * UP, z + 60 * DOWN
    studio.take(path, size, eye, middle, samples=samples, clear=clear, flat=high, shift=(0, shift))


if __name__ == "__main__":
    folder, *names = sys.argv[sys.argv.index("--") + 1:]
    folder = Path(folder)
    folder.mkdir(parents=True, exist_ok=True)
    fine = int(next((name for name in names if name.isdigit()), 160))
    names = [name for name in names if not name.isdigit()]
    for name, make in PLACES.items():
        if names and name not in names:
            continue
        for state in ("", "Closed"):
            studio = Studio(sun_direction=(-.45, -.5, 1.5), soft=8)
            shape = make()
            studio.add(asleep(shape) if state else shape, wool=0 if state else 70000, length=.02)
            if state:
                studio.add(moon().scale(1.25).move(1.3, -1.55, .62), wool=9000, length=.02)
            table = studio.add(lathe([(9, -.32), (9, -.30)], "white", PAPER, 24))
            table.is_shadow_catcher = True
            shoot(studio, folder / f"{name}{state}.png", (560, 560), (0, 0, MIDDLE), HIGH, True, fine)
            fade_edges(folder / f"{name}{state}.png")
    for name, (make, _) in AFLOAT.items():
        if not names or name in names:
            studio = Studio(sun_direction=(-.7, -.55, 1.15), soft=6)
            shape = make()
            studio.add(shape)
            if name != "Cloud":
                water = studio.add(box(9, 9, .1, "white", PAPER, 0).move(0, 0, shape.verts[:, 2].min() - .05))
                water.is_shadow_catcher = True
            shoot(studio, folder / f"{name}.png", (324, 324), (0, 0, .4), 3.6, True, fine)
    if not names or "sea" in names:
        studio = Studio(sun_direction=(-.7, -.55, 1.15), soft=6)
        studio.add(sea())
        shoot(studio, folder / "Sea.png", (1600, 720), (0, 0, 0), 12, True, fine)
    if not names or "background" in names:
        studio = Studio(sun_direction=(-.7, -.55, 1.15), soft=6)
        studio.add(background())
        water = studio.add(box(WIDE, DEEP, .1, "white", PAPER, 0).move(0, BACK, -.82))
        water.is_shadow_catcher = True
        shoot(studio, folder / "Background.png", (2400, 1080), (0, 0, 0), 12, True, fine)
