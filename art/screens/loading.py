"""The pictures of the loading screens that lead to single places.

blender -b --python art/screens/loading.py -- content/garden/Textures/LoadingGarden [samples] [flowers | bee]
"""
import sys
from math import cos, pi, sin
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parent.parent / "kit"))
from garden import bloom, leaf
from props import *
from studio import Studio

WIDE, HIGH = 30.0, 5.0  # metres of a strip


def flowers(folder, fine):
    """Three rows of felt bushes full of flowers; each hides what lies below its tops."""
    rows = (("Deep", "6F9B57", ("coral", "cream", "honey", "lilac"), 0), ("Leaf", "9DBB5E", ("rose", "white", "apricot", "coral"), 1),
            ("Pale", "C9D88F", ("honey", "rose", "cream", "lilac"), 2))
    for name, tone, colours, late in rows:
        studio, chance = Studio(way=(-.5, -.8, 1.2), soft=10), random.Random(late)

        def top(x):
            return 3.05 + .55 * abs(cos(pi * (x / 3 + late * .31))) ** .7

        edge = [(x, top(x)) for x in np.arange(WIDE / 2 + 1, -WIDE / 2 - 1, -.05)]
        studio.add(cutout([(-WIDE / 2 - 1, -1), (WIDE / 2 + 1, -1)] + edge, .3, tone, FELT, .06), wool=260000, length=.06)
        studio.add(stitches([(x, -.19, z - .42) for x, z in edge[::-1][::7]], mix(tone, "white", .6), .24, .03))
        grown = []
        for i, x in enumerate(np.arange(-WIDE / 2, WIDE / 2, .78)):
            x, tall = x + chance.uniform(-.2, .2), chance.uniform(.2, .95)
            z, size = top(x) + tall, chance.uniform(.24, .40)
            colour = colours[i * 3 % 4]
            grown.append(tube([(x, .02, z - tall - .3), (x + .04, 0, z - tall * .5), (x, -.05, z)], .035, "moss", FELT, 6))
            if i % 3 == 1:
                cup = lathe([(.05, 0), (.19, .12), (.20, .28), (.13, .42)], colour, FELT, 14)
                grown.append(cup.turn(y=chance.uniform(-12, 12)).move(x, -.06, z - .05))
            else:
                grown.append(bloom(colour, size, (5, 6, 7)[i % 3], "honey" if colour != "honey" else "walnut").turn(x=82, y=chance.uniform(-20, 20)).move(x, -.12, z))
            if i % 2:  # some bloom in the green, too
                low = chance.uniform(.8, 1.4)
                grown.append(bloom(colours[(i + 1) % 4], size * .7, 5).turn(x=84, y=i * 20).move(x + .35, -.24, top(x + .35) - low))
        studio.add(join(grown))
        studio.take(folder / f"Flowers{name}.png", (1500, 250), (0, -40, HIGH / 2 + 6), (0, 0, HIGH / 2), samples=max(24, fine // 2), clear=True, flat=HIGH)


def bee(folder, fine):
    """She carries a letter nearly as large as herself."""
    studio = Studio(way=(-.6, -.9, 1.1), soft=8)
    coat = [Lump((.02, 0, 0), .62, (.42, 0, .05), .52, "honey"), Lump((-.62, -.04, .12), .40, colour="F4CC7A")]
    body = felt(coat, .045, .05)
    for low, high in ((-.06, .14), (.36, .54), (.74, .98)):
        body.colours[(body.verts[:, 0] > low) & (body.verts[:, 0] < high)] = rgb("6B4636")
    studio.add(body, wool=150000, length=.045)
    wings = [join(ball(.5, "F4F8F4", PAPER, 24).scale(.50, .10, 1).move(0, 0, .45), stitches([(.30 * sin(a), -.055, .45 + .62 * .62 * cos(a)) for a in np.linspace(0, 2 * pi, 26)], "sky", .06, .012)).turn(y=turn).move(x, y, .42)
             for turn, x, y in ((24, .10, -.16), (-20, .02, .20), (48, .26, .12))]
    eyes = [ball(.055, "ink", ENAMEL, 12).move(x, y, .20) for x, y in ((-.93, -.22), (-.74, -.40))]
    cheek = ball(.075, "rose", FELT, 10).scale(1, .4, .8).move(-.66, -.41, .06)
    smile = tube([(-.93 + .05 * i, -.33 - .022 * i, .02 + .02 * abs(i - 1.5)) for i in range(4)], .014, "plum", FELT, 5)
    feelers = [join(tube(curve([(-.72, y, .46), (-.82, y * 1.4, .72), (-1.0, y * 1.6, .84)], 4), .022, "6B4636", FELT, 6), ball(.055, "coral", FELT, 10).move(-1.0, y * 1.6, .84)) for y in (-.14, .1)]
    letter = join(box(1.12, .07, .74, "F9F1DF", PAPER, .02, 2), tube([(-.54, -.045, .72), (0, -.05, .30), (.54, -.045, .72)], .014, "D9C3A0", PAPER, 5),
                  bloom("coral", .15, 5).turn(x=90).move(0, -.07, .30)).turn(y=-7).move(.02, -.10, -1.52)
    threads = [tube([(x, -.12, -.86), (x * .5, -.1, -.42)], .016, "coral", FELT, 5) for x in (-.42, .42)]
    feet = [tube([(x, -.2, -.42), (x * .8, -.16, -.62)], .04, "6B4636", FELT, 6) for x in (-.2, .2, .45)]
    studio.add(join(wings, eyes, cheek, smile, feelers, letter, threads, feet))
    studio.take(folder / "Bee.png", (512, 512), (0, -12, 1.2), (0, 0, -.05), lens=15.5, samples=fine, clear=True)


JOBS = {"flowers": flowers, "bee": bee}

if __name__ == "__main__":
    folder_, *rest = sys.argv[sys.argv.index("--") + 1:]
    samples = int(rest.pop(0)) if rest and rest[0].isdigit() else 90
    Path(folder_).mkdir(parents=True, exist_ok=True)
    for job in rest or JOBS:
        JOBS[job](Path(folder_), samples)
