"""Writes the treasure hunts of all places: what can be lost there, and where the plans say that somebody may have lost it.

python3 art/places/hunts.py content
"""
import json
import sys
from pathlib import Path

LOST = {
    "SaltmereBay": ("saltmere", ["CaptainsHat", "ToyDuck", "Teapot"]),
    "Beach": ("beach", ["SwimRing", "Kite", "RedBucket"]),
    "Garden": ("garden", ["WateringCan", "StrawHat", "FeltSnail"]),
    "NimbrelHeights": ("heights", ["Spyglass", "Scarf", "Glider"])
}

folder = Path(sys.argv[1]) / "quests" / "Quests" / "Hunts"
folder.mkdir(parents=True, exist_ok=True)
for place, (plan, things) in LOST.items():
    spots = json.loads((Path(__file__).parent / f"{plan}.json").read_text())["quests"]
    items = [{"_itemReference": f"Quests/Lost/{thing}", "_itemIntroVoiceOver": f"Voices/VO_LOST_{thing.upper()}_MARE", "_itemIconTexture": f"Textures/Quests/{thing}"} for thing in things]
    givers = [{
        "_trotlingSpawnPosition": spot["at"], "_trotlingSpawnRotation": spot["turn"],
        "_treasureHuntItemSpawnDatas": [{"_itemSpawnPosition": hidden["at"], "_itemSpawnRotation": hidden["turn"]} for hidden in spot["hidden"]]
    } for spot in spots]
    rows = ",\n  ".join(json.dumps(row) for row in items), ",\n  ".join(json.dumps(row) for row in givers)
    (folder / f"{place}.asset.json").write_text(
        f'{{\n "type": "TreasureHuntData", "_huntsPerRound": 2,\n "_treasureHuntItemDatas": [\n  {rows[0]}\n ],\n "_treasureHuntSpawnDatas": [\n  {rows[1]}\n ]\n}}\n')
