"""How the things of a place answer to a child: the templates that the game copies where they stand.

THINGS = {"Frog": answer(.6, .32, "Hop", "Croak"), "ChairLog": seat(.42), "Pumpkin": carried(.27, mass=1.2), ...}
"""
from arrange import tidy
from motion import ANSWERS, motion_of

NEAR = {"_playerTag": "PlayerCharacter", "_startVolume": {"type": "SphereBoundingVolume", "_radius": 0}}


def answer(high, wide, tap, sound, near=0.0, burst=(), over=None, foot=0.0, tags=()):
    """Tapped, it moves and sounds; with `near` also when a friend comes within so many metres. It hangs `foot` metres above the ground.

    `tap` is a clip of the model's own, or one of Props/Moves. `burst`: colours of the wool that flies up, so far `over` the ground.
    """
    return lambda name, model: _answer(name, model, _column(high, wide, foot), tap, sound, near, burst, over or high * .7, tags)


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
        moves = [{"type": "Animator", "Controller": model}] if own else [{"type": "ClipPlayer", "Automatic": "Idle"}] if motion_of(name) else []
        children.append({"name": "Root", "template": model} | ({"components": moves} if moves else {}))
    if near:
        close = NEAR | {"_enterVolume": {"type": "SphereBoundingVolume", "_radius": near}}
        parts += [{"type": "ProximityPropAnimation", **close, "_animator": "#", "_animation": tap}, {"type": "ProximityParticleHotspot", **close, "_particleAudioClipOneShot": f"Audio/SFX/{sound}"}]
    if tags:
        parts.append({"type": "GameObjectTags", "_tags": list(tags)})
    if burst:
        parts.append({"type": "TapPropParticles", "_particles": "#Burst"})
        children.append({"name": "Burst", "template": "Props/Burst", "position": [0, over, 0], "set": {":ParticleSystem": {"StartColors": list(burst)}}})
    return thing | ({"components": parts} if parts else {}) | {"children": children}


def seat(high, places=((0, 0),), before=(0, -.95), size=(.5, .9, .5), tap=""):
    """Friends sit down on it. `places`: (x, z) of each, or the names of joints that take them to and fro; `before`: where they step up to it.

    `tap` is a clip of the model's own that a tap plays, too.
    """
    return lambda name, model: _seat(name, model, high, places, before, size, tap)


def _seat(name, model, high, places, before, size, tap):
    moves = isinstance(places[0], str)
    seats = [] if moves else [{"name": f"Seat{i + 1}", "position": [x, high, z]} for i, (x, z) in enumerate(places)]
    parts = [{
        "type": "CharacterAnchorHotspotProp", "_hotspot": "#", "_navigationAnchor": "#Before", "_characterAnchors": [f"#{at}" for at in (places if moves else [one["name"] for one in seats])],
        "_anchoringAnimationDatas": [{"_anchoringAnimationClip": "Models/tansy:SitDown", "_deanchoringAnimationClip": "Models/tansy:GetUp"}], **({"_takesGuestsAlong": True} if moves else {})
    }, {"type": "Hotspot", **NEAR, "_startVolume": {"type": "SphereBoundingVolume", "_radius": 1.2}, "_enterVolume": {"type": "SphereBoundingVolume", "_radius": 2.5}},
        {"type": "BoxCollider", "Center": [0, size[1] / 2, 0], "Size": size}]
    root = {"name": "Root", "template": model}
    if tap:
        root["components"] = [{"type": "Animator", "Controller": model}]
        parts += [{"type": "KestryAnimator", "_defaultAnimations": [f"{model}:Idle"]}, {"type": "TapPropAnimation", "_animator": "#", "_tapAnimation": tap}, {"type": "TapPropAudio", "_audioClip": "Audio/SFX/Creak"}]
    return {"name": name, "active": False, "components": parts, "children": [root, {"name": "Before", "position": [before[0], 0, before[1]]}, *seats]}


def carried(high, wide=None, mass=1.0, bounce=.2):
    """Can be taken, put down and pushed about: round, or with a `wide` (x, z) a box."""
    return lambda name, model: _carried(name, model, high, wide, mass, bounce)


def _carried(name, model, high, wide, mass, bounce):
    collider = {"type": "BoxCollider", "Center": [0, high / 2, 0], "Size": [wide[0], high, wide[1]]} if wide else {"type": "SphereCollider", "Center": [0, high, 0], "Radius": high}
    parts = [{"type": "AdventureModeProp", "CheckForNearestPlacement": True, "OrientationResetMask": [0, 1, 0], "_placementIndicator": "#Spot", "_indicatorRenderer": "#Spot",
              "_validPlacementMaterial": "Props/SpotFree", "_invalidPlacementMaterial": "Props/SpotTaken"}, collider, {"type": "Rigidbody", "Mass": mass, "Bounce": bounce},
             {"type": "PropAudioReaction", "_playOnTap": True, "_onTapClip": ["Audio/SFX/Lift"], "_playOnRelease": True, "_onReleaseClip": ["Audio/SFX/PutDown"]}]
    return {"name": name, "active": False, "template": model, "components": parts, "children": [{"name": "Spot", "template": "Props/Spot"}]}


def _column(high, wide, foot):
    return {"type": "CapsuleCollider", "Center": [0, foot + high / 2, 0], "Radius": wide, "Height": max(high, 2 * wide)}


def write_answers(folder, things, model_of):
    """One template for each thing, by its name. Those that nobody makes any more go."""
    folder.mkdir(parents=True, exist_ok=True)
    for old in folder.glob("*.template.json"):
        old.unlink()
    for name, make in things.items():
        (folder / f"{name}.template.json").write_text(tidy(make(name, model_of(name))))
