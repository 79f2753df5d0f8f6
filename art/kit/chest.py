"""What the editor of the room has beside its trays: the chest that takes props back, open and shut, the brush, and the glove that shows new players what
to do.

blender -b --python art/kit/chest.py -- content/lumenhall/Models/Editor
xvfb-run -a dotnet run --project tests/Gallery -c Release -- Models/Editor/ChestShut,Models/Editor/ChestOpen,Models/Editor/Brush content/lumenhall/Textures/RoomEditor/
xvfb-run -a dotnet run --project tests/Gallery -c Release -- Models/Editor/Glove content/lumenhall/Textures/RoomEditor/ --turn 8 --pitch 6

The game only uses the pictures: delete the models afterwards.
"""
import sys
from math import cos, pi, sin
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parent))
from props import *


def heart(size, colour):
    """Upright, seen from the front."""
    line = [(16 * sin(a) ** 3, 13 * cos(a) - 5 * cos(2 * a) - 2 * cos(3 * a) - cos(4 * a)) for a in np.linspace(0, 2 * pi, 22, endpoint=False)]
    return cutout([(x * size / 32, z * size / 32) for x, z in line[::-1]], .03, colour, FELT, .01)


def chest(is_open):
    """A toy chest of painted wood, lined with wool."""
    wide, deep, high = 1.2, .74, .6
    walls = [box(wide, .07, high, "teal").move(0, s * deep / 2) for s in (-1, 1)] + [box(.07, deep, high, "teal").move(s * wide / 2) for s in (-1, 1)]
    rim = [box(wide + .1, .1, .07, "birch").move(0, s * deep / 2, high) for s in (-1, 1)] + [box(.1, deep + .1, .07, "birch").move(s * wide / 2, 0, high) for s in (-1, 1)]
    wool = join(box(wide - .06, deep - .06, .1, "rose", FELT, .04).move(0, 0, .1), [box(.02, deep - .07, high - .02, "rose", FELT).move(s * (wide / 2 - .05)) for s in (-1, 1)],
                box(wide - .07, .02, high - .02, "rose", FELT).move(0, deep / 2 - .05))
    feet = [ball(.085, "birch", WOOD, 8).move(x * wide * .44, y * deep * .42, .02) for x in (-1, 1) for y in (-1, 1)]
    lid = join(box(wide + .1, deep + .1, .1, "teal", round=.045), box(wide - .1, deep - .1, .03, "rose", FELT).move(0, 0, -.02),
               [box(.1, deep + .13, .12, "birch").move(x * wide * .34, 0, -.01) for x in (-1, 1)])
    lid = lid.move(0, -(deep + .1) / 2).turn(x=-104 if is_open else 0).move(0, (deep + .1) / 2, high + .05)
    return join(walls, rim, wool, feet, lid, heart(.34, "honey").move(0, -deep / 2 - .045, high * .48))


def brush():
    """A brush that leans to the right, its head down."""
    handle = lathe([(0, .5), (.07, .52), (.085, .62), (.055, .95), (.075, 1.25), (.05, 1.36), (0, 1.38)], "coral", WOOD, 14)
    ring = lathe([(.1, .36), (.125, .38), (.115, .5), (.08, .54)], "honey", ENAMEL, 14)
    hair = lathe([(0, 0), (.06, .03), (.14, .16), (.135, .3), (.11, .38)], "cream", FELT, 14)
    return join(handle, ring, hair).scale(1, .7, 1).turn(y=38)


def glove():
    """A felt glove that points down to the left, since most of what new players have to tap is at the lower edge of the screen."""
    folded = [Lump((x, -.19, z), .088, (x + .01, -.06, z + .15), .1, "cream") for x, z in ((.055, .5), (.225, .475), (.385, .42))]
    hand = felt([Lump((.06, 0, .16), .25, (.11, .02, .4), .28, "cream", squash=(1, .6, 1)), Lump((-.13, -.02, .45), .125, (-.15, -.03, 1.04), .115, "cream"),
                 *folded, Lump((-.02, -.1, .2), .13, (-.3, -.16, .52), .1, "cream")], .024, .012)
    cuff = lathe([(.2, -.2), (.29, -.19), (.31, -.08), (.28, .02), (.2, .04)], "coral", FELT, 20).scale(1, .72, 1).move(.06)
    seam = stitches([(.06 + .315 * sin(a), -.227 * cos(a), -.08) for a in np.linspace(-1.4, 1.4, 7)], "cream", .07, .014)
    button = join(lathe([(.09, 0), (.1, .02), (.07, .045), (0, .035)], "honey", ENAMEL, 14), [ball(.015, "walnut", ENAMEL, 6).move(x, 0, .045) for x in (-.03, .03)]).turn(x=90).move(.16, -.175, .17)
    return join(hand, cuff, seam, button).scale(-1, 1, 1).turn(y=-142)


if __name__ == "__main__":
    folder = Path(sys.argv[-1])
    folder.mkdir(parents=True, exist_ok=True)
    save(folder / "ChestShut.glb", chest(False), ground=False)
    save(folder / "ChestOpen.glb", chest(True), ground=False)
    save(folder / "Brush.glb", brush(), ground=False)
    save(folder / "Glove.glb", glove(), ground=False)
