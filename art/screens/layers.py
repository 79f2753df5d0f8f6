"""Compresses the rendered pictures and arranges them: writes a sprite for each, and for each view a template of its picture without buttons.

python3 art/screens/layers.py content      after worldmap.py, opening.py and loading.py; needs pngquant
"""
import json
import re
import struct
import subprocess
import sys
from pathlib import Path

HERE = Path(__file__).parent
HIGH = 768  # height of the canvas in units, whatever the size of the window
PIECE = HIGH / 12  # a unit of worldmap.py in units of the canvas


def size_of(picture):
    return struct.unpack(">II", picture.read_bytes()[16:24])


def pack(picture):
    """Reduces a picture to 256 colours, enough for felt and wool. Dithering, which skies need, would make small coats look grainy."""
    unmixed = ["--nofs"] if size_of(picture)[0] < 512 else []
    result = subprocess.run(
        ["pngquant", "--force", "--strip", "--speed", "1", *unmixed, "--ext", ".png", picture])
    if result.returncode != 0:
        sys.exit(f"{picture}: pngquant has failed")


def sprites(content_folder, name):
    """Writes a sprite for each picture in a content folder. Returns {name: (width, height)}."""
    out = {}
    (content_folder / "Sprites" / name).mkdir(parents=True, exist_ok=True)
    for picture in sorted((content_folder / "Textures" / name).glob("*.png")):
        if picture.read_bytes()[25] != 3:  # not compressed yet
            pack(picture)
        wide, high = size_of(picture)
        asset = {"type": "Sprite", "Texture": f"Textures/{name}/{picture.stem}", "Rect": [0, 0, wide, high]}
        (content_folder / "Sprites" / name / f"{picture.stem}.asset.json").write_text(json.dumps(asset) + "\n")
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
    """Returns JSON with line breaks in long parts."""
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


def player(*clips, start_time=0):
    return {"type": "ClipPlayer", "clips": [f"Animation/{name}" for name in clips], "Automatic": clips[0], "AutomaticTime": start_time}


def sway(parts, name, length, *moves, property="position"):
    """Moves one of the parts to and fro around its position."""
    x, y = next(part["rect"]["AnchoredPosition"] for part in parts if part["name"] == name)
    if property == "rotation":
        x = y = 0
    keys = [[0, x, y], *([round(length * when, 2), round(x + a, 1), round(y + b, 1), *c] for when, a, b, *c in moves), [length, x, y]]
    return {"Path": name, "Property": property, "Ease": "InOutSine", "keys": keys}


def full(name, sprite, size):
    """A picture as high as the canvas, and wide enough for any screen."""
    return layer(name, sprite, 0, 0, HIGH * size[0] / size[1], HIGH)


def world_map(content):
    content_folder = content / "worldmap"
    sizes, script = sprites(content_folder, "WorldMap"), (HERE / "worldmap.py").read_text()
    spots = eval(re.search(r"SPOTS = (\{.*?\n\})", script, re.S)[1])
    # The settings have the same wooden boards in the background.
    subprocess.run(["convert", content_folder / "Textures/WorldMap/Background.png", "-crop", "128x1080+0+0", "+repage", "-define", "png:exclude-chunks=date,tIME", f"PNG8:{content}/settings/Textures/Settings/Table.png"], check=True)
    high, middle = map(float, re.search(r"HIGH, MIDDLE = ([\d.]+), ([\d.]+)", script).groups())
    locations = [{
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

    sea = [full("Waves", "Sprites/WorldMap/Sea", sizes["Sea"]), afloat("BoatCoral", -9.6, -3.5), afloat("BoatTeal", 9.6, 2), afloat("Whale", 9.3, -1.9), afloat("Buoy", -9.4, 2.3)]
    for part, sound in zip(sea[1:], ("Splash", "Splash", "ShipHorn", "HarbourBell")):        # everything that swims reacts to taps
        part["components"] = [{"type": "KUIImage", "Sprite": part["components"][0]["Sprite"]}, {"type": "KUIButton", "ClickOnDrag": True, "Transition": "None"},
                              {"type": "ScaleButtonEffect", "_downScale": [.85, .85, 1]}, {"type": "SoundButtonEffect", "_releasedSoundEffect": f"Audio/SFX/{sound}"}]
    sky = [afloat("CloudWest", -8.6, 4.1, "Cloud"), afloat("CloudEast", 8.8, 4.4, "Cloud")]
    clip(content_folder / "Animation/WorldMapSea.asset.json", "Paper waves slide in their tray, and what swims there rides them.", 9, [
        sway(sea, "Waves", 9, (.25, 11, 3), (.75, -11, -3)), sway(sea, "Whale", 9, (.3, 8, 6), (.7, -8, -5)), sway(sea, "Buoy", 9, (.25, 4, 3), (.75, -4, -3)),
        sway(sea, "Buoy", 9, *((i / 6, 0, 0, (7, -7)[i % 2]) for i in range(1, 6)), property="rotation"),
        *(sway(sea, name, 9, (.25, offset, 10), (.75, -offset, -10)) for name, offset in (("BoatCoral", 16), ("BoatTeal", -18))),
        *(sway(sea, name, 9, *((i / 4, 0, 0, (4, -4)[i % 2]) for i in range(1, 4)), property="rotation") for name in ("BoatCoral", "BoatTeal"))], LOOPS)
    clip(content_folder / "Animation/WorldMapSky.asset.json", "Clouds drift over the island's rim.", 30, [sway(sky, "CloudWest", 30, (.5, 60, -12)), sway(sky, "CloudEast", 30, (.5, -70, -8))], LOOPS)
    template(content_folder / "Interface/WorldMapPicture.template.json", "WorldMapPicture", [
        group("Sea", (0, 0), sea, [player("WorldMapSea")]), full("Board", "Sprites/WorldMap/Background", sizes["Background"]), *locations, group("Sky", (0, 0), sky, [player("WorldMapSky")])])


def opening(content):
    content_folder, start = content / "opening", content / "start"
    if (mark := content_folder / "Textures/Opening/SplashMark.png").exists():  # the publisher's logo, with which all apps begin
        mark.replace(start / "Textures/Opening/SplashMark.png")
    sizes = sprites(content_folder, "Opening")

    def picture(name, x, y, high):
        wide = high * sizes[name][0] / sizes[name][1]
        return layer(name, f"Sprites/Opening/{name}", x, y, wide, high)

    splash(start, sprites(start, "Opening")["SplashMark"])
    landing(content_folder, sizes)
    waves = []
    for i in range(6):  # from the back to the front; the boat is between the third and the fourth
        strip = picture("LoadingWave" + ("Mint", "Sea", "Deep")[i % 3], (-90, 70, -30, 110, -70, 40)[i], 300 - 142 * i,
                        0)
        strip["name"] = f"Wave{i + 1}"
        strip["rect"]["SizeDelta"] = [2160, 360]
        waves.append(strip)
    waves.insert(3, picture("LoadingBoat", 0, 128, 380))
    template(content_folder / "Interface/LoadingPicture.template.json", "LoadingPicture", waves)
    sail(content_folder / "Animation", [(wave["name"], *wave["rect"]["AnchoredPosition"]) for wave in waves])


def splash(content_folder, size):
    """The logo of the splash screen: a bird on a spool, which breathes and looks about."""
    scale, feet, hidden, left, wide = 560 / size[1], 463, 5, 300, 360  # in pixels of the picture; the bird rotates about its feet, and its lower end is hidden behind the spool
    parts = {"Bird": (left, feet - hidden, wide, size[1] - feet + hidden), "Spool": (0, 0, size[0], feet)}
    for name, rect in parts.items():
        asset = {"type": "Sprite", "Texture": "Textures/Opening/SplashMark", "Rect": rect}
        (content_folder / f"Sprites/Opening/Splash{name}.asset.json").write_text(json.dumps(asset) + "\n")
    layers = []
    for name, (x, y, w, h) in parts.items():
        turns = hidden if name == "Bird" else 0
        child = layer(name, f"Sprites/Opening/Splash{name}", (x + w / 2 - size[0] / 2) * scale, 20 + (y + turns - size[1] / 2) * scale, w * scale, h * scale)
        child["rect"] = {"Pivot": [.5, turns / h]} | child["rect"]
        layers.append(child)
    breath = [[0, 1, 1, 1], [.5, 1.02, .97, 1], [1.1, .99, 1.02, 1], [1.7, 1.01, .985, 1], [2.3, .995, 1.015, 1], [3, 1, 1, 1]]
    look = [[0, 0, 0, 0], [.35, 0, 0, 3], [1.2, 0, 0, 3], [1.5, 0, 0, -3], [2.4, 0, 0, -3], [2.7, 0, 0, 0], [3, 0, 0, 0]]
    clip(content_folder / "Animation/SplashBird.asset.json", "The bird breathes, and looks to one side and to the other.", 3, [
        {"Path": "Bird", "Property": key, "Ease": "InOutSine", "keys": keys} for key, keys in (("scale", breath), ("rotation", look))], LOOPS)
    template(content_folder / "Interface/SplashPicture.template.json", "SplashPicture", [group("Mark", (0, 0), layers, [player("SplashBird")])])


def clip(path, comment, length, tracks, more=""):
    path.parent.mkdir(exist_ok=True)
    lines = ",\n".join("    " + json.dumps(track) for track in tracks)
    path.write_text(f'// {comment}\n{{"type": "Clip", "Length": {length}, {more}"Tracks": [\n{lines}\n]}}\n')


# ---- The landing page: a paper theatre in which everything moves ----

LOOPS = '"Loops": true, '
BEHIND = "Cloud4", "Cloud2", "Cloud3", "Cloud1", "Heights", "Balloon"
BOATS = {11: "Boat3", 10: "Boat2", 8: "Boat4", 7: "Boat1"}  # each boat is behind the wave before its number
FRIENDS = {  # for each friend the length of the clip, and when she or he waves, blinks and flicks an ear
    "Coralie": (7.2, 2.6, (1.1, 5.2), ("L", 4.6)), "Garrow": (6.0, None, (2.2, 4.9, 5.2), ("R", 1.2)),
    "Tansy": (6.6, .3, (2.9, 5.4), ("R", 4.2)), "Brisa": (7.8, 4.4, (.8, 3.4), ("L", 2.0)),
    "Wrenna": (5.4, 1.4, (.5, 3.8, 4.1), ("R", 3.2))
}


def landing(content_folder, sizes):
    spots, unit = json.loads((HERE / "landing.json").read_text()), HIGH / 1080

    def piece(name, around=(0, 0), shown=True):
        """The layer of a piece, which rotates about its joint. Its position is relative to `around`."""
        (x, y, a, b), (wide, high) = spots["Landing" + name], sizes["Landing" + name]
        pivot = [round(.5 + (a - x) / wide, 2), round(.5 + (b - y) / high, 2)]
        a, b = x + (pivot[0] - .5) * wide, y + (pivot[1] - .5) * high
        child = layer(name, f"Sprites/Opening/Landing{name}", (a - around[0]) * unit, (b - around[1]) * unit, wide * unit, high * unit)
        child["rect"] = {"Pivot": pivot} | child["rect"]
        return child if shown else {"name": name, "active": False} | child

    sky, sea = [piece(name) for name in BEHIND], []
    for i in range(11, 0, -1):
        sea += [piece(f"Wave{i:02}")] + ([piece(BOATS[i])] if i in BOATS else [])

    clip(content_folder / "Animation/LandingSky.asset.json", "Clouds drift, and a balloon rises and sinks.", 24, [
        *(sway(sky, name, 24, (.25, offset, 2), (.75, -offset, -2)) for name, offset in (("Cloud1", -26), ("Cloud2", 34), ("Cloud3", -18), ("Cloud4", 22))),
        sway(sky, "Heights", 24, (.25, 0, 5), (.5, 0, 0), (.75, 0, 5)), sway(sky, "Balloon", 24, (.25, 14, 22), (.75, -10, -12))], LOOPS)

    tracks = []
    for i in range(11, 0, -1):
        offset = (9 + (11 - i) * .8) * (i % 2 * 2 - 1)
        tracks.append(sway(sea, f"Wave{i:02}", 5, (.25, offset, 2), (.75, -offset, -2)))
        if i in BOATS:
            tracks.append(sway(sea, BOATS[i], 5, (.2, offset, 4), (.7, -offset, -3)))
            tracks.append(sway(sea, BOATS[i], 5, (.2, 0, 0, 3.5), (.7, 0, 0, -3.5), property="rotation"))
    clip(content_folder / "Animation/LandingSea.asset.json", "Each row of waves slides by itself, and the boats ride them.", 5, tracks, LOOPS)

    word = [piece(f"Letter{i}") for i in range(1, 10)]
    hops = []
    for i, letter in enumerate(word):
        (x, y), at = letter["rect"]["AnchoredPosition"], 1 + i * .09
        keys = [[0, x, y], [at, x, y], [at + .16, x, y + 16], [at + .34, x, y - 2], [at + .44, x, y], [8, x, y]]
        hops.append({"Path": letter["name"], "Ease": "InOutSine", "keys": [[round(n, 2) for n in key] for key in keys]})
    clip(content_folder / "Animation/LandingName.asset.json", "A hop runs through the letters.", 8, hops, LOOPS)

    friends = []
    for name, (length, waves, blinks, (ear, flick)) in FRIENDS.items():
        feet, head = spots["Landing" + name][2:], spots[f"Landing{name}Head"][2:]
        top = group("Top", [(a - b) * unit for a, b in zip(head, feet)], [piece(name + part, head, part not in ("Blink", "Laugh")) for part in ("EarL", "EarR", "Head", "Blink", "Laugh")])
        leg = piece(name + "Leg", feet) if waves is not None else group("Leg", (0, 0), [])
        for part in (*top["children"], leg):
            part["name"] = part["name"].removeprefix(name)         # the same names for all friends, so that they can share the clip of their laugh
        touch = {"name": "Touch", "layer": "UI", "rect": {"Pivot": [.5, 0], "AnchoredPosition": [0, 0], "SizeDelta": [170, 300]}, "components": [
            {"type": "KUIImage", "Color": "FFFFFF00"}, {"type": "KUIButton", "ClickOnDrag": True, "Transition": "None", "Click": [{"target": f"#{name}:ClipPlayer", "method": "PlayToEnd", "argument": "LandingLaugh"}]},
            {"type": "SoundButtonEffect", "_releasedSoundEffect": f"Audio/SFX/Laugh{name}"}]}
        body = piece(name, feet)
        body["name"] = "Body"
        friends.append(group(name, [n * unit for n in feet], [group("Hop", (0, 0), [body, leg, top]), touch], [player(f"Landing{name}", "LandingLaugh")]))
        clip(content_folder / f"Animation/Landing{name}.asset.json", f"{name} waits for somebody to play with.", length, idle(length, waves, blinks, ear, flick), LOOPS)
    clip(content_folder / "Animation/LandingLaugh.asset.json", "A hop for joy, with eyes shut and ears flying.", 1.4, laugh(), '"Events": [{"Method": "PlayAutomatic", "Time": 1.4}], ')

    template(content_folder / "Interface/LandingPicture.template.json", "LandingPicture", [
        full("Bay", "Sprites/Opening/LandingBay", sizes["LandingBay"]), group("Sky", (0, 0), sky, [player("LandingSky")]), group("Sea", (0, 0), sea, [player("LandingSea")]),
        full("Hill", "Sprites/Opening/LandingHill", sizes["LandingHill"]), *friends, group("Name", (0, 0), word, [player("LandingName")])])


def turns(path, *keys, ease="InOutSine"):
    return {"Path": path, "Property": "rotation", "Ease": ease, "keys": [[round(at, 2), 0, 0, turn] for at, turn in keys]}


def shows(path, *times):
    """Shows or hides a part from each of the given times on."""
    return {"Path": path, "Property": "active", "IsStepped": True, "keys": [[round(at, 2), on] for at, on in times]}


def idle(length, waves, blinks, ear, flick):
    shut = [(0, 0)] + [key for at in blinks for key in ((at, 1), (at + .14, 0))]
    tracks = [
        {"Path": "Hop", "Property": "scale", "Ease": "InOutSine", "keys": [[0, 1, 1, 1], [length / 4, 1.004, 1.012, 1], [length / 2, 1, 1, 1], [length * 3 / 4, 1.004, 1.012, 1], [length, 1, 1, 1]]},
        {"Path": "Hop", "keys": [[0, 0, 0]]}, shows("Hop/Top/Laugh", (0, 0)), shows("Hop/Top/Blink", *shut), shows("Hop/Top/Head", *((at, 1 - on) for at, on in shut)),
        turns("Hop/Top", (0, 0), (length * .3, 2.4), (length * .72, -2.6), (length, 0))]
    for side, side_sign in (("L", 1), ("R", -1)):
        keys = [(0, 0), (length / 2, 4 * side_sign), (length, 0)]
        if side == ear:
            keys = [(0, 0), (flick, 3 * side_sign), (flick + .1, 22 * side_sign), (flick + .24, -6 * side_sign), (flick + .38, 14 * side_sign), (flick + .6, 0), (length, 0)]
        tracks.append(turns(f"Hop/Top/Ear{side}", *keys))
    if waves is not None:
        tracks.append(turns("Hop/Leg", (0, 0), (waves, 0), *((waves + .22 * i, (13, -9)[i % 2]) for i in range(1, 8)), (waves + 1.8, 0), (length, 0)))
    return tracks


def laugh():
    flaps = [(i * .2, (0, 22)[i % 2]) for i in range(7)]
    return [
        {"Path": "Hop", "Ease": "InOutSine", "keys": [[0, 0, 0], [.12, 0, -3], [.45, 0, 34], [.78, 0, 0], [1.4, 0, 0]]},
        {"Path": "Hop", "Property": "scale", "Ease": "InOutSine", "keys": [[0, 1, 1, 1], [.12, 1.04, .95, 1], [.45, .98, 1.03, 1], [.8, 1.04, .95, 1], [1.1, 1, 1, 1]]},
        shows("Hop/Top/Head", (0, 0)), shows("Hop/Top/Blink", (0, 0)), shows("Hop/Top/Laugh", (0, 1)),
        turns("Hop/Top", (0, 0), (.45, 5), (.95, -4), (1.4, 0)), turns("Hop/Leg", *((i * .14, (0, 18)[i % 2]) for i in range(9)), (1.4, 0)),
        turns("Hop/Top/EarL", *flaps, (1.4, 0)), turns("Hop/Top/EarR", *((at, -turn) for at, turn in flaps), (1.4, 0))]


def sail(folder, parts, below=-620, length=.75):
    """The animations of the loading screen: it rises, sways, and sinks.

    The waves rise in the first two thirds of their clip, and sink in the last two thirds of the other one. Otherwise, both would happen within a second if loading is fast, and the screen would flash.
    """

    def track(part, ease, *keys):
        wait = keys[:1] if keys[0][0] == 0 else [(0, *keys[0][1:]), keys[0]]
        path = [[round(n, 2) for n in (*key, 0)] for key in (*wait, *keys[1:])]
        return {"Path": part, "Property": "position", "Ease": ease, "keys": path}

    times = []
    for name, _, y in parts:
        begin = .14 if name == "LoadingBoat" else .04 * (6 - int(name[-1]))
        times.append((begin, begin + .3 * ((y - below) / 920) ** .5))
    clip(folder / "LoadingSeaIn.asset.json", "The waves come, the nearest first, so that each of the others rises behind it. If they crossed the screen one after the other, it would flash.", length,
         [track(name, "OutQuad", (begin, x, below), (arrival, x, y)) for (name, x, y), (begin, arrival) in zip(parts, times)])
    clip(folder / "LoadingSeaOut.asset.json", "The waves go, the farthest first.", length,
         [track(name, "InQuad", (length - arrival, x, y), (length - begin, x, below)) for (name, x, y), (begin, arrival) in zip(parts, times)])
    sway = []
    for i, (name, x, y) in enumerate(parts):
        aside, up, down = (5, 12, 10) if name == "LoadingBoat" else ((16 + 4 * i) * (i % 2 * 2 - 1), 4, -4)
        sway.append(track(name, "InOutSine", (0, x, y), (.8, x + aside, y + up), (2.4, x - aside, y + down), (3.2, x, y)))
    rock = [[0, 0, 0, 0], [.8, 0, 0, 3.5], [2.4, 0, 0, -3.5], [3.2, 0, 0, 0]]
    sway.append({"Path": "LoadingBoat", "Property": "rotation", "Ease": "InOutSine", "keys": rock})
    clip(folder / "LoadingSeaLoop.asset.json", "The waves sway, and the boat rides them.", 3.2, sway, LOOPS)


LOADING_SCREENS = {  # content folder, what sails, its strips from the back to the front, and the flow action
    "Garden": ("garden", "Bee", ("FlowersPale", "FlowersLeaf", "FlowersDeep"), "GO_TO_SLMGARDEN_STAGE"),
    "Sky": ("heights", "Balloon", ("CloudsLilac", "CloudsRose", "CloudsWhite"), "GO_TO_NIMBRELHEIGHTS_STAGE"),
    "Lantern": ("travel", "Lantern", ("CurtainDusk", "CurtainLilac", "CurtainPlum"), "GO_TO_CRYSTALLUMENHALL_STAGE")
}


def loading_screens(content):
    """Writes the loading screens of single locations: the one with the sea, with other pictures."""
    for name, (home, traveller, strips, action) in LOADING_SCREENS.items():
        content_folder, pictures = content / home, f"Loading{name}"
        sprites(content_folder, pictures)
        worn = {f"Canvas/Sea/Wave{i + 1}:Image": {"Sprite": f"Sprites/{pictures}/{strips[i % 3]}"} for i in range(6)}
        worn |= {"Canvas/Sea/LoadingBoat:Image": {"Sprite": f"Sprites/{pictures}/{traveller}"}, "Canvas/Sea/LoadingBoat": {"rect": {"Pivot": [.5, .4]}}, ":FlowLoadingScreenBehaviour": {"_id": action}}
        lines = ",\n".join(f"  {json.dumps(part)}: {json.dumps(fields)}" for part, fields in worn.items())
        for folder in ("Interface", "Scenes", "LoadingScreens"):
            (content_folder / folder).mkdir(exist_ok=True)
        (content_folder / f"Interface/{pictures}.template.json").write_text(f'{{"name": "{pictures}", "template": "Interface/LoadingSea", "set": {{\n{lines}\n}}}}\n')
        (content_folder / f"Scenes/{pictures}.scene.json").write_text(f'{{"objects": [{{"name": "{pictures}", "template": "Interface/{pictures}"}}]}}\n')
        (content_folder / f"LoadingScreens/{name}.asset.json").write_text(json.dumps({"type": "LoadingScreenDescriptorAsset", "_data": {"_id": action, "_sceneReference": f"Scenes/{pictures}"}}) + "\n")


if __name__ == "__main__":
    for make in (world_map, opening, loading_screens):
        make(Path(sys.argv[1]).resolve())
