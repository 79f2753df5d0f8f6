"""Clouds to walk on, the ropes between them, and the island far below."""
from math import cos, pi, sin

from ground import inside, loop
from motion import MOTIONS, sway
from props import *

WOOL = "F6F1F8"
TINTS = "F8F3F8", "EFE6F6", "FBECEA", "E6EEF8", "F8F3F8", "F3E8F2"  # white that leans to lilac, rose or sky


class Plateau(Lump):
    """A thick slab with round edges; its top lies at height 0. `holes` are loops like the outline."""

    def __init__(self, outline, thick=1.1, soft=.4, holes=(), colour=WOOL):
        super().__init__((0, 0, -thick / 2), thick / 2, colour=colour)
        self.outline, self.holes, self.thick, self.soft = np.array(outline), [np.array(hole) for hole in holes], thick, soft

    def distance(self, points):
        flat = edge_distance(points[:, :2], self.outline)
        for hole in self.holes:
            flat = np.maximum(flat, -edge_distance(points[:, :2], hole))
        beside, above = flat + self.soft, np.abs(points[:, 2] + self.thick / 2) - self.thick / 2 + self.soft
        return np.hypot(np.maximum(beside, 0), np.maximum(above, 0)) + np.minimum(np.maximum(beside, above), 0) - self.soft

    def bounds(self, margin):
        (x0, y0), (x1, y1) = self.outline.min(axis=0), self.outline.max(axis=0)
        return np.array([x0 - margin, y0 - margin, -self.thick - margin]), np.array([x1 + margin, y1 + margin, margin])


def edge_distance(points, outline):
    """Distance from a loop in metres, negative inside it."""
    out = np.full(len(points), np.inf)
    for a, b in zip(outline, np.roll(outline, -1, axis=0)):
        edge = b - a
        share = np.clip((points - a) @ edge / max(edge @ edge, 1e-9), 0, 1)
        out = np.minimum(out, np.linalg.norm(points - a - share[:, None] * edge, axis=1))
    return np.where(inside(points, outline), -out, out)


def cloud_island(outline, holes=(), gates=(), seed=0, cell=.36):
    """A flat-topped cloud within puffs of wool. The puffs stay low at the `gates`, where bridges begin."""
    chance, edge = random.Random(seed), loop(outline, .2)
    holes = [loop(hole, .2) for hole in holes]
    lumps, far = [Plateau(edge[::3], 1.15, .42, [hole[::3] for hole in holes])], 0

    def outwards(i, line):
        along = line[(i + 2) % len(line)] - line[i - 2]
        return np.array([along[1], -along[0]]) / np.linalg.norm(along)

    i = 0
    while i < len(edge) - 3:  # a garland of puffs, large and small by turns
        size = chance.choice((.52, .62, .74, .9, 1.08))
        place, out = edge[i], outwards(i, edge)
        low = any(math.dist(place + out * .3, gate) < 1.9 for gate in gates)
        rise = -size - .14 if low else -.5 * size - chance.uniform(.02, .2)
        lumps.append(Lump((*(place + out * size * .42), rise), size, colour=chance.choice(TINTS)))
        i += round(size * 1.18 / .2)
    i = chance.randrange(4)
    while i < len(edge) - 4:  # and below it the belly
        size = chance.uniform(.8, 1.3)
        lumps.append(Lump((*(edge[i] - outwards(i, edge) * .35), -1.25 - .35 * size), size, squash=(1, 1, .85), colour=chance.choice(TINTS)))
        i += round(size * 1.5 / .2)
    for hole in holes:
        for i in range(0, len(hole) - 1, 3):
            lumps.append(Lump((*(hole[i] - outwards(i, hole) * .10), -.36), .33, colour=chance.choice(TINTS)))
    cloud = felt(lumps, cell, .09)
    flat = edge_distance(cloud.verts[:, :2], edge)
    for hole in holes:
        flat = np.maximum(flat, -edge_distance(cloud.verts[:, :2], hole))
    high = cloud.verts[:, 2]
    share = np.clip((-flat - .12) / .35, 0, 1) * (high > -.3)  # level where characters walk
    cloud.verts[:, 2] = high * (1 - share)
    cloud.normals = cloud.normals * (1 - share[:, None]) + np.array([0, 0, 1]) * share[:, None]
    cloud.normals /= np.linalg.norm(cloud.normals, axis=1, keepdims=True)
    x, y = cloud.verts[:, 0], cloud.verts[:, 1]
    for tint, phase in (("DACBF0", 0), ("CBE2F5", 2.1), ("FBDDD3", 4.4)):  # soft patches of colour
        patch_ = np.sin(x * .42 + phase + 1.3 * np.sin(y * .33 + phase)) * np.sin(y * .5 - phase + np.sin(x * .27))
        cloud.colours += (rgb(tint) - cloud.colours) * (np.clip(patch_ * 1.6 - .35, 0, .85) * share)[:, None]
    return cloud.fade("BDA9D8", -.3, -2.1, .8)


def stepping_stones(line, seed=0):
    """Felt discs that show where to walk."""
    chance, path = random.Random(seed), curve([(x, z, 0) for x, z in line], 20)[:, :2]
    distances = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(path, axis=0), axis=1))])
    disc_ = lathe([(.36, -.04), (.36, .012), (.31, .022)], "white", FELT, 12)
    tones = "F7E8CF", "E9D8EC", "D8E7F1", "F6DCDC", "FBF3E2"
    return [disc_.copy().paint(tones[(i * 3 + seed) % 5]).scale(chance.uniform(.85, 1.2), chance.uniform(.8, 1.05), 1).turn(z=i * 47)
            .move(np.interp(at, distances, path[:, 0]) + chance.uniform(-.08, .08), np.interp(at, distances, path[:, 1]) + chance.uniform(-.08, .08)) for i, at in enumerate(np.arange(.3, distances[-1], .84))]


def windmill(x, z, radius=2.5):
    """A toy windmill that is sewn into the square. The wind has bent its sails round: without points, it isn't mistaken for the star above quest givers."""
    out, t = [], np.sin(np.linspace(0, pi / 2, 13))[:, None]  # from the hub to the tip, which is round
    for i in range(6):
        angle = i * pi / 3 + 1.1 * t
        middle = radius * t * np.hstack([np.cos(angle), np.sin(angle)])
        aside = radius * .3 * np.sin(pi * t ** 2) ** .65 * np.hstack([-np.sin(angle), np.cos(angle)])
        for side, tones in ((1, ("E8A79B", "B9A2CF", "9CC4DC")), (-1, ("F6D9C9", "DCCDEB", "CDE4EF"))):
            faces = [face[::side] for k in range(len(t) - 1) for face in ((k, k + 1, k + 1 + len(t)), (k, k + 1 + len(t), k + len(t)))]
            out.append(Shape([(u, v, .020) for u, v in np.concatenate([middle, middle + side * aside])], faces, tones[i % 3], FELT))
    far = radius * 1.13
    ring = lathe([(far + .09, -.02), (far + .08, .016), (far - .08, .016), (far - .09, -.02)], "F3D9A0", FELT, 40)
    ring.faces = ring.faces[ring.verts[ring.faces].mean(axis=1)[:, 2] > -.01]
    seam = stitches([(far * cos(a), far * sin(a), .03) for a in np.linspace(0, 2 * pi, 50)], "white", .16, .02)
    return [shape.move(x, z) for shape in (ring, *out, lathe([(.3, 0), (.27, .05), (0, .06)], "honey", FELT, 14), seam)]


# ---- ropes ------------------------------------------------------------------------------------------------------

SPAN, SAG, SECTIONS = 6.2, .16, 5


def hang(y, span=SPAN, sag=SAG):
    """The height of a bridge at y. Its ends lie on the clouds."""
    t = np.clip(y / span + .5, 0, 1)
    return .03 - sag * 4 * t * (1 - t)


def rope_bridge(span=SPAN, wide=2.2):
    """Painted boards on ropes along Y. Each section sways by itself."""
    tones = "C9B6DE", "F3E4C9", "A9CDE2", "F7EFE0", "E9B9B4", "F3E4C9", "B9D9CC", "F7EFE0"
    out, count = [], 20
    deep = span / count
    for i in range(count):
        y = (i + .5) * deep - span / 2
        tilt = math.degrees(math.atan2(hang(y + .1, span) - hang(y - .1, span), .2))
        board = box(wide + dice.uniform(-.1, .1), deep - .035, .075, tones[i % 8], round=.02).vary(.05)
        nails = [ball(.035, "honey", ENAMEL, 5).scale(1, 1, .5).move(x, 0, .08) for x in (-wide / 2 + .16, wide / 2 - .16)]
        out.append(join(board, nails).turn(x=tilt, z=dice.uniform(-1.2, 1.2)).move(dice.uniform(-.03, .03), y, hang(y, span) - .075).bone(f"part{i * SECTIONS // count}"))
    line = np.linspace(-span / 2, span / 2, SECTIONS * 3 + 1)
    for side in (-1, 1):
        x = side * (wide / 2 + .05)
        for part in range(SECTIONS):
            ys = line[part * 3:part * 3 + 4]
            rail = tube([(x, y, .78 + (hang(y, span) - .03) * 1.6) for y in ys], .05, "cream", FELT, 6)
            middle = ys[1:3].mean()
            knot = ball(.105, ("coral", "honey", "teal", "honey", "coral")[part], FELT, 7).move(x, middle, .78 + (hang(middle, span) - .03) * 1.6)
            strand = tube([(x, middle, hang(middle, span)), (x, middle, .75 + hang(middle, span))], .026, "cream", FELT, 5)
            out.append(join(rail, knot, strand).bone(f"part{part}"))
        for y in (-span / 2 - .02, span / 2 + .02):
            out.append(bridge_post("plum" if side > 0 else "lilac").move(x + side * .03, y))
    return join(out)


MOTIONS["BridgeRope"] = 5, {f"part{i}": (None, (0, 0, .78), sway((0, 1.1, 0), (0, 0, .012), lag=i / 4)) for i in range(SECTIONS)}


def bridge_post(colour="lilac"):
    return join(
        lathe([(.15, -.05), (.16, .04), (.11, .1), (.1, .62), (.14, .68), (.14, .8), (.09, .85), (.09, 1.0)], "birch", WOOD, 9),
        [lathe([(.125, z), (.145, z + .035), (.125, z + .07)], "cream", FELT, 9) for z in (.7, .765)],
        ball(.15, colour, FELT, 9).move(0, 0, 1.1))


def bridge_deck(span=SPAN, wide=2.3):
    """The invisible surface on which characters walk. It stays still while the boards above it sway."""
    ys = np.linspace(-span / 2 - .35, span / 2 + .35, 13)
    return sheet([[(x, y, hang(y, span) if abs(y) < span / 2 else -.06) for x in (-wide / 2, wide / 2)] for y in ys], WOOL, FELT)


def railing(length=2.0, seed=0):
    """Two turned posts and a slack woollen rope with knots, at the edge of a cloud."""
    tones = ("coral", "honey", "sky"), ("lilac", "teal", "rose"), ("honey", "lilac", "coral")
    post = join(lathe([(.1, -.04), (.11, .03), (.065, .1), (.055, .5), (.08, .55), (.06, .62)], "F3E4C9", WOOD, 6), ball(.1, tones[seed % 3][0], FELT, 6).move(0, 0, .68))
    rope = [(length * (t - .5), .03 * sin(t * 9 + seed), .58 - .62 * t * (1 - t)) for t in np.linspace(0, 1, 7)]
    knots = [ball(.075, tones[seed % 3][i % 3], FELT, 5).move(*rope[at]) for i, at in enumerate((1, 3, 5))]
    return join(post.copy().move(-length / 2), post.move(length / 2), tube(rope, .04, "white", FELT, 5), knots)
