"""All items that a player can own: in which tray they are, which ones are there from the start, and what each gift contains.

python3 art/kit/items.py content        writes the configuration documents of the items

An item is identified by its id: its model is Models/Room/ID, a paint is Room/Paint/ID, its picture in the tray Room/Icons/ID.
The first items have classes in src/Vellox/Inventory/Catalogue. Others need none.
"""
import json
import sys
from hashlib import md5
from pathlib import Path

FRIENDS = "Tansy Garrow Wrenna Coralie Brisa".split()

# The contents of the trays, in this order.
FURNITURE = """Sofa_01 Sofa_02 Sofa_03 Armchair_01 LoungeChair_01 SpaChair_01 Stool_01 CoffeeTable_01 CoffeeTable_02 DiningTable_01 SideTable_01
    SideTable_02 FlowerTeaTable Credenza_01 FloorLamp_02 Telescope WrennaStatue_01 Plant_01 Plant_02 YogaMat_01 YogaMat_02""".split()
DECORATIONS = """DeskLamp_02 Lantern_01 Lantern_02 MagicLantern MusicPlayer_01 MusicPlayer_02 PlushiePigasus Towerstack Globe FruitBowl Plant_01
    Plant_02 Plant_03 Plant_04""".split()
COLOURS = {
    "White": "FFFDF6", "Blond": "F0D9A0", "Yellow": "F3CB62", "TansyOrange": "EDA245", "Orange": "F09A5B", "Salmon": "EE9A82",
    "Red": "B24A42", "DarkPink": "C9647A", "NeonPink": "EE7F95", "Pink": "E9989C", "LightPink": "F2C4C4", "BlushPink": "F3CFC6",
    "LightPurple": "B9A2CF", "Violet": "9C7FB8", "Purple": "7C4A6B", "DarkPurple": "5B3A5E", "DeepBlue": "2F5F83", "Blue": "4C93AE",
    "SkyBlue": "8CC3DC", "LightBlue": "AFD6E4", "Turquoise": "3C8F86", "Green": "74944E",
}
FAMILIES = "Dots Hearts Stars Stripes TripleStripes Chevrons Rainbows DotRainbows Botanicals BubbleDots BubbleLines NightSky".split()
PATTERNS = ["CLLR_WoodFloor", "CLLR_StoneFloor"] + [f"{family}_0{i}" for family in FAMILIES for i in (1, 2, 3)]

# Figures of the flight show (see art/kit/flightshow.py). These four are there from the start. The others follow one by one, the easy ones first.
FREE_MOVES = "Circle Waves Heart Loop".split()
MOVES = FREE_MOVES + "Zigzag S Horseshoe Spiral Crescent Star Loopdeloop Pillow Bow Squiggle Plus Rollercoaster".split()

START = """Sofa_01 CoffeeTable_01 SideTable_01 Stool_01 FloorLamp_02 YogaMat_01  FruitBowl Decor_Plant_01 Lantern_01 PlushiePigasus
    White Yellow TansyOrange Salmon Pink LightBlue Turquoise Green LightPurple  Dots_01 Stripes_01 Hearts_01 Stars_01 CLLR_WoodFloor
    CLLR_StoneFloor""".split()
SEVERAL = {"Furniture_Stool_01": 2, "Decor_Plant_01": 2}

# The first gift is a piece of furniture: soon afterwards, a tutorial opens that tray and tells the player that the new item is in it.
# Items that do something come first, then sets that suit each other. A gift with only a paint follows an item that can be painted.
GIFTS = """
    Telescope
    MusicPlayer_01
    MagicLantern
    SpaChair_01
    Sofa_03 Stripes_02
    SkyBlue
    Lantern_02 BubbleDots_02
    Rainbows_02 Orange
    FlowerTeaTable Botanicals_01
    Violet
    Globe Stars_02
    NightSky_02
    Furniture_Plant_02 Botanicals_02
    Dots_03
    LoungeChair_01 Chevrons_01
    LightPink
    DeskLamp_02 Dots_02
    Red TripleStripes_03
    Towerstack Rainbows_01
    Blue
    Sofa_02 Hearts_02
    DotRainbows_03
    MusicPlayer_02 BubbleLines_01
    Blond
    Armchair_01 TripleStripes_01
    DeepBlue BubbleLines_02
    Decor_Plant_03 Hearts_03
    NeonPink
    YogaMat_02 Stars_03
    Rainbows_03
    DiningTable_01 DotRainbows_01
    Purple
    WrennaStatue_01 NightSky_01
    Chevrons_03
    CoffeeTable_02 Chevrons_02
    BlushPink
    Furniture_Plant_01 DotRainbows_02
    BubbleDots_03
    SideTable_02 Stripes_03
    DarkPurple NightSky_03
    Credenza_01 TripleStripes_02
    BubbleLines_03
    Decor_Plant_04 BubbleDots_01
    DarkPink
    Decor_Plant_02 Botanicals_03
""".strip().splitlines()


def points(gifts):
    """The points for the next gift, if the player already has this many. A quest gives 20 points. After the last gift, the player earns cupcakes."""
    return 20 if gifts < 12 else 30 if gifts < 27 else 40


COLLECTIONS = {
    "Character": [f"Character_{name}" for name in FRIENDS],
    "Furniture": [f"Furniture_{name}" for name in FURNITURE],
    "Decoration": [f"Decor_{name}" for name in DECORATIONS],
    "Texture": [f"Colour_CLLR_{name}" for name in COLOURS] + [f"T_Pattern_{name}" for name in PATTERNS],
    "Move": MOVES,
}
ROOM = [item for name in ("Furniture", "Decoration", "Texture") for item in COLLECTIONS[name]]


def find(name):
    """The id of the item with this name."""
    found = [item for item in ROOM if item == name or item.split("_", 2 if item.startswith(("Colour", "T_")) else 1)[-1] == name]
    assert len(found) == 1, f"{name}: {found}"
    return found[0]


def guid(path):
    return md5(path.encode()).hexdigest()


# Saved games refer to these assets by GUIDs that are older than their paths.
OLDER = {
    "110d7d459ab6448eaad8cf72dcdbeb09": "Room/Paint/Colour_CLLR_TansyOrange", "2eddf66c92ced744eb47666faef4b007": "Room/Paint/T_Pattern_CLLR_WoodFloor",
    "898070ed8a6784fa9b8f12065bb63358": "Room/Items/Character_Garrow", "5438b8c7dc0934a64bc3c881e7e66db2": "Room/Items/Furniture_FloorLamp_02",
    "40acf7d18f9ed4876a517f9b0481ed41": "Room/Items/Decor_Towerstack"
}


def unlock_orders():
    orders = {find(name): 0 for name in START}
    for number, gift in enumerate(GIFTS, 1):
        for name in gift.split():
            assert orders.setdefault(find(name), number) == number, f"{name} comes twice"
    missing = [item for item in ROOM if item not in orders]
    assert not missing, f"add these to START or GIFTS: {missing}"
    return orders


def parameters(item, collection, orders):
    icon = f"Textures/FlightShow/Tokens/{item}" if collection == "Move" else f"Room/Icons/{item}"
    values = {"CollectionID": collection, "UnlockOrder": orders.get(item, 0), "IconGuid": guid(icon)}
    if collection in ("Furniture", "Decoration"):
        values["PreviewMeshGuid"] = guid(f"Models/Room/{item}")
    elif collection == "Move":
        values["PreviewMeshGuid"] = guid(f"FlightShow/Flown/{item}")
    return values


def documents():
    orders = unlock_orders() | {move: max(0, i - len(FREE_MOVES) + 1) for i, move in enumerate(MOVES)}
    definitions = {item: parameters(item, name, orders) for name, items in COLLECTIONS.items() for item in items}
    packs = {"CLLRRoomEditorRewards": ROOM, "CLLRFurnitureTray": COLLECTIONS["Furniture"], "CLLRDecorTray": COLLECTIONS["Decoration"],
             "CLLRPaintTray": COLLECTIONS["Texture"], "CharacterTray": COLLECTIONS["Character"],
             "FlightShowRewards": MOVES}
    rewards = [f"ShimmerReward{i + 1}" for i in range(len(GIFTS) + len(MOVES) - len(FREE_MOVES))] + ["CupcakeReward"]
    return {
        "ItemDefinitions": {"Parameters": definitions | {"Cupcake": {"CollectionID": "Cupcake"}}},
        "ItemPacks": {"Packs": [{"ID": name, "Items": {item: SEVERAL.get(item, 1) for item in items}} for name, items in packs.items()]},
        "ItemExchanges": {"Exchanges": []},
        "Rewards": {"Tables": {"Shimmer": [{"RewardID": name, "Threshold": points(gifts)} for gifts, name in enumerate(rewards)]}},
        "ItemPayoffTrayIcons": {item: "CLLR" for item in ROOM} | {move: "Move" for move in MOVES},
        "ItemTrayIconsOrder": COLLECTIONS,
    }


def text(value, depth=0):
    """Returns JSON with a line for each entry that contains others, and for each entry at the top, so that it can be read and compared."""
    inner = list(value.values()) if isinstance(value, dict) else value if isinstance(value, list) else []
    if not inner or depth and not any(isinstance(entry, (dict, list)) for entry in inner):
        return json.dumps(value)
    lines = [text(entry, depth + 1) for entry in inner]
    if isinstance(value, dict):
        lines = [f"{json.dumps(key)}: {line}" for key, line in zip(value, lines)]
    space = "\n" + "  " * depth
    left, right = "{}" if isinstance(value, dict) else "[]"
    return left + f"{space}  " + f",{space}  ".join(lines) + space + right


def write(path, document):
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_text(f"// Written by art/kit/items.py. Edit that script instead.\n{text(document)}\n")


if __name__ == "__main__":
    content = Path(sys.argv[1])
    write(content / "items" / "Catalogue.json", OLDER)
    for name, document in documents().items():
        write(content / ("shimmer" if name == "Rewards" else "items") / "Configs" / f"{name}.json", document)
