"""The gift for a full shimmer bar, and everything that surrounds it while it is opened.

blender -b --python art/kit/gifts.py -- content/shimmer/Models/Gifts
"""
import sys
from math import cos, pi, sin
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parent))
from glb import write, write_jointed
from toykit import *

WIDE, HIGH, LID = .64, .5, .13  # metres: the box, and how far the lid overlaps it


def wall(colour, ribbon):
    """One side, seen from the front: paper with a band, and dots on it."""
    half = WIDE / 2
    sheet_ = box(WIDE, .035, HIGH, colour, PAPER, .012).move(0, .0175)
    band = box(.13, .02, HIGH, ribbon, FELT, .008).move(0, -.006)
    dots = [cutout(disc(.032, x * half, z * HIGH, 10), .014, mix(colour, "white", .15), PAPER, .004).move(0, -.004)
            for x, z in ((-.72, .2), (-.42, .46), (-.72, .72), (.72, .2), (.42, .46), (.72, .72))]
    return join(sheet_, band, dots)


def lid(colour, ribbon):
    top = box(WIDE + .07, WIDE + .07, LID, colour, PAPER, .03, 2)
    bands = [box(*size, LID + .012, ribbon, FELT, .012) for size in ((.13, WIDE + .086), (WIDE + .086, .13))]
    return join(top, bands)


def bow(ribbon):
    """Two filled loops, two tails and a button that holds them."""
    def strip(points, radii, wide):
        return tube(curve(points, 4), radii, ribbon, FELT, 7).scale(1, wide, 1)

    outline = [(0, 0, .03), (.13, 0, .17), (.27, 0, .2), (.32, 0, .1), (.2, 0, .02), (0, 0, .03)]
    inside = cutout([(x, z) for x, _, z in curve(outline, 4)][:-1], .05, mix(ribbon, "ink", .12), FELT, .01)
    loop = join(strip(outline, .03, 2.3), inside)
    tail = strip([(0, 0, .03), (.1, -.02, .05), (.2, -.04, .01), (.3, -.05, .03)], .022, 3).turn(z=-38)
    sewn = stitches([(x, -.075, z) for x, _, z in [(.05, 0, .08), (.13, 0, .165), (.24, 0, .205), (.31, 0, .15)]], "coral", .03, .008)
    button = join(ball(.075, "honey", ENAMEL, 14).scale(1, .5, 1), [ball(.012, "walnut", ENAMEL, 6).move(x, -.036, z) for x in (-.02, .02) for z in (-.02, .02)])
    right = join(loop, tail, sewn)
    return join(right, right.copy().scale(-1, 1, 1), button.turn(x=-55).move(0, -.05, .085))


def gift(colour=mix("coral", "plum", .3), ribbon="teal"):
    """A closed gift. The sides are hinged at their lower edges. The lid lies on them, and the bow on the lid.

    The colours are equally bright, and hardly darker than the sun behind the gift. Otherwise, a gift that moves would flash, which can cause seizures.
    """
    half = WIDE / 2
    sides = [wall(colour, ribbon).move(0, -half).turn(z=turn).bone(name) for name, turn in (("front", 0), ("right", 90), ("back", 180), ("left", 270))]
    floor = box(WIDE - .05, WIDE - .05, .03, mix(colour, "ink", .3), PAPER, .01)
    return join(floor, sides, lid(mix(colour, "white", .05), ribbon).move(0, 0, HIGH - LID + .06).bone("lid"), bow(ribbon).move(0, 0, HIGH + .06).bone("bow"))


JOINTS = {
    "front": (None, (0, -WIDE / 2, 0)),
    "right": (None, (WIDE / 2, 0, 0)),
    "back": (None, (0, WIDE / 2, 0)),
    "left": (None, (-WIDE / 2, 0, 0)),
    "lid": (None, (0, 0, HIGH - LID + .06)),
    "bow": ("lid", (0, 0, HIGH + .06))
}


def petals(count, inner, outer, wide, colour, start=0):
    """Strips of paper around a middle, broad and round at their ends."""
    tip = [(outer - wide + wide * cos(a), wide * sin(a)) for a in np.linspace(-pi / 2, pi / 2, 9)]
    strip = cutout([(inner, -wide * .3), *tip, (inner, wide * .3)], .03, colour, PAPER, .008)
    return [strip.copy().vary(.02).turn(y=-(start + i * 360 / count)) for i in range(count)]


def scallops(radius, count, colour, thick=.04):
    """A round plate with a wavy edge."""
    turns = np.linspace(0, 2 * pi, count * 6, endpoint=False)
    far = radius * (1 + .035 * abs(np.sin(turns * count / 2)))
    return cutout(list(zip(far * np.cos(turns), far * np.sin(turns))), thick, colour, PAPER, .01)


def seam(radius, y):
    return stitches([(radius * cos(a), y, radius * sin(a)) for a in np.linspace(0, 2 * pi, max(13, int(radius * 66)))], "coral", .05, .008)


def sun():
    """The background of a gift, and later of its contents. Not much brighter than both, see `gift`."""
    long, short = petals(10, .3, 1.02, .1, mix("honey", "brick", .3)), petals(10, .3, .8, .085, mix("rose", "brick", .35), 18)
    return join(long, [petal.move(0, -.02) for petal in short], scallops(.52, 20, mix("honey", "brick", .2)).move(0, -.045), seam(.44, -.07))


def beams(count=14, far=3.4):
    """Rays of light that reach over the whole screen. The game draws them half transparent."""
    strips = []
    for i in range(count):
        a, half = i * 2 * pi / count, pi / count * .52
        strips.append(Shape([(0, 0, 0), *((far * cos(a + s * half), 0, far * sin(a + s * half)) for s in (-1, 1))], [(0, 1, 2), (0, 2, 1)], "white", PAPER))
    return join(strips)


def corner(side):
    """The path along both walls in a corner of a room."""
    right = side.turn(z=-45)
    return join(right, right.copy().scale(-1, 1, 1)).move(0, SIDE * .35)


SIDE, TALL = .6, .54  # metres: width and height of the walls in the corner


def room():
    """A corner of a room with skirting boards and a floor, which shows paints and patterns."""
    boards = [box(SIDE / 5, SIDE + .03, .05, "birch", WOOD, .01).vary(.06).move(SIDE * (i + .5) / 5, -SIDE / 2, -.05) for i in range(5)]
    side = join(box(SIDE + .03, .05, TALL, "cream", PAPER, .015).move(SIDE / 2, .025), box(SIDE - .02, .03, .075, "cream", WOOD, .012).move(SIDE / 2 + .01, -.01))
    return join(corner(side), join(boards).turn(z=-45).move(0, SIDE * .35))


def paint():
    """The surface of both walls. Each is as wide as one repetition of the texture."""
    low, high = .07, TALL - .02
    side = cutout([(0, low), (SIDE, low), (SIDE, high), (0, high)], .004, "white", PAPER, 0).move(0, -.003)
    side.grain = np.stack([side.verts[:, 0] / SIDE, (side.verts[:, 2] - low) / SIDE], 1)
    return corner(side)


def plate():
    """A plate for an item that is shown as a picture."""
    return join(scallops(.36, 16, "cream", .05), seam(.315, -.03))


def picture(radius=.29):
    """A round picture with the whole texture on it."""
    shape = cutout(disc(radius, sides=40), .004, "white", PAPER, 0)
    shape.grain = np.stack([.5 - shape.verts[:, 0] / radius / 2, .5 + shape.verts[:, 2] / radius / 2], 1)
    return shape


if __name__ == "__main__":
    folder = Path(sys.argv[-1])
    folder.mkdir(parents=True, exist_ok=True)
    write_jointed(folder / "Gift.glb", shade(gift(), ground=False), JOINTS, {"Rest": (1, lambda time: {})})
    save(folder / "Sun.glb", sun(), ground=False)
    save(folder / "Plate.glb", plate(), ground=False)
    write(folder / "Beams.glb", beams())
    write(folder / "Picture.glb", picture())
    save(folder / "Room.glb", room(), ground=False)
    write(folder / "Paint.glb", paint())
