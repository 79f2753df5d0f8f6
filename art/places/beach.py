"""The Beach: what stands where, and the sand, the surf and the paper sea.

blender -b --python art/places/beach.py -- content/beach [Ground | names of models ...]
makes all models, or only the named ones, and writes the whole arrangement again.

Positions are (x, z) as in the game: x to the right, z away from the camera. `face` rotates a model like the kit's turn(z=...): at 0 it faces the
camera, at 90 it looks to the right.
"""
import json
import sys
from math import cos, pi, radians, sin
from pathlib import Path

import numpy as np

HERE = Path(__file__).parent
sys.path.insert(0, str(HERE.parent / "kit"))
from animals import gull
from answers import answer, bumped, carried, humming, loaded, pin, touched_on_model, untouchable, visited, with_seats, write_props
from arrange import check_reachable, footprints, write_scenery, tidy, write_navigation
from errands import errands, smooth
from glb import shade, trim, write
from harbour import rowboat
from motion import write_toy
from port import caller, goal, shell_post, skittle
from seaside import *

LEVEL = -.26  # height of the calm sea
COAST = [(-50, 13), (-32, 12.6), (-21, 11.4), (-11, 10.2), (-2, 9.2), (5, 7.4), (9.5, 4.4), (13.2, 2.8), (17, 4.2),
         (20.5, 8), (25, 11.6), (32, 14), (50, 16)]
WEST, EAST, SOUTH = -23.5, 23, -19  # the limits of the walkable area

# ---- the models -------------------------------------------------------------------------------------------

# These are not shaded by a floor.
HIGH = "Bunting", "Kite", "KiteTeal", "Raft", "SwanBoat", "SwimDeck", "AfloatRing", "Buoy", "Whale", "Islet"
MODELS = {
    "ParasolCoral": lambda: parasol(),
    "ParasolTeal": lambda: parasol("teal"),
    "ParasolHoney": lambda: parasol("honey"),
    "ParasolSea": lambda: parasol("sea", "cream", -9),
    "FoldedParasol": folded_parasol,
    "TowelSea": lambda: towel(),
    "TowelCoral": lambda: towel("coral"),
    "TowelHoney": lambda: towel("honey"),
    "TowelMint": lambda: towel("teal", "mint"),
    "DeckChairCoral": lambda: deck_chair(),
    "DeckChairTeal": lambda: deck_chair("teal"),
    "DeckChairHoney": lambda: deck_chair("honey"),
    "HutSea": lambda: bathing_hut(),
    "HutCoral": lambda: bathing_hut("coral", "brick", "teal", "fish"),
    "HutTeal": lambda: bathing_hut("teal", "coral", "honey", "sun"),
    "HutHoney": lambda: bathing_hut("honey", "teal", "coral", "boat"),
    "HutRose": lambda: bathing_hut("rose", "deep", "sea", "shell"),
    "SandCastle": sand_castle,
    "LittleCastle": little_castle,
    "BucketCoral": lambda: bucket(),  # other locations have a red one, which is a lost item in quests here
    "BucketTeal": lambda: bucket("teal"),
    "Shells": shells,
    "Scallop": scallop,
    "TurretShell": snail,
    "StarfishCoral": lambda: starfish(),
    "StarfishHoney": lambda: starfish("honey"),
    "StarfishRose": lambda: starfish("rose"),
    "Boulder": boulder,
    "BoulderWide": lambda: boulder(1.5, 3),
    "Stone": lambda: pebble(.42, "lilac", 20),
    "RockPool": rock_pool,
    "Palm": palm,
    "PalmSmall": lambda: palm(2.0, .5),
    "DuneGrass": dune_grass,
    "DuneGrassPale": lambda: dune_grass("C9C08A", 11),
    "Thrift": thrift,
    "RowingBoat": rowing_boat,
    "Raft": raft,
    "Buoy": buoy,
    "SwimRing": swim_ring,
    "SwimRingTeal": lambda: swim_ring("teal"),
    "AfloatRing": swim_ring,
    "SurfboardTeal": lambda: surfboard(),
    "SurfboardCoral": lambda: surfboard("coral", "sea"),
    "SurfboardHoney": lambda: surfboard("honey", "coral"),
    "Lighthouse": lighthouse,
    "Crab": crab,
    "Pier": pier,
    "JettyHead": jetty_head,
    "Planks": planks,
    "Lookout": lookout,
    "Cafe": cafe,
    "Stool": stool,
    "StoolTeal": lambda: stool("teal"),
    "CafeTable": cafe_table,
    "CafeTableTeal": lambda: cafe_table("teal"),
    "TownGate": town_gate,
    "Net": net,
    "Kite": kite,
    "KiteTeal": lambda: kite("teal", "cream", 2.8),
    "Driftwood": driftwood,
    "Campfire": campfire,
    "Chest": chest,
    "Hammock": hammock,
    "Pinwheel": pinwheel,
    "PinwheelTeal": lambda: pinwheel("teal"),
    "Bunting": bunting_line,
    "Hoofprints": hoofprints,
    "Whale": whale,
    "TentCoral": tent,
    "TentSea": lambda: tent("sea"),
    "PuppetBooth": puppet_booth,
    "SwanBoat": swan_boat,
    "DuneFence": dune_fence,
    "Drawing": drawing,
    "Raked": raked,
    "Rake": rake,
    "LobsterPot": lobster_pot,
    "Islet": islet,
    "SwimDeck": swim_deck,
    "Washing": washing,
    "Skittle": skittle,
    "SkittleTeal": lambda: skittle("teal"),
    "Goal": goal,
    "ShellPost": shell_post,
}

# ---- what stands where: model, x, z, face, size -----------------------------------------------------------

BEACH, PROP = "Models/Beach/", "Models/"
GROUND = BEACH + "Sand", BEACH + "Sea", BEACH + "Surf"


def walkway(points, piece=4.0):
    """Pieces of a board path along a line."""
    path, out, rest = [np.array(p, float) for p in points], [], 0
    for a, b in zip(path, path[1:]):
        far, direction = np.linalg.norm(b - a), (b - a) / np.linalg.norm(b - a)
        count = max(1, round(far / piece))
        for i in range(count):
            x, z = a + direction * far * i / count
            out.append((BEACH + "Planks", x, z, -math.degrees(math.atan2(direction[0], direction[1])) + dice.uniform(-2, 2),
                        far / count / piece))
    return out


CALLERS = {  # who opens the door of each house, how far the door is from its middle, and its height
    **{hut: (caller_, .83, .12) for hut, caller_ in (("HutSea", "CallerHoney"), ("HutCoral", "CallerTeal"), ("HutTeal", "CallerHoney"), ("HutHoney", "CallerCoral"), ("HutRose", "CallerDeep"))},
    "Lighthouse": ("CallerTeal", 1.02, .3)
}


def scatter(models, count, inside, seed, size=(.8, 1.2)):
    """Places small models at random where `inside` allows it, never close together. If something else is moved in the plan, only the models beside it change."""
    chance, out = random.Random(seed), []
    for _ in range(count * 40):
        x, z, model, face, wide = chance.uniform(-38, 38), chance.uniform(-26, 15), chance.choice(models), chance.uniform(0, 360), chance.uniform(*size)
        if inside(x, z) and all(math.dist((x, z), spot[1:3]) > 1.1 for spot in out):
            high = float(land(np.array([x]), np.array([z]), coast_distance([x], [z]))[0])
            out.append((BEACH + model, x, z, face, wide, round(high - .02, 2)))
            if len(out) == count:
                break
    return out


def islet_with_toys(x, z, face):
    """The things on an islet are separate models, so that they answer taps like those on the beach."""
    a = radians(face)
    toys = [("Palm", .2, .3, 200, .93, .2), ("Chest", -.75, -.45, -24, .75, .16), ("StarfishCoral", .7, -.7, 0, .8, .14)]
    return [("Islet", x, z, face)] + [(name, round(x + right * cos(a) - far * sin(a), 2), round(z + right * sin(a) + far * cos(a), 2), face + turn, size, up)
                                      for name, right, far, turn, size, up in toys]


def placements():
    huts = [("HutCoral", -21.4, 2.2, 20), ("HutTeal", -18.7, 3.4, 11), ("HutSea", -15.9, 3.9, 2),
            ("HutHoney", -13.1, 3.4, -9), ("HutRose", -5.6, 3.2, -14)]
    nets = [("Washing", -17.2, 7.6, -8), ("StarfishRose", -14.2, 8.4, 0), ("LobsterPot", -7.6, 9.0, 20),
            ("LobsterPot", -6.8, 8.6, -40), ("LobsterPot", -10.9, 17.9, 10), ("SurfboardHoney", -12.0, 6.6, 10),
            ("LobsterPot", -11.0, 18.8, 60)]
    jetty = nets + [("Pier", -9.6, 8.3, 0), ("Pier", -9.6, 12.5, 0), ("JettyHead", -9.6, 16.7, 0)]
    centre = [("ParasolCoral", .6, -.3, 15), ("TowelSea", -.7, -1.3, 24), ("TowelHoney", 1.5, -1.4, -12),
              ("ParasolTeal", 5.2, 2.8, 160), ("DeckChairCoral", 4.2, 1.2, 20), ("DeckChairTeal", 5.7, 1.0, -14),
              ("TowelCoral", 7.2, 3.2, -30), ("SandCastle", -2.3, 5.9, 12), ("LittleCastle", .2, 6.6, 30),
              ("BucketTeal", -.7, 5.4, 0), ("BucketTeal", 1.0, 6.0, 40), ("RowingBoat", 3.7, 6.4, 38),
              ("StarfishCoral", -4.2, 7.3, 10), ("Shells", 2.2, 4.4, 0), ("Lookout", 10.2, -.6, 14),
              ("SurfboardTeal", 8.0, -2.2, 12), ("SurfboardCoral", 8.65, -2.0, -4), ("SurfboardHoney", 9.4, -1.9, 8),
              ("SwimRing", 3.0, -1.6, 0), ("ParasolHoney", -3.4, -3.6, 30), ("DeckChairHoney", -4.2, -4.4, 28),
              ("TowelMint", -2.2, -5.0, -18), ("Scallop", -6.3, -1.2, 30), ("Hoofprints", 2.6, -4.6, 40),
              ("Hoofprints", -6.6, 6.2, -60), ("KiteTeal", 6.2, -6.2, 10), ("Drawing", -2.6, -.3, 14),
              ("Hoofprints", 6.2, -6.4, 100)]
    cove = [("RockPool", 19.6, 2.0, 10), ("Crab", 17.0, 1.7, 30, 1.35), ("Crab", 21.9, -.3, -40, 1.2),
            ("Boulder", 21.9, 4.3, 0), ("BoulderWide", 23.6, 6.3, 40), ("Boulder", 20.4, 5.6, 100),
            ("Stone", 18.1, 3.6, 0), ("Stone", 16.6, 1.8, 60), ("StarfishRose", 16.2, .1, 0),
            ("StarfishHoney", 21.2, -1.5, 0), ("Shells", 14.2, -.4, 0), ("TurretShell", 12.6, .8, 20),
            ("Driftwood", 14.6, -2.2, 12), ("Lighthouse", 27.2, 12.2, 8), ("BoulderWide", 26.0, 9.7, 90),
            ("BoulderWide", 28.6, 10.0, 200), ("Boulder", 25.0, 13.6, 0), ("BoulderWide", 29.6, 13.6, 20),
            ("Boulder", 22.3, 9.8, 70), ("Stone", 20.6, 9.6, 0), ("BoulderWide", 26.4, 4.6, 140)]
    kiosk = [("Cafe", 3.2, -12.6, 8), ("CafeTable", 7.4, -12.0, 0), ("CafeTableTeal", -.9, -13.0, 0),
             ("Stool", 6.3, -12.5, 15), ("StoolTeal", 8.5, -12.4, -20), ("Stool", 7.5, -13.2, 0),
             ("StoolTeal", -2.0, -13.5, 30), ("Stool", .25, -13.55, -30), ("StoolTeal", 1.6, -14.4, 0),
             ("Stool", 4.6, -14.5, 0), ("Bunting", -5.4, -11.6, 6), ("Bunting", -10.6, -11.6, -5),
             ("Net", -8.1, -15.6, 6), ("Pinwheel", 5.8, -15.4, 0), ("PinwheelTeal", 6.3, -15.8, 0)]
    grove = [("Palm", 13.0, -8.8, 200), ("Palm", 18.8, -7.4, 20), ("PalmSmall", 22.3, -13.6, 100),
             ("Palm", 11.5, -16.5, 270), ("PalmSmall", 21.6, -2.8, 150), ("Palm", -23.6, 6.8, 10),
             ("PalmSmall", -3.0, -17.6, 60), ("Palm", -22.4, -15.6, -30), ("PalmSmall", -12.4, -13.4, 260),
             ("Hammock", 16.0, -8.8, -6), ("Campfire", 16.2, -13.2, 0), ("Raked", 16.2, -13.2, 0), ("Rake", 18.9, -15.0, 64), ("Hoofprints", 18.1, -11.4, -52), ("Hoofprints", 19.7, -10.0, -38), ("Driftwood", 14.4, -13.0, 58),
             ("Driftwood", 16.4, -11.2, -4), ("Driftwood", 18.2, -12.8, -56), ("Chest", 21.6, -7.6, -30),
             ("Kite", 11.5, 2.1, 10), ("TentCoral", 20.6, -15.0, -38), ("TentSea", 14.0, -17.0, 22),
             ("Drawing", 12.5, -2.9, -10), ("TowelCoral", 13.4, -5.6, 40), ("BucketTeal", 19.0, -4.6, 0),
             ("LittleCastle", 20.2, -4.4, -20)]
    booth = [("PuppetBooth", -19.6, -11.6, 22), ("Stool", -19.3, -14.6, -40), ("StoolTeal", -18.2, -14.1, -20),
             ("Stool", -17.2, -13.4, -12), ("StoolTeal", -18.9, -15.8, -35), ("Stool", -17.6, -15.1, -35),
             ("StoolTeal", -16.4, -14.3, -15), ("Pinwheel", -21.6, -12.8, 10), ("PinwheelTeal", -17.6, -10.9, -10),
             ("Drawing", -12.4, -16.8, 20)]
    fences = [("DuneFence", 23.9, z, 90 + turn)
              for z, turn in ((-17.4, 3), (-14.0, -4), (-10.6, 2), (-7.2, -3), (-3.8, 4), (-.4, -2))]
    fences += [("DuneFence", -24.1, z, 90 + turn)
               for z, turn in ((-17.2, -3), (-13.8, 4), (-10.4, -2), (-7.2, 3), (3.8, -4), (7.2, 3))]
    fences += [("DuneFence", x, -19.9, turn) for x, turn in ((-21.5, 3), (-17.6, -2), (-9.2, 3), (-5.4, -3), (2.6, 2),
                                                             (6.4, -2), (12.8, 3), (16.8, -3), (20.8, 2))]
    town = [("TownGate", -20.9, -5.4, 38), ("FoldedParasol", -14.3, 1.9, 0), ("ParasolSea", -14.1, -3.4, 20),
            ("DeckChairTeal", -13.6, -5.3, 30), ("DeckChairCoral", -15.1, -4.7, 8), ("TowelSea", -16.6, -1.2, 70),
            ("SwimRingTeal", -14.6, .9, 0), ("SurfboardCoral", -20.0, .8, 15), ("BucketTeal", -18.0, .4, 0), ("BucketTeal", -16.4, -2.6, 30)]
    games = [("Skittle" if i % 2 else "SkittleTeal", 1.9 + x * .46, 5.3 + z * .42, 170 + 20 * (i % 3)) for i, (x, z) in enumerate(((0, 0), (-.5, 1), (.5, 1), (-1, 2), (0, 2), (1, 2)))]
    games += [("Goal", 8.7, -7.7, 90), ("ShellPost", -7.5, 6.4, 10)]
    sea = [
        ("Raft", 2.6, 15.4, 25, 1, -.12),
        ("Buoy", -2.2, 14.8, 0, 1, -.15),
        ("Buoy", 7.6, 11.8, 0, 1, -.15),
        *islet_with_toys(17.4, 15.6, 0),
        *islet_with_toys(-4.1, 24.7, -28),  # visible from the end of the jetty
        ("SwimDeck", 12.6, 9.4, -14, 1, -.12),
        ("AfloatRing", -.4, 12.0, 0, 1, -.2),
        ("Whale", 2.4, 25.6, 15, 1, -.2),
        ("SwanBoat", -12.6, 13.4, 100, 1, -.30),
        ("SwanBoat", -12.9, 16.0, 74, 1, -.30),
    ]
    out = [(BEACH + name, *rest)
           for name, *rest in huts + jetty + centre + cove + kiosk + grove + booth + fences + town + games + sea]
    out += walkway([(-27.5, .6), (-24.4, -2.2), (-20.9, -5.4), (-16.6, -8.2), (-9.4, -9.0), (-1.2, -9.4), (6.4, -10.2)])
    out += walkway([(-8.8, -8.2), (-8.6, -2), (-9.4, 3.6), (-9.6, 8.4)])
    out += [
        (PROP + name, *rest)
        for name, *rest in (("Saltmere/Gull", -8.1, 18.6, -60), ("Saltmere/Gull", -6.9, 7.6, 60),
                            ("Saltmere/Gull", 20.4, 5.5, 40), ("Saltmere/RowboatHoney", -6.4, 13.2, 170, 1.15,
                                                               -.36), ("Saltmere/GullFlying", 6.5, 10.5, 30, 1, 2.4),
                            ("Saltmere/GullFlying", -16.5, 15.0, -50, 1,
                             2.6), ("Saltmere/GullFlying", 13.0, 18.5, 100, 1,
                                    2.2), ("Saltmere/SailTeal", 9.4, 17.6, -60, 1.3,
                                           -.38), ("Saltmere/SailHoney", -15.4, 26.6, -25, 1.2,
                                                   -.38), ("Saltmere/SailCoral", 24.5, 21.5, 120, 1.2, -.38),
                            ("boat", -20.6, 8.4, 38, 1.05, -.14), ("boat", -22.4, 9.6, 30, 1.05, -.14),
                            ("lantern", -7.0, -10.6, 0), ("lantern", -14.4, -9.6, 0), ("lantern", .6, -10.9, 0),
                            ("lantern", -12.7, 8.4, 0), ("bench", -9.9, -12.2, 42), ("bench", -4.4, -8.0, 10),
                            ("barrel", -7.9, 20.4, 0), ("barrel", -8.1, 19.6, 0,
                                                        .85), ("crate", -11.2, 20.4, 12), ("crate", 5.3, -11.4, 20, .8),
                            ("toy_ball", 1.6, -2.9, 0, 1.3), ("toy_ball", -6.6, -14.4, 0), ("toy_ball", 12.4, -1.2, 0), ("house", -30.6, 5.4, 24),
                            ("house", -34.5, 1.8, 36), ("house", -31.0, -6.8, 48), ("house", -35.5, -10.5,
                                                                                    40), ("house", -37.5, 7.0, 30),
                            *(("tree", x, z, 0, size)
                              for x, z, size in ((28.5, -13, 1.2), (31, -9, 1.4), (28, -5, 1.1), (30.5, -1, 1.3),
                                                 (33.5, -15, 1.4), (34, -5, 1.3), (29.5, -18, 1.2), (33, 3.5, 1.3),
                                                 (-28.5, -17, 1.2), (-31.5, -20, 1.3), (-27.5, -13.2, 1.1),
                                                 (34, 10, 1.2))),
                            *(("bush", x, z, 0, size)
                              for x, z, size in ((26.6, -11, 1.2), (27, -2.6, 1.1), (26.4, -16.6, 1), (29, 2, 1.2),
                                                 (-26.6, -10.6, 1.1), (-27, 9, 1))), ("tree", -28.4, 6.6, 0, 1.2),
                            ("tree", -33.5, -3.0, 0, 1.4), ("tree", -27.6, -8.8, 0, 1.1), ("tree", -36, 6, 0, 1.3),
                            ("tree", -31, -12, 0, 1.3), ("bush", -26.8, 3.6, 0, 1.2), ("bush", -27.2, -4.4, 0))
    ]
    out = [(name, x, z, *rest) if inside(x, z, -1) or len(rest) > 2 or z > 12 else stand(name, x, z, *rest)
           for name, x, z, *rest in out]
    taken = [spot[1:3] for spot in out]

    def clear(x, z, far=1.2):
        return all(math.dist((x, z), spot) > far for spot in taken) and coast_distance([x], [z])[0] > 2

    for name, x, z, face, *_ in [spot for spot in out if spot[0].split("/")[-1] in CALLERS]:
        caller_, front, up = CALLERS[name.split("/")[-1]]
        out.append((PROP + "Saltmere/" + caller_, x + front * sin(radians(face)), z - front * cos(radians(face)), face, .9, up))
    dunes = scatter(("DuneGrass", "DuneGrassPale", "DuneGrass"), 170,
                    lambda x, z: clear(x, z) and not inside(x, z, .2) and x > -29, 3)
    tufts = scatter(("DuneGrass", "DuneGrassPale"), 16,
                    lambda x, z: clear(x, z, 1.6) and inside(x, z) and not inside(x, z, 2.2), 4, (.6, .9))
    flowers = scatter(("Thrift", ), 26, lambda x, z: clear(x, z) and not inside(x, z, .4) and x > -30, 5)
    lines = [line for starts in TRAILS.values() for _, routes in starts for line in routes] + [line for layout in SHIMMER for _, line in layout]
    busy = STROLL + SCENE_PROPS + [spot for _, places in QUESTS for spot in places] + [spot for line in lines for spot in smooth(line, .8)[0]]
    litter = scatter(("Shells", "Scallop", "Stone", "StarfishHoney", "TurretShell"), 26,
                     lambda x, z: clear(x, z, 1.5) and inside(x, z, 1) and all(math.dist((x, z), spot) > 1 for spot in busy), 6, (.5, .9))
    return out + dunes + tufts + flowers + litter


def stand(name, x, z, face, size=1):
    """The placement of a model on the dunes, at the height of the sand."""
    return name, x, z, face, size, round(
        float(land(np.array([x]), np.array([z]), coast_distance([x], [z]))[0]) - .04, 2)


def inside(x, z, margin=0):
    return WEST + margin < x < EAST - margin and z > SOUTH + margin


# ---- the shape of the land --------------------------------------------------------------------------------


def coast_line():
    """Points every 20 cm along the water's edge, and the direction to the sea at each."""
    path = curve([(x, z, 0) for x, z in COAST], 60)[:, :2]
    steps = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(path, axis=0), axis=1))])
    where = np.arange(0, steps[-1], .2)
    path = np.stack([np.interp(where, steps, path[:, i]) for i in (0, 1)], 1)
    along = np.gradient(path, axis=0)
    along /= np.linalg.norm(along, axis=1, keepdims=True)
    return path, np.stack([-along[:, 1], along[:, 0]], 1)


LINE, OUT = coast_line()


def coast_distance(x, z):
    """Metres from the water's edge, positive on land."""
    points, far = np.stack([np.ravel(x), np.ravel(z)], 1), []
    for some in np.array_split(points, max(1, len(points) // 4000)):
        gap = some[:, None] - LINE[None]
        near = np.argmin((gap ** 2).sum(-1), axis=1)
        offset = gap[np.arange(len(some)), near]
        far.append(np.linalg.norm(offset, axis=1) * -np.sign((offset * OUT[near]).sum(-1)))
    return np.concatenate(far).reshape(np.shape(x))


def step(value, low, high):
    t = np.clip((value - low) / (high - low), 0, 1)
    return t * t * (3 - 2 * t)


def swell(x, z):
    """Soft noise without a seam, from about -1 to 1."""
    return (np.sin(x * .31 + 1.7 * np.sin(z * .23)) + np.sin(z * .37 - x * .12 + 2 * np.sin(x * .17 + 4)) +
            .6 * np.sin(x * .83 + z * .71 + 1)) / 2.6


def land(x, z, shore):
    """The height of the sand: flat where friends can walk, with dunes around, and falling into the sea."""
    edge = np.maximum.reduce([WEST - .4 - x, x - EAST - .4, SOUTH - .6 - z, 0 * x])
    path = step(np.abs(z - (-2.2 - (x + 24.4) * .9)), 1.2, 3)  # the dunes are low at the path to the town
    dune = step(edge, 0, 5) * (1.15 + .7 * swell(x * 1.7, z * 1.7)) * np.where(x < WEST, .25 + .75 * path, 1)
    beach = step(shore, 2.2, -4.5)
    return dune * step(shore, 1, 6) + .012 * swell(x * 3, z * 3) - .95 * beach - .05 * step(shore, .9, .1)


def sand():
    cell = .4
    x, z = np.meshgrid(np.arange(-44, 44.1, cell), np.arange(-29.6, 18.5, cell))
    shore = coast_distance(x, z)
    y = land(x, z, shore)
    ground = sheet(np.stack([x, z, y], -1), SAND, PAPER)
    slope = np.gradient(y, cell)
    normal = np.stack([-slope[1], -slope[0], np.ones_like(y)], -1)
    ground.normals = (normal / np.linalg.norm(normal, axis=-1, keepdims=True)).reshape(-1, 3)

    def blend(colours, other, amount):
        return colours * (1 - amount[..., None]) + rgb(other) * amount[..., None]

    tone = np.broadcast_to(rgb("F7E1B6"), (*x.shape, 3))
    tone = blend(tone, "EFCF9C", step(swell(x, z), -.2, .9) * .55)
    tone = blend(tone, "FBEBCB", step(swell(z + 9, x), .1, .9) * .6)
    tone = blend(tone, "E9C492",
                 step(np.sin(x * .55 + z * .9 + 1.5 * swell(x, z)) * swell(z * .7, x * .7 + 3), .1, .8) * .30)
    tone = blend(tone, "C9C98A", step(np.maximum.reduce([WEST - x, x - EAST, SOUTH - z]), 1, 7) * .35)
    tone = blend(tone, "AFC56E", step(WEST - x, 4, 7.5) * step(shore, 2, 5) * .9)
    tone = blend(tone, "D9B17C", step(shore, 1.5, .55) * .75)
    tone = blend(tone, "B9A57F", step(shore, -.2, -2))
    ground.colours = tone.reshape(-1, 3).copy()
    return ground


# ---- the sea: rows of paper scales, and three sheets of surf ----------------------------------------------

DEPTHS = (0, "C9EBDD"), (2.5, "A5DACB"), (7, "79C3C0"), (14, "57A7B6"), (26, "4C93AE"), (60, "6BA9C0")


def water_tone(out):
    stops, dyes = [far for far, _ in DEPTHS], np.array([rgb(dye) for _, dye in DEPTHS])
    return np.stack([np.interp(out, stops, dyes[:, i]) for i in range(3)], -1)


ROW, SCALE = .70, 1.05  # one row of waves, one scale in it


def sea(first, last, row=ROW, scale=SCALE):
    """Rows of scales between two lines of z, as in the kit's waves, but dyed by the depth of the water."""
    x, z = np.meshgrid(np.arange(-46, 47, 2), np.arange(1, last * row, 2))
    far = -coast_distance(x, z)
    bed = sheet(np.stack([x, z, np.full(x.shape, LEVEL - .03)], -1), surface=WATER)
    bed.colours = (water_tone(far) * .82).reshape(-1, 3)
    bed.faces = bed.faces[(far.ravel() > -2)[bed.faces].any(axis=1)]
    out, count = [bed], round(92.4 / scale)
    angle = np.linspace(0, count * pi, count * 4 + 1)
    fall = np.abs(np.sin(angle))
    for i in range(first, last):
        x = angle / pi * scale - 46.2 + i % 2 * scale / 2
        far = -coast_distance(x, np.full_like(x, i * row - .4))
        swelling = np.clip((far - 1.5) / 2.5, .1, 1)  # the waves rise from under the surf
        lines = [
            np.stack([x, i * row - (start + wide * fall) * row * 1.5, LEVEL + start * .22 * swelling], 1)
            for start, wide in ((.77, .40), (.73, .36), (.66, .28), (0, 0))
        ]
        if far.max() < 1.5:
            continue
        strip = sheet(lines, surface=WATER)
        tone = water_tone(far) * dice.uniform(.97, 1.03)
        rim = tone * .42 + .58
        strip.colours = np.clip(np.concatenate([rim, rim, tone, tone]), 0, 1)
        wet = np.tile(far, 4) > 1.5
        strip.faces = strip.faces[wet[strip.faces].all(axis=1)]
        out.append(strip)
    return join(out)


def surf():
    """Three sheets of cut paper that overlap each other and the sand."""
    out = []
    u = np.arange(len(LINE)) * .2
    for layer, (reach, tone, rim) in enumerate(
        ((.62, "EFEBD3", "FFF1D8"), (.02, "BFE6D8", "FBFFFC"), (-.62, "A9DCCE", "EAF9F1"))):
        wide = 1.25 + .22 * layer
        phase = (u / wide + layer * .43 + .35 * np.sin(u * .21 + layer)) * pi
        edge = reach + .30 * np.abs(np.sin(phase)) + .22 * np.sin(u * .37 + layer * 2)
        lines = []
        for back, lift in ((0, .02), (.05, .045), (.16, .05), (.55, .045), (1.5, .03), (3, 0)):
            points = LINE - OUT * (edge - back)[:, None]
            high = np.maximum(land(points[:, 0], points[:, 1], edge - back), LEVEL + .10) + lift + layer * .022
            if back == 3:
                high = np.full(len(LINE), LEVEL - .05)  # the sheets end below the waves
            lines.append(np.column_stack([points, high]))
        strip = sheet(lines, surface=WATER)
        dyes = [rim, rim, tone, tone, tone, tone]
        strip.colours = np.repeat([rgb(dye) for dye in dyes], len(u), axis=0).astype(float)
        out.append(strip)
    return join(out)


# ---- writing ----------------------------------------------------------------------------------------------


def blocks(folder, name, shape, wide, deep):
    """Cuts a shape into pieces with their origins in the middle, writes them, and returns their placements."""
    middle, out = shape.verts[shape.faces].mean(axis=1), []
    for i in range(math.floor(middle[:, 0].min() / wide), math.floor(middle[:, 0].max() / wide) + 1):
        for j in range(math.floor(middle[:, 1].min() / deep), math.floor(middle[:, 1].max() / deep) + 1):
            here = (middle[:, 0] // wide == i) & (middle[:, 1] // deep == j)
            if not here.any():
                continue
            x, z, piece = (i + .5) * wide, (j + .5) * deep if deep < 100 else 0, shape.copy()
            piece.faces = piece.faces[here]
            label = f"{name}{len(out) + 1}"
            write(folder / f"{label}.glb", piece.move(-x, -z))
            out.append({"model": BEACH + label, "at": [round(x, 2), 0, round(z, 2)], "turn": 180, "size": 1})
    return out


BORROWED = {
    "Gull": gull,
    "GullFlying": lambda: gull(True),
    "RowboatHoney": rowboat,
    "SailTeal": boat,
    "SailHoney": boat,
    "SailCoral": boat,
    **{name: caller for name, *_ in CALLERS.values()}
}


def shape_of(model, made={}):
    if model not in made:
        name = model.split("/")[-1]
        made[model] = (MODELS[name] if model.startswith(BEACH) else BORROWED.get(name) or next(
            make for make in PROPS if make.__name__ == name))()
    return made[model]


def pieces(folder, props):
    ground = sand()
    beside = join([
        shape_of(model).copy().scale(size).turn(z=face).move(x, z, y) for model, x, z, face, size, y in props
        if not model.endswith(("Flying", "Hoofprints", "Raked"))
    ])
    shade(ground, ground=False, neighbours=[beside])
    out = blocks(folder, "Sand", ground, 12, 12)
    water = sea(4, 68)
    shade(water, ground=False, rays=14)
    out += blocks(folder, "Sea", water, SCALE * 10, ROW * 12)
    foam = surf()
    foam.occlusion[:] = 1
    return out + blocks(folder, "Surf", foam, 12, 200)


# ---- data for the game: where friends can walk, sit, arrive and leave ----------------------------------------------

UNDERFOOT = ("Towel", "Hoofprints", "Drawing", "Raked", "Planks", "Jetty", "Scallop", "Shells", "TurretShell",
             "Starfish", "DuneGrass", "Thrift", "GullFlying", "Crab", "Caller")  # no obstacles


def obstacles(props):
    """The outlines of everything that is in the way of walkers."""
    out = []
    for model, x, z, face, size, y in props:
        name = model.split("/")[-1]
        if name == "Campfire":  # friends stay outside the circle of logs
            out.append([[round(x + 1.6 * cos(a), 2), round(z + 1.6 * sin(a), 2)] for a in np.arange(12) * pi / 6])
        elif inside(x, z, -.6) and y > -.15 and name not in LOOSE and not name.startswith(UNDERFOOT):
            for foot in footprints(shape_of(model)):
                a, spots = radians(face), foot * size
                out.append(
                    np.stack([
                        x + spots[:, 0] * cos(a) - spots[:, 1] * sin(a), z + spots[:, 0] * sin(a) + spots[:, 1] * cos(a)
                    ], 1).tolist())
    return out


def outline():
    """The edge of the walkable area, counter-clockwise: dunes, water's edge and jetty."""
    shore = LINE - OUT * .55
    shore = [(x, z) for x, z in shore[::8] if WEST < x < 18.4][::-1]
    east, west = [p for p in shore if p[0] > -8.4], [p for p in shore if p[0] < -10.8]
    jetty = [(-8.75, 9.4), (-8.75, 16.9), (-7.75, 16.9), (-7.75, 20.7), (-11.45, 20.7), (-11.45, 16.9),
             (-10.45, 16.9), (-10.45, 9.6)]  # narrower than the jetty, to keep noses out of its posts
    lane = [(WEST, -1.4), (-24.2, -.9), (-25.4, -2.3), (WEST, -4.6)]  # the beginning of the board path through the dunes
    points = [(WEST, SOUTH), (EAST, SOUTH), (EAST, 3.4), *east, *jetty, *west, *lane]
    return [[round(x, 2), round(z, 2)] for x, z in points]


def spot(x, z, face=0):
    return {"at": [x, 0, z], "turn": (180 - face) % 360}


SCENE_PROPS = [(-1.5, 3.2), (.2, 3.2), (-1.2, -6.6), (12.2, -9.4), (2.6, -7.2)]  # balls, buckets and a bench, which are in the scene of the stage
STROLL = [(-18, -1), (-14.6, -11.8), (-13.4, 6.6), (-8.7, 17.7), (-6.2, -.6), (-3, 3.4), (2.7, -3.1),
          (6.6, 4.5), (7, -6.8), (3, -16.6), (-4.9, -11.2), (-9.6, -17.4), (10.5, -11.5), (13.2, .4), (16.8, -3.8),
          (20.6, -10), (17.4, -17.8), (11.5, -4.2), (-9.4, 5.8), (-10.2, -1), (-13.6, -1.6), (-3, -2.6)]
QUESTS = [  # the quest giver, and where the lost item may be
    ((-10.6, 2.6, 10), [(-7.8, -6.9), (1.8, 6.6), (-16.4, -4.3)]),
    ((-1.2, -8.2, 0), [(7.3, -14.9), (-6.3, -13.4), (-13.2, -3.0)]),
    ((7.6, -4.8, -10), [(17.7, .4), (-5.4, -2.4), (-1.2, -18.0)]),
    ((14.8, -6.4, -20), [(13.4, -11.3), (3.6, 0), (1.2, -15.6)]),
    ((-11.2, -14.4, 20), [(-20.4, -17.2), (-3.9, -17.0), (1.8, -5.4)])
]
TRAILS = {  # the start, its rotation, and the side on which an object stands; two routes from there
    "Tansy": [
        ((-15.9, -10.2, 30, 240), [
           [(-16, -9.4), (-14.4, -8.0), (-11.8, -8.1), (-9.4, -7.4), (-6.4, -6.3), (-4.4, -6.05), (-2.4, -6.1), (-1.1, -5.6), (0.2, -4.9), (2, -4.8), (3.6, -5.2)],
           [(-16.6, -8.8), (-15.7, -7.9), (-14.4, -7.8), (-13.1, -7.4), (-12.1, -6.3), (-11.2, -5.2), (-9, -3.2), (-7, -1.6), (-5, -0.2), (-3.9, 2.2), (-3.7, 4.3)]]),
        ((7, -17.6, -20, 180), [
           [(7.9, -16.4), (8.5, -14.4), (9.3, -12.4), (10.3, -10.6), (10.2, -8.4), (10, -6), (10.4, -3.8), (11.9, -2.7), (13.1, -1.1), (13.5, 0.5), (14.9, 0.6), (15.9, -0.9), (17.4, -2.8)],
           [(5.6, -16.6), (2, -17.2), (-1, -18.6), (-3.4, -18.7), (-4.7, -17.4), (-4.75, -15.4), (-4.7, -13.4), (-5.8, -11.9), (-5.9, -10.3), (-6.3, -7.9)]])],
    "Garrow": [
        ((2.8, 3.1, -20, 180), [
           [(1.1, 3.3), (-0.9, 2.9), (-2.8, 1.5), (-4.8, -0.3), (-7.4, -2), (-9.6, -3.4), (-11.4, -5.4), (-12.6, -6.4), (-14.4, -6.6), (-16.2, -6.3), (-17.6, -4.8), (-18, -2.8)],
           [(2.9, 1.3), (3.1, 0.2), (4.6, -0.9), (6.2, -1.8), (7.8, -2.85), (10.2, -2.85), (12.2, -2.3), (13.4, -1.2), (14, 0), (16, 0.3), (17.4, -1.8), (18, -3.1)]]),
        ((-6.6, -17.6, 20, 340), [
           [(-5.2, -16.6), (-4.85, -15), (-4.7, -13.4), (-5, -12), (-6, -10.4), (-6.6, -7), (-7.6, -4.2), (-9.4, -2.8), (-12.2, -3)],
           [(-8.4, -17.4), (-10.6, -17.5), (-13.9, -16.1), (-15.1, -13.8), (-14.2, -11.6), (-13.6, -9.9), (-13.6, -9), (-13, -8.3), (-11, -8), (-8, -7.2)]])]
}


def game_data(props):
    return {
        "walkable":
        outline(),
        "spawnPoints": {
            "BeachCenterSpawnPoint": spot(.9, 4.7),
            "BeachTownAccessSpawnPoint": spot(-17.4, -7.6, 50),
        },
        "waysOut": {
            "SaltmereBay": {
                **spot(-22.6, -3.9, 215), "reach": 2.6,                 # reaches from the gate to the path behind it, so that a touch held at the edge also leads home
                "gate": [[0.5, 1.4, -2.2, 3.8, 2.8, 0.8], [-1.5, 0.5, 3, 6, 1, 4]]      # the second box is above the path behind it
            }
        },
        "lamps": [[x, z] for model, x, z, *_ in props if model == PROP + "lantern"],
        "seats": [
            spot(-9.9, -12.2, 42),
            spot(-4.4, -8.4, 10),
            spot(14.4, -13.0, 58),
            spot(16.4, -11.2, -4),
            spot(18.2, -12.8, -56),
            spot(-2.2, -5.2, -18),
            spot(1.7, -.3, -12),
            spot(-.7, 0, 24),
            spot(-16.6, -1.2, 20),
            spot(7.2, 3.0, -30)
        ],
        "stroll": STROLL,
    }


SANDY, DROPS, SPARKS, GREEN = ("E8C48A", "F7E1B6"), ("8FC8E8", "FFFFFF", "BFE0F0"), ("F6A04D", "FFD070", "E5705C"), ("A3BC5C", "74944E", "F7EBD3")
SANDS = {name: answer(.8, .8, "Squash", "Puff", burst=SANDY) for name in ("SandCastle", "LittleCastle")}
THINGS = with_seats(SANDS | {  # props that react to the player; everything else is scenery
    **{name: answer(1.2, .38, "Open", "KnockKnock") for name in ("CallerTeal", "CallerCoral", "CallerHoney", "CallerDeep")},
    **{name: answer(2.4, .35, "Turn", "Puff") for name in MODELS if name.startswith("Parasol")}, "FoldedParasol": answer(2, .3, "Wobble", "Flutter"),
    "Hammock": answer(1, .8, "Swing", "Creak"),
    **{name: answer(.25, .3, "Hop", "Stars") for name in ("Shells", "Scallop", "TurretShell")}, **{name: answer(.2, .35, "Turn", "Stars") for name in MODELS if name.startswith("Starfish")},
    "RockPool": humming(answer(.4, .9, "Shake", "Splash", burst=DROPS, over=.4), "QuayWater", 5), "Crab": answer(.35, .35, "Scuttle", "Clack", near=1.2), "Stone": answer(.4, .35, "Hop", "KnockWood"),
    **{name: answer(2.8, .4, "Shake", "Rustle") for name in ("Palm", "PalmSmall")}, **{name: answer(1.8, .35, "Wobble", "Squeak2") for name in MODELS if name.startswith("Surfboard")},
    "RowingBoat": answer(.8, .9, "Wobble", "Creak"), **{name: answer(1.2, .9, "Rock", "Splash") for name in ("Raft", "SwanBoat", "SailTeal", "SailHoney", "SailCoral", "RowboatHoney")},
    "Buoy": answer(1.2, .5, "Ring", "HarbourBell"), **{name: answer(.3, .5, "Hop", "Squeak3") for name in ("SwimRing", "SwimRingTeal", "AfloatRing")}, "Whale": answer(1.4, 1.3, "Dive", "Gush", burst=DROPS, over=1.5),
    "SwimDeck": answer(.5, 1.2, "Wobble", "Splash"), "Cafe": answer(2.6, 1.5, "Wobble", "Jingle", burst=("F4B6C8", "BFE0F0", "F6D98A"), over=2.2), **{name: answer(.5, .28, "Turn", "Squeak1") for name in ("Stool", "StoolTeal")},
    **{name: answer(1, .5, "Wobble", "Clatter") for name in ("CafeTable", "CafeTableTeal")}, "Net": answer(1.9, .5, "Shake", "Puff"), **{name: touched_on_model(answer(.9, .55, "Loop", "Flutter")) for name in ("Kite", "KiteTeal")},
    "Campfire": humming(untouchable(.9, .6), "Crackle"), "Chest": answer(.7, .55, "Hop", "Jingle", burst=SPARKS), "Driftwood": answer(.4, .6, "Wobble", "KnockWood"), "Rake": touched_on_model(answer(.4, .6, "Wobble", "KnockWood")),
    **{name: answer(1.3, .32, "Spin", "Whirr", near=1.3) for name in ("Pinwheel", "PinwheelTeal")}, "Bunting": touched_on_model(answer(.9, .6, "Flap", "Flutter")), **{name: answer(1.7, 1, "Wobble", "Flutter") for name in ("TentCoral", "TentSea")},
    "PuppetBooth": answer(2.1, .8, "Play", "Jingle"), "LobsterPot": answer(.5, .45, "Hop", "Creak"), "Washing": touched_on_model(answer(1.9, .9, "Flap", "Flutter")), "Gull": answer(.45, .3, "Fly", "GullCry", near=1.1),
    "Lighthouse": touched_on_model(answer(6, 1, "Shine", "BellFlower1", burst=SPARKS, over=5.8)), "Lookout": touched_on_model(answer(3.4, .9, "Swing", "Squeak2")), "bush": answer(.8, .42, "Squash", "Rustle", burst=GREEN), "Thrift": touched_on_model(answer(.3, .3, "Wobble", "Rustle")),
    "lantern": answer(2.5, .3, "Wobble", "BellFlower2"), "boat": answer(1.4, .7, "Wobble", "Creak"), "ShellPost": visited(1.4, .35, "ShellSea"), "Goal": bumped(answer(1.3, .9, "Shake", "Jingle", burst=SPARKS, tags=["SoccerNetProp"]), "Shake"),
    **{name: pin(carried(.62, (.17, .17), .18, .3)) for name in ("Skittle", "SkittleTeal")}, "BucketTeal": carried(.4, (.44, .44), 1, .1, stacks=True)
}, MODELS)
THINGS["RowingBoat"] = loaded(THINGS["RowingBoat"], .54, (.9, 1.9))
OF_PROPS = {"bench": "Bench", "crate": "Crate", "barrel": "Barrel", "toy_ball": "ToyBall"}  # the same props as in all locations
LOOSE = (*OF_PROPS, "BucketTeal", "Skittle", "SkittleTeal")  # these make room by themselves


def is_interactive(model, x, z, *_):
    name = model.split("/")[-1]
    return (name in THINGS or name in OF_PROPS) and abs(x) < 25 and -20 < z < 26


def model_of(name):
    return BEACH + name if name in MODELS else PROP + (name if name in ("lantern", "boat", "bush") else f"Saltmere/{name}")


SHIMMER = [  # to the café and the castles; out to the end of the jetty; to the rock pool and the camp
    [(6, [(-13.6, -8.1), (-8, -8.1)]), (6, [(-6.8, -6.1), (-3, -5.9), (.4, -5.9)]), (6, [(.2, -2.8), (-1.6, 1.4), (-.4, 4.4)])],
    [(8, [(-1, -2.9), (-1.6, -.6), (-4.6, .3), (-7.4, .8), (-7.6, 5.2)]), (10, [(-9.5, 8.4), (-9.5, 14), (-9.5, 20)])],
    [(3, [(2.4, -4.4), (4.9, -4.2)]), (4, [(8.2, -3.1), (11.2, -2.9)]), (5, [(17.7, -3.4), (17.6, -1.8), (17.8, -.2)]), (6, [(10.2, -7.8), (10.3, -9.3), (11.6, -9.8), (14.2, -10.2)])]
]


def placed(props):
    return [{
        "model": model,
        "at": [x, y, z],
        "turn": (180 - face) % 360,
        "size": size
    } for model, x, z, face, size, y in props]


def area(x, z):
    """One of nine areas, each as large as a view. Models at the edge belong to the nearest one."""
    return ("South", "", "North")[int(np.sign(round(z / 14))) + 1] + ("West", "", "East")[int(np.sign(round(x / 16))) +
                                                                                          1] or "Middle"


def make(folder, wanted):
    models, listed = folder / "Models/Beach", HERE / "beach.json"
    models.mkdir(parents=True, exist_ok=True)
    for name in MODELS:
        if not wanted or name in wanted:
            dice.seed(name)  # the toy does not depend on what was made before it
            write_toy(models / f"{name}.glb", trim(shade(MODELS[name](), ground=name not in HIGH)))
    dice.seed("ground")
    props = [(*spot, *(0, 1, 0)[len(spot) - 3:]) for spot in placements()]
    if not wanted or "Ground" in wanted:
        for old in models.glob("S*[0-9].glb"):
            old.unlink()
        ground = pieces(models, props)
    else:
        before = json.loads(listed.read_text())["models"]
        ground = [thing for thing in before if thing["model"].rstrip("0123456789") in GROUND]
    write_props(folder, "Beach", THINGS, [(OF_PROPS.get(name, name), x, z, face, 1 if name in LOOSE else size, y) for name, x, z, face, size, y in ((model.split("/")[-1], *rest) for model, *rest in props if is_interactive(model, *rest))], model_of)
    plan = {"models": ground + placed([spot for spot in props if not is_interactive(*spot)]), "obstacles": obstacles(props), **game_data(props)}
    lists, reachable = errands([exit_["at"][::2] for exit_ in plan["waysOut"].values()], QUESTS, TRAILS, SHIMMER, [])
    plan |= {"quests": lists["quests"], "trails": lists["trails"], "shimmer": lists["shimmer"]}
    spots = [spot["at"][::2] for key in ("spawnPoints", "waysOut") for spot in plan[key].values()]
    check_reachable(plan["walkable"], plan["obstacles"], plan["spawnPoints"]["BeachCenterSpawnPoint"]["at"][::2],
          spots + plan["stroll"] + reachable)
    listed.write_text(tidy(plan))
    write_navigation(folder, "Beach", plan)
    write_scenery(folder, "Beach", plan["models"], area)


if __name__ == "__main__":
    folder, *wanted = sys.argv[sys.argv.index("--") + 1:]
    make(Path(folder), wanted)
