"""The round lawn in the first scene of the small app in tests/Pairs.

blender -b --python art/kit/lawn.py -- tests/Pairs/content/pairs/Models
"""
import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parent))
from garden import *

WIDE = 2.3                                   # from the middle to the edge, in metres


def lawn():
    """A felt mat with scallops and a running stitch. The flowers leave room to walk."""
    mat = lathe([(WIDE * r, z) for r, z in ((.97, -.1), (1, -.07), (.985, 0), (.75, 0), (.5, 0), (.25, 0), (0, 0))], mix("leaf", "mint", .3), FELT, 96)
    angle = np.arctan2(mat.verts[:, 1], mat.verts[:, 0])
    mat.verts[:, :2] *= 1 + .03 * abs(np.cos(12 * angle))[:, None]
    seam = stitches([(x, y, .008) for x, y in around(90, WIDE * .93)], "cream", .07, .01)
    beds = [(1.65, -1.05), (-1.75, -.9), (1.0, -1.7)]
    return join(mat, seam, [daisies(colour).scale(.8).turn(z=180).move(*spot) for colour, spot in zip(("cream", "rose", "cream"), beds)])


if __name__ == "__main__":
    save(Path(sys.argv[sys.argv.index("--") + 1]) / "Lawn.glb", lawn(), ground=False)
