"""Saltmere Bay: what stands where, and the ground.

blender -b --python art/places/saltmere.py -- content/saltmere [models to make again, or Ways: only the arrangement]
Positions are (x, z) of the game, which are called x and y here. Rotations are counter-clockwise as in the kit, and at 0 a model faces the camera.
"""
import json
import sys
from functools import partial
from pathlib import Path

from mathutils.kdtree import KDTree

PLANS = Path(__file__).resolve().parent
sys.path.insert(0, str(PLANS.parent / "kit"))
from answers import answer, touched_exactly, touched_on_model, bumped, carried, with_seats, write_props, toggled
from glb import trim, write
from ground import *
from animals import *
from arrange import check_reachable, footprints, write_scenery, tidy, write_navigation
from errands import errands
from garden import flower_bed
from harbour import *
from houses import *
from landmarks import *
from motion import write_toy
from port import *
from seaside import pinwheel, stool
from shore import snail as turret_shell
from places import cabin, castle, cloud, crystal, hive, mushroom, palm, parasol, picket, starfish, towel, vegetables, \
    windwheel
from street import *

PINE, PINK = ("pine", "moss"), ("coral", "rose")

# ---- models ---------------------------------------------------------------------------------------------

SHARED = {  # these are in content/props
    "bench": bench, "lantern": lantern, "gazebo": gazebo, "crate": crate, "barrel": barrel, "tree": tree, "Table": table,
}


def garland(length):
    return bunting((-length / 2, 0, 2.2), (length / 2, 0, 2.2), length * .065, round(length * 2)).bone("flags")


def low_stool(colour="coral"):
    """A stool as high as a bench."""
    return stool(colour).scale(1.25, 1.25, .93)


def hill(tone="leaf"):
    """A wide felt hill with a seam, for the distance."""
    dome = lathe([(1, 0), (.93, .12), (.75, .3), (.5, .43), (.25, .49), (0, .5)], tone, FELT, 28)
    return dome.scale(9, 7, 6).fade("honey", 0, 3, .18).move(0, 0, -.3)


MODELS = {
    # houses
    "Bakery": bakery,
    "Post": post,
    "ToyShop": toy_shop,
    "TeaHouse": tea_house,
    "Lighthouse": lighthouse,
    "SleepingMoon": sleeping_moon,
    "CottageHoney": cottage,
    "CottageSky": partial(cottage, "D6E6EA", "coral", "honey", 2.5, "cream"),
    "TallLilac": partial(tall_house, has_vane=False),  # low enough to see the gardens behind it
    "TallMint": partial(tall_house, "CFE5D3", "teal", "coral", "curl"),
    "TallApricot": partial(tall_house, "FBDDB8", "brick", "deep", "step"),
    # market and street
    "FishStall": fish_stall,
    "FruitStall": fruit_stall,
    "YarnStall": yarn_stall,
    "CakeStall": cake_stall,
    "FlowerStall": flower_stall,
    "Fountain": fountain,
    "FlowerBed": flower_bed,
    "StoolCoral": low_stool,
    "StoolTeal": partial(low_stool, "teal"),
    "StoolHoney": partial(low_stool, "honey"),
    "Well": well,
    "Laundry": laundry,
    "Signpost": signpost,
    "Cart": cart,
    "Balloons": balloons,
    "IceCream": ice_cream_cart,
    "PotCoral": pot,
    "PotCream": partial(pot, "cream", "teal"),
    "Planter": planter,
    "PlanterLilac": partial(planter, ("lilac", "cream", "plum", "rose"), 1.6, "cream"),
    "CafeCoral": cafe,
    "CafeTeal": partial(cafe, "teal"),
    "Bunting4": partial(garland, 4),
    "Bunting6": partial(garland, 6),
    "Bunting8": partial(garland, 8),
    # harbour
    "Bollard": bollard,
    "Rope": rope,
    "Coil": coil,
    "Crane": crane,
    "LobsterPot": lobster_pot,
    "Buoy": buoy,
    "Rowboat": rowboat,
    "RowboatHoney": partial(rowboat, "honey"),
    "Trawler": trawler,
    "SailCoral": boat,
    "SailHoney": partial(boat, "honey"),
    "SailTeal": partial(boat, "teal"),
    "Gull": gull,
    "GullFlying": partial(gull, True),
    "Whale": whale,
    "Anchor": anchor,
    "LifeRing": life_ring,
    "RockA": rock,
    "RockB": partial(rock, 1.2, 2),
    "CrateApricot": partial(crate, .6, "apricot"),
    "BarrelCoral": partial(barrel, "coral"),
    # exit to the beach
    "BeachGate": beach_gate,
    "StripedPost": striped_post,
    "Slack": slack,
    "Cabin": cabin,
    "CabinCoral": partial(cabin, "coral"),
    "Parasol": parasol,
    "Towel": towel,
    "Castle": castle,
    "Starfish": starfish,
    "Shell": turret_shell,
    "DeckChair": deck_chair,
    "DeckChairCoral": partial(deck_chair, "coral"),
    "Surfboard": surfboard,
    "SurfboardHoney": partial(surfboard, "honey", "coral"),
    "Bucket": bucket,
    "Palm": palm,
    # flight show
    "FlightHoop": flight_hoop,
    "FlightHoopTeal": partial(flight_hoop, "teal", 1.9),
    "Windsock": windsock,
    "Grandstand": grandstand,
    **{f"GrandstandRow{i + 1}": partial(stand_row, i) for i in range(3)},
    "Plane": plane,
    "Ramp": ramp,
    "Podium": podium,
    "PennantCoral": pennant,
    "PennantTeal": partial(pennant, "teal"),
    "PennantHoney": partial(pennant, "honey"),
    "KiteCoral": kite,
    "KiteTeal": partial(kite, "teal", "cream"),
    # palace
    "PalaceGate": palace_gate,
    "Palace": palace,
    "PennantLilac": partial(pennant, "lilac", 3.0),
    "Hedge": hedge,
    "Topiary": topiary,
    "PotRose": partial(pot, "rose", "lilac"),
    "CrystalMint": crystal,
    "CrystalRose": partial(crystal, 1.1, "rose", .22),
    # garden
    "HedgeArch": hedge_arch,
    "Picket": picket,
    "SunflowerCoral": sunflower,
    "SunflowerRose": partial(sunflower, "rose", 1.5),
    "SunflowerHoney": partial(sunflower, "honey", 2.0, "walnut"),
    "SunflowerLilac": partial(sunflower, "lilac", 1.7),
    "Greenhouse": greenhouse,
    "LilyPond": lily_pond,
    "Scarecrow": scarecrow,
    "WateringCan": watering_can,
    "Vegetables": vegetables,
    "Hive": hive,
    "Mushroom": mushroom,
    # sky
    "SkyStairs": sky_stairs,
    "SkyBalloon": sky_balloon,
    "SkyTower": sky_tower,
    "TicketHut": ticket_hut,
    "Telescope": telescope,
    "Windwheel": windwheel,
    "CloudSmall": partial(cloud, 3.2, 2.4, 1),
    "CloudLarge": partial(cloud, 5.2, 3.8, 3),
    # plants and distance
    "TreePine": partial(tree, 2.9, PINE),
    "TreeApple": partial(tree, 2.4, PINE, "coral"),
    "TreePink": partial(tree, 2.0, PINK),
    "BushRose": partial(bush, .55, "moss", "rose"),
    "BushCream": partial(bush, .5, "pine", "cream"),
    "BushHoney": partial(bush, .5, "moss", "honey"),
    "TulipRows": tulip_rows,
    "TulipRowsTeal": partial(tulip_rows, ("lilac", "cream", "plum", "rose", "cream")),
    "Haystack": haystack,
    # small animals to find
    "Songbird": songbird,
    "SongbirdTeal": partial(songbird, "sea"),
    "Crab": crab,
    "Snail": snail,
    "Butterfly": butterfly,
    "ButterflyTeal": partial(butterfly, "sky", 1.2),
    "Duck": partial(duck, "cream"),
    "Hill": hill,
    "HillMoss": partial(hill, "moss"),
    # only there to be touched
    "CallerTeal": caller,
    "CallerCoral": partial(caller, "coral", "C9D8E8", "teal"),
    "CallerHoney": partial(caller, "honey", "EFAFA6", "coral"),
    "CallerPlum": partial(caller, "plum", "FBDDB8", "moss"),
    "CallerDeep": partial(caller, "deep", "B9A2CF", "honey"),
    "QuayBell": quay_bell,
    "LetterBox": letter_box,
    "Weathercock": weathercock,
    "MusicBox": music_box,
    "Tumbler": tumbler,
    "LeafHeap": leaf_heap,
    "Pinwheel": pinwheel,
    "PinwheelTeal": partial(pinwheel, "teal"),
}

PROPS_BY_NAME = SHARED | MODELS

# ---- the arrangement ------------------------------------------------------------------------------------

PLACED = []  # (model, x, y, turn, size, height)


def put(model, *spots):
    """Places a model. Each spot is (x, y), optionally followed by rotation, size and height."""
    for spot in spots:
        x, y, turn, size, high = (*spot, *(0, 1, 0)[len(spot) - 2:])
        PLACED.append((model, x, y, turn, size, high))


def string(a, b, high=0):
    """Bunting from one post to another."""
    span = math.dist(a, b)
    length = min((4, 6, 8), key=lambda n: abs(n - span))
    put(f"Bunting{length}", ((a[0] + b[0]) / 2, (a[1] + b[1]) / 2, math.degrees(math.atan2(
        b[1] - a[1], b[0] - a[0])), span / length, high + 2.2 - 2.2 * span / length))


def square():
    """The centre: compass, three shops, gazebo."""
    put("Bakery", (-4.9, 4.75, 12))
    put("Post", (-1.45, 5.5, 2))
    put("ToyShop", (1.95, 5.0, -10))
    put("gazebo", (-5.0, -.3))
    put("lantern", (-2.95, 3.35), (3.4, 2.6), (3.4, -2.9), (-3.4, -4.4))
    string((-2.95, 3.35), (3.4, 2.6))
    put("bench", (-2.5, -3.3, 15), (.7, 3.2, -14))
    put("TreePink", (-4.0, -6.2))
    put("Planter", (-2.4, -5.5, 6))
    put("BushHoney", (-6.9, -3.0))
    put("BushRose", (3.6, 7.2), (-7.6, 1.2), (-2.9, 4.6, 0, .8))
    put("TreeApple", (-7.1, -4.3))
    put("tree", (-3.2, 8.2, 0, .9), (4.0, 8.4, 0, .8))
    put("TreePine", (-2.3, 8.6, 0, .8), (-6.7, 8.4, 0, .9))


def quay():
    """Boards along the water, boats, and the jetty with the crane."""
    put("Bollard", *[(5.45, y) for y in np.arange(-8.2, 9.4, 2.2)])
    put("Rope", *[(5.45, y) for y in np.arange(-8.2, 7.4, 2.2) if not -6.2 < y < -3.9])
    put("crate", (4.45, 1.45, 8, 1.03), (4.47, 1.42, 32, .78, .74))
    put("CrateApricot", (4.4, .62, -20))
    put("barrel", (4.9, -2.7))
    put("BarrelCoral", (4.35, -3.27))
    put("LifeRing", (7.4, 10.8, -40))          # there is also a path along the water to the north
    put("SailCoral", (6.9, 1.4, 20, 1, -.45))
    put("SailHoney", (8.0, 5.4, -35, 1, -.45))
    put("Lighthouse", (9.8, 10.3))
    put("RockB", (8.4, 9.7, 0, 1, -.35), (11.2, 9.5, 90, .9, -.35), (10.0, 9.0, 200, .7, -.35))
    put("RockA", (7.6, 9.4, 30, .7, -.4), (12.1, 9.6, 10, .6, -.4))
    put("Crane", (17.7, -1.2))
    put("Trawler", (13.2, 3.4, 70, 1, -.45))
    put("Whale", (20.6, 2.6, -28, 1.05, -.36))
    put("Rowboat", (10.2, -2.6, 75, 1, -.45))
    put("RowboatHoney", (9.0, -6.9, 100, 1, -.45))
    put("SailTeal", (18.6, 7.2, 60, 1.1, -.45))
    put("Buoy", (10.6, 6.9, 0, 1, -.28), (21.8, -2.6, 0, 1, -.28))
    put("LobsterPot", (14.0, -.2, 20), (14.2, .55, -30), (14.15, .15, 80, 1, .36))
    put("Coil", (14.6, -5.1), (4.3, 6.4))
    put("crate", (18.3, -4.7, 15))
    put("BarrelCoral", (17.5, -5.2))
    put("LifeRing", (13.6, -2.9, 20))
    put("Gull", (5.45, 2.8, 60, 1, .58), (18.3, -4.7, -20, 1, .72), (7.5, -3.45, 130, 1, .58))
    put("GullFlying", (10.5, 1.5, 40, 1.2, 3.0), (12.4, 3.2, 25, 1.1, 3.7))
    put("lantern", (13.5, -5.8), (18.6, .5), (3.9, 8.9))
    put("Bollard", *[(x, -5.75) for x in (7.5, 10.5)], *[(x, -3.45) for x in (7.5, 10.5, 12.9)], (19.0, -5.9),
        (19.0, -2.8), (13.1, .9), (16, .9))


def street():
    """The shopping street to the west."""
    put("TeaHouse", (-9.9, 5.5, 4))
    put("TallLilac", (-13.7, 5.4, 3))
    put("CottageHoney", (-18.2, 5.2, -3))
    put("TallMint", (-21.5, 5.0, 6))
    put("TallApricot", (-26.0, 1.9, 74))
    put("CottageSky", (-26.2, -2.0, 84))
    put("CafeCoral", (-9.9, 2.6, 10))
    put("CafeTeal", (-12.2, 2.7, -14))
    put("StoolCoral", (-10.7, 2.15, 30), (-9.0, 2.45, -30))
    put("StoolTeal", (-13.1, 2.55, 30), (-11.36, 2.55, -30))
    put("Well", (-21.6, 1.4, 14))
    put("Cart", (-18.0, 2.4, 8))
    put("Balloons", (-7.4, 3.7))
    put("lantern", (-15.0, 3.5), (-22.9, 3.0), (-13.2, -2.75), (-23.6, -2.6))
    string((-15.0, 3.5), (-22.9, 3.0))
    put("Hedge", (-18.9, -3.5, 2), (-21.9, -3.4, -2))
    put("Picket", (-13.3, -3.5, -2), (-10.3, -3.6, 3))
    put("BushRose", (-11.7, -4.1), (-14.6, -4.1, 40, .8))
    put("BushCream", (-9.2, -4.2, 0, .9), (-13.2, -4.2, 20, .9))
    put("Planter", (-11.9, -2.8, -2), (-20.4, -2.7, 2))
    put("PotCoral", (-12.5, 3.9), (-20.0, 3.8))
    put("PotCream", (-17.0, 3.8))
    put("bench", (-17.4, -2.6, 38), (-14.7, -2.6, -42))  # both face the hoops of the flight ground
    put("Signpost", (-8.3, -3.3, 10))
    put("Laundry", (-18.4, 8.4, 4), (-11.4, 8.8, -6))
    put("TreePine", (-9.2, 8.4, 0, .8), (-21.8, 8.6, 0, .85))
    put("BushRose", (-14.4, 8.6), (-23.6, 7.8))
    put("tree", (-24.4, 7.2, 0, .9))


def flight_ground():
    """A ramp, three hoops, and a target to land on."""
    for part in ("Grandstand", "GrandstandRow1", "GrandstandRow2", "GrandstandRow3"):
        put(part, (-21.3, -9.6, 44))
    put("Ramp", (-19.6, -15.0, 122))
    put("FlightHoop", (-16.2, -12.4, -24), (-18.9, -11.2, -30))
    put("FlightHoopTeal", (-13.6, -9.7, -10))
    put("Plane", (-10.1, -12.2, -30))
    put("Podium", (-10.8, -8.4, -16))
    put("Balloons", (-8.7, -9.7))
    put("StoolHoney", (-15.1, -12.7, 12))      # the best seats: friends land at their feet
    put("StoolCoral", (-13.9, -12.4))
    put("StoolTeal", (-12.7, -12.65, -12))
    put("Windsock", (-9.6, -6.2))
    put("PennantCoral", (-22.9, -14.6), (-9.0, -16.6), (-15.5, -11.7))
    put("PennantTeal", (-21.6, -17.2), (-10.2, -18.8), (-13.0, -11.0))
    put("PennantHoney", (-23.0, -19.4), (-11.2, -20.2))
    string((-15.5, -11.7), (-13.0, -11.0))
    put("KiteTeal", (-24.6, -5.4))
    put("crate", (-23.6, -11.9, 30, .8))
    put("Picket", *[(x, -20.9, 2 * sin(x)) for x in np.arange(-23.4, -7, 3.05)])


def market():
    """Stalls around the fountain."""
    put("Fountain", (.2, -12.8))
    put("FruitStall", (-5.9, -9.0, 24))
    put("YarnStall", (-3.0, -8.3, 8))
    put("CakeStall", (3.5, -8.6, -14))
    put("FlowerStall", (-7.0, -12.9, 58))
    put("IceCream", (6.6, -12.2, -24))
    put("lantern", (-1.3, -7.9), (1.7, -7.9), (-5.4, -16.4), (5.6, -16.4))
    string((-1.3, -7.9), (1.7, -7.9), .2)  # high enough to see the shimmer behind it
    put("bench", (-2.9, -16.6, 22), (3.4, -16.6, -22))
    put("Cart", (-6.2, -15.4, 30))
    put("PotCoral", (-1.3, -17.2), (1.8, -17.2), (5.0, -8.2))
    put("crate", (-4.4, -9.7, 20, .7), (-7.7, -15.1, 10, .8))
    put("BarrelCoral", (-7.3, -16.7))
    put("Gull", (1.25, -11.75, 30, 1, .56), (-1.9, -14.6, -60), (-2.3, -14.9, 20, .85))
    put("Hedge", (-5.1, -19.0, 2), (5.2, -19.0, -2))
    put("FlowerBed", (.1, -19.1, 2))
    put("StoolCoral", (-2.75, -18.6, -14))
    put("StoolTeal", (2.95, -18.65, 12))
    put("BushCream", (-3.4, -20.6), (3.6, -20.6))
    put("Picket", *[(x, -21.4, 2 * sin(x)) for x in np.arange(-4.2, 8, 3.05)])


def beach_way():
    """Striped posts lead over the sand to the shell gate."""
    put("BeachGate", (18.6, -11.2, -10))
    for (x, y), (u, v) in (((9.6, -13.1), (12.0, -13.2)), ((12.0, -13.2), (14.3, -12.6)),
                           ((10.2, -15.4), (12.6, -15.5)), ((12.6, -15.5), (15.0, -14.9)), ((15.0, -14.9), (17.2,
                                                                                                            -13.9))):
        put("StripedPost", (x, y, 0, .8))
        put("Slack", ((x + u) / 2, (y + v) / 2, math.degrees(math.atan2(v - y, u - x)), .98))
    put("StripedPost", (14.3, -12.6, 0, .8), (17.2, -13.9, 0, .8))
    put("Cabin", (10.6, -11.5, 8))
    put("CabinCoral", (12.7, -11.3, 2))
    put("Parasol", (11.2, -17.6, 20))
    put("Towel", (12.9, -17.3, 14), (14.6, -17.5, -10))
    put("Crab", (16.0, -18.9, 30), (22.6, -9.6, -40, .8))
    put("Parasol", (27.6, -12.4, 40))
    put("Towel", (28.6, -13.8, 30))
    put("Palm", (27.0, -16.0, 40), (30.4, -10.6, 220), (33.0, -16.4, 90, 1.1), (31, -20, 10))
    put("RockB", (29.2, -6.0, 0, 1, -.3), (26.4, -18.6, 70, .8, -.1), (34.8, -7.4, 0, 1.2, -.3))
    put("RockA", (27.8, -6.4, 0, 1, -.3), (27.4, -18.9, 0, .9))
    put("DeckChair", (20.6, -15.4, 34))
    put("DeckChairCoral", (22.0, -14.6, -30))
    put("Surfboard", (22.6, -11.4, 10))
    put("SurfboardHoney", (23.5, -11.8, -12))
    put("Castle", (18.0, -16.7, 10))
    put("Bucket", (19.2, -16.9, 20))
    put("Starfish", (10.4, -16.9), (20.4, -19.0, 40))
    put("Shell", (16.4, -16.6, 20, 1.4), (21.2, -10.4, 60, 1.3), (11.6, -16.4, -40))
    put("Palm", (8.6, -10.9, 200), (23.8, -17.4, 160), (22.9, -20.2, 120, .9))
    put("Gull", (17.2, -13.9, -30, 1, 1.42))


def palace_way():
    """The lilac forecourt; the palace itself lies behind in the haze."""
    put("PalaceGate", (0, 17.6))
    put("Palace", (0, 28.6))
    put("PennantLilac", (-4.4, 16.2), (4.4, 16.2))
    put("CrystalMint", (-5.2, 17.0), (5.2, 17.0))
    put("CrystalRose", (-5.8, 16.4, 20), (5.8, 16.4, -20), (-3.5, 15.9, 50, .8), (3.5, 15.9, -50, .8))
    put("Topiary", (-2.0, 15.8), (2.0, 15.8), (-2.3, 21), (2.3, 21), (-2.3, 23.6), (2.3, 23.6))
    put("Hedge", *[(s * x, 18.1) for s in (-1, 1) for x in (5.2, 8.0)])
    put("PlanterLilac", (-4.0, 11.7, 52), (4.0, 11.7, -52))
    put("bench", (-5.9, 14.5, 45), (5.2, 14.5, -42))
    put("lantern", (-4.7, 12.3), (4.5, 12.3))
    put("TreePink", (-7.3, 15.4), (7.3, 15.4))
    put("PotRose", (-5.0, 15.2), (5.1, 15.8))


def garden_way():
    """A hedge arch with what grows before it."""
    put("HedgeArch", (-16, 18.4))
    put("Picket", (-19.2, 18.3), (-22.2, 18.4, 3), (-12.8, 18.3), (-9.8, 18.3, -2))
    put("SunflowerCoral", (-18.6, 17.4), (-13.6, 20.2))
    put("SunflowerHoney", (-19.7, 17.6), (-18.4, 20.6))
    put("SunflowerRose", (-13.4, 17.4), (-20.8, 17.3))
    put("SunflowerLilac", (-12.3, 17.6), (-19.6, 21.2))
    put("KiteCoral", (-22.4, 20.2))
    put("LilyPond", (-21.4, 14.0))
    put("Duck", (-21.3, 14.75, 40, 1, .1), (-20.75, 14.55, 70, .75, .1))
    put("Greenhouse", (-10.2, 16.9, -10))
    put("Vegetables", (-12.4, 12.9, 3))
    put("Scarecrow", (-13.45, 12.95, 8))
    put("WateringCan", (-14.3, 13.1, 20))
    put("Hive", (-23.4, 16.6))
    put("Mushroom", (-18.3, 12.8), (-18.8, 12.5, 0, .7))
    put("bench", (-18.6, 14.6, 40))
    put("TreeApple", (-23.9, 11.6, 0, .9), (-7.9, 17.0))


def sky_way():
    """Cloud steps, a balloon, and everything that turns in the wind."""
    put("SkyStairs", (12.6, 17.0))
    put("CloudLarge", (10.2, 20.8, 0, 1.1, 4.0))
    put("SkyTower", (10.0, 21.0, 0, .9, 4.1))
    put("CloudSmall", (16.2, 21.4, 0, 1, 2.6))
    put("SkyBalloon", (20.4, 15.6, 0, 1, .05))
    put("TicketHut", (16.6, 18.3, -4))
    put("Windwheel", (18.0, 19.2), (14.9, 19.6, 0, .9), (23.4, 12.9, 10, .9), (9.6, 16.4, -8, .9))
    put("KiteTeal", (23.4, 18.6))
    put("Telescope", (18.6, 11.6, 160))
    put("Anchor", (11.4, 11.2, 10))
    put("lantern", (11.2, 13.4), (21.4, 11.8))
    put("bench", (14.3, 12.05, 4))             # a view of the harbour
    put("FishStall", (8.0, 13.6, 4))
    put("LobsterPot", (9.9, 13.4, 20), (10.0, 14.0, 70))
    put("BarrelCoral", (6.5, 13.2))
    put("crate", (-8.0, 10.6, 20), (17.7, 13.2, 15), (-17.4, -19.6, 40))  # props to carry, wherever the player is
    put("Bucket", (-16.6, 3.3, 10))
    put("PlanterLilac", (13.9, 13.5, 100))


def animals():
    """A small animal to find in each view."""
    put("Songbird", (-6.7, -4.0, 30, 1, 1.97), (-10.6, 16.0, -30, 1, 1.93), (-5.9, -9.05, 40, 1, 1.88))
    put("SongbirdTeal", (-1.8, 4.4, 20, 1.1, 3.95), (-3.0, -3.13, -40, 1, .88))
    put("Snail", (-20.9, -2.2, 60), (-1.9, -17.3, 100), (5.9, 17.7, -60))
    put("Butterfly", (-18.3, 16.4), (-12.9, -2.9), (-5.2, 15.1, 60))
    put("ButterflyTeal", (-13.3, 16.4, 40), (-2.2, -5.8, -30), (19.5, 17.9, 20))
    put("Duck", (7.2, -1.9, 30, 1, -.42), (7.7, -2.5, 50, .7, -.42), (8.2, -2.9, 40, .7, -.42))


DOORS = {  # for each house: which neighbour opens, and the position of the painted door
    "Bakery": ("CallerTeal", 0, -1.15), "Post": ("CallerCoral", -.55, -1.3), "ToyShop": ("CallerHoney", -.85, -1.3), "TeaHouse": ("CallerTeal", 0, -1.34),
    "CottageHoney": ("CallerPlum", 0, -1.1), "CottageSky": ("CallerHoney", 0, -1.1), "TallLilac": ("CallerHoney", -.5, -1.25), "TallMint": ("CallerCoral", -.5, -1.25), "TallApricot": ("CallerDeep", -.5, -1.25),
    "Lighthouse": ("CallerDeep", 0, -.95), "Cabin": ("CallerHoney", 0, -.66), "CabinCoral": ("CallerTeal", 0, -.66),
    "Greenhouse": ("CallerTeal", 0, -1.02)
}


def touchables():
    """Props that are only there to be touched."""
    for house_, x, y, turn, *_ in [placed for placed in PLACED if placed[0] in DOORS]:
        door_, aside, front = DOORS[house_]
        angle = math.radians(turn)
        put(door_, (x + aside * cos(angle) - front * sin(angle), y + aside * sin(angle) + front * cos(angle), turn, 1, .08))
    put("QuayBell", (4.55, -.75, 8))
    put("LetterBox", (-.27, 3.6, 2))
    put("Pinwheel", (3.15, 3.45, 10))
    put("PinwheelTeal", (3.5, 3.8, -15, .85))
    put("Weathercock", (-7.2, .2))
    put("Tumbler", (2.8, -7.2), (-8.9, -8.0), (19.4, 13.3))
    put("LeafHeap", (-5.2, -4.3), (-9.0, -3.6), (-11.2, 13.6))
    put("MusicBox", (4.4, -12.6, -20))
    put("Table", (-4.2, -11.6))


def surroundings():
    """Woods and hills in the haze."""
    woods = "tree", "TreePine", "tree", "TreeApple"
    for i in range(90):
        x, y = dice.uniform(-42, 24), dice.uniform(-21, 40)
        if (x < -27.5 or y > 23) and not (abs(x) < 10 and y > 15) and not (x > 7 and y < 26):
            put(woods[i % 4], (x, y, dice.uniform(0, 360), dice.uniform(.9, 1.3)))
    put("BushCream", (12.6, -25.2, 0, 1.5), (22.4, -25.8, 30, 1.8), (33, -25.6, 60, 1.6))
    put("BushHoney", (17.4, -25.0, 0, 1.6), (27.6, -27.0, 30, 1.7), (9.6, -24.2, 0, 1.4))
    put("tree", (39, -27.5), (20, -30), (30.4, -29.6, 0, 1.1))
    put("TulipRows", (-3.4, -25.6, 3), (-16, -27.4, -4), (-31.6, -9.0, 80), (-30.6, 8.6, 94), (-13.2, 25.4, 2))
    put("TulipRowsTeal", (4.8, -25.8, -3), (-9.6, -27.2, 5), (-31.8, -16.4, 86), (-19.8, 25.2, -3), (21.4, 25.4, 3))
    put("Haystack", (-27.8, -12.6), (-27.0, -14.4, 0, .8), (-22.6, -25.2), (-8.2, 23.0, 0, .9), (20.6, 23.4))
    put("Hill", (-38, 14, 20), (-20, 40, 0, 1.2), (16, 44, 10, 1.3), (-41, -12, 0, .9))
    put("HillMoss", (-34, 30, 10, 1.3), (2, 49, 0, 1.5), (-46, 2, 60, 1.2))


dice.seed("places")
for area in (square, quay, street, flight_ground, market, beach_way, palace_way, garden_way, sky_way, animals,
             touchables, surroundings):
    area()

# ---- data for the game ----------------------------------------------------------------------------------

WALK = [  # the edge of the walkable area, from the south-west corner
    (-24.2, -20.3), (-24.2, 17.8), (-17.4, 17.9), (-17.2, 20.6), (-14.8, 20.6), (-14.6, 17.9), (-8, 17.4), (-1.5, 17.6),
    (-1.5, 20.4), (1.5, 20.4), (1.5, 17.6), (7.5, 17.4), (24.4, 18.4), (24.6, 12.2), (21.8, 10.6), (12, 10.5),
    (5.2, 10.2), (5.2, -3.75), (13.3, -3.75), (13.3, .7), (18.8, .7), (18.8, -5.8), (13.3, -5.8), (13.3, -5.45),
    (5.2, -5.45), (5.2, -8.9), (6.2, -10.8), (9, -10.9), (12, -10.8), (15.5, -11), (18, -9.8), (21, -8.3), (24, -7.9),
    (24, -20.3)
]
YARDS = [  # back gardens, which can't be entered
    [(-24.2, 5.5), (-16.9, 5.5), (-16.9, 9.7), (-24.2, 9.7)], [(-14.9, 5.5), (3.4, 5.5), (3.4, 9.7), (-14.9, 9.7)]
]

SPAWNS = {  # where friends arrive, and their rotation
    "TownCenterSpawnPoint": (1.2, -2.1, 0), "FtuxSpawnPoint": (-10.2, .6, 0), "SaltmereBayGazeboSpawnPoint": (-4.6, -3.3, 30), "BeachAccessSpawnPoint":
        (18.2, -14.2, 0), "GardenAccessSpawnPoint": (-16, 14.6, 0), "NimbrelHeightsAccessSpawnPoint": (15.4, 13.2, 0),
    "CrystalLumenhallPalaceSpawnPoint": (0, 14.4, 0), "FlightShowSpawnPoint": (-8.9, -14.4, 0)
}
EXITS = {
    "Beach": (18.6, -11.2), "Garden": (-16, 19.4), "NimbrelHeights": (12.5, 14), "CrystalLumenhall": (0, 18.2),
    "FlightShow": (-13.4, -16.2)
}
GATES = {  # boxes around the gate of each exit and the path behind it: their centre relative to the exit, and their size
    "Beach": [[0, 1.7, 0.9, 4, 3.4, 2.6]], "Garden": [[0, 1.8, -1, 4, 3.6, 1.6], [0, 0.2, 2.1, 2.4, 0.6, 1.4]], "CrystalLumenhall": [[0, 2.6, 0.4, 6.6, 5.2, 3.6]],
    "NimbrelHeights": [[-0.3, 0.6, 0.95, 2.4, 1, 1.4], [1.65, 1.25, 1.35, 2.1, 1.5, 2.2], [2.2, 1.8, 3.4, 1.8, 1.8, 2.4], [1, 3.2, 5, 3.6, 1.4, 2]]  # four parts of the stairs
}
STROLL = [  # where townsfolk like to walk
    (1.7, -2.2), (-2.7, 1.7), (2.6, 1.6), (-.7, -5.8), (4.3, 1.8), (15.2, -3.4),
    (-6.9, 2.4), (-10.8, -1.2), (-14.6, .2), (-17.6, -1.2), (-21.4, -1.4), (-15.9, 10.7), (-10, 11),
    (-16, 15.6), (-2.0, 12.4), (1.6, 13.4), (.2, 16.4), (10, 12.2), (15.2, 13.2), (18.2, 14.6), (-2.5, -10.1),
    (2.9, -11.2), (.4, -16.2), (-3.2, -13), (8.5, -13.6), (13.2, -13.8), (16.4, -15.4), (-11.2, -14.2), (-18.2, -17.6),
    (-16.6, -17)
]
QUESTS = [  # the quest giver, and where the lost item may be
    ((16.7, -4.0, 0), [(1.5, -3.6), (0.8, -6.9), (1.2, -10.2)]),
    ((-20.5, .1, 20), [(-16.8, -8.2), (-6.6, -5.4), (-8.4, 3.6)]),
    ((-11.9, -5.8, -10), [(-9.1, -10.7), (-21.8, -13.0), (-22.9, -0.9)]),
    ((-19.4, 11.3, 20), [(-9.4, 13.9), (-7.0, 12.9), (-14.0, 2.2)]),
    ((17.9, 15.7, -10), [(5.7, 11.9), (3.2, 13.6), (0, 10.8)])
]
TRAILS = {  # the start, its rotation, and the side on which an object stands; two routes from there
    "Tansy": [
        ((7.6, -17.8, -20, 180), [
           [(7, -16.4), (6.2, -15.5), (4.7, -14.8), (3.5, -13.3), (2.8, -10.8), (0.5, -9.1), (0.2, -6.4), (1.2, -4.2), (1.6, -1.6), (1.8, 0.6)],
           [(7, -16.4), (6.3, -15.3), (4.6, -14.7), (2.4, -14.9), (0.2, -15.1), (-1.9, -14.4), (-3.6, -13), (-3, -10.7), (-0.8, -9.3), (0.1, -7), (-0.6, -5.2), (-0.9, -3.6)]]),
        ((-13.4, 16.4, 20, 0), [
           [(-12.4, 15.3), (-11.6, 14.7), (-10.3, 14.3), (-9, 13.4), (-7.6, 12.8), (-6.2, 12.8), (-4.9, 13.1), (-3.2, 13.3), (-1.6, 13.1), (.2, 13.1), (2.2, 13.2), (3.4, 14.4)],
           [(-15.3, 15.7), (-15.9, 13.2), (-15.9, 9.8), (-15.9, 5), (-15.6, 1.9), (-12.4, 0.7)]])],
    "Garrow": [
        ((13.4, -17.8, -20, 200), [
           [(12.4, -18.5), (10.8, -18.6), (9.5, -17.2), (8.2, -15.6), (5.2, -15.4), (3.4, -13.6), (3, -11.2), (0.6, -9.4), (0.2, -6.4), (1.1, -4.6)],
           [(12.4, -18.5), (10.8, -18.6), (9.5, -17.2), (8.2, -15.6), (5.6, -14.9), (2.4, -15.0), (0.2, -15.1), (-1.9, -14.4), (-3.6, -13), (-3, -10.7), (-0.9, -9.5)]]),
        ((-20.1, -18, 30, 180), [
           [(-18.7, -17.4), (-17.4, -16), (-17.1, -13.6), (-17.8, -11.4), (-17.8, -8.6), (-17.2, -5.4), (-16.3, -3), (-16.4, -0.9), (-14.6, 0.3)],
           [(-18.7, -17.4), (-17.4, -16), (-17.1, -13.6), (-17.8, -11.4), (-17.8, -8.6), (-17.2, -5.4), (-16.3, -3), (-16.5, -1), (-17.3, 0.3), (-18.5, 0.9)]])],
    "FirstVisit": [
        ((-18.4, 0.6, -20, 180), [
           [(-16.2, 1.4), (-15.85, 3.5), (-16, 5.72), (-16.1, 8.4), (-16.4, 12.2)]])]
}

AREAS = [["FlightGround", "Market", "BeachWay"], ["Street", "Square", "Harbour"], ["GardenWay", "PalaceWay",
                                                                                   "SkyWay"]]  # south to north


def area_of(x, y):
    """The area of a position. The scenery is loaded in pieces as large as a view."""
    if abs(x) > 30 or abs(y) > 27:
        return "Distance"
    return AREAS[1 + (y > 7) - (y < -7)][1 + (x > 8) - (x < -8)]


# ---- ground ---------------------------------------------------------------------------------------------

QUAY = 5.45
TOWN = [(-27, -23), (9.2, -23), (9.2, -12), (7.4, -10.8), (QUAY, -8.9), (QUAY, 10.1), (22, 10.1), (25, 11.6), (26, 18), (25.5, 24),
        (-27, 24)]
FAR = [(-70, -45), (70, -45), (70, -20), (24, -20), (7.4, -20), (4.9, -8), (4.9, 11), (24.4, 12.4), (25, 22), (27, 70),
       (-70, 70)]
SHORE = [(9.4, -25.4), (8.0, -16), (6.9, -11.6), (7.6, -9.2), (12, -8.6), (15.5, -8.6), (18, -7.2), (21, -5.2),
         (26, -4.2), (34, -4.8), (44, -6), (52, -16), (47, -26), (37, -24.4), (28, -26.4), (18, -24.2)]
WATERLINE = np.array([(6, -10.3), (9, -10.4), (12, -10.2), (15.5, -10.2), (18, -8.7), (21, -6.9), (26, -5.9),
                      (40, -6.6)])  # where the sand begins to fall towards the sea
LAWNS = [
    [(-9.3, -4.6), (-7.6, -4.6), (-5.9, -2.9), (-6.6, -.4), (-7.0, 1.2), (-8.2, .9), (-9.4, -1.6)],
    [(-5.6, -4.9), (-3.0, -4.6), (-1.3, -5.0), (-1.5, -6.7), (-5.2, -7.0)],
    [(-29, 6.4), (-16.9, 6.9), (-16.7, 9.6), (-29, 9.8)],
    [(-15.0, 6.9), (-6, 6.7), (0, 7.3), (3.6, 6.9), (3.4, 9.6), (-14.9, 9.8)],
    [(-29, 12.0), (-17.6, 12.1), (-17.2, 18), (-17.3, 27), (-29, 27)],
    [(-14.6, 12.1), (-7.4, 12.3), (-6.0, 15.5), (-5.0, 19.6), (-2.2, 21), (-2.2, 27), (-14.7, 27)],
    [(6.2, 15.2), (10.0, 15.0), (10.4, 18), (16, 19), (23, 17.8), (25.2, 19), (25.2, 27), (2.2, 27), (2.2, 21),
     (5.0, 19.6)],
    [(-8.4, -17.8), (-5.4, -17.9), (5.8, -17.7), (7.4, -18.4), (8.4, -20), (8.0, -26), (-8.4, -26)],
    [(-24.1, -4.55), (-9.9, -4.55), (-9.8, -3.2), (-11.2, -2.35), (-14.4, -2.4), (-19.2, -2.25), (-23.2, -2.3), (-24.3, -3.2)],
    [(1.75, -4.9), (3.0, -4.5), (3.55, -5.2), (3.5, -6.9), (1.8, -7.3)],
    [(8.4, 10.4), (21.6, 10.4), (23.8, 11.6), (23.2, 12.5), (20.6, 12.7), (19.0, 11.8), (16.3, 11.35), (13.8, 11.6), (8.6, 11.1)],
    [(20.2, 13.6), (24.6, 13.2), (25.2, 17.3), (20.2, 17.1), (19.6, 15.3)],
]
DRIFTS = [  # daisies on the flight ground
    (-18.9, -6.4), (-14.2, -7.3), (-11.6, -10.6), (-17.2, -10.4), (-20.8, -13.2), (-15.9, -14.6), (-10.9, -17.2), (-17.4, -18.7), (-20.8, -19.2)
]
LILAC = "E6DCEC", "DCCFE6", "F1E9F0", "E9D6DE"
CLOUDY = "DDEAF0", "E6DCEC", "F7EBD3", "CFE2EA"


def shapes():
    """All props in their final positions, which cast soft shade on the ground."""
    made, out = {}, []
    for model, x, y, turn, size, high in PLACED:
        if abs(x) > 28 or abs(y) > 25 or high > 1 or model.startswith(("Hill", "Cloud", "Bunting", *LOOSE)):
            continue
        if model not in made:
            dice.seed(model)
            made[model] = PROPS_BY_NAME[model]()
        out.append(made[model].copy().scale(size).turn(z=turn).move(x, y, high))
    return out


def sand_height(x, y):
    """The height of the beach: it overlaps the edge of the town, and falls below the water."""
    return .01 + .01 * np.sin(x * .8 + y * .5) - np.clip((y - np.interp(x, *WATERLINE.T)) * .5, 0, .9)


def show_lawn():
    """The lawn of the flight ground: long strips of felt, sewn side by side."""
    edges = np.linspace(-29, -8.6, 11)
    return [
        patch([(a, -24), (b, -24), (b, -4.6), (a, -4.6)],
              .022, ("A9C063", "9DB758")[i % 2],
              FELT,
              .8,
              .04,
              .06,
              False,
              tone=.03) for i, (a, b) in enumerate(zip(edges, edges[1:]))
    ]


def stonework():
    """The front of the harbour wall."""
    line, out = [(5.5, 10.2), (21.9, 10.2), (24.9, 11.75), (25.9, 17.8)], []
    for a, b in zip(np.array(line), np.array(line[1:])):
        count = round(np.linalg.norm(b - a) / .92)
        for i in range(count):
            x, y = a + (b - a) * (i + .5) / count
            stone = box(np.linalg.norm(b - a) / count - .04,
                        .4,
                        .56,
                        mix("stone", "cream", dice.uniform(.1, .7)),
                        round=.04)
            out.append(stone.turn(z=math.degrees(math.atan2(*(b - a)[::-1]))).move(x, y, -.565))
    return out


def circle(x, y, radius, sides=40):
    return np.array([(x + a, y + b) for a, b in around(sides, radius)])


def foam():
    """White wool where the sea meets the sand."""
    line = curve(WATERLINE, 12)
    lumps = [
        Lump((x, y + .95 + .1 * sin(x * 2.7), -.46), .15 + .05 * sin(x * 4.1), colour="white") for x, y in line
        if 6.6 < x < 34
    ]
    return felt(lumps, .15, .04).scale(1, 1, .6).move(0, 0, -.2)


def land(near):
    dice.seed("land")
    out = [
        patch(TOWN,
              -.02,
              "ECD9C1",
              PAPER,
              .9,
              .05,
              1.0,
              False,
              near,
              wall="C9AE94",
              creases=[circle(-.5, .1, r) for r in (3.84, 3.9)],
              height=lambda x, y: -.05 * (np.hypot(x + .5, y - .1) < 3.87)),
        patch(SHORE, -.005, "F6DFB2", PAPER, .9, .05, .3, True, near, height=sand_height, melt=("E8D0C0", 2)),
        *show_lawn()
    ]
    out += [patch(lawn_, .025, "A9C063", FELT, .8, .05, .07, True, near) for lawn_ in LAWNS]
    plain = sum(len(piece.faces) for piece in out)
    out += [seam(lawn_, .16, .03) for lawn_ in LAWNS]
    out += [
        foam(),
        stonework(),
        plaza(3.8).move(-.5, .1, -.07),
        paving([(-4.0, 2.4), (-7.4, 2.2), (-12, .6), (-17, .2), (-24.6, .2)], 3.6),
        paving([(-.1, -3.8), (.1, -6), (.2, -8.5)], 2.7, worn=.05),
        ring_paving(1.7, 4.3, worn=.22).move(.2, -12.8),
        paving([(-16, 3.0), (-15.9, 7), (-16, 12), (-16, 18.4), (-16, 24)], 1.9, worn=.04),
        paving([(-15, 10.6), (-6, 10.5), (-3.0, 10.8)], 1.5, worn=.06),
        paving([(3.4, 11.0), (8, 12.2), (13, 12.6)], 1.7, worn=.06),
        medallion("plum", "F1E9F0", "honey").move(0, 13.6),
        ring_paving(.98, 3.6, colours=LILAC, worn=.05).move(0, 13.6),
        paving([(0, 17.0), (0, 20), (0, 26.5)], 2.9, colours=LILAC, worn=0),
        medallion("sea", "white", "honey").move(16.3, 14.6),
        ring_paving(.98, 2.9, colours=CLOUDY, worn=.1).move(16.3, 14.6),
        target().move(-13.4, -16.2),
        hopscotch().turn(z=-78).move(-16.2, -.2),
        sand_path([(7.4, -14.2), (11, -14.4), (14.5, -14.0), (17.2, -12.8), (18.8, -10.8), (19.6, -8.8)], 1.5),
        decking(1.7, 18.8).move(4.55, -8.8),
        decking(2.2, 7.6).turn(z=-90).move(5.4, -4.6),
        decking(6, 7).move(16.1, -6.1)
    ]
    pile = lathe([(.14, -1.2), (.14, -.06)], "walnut", WOOD, 8)
    out += [pile.copy().move(x, y) for x in (7.5, 10.5) for y in (-5.6, -3.6)]
    out += [pile.copy().move(x, y) for x in (13.3, 16, 18.9) for y in (-5.9, -2.5, .7)]
    return join(out), plain, scatter(lambda x, y: near(x, y) or math.hypot(x + 13.4, y + 16.2) < 2.6)


def grass(colour):
    """Three blades of few triangles."""
    blade = lathe([(.045, -.02), (0, .25)], colour, FELT, 3)
    return join([blade.copy().vary(.1).turn(y=tilt).move(tilt / 600) for tilt in (-24, 0, 26)])


def daisy(colour):
    rim = [(x * k, y * k, 0) for (x, y), k in zip(around(12), (.13, .075) * 6)]
    petals = Shape([(0, 0, .02), *rim], [(0, i + 1, (i + 1) % 12 + 1) for i in range(12)], colour, FELT)
    head = join(petals, lathe([(.045, 0), (.03, .03), (0, .045)], "apricot" if colour == "honey" else "honey", FELT, 5))
    return join(head.turn(x=28).move(0, 0, .2), lathe([(.016, 0), (.016, .2)], "moss", FELT, 3))


def scatter(near):
    """Grass and small flowers on the lawns, pebbles and clover in the town, dry grass on the sand."""
    blades, blooms, dry = grass("moss"), [daisy(c) for c in ("white", "rose", "honey")], grass("C8B466")
    out = []
    for lawn_ in LAWNS + [[(-28, -23), (-8.8, -23), (-8.8, -4.8), (-28, -4.8)]]:
        area = loop(lawn_, .5)
        low, high = area.min(axis=0), area.max(axis=0)
        edge = shrink(area, .3)
        for i in range(round(np.prod(high - low) * .45)):
            spot = dice.uniform(low[0], high[0]), dice.uniform(low[1], high[1])
            if inside([spot], edge)[0] and not near(*spot):
                out.append(
                    (blooms[i % 3] if i % 5 == 0 else blades).copy().turn(z=dice.uniform(0, 360)).move(*spot, .02))
    pebble = lathe([(.07, -.02), (.06, .015), (0, .03)], "white", PAPER, 6)
    clover = join([ball(.075, "leaf", FELT, 5).scale(1, 1, .5).move(x, y) for x, y in around(3, .07)],
                  ball(.035, "white", FELT, 4).move(0, 0, .06))
    town = loop([(-24, -3.2), (-8, -4.5), (-8.4, -18), (7, -18), (5.2, -8), (3.5, 10), (23, 10.8), (24, 17),
                 (-24, 11.5)], .5, False)

    def on_boards(x, y):
        return math.hypot(x + .5, y - .1) < 4 or 3.6 < x < 6 and y < 10

    green = [loop(lawn_, .5) for lawn_ in LAWNS]
    for i in range(260):
        x, y = dice.uniform(-24, 24), dice.uniform(-18, 17)
        if inside([(x, y)], town)[0] and not on_boards(x, y) and not near(x, y) and not any(
                inside([(x, y)], lawn_)[0] for lawn_ in green):
            if i % 3:
                out += [
                    pebble.copy().scale(dice.uniform(.6, 1.2)).paint(mix("stone", "cream", dice.random())).move(
                        x + dice.uniform(-.3, .3), y + dice.uniform(-.3, .3)) for _ in range(3)
                ]
            else:
                out.append(clover.copy().turn(z=dice.uniform(0, 360)).move(x, y))
    for i in range(60):
        spot = dice.uniform(9, 36), dice.uniform(-22, -9)
        if not near(*spot) and (spot[1] < -18.5 or spot[0] > 23):
            out.append(dry.copy().scale(1.3).turn(z=dice.uniform(0, 360)).move(*spot, -.01))
    for i, (x, y) in enumerate(DRIFTS):
        for _ in range(13):
            spot = dice.gauss(x, .75), dice.gauss(y, .38)
            if not near(*spot):
                out.append(blooms[i % 3].copy().scale(dice.uniform(.9, 1.25)).turn(z=dice.uniform(0, 360)).move(*spot, .02))
    return join(out)


def water():
    """The harbour in blocks, mint at the shore and blue further out. One more piece is repeated in the distance."""
    shore = [(x, y + 1) for x, y in curve(WATERLINE, 8)] + [(QUAY, y) for y in np.arange(-9, 10)
                                                           ] + [(x, 10) for x in np.arange(QUAY, 23)] + [(25, 12),
                                                                                                         (26, 15)]
    tree_ = KDTree(len(shore))
    for i, (x, y) in enumerate(shore):
        tree_.insert((x, y, 0), i)
    tree_.balance()

    def tone(x, y):
        far = min(1, tree_.find((x, y, 0))[2] / 7)
        return mix("9ED2C6", "5EA9BD", far * 2) if far < .5 else mix("5EA9BD", "sea", far * 2 - 1)

    for column, row in np.ndindex(4, 5):
        x, y = 5.0 + 7.6 * column, -10.54 + 6.2 * row
        if not (row == 4 and column < 2):
            yield f"Sea{column}{row}", (x + 3.8, y + 3.1), sea((x, y), 7.6, 6.2, tone).move(-x - 3.8, -y - 3.1)


def make(folder, wanted):
    models = folder / "Models" / "Saltmere"
    models.mkdir(parents=True, exist_ok=True)
    for name, build in MODELS.items():
        if not wanted or name in wanted:
            dice.seed(name)
            floats = name.startswith(("Cloud", "Bunting", "GullF", "Whale", "Butterfly", "Hill", "SleepingMoon"))
            shape = trim(shade(build(), ground=not floats), floor=name in DOORS)
            write_toy(models / f"{name}.glb", shape)
    grounds = None
    if not wanted or "Ground" in wanted:
        grounds = []

        def keep(name, centre, piece):
            grounds.append((name, *centre))
            write(models / f"{name}.glb", piece)

        things = shapes()
        ground, plain, grass_ = land(crowded(things))
        print(len(ground.faces), "triangles of ground")
        shade(ground, ground=False, neighbours=[join(things), grass_])
        shade(grass_, ground=False, neighbours=[join(things), ground])
        for label, shape in (("Ground", trim(ground, plain)), ("Grass", trim(grass_))):  # grass is not walked on, so all of its hidden triangles can be removed
            for (column, row), (centre, piece) in blocks(shape, 12, 10.5, (-30, -31.5)).items():
                keep(f"{label}{column}{row}", centre, piece)
        dice.seed("far")
        for (column, row), (centre, piece) in blocks(patch(FAR, -.12, "A9C063", FELT, 4, .1, .6, False), 35, 29,
                                                     (-70, -45)).items():
            keep(f"Land{column}{row}", centre, piece)
        dice.seed("sea")
        for piece in water():
            keep(*piece)
        write(models / "SeaFar.glb", sea((-3.8, -3.1), 7.6, 6.2, lambda x, y: rgb("sea")))
        for file in models.glob("*.glb"):
            if file.stem not in MODELS and file.stem not in [name for name, *_ in grounds] + ["SeaFar"]:
                file.unlink()
    arrange(folder, grounds or previous_ground())


SOFT = ("Songbird", "Crab", "Snail", "Butterfly", "Duck", "Bunting", "Towel", "Starfish", "Rope", "Gull", "Cloud",
        "Sea", "Hill", "Kite", "Coil", "Shell", "Caller", "LeafHeap")  # no obstacles

WOOL, DROPS, LEAVES, LIGHT = ("F4B6C8", "BFE0F0", "F6D98A"), ("8FC8E8", "FFFFFF", "BFE0F0"), ("EDB54A", "F09A5B", "E5705C"), ("FFE08F", "FFF3CF", "EDB54A")
GREEN, NOTES = ("A3BC5C", "74944E", "F7EBD3"), ("E5705C", "EDB54A", "3C8F86")
THINGS = with_seats({  # props that react to the player; everything else is scenery
    **{name: answer(1.35, .42, "Open", "KnockKnock") for name in MODELS if name.startswith("Caller")},
    "QuayBell": answer(1.9, .55, "Ring", "HarbourBell"), "LetterBox": answer(1.1, .3, "Post", "LetterFlap"), "Weathercock": answer(2.4, .4, "Spin", "Creak", near=1.5),
    **{name: answer(1.3, .32, "Spin", "Whirr", near=1.3) for name in ("Pinwheel", "PinwheelTeal")}, "Tumbler": bumped(answer(1.1, .36, "Rock", "Tumbler", near=.85), "Rock"),
    "LeafHeap": answer(.45, .6, "Squash", "Rustle", near=.95, burst=LEAVES, over=.3), "MusicBox": toggled(answer(1.3, .4, "Play", "", burst=NOTES, over=1.3), "MusicBox"),
    "lantern": answer(2.5, .3, "Wobble", "BellFlower1"), "Fountain": touched_exactly(answer(2.3, .75, "Leap", "Gush", near=3.4, burst=DROPS, over=1.4)), "Well": answer(1.4, .75, "Draw", "Splash"),
    "Signpost": answer(2, .4, "Turn", "Creak"), "Cart": answer(.95, .75, "Shake", "Rustle", burst=WOOL, over=.8), "Balloons": touched_on_model(answer(2.2, .5, "Bob", "Squeak2")), "Laundry": touched_on_model(answer(.8, .7, "Flap", "Flutter")),
    "IceCream": answer(2.2, .9, "Wobble", "Jingle", burst=WOOL, over=1.9), **{name: answer(2.2, .55, "Wobble", "Clatter") for name in ("CafeCoral", "CafeTeal")},
    **{name: answer(2.3, .85, "Wobble", "Puff", burst=tones, over=1.2) for name, tones in (("FruitStall", LEAVES), ("YarnStall", WOOL), ("CakeStall", WOOL), ("FlowerStall", NOTES), ("FishStall", DROPS))},
    **{name: answer(1, .3, "Wobble", "Rustle") for name in ("PotCoral", "PotCream", "PotRose")}, **{name: answer(.75, .7, "Shake", "Rustle", burst=WOOL) for name in ("Planter", "PlanterLilac")},
    **{name: answer(.8, .42, "Squash", "Rustle", burst=GREEN) for name in ("BushRose", "BushCream", "BushHoney")}, "Topiary": answer(1.9, .4, "Squash", "Squeak3"),
    **{name: answer(1.9, .35, "Wobble", "Rustle") for name in ("SunflowerCoral", "SunflowerRose", "SunflowerHoney", "SunflowerLilac")},
    **{name: answer(2.6, .7, "Shake", "Rustle", burst=GREEN, over=1.9) for name in ("tree", "TreePine", "TreePink", "TreeApple")}, "Palm": answer(2.8, .4, "Shake", "Rustle"),
    **{name: touched_on_model(answer(.5, .9, "Squash", "Rustle", burst=GREEN)) for name in ("Hedge", "FlowerBed", "Vegetables")}, "LilyPond": touched_on_model(answer(.2, 1.4, "", "Splash", burst=DROPS, over=.3)),  # it stands still, because ducks swim on it
    "Lighthouse": touched_on_model(answer(4, 1, "Shine", "BellFlower1", burst=LIGHT, over=4.2)), "Parasol": answer(2.4, .35, "Turn", "Puff"), "StripedPost": answer(1.8, .26, "Squash", "Squeak1"),
    **{name: touched_on_model(answer(.9, .6, "Flap", "Flutter")) for name in ("Bunting4", "Bunting6", "Bunting8")}, "GullFlying": touched_on_model(answer(.4, .4, "Fly", "GullCry")),
    "Ramp": touched_on_model(answer(1.1, .9, "Shake", "KnockWood")), "Podium": touched_on_model(answer(1.2, .9, "Shake", "Jingle", burst=LIGHT, over=1.1)), "TicketHut": answer(2.2, .9, "Wobble", "Puff", burst=WOOL, over=1.9),
    "Bollard": answer(.62, .26, "Squash", "Squeak1"), "Coil": answer(.3, .4, "Squash", "Squeak1"), "LifeRing": answer(1.6, .4, "Wobble", "Squeak2"), "Anchor": answer(2, .7, "Wobble", "BellFlower1"), "LobsterPot": answer(.5, .45, "Hop", "Creak"),
    "Crane": answer(3.2, 1, "Lift", "Creak"), "Trawler": answer(2.4, 1.2, "Rock", "ShipHorn"), "Whale": answer(1.4, 1.3, "Dive", "Gush", burst=DROPS, over=1.5), "Buoy": answer(1.2, .5, "Ring", "HarbourBell"),
    **{name: answer(1.8, .8, "Rock", "Splash") for name in ("SailCoral", "SailHoney", "SailTeal")}, **{name: answer(.5, .6, "Rock", "Splash") for name in ("Rowboat", "RowboatHoney")},
    **{name: touched_on_model(answer(.9, .55, "Loop", "Flutter")) for name in ("KiteCoral", "KiteTeal")}, "Gull": answer(.45, .3, "Fly", "GullCry", near=1.1), **{name: answer(.4, .3, "Fly", "Chirp") for name in ("Songbird", "SongbirdTeal")}, **{name: touched_on_model(answer(1.1, .4, "Fly", "Stars", near=.9)) for name in ("Butterfly", "ButterflyTeal")},
    "Duck": answer(.45, .3, "Dive", "Quack"), "Crab": answer(.35, .35, "Scuttle", "Clack", near=1.2), "Snail": answer(.4, .35, "Hurry", "Dash"),
    "Shell": answer(.3, .35, "Hop", "Stars"), "Starfish": answer(.2, .35, "Turn", "Stars"), **{name: answer(1.8, .35, "Wobble", "Squeak2") for name in ("Surfboard", "SurfboardHoney")}, "Castle": answer(.8, .9, "Squash", "Puff", burst=("E8C48A",)),
    **{name: answer(2.6, .3, "Flap", "Flutter") for name in ("PennantCoral", "PennantTeal", "PennantHoney", "PennantLilac")},
    "Plane": answer(1.2, .9, "Start", "Whirr"), "Windsock": answer(3, .4, "Blow", "Whirr"), "Windwheel": answer(2.9, .6, "Spin", "Whirr", near=1.8), **{name: answer(2.4, .9, "Turn", "Stars") for name in ("FlightHoop", "FlightHoopTeal")},
    **{name: answer(1.6, .35, "Squash", "BellFlower3") for name in ("CrystalMint", "CrystalRose")}, "Mushroom": answer(.7, .4, "Squash", "Squeak3"), "Hive": answer(1.2, .5, "Shake", "Buzz"), "Scarecrow": answer(1.8, .45, "Wobble", "Rustle"),
    "WateringCan": answer(.6, .35, "Wobble", "Drip", burst=DROPS), "SkyBalloon": answer(4.6, 1.2, "Breathe", "Burner"), "Telescope": answer(1.4, .4, "Turn", "Swivel"), "Haystack": answer(1.3, .9, "Squash", "Rustle", burst=LEAVES),
    "CrateApricot": carried(.61, (.58, .58), 3, .05, stacks=True), "BarrelCoral": carried(.8, (.62, .62), 4, .05, stacks=True)
}, MODELS)
OF_PROPS = {"bench": "Bench", "crate": "Crate", "barrel": "Barrel", "Table": "Table", "Bucket": "Bucket"}  # the same props as in all locations
LOOSE = (*OF_PROPS, "CrateApricot", "BarrelCoral")  # these make room by themselves


def is_interactive(name, x, y):
    return (name in THINGS or name in OF_PROPS) and abs(x) < 26 and abs(y) < 22


SHIMMER = [  # to the fountain, the ice cream and the jetty; around the gazebo to the well and the garden; to the market, along the quay and to the palace
    [(3, [(.4, -3.6), (.2, -5.2)]), (4, [(.2, -6.9), (.3, -9.1)]), (5, [(3.1, -14.8), (6.4, -14.9), (9.6, -14.3)]), (6, [(4.2, -4.6), (8, -4.7), (11.4, -4.7)])],
    [(2, [(-5, -2.55), (-5.9, -2.7)]), (3, [(-8.3, -.5), (-8.9, .6), (-10.4, 1.1)]), (6, [(-12.8, 1.2), (-17.4, 1.1)]), (7, [(-16, 4.4), (-16, 9.8)])],
    [(2, [(-.5, -3.9), (-.1, -5.2)]), (4, [(-.5, -7.2), (-.7, -8.8), (-1.6, -10.6), (-3.1, -11.2)]), (3, [(1.5, -1), (1.4, 1)]), (3, [(4.4, 3.7), (4.4, 5)]), (6, [(2.7, 11.5), (1.4, 12.3), (.2, 13.6), (0, 15.6)])]
]


def previous_ground():
    """The pieces of ground in the current plan."""
    models = json.loads((PLANS / "saltmere.json").read_text())["models"]
    pieces = [(entry["model"].split("/")[-1], entry["at"][0], entry["at"][2]) for entry in models]
    return [piece for piece in pieces if piece[0] not in PROPS_BY_NAME and piece[0] != "SeaFar"]


def arrange(folder, grounds):
    """Writes the arrangement with the game's axes: x, y up, z away from the camera. At a rotation of 180, a model faces the camera."""
    ocean = [("SeaFar", 8.8 + 7.6 * i, -7.44 + 6.2 * j, 0, 1, -.5) for i in range(8) for j in range(10)
             if (i > 3 or j > 4) and not (i < 2 and j > 4)]
    laid = [(name, x, y, 0, 1, -.5 if name.startswith("Sea") else 0) for name, x, y in grounds]
    models = [{
        "model": f"Models/{'' if name in SHARED else 'Saltmere/'}{name}", "at": [x, high, y],
        "turn": (180 - turn) % 360, "size": size
    } for name, x, y, turn, size, high in laid + ocean + [placed for placed in PLACED if not is_interactive(*placed[:3])]]
    write_props(folder, "SaltmereBay", THINGS, [(OF_PROPS.get(name, name), x, y, turn, 1 if name in LOOSE else size, high) for name, x, y, turn, size, high in PLACED if is_interactive(name, x, y)],
            lambda name: f"Models/{'' if name in SHARED else 'Saltmere/'}{name}")

    obstacles, seats, fronts, made = list(YARDS), [], [], {}
    for name, x, y, turn, size, high in PLACED:
        angle = math.radians(turn)
        if name == "bench":
            seats += [{"at": [x + s * cos(angle), 0, y + s * sin(angle)], "turn": (180 - turn) % 360} for s in (-.38, .38)]
        if name in ("bench", "StoolCoral", "StoolTeal", "StoolHoney"):
            fronts.append((x + .95 * sin(angle), y - .95 * cos(angle)))
        if not name.startswith((*SOFT, *LOOSE)) and high < 1 and abs(x) < 26 and abs(y) < 22:
            if name not in made:
                dice.seed(name)
                made[name] = list(footprints(PROPS_BY_NAME[name]()))
            for outline in made[name]:
                placed_outline = outline * size @ np.array([[cos(angle), sin(angle)], [-sin(angle), cos(angle)]]) + (x, y)
                if inside(placed_outline, WALK).any():
                    obstacles.append(placed_outline.tolist())
    lists, reachable = errands([exit_[:2] for exit_ in EXITS.values()], QUESTS, TRAILS, SHIMMER, [])
    check_reachable(WALK, obstacles, SPAWNS["TownCenterSpawnPoint"], [*SPAWNS.values(), *EXITS.values(), *STROLL, *reachable, *fronts])

    def spots(table):
        return {name: {"at": [x, 0, y], "turn": turn[0] if turn else 0} for name, (x, y, *turn) in table.items()}

    plan = {
        "models": models, "walkable": WALK, "obstacles": obstacles, "spawnPoints": spots(SPAWNS),
        "waysOut": {name: {**spot, "gate": GATES.get(name, [])} for name, spot in spots(EXITS).items()}, "seats": seats, "lamps": [[x, y] for name, x, y, *_ in PLACED if name == "lantern"],
        "stroll": STROLL, "quests": lists["quests"], "trails": lists["trails"], "shimmer": lists["shimmer"]
    }
    (PLANS / "saltmere.json").write_text(tidy(plan))
    write_navigation(folder, "SaltmereBay", plan)
    write_scenery(folder, "SaltmereBay", models, area_of)


if __name__ == "__main__":
    arguments = sys.argv[sys.argv.index("--") + 1:]
    make(Path(arguments[0]), arguments[1:])
