"""What there is to do in a place, as tables of its plan: quests, trails, shimmer and things that answer.

QUESTS = [((x, z, face), [(x, z), (x, z), (x, z)]), ...]      somebody asks, and where the lost thing may lie
TRAILS = {"Tansy": [((x, z, face, side), [route, route]), ...]}     a start, something on one side of it, and two ways as lists of (x, z)
SHIMMER = [[(count, [(x, z), ...]), ...], ...]                one list of lines for each layout
PROPS = [(model, x, z, face, size, answer), ...]
"""
import math

import numpy as np

from toykit import curve

NEAR, MIDDLE, FAR = 5, 11, 20  # metres from who asks to what is lost: half of it lies in the farther half
ROUTE = {"FirstVisit": (10, 13)}  # metres; all others:
LONG = 17, 27
APART, PAST = 3.5, 1.8  # metres between two who wait for somebody, and from a trail to whoever else waits
CALL = 1.75  # metres from which whoever waits does not stop anybody
BESIDE = 1.5  # metres from who waits at a trail's start to what stands there
FROM_WAYS_OUT = {"quest": 5, "trail": 3.5, "shimmer": 2.5}


def smooth(line, step=.4):
    """Points along the curve through the way points, as the game lays it."""
    path = curve([(x, z, 0) for x, z in line], 24)[:, :2]
    way = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(path, axis=0), axis=1))])
    at = np.linspace(0, way[-1], max(2, math.ceil(way[-1] / step)))
    return np.stack([np.interp(at, way, path[:, i]) for i in (0, 1)], 1), way[-1]


def crosses_itself(path):
    gap = np.linalg.norm(path[:, None] - path[None], axis=2)
    apart = np.abs(np.subtract.outer(np.arange(len(path)), np.arange(len(path)))) > 5
    return (gap[apart] < .7).any()


def beside(x, z, face, side):
    """Where something stands next to who waits at the start of a trail; 180 is to the left."""
    return x + BESIDE * math.cos(math.radians(side)), z + BESIDE * math.sin(math.radians(side))


def errands(ways_out, quests, trails, shimmer, props, reach=1.6):
    """The tables as the plan keeps them, and all spots that somebody must be able to walk to.

    Raises an error where a table asks for what no game could be played with.
    """
    spots, faults = [], []

    def demand(true, text):
        if not true:
            faults.append(text)

    def clear(kind, points):
        for way in ways_out:
            far = np.linalg.norm(np.array(points)[:, :2] - way, axis=1).min()
            demand(far >= FROM_WAYS_OUT[kind], f"{kind} at {points[0]}: {far:.1f} m from the way out at {way}")
        spots.extend([tuple(np.round(point[:2], 2)) for point in points])

    def spot(x, z, face=0):
        return {"at": [x, 0, z], "turn": (180 - face) % 360}

    waiting = [(x, z) for (x, z, _), _ in quests] + [(x, z) for friend, starts in trails.items() if friend != "FirstVisit" for (x, z, *_), _ in starts]
    for (x, z, face), places in quests:
        clear("quest", [(x, z), *places])
        for place in places:
            demand(NEAR <= math.dist((x, z), place) <= FAR, f"quest at {x, z}: {place} is {math.dist((x, z), place):.1f} m away")
    off = [math.dist(giver[:2], place) for giver, places in quests for place in places]
    demand(np.median(off) >= MIDDLE, f"quests: half of what is lost lies nearer than {np.median(off):.1f} m")
    for friend, starts in trails.items():
        spots.extend(beside(*start) for start, _ in starts)
        for (x, z, *_), routes in starts:
            others = [spot for spot in waiting if spot != (x, z)] if friend != "FirstVisit" else []  # nobody else waits then
            demand(all(math.dist((x, z), other) >= APART for other in others), f"trail of {friend}: somebody waits near {x, z}")
            past = min(np.linalg.norm(smooth(line)[0] - (x, z), axis=1).min() for layout in shimmer for _, line in layout)
            demand(past >= CALL or friend == "FirstVisit", f"trail of {friend}: shimmer leads into {x, z}")
            for route in routes:
                path, long = smooth(route)
                clear("trail", path)
                spots.extend(tuple(np.array(route[-1]) + step) for step in ((.3, 0), (-.3, 0), (0, .3), (0, -.3)))  # the goal needs room
                least, most = ROUTE.get(friend, LONG)
                demand(least <= long <= most, f"trail of {friend} to {route[-1]}: {long:.1f} m long")
                for other in others:
                    demand(np.linalg.norm(path - other, axis=1).min() >= PAST, f"trail of {friend} to {route[-1]} leads past {other}")
                demand(not crosses_itself(path), f"trail of {friend} to {route[-1]} crosses itself")
                demand(math.dist(route[0], (x, z)) < 3, f"trail of {friend} to {route[-1]} begins far from {x, z}")
    for layout in shimmer:
        for count, line in layout:
            clear("shimmer", smooth(line)[0])
    for model, x, z, face, size, answer in props:
        if answer == "Carry":
            spots.append((x, z))
    if faults:
        raise ValueError("\n".join(faults))
    return {
        "quests": [spot(*giver) | {"hidden": [spot(*place) for place in places]} for giver, places in quests],
        "trails": {
            friend: [spot(*start[:3]) | {"beside": beside(*start), "routes": [smooth(route, 1)[0] for route in routes]} for start, routes in starts] for friend, starts in trails.items()
        },
        "shimmer": [[{"count": count, "line": line} for count, line in layout] for layout in shimmer],
        "props": [{"model": model, **spot(x, z, face), "size": size, "answer": answer}
                  for model, x, z, face, size, answer in props]
    }, spots
