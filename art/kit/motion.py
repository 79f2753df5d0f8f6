"""Small idle movements of toys: boats rock, washing sways, birds hop.

A motion is (seconds, {joint: (parent, position, mover)}). A mover converts a share of the time, from 0 to 1, to degrees and metres.
The joint "all" moves the whole toy. Other joints are named with `shape.bone` where the toy is built.
"""
from math import pi, sin

from glb import write, write_jointed

HERE = 0, 0, 0


def sway(turn=HERE, move=HERE, lag=0, times=1):
    """To and fro. The three axes are out of step, so that it looks like wind and waves."""

    def at(share):
        steps = [sin(2 * pi * (share * times + lag + shift)) for shift in (0, .2, .4)]
        return [a * s for a, s in zip(turn, steps)], [a * s for a, s in zip(move, steps)]

    return at


def spin(rounds=1):
    """Rotates about the axis that points to the camera."""
    return lambda share: ((0, 360 * rounds * share, 0), HERE)


def hop(high, turn=40):
    """Three quick hops, a look around, and a rest."""

    def at(share):
        jump = abs(sin(share * 12 * pi)) * high if share < .25 else 0
        look = turn * max(0, sin((share - .35) * 2 * pi / .5)) if .35 < share < .85 else 0
        return (0, 0, look), (0, 0, jump)

    return at


def whole(seconds, mover, position=HERE):
    return seconds, {"all": (None, position, mover)}


def part(seconds, joint, position, mover):
    return seconds, {joint: (None, position, mover)}


AFLOAT = whole(5, sway((2.5, 4, 0), (0, 0, .05)), (0, 0, .2))
BIRD = whole(6, hop(.09))

MOTIONS = {
    "Afloat":
    AFLOAT,
    "Balloons":
    part(5, "bunch", (0, 0, .4), sway((4, 6, 5))),
    "Bunting":
    part(4, "flags", (0, 0, 2.2), sway((9, 0, 0))),
    "Buoy":
    whole(4, sway((7, 9, 0), (0, 0, .06))),
    "Butterfly":
    whole(6, sway((10, 14, 50), (.25, .2, .12), times=2)),
    "CloudSmall":
    whole(24, sway(HERE, (.5, .2, .12))),
    "Campfire":
    part(1.6, "fire", (0, 0, .2), sway((5, 6, 0), (0, 0, .03), times=2)),
    "Crab":
    whole(8, sway((0, 0, 6), (.35, .05, 0))),
    "Crane":
    part(5, "load", (2.55, 0, 3.0), sway((4, 6, 0))),
    "Duck":
    whole(9, sway((3, 3, 25), (.2, .3, .02))),
    "Gull":
    whole(7, hop(.05, 60)),
    "GullFlying": (2, {
        "gull": (None, (0, 0, .2), sway((4, 0, 0), (0, 0, .12))),
        "left": ("gull", (-.06, .06, .2), sway((0, 20, 0))),
        "right": ("gull", (.06, .06, .2), sway((0, -20, 0)))
    }),
    "Hammock":
    part(5, "cloth", (0, 0, 1.25), sway((9, 0, 0))),
    "Kite":
    part(6, "kite", (0, 0, .1), sway((5, 7, 4))),
    "Laundry": (4, {
        "wash": (None, (0, 0, 1.55), sway((13, 0, 0))),
        "more": (None, (0, 0, 1.55), sway((16, 0, 0), lag=.3))
    }),
    "Lighthouse":
    part(8, "lamp", HERE, lambda share: (HERE, HERE)),
    "Lookout":
    part(5, "ring", (-.45, -.72, 2.4), sway((0, 3, 0))),
    "Palm":
    part(7, "crown", (.9, 0, 2.8), sway((2.5, 2.5, 3))),
    "PalmSmall":
    part(6, "crown", (.5, 0, 2.0), sway((2.5, 2.5, 3))),
    "Pennant":
    part(3, "flag", (0, 0, 0), sway((0, 0, 16))),
    "Pinwheel":
    part(3, "wheel", (0, -.06, 1.0), spin()),
    "Plane":
    part(3, "propeller", (0, -.98, .62), spin()),
    "PuppetBooth": (5, {
        "sun": (None, (-.34, -.18, 1.1), sway((0, 9, 0), (.04, 0, .05))),
        "moon": (None, (.38, -.18, 1.1), sway((0, 9, 0), (.04, 0, .05), lag=.4))
    }),
    "Raft":
    AFLOAT,
    "Rowboat":
    AFLOAT,
    "Sail":
    AFLOAT,
    "SkyBalloon":
    part(8, "bag", (0, 0, 1.4), sway((2.5, 3.5, 6))),
    "SkyStairs": (6, {f"step{i}": (None, HERE, sway(HERE, (0, 0, .07), lag=i / 7))
                      for i in range(13)}),
    "SleepingMoon":
    whole(5, sway((0, 7, 9), (0, 0, .05))),
    "Snail":
    whole(30, sway(HERE, (0, .25, 0))),
    "Songbird":
    BIRD,
    "Swan":
    AFLOAT,
    "SwimDeck":
    whole(6, sway((1, 1.5, 0), (0, 0, .04))),
    "Trawler":
    whole(6, sway((1.5, 2.5, 0), (0, 0, .05)), (0, 0, .2)),
    "Washing":
    part(4, "wash", (0, 0, 1.55), sway((13, 0, 0))),
    "Whale":
    whole(8, sway((4, 2, 3), (0, .1, .1))),
    "Windsock":
    part(4, "sock", (.06, 0, 2.9), sway((0, 5, 16))),
    "Windwheel":
    part(7, "wheel", (0, -.12, 2.4), spin()),
}

# Clips that a toy plays once when it is tapped or a friend comes near, for the joints of its motion:
# {name: {clip: (seconds, {joint: mover})}}. Other modules add the clips of their toys here, and also their motions above.
ANSWERS = {}


def motion_of(name, table=MOTIONS):
    """Finds the entry with the longest key that the name starts with: every "Pennant..." moves like a pennant."""
    known = [key for key in table if name.startswith(key)]
    return table[max(known, key=len)] if known else None


def write_toy(path, shape):
    """Writes a baked toy. If it has a motion, its joints are written, too, with the clip "Idle" and the clips of ANSWERS."""
    motion = motion_of(path.stem)
    if not motion:
        return write(path, shape)
    seconds, joints = motion
    if "all" in joints:
        shape = shape.bone("all")
    joint_positions = {joint: (parent, position) for joint, (parent, position, _) in joints.items()}
    clips = {"Idle": (seconds, {joint: mover for joint, (*_, mover) in joints.items()})}
    answers = motion_of(path.stem, ANSWERS) or {}
    write_jointed(path, shape, joint_positions, {name: played(*clip) for name, clip in (clips | answers).items()}, answers)


def played(seconds, movers):
    return seconds, lambda time: {joint: mover(time / seconds) for joint, mover in movers.items()}
