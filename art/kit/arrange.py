"""Turns a list of placed models into scenery and navigation meshes for the game."""
import json
import re
from math import cos, radians, sin

import numpy as np
from mathutils import Vector
from mathutils.geometry import convex_hull_2d

from errands import smooth
from ground import inside
from motion import motion_of


def footprints(shape):
    """Yields the outlines of everything that stands in the way of a walker, seen from above. A gate has one for each post."""
    faces = shape.faces
    ends = np.unique(np.sort(np.vstack([faces[:, [0, 1]], faces[:, [1, 2]], faces[:, [2, 0]]]), axis=1), axis=0)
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
        wide = np.ptp(group, axis=0)
        # Characters may stop right behind a post, with their tail still beside it. A flat obstacle is a rope.
        if slack := .12 if wide.min() < .3 and wide.max() < .8 else .05 if wide.min() == 0 else 0:
            group = np.vstack([group + (x, y) for x in (-slack, slack) for y in (-slack, slack)])
        yield group[convex_hull_2d([Vector(p) for p in group])]


def distances_to(points, outline):
    """The distance of each point from an outline."""
    a, b = np.array(outline), np.roll(outline, -1, axis=0)
    share = ((points[:, None] - a) * (b - a)).sum(axis=2) / np.maximum(((b - a) ** 2).sum(axis=1), 1e-9)
    return np.linalg.norm(points[:, None] - a - np.clip(share, 0, 1)[..., None] * (b - a), axis=2).min(axis=1)


def check_space(plan):
    """Raises an error if townsfolk would stand in an obstacle. Their bodies are 1.6 m long. Those who stroll need space in all directions, quest givers only
    in their own. Strolling townsfolk must not stand on shimmers.
    """
    waiting = [*plan["quests"], *plan["trails"]["Tansy"]]
    shimmer = np.vstack([smooth(line["line"])[0] for layout in plan["shimmer"] for line in layout])
    faults = [f"strolls onto shimmer: {spot}" for spot in plan["stroll"] if np.linalg.norm(shimmer - spot, axis=1).min() < .8]
    for (x, z), turns in [(spot, range(0, 360, 45)) for spot in plan["stroll"]] + [(giver["at"][::2], [giver["turn"]]) for giver in waiting]:
        body = np.array([(x + sin(radians(turn)) * along, z + cos(radians(turn)) * along) for turn in turns for along in (-.5, 0, .5)])
        if any(distances_to(body, edge).min() < .3 for edge in (plan["walkable"], *plan["obstacles"])) or any(inside(body, obstacle).any() for obstacle in plan["obstacles"]):
            faults.append(f"stands in something: {x, z}")
    if faults:
        raise ValueError("\n".join(faults))


def check_reachable(walkable, obstacles, start, spots, radius=.4, step=.2):
    """Raises an error if a walker of the given radius can't reach all spots from the start."""
    low, high = np.min(walkable, axis=0) - 1, np.max(walkable, axis=0) + 1
    grid = np.stack(np.meshgrid(*(np.arange(a, b, step) for a, b in zip(low, high)), indexing="ij"), -1)
    points = grid.reshape(-1, 2)
    free = inside(points, walkable)
    for outline in map(np.array, obstacles):
        near = np.flatnonzero(((points > outline.min(axis=0) - radius) & (points < outline.max(axis=0) + radius)).all(axis=1))
        free[near[(distances_to(points[near], outline) < radius) | inside(points[near], outline)]] = False
    free = free.reshape(grid.shape[:2])

    def cell(spot):
        return tuple(np.round((np.array(spot[:2]) - low) / step).astype(int))

    reached, edge = np.zeros_like(free), [cell(start)]
    while edge:
        i, j = edge.pop()
        if free[i, j] and not reached[i, j]:
            reached[i, j] = True
            edge += [(i + 1, j), (i - 1, j), (i, j + 1), (i, j - 1)]
    unreachable = [spot for spot in spots if not reached[cell(spot)]]
    if unreachable:
        raise ValueError(f"can't be reached on foot from {start}: {unreachable}")


def write_navigation(folder, location, plan):
    """Writes a template with the navigation mesh, and the spots that the game looks for. `write_scenery` adds it to the location."""
    check_space(plan)

    def spots(name, entries, more=lambda key: {}):
        return {
            "name": name,
            "children": [{
                "name": key,
                "position": spot["at"],
                "rotation": spot.get("turn", 0),
                **more(key)
            } for key, spot in entries]
        }

    def tagged(key):
        return {"components": [{"type": "GameObjectTags", "_tags": [key]}]}

    def exit_template(destination):
        if destination == "FlightShow":                         # starts a minigame instead of leading to a stage
            return {"template": "FlightShow/Entry"}
        hotspot = {"_destinationLocationID": destination}
        if destination == "SaltmereBay":
            hotspot["_spawnPointTag"] = f"{location}AccessSpawnPoint"
        elif destination != "CrystalLumenhall":                 # a room, which has no spawn point for friends on foot
            hotspot["_spawnPointTag"] = f"{destination}TownAccessSpawnPoint"
        if reach := plan["waysOut"][destination].get("reach"):
            hotspot["_startVolume"] = {"type": "SphereBoundingVolume", "_radius": reach}
        marks = {"_offScreenMarkerAssetReference": f"Marks/Way{destination}", "_onScreenMarkerAssetReference": f"Marks/At{destination}"}
        return {"template": "Places/WayOut", "set": {":ExitGate": {"_gate": plan["waysOut"][destination]["gate"]}, ":StageHotspot": hotspot, "News:MarkerTarget": marks}}

    def numbered(name, key):
        places = [spot if isinstance(spot, dict) else {"at": [spot[0], 0, spot[1]]} for spot in plan[key]]
        return spots(name, [(str(i + 1), spot) for i, spot in enumerate(places)])

    def trail(name, count, line):
        """The game places `count` objects at equal distances along the line, but none at its last point. So the last point is repeated."""
        path, _ = smooth(line, .1)
        spots_ = path[np.linspace(0, len(path) - 1, count).round().astype(int)]
        points = [{"_position": [x, 0, z]} for x, z in [*spots_, spots_[-1]]]
        return {"name": name, "components": [{"type": "SplineBehaviour", "_isRelative": True, "_spline": {"type": "BezierSpline", "_degree": "Linear", "_controlPoints": points}}]}

    def shimmer(name, layout):
        splines = [{"_spline": f"#./{i + 1}", "_tokenCount": line["count"]} for i, line in enumerate(layout)]
        return {"name": name, "components": [{"type": "ShimmerSplineSet", "_splines": splines}], "children": [trail(str(i + 1), **line) for i, line in enumerate(layout)]}

    layouts = [shimmer(str(i + 1), layout) for i, layout in enumerate(plan.get("shimmer", []))]
    manager = {"type": "ShimmerSplineSetManager", "_configurations": [f"#./{layout['name']}" for layout in layouts]}
    tags = {"type": "GameObjectTags", "_tags": ["GroundShimmerContainer", "ShimmerSplineSetManager"]}

    ground = {"type": "NavigationMesh", "Outline": plan["walkable"], "Obstacles": plan["obstacles"]}
    home = folder / "Scenery" / location
    home.mkdir(parents=True, exist_ok=True)
    (home / "Ways.template.json").write_text(
        tidy({
            "name":
            "Ways",
            "components": [ground],
            "children": [
                spots("SpawnPoints", plan["spawnPoints"].items(), tagged),
                spots("WaysOut", plan["waysOut"].items(), exit_template),
                numbered("Seats", "seats"),
                numbered("Lamps", "lamps"),
                numbered("Stroll", "stroll"),
                {"name": "Shimmer", "components": [tags, {"type": "GroundShimmerManager"}, manager], "children": layouts}
            ]
        }))


GROUND = ("Sand", "Ground", "Planks", "Pier", "JettyHead", "Bridge")  # these are walkable, and catch whatever falls


SOLID = ("gazebo", "tree", "Tree", "Palm", "Parasol", "Stall", "Cabin", "Hut", "Tent", "Cafe", "house", "House", "Bakery", "Post",
          "ToyShop", "Cottage", "Tall", "IceCream", "Booth", "Lookout", "Grandstand", "Arch", "Gate", "Tower", "Shed",
          "HarvestCart", "HarvestBasket", "Rhubarb", "Podium", "SkyStairs")


def toys(folder):
    """Returns the props that answer taps or are seats, by their model. Those of the location itself take precedence."""
    out = {"Models/bench": "Props/Bench"}
    for file in sorted(folder.parent.glob("*/Props/*/*.template.json"), key=lambda file: (file.is_relative_to(folder), file)):
        text = file.read_text()
        if any(part in text for part in ('"TouchableProp"', '"CharacterAnchorHotspotProp"', '"template": "Props/Answer"')):
            if root := re.search(r'"name": "Root",\s+"template": "(Models/[^"]+)"', text):
                out[root[1]] = f"Props/{file.parent.name}/{file.name.removesuffix('.template.json')}"
    return out


QUIET = [  # models that don't answer taps, because they don't invite a touch. Variants such as "TowelCoral" are included.
    *GROUND, "Grass", "Water", "Sea", "Surf", "Land",
    "Towel", "PicnicQuilt", "Hoofprints", "Drawing", "Raked", "Islet",  # lie flat on the ground: a tap sends the friend there
    "BeachGate", "PalaceGate", "HedgeArch", "SkyStairs", "TownGate", "WicketGate",  # lead to other locations
    "Bakery", "Post", "ToyShop", "TeaHouse", "Cottage", "Tall", "Cabin", "Hut", "Greenhouse", "GlassHouse", "ToolShed", "Toadhouse", "Tower",  # their doors answer
    "gazebo", "Grandstand",  # their benches answer
    "Picket", "Wattle", "DuneFence", "Rope", "Slack", "LowHedge",  # are in the way of taps on the ground behind them
    "PaperFlock",  # flies past everything else
    "Rock", "Boulder", "DuneGrass",
    "house", "Palace", "SkyTower", "Hill", "TulipRows", "Cloud", "CloudsBelow", "Island"  # out of reach
]


def check_answers(location, models, props):
    """Raises an error if a model neither is a toy nor is listed as one that needn't answer taps."""
    names = {entry["model"].split("/")[-1] for entry in models if entry["model"] not in props}
    silent = sorted(name for name in names if not any(re.fullmatch(f"{quiet}([A-Z0-9].*)?", name) for quiet in QUIET))
    if silent:
        raise ValueError(f"{location}: taps on these models have no effect: {', '.join(silent)}. Add them to THINGS, or to QUIET if they don't invite a touch.")


def write_scenery(folder, location, models, area_of):
    """Writes a template with the models of each area, which is inactive until it is loaded, and a scene that shows all areas.

    A child can't know which of two identical things is scenery. So models that are a toy or a seat elsewhere are one here, too.
    """
    areas, props = {}, toys(folder)
    check_answers(location, models, props)
    for entry in models:
        (x, high, y), name = entry["at"], entry["model"].split("/")[-1]
        child = {"name": name, "template": entry["model"], "position": [x, high, y], "rotation": entry["turn"]}
        if entry["size"] != 1:
            child["scale"] = entry["size"]
        still, moving = areas.setdefault(area_of(x, y), ([], []))
        if entry["model"] in props:
            moving.append(child | {"template": props[entry["model"]], "active": True})
            continue
        is_ground = name.startswith(GROUND)
        if is_ground:
            child |= {"name": entry.get("name", name), "layer": "Terrain", "components": [{"type": "MeshCollider"}]}
        if motion := motion_of(name):
            start_time = (x * 1.7 + y * 2.3) % motion[0]  # neighbours are out of step
            player = {"type": "ClipPlayer", "Automatic": "Idle", "AutomaticTime": start_time}
            child["components"] = [*child.get("components", []), player]
        if not is_ground and any(kind in name for kind in SOLID) and area_of(x, y) != "Distance":
            child |= {"layer": "Detection", "components": [*child.get("components", []), {"type": "MeshCollider"}]}
        (moving if motion else still).append(child)
    home = folder / "Scenery" / location
    home.mkdir(parents=True, exist_ok=True)
    for area, (still, moving) in areas.items():
        parts = [{"name": "Still", "static": True, "children": still}, {"name": "Moving", "children": moving}]
        (home / f"{area}.template.json").write_text(tidy({"name": area, "active": False, "children": parts}))
    proxies = [proxy(location, area, [child["position"] for children in areas[area] for child in children]) for area in sorted(areas)]
    group = {"type": "ProxyCullingGroup", "_proxies": [f"#./{area}" for area in sorted(areas)]}
    (home / "Areas.template.json").write_text(tidy({"name": "Scenery", "components": [group], "children": proxies}))
    shown = [{"name": area, "template": f"Scenery/{location}/{area}", "active": True} for area in sorted(areas)]
    if (home / "Ways.template.json").exists():
        shown.insert(0, {"name": "Ways", "template": f"Scenery/{location}/Ways"})
    if (home / "Light.template.json").exists():                 # where the light differs from the default
        shown.insert(0, {"name": "Light", "template": f"Scenery/{location}/Light"})
    (folder / "Scenes").mkdir(exist_ok=True)
    (folder / "Scenes" / f"{location}Scenery.scene.json").write_text(tidy({"objects": shown}))


def proxy(location, area, spots, around=4, high=6):
    """The proxy of an area. It loads the scenery while the player character is near."""
    low, top = np.min(spots, axis=0) - around, np.max(spots, axis=0) + around
    bounds = [(low[0] + top[0]) / 2, high / 2, (low[2] + top[2]) / 2, top[0] - low[0], high, top[2] - low[2]]
    data = {"AssetReference": f"Scenery/{location}/{area}", "SerializeData": False, "Bounds": bounds}
    return {"name": area, "components": [{"type": "GameObjectProxy", "_data": data}]}


def tidy(data):
    """Returns JSON with all numbers rounded to two decimals, and with line breaks in long parts."""

    def rounded(value):
        if isinstance(value, dict):
            return {key: rounded(item) for key, item in value.items()}
        if isinstance(value, (list, tuple, np.ndarray)):
            return [rounded(item) for item in value]
        if isinstance(value, (str, bool)):
            return value
        number = round(float(value), 2)
        return int(number) if number == int(number) else number

    def lines(value, depth):
        flat = json.dumps(value)
        if len(flat) < 220 or isinstance(value, list) and isinstance(value[0], list) and len(value[0]) == 2:
            return flat  # outlines stay on one line
        inner, outer = "\n" + " " * (depth + 1), "\n" + " " * depth
        if isinstance(value, dict):
            entries = [f"{json.dumps(key)}: {lines(item, depth + 1)}" for key, item in value.items()]
            return "{" + inner + f",{inner}".join(entries) + outer + "}"
        return "[" + inner + f",{inner}".join(lines(item, depth + 1) for item in value) + outer + "]"

    return lines(rounded(data), 0) + "\n"
