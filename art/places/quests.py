"""Writes who asks for what: treasure hunts of all places, after their plans, and what is gathered in Nimbrel Heights.

python3 art/places/quests.py content
"""
import json
import math
import sys
from pathlib import Path

LOST = {  # each where nothing else looks like it, in whatever colour: a child who has heard of a snail taps any snail
    "SaltmereBay": ("saltmere", ["CaptainsHat", "Boot", "Key"]),
    "Beach": ("beach", ["StrawHat", "Glider", "Teapot"]),
    "Garden": ("garden", ["SwimRing", "Spyglass", "Boot"]),
    "NimbrelHeights": ("heights", ["Scarf", "FeltSnail", "WateringCan", "ToyDuck"])
}

GATHER = [  # the same holds here. Who asks, and where it lies: all of it so near that small children find three things in 45 seconds
    ((17.4, -3.8), ["Ticket", "MiniCloud", "CloudCandy"],  # the balloon pilot
     [(15.65, -5.85), (17.8, -8.0), (19.8, -6.8), (14.1, -4.4), (16.1, -7.6), (20.9, -4.5), (12.9, -3.5), (10.6, -2.7)]),
    ((-2.6, 2.3), ["Luggage", "Popcorn", "Ticket"],  # the tower keeper
     [(-5.0, 3.4), (-6.6, -4.6), (-3.6, -3.4), (-2.4, -1.4), (-.5, -3.3), (1.8, -1.8), (1.2, .2), (4.7, -3.8), (8.0, 1.5), (3.8, 2.4)])
]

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

askers = []
for (x, z), themes, places in GATHER:
    far = [place for place in places if not 1.9 < math.dist((x, z), place) < 14]
    assert not far, f"too near or too far from {x, z}: {far}"
    askers.append({"_trotlingSpawnPosition": [x, 0, z], "_trotlingSpawnRotation": 180, "_themes": themes, "_itemSpawnPositions": [[x, 0, z] for x, z in places]})
rows = ",\n  ".join(json.dumps(row) for row in askers)
gathering = folder.parent / "Gathering"
gathering.mkdir(exist_ok=True)
(gathering / "NimbrelHeights.asset.json").write_text(f'{{\n "type": "GatherData", "_numberOfQuestGivers": {len(GATHER)},\n "_gatherSpawnDatas": [\n  {rows}\n ]\n}}\n')
