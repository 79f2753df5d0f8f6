"""Draws the badges of the trays for which the player collects items: art/sprites/TrackIcons.

/usr/bin/python3 art/kit/track_icons.py && dotnet run --project art/atlas -- content/interface Atlases/TrackIcons        (needs python3-cairo and python3-numpy)
"""
import cairo

import interface_sheet as icons
from interface import rgb
from interface_atlas import ROOT, Sheet

OUT = ROOT / "art/sprites/TrackIcons"


def wing(p):
    """A wing of cut paper: long feathers below, shorter ones over them."""
    def feathers(size, dye):
        tips = [(25, -22), (22, -7), (14, 6), (3, 15)]
        for i, (x, y) in reversed(list(enumerate(tips))):
            def feather():
                c, (tx, ty) = p.c, (x * size, y * size)
                c.move_to(-22, 2)
                c.curve_to(-14, -18 + i * 4, tx - 18, ty - 7, tx, ty)
                c.curve_to(tx + 1, ty + 9, tx - 9, ty + 14, -16, 14)
                c.close_path()
            p.fill(feather, dye, -.05 * i)
    feathers(1.1, "white")
    feathers(.62, "sky")
    p.fill(lambda: p.disc(-19, 7, 8), "honey")


def lantern(p):
    p.c.new_path()
    p.c.arc(0, -17, 8, 3.3, 6.2)
    p.c.set_source_rgb(*rgb("cream"))
    p.c.set_line_width(5)
    p.c.stroke()
    p.fill(lambda: p.round(-15, -12, 30, 33, 9), "honey")
    p.fill(lambda: p.disc(0, 6, 8), "FFF3C4")
    p.fill(lambda: p.round(-19, -18, 38, 9, 4), "walnut")
    p.fill(lambda: p.round(-19, 18, 38, 8, 4), "walnut")


def comb(p):
    p.c.save()
    p.c.rotate(-.35)
    for i in range(6):
        p.fill(lambda: p.round(-23 + i * 8, -8, 5.5, 28, 2.7), "cream")
    p.fill(lambda: p.round(-27, -19, 54, 16, 7), "cream")
    p.fill(lambda: p.disc(-17, -11, 3), "coral")
    p.fill(lambda: p.disc(17, -11, 3), "coral")
    p.c.restore()


BADGES = {"CL_EditMode_Icon": ("plum", icons.sofa), "FlightShow_Icon": ("sea", wing), "LanternMaker_Icon": ("deep", lantern), "ManeStylist_Icon": ("moss", comb)}

if __name__ == "__main__":
    OUT.mkdir(parents=True, exist_ok=True)
    for name, (dye, draw) in BADGES.items():
        sheet = Sheet(100, 100, (10, 4, 10, 20), 2, 256)
        sheet.piece(lambda: sheet.disc(50, 50, 50), "birch", "wood", 7)
        sheet.piece(lambda: sheet.disc(50, 49, 40), dye, "felt", 2)
        sheet.c.translate(50, 49)
        draw(sheet)
        sheet.surface.write_to_png(str(OUT / f"{name}.png"))
