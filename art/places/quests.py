"""Writes where quest givers may appear, and where their lost items are then, for all locations. Beside each file is a folder with the items themselves.

python3 art/places/quests.py content
"""
import json
import sys
from pathlib import Path

content = Path(sys.argv[1])
for navigation in content.glob("*/Scenery/*/Ways.template.json"):
    location, plan = navigation.parent.name, navigation.parents[2].name  # the plan has the name of the content folder
    givers = [{
        "_trotlingSpawnPosition": spot["at"], "_trotlingSpawnRotation": spot["turn"],
        "_treasureHuntItemSpawnDatas": [{"_itemSpawnPosition": hidden["at"], "_itemSpawnRotation": hidden["turn"]} for hidden in spot["hidden"]]
    } for spot in json.loads((Path(__file__).parent / f"{plan}.json").read_text())["quests"]]
    rows = ",\n  ".join(json.dumps(row) for row in givers)
    (content / "quests" / "Quests" / "Hunts" / f"{location}.asset.json").write_text(
        f'{{\n "type": "TreasureHuntData", "_huntsPerRound": 2, "_treasureHuntItemDatas": ["Quests/Hunts/{location}/*"],\n "_treasureHuntSpawnDatas": [\n  {rows}\n ]\n}}\n')
