"""The Garden: what stands where, the lawns and paths, the pond and the maze.

blender -b --python art/places/garden.py -- content/garden [Ground | names of models ...]
makes all models, or only the named ones, and writes the whole arrangement again.

Positions are (x, z) as in the game: x to the right, z away from the camera. `face` rotates a model like the kit's turn(z=...): at 0 it faces the
camera, at 90 it looks to the right.
"""
import json
import sys
from collections import Counter
from functools import partial
from math import cos, pi, radians, sin
from pathlib import Path

PLANS = Path(__file__).resolve().parent
sys.path.insert(0, str(PLANS.parent / "kit"))
from gardeners import *
from answers import answer, touched_on_model, carried, with_seats, write_templates, write_positions
from arrange import check_reachable, footprints, write_scenery, tidy, write_navigation
from errands import errands
from glb import trim, write
from ground import blocks, inside, loop, mottle, patch, paving, ring_paving, seam, shrink, slab
from motion import write_toy
import port  # noqa: F401 (adds the motions of the doors to MOTIONS)

GARDEN, TOWN, PROP = "Models/Garden/", "Models/Saltmere/", "Models/"
WEST, EAST, SOUTH, NORTH = -23, 23, -20.4, 19.6  # the limits of the walkable area
POND, POND_WIDE, POND_DEEP = (-15.6, .3), 3.9, 2.9
BRIDGE = POND[0], POND[1] + 1.55
MAZE, CELL = (0, 14), 1.55

# ---- the models -------------------------------------------------------------------------------------------

HIGH = "LilyPads", "Ladybirds", "Bees", "Dragonfly", "DuckFamily", "Frog"  # these are not shaded by a floor
MODELS = {
    # what grows
    "DaisiesCream": daisies, "DaisiesRose": partial(daisies, "rose"), "Poppies": poppies, "PoppiesHoney": partial(poppies, "apricot"),
    "Alliums": alliums, "AlliumsRose": partial(alliums, "rose"), "Lupins": lupins, "LupinsHoney": partial(lupins, ("honey", "cream", "apricot")),
    "TulipsCoral": tulips, "TulipsHoney": partial(tulips, "honey"), "TulipsLilac": partial(tulips, "lilac"), "Lavender": lavender,
    "HydrangeaSky": hydrangea, "HydrangeaRose": partial(hydrangea, "rose", .48), "HollyhockRose": hollyhock, "HollyhockHoney": partial(hollyhock, "F3C877", 1.7),
    "NodHoney": sunflower_nodding, "NodTall": partial(sunflower_nodding, "honey", 2.3, "walnut", 1.15), "NodSmall": partial(sunflower_nodding, "F2CE73", 1.45, "8D5A3C", .85),
    "NodCoral": partial(sunflower_nodding, "coral", 1.7, "plum", .95),
    "WillowTree": willow, "OrchardTree": apple_tree, "OrchardTreeHoney": partial(apple_tree, 2.7, "honey"), "BlossomTree": partial(apple_tree, 2.8, "coral", True),
    "Reeds": reeds, "Fern": fern, "Rhubarb": rhubarb, "Stump": stump, "TinyToadstools": tiny_toadstools, "TinyToadstoolsHoney": partial(tiny_toadstools, "honey"), "LilyPads": lily_pads, "LilyPadsSmall": partial(lily_pads, False),
    "TopiarySnail": topiary_snail, "TopiaryDuck": topiary_duck, "HedgeBall": hedge_ball,
    "ToadstoolTall": partial(toadstool, 1.25, "coral", 1.15), "ToadstoolHoney": partial(toadstool, .85, "honey", 1), "ToadstoolRose": partial(toadstool, 1.0, "D98A8F", .9), "ToadstoolSmall": partial(toadstool, .55, "coral", .7),
    "Toadhouse": toadstool_house, "Pumpkin": pumpkin, "PumpkinHoney": partial(pumpkin, .26, "honey"), "Carrot": carrot,
    # animals
    "Frog": frog, "DuckFamily": duck_family, "Bees": bees, "Dragonfly": dragonfly, "Hedgehog": hedgehog, "SpadeRobin": robin,
    # what gardeners build and leave lying about
    "FlowerArch": flower_arch, "WicketGate": wicket, "GardenSign": garden_sign, "TulipBarrow": tulip_barrow, "FallenTulips": fallen_tulips,
    "BedCabbages": bed_cabbages, "BedCarrots": bed_carrots, "BedPumpkins": bed_pumpkins, "SoftBed": soft_bed, "SoftBedHoney": partial(soft_bed, "honey"), "BedLeeks": bed_leeks, "BedStrawberries": bed_strawberries, "Wattle": wattle, "PicnicQuilt": picnic_quilt, "Croquet": croquet, "ColdFrame": cold_frame, "HoneyStand": honey_stand, "Sprinkler": sprinkler, "Ladybirds": ladybirds, "BeanTent": bean_tent, "ToolShed": tool_shed,
    "HarvestCart": harvest_cart, "StrawMan": straw_man, "RainBarrel": rain_barrel,
    "Teapot": great_teapot, "TeaTable": tea_table, "ChairLadder": chair, "ChairLadderHoney": partial(chair, "ladder", "honey", "coral"), "ChairHeart": partial(chair, "heart", "coral"),
    "ChairHeartLilac": partial(chair, "heart", "lilac", "plum"), "ChairSun": partial(chair, "sun", "honey", "rose"), "ChairArm": partial(chair, "arm", "plum"), "ChairPouf": partial(chair, "pouf", "sea"),
    "ChairLog": partial(chair, "log"), "ChairHigh": partial(chair, "high", "rose", "cream"), "ChairCrate": partial(chair, "crate", "birch", "teal"),
    "GlassHouse": glasshouse, "PottingBench": potting_bench, "DrippingCan": dripping_can, "LadderTree": ladder_tree, "AppleBasket": apple_basket, "Swing": swing,
    "LowHedge": low_hedge, "LowHedgeRose": partial(low_hedge, seed=1), "LowHedgePine": partial(low_hedge, seed=4), "LittleFountain": little_fountain, "FlowerClock": flower_clock, "BellLamp": bell_lamp,
    "BellLampRose": partial(bell_lamp, "F3B9B0"), "BellLampHoney": partial(bell_lamp, "F6D98A"), "BridgeOverPond": partial(arched_bridge, 7.5), "FishingSpot": fishing_spot, "SnailRace": snail_race,
    # for the layouts
    "PaperLanterns": paper_lanterns, "PaperMoon": paper_moon, "HarvestBasket": harvest_basket, "PlumBasket": partial(harvest_basket, 1),
}

# ---- the maze: cells counted from the south-west corner, and the cells that are connected --------------------

COLUMNS, ROWS = 7, 5
HEART = [(i, j) for i in (2, 3, 4) for j in (2, 3)]
OPEN = ["30-20-10-00", "10-11-01-02-03-04", "03-13-12", "13-14-24-34-33", "30-40-50-60-61-51-52-62-63-53", "63-64-54-44-34", "30-31-21", "31-41"]
DOORS = {((3, 0), (3, -1)), ((6, 4), (7, 4))}  # entrance from the clock, exit to the orchard


def maze():
    """The walls: (x, z, whether it runs north) of each piece of hedge."""
    connections = {frozenset((a, b)) for a in HEART for b in HEART} | {frozenset(pair) for pair in DOORS}
    for line in OPEN:
        cells = [(int(a), int(b)) for a, b in line.split("-")]
        connections |= {frozenset(pair) for pair in zip(cells, cells[1:])}
    out, (x0, z0) = [], (MAZE[0] - COLUMNS * CELL / 2, MAZE[1] - ROWS * CELL / 2)
    for i in range(COLUMNS + 1):
        for j in range(ROWS + 1):
            if j < ROWS and frozenset(((i - 1, j), (i, j))) not in connections:
                out.append((x0 + i * CELL, z0 + (j + .5) * CELL, True))
            if i < COLUMNS and frozenset(((i, j - 1), (i, j))) not in connections:
                out.append((x0 + (i + .5) * CELL, z0 + j * CELL, False))
    return out


def hedge_rows():
    """The same walls as long blocks, for the navigation mesh."""
    lines = {}
    for x, z, north in maze():
        lines.setdefault((north, round(x if north else z, 2)), []).append(z if north else x)
    for (north, across), places in lines.items():
        places.sort()
        start = places[0]
        for here, after in zip(places, places[1:] + [99]):
            if after - here > CELL * 1.1:
                a, b, w = start - CELL / 2 - .16, here + CELL / 2 + .16, .2
                corners = [(across - w, a), (across + w, a), (across + w, b), (across - w, b)]
                yield corners if north else [(z, x) for x, z in corners][::-1]
                start = after


# ---- paths, beds and lawns ----------------------------------------------------------------------------------

PATHS = {  # the middle of each path, and its width
    "gate": ([(0, -23), (-.1, -18), (.35, -14), (-.3, -9.6), (0, -5.4), (0, -4.4)], 2.3),
    "maze": ([(0, 4.4), (.25, 6.6), (0, 9.6)], 2.0),
    "pond": ([(-4.4, .2), (-7.2, .9), (-9.6, 1.8), (-12.1, 1.85)], 1.9),
    "glass": ([(4.4, 0), (7.6, -.5), (10.8, .2), (13.4, -.6), (16.3, -.6)], 1.9),
}
STEPS = {  # round stones in the grass
    "tea": [(3.4, -3.4), (5.6, -5.6), (8.2, -8.2), (11.2, -10.0)],
    "beds": [(-3.4, -3.4), (-5.8, -6.2), (-8.6, -8.6), (-11.8, -9.8)],
    "toadstools": [(-19.9, 1.9), (-21.0, 4.6), (-19.6, 7.6), (-17.2, 9.6)],
    "orchard": [(13.6, 1.2), (11.2, 4.2), (11.0, 7.6), (12.8, 10.4)],
    "home": [(-18.7, 15.0), (-17.0, 14.2), (-16.2, 14.0)],
    "back": [(6.6, 17.0), (8.6, 16.6), (10.8, 15.4)],
    "west": [(-2.6, 8.4), (-5.6, 8.6), (-8.6, 9.8), (-11.6, 11.6)],
}


DRIFTS = [  # carpets of daisies: position and size
    (-11.6, 7.6, 1.7), (-7.6, 11.6, 1.3), (8.2, 8.9, 1.5), (12.6, 8.2, 1.2), (21.0, -7.6, 1.4), (8.6, -6.4, 1.3), (-12.6, -6.9, 1.6), (7.0, -16.2, 1.3), (-6.6, -17.9, 1.4), (18.4, -4.9, 1.2), (21.6, 9.4, 1.3), (-22.0, 8.0, 1.0), (17.8, 14.9, 1.4),
    (-8.0, 17.0, 1.2), (-21.7, -6.2, 1.0), (12.0, -16.9, 1.0), (6.7, 1.6, 1.0), (-6.4, 2.6, .9)
]


MEADOWS = [  # long grass with poppies and cornflowers: position, size, and kind of flowers
    (-9.6, 3.9, 1.5, 0), (9.0, -1.9, 1.0, 1), (12.2, -8.6, 1.2, 0), (21.6, 1.9, .9, 1), (-21.9, 8.9, 1.0, 2), (-8.0, 13.3, 1.4, 1), (-14.6, 8.0, 1.3, 2), (-11.4, 17.5, 1.2, 0), (9.4, 9.0, 1.2, 2), (18.3, 9.2, 1.0, 0),
    (21.4, 17.6, 1.2, 1), (11.2, 16.6, .9, 2), (-21.8, -11.4, 1.0, 1), (-8.6, -18.4, 1.3, 2), (9.6, -19.0, 1.1, 0), (22.0, -12.0, 1.0, 2), (6.2, 7.4, 1.0, 0), (-5.6, -9.2, .9, 1), (13.0, 2.6, 1.0, 1), (-6.4, -1.9, 1.0, 2)
]


def arc(radius, low, high, count=9):
    return [(radius * cos(a), radius * sin(a)) for a in np.linspace(radians(low), radians(high), count)]


LOW, MIDDLE, TALL = ("DaisiesCream", "DaisiesRose", "Lavender", "TulipsCoral", "TulipsHoney", "Poppies"), \
    ("Poppies", "PoppiesHoney", "Lupins", "TulipsLilac", "HydrangeaRose", "AlliumsRose"), ("LupinsHoney", "Alliums", "HollyhockRose", "HollyhockHoney", "HydrangeaSky")
BEDS = [  # outline, number of clumps, height of the tallest row
    ([(-2.7, -14.3), (-4.6, -14.6), (-7.6, -13.6), (-8.2, -12.3), (-5.6, -12.3), (-2.8, -12.8)], 17, 2),
    ([(2.8, -14.4), (5.4, -14.6), (8.0, -13.4), (7.7, -12.2), (5.0, -12.3), (2.8, -12.8)], 16, 2),
    (arc(5.3, 118, 158) + arc(6.7, 155, 121), 13, 2),
    (arc(5.3, 22, 62) + arc(6.7, 59, 25), 13, 3),
    (arc(5.3, 192, 213, 6) + arc(6.7, 212, 193, 6), 7, 1),
    (arc(5.3, 327, 347, 6) + arc(6.7, 346, 328, 6), 7, 1),
    ([(-1.8, -5.9), (-3.6, -5.9), (-4.7, -7.4), (-3.4, -8.5), (-1.7, -7.9)], 12, 2),
    ([(1.9, -6.1), (3.7, -5.8), (5.0, -7.3), (3.5, -8.4), (1.9, -7.8)], 12, 2),
    ([(13.0, -19.5), (15.4, -19.1), (18.0, -19.3), (17.8, -20.4), (13.2, -20.5)], 12, 1),
    ([(-6.2, 19.2), (-3, 18.9), (3, 18.9), (6.0, 19.2), (6.0, 21), (-6.2, 21)], 26, 3),
    ([(-22.9, 6.2), (-21.6, 6.6), (-21.4, 9.6), (-22.8, 11.0), (-24.4, 9), (-24.2, 6.4)], 12, 3),
    ([(19.6, 6.4), (22.0, 6.2), (23.8, 8.2), (23.4, 9.4), (20.6, 8.6)], 12, 3),
    ([(20.6, -6.6), (22.6, -7.6), (24.0, -5.4), (23.0, -3.4), (21.4, -4.2)], 12, 3),
    ([(-23.8, -7.8), (-21.8, -7.6), (-20.9, -5.9), (-22.3, -4.2), (-24.4, -4.6)], 12, 3),
]


def flowers():
    """The plants of all beds, low in front and tall behind. Neighbours are always different."""
    out, chance = [], random.Random(12)
    for outline, count, top in BEDS:
        ring, taken = loop(outline, .3), []
        low, high = ring.min(axis=0), ring.max(axis=0)
        core = shrink(ring, .28)
        for _ in range(900):
            x, z = chance.uniform(low[0], high[0]), chance.uniform(low[1], high[1])
            if len(taken) < count and inside([(x, z)], core)[0] and all(math.dist((x, z), spot[:2]) > .56 for spot in taken):
                row = min(top - 1, int(top * (z - low[1]) / (high[1] - low[1]) + chance.uniform(-.2, .2)))
                kinds = [kind for kind in (LOW, MIDDLE, TALL)[max(0, row)] if all(kind != other[2] or math.dist((x, z), other[:2]) > 1.8 for other in taken)]
                kind = chance.choice(kinds or LOW)
                taken.append((x, z, kind))
                out.append((GARDEN + kind, round(x, 2), round(z, 2), chance.uniform(0, 360) if row < 2 else chance.uniform(-30, 30), round(chance.uniform(.9, 1.2), 2), .05))
    return out


# ---- what stands where: model, x, z, face, size, height -------------------------------------------------------


def placements():
    gate = [("WicketGate", 0, -20.5, 0), ("GardenSign", 2.5, -16.0, -6), ("Ladybirds", 0, 0, 0), ("FlowerArch", .3, -14.48, 0, .92), ("FallenTulips", -1.6, -18.2, 20),
            ("HydrangeaRose", 6.4, -19.6, 0), ("HydrangeaSky", -6.9, -19.8, 40, 1.1), ("TinyToadstools", 5.0, -19.3, 0)]
    beds = [("BedCabbages", -19.2, -12.7, 4, 1.15), ("BedCarrots", -15.3, -13.3, -3, 1.15), ("BedPumpkins", -18.9, -16.4, 2, 1.1), ("BedLeeks", -14.6, -16.7, 7, 1.05), ("BedStrawberries", -12.9, -19.0, -4), ("ToolShed", -20.9, -8.5, 14, 1.1),
            ("BeanTent", -11.7, -15.4, 20), ("HarvestCart", -11.4, -11.9, -28), ("HarvestBasket", -12.9, -10.6, 0), ("Rhubarb", -22.2, -14.9, 0), ("Rhubarb", -21.9, -18.7, 130, .85),
            ("Wattle", -20.4, -19.9, 3), ("Wattle", -17.7, -19.8, -4), ("Wattle", -22.7, -16.8, 86), ("Wattle", -15.2, -9.4, 5), ("Wattle", -9.5, -19.7, 6)]
    tea = [("PicnicQuilt", 15.4, -14.3, -6), ("TeaTable", 15.4, -13.9, -5), ("BlossomTree", 20.9, -10.6, 0, 1.1), ("AppleBasket", 10.3, -18.7, 40, .9),
           ("HydrangeaRose", 22.3, -18.4, 0), ("HydrangeaSky", 19.8, -19.7, 90, 1.1), ("Fern", 22.3, -16.9, 0), ("Croquet", 13.0, -4.9, 12)]
    pond = [("BridgeOverPond", *BRIDGE, 0), ("LilyPads", -17.5, -.35, 0, 1, -.07), ("LilyPadsSmall", -12.8, .4, 40, 1, -.07), ("LilyPadsSmall", -16.2, 2.7, -80, 1.1, -.07), ("WillowTree", -18.7, 4.0, 0, 1.1),
            ("Reeds", -19.7, -.9, 0, 1, -.05), ("Reeds", -12.2, -1.5, 70, .9, -.05), ("Reeds", -13.4, 3.1, 160, 1.1, -.05), ("Reeds", -18.6, -2.1, 200, .8, -.05), ("FishingSpot", -17.3, -3.4, 200), ("Dragonfly", -16.2, -1.4, 0),
            ("Fern", -20.5, .6, 40), ("Fern", -11.2, 3.6, 100, .9), ("HydrangeaSky", -20.9, -3.9, 0), ("Stump", -7.0, 5.6, 30)]
    glass = [("GlassHouse", 17.2, 2.4, -14, 1.08), ("PottingBench", 21.0, .6, -34), ("AppleBasket", 11.9, -3.4, 0), ("Rhubarb", 22.2, -1.6, 60, .8), ("Fern", 19.9, 4.6, 0), ("HydrangeaRose", 21.7, 3.6, 0), ("ColdFrame", 20.5, -2.4, -24), ("ColdFrame", 15.3, -2.7, 14, .95)]
    rings = [("Toadhouse", -19.6, 16.7, 24, 1.1), ("HydrangeaSky", -21.8, 14.6, 0), ("Fern", -17.7, 18.1, 0, 1.2), ("Fern", -21.9, 17.6, 70), ("Stump", -8.8, 18.7, 0), ("Fern", -9.8, 18.7, 20), ("Fern", -21.4, 12.6, 130, .9), ("TinyToadstools", -14.0, 11.4, 0), ("TinyToadstoolsHoney", -19.3, 13.9, 70), ("TinyToadstools", -16.6, 18.9, 140, 1.1), ("TinyToadstoolsHoney", -11.2, 15.4, 30), ("TinyToadstools", -21.6, 10.9, 220)]
    orchard = [("LadderTree", 11.4, 14.4, 12), ("OrchardTree", 19.0, 17.3, 60, 1.1), ("OrchardTreeHoney", 22.4, 12.7, 150), ("BlossomTree", 14.6, 18.5, 20), ("AppleBasket", 12.7, 12.0, 20), ("Wattle", 21.2, 19.3, 4), ("Fern", 10.3, 18.9, 0), ("TinyToadstoolsHoney", 19.9, 15.9, 0)]
    out = [(GARDEN + name, *rest) for name, *rest in gate + beds + tea + pond + glass + rings + orchard]
    kinds = "LowHedge", "LowHedgeRose", "LowHedgePine"
    out += [(GARDEN + kinds[(i * 7 + i // 3) % 3], x, z, 90 if north else 180 * (i % 2)) for i, (x, z, north) in enumerate(maze())]
    out += [(TOWN + "Butterfly", -5.2, -13.2, 0), (TOWN + "ButterflyTeal", 5.6, 5.2, 60), (TOWN + "Butterfly", -2.9, -6.8, 30, 1.5, .5), (TOWN + "ButterflyTeal", 2.4, -7.6, -40, 1.4, .45), (TOWN + "ButterflyTeal", -5.6, -2.6, 80, 1.4, .4), (TOWN + "Butterfly", 5.9, 1.6, 10, 1.5, .3), (TOWN + "Butterfly", 21.4, -4.8, 100),
            (TOWN + "ButterflyTeal", -21.6, -5.2, 20), (TOWN + "Butterfly", 2.4, 19.4, 30), (TOWN + "ButterflyTeal", -12.2, 13.4, 0), (TOWN + "Songbird", 8.4, 18.6, 30, 1, .9)]
    return out + flowers() + surroundings()


def surroundings():
    """Woods, fences and flower fields out of reach."""
    chance, out = random.Random(3), []
    for x in np.arange(-22.6, 23, 3.05):
        if abs(x) > 2.6:
            out.append((TOWN + "Picket", round(x, 2), -21.2, round(3 * sin(x), 1)))
    for side in (-1, 1):
        for i, z in enumerate(np.arange(-19.5, 19, 3.2)):
            x, kind = side * (25.0 + .5 * sin(z * 1.3 + side)), (i * 3 + side) % 4
            if kind in (0, 2):
                out.append((TOWN + "Hedge", x, z, 90 + 6 * sin(z * 2)))
            elif kind == 1:
                out += [(GARDEN + ("OrchardTree", "BlossomTree", "OrchardTreeHoney")[i % 3], x + side * .4, z, 35 * (i % 3 - 1), 1.15), (GARDEN + "Fern", x - side * .8, z + 1.1, 0)]
            else:
                out += [(GARDEN + ("HydrangeaSky", "HydrangeaRose")[i % 2], x, z - .7, 40 * i, 1.5), (GARDEN + ("HollyhockRose", "HollyhockHoney")[i % 2], x + side * .3, z + .8, 0, 1.2), (GARDEN + "HollyhockHoney", x, z + .1, 0, .95)]
    for i, x in enumerate(np.arange(-22, 23, 2.55)):
        if abs(x) > 6.6 and i % 4 != 2:
            out.append((GARDEN + "Wattle", x, 20.5 + .25 * sin(x), 5 * sin(x * 2)))
        elif abs(x) > 6.6:
            out.append((GARDEN + ("HydrangeaSky", "HydrangeaRose")[i % 2], x, 20.6, 0, 1.2))
    woods = TOWN + "TreePine", PROP + "tree", TOWN + "TreeApple", TOWN + "TreePink"
    for i in range(70):
        x, z = chance.uniform(-31, 31), chance.uniform(-22, 32)
        if (abs(x) > 27.2 or z > 28.6 and i % 2) and all(math.dist((x, z), spot[1:3]) > 2.6 for spot in out):
            out.append((woods[i * 5 % 7 % 4], round(x, 1), round(z, 1), chance.uniform(0, 360), round(chance.uniform(.95, 1.4), 2)))
    return [(name, round(float(x), 2), round(float(z), 2), round(float(face), 1), *(rest or [1]), round(float(land(np.array([x]), np.array([z]))[0]) - .03, 2)) for name, x, z, face, *rest in out]


INTERACTIVE_PROPS = [(name, x, z, face, size, answer) for answer, spots in {
    "Nod": [("NodSmall", -3.6, -13.7, 12, 1), ("NodSmall", -5.6, -13.3, 20, .95), ("NodSmall", -6.9, -13.5, 30, 1), ("NodCoral", -4.6, -13.9, 6, .85), ("NodSmall", 6.1, -13.9, -8, 1.05), ("NodSmall", 5.3, -13.3, -18, 1.05),
            ("NodSmall", 6.9, -13.1, -24, 1), ("NodHoney", 4.6, -14.0, -10, .9), ("NodTall", 19.4, 4.9, -20, 1.05), ("NodHoney", -21.4, -6.4, 30, 1), ("NodSmall", 8.9, 18.2, 0, 1), ("NodCoral", -8.3, 18.4, 10, 1.1)],
    "Wobble": [("ToadstoolTall", -18.1, 13.0, 0, 1), ("ToadstoolHoney", -17.6, 14.9, 40, 1), ("ToadstoolRose", -15.9, 16.2, 80, 1), ("ToadstoolSmall", -14.6, 16.3, 10, 1.1), ("ToadstoolTall", -13.0, 15.4, 120, .9),
               ("ToadstoolHoney", -12.2, 13.6, 70, .85), ("ToadstoolSmall", -12.6, 12.1, 0, 1.25), ("ToadstoolRose", -17.5, 11.3, 200, .95), ("ToadstoolSmall", -18.4, 11.8, 50, .8)],
    "Call": [("Frog", -17.5, -.35, 0, 1), ("DuckFamily", -14.3, -1.0, 0, 1), ("Hedgehog", 19.9, -16.3, -50, 1), ("SpadeRobin", -17.1, -14.6, 0, 1.1), ("SnailRace", -15.2, 13.2, 14, 1), ("Bees", 17.6, 11.6, 0, 1), ("Bees", -5.8, 4.6, 40, .8),
             ("Hive", 17.2, 11.9, 10, 1), ("Hive", 18.7, 12.9, -20, .85), ("TopiaryDuck", -6.4, 7.0, -30, 1), ("TopiarySnail", 9.7, -4.3, 40, 1)],
    "Grow": [("SoftBed", -8.0, -3.6, 0, 1.1), ("SoftBedHoney", -9.6, -3.0, 12, 1), ("SoftBedHoney", 8.0, 3.0, -8, 1.1), ("SoftBed", 9.4, 4.1, 10, 1)],
    "Ring": [("BellLamp", -3.2, -7.2, 0, 1), ("BellLampRose", 4.6, -17.9, 180, 1), ("BellLampRose", -3.9, 3.9, -40, 1), ("BellLampHoney", 3.8, 4.0, -140, 1), ("BellLamp", 11.0, -16.6, 20, 1), ("BellLampHoney", 19.9, -13.2, 160, 1), ("BellLampRose", -17.4, 16.9, 0, 1)],
    "Play": [("FlowerClock", 0, 0, 0, 1), ("Sprinkler", 17.7, -5.2, 0, 1), ("LittleFountain", -1.1, 14.6, 0, 1), ("StrawMan", -16.7, -10.6, 12, 1), ("Teapot", 11.6, -12.2, -20, 1), ("DrippingCan", 13.1, 5.5, 20, 1), ("TulipBarrow", -3.9, -16.7, 24, 1), ("HoneyStand", 15.0, 11.3, 10, 1),
             ("RainBarrel", -18.4, -8.5, 0, 1), ("RainBarrel", 14.2, 4.0, 0, 1), ("HedgeBall", 14.3, 1.2, 0, 1), ("HedgeBall", -1.7, 9.5, 0, 1), ("HedgeBall", 1.75, 9.5, 60, 1)],
    "Sit": [("Swing", 15.6, 14.9, -8, 1), ("ChairLadder", 13.2, -12.2, 10, 1), ("ChairHeart", 14.05, -12.2, -6, 1), ("ChairPouf", 14.9, -12.3, 0, 1), ("ChairSun", 15.75, -12.4, 4, 1), ("ChairHigh", 16.6, -12.45, -6, 1),
            ("ChairArm", 18.55, -14.0, -50, 1), ("ChairCrate", 12.1, -13.8, 55, 1), ("ChairLog", 14.75, -16.0, 16, 1), ("ChairLadderHoney", 17.45, -12.5, -10, 1), ("ChairHeartLilac", 16.0, -16.1, -14, 1), ("ChairPouf", 17.1, -16.4, -48, .9),
            ("ChairSun", 13.5, -16.25, 48, 1), ("Bench", 1.95, 5.25, -12, 1), ("Bench", -1.95, 5.25, 12, 1), ("Bench", 1.2, 15.75, 0, 1), ("Bench", -8.8, -.6, -54, 1), ("Bench", 7.4, 10.6, -20, 1)],
    "Carry": [("Pumpkin", -16.4, -17.8, 0, 1), ("Pumpkin", -19.9, -18.2, 70, .9), ("PumpkinHoney", -14.9, -11.4, 20, 1), ("PumpkinHoney", 3.6, -17.6, 0, 1), ("Carrot", -13.2, -13.3, 40, 1.15), ("Carrot", -13.7, -12.0, 110, 1.15),
              ("Carrot", -7.2, -16.6, -30, 1), ("WateringCan", -5.4, -9.6, 30, 1.15)],
    "Touch": [("CallerCoral", -20.94, -9.48, 12.5, 1.1), ("CallerTeal", -19.27, 15.96, 24, .79), ("Panes", 16.9, 1.2, -14, 1)]
}.items() for name, x, z, face, size in spots]

PETALS, LEAVES, EARTH, WATER = ("EFAFA6", "FFF3EF", "F6CFCB"), ("A3BC5C", "74944E", "C4D684"), ("8D6A55", "A9836A", "A3BC5C"), ("CDEBEE", "8CCBCB", "FFFFFF")
THINGS = with_seats({
    **{name: answer(high, .32, "Nod", "Rustle", near=1.7) for name, high in (("NodTall", 2.6), ("NodHoney", 2.2), ("NodSmall", 1.7), ("NodCoral", 2))},
    **{name: answer(high, wide, "Wobble", f"Squeak{note}", near=1.05) for name, high, wide, note in (("ToadstoolTall", 1.25, .5, 1), ("ToadstoolHoney", .9, .45, 2), ("ToadstoolRose", 1.05, .42, 2), ("ToadstoolSmall", .6, .32, 3))},
    "Frog": answer(.7, .4, "Hop", "Croak", near=2.6), "DuckFamily": answer(.7, 1.5, "Hop", "Quack"), "Hedgehog": answer(.6, .4, "Turn", "Snuffle", near=1.3), "SpadeRobin": answer(1.5, .35, "Fly", "Chirp", near=1.5),
    "GardenSign": answer(2.5, .3, "Wobble", "Creak"), "HarvestCart": answer(.9, .9, "Shake", "Rustle", burst=LEAVES, over=.8), **{name: answer(.6, .5, "Shake", "Rustle") for name in ("HarvestBasket", "AppleBasket", "PlumBasket")},
    **{name: touched_on_model(answer(.4, .7, "Squash", "Rustle", burst=LEAVES)) for name in ("BedCabbages", "BedCarrots", "BedPumpkins", "BedLeeks", "BedStrawberries")},
    "PaperMoon": touched_on_model(answer(2, .8, "Wobble", "Stars")), "PaperLanterns": touched_on_model(answer(2, .3, "Shake", "BellFlower1")),
    "Ladybirds": touched_on_model(answer(.2, .2, "Hop", "Squeak1")), "Croquet": touched_on_model(answer(.4, .5, "Shake", "KnockWood")),
    "TeaTable": touched_on_model(answer(1, 1, "", "Yum", burst=("E8C48A", "F7E1B6"), over=1.2)),  # it stands still, because friends sit at it
    "SnailRace": answer(.5, .9, "Dash", "Dash"), "Bees": answer(.75, .7, "Turn", "Buzz", near=1.6, foot=.8), "Hive": answer(1.1, .45, "Shake", "Buzz", burst=("F2B23E", "F6D98A")), "TopiaryDuck": answer(1.4, .5, "Hop", "Quack"),
    "TopiarySnail": answer(1.1, .5, "Squash", "Rustle", burst=LEAVES), **{name: answer(.3, .75, "Grow", "Sprout", burst=EARTH, over=.25, tags=["GardenFlowerDirt"]) for name in ("SoftBed", "SoftBedHoney")},
    **{name: answer(2.3, .35, "Wobble", f"BellFlower{note}") for note, name in enumerate(("BellLamp", "BellLampRose", "BellLampHoney"), 1)},
    "Sprinkler": answer(.8, .7, "Spray", "Gush", near=1.8, burst=WATER), "FlowerClock": answer(.7, .9, "Strike", "HourBells"), "LittleFountain": answer(1, .65, "Gush", "Gush", near=1.7), "StrawMan": answer(2.1, .4, "Dance", "Rustle"), "Teapot": answer(1.4, .7, "Clatter", "Clatter", near=1.6),
    "DrippingCan": answer(1.6, .5, "Wobble", "Drip", burst=WATER, over=1.1), "TulipBarrow": answer(1.2, .7, "Shake", "Rustle", burst=PETALS), "HoneyStand": answer(.9, .5, "Shake", "Clatter"), "RainBarrel": answer(.8, .36, "Squash", "Drip", burst=WATER),
    "HedgeBall": answer(1, .35, "Squash", "Rustle", near=.9),
    **{name: answer(2.6, .9, "Shake", "Rustle", burst=("E5705C", "B24A42", "A3BC5C"), over=2.1) for name in ("OrchardTree", "OrchardTreeHoney", "LadderTree")}, "BlossomTree": answer(2.6, .9, "Shake", "Rustle", burst=PETALS, over=2.2),
    "WillowTree": answer(2.9, .9, "Sway", "Rustle", burst=LEAVES, over=2.4), "BeanTent": answer(2.2, .7, "Shake", "Rustle", burst=LEAVES), "FlowerArch": touched_on_model(answer(2.6, 1.2, "Wobble", "Rustle", burst=PETALS, over=2.4)),
    **{name: touched_on_model(answer(.6, .3, "Wobble", "Rustle")) for name in MODELS if name.startswith(("Daisies", "Poppies", "Alliums", "Lupins", "Tulips", "Lavender", "Hollyhock", "Reeds", "FallenTulips"))},
    **{name: touched_on_model(answer(.6, .4, "Squash", "Rustle")) for name in MODELS if name.startswith(("Hydrangea", "Fern", "Rhubarb"))}, **{name: touched_on_model(answer(.2, .3, "Squash", "Squeak3")) for name in ("TinyToadstools", "TinyToadstoolsHoney")},
    **{name: touched_on_model(answer(.1, .4, "Wobble", "Drip")) for name in ("LilyPads", "LilyPadsSmall")}, "Dragonfly": touched_on_model(answer(.8, .3, "Turn", "Buzz")), "Stump": answer(.5, .45, "Wobble", "KnockWood"),
    "FishingSpot": touched_on_model(answer(1.2, .4, "Wobble", "Drip")), "PottingBench": touched_on_model(answer(1, .8, "Shake", "Clatter")), "ColdFrame": touched_on_model(answer(.5, .7, "Shake", "Clatter")),
    **{name: answer(1.2, .38, "Open", "KnockKnock") for name in ("CallerCoral", "CallerTeal")}, "Panes": answer(1.5, .8, "", "BellFlower3", burst=PETALS),
    "Swing": answer(1.9, .85, "Push", "Creak"),
    "Pumpkin": carried(.28, mass=1.2), "PumpkinHoney": carried(.23, mass=.9), "Carrot": carried(.24, (.26, .62), .4), "WateringCan": carried(.4, (.55, .34), .7)
}, MODELS)
WALK_THROUGH = "Bees", "Sprinkler", "Frog", "DuckFamily", "Hedgehog", "Pumpkin", "Carrot", "WateringCan"


def model_of(name):
    """The model of a prop. None if the prop only receives taps for a part of the scenery, such as the panes of the greenhouse."""
    return GARDEN + name if name in MODELS else TOWN + name if name in ("Hive", "WateringCan", "CallerCoral", "CallerTeal") else None


# ---- the shape of the land ------------------------------------------------------------------------------------


def smoothstep(value, low, high):
    t = np.clip((value - low) / (high - low), 0, 1)
    return t * t * (3 - 2 * t)


def pond(x, z):
    """Positive inside the pond: 1 in the middle, 0 at the edge."""
    return 1 - np.hypot((x - POND[0]) / POND_WIDE, (z - POND[1]) / POND_DEEP)


def land(x, z):
    """Flat lawns, banks around them, and a hollow for the pond."""
    edge = np.maximum.reduce([WEST - 1.4 - x, x - EAST - 1.4, 0 * x, (z - NORTH - .9) * 1.2])
    bank = smoothstep(edge, 0, 6) * (1.5 + .5 * mottle(np.stack([np.ravel(x), np.ravel(z)], 1) * .6).reshape(np.shape(x)))
    return bank - .45 * smoothstep(pond(x, z), -.015, .10)


LAWN = "9FBF60", "93B75B", "A9C46A", "98BD6C"
PIECES = "93C074", "A7C566", "86B45E", "9BC47C"  # mint, straw, moss and clover: neighbours are always different


TINTS = [((-16.6, -15.2), (7.2, 5.4), "B9BE72", .6), ((-15.3, 13.6), (3.9, 3.6), "84AE60", .8), ((16.4, 14.8), (7.4, 5.4), "9BBF58", .6), ((-15.6, .4), (5.6, 4.4), "8FBD78", .7)]  # straw, moss, long grass, damp


def quilt(x, z):
    """Coordinates of the large pieces from which the lawn is sewn. Whole numbers are seams."""
    return (x + z + .9 * np.sin(z * .35)) / 9.2 + .5, (x - z + .9 * np.sin(x * .31)) / 9.2 + .1


def quilting(lines):
    """Running stitches where the pieces of lawn meet."""
    out = []
    for axis in (0, 1):
        for whole_ in range(-5, 6):
            points = []
            for t in np.arange(-46, 46, .25):
                a, b = (whole_ - (.5, .1)[axis]) * 9.2, t
                x, z = ((a + b) / 2, (a - b) / 2) if axis == 0 else ((a + b) / 2, (b - a) / 2)
                for _ in range(4):  # find the wavy seam
                    off = quilt(x, z)[axis] - whole_
                    x, z = x - off * 4.6, z - off * 4.6 * (1 if axis == 0 else -1)
                points.append((x, z))
            points = np.array(points)
            for a, b in zip(points, points[1:]):
                x, z = a
                if abs(x) < 24.5 and -21 < z < 20.2 and math.hypot(x, z) > 5.3 and pond(x, z) < -.13 and not (abs(x) < 5.7 and 9.9 < z < 18.2) and not any(inside([(x, z)], line)[0] for line in lines):
                    stitch, side = (b - a) * .56, np.array([a[1] - b[1], b[0] - a[0]]) * .075
                    c = a + stitch
                    verts = [(*(a - side), .008), (*(c - side), .008), (*a, .022), (*c, .022), (*(a + side), .008), (*(c + side), .008)]
                    out.append(Shape(verts, [(0, 1, 3), (0, 3, 2), (2, 3, 5), (2, 5, 4)], "E9EFC0", PAPER))
    return out


def tulip_fields():
    """Ribbons of flowers along the bank behind the garden."""
    tones, out = ("coral", "honey", "rose", "cream", "lilac", "apricot", "white", "plum"), []
    for i, z in enumerate(np.arange(22.3, 28.4, .78)):
        for k, (x0, x1) in enumerate(((-31, -12.6), (-11.6, 1.0), (2.0, 13.4), (14.4, 31))):
            xs = np.arange(x0, x1, .4)
            rows = []
            for off, up in ((-.3, -.03), (-.14, .27), (.14, .27), (.3, -.03)):
                zs = z + off + .5 * np.sin(xs * .23 + k)
                rows.append(np.stack([xs, zs, land(xs, zs) + up + .06 * np.sin(xs * 5.1 + i) * (up > 0)], 1))
            ridge = sheet(rows, tones[(i + k * 3) % 8], FELT)
            ridge.colours = np.where((np.arange(len(ridge.verts)) // len(xs) % 3 == 0)[:, None], rgb("7FA35A"), ridge.colours)
            out.append(ridge.dapple(.4, .07))
    return out


def lawn_():
    cell = .5
    x, z = np.meshgrid(np.arange(-32.2, 32.3, cell), np.arange(-24.4, 34.5, cell))
    y = land(x, z)
    ground = sheet(np.stack([x, z, y], -1), LAWN[0], FELT)
    slope = np.gradient(y, cell)
    normal = np.stack([-slope[1], -slope[0], np.ones_like(y)], -1)
    ground.normals = (normal / np.linalg.norm(normal, axis=-1, keepdims=True)).reshape(-1, 3)
    flat = np.stack([x.ravel(), z.ravel()], 1)

    def blend(colours, other, amount):
        return colours * (1 - amount[..., None]) + rgb(other) * amount[..., None]

    tone = np.broadcast_to(rgb(LAWN[0]), (*x.shape, 3))
    tone = blend(tone, LAWN[1], smoothstep(mottle(flat).reshape(x.shape), 0, .7) * .7)
    tone = blend(tone, LAWN[2], smoothstep(mottle(flat * .8, 3).reshape(x.shape), 0, .7) * .75)
    tone = blend(tone, LAWN[3], smoothstep(mottle(flat * .7, 8).reshape(x.shape), .1, .8) * .6)
    for centre, (wide, deep), dye, much in TINTS:
        far = np.hypot((x - centre[0]) / wide, (z - centre[1]) / deep) + .07 * np.sin(np.arctan2(z - centre[1], x - centre[0]) * 5)
        tone = blend(tone, dye, smoothstep(far, 1, .82) * much)
    u, v = quilt(x, z)
    kind = (np.floor(u) * 3 + np.floor(v) * 5) % 4  # striped in one of two directions, chequered, or plain
    mown = np.select([kind == 0, kind == 2, kind == 3], [np.sin(5 * pi * u), np.sin(5 * pi * v), np.sin(5 * pi * u) * np.sin(5 * pi * v)], 0)
    hem = np.minimum.reduce([u % 1, 1 - u % 1, v % 1, 1 - v % 1]) * 6.5  # metres to the nearest seam
    for i, dye in enumerate(PIECES):
        tone = blend(tone, dye, smoothstep(hem, 0, .55) * .7 * (kind == i))
    tone = tone * (1 + .02 * np.where((np.floor(u) + np.floor(v)) % 2, 1, -1) + .06 * np.clip(mown * 2.5, -1, 1) * (np.abs(y) < .05))[..., None]
    tone = blend(tone, "96B855", smoothstep(y, .1, 1.2) * .6)
    tone = blend(tone, "5C8F94", smoothstep(pond(x, z), 0, .06))
    ground.colours = tone.reshape(-1, 3).copy()
    return ground


def ribbon(line, width):
    """The outline of a path."""
    path = curve([(*p, 0) for p in line], 5)[:, :2]
    along = np.gradient(path, axis=0)
    along /= np.linalg.norm(along, axis=1, keepdims=True)
    side = np.stack([-along[:, 1], along[:, 0]], 1)
    wide = (width / 2 + .09 * np.sin(np.arange(len(path)) * 1.3))[:, None]
    return np.vstack([path + side * wide, (path - side * wide)[::-1]])


def maze_paving():
    """A large stone in each cell of the maze, and two side by side between connected cells. No stone has to be cut to fit a corner."""

    def stone(x, z, wide, deep):
        corners = [(x + a * wide / 2 + dice.uniform(-.02, .02), z + b * deep / 2 + dice.uniform(-.02, .02)) for a, b in ((-1, -1), (1, -1), (1, 1), (-1, 1))]
        return slab(corners, .034, dice.choice(PEBBLES), cut=.12).vary(.02)

    lines = [[(int(i), int(j)) for i, j in route.split("-")] for route in OPEN]
    out, wide = [], .84
    for i, j in sorted({cell for line in lines for cell in line}):
        out.append(stone(MAZE[0] + (i - COLUMNS // 2) * CELL, MAZE[1] + (j - ROWS // 2) * CELL, wide - .05, wide - .05))
    for a, b in sorted({tuple(sorted(pair)) for line in lines for pair in zip(line, line[1:])}):
        x, z = (MAZE[0] + ((a[0] + b[0]) / 2 - COLUMNS // 2) * CELL, MAZE[1] + ((a[1] + b[1]) / 2 - ROWS // 2) * CELL)
        long, half = CELL - wide - .05, wide / 2 - .05
        out += [stone(x, z + side * wide / 4, long, half) if a[1] == b[1] else stone(x + side * wide / 4, z, half, long) for side in (-1, 1)]
    return out


PEBBLES = "F3E7D0", "EBD3C6", "E3E3CF", "F7EFDF", "EADCE0"


def paths():
    out = [patch(ribbon(line, width), .018, "EFE3C6", PAPER, .8, .07, .06, True, tone=.02) for line, width in PATHS.values()]
    ring = patch(arc(4.95, 0, 350, 40), .02, "EFE3C6", PAPER, .8, .07, .06, True, tone=.02)
    out += [patch([(16.3 + 1.75 * a, -.75 + 1.5 * b) for a, b in around(18)], .019, "EFE3C6", PAPER, .8, .07, .06, True, tone=.02), ring_paving(.2, 1.35, .62, PEBBLES, .034, .1).move(16.3, -.75)]
    hem = seam(arc(4.95, 0, 350, 40), .2, .03, "FFFDF4")
    middle = hem.verts[hem.faces].mean(axis=1)[:, :2]
    hem.faces = hem.faces[~np.any([inside(middle, ribbon(line, width)) for line, width in PATHS.values()], axis=0)]
    out += [ring, hem]
    for line, width in PATHS.values():
        hem = seam(ribbon(line, width), .16, .03, "FFFDF4")
        hem.faces = hem.faces[np.linalg.norm(hem.verts[hem.faces].mean(axis=1)[:, :2], axis=1) > 4.8]
        out.append(hem)
    out.append(patch([(-5.65, 9.9), (5.65, 9.9), (5.65, 18.1), (-5.65, 18.1)], .016, "EFE3C6", PAPER, .8, .05, .06, True, tone=.02))
    out += maze_paving()
    toadstools = np.array(arc(2.15, 0, 350, 30)) + (-15.2, 13.7)
    out += [patch(toadstools, .018, "E9DCC9", PAPER, .8, .07, .06, True, tone=.02), seam(toadstools, .16, .03, "FFFDF4"), ring_paving(1.15, 1.95, .62, PEBBLES, .034, .1).move(-15.2, 13.7)]
    for line, width in PATHS.values():
        out.append(paving(line[:-1] if len(line) > 5 else line, width * .74, .7, PEBBLES, .14, .034))
    for row, (radius, count) in enumerate(((3.3, 23), (4.1, 28))):
        for i in range(count):
            a, b = (2 * pi * (i + row / 2 + side) / count for side in (.03, .97))
            if dice.random() > .16:
                corners = [(r * cos(t), r * sin(t)) for r, t in ((radius, a), (radius + .68, a), (radius + .68, b), (radius, b))]
                out.append(slab(corners, .036, dice.choice(PEBBLES), cut=.14).vary(.02))
    round_ = lathe([(.36, -.03), (.355, .02), (.31, .035)], "white", PAPER, 11)
    for line in STEPS.values():
        path = curve([(*p, 0) for p in line], 20)[:, :2]
        distances = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(path, axis=0), axis=1))])
        for i, at in enumerate(np.arange(.2, distances[-1], .86)):
            x, z = (np.interp(at, distances, path[:, k]) for k in (0, 1))
            out.append(round_.copy().paint(PEBBLES[i * 3 % 5]).vary(.03).scale(dice.uniform(.85, 1.2), dice.uniform(.8, 1.05), 1).turn(z=i * 47).move(x + dice.uniform(-.1, .1), z + dice.uniform(-.1, .1)))
    return out


def earth():
    """The soil of the beds."""
    return [patch(outline, .05, "8DA863", FELT, .6, .12, .09, True, tone=.10, wall="8D6A55") for outline, *_ in BEDS] + [seam(outline, .12, .065, "F1EBC8") for outline, *_ in BEDS]


def water():
    """Four sheets of paper with scalloped rims, the darkest in the middle."""
    out, sides = [], 96
    angle = np.linspace(0, 2 * pi, sides + 1)

    def rim(share, waves, phase):
        far = share * (1 + .022 * np.abs(np.sin(angle * waves / 2 + phase)) + .018 * np.sin(angle * 3 + phase * 5))
        return np.stack([POND[0] + POND_WIDE * far * np.cos(angle), POND[1] + POND_DEEP * far * np.sin(angle)], 1)

    shares = 1.03, .80, .57, .32
    tones = "A9DCD2", "83C6C6", "62AEBB", "4C93AE"
    for i, tone in enumerate(tones):
        outer, level = rim(shares[i] + (.05 if i else 0), 26 - 5 * i, i), -.075 - .032 * i
        if i < 3:
            inner = rim(shares[i + 1], 26 - 5 * (i + 1), i + 1)
            rows = [np.column_stack([inner + (outer - inner) * t, np.full(sides + 1, level)]) for t in (1, .5, .07, 0)]
            strip = sheet(rows, tone, PAPER)
            strip.colours = np.repeat([rgb(tone), rgb(tone), rgb(tone) * .4 + .6, rgb(tone) * .3 + .7], sides + 1, axis=0)
        else:
            rows = [np.column_stack([np.array(POND) + (outer - POND) * t, np.full(sides + 1, level)]) for t in (1, .5, .01)]
            strip = sheet(rows, tone, PAPER)
        strip.normals[:] = 0, 0, 1
        strip.faces = strip.faces if np.cross(strip.verts[strip.faces[0, 1]] - strip.verts[strip.faces[0, 0]], strip.verts[strip.faces[0, 2]] - strip.verts[strip.faces[0, 0]])[2] > 0 else strip.faces[:, ::-1]
        out.append(strip)
    stones = []
    for i, a in enumerate(np.linspace(0, 2 * pi, 46, endpoint=False)):
        x, z = POND[0] + POND_WIDE * 1.05 * cos(a), POND[1] + POND_DEEP * 1.06 * sin(a)
        if abs(z - BRIDGE[1]) < 1.0:
            continue
        stones.append(ball(dice.uniform(.16, .27), mix("stone", ("cream", "lilac", "mint")[i % 3], dice.uniform(.15, .5)), PAPER, 7).scale(1.15, .9, .6).turn(z=i * 50).move(x, z, .02))
    return out + stones


def grass():
    """Tufts, clover and small daisies, thick along the edges and rare in the open."""
    chance = random.Random(21)
    blade = lathe([(.045, -.02), (0, .24)], "8FAE55", FELT, 3)
    tuft_ = join([blade.copy().vary(.1).turn(y=tilt).move(tilt / 600) for tilt in (-26, 0, 24)])
    daisy = [join(lathe([(.012, 0), (.012, .12)], "moss", FELT, 3), bloom(c, .085, 5).turn(x=20).move(0, 0, .13)) for c in ("white", "F6D5D2", "honey")]
    for flower_ in daisy:
        flower_.faces = flower_.faces[flower_.verts[flower_.faces].mean(axis=1)[:, 2] > .0]
    out, lines = [], [ribbon(line, width + .3) for line, width in PATHS.values()] + [loop(outline, .5) for outline, *_ in BEDS]
    for x, z in ((20.9, -10.6), (14.6, 18.5)):  # petals below the blossom
        for i in range(70):
            a, far = chance.uniform(0, 2 * pi), chance.uniform(.3, 2.6)
            petal = Shape([(0, 0, .03), (.07, .03, .045), (.12, 0, .03), (.07, -.04, .03)], [(0, 3, 2), (0, 2, 1)], ("F6CFCB", "FFF3EF", "EFAFA6")[i % 3], FELT)
            out.append(petal.turn(z=i * 50).move(x + far * cos(a), z + far * sin(a)))
    for k, (x, z, wide) in enumerate(DRIFTS):
        for i in range(round(15 * wide)):
            a, far = chance.uniform(0, 2 * pi), wide * chance.random() ** .7
            spot = x + 1.35 * far * cos(a), z + .8 * far * sin(a)
            if pond(*spot) < -.12 and math.hypot(*spot) > 5.2 and not any(inside([spot], line)[0] for line in lines):
                out.append(daisy[(k + (i % 7 == 0)) % 3].copy().scale(chance.uniform(.9, 1.5)).turn(z=i * 70).move(*spot))
    for x, z, wide, kind in MEADOWS:
        for i in range(round(50 * wide * wide)):
            a, far = chance.uniform(0, 2 * pi), wide * chance.random() ** .6
            spot, tall = (x + 1.25 * far * cos(a), z + far * sin(a)), chance.uniform(.75, 1.25) * (1.25 - .5 * far / wide)
            if any(inside([spot], line)[0] for line in lines) or any(math.dist(spot, other[1:3]) < .6 for other in INTERACTIVE_PROPS):
                continue
            if i % 4:
                out.append(blade.copy().paint(("8FAE55", "A9C46A", "7C9F4C", "C3CF7E")[i % 4]).scale(1.25, 1.25, 2.3 * tall).turn(x=chance.uniform(-14, 14), y=chance.uniform(-14, 14)).move(*spot))
            else:
                colour = (("coral", "white", "honey"), ("sky", "white", "lilac"), ("rose", "cream", "apricot"))[kind][i // 4 % 3]
                out.append(join(lathe([(.016, 0), (.012, .56 * tall)], "moss", FELT, 3), bloom(colour, .13, 5, "honey" if colour != "honey" else "plum").turn(x=24, z=chance.uniform(0, 360)).move(0, 0, .56 * tall)).move(*spot))
    for i in range(1150):
        x, z = chance.uniform(-25, 25), chance.uniform(-21, 21)
        spot = [(x, z)]
        if math.hypot(x, z) < 5.2 or pond(x, z) > -.12 or any(inside(spot, line)[0] for line in lines) or abs(x) < 5.6 and 10 < z < 18 or math.hypot((x - 15.4) / 4.4, (z + 14.3) / 3.2) < 1:
            continue
        if any(math.dist((x, z), other[1:3]) < .8 for other in INTERACTIVE_PROPS):
            continue
        if mottle(np.array(spot) * 1.6, 5)[0] < .02 + .35 * chance.random():
            continue
        out.append((daisy[int(x * .3 + z * .2) % 3] if i % 5 < 2 else tuft_).copy().turn(z=chance.uniform(0, 360)).move(x, z, 0))
    return out


# ---- writing ----------------------------------------------------------------------------------------------------


BORROWED = {"Hive": "hive", "Butterfly": "butterfly", "ButterflyTeal": "butterfly", "Songbird": "songbird", "Picket": "picket", "Hedge": "hedge", "TulipRows": "tulip_rows", "TulipRowsTeal": "tulip_rows"}


def shape_of(model, made={}):
    if model not in made:
        name = model.split("/")[-1]
        if name in MODELS:
            made[model] = MODELS[name]()
        else:
            import landmarks, places, street
            makers = {key: getattr(module, key) for module in (places, landmarks, street, sys.modules["props"]) for key in dir(module)}
            made[model] = makers[BORROWED.get(name, "tree" if name.startswith("Tree") else {"Bench": "bench", "WateringCan": "watering_can"}.get(name, name))]()
    return made[model]


def ground(folder, props):
    dice.seed("ground")
    floor = lawn_()
    beside = join([shape_of(model).copy().scale(size).turn(z=face).move(x, z, y) for model, x, z, face, size, y in props
                   if abs(x) < 27 and z < 23 and not any(key in model for key in ("Bridge", "Butterfly", "Dragonfly", "Ladybirds"))])
    lines = [ribbon(line, width + .3) for line, width in PATHS.values()] + [loop(outline, .5) for outline, *_ in BEDS]
    upper = join(paths(), earth(), quilting(lines), tulip_fields())
    shade(floor, ground=False, rays=20, neighbours=[beside])
    shade(upper, ground=False, rays=16, neighbours=[beside])
    pool = join(water())
    shade(pool, ground=False, rays=16, neighbours=[join([shape_of(GARDEN + "BridgeOverPond").copy().move(*BRIDGE)])])
    small = join(grass())
    out = []
    for label, shape in (("Ground", join(floor, upper)), ("Water", pool), ("Grass", small)):
        for (column, row), ((x, z), piece) in blocks(shape, 12.6, 11.8, (-37.8, -24.4)).items():
            name = f"{label}{column}{row}"
            write(folder / f"{name}.glb", piece)
            out.append({"model": GARDEN + name, "at": [round(x, 2), 0, round(z, 2)], "turn": 180, "size": 1})
    return out


# ---- data for the game: where friends can walk, sit, arrive and leave ----------------------------------------------

UNDERFOOT = ("FallenTulips", "LilyPads", "Reeds", "Dragonfly", "Ladybirds", "Butterfly", "Songbird", "LowHedge", "Bridge", "PicnicQuilt", "Croquet", "TinyToad", "Fern", "Daisies", "Poppies", "Tulips", "Lavender", "Lupins", "Alliums", "Hollyhock", "SoftBed")


def placed_foot(model, x, z, face, size):
    for foot in footprints(shape_of(model)):
        a, spots = radians(face), foot * size
        yield np.stack([x + spots[:, 0] * cos(a) - spots[:, 1] * sin(a), z + spots[:, 0] * sin(a) + spots[:, 1] * cos(a)], 1).tolist()


def within(x, z, margin=0):
    return WEST + margin < x < EAST - margin and SOUTH + margin < z < NORTH - margin


def obstacles(props):
    out = [list(corners) for corners in hedge_rows()]
    out += [loop(outline, 1.1).tolist() for outline, *_ in BEDS]
    for model, x, z, face, size, y in props:
        if within(x, z, -.8) and not model.split("/")[-1].startswith(UNDERFOOT):
            out += placed_foot(model, x, z, face, size)
    for name, x, z, face, size, answer in INTERACTIVE_PROPS:
        if "BellLamp" in name:
            out.append([(x + a, z + b) for a, b in around(6, .2)])
        elif answer != "Touch" and not name.startswith(WALK_THROUGH + ("SoftBed",)) and not any(inside([(x, z)], loop(outline, .5))[0] for outline, *_ in BEDS):
            out += placed_foot(GARDEN + name, x, z, face, size)
    edge = np.array([(POND[0] + POND_WIDE * 1.08 * cos(a), POND[1] + POND_DEEP * 1.1 * sin(a)) for a in np.linspace(0, 2 * pi, 40)])
    for side in (-1, 1):  # the water on both sides of the bridge, and its rails, which end on the lawn
        line = BRIDGE[1] + side * .84
        out.append([(BRIDGE[0] + x, line + z * side) for x, z in ((-3.55, 0), (3.55, 0), (3.55, .1), (-3.55, .1))])
        shore = edge.copy()
        shore[:, 1] = np.maximum(shore[:, 1], line) if side > 0 else np.minimum(shore[:, 1], line)
        out.append([tuple(p) for i, p in enumerate(shore) if math.dist(p, shore[i - 1]) > .05])
    return out


def outline():
    return [(WEST, SOUTH), (EAST, SOUTH), (EAST, NORTH), (WEST, NORTH)]


def spot(x, z, face=0):
    return {"at": [x, 0, z], "turn": (180 - face) % 360}


STROLL = [(-1.2, -13.2), (4.4, -10.4), (-4.2, -10.6), (.8, -7.3), (3.6, -2.4), (-3.4, 2.2), (-8.4, -6.4), (-13.6, -8.4), (-8.9, -15.6), (-13.3, -14.6), (9.8, -8), (10.2, -17.3), (20.4, -17.6), (9.4, -2.2), (13.4, -4.2), (18.2, -4.8),
          (9.6, 7.4), (14.6, 9.4), (21.2, 15.4), (13.4, 16.9), (7.6, 17.8), (0, 8.0), (-9.2, 4.6), (-15.6, 1.85), (-10.8, 9.6), (-15.2, 10.2), (-9.2, 15.6), (-21.4, 2.6), (-19.8, -2.6), (.5, 14.7), (6.6, 7.4), (8.4, 2.2)]

QUESTS = [  # 2.5 m off the paths; the lost item may only be where it is out of view while the quest giver speaks
    ((7.8, -16.8, -20), [(20.9, -14.6), (-6.6, -16.4), (13.8, -1.2)]),
    ((-9.6, -17.4, 20), [(-21.4, -13.4), (3.0, -12.0), (-10.8, -1.8)]),
    ((-9.0, 7.0, 30), [(-20.6, 10.8), (-21.6, 4.2), (2.4, 3.0)]),
    ((18.6, -7.8, -40), [(22.2, -12.4), (9.6, -5.6), (12.0, -18.6)]),
    ((9.2, 11.8, -30), [(22.0, 10.2), (10.2, 1.4), (-3.6, 7.2)]),
]
TRAILS = {  # the start, its rotation, and the side on which an object stands; two routes from there
    "Tansy": [
        ((-6.2, -9.8, 30, 180), [
           [(-7.6, -7.6), (-9.8, -6.4), (-12.4, -5.2), (-16.6, -4.8), (-18.2, -4.6), (-19.8, -3.2), (-21.4, -0.6), (-21.6, 3.4)],
           [(-5, -9.3), (-2.8, -9.0), (-1.2, -8.3), (1.4, -8.3), (3.3, -9.1), (5.8, -9.4), (9.4, -7.2), (12.6, -5.2), (15.4, -5.8)]]),
        ((6.4, 5.9, -20, 180), [
           [(7.4, 7.6), (10, 7.4), (12.3, 8.3), (14.5, 9.7), (16.4, 10.2), (18.2, 10.55), (19.8, 11.2), (20.5, 13.2), (21.1, 15.5)],
           [(4.8, 7.9), (2.2, 8.5), (-3.4, 8.8), (-6.2, 9), (-9.6, 11.2), (-10.6, 14), (-10.4, 17.2)]])],
    "Garrow": [
        ((7.8, -5, -30, 180), [
           [(9.6, -7), (11.2, -7.8), (10.6, -9.2), (8.6, -9.2), (6.6, -8.2), (4.6, -9.2), (3.2, -9.1), (1.4, -8.3), (-1.2, -8.3), (-2.8, -9.0), (-4.1, -8.9)],
           [(9.4, -7.5), (9.8, -9.4), (9.4, -11.9), (9.7, -14), (10.9, -15.3), (12.4, -16.4), (13.6, -18.1), (16.4, -18.4), (20.4, -17.2), (22, -13.6), (22.1, -10.6)]]),
        ((-4.8, .9, 20, 220), [  # on arrival, it is visible beside her portrait
           [(-7.3, -0.4), (-7.6, -2.6), (-9.4, -4.4), (-11.4, -6.2), (-13.8, -6), (-15.2, -5), (-17.6, -4.75), (-19.2, -4), (-20.4, -2.2)],
           [(-7, 2.2), (-9.8, 3.6), (-12.4, 4.8), (-12.6, 7.4), (-13.2, 9.4), (-15.4, 10), (-17.8, 10.2), (-19.2, 11.2), (-20, 12.4), (-20.6, 14.2), (-21.9, 17)]])]
}
SHIMMER = [
    [(3, [(.2, -15.2), (.1, -13.2)]), (4, [(0, -7.8), (0, -5.4)]), (5, [(2.2, -2.8), (6.6, -6.6), (9.9, -9.2)]), (3, [(0, 10.9), (-3.1, 10.9)]), (3, [(-4.65, 12.45), (-4.65, 15.55)])],
    [(7, [(-3.6, -2.4), (-5.6, -6), (-7, -7.5), (-8, -9.1), (-10, -9.6), (-12.4, -9.6)]), (5, [(-7.9, .9), (-9.9, 1.8), (-12.4, 1.85)]), (3, [(1.6, 14.2), (.4, 13.8)]), (3, [(0, 17.1), (3.1, 17.1)])],
    [(6, [(4.6, -.2), (8.6, -.6), (12.6, -1.4)]), (6, [(11.0, 2.6), (10.8, 7.6), (13.2, 10.0)]), (6, [(-2.0, 8.0), (-6.6, 9.0), (-10.6, 11.0)])],
]


def game_data(props):
    return {
        "walkable": outline(),
        "spawnPoints": {"GardenCenterSpawnPoint": spot(0, -3.9), "GardenTownAccessSpawnPoint": spot(0, -16.2, 180)},
        "waysOut": {"SaltmereBay": {**spot(0, -19.5), "gate": [[0, 0.7, 1, 3.6, 1.4, 1.6]]}},
        "lamps": [[x, z] for name, x, z, *_ in INTERACTIVE_PROPS if name.startswith("BellLamp")],
        "seats": [spot(x, z, face) for name, x, z, face, _, answer in INTERACTIVE_PROPS if answer == "Sit"],
        "stroll": STROLL,
    }


def placed(props):
    return [{"model": model, "at": [x, y, z], "turn": (180 - face) % 360, "size": size} for model, x, z, face, size, y in props]


def area(x, z):
    """One of nine areas, each as large as a view. Models at the edge belong to the nearest one."""
    return ("South", "", "North")[int(np.sign(round(z / 14))) + 1] + ("West", "", "East")[int(np.sign(round(x / 16))) + 1] or "Middle"


def write_interactive_props(folder):
    """Writes the templates and the positions of all props that react to the player. Props that can be carried keep their positions in saved games."""
    write_templates(folder / "Props/Garden", THINGS, model_of)
    children, count = [], Counter()
    for name, x, z, face, size, answer_ in INTERACTIVE_PROPS:
        count[name] += 1
        data = {"AssetReference": f"Props/Garden/{name}" if name in THINGS else f"Props/{name}"}
        high = -.1 if name == "DuckFamily" else -.05 if name == "Frog" else .05 if any(inside([(x, z)], loop(outline, .5))[0] for outline, *_ in BEDS) else 0
        if answer_ == "Carry":
            proxy = {"type": "AdventureModePropProxy", "_id": None, "_data": data}
        else:
            proxy = {"type": "GameObjectProxy", "_data": data | {"SerializeData": False, "Bounds": [0, 1, 0, 3, 2, 3]}}
        thing = {"name": f"{name}{count[name]}", "position": [x, high, z], "rotation": (180 - face) % 360, "components": [proxy]}
        children.append(thing | ({"scale": size} if size != 1 else {}))
    write_positions(folder / "Scenery/Garden/Things.template.json", children)


def make(folder, wanted):
    models, listed = folder / "Models/Garden", PLANS / "garden.json"
    models.mkdir(parents=True, exist_ok=True)
    for name in MODELS:
        if not wanted or name in wanted:
            dice.seed(name)  # the toy does not depend on what was made before it
            write_toy(models / f"{name}.glb", trim(shade(MODELS[name](), ground=name not in HIGH)))
    dice.seed("plan")
    props = [(*spot_, *(0, 1, 0)[len(spot_) - 3:]) for spot_ in placements()]
    plan = {"obstacles": obstacles(props), **game_data(props)}
    lists, reachable = errands([exit_["at"][::2] for exit_ in plan["waysOut"].values()], QUESTS, TRAILS, SHIMMER, INTERACTIVE_PROPS)
    spots = [spot_["at"][::2] for key in ("spawnPoints", "waysOut") for spot_ in plan[key].values()]
    check_reachable(plan["walkable"], plan["obstacles"], plan["spawnPoints"]["GardenCenterSpawnPoint"]["at"][::2], spots + plan["stroll"] + reachable, .34)
    if not wanted or "Ground" in wanted:
        for old in [*models.glob("Ground*.glb"), *models.glob("Water[0-9]*.glb"), *models.glob("Grass*.glb")]:
            old.unlink()
        floor = ground(models, props)
    else:
        floor = [thing for thing in json.loads(listed.read_text())["models"] if thing["model"].startswith((GARDEN + "Ground", GARDEN + "Water", GARDEN + "Grass"))]
    plan = {"models": floor + placed(props), **plan, **lists}
    listed.write_text(tidy(plan))
    write_navigation(folder, "Garden", plan)
    write_interactive_props(folder)
    write_scenery(folder, "Garden", plan["models"], area)


if __name__ == "__main__":
    folder_, *wanted_ = sys.argv[sys.argv.index("--") + 1:]
    make(Path(folder_), wanted_)
