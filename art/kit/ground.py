"""Ground to walk on: soft-edged patches of sand, felt or clay, paving, and blocks that the game can leave out when they are not in view.

The tops of everything that can be walked on are within 3 cm of height 0. Make the patches after the props have been placed, so that `crowded` can tell
where the ground needs a fine mesh for the soft shade around their feet.
"""
import math

import numpy as np
from mathutils import Vector
from mathutils.geometry import delaunay_2d_cdt
from mathutils.kdtree import KDTree

from toykit import PAPER, WATER, WOOD, Shape, curve, dice, join, mix, rgb, sheet


def inside(points, outline):
    """Which points lie within a loop of (x, y)."""
    x, y = np.asarray(points, float).T
    result = np.zeros(len(x), bool)
    for (ax, ay), (bx, by) in zip(outline, np.roll(outline, -1, axis=0)):
        if ay != by:
            result ^= ((ay > y) != (by > y)) & (x < (bx - ax) * (y - ay) / (by - ay) + ax)
    return result


def loop(outline, step, smooth=True):
    """The outline as evenly spaced points, counter-clockwise. `smooth` rounds its corners."""
    points = np.array(outline, float)
    if smooth:
        points = curve([*points[-2:], *points, *points[:2]], 6)[12:-12]
    area = np.cross(points, np.roll(points, -1, axis=0)).sum()
    points = points[::-1] if area < 0 else points
    closed = np.vstack([points, points[:1]])
    distances = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(closed, axis=0), axis=1))])
    spots = np.linspace(0, distances[-1], max(6, round(distances[-1] / step)), endpoint=False)
    if not smooth:  # keep the corners
        spots = np.unique(np.round(np.concatenate([spots, distances[:-1]]), 4))
        spots = spots[np.concatenate([[True], np.diff(spots) > .02])]
    return np.stack([np.interp(spots, distances, closed[:, i]) for i in (0, 1)], 1)


def shrink(points, by):
    """Moves a loop inwards."""
    along = np.roll(points, -1, axis=0) - np.roll(points, 1, axis=0)
    along /= np.maximum(np.linalg.norm(along, axis=1, keepdims=True), 1e-9)
    return points + by * np.stack([-along[:, 1], along[:, 0]], 1)


def crowded(shapes, reach=.45):
    """Returns a function that tells whether something stands near a point. `shapes` have to be in their final positions."""
    feet = np.concatenate([s.verts[(s.verts[:, 2] < .5) & (s.verts[:, 2] > -.1)][::2] for s in shapes])
    feet = np.unique(np.round(feet[:, :2] / .15).astype(int), axis=0) * .15
    tree = KDTree(len(feet))
    for i, (x, y) in enumerate(feet):
        tree.insert((x, y, 0), i)
    tree.balance()
    return lambda x, y: tree.find((x, y, 0))[2] < reach


def mottle(points, seed=0):
    """Wide soft patches between -1 and 1."""
    x, y = points[:, 0] + seed * 7.3, points[:, 1] - seed * 3.1
    return (np.sin(x * .53 + 1.7 * np.sin(y * .31)) + np.sin(y * .47 + 1.3 * np.sin(x * .37 + 2)) +
            .6 * np.sin(x * 1.3 + y * .9)) / 2.6


def patch(outline,
          top=0,
          colour="E6CDA6",
          surface=PAPER,
          cell=.8,
          rim=.05,
          drop=.08,
          smooth=True,
          near=None,
          tone=.04,
          height=None,
          wall=None,
          creases=(),
          melt=None):
    """A piece of ground with a rounded edge that falls by `drop`. `height(x, y)` can bend it.

    `creases` are loops at which the height may jump. `melt` = (colour, metres) blends the colour of the edge.
    """
    outer = loop(outline, cell * .7, smooth)
    inner = shrink(outer, rim)
    (x0, y0), (x1, y1) = outer.min(axis=0), outer.max(axis=0)
    fine = cell / 3
    grid = np.stack(np.meshgrid(np.arange(x0, x1, fine), np.arange(y0, y1, fine), indexing="ij"), -1)
    rough = np.zeros(grid.shape[:2], bool)
    rough[::3, ::3] = True
    grid, rough = grid.reshape(-1, 2), rough.ravel()
    within = inside(grid, shrink(outer, rim + fine * .6))
    grid, rough = grid[within], rough[within]
    if near:
        rough |= np.array([near(x, y) for x, y in grid], bool)
    grid = grid[rough] + np.array([[dice.uniform(-.2, .2), dice.uniform(-.2, .2)] for _ in range(rough.sum())]) * fine
    count = len(outer)
    rings = [[(start + i, start + (i + 1) % count) for i in range(count)] for start in (0, count)]
    start = 2 * count
    for crease in creases:
        rings.append([(start + i, start + (i + 1) % len(crease)) for i in range(len(crease))])
        start += len(crease)
    points = [Vector(p) for p in np.vstack([outer, inner, *creases, grid])]
    verts, _, faces, origins, *_ = delaunay_2d_cdt(points, sum(rings, []), [], 1, 1e-4)
    flat = np.array([v[:] for v in verts])
    low = np.array([any(i < count for i in origin) for origin in origins])
    level = np.full(len(flat), float(top)) if height is None else top + height(flat[:, 0], flat[:, 1])
    shape = Shape(np.column_stack([flat, level - low * drop]), faces, colour, surface)
    shape.colours = np.clip(shape.colours * (1 + tone * mottle(flat)[:, None]), 0, 1)
    if melt:
        tree = KDTree(len(outer))
        for i, (x, y) in enumerate(outer):
            tree.insert((x, y, 0), i)
        tree.balance()
        share = np.array([max(0, 1 - tree.find((x, y, 0))[2] / melt[1]) for x, y in flat])[:, None]
        shape.colours = shape.colours * (1 - share) + rgb(melt[0]) * share
    if wall:
        shape.colours[low] = rgb(wall)
    shape.grain = flat / 1.0
    return shape


def seam(outline, inset=.16, top=.04, colour="cream", smooth=True, length=.13):
    """A running stitch along the edge of a patch."""
    line = shrink(loop(outline, length * 1.8, smooth), inset)
    along = np.roll(line, -1, axis=0) - line
    direction = along / np.maximum(np.linalg.norm(along, axis=1, keepdims=True), 1e-9)
    side, ends = np.stack([-direction[:, 1], direction[:, 0]], 1) * .02, line + direction * length
    threads = []
    for a, b, s in zip(line, ends, side):
        verts = [(*(a - s), top), (*(b - s), top), (*a, top + .02), (*b, top + .02), (*(a + s), top), (*(b + s), top)]
        threads.append(Shape(verts, [(0, 1, 3), (0, 3, 2), (2, 3, 5), (2, 5, 4)], colour, PAPER))
    return join(threads)


def slab(corners, top=.015, colour="F1DFBF", drop=.06, soft=.035, surface=PAPER, cut=.09):
    """A flat stone with cut corners and no underside."""
    corners = np.array(corners, float)
    outer = []
    for before, here, after in zip(np.roll(corners, 1, axis=0), corners, np.roll(corners, -1, axis=0)):
        for other in (before, after):
            outer.append(here + (other - here) * min(.5, cut / max(np.linalg.norm(other - here), .01)))
    outer = np.array(outer)
    centre = outer.mean(axis=0)
    inner = centre + (outer - centre) * (1 - soft / np.linalg.norm(outer - centre, axis=1, keepdims=True))
    count = len(outer)
    faces = [(count, count + i, count + i + 1) for i in range(1, count - 1)]
    for i in range(count):
        j = (i + 1) % count
        faces += [(i, j, count + j), (i, count + j, count + i)]
    verts = np.vstack(
        [np.column_stack([outer, np.full(count, top - drop)]),
         np.column_stack([inner, np.full(count, top)])])
    return Shape(verts, faces, colour, surface)


CLAY = "F1DFBF", "EAD3B2", "F7EBD3", "EBCFB6"


def paving(path, width=2.6, size=.68, colours=CLAY, worn=.12, top=.015):
    """Rows of slabs along a path; its edges are a little worn."""
    line, out = curve(path, 8), []
    distances = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(line, axis=0), axis=1))])

    def at(s, t):
        s = np.clip(s, 0, distances[-1])
        here = np.array([np.interp(s, distances, line[:, i]) for i in (0, 1)])
        ahead, back = (
            np.array([np.interp(np.clip(s + d, 0, distances[-1]), distances, line[:, i]) for i in (0, 1)]) for d in (.3, -.3))
        along = (ahead - back) / np.linalg.norm(ahead - back)
        return here + t * np.array([-along[1], along[0]])

    rows, gap = round(distances[-1] / size), .022
    for row in range(rows):
        s0, s1 = row * distances[-1] / rows, (row + 1) * distances[-1] / rows
        count = max(2, round(width / size / 1.15))
        cuts = np.linspace(-width / 2, width / 2, count + 1)
        cuts[1:-1] += [dice.uniform(-.12, .12) * size for _ in cuts[1:-1]]
        cuts += row % 2 * .2 * size
        for i, (t0, t1) in enumerate(zip(cuts, cuts[1:])):
            if i in (0, count - 1) and dice.random() < worn * 2.5 or dice.random() < worn * .15:
                continue
            corners = [at(s0 + gap, t0 + gap), at(s1 - gap, t0 + gap), at(s1 - gap, t1 - gap), at(s0 + gap, t1 - gap)]
            out.append(slab(corners, top, dice.choice(colours)).vary(.02))
    return join(out)


def decking(wide, deep, colour="birch", top=0):
    """Boards across X, row after row along Y. Wide floors have staggered joints, and dark beams show through the gaps."""
    beams = sheet([[(x, y, top - .07) for x in (-wide / 2 + .02, wide / 2 - .02)] for y in (0, deep)], "walnut", WOOD)
    out, y = [beams], 0
    while y < deep:
        board = dice.uniform(.24, .34)
        joints = np.arange(-wide / 2 + 2.6 * dice.random(), wide / 2 - .5, 2.6)[1:] if wide > 3 else []
        cuts = [-wide / 2 - dice.uniform(0, .05), *joints, wide / 2 + dice.uniform(0, .05)]
        for a, b in zip(cuts, cuts[1:]):
            corners = (a + .01, y + .012), (b - .01, y + .012), (b - .01, y + board - .012), (a + .01, y + board - .012)
            out.append(slab(corners, top, colour, .1, .02, WOOD, .02).vary(.09))
        y += board
    return join(out)


def ring_paving(inner, outer, size=.66, colours=CLAY, top=.015, worn=0):
    """Rings of slabs around the origin."""
    out, count = [], round((outer - inner) / size)
    for ring in range(count):
        r0, r1 = (inner + (outer - inner) * (ring + side) / count + gap for side, gap in ((0, .02), (1, -.02)))
        pieces = round(2 * math.pi * (r0 + r1) / 2 / size / 1.1)
        gap = .022 / r0
        for i in range(pieces):
            if dice.random() < worn * (ring + 1) / count:
                continue
            a, b = ((i + ring % 2 / 2 + side) * 2 * math.pi / pieces for side in (0, 1))
            corners = [(r * math.cos(t), r * math.sin(t))
                       for r, t in ((r0, a + gap), (r1, a + gap), (r1, b - gap), (r0, b - gap))]
            out.append(slab(corners, top, dice.choice(colours)).vary(.02))
    return join(out)


def sea(corner, wide, deep, tone, row=.62, scale=.95):
    """Rows of paper scales with pale rims over a plain bed. `tone(x, y)` returns the colour.

    Neighbouring pieces fit together if all corners are on one grid.
    """
    (x0, y0), scales = corner, round(wide / scale)
    angle = np.linspace(0, scales * math.pi, scales * 4 + 1)
    bed = sheet([[(x0 + wide * i / 4, y0 + deep * j / 4, -.06) for i in range(5)] for j in range(5)], surface=WATER)
    bed.colours = np.array([mix(tone(x, y), "deep", .2) for x, y, _ in bed.verts])
    fall, out = np.abs(np.sin(angle)), [bed]
    for i in range(round(deep / row)):
        x = x0 + angle / math.pi * scale + i % 2 * scale / 2
        lines = (.77, .40), (.73, .36), (.66, .28), (0, 0)  # rim, rim, tone, tone
        strip = sheet([
            np.stack([x, y0 + i * row - (start + wide_ * fall) * row * 1.5, start * .22 + 0 * x], 1)
            for start, wide_ in lines
        ],
                      surface=WATER)
        colour = np.array([tone(at, y0 + i * row) for at in x]) * dice.uniform(.97, 1.03)
        rim = colour * .38 + .62
        strip.colours = np.clip(np.vstack([rim, rim, colour, colour]), 0, 1)
        out.append(strip)
    return join(out)


def blocks(shape, wide, deep, corner):
    """Cuts a shape into blocks, counted from a corner: {(column, row): (centre, shape relative to it)}."""
    middle = shape.verts[shape.faces].mean(axis=1)
    cells = np.floor((middle[:, :2] - corner) / (wide, deep)).astype(int)
    out = {}
    for column, row in sorted(set(map(tuple, cells))):
        faces = shape.faces[(cells == (column, row)).all(axis=1)]
        used, local = np.unique(faces, return_inverse=True)
        piece = Shape.__new__(Shape)
        for name in Shape.PER_VERTEX:
            setattr(piece, name, getattr(shape, name)[used].copy())
        piece.weights = {"root": np.ones(len(used))}
        piece.faces = local.reshape(-1, 3)
        centre = corner[0] + (column + .5) * wide, corner[1] + (row + .5) * deep
        out[column, row] = centre, piece.move(-centre[0], -centre[1])
    return out
