"""The Crystal Lumenhall: a hall of lilac, birch and lit glass, open towards the camera, which the player furnishes.

blender -b --python art/places/lumenhall.py -- content/lumenhall [names of models ...]

The hall reaches from x = -6 to 6, and from z = 0 at the front to 6. Floor and walls can be papered: they are flat, and their texture coordinates are in
metres.
"""
import sys
from functools import partial
from math import cos, pi, sin
from pathlib import Path

sys.path.insert(0, str(Path(__file__).resolve().parent.parent / "kit"))
from answers import answer, write_templates
from glb import trim, write
from places import crystal
from props import *

HALF, DEEP, HIGH = 6, 6, 2.9
NICHE = 1.95  # half the width of the middle wall
TRIM, LILAC, COOL, ROSE = "F5E8D0", "CDBFE0", "BDB6DC", "E6CDD8"


def even(width, height, cell, paint):
    """A flat piece in the (x, z) plane that faces the camera. `paint` returns the colour of a point."""
    xs, zs = (np.unique(np.concatenate([np.arange(0, size, cell), [size]])) for size in (width, height))
    spots = [(x, z) for z in zs for x in xs]
    wide = len(xs)
    faces = [face for j in range(len(zs) - 1) for i in range(wide - 1) for a in [j * wide + i] for face in ((a, a + 1, a + wide + 1), (a, a + wide + 1, a + wide))]
    shape = Shape([(x, 0, z) for x, z in spots], faces, normals=[(0, -1, 0)] * len(spots), surface=PAPER)
    shape.colours = np.array([rgb(paint(x, z)) for x, z in spots])
    shape.grain = np.array(spots, float)
    return shape


def panel(width, colour):
    """Wallpaper with broad, faint stripes, a little darker below."""
    def paint(x, z):
        return mix(mix(colour, "white", .1 if int(x / .5 + .01) % 2 else 0), "lilac", .18 * max(0, 1 - z / 1.2))

    return even(width, HIGH, .25, paint)


def back():
    left = panel(HALF - NICHE, LILAC).move(-HALF, DEEP)
    return join(left, left.copy().move(HALF + NICHE))


def middle():
    return panel(2 * NICHE, ROSE).move(-NICHE, DEEP)


def side(left):
    wall = panel(DEEP, COOL).move(-DEEP / 2).turn(z=90 if left else -90)
    return wall.move(-HALF if left else HALF, DEEP / 2)


def floor():
    """Long pale boards, which differ only a little, so that the friends and their furniture stand out."""
    wide, planks = .5, []
    for row in range(int(DEEP / wide)):
        joints = [-HALF, *np.arange(-HALF + (1.1, 2.6, 1.8)[row % 3], HALF - .8, 3.1), HALF]
        for left, right in zip(joints, joints[1:]):
            along, across = (np.unique([0, .012, *np.linspace(0, size, n)[1:-1], size - .012, size]) for size, n in ((right - left, 5), (wide, 3)))
            spots = [(left + a, row * wide + b) for b in across for a in along]
            n = len(along)
            faces = [face for v in range(len(across) - 1) for u in range(n - 1) for a in [v * n + u] for face in ((a, a + 1, a + n + 1), (a, a + n + 1, a + n))]
            plank = Shape([(x, y, 0) for x, y in spots], faces, "EBCFA6", WOOD, normals=[(0, 0, 1)] * len(spots)).vary(.016)
            on_rim = [i for i in range(len(spots)) if i % n in (0, n - 1) or i // n in (0, len(across) - 1)]
            plank.colours[on_rim] = mix("D2B084", "EBCFA6", .25)
            plank.grain = np.array(spots, float)
            planks.append(plank)
    return join(planks)


# ---- skirting boards and cornices -------------------------------------------------------------------------------------


def ledge(length, thick, high, z, out=.05):
    """A ledge along the inner side of a wall."""
    return box(length, thick, high, TRIM, WOOD, .025).move(0, thick / 2 - out, z)


# ---- the views from the windows ---------------------------------------------------------------------------------------

WIDE = 1.32  # of a window, in metres
DUSK = ("FFD9A8", "F3B9B4", "B9A6DC", "8C93CF")  # from the horizon up


def pane(outline, colour, near):
    """A sheet of lit paper. `near` is its position in front of the others."""
    return cutout(outline, .004, colour, GLOW, 0).move(0, -.052 - .005 * near)


def ridge(points, colour, near, low=0):
    """Everything below a line from one side of the window to the other."""
    return pane([(WIDE / 2, low), (-WIDE / 2, low), *curve([(x * WIDE / 2, z) for x, z in points], 4)], colour, near)


def dusk(high):
    """The evening sky, in an arch."""
    top = high - WIDE / 2
    rows = [[(x, 0, z) for x in np.linspace(-1, 1, 2) * (WIDE / 2 if z <= top else max(.01, (WIDE ** 2 / 4 - (z - top) ** 2) ** .5))] for z in np.linspace(0, high - .005, 15)]
    sky = sheet(rows, DUSK[0], GLOW)
    for i, (colour, low, far) in enumerate(zip(DUSK[1:], (.3, .65, 1.1), (.75, 1.15, high))):
        sky.fade(colour, low, far)
    return sky.move(0, -.052)


def cloud(x, z, size, colour, near):
    puffs = [(x + a * size, z + b * size, r * size) for a, b, r in ((-.55, 0, .3), (-.12, .16, .42), (.36, .07, .34), (.72, -.02, .22))]
    return [pane(disc(r, a, max(b, z - .1), 14), colour, near) for a, b, r in puffs]


def house(x, z, wide, wall, roof, near):
    return [pane([(x - wide / 2, z), (x + wide / 2, z), (x + wide / 2, z + wide * .8), (x - wide / 2, z + wide * .8)], wall, near),
            pane([(x - wide * .64, z + wide * .76), (x + wide * .64, z + wide * .76), (x, z + wide * 1.5)], roof, near + .3),
            pane([(x - wide * .14, z + wide * .28), (x + wide * .14, z + wide * .28), (x + wide * .14, z + wide * .6), (x - wide * .14, z + wide * .6)], "FFE7A0", near + .3)]


def bay():
    """The sea, a sail and the lighthouse."""
    tower = [pane([(.2 + a, z) for a, z in ((-.1, .42), (.1, .42), (.075, .98), (-.075, .98))], "F7EBD3", 4),
             *[pane([(.2 - w, z), (.2 + w, z), (.2 + w - .007, z + .1), (.2 - w + .007, z + .1)], "D9695E", 4.4) for z, w in ((.52, .097), (.72, .088), (.92 - .02, .08))],
             pane(disc(.07, .2, 1.03, 12), "FFF0B0", 4.6), pane([(.09, 1.07), (.31, 1.07), (.2, 1.2)], "B24A42", 5)]
    waves = [ridge([(-1, z), (-.5, z + .02), (0, z - .01), (.5, z + .02), (1, z)], colour, near) for z, colour, near in ((.56, "8FA6D2", 1), (.4, "6F93C4", 6), (.2, "5580B4", 8))]
    boat = [pane([(-.42, .4), (-.2, .4), (-.25, .34), (-.38, .34)], "7C4A6B", 7), pane([(-.31, .42), (-.31, .72), (-.18, .44)], "FFF3DC", 7), pane([(-.335, .42), (-.335, .64), (-.42, .44)], "F2A08C", 7)]
    return [waves, tower, boat, ridge([(-1, .3), (-.1, .3), (.1, .46), (.45, .48), (1, .38)], "8B7FB4", 3), cloud(-.25, 1.02, .3, "F9D5C6", 1)]


def town():
    """Roofs with lit windows, under a low sun."""
    roofs = [(-.5, .44, .24, "CDBFE0", "8C5F8C"), (-.2, .5, .2, "F3D9C0", "C7685C"), (.12, .46, .24, "E6C3C8", "5E7FA8"), (.46, .42, .26, "F3D9C0", "A65B72")]
    return [pane(disc(.2, -.02, .92, 24), "FFEDB4", 1), ridge([(-1, .72), (-.4, .84), (.2, .7), (1, .82)], "B59CCB", 2), [house(*one[:3], *one[3:], 3) for one in roofs],
            ridge([(-1, .46), (-.5, .48), (0, .5), (.5, .46), (1, .42)], "7F9A7E", 6), [pane(disc(r, x, z, 14), tone, 7) for x, z, r, tone in ((-.52, .42, .13, "66886F"), (-.36, .36, .1, "74967A"), (.5, .36, .13, "66886F"))],
            ridge([(-1, .26), (0, .34), (1, .24)], "6A8A70", 8)]


def heights():
    """Towers on a cloud, and a balloon."""
    towers = [[pane([(x - w, .5), (x + w, .5), (x + w, z), (x - w, z)], wall, 3), pane([(x - w * 1.5, z - .01), (x + w * 1.5, z - .01), (x, z + w * 3.4)], roof, 3.4), pane(disc(w * .36, x, z - .16, 10), "FFE7A0", 3.4)]
              for x, w, z, wall, roof in ((-.26, .1, .86, "DCCBEA", "5F8F9C"), (-.02, .075, .74, "F0CFCB", "D98A5C"))]
    balloon = [pane(disc(.13, .38, 1.08, 20), "E88272", 3), pane([(.345, .96), (.415, .96), (.43, 1.19), (.33, 1.19)], "FFE9C6", 3.4), pane([(.345, .84), (.415, .84), (.42, .9), (.34, .9)], "8A6242", 3)]
    return [towers, balloon, cloud(-.16, .46, .62, "F6DDE6", 5), cloud(.3, .3, .44, "E3C9E4", 6), ridge([(-1, .3), (-.5, .22), (0, .3), (.5, .2), (1, .28)], "CDB6DE", 7)]


def tall_window(high, view):
    """A window with a view below, and coloured glass in its arch."""
    top, radius = high - WIDE / 2, WIDE / 2
    fan = []
    for i, colour in enumerate(("B79BE0", "F0A091", "F7CB72", "8FCFC2", "86BFE2")):
        turn = [pi * (i + k / 4) / 5 for k in range(5)]
        fan.append(pane([(r * cos(a), top + r * sin(a)) for r, angles in ((.22, turn), (radius, turn[::-1])) for a in angles], colour, 10))
    spokes = [tube([(.2 * cos(a), -.1, top + .2 * sin(a)), (radius * cos(a), -.1, top + radius * sin(a))], .02, TRIM, WOOD, 4) for a in np.linspace(0, pi, 6)[1:-1]]
    hub = join(cutout(disc(.2, 0, 0, 20)[:11], .02, "FFE9B5", GLOW, 0).move(0, -.1, top), tube([(.21 * cos(a), -.1, top + .21 * sin(a)) for a in np.linspace(0, pi, 9)], .022, TRIM, WOOD, 4))
    bars = [box(.045, .1, top, TRIM, WOOD, 0).move(0, -.07), box(WIDE, .12, .055, TRIM, WOOD, 0).move(0, -.07, top - .03)]
    return join(opening(WIDE, high, TRIM, DUSK[0], GLOW), dusk(high), view(), fan, spokes, hub, bars, box(WIDE + .26, .2, .07, TRIM, WOOD, .02).move(0, -.06, -.11))


def frame():
    """Skirting boards, cornices, the edge of the floor, and the windows."""
    across = [ledge(2 * HALF + .5, .3, .2, 0), ledge(2 * HALF + .6, .34, .18, HIGH - .04, .07)]
    along = [ledge(DEEP + .1, .3, .2, 0), ledge(DEEP + .2, .34, .18, HIGH - .04, .07)]
    sides = [part.copy().turn(z=turn).move(x, DEEP / 2) for part in along for turn, x in ((90, -HALF), (-90, HALF))]
    ends = [box(.36, .2, HIGH + .1, TRIM, WOOD, .05).move(s * (HALF + .14), -.04) for s in (-1, 1)]
    edge = join(box(2 * HALF + .6, .16, .3, mix("birch", "white", .25), WOOD, .03).move(0, -.08, -.3), stitches([(x, -.165, -.12) for x in (-HALF, HALF)], "plum", .16, .018))
    lights = [tall_window(high, view).move(x, DEEP - .03, .72) for x, high, view in ((-3.95, 1.9, bay), (0, 1.98, town), (3.95, 1.9, heights))]
    return join([part.move(0, DEEP) for part in across], sides, ends, edge, lights)


def column(colour):
    """A crystal column inside the wall, where it is not in the way of furniture."""
    foot = lathe([(.36, 0), (.39, .05), (.3, .17)], TRIM, WOOD, 12)
    return join(crystal(HIGH - .25, colour, .26), foot)


def eye():
    """The large eye of a friend who looks through the telescope. It looks up."""
    return join(ball(.085, "white", ENAMEL, 14), ball(.05, "sea", ENAMEL, 12).scale(1, 1, .5).move(0, 0, .066), ball(.028, "ink", ENAMEL, 10).scale(1, 1, .5).move(0, 0, .084))


def wrennas_corner():
    """A shelf on the wall with everything that Wrenna needs for flying. The player can't take it away."""
    board = join(box(.9, .26, .05, "birch", round=.02), [box(.05, .2, .16, "birch", round=.015).move(x, .02, -.15) for x in (-.34, .34)])
    goggles = [join(lathe([(.075, 0), (.088, .014), (.08, .05)], "walnut", WOOD, 14), lathe([(.062, .05), (.06, .057)], "sky", ENAMEL, 14)).turn(x=74).move(x, -.03, .15) for x in (-.28, -.1)]
    strap = tube([(-.37, .0, .14), (-.4, .07, .1), (-.19, .1, .08), (.02, .07, .1), (-.01, .0, .14)], .018, "coral", FELT, 5)
    glider = join(cutout([(-.2, .0), (0, .07), (.2, .0), (.05, -.02), (-.05, -.02)], .02, "cream", PAPER, 0).turn(x=70), tube([(0, -.12, 0), (0, .12, .02)], .012, "coral", PAPER, 4)).turn(z=20).move(.24, -.02, .13)
    return join(board, goggles, strap, glider, tube([(.24, 0, .05), (.24, 0, .12)], .012, "walnut", WOOD, 5))


def carpet():
    """Seen from nearby, so it has enough sides to look round."""
    return rug("rose", "plum", 1.7, sides=72)


def fish_of_light():
    """A fish that the magic lantern projects onto the walls. It swims to the right."""
    body = [(.3 * cos(a) * (1 if cos(a) > 0 else .8), .13 * sin(a)) for a in np.linspace(-2.7, 2.7, 15)]
    return join(cutout(body + [(-.42, .15), (-.36, 0), (-.42, -.15)], .006, "8FDCE8", GLOW, 0), cutout(disc(.022, .17, .035, 8), .009, "2F5F83", GLOW, 0))


def round_door():
    """The door to the town. The exit button shows a picture of it, which the Gallery makes with "--turn 8 --pitch 4"."""
    leaf = cutout(disc(.55, sides=28), .08, "coral", WOOD, .01)
    seams = [box(.022, .02, 2 * (.5 ** 2 - x * x) ** .5, "brick", WOOD, 0).move(x, -.045, -(.5 ** 2 - x * x) ** .5) for x in (-.32, -.11, .11, .32)]
    ring = tube([(x * .58, -.02, z * .58) for x, z in disc(1, sides=28) + [(1, 0)]], .085, "birch", WOOD, 10)
    return join(leaf, seams, ring, ball(.06, "honey", ENAMEL, 12).move(.3, -.09, -.02), cutout(disc(.13, 0, .16, 16), .1, "FFE9B5", GLOW, .01).move(0, -.012),
                tube([(x * .14, -.07, .16 + z * .14) for x, z in disc(1, sides=16) + [(1, 0)]], .025, "birch", WOOD, 6)).move(0, 0, .7)


SURFACES = {"Floor": floor, "BackWall": back, "MiddleWall": middle, "LeftWall": partial(side, True), "RightWall": partial(side, False)}
MODELS = {"Frame": frame, "Eye": eye, "FishOfLight": fish_of_light, "RoundDoor": round_door, "Carpet": carpet, "WrennasCorner": wrennas_corner, "CrystalLilac": partial(column, "lilac"), "CrystalMint": partial(column, "mint"), "CrystalSky": partial(column, "sky"), "CrystalRose": partial(column, "rose")}
COLUMNS = [("CrystalLilac", -HALF + .05), ("CrystalMint", -NICHE), ("CrystalRose", NICHE), ("CrystalSky", HALF - .05)]
ANSWERS = {"Wrennas_Corner": answer(.5, .4, "Hop", "Flutter", tags=["FurnitureProp"]), **{name: answer(HIGH - .1, .3, "Shake", f"BellFlower{note}", burst=("FFFFFF", "F7EBD3", "CDBFE0"), over=1.6)
         for name, note in (("CrystalLilac", 1), ("CrystalMint", 2), ("CrystalRose", 3), ("CrystalSky", 1))}}


def make(folder, wanted):
    home = folder / "Models/Lumenhall"
    home.mkdir(parents=True, exist_ok=True)
    for name in {**SURFACES, **MODELS}:
        if wanted and name not in wanted:
            continue
        dice.seed(name)
        if name in SURFACES:  # the front is completely visible, and each corner has its shade
            around_ = [maker() for other, maker in SURFACES.items() if other != name] + [frame()] + [column("lilac").move(x, DEEP + .12) for _, x in COLUMNS]
            write(home / f"{name}.glb", shade(SURFACES[name](), ground=False, neighbours=around_))
        else:
            write(home / f"{name}.glb", trim(shade(MODELS[name](), ground="Crystal" in name)))
    write_templates(folder / "Props/Lumenhall", ANSWERS, lambda name: f"Models/Lumenhall/{name.replace('_', '')}")


if __name__ == "__main__":
    folder_, *wanted_ = sys.argv[sys.argv.index("--") + 1:]
    make(Path(folder_), wanted_)
