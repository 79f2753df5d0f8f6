"""Makes the templates of the props that react to the player: to taps, to friends who come near, or by being carried.

THINGS = with_seats({"Frog": answer(.6, .32, "Hop", "Croak"), "Pumpkin": carried(.27, mass=1.2), ...}, MODELS)
"""
import json
import uuid
from collections import Counter
from functools import partial
from math import atan2, degrees, dist

import numpy as np

from arrange import SOLID, tidy
from motion import ANSWERS, motion_of

SEATS = "Bench", "Chair", "DeckChair", "Hammock", "Sofa", "Stool", "Swing"  # the beginnings of names
NEAR = {"_playerTag": "PlayerCharacter", "_startVolume": {"type": "SphereBoundingVolume", "_radius": 0}}


def answer(high, wide, tap, sound, near=0.0, burst=(), over=None, foot=0.0, tags=()):
    """A prop that moves and plays a sound when it is tapped. With `near`, it also does so when a friend comes within that distance, in metres.

    `tap` is a clip of the model, or one of Props/Moves. `burst` has the colours of the wool that flies up, `over` is its height above the ground.

    Every visible part of a prop receives taps. `high` and `wide` describe a column around it that makes small things easier to hit. For things that fly,
    `foot` is the height of the lower end of the column. Taps on the ground below then don't hit them.
    """
    return partial(_answer, collider=_column(high, wide, foot), tap=tap, sound=sound, near=near, burst=burst, over=over or high * .7, tags=tags)


def _answer(name, model, collider, tap, sound, near, burst, over, tags):
    own = tap in (motion_of(name, ANSWERS) or {})
    size = {key: value for key, value in collider.items() if key != "type"}
    if tap and not own:
        thing, parts = {"name": name, "active": False, "template": "Props/Answer", "set": {":CapsuleCollider": size, ":TapPropAnimation": {"_tapAnimation": tap}, ":TapPropAudio": {"_audioClip": f"Audio/SFX/{sound}"}}}, []
    else:
        thing, parts = {"name": name, "active": False}, [{"type": "TouchableProp"}, collider, {"type": "TapPropAudio", "_audioClip": f"Audio/SFX/{sound}"}]
    if own:
        parts += [{"type": "KestryAnimator", "_defaultAnimations": [f"{model}:Idle"]}, {"type": "TapPropAnimation", "_animator": "#", "_tapAnimation": tap}]
    children = []
    if model:
        children.append({"name": "Root", "template": model} | ({"layer": "Detection"} if any(kind in name for kind in SOLID) else {}))
        if own:
            children[0]["components"] = [{"type": "Animator", "Controller": model}]
        elif motion_of(name):
            children[0]["components"] = [{"type": "ClipPlayer", "Automatic": "Idle"}]
        if "layer" in children[0]:
            children[0].setdefault("components", []).append({"type": "MeshCollider"})  # the mesh replaces the capsule where the model has gaps
    if near:
        close = NEAR | {"_enterVolume": {"type": "SphereBoundingVolume", "_radius": near}}
        parts += [{"type": "ProximityPropAnimation", **close, "_animator": "#", "_animation": tap}, {"type": "ProximityParticleHotspot", **close, "_particleAudioClipOneShot": f"Audio/SFX/{sound}", **({"_particleSystems": ["#Burst"]} if burst else {})}]
    if tags:
        parts.append({"type": "GameObjectTags", "_tags": list(tags)})
    if burst:
        parts.append({"type": "TapPropParticles", "_particles": "#Burst"})
        children.append({"name": "Burst", "template": "Props/Burst", "position": [0, over, 0], "set": {":ParticleSystem": {"StartColors": list(burst)}}})
    return thing | ({"components": parts} if parts else {}) | {"children": children}


def with_seats(things, models):
    """Lets friends sit down on each model that has seats (see `Shape.seat`), even if `things` doesn't contain it, or only lets it answer taps."""
    shapes = {name: make() for name, make in models.items()}
    for name, shape in shapes.items():
        if name.startswith(SEATS) and not shape.seats:
            raise ValueError(f"{name} looks like a seat, but nobody can sit on it: call `seat` for its shape")
    return things | {name: partial(_seat, shape=shape, answers=things.get(name)) for name, shape in shapes.items() if shape.seats}


def _seat(name, model, shape, answers):
    seats = shape.seats
    tap, sound = (answers.keywords[key] for key in ("tap", "sound")) if answers else ("", "")
    own = tap in (motion_of(name, ANSWERS) or {})
    places, ways = [], []
    for i, seat in enumerate(seats, 1):
        turn = degrees(atan2(-seat.ahead[0], -seat.ahead[1]))
        places.append({"name": f"Seat{i}", "position": _in_game(seat.at)} | ({"rotation": turn} if abs(turn) > .1 else {}))
        ways.append([{"name": f"Seat{i}Step{k}", "position": _in_game(seat.at + step)} for k, step in enumerate(seat.way[1:], 1)])
    start = np.mean([seat.at + seat.way[0] for seat in seats], axis=0)
    collider = answers.keywords["collider"] if seats[0].joint else _box_around(shape)  # a swing needs a column in which it moves
    anchors = [seat.joint or place["name"] for seat, place in zip(seats, places)]
    parts = [{
        "type": "CharacterAnchorHotspotProp", "_hotspot": "#", "_navigationAnchor": "#Before", "_markerTarget": "#FreeSeat", "_characterAnchors": [f"#{anchor}" for anchor in anchors],
        "_anchoringAnimationDatas": [{"_anchoringAnimationClip": "Models/tansy:SitDown", "_deanchoringAnimationClip": "Models/tansy:GetUp"}]
    }, {"type": "Hotspot", **NEAR, "_startVolume": {"type": "SphereBoundingVolume", "_radius": 1.2}, "_enterVolume": {"type": "SphereBoundingVolume", "_radius": 2.5}}, collider]
    if any(ways):
        parts[0]["_anchoringMidPoints"] = [{"_pathPoints": [f"#{step['name']}" for step in way]} for way in ways]
    if seats[0].joint or tap and not own:
        parts[0]["_takesGuestsAlong"] = True
    root = {"name": "Root", "template": model}
    places = [place for seat, place in zip(seats, places) if not seat.joint]
    if own:
        root["components"] = [{"type": "Animator", "Controller": model}]
        parts.append({"type": "KestryAnimator", "_defaultAnimations": [f"{model}:Idle"]})
    elif tap:
        root["children"], places = places, []
        parts += [{"type": "Animator", "Controller": "Props/Moves"}, {"type": "KestryAnimator"}]
    if tap:
        parts += [{"type": "TapPropAnimation", "_animator": "#", "_tapAnimation": tap}, {"type": "TapPropAudio", "_audioClip": f"Audio/SFX/{sound}"}]
    if any(kind in name for kind in SOLID):
        root |= {"layer": "Detection", "components": [*root.get("components", []), {"type": "MeshCollider"}]}
    before = {"name": "Before", "position": _in_game(start * (1, 1, 0))}
    marker = {"name": "FreeSeat", "template": "Props/FreeSeat", "position": _in_game(np.mean([seat.at for seat in seats], axis=0) + (0, 0, 1.25))}
    return {"name": name, "active": False, "components": parts, "children": [root, marker, before, *places, *sum(ways, [])]}


def loaded(seat, high, wide):
    """Lets the player put buckets and crates into a prop with seats, such as a boat. They stand on its benches, at the height `high`. `wide` is the space
    (x, z) between its sides.

    The collider around the seats is as high as the sides. So it only receives taps, and a lower one carries what is in the boat.
    """
    def write(name, model):
        thing = seat(name, model)
        around = next(part for part in thing["components"] if part["type"] == "BoxCollider")
        (x, _, z), (width, _, depth) = around["Center"], around["Size"]
        around["IsTrigger"] = True
        hull = {"type": "BoxCollider", "Center": [x, high / 2 - .02, z], "Size": [width, high - .04, depth]}
        benches = {"type": "BoxCollider", "Center": [0, high / 2, 0], "Size": [wide[0], high, wide[1]]}
        thing["children"] += [{"name": "Hull", "components": [hull]}, {"name": "Benches", "components": [{"type": "StackingSurface"}, benches]}]
        return thing

    return write


def _box_around(shape, margin=.04, back=.6):
    """A collider around the seats of a shape and their backs. The margin makes them easier to hit."""
    high = max(seat.at[2] for seat in shape.seats)
    spots = shape.verts[(shape.verts[:, 2] > high / 2) & (shape.verts[:, 2] < high + back)]
    (x, y, _), (wide, deep, _), top = (spots.min(axis=0) + spots.max(axis=0)) / 2, np.ptp(spots, axis=0) + 2 * margin, spots[:, 2].max() + margin
    return {"type": "BoxCollider", "Center": _in_game((x, y, top / 2)), "Size": [wide, top, deep]}


def _in_game(point):
    """Converts a position in a shape to the axes of the game."""
    return [-point[0], point[2], -point[1]]


def carried(high, wide=None, mass=1.0, bounce=.2, stacks=False):
    """A prop that can be carried and pushed about. Its collider is a ball, or a box if `wide` (x, z) is given. With `stacks`, it can be put on other props."""
    return lambda name, model: _carried(name, model, high, wide, mass, bounce, stacks)


def _carried(name, model, high, wide, mass, bounce, stacks):
    collider = {"type": "BoxCollider", "Center": [0, high / 2, 0], "Size": [wide[0], high, wide[1]]} if wide else {"type": "SphereCollider", "Center": [0, high, 0], "Radius": high}
    parts = [{"type": "StackableNavMeshProp" if stacks else "AdventureModeProp", "CheckForNearestPlacement": True, "OrientationResetMask": [0, 1, 0], "_placementIndicator": "#Spot", "_indicatorRenderer": "#Spot",
              "_validPlacementMaterial": "Props/SpotFree", "_invalidPlacementMaterial": "Props/SpotTaken"}, collider, {"type": "Rigidbody", "Mass": mass, "Bounce": bounce},
             {"type": "PropAudioReaction", "_playOnTap": True, "_onTapClip": ["Audio/SFX/Lift"], "_playOnRelease": True, "_onReleaseClip": ["Audio/SFX/PutDown"]}]
    if stacks:
        parts[0]["_navMeshObstacle"] = "#"
        parts.append({"type": "NavigationObstacle", "Center": [0, high / 2, 0], "Size": [wide[0], high, wide[1]]})
    return {"name": name, "active": False, "template": model, "components": parts, "children": [{"name": "Spot", "template": "Props/Spot"}]}


def untouchable(high, wide):
    """A prop that moves, but does not react to the player, because children should not touch the real thing. Taps go to the ground."""
    return lambda name, model: {"name": name, "active": False, "components": [_column(high, wide)], "children": [{"name": "Root", "template": model, "components": [{"type": "ClipPlayer", "Automatic": "Idle"}]}]}


def toggled(make, loop):
    """Makes each tap switch the music of a prop on or off. While it plays, the music of the location pauses, and the prop moves and notes fly."""
    def template(name, model):
        prop = make(name, model)
        tap = next(part["_tapAnimation"] for part in prop["components"] if part["type"] == "TapPropAnimation")
        prop["components"] = [part for part in prop["components"] if not part["type"].startswith("TapProp")] + [
            {"type": "TapPropAudio", "_audioClip": f"Audio/SFX/{loop}", "_toggleAudio": True, "_pausesMusic": True},
            {"type": "LoopingSoundAnimation", "_sound": "#", "_animator": "#", "_animation": tap, "_particles": "#Burst"}]
        prop["children"][-1]["set"][":ParticleSystem"] |= {"Loops": True, "Rate": 3, "Bursts": []}
        return prop

    return template


def bumped(make, clip):
    """Makes a prop also react when something bumps into it."""
    def template(name, model):
        prop = make(name, model)
        prop.setdefault("components", []).append({"type": "CollisionReactionAnimation", "_animator": "#", "_clip": f"{model}:{clip}" if motion_of(name, ANSWERS) else f"Props/Moves/{clip}"})
        if any(child["name"] == "Burst" for child in prop["children"]):
            prop["components"].append({"type": "CollisionReactionParticles", "_particleSystem": "#Burst"})
        return prop

    return template


def _column(high, wide, foot=0.0):
    tall = max(high, 2 * wide)
    top = min(tall, high + .25)  # small fingers may tap a little above; the lower half of wide, low props is in the ground
    return {"type": "CapsuleCollider", "Center": [0, round(foot + top - tall / 2, 3), 0], "Radius": wide, "Height": tall}


def write_templates(folder, things, model_of):
    """Writes a template for each prop, and deletes those of props that no longer exist."""
    folder.mkdir(parents=True, exist_ok=True)
    for old in folder.glob("*.template.json"):
        old.unlink()
    for name, make in things.items():
        (folder / f"{name}.template.json").write_text(tidy(make(name, model_of(name))))


def humming(make, loop, far=7):
    """Makes a prop hum as long as it is loaded."""
    def template(name, model):
        prop = make(name, model)
        prop["children"].append({"name": "Hum", "components": [
            {"type": "AudioSource3DHandler", "_maxDistance": far}, {"type": "Prop3DAudio", "_owner": "#", "_audioSource3DHandler": "#", "_loopClipLoop": f"Audio/SFX/{loop}"}]})
        return prop

    return template


def visited(high, wide, sound, before=(0, .8)):
    """A prop to which a tap sends the friend. It plays its sound on arrival."""
    def template(name, model):
        near = {"_startVolume": {"type": "SphereBoundingVolume", "_radius": 1.1}, "_enterVolume": {"type": "SphereBoundingVolume", "_radius": 1.8}}
        return {"name": name, "active": False, "components": [
            {"type": "NavigatableHotspotProp", "_hotspot": "#", "_navigationAnchor": "#Before"}, {"type": "Hotspot", "_playerTag": "PlayerCharacter", **near}, _column(high, wide),
            {"type": "PropAudioReaction", "_playOnCharacterInteract": True, "_onCharacterInteractClip": [f"Audio/SFX/{sound}"], "_playOnTap": True, "_onTapClip": ["Audio/SFX/Tap"]}],
            "children": [{"name": "Root", "template": model}, {"name": "Before", "position": [before[0], 0, before[1]]}]}

    return template


def touched_exactly(make):
    """Makes a prop react only to touches on its mesh. Use this if much of the ground is visible between its parts."""
    def template(name, model):
        prop = make(name, model)
        prop["components"] = [{"type": "MeshCollider"} if part["type"] == "CapsuleCollider" else part for part in prop["components"]]
        return prop

    return template


def touched_on_model(make):
    """Makes a prop react only to touches on its visible parts. Use this if there is much space between or below them."""
    def template(name, model):
        prop = make(name, model)
        if "template" in prop:  # the column belongs to Props/Answer
            prop["set"][":CapsuleCollider"] = {"enabled": False}
        else:
            prop["components"] = [part for part in prop["components"] if part["type"] != "CapsuleCollider"]
        return prop

    return template


def pin(make):
    """Makes a prop one of several pins: they share a sound when a ball hits them, and stand up again afterwards."""
    def template(name, model):
        prop = make(name, model)
        prop["components"].append({"type": "BowlingPinsCollisionAudioHandler", "_excludedCollisionLayers": ["Terrain"],
                                   "_onHitClipsSingle": [f"Audio/SFX/Skittle{i}" for i in (1, 2, 3)], "_onHitClipsGroup": ["Audio/SFX/Skittles"]})
        prop["components"].append({"type": "BowlingPinReset", "_landing": "Audio/SFX/PutDown"})
        return prop

    return template


def write_props(folder, location, things, spots, model_of):
    """Writes the templates of a location's props, and their positions. `spots` has (name, x, z, face, size, high) for each. Names that are not in `things`
    are props of content/props.
    """
    write_templates(folder / f"Props/{location}", things, model_of)
    children, counts = [], Counter()
    for name, x, z, face, size, high in spots:
        counts[name] += 1
        own = things[name](name, model_of(name)) if name in things else None
        data = {"AssetReference": f"Props/{location}/{name}" if own else f"Props/{name}"}
        if name in CARRIED or any(part["type"] in ("AdventureModeProp", "StackableNavMeshProp") for part in (own or {}).get("components", [])):
            proxy = {"type": "AdventureModePropProxy", "_id": None, "_data": data}
        else:
            proxy = {"type": "GameObjectProxy", "_data": data | {"SerializeData": False, "Bounds": [0, 1, 0, 3, 3, 3]}}
        child = {"name": f"{name}{counts[name]}", "position": [x, high, z], "rotation": (180 - face) % 360, "components": [proxy]}
        children.append(child | ({"scale": size} if size != 1 else {}))
    write_positions(folder / f"Scenery/{location}/Things.template.json", children)


def write_positions(file, children):
    """Writes the positions of a location's props.

    Saved games identify a prop that was carried away by its "_id". Props that have moved in the plan since keep theirs: each takes that of the nearest
    previous one of its kind.
    """
    now, before = movable_props(children), movable_props(json.loads(file.read_text())["children"]) if file.exists() else []
    alike = [(dist(spot, old_spot), i, k) for i, (spot, thing) in enumerate(now) for k, (old_spot, old) in enumerate(before) if thing["_data"] == old["_data"]]
    for _, i, k in sorted(alike):
        if not now[i][1]["_id"] and before[k]:
            now[i][1].update(before[k][1])
            before[k] = None
    for spot, old in filter(None, before):
        print(f"removed, saved games forget its position: {old['_data']['AssetReference']} at {spot}")
    for _, thing in now:
        thing["_id"] = thing["_id"] or str(uuid.uuid4())
    group = {"type": "ProxyCullingGroup", "_proxies": [f"#./{child['name']}" for child in children]}
    file.write_text(tidy({"name": "Things", "components": [group], "children": children}))


def movable_props(children):
    return [(child["position"], proxy) for child in children for proxy in child["components"] if proxy["type"] == "AdventureModePropProxy"]


CARRIED = "Crate", "Barrel", "Bucket", "ToyBall"  # these are in content/props
