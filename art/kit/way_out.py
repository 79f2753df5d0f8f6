"""Draws the icon of the button that quits the game.

/usr/bin/python3 art/kit/way_out.py        (needs python3-cairo and python3-numpy)
"""
import interface_atlas as atlas
from interface_atlas import ROOT, piece

OUT = ROOT / "content/travel/Sprites"


def door(p):
    """A wide open door, with the evening shining in."""
    p.fill(lambda: p.round(-20, -26, 40, 52, 9), "cream")
    p.fill(lambda: p.round(-13, -19, 26, 45, 3), "honey")
    p.fill(lambda: p.poly([(-13, -19), (3, -12), (3, 31), (-13, 26)]), "coral")
    p.fill(lambda: p.disc(-2, 9, 2.8), "cream")


if __name__ == "__main__":
    piece("Door", 68, 68, lambda p: (p.c.translate(34, 34), door(p)))
    atlas.WIDTH = 140
    atlas.write(OUT, "WayOut", "WayOut")
