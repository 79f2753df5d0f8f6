"""Packs the rendered pictures and lays them out: sprites, and a template of each screen's picture without its buttons.

python3 art/screens/layers.py content      after worldmap.py, opening.py and loading.py; needs pngquant
"""
import json
import re
import struct
import subprocess
import sys
from pathlib import Path

HERE = Path(__file__).parent
HIGH = 768  # the canvas is that many units high, whatever the window
PIECE = HIGH / 12  # a unit of the map's board


def size_of(picture):
    return struct.unpack(">II", picture.read_bytes()[16:24])


def pack(picture):
    """256 well chosen colours are enough for felt and wool. Mixed, as a sky needs them, they make a small coat grainy."""
    unmixed = ["--nofs"] if size_of(picture)[0] < 512 else []
    result = subprocess.run(
        ["pngquant", "--force", "--strip", "--speed", "1", *unmixed, "--ext", ".png", picture])
    if result.returncode != 0:
        sys.exit(f"{picture} could not be packed")


def sprites(room, name):
    """One sprite for each picture of a room: {its name: (width, height)}."""
    out = {}
    (room / "Sprites" / name).mkdir(parents=True, exist_ok=True)
    for picture in sorted((room / "Textures" / name).glob("*.png")):
        if picture.read_bytes()[25] != 3:  # not packed yet
            pack(picture)
        wide, high = size_of(picture)
        asset = {"type": "Sprite", "Texture": f"Textures/{name}/{picture.stem}", "Rect": [0, 0, wide, high]}
        (room / "Sprites" / name / f"{picture.stem}.asset.json").write_text(json.dumps(asset) + "\n")
        out[picture.stem] = wide, high
    return out


def layer(name, sprite, x, y, wide, high):
    numbers = [[round(a, 1) for a in pair] for pair in ((x, y), (wide, high))]
    return {
        "name": name,
        "layer": "UI",
        "rect": {
            "AnchoredPosition": numbers[0],
            "SizeDelta": numbers[1]
        },
        "components": [{
            "type": "Image",
            "Sprite": sprite,
            "ReceivesRays": False
        }]
    }


def text(value, depth):
    """JSON, broken into lines where it is long."""
    flat = json.dumps(value)
    if len(flat) < 240:
        return flat
    inner, outer = "\n" + " " * (depth + 2), "\n" + " " * depth
    if isinstance(value, dict):
        return "{" + inner + f",{inner}".join(f"{json.dumps(key)}: {text(part, depth + 2)}" for key, part in value.items()) + outer + "}"
    return "[" + inner + f",{inner}".join(text(part, depth + 2) for part in value) + outer + "]"


def template(path, name, children):
    path.parent.mkdir(parents=True, exist_ok=True)
    lines = ",\n".join("  " + text(child, 2) for child in children)
    path.write_text(
        f'{{"name": "{name}", "layer": "UI", "rect": {{"Fill": [0, 0, 0, 0]}}, "children": [\n{lines}\n]}}\n')


def group(name, at, children, components=()):
    return {"name": name, "layer": "UI", "rect": {"AnchoredPosition": [round(n, 1) for n in at], "SizeDelta": [0, 0]},
            "components": list(components), "children": children}


def player(*clips, late=0):
    return {"type": "ClipPlayer", "clips": [f"Animation/{name}" for name in clips], "Automatic": clips[0], "AutomaticTime": late}


def sway(parts, name, length, *moves, property="position"):
    """One of the parts goes to and fro about where it is."""
    x, y = next(part["rect"]["AnchoredPosition"] for part in parts if part["name"] == name)
    if property == "rotation":
        x = y = 0
    keys = [[0, x, y], *([round(length * when, 2), round(x + a, 1), round(y + b, 1), *c] for when, a, b, *c in moves), [length, x, y]]
    return {"Path": name, "Property": property, "Ease": "InOutSine", "keys": keys}


def full(name, sprite, size):
    """A picture as high as the screen and wide enough for any."""
    return layer(name, sprite, 0, 0, HIGH * size[0] / size[1], HIGH)


def world_map(content):
    room = content / "worldmap"
    sizes, script = sprites(room, "WorldMap"), (HERE / "worldmap.py").read_text()
    spots = eval(re.search(r"SPOTS = (\{.*?\n\})", script, re.S)[1])
    # The settings lie on the same boards.
    subprocess.run(["convert", room / "Textures/WorldMap/Background.png", "-crop", "128x1080+0+0", "+repage", "-define", "png:exclude-chunks=date,tIME", f"PNG8:{content}/settings/Textures/Settings/Table.png"], check=True)
    high, middle = map(float, re.search(r"HIGH, MIDDLE = ([\d.]+), ([\d.]+)", script).groups())
    places = [{
        "name": name,
        "template": "Interface/MapPlace",
        "rect": {
            "AnchoredPosition": [round(x * HIGH / 720, 1),
                                 round((y + middle * 60 * .7071) * HIGH / 720, 1)],
            "SizeDelta": [round(high * PIECE, 1)] * 2
        },
        "set": {
            "Open:KUIImage": {
                "Sprite": f"Sprites/WorldMap/{name}"
            },
            "Closed:KUIImage": {
                "Sprite": f"Sprites/WorldMap/{name}Closed"
            },
            ":WorldMapButton": {
                "_locationID": name
            }
        }
    } for name, (x, y) in sorted(spots.items(), key=lambda item: -item[1][1])]

    def afloat(name, x, y, picture=None):
        return layer(name, f"Sprites/WorldMap/{picture or name}", x * PIECE, y * PIECE, 3.6 * PIECE, 3.6 * PIECE)

    sea = [full("Waves", "Sprites/WorldMap/Sea", sizes["Sea"]), afloat("BoatCoral", -9.6, -3.5), afloat("BoatTeal", 9.6, 2), afloat("Whale", 9.3, -3.7), afloat("Buoy", -9.4, 2.3)]
    for part, sound in zip(sea[1:], ("Splash", "Splash", "ShipHorn", "HarbourBell")):        # what swims there answers a tap
        part["components"] = [{"type": "KUIImage", "Sprite": part["components"][0]["Sprite"]}, {"type": "KUIButton", "ClickOnDrag": True, "Transition": "None"},
                              {"type": "ScaleButtonEffect", "_downScale": [.85, .85, 1]}, {"type": "SoundButtonEffect", "_releasedSoundEffect": f"Audio/SFX/{sound}"}]
    sky = [afloat("CloudWest", -8.6, 4.1, "Cloud"), afloat("CloudEast", 8.8, 4.4, "Cloud")]
    clip(room / "Animation/WorldMapSea.asset.json", "Paper waves slide in their tray, and what swims there rides them.", 9, [
        sway(sea, "Waves", 9, (.25, 11, 3), (.75, -11, -3)), sway(sea, "Whale", 9, (.3, 8, 6), (.7, -8, -5)), sway(sea, "Buoy", 9, (.25, 4, 3), (.75, -4, -3)),
        sway(sea, "Buoy", 9, *((i / 6, 0, 0, (7, -7)[i % 2]) for i in range(1, 6)), property="rotation"),
        *(sway(sea, name, 9, (.25, way, 10), (.75, -way, -10)) for name, way in (("BoatCoral", 16), ("BoatTeal", -18))),
        *(sway(sea, name, 9, *((i / 4, 0, 0, (4, -4)[i % 2]) for i in range(1, 4)), property="rotation") for name in ("BoatCoral", "BoatTeal"))], LOOPS)
    clip(room / "Animation/WorldMapSky.asset.json", "Clouds drift over the island's rim.", 30, [sway(sky, "CloudWest", 30, (.5, 60, -12)), sway(sky, "CloudEast", 30, (.5, -70, -8))], LOOPS)
    template(room / "Interface/WorldMapPicture.template.json", "WorldMapPicture", [
        group("Sea", (0, 0), sea, [player("WorldMapSea")]), full("Board", "Sprites/WorldMap/Background", sizes["Background"]), *places, group("Sky", (0, 0), sky, [player("WorldMapSky")])])


def opening(content):
    room, start = content / "opening", content / "start"
    if (mark := room / "Textures/Opening/SplashMark.png").exists():  # the maker's own: all apps begin with it
        mark.replace(start / "Textures/Opening/SplashMark.png")
    sizes = sprites(room, "Opening")

    def picture(name, x, y, high):
        wide = high * sizes[name][0] / sizes[name][1]
        return layer(name, f"Sprites/Opening/{name}", x, y, wide, high)

    splash(start, sprites(start, "Opening")["SplashMark"])
    landing(room, sizes)
    waves = []
    for i in range(6):  # from the back to the front; the boat sails between the third and the fourth
        strip = picture("LoadingWave" + ("Mint", "Sea", "Deep")[i % 3], (-90, 70, -30, 110, -70, 40)[i], 300 - 142 * i,
                        0)
        strip["name"] = f"Wave{i + 1}"
        strip["rect"]["SizeDelta"] = [2160, 360]
        waves.append(strip)
    waves.insert(3, picture("LoadingBoat", 0, 128, 380))
    template(room / "Interface/LoadingPicture.template.json", "LoadingPicture", waves)
    sail(room / "Animation", [(wave["name"], *wave["rect"]["AnchoredPosition"]) for wave in waves])


def splash(room, size):
    """The bird on its spool breathes and looks about, while nothing else is there yet."""
    scale, feet, hidden, left, wide = 560 / size[1], 463, 5, 300, 360  # pixels of the picture: it turns over its feet, and reaches a little behind them
    parts = {"Bird": (left, feet - hidden, wide, size[1] - feet + hidden), "Spool": (0, 0, size[0], feet)}
    for name, rect in parts.items():
        asset = {"type": "Sprite", "Texture": "Textures/Opening/SplashMark", "Rect": rect}
        (room / f"Sprites/Opening/Splash{name}.asset.json").write_text(json.dumps(asset) + "\n")
    layers = []
    for name, (x, y, w, h) in parts.items():
        turns = hidden if name == "Bird" else 0
        made = layer(name, f"Sprites/Opening/Splash{name}", (x + w / 2 - size[0] / 2) * scale, 20 + (y + turns - size[1] / 2) * scale, w * scale, h * scale)
        made["rect"] = {"Pivot": [.5, turns / h]} | made["rect"]
        layers.append(made)
    breath = [[0, 1, 1, 1], [.5, 1.02, .97, 1], [1.1, .99, 1.02, 1], [1.7, 1.01, .985, 1], [2.3, .995, 1.015, 1], [3, 1, 1, 1]]
    look = [[0, 0, 0, 0], [.35, 0, 0, 3], [1.2, 0, 0, 3], [1.5, 0, 0, -3], [2.4, 0, 0, -3], [2.7, 0, 0, 0], [3, 0, 0, 0]]
    clip(room / "Animation/SplashBird.asset.json", "The bird breathes, and looks to one side and to the other.", 3, [
        {"Path": "Bird", "Property": key, "Ease": "InOutSine", "keys": keys} for key, keys in (("scale", breath), ("rotation", look))], LOOPS)
    template(room / "Interface/SplashPicture.template.json", "SplashPicture", [group("Mark", (0, 0), layers, [player("SplashBird")])])


def clip(path, why, length, tracks, more=""):
    path.parent.mkdir(exist_ok=True)
    lines = ",\n".join("    " + json.dumps(track) for track in tracks)
    path.write_text(f'// {why}\n{{"type": "Clip", "Length": {length}, {more}"Tracks": [\n{lines}\n]}}\n')


# ---- The landing page: a paper theatre in which everything moves ----

LOOPS = '"Loops": true, '
BEHIND = "Cloud4", "Cloud2", "Cloud3", "Cloud1", "Heights", "Balloon"
BOATS = {11: "Boat3", 10: "Boat2", 8: "Boat4", 7: "Boat1"}  # each rides behind the wave before its own
FRIENDS = {  # how long it takes until they do the same again, when they wave, blink and flick an ear
    "Coralie": (7.2, 2.6, (1.1, 5.2), ("L", 4.6)), "Garrow": (6.0, None, (2.2, 4.9, 5.2), ("R", 1.2)),
    "Tansy": (6.6, .3, (2.9, 5.4), ("R", 4.2)), "Brisa": (7.8, 4.4, (.8, 3.4), ("L", 2.0)),
    "Wrenna": (5.4, 1.4, (.5, 3.8, 4.1), ("R", 3.2))
}


def landing(room, sizes):
    spots, unit = json.loads((HERE / "landing.json").read_text()), HIGH / 1080

    def piece(name, around=(0, 0), shown=True):
        """Turns about its joint, and lies there as seen from `around`."""
        (x, y, a, b), (wide, high) = spots["Landing" + name], sizes["Landing" + name]
        pivot = [round(.5 + (a - x) / wide, 2), round(.5 + (b - y) / high, 2)]
        a, b = x + (pivot[0] - .5) * wide, y + (pivot[1] - .5) * high
        made = layer(name, f"Sprites/Opening/Landing{name}", (a - around[0]) * unit, (b - around[1]) * unit, wide * unit, high * unit)
        made["rect"] = {"Pivot": pivot} | made["rect"]
        return made if shown else {"name": name, "active": False} | made

    sky, sea = [piece(name) for name in BEHIND], []
    for i in range(11, 0, -1):
        sea += [piece(f"Wave{i:02}")] + ([piece(BOATS[i])] if i in BOATS else [])

    clip(room / "Animation/LandingSky.asset.json", "Clouds drift, and a balloon rises and sinks.", 24, [
        *(sway(sky, name, 24, (.25, way, 2), (.75, -way, -2)) for name, way in (("Cloud1", -26), ("Cloud2", 34), ("Cloud3", -18), ("Cloud4", 22))),
        sway(sky, "Heights", 24, (.25, 0, 5), (.5, 0, 0), (.75, 0, 5)), sway(sky, "Balloon", 24, (.25, 14, 22), (.75, -10, -12))], LOOPS)

    tracks = []
    for i in range(11, 0, -1):
        way = (9 + (11 - i) * .8) * (i % 2 * 2 - 1)
        tracks.append(sway(sea, f"Wave{i:02}", 5, (.25, way, 2), (.75, -way, -2)))
        if i in BOATS:
            tracks.append(sway(sea, BOATS[i], 5, (.2, way, 4), (.7, -way, -3)))
            tracks.append(sway(sea, BOATS[i], 5, (.2, 0, 0, 3.5), (.7, 0, 0, -3.5), property="rotation"))
    clip(room / "Animation/LandingSea.asset.json", "Each row of waves slides by itself, and the boats ride them.", 5, tracks, LOOPS)

    word = [piece(f"Letter{i}") for i in range(1, 10)]
    hops = []
    for i, letter in enumerate(word):
        (x, y), at = letter["rect"]["AnchoredPosition"], 1 + i * .09
        keys = [[0, x, y], [at, x, y], [at + .16, x, y + 16], [at + .34, x, y - 2], [at + .44, x, y], [8, x, y]]
        hops.append({"Path": letter["name"], "Ease": "InOutSine", "keys": [[round(n, 2) for n in key] for key in keys]})
    clip(room / "Animation/LandingName.asset.json", "A hop runs through the letters.", 8, hops, LOOPS)

    friends = []
    for name, (length, waves, blinks, (ear, flick)) in FRIENDS.items():
        feet, head = spots["Landing" + name][2:], spots[f"Landing{name}Head"][2:]
        top = group("Top", [(a - b) * unit for a, b in zip(head, feet)], [piece(name + part, head, part not in ("Blink", "Laugh")) for part in ("EarL", "EarR", "Head", "Blink", "Laugh")])
        leg = piece(name + "Leg", feet) if waves is not None else group("Leg", (0, 0), [])
        for part in (*top["children"], leg):
            part["name"] = part["name"].removeprefix(name)         # so that they all can laugh by one clip
        touch = {"name": "Touch", "layer": "UI", "rect": {"Pivot": [.5, 0], "AnchoredPosition": [0, 0], "SizeDelta": [170, 300]}, "components": [
            {"type": "KUIImage", "Color": "FFFFFF00"}, {"type": "KUIButton", "ClickOnDrag": True, "Transition": "None", "Click": [{"target": f"#{name}:ClipPlayer", "method": "Play", "argument": "LandingLaugh"}]},
            {"type": "SoundButtonEffect", "_releasedSoundEffect": f"Audio/SFX/Laugh{name}"}]}
        body = piece(name, feet)
        body["name"] = "Body"
        friends.append(group(name, [n * unit for n in feet], [group("Hop", (0, 0), [body, leg, top]), touch], [player(f"Landing{name}", "LandingLaugh")]))
        clip(room / f"Animation/Landing{name}.asset.json", f"{name} waits for somebody to play with.", length, idle(length, waves, blinks, ear, flick), LOOPS)
    clip(room / "Animation/LandingLaugh.asset.json", "Two hops for joy, with eyes shut and ears flying.", 1.4, laugh(), '"Events": [{"Method": "PlayAutomatic", "Time": 1.4}], ')

    template(room / "Interface/LandingPicture.template.json", "LandingPicture", [
        full("Bay", "Sprites/Opening/LandingBay", sizes["LandingBay"]), group("Sky", (0, 0), sky, [player("LandingSky")]), group("Sea", (0, 0), sea, [player("LandingSea")]),
        full("Hill", "Sprites/Opening/LandingHill", sizes["LandingHill"]), *friends, group("Name", (0, 0), word, [player("LandingName")])])


def turns(path, *keys, ease="InOutSine"):
    return {"Path": path, "Property": "rotation", "Ease": ease, "keys": [[round(at, 2), 0, 0, turn] for at, turn in keys]}


def shows(path, *times):
    """There, or not, from each of the times on."""
    return {"Path": path, "Property": "active", "IsStepped": True, "keys": [[round(at, 2), on] for at, on in times]}


def idle(length, waves, blinks, ear, flick):
    shut = [(0, 0)] + [key for at in blinks for key in ((at, 1), (at + .14, 0))]
    tracks = [
        {"Path": "Hop", "Property": "scale", "Ease": "InOutSine", "keys": [[0, 1, 1, 1], [length / 4, 1.004, 1.012, 1], [length / 2, 1, 1, 1], [length * 3 / 4, 1.004, 1.012, 1], [length, 1, 1, 1]]},
        {"Path": "Hop", "keys": [[0, 0, 0]]}, shows("Hop/Top/Laugh", (0, 0)), shows("Hop/Top/Blink", *shut), shows("Hop/Top/Head", *((at, 1 - on) for at, on in shut)),
        turns("Hop/Top", (0, 0), (length * .3, 2.4), (length * .72, -2.6), (length, 0))]
    for side, way in (("L", 1), ("R", -1)):
        keys = [(0, 0), (length / 2, 4 * way), (length, 0)]
        if side == ear:
            keys = [(0, 0), (flick, 3 * way), (flick + .1, 22 * way), (flick + .24, -6 * way), (flick + .38, 14 * way), (flick + .6, 0), (length, 0)]
        tracks.append(turns(f"Hop/Top/Ear{side}", *keys))
    if waves is not None:
        tracks.append(turns("Hop/Leg", (0, 0), (waves, 0), *((waves + .22 * i, (13, -9)[i % 2]) for i in range(1, 8)), (waves + 1.8, 0), (length, 0)))
    return tracks


def laugh():
    flaps = [(i * .12, (0, 26)[i % 2]) for i in range(11)]
    return [
        {"Path": "Hop", "Ease": "InOutSine", "keys": [[0, 0, 0], [.1, 0, -3], [.3, 0, 34], [.5, 0, 0], [.56, 0, -2], [.74, 0, 24], [.92, 0, 0], [1.4, 0, 0]]},
        {"Path": "Hop", "Property": "scale", "Ease": "InOutSine", "keys": [[0, 1, 1, 1], [.1, 1.05, .93, 1], [.3, .98, 1.04, 1], [.5, 1.05, .94, 1], [.74, .99, 1.02, 1], [.94, 1.03, .97, 1], [1.1, 1, 1, 1]]},
        shows("Hop/Top/Head", (0, 0)), shows("Hop/Top/Blink", (0, 0)), shows("Hop/Top/Laugh", (0, 1)),
        turns("Hop/Top", (0, 0), (.2, 6), (.45, -5), (.7, 6), (.95, -4), (1.4, 0)), turns("Hop/Leg", *((i * .14, (0, 18)[i % 2]) for i in range(9)), (1.4, 0)),
        turns("Hop/Top/EarL", *flaps, (1.4, 0)), turns("Hop/Top/EarR", *((at, -turn) for at, turn in flaps), (1.4, 0))]


def sail(folder, parts, far=1000):
    """How the loading screen comes from below, sways, and goes."""

    def track(part, ease, *keys):
        wait = keys[:1] if keys[0][0] == 0 else [(0, *keys[0][1:]), keys[0]]
        path = [[round(n, 2) for n in (*key, 0)] for key in (*wait, *keys[1:])]
        return {"Path": part, "Property": "position", "Ease": ease, "keys": path}

    last = len(parts) - 1
    clip(folder / "LoadingSeaIn.asset.json", "The waves come, the farthest first.", .65,
         [track(name, "OutCubic", (.02 * i, x, y - far), (.02 * i + .5, x, y)) for i, (name, x, y) in enumerate(parts)])
    clip(folder / "LoadingSeaOut.asset.json", "They go, the nearest first.", .65,
         [track(name, "InCubic", (.03 * (last - i), x, y), (.03 * (last - i) + .45, x, y - far))
          for i, (name, x, y) in enumerate(parts)])
    sway = []
    for i, (name, x, y) in enumerate(parts):
        aside, up, down = (5, 12, 10) if name == "LoadingBoat" else ((16 + 4 * i) * (i % 2 * 2 - 1), 4, -4)
        sway.append(track(name, "InOutSine", (0, x, y), (.8, x + aside, y + up), (2.4, x - aside, y + down), (3.2, x, y)))
    rock = [[0, 0, 0, 0], [.8, 0, 0, 3.5], [2.4, 0, 0, -3.5], [3.2, 0, 0, 0]]
    sway.append({"Path": "LoadingBoat", "Property": "rotation", "Ease": "InOutSine", "keys": rock})
    clip(folder / "LoadingSeaLoop.asset.json", "They sway, and the boat rides them.", 3.2, sway, LOOPS)


JOURNEYS = {  # room, what sails, its strips from the back to the front, and the flow's action
    "Garden": ("garden", "Bee", ("FlowersPale", "FlowersLeaf", "FlowersDeep"), "GO_TO_SLMGARDEN_STAGE"),
    "Sky": ("heights", "Balloon", ("CloudsLilac", "CloudsRose", "CloudsWhite"), "GO_TO_NIMBRELHEIGHTS_STAGE"),
    "Lantern": ("travel", "Lantern", ("CurtainDusk", "CurtainLilac", "CurtainPlum"), "GO_TO_CRYSTALLUMENHALL_STAGE")
}


def journeys(content):
    """Loading screens of single places: the sea's, in other clothes."""
    for name, (home, traveller, strips, action) in JOURNEYS.items():
        room, pictures = content / home, f"Loading{name}"
        sprites(room, pictures)
        worn = {f"Canvas/Sea/Wave{i + 1}:Image": {"Sprite": f"Sprites/{pictures}/{strips[i % 3]}"} for i in range(6)}
        worn |= {"Canvas/Sea/LoadingBoat:Image": {"Sprite": f"Sprites/{pictures}/{traveller}"}, "Canvas/Sea/LoadingBoat": {"rect": {"Pivot": [.5, .4]}}, ":FlowLoadingScreenBehaviour": {"_id": action}}
        lines = ",\n".join(f"  {json.dumps(part)}: {json.dumps(fields)}" for part, fields in worn.items())
        for folder in ("Interface", "Scenes", "LoadingScreens"):
            (room / folder).mkdir(exist_ok=True)
        (room / f"Interface/{pictures}.template.json").write_text(f'{{"name": "{pictures}", "template": "Interface/LoadingSea", "set": {{\n{lines}\n}}}}\n')
        (room / f"Scenes/{pictures}.scene.json").write_text(f'{{"objects": [{{"name": "{pictures}", "template": "Interface/{pictures}"}}]}}\n')
        (room / f"LoadingScreens/{name}.asset.json").write_text(json.dumps({"type": "LoadingScreenDescriptorAsset", "_data": {"_id": action, "_sceneReference": f"Scenes/{pictures}"}}) + "\n")


if __name__ == "__main__":
    for make in (world_map, opening, journeys):
        make(Path(sys.argv[1]).resolve())
