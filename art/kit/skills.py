"""Models and pictures for the trails of hoofprints: broken vases, their pictures for the moment when they are mended, and the print of a hoof.

blender -t 2 -b --python art/kit/skills.py -- content/skills [NAME...]
"""
import sys
from pathlib import Path

import bmesh

sys.path.insert(0, str(Path(__file__).parent))
from aloft import *
from glb import write
from studio import Studio, retouch

HIGH, WALL = .85, .03  # metres
CRACK = [(0, .02), (.11, .055), (.24, -.06), (.38, .05), (.5, -.045), (.64, .06), (.78, -.05), (.9, .035), (1, -.03)]  # (height, offset) from bottom to top, as shares of the height of the vase
detail = 1  # number of subdivisions; higher for pictures
DARK = "5A3154"
SIZE = 512  # pixels of a picture; the vase fills 4/5 of its height


def crack(part):
    return np.interp(part, *zip(*CRACK))


def turned(*profile):
    """A smooth profile through the given (radius, height) points."""
    path = curve([(r, z, 0) for r, z in profile], 2 * detail)
    return [(r, z) for r, z, _ in path]


def shard(profile, colours, side):
    """Half of a broken pot. Its wall is thick, and unglazed where it broke."""
    heights = np.unique(np.concatenate([[z for _, z in profile], [part * HIGH for part, _ in CRACK], np.linspace(0, HIGH, 4 + 6 * detail)]).round(3))
    radii = np.interp(heights, [z for _, z in profile], [r for r, _ in profile])
    sides = 6 + 6 * detail
    front = np.arcsin(np.clip(crack(heights / HIGH) * HIGH / radii, -.9, .9))  # the angle between the crack and the middle
    rows = []
    for r, z, off in zip(radii, heights, front):
        start, end = (-pi / 2 + off, pi / 2 - off) if side > 0 else (-pi / 2 + off, -3 * pi / 2 - off)
        rows.append([(r * cos(a), r * sin(a), z) for a in np.linspace(start, end, sides + 1)])
    outer = np.array(rows)
    inner = outer * [1, 1, 1]
    shrink = np.maximum(radii - WALL, .01) / radii
    inner[..., :2] *= shrink[:, None, None]
    inner[0, :, 2] = WALL
    mesh = bmesh.new()
    out, into = ([[mesh.verts.new(p) for p in row] for row in skin] for skin in (outer, inner))
    foot, floor = mesh.verts.new((0, 0, 0)), mesh.verts.new((0, 0, WALL))
    for k in range(len(heights) - 1):
        for i in range(sides):
            mesh.faces.new((out[k][i], out[k][i + 1], out[k + 1][i + 1], out[k + 1][i]))
            mesh.faces.new((into[k][i + 1], into[k][i], into[k + 1][i], into[k + 1][i + 1]))
        for i in (0, sides):
            mesh.faces.new((out[k][i], out[k + 1][i], into[k + 1][i], into[k][i]))
    for i in range(sides):
        mesh.faces.new((out[-1][i], out[-1][i + 1], into[-1][i + 1], into[-1][i]))
        mesh.faces.new((out[0][i + 1], out[0][i], foot))
        mesh.faces.new((into[0][i], into[0][i + 1], floor))
    for i in (0, sides):
        mesh.faces.new((out[0][i], into[0][i], floor, foot))
    bmesh.ops.recalc_face_normals(mesh, faces=mesh.faces)
    bmesh.ops.triangulate(mesh, faces=mesh.faces)
    mesh.verts.index_update()
    pot = Shape([v.co[:] for v in mesh.verts], [[v.index for v in f.verts] for f in mesh.faces], "cream", ENAMEL)
    mesh.free()
    for low, high, colour in colours:
        pot.colours[(pot.verts[:, 2] >= low - .001) & (pot.verts[:, 2] <= high + .001)] = rgb(colour)
    inside = np.hypot(pot.verts[:, 0], pot.verts[:, 1]) < np.interp(pot.verts[:, 2], heights, radii) - WALL / 2
    pot.colours[inside] = rgb("birch")
    return pot


def around_pot(make, profile, high, angles, side):
    """Copies of a small part around the pot. Each belongs to one half."""
    radius = np.interp(high, [z for _, z in profile], [r for r, _ in profile])
    return [make().move(0, -radius, high).turn(z=a) for a in angles if (a > 0) == (side > 0)]


def sea_jug(side):
    profile = turned((.18, 0), (.2, .03), (.3, .22), (.3, .38), (.17, .6), (.155, .7), (.2, HIGH))
    parts = [shard(profile, [(0, .06, "deep"), (.06, .2, "sea"), (.2, .23, "cream"), (.23, .44, "deep"), (.44, .47, "cream"), (.47, .8, "sea"), (.8, 1, "cream")], side)]
    parts += around_pot(lambda: ball(.05, "cream", ENAMEL, 5 + 3 * detail).scale(1, .35, 1), profile, .335, (-105, -66, -27, 27, 66, 105, 150, -150), side)
    if side > 0:
        parts.append(tube(curve([(.16, 0, .72), (.34, 0, .74), (.41, 0, .56), (.3, 0, .4)], 5), .036, "cream", ENAMEL, 8))
    return join(parts)


def flower_pot(side):
    profile = [(.21, 0), (.225, .02), (.31, .56), (.32, .58), (.37, .59), (.38, .61), (.39, .82), (.375, HIGH)]
    parts = [shard(profile, [(0, .05, "brick"), (.05, .57, "coral"), (.57, .64, "cream"), (.64, .79, "brick"), (.79, 1, "cream")], side)]

    def flower():
        return join([ball(.045, "cream", ENAMEL, 3 + 3 * detail).scale(1, .35, 1).move(x, 0, z) for x, z in around(5, .065, pi / 2)], ball(.036, "honey", ENAMEL, 3 + 3 * detail).scale(1, .6, 1))

    parts += around_pot(flower, profile, .32, (-102, -36, 36, 102, 170, -170), side)
    return join(parts)


def star_bowl(side):
    profile = turned((.24, 0), (.23, .04), (.11, .13), (.12, .21), (.32, .36), (.41, .6), (.39, HIGH))
    parts = [shard(profile, [(0, .05, "honey"), (.05, .24, "plum"), (.24, .7, "lilac"), (.7, .73, "honey"), (.73, 1, "plum")], side)]
    parts += around_pot(lambda: star(.1, .03, "honey", ENAMEL), profile, .52, (-100, -36, 36, 100, 165, -165), side)
    if side < 0:
        parts.append(tube(curve([(-.39, 0, .74), (-.48, 0, .71), (-.47, 0, .58), (-.38, 0, .53)], 5), .032, "honey", ENAMEL, 8))
    else:
        parts.append(tube(curve([(.39, 0, .74), (.48, 0, .71), (.47, 0, .58), (.38, 0, .53)], 5), .032, "honey", ENAMEL, 8))
    return join(parts)


VASES = {"SeaJug": sea_jug, "FlowerPot": flower_pot, "StarBowl": star_bowl}


def plate(left, right, low=0., high=1.):
    """A flat picture, or the part of it between two lines. Both functions return x for a height, from 0 to 1."""
    rows = sorted({low, high, *[.1 + .8 * part for part, _ in CRACK]})
    verts, faces = [], []
    for z in rows:
        verts += [(.5 - left(z), 0, z - .5), (.5 - right(z), 0, z - .5)]  # seen from behind
    for i in range(0, len(verts) - 2, 2):
        faces += [(i, i + 3, i + 2), (i, i + 1, i + 3)]
    shape = Shape(verts, faces, "white", PAPER, normals=[(0, 1, 0)] * len(verts))
    shape.grain = np.array([(.5 - x, z + .5) for x, _, z in verts])
    return shape


def torn(z):
    """The x of the crack in a picture."""
    return .5 + .8 * float(crack((z - .1) / .8))


PLATES = {"Whole": (lambda z: 0., lambda z: 1.), "Left": (lambda z: 0., torn), "Right": (torn, lambda z: 1.)}


def picture(path, name):
    """The whole vase from the front, with a golden line where it was broken."""
    global detail
    detail = 4
    shot = Studio(sun="FFF0D2", power=1.05)
    shot.add(join(VASES[name](-1), VASES[name](1)))
    detail = 1
    front = [(offset * HIGH, -.5, part * HIGH) for part, offset in CRACK]
    line = join([tube([a, b], .011, "honey", ENAMEL, 6) for a, b in zip(front, front[1:])], [ball(.011, "honey", ENAMEL, 8).move(*p) for p in front])
    shot.add(line)
    shot.take(path, (SIZE, SIZE), (0, -6, HIGH / 2), (0, 0, HIGH / 2), samples=64, clear=True, flat=HIGH / .8)


def horseshoe(wide, colour):
    """The print of a hoof: round in front, open behind. `wide` is the distance in metres by which it is wider than the print itself."""
    angles = np.radians(np.linspace(-40 - 130 * wide, 220 + 130 * wide, 22))
    rim = [((.15 + wide) * cos(a), (.165 + wide) * sin(a)) for a in angles]
    inner = [((.078 - wide) * cos(a), (.088 - wide) * sin(a) - .012) for a in angles[::-1]]
    return cutout(rim + inner, .035, colour, FELT, .012).turn(x=-90)


def hoof():
    """The print, with a seam along its rim. It is white, since the game dyes it."""
    seam = [(.114 * cos(a), .127 * sin(a) - .006, .022) for a in np.radians(np.linspace(-40, 220, 22))]
    return join(horseshoe(0, "E2E2E2"), stitches(seam, "8A8A8A", .02, .007))


def contrast(a, b):
    """The contrast ratio of two colours, from 1 to 21, as WCAG defines it."""
    light, dark = sorted((float(rgb(colour) ** 2.2 @ (.2126, .7152, .0722)) + .05 for colour in (a, b)), reverse=True)
    return light / dark


def backing():
    """The dark felt on which a print is sewn. Players with low vision see a print only if its contrast to the ground is at least 3:1, also in the shade."""
    for location, ground in GROUNDS.items():
        assert contrast(DARK, ground) > 5, f"the prints are too pale for the ground of {location}"
    return horseshoe(.062, DARK)


PRINTS = {"Print": (hoof, 160), "Backing": (backing, 192)}  # shapes seen from above, and the width of their pictures in pixels


def print_picture(path, shape, pixels):
    shot = Studio(sun="FFFFFF", sky="C8C8C8", ground="C8C8C8", power=.75, sun_direction=(-.9, .7, 1))
    shot.add(shape, wool=1600, length=.009)
    shot.take(path, (pixels, pixels), (0, 0, 3), (0, -.0001, 0), samples=96, clear=True, flat=pixels / 400)


if __name__ == "__main__":
    room, *wanted = sys.argv[sys.argv.index("--") + 1:]
    models, pictures = Path(room) / "Models" / "Hoofprints", Path(room) / "Textures" / "Hoofprints"
    for folder in (models, pictures):
        folder.mkdir(parents=True, exist_ok=True)
    for name, make in VASES.items():
        if wanted and name not in wanted:
            continue
        for half, side in (("Start", -1), ("End", 1)):
            dice.seed(name)
            save(models / f"{name}{half}.glb", make(side).move(-.15 * side))
        picture(pictures / f"{name}.png", name)
    for name, lines in PLATES.items():
        if not wanted or name in wanted:
            write(models / f"{name}.glb", plate(*lines))
    for name, (make, pixels) in PRINTS.items():
        if not wanted or name in wanted:
            print_picture(pictures / f"{name}.png", make(), pixels)
    if not wanted or "Print" in wanted:
        retouch(pictures / "Print.png", lambda picture: np.clip(picture * [1.3, 1.3, 1.3, 1], 0, 1).astype(np.float32))
