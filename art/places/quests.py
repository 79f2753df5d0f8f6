"""Writes where somebody may have lost something, and where it lies then, after the plans of all places. What that is lies in the place's folder beside it.

python3 art/places/quests.py content
"""
import json
import sys
from pathlib import Path

content = Path(sys.argv[1])
for ways in content.glob("*/Scenery/*/Ways.template.json"):
    place, plan = ways.parent.name, ways.parents[2].name  # which is called as the place's folder in the content is
    givers = [{
        "_trotlingSpawnPosition": spot["at"], "_trotlingSpawnRotation": spot["turn"],
        "_treasureHuntItemSpawnDatas": [{"_itemSpawnPosition": hidden["at"], "_itemSpawnRotation": hidden["turn"]} for hidden in spot["hidden"]]
    } for spot in json.loads((Path(__file__).parent / f"{plan}.json").read_text())["quests"]]
    rows = ",\n  ".join(json.dumps(row) for row in givers)
    (content / "quests" / "Quests" / "Hunts" / f"{place}.asset.json").write_text(
        f'{{\n "type": "TreasureHuntData", "_huntsPerRound": 2, "_treasureHuntItemDatas": ["Quests/Hunts/{place}/*"],\n "_treasureHuntSpawnDatas": [\n  {rows}\n ]\n}}\n')
