"""Writes the templates of all props for the room, Room/Items/ID: their colliders, seats, tops, and what a tap does.

python3 art/kit/furnishing.py content

Positions are (x, z, height) of a prop that faces the camera: x to the right, z away from the camera. Sizes are read from the models.
"""
import json
import struct
import sys
from pathlib import Path

from items import COLLECTIONS, FRIENDS

SIT, LOOK = "SitDownTrigger", "TelescopeTrigger"
SIZE = .8  # scale of the friends, so that they fit on the seats

SEATS = {  # where friends sit: a little lower than the top of the cushion
    "Furniture_Sofa_01": [(-.63, -.08, .49), (0, -.08, .49), (.63, -.08, .49)], "Furniture_Sofa_02": [(-.39, -.06, .51), (.39, -.06, .51)], "Furniture_Sofa_03": [(-.35, -.08, .56), (.35, -.08, .56)],
    "Furniture_Armchair_01": [(0, -.08, .52)], "Furniture_LoungeChair_01": [(0, -.08, .52)], "Furniture_SpaChair_01": [(0, -.4, .37)], "Furniture_Stool_01": [(0, 0, .5)],
    "Furniture_YogaMat_01": [(0, -.1, 0)], "Furniture_YogaMat_02": [(0, -.1, 0)], "Furniture_Telescope": [(0, -.78, 0)],
}
TABLES = {  # the share of the width and depth on which props can stand, and the height if that is not the top of the model
    "Furniture_CoffeeTable_01": (.82,), "Furniture_CoffeeTable_02": (.9, .305), "Furniture_DiningTable_01": (.85,), "Furniture_SideTable_01": (.85,), "Furniture_SideTable_02": (.8,), "Furniture_FlowerTeaTable": (.75, .6), "Furniture_Credenza_01": (.97,),
}
CUSHIONS = {  # where small props can stand on a seat: the width, the depth, z of the middle, and the height
    "Furniture_Sofa_01": (1.74, .5, -.11, .54), "Furniture_Sofa_02": (1.52, .42, -.16, .56), "Furniture_Sofa_03": (1.3, .54, -.05, .61),
    "Furniture_Armchair_01": (.5, .36, -.18, .57), "Furniture_LoungeChair_01": (.58, .48, -.09, .57), "Furniture_SpaChair_01": (.68, .8, -.26, .34), "Furniture_Stool_01": (.56, .56, 0, .55),
    "Furniture_YogaMat_01": (.74, 1.4, -.09, .04), "Furniture_YogaMat_02": (.74, 1.4, -.09, .04),
}
SLIM = {"Furniture_Plant_01": .5, "Furniture_Plant_02": .6, "Furniture_FloorLamp_02": .75, "Furniture_Telescope": .8, "Decor_Plant_02": .8, "Decor_Plant_04": .85}  # scale of the collider, where leaves may overlap other props
LAMPS = {"Furniture_FloorLamp_02": (.3, 0, 1.1, 3), "Decor_DeskLamp_02": (0, 0, .2, 1.6), "Decor_Lantern_01": (0, 0, .2, 1.8), "Decor_Lantern_02": (0, 0, .43, 1.6), "Decor_MagicLantern": (0, 0, .22, 2.2)}
PLAYERS = {"Decor_MusicPlayer_01": "Home", "Decor_MusicPlayer_02": "MusicBox"}
ROUND = {"Furniture_Stool_01", "Decor_Towerstack", "Decor_FruitBowl", "Decor_Globe", *(name for name in LAMPS if "Floor" not in name), *PLAYERS}  # always face the camera


def read(model):
    data = model.read_bytes()
    return json.loads(data[20:20 + struct.unpack("<I", data[12:16])[0]])


def box_of(model):
    """The smallest and largest x, height and z of a model that faces the camera."""
    gltf, spots = read(model), []

    def add(node, at):
        at = [a + b for a, b in zip(at, node.get("translation", (0, 0, 0)))]
        for part in gltf["meshes"][node["mesh"]]["primitives"] if "mesh" in node else ():
            limits = gltf["accessors"][part["attributes"]["POSITION"]]
            spots.extend([a + b for a, b in zip(at, limits[end])] for end in ("min", "max"))
        for child in node.get("children", ()):
            add(gltf["nodes"][child], at)

    for root in gltf["scenes"][0]["nodes"]:
        add(gltf["nodes"][root], (0, 0, 0))
    low, high = [min(spot[i] for spot in spots) for i in range(3)], [max(spot[i] for spot in spots) for i in range(3)]
    return (low[0], low[1], -high[2]), (high[0], high[1], -low[2])


def outline(model):
    """An outline effect for all meshes of a model."""
    gltf, paths = read(model), []

    def add(node, path):
        path = f"{path}/{node['name']}"
        paths.extend([path] if "mesh" in node else ())
        for child in node.get("children", ()):
            add(gltf["nodes"][child], path)

    for root in gltf["scenes"][0]["nodes"]:
        add(gltf["nodes"][root], "#Look")
    return {"type": "OutlineEffect", "_outlineFillMaterial": "Room/Outline/Line", "_outlineMaskMaterial": "Room/Outline/Within", "_colors": ["F7EBD3", "EDB54A"], "_colorShiftDuration": .6,
            "_renderers": [{"_meshFilter": path, "_meshRenderer": path} for path in paths]}


def collider(low, high, share=1.0, top=None):
    top = top or high[1]
    return {"type": "BoxCollider", "Center": [(low[0] + high[0]) / 2, top / 2, (low[2] + high[2]) / 2], "Size": [(high[0] - low[0]) * share, top, (high[2] - low[2]) * share]}


def on_and_off(running, is_on, **more):
    """The components of a prop that can be switched on and off with a tap. `is_on` is the initial state."""
    off, on = "EditModeTogglePropStateData", "EditModeTogglePropStateData_Behaviour"
    return [{"type": off}, {"type": on, "_behavioursToEnable": running}, {"type": "EditModeToggleProp", **more, "_togglePropStateDatas": [f"#:{on}", f"#:{off}"] if is_on else [f"#:{off}", f"#:{on}"]},
            {"type": "EditModeTapAnimationProp", "_onTapSFX": "Audio/SFX/Toggle"}]


def sounds():
    return {"type": "PropAudioReaction", "_playOnTap": True, "_onTapClip": ["Audio/SFX/Lift"], "_playOnRelease": True, "_onReleaseClip": ["Audio/SFX/PutDown"]}


def furniture(name, model, has_cloth):
    low, high = box_of(model)
    is_decor, is_alive = name.startswith("Decor"), name in LAMPS or name in PLAYERS or name == "Furniture_Telescope"
    prop = {"type": "EditModeProp", "_model": "#Look", "_canPlaceOnStackingSurfaces": is_decor, "_isAlwaysDraggable": is_alive}
    if name in ROUND:
        prop["_possibleOrientations"] = [0]
    parts = [prop, collider(low, high, *(TABLES.get(name) or (SLIM.get(name, 1),))), sounds(), {"type": "GameObjectTags", "_tags": ["DecorProp" if is_decor else "FurnitureProp"]}]
    look, children = {"name": "Look", "template": f"Models/Room/{name}", "rotation": 180}, []
    if has_cloth:
        parts.append({"type": "PaintablePropTarget", "_renderers": ["#Look/Model/Cloth"]})
    if name in TABLES:
        parts.append({"type": "EditModeStackingSurface"})
    if name in SEATS:
        children += [{"name": f"Seat{i + 1}", "position": [x, high_, z], "rotation": 180 if "Telescope" in name else 0} for i, (x, z, high_) in enumerate(SEATS[name])]
        parts.append({"type": "CharacterPropFurniture", "_characterAnchors": [f"#{seat['name']}" for seat in children], "_anchoringAnimationDatas": [{"_anchorTriggerParameter": LOOK if "Telescope" in name else SIT}], "_outline": "#"})
        parts.append(outline(model))
    if name in CUSHIONS:
        width, depth, z, top = CUSHIONS[name]
        children.append({"name": "Cushion", "components": [{"type": "BoxCollider", "IsTrigger": True, "Center": [0, top / 2, z], "Size": [width, top, depth]}, {"type": "EditModeStackingSurface"}]})
    if name in LAMPS:
        x, z, up, far = LAMPS[name]
        children.append({"name": "Shine", "position": [x, up, z], "components": [{"type": "Light", "Color": "FFDFA0", "Intensity": .7, "Range": far}]})
        running = ["#Shine:Light", "#Look:LampShade"]
        look["components"] = [{"type": "LampShade"}]
        if name == "Decor_MagicLantern":
            look["components"].append({"type": "ClipPlayer", "Automatic": "Play"})
            fish = [{"name": f"Fish{i + 1}", "active": False, "template": "Models/Lumenhall/FishOfLight", "scale": (1, .75, .9)[i % 3]} for i in range(9)]
            children += fish
            parts.append({"type": "MagicLanternProp", "_pictures": [f"#{one['name']}" for one in fish]})
            running += ["#Look:ClipPlayer", "#:MagicLanternProp"]
        parts += on_and_off(running, is_on=True, _isFurniture=not is_decor)
    if name in PLAYERS:
        look["components"] = [{"type": "ClipPlayer", "enabled": False, "Automatic": "Play"}]
        parts += [{"type": "MusicPlayerAudioHandler", "enabled": False, "_toggleProp": "#", "_musicLoop": f"Audio/Music/{PLAYERS[name]}"}, *on_and_off(["#:MusicPlayerAudioHandler", "#Look:ClipPlayer"], is_on=False)]
    if name == "Furniture_Credenza_01":
        look["components"] = [{"type": "Animator", "Controller": "Room/Moves/Doors"}]
        parts.append({"type": "MultiStateAnchorProp", "_animator": "#Look", "_editModeProp": "#", "_isFurniture": True, "_openingSFX": "Audio/SFX/Creak", "_closingSFX": "Audio/SFX/KnockKnock"})
    if name == "Decor_Globe":
        look["components"] = [{"type": "Animator", "Controller": "Room/Moves/Globe"}]
        parts.append({"type": "EditModeTapAnimationProp", "_animator": "#Look", "_animationTrigger": "Tap", "_onTapSFX": "Audio/SFX/Whirr"})
    if name == "Furniture_Telescope":
        children.append({"name": "Eye", "position": [0, 1.36, .63], "rotation": [55, 0, 0], "template": "Models/Lumenhall/Eye"})
        seats = next(part for part in parts if part["type"] == "CharacterPropFurniture")
        seats |= {"type": "TelescopeProp", "_fadingObjectsParent": "#Eye", "_characterTelescopeAnimation": "Animation/LookUp"}
    if not any(part["type"] in ("EditModeTapAnimationProp", "MultiStateAnchorProp") for part in parts):
        parts.append({"type": "EditModeTapAnimationProp", "_onTapSFX": "Audio/SFX/Squeak1" if "Pigasus" in name else "Audio/SFX/Swivel"})
    return {"name": name, "active": False, "components": parts, "children": [look, *children]}


def friend(name):
    parts = [{"type": "FurniturePlacementAnimatedProp", "_model": "#Body", "_isAlwaysDraggable": True, "FurniturePlacementID": name, "_animator": "#Body", "_pickUpTrigger": "GetUpTrigger", "_dropTrigger": "HappyDanceTrigger"},
             {"type": "CharacterBehaviour", "_id": name},
             {"type": "BoxCollider", "Center": [0, .5, 0], "Size": [.6, 1, 1.2]}, sounds(), {"type": "GameObjectTags", "_tags": ["CharacterProp"]},
             {"type": "FollowThrough", "_body": "#Body", "_isCarried": True}, {"type": "EditModeTapAnimationProp", "_onTapSFX": f"Audio/SFX/Laugh{name}"}]
    body = {"name": "Body", "template": f"Models/{name.lower()}", "rotation": 180, "scale": SIZE, "components": [{"type": "Animator", "Controller": "Animation/Trotling"}, {"type": "IdleAnimation", "_maxIdleAnimations": 2}]}
    return {"name": f"Character_{name}", "active": False, "components": parts, "children": [body]}


def tidy(value, depth=0):
    """Returns JSON in the format of the other templates."""
    if isinstance(value, float):
        value = round(value, 2)
    flat = json.dumps(value, default=str)
    if not isinstance(value, (dict, list)) or len(flat) < 200:
        return json.dumps(json.loads(flat, parse_float=lambda text: int(float(text)) if float(text).is_integer() else round(float(text), 2)))
    space = "\n" + " " * depth
    lines = [f"{json.dumps(key)}: {tidy(entry, depth + 1)}" for key, entry in value.items()] if isinstance(value, dict) else [tidy(entry, depth + 1) for entry in value]
    left, right = "{}" if isinstance(value, dict) else "[]"
    return f"{left}{space} " + f",{space} ".join(lines) + f"{space}{right}"


if __name__ == "__main__":
    content = Path(sys.argv[1])
    home = content / "items/Room/Items"
    home.mkdir(parents=True, exist_ok=True)
    made = [friend(name) for name in FRIENDS]
    for name in COLLECTIONS["Furniture"] + COLLECTIONS["Decoration"]:
        model = content / f"items/Models/Room/{name}.glb"
        made.append(furniture(name, model, b'"Cloth"' in model.read_bytes()))
    for template in made:
        (home / f"{template['name']}.template.json").write_text(tidy(template) + "\n")
