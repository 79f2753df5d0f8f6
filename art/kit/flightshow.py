"""The figures of the flight show. Each is defined once, as a line. Everything else is made from that: the paths of the flight, the picture that the
player traces, and the token in the tray.

/usr/bin/python3 art/kit/flightshow.py && dotnet run --project art/atlas -- content/flightshow Atlases/FlightShow        (needs python3-cairo and python3-numpy)

Add the names of figures, such as Star, to make only those.

Lengths are in metres, and 0, 0 is the middle of the stage. flightstage.py makes the stage itself.
"""
import json
import math
import subprocess
import sys

import cairo
import numpy as np

from interface import rgb
from interface_atlas import ROOT, Sheet, hollow

OUT = ROOT / "content/flightshow"
TOKENS = ROOT / "art/sprites/FlightShow"

START = -4.4, -.3                 # the end of the springboard, where Wrenna waits
CENTRE = .2, -1.7                 # the top of the drum on which she lands and takes her bow; it is behind all figures
SEAT = 4                          # the player character sits to the right of this position, so Wrenna stays above height 0 there
MIDDLE, WIDE, HIGH = (.35, .3), 7, 4.5
STEP = .25                        # metres between two points of a path
SHORT = .35                       # metres from the end at which a figure counts as traced: small fingers do not go to the very end
DOTS = 150                        # pixels of the picture per metre
PICTURE = round((WIDE + 1.4) * DOTS), round((HIGH + 1.4) * DOTS)


# ---- the figures ----------------------------------------------------------------------------------------

def curve(x, y, first=0, last=1, count=600):
    t = np.linspace(first, last, count)
    return np.column_stack([x(t), y(t)])


def arc(centre, radius, first, last, squeeze=1):
    """From one angle to the other, in degrees. Increasing angles turn left."""
    a = np.radians(np.linspace(first, last, max(8, int(abs(last - first) / 2))))
    return np.column_stack([np.cos(a), np.sin(a) * squeeze]) * radius + centre


def corners(points, radius, closed=False):
    """Straight lines with round corners."""
    points = np.array(points, float)
    out = [] if closed else [points[:1]]
    for i in range(0 if closed else 1, len(points) - (0 if closed else 1)):
        before, here, after = points[i - 1], points[i], points[(i + 1) % len(points)]
        a, b = before - here, after - here
        cut = min(radius, np.hypot(*a) / 2.05, np.hypot(*b) / 2.05)
        a, b = here + a / np.hypot(*a) * cut, here + b / np.hypot(*b) * cut
        t = np.linspace(0, 1, 12)[:, None]
        out.append((1 - t) ** 2 * a + 2 * t * (1 - t) * here + t * t * b)
    return np.vstack(out + [out[0][:1] if closed else points[-1:]])


def even(line, step, short=0):
    line = line[np.r_[True, np.hypot(*np.diff(line, axis=0).T) > 1e-6]]
    far = np.r_[0, np.cumsum(np.hypot(*np.diff(line, axis=0).T))]
    at = np.linspace(0, far[-1] - short, max(6, round(far[-1] / step)))
    return np.column_stack([np.interp(at, far, line[:, i]) for i in (0, 1)])


def run(*parts):
    return np.vstack([np.array(part, float).reshape(-1, 2) for part in parts])


def loops(count, size):
    """A line from left to right with loops, as in handwriting."""
    return curve(lambda t: t + size * np.sin(t), lambda t: -size * np.cos(t), -1.3, 2 * math.pi * count + 1.3)


def from_below(line):
    """A closed line that begins in the middle of its lower side and leaves it to the right."""
    line = even(line, .01 * np.ptp(line))[:-1]
    start = np.argmin(np.hypot(line[:, 0] - line[:, 0].mean(), line[:, 1] - line[:, 1].min()))
    return np.vstack([np.roll(line, -start, axis=0), line[start]])


def star():
    tips = [(1 if i % 2 == 0 else .5, math.pi * (1.3 + i / 5)) for i in range(10)]
    return from_below(corners([(r * math.cos(a), r * math.sin(a)) for r, a in tips], .1, closed=True))


def heart():
    return curve(lambda t: 16 * np.sin(t) ** 3, lambda t: 13 * np.cos(t) - 5 * np.cos(2 * t) - 2 * np.cos(3 * t) - np.cos(4 * t), math.pi, -math.pi)


def crescent():
    """Begins at the upper tip and follows the outer curve."""
    line = np.roll(corners(run(arc((0, 0), 1, 62, 298)[::6], arc((.62, 0), .9, 258, 102)[::6]), .1, closed=True)[:-1], -11, axis=0)
    return np.vstack([line, line[:1]])


def pillow():
    return from_below(corners([(-1, -.8), (0, -.62), (1, -.8), (.84, 0), (1, .8), (0, .62), (-1, .8), (-.84, 0)], .5, closed=True))


def plus():
    a, b = 1, .36
    return from_below(corners([(-b, -a), (b, -a), (b, -b), (a, -b), (a, b), (b, b), (b, a), (-b, a), (-b, b), (-a, b), (-a, -b), (-b, -b)], .16, closed=True))


# Name: (line, whether it is closed). The tray has the same order. Players own the first four from the start.
FIGURES = {
    "Circle": (arc((0, 0), 1, -90, 270), True),
    "Waves": (curve(lambda t: 3.4 * t, lambda t: .62 * np.sin(t * 5 * math.pi)), False),
    "Heart": (heart(), True),
    "Loop": (run(arc((-.9, 1.1), 2.1, -112, -90), arc((0, 0), 1, -90, 270), arc((.9, 1.1), 2.1, -90, -68)), False),
    "Zigzag": (corners([(0, 0), (.75, 1.5), (1.5, 0), (2.25, 1.5), (3, 0), (3.75, 1.5)], .22), False),
    "S": (run(arc((0, .5), .55, 20, 270), arc((0, -.6), .55, 90, -160)), False),
    "Horseshoe": (run([(-.62, -1.05)], arc((0, .1), .85, 205, -25), [(.62, -1.05)]), False),
    "Spiral": (curve(lambda t: (.16 + .84 * t) * np.cos(4.8 * math.pi * t - 1.3), lambda t: (.16 + .84 * t) * np.sin(4.8 * math.pi * t - 1.3)), False),
    "Crescent": (crescent(), True),
    "Star": (star(), True),
    "Loopdeloop": (loops(2, 3), False),
    "Pillow": (pillow(), True),
    "Bow": (curve(lambda t: np.sin(t), lambda t: .62 * np.sin(2 * t) * (.75 + .25 * np.abs(np.sin(t))), 0, 2 * math.pi), True),
    "Squiggle": (curve(lambda t: 3.5 * t ** 1.2, lambda t: (.16 + .85 * t) * np.sin(t * 7 * math.pi)), False),
    "Plus": (plus(), True),
    "Rollercoaster": (run(curve(lambda t: t * 1.9, lambda t: 1.5 * np.sin(t * math.pi) ** 2), arc((2.45, .72), .72, -90, 270), curve(lambda t: 2.45 + t * 1.5, lambda t: .85 * np.sin(t * math.pi) ** 2)), False),
}


def fit_to_stage(line, step, short=0):
    """Scales a line to the available space, and divides it into equal steps."""
    low, high = line.min(0), line.max(0)
    return even((line - (low + high) / 2) * min((WIDE, HIGH) / (high - low)) + MIDDLE, step, short)


# ---- how Wrenna flies -----------------------------------------------------------------------------------

def bend(a, out, b, into):
    """From one point to another, leaving and arriving in given directions. The curve is as wide as possible without touching the player character."""
    a, b, out, into = (np.array(p, float) for p in (a, b, out, into))
    pull = max(.8, np.hypot(*(b - a)) * .5)
    t = np.linspace(0, 1, 200)[:, None]
    while True:
        p, q = a + out * pull, b - into * pull
        line = (1 - t) ** 3 * a + 3 * t * (1 - t) ** 2 * p + 3 * t * t * (1 - t) * q + t ** 3 * b
        if not any((line[:, 0] > SEAT) & (line[:, 1] < 0)):
            return line
        pull *= .9


def arrive(a, out, b):
    """A path that ends looking to the right. If it comes from there, it turns round in a half circle."""
    x, y = b
    if a[0] < x - 1:
        return even(bend(a, out, b, (1, 0)), STEP)
    return even(run(bend(a, out, (x, y + 1.8), (-1, 0)), arc((x, y + .9), .9, 90, 270)), STEP)


def heading(line, end=False):
    direction = line[-1] - line[-2] if end else line[1] - line[0]
    return direction / np.hypot(*direction)


def back_directions(line, side=None, last=None):
    """The direction of Wrenna's back at each point. At the top of a loop she is upside down. Where a line only turns back, she rolls over.

    `side` = 1 if her back is to the left of the path, -1 if it is to the right. The last value is returned for the next path.
    """
    direction = np.gradient(line, axis=0)
    direction /= np.maximum(1e-9, np.hypot(*direction.T))[:, None]
    left = np.column_stack([-direction[:, 1], direction[:, 0]])
    angle = np.unwrap(np.arctan2(direction[:, 1], direction[:, 0]))
    sides, side = [], side or (1 if direction[0, 0] > -.2 else -1)
    for i in range(len(line)):
        near = angle[max(0, i - 3)], angle[min(len(line) - 1, i + 3)]
        loops = side * (near[1] - near[0]) / (6 * STEP) > .3
        if side * left[i, 1] < -.25 and not loops:
            side = -side
        sides.append(side)
    if last and sides[-1] != last:
        for i in range(1, min(6, len(sides)) + 1):
            sides[-i] = last
    reach = 4                     # the roll begins a metre before and ends a metre after the turn
    padded = np.r_[[sides[0]] * reach, sides, [sides[-1]] * reach]
    soft = np.convolve(padded, np.ones(2 * reach + 1) / (2 * reach + 1), "valid")
    soft[0], soft[-1] = sides[0], sides[-1]
    roll = np.arccos(np.clip(soft, -1, 1))
    return [(*(math.cos(r) * n), -math.sin(r)) for r, n in zip(roll, left)], sides[-1]


def flight_paths(figure):
    there = even(bend(START, (1, .25), figure[0], heading(figure)), STEP)
    flown, side = back_directions(there)
    figured, end = back_directions(figure, side)
    back = arrive(figure[-1], heading(figure, end=True), START)
    bow = arrive(figure[-1], heading(figure, end=True), CENTRE)
    return {
        "_startSpline": ("There", there, flown, [(0, "TakeOffTrigger")]),
        "_moveSpline": ("Figure", figure, figured, [(.06, "TurnTrigger"), (.5, "RollTrigger")]),
        "_backToStartSpline": ("Back", back, back_directions(back, end, 1)[0], [(.84, "LandingTrigger")]),
        "_toCenterSpline": ("Bow", bow, back_directions(bow, end, 1)[0], [(.84, "HappyTrigger")]),
    }


def spline(points, normals):
    rows = [{"_position": [round(float(x), 3), round(float(y), 3), 0], "_normal": [round(float(v), 3) + 0 for v in n]} for (x, y), n in zip(points, normals)]
    return {"type": "CatmullRomSplineAsset", "_spline": {"_useControlPointNormal": True, "_controlPoints": rows}}


# ---- pictures -------------------------------------------------------------------------------------------

def trace(c, line, closed=False):
    c.new_path()
    for point in line:
        c.line_to(*point)
    if closed:
        c.close_path()


def stroke(c, colour, width, alpha=1):
    c.set_source_rgba(*(rgb(colour) if isinstance(colour, str) else colour), alpha)
    c.set_line_width(width)
    c.stroke()


def draw_groove(name, line, closed):
    """A groove in the air to trace: felt with a seam, a button at its beginning, and arrows that show the direction."""
    sheet = Sheet(*PICTURE, (0, 0, 0, 0), 1, 256)
    c = sheet.c
    c.set_line_join(cairo.LINE_JOIN_ROUND)
    c.set_line_cap(cairo.LINE_CAP_ROUND)
    c.translate(PICTURE[0] / 2, PICTURE[1] / 2)
    c.scale(DOTS, -DOTS)
    c.translate(-MIDDLE[0], -MIDDLE[1])
    for spread in range(6):
        trace(c, line + (0, -.05 - spread * .012), closed)
        stroke(c, (.22, .14, .24), .64, .05)
    trace(c, line, closed)
    stroke(c, "white", .64)
    trace(c, line, closed)
    stroke(c, "E9E1EE", .5)
    c.push_group()
    trace(c, line, closed)
    stroke(c, "white", .5)
    mask = c.pop_group()
    c.save()
    c.identity_matrix()
    c.set_source(sheet.grains["felt"])
    c.mask(mask)
    c.restore()
    c.set_dash([.13, .12])
    trace(c, line, closed)
    stroke(c, "B9A2CF", .05)
    c.set_dash([])
    far = np.r_[0, np.cumsum(np.hypot(*np.diff(line, axis=0).T))]
    count = max(2, round(far[-1] / 3.2))
    for k in range(count):
        at = (k + .62) / count * far[-1]
        i = min(len(line) - 2, int(np.searchsorted(far, at)))
        arrow(c, line[i], line[min(i + 1, len(line) - 1)] - line[max(0, i - 1)], .17, "7C4A6B")
    if not closed:
        button(c, line[-1], .3, "honey")
        c.save()
        c.translate(*line[-1])
        c.scale(1, -1)
        sheet.star(0, 0, .2)
        c.restore()
        c.set_source_rgb(*rgb("white"))
        c.fill()
    button(c, line[0], .42, "moss")
    ahead = int(np.searchsorted(far, .74))
    arrow(c, line[ahead], line[ahead + 2] - line[ahead - 2], .27, "moss")              # the first arrow is beyond the bead, which lies on the button
    save(sheet, OUT / f"Textures/FlightShow/{name}.webp")


def button(c, at, radius, colour):
    for grow, dye, low in ((.05, rgb("ink"), .06), (.05, rgb("cream"), 0), (0, rgb(colour, -.2), .02), (-.03, rgb(colour), 0)):
        c.new_path()
        c.arc(at[0], at[1] - low, radius + grow, 0, 2 * math.pi)
        c.set_source_rgba(*dye, .16 if low == .06 else 1)
        c.fill()


def arrow(c, at, direction, size, colour):
    direction = np.array(direction) / np.hypot(*direction)
    side = np.array([-direction[1], direction[0]])
    c.new_path()
    for point in (at + direction * size, at - direction * size * .7 + side * size * .7, at - direction * size * .35, at - direction * size * .7 - side * size * .7):
        c.line_to(*point)
    c.close_path()
    c.set_source_rgb(*rgb(colour))
    c.fill_preserve()
    stroke(c, colour, size * .3)


DYES = "teal coral deep plum apricot moss brick sea".split()


def token(line, closed, dye, margin):
    """A wooden disc with a face of felt, on which the figure is sewn."""
    sheet = Sheet(96, 96, margin, 2, 256)
    sheet.piece(lambda: sheet.disc(48, 48, 48), "birch", "wood", 7)
    sheet.piece(lambda: sheet.disc(48, 47, 40), dye, "felt", 2)
    low, high = line.min(0), line.max(0)
    size = 54 / max((high - low).max(), np.hypot(*(high - low)))
    shape = (line - (low + high) / 2) * (size, -size) + (48, 47)
    c = sheet.c
    c.set_line_join(cairo.LINE_JOIN_ROUND)
    c.set_line_cap(cairo.LINE_CAP_ROUND)
    for down, colour, alpha in ((2, (.22, .14, .24), .3), (0, "cream", 1)):
        trace(c, shape + (0, down), closed)
        stroke(c, colour, 6.5, alpha)
    return sheet


def dent(line, closed):
    """The shape of a figure, pressed into the wood where its token will be: dark below its upper edge, light along the lower one."""
    sheet = Sheet(64, 64, (0, 0, 0, 0), 2, 256)
    low, high = line.min(0), line.max(0)
    shape = (line - (low + high) / 2) * (1, -1) * (50 / max((high - low).max(), np.hypot(*(high - low)))) + (32, 32)
    sheet.c.set_line_join(cairo.LINE_JOIN_ROUND)
    sheet.c.set_line_cap(cairo.LINE_CAP_ROUND)
    for down, colour, width, alpha in ((1.6, "FFF0CC", 7, .6), (0, "8F6338", 7, .95), (1.1, "A97C48", 4.6, 1)):
        trace(sheet.c, shape + (0, down), closed)
        stroke(sheet.c, colour, width, alpha)
    return sheet


def draw_slots():
    """The two parts of a slot in the tray: a hollow in the wood, and a glowing rim for the next free one."""
    sheet = Sheet(96, 96, (8, 4, 8, 16), 2, 256)
    hollow(sheet, lambda: sheet.disc(48, 50, 46), "C9A06A", "wood")
    save(sheet, TOKENS / "Hollow.png")
    sheet = Sheet(96, 96, (24, 20, 24, 32), 2, 256)
    for i in range(12):
        sheet.disc(48, 49, 48 + i * 1.6)
        stroke(sheet.c, "FFE08A", 4, .16 * (1 - i / 12))
    sheet.disc(48, 49, 47)
    stroke(sheet.c, "honey", 7)
    sheet.disc(48, 49, 47)
    stroke(sheet.c, "FFF0BE", 2.5)
    save(sheet, TOKENS / "Glow.png")


def draw_particles():
    """Particles that fly about in the air. The game dyes them."""
    def petal():
        sheet.c.move_to(32, 58)
        sheet.c.curve_to(2, 40, 10, 8, 32, 6)
        sheet.c.curve_to(54, 8, 62, 40, 32, 58)
        sheet.c.close_path()

    for name, outline in (("Star", lambda: sheet.star(32, 32, 29)), ("Petal", petal)):
        sheet = Sheet(64, 64, (4, 4, 4, 4), 1, 256)
        sheet.c.set_line_join(cairo.LINE_JOIN_ROUND)
        outline()
        sheet.c.set_source_rgb(1, 1, 1)
        sheet.c.fill_preserve()
        sheet.c.set_line_width(7)
        sheet.c.stroke()
        outline()
        stroke(sheet.c, (.78, .72, .74), 2.5)
        save(sheet, OUT / f"Textures/FlightShow/Bits/{name}.webp")
        write(f"FlightShow/Bits/{name}", {"type": "Material", "shaderName": "Particle", "texture": f"Textures/FlightShow/Bits/{name}"})


def rosette():
    """The medal behind a score: pleats of ribbon, and two tails. The game puts a disc with the number on it."""
    sheet = Sheet(168, 206, (8, 6, 8, 12), 2, 256)
    middle = 84

    def tail(side):
        x = middle + side * 30
        for i, (a, b) in enumerate(((-20, 118), (22, 112), (30 + side * 14, 200), (4 + side * 14, 186), (-24 + side * 14, 204))):
            (sheet.c.line_to if i else sheet.c.move_to)(x + a, b)
        sheet.c.close_path()

    def pleat(turn):
        near, far, half = 44, 83, math.pi / 16
        sheet.c.move_to(middle + near * math.cos(turn - half), middle + near * math.sin(turn - half))
        sheet.c.line_to(middle + far * .95 * math.cos(turn - half), middle + far * .95 * math.sin(turn - half))
        sheet.c.curve_to(*(middle + far * 1.04 * f(turn - half * .4) for f in (math.cos, math.sin)), *(middle + far * 1.04 * f(turn + half * .4) for f in (math.cos, math.sin)),
                         *(middle + far * .95 * f(turn + half) for f in (math.cos, math.sin)))
        sheet.c.line_to(middle + near * math.cos(turn + half), middle + near * math.sin(turn + half))
        sheet.c.close_path()

    for side in (-1, 1):
        sheet.piece(lambda: tail(side), "coral", "felt", 3)
    for i in (*range(0, 16, 2), *range(1, 16, 2)):
        sheet.piece(lambda: pleat(i * math.pi / 8), ("coral", "cream")[i % 2], "felt", 3)
    save(sheet, OUT / "Textures/FlightShow/Bits/Rosette.webp")
    write("Sprites/FlightShow/Rosette", {"type": "Sprite", "Texture": "Textures/FlightShow/Bits/Rosette", "Rect": [0, 0, *sheet.size], "PixelsPerUnit": 100})


def bead():
    """The bead at the tip of the line that the player draws."""
    sheet = Sheet(64, 64, (8, 6, 8, 10), 1, 256)
    sheet.piece(lambda: sheet.disc(32, 32, 30), "honey", "felt", 3)
    sheet.star(32, 32, 20)
    sheet.c.set_source_rgb(*rgb("FFF3D0"))
    sheet.c.fill()
    save(sheet, OUT / "Textures/FlightShow/Bits/Bead.webp")
    write("Sprites/FlightShow/Bead", {"type": "Sprite", "Texture": "Textures/FlightShow/Bits/Bead", "Rect": [0, 0, 80, 80], "PixelsPerUnit": 145})


def save(sheet, path):
    path.parent.mkdir(parents=True, exist_ok=True)
    png = path.with_suffix(".png")
    sheet.surface.write_to_png(str(png))
    if path != png:
        subprocess.run(["convert", png, "-quality", "90", "-define", "webp:alpha-quality=90", path], check=True)
        png.unlink()


def write(path, value):
    path = OUT / f"{path}.asset.json"
    path.parent.mkdir(parents=True, exist_ok=True)
    path.write_text(json.dumps(value).replace("[", "[ ").replace("]", " ]") + "\n")


def write_gift(name):
    """The template of a figure in a gift."""
    (OUT / "FlightShow/Flown").mkdir(exist_ok=True)
    shown = {"name": name, "template": "FlightShow/Flown", "set": {":FlownFigure": {"_move": f"FlightShow/Moves/{name}"}, "Line:SpriteRenderer": {"Sprite": f"Sprites/FlightShow/{name}"}}}
    (OUT / f"FlightShow/Flown/{name}.template.json").write_text(json.dumps(shown) + "\n")


def main(wanted):
    for i, (name, (drawn, closed)) in enumerate(FIGURES.items()):
        if wanted and name not in wanted:
            continue
        definition = {"type": "MoveDefinition", "_id": name, "_sprite": f"Sprites/FlightShow/{name}"}
        for field, (part, points, normals, triggers) in flight_paths(fit_to_stage(drawn, STEP, SHORT)).items():
            write(f"FlightShow/Ways/{name}{part}", spline(points, normals))
            animations = [{"Ratio": ratio, "AnimationParameter": trigger} for ratio, trigger in triggers]
            definition[field] = {"Spline": f"FlightShow/Ways/{name}{part}", "SplineAnimationData": {"SplineAnimations": animations}}
        write(f"FlightShow/Moves/{name}", definition)
        write_gift(name)
        line = fit_to_stage(drawn, .04)
        draw_groove(name, line, closed)
        dye = DYES[i % len(DYES)]
        save(token(line, closed, dye, (8, 4, 8, 16)), TOKENS / f"Icon_{name}.png")
        save(dent(line, closed), TOKENS / f"Dent_{name}.png")
        save(token(line, closed, dye, (16, 12, 16, 20)), OUT / f"Textures/FlightShow/Tokens/{name}.webp")          # for the gift
        write(f"Sprites/FlightShow/{name}", {"type": "Sprite", "Texture": f"Textures/FlightShow/{name}", "Rect": [0, 0, *PICTURE], "PixelsPerUnit": DOTS})
    if not wanted:
        draw_slots()
        draw_particles()
        bead()
        rosette()
    write("FlightShow/Moves", {"type": "MoveCollection", "_moves": [f"FlightShow/Moves/{name}" for name in FIGURES]})


if __name__ == "__main__":
    main(sys.argv[1:])
