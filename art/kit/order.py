"""The order in which a model's triangles are drawn fastest. All that `glb` writes has it; for models that come from elsewhere:

/usr/bin/python3 art/kit/order.py content

Triangles that share corners come one after the other: who draws them has worked out most corners already. It is a walk over
the mesh as one peels an apple, always on around the corner that was met longest ago and is still remembered. Where it has to
begin anew, a patch ends. The outermost patches come first, since what they hide needs no paint then.
"""
import json
import struct
import sys
from pathlib import Path

import numpy as np

REMEMBERED = 24  # corners


def outermost_first(triangles, places):
    """The same triangles; whatever order they come in, the result is one and the same."""
    triangles = np.asarray(triangles).reshape(-1, 3)
    triangles = triangles[np.lexsort(triangles.T[::-1])]
    patches = [triangles[patch] for patch in peel(triangles.tolist(), len(places))]
    corners = np.asarray(places, "f4").astype(float)
    middle = corners[triangles].mean(axis=(0, 1))

    def far_out(patch):
        """From the middle, the way that the patch faces."""
        a, b, c = corners[patch].transpose(1, 0, 2)
        way = np.cross(b - a, c - a).sum(axis=0)
        return (corners[patch].mean(axis=(0, 1)) - middle) @ way / max(np.linalg.norm(way), 1e-12)

    return np.concatenate(sorted(patches, key=far_out, reverse=True))


def peel(triangles, corner_count):
    """Numbers of triangles, patch by patch."""
    around = [[] for _ in range(corner_count)]
    for i, triangle in enumerate(triangles):
        for corner in triangle:
            around[corner].append(i)
    left = [len(own) for own in around]  # triangles that are still to come
    met, is_done = [-REMEMBERED - 1] * corner_count, [False] * len(triangles)
    now, waiting, patches = 0, [], []

    def next_patch():
        while waiting:
            if left[corner := waiting.pop()]:
                return corner
        return next(untouched, None)

    untouched = (corner for corner in range(corner_count) if left[corner])
    while (corner := next_patch()) is not None:
        patches.append([])
        while corner is not None:
            just_met = []
            for i in around[corner]:
                if not is_done[i]:
                    is_done[i] = True
                    patches[-1].append(i)
                    just_met += triangles[i]
                    for own in triangles[i]:
                        left[own] -= 1
                        if now - met[own] > REMEMBERED:
                            met[own] = now
                            now += 1
            waiting += just_met
            # Of those just met: what would be forgotten before all around it is done comes last.
            corner, oldest = None, -1
            for own in just_met:
                age = now - met[own]
                if left[own] and (age := age if age + 2 * left[own] <= REMEMBERED else 0) > oldest:
                    corner, oldest = own, age
    return patches


def order(path):
    """Changes the order of the triangles in a file, and nothing else."""
    data = bytearray(path.read_bytes())
    text_length, = struct.unpack_from("<I", data, 12)
    gltf = json.loads(data[20:20 + text_length])

    def numbers(accessor):
        accessor = gltf["accessors"][accessor]
        view = gltf["bufferViews"][accessor["bufferView"]]
        kind, width = {5123: "<u2", 5125: "<u4", 5126: "<f4"}[accessor["componentType"]], {"SCALAR": 1, "VEC3": 3}[accessor["type"]]
        start = 28 + text_length + view.get("byteOffset", 0) + accessor.get("byteOffset", 0)
        size = np.dtype(kind).itemsize
        return np.ndarray((accessor["count"], width), kind, data, start, (view.get("byteStride", size * width), size))

    for mesh in gltf["meshes"]:
        places = [numbers(part["attributes"]["POSITION"]) for part in mesh["primitives"]]
        lists = [(part["indices"], own) for part, own in zip(mesh["primitives"], places)]
        lists += [(accessor, np.concatenate(places)) for accessor in mesh.get("extras", {}).values()]  # see art/outlines
        for accessor, own in lists:
            corners = numbers(accessor)
            corners[:] = outermost_first(corners, own).reshape(-1, 1)
    if data != path.read_bytes():
        path.write_bytes(data)
        print(path)


if __name__ == "__main__":
    for file in sys.argv[1:]:
        for model in sorted(Path(file).rglob("*.glb")) if Path(file).is_dir() else [Path(file)]:
            order(model)
