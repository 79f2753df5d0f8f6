"""Draws the pieces of the shimmer bar that no other view has, the badge for new items, and the background that dims the stage behind a gift.

/usr/bin/python3 art/kit/shimmer_pictures.py        (needs python3-cairo and python3-numpy)
"""
import numpy as np

import interface_atlas as atlas
from interface import rgb
from interface_atlas import ROOT, Sheet, piece, save_png

OUT = ROOT / "content/shimmer"
LONG, HIGH = 372, 26  # units of the screen


def filling(p):
    """Honey felt with a running stitch. The game cuts it off where the shimmer ends."""
    outline = lambda: p.round(0, 0, LONG, HIGH, HIGH / 2)
    atlas.face(p, outline, "honey", "felt")
    p.c.save()
    p.c.set_line_width(2.6)
    p.line([(12, HIGH / 2), (12, HIGH / 2)], "cream", 1)
    p.c.set_dash([9, 8])
    p.c.move_to(14, HIGH / 2)
    p.c.line_to(LONG - 14, HIGH / 2)
    p.c.set_source_rgba(*rgb("cream"), .9)
    p.c.set_line_width(2.8)
    p.c.stroke()
    p.c.set_dash([])
    p.c.restore()


def present(p, glows=False):
    """The gift at the end of the bar: wrapped, on a wooden ring."""
    p.piece(lambda: p.disc(38, 38, 38), "birch" if not glows else "honey", "wood", 6)
    p.fill(lambda: p.disc(38, 38, 30), "cream" if not glows else "FFE7A0")
    if glows:
        p.fill(lambda: p.disc(38, 38, 24), "FFF8E0")
    p.c.save()
    p.c.translate(38, 41)
    p.c.scale(.82, .82)
    atlas.icons.gift(p, ribbon="teal")
    p.c.restore()


def news(p):
    """The badge for new items: the bow of a gift."""
    def loop(side, inside=0):
        far = 31 - inside
        p.c.move_to(34, 30)
        p.c.curve_to(34 + side * 8, 12 + inside, 34 + side * (far - 1), 4 + inside, 34 + side * far, 22)
        p.c.curve_to(34 + side * far, 42 - inside, 34 + side * 10, 42 - inside * 1.2, 34, 33)
        p.c.close_path()

    p.piece(lambda: p.disc(34, 34, 34), "honey", "wood", 5)
    p.fill(lambda: p.disc(34, 34, 27), "cream")
    p.c.translate(2.4, 5.3)
    p.c.scale(.93, .93)
    for side in (-1, 1):
        p.piece(lambda: p.poly([(34 + side * x, y) for x, y in ((1, 34), (9, 33), (23, 54), (15, 55), (11, 62))]), "brick", "felt", 4)
    for side in (-1, 1):
        p.piece(lambda: loop(side), "coral", "felt", 4)
        p.fill(lambda: loop(side, 9), "brick")
    p.piece(lambda: p.round(26, 22, 16, 18, 7), "coral", "felt", 3)


def token(p):
    """The token that lies on the ground: a shining star in a golden ring. The flat star on green stands for quest givers."""
    p.piece(lambda: p.disc(34, 34, 34), "honey", "wood", 5)
    p.fill(lambda: p.disc(34, 34, 27), "6B4A78")
    for radius, colour in ((20, "8A6590"), (15, "B98FA0")):
        p.fill(lambda: p.disc(34, 34, radius), colour)
    p.fill(lambda: p.star(34, 34, 27), "FFE14D")
    p.fill(lambda: p.star(34, 34, 17), "white")


def halo(width, height, reach):
    """A soft edge of light around a bar of that size."""
    y, x = np.mgrid[:height, :width].astype(float)
    dx = np.maximum(0, np.abs(x - width / 2 + .5) - (width / 2 - reach * 1.6))
    dy = np.maximum(0, np.abs(y - height / 2 + .5) - (height / 2 - reach * 1.6))
    far = np.hypot(dx, dy) / (reach * 1.6)
    alpha = np.clip(1 - far, 0, 1) ** 1.7
    return np.dstack([np.full_like(x, 255), np.full_like(x, 226), np.full_like(x, 140), alpha * 210]).astype(np.uint8)


def dusk(size):
    """The rosy end of a day, with the light in the middle of the screen."""
    y, x = np.mgrid[:size, :size] / (size - 1) * 2 - 1
    far = np.clip(np.hypot(x, y) / 1.25, 0, 1)[..., None]
    near, edge = np.array([0xD6, 0x7F, 0x82]), np.array([0x74, 0x42, 0x68])
    smooth = far * far * (3 - 2 * far)
    return np.dstack([near + (edge - near) * smooth, 190 + 45 * smooth]).astype(np.uint8)


def soft(size):
    """A round shade or shine, which the game dyes."""
    y, x = np.mgrid[:size, :size] / (size - 1) * 2 - 1
    alpha = np.clip(1 - np.hypot(x, y), 0, 1)
    return np.dstack([np.full((size, size, 3), 255), 255 * alpha * alpha * (3 - 2 * alpha)]).astype(np.uint8)


def scrap(p):
    p.fill(lambda: p.round(3, 7, 26, 18, 4), "white")


if __name__ == "__main__":
    (OUT / "Textures/Shimmer").mkdir(parents=True, exist_ok=True)
    strip = Sheet(LONG, HIGH, (0, 0, 0, 0), 2, 256)
    filling(strip)
    save_png(OUT / "Textures/Shimmer/Filling.png", strip.pixels())
    save_png(OUT / "Textures/Shimmer/Halo.png", halo(LONG, 64, 16))
    save_png(OUT / "Textures/Shimmer/Dusk.png", dusk(128))
    save_png(OUT / "Textures/Shimmer/Soft.png", soft(128))
    paper = Sheet(32, 32, (0, 0, 0, 0), 1, 256)
    scrap(paper)
    save_png(OUT / "Textures/Shimmer/Scrap.png", paper.pixels())
    piece("Present", 76, 76, present, (8, 3, 8, 16))
    piece("PresentGlowing", 76, 76, lambda p: present(p, True), (8, 3, 8, 16))
    piece("Token", 68, 68, token, (8, 3, 8, 16))
    piece("News", 68, 68, news, (8, 3, 8, 16))
    atlas.WIDTH = 716
    atlas.write(OUT / "Sprites", "Shimmer", "Shimmer")
