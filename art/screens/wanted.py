"""Takes the pictures of lost items, which float above their owners, and of what searches for them. Also takes those for Garrow's rescues.

xvfb-run -a python3 art/screens/wanted.py content/quests/Models/Quests [NAME...]        needs ImageMagick and a built tests/Gallery
xvfb-run -a python3 art/screens/wanted.py content/critters/Models/Critters Gull Haystack
"""
import json
import struct
import subprocess
import sys
from pathlib import Path

REPOSITORY = Path(__file__).parents[2]
SIZE, CENTRE, RADIUS = 256, (128, 112), 63  # size of a marker, and the position and size of its icon
SHOT = 512
INSIDE = {"Haystack": "Chick"}
NEARER = {"Gull": .78, "Scarf": .88, "Boot": 1.35, "Haystack": .74}  # scale of the visible width; the tail takes up most of the first two


def bounds(path):
    """The corners of a model, read from its file."""
    data = path.read_bytes()
    gltf = json.loads(data[20:20 + struct.unpack("<I", data[12:16])[0]])
    accessors = [gltf["accessors"][part["attributes"]["POSITION"]] for mesh in gltf["meshes"] for part in mesh["primitives"]]
    return [f(accessor[end][axis] for accessor in accessors) for end, f in (("min", min), ("max", max)) for axis in range(3)]


def scene(name, low, high):
    middle = [(a + b) / 2 for a, b in zip(low, high)]
    wide = max(b - a for a, b in zip(low, high)) * NEARER.get(name, 1)
    return {"objects": [
        {"name": "Light", "components": [{"type": "SceneLighting", "Miniature": 0, "Haze": "FBF1DC", "HazeRange": [60, 90]}]},
        *({"name": each, "template": f"Models/{models.name}/{each}", "rotation": 158, "position": [.1 * i, 0, -.3 * i], "scale": 1 + .5 * i} for i, each in enumerate([name, INSIDE.get(name)]) if each),
        {
            "name": "Camera", "position": [0, middle[1] + wide * 1.42, -wide * 3.02], "rotation": [25, 0, 0],
            "components": [{"type": "Camera", "IsMain": True, "FieldOfView": 22}]
        }
    ]}


models = Path(sys.argv[1]).resolve()
content_folder = models.parents[1]
staged = content_folder / "Scenes" / "Wanted.scene.json"
textures = content_folder / "Textures" / models.name
for folder in (staged.parent, textures):
    folder.mkdir(parents=True, exist_ok=True)
for model in sorted(models.glob("*.glb")):
    if sys.argv[2:] and model.stem not in sys.argv[2:]:
        continue
    corners = bounds(model)
    staged.write_text(json.dumps(scene(model.stem, corners[:3], corners[3:])))
    picture = textures / f"{model.stem}.png"
    subprocess.run(["dotnet", "run", "--no-build", "-c", "Release", "--project", REPOSITORY / "tests/Gallery", "--", "Wanted", picture, "--size", f"{SHOT * 4 // 3}x{SHOT}"], check=True)
    left, top = CENTRE[0] - RADIUS, CENTRE[1] - RADIUS
    half = SHOT // 2
    subprocess.run(["convert", picture, "-gravity", "Center", "-crop", f"{SHOT}x{SHOT}+0+0", "+repage", "-alpha", "set", "(", "-size", f"{SHOT}x{SHOT}", "xc:none", "-fill", "white", "-draw", f"circle {half},{half} {half},4", ")", "-compose", "DstIn", "-composite",
                    "-resize", f"{RADIUS * 2}x{RADIUS * 2}", "-background", "none", "-compose", "Over", "-gravity", "NorthWest", "-splice", f"{left}x{top}", "-extent", f"{SIZE}x{SIZE}", picture], check=True)
staged.unlink()
staged.parent.rmdir()
