"""Takes the portraits of the five friends for their buttons, in the light of the game, and the icon of the app.

python3 art/screens/portraits.py content          needs a display ("xvfb-run -a"), imagemagick and pngquant
python3 art/screens/portraits.py content Icon     only makes the icon
"""
import json
import struct
import subprocess
import sys
from pathlib import Path

from layers import pack

REPOSITORY = Path(__file__).parents[2]
SIZE = 192

# For each friend: the colour of the background, the height of the head, and its width with the ears.
FRIENDS = {
    "Tansy": ("2F8F8B", 0.93, 1.02),
    "Garrow": ("EDB54A", 1.05, 1.16),
    "Wrenna": ("8CC7DB", 0.8, 0.94),
    "Coralie": ("F6D9A8", 0.98, 1.02),
    "Brisa": ("F2A77B", 1.06, 1.08),
}
ICON = ("8CC7DB", 0.96, 0.92)
# These portraits also float above characters who need this friend. They are cut round.
WANTED = {"Tansy": ("skills", "Hoofprints"), "Garrow": ("critters", "Critters")}


def scene(name, felt, height, width):
    far = 3.2 * width  # at this distance, the camera shows the whole width
    return {"objects": [
        {"name": "Light", "components": [{"type": "SceneLighting", "Miniature": 0, "Haze": felt, "HazeRange": [40, 80]}]},
        {"name": name, "template": f"Models/{name.lower()}", "rotation": 164},
        {
            "name": "Camera", "position": [0.09 * width, height + 0.07 * far, -far - 0.35], "rotation": [4, 0, 0],
            "components": [{"type": "Camera", "IsMain": True, "FieldOfView": 19}]
        }
    ]}


def photograph(name, look, picture, size):
    """Renders twice the size, and crops the middle of the picture."""
    staged.parent.mkdir(exist_ok=True)
    staged.write_text(json.dumps(scene(name, *look)))
    subprocess.run(["dotnet", "run", "-c", "Release", "--project", REPOSITORY / "tests" / "Gallery", "--", "Portrait", picture, "--size", f"{size * 8 // 3}x{size * 2}"], check=True)
    subprocess.run(["mogrify", "-resize", f"x{size}", "-gravity", "center", "-extent", f"{size}x{size}", picture], check=True)


def add_compressed(icon, png):
    """Adds a picture of 256 pixels to an .ico file. Some versions of ImageMagick would write it uncompressed, three times as large."""
    old = icon.read_bytes()
    count = old[4]
    entries = [struct.unpack_from("<8sII", old, 6 + 16 * i) for i in range(count)]
    entries = [(look, size, start + 16) for look, size, start in entries]  # the pictures move, because the list gets longer
    entries.append((bytes([0, 0, 0, 0, 1, 0, 32, 0]), len(png), len(old) + 16))
    header = struct.pack("<HHH", 0, 1, count + 1) + b"".join(struct.pack("<8sII", *entry) for entry in entries)
    icon.write_bytes(header + old[6 + 16 * count:] + png)


def make_icon():
    """Writes the icon as a rounded square, in the sizes that each operating system needs."""
    program = REPOSITORY / "src" / "Trotlings"
    large = program / "Icon.png"
    photograph("Tansy", ICON, large, 512)
    mask = ["(", "-size", "512x512", "xc:none", "-fill", "white", "-draw", "roundrectangle 4,4 507,507 100,100", ")"]
    subprocess.run(["convert", large, "-alpha", "set", *mask, "-compose", "DstIn", "-composite", large], check=True)
    subprocess.run(["convert", large, "-define", "icon:auto-resize=64,48,32,24,16", program / "Icon.ico"], check=True)
    add_compressed(program / "Icon.ico", subprocess.run(["convert", large, "-resize", "256x256", "png:-"], check=True, capture_output=True).stdout)
    small = content / "about" / "Textures" / "Icon.png"
    subprocess.run(["convert", large, "-resize", "128x128", small], check=True)
    pack(small)
    entries = b"ic09" + struct.pack(">I", 8 + large.stat().st_size) + large.read_bytes()
    (program / "Icon.icns").write_bytes(b"icns" + struct.pack(">I", 8 + len(entries)) + entries)
    large.unlink()


content = Path(sys.argv[1]).resolve()
wanted = sys.argv[2:] or [*FRIENDS, "Icon"]
trotlings = content / "trotlings"
staged = trotlings / "Scenes" / "Portrait.scene.json"
if "Icon" in wanted:
    make_icon()
for name in FRIENDS.keys() & wanted:
    picture = trotlings / "Textures" / "Friends" / f"{name}.png"
    picture.parent.mkdir(parents=True, exist_ok=True)
    photograph(name, FRIENDS[name], picture, SIZE)
    if name in WANTED:
        middle, round_picture = SIZE / 2 - 0.5, picture.with_name(f"{name}Round.png")
        mask = ["(", "-size", f"{SIZE}x{SIZE}", "xc:none", "-fill", "white", "-draw", f"circle {middle},{middle} {middle},1", ")"]
        subprocess.run(["convert", picture, "-alpha", "set", *mask, "-compose", "DstIn", "-composite", round_picture], check=True)
        pack(round_picture)
        topic, folder = WANTED[name]
        (content / topic / "Sprites" / folder / f"{name}.asset.json").write_text(
            json.dumps({"type": "Sprite", "Texture": f"Textures/Friends/{name}Round", "Rect": [0, 0, SIZE, SIZE], "Pivot": [0.5, 0.5], "PixelsPerUnit": 3}) + "\n")
    pack(picture)
    sprite = trotlings / "Sprites" / "Friends" / f"{name}.asset.json"
    sprite.parent.mkdir(parents=True, exist_ok=True)
    sprite.write_text(json.dumps({"type": "Sprite", "Texture": f"Textures/Friends/{name}", "Rect": [0, 0, SIZE, SIZE]}) + "\n")
staged.unlink()
staged.parent.rmdir()
