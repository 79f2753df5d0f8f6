"""Writes the trails of Tansy's and Garrow's missions for all locations.

/usr/bin/python3 art/places/trails.py content
"""
import json
import sys
from pathlib import Path

PRINTS = {
    "type": "TansySkillFollowPathData", "_checkpointAssetReference": "Skills/Hoofprints/Print", "_containerTagName": "TansySkillContainer", "_poolTagName": "FollowPathCheckpointPool",
    "_checkpointSpacing": .8, "_sideStepSpacing": .15, "_visibleCheckpointCount": 6, "_minimumCheckpointCount": 3, "_checkpointRevealRate": .15, "_endRevealCheckpointCount": 3,
    "_pulseCheckpoints": True, "_checkpointPulseFrequency": .5, "_checkpointPulseDuration": .5
}
GUIDED = {
    "type": "CritterRescueFollowPathData", "_checkpointAssetReference": "Critters/Print", "_containerTagName": "CritterRescueContainer", "_poolTagName": "CritterRescueFollowPathCheckpointPool",
    "_checkpointSpacing": 1.2, "_sideStepSpacing": 0, "_visibleCheckpointCount": 6, "_minimumCheckpointCount": 3, "_checkpointRevealRate": .1, "_endRevealCheckpointCount": 3
}
KINDS = {"Tansy": ("skills", "Skills/Hoofprints", PRINTS), "FirstVisit": ("skills", "Skills/Hoofprints", PRINTS), "Garrow": ("critters", "Critters/Trails", GUIDED)}

content = Path(sys.argv[1])
for navigation in content.glob("*/Scenery/*/Ways.template.json"):
    location, plan = navigation.parent.name, navigation.parents[2].name  # the plan has the name of the content folder
    for friend, starts in json.loads((Path(__file__).parent / f"{plan}.json").read_text())["trails"].items():
        content_folder, path, data = KINDS[friend]
        name = location if friend != "FirstVisit" else friend
        home = content / content_folder / path
        (home / name).mkdir(parents=True, exist_ok=True)
        sets = []
        for i, start in enumerate(starts):
            paths = []
            for j, route in enumerate(start["routes"]):
                path_name = f"{name}/{i + 1}{'ab'[j]}"
                points = ", ".join(f'{{"_position": [{x}, 0, {z}]}}' for x, z in route)
                (home / f"{path_name}.asset.json").write_text(f'{{"type": "CatmullRomSplineAsset", "_spline": {{"_controlPoints": [{points}]}}}}\n')
                paths.append(f"{path}/{path_name}")
            x, z = start["beside"]
            sets.append({"_startingIndicator1": [x, 0, z], "_startingIndicator2": start["at"], "_startingFloat1": start["turn"], "_splinePathAssets": paths})
        fields = json.dumps(data)[1:-1]
        rows = ",\n  ".join(json.dumps(row) for row in sets)
        (home / f"{name}.asset.json").write_text(f'{{\n {fields},\n "_pathSets": [\n  {rows}\n ]\n}}\n')
