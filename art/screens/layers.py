"""Packs the rendered pictures and lays them out: sprites, and a template of each screen's picture without its buttons.

python3 layers.py ../../content      after worldmap.py, opening.py and loading.py; needs pngquant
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
    """256 colours, well chosen and mixed, are enough for felt and wool."""
    result = subprocess.run(
        ["pngquant", "--force", "--strip", "--speed", "1", "--ext", ".png", picture])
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


def template(path, name, children):
    path.parent.mkdir(parents=True, exist_ok=True)
    lines = ",\n".join("  " + json.dumps(child) for child in children)
    path.write_text(
        f'{{"name": "{name}", "layer": "UI", "rect": {{"Fill": [0, 0, 0, 0]}}, "children": [\n{lines}\n]}}\n')


def full(name, sprite, size):
    """A picture as high as the screen and wide enough for any."""
    return layer(name, sprite, 0, 0, HIGH * size[0] / size[1], HIGH)


def world_map(content):
    room = content / "worldmap"
    sizes, script = sprites(room, "WorldMap"), (HERE / "worldmap.py").read_text()
    spots = eval(re.search(r"SPOTS = (\{.*?\n\})", script, re.S)[1])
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
    template(room / "Interface/WorldMapPicture.template.json", "WorldMapPicture",
             [full("Board", "Sprites/WorldMap/Background", sizes["Background"]), *places])


def opening(content):
    room = content / "opening"
    sizes = sprites(room, "Opening")

    def picture(name, x, y, high):
        wide = high * sizes[name][0] / sizes[name][1]
        return layer(name, f"Sprites/Opening/{name}", x, y, wide, high)

    template(room / "Interface/SplashPicture.template.json", "SplashPicture", [picture("SplashMark", 0, 20, 560)])
    template(room / "Interface/LandingPicture.template.json", "LandingPicture",
             [full(name, f"Sprites/Opening/{name}", sizes[name]) for name in ("LandingBay", "LandingHill")])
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


def sail(folder, parts, far=1000):
    """How the loading screen comes from below, sways, and goes."""

    def clip(name, why, length, tracks, more=""):
        lines = ",\n".join("    " + json.dumps(track) for track in tracks)
        (folder / f"{name}.asset.json").write_text(
            f'// {why}\n{{"type": "Clip", "Length": {length}, {more}"Tracks": [\n{lines}\n]}}\n')

    def track(part, ease, *keys):
        wait = keys[:1] if keys[0][0] == 0 else [(0, *keys[0][1:]), keys[0]]
        path = [[round(n, 2) for n in (*key, 0)] for key in (*wait, *keys[1:])]
        return {"Path": part, "Property": "position", "Ease": ease, "keys": path}

    folder.mkdir(exist_ok=True)
    last = len(parts) - 1
    clip("LoadingSeaIn", "The waves come, the farthest first.", .65,
         [track(name, "OutCubic", (.02 * i, x, y - far), (.02 * i + .5, x, y)) for i, (name, x, y) in enumerate(parts)])
    clip("LoadingSeaOut", "They go, the nearest first.", .65,
         [track(name, "InCubic", (.03 * (last - i), x, y), (.03 * (last - i) + .45, x, y - far))
          for i, (name, x, y) in enumerate(parts)])
    sway = []
    for i, (name, x, y) in enumerate(parts):
        aside, up, down = (5, 12, 10) if name == "LoadingBoat" else ((16 + 4 * i) * (i % 2 * 2 - 1), 4, -4)
        sway.append(track(name, "InOutSine", (0, x, y), (.8, x + aside, y + up), (2.4, x - aside, y + down), (3.2, x, y)))
    rock = [[0, 0, 0, 0], [.8, 0, 0, 3.5], [2.4, 0, 0, -3.5], [3.2, 0, 0, 0]]
    sway.append({"Path": "LoadingBoat", "Property": "rotation", "Ease": "InOutSine", "keys": rock})
    clip("LoadingSeaLoop", "They sway, and the boat rides them.", 3.2, sway, '"Loops": true, ')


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
