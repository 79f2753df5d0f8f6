"""Turns an arrangement (beach.json) into the engine's files: the place in nine pieces, and a scene of it.

python3 scene.py beach Beach
writes content/beach/Places/Beach/*.template.json, whose roots are inactive so that the game can load a piece
before it shows it, and content/beach/Scenes/BeachScenery.scene.json with all of them in the light of the place.
"""
import json
import sys
from pathlib import Path

HERE = Path(__file__).parent
WIDE, DEEP = 16, 14  # what the camera shows; the outskirts go with the nearest view


def number(value):
    return round(value, 2) if value % 1 else int(value)


def thing(entry, x, z):
    """One placed model, measured from the middle of its piece."""
    model, at = entry["model"], entry["at"]
    out = {"name": model.split("/")[-1], "template": model, "position": [number(at[0] - x), number(at[1]), number(at[2] - z)]}
    if entry.get("turn"):
        out["rotation"] = number(entry["turn"])
    if entry.get("size", 1) != 1:
        out["scale"] = number(entry["size"])
    return out


def write(path, head, key, entries):
    """An entry a line, so that a change can be read."""
    path.parent.mkdir(parents=True, exist_ok=True)
    lines = ",\n".join("  " + json.dumps(entry) for entry in entries)
    opening = json.dumps(head)[:-1] + ", " if head else "{"
    path.write_text(f'{opening}"{key}": [\n{lines}\n]}}\n')


def main(room, name):
    plan = json.loads((HERE / f"{room}.json").read_text())
    content, pieces = HERE.parents[1] / "content" / room, {}
    for entry in plan["models"]:
        column, row = (max(-1, min(1, round(at / size))) for at, size in ((entry["at"][0], WIDE), (entry["at"][2], DEEP)))
        pieces.setdefault((row, column), []).append(entry)
    for old in (content / "Places" / name).glob("*.template.json"):
        old.unlink()
    scene = [{"name": "Light", "components": [{"type": "Mood", **plan.get("mood", {})}]}]
    for (row, column), entries in sorted(pieces.items()):
        label = ("South", "", "North")[row + 1] + ("West", "", "East")[column + 1] or "Middle"
        x, z = column * WIDE, row * DEEP
        write(content / "Places" / name / f"{label}.template.json", {"name": label, "active": False, "static": True}, "children",
              [thing(entry, x, z) for entry in entries])
        scene.append({"name": label, "template": f"Places/{name}/{label}", "active": True, "position": [x, 0, z]})
    write(content / "Scenes" / f"{name}Scenery.scene.json", {}, "objects", scene)


main(*sys.argv[1:])
