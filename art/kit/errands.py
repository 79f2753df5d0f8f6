"""Checks the tables of a location's plan that say what there is to do: quests, trails, shimmers and interactive props.

QUESTS = [((x, z, face), [(x, z), (x, z), (x, z)]), ...]      the quest giver, and where the lost item may be
TRAILS = {"Tansy": [((x, z, face, side), [route, route]), ...]}     the start, on which side of it an object stands, and two routes as lists of (x, z)
SHIMMER = [[(count, [(x, z), ...]), ...], ...]                one list of lines for each layout
PROPS = [(model, x, z, face, size, answer), ...]
"""
import math

import numpy as np

from toykit import curve

NEAR, MIDDLE, FAR = 5, 11, 20  # metres from the quest giver to the lost item; half of the items are further away than MIDDLE
ROUTE = {"FirstVisit": (10, 13)}  # length in metres; LONG is for all others
LONG = 17, 27
APART, PAST = 3.5, 1.8  # metres between two quest givers, and from a trail to all others
CALL = 1.75  # metres from a quest giver at which passing friends are not stopped
BESIDE = 1.5  # metres from the start of a trail to what stands beside it
FROM_WAYS_OUT = {"quest": 5, "trail": 3.5, "shimmer": 2.5}


def smooth(line, step=.4):
    """Points at equal distances along the curve through the given points, and its length. The game calculates the same curve."""
    path = curve([(x, z, 0) for x, z in line], 24)[:, :2]
    distances = np.concatenate([[0], np.cumsum(np.linalg.norm(np.diff(path, axis=0), axis=1))])
    at = np.linspace(0, distances[-1], max(2, math.ceil(distances[-1] / step)))
    return np.stack([np.interp(at, distances, path[:, i]) for i in (0, 1)], 1), distances[-1]


def crosses_itself(path):
    gap = np.linalg.norm(path[:, None] - path[None], axis=2)
    apart = np.abs(np.subtract.outer(np.arange(len(path)), np.arange(len(path)))) > 5
    return (gap[apart] < .7).any()


def beside(x, z, face, side):
    """The position beside the start of a trail. A `side` of 180 is to the left."""
    return x + BESIDE * math.cos(math.radians(side)), z + BESIDE * math.sin(math.radians(side))


def errands(ways_out, quests, trails, shimmer, props, reach=1.6):
    """Returns the tables in the format of the plan, and all spots that must be reachable on foot.

    Raises an error if a table contains something that can't be played.
    """
    spots, faults = [], []

    def require(condition, text):
        if not condition:
            faults.append(text)

    def clear(kind, points):
        for exit_spot in ways_out:
            distance = np.linalg.norm(np.array(points)[:, :2] - exit_spot, axis=1).min()
            require(distance >= FROM_WAYS_OUT[kind], f"{kind} at {points[0]}: {distance:.1f} m from the exit at {exit_spot}")
        spots.extend([tuple(np.round(point[:2], 2)) for point in points])

    def spot(x, z, face=0):
        return {"at": [x, 0, z], "turn": (180 - face) % 360}

    waiting = [(x, z) for (x, z, _), _ in quests] + [(x, z) for friend, starts in trails.items() if friend != "FirstVisit" for (x, z, *_), _ in starts]
    for (x, z, face), hiding_places in quests:
        clear("quest", [(x, z), *hiding_places])
        for hiding_place in hiding_places:
            require(NEAR <= math.dist((x, z), hiding_place) <= FAR, f"quest at {x, z}: {hiding_place} is {math.dist((x, z), hiding_place):.1f} m away")
    off = [math.dist(giver[:2], hiding_place) for giver, hiding_places in quests for hiding_place in hiding_places]
    require(np.median(off) >= MIDDLE, f"quests: half of the lost items are nearer than {np.median(off):.1f} m")
    for friend, starts in trails.items():
        spots.extend(beside(*start) for start, _ in starts)
        for (x, z, *_), routes in starts:
            others = [spot for spot in waiting if spot != (x, z)] if friend != "FirstVisit" else []  # no other quests on the first visit
            require(all(math.dist((x, z), other) >= APART for other in others), f"trail of {friend}: somebody waits near {x, z}")
            past = min(np.linalg.norm(smooth(line)[0] - (x, z), axis=1).min() for layout in shimmer for _, line in layout)
            require(past >= CALL or friend == "FirstVisit", f"trail of {friend}: shimmer leads into {x, z}")
            for route in routes:
                path, long = smooth(route)
                clear("trail", path)
                spots.extend(tuple(np.array(route[-1]) + step) for step in ((.3, 0), (-.3, 0), (0, .3), (0, -.3)))  # the goal needs space around it
                least, most = ROUTE.get(friend, LONG)
                require(least <= long <= most, f"trail of {friend} to {route[-1]}: {long:.1f} m long")
                for other in others:
                    require(np.linalg.norm(path - other, axis=1).min() >= PAST, f"trail of {friend} to {route[-1]} leads past {other}")
                require(not crosses_itself(path), f"trail of {friend} to {route[-1]} crosses itself")
                require(math.dist(route[0], (x, z)) < 3, f"trail of {friend} to {route[-1]} begins far from {x, z}")
    for layout in shimmer:
        for count, line in layout:
            clear("shimmer", smooth(line)[0])
    for model, x, z, face, size, answer in props:
        if answer == "Carry":
            spots.append((x, z))
    if faults:
        raise ValueError("\n".join(faults))
    return {
        "quests": [spot(*giver) | {"hidden": [spot(*hiding_place) for hiding_place in hiding_places]} for giver, hiding_places in quests],
        "trails": {
            friend: [spot(*start[:3]) | {"beside": beside(*start), "routes": [smooth(route, 1)[0] for route in routes]} for start, routes in starts] for friend, starts in trails.items()
        },
        "shimmer": [[{"count": count, "line": line} for count, line in layout] for layout in shimmer],
        "props": [{"model": model, **spot(x, z, face), "size": size, "answer": answer}
                  for model, x, z, face, size, answer in props]
    }, spots
