"""Nimbrel Heights: five clouds, and the rope bridges between them.

blender -b --python art/places/heights.py -- content/heights [Ground | names of models ...]
makes all models, or only the named ones, and writes the whole arrangement again.

Positions are (x, z) as in the game: x to the right, z away from the camera. `face` rotates a model like the kit's turn(z=...): at 0 it faces the
camera, at 90 it looks to the right.
"""
import json
import sys
from collections import Counter
from functools import partial
from math import atan2, cos, degrees, pi, radians, sin
from pathlib import Path

from mathutils import Vector
from mathutils.geometry import delaunay_2d_cdt

PLANS = Path(__file__).resolve().parent
sys.path.insert(0, str(PLANS.parent / "kit"))
from aloft import *
from clouds import *
from answers import answer, touched_on_model, with_seats, write_templates, write_positions
from arrange import check_reachable, footprints, write_scenery, tidy, write_navigation
from errands import errands
from glb import shade, trim, write
from ground import inside, loop, shrink
from cloth import hammock
from landmarks import sky_balloon, telescope, windsock
from motion import write_toy
import port  # noqa: F401 (adds the motions of the doors to MOTIONS)
from seaside import cafe_table

HEIGHTS, TOWN, BEACH, PROP = "Models/Heights/", "Models/Saltmere/", "Models/Beach/", "Models/"
ISLAND = 4, 112  # where it is visible over the rim of the square

# ---- the clouds -------------------------------------------------------------------------------------------------

CLOUDS = {  # the edges of the level areas
    "Arrival": [(-20.8, -12), (-19.4, -15.4), (-15.6, -16.6), (-11.8, -15.4), (-9.8, -12.2), (-10.6, -9.1), (-13.6, -7.4), (-17.4, -7.8), (-20, -9.4)],
    "Square": [(-8.4, -1.2), (-7.2, -4.8), (-3.6, -6.6), (.2, -6), (2.2, -4.6), (4.4, -5.6), (7.6, -4.9), (9.4, -1.8), (8.8, 2), (7.4, 5), (4, 6.6), (.6, 5.9), (-2.6, 6.9),
               (-6.4, 5.8), (-8, 2.6)],
    "Port": [(14, -5), (14.8, -8.6), (17.6, -10.8), (21.2, -10.2), (23.6, -7.2), (23.2, -3.4), (20.6, -1.4), (17, -1.2), (14.8, -2.6)],
    "Workshop": [(-21.2, 12), (-20, 8.8), (-16.8, 7.2), (-13, 7.6), (-10.4, 9.6), (-9.8, 13), (-11.8, 16.4), (-15.6, 17.6), (-19.4, 16.2)],
    "Lookout": [(8.6, 13.2), (9.6, 10.2), (12.6, 8.8), (16.4, 9.2), (19.4, 11.4), (19.8, 15), (17.4, 18), (13.4, 18.6), (10, 16.8)],
}
WINDOW = [(5.2 + 1.6 * cos(a), -1.2 + 1.35 * sin(a)) for a in np.linspace(0, 2 * pi, 10)[:-1]]  # a hole in the square to look down through
BRIDGES = [((-10.6, -9.3), (-7.1, -5)), ((9.2, -2.2), (14.2, -4.4)), ((-7.2, 4.6), (-11.4, 8.7)), ((6.8, 5.5), (9.7, 10.2))]

MODELS = {
    "BridgeRope": lambda: join(rope_bridge(), bridge_deck(wide=2.1).move(0, 0, -.085)), "SpyGlass": telescope, "PaperFlock": paper_flock, "Garland": garland, **{f"WoolBush{i}": partial(wool_bush, i) for i in range(3)},
    "TowerLilac": partial(tower, 3.1, "E9DFF4", "plum", .92), "TowerMint": partial(tower, 1.7, "F8EBDD", "teal", 1.08), "TowerHoney": partial(tower, 2.5, "F4E2EA", "honey", .72), "TowerSky": partial(tower, 2.1, "DDEBF0", "coral", .85),
    "FreeBalloonCoral": free_balloon, "FreeBalloonTeal": partial(free_balloon, ("teal", "white", "sky", "white"), 1.15), "FreeBalloonLilac": partial(free_balloon, ("lilac", "honey", "rose", "cream"), .88),
    "FeltSun": felt_sun, "RainJars": rain_jars, "Spindles": spindles, "WindOrgan": wind_organ, "CandyStall": candy_stall, "Luggage": luggage, "LiftBasket": lift_basket, "Whirl": whirl, "WhirlSmall": partial(whirl, 1.8, (mix("lilac", "white", .2), "rose", "honey", mix("mint", "teal", .2))), "BirdBoard": bird_board,
    "StarFlowers": star_flowers, "StarFlowersRose": partial(star_flowers, 3), "RainCloud": rain_cloud,
}
FAR, TINY = {"IslandFar": island_far, "SeaFar": sea_far, "CloudsBelow": clouds_below}, 16  # not shaded, and scaled down: otherwise the game would draw them in hundreds of pieces


def bridges():
    for a, b in BRIDGES:
        yield (a[0] + b[0]) / 2, (a[1] + b[1]) / 2, degrees(atan2(a[0] - b[0], b[1] - a[1]))


def railings(outline):
    """Railings around a cloud, except at the bridges. In some gaps, the wool itself is enough."""
    gates, posts = [end for ends in BRIDGES for end in ends], loop(outline, 2.05)
    for i, (a, b) in enumerate(zip(posts, np.roll(posts, -1, axis=0))):
        x, z = (a + b) / 2
        if i % 4 != 3 and all(math.dist((x, z), gate) > 2.5 for gate in gates):
            yield railing(seed=i % 3).scale(math.dist(a, b) / 2).turn(z=degrees(atan2(b[1] - a[1], b[0] - a[0]))).move(x, z)


STEPS = {  # felt discs lead from the bridges to places worth a visit
    "Arrival": [[(-18.2, -12.2), (-15.8, -11.6), (-13.4, -11.0), (-11.6, -10.2)]],
    "Square": [[(-6.6, -4.4), (-5.0, -3.0), (-3.2, -1.6)], [(-6.6, 4.0), (-5.0, 2.9), (-3.0, 1.4)], [(6.2, 4.6), (5.0, 2.9), (3.0, 1.3)], [(8.6, -1.6), (7.6, .6), (5.6, 1.5)]],
    "Port": [[(14.9, -4.7), (16.4, -5.2), (18.2, -5.4)]],
    "Workshop": [[(-12.2, 9.4), (-13.6, 10.8), (-14.4, 13.0)], [(-14.6, 11.4), (-16.6, 11.6), (-18.0, 12.6)]],
    "Lookout": [[(10.2, 11.0), (12.0, 11.9), (14.2, 12.2)], [(12.4, 12.6), (13.0, 14.0), (13.4, 15.2)]]
}
WINDMILL = -.2, .1  # sewn into the middle of the square


def window_rim():
    """A felt ring in many colours, to lean over and look down."""
    ring = shrink(loop(WINDOW, .2), -.3)
    ring = np.column_stack([ring, np.full(len(ring), .05)])
    return [tube([ring[(i + k) % len(ring)] for k in range(5)], .1, ("coral", "cream", "honey", "cream", "teal", "cream")[i // 4 % 6], FELT) for i in range(0, len(ring) - 2, 4)]


def placements():
    out = [(HEIGHTS + "BridgeRope", *spot_) for spot_ in bridges()]
    arrival = [(TOWN + "SkyStairs", -23.0, -12, -107, 1, -4.15)]
    square = [("TowerLilac", -3.6, 4.7, 6, 1.1), ("TowerMint", 2.4, 4.5, -8), ("TowerHoney", 4.4, 4.6, -16, .8), ("CandyStall", -6.0, -1.6, 34), ("Garland", -.65, 3.95, 1, .55, 1.9), ("PaperFlock", 0, 1, 0)]
    bushes = [(f"WoolBush{i % 3}", x, z, 50 * i, size) for i, (x, z, size) in enumerate((
        (-5.4, 5.5, 1), (-1.9, 5.2, .9), (1.0, 5.2, 1), (-8.2, .3, .8), (1.4, -5.3, .8), (-19.2, -14.4, 1), (-11.0, -13.5, .9), (-18.0, -15.4, .8), (22.9, -4.6, 1), (15.2, -2.6, .9), (20.4, -10.2, 1),
        (-12.6, 16.2, 1), (-20.3, 11.4, .9), (-10.4, 11.0, .8), (14.6, 9.2, .9), (19.2, 12.6, .8), (15.2, 18.0, 1), (9.2, 13.2, .8)))]
    workshop = [("TowerSky", -17.4, 15.2, 14, 1.05)]
    sky = [("FreeBalloonCoral", .8, 14.5, 0, 1, -1.5), ("FreeBalloonTeal", -5.2, 20, 40, 1.1, -2.5), ("FreeBalloonLilac", 24.5, 6, 0, 1, -2.5), ("FreeBalloonTeal", 12.4, -14.5, 20, .9, -6), ("FreeBalloonLilac", -22, 2.2, 60, 1, -3), ("FreeBalloonCoral", 8, 27, 10, 1.2, 0),
           (TOWN + "CloudLarge", -34, 22, 20, 1.4, -7), (TOWN + "CloudLarge", 32, 24, 0, 1.5, -9), (TOWN + "CloudSmall", 4, 21, 0, 1.5, -6), (TOWN + "CloudSmall", 27, 2, 30, 1.6, -7), (TOWN + "CloudSmall", -27, -2, 60, 1.8, -8),
           (TOWN + "CloudSmall", 2, -13, 0, 1.6, -8), (TOWN + "CloudLarge", -32, -24, 70, 1.2, -10), (TOWN + "CloudLarge", 32, -24, 0, 1.2, -10), ("IslandFar", *ISLAND, 0, TINY, -46), ("SeaFar", *ISLAND, 0, TINY, -47.6), ("CloudsBelow", 4, 80, 0, TINY, -31)]
    return out + [(name if "/" in name else HEIGHTS + name, *spot_) for name, *spot_ in arrival + square + bushes + workshop + sky]


# ---- data for the game: where friends can walk, arrive and leave ------------------------------------------------


def walkable():
    """The level areas and the bridges, as one outline."""
    parts = [shrink(loop(outline, .6), .4) for outline in CLOUDS.values()]
    for (x, z, turn), wide, long in ((spot_, 1.0, SPAN / 2 + 1) for spot_ in bridges()):
        a = radians(turn)
        parts.append(np.array([(x + u * cos(a) - v * sin(a), z + u * sin(a) + v * cos(a)) for u, v in ((-wide, -long), (wide, -long), (wide, long), (-wide, long))]))
    starts = np.cumsum([0] + [len(part) for part in parts])
    verts, _, faces, *_ = delaunay_2d_cdt([Vector(p) for part in parts for p in part], [], [list(range(a, b)) for a, b in zip(starts, starts[1:])], 1, 1e-4)
    sides = {(face[i - 1], face[i]) for face in faces for i in range(len(face))}
    after = {a: b for a, b in sides if (b, a) not in sides}
    edge = [min(after, key=lambda i: verts[i].x)]
    while after[edge[-1]] != edge[0]:
        edge.append(after[edge[-1]])
    return [(verts[i].x, verts[i].y) for i in edge]


MAKERS = {name: make_ for name, make_ in MODELS.items() if not name.startswith(("Bridge", "FreeBalloon", "RainCloud", "PaperFlock", "Garland"))} | {
    "SkyBalloon": sky_balloon, "Windsock": windsock, "Hammock": hammock, "CafeTable": cafe_table, "Lantern": lantern, "Bench": bench}


def obstacles(props):
    out, feet = [shrink(loop(WINDOW, .5), -.3).tolist()], {}
    standing = [(name, x, z, face, size, 0) for name, x, z, face, size, answer_ in INTERACTIVE_PROPS if answer_ not in ("Carry", "Touch")]
    for model, x, z, face, size, high in props + standing:
        name = model.split("/")[-1]
        if name in MAKERS:
            if name not in feet:
                feet[name] = list(footprints(MAKERS[name]()))
            a = radians(face)
            out += [(foot * size @ np.array([[cos(a), sin(a)], [-sin(a), cos(a)]]) + (x, z)).tolist() for foot in feet[name]]
    return out


def spot(x, z, face=0):
    return {"at": [x, 0, z], "turn": (180 - face) % 360}


QUESTS = [  # off the felt discs; the lost item is beyond a bridge, or at the other end of the cloud
    ((-13.1, -14.4, 20), [(-6.3, 2.4), (1.8, -3.2)]),
    ((-15.9, 13.2, 0), [(-13.4, 8.6), (-5.3, -3.4)]),
    ((15.6, -7.6, -30), [(7.2, -3.6), (3.5, .5)]),
    ((-11.8, 11.9, 10), [(-3.5, -5.0), (-3.1, -.2)]),
    ((10.7, 15.3, -10), [(19.1, 14.1), (5.2, 3.2), (7.9, -1.2)]),
]
TRAILS = {  # the start, its rotation, and the side on which an object stands; two routes from there
    "Tansy": [
        ((-14.5, -9.2, 130, 240), [
           [(-13.4, -9.8), (-10.9, -9.7), (-7.1, -5), (-4.8, -3.4), (-3.2, -1), (-3, 1.4), (-5.2, 2.4)],
           [(-13.4, -9.9), (-10.9, -9.7), (-7.1, -5), (-4.8, -3.4), (-3.2, -1.8), (-1.2, -1), (1, -0.5), (2.8, 1), (5.6, 1.9)]]),
        ((20.9, -6, -30, 225), [
           [(19.45, -6), (16.7, -5.7), (14.2, -4.4), (9.2, -2.2), (7.8, 0.4), (6, 2), (3.2, 1.8), (0.4, 0.8), (-2.4, 0.2)],
           [(19.45, -6), (16.7, -5.7), (14.2, -4.4), (9.2, -2.2), (7.8, 0.4), (6.2, 3.1), (6.8, 5.5), (9.7, 10.2), (10.3, 10.9)]])],
    "Garrow": [
        ((-17.4, 8.9, 20, 340), [
           [(-15.9, 9.4), (-12.9, 9.7), (-11, 8.4), (-7.2, 4.6), (-5.4, 2.2), (-3.6, 0.6), (-0.8, -1.2), (1, -3.6)],
           [(-15.9, 9.4), (-12.9, 9.7), (-11, 8.4), (-7.2, 4.6), (-5.2, 2.2), (-2.4, 1.2), (1, 1.4), (4.2, 1.8), (6, 2.6)]]),
        ((16, 12.8, -20, 330), [
           [(14.6, 12.6), (12.2, 12), (9.9, 10.4), (6.8, 5.5), (5.8, 3), (3.6, 1.6), (0.8, 1), (-1, 0.5), (-2.6, -0.8)],
           [(14.6, 12.6), (12.2, 12), (9.9, 10.4), (6.8, 5.5), (6.1, 3.2), (7.8, 0.8), (9.2, -2.2), (14.2, -4.4)]])]
}
SHIMMER = [
    [(7, [(-11.6, -10.5), (-8.85, -7.15), (-6.2, -4.2)]), (5, [(-3, -2.4), (.4, -1.4), (3.1, 1)]), (5, [(9.2, -2.2), (11.7, -3.3), (15, -4.8)])],
    [(7, [(-5.4, 2.8), (-9.3, 6.65), (-12.6, 9.5)]), (5, [(-2.4, .8), (1, 1.6), (4.4, 1.6)]), (5, [(6.8, 5.5), (8.25, 7.85), (10.4, 11.2)])],
    [(5, [(-16.6, -11.9), (-14.5, -11.4), (-11.4, -11)]), (6, [(8.2, -.2), (6.4, 2.2), (2.6, 1.4)]), (6, [(14.9, -5), (16.8, -5.9), (18.9, -6.2)])],
]
INTERACTIVE_PROPS = [(name, x, z, face, size, answer) for answer, spots in {
    "Carry": [("Crate", 17.3, -9.3, 20, 1), ("Crate", 18.4, -9.6, 70, 1), ("Barrel", -18.9, 12.9, 0, 1), ("ToyBall", 1.2, -2.2, 0, 1), ("ToyBall", 13.2, 14.4, 0, 1)],
    "Sit": [("Bench", -16.9, -13.9, 8, 1), ("Bench", -.5, 2.9, 0, 1), ("Hammock", 13.6, 16.4, 6, 1)],
    "Spin": [("Whirl", -7.8, .8, 12, .88), ("WhirlSmall", 8, 3.0, -14, 1), ("Whirl", -19.9, 13.4, 20, 1), ("WhirlSmall", 17.9, 11.4, -10, 1), ("WhirlSmall", -12.2, -8.9, 10, 1)],
    "Rain": [("RainCloud", 3.2, -4.3, 0, 1), ("RainCloud", 18.2, 13.4, 30, 1), ("RainCloud", -11.9, -14.5, -20, 1)],  # over the flowers
    "Shine": [("StarFlowers", -11.9, -14.5, 0, 1), ("StarFlowersRose", 3.2, -4.3, 30, .9), ("StarFlowers", -5.7, 4.9, 70, .9), ("StarFlowersRose", 14.9, -6.0, 0, .8), ("StarFlowers", 16.9, 16.9, 0, 1.1), ("StarFlowersRose", 18.2, 13.4, 40, 1), ("StarFlowers", 11.2, 16.8, 120, .8)],
    "Ring": [("Lantern", -19.5, -10.2, 0, 1), ("Lantern", -4.4, -4.9, 0, 1), ("Lantern", 2.4, -2.6, 0, 1), ("Lantern", 22.8, -5.7, 0, 1), ("Lantern", -14.2, 8.6, 0, 1), ("Lantern", 18.2, 16.2, 0, 1)],
    "Play": [("FeltSun", -14.4, 14.9, -4, 1), ("WindOrgan", -.6, 4.7, 4, 1), ("LiftBasket", -18.3, -9.2, -24, 1), ("BirdBoard", -16.2, -9.0, 14, 1), ("SpyGlass", 17.4, 10.2, 190, 1.15), ("SkyBalloon", 21.6, -3, 0, 1), ("SkyBalloon", 19, -1.9, 40, .8),
             ("Luggage", 19, -8, 14, 1), ("Windsock", 22.6, -7.4, 0, 1), ("RainJars", -11.8, 14.0, -30, 1), ("Spindles", -18.5, 11.9, 40, 1), ("CafeTable", 16.8, 14.8, 20, 1)],
    "Touch": [("CallerPlum", -3.5, 3.74, 6, .98), ("CallerTeal", 2.26, 3.48, -8, .89), ("CallerHoney", 4.25, 4.07, -16, .71), ("CallerCoral", -17.2, 14.38, 14, .93)],
}.items() for name, x, z, face, size in spots]

CALLERS = "CallerPlum", "CallerTeal", "CallerHoney", "CallerCoral"  # the neighbours who open the doors of the towers
WOOLS, DROPS, BREATH = ("F4B6C8", "BFE0F0", "D8C6EE"), ("8FC8E8", "FFFFFF", "9A93C9"), ("FFFFFF", "F6D98A", "E5705C")
THINGS = with_seats({
    "Whirl": answer(3, .6, "Spin", "Whirr", near=1.9), "WhirlSmall": answer(2.4, .55, "Spin", "Whirr", near=1.9), "RainCloud": answer(0, .55, "Rain", "Shower", foot=2),
    **{name: answer(.9, .55, "Squash", "Stars", near=1.1) for name in ("StarFlowers", "StarFlowersRose")}, "Lantern": answer(2.5, .3, "Wobble", "BellFlower1"),
    "FeltSun": answer(3, 1.1, "Rise", "SunSong"), "WindOrgan": answer(2.6, 1, "Play", "Organ"), "LiftBasket": answer(2.4, .7, "Ride", "Creak"), "BirdBoard": answer(2, .8, "Fly", "Flutter", near=1.7), "SpyGlass": answer(1.6, .5, "Swivel", "Swivel"),
    **{name: touched_on_model(answer(4.6, 1.2, "Sway", "Burner")) for name in MODELS if name.startswith("FreeBalloon")},
    "SkyBalloon": answer(4.6, 1.2, "Breathe", "Burner", burst=BREATH, over=1.5), "Luggage": answer(1.1, .6, "Hop", "PutDown"), "Windsock": answer(3, .4, "Turn", "Whirr"), "RainJars": answer(1.3, .8, "Shake", "Drip", burst=DROPS, over=1.3),
    "Spindles": answer(1.4, .7, "Wobble", "Creak", burst=WOOLS), "CafeTable": answer(2.2, .6, "Wobble", "Clatter"), **{name: answer(1.2, .38, "Open", "KnockKnock") for name in CALLERS}, "CandyStall": answer(2.4, .9, "Wobble", "Puff", burst=WOOLS, over=1.7),
    **{name: touched_on_model(answer(.6, .5, "Squash", "Rustle", burst=WOOLS)) for name in MODELS if name.startswith("WoolBush")}, "Garland": touched_on_model(answer(.6, .6, "Flap", "Flutter"))
}, MODELS | {"Hammock": hammock})
BORROWED = {**{name: TOWN for name in CALLERS}, "SkyBalloon": TOWN, "Windsock": TOWN, "CafeTable": BEACH, "Hammock": BEACH, "Lantern": PROP}


def model_of(name):
    return HEIGHTS + name if name in MODELS else BORROWED[name] + (name.lower() if name == "Lantern" else name)


def write_interactive_props(folder):
    """Writes the templates and the positions of all props that react to the player. Props that can be carried keep their positions in saved games."""
    write_templates(folder / "Props/Heights", THINGS, model_of)
    children, count = [], Counter()
    for name, x, z, face, size, answer_ in INTERACTIVE_PROPS:
        count[name] += 1
        data = {"AssetReference": f"Props/Heights/{name}" if name in THINGS else f"Props/{name}"}
        proxy = {"type": "AdventureModePropProxy", "_id": None, "_data": data}
        if answer_ != "Carry":
            proxy = {"type": "GameObjectProxy", "_data": data | {"SerializeData": False, "Bounds": [0, 1, 0, 3, 3, 3]}}
        thing = {"name": f"{name}{count[name]}", "position": [x, 0, z], "rotation": (180 - face) % 360, "components": [proxy]}
        children.append(thing | ({"scale": size} if size != 1 else {}))
    write_positions(folder / "Scenery/NimbrelHeights/Things.template.json", children)


def game_data(props):
    return {
        "spawnPoints": {"NimbrelHeightsCenterSpawnPoint": spot(-1, -2.8), "NimbrelHeightsTownAccessSpawnPoint": spot(-13.4, -11.4, 130)},
        "waysOut": {"SaltmereBay": {**spot(-19.2, -12, 270), "gate": [[0, 0.2, 1.5, 3, 1, 3], [-0.5, -2.1, 3.5, 5, 4.2, 5.5]]}},  # the gap in the fence, and the stairs
        "lamps": [[x, z] for name, x, z, *_ in INTERACTIVE_PROPS if name == "Lantern"],
        "seats": [spot(x, z, face) for name, x, z, face, _, answer in INTERACTIVE_PROPS if answer == "Sit"],
        "stroll": [(-1, -.6), (-5, .4), (1.7, 2.6), (-2, -4.8), (6, 1.3), (17.3, -4.9), (17.4, -7.7), (-14.4, -10.2), (-15.2, -13), (-14.6, 11), (-17.4, 10), (13, 13.2), (15.8, 15.8), (11.2, 11)],
    }


def area(x, z):
    """The nearest cloud. Everything between the clouds belongs to "Distance"."""
    if abs(x) > 24.5 or not any(edge_distance(np.array([(x, z)]), np.array(outline))[0] < 3.2 for outline in CLOUDS.values()):
        return "Distance"
    return min(CLOUDS, key=lambda name: edge_distance(np.array([(x, z)]), np.array(CLOUDS[name]))[0])


def ground(folder, wanted):
    gates = [end for ends in BRIDGES for end in ends]
    out = []
    for i, (name, outline) in enumerate(CLOUDS.items()):
        x, z = np.round(np.mean(outline, axis=0), 1)
        if not wanted or {"Ground", name} & set(wanted):
            dice.seed(name)
            top = join(cloud_island(outline, [WINDOW] if name == "Square" else [], gates, i), list(railings(outline)), [stepping_stones(line, i + k) for k, line in enumerate(STEPS[name])], [*windmill(*WINDMILL), *window_rim()] if name == "Square" else [])
            write(folder / f"Ground{name}.glb", trim(shade(top, ground=False, rays=16)).move(-x, -z))
        out.append({"model": f"{HEIGHTS}Ground{name}", "at": [x, 0, z], "turn": 180, "size": 1})
    return out


def make(folder, wanted):
    models = folder / "Models/Heights"
    models.mkdir(parents=True, exist_ok=True)
    props = [(*spot_, *(0, 1, 0)[len(spot_) - 3:]) for spot_ in placements()]
    plan = {"walkable": walkable(), "obstacles": obstacles(props), **game_data(props)}
    lists, reachable = errands([exit_["at"][::2] for exit_ in plan["waysOut"].values()], QUESTS, TRAILS, SHIMMER, INTERACTIVE_PROPS)
    spots = [spot_["at"][::2] for key in ("spawnPoints", "waysOut") for spot_ in plan[key].values()]
    check_reachable(plan["walkable"], plan["obstacles"], plan["spawnPoints"]["NimbrelHeightsCenterSpawnPoint"]["at"][::2], spots + plan["stroll"] + reachable)
    for name in MODELS:
        if not wanted or name in wanted:
            dice.seed(name)
            write_toy(models / f"{name}.glb", trim(shade(MODELS[name](), ground=False)))
    for name, make_ in FAR.items():
        if not wanted or name in wanted:
            write(models / f"{name}.glb", make_().scale(1 / TINY))
    placed = [{"model": model, "at": [x, high, z], "turn": (180 - face) % 360, "size": size} for model, x, z, face, size, high in props]
    for i, bridge in enumerate(thing for thing in placed if thing["model"] == HEIGHTS + "BridgeRope"):
        bridge["name"] = f"Bridge{i + 1}"  # the sounds of the boards depend on this name
    plan = {"models": ground(models, wanted) + placed, **plan, **lists}
    (PLANS / "heights.json").write_text(tidy(plan))
    write_navigation(folder, "NimbrelHeights", plan)
    write_interactive_props(folder)
    write_scenery(folder, "NimbrelHeights", plan["models"], area)


if __name__ == "__main__":
    folder_, *wanted_ = sys.argv[sys.argv.index("--") + 1:]
    make(Path(folder_), wanted_)
