"""Saltmere Bay: where everything stands, and the ground under it.

blender -b --python art/places/saltmere.py -- content/saltmere [Models to make again ...]
Positions are (x, z) of the game, which are x and y here; turns count against the clock as in the kit, 0 faces the viewer.
"""
import json
import sys
from functools import partial
from pathlib import Path

from mathutils import Vector
from mathutils.geometry import convex_hull_2d

HERE = Path(__file__).resolve().parent
sys.path.insert(0, str(HERE.parent / "kit"))
from glb import write
from ground import *
from town import *

PINE, PINK = ("pine", "moss"), ("coral", "rose")

# ---- models ---------------------------------------------------------------------------------------------

SHARED = {  # these stand in content/props
    "bench": bench, "lantern": lantern, "gazebo": gazebo, "crate": crate, "barrel": barrel, "boat": boat, "tree": tree,
    "bush": bush, "gift": gift,
}


def garland(length):
    return bunting((-length / 2, 0, 2.2), (length / 2, 0, 2.2), length * .065, round(length * 2))


def tile_of_sea(shallow="mint", far="sea"):
    """Ten rows of paper scales; they repeat in both directions."""
    return waves(7.6, 6.2, .62, shallow, far)


def hill(tone="leaf"):
    """A wide felt hill with a seam, for the distance."""
    dome = lathe([(1, 0), (.93, .12), (.75, .3), (.5, .43), (.25, .49), (0, .5)], tone, FELT, 28)
    return dome.scale(9, 7, 6).fade("honey", 0, 3, .18)


MODELS = {
    "Bakery": bakery, "Post": post, "ToyShop": toy_shop, "TeaHouse": tea_house, "Lighthouse": lighthouse,
    "CottageHoney": cottage, "CottageRose": partial(cottage, "F7D9CF", "plum", "teal", 2.9),
    "CottageSky": partial(cottage, "D6E6EA", "coral", "honey", 2.5),
    "TallLilac": tall_house, "TallMint": partial(tall_house, "CFE5D3", "teal", "coral", "curl"),
    "TallApricot": partial(tall_house, "FBDDB8", "brick", "deep", "step"),
    "FishStall": fish_stall, "FruitStall": fruit_stall, "YarnStall": yarn_stall, "CakeStall": cake_stall,
    "FlowerStall": flower_stall, "Fountain": fountain, "Well": well, "Laundry": laundry, "Signpost": signpost, "Cart": cart,
    "PotCoral": pot, "PotCream": partial(pot, "cream", "teal"), "PotRose": partial(pot, "rose", "lilac"),
    "Planter": planter, "PlanterLilac": partial(planter, ("lilac", "cream", "plum", "rose"), 1.6, "cream"),
    "CafeCoral": cafe, "CafeTeal": partial(cafe, "teal"), "Letterbox": letterbox,
    "Bollard": bollard, "Rope": rope, "Coil": coil, "Crane": crane, "LobsterPot": lobster_pot, "Buoy": buoy, "Rowboat": rowboat,
    "RowboatHoney": partial(rowboat, "honey"), "Trawler": trawler, "Gull": gull, "GullFlying": partial(gull, True),
    "RockA": rock, "RockB": partial(rock, 1.2, 2), "SailHoney": partial(boat, "honey"), "SailTeal": partial(boat, "teal"),
    "CrateApricot": partial(crate, .6, "apricot"), "BarrelCoral": partial(barrel, "coral"),
    "StripedPost": striped_post, "BeachGate": beach_gate, "HedgeArch": hedge_arch, "PalaceGate": palace_gate, "SkyStairs": sky_stairs,
    "FlightHoop": flight_hoop, "FlightHoopTeal": partial(flight_hoop, "teal", 1.9), "Windsock": windsock, "Grandstand": grandstand,
    "PennantCoral": pennant, "PennantTeal": partial(pennant, "teal"), "PennantHoney": partial(pennant, "honey"),
    "PennantLilac": partial(pennant, "lilac", 3.0),
    "KiteCoral": kite, "KiteTeal": partial(kite, "teal", "cream"), "Balloon": balloon, "Windwheel": windwheel,
    "CloudSmall": partial(cloud, 3.2, 2.4, 1), "CloudLarge": partial(cloud, 5.2, 3.8, 3),
    "Cabin": cabin, "CabinCoral": partial(cabin, "coral"), "Parasol": parasol, "Towel": towel, "Castle": castle, "Starfish": starfish,
    "TreePine": partial(tree, 2.9, PINE), "TreeApple": partial(tree, 2.4, PINE, "coral"), "TreePink": partial(tree, 2.0, PINK),
    "TreeTall": partial(tree, 3.2), "BushRose": partial(bush, .55, "moss", "rose"), "BushCream": partial(bush, .5, "pine", "cream"),
    "BushHoney": partial(bush, .5, "moss", "honey"), "Palm": palm,
    "Picket": picket, "GiantCoral": giant, "GiantRose": partial(giant, "rose", 1.5), "GiantHoney": partial(giant, "honey", 2.0, "walnut"),
    "GiantLilac": partial(giant, "lilac", 1.7), "Hive": hive, "Mushroom": mushroom, "CrystalMint": crystal,
    "CrystalRose": partial(crystal, 1.1, "rose", .22),
    "Bunting4": partial(garland, 4), "Bunting6": partial(garland, 6), "Bunting8": partial(garland, 8),
    "Sea": tile_of_sea, "SeaDeep": partial(tile_of_sea, "5FA9BC", "sea"), "Hill": hill, "HillMoss": partial(hill, "moss"),
}

PROPS_BY_NAME = SHARED | MODELS

# ---- where things stand ---------------------------------------------------------------------------------

PLACED = []  # (model, x, y, turn, size, height)


def put(model, *spots):
    """Each spot is (x, y), then maybe turn, size and height."""
    for spot in spots:
        x, y, turn, size, high = (*spot, *(0, 1, 0)[len(spot) - 2:])
        PLACED.append((model, x, y, turn, size, high))


def string(a, b, high=0):
    """Bunting from one post to another."""
    span = math.dist(a, b)
    length = min((4, 6, 8), key=lambda n: abs(n - span))
    put(f"Bunting{length}", ((a[0] + b[0]) / 2, (a[1] + b[1]) / 2, math.degrees(math.atan2(b[1] - a[1], b[0] - a[0])), span / length,
                             high + 2.2 - 2.2 * span / length))


def square():
    """The heart: compass, three shops, gazebo."""
    put("Bakery", (-4.9, 4.75, 12))
    put("Post", (-1.45, 5.5, 2))
    put("ToyShop", (1.95, 5.0, -10))
    put("gazebo", (-5.0, -.3))
    put("lantern", (-2.95, 3.35), (3.4, 2.6), (3.4, -2.9), (-3.3, -4.3))
    string((-2.95, 3.35), (3.4, 2.6))
    put("bench", (-3.1, -2.9, 215), (.7, 3.2, -14))
    put("TreePink", (-3.9, -5.7))
    put("BushHoney", (-1.9, -5.7), (-6.9, -3.0))
    put("BushRose", (3.55, 4.4), (-7.3, 2.2), (-2.9, 4.5, 0, .8))
    put("TreeApple", (-7.6, -2.4))
    put("tree", (-3.2, 7.9), (4.1, 8.0))
    put("TreePine", (.3, 8.3), (-6.6, 8.2))


def quay():
    """Boards along the water, boats, and the jetty with the crane."""
    put("Bollard", *[(5.45, y) for y in np.arange(-8.2, 9.4, 2.2)])
    put("Rope", *[(5.45, y) for y in np.arange(-8.2, 7.4, 2.2) if not -6.2 < y < -3.9])
    put("crate", (4.45, 1.45, 8, 1.03), (4.47, 1.42, 32, .78, .74))
    put("CrateApricot", (4.4, .62, -20))
    put("barrel", (4.85, -1.1))
    put("BarrelCoral", (4.3, -1.6))
    put("boat", (6.9, 1.4, 20, 1, -.45))
    put("SailHoney", (8.0, 5.4, -35, 1, -.45))
    put("Lighthouse", (9.8, 10.3))
    put("RockB", (8.4, 9.7, 0, 1, -.35), (11.2, 9.5, 90, .9, -.35), (10.0, 9.0, 200, .7, -.35))
    put("Crane", (17.6, -1.4, 180))
    put("Trawler", (13.2, 3.4, 70, 1, -.45))
    put("Rowboat", (10.2, -2.6, 75, 1, -.45))
    put("RowboatHoney", (9.0, -6.7, 100, 1, -.45))
    put("SailTeal", (20.8, 4.8, 40, 1.1, -.45))
    put("Buoy", (11.0, 6.9, 0, 1, -.45), (21.6, -1.0, 0, 1, -.45))
    put("LobsterPot", (14.0, -.2, 20), (14.2, .6, -30), (14.15, .15, 80, 1, .36))
    put("Coil", (15.8, -4.4), (4.3, 6.2))
    put("crate", (18.3, -4.6, 15), (15.6, .4, 5))
    put("barrel", (16.2, .5))
    put("Gull", (5.45, 2.8, 60, 1, .58), (18.3, -4.6, -20, 1, .72))
    put("GullFlying", (10.5, 1.5, 40, 1.2, 3.4), (12.4, 3.2, 25, 1.1, 4.2))
    put("lantern", (13.5, -5.9), (18.6, .6), (3.9, 8.4))
    put("Bollard", *[(x, -5.75) for x in (7.5, 10.5)], *[(x, -3.45) for x in (7.5, 10.5, 12.9)], (19.0, -5.9), (19.0, -2.8), (13.1, .9), (16, .9))


def street():
    """The shopping street to the west."""
    put("TeaHouse", (-9.9, 5.5, 4))
    put("TallLilac", (-13.7, 5.4, 3))
    put("CottageHoney", (-18.2, 5.2, -3))
    put("TallMint", (-21.4, 4.9, 6))
    put("CafeCoral", (-10.4, 1.9, 10))
    put("CafeTeal", (-13.0, 2.0, -14))
    put("Well", (-20.3, .9, 14))
    put("Cart", (-16.9, 2.5, 8))
    put("lantern", (-15.4, 3.2), (-7.6, 3.4), (-22.9, 2.6), (-12.0, -2.6), (-18.6, -2.6))
    string((-15.4, 3.2), (-22.9, 2.6))
    string((-15.4, 3.2), (-7.6, 3.4))
    put("Planter", (-10.2, -3.4, 4), (-13.9, -3.5, -3), (-20.6, -3.4, 3))
    put("PlanterLilac", (-12.0, -3.5), (-22.4, -3.2, 8))
    put("PotCoral", (-12.6, 3.9), (-19.9, 3.7))
    put("PotCream", (-14.9, 3.8), (-16.4, 3.9))
    put("bench", (-18.4, 3.3, 2))
    put("Signpost", (-8.0, -3.2, 10))
    put("Laundry", (-18.4, 8.2, 4), (-12.2, 8.5, -6))
    put("tree", (-24.6, 1.2), (-24.2, -2.0))
    put("TreePine", (-9.6, 8.3), (-21.6, 8.4), (-24.4, 6.9))


def flight_ground():
    put("Grandstand", (-21.8, -12.0, 62))
    put("FlightHoop", (-18.2, -8.3, 25), (-11.0, -10.6, -35))
    put("FlightHoopTeal", (-14.4, -7.7, -5), (-12.6, -16.2, -60))
    put("Windsock", (-10.0, -6.6))
    put("PennantCoral", (-19.6, -17.8), (-9.4, -13.4))
    put("PennantTeal", (-17.2, -18.9), (-9.6, -16.6))
    put("PennantHoney", (-14.4, -19.2), (-11.6, -18.6))
    put("KiteCoral", (-17.0, -6.0))
    put("KiteTeal", (-22.6, -6.4))
    put("Picket", *[(x, -20.9, 2 * sin(x)) for x in np.arange(-23.4, -7, 3.05)])


def market():
    put("Fountain", (.2, -12.8))
    put("FruitStall", (-5.9, -9.0, 24))
    put("YarnStall", (-3.0, -8.3, 8))
    put("CakeStall", (3.3, -8.5, -12))
    put("FlowerStall", (-6.6, -13.2, 60))
    put("lantern", (-1.4, -7.9), (1.6, -7.9), (-5.2, -16.6), (5.2, -16.6))
    put("bench", (-2.9, -16.4, 150), (3.2, -16.4, 210))
    put("Cart", (5.4, -12.2, -20))
    put("PotCoral", (-1.5, -16.8), (1.9, -16.8))
    put("crate", (-4.3, -9.6, 20, .7), (4.9, -9.4, 50, .7))
    put("Picket", *[(x, -20.9, 2 * sin(x)) for x in np.arange(-4.2, 8, 3.05)])
    put("TreeApple", (-7.4, -18.6))
    put("BushRose", (-5.4, -19.4), (5.4, -19.5))
    put("BushCream", (-2.2, -19.7), (2.4, -19.6))


def beach_way():
    put("BeachGate", (19.8, -11.2, -24))
    put("StripedPost", (16.4, -15.4), (17.6, -13.6), (20.2, -15.8), (21.4, -13.6, 0, .9))
    put("Cabin", (11.4, -11.2, 10))
    put("CabinCoral", (13.5, -11.6, 2))
    put("Parasol", (12.9, -15.8, 20))
    put("Towel", (11.8, -16.6, 20), (14.4, -16.8, -12))
    put("Castle", (16.8, -18.3))
    put("Starfish", (10.4, -14.2), (19.0, -17.8, 40), (14.9, -13.7, 10))
    put("Palm", (9.0, -11.3, 200), (23.2, -15.2, 20), (22.6, -19.6, 120, .9))
    put("Rowboat", (22.0, -17.4, 50))


def palace_way():
    put("PalaceGate", (0, 18.7))
    put("PennantLilac", (-3.9, 16.0), (3.9, 16.0), (-3.9, 12.4), (3.9, 12.4))
    put("CrystalMint", (-4.6, 17.9), (4.6, 17.9))
    put("CrystalRose", (-5.1, 17.3, 20), (5.1, 17.3, -20))
    put("PlanterLilac", (-2.9, 14.2, 90), (2.9, 14.2, 90))
    put("PotRose", (-2.4, 16.9), (2.4, 16.9), (-2.4, 11.6), (2.4, 11.6))
    put("bench", (-5.2, 14.4, 80), (5.2, 14.4, -80))
    put("TreePink", (-6.4, 17.6), (6.4, 17.6))


def garden_way():
    put("HedgeArch", (-16, 18.4))
    put("Picket", (-19.2, 18.3), (-22.2, 18.4, 3), (-12.8, 18.3), (-9.8, 18.3, -2))
    put("GiantCoral", (-18.6, 17.3))
    put("GiantHoney", (-19.8, 17.5))
    put("GiantRose", (-13.2, 17.2), (-21.4, 16.7))
    put("GiantLilac", (-12.0, 17.5))
    put("Hive", (-21.9, 13.6))
    put("Mushroom", (-10.6, 14.9), (-10.2, 14.5, 0, .7))
    put("bench", (-19.2, 13.2, 30), (-12.6, 13.6, -40))
    put("TreeApple", (-23.0, 16.2), (-9.4, 16.4))


def sky_way():
    put("SkyStairs", (13.0, 16.8))
    put("CloudLarge", (11.4, 20.6, 0, 1, 3.9))
    put("CloudSmall", (15.9, 20.8, 0, 1, 2.6), (8.2, 19.4, 30, .8, 2.2))
    put("Balloon", (19.4, 15.6, 20, 1.55, .1))
    put("Windwheel", (16.4, 18.2), (22.6, 13.4, 10, .9), (9.6, 14.4, -8, .9))
    put("KiteTeal", (21.6, 17.6))
    put("lantern", (13.6, 11.9), (20.2, 11.9))
    string((13.6, 11.9), (20.2, 11.9))
    put("bench", (16.9, 11.6, 180))
    put("FishStall", (7.2, 12.6, 4))
    put("StripedPost", (22.6, 11.4), (24.0, 14.6))


def surroundings():
    """Woods and hills in the haze, and the open sea."""
    for x in np.arange(5.45 + 3.8, 62, 7.6):
        for y in np.arange(-10.6, 46, 6.2):
            if not (x < 24 and y > 12):
                put("Sea" if x < 20 and y < 10 else "SeaDeep", (x, y, 0, 1, -.5))
    woods = "tree", "TreePine", "TreeTall", "TreeApple"
    for i in range(70):
        x, y = dice.uniform(-42, 24), dice.uniform(-30, 40)
        if (x < -26.5 or y > 22.5) and not (abs(x) < 5 and y > 15) and y > -22:
            put(woods[i % 4], (x, y, dice.uniform(0, 360), dice.uniform(.9, 1.35)))
    put("Hill", (-38, 14, 20), (-20, 38, 0, 1.2), (14, 42, 10, 1.3), (-40, -12, 0, .9))
    put("HillMoss", (-34, 30, 10, 1.3), (2, 47, 0, 1.5), (-45, 2, 60, 1.2))


for area in (square, quay, street, flight_ground, market, beach_way, palace_way, garden_way, sky_way, surroundings):
    area()

# ---- what the game needs to know ------------------------------------------------------------------------

WALK = [  # the walkable ground, counted clockwise from the south-west corner
    (-24.2, -20.3), (-24.2, 17.8), (-17.4, 17.9), (-17.2, 20.6), (-14.8, 20.6), (-14.6, 17.9), (-8, 17.9), (-4.5, 19.2), (-1.5, 19.2),
    (-1.5, 21), (1.5, 21), (1.5, 19.2), (4.5, 19.2), (7.5, 18.2), (24.4, 18.4), (24.6, 12.2), (21.8, 10.6), (12, 10.5), (5.2, 10.2),
    (5.2, -3.65), (13.3, -3.65), (13.3, .7), (18.9, .7), (18.9, -5.9), (13.3, -5.9), (13.3, -5.55), (5.2, -5.55), (5.2, -8.9), (6.2, -10.8),
    (9, -10.9), (12, -10.8), (15.5, -11), (18, -9.8), (21, -8.3), (24, -7.9), (24, -20.3)]
YARDS = [  # back gardens, which belong to the houses
    [(-24.2, 5.5), (-16.9, 5.5), (-16.9, 9.7), (-24.2, 9.7)], [(-14.9, 5.5), (3.4, 5.5), (3.4, 9.7), (-14.9, 9.7)]]

SPAWNS = {  # where somebody arrives, and the turn
    "TownCenterSpawnPoint": (-.5, -1.9, 0), "SaltmereBayGazeboSpawnPoint": (-4.2, -3.0, 30), "BeachAccessSpawnPoint": (18.2, -14.2, 0),
    "GardenAccessSpawnPoint": (-16, 14.6, 0), "NimbrelHeightsAccessSpawnPoint": (15.4, 13.2, 0), "CrystalLumenhallPalaceSpawnPoint": (0, 15.2, 0),
    "FlightShowSpawnPoint": (-16, -12, 0)}
WAYS = {"Beach": (20.9, -9.2), "Garden": (-16, 19.4), "NimbrelHeights": (12.0, 14.4), "CrystalLumenhall": (0, 19.8), "FlightShow": (-13.6, -8.9)}
STROLL = [  # where the crowd likes to go
    (1.7, -2.2), (-2.2, 2.2), (2.6, 1.6), (-.6, -5.6), (4.4, -3.2), (4.5, 3.6), (4.5, 8.6), (8.6, -4.6), (15.2, -3.4), (-6.9, 2.4), (-8.6, 1.2),
    (-14.6, .2), (-17.6, -1.2), (-21.4, -1.4), (-16, 5.4), (-16, 10.4), (-10, 11), (-16, 15.6), (-2.0, 12.4), (1.2, 13.2), (1.0, 17.2), (8.6, 12.0),
    (14.6, 12.9), (18.2, 13.4), (-2.6, -11.0), (2.9, -11.2), (.4, -16.2), (-4.4, -13.6), (8.6, -14), (13.2, -13.8), (18.6, -16.8), (-12, -12.6),
    (-18.8, -14.6), (-16.6, -17)]

# ---- ground ---------------------------------------------------------------------------------------------

QUAY = 5.45
TOWN = [(-27, -23), (8, -23), (8.2, -9.2), (QUAY, -8.9), (QUAY, 9.9), (12, 10.1), (22, 10.2), (25, 11.6), (26, 18), (25.5, 24), (-27, 24)]
FAR = [(-70, -45), (70, -45), (70, -20), (24, -20), (7.4, -20), (4.9, -8), (4.9, 11), (24.4, 12.4), (25, 22), (27, 70), (-70, 70)]
SHORE = [(6, -23), (6, -10.4), (8.5, -9.3), (12, -9.1), (15.5, -9.3), (18, -8.0), (21, -6.4), (26, -6.0), (34, -6.6), (44, -8), (50, -23)]
LAWNS = [
    [(-9.3, -4.6), (-7.6, -4.6), (-5.9, -2.9), (-6.6, -.4), (-7.0, 1.2), (-8.2, .9), (-9.4, -1.6)],
    [(-5.6, -4.9), (-3.0, -4.6), (-1.3, -5.0), (-1.5, -6.7), (-5.2, -7.0)],
    [(-26, 6.4), (-16.9, 6.9), (-16.7, 9.6), (-26, 9.8)],
    [(-15.0, 6.9), (-6, 6.7), (0, 7.3), (3.6, 6.9), (3.4, 9.6), (-14.9, 9.8)],
    [(-24.4, -4.6), (-17, -4.3), (-8.6, -5.2), (-8.0, -12), (-8.6, -20.6), (-24.6, -20.8)],
    [(-24.5, 12.4), (-17.4, 12.3), (-17.2, 18), (-17.3, 21.5), (-24.5, 21.5)],
    [(-14.6, 12.3), (-7.4, 12.6), (-6.2, 15.5), (-6.4, 21.5), (-14.7, 21.5)],
    [(6.2, 14.6), (10.2, 14.2), (11.2, 18), (16, 19), (23, 17.2), (24.8, 19), (24.5, 23), (5.8, 23)],
    [(-7.0, -18.2), (7.2, -18.4), (7.4, -22.4), (-7.2, -22.4)],
]


def planks(length, width=1.7):
    return boardwalk(length, width).move(0, 0, -.108)


def shapes():
    """Everything placed, in its place: the ground takes its soft shade from it."""
    made, out = {}, []
    for model, x, y, turn, size, high in PLACED:
        if abs(x) > 27 or abs(y) > 25 or high > 1 or model.startswith(("Sea", "Hill", "Cloud", "Bunting")):
            continue
        if model not in made:
            dice.seed(model)
            made[model] = PROPS_BY_NAME[model]()
        out.append(made[model].copy().scale(size).turn(z=turn).move(x, y, high))
    return out


def sand_height(x, y):
    """The beach falls under the water."""
    edge = np.interp(x, [6, 9, 12, 15.5, 18, 21, 26, 40], [-10.2, -10.3, -10.2, -10.4, -9.2, -7.7, -7.2, -7.6])
    return .02 * np.sin(x * .8 + y * .5) - np.clip((y - edge) * .5, 0, .9)


def land():
    dice.seed("land")
    things = shapes()
    near = crowded(things)
    out = [patch(TOWN, -.02, "E6CDA6", PAPER, .9, .05, 1.0, False, near, wall="C9AE94",
                 height=lambda x, y: -.04 * (np.hypot(x + .5, y - .1) < 3.85)),
           patch(SHORE, -.005, "F6DFB2", PAPER, .9, .05, .3, True, near, height=sand_height)]
    for lawn_ in LAWNS:
        out += [patch(lawn_, .025, "A9C063", FELT, .8, .05, .07, True, near), seam(lawn_, .16, .03)]
    out += [plaza(3.8).move(-.5, .1, -.07),
            paving([(-3.9, 2.2), (-7.5, 2.3), (-12, .9), (-17, .3), (-24, .4)], 2.6),
            paving([(.2, -3.9), (.2, -7), (.2, -10.6)], 2.2),
            paving([(-16, 3.4), (-15.9, 7), (-16, 12), (-16, 18.6)], 1.6),
            paving([(-15, 11), (-6, 10.9), (4, 10.9), (13, 12.3)], 1.9),
            paving([(0, 11.9), (0, 15), (0, 21)], 3.2, colours=("E6DCEC", "DCCFE6", "F1E9F0", "E9D6DE")),
            planks(18.6).move(4.55, -8.8), planks(7.6, 2.2).turn(z=-90).move(5.4, -4.6), planks(7, 6).move(16.1, -6.1)]
    pile = lathe([(.14, -1.2), (.14, -.06)], "walnut", WOOD, 8)
    out += [pile.copy().move(x, y) for x in (7.5, 10.5) for y in (-5.6, -3.6)]
    out += [pile.copy().move(x, y) for x in (13.3, 16, 18.9) for y in (-5.9, -2.5, .7)]
    blades, blooms = tuft(), [flower(c, .22) for c in ("cream", "rose", "honey")]
    for lawn_ in LAWNS:
        area = loop(lawn_, .5)
        low, high = area.min(axis=0), area.max(axis=0)
        edge = shrink(area, .3)
        for i in range(round(np.prod(high - low) * .45)):
            spot = dice.uniform(low[0], high[0]), dice.uniform(low[1], high[1])
            if inside([spot], edge)[0] and not near(*spot):
                out.append((blooms[i % 3] if i % 5 == 0 else blades).copy().turn(z=dice.uniform(0, 360)).move(*spot, .02))
    return join(out), things


def make(folder, wanted):
    models = folder / "Models" / "Saltmere"
    models.mkdir(parents=True, exist_ok=True)
    for name, build in MODELS.items():
        if not wanted or name in wanted:
            dice.seed(name)
            save(models / f"{name}.glb", build(), ground=not name.startswith(("Sea", "Cloud", "Bunting", "GullF")))
    grounds = []
    if not wanted or "Ground" in wanted:
        ground, things = land()
        print(len(ground.faces), "triangles of ground")
        shade(ground, ground=False, neighbours=[join(things)])
        for (column, row), (centre, piece) in blocks(ground, 12, 10.5, (-30, -31.5)).items():
            name = f"Ground{column}{row}"
            grounds.append((name, *centre))
            write(models / f"{name}.glb", piece)
        dice.seed("far")
        far = patch(FAR, -.12, "A9C063", FELT, 4, .1, .6, False)
        for (column, row), (centre, piece) in blocks(far, 35, 29, (-70, -45)).items():
            name = f"Land{column}{row}"
            grounds.append((name, *centre))
            write(models / f"{name}.glb", piece)
        (HERE / "saltmere-ground.json").write_text(json.dumps(grounds))
    arrange()


def footprints(shape):
    """The outlines of what stands in a walker's way, seen from above: one for each foot of a gate."""
    ends = np.unique(np.sort(np.vstack([shape.faces[:, [0, 1]], shape.faces[:, [1, 2]], shape.faces[:, [2, 0]]]), axis=1), axis=0)
    a, b = shape.verts[ends[:, 0]], shape.verts[ends[:, 1]]
    points = np.vstack([a + (b - a) * t for t in np.linspace(0, 1, 9)])
    points = points[(points[:, 2] > .1) & (points[:, 2] < 1.1)][:, :2]
    points = np.unique(np.round(points, 1), axis=0)
    while len(points):
        group, rest = points[:1], points[1:]
        while len(rest):
            close = np.linalg.norm(rest[:, None] - group[None], axis=2).min(axis=1) < .6
            if not close.any():
                break
            group, rest = np.vstack([group, rest[close]]), rest[~close]
        points = rest
        if len(group) > 2 and np.ptp(group, axis=0).min() > 0:
            yield group[convex_hull_2d([Vector(p) for p in group])]


SOFT = "Bunting", "Towel", "Starfish", "Rope", "Gull", "Cloud", "Sea", "Hill", "Kite", "Coil", "Castle"  # nobody stumbles over these


def arrange():
    """Write the arrangement in the game's measures: x, y up, z away from the viewer; turn 0 faces away from the viewer."""
    grounds = json.loads((HERE / "saltmere-ground.json").read_text())
    models, obstacles, seats, made = [], list(YARDS), [], {}
    for name, x, y, turn, size, high in [(name, x, y, 0, 1, 0) for name, x, y in grounds] + PLACED:
        models.append({"model": f"Models/{'' if name in SHARED else 'Saltmere/'}{name}", "at": [x, high, y], "turn": (180 - turn) % 360, "size": size})
        if name == "bench":
            way = math.radians(turn)
            seats += [{"at": [x + s * cos(way), 0, y + s * sin(way)], "turn": (180 - turn) % 360} for s in (-.38, .38)]
        if name in PROPS_BY_NAME and not name.startswith(SOFT) and high < 1 and abs(x) < 26 and abs(y) < 22:
            if name not in made:
                dice.seed(name)
                made[name] = list(footprints(PROPS_BY_NAME[name]()))
            for outline in made[name]:
                spun = outline * size @ np.array([[cos(math.radians(turn)), sin(math.radians(turn))], [-sin(math.radians(turn)), cos(math.radians(turn))]])
                if inside([spun.mean(axis=0) + (x, y)], WALK)[0]:
                    obstacles.append((spun + (x, y)).tolist())

    def spots(table):
        return {name: {"at": [x, 0, y], "turn": turn[0] if turn else 0} for name, (x, y, *turn) in table.items()}

    data = {"models": models, "walkable": WALK, "obstacles": obstacles, "spawnPoints": spots(SPAWNS), "waysOut": spots(WAYS), "seats": seats, "stroll": STROLL}

    def tidy(value):
        if isinstance(value, dict):
            return {key: tidy(item) for key, item in value.items()}
        return [tidy(item) for item in value] if isinstance(value, (list, tuple)) else value if isinstance(value, str) else round(float(value), 2)

    sections = [f' "{key}": [\n  ' + ",\n  ".join(map(json.dumps, value)) + "\n ]" if isinstance(value, list) else f' "{key}": ' + json.dumps(value, indent=2)
                for key, value in tidy(data).items()]
    (HERE / "saltmere.json").write_text("{\n" + ",\n".join(sections) + "\n}\n")


if __name__ == "__main__":
    arguments = sys.argv[sys.argv.index("--") + 1:]
    make(Path(arguments[0]), arguments[1:])
