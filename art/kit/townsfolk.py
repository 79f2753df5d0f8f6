"""Makes the looks of all townsfolk: coats, manes and clothes.

/usr/bin/python3 art/kit/townsfolk.py content        (needs python3-cairo)

A look is a line in LOOKS. Each part of a body has two templates: the part itself, and a proxy that attaches it to the body when it is shown.
"""
import json
import shutil
import sys
from pathlib import Path

import cairo

from interface import rgb

OUT = Path(sys.argv[1]) / "townsfolk"

# name: coat | mane and its two colours | tail | kerchief, wings or horn
LOOKS = {
    "Mare": {
        "Clover": ("B9D3B0", "pompoms", "pine", "coral", "tail_plume", None),
        "Peach": ("EDBBA6", "coils", "brick", "apricot", "tail_ribbons", None),
        "Oatcake": ("oat", "ribbons", "walnut", "birch", "tail_ribbons", "teal"),
        "Bluebell": ("C4DAE6", "feathers", "plum", "lilac", "tail_plume", "horn"),
        "Chestnut": ("B57F5C", "coils", "cream", "oat", "tail_plume", None),
        "Pebble": ("D9CFC4", "pompoms", "teal", "mint", "tail_plume", "coral"),
        "Rosehip": ("E8C9C4", "ribbons", "deep", "sea", "tail_ribbons", None),
        "Lark": ("E9DCC0", "feathers", "slate", "white", "tail_plume", "wings"),
    },
    "Stallion": {
        "Walnut": ("9A735B", "brush", "cream", "oat", "tail_plume", "teal"),
        "Fern": ("B4C290", "brush", "ink", "walnut", "tail_plume", None),
        "Dune": ("birch", "feathers", "deep", "sky", "tail_plume", None),
        "Cloud": ("D3DCE2", "brush", "brick", "coral", "tail_ribbons", None),
        "Barley": ("E5C48F", "coils", "walnut", "B98B62", "tail_plume", "deep"),
        "Heath": ("C9B0A8", "feathers", "pine", "leaf", "tail_plume", "horn"),
        "Biscuit": ("D9A981", "ribbons", "white", "cream", "tail_ribbons", None),
        "Puffin": ("B7C4CB", "feathers", "walnut", "white", "tail_plume", "wings"),
    },
}

# Quest givers have to stand out from the others, and from each other: their wool is dyed, each in a tone of its own.
ASKERS = {
    "Mare": {
        "Raspberry": ("D97C92", "ribbons", "cream", "white", "tail_ribbons", None),
        "Cornflower": ("7BA3D8", "pompoms", "honey", "apricot", "tail_plume", None),
        "Damson": ("96628A", "coils", "mint", "white", "tail_plume", None),
        "Juniper": ("4F8064", "feathers", "rose", "cream", "tail_ribbons", None),
    },
    "Stallion": {
        "Poppy": ("D8735E", "brush", "cream", "honey", "tail_plume", None),
        "Skipper": ("476A96", "feathers", "white", "coral", "tail_plume", None),
        "Cocoa": ("6B4636", "ribbons", "honey", "apricot", "tail_ribbons", None),
    },
}

# Residents of a location wear its clothes: a look from above, with a hat or a scarf instead of its extras.
AT_HOME = {
    "Gardeners": {"Clover": "straw_hat", "Peach": "straw_hat", "Pebble": "straw_hat", "Fern": "straw_hat", "Walnut": "straw_hat", "Biscuit": "straw_hat"},
    "SkyFolk": {"Bluebell": "scarf-coral", "Rosehip": "scarf-teal", "Lark": "scarf-honey", "Cloud": "scarf-coral", "Dune": "scarf-plum", "Puffin": "scarf-teal"}
}

KINDS = {"pompoms": "Mane", "brush": "Mane", "feathers": "Mane", "coils": "Mane", "ribbons": "Mane", "tail_plume": "Tail", "tail_ribbons": "Tail", "wings": "Wings", "horn": "Horn"}
PALE = "cream", "white", "oat", "birch"


def write(path, content):
    path = OUT / path
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_text(json.dumps(content, ensure_ascii=False) + "\n")


def title(name):
    return "".join(word.capitalize() for word in name.replace("-", "_").split("_"))


def ramp(light, dark):
    """A colour ramp: white wool gets the first colour, grey wool the second. Darker tones are in the shade."""
    name = f"{title(light)}{title(dark)}"
    picture = cairo.ImageSurface(cairo.FORMAT_RGB24, 64, 4)
    c = cairo.Context(picture)
    glide = cairo.LinearGradient(0, 0, 64, 0)
    for at, colour, shade in ((.4, dark, -.35), (.78, dark, 0), (.88, dark, 0), (.95, light, 0), (1, light, .04)):
        glide.add_color_stop_rgb(at, *rgb(colour, shade))
    c.set_source(glide)
    c.paint()
    path = OUT / "Textures" / "Townsfolk" / f"{name}.png"
    path.parent.mkdir(parents=True, exist_ok=True)
    picture.write_to_png(str(path))
    return f"Textures/Townsfolk/{name}"


def part(kind, model, cloth=None):
    """The template of a part. A mane with a kerchief is one part, since both are put on together."""
    name = f"{kind}{title(model)}{title(cloth or '')}"
    shown = {"name": name, "active": False, "template": f"Models/Crowd/{kind.lower()}-{model}", "components": [{"type": KINDS[model]}]}
    if model == "wings":
        shown["components"][0]["_wingTips"] = "#Tips"
        shown["children"] = [{"name": "Tips", "template": f"Models/Crowd/{kind.lower()}-wing_tips"}]
    if cloth == "straw_hat":
        shown["children"] = [{"name": "Hat", "template": f"Models/Crowd/{kind.lower()}-straw_hat"}]
    elif cloth:
        garment, tone = cloth.split("-") if "-" in cloth else ("kerchief", cloth)
        write(f"Townsfolk/Cloth/{title(tone)}.asset.json", {"type": "Material", "colors": {"_Cloth": hexed(tone)}})
        shown["children"] = [{"name": title(garment), "template": f"Models/Crowd/{kind.lower()}-{garment}",
                              "set": {":SkinnedRenderer": {"materials": [f"Townsfolk/Cloth/{title(tone)}"]}}}]
    write(f"Townsfolk/Parts/{name}.template.json", shown)
    write(f"Townsfolk/Worn/{name}.template.json", {"name": name, "components": [
        {"type": "CharacterAttachment", "_proxy": "#"},
        {"type": "GameObjectProxy", "_data": {"AssetReference": f"Townsfolk/Parts/{name}", "SerializeData": False}}]})
    return f"Townsfolk/Worn/{name}"


def paler(colour):
    return "".join(f"{round((v * .45 + w * .55) * 255):02X}" for v, w in zip(rgb(colour), rgb("cream")))


def hexed(colour):
    return "".join(f"{round(v * 255):02X}" for v in rgb(colour))


if OUT.exists():
    for folder in ("Townsfolk/Parts", "Townsfolk/Worn", "Townsfolk/Looks", "Townsfolk/Coats", "Townsfolk/Cloth", "Textures/Townsfolk"):
        shutil.rmtree(OUT / folder, ignore_errors=True)
groups = {group: [] for group in ("Everybody", "Askers", *AT_HOME)}
for kind in LOOKS:
    looks = LOOKS[kind] | ASKERS[kind]
    worn = [(name, "Askers" if name in ASKERS[kind] else "Everybody", extra) for name, (*_, extra) in looks.items()] + [(name, group, extra) for group, people in AT_HOME.items() for name, extra in people.items() if name in looks]
    for name, group, extra in worn:
        coat, mane, light, dark, tail, _ = looks[name]
        # The wool around the eyes is paler than the coat. The emblem has the colour of the mane.
        write(f"Townsfolk/Coats/{name}.asset.json", {"type": "Material", "colors": {"_Coat": hexed(coat), "_Mane": paler(coat), "_Cloth": hexed(dark if light in PALE else light)}})
        dye = ramp(light, dark)
        look = {"type": "TrotlingBodySettings", "IsMale": kind == "Stallion", "BodyMaterial": f"Townsfolk/Coats/{name}",
                "Mane": {"_attachment": part(kind, mane, None if extra in KINDS else extra), "_colorRamp": dye},
                "Tail": {"_attachment": part(kind, tail), "_colorRamp": dye}}
        if extra == "wings":
            look["Wings"] = {"_attachment": part(kind, "wings"), "_wingTipsColorRamp": dye}
        elif extra == "horn":
            look["Horn"] = {"_attachment": part(kind, "horn"), "_colorRamp": ramp("cream", "honey")}
        path = f"Townsfolk/Looks/{name}" if group not in AT_HOME else f"Townsfolk/Looks/{group}/{name}"
        write(f"{path}.asset.json", look)
        groups[group].append(path)
for group, people in groups.items():
    write(f"Townsfolk/{group}.asset.json", {"type": "NPCBodiesData", "_npcBodySettings": people})
