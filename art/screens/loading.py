"""Renders the pictures for the loading screens of single locations.

blender -b --python art/screens/loading.py -- content/garden/Textures/LoadingGarden [samples] flowers bee
and likewise heights/Textures/LoadingSky clouds balloon, travel/Textures/LoadingLantern curtains lantern. `layers.py` compresses them.
"""
import sys
from math import cos, pi, sin
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parent.parent / "kit"))
from garden import bloom, leaf
from props import *
from studio import Studio

WIDE, HIGH = 30.0, 5.0  # size of a strip in metres


def strip(folder, name, fine, tone, top, dress=(), wool=260000):
    """A strip of felt as wide as any screen, cut along `top` (the height at x) and hemmed. `dress` is what grows or is sewn on it."""
    studio = Studio(sun_direction=(-.5, -.8, 1.2), soft=10)
    edge = [(x, top(x)) for x in np.arange(WIDE / 2 + 1, -WIDE / 2 - 1, -.05)]
    studio.add(cutout([(-WIDE / 2 - 1, -1), (WIDE / 2 + 1, -1)] + edge, .3, tone, FELT, .06), wool=wool, length=.06)
    studio.add(stitches([(x, -.19, z - .42) for x, z in edge[::-1][::7]], mix(tone, "white", .6), .24, .03))
    if dress:
        studio.add(join(dress))
    studio.take(folder / f"{name}.png", (1500, 250), (0, -40, HIGH / 2 + 6), (0, 0, HIGH / 2), samples=max(24, fine // 2), clear=True, flat=HIGH)


def flowers(folder, fine):
    """Three rows of felt bushes full of flowers. Each row hides the lower ends of the one behind."""
    rows = (("Deep", "6F9B57", ("coral", "cream", "honey", "lilac"), 0), ("Leaf", "9DBB5E", ("rose", "white", "apricot", "coral"), 1),
            ("Pale", "C9D88F", ("honey", "rose", "cream", "lilac"), 2))
    for name, tone, colours, phase in rows:
        chance = random.Random(phase)

        def top(x):
            return 3.05 + .55 * abs(cos(pi * (x / 3 + phase * .31))) ** .7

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
            if i % 2:  # some flowers grow further down
                low = chance.uniform(.8, 1.4)
                grown.append(bloom(colours[(i + 1) % 4], size * .7, 5).turn(x=84, y=i * 20).move(x + .35, -.24, top(x + .35) - low))
        strip(folder, f"Flowers{name}", fine, tone, top, grown)


def clouds(folder, fine):
    """Puffs of all sizes, with paper birds that carry letters."""
    for name, tone, birds, phase in (("Lilac", "C9B9E2", ("coral", "white"), 0), ("Rose", "F3D9DF", ("teal", "honey"), 1), ("White", "FAF6F8", ("lilac", "coral"), 2)):
        chance, puffs, x = random.Random(phase + 5), [], -WIDE / 2 - 2
        while x < WIDE / 2 + 2:
            size = chance.choice((.8, 1.1, 1.5, 1.9))
            puffs.append((x + size, size, 4.35 - size + chance.uniform(-.35, .1)))
            x += size * 1.45

        def top(x, puffs=puffs):
            return max([2.3] + [high + (r * r - (x - at) ** 2) ** .5 for at, r, high in puffs if abs(x - at) < r])

        flock = []
        for i, x in enumerate(np.arange(-WIDE / 2 + 1.2 + phase, WIDE / 2, 4.3)):
            bird = join(cutout([(-.34, 0), (.1, -.1), (.38, .08), (.08, .12), (-.1, .36)], .03, birds[i % 2], PAPER, 0), cutout([(-.08, .03), (.15, .05), (.17, .34)], .03, mix(birds[i % 2], "white", .5), PAPER, 0).move(0, -.05))
            flock.append(bird.scale(1.15).turn(y=chance.uniform(-24, 12)).move(x, -.3, top(x) - chance.uniform(1.1, 1.7)))
        strip(folder, f"Clouds{name}", fine, tone, top, flock)


def turned(profile, colour, surface, sides):
    """A turned piece with smooth normals, since it is seen from nearby."""
    smooth = curve([(r, 0, z) for r, z in profile], 6)
    return lathe([(max(r, 0), z) for r, _, z in smooth[:-1]] + [profile[-1]], colour, surface, sides)


def balloon(folder, fine):
    """A balloon. A scarf hangs over the rim of its basket."""
    studio = Studio(sun_direction=(-.6, -.9, 1.1), soft=8)
    tones = ("coral", "cream", "honey", "cream")
    bag = turned([(.34, 0), (.52, .2), (1.05, .85), (1.34, 1.6), (1.3, 2.25), (.96, 2.8), (.4, 3.1), (0, 3.16)], "cream", FELT, 48).stripes(tones, 48, 4)
    studio.add(bag.move(0, 0, 1.6), wool=110000, length=.04)
    basket = join(lathe([(.42, 0), (.5, .05), (.58, .6), (.63, .64), (.6, .72), (.5, .7), (.46, .1)], "birch", WOOD, 24), [lathe([(r, z), (r + .04, z + .05), (r, z + .1)], tone, FELT, 24) for r, z, tone in ((.55, .34, "coral"), (.52, .16, "walnut"))])
    ropes = [tube([(x * .56, y * .56, .68), (x * .5, y * .5, 1.75)], .022, "walnut", WOOD, 6) for x, y in around(6, 1, pi / 6)]
    flags = [cutout([(-.15, 0), (.15, 0), (0, -.3)], .02, ("white", "coral", "honey")[i % 3], PAPER, 0).turn(z=i * 360 / 16 + 90).move(1.2 * cos(i * pi / 8), 1.2 * sin(i * pi / 8), 2.65) for i in range(16)]
    scarf = tube([(.28, -.52, .74), (.34, -.68, .62), (.40, -.70, .3), (.54, -.72, .05)], (.07, .09, .09, .08), "teal", FELT, 8).stripes(("teal", "cream"), 8, 1)
    hearts = [join([ball(.15, "coral", FELT, 14).scale(1, .5, 1).move(x, 0, .08) for x in (-.1, .1)], cutout([(-.235, .06), (.235, .06), (0, -.26)], .12, "coral", FELT, .03)).move(0, -1.36, 3.35)]
    studio.add(join(basket, ropes, flags, scarf, hearts))
    studio.take(folder / "Balloon.png", (512, 512), (0, -17, 3.4), (0, 0, 2.36), lens=17.5, samples=fine, clear=True)


def curtains(folder, fine):
    """Scalloped cloth with stars, like the curtains of the palace at dusk."""
    for name, tone, star_, phase in (("Plum", "6E4A74", "F3C45C", 0), ("Lilac", "A58CC4", "FBEBC0", 1), ("Dusk", "E3C6D8", "EDB54A", 2)):
        def top(x, phase=phase):
            return 3.3 + .95 * abs(sin(pi * (x / 3.2 + phase * .37))) ** .55

        stars = []
        for i, x in enumerate(np.arange(-WIDE / 2 + .8, WIDE / 2, 1.6)):
            size = (.34, .2, .27)[i % 3]
            stars.append(cutout([(a * k, b * k) for (a, b), k in zip(around(10, size, pi / 2), (1, .5) * 5)], .08, star_, FELT, .03).turn(y=i * 31).move(x, -.2, top(x) - (1.0, 1.75)[i % 2]))
        beads = [ball(.11, "F3C45C", ENAMEL, 12).move(x, -.02, top(x) + .06) for x in np.arange(-15.2 - 3.2 * phase * .37 + 1.6, 16, 3.2)]
        strip(folder, f"Curtain{name}", fine, tone, top, [*stars, *beads])


def lantern(folder, fine):
    """A paper lantern with a moon and stars cut into it."""
    studio = Studio(sun_direction=(-.6, -.9, 1.1), soft=8)
    globe = turned([(.3, 0), (.78, .28), (1.02, .9), (.98, 1.4), (.7, 1.86), (.3, 2.05)], "F3CB74", GLOW, 48)
    light = np.exp(-((globe.verts[:, 2] - 1) / .75) ** 2 - (globe.verts[:, 0] / .85) ** 2)[:, None]  # a candle shines through the paper
    globe.colours = globe.colours * light + rgb("D9834F") * (1 - light)
    ribs = [tube([((r + .012) * cos(a), (r + .012) * sin(a), z) for a in np.linspace(0, 2 * pi, 41)], .016, "E59A5C", PAPER, 5) for r, z in ((.62, .18), (.93, .6), (1.03, 1.05), (.95, 1.45), (.66, 1.88))]
    caps = [lathe([(.36, z), (.4, z + .06), (.36, z + .14), (.2, z + .15)], "plum", WOOD, 24) for z in (-.1, 2.02)]
    moon = cutout([(.36 * cos(a), .36 * sin(a)) for a in np.linspace(.9, 2 * pi - .9, 18)] + [(.13 + .27 * cos(a), .27 * sin(a)) for a in np.linspace(2 * pi - 1.25, 1.25, 14)], .05, "FFF6DA", PAPER, .01).turn(y=-20).move(-.16, -1.06, 1.0)
    stars = [cutout([(a * k, b * k) for (a, b), k in zip(around(10, size, pi / 2), (1, .5) * 5)], .05, "FFF6DA", PAPER, .01).turn(z=34 * x).move(x, y, z) for x, y, z, size in ((.42, -.96, 1.36, .15), (.5, -.92, .78, .1), (-.5, -.9, 1.55, .09))]
    handle = tube([(.34 * cos(a), 0, 2.15 + .52 * sin(a)) for a in np.linspace(0, pi, 17)], .035, "walnut", WOOD, 8)
    tassel = join(ball(.1, "coral", FELT, 14).move(0, 0, -.2), lathe([(.03, -.25), (.13, -.75), (.1, -.78), (0, -.74)], "coral", FELT, 14))
    bow = join([ball(.17, "coral", FELT, 12).scale(1.3, .5, .8).turn(y=18 * s).move(.2 * s, 0, 2.72) for s in (-1, 1)], ball(.08, "honey", ENAMEL, 10).move(0, -.06, 2.7))
    studio.add(join(globe, ribs, caps, moon, stars, handle, tassel, bow))
    studio.take(folder / "Lantern.png", (512, 512), (0, -13, 1.5), (0, 0, 1.02), lens=17.5, samples=fine, clear=True)


def bee(folder, fine):
    """A bee that carries a letter nearly as large as herself."""
    studio = Studio(sun_direction=(-.6, -.9, 1.1), soft=8)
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


JOBS = {"flowers": flowers, "bee": bee, "clouds": clouds, "balloon": balloon, "curtains": curtains, "lantern": lantern}

if __name__ == "__main__":
    folder_, *rest = sys.argv[sys.argv.index("--") + 1:]
    samples = int(rest.pop(0)) if rest and rest[0].isdigit() else 90
    Path(folder_).mkdir(parents=True, exist_ok=True)
    for job in rest:
        JOBS[job](Path(folder_), samples)
