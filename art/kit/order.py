"""Sorts the triangles of a model so that the GPU draws them as fast as possible. `glb` does this for all models that it writes. For other models:

/usr/bin/python3 art/kit/order.py content

Triangles that share corners follow each other, since the GPU caches the corners that it has calculated last. The algorithm peels the mesh like an
apple: it always continues around the corner that has been in the cache longest. Where it has to start again, a new patch begins. The outermost patches
are drawn first, because everything that they hide does not need to be painted afterwards.
"""
import json
import struct
import sys
from pathlib import Path

import numpy as np

REMEMBERED = 24  # corners in the cache


def outermost_first(triangles, positions):
    """Returns the triangles in their new order. The result does not depend on the order in which they are passed."""
    triangles = np.asarray(triangles).reshape(-1, 3)
    triangles = triangles[np.lexsort(triangles.T[::-1])]
    patches = [triangles[patch] for patch in peel(triangles.tolist(), len(positions))]
    corners = np.asarray(positions, "f4").astype(float)
    middle = corners[triangles].mean(axis=(0, 1))

    def far_out(patch):
        """The distance of a patch from the middle, in the direction that the patch faces."""
        a, b, c = corners[patch].transpose(1, 0, 2)
        normal = np.cross(b - a, c - a).sum(axis=0)
        return (corners[patch].mean(axis=(0, 1)) - middle) @ normal / max(np.linalg.norm(normal), 1e-12)

    return np.concatenate(sorted(patches, key=far_out, reverse=True))


def peel(triangles, corner_count):
    """The indices of the triangles, patch by patch."""
    around = [[] for _ in range(corner_count)]
    for i, triangle in enumerate(triangles):
        for corner in triangle:
            around[corner].append(i)
    left = [len(own) for own in around]  # for each corner, the number of its triangles that are not sorted yet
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
            # Prefer the oldest corner that is still cached when all of its triangles have been drawn.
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
        positions = [numbers(part["attributes"]["POSITION"]) for part in mesh["primitives"]]
        lists = [(part["indices"], own) for part, own in zip(mesh["primitives"], positions)]
        lists += [(accessor, np.concatenate(positions)) for accessor in mesh.get("extras", {}).values()]  # see art/outlines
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
