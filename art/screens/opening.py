"""Renders the pictures for the start of the game: the publisher's logo, the landing page, and the parts of the loading screen.

blender -b --python art/screens/opening.py -- content/opening/Textures/Opening [samples] [mark | bay | hill ...]
"""
import json
import sys
from math import cos, pi, sin
from pathlib import Path

HERE = Path(__file__).parent
sys.path.insert(0, str(HERE.parent / "kit"))
import bpy
import trotling
from clips import SHUT, clips
from places import balloon, cloud, tower
from seaside import *
from mathutils import Vector
from mathutils.bvhtree import BVHTree
from studio import Studio, posed

FONT = HERE.parents[1] / "content/looks/Fonts/Hopround-ExtraBold.ttf"


def hero(name, clip, time, change=None):
    """One of the five friends at a moment of a clip. `change` rotates single bones further."""
    build, shape = trotling.hero(trotling.HEROES[name])
    seconds, pose = clips(build)[clip]
    now = pose(time * seconds)
    for bone, turn in (change or {}).items():
        old, move = now.get(bone, ((0, 0, 0), (0, 0, 0)))
        now[bone] = tuple(a + b for a, b in zip(old, turn)), move
    return posed(build, shape, now)


def greeting(side="R", out=112, forward=-20):
    """A pose that waves with a front hoof."""
    sign = 1 if side == "R" else -1
    return {f"arm.{side}": (forward, sign * out, 0), f"hoof.{side}": (0, sign * 24, 0), "head": (-4, sign * -8, 0)}


# ---- the publisher's logo: a felt kestrel on a spool ---------------------------------------------------------


def letters(text, size, thick, colour, surface=FELT, grow=0):
    """Letters cut from felt. `grow` makes them larger all around, or smaller if it is negative."""
    line = bpy.data.curves.new("Words", "FONT")
    line.body, line.font, line.size, line.extrude = text, bpy.data.fonts.load(str(FONT)), size, thick / 2
    line.bevel_depth, line.bevel_resolution, line.align_x, line.resolution_u = max(thick * .22, grow), 3, "CENTER", 10
    line.offset = min(grow, 0)
    thing = bpy.data.objects.new("Words", line)
    bpy.context.scene.collection.objects.link(thing)
    mesh = bpy.data.meshes.new_from_object(thing.evaluated_get(bpy.context.evaluated_depsgraph_get()))
    mesh.calc_loop_triangles()
    shape = Shape([v.co[:] for v in mesh.vertices], [t.vertices[:] for t in mesh.loop_triangles], colour, surface)
    bpy.data.objects.remove(thing)
    return shape.turn(x=90)


def kestrel():
    """Round as a ball of wool: a honey back, a cream front, a button for an eye."""
    lumps = [
        Lump((0, 0, .62), .56, colour="E79A4E", squash=(1.02, .95, 1)),
        Lump((0, -.08, 1.12), .40, colour="8795A3", squash=(1.05, 1, .92))
    ]
    body = felt(lumps, .05, .06).paint("cream", ((0, -.48, .52), (.40, .40, .46)),
                                       .06).paint("cream", ((0, -.46, 1.02), (.29, .30, .17)), .05)
    beak = lathe([(.085, 0), (.075, .06), (.03, .15), (0, .18)], "honey", ENAMEL, 12).turn(x=104).move(0, -.44, 1.10)
    eyes = []
    for x in (-1, 1):
        spot, = drape(body, [(x * .21, -.6, 1.20)], .012)
        eyes += [
            ball(.062, "ink", ENAMEL, 14).scale(.85, .6, 1).turn(z=x * 22).move(*spot),
            ball(.016, "white", GLOW, 8).move(spot[0] - .018, spot[1] - .045, spot[2] + .024)
        ]
    half = curve([(0, .32, 0), (.17, .27, 0), (.25, .04, 0), (.16, -.26, 0), (0, -.46, 0)], 5)[:, :2].tolist()
    wings = []
    for x in (-1, 1):
        wing = join(cutout(half + [(-a, b) for a, b in half[1:-1][::-1]], .07, "C46E3D", FELT, .025), [
            cutout(disc(.035, a, b, 12), .10, "ink", FELT, .01)
            for a, b in ((0, .1), (-.08, -.05), (.08, -.05), (0, -.2))
        ])
        wings.append(wing.scale(1.15).turn(z=x * 66).turn(y=x * -16).move(x * .55, -.08, .68))
    chest = stitches(drape(body, [(0, -.9, z) for z in np.linspace(.92, .26, 8)], .014), "D9844C", .06, .016)
    tuft = felt(lock([(0, .02, 1.44), (.02, .06, 1.56), (.10, .12, 1.62)], (.07, .055, .02), "E79A4E"), .035, .01)
    tail = [
        box(.17, .07, .52, ("C46E3D", "E79A4E")[i % 2], FELT, .03,
            2).move(0, 0, -.52).turn(y=-i * 12, x=-28).move(0, .42, .42) for i in (-1, 0, 1)
    ]
    feet = [
        join([ball(.05, "honey", ENAMEL, 10).scale(.8, 1.5, .8).move(a, -.05, 0)
              for a in (-.06, .0, .06)]).move(x * .16, -.18, .08) for x in (-1, 1)
    ]
    return join(body, tuft), join(beak, eyes, wings, chest, tail, feet)


def spool():
    """A wooden spool of coral thread."""
    ends = lathe([(.62, 0), (.68, .03), (.68, .13), (.60, .17)], "birch", WOOD, 40)
    thread = [
        lathe([(.50, .17 + i * .058), (.545, .199 + i * .058), (.50, .228 + i * .058)],
              mix("coral", "brick", i % 3 * .12), FELT, 40) for i in range(10)
    ]
    path = curve([(.5, -.15, .3), (.78, -.45, .06), (1.15, -.35, .03), (1.42, -.55, .03), (1.25, -.8, .03),
                  (.95, -.72, .03), (1.1, -.5, .04), (1.75, -.48, .03)], 8)
    return join(ends, ends.copy().move(0, 0, .74), thread, tube(path, .032, "coral", FELT, 8))


def block(letter, tone, size=.50):
    """A toy brick with a letter on its face."""
    face = letters(letter, .62, .03, tone, PAPER)
    low, high = face.verts.min(axis=0), face.verts.max(axis=0)
    face.move(*(-(low + high) / 2)).move(0, -size / 2 - .008, size / 2)
    frame = [box(size * .96, .03, .045, tone, WOOD, .012).move(0, -size / 2, z) for z in (.02, size - .066)]
    frame += [
        box(.045, .03, size * .90, tone, WOOD, .012).move(x, -size / 2, .03)
        for x in (-size / 2 + .033, size / 2 - .033)
    ]
    lid = box(size * .72, size * .72, .03, tone, WOOD, .012).move(0, 0, size - .012)
    return join(box(size, size, size, mix("birch", "cream", .55), WOOD, .05, 3), face, frame, lid)


def mark(folder, fine):
    """A felt kestrel on a spool of thread, behind six toy bricks with the studio's name."""
    studio = Studio(sun_direction=(-.3, -.75, 1.4), soft=8)
    body, rest = kestrel()
    studio.add(body.move(0, 0, .95), wool=130000, length=.035)
    studio.add(rest.move(0, 0, .95))
    studio.add(spool())
    tones, turns = ("coral", "honey", "teal", "sea", "plum", "apricot"), (7, -4, 3, -6, 4, -8)
    studio.add(
        join([
            block(letter, tone).turn(z=turn).move((i - 2.5) * .575, -1.02 - .04 * (i % 2))
            for i, (letter, tone, turn) in enumerate(zip("Kestry", tones, turns))
        ]))
    studio.add(lathe([(3.4, -.02), (3.4, 0)], "white", PAPER, 48)).is_shadow_catcher = True
    studio.take(folder / "SplashMark.png", (960, 960), (0, -13, 4.2), (0, 0, 1.12), lens=17.6, samples=fine, clear=True)


# ---- the landing page: a paper theatre, whose parts the game moves --------------------------------------------

EYE, LOOK, LENS, SIZE = (0, -15.5, 1.75), (0, 0, .80), 13.2, (2560, 1080)
SEA = -1.7
NAME = ("T", "coral"), ("r", "teal"), ("o", "honey"), ("t", "plum"), ("l", "sea"), ("i", "coral"), ("n", "moss"), (
    "g", "apricot"), ("s", "teal")


class Stage(Studio):
    """Renders single parts of a scene in the light and shade of all others, and saves their positions in the picture."""

    def __init__(self, folder, fine):
        super().__init__(sun="FFE9C4", sky="C9CCF0", ground="D3AE92", sun_direction=(-.75, -.95, .95), soft=4, power=1.12)
        self.folder, self.fine = folder, fine
        self.list = HERE / "landing.json"
        self.spots = json.loads(self.list.read_text()) if self.list.exists() else {}
        up = (Vector(EYE) - Vector(LOOK)).to_track_quat("Z", "Y").to_matrix().transposed()
        self.view = np.array(up)

    def pixel(self, points):
        """The positions of points in the picture, relative to its middle: to the right and up."""
        seen = (np.asarray(points, float).reshape(-1, 3) - EYE) @ self.view.T
        return seen[:, :2] / -seen[:, 2:] * (SIZE[1] / 2 / np.tan(np.radians(LENS / 2)))

    def piece(self, name, things, joint=None, around=14, low=None, wide=SIZE[0], full=False):
        """Renders a part. `joint` is the point around which the game rotates it. `low` is the lower edge of the picture, if the part continues below."""
        for thing in self.scene.objects:
            if thing.type == "MESH":
                thing.visible_camera = thing in things or thing.is_holdout
        corners = self.pixel(np.concatenate([[v.co[:] for v in thing.data.vertices] for thing in things]))
        size = np.array([wide + wide % 2, SIZE[1]])
        first = np.floor(np.maximum(corners.min(axis=0) - around, -size / 2)).astype(int)
        last = np.ceil(np.minimum(corners.max(axis=0) + around, size / 2)).astype(int)
        if low is not None:
            first[1] = int(low)
        if full:
            first, last = -size // 2, size // 2
        render = self.scene.render
        render.use_border = render.use_crop_to_border = True
        render.border_min_x, render.border_min_y = (first + size / 2 + .01) / size
        render.border_max_x, render.border_max_y = (last + size / 2 + .01) / size
        self.take(self.folder / f"{name}.png", tuple(map(int, size)), EYE, LOOK, lens=LENS, samples=self.fine, clear=not full or name != "LandingBay")
        middle = (first + last) / 2
        turn = middle if joint is None else self.pixel(joint)[0]
        self.spots[name] = [round(float(n), 1) for n in (*middle, *turn)]
        self.list.write_text("{\n" + ",\n".join(f"  {json.dumps(key)}: {spot}" for key, spot in sorted(self.spots.items())) + "\n}\n")


def on(land, x, y):
    """The height of the land at a position."""
    place, *_ = BVHTree.FromPolygons(land.verts.tolist(), land.faces.tolist(),
                                     all_triangles=True).ray_cast(Vector((x, y, 50)), Vector((0, 0, -1)))
    return place[2] if place else SEA


def rows_of_waves():
    """Yields the sea of a toy theatre: upright paper waves, one behind the other, with their distances."""
    y = 19.0
    for i in range(17):
        wide, far = (y + 16) * .30 + 2, (y - 19) / 75
        edge = [(x, SEA + .30 * (1 - abs(sin(pi * (x / 1.9 + i * .37)))) ** 1.3) for x in np.arange(wide, -wide, -.1)]
        tone = rgb("86CBC9") * (1 - far) + rgb("5C9FBE") * far if i % 2 else rgb("74BFC4") * (1 -
                                                                                              far) + rgb("6FAEC6") * far
        rim = [(x, z - .08 - far * .05) for x, z in edge[::-1]]
        yield y, join(
            cutout([(-wide, SEA - 3), (wide, SEA - 3)] + edge, .10, tone, PAPER, 0).move(0, y),
            cutout(edge + rim, .06, mix(tone, "white", .42), PAPER, 0).move(0, y - .07))
        y *= 1.095


def bay(folder, fine):
    """Everything behind the hill: paper sky, the sea, and the town across the water."""
    stage, sky = Stage(folder, fine), []
    for i, (z, tone, bump) in enumerate(
        ((40, "9CCBE4", 0), (9.4, "B4D8E8", .9), (6.2, "CBE3E6", .8), (3.6, "F5E7CF", .7), (1.3, "FBD9BE", .5))):
        edge = [(x, z + bump * (abs(sin(x * .21 + i * 1.9)) + .4 * abs(sin(x * .5 + i))))
                for x in np.arange(45, -45.1, -.5)]
        sky.append(cutout([(-45, -8), (45, -8)] + edge, .1, tone, PAPER, 0).move(0, 112 - i * 1.2))
    sky = join(sky)
    sky.normals[:] = np.array([.05, -.95, .3])  # lit as if it leaned back a little
    back = [stage.add(sky)]
    back.append(
        stage.add(
            join(
                cutout(disc(2.9, 0, 0, 60), .2, "F5BE74", GLOW, 0),
                cutout(disc(2.2, 0, 0, 60), .5, "FFF0C0", GLOW, 0)).move(-13.4, 106.9, .9)))
    rows = [(y, stage.add(row)) for y, row in rows_of_waves()]
    near = [row for row in rows if row[0] < 49]
    back += [thing for y, thing in rows if y >= 49]

    right = felt([
        Lump(place, 1, colour=tone, squash=size)
        for tone, size, place in (("B4CE78", (9.5, 5, 2.3), (18.5, 62, SEA - .6)),
                                  ("A3C46B", (7, 4, 1.5), (12.5, 57, SEA - .5)), ("EBD6A2", (6.5, 3.4, .75),
                                                                                  (9.6, 53, SEA - .3)))
    ], .55, .15)
    left = felt([
        Lump(place, 1, colour=tone, squash=size)
        for tone, size, place in (("BCD384", (9, 5, 2.5), (-20, 66, SEA - .6)), ("EBD6A2", (8, 3.2, .8),
                                                                                 (-14.5, 60, SEA - .35)))
    ], .55, .15)
    back.append(stage.add(join(right, left)))

    def put(land, make, size, x, y, turn=0, *look):
        return make(*look).scale(size).turn(z=turn).move(x, y, on(land, x, y) - .05)

    walls = ("FBE0BC", "coral", "teal"), ("CBE6DA", "deep", "coral"), ("FAD0BE", "teal",
                                                                       "honey"), ("F4E3C4", "honey",
                                                                                  "sea"), ("E6DAF0", "plum",
                                                                                           "honey"), ("F7EBD3", "coral",
                                                                                                      "sea")
    spots = (11, 55, 8), (13.5, 56, 2), (16.2, 57, -6), (12.7, 59, 6), (15.2, 60, 0), (18.4, 60.5, -8), (20.2, 58, -10)
    back.append(
        stage.add(
            join([
                put(right, house, .78, x, y, turn, 2.9, 2.2, 1.9 + .5 * (i % 2), *walls[i % 6])
                for i, (x, y, turn) in enumerate(spots)
            ])))
    back.append(stage.add(put(right, lighthouse, .74, 8.3, 52.6)))
    back.append(
        stage.add(
            join([
                put(right, tree, .9, x, y, 0, 3)
                for x, y in ((10.2, 57.4), (15.5, 63), (19.6, 61), (12.3, 62), (21.4, 60))
            ] + [put(left, tree, .9, x, y, 0, 3) for x, y in ((-18, 65), (-20.5, 66), (-23, 65))])))
    back.append(
        stage.add(
            join([
                put(left, make, size, x, y, turn, *look)
                for make, size, x, y, turn, look in ((bathing_hut, .95, -14.6, 60.6, 6,
                                                      ("coral", "brick", "teal",
                                                       "fish")), (bathing_hut, .95, -12.2, 60.4, -4,
                                                                  ("sea", "deep", "honey",
                                                                   "star")), (parasol, .95, -10.2, 59.2, 10, ()),
                                                     (palm, .95, -16.9, 60.4, 10, ()), (parasol, .9, -17.6, 58.8, 0,
                                                                                        ("teal", )))
            ])))
    heights = join(cloud(7, 4, 2),
                   tower(2.4, "cream", "lilac").move(-1.1, .6, .05),
                   tower(1.7, "F9D8CC", "sea", .75).move(1.2, .3, .05),
                   tower(1.2, "DDEBF0", "coral", .6).move(.1, -.6, .05))
    afloat = {"Heights": stage.add(heights.scale(.74).move(14.6, 74, 3.7))}
    for i, (x, y, z, w) in enumerate(((20.5, 84, 4.2, 6), (-17, 88, 5.8, 8), (-13.2, 92, 3.6, 5), (6.6, 88, 2.3, 5))):
        afloat[f"Cloud{i + 1}"] = stage.add(cloud(w, w * .5, i).scale(1, .5, .8).move(x, y, z))
    afloat["Balloon"] = stage.add(balloon("coral").scale(.95).move(-12.3, 62, 2.2))
    for i, (x, y, turn, size, tone) in enumerate(((-5.4, 33, 58, 1.0, "coral"), (-9, 45, 62, 1.1, "teal"), (3.0, 48, -60, 1.1, "honey"),
                                                  (10.2, 36, -62, 1.0, "sea"))):
        afloat[f"Boat{i + 1}"] = stage.add(boat(tone).scale(size).turn(z=turn).move(x, y, SEA - .12))
    for name, thing in afloat.items():
        middle = np.mean([v.co[:] for v in thing.data.vertices], axis=0)
        stage.piece("Landing" + name, [thing], (middle[0], middle[1], SEA) if "Boat" in name else None)
    for i, (y, row) in enumerate(near):
        hidden = stage.pixel((0, near[i - 1][0], SEA))[0][1] - 16 if i else -450  # hidden by the next row, or by the hill
        stage.piece(f"LandingWave{i + 1:02}", [row], around=4, low=hidden, wide=SIZE[0] + 80)
    stage.piece("LandingBay", back, full=True)


def title(folder, fine):
    """The game's name, cut from felt letter by letter."""
    stage, x = Stage(folder, fine), 0
    cut = []
    for letter, tone in NAME:
        face = letters(letter, .80, .12, tone, grow=-.026)
        wide = np.ptp(face.verts[:, 0])
        face.move(x + wide / 2 - (face.verts[:, 0].min() + wide / 2))
        cut.append((letter, face, x + wide / 2))
        x += wide + .13
    things = []
    for i, (letter, face, middle) in enumerate(cut):
        bend = (middle - x / 2) / x
        rim = letters(letter, .80, .01, "cream", grow=.058)
        rim.move(face.verts[:, 0].mean() - rim.verts[:, 0].mean(), .08)
        whole = join(rim, face).turn(z=0).move(-middle).turn(y=bend * 16 + (3, -4, 2)[i % 3]).move(middle - x / 2, -.4, 1.92 - .55 * bend * bend)
        things.append((f"LandingLetter{i + 1}", stage.add(whole, wool=9000, length=.008, seed=i + 1), (middle - x / 2, -.4, 1.92)))
    for name, thing, joint in things:
        stage.piece(name, [thing], joint)


FRIENDS = (  # name, x, y, rotation, waving hoof
    ("coralie", -1.80, -.05, 12, "R"), ("garrow", -.98, .95, 8, None), ("tansy", .0, 1.35, 0, "R"),
    ("brisa", .98, .95, -10, "L"), ("wrenna", 1.78, -.05, -14, "L"))


def hill_height(x, y):
    return -.035 * x * x - .050 * (y - 1.2) ** 2 + .02 * sin(x * 2 + y)


def part_of(shape, weight, low, high=2):
    """The faces whose vertices depend on certain bones by more than `low` and less than `high`."""
    share = weight[shape.faces].mean(axis=1)
    out = shape.copy()
    out.faces = shape.faces[(share > low) & (share < high)]
    used = np.unique(out.faces)
    new_index = np.zeros(len(shape.verts), int)
    new_index[used] = np.arange(len(used))
    out.faces = new_index[out.faces]
    for name in Shape.PER_VERTEX:
        setattr(out, name, getattr(out, name)[used])
    out.weights = {bone: amount[used] for bone, amount in out.weights.items()}
    return out


def friends(folder, fine):
    """The hill, and each of the five friends in parts: body, waving leg, ears, and a head that looks, blinks or laughs."""
    stage = Stage(folder, fine)
    ground = sheet([[(x, y, hill_height(x, y)) for x in np.arange(-9, 9.1, .2)] for y in np.arange(-8, 4.1, .2)],
                   "A5C763", FELT)
    ground.colours = np.clip(
        ground.colours * (1 + .05 * np.sin(ground.verts[:, :1] * 1.3 + 2 * np.sin(ground.verts[:, 1:2] * .9))) * .88, 0,
        1)
    hill = [stage.add(ground, wool=540000, length=.055)]
    chance, blooms = random.Random(8), []
    for _ in range(110):
        x, y = chance.uniform(-4.6, 4.6), chance.uniform(-3.4, 1.6)
        if abs(x) < 2.35 and y > -1.0 or abs(x) < 1.35:
            continue
        blooms.append(
            flower(chance.choice(("coral", "cream", "rose", "honey", "lilac")),
                   chance.uniform(.12, .26)).scale(.95).turn(z=chance.uniform(-40, 40)).move(x, y, hill_height(x, y)))
    hill.append(stage.add(join(blooms)))
    hill.append(
        stage.add(join([
            bush(s, "moss", tone).move(x, y,
                                       hill_height(x, y) - .05)
            for x, y, s, tone in ((-2.95, .9, .62, "rose"), (-3.7, .3, .5, "cream"), (2.95, .9, .6, "honey"),
                                  (3.7, .4, .62, "coral"))
        ]),
                  wool=60000,
                  length=.03))

    def stand(shape, x, y, turn):
        return shape.turn(z=turn).move(x, y, hill_height(x, y) + .01)

    five, whole = [], []
    for name, x, y, turn, hoof in FRIENDS:
        build, rest = trotling.hero(trotling.HEROES[name])
        now = clips(build)["Idle"][1](.1)
        for bone, more in (greeting(hoof, 106, -14) if hoof else {"head": (10, 0, 0)}).items():
            old, move = now.get(bone, ((0, 0, 0), (0, 0, 0)))
            now[bone] = tuple(a + b for a, b in zip(old, more)), move
        blinking = now | {"eyes": SHUT}
        laughing = blinking | {"jaw": ((20, 0, 0), (0, 0, 0))}
        calm, blink, glad = (stand(posed(build, rest, pose), x, y, turn) for pose in (now, blinking, laughing))
        joints = {bone: stand(posed(build, dot(build, bone), now), x, y, turn).verts[0]
                  for bone in ("neck", "head", "ear.L", "ear.R", "arm.L", "arm.R")}
        five.append((name.title(), calm, blink, glad, hoof, joints))
        whole.append(stage.add(calm))
    stage.piece("LandingHill", hill, full=True)

    stage.fine = int(fine * 2.5)  # single hairs are thinner than a pixel
    hill[0].is_holdout = True  # the grass hides the hooves
    for number, (name, calm, blink, glad, hoof, joints) in enumerate(five):
        whole[number].hide_render = True
        none = np.zeros(len(calm.verts))
        head = sum(calm.weights[bone] for bone in ("head", "jaw", "mouth", "eyes"))
        ears = {side: calm.weights[f"ear.{side}"] for side in "LR"}
        arm = calm.weights[f"arm.{hoof}"] + calm.weights[f"hoof.{hoof}"] if hoof else none
        above = head + ears["L"] + ears["R"]
        area = len(part_of(calm, none, -1).faces)

        def take(piece, shape, joint, *shades):
            thing = stage.add(shape, wool=int(150000 * len(shape.faces) / area), length=.02, seed=number + 1)
            others = [stage.add(other) for other in shades if len(other.faces)]
            stage.piece(f"Landing{name}{piece}", [thing], joint)
            for gone in (thing, *others):
                bpy.data.objects.remove(gone)

        body = part_of(calm, np.maximum(above, arm), -1, .8)
        take("", body, joints["neck"] * (1, 1, 0) + (0, 0, hill_height(*joints["neck"][:2])), part_of(calm, above, .95))
        hill[0].is_holdout = False
        if hoof:
            take("Leg", part_of(calm, arm, .3), joints[f"arm.{hoof}"])
        for side in "LR":
            take(f"Ear{side}", part_of(calm, ears[side], .5), joints[f"ear.{side}"], part_of(calm, ears[side], -1, .5))
        for look, shape in (("Head", calm), ("Blink", blink), ("Laugh", glad)):
            take(look, part_of(shape, head, .3), joints["head"], part_of(shape, head, -1, .2))
        hill[0].is_holdout = True
        whole[number].hide_render = False


def dot(build, bone):
    """A point that follows the joint of a bone."""
    out = Shape([build.joint(bone)] * 3, [(0, 1, 2)], normals=[(0, 0, 1)] * 3)
    out.weights = {bone: np.ones(3)}
    return out


# ---- the loading screen: paper waves rise, and a toy boat rocks on them --------------------------------------


def wave_strip(folder, fine):
    """Three strips of waves that repeat sideways. Each hides what is below the crests of the one behind."""
    for name, tone, seam, phase in (("Deep", "4A8FAE", "8FC6D4", 0), ("Sea", "66AFC0", "B4DFE0", 1), ("Mint", "97D2CD",
                                                                                                      "E2F5EE", 2)):
        studio = Studio(sun_direction=(-.5, -.8, 1.2), soft=10)
        wide, high, top = 30.0, 5.0, 4.15
        edge = [(x, top + .62 * (1 - abs(sin(pi * (x / 3 + phase * .31)))) ** 1.25)
                for x in np.arange(wide / 2 + 1, -wide / 2 - 1, -.05)]
        card = cutout([(-wide / 2 - 1, -1), (wide / 2 + 1, -1)] + edge, .16, tone, PAPER, .03)
        rim = cutout(edge + [(x, z - .20) for x, z in edge[::-1]], .10, mix(tone, "white", .78), PAPER,
                     .02).move(0, -.12)
        sewn = stitches([(x, -.10, z - .50) for x, z in edge[::-1][::7]], seam, .24, .030)
        studio.add(join(card, rim, sewn))
        studio.take(folder / f"LoadingWave{name}.png", (2250, 375), (0, -40, high / 2 + 6), (0, 0, high / 2),
                    samples=max(24, fine // 2),
                    clear=True,
                    flat=high)


def little_boat(folder, fine, friend="tansy"):
    """A friend in a toy boat with a stitched sail."""
    studio = Studio(sun_direction=(-.6, -.9, 1.1), soft=8)
    shape, _ = hull(2.5, .66, "coral")
    mast = tube([(.12, .02, .2), (.12, .02, 2.72)], .05, "walnut", WOOD, 10)
    cloth = both(
        sheet([[(.17 + x * (1 - t) * 1.12, -.12 * sin(x * pi) * (1 - t), .95 + t * 1.62) for x in np.linspace(0, 1, 9)]
               for t in np.linspace(0, 1, 10)], "cream", FELT))
    sewn = stitches([(.25, -.05, 1.03), (.72, -.13, 1.03), (1.1, -.06, 1.03), (.75, -.10, 1.55), (.28, -.05, 2.22),
                     (.25, -.05, 1.03)], "coral", .09, .016)
    studio.add(join(shape.turn(z=-72), mast, cloth, sewn, flag(.5, "teal", .4).move(.12, .02, 2.55)))
    studio.add(hero(friend, "Idle", .1, greeting("R", 106, -14)).scale(1.05).turn(z=12).move(-.62, -.10, .40),
               wool=140000,
               length=.018)
    name = "" if friend == "tansy" else friend.capitalize()
    studio.take(folder / f"LoadingBoat{name}.png", (640, 640), (0, -12, 2.6), (0, 0, 1.50), lens=17, samples=fine, clear=True)


def other_boats(folder, fine):
    for friend in ("garrow", "wrenna", "coralie", "brisa"):
        little_boat(folder, fine, friend)


JOBS = {"mark": mark, "bay": bay, "title": title, "friends": friends, "waves": wave_strip, "boat": little_boat, "boats": other_boats}

if __name__ == "__main__":
    folder, *names = sys.argv[sys.argv.index("--") + 1:]
    folder = Path(folder)
    folder.mkdir(parents=True, exist_ok=True)
    fine = int(next((name for name in names if name.isdigit()), 160))
    for name in [name for name in names if not name.isdigit()] or JOBS:
        JOBS[name](folder, fine)
