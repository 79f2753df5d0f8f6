"""The bubble machine and its bubbles.

blender -t 2 -b --python art/kit/bubbles.py -- content/bubbles
/usr/bin/python3 art/kit/bubbles.py content/bubbles        draws only the picture of the bubble (needs python3-numpy)
"""
import sys
from pathlib import Path

import numpy as np

sys.path.insert(0, str(Path(__file__).parent))
from palette import PALETTE

SIZE = 256


def bubble():
    """The middle is as thin as breath. At the rim, all colours of the toy box run into each other."""
    y, x = (np.mgrid[:SIZE, :SIZE] - SIZE / 2 + .5) / (SIZE / 2 - 3)
    far, angle = np.hypot(x, y), np.arctan2(y, x)
    tones = np.array([list(bytes.fromhex(PALETTE[name])) for name in ("mint", "sky", "lilac", "rose", "honey", "mint")]) / 255
    where = (angle / (2 * np.pi) % 1 + .12 * np.sin(far * 5)) % 1 * (len(tones) - 1)
    low = where.astype(int)
    colour = tones[low] + (tones[(low + 1) % len(tones)] - tones[low]) * (where - low)[..., None]
    colour = colour * .75 + .25
    alpha = .22 + .76 * np.clip((far - .3) / .62, 0, 1) ** 2

    def shine(cx, cy, wide, high, turn, strength):
        u, v = (x - cx) * np.cos(turn) + (y - cy) * np.sin(turn), (y - cy) * np.cos(turn) - (x - cx) * np.sin(turn)
        return strength * np.clip(1.6 - 1.6 * np.hypot(u / wide, v / high), 0, 1)

    light = np.maximum.reduce([shine(-.42, -.46, .3, .14, -.78, .95), shine(-.1, -.68, .08, .06, 0, .9), shine(.44, .5, .2, .07, -.78, .6)])
    colour = colour + (1 - colour) * light[..., None]
    alpha = np.maximum(alpha, light) * np.clip((1 - far) * SIZE / 3, 0, 1)
    return np.round(np.dstack([colour, alpha]).clip(0, 1) * 255).astype(np.uint8)


def draw(folder):
    from interface_atlas import save_png
    save_png(Path(folder) / "Textures/Bubbles/Bubble.png", bubble())


def build(folder):
    from glb import shade, write_jointed
    from motion import spin
    from toykit import ENAMEL, FELT, PAPER, WOOD, Lump, around, ball, box, curve, dice, felt, join, lathe, rgb, save, tube

    def nightcap():
        """The machine wears it while it is idle. Its tip hangs down, pulled by a ball of wool."""
        path = curve([(0, 0, 0), (0, 0, .2), (.05, -.02, .4), (.2, -.05, .5), (.34, -.08, .4), (.38, -.09, .22)], 4)
        cap = tube(path, np.linspace(.25, .05, len(path)), "lilac", FELT, 12)
        band = np.floor(np.arange(len(cap.verts)) / 12).astype(int) % 4 < 2
        cap.colours[band] = rgb("cream")
        brim = [(x, y, .02) for x, y in around(14, .25)]
        return join(cap, tube(brim + brim[:2], .055, "plum", FELT, 8), ball(.1, "cream", FELT, 10).move(.38, -.09, .16))

    def wheel():
        """Six wands, which dip into the tub one after the other."""
        wands = []
        for i in range(6):
            tone = ("coral", "honey", "lilac")[i % 3]
            ring = [(x, 0, z + .47) for x, z in around(14, .13)]
            wands.append(join(tube([(0, 0, .05), (0, 0, .34)], .026, "cream", WOOD, 6), tube(ring + ring[:1], .032, tone, ENAMEL, 6)).turn(y=60 * i))
        return join(wands, ball(.1, "honey", ENAMEL, 10).scale(1, .7, 1))

    tub = lathe([(.3, .1), (.4, .14), (.47, .5), (.5, .54), (.46, .6), (.4, .56)], "teal", WOOD, 18).stripes(("teal", "3F978E"), 18, 1)
    hoops = [lathe([(r, z), (r + .025, z + .03), (r, z + .06)], "honey", ENAMEL, 18) for r, z in ((.41, .2), (.455, .4))]
    foam = felt([Lump((.16 * x, .16 * y, .55), .13, colour=("white", "E3F3F0")[i % 2]) for i, (x, y) in enumerate(around(7, 1.55))] + [Lump((0, 0, .56), .2, colour="white")], .06, .03)
    feet = [ball(.1, "walnut", WOOD, 8).move(.3 * x, .3 * y, .08) for x, y in around(3, 1, .5)]
    post = join(box(.14, .1, 1.0, "birch", WOOD, .03).move(0, .34, .45), tube(curve([(0, .36, 1.38), (0, .2, 1.44), (0, .02, 1.3), (0, 0, 1.22)], 4), .045, "birch", WOOD, 8))
    horn = lathe([(.05, 0), (.06, .12), (.13, .26), (.24, .36), (.22, .37), (.1, .28)], "coral", ENAMEL, 16).turn(y=-58).move(-.06, .34, 1.28)
    dice.seed("machine")
    shape = shade(join(tub, hoops, foam, feet, post, horn, wheel().bone("wheel").move(0, -.1, 1.12)))
    seconds = 3
    write_jointed(Path(folder) / "Models/Bubbles/Machine.glb", shape, {"wheel": (None, (0, -.1, 1.12))},
                  {"Turn": (seconds, lambda time: {"wheel": spin()(time / seconds)})}, spots={"Mouth": (-.34, .3, 1.45)})
    save(Path(folder) / "Models/Bubbles/Nightcap.glb", nightcap(), ground=False)


if __name__ == "__main__":
    arguments = sys.argv[sys.argv.index("--") + 1:] if "--" in sys.argv else sys.argv[1:]
    if "--" in sys.argv:
        build(*arguments)
    else:
        draw(*arguments)
