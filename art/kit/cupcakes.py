"""The cupcakes that gifts contain when everything else has been won, and the particles of their trails.

blender -t 2 -b --python art/kit/cupcakes.py -- content/cupcakes
/usr/bin/python3 art/kit/cupcakes.py content/cupcakes        draws only the petal (needs python3-cairo and python3-numpy)
"""
import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parent))


def draw(folder):
    """The petal is white, so that the game can dye it."""
    import cairo
    import numpy as np
    from interface_atlas import save_png
    size = 64
    surface = cairo.ImageSurface(cairo.FORMAT_ARGB32, size, size)
    c = cairo.Context(surface)
    c.move_to(32, 60)
    c.curve_to(2, 44, 6, 8, 26, 6)
    c.curve_to(30, 6, 32, 10, 32, 14)
    c.curve_to(32, 10, 34, 6, 38, 6)
    c.curve_to(58, 8, 62, 44, 32, 60)
    c.set_source_rgb(.93, .93, .93)
    c.fill_preserve()
    c.clip()
    shade = cairo.RadialGradient(32, 30, 4, 32, 34, 32)
    shade.add_color_stop_rgb(0, 1, 1, 1)
    shade.add_color_stop_rgb(1, .86, .86, .86)
    c.set_source(shade)
    c.paint()
    pixels = np.frombuffer(bytes(surface.get_data()), np.uint8).reshape(size, size, 4)[..., [2, 1, 0, 3]].astype(float)
    alpha = np.maximum(pixels[..., 3:], 1) / 255
    pixels[..., :3] = np.minimum(255, pixels[..., :3] / alpha)
    save_png(Path(folder) / "Textures/Cupcakes/Petal.png", pixels.astype(np.uint8))


def build(folder):
    from glb import save
    from toykit import ENAMEL, FELT, PAPER, Lump, around, ball, cutout, dice, felt, join, lathe

    def cake(cup, cream):
        case = lathe([(.17, 0), (.18, .01), (.25, .22), (.24, .24)], cup, PAPER, 18).stripes((cup, "cream"), 18, 1)
        swirl = felt([Lump((0, 0, .27), .21), Lump((.1, .04, .31), .12), Lump((-.08, -.05, .33), .13), Lump((.02, -.01, .4), .14), Lump((-.01, .01, .51), .085)], .04, .015)
        return [case, swirl.paint(cream)]

    def blossom():
        petals = [ball(.075, "rose", FELT, 8).scale(1, .55, 1).move(x * .09, -.02, z * .09) for x, z in around(5, 1, .3)]
        return join(petals, ball(.05, "honey", FELT, 8).move(0, -.05)).turn(x=-38)

    def star():
        outline = [(x * r, z * r) for (x, z), r in zip(around(10), (.15, .07) * 5)]
        return cutout(outline, .07, "honey", ENAMEL, .02)

    kinds = {
        "Petals": join(cake("leaf", "F6CFC9"), blossom().move(0, -.04, .6)),
        "Stars": join(cake("deep", "AFD6E4"), star().move(0, 0, .68)),
        "Bubbles": join(cake("coral", "CFE8DC"), [ball(r, tone, ENAMEL, 10).move(x, y, z) for r, x, y, z, tone in
                                                  ((.07, 0, 0, .62, "lilac"), (.045, .12, -.1, .47, "rose"), (.05, -.13, -.07, .46, "mint"), (.035, -.01, -.17, .4, "honey"))]),
    }
    for name, shape in kinds.items():
        dice.seed(name)
        save(Path(folder) / f"Models/Cupcakes/{name}.glb", shape)


if __name__ == "__main__":
    (build if "--" in sys.argv else draw)(sys.argv[-1])
