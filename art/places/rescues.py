"""Writes the ways on which the gull leads Garrow, after the plans of all places.

python3 art/places/rescues.py content
"""
import json
import sys
from pathlib import Path

PLANS = {"SaltmereBay": "saltmere", "Beach": "beach", "Garden": "garden", "NimbrelHeights": "heights"}
HOW = {
    "type": "CritterRescueFollowPathData", "_checkpointAssetReference": "Critters/Print", "_containerTagName": "CritterRescueContainer", "_poolTagName": "CritterRescueFollowPathCheckpointPool",
    "_checkpointSpacing": 1.2, "_visibleCheckpointCount": 6, "_minimumCheckpointCount": 3, "_checkpointRevealRate": 0.1, "_endRevealCheckpointCount": 3
}

folder = Path(sys.argv[1]) / "critters" / "Critters" / "Trails"
folder.mkdir(parents=True, exist_ok=True)
for place, plan in PLANS.items():
    starts = json.loads((Path(__file__).parent / f"{plan}.json").read_text()).get("trails", {}).get("Garrow", [])
    sets = []
    for i, start in enumerate(starts, 1):
        names = [f"{place}{i}{letter}" for letter, _ in zip("abc", start["routes"])]
        for name, route in zip(names, start["routes"]):
            points = [{"_position": [x, 0, z]} for x, z in route]
            (folder / f"{name}.asset.json").write_text(json.dumps({"type": "CatmullRomSplineAsset", "_spline": {"_controlPoints": points}}) + "\n")
        sets.append({"_startingIndicator1": start["at"], "_startingIndicator2": start["at"], "_startingFloat1": start["turn"], "_splinePathAssets": [f"Critters/Trails/{name}" for name in names]})
    rows = ",\n  ".join(json.dumps(entry) for entry in sets)
    (folder / f"{place}.asset.json").write_text(json.dumps(HOW)[:-1] + f',\n "_pathSets": [\n  {rows}\n ]}}\n')
