"""The small animals of Garrow's rescues: the gull that shows the way, those that get stuck, and the haystack.

blender -t 2 -b --python art/kit/critters.py -- content/critters [NAME...]
dotnet run --project art/outlines -- content/critters/Models        adds their simplified meshes
"""
import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parent))
from clips import STILL, wave
from glb import write_jointed
from props import *

SIDES = ("L", 1), ("R", -1)


# ---- how they move ---------------------------------------------------------------------------------------------------

def clips(seconds, **poses):
    """The clips Idle, Run and Happy. Each pose depends on the share of the time that has passed."""
    return {name: (time, lambda at, pose=pose, time=time: pose(at / time)) for (name, pose), time in zip(poses.items(), seconds)}


def bird_pose(body=STILL, move=STILL, head=STILL, nod=STILL, tail=STILL, lift=(0, 0), spread=(0, 0), feet=(0, 0), step=(0, 0)):
    """`lift` and `spread` are for the wings, `feet` swings the legs and `step` raises them: left, right."""
    pose = {"body": (body, move), "head": (head, nod), "tail": (tail, STILL)}
    for i, (side, x) in enumerate(SIDES):
        pose[f"wing.{side}"] = (lift[i], 0, -x * spread[i]), STILL
        pose[f"foot.{side}"] = (feet[i], 0, 0), (0, 0, step[i])
    return pose


def bird_idle(t):
    """Breathes, and looks about with quick turns of the head, as birds do."""
    glance = [0, 0, 42, 42, 38, -8, -8, -50, -46, 0]
    place = t * (len(glance) - 1)
    here, after = glance[int(place)], glance[min(int(place) + 1, len(glance) - 1)]
    look = here + (after - here) * min(1, place % 1 * 5)
    return bird_pose((1.5 * wave(t, 3), 0, 0), (0, 0, .004 * wave(t, 3)), (0, 12 * wave(t, 1, .1), look), tail=(6 * wave(t, 6) * (t > .5), 0, 0))


def bird_run(reach=44, open=1):
    """Long flat leaps on quick feet, helped by the wings. The feet only touch the ground for a moment."""

    def pose(t):
        feet, step = [], []
        for phase in (0, .5):
            s = (t + phase) % 1
            on_ground = s < .3
            k = s / .3 if on_ground else (s - .3) / .7
            feet.append(reach * (2 * k - 1) if on_ground else reach * cos(pi * k))
            step.append(0 if on_ground else .05 * sin(pi * k))
        beat = wave(t, 1, .1)
        return bird_pose((16, 0, 3 * wave(t)), (0, 0, .02 + .025 * abs(wave(t, 1, .15))), (-18 + 5 * wave(t, 2), 0, 0), (0, -.02, 0), (8 * beat, 0, 0),
                         [12 + 30 * beat * open] * 2, [74 * open + 8] * 2, feet, step)

    return pose


def bird_happy(t):
    """Hops from foot to foot with the wings up, and bows in between."""
    hop, side, clap = abs(wave(t, 1.5)), wave(t, .75), .5 + .5 * wave(t, 6)
    return bird_pose((-14 * hop, 12 * side, 28 * wave(t)), (0, 0, .13 * hop), (-12 * hop, -10 * side, 0), (0, 0, .015 * hop), (24 * wave(t, 4), 0, 0),
                     [20 + 46 * clap] * 2, [66] * 2, (26 * hop, -12 * hop), (.02 * hop, .02 * hop))


BIRD = clips((4.5, .32, 1.6), Idle=bird_idle, Run=bird_run(), Happy=bird_happy)
CHICK = clips((3.6, .26, 1.4), Idle=bird_idle, Run=bird_run(38, .55), Happy=bird_happy)


def crab_pose(body=STILL, move=STILL, claws=((0, 0, 0), (0, 0, 0)), pinch=(0, 0), eyes=STILL, legs=(0, 0)):
    """`legs` are the two groups of legs, which take turns."""
    pose = {"body": (body, move), "eyes": (eyes, STILL)}
    for i, (side, x) in enumerate(SIDES):
        up, out, _ = claws[i]
        pose[f"claw.{side}"] = (-up, 0, x * out), STILL
        pose[f"thumb.{side}"] = (0, 0, -x * pinch[i]), STILL
        for gang in (0, 1):
            pose[f"leg{gang}.{side}"] = (0, -x * max(0, legs[gang]) * .7, legs[gang]), STILL
    return pose


def crab_idle(t):
    snap = max(0, wave(t, 2)) ** 6
    return crab_pose((0, 2 * wave(t), 0), (0, 0, .008 * wave(t, 2)), [(8 + 8 * wave(t, 1, x), 0, 0) for x in (0, .3)], (30 * snap, 30 * max(0, wave(t, 2, .4)) ** 6), (0, 8 * wave(t, 1, .2), 14 * wave(t)))


def crab_run(t):
    return crab_pose((0, 4 * wave(t, 2), 5 * wave(t)), (0, 0, .03 + .015 * wave(t, 2)), [(26, 10, 0)] * 2, (0, 0), (-8, 0, 0), (30 * wave(t), -30 * wave(t)))


def crab_happy(t):
    """Claws up, clack clack, to the left and to the right."""
    side, hop, clack = wave(t), abs(wave(t, 2)), .5 + .5 * wave(t, 8)
    return crab_pose((-8 * hop, 14 * side, 18 * side), (.07 * side, 0, .1 * hop), [(58 + 22 * side * x, 24, 0) for x in (1, -1)], (36 * clack, 36 * clack), (0, -12 * side, 0), (24 * wave(t, 4), -24 * wave(t, 4)))


CRAB = clips((4, .3, 1.6), Idle=crab_idle, Run=crab_run, Happy=crab_happy)


# ---- the animals -----------------------------------------------------------------------------------------------------

def bird_bones(size=1, neck=(0, -.1, .34), wing=(.1, -.03, .3), foot=(.055, .04, .13), tail=(0, .17, .25)):
    bones = {"body": (None, (0, .03, .13)), "head": ("body", neck), "tail": ("body", tail)}
    for side, x in SIDES:
        bones[f"wing.{side}"] = "body", (wing[0] * x, *wing[1:])
        bones[f"foot.{side}"] = "body", (foot[0] * x, *foot[1:])
    return {name: (parent, tuple(size * a for a in place)) for name, (parent, place) in bones.items()}


def bird_foot(x, high=.14, colour="honey", size=1):
    toes = [tube([(0, .02, .018), (.05 * sin(a), -.075 * cos(a), .016)], (.016, .02), colour, ENAMEL, 5) for a in (-.6, 0, .6)]
    web = ball(.05, colour, ENAMEL, 8).scale(1, 1.05, .22).move(0, -.025, .014)
    return join(tube([(0, .02, .015), (0, .02, high)], .017, colour, WOOD, 6), toes, web).scale(size, size, 1).move(x, .03)


def gull():
    """The guide. Its sailor's cap is visible from above, and from far away."""
    bones = bird_bones()
    body = felt([
        Lump((0, -.01, .25), .125, (0, .13, .25), .085, "white", "body"),
        Lump((0, -.09, .33), .075, (0, -.115, .42), .085, "white", "head"),
        Lump((0, .17, .25), .06, (0, .3, .27), .04, "slate", "tail", squash=(1.3, 1, .7))
    ], .034, .026)
    wings = [felt([
        Lump((.115 * x, -.02, .29), .062, (.12 * x, .12, .265), .058, "slate", squash=(.6, 1, 1)),
        Lump((.12 * x, .12, .265), .05, (.09 * x, .31, .25), .024, "ink", squash=(.6, 1, 1))
    ], .034, .018).bone(f"wing.{side}") for side, x in SIDES]
    beak = join(lathe([(.036, 0), (.03, .05), (.012, .105), (0, .115)], "honey", ENAMEL, 8).turn(x=96), ball(.014, "coral", ENAMEL, 6).move(0, -.08, -.022)).move(0, -.185, .415)
    eyes = [ball(.018, "ink", ENAMEL, 7).move(.052 * x, -.18, .445) for _, x in SIDES]
    cap = join(lathe([(.07, 0), (.077, .008), (.076, .035), (.07, .042)], "white", FELT, 14), lathe([(.07, .035), (.1, .055), (.085, .082), (0, .09)], "deep", FELT, 14), ball(.034, "coral", FELT, 9).move(0, 0, .108)).turn(x=-9, y=7).move(0, -.1, .475)
    return join(body, wings, join(beak, eyes, cap).bone("head"), [bird_foot(.055 * x).bone(f"foot.{side}") for side, x in SIDES]), bones, BIRD


def fluff(coat, tuft, bill, freckles=None):
    """A fledgling: as round as a pompom, with stubs for wings."""
    bones = bird_bones(.82, neck=(0, -.06, .3), wing=(.13, 0, .24))
    body = felt([
        Lump((0, .02, .19), .135, colour=coat, bone="body"), Lump((0, .15, .21), .05, (0, .2, .24), .03, coat, "tail"),
        Lump((0, -.05, .34), .1, colour=coat, bone="head"), Lump((0, -.04, .43), .028, (.01, -.02, .475), .016, tuft, "head")
    ], .034, .026)
    body.fade("cream", .2, .06, .6)
    wings = [felt([Lump((.115 * x, .0, .21), .05, (.12 * x, .11, .19), .03, tuft, squash=(.6, 1, 1))], .034, .018).bone(f"wing.{side}") for side, x in SIDES]
    eyes = [ball(.018, "ink", ENAMEL, 7).move(.05 * x, -.138, .362) for _, x in SIDES]
    dots = [ball(.02, freckles, FELT, 6).scale(1, 1, .5).move(*place) for place in drape(body, [(.06, .02, .5), (-.05, .03, .5), (0, .1, .4), (.09, .1, .34), (-.1, .08, .34)], 0)] if freckles else []
    return join(body, wings, join(bill, eyes).bone("head"), [dot.bone("head" if i < 2 else "body") for i, dot in enumerate(dots)],
                [bird_foot(.045 * x, .09, "coral" if freckles is None else "honey", .85).bone(f"foot.{side}") for side, x in SIDES]), bones, CHICK


def chick():
    """The gull's own chick, with freckles. Its plum colour stands out on pale ground."""
    return fluff("9C6089", "lilac", lathe([(.03, 0), (.018, .04), (0, .06)], "honey", ENAMEL, 7).turn(x=92).move(0, -.14, .335), "cream")


def duckling():
    return fluff("F6CE5E", "EDB54A", ball(.045, "F09A5B", ENAMEL, 9).scale(1.05, 1.25, .42).move(0, -.165, .325))


def crab():
    bones = {"body": (None, (0, 0, .1)), "eyes": ("body", (0, -.1, .2))}
    shell = ball(.18, "coral", ENAMEL, 16).scale(1.3, 1, .66).move(0, 0, .15).fade("cream", .12, .04, .8)
    shell = join(shell, [ball(.024, "F0A08C", ENAMEL, 7).scale(1, 1, .4).move(*place) for place in drape(shell, [(x, y, .4) for x, y in ((-.1, .03), (0, .07), (.1, .03), (-.05, .11), (.05, .11))], -.003)]).bone("body")
    parts = [shell]
    for side, x in SIDES:
        bones |= {f"claw.{side}": ("body", (.17 * x, -.08, .14)), f"thumb.{side}": (f"claw.{side}", (.27 * x, -.25, .16))}
        arm = tube(curve([(.16 * x, -.07, .14), (.28 * x, -.12, .15), (.28 * x, -.22, .16)]), .036, "coral", ENAMEL, 7)
        fist = join(ball(.085, "coral", ENAMEL, 11).scale(.85, 1, .75).move(.29 * x, -.27, .16), tube([(.33 * x, -.31, .16), (.3 * x, -.4, .16)], (.04, .014), "E9B7A6", ENAMEL, 6))
        thumb = tube([(.25 * x, -.3, .17), (.21 * x, -.35, .17), (.24 * x, -.4, .17)], (.034, .03, .012), "E9B7A6", ENAMEL, 6)
        parts += [join(arm, fist).bone(f"claw.{side}"), thumb.bone(f"thumb.{side}")]
        for i, y in enumerate((-.03, .05, .12)):
            gang = f"leg{i % 2}.{side}"
            bones.setdefault(gang, ("body", (.16 * x, .05, .12)))
            parts.append(tube([(.17 * x, y, .11), (.29 * x, y * 1.3, .14), (.36 * x, y * 1.7, .012)], (.028, .03, .016), "coral", ENAMEL, 6).bone(gang))
    eyes = [join(tube([(.05 * x, -.1, .2), (.055 * x, -.12, .3)], .018, "coral", ENAMEL, 6), ball(.042, "white", ENAMEL, 9).move(.055 * x, -.125, .32), ball(.024, "ink", ENAMEL, 7).move(.055 * x, -.155, .325)) for _, x in SIDES]
    return join(parts, join(eyes).bone("eyes")), bones, CRAB


# ---- where they are stuck --------------------------------------------------------------------------------------------

STRAW = "EBCB7E", "F2D791", "DDB765"


def wisp(start, direction, long, colour):
    """A thick bent straw."""
    a, direction = np.array(start, float), np.array(direction, float)
    return tube([a, a + direction * long * .55, a + direction * long + (0, 0, -.12 * long)], (.02, .02, .012), colour, FELT, 4)


def haystack():
    """A heap of hay that fell onto an animal. There is a hole in front: large enough to look out of, but not to get out."""
    heap = felt([
        Lump((0, .12, .16), .44, colour=STRAW[0], squash=(1.15, .95, .7)), Lump((.02, .16, .44), .3, colour=STRAW[1], squash=(1.1, 1, .8)),
        Lump((.44, -.12, .1), .22, colour=STRAW[2], squash=(1, 1, .8)), Lump((-.45, -.1, .1), .23, colour=STRAW[0], squash=(1, 1, .8)), Lump((0, -.34, .05), .16, colour=STRAW[1], squash=(1.9, 1, .75))
    ], .075, .05)
    # The hole: push back all hay in a hollow around the animal's head.
    hole, wide = np.array((0, -.34, .34)), .25
    far = heap.verts - hole
    size = np.linalg.norm(far / (1, 1.5, 1.05), axis=1)
    inside = size < wide
    heap.verts[inside, 1] += (np.sqrt(np.maximum(0, wide ** 2 - size[inside] ** 2)) * 1.5)
    heap.smooth().paint("A97F45", (hole + (0, .2, 0), (.25, .3, .25)), .1)
    wisps = []
    for _ in range(70):
        angle, up = dice.uniform(0, 2 * pi), dice.uniform(.05, 1)
        out = np.array((cos(angle) * (1 - up * up) ** .5, sin(angle) * (1 - up * up) ** .5, up))
        place = drape(heap, [out * 1.1 + (0, .05, .1)], -.02)[0]
        if np.linalg.norm((np.array(place) - hole) / (1, 1.4, 1)) < .3:
            continue
        side = np.cross(out, (0, 0, 1)) * dice.choice((-1, 1))
        wisps.append(wisp(place, out * .42 + side * .75 + (0, 0, dice.uniform(-.3, .25)), dice.uniform(.16, .3), dice.choice(STRAW)))
    band = stitches([(x, y, z) for x, y, z in drape(heap, [(.6 * cos(a), .12 + .6 * sin(a), .42) for a in np.linspace(-.6, pi + .6, 14)], .012)], "coral", .1, .022)
    return join(heap, wisps, band)


def rustle(t):
    """The animal tries to get out: two tugs, then a rest."""
    tug = max(0, wave(t, 1.5)) * (t < .7) * sin(t * 90)
    return {"all": ((3.5 * tug, 4 * tug, 3 * tug), (0, 0, .012 * abs(tug)))}


def prints():
    """The footprints of the gull along 1.2 metres: left, right, left, right."""
    toe = Shape([(0, 0, 0), (.035, -.12, 0), (0, -.17, 0), (-.035, -.12, 0)], [(2, 1, 0), (3, 2, 0)], "walnut")
    foot = join([toe.copy().turn(z=a) for a in (-32, 0, 32)])
    return join([foot.copy().move((.09, -.09)[i % 2], .45 - .3 * i, .012) for i in range(4)])


def exclamation():
    """Floats above the gull when it has lost sight of the player's friend."""
    return join(lathe([(.05, .16), (.065, .18), (.11, .42), (.1, .5), (.05, .54), (0, .545)], "coral", ENAMEL, 14), ball(.07, "coral", ENAMEL, 12).move(0, 0, .06))


CRITTERS = {"Gull": gull, "Chick": chick, "Duckling": duckling, "Crab": crab}

if __name__ == "__main__":
    room, *wanted = sys.argv[sys.argv.index("--") + 1:]
    folder = Path(room) / "Models" / "Critters"
    folder.mkdir(parents=True, exist_ok=True)
    for name, make in CRITTERS.items():
        if not wanted or name in wanted:
            dice.seed(name)
            shape, bones, moves = make()
            save(folder / f"{name}.glb", check_contrast(name, shape), bones, moves)
    for name, make in {"Prints": prints, "Exclamation": exclamation}.items():
        if not wanted or name in wanted:
            save(folder / f"{name}.glb", make(), ground=False)
    if not wanted or "Haystack" in wanted:
        dice.seed("Haystack")
        write_jointed(folder / "Haystack.glb", shade(haystack().bone("all")), {"all": (None, (0, 0, 0))}, {"Idle": (2.6, lambda at: rustle(at / 2.6))})
