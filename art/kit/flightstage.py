"""The little theatre of the flight show: its stage, its frame and its audience.

blender -b --python art/kit/flightstage.py -- content/flightshow [models to make again ...]
Metres. x points to the right, y away from the camera. Heights are measured from the middle of the view, where the player traces the figures.
"""
import sys
from dataclasses import replace
from functools import partial
from math import cos, pi, sin
from pathlib import Path

import numpy as np

sys.path.insert(0, str(Path(__file__).resolve().parent))
import trotling
from glb import keep, shade, write, write_jointed
from motion import played, sway
from palette import ENAMEL, FELT, PAPER, WOOD
from toykit import ball, box, curve, cutout, felt, join, lathe, rgb, sheet, stitches, tube
from trotling import HEROES, STAR, Look, brush, coils, feathers, hero, kerchief, pompoms, ribbons, scarf, straw_hat, tail_plume

CAMERA = 0, -10, 2.32             # relative to the audience
BAR = 1.25                        # seconds of one bar of the music


def backdrop():
    """A sky of paper, palest where the player traces the figures."""
    rows = [[(x, 0, z) for x in np.linspace(-24, 24, 13)] for z in np.linspace(-9, 9, 13)]
    sky = sheet(rows, "D3EFF8", PAPER)
    return sky.fade("FFF3DC", 2, -5).fade("74C6EC", .5, 7)


def hills(tone, crests, low=-7, thick=.12, seam="cream"):
    """A strip of paper hills with a seam along their edge."""
    line = curve(crests, 5)
    outline = [(line[0][0], low), (line[-1][0], low), *[(x, z) for x, z in line[::-1]]]
    ridge = [(x, -thick / 2 - .01, z - .22) for x, z in line]
    return join(cutout(outline, thick, tone, FELT, .03), stitches(ridge, seam, .22, .022))


def paper_cloud(size, tint="FFFFFF"):
    """Two layers of cut paper, hung on threads."""
    lumps = [(-1.15, -.05, .5), (-.5, .22, .66), (.4, .16, .78), (1.2, -.06, .5)]
    edge = np.linspace(-1.65, 1.7, 40)
    high = np.array([max([z + np.sqrt(r * r - (x - a) ** 2) for a, z, r in lumps if abs(x - a) < r] + [-.3]) for x in edge])
    outline = [(1.55, -.45), (-1.5, -.45), *zip(edge, high)]
    shade_ = cutout([(x * 1.05 + .1, z * 1.05 - .06) for x, z in outline], .05, "C9DDE6").move(0, .12, 0)
    threads = [tube([(x, .05, .5), (x, .05, 7)], .012, "C8B79E", PAPER, 4) for x in (-.9, .9)]
    return join(join(cutout(outline, .05, tint), shade_).scale(size), *threads).bone("all")


def springboard():
    """A striped pole, steps, and a board that sticks out. Wrenna waits at its end."""
    pole = join(lathe([(.5, 0), (.52, .1), (.22, .2), (.17, .3), (0, .3)], "walnut", WOOD, 12),
                *[lathe([(.16, z), (.165, z + .02), (.165, z + .23), (.16, z + .25)], ("coral", "cream")[i % 2], WOOD, 12) for i, z in enumerate(np.arange(.28, 2.6, .25))])
    board = join(box(1.9, .8, .1, "teal", round=.05).move(.28, 0, 2.62), box(1.8, .16, .02, "cream", PAPER).move(.28, -.2, 2.72), box(1.8, .16, .02, "cream", PAPER).move(.28, .2, 2.72))
    steps = join(*[tube([(-1.25 + .2 * i, -.2, .42 * i + .2), (-1.25 + .2 * i, .2, .42 * i + .2)], .05, "honey") for i in range(6)])
    rails = join(*[tube([(-1.4, y, 0), (-.2, y, 2.6)], .05, "birch") for y in (-.2, .2)])
    flag = join(tube([(-.55, .3, 2.6), (-.55, .3, 3.75)], .03, "birch"), cutout([(0, 0), (.55, .16), (0, .34)], .03, "honey", FELT).move(-.53, .3, 3.38))
    return join(pole, board, steps, rails, flag)


def drum():
    """As high as the heads of the audience, so that everybody sees Wrenna on it."""
    side = lathe([(.88, 0), (.88, .04), (.7, 1.24), (.7, 1.28)], "coral", WOOD, 24).stripes(("coral", "cream"), 24, 3)
    hoops = [lathe([(r - .03, z), (r + .03, z + .01), (r + .03, z + .09), (r - .03, z + .1)], "honey", WOOD, 24) for r, z in ((.89, 0), (.72, 1.2))]
    return join(side, *hoops, lathe([(.7, 1.28), (.66, 1.35), (0, 1.35)], "teal", FELT, 24))


def boards():
    """The stage: planks from side to side, and its edge with a scalloped cloth."""
    planks = [box(2.3 + .02, .62, .12, ("DDB98B", "D6AE7C", "E2C197")[(i + j) % 3], round=.02).vary(.03).move(-9.4 + 2.34 * i, .4 + .64 * j, -.12) for i in range(9) for j in range(6)]
    return join(*planks, box(22, .3, .3, "walnut", round=.06).move(0, 0, -.24), *[
        cutout([(-.44, 0), (.44, 0), (.44, -.24), (.3, -.42), (0, -.5), (-.3, -.42), (-.44, -.24)], .05, ("coral", "cream")[i % 2], FELT).move(-9.68 + .88 * i, -.16, -.1) for i in range(23)])


def folds(width, high, colours, deep=.16, per=.42, sides=6):
    """A hanging cloth in folds, each stripe a fold."""
    count = round(width / per)
    columns = np.linspace(0, count, count * sides + 1)
    rows = [[(x * per, -deep * cos(2 * pi * x) * (.75 + .25 * k), -high * k) for x in columns] for k in np.linspace(0, 1, 13)]
    cloth = sheet(rows[::-1], colours[0], FELT)
    for i in range(len(cloth.verts)):
        cloth.colours[i] = rgb(colours[int(columns[i % len(columns)] + .5) % len(colours)])
    return cloth


def frame():
    """Curtains drawn to the sides, held by a band, and a row of scallops above."""
    parts = []
    for side in (-1, 1):
        cloth = folds(3.8, 7.6, ("coral", "F2DFC2"))
        gather = np.clip((3.8 + cloth.verts[:, 2]) / 3.4, -1, 1)
        pull = 1 - .24 * np.exp(-(gather / .42) ** 2)                       # the band is in the middle of the curtain
        outer = 4.1
        cloth.verts[:, 0] = outer - (outer - cloth.verts[:, 0]) * pull
        cloth.smooth()
        x = 4.85
        cloth.move(x, 0, 3.8)
        band = tube(curve([(x + .86, -.26, .02), (x + 1.9, -.34, -.1), (x + 3.9, -.2, .1)], 4), .1, "honey", FELT, 6)
        tassel = join(ball(.13, "honey"), lathe([(.1, -.5), (.13, -.42), (.05, -.1), (0, 0)], "honey", FELT, 8)).move(x + 1.2, -.42, -.12)
        whole = join(cloth, band, tassel)
        parts.append(whole if side > 0 else whole.scale(-1, 1, 1))
    for i in range(26):
        colour = ("coral", "F2DFC2")[i % 2]
        x = -10 + .8 * i
        parts.append(cutout([(-.4, .9), *[(.4 * sin(a), .2 - .36 * cos(a)) for a in np.linspace(-pi / 2, pi / 2, 11)], (.4, .9)], .07, colour, FELT).move(x, -.32 - .05 * (i % 2), 2.92))
        parts.append(ball(.07, "honey", ENAMEL, 8).move(x, -.36, 2.74))
    parts.append(box(21, .3, .5, "walnut", round=.08).move(0, -.34, 3.45))
    parts.append(stitches([(-10.3, -.44, 3.08), (10.3, -.44, 3.08)], "honey", .16, .016))
    return join(*parts)


def gauge():
    """A ring that shows the remaining time. Its texture coordinates run around it like a clock."""
    t = np.linspace(0, 1, 65)
    ring = sheet([[(r * sin(2 * pi * x), 0, r * cos(2 * pi * x)) for x in t] for r in (.66, 1)], "honey", ENAMEL)
    ring.grain = np.array([(x, v) for v in (0, 1) for x in t], float)
    return ring


def full_coils(build):
    """Coralie's curls, a little wider. Where they only just stand out from her neck, they would look like blocks of colour."""
    return coils(build).scale(1.1, 1, 1)


# The front row, from left to right, and how far each guest looks round, in degrees: positive values to the left. Wrenna's friends have the best seats.
GUESTS = [
    (Look("E8D3AC", "cream", "plum", "lilac", "teal", STAR, ribbons, tail_plume, (kerchief,)), 0),
    (Look("C9D8E8", "white", "deep", "sky", "honey", STAR, brush, tail_plume), -40),
    (Look("EFC3B6", "cream", "coral", "rose", "teal", STAR, feathers, tail_plume, (straw_hat,)), 20),
    (Look("F7EBD3", "white", "apricot", "honey", "coral", STAR, brush, tail_plume, (scarf,), size=.94), -48),
    (HEROES["garrow"], -48),
    (HEROES["tansy"], 50),
    (replace(HEROES["coralie"], crest=full_coils), 52),
    (HEROES["brisa"], 50),
    (Look("B98A66", "cream", "cream", "oat", "coral", STAR, pompoms, tail_plume, (straw_hat,)), -12),
    (Look("E8D3AC", "cream", "moss", "leaf", "plum", STAR, brush, tail_plume), 34),
    (Look("A893C4", "cream", "honey", "cream", "deep", STAR, feathers, tail_plume, (kerchief,)), 0),
]

# Guests that are objects of their own, by their index in GUESTS. The game hides the player character in the audience, because it watches from a drum.
FRIENDS = {4: "Garrow", 5: "Tansy", 6: "Coralie", 7: "Brisa"}


def coarse(lumps, cell=.05, blend=.03):
    return felt(lumps, cell * 1.25, blend)


def guest(look, turn):
    """A guest seen from behind, with the origin in the head."""
    trotling.felt = coarse if look.glyph is STAR else felt  # players look at Wrenna's friends, whose manes need smooth edges
    build, whole = hero(look)
    _, y, z = build.joint("at.hat")
    return whole.move(0, -y, .18 - z).turn(z=180 + turn).turn(x=20).scale(1.55 / look.size ** .5)


def seen(shape):
    """Leaves out what the camera can't see: what is below the screen, and what faces away."""
    corners = shape.verts[shape.faces]
    normals = np.cross(corners[:, 1] - corners[:, 0], corners[:, 2] - corners[:, 0])
    towards = CAMERA - corners.mean(1)
    facing = (normals * towards).sum(1) / np.maximum(np.linalg.norm(normals, axis=1) * np.linalg.norm(towards, axis=1), 1e-12)
    return keep(shape, (corners[:, :, 2].max(1) > -1.1) & (facing > -.06))  # the guests move a little


def audience():
    """Sways to the music, with neighbours in opposite directions."""
    out = []
    for i, (look, turn) in enumerate(GUESTS):
        place = 1.5 * (i - 5) + .08 * (i % 3 - 1), .12 * (i % 2), .07 * (i * 2 % 3) - .06
        out.append(seen(guest(look, turn).move(*place)).bone(FRIENDS.get(i, f"group{i % 4}")))
    return join(*out)


MODELS = {
    "Sky": backdrop,
    "HillsFar": partial(hills, "C5D7C6", [(-22, -3.2), (-15, -2.1), (-8, -3.0), (-1, -2.3), (6, -3.1), (13, -2.0), (22, -3.0)], -9),
    "HillsMiddle": partial(hills, "B7CB9B", [(-20, -3.6), (-13, -3.1), (-6, -3.9), (2, -3.3), (9, -3.9), (15, -3.0), (20, -3.5)], -9),
    "HillsNear": partial(hills, "A3BC5C", [(-18, -3.3), (-11, -3.6), (-4, -3.2), (3, -3.7), (10, -3.2), (18, -3.6)], -8),
    "CloudLarge": partial(paper_cloud, 1.25),
    "CloudSmall": partial(paper_cloud, .8, "FBF4EA"),
    "Springboard": springboard,
    "Drum": drum,
    "Boards": boards,
    "Frame": frame,
    "Audience": audience,
    "Gauge": gauge,
}
HERE = 0, 0, 0
MOTIONS = {
    "Audience": (4 * BAR, {f"group{i}": (None, HERE, sway(HERE, (.07, 0, .05), i * .25, 2)) for i in range(4)} | {name: (f"group{i % 4}", HERE, None) for i, name in FRIENDS.items()}),
    "CloudLarge": (24, {"all": (None, HERE, sway(HERE, (1.1, 0, 0)))}),
    "CloudSmall": (17, {"all": (None, HERE, sway(HERE, (-.8, 0, .03)))}),
}


def main(folder, wanted):
    models = Path(folder) / "Models" / "FlightShow"
    models.mkdir(parents=True, exist_ok=True)
    for name, build in MODELS.items():
        if wanted and name not in wanted:
            continue
        shape = shade(build(), ground=False)
        if name in MOTIONS:
            seconds, joints = MOTIONS[name]
            write_jointed(models / f"{name}.glb", shape, {joint: (parent, place) for joint, (parent, place, _) in joints.items()},
                          {"Idle": played(seconds, {joint: mover for joint, (*_, mover) in joints.items() if mover})})
        else:
            write(models / f"{name}.glb", shape)


if __name__ == "__main__":
    given = sys.argv[sys.argv.index("--") + 1:]
    main(given[0], given[1:])
