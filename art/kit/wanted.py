"""Items that quest givers have lost, or want gathered: up to knee high, and of one strong colour each.

blender -t 2 -b --python art/kit/wanted.py -- content/quests [NAME...]
"""
import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parent))
from aloft import *
from animals import duck, snail
from cloth import swim_ring
from gardeners import teapot
from landmarks import watering_can


def captains_hat():
    """White cloth over a band of deep blue, with a golden anchor."""
    band = lathe([(.25, 0), (.26, .02), (.26, .14), (.25, .16)], "deep", FELT, 18)
    crown = lathe([(.25, .14), (.34, .22), (.37, .3), (.3, .37), (0, .4)], "white", FELT, 18)
    peak = lathe([(.27, 0), (.28, .02), (.2, .05)], "ink", ENAMEL, 18).scale(.95, .8, 1).turn(x=12).move(0, -.15, -.01)
    anchor = join(tube([(0, 0, -.09), (0, 0, .07)], .016, "honey", ENAMEL, 5), tube([(-.04, 0, .04), (.04, 0, .04)], .014, "honey", ENAMEL, 5),
                  tube([(.075 * cos(a), 0, .075 * sin(a) - .02) for a in np.linspace(pi, 2 * pi, 8)], .016, "honey", ENAMEL, 5), ball(.024, "honey", ENAMEL, 6).move(0, 0, .09))
    return join(band, crown, peak, anchor.scale(1.2).move(0, -.275, .1)).scale(1.1)


def straw_hat():
    brim = lathe([(.46, .015), (.47, .035), (.36, .05), (.2, .07)], "EBC163", PAPER, 22)
    crown = lathe([(.23, .05), (.235, .1), (.22, .22), (.16, .28), (0, .3)], "E3B04F", PAPER, 18)
    ribbon = lathe([(.238, .06), (.247, .07), (.242, .13), (.232, .14)], "coral", FELT, 18)
    bow = join([ball(.07, "coral", FELT, 7).scale(1.2, .5, .7).turn(y=18 * s).move(.075 * s) for s in (-1, 1)], ball(.034, "coral", FELT, 6))
    return join(brim, crown, ribbon, bow.move(0, -.26, .1)).turn(x=10).move(0, 0, .06)


def boot():
    """A rubber boot. The other three are still there."""
    shaft = lathe([(.13, .08), (.135, .2), (.15, .44), (.13, .45), (.12, .3)], "coral", ENAMEL, 18)
    toe = ball(.165, "coral", ENAMEL, 14).scale(.95, 1.35, .85).move(0, -.15, .13)
    heel = ball(.14, "coral", ENAMEL, 12).scale(1, 1, .9).move(0, 0, .13)
    sole = join(lathe([(.17, 0), (.18, .03), (.17, .06), (0, .06)], "ink", FELT, 18).scale(.98, 1.28, 1).move(0, -.15), lathe([(.15, 0), (.16, .03), (.15, .06), (0, .06)], "ink", FELT, 16))
    cuff = lathe([(.15, .4), (.168, .41), (.172, .47), (.152, .48), (.14, .44)], "cream", FELT, 18)
    return join(shaft, toe, heel, sole, cuff).turn(z=34).scale(1.15)


def key():
    """A key that is much too large to be lost."""
    bow = tube([(.17 * cos(a), 0, .17 * sin(a) + .68) for a in np.linspace(-pi / 2, 1.5 * pi, 19)], .058, "honey", ENAMEL, 9)
    stem = tube([(0, 0, .02), (0, 0, .5)], .055, "honey", ENAMEL, 10)
    band = lathe([(.07, .4), (.088, .42), (.088, .48), (.07, .5)], "coral", FELT, 12)
    teeth = [box(long, .085, .085, "honey", ENAMEL, .02).move(long / 2 + .03, 0, z) for long, z in ((.17, .03), (.12, .18))]
    return join(bow, stem, band, teeth).turn(x=-20, z=-24).move(0, 0, .04)


def spyglass():
    pieces = join(lathe([(.075, 0), (.08, .02), (.075, .26)], "coral", WOOD, 12), lathe([(.085, .24), (.09, .26), (.085, .3)], "honey", ENAMEL, 12), lathe([(.095, .28), (.1, .52)], "coral", WOOD, 12),
                  lathe([(.11, .5), (.115, .52), (.112, .58), (.09, .58), (0, .555)], "honey", ENAMEL, 12), lathe([(.06, -.06), (.065, -.04), (.06, .02)], "honey", ENAMEL, 10))
    return pieces.turn(x=52, z=28).move(-.06, .16, .13)


def scarf():
    """A scarf that slipped off a neck: still in a loop, both striped ends in front."""
    tones = "plum", "honey"
    loop = [(.25 * cos(a), .17 * sin(a) + .14, .1 + .05 * sin(a)) for a in np.linspace(0, 2 * pi, 25)]
    around_ = [tube(loop[i:i + 4], .085, tones[i // 3 % 2], FELT, 8) for i in range(0, 24, 3)]

    def end(long):
        bands = [box(.19, .125, .06, tones[i % 2], FELT, .025).move(0, -.06 - .11 * i) for i in range(long)]
        return join(bands, [tube([(x, -.11 * long, .035), (x * 1.1, -.11 * long - .11, .02)], .02, tones[(long - 1) % 2], FELT, 4) for x in (-.07, -.023, .023, .07)])
    knot = ball(.115, "plum", FELT, 10).scale(1.1, .9, .85).move(0, -.03, .12)
    return join(around_, knot, end(4).turn(z=-24).move(-.05, -.06), end(4).turn(z=32).move(.06, -.05, .01)).scale(1.15)


def glider():
    """A glider folded from a letter. It rests on its keel, nose up."""
    wings = [cutout([(0, -.46), (.4 * s, .3), (.05 * s, .2)], .035, ("sky", "AFD6E4")[s > 0], PAPER, 0).turn(x=90).turn(y=-16 * s).move(0, 0, .2) for s in (1, -1)]
    keel = cutout([(-.44, .2), (.22, .2), (.2, .02)], .035, "sea", PAPER, 0).turn(z=90)
    return join(wings, keel, ball(.06, "coral", FELT, 8).scale(1, 1, .35).move(.17, .1, .27)).scale(1.25).turn(x=-34, z=24).move(0, 0, .2)


# ---- items to gather: several of each lie about -------------------------------------------------------------------

def ticket():
    notch = [(.26, .15), (.26, .05), (.21, 0), (.26, -.05), (.26, -.15), (-.26, -.15), (-.26, -.05), (-.21, 0), (-.26, .05), (-.26, .15)]
    return join(cutout(notch, .035, "honey", PAPER, .01), star(.1, .05, "coral", PAPER).move(-.06, -.01), [tube([(.12, -.02, z), (.12, -.02, z + .045)], .009, "walnut", FELT, 4) for z in (-.12, -.045, .03)]).turn(y=-14, x=-20).move(0, 0, .22)


def mini_cloud():
    return join(felt([Lump((0, 0, .17), .15), Lump((.17, 0, .13), .11), Lump((-.17, .02, .13), .12), Lump((.05, -.06, .11), .12), Lump((-.06, 0, .25), .11)], .05, .03).paint("9CCBF0", ((0, 0, 0), (9, 9, 9))).fade("5E9BD0", .14, 0, .8),
                [ball(.018, "ink", ENAMEL, 5).move(x, -.175, .15) for x in (-.05, .07)], [ball(.032, "rose", FELT, 6).scale(1, .4, .7).move(x, -.165, .11) for x in (-.1, .12)])


def popcorn():
    """A striped bag that runs over."""
    bag = lathe([(.12, 0), (.125, .01), (.17, .28), (.16, .27)], "cream", PAPER, 12).stripes(("coral", "cream"), 12, 1)
    puffs = [felt([Lump((0, 0, 0), .05, colour="FBEFC9"), Lump((.05, 0, .02), .04, colour="F8E2A0"), Lump((-.03, .03, .03), .042, colour="FBEFC9")], .035, .02).turn(z=70 * i).move(x, y, z)
             for i, (x, y, z) in enumerate([(0, 0, .34), (.09, .02, .3), (-.08, .04, .3), (.02, -.1, .3), (-.06, -.07, .31), (.05, .1, .3)])]
    return join(bag, puffs).scale(1.1)


def suitcase():
    return join(box(.5, .2, .34, "coral", FELT, .05), [box(.05, .215, .355, "cream", PAPER, .01).move(x) for x in (-.14, .14)],
                tube([(-.09, 0, .34), (-.08, 0, .42), (.08, 0, .42), (.09, 0, .34)], .022, "walnut", WOOD, 6), ball(.06, "honey", PAPER, 8).scale(1, .2, 1).move(0, -.1, .17))


def cloud_candy():
    """Cotton candy on a stick."""
    floss = felt([Lump((0, 0, .34), .14, colour="F3B6C4"), Lump((.08, 0, .3), .1, colour="F7C9D2"), Lump((-.08, .02, .32), .1, colour="F7C9D2"), Lump((.02, -.04, .44), .1, colour="F3B6C4"), Lump((0, 0, .52), .05, colour="F7C9D2")], .05, .03)
    return join(floss, lathe([(.05, .24), (.018, 0), (0, -.01)][::-1], "honey", PAPER, 8))


THINGS = {
    "CaptainsHat": captains_hat, "ToyDuck": lambda: duck().scale(1.45), "Teapot": lambda: teapot("coral", .36),
    "SwimRing": lambda: swim_ring("honey", .3).turn(x=-62).move(0, 0, .34),
    "WateringCan": lambda: watering_can("coral").scale(1.15), "StrawHat": straw_hat, "FeltSnail": lambda: snail("coral").scale(1.35),
    "Spyglass": spyglass, "Scarf": scarf, "Glider": glider, "Boot": boot, "Key": key,
    "Ticket": ticket, "MiniCloud": mini_cloud, "Popcorn": popcorn, "Luggage": suitcase, "CloudCandy": cloud_candy
}

if __name__ == "__main__":
    room, *wanted = sys.argv[sys.argv.index("--") + 1:]
    folder = Path(room) / "Models" / "Quests"
    folder.mkdir(parents=True, exist_ok=True)
    for name, make in THINGS.items():
        if not wanted or name in wanted:
            dice.seed(name)
            places = [place for place in GROUNDS if any(name in file.read_text() for file in (Path(room) / "Quests").glob(f"*/{place}.asset.json"))]
            save(folder / f"{name}.glb", check_contrast(name, make(), places))
