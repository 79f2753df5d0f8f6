"""Things that gardeners build, use and leave lying about."""
from garden import *
from houses import door, round_window
from street import heap


def flower_arch():
    """An arch three friends high, with every flower of the garden on it."""
    path = [(-1.72, z) for z in (.25, .8, 1.4, 1.95)] + [
        (-1.72 * cos(a), 2.2 + 1.2 * sin(a)) for a in np.linspace(.2, pi - .2, 9)
    ] + [(1.72, z) for z in (1.95, 1.4, .8, .25)]
    hedge = felt([Lump((x, .1 * (-1) ** i, z), .40 + .06 * sin(i * 2.1), colour=("moss", "leaf", "8FAE62")[i % 3]) for i, (x, z) in enumerate(path)], .15, .06)
    hedge.verts[:, 2] = np.maximum(hedge.verts[:, 2], 0)
    chance, spots = random.Random(5), []
    for x, z in path + path + path[3:-3]:
        spots.append((x * chance.uniform(.85, 1.2), -1.3, z + chance.uniform(-.25, .3)))
    blooms = []
    for i, place in enumerate(drape(hedge, spots, .05)):
        colour = ("coral", "cream", "honey", "rose", "lilac", "white", "apricot")[i % 7]
        size = (.30, .20, .25, .16)[i % 4]
        blooms.append(bloom(colour, size, (6, 5, 7)[i % 3], "plum" if colour == "honey" else "honey").turn(x=66, z=25 * place[0]).move(*place))
    top = drape(hedge, [(x, -.5, 5) for x in (-1.1, -.3, .45, 1.2)], .03)
    crown = [bloom(c, .3, 6, "honey").turn(x=28).move(*p) for c, p in zip(("rose", "coral", "honey", "lilac"), top)]
    bird = songbird("sea").scale(1.2)
    return join(hedge, blooms, crown, bird.turn(z=-40).move(.05, -.1, 3.76))


def wicket():
    """The exit to the town: two posts with its roofs on them, and a gate that stands open."""
    out = []
    for x, roof in ((-1.35, "coral"), (1.35, "teal")):
        little = join(box(.34, .34, .3, "F9E7C0", WOOD, .03), cutout([(-.26, 0), (.26, 0), (0, .3)], .4, roof, PAPER, .02).move(0, 0, .28),
                      box(.11, .03, .16, "FFE3A0", GLOW, 0).move(0, -.175, .06))
        out += [lathe([(.17, 0), (.18, .06), (.09, .14), (.08, .85), (.13, .9)], "cream", WOOD, 9).move(x), little.move(x, 0, .9)]
    slat = cutout([(-.08, 0), (.08, 0), (.08, .5), (0, .62), (-.08, .5)], .05, "cream", WOOD)
    leaf_ = join([slat.copy().vary(.03).move(.14 + .21 * i, 0, .06 + .04 * sin(i * .9)) for i in range(5)], [box(1.05, .05, .07, "birch").move(.55, .05, z) for z in (.18, .42)])
    return join(out, leaf_.copy().turn(z=-106).move(1.28, -.06), leaf_.scale(-1, 1, 1).turn(z=98).move(-1.28, -.06))


def garden_sign():
    """Arrows with pictures: carrot, frog, toadstool, cup."""

    def arrow(colour, side, picture):
        board = cutout([(-.12, -.15), (.62, -.15), (.82, 0), (.62, .15), (-.12, .15)], .08, colour, WOOD, .02).scale(side, 1, 1)
        return join(board, picture.move(.28 * side, -.07))

    root = join(cutout([(-.05, .05), (.05, .05), (0, -.11)], .05, "apricot", ENAMEL, .01), cutout([(-.05, .05), (0, .12), (.05, .05)], .04, "leaf", ENAMEL, 0))
    cap = join(cutout([(.11 * cos(a), .01 + .1 * sin(a)) for a in np.linspace(0, pi, 7)], .05, "coral", ENAMEL, .01), cutout([(-.035, .01), (.035, .01), (.04, -.09), (-.04, -.09)], .05, "cream", ENAMEL, 0))
    toad = join(ball(.085, "leaf", ENAMEL, 8).scale(1, .4, .8), [ball(.035, "leaf", ENAMEL, 6).move(x, 0, .07) for x in (-.05, .05)], [ball(.014, "ink", ENAMEL, 4).move(x, -.035, .08) for x in (-.05, .05)])
    cup = join(cutout([(-.08, .07), (.08, .07), (.05, -.07), (-.05, -.07)], .05, "white", ENAMEL, .01), cutout(disc(.04, .09, .01, 8), .03, "white", ENAMEL, 0))
    return join(lathe([(.17, 0), (.18, .05), (.08, .1), (.065, 2.2), (.1, 2.24), (0, 2.4)], "walnut", WOOD, 8),
                arrow("coral", -1, cap).turn(z=-8).move(0, -.06, 2.0), arrow("teal", -1, toad).turn(z=10).move(0, -.06, 1.66),
                arrow("honey", 1, cup).turn(z=-6).move(0, -.06, 1.83), arrow("moss", -1, root).turn(z=-12).move(0, -.06, 1.32),
                songbird("honey").scale(.95).turn(z=30).move(0, 0, 2.36))


def tulip_barrow():
    """A wheelbarrow so full of tulips that some have fallen out."""
    tub = join(cutout([(-.62, .35), (.55, .30), (.78, .82), (-.72, .82)], .82, "teal", WOOD, .04), cutout([(-.58, .74), (.66, .74), (.70, .83), (-.64, .83)], .74, "7A5240", FELT, 0))
    wheel = join(tube([(x, 0, z) for x, z in disc(.27) + [(.27, 0)]], .055, "coral", WOOD, 6), [box(.5, .05, .05, "cream", round=0).move(0, 0, -.02).turn(y=a) for a in (0, 60, 120)])
    shafts = [tube([(.9, y * .5, .28), (-.3, y, .42), (-1.35, y * 1.1, .58)], .04, "birch") for y in (-.34, .34)]
    legs = [tube([(-.45, y, .45), (-.5, y, 0)], .04, "birch") for y in (-.34, .34)]
    cup = lathe([(.04, 0), (.11, .08), (.10, .19), (.05, .26)], "white", FELT, 7)
    chance, blooms = random.Random(6), []
    for i in range(22):
        x, y = -.5 + 1.15 * (i % 6) / 5 + chance.uniform(-.05, .05), -.3 + .2 * (i // 6) + chance.uniform(-.05, .05)
        z = 1.02 + .26 * cos(x * 1.6) * cos(y * 2) + chance.uniform(-.04, .08)
        blooms += [cup.copy().paint(("coral", "honey", "rose", "cream", "lilac")[i % 5]).vary(.06).turn(x=-y * 50, y=x * 30).move(x * 1.12, y * 1.2, z)]
    green = felt([Lump((x, 0, .84), .27, colour=("moss", "leaf")[i % 2]) for i, x in enumerate((-.42, -.1, .22, .52))], .13, .03)
    return join(tub, wheel.move(1.0, 0, .28), shafts, legs, green, blooms)


def fallen_tulips():
    """A trail of tulips that leads to the wheelbarrow."""
    cup = lathe([(.03, 0), (.085, .06), (.08, .15), (.04, .2)], "white", FELT, 7)
    one = join(tube([(0, 0, -.38), (.02, 0, -.2), (0, 0, 0)], .018, "moss", FELT, 4), leaf(.26, .05).move(0, 0, -.25))
    return join([join(one.copy(), cup.copy().paint(c)).turn(x=84).turn(z=a).move(x, y, .07)
                 for c, a, x, y in (("coral", 30, 0, 0), ("honey", 100, .7, .35), ("rose", -40, 1.25, -.15))])


def soil(wide=2.6, deep=1.3, high=.16, tone="8D6A55"):
    """A raised bed of felt earth with a soft edge and ridges."""
    x, y = np.meshgrid(np.linspace(-1, 1, 19), np.linspace(-1, 1, 13))
    px, py = x * wide / 2 * np.sqrt(1 - .16 * y * y), y * deep / 2 * np.sqrt(1 - .16 * x * x)
    edge = np.clip((1 - np.maximum(np.abs(x), np.abs(y))) * 5, 0, 1)
    z = high * np.sin(edge * pi / 2) * (1 + .14 * np.cos(py * 9.5)) - .02
    bed_ = sheet(np.stack([px, py, z], -1), tone, FELT)
    rim = [(wide / 2 * cos(a) * min(1.02, 1.3 - .3 * abs(sin(2 * a))) , deep / 2 * sin(a) * min(1.02, 1.3 - .3 * abs(sin(2 * a)))) for a in np.linspace(0, 2 * pi, 40)]
    return join(bed_, stitches(drape(bed_, [(px_ * .93, py_ * .9, high) for px_, py_ in rim], .012), "D8B07C", .09, .014))


def cabbage(size=.2):
    """Leaves around a heart."""
    head = ball(size * .75, "leaf", FELT, 8).move(0, 0, size * .7)
    frill = [ball(size * .8, ("moss", "8FAE62")[i % 2], FELT, 7).scale(1, .3, .8).turn(x=-28).move(0, -size * .72, size * .55).turn(z=i * 60) for i in range(6)]
    return join(head, frill)


def bed_cabbages():
    chance = random.Random(2)
    return join(soil(), [cabbage(chance.uniform(.17, .25)).turn(z=chance.uniform(0, 90)).move(x + chance.uniform(-.06, .06), y, .12)
                         for x in (-.9, -.3, .32, .92) for y in (-.28, .32) if (x, y) != (.32, -.28)], snail("honey").scale(1.1).turn(z=70).move(.36, -.3, .15))


def bed_carrots():
    """One carrot has been pulled out already. Its hole is still there."""
    green = join([leaf(.3, .05, ("leaf", "moss")[i % 2]).scale(.8, 1, 1.6).turn(z=i * 72) for i in range(5)])
    top = lathe([(.08, 0), (.09, .05), (.04, .09)], "apricot", FELT, 8)
    out = [join(top, green).turn(z=i * 50).move(-1.0 + .4 * (i % 6), (-.32, .1)[i // 6] + .04 * sin(i * 2), .15) for i in range(12) if i not in (4, 9)]
    holes = [lathe([(.11, .155), (.10, .16), (0, .145)], "5E4438", FELT, 9).move(-1.0 + .4 * (i % 6), (-.32, .1)[i // 6]) for i in (4, 9)]
    plate = join(tube([(0, 0, 0), (0, 0, .5)], .022, "birch"), cutout([(-.13, .36), (.13, .36), (.13, .6), (-.13, .6)], .03, "cream", WOOD),
                 cutout([(-.05, .52), (.05, .52), (0, .38)], .05, "apricot", ENAMEL, 0))
    return join(soil(2.7, 1.2), out, holes, plate.turn(y=-6).move(1.25, .35, .05))


def bed_pumpkins():
    """A vine runs over the edge of its bed."""
    vine = tube(curve([(-1.1, 0, .2), (-.5, .3, .22), (.1, -.2, .22), (.8, .2, .2), (1.5, -.2, .05), (2.0, .1, .03)], 4), .035, "moss", FELT, 5)
    plates = [lathe([(.05, .3), (.28, .34), (.3, .36), (0, .30)], ("moss", "leaf", "8FAE62")[i % 3], FELT, 7).scale(.9 + .25 * (i % 2)).turn(x=14 * sin(i), y=12 * cos(i)).move(x, y, -.02)
              for i, (x, y) in enumerate(((-1.0, .3), (-.55, -.25), (-.1, .35), (.3, -.45), (.7, .5), (1.15, -.3), (1.6, .25)))]
    return join(soil(2.8, 1.5, tone="94705A"), vine, plates, pumpkin(.36).move(-.75, .12, .1), pumpkin(.26, "honey").move(.5, .05, .1), pumpkin(.18).turn(z=40).move(1.9, -.25))


def bed_leeks():
    """Tall green fans in two rows, and a string that has not been wound up yet."""
    fan = join([leaf(.42, .05, ("7FA88A", "9DBF8F")[i % 2]).scale(.55, 1, 2.1).turn(z=i * 180 + 20 * i) for i in range(4)], lathe([(.045, 0), (.05, .16), (.03, .22)], "F0EEDA", FELT, 6))
    peg = join(tube([(0, 0, 0), (0, 0, .34)], .025, "coral", WOOD, 5), ball(.04, "coral", WOOD, 6).move(0, 0, .35))
    return join(soil(2.5, 1.3, tone="94705A"), [fan.copy().turn(z=i * 37).move(-.95 + .38 * (i % 6), (-.3, .3)[i // 6], .13) for i in range(12)], peg.copy().move(-1.35, 0), peg.move(1.35, 0), tube([(-1.35, 0, .3), (0, 0, .24), (1.35, 0, .3)], .01, "cream", FELT, 3))


def bed_strawberries():
    """Berries in straw; one has a bite."""
    berry = lathe([(0, 0), (.05, .03), (.085, .11), (.06, .15), (0, .16)], "coral", ENAMEL, 7)
    plant_ = join([lathe([(.02, .16), (.13, .19), (.14, .2), (0, .17)], ("leaf", "moss")[i % 2], FELT, 6).turn(x=-20).move(0, -.12).turn(z=i * 72) for i in range(5)],
                  [berry.copy().vary(.05).move(x, y, .03) for x, y in ((.2, -.16), (-.14, -.24))], bloom("white", .07, 5).move(.02, .03, .27))
    straw = felt([Lump((x, y, .07), .16, (x + .2, y, .07), .15, ("EBCB7E", "E3BE6E")[i % 2]) for i, (x, y) in enumerate((a, b) for a in (-.95, -.45, .05, .55) for b in (-.22, .24))], .15, .04).scale(1, 1.2, .75)
    return join(soil(2.4, 1.15), straw, [plant_.copy().turn(z=i * 80).move(x, y, .10) for i, (x, y) in enumerate((a, b) for a in (-.8, -.1, .65) for b in (-.26, .26))])


def wattle(length=2.4):
    """A knee-high fence of woven twigs."""
    stakes = [tube([(x, 0, 0), (x + .03 * sin(x * 9), 0, .55 + .05 * sin(x * 7))], .035, "8A6350", WOOD, 5) for x in np.linspace(-length / 2, length / 2, 6)]
    twigs = [tube([(x, .045 * (-1) ** (i + k), .10 + .1 * k + .015 * sin(x * 3 + k)) for i, x in enumerate(np.linspace(-length / 2 - .08, length / 2 + .08, 11))], .038, ("B98A5A", "C99A62", "A97B50")[k % 3], WOOD, 4) for k in range(4)]
    return join(stakes, twigs)


def soft_bed(tone="coral"):
    """Loose earth, so flat that hooves remain visible. After a tap, a flower as tall as a friend shoots up."""
    earth = lathe([(.62, -.02), (.60, .015), (.46, .03), (.2, .035), (0, .035)], "9A765F", FELT, 18)
    crumbs = [ball(.035 + .01 * (i % 3), "9A765F", FELT, 5).vary(.12).scale(1.2, 1, .5).turn(z=i * 50).move(x, y, .03)
              for i, (x, y) in enumerate([*around(5, .2), *around(10, .45)])]
    ring = [ball(.085, mix("stone", "cream", .3 + .3 * (i % 3)), PAPER, 7).vary(.04).scale(1.15, .9, .75).turn(z=i * 37).move(x, y, .04) for i, (x, y) in enumerate(around(14, .66))]
    sprout = join([leaf(.16, .06, "leaf").turn(z=a) for a in (30, 210)]).scale(1, 1, 1.5).move(0, 0, .03)
    label = join(tube([(0, 0, 0), (0, 0, .42)], .02, "birch", WOOD, 5), cutout([(-.13, .34), (.13, .34), (.13, .58), (-.13, .58)], .03, "cream", WOOD, .01),
                 bloom(tone, .09, 5, "honey").turn(x=90).move(0, -.03, .46)).turn(z=12, x=-6)
    partner = "honey" if tone != "honey" else "coral"
    crown = join(bloom(tone, .46, 8, partner, .3), bloom(mix(tone, "white", .35), .3, 8, partner, .4).turn(z=22).move(0, 0, .06), ball(.12, partner, FELT, 8).scale(1, 1, .6).move(0, 0, .12)).turn(x=38).move(.04, -.05, 1.22)
    flower_ = join(tube(curve([(0, 0, -.3), (.09, 0, .45), (-.03, 0, .85), (.04, 0, 1.2)], 3), .05, "moss", FELT, 6), [leaf(.5, .15, "leaf").turn(z=a).move(0, 0, z) for a, z in ((20, .3), (200, .48))], crown)
    return join(earth, crumbs, ring, sprout, label.move(.42, .38), flower_.move(*apart(0)).bone("flower"))


def _shoot_up(t):
    """The flower is out in no time, dances in the sun, and slowly returns into the earth."""
    up = min(1, t / .09)
    high = 1 + 2.7 * (up - 1) ** 3 + 1.7 * (up - 1) ** 2 if t < .6 else .5 + .5 * cos(min(1, (t - .6) / .36) * pi)
    calm = max(0, 1 - abs(t - .35) / .3)
    return (9 * sin(16 * pi * t) * calm, 7 * sin(12 * pi * t) * calm, 0), (0, 0, -1.75 + 1.85 * high)


MOTIONS["SoftBed"] = 8, {"flower": free(0, lambda t: (HERE, (0, 0, -1.75)))}
ANSWERS["SoftBed"] = {"Grow": (7, {"flower": free(0, _shoot_up)[2]})}


def bean_tent():
    """An overgrown tent of poles, large enough to hide in."""
    feet = around(6, .72, pi / 6)
    out = [tube([(x, y, 0), (-x * .14, -y * .14, 2.35)], .035, "birch", WOOD, 5) for x, y in feet]
    chance, lumps = random.Random(9), []
    for i, (x, y) in enumerate(feet):
        for k, t in enumerate(np.linspace(.04, .9, 9)):
            if i == 4 and t < .55:
                continue  # the entrance
            px, py, far = x * (1 - t * 1.0), y * (1 - t * 1.0), .24 - .09 * t
            lumps.append(Lump((px + chance.uniform(-.09, .09), py + chance.uniform(-.09, .09), 2.15 * t + .08), far, colour=("moss", "leaf", "8FAE62")[(i + k) % 3]))
            a, b = feet[(i + 1) % 6]
            if i not in (3, 4) or t > .5:
                lumps.append(Lump(((px + a * (1 - t)) / 2, (py + b * (1 - t)) / 2, 2.15 * t + .12), far * .8, colour=("leaf", "moss")[k % 2]))
    green = felt(lumps, .15, .03)
    green.verts[:, 2] = np.maximum(green.verts[:, 2], 0)
    spots = drape(green, [(1.3 * cos(a), 1.3 * sin(a), .3 + 1.5 * ((i * .618) % 1)) for i, a in enumerate(np.linspace(pi, 2 * pi, 14))], .02)
    return join(out, green, [bloom(("coral", "cream")[i % 2], .10, 5).turn(x=70, z=40 * p[0]).move(*p) for i, p in enumerate(spots)])


def tool_shed():
    """Crooked boards under a roof of turf, on which flowers grow."""
    boards = [box(.3, .09, 1.6 + .1 * sin(i * 2), ("6FA39A", "7DB0A6", "659A92")[i % 3], round=.02).vary(.04).turn(y=2.2 * sin(i * 1.7)).move(-1.05 + .3 * i, -.8) for i in range(8)]
    gable = cutout([(-1.15, 0), (1.15, 0), (1.22, 1.5), (.1, 2.32), (-1.18, 1.62)], 1.5, "78ABA1", WOOD, .04)
    front = cutout([(-1.17, 1.42), (1.2, 1.36), (.1, 2.28)], .08, "cream", WOOD, .02).move(0, -.8)
    slopes = []
    for s, far, tilt in ((-1, 1.55, 31), (1, 1.5, 37)):
        turf = box(far, 1.95, .2, "leaf", FELT, .09, 2).fade("moss", .12, 0, .8)
        slopes.append(turf.turn(y=-s * -tilt if s < 0 else tilt).move(.1 + s * far * .42, -.06, 1.82 if s < 0 else 1.76))
    roof = join(slopes)
    growing = [bloom(c, .15, 6).turn(x=18).move(*p) for c, p in zip(("coral", "cream", "honey", "white", "rose", "lilac", "cream"), drape(
        roof, [(x, y, 3.4) for x, y in ((-.9, -.5), (-.5, .2), (-.3, -.75), (.5, -.45), (.95, .1), (.75, -.8), (.2, .5))], .05))]
    entry = door("coral", "cream", .66, 1.25).turn(y=-1.5).move(-.25, -.86, .02)
    pane = round_window(.22).move(.66, -.87, 1.12)
    rake = join(tube([(0, 0, .1), (0, 0, 1.45)], .028, "birch"), box(.42, .05, .05, "coral", WOOD).move(0, 0, .1), [box(.03, .04, .12, "coral", WOOD, 0).move(x, 0, .0) for x in (-.17, -.06, .06, .17)]).turn(x=-10, y=8).move(1.02, -.98)
    boots = [join(lathe([(.07, 0), (.08, .04), (.07, .26), (.085, .28)], "honey", ENAMEL, 8), ball(.075, "honey", ENAMEL, 7).scale(.95, 1.3, .7).move(0, -.07, .05)).turn(z=a).move(x, -1.12) for x, a in ((.22, 12), (.42, -14))]
    return join(gable, boards, front, roof, growing, entry, pane, rake, boots, box(.8, .4, .08, "stone").move(-.25, -1.05))


def harvest_cart():
    """An empty cart, with room for pumpkins."""
    planks = [box(1.7, .2, .07, "birch", round=.015).vary(.07).move(0, -.4 + .2 * i, .52) for i in range(5)]
    rails = [box(1.78, .06, .2, "coral", round=.02).move(0, y, .56) for y in (-.5, .5)] + [box(.06, 1.0, .2, "coral", round=.02).move(x, 0, .56) for x in (-.86,)]
    wheel = join(tube([(x, 0, z) for x, z in disc(.42) + [(.42, 0)]], .06, "honey", WOOD, 6), [box(.78, .05, .06, "cream", round=0).move(0, 0, -.03).turn(y=a) for a in (0, 45, 90, 135)], ball(.1, "coral", ENAMEL, 7))
    shafts = [tube([(.7, y, .55), (1.9, y * .8, .12)], .045, "walnut") for y in (-.36, .36)]
    straw = felt([Lump((-.45, .1, .6), .2, colour="EBCB7E"), Lump((-.1, -.1, .58), .16, colour="E3BE6E"), Lump((-.6, -.15, .6), .14, colour="EBCB7E")], .09, .03).scale(1, 1.3, 1)
    return join(planks, rails, [wheel.copy().move(-.15, y, .44) for y in (-.62, .62)], shafts, straw)


def straw_man():
    """A scarecrow who would rather dance, with a bird that is not scared."""
    from landmarks import scarecrow
    return scarecrow().scale(1.15)


MOTIONS["StrawMan"] = whole(5, sway((2, 5, 7)))
ANSWERS["StrawMan"] = {"Dance": (2.4, {"all": lambda t: ((0, 12 * sin(6 * pi * t) * sin(pi * t), 360 * t * t * (3 - 2 * t)), (0, 0, .12 * abs(sin(6 * pi * t))))})}


def rain_barrel():
    leaf_ = leaf(.3, .1).move(0, 0, .72)
    return join(barrel("teal"), lathe([(.24, .70), (.2, .715), (0, .71)], "6FB4C0", PAPER, 14), leaf_)


# ---- the tea party --------------------------------------------------------------------------------------


def teapot(colour="coral", size=1.0, spots=True):
    """A teapot as large as a friend."""
    belly = lathe([(.34, 0), (.42, .05), (.62, .34), (.60, .66), (.40, .92), (.33, .95)], colour, ENAMEL, 20)
    lid = lathe([(.36, .93), (.38, .97), (.24, 1.09), (.07, 1.14), (.05, 1.18), (.09, 1.24), (0, 1.31)], "cream", ENAMEL, 16)
    lid.paint("honey", ((0, 0, 1.25), (.12, .12, .09)), .01)
    spout = tube(curve([(-.5, 0, .36), (-.80, 0, .52), (-.88, 0, .82), (-1.06, 0, .98)], 3), np.linspace(.17, .085, 10), colour, ENAMEL, 9)
    handle = tube(curve([(.50, 0, .76), (.86, 0, .84), (.92, 0, .48), (.56, 0, .28)], 3), .065, "cream", ENAMEL, 7)
    dots = [ball(.085, "cream", ENAMEL, 7).scale(1, .35, 1).turn(z=math.degrees(math.atan2(p[0], -p[1]))).move(*p)
            for p in drape(belly, [(.7 * sin(a), -.7 * cos(a), z) for a, z in ((-.75, .5), (-.25, .72), (.2, .38), (.6, .66), (1.0, .36), (-1.2, .3))], -.01)] if spots else []
    return join(belly, lid, spout, handle, dots).scale(size)


def great_teapot():
    """A teapot that steams on a wooden tray."""
    puffs = [ball(size, "FBF8F2", FELT, 7).move(*apart(i)).bone(f"puff{i}") for i, size in enumerate((.11, .15, .13))]
    tray_ = lathe([(.62, 0), (.86, .03), (.92, .10), (.84, .08), (0, .08)], "birch", WOOD, 20)
    return join(join(tray_, teapot("coral", 1.05).move(.06, 0, .08)).bone("pot"), puffs)


def _puff(phase):
    def at(t):
        t = (t + phase) % 1
        return HERE, (-1.08 - .3 * t * t, .05 * sin(9 * t), 1.1 + .95 * t) if t < .96 else (-.85, 0, .75)

    return at


MOTIONS["Teapot"] = 4.5, {"pot": (None, HERE, lambda t: (HERE, HERE))} | {f"puff{i}": free(i, _puff(i / 3)) for i in range(3)}
ANSWERS["Teapot"] = {"Clatter": (1.4, {"pot": lambda t: ((0, 9 * sin(7 * pi * t) * (1 - t), 0), (0, 0, .05 * abs(sin(7 * pi * t)) * (1 - t)))})}


def tea_cup(colour="teal"):
    return join(lathe([(.13, 0), (.145, .015), (.05, .02)], "cream", ENAMEL, 10), lathe([(.05, .02), (.095, .07), (.1, .13), (.085, .12), (0, .115)], colour, ENAMEL, 9).paint("A5663F", ((0, 0, .115), (.07, .07, .02)), .005),
                tube([(.09, 0, .11), (.15, 0, .09), (.085, 0, .05)], .014, colour, ENAMEL, 4))


def tea_table():
    """A table laid for twelve. One of the guests was in a hurry to leave."""
    cloth = sheet([[(x, y, z + (.025 * sin(x * 7) if z < .6 else 0)) for x in np.linspace(-2.6, 2.6, 22)] for y, z in ((-.74, .30), (-.72, .62), (-.68, .68), (.68, .68), (.72, .62), (.74, .3))], "F4EBDD", FELT)
    runner = box(5.26, .44, .012, "EFAFA6", FELT, 0).move(0, 0, .68)
    hem = stitches([(x, -.752 + .006, .36) for x in np.linspace(-2.5, 2.5, 12)], "coral", .14, .016)
    ends = [box(.05, 1.36, .36, "EFE3D0", FELT, .02).move(x, 0, .32) for x in (-2.6, 2.6)]
    legs = [lathe([(.07, 0), (.05, .1), (.07, .34)], "walnut", WOOD, 7).move(x, y) for x in (-2.3, 2.3) for y in (-.5, .5)]
    places = ("teal", "honey", "rose", "lilac", "mint", "coral")
    cups = [tea_cup(places[i % 6]).turn(z=i * 70).move(-2.05 + .83 * (i % 6), (-.46, .46)[i // 6], .69) for i in range(12) if i != 3]
    spilt = join(lathe([(.28, .697), (.24, .702), (0, .702)], "B9794F", PAPER, 12).scale(1.2, .7, 1).move(.62, -.40), tea_cup("lilac").turn(x=80).move(.42, -.44, .78))
    stand = join(lathe([(.2, 0), (.06, .04), (.05, .3), (.32, .33), (.34, .36), (.05, .36), (.045, .62), (.2, .65), (.21, .67), (0, .68)], "cream", ENAMEL, 14),
                 [cupcake(c).scale(.42).move(x, y, z) for c, (x, y), z in zip(("rose", "mint", "honey", "cream", "lilac", "rose"), [*around(5, .22), (0, 0)], (.36,) * 5 + (.68,))])
    cake = join(lathe([(.34, 0), (.34, .18)], "F6D8A8", FELT, 18), lathe([(.35, .16), (.36, .2), (.3, .24), (0, .25)], "rose", FELT, 18), [ball(.045, "brick", ENAMEL, 6).move(x, y, .26) for x, y in around(7, .25)],
                lathe([(.42, -.02), (.44, .0), (0, .005)], "white", ENAMEL, 18))
    pots = [teapot("teal", .34, False).turn(z=30).move(1.55, .02, .69), teapot("honey", .3, False).turn(z=200).move(-1.9, .05, .69)]
    vase = join(lathe([(.07, 0), (.11, .1), (.05, .22), (.07, .25)], "sky", ENAMEL, 9), [join(stem(.24, (x, y)), bloom(c, .09, 5).turn(x=25).move(x, y, .25)).move(0, 0, .2) for c, x, y in (("coral", -.08, 0), ("cream", .08, -.04), ("honey", 0, .07))])
    return join(cloth, runner, hem, ends, legs, cups, spilt, stand.move(-.95, 0, .69), cake.move(.15, .02, .71), pots, vase.move(.88, .1, .69))


def picnic_quilt(wide=7.6, deep=5.2):
    """Patches of all left-over cloth."""
    tones, out = ("F0C9C0", "F7EBD3", "CFE0BF", "F3DDA8", "D9CCE6", "C6DFE4"), []
    nx, ny = 8, 6
    for i, j in np.ndindex(nx, ny):
        if (i, j) in ((0, 0), (nx - 1, 0), (0, ny - 1), (nx - 1, ny - 1)):
            continue
        x, y, a, b = (i - nx / 2 + .5) * wide / nx, (j - ny / 2 + .5) * deep / ny, wide / nx / 2 - .012, deep / ny / 2 - .012
        patch_ = sheet([[(x + u, y + v, .022 + .012 * (1 - abs(u) / a * .5 - abs(v) / b * .5)) for u in (-a, 0, a)] for v in (-b, 0, b)], tones[(i * 2 + j * 3) % 6], FELT)
        out.append(patch_.vary(.03))
        if (i + j) % 3 == 0:
            out.append(lathe([(.16, .03), (.15, .045), (0, .05)], tones[(i + j * 2 + 3) % 6], FELT, 9).move(x, y))
    rim = [(-wide / 2 + wide / nx, -deep / 2), (wide / 2 - wide / nx, -deep / 2), (wide / 2 - wide / nx, -deep / 2 + deep / ny), (wide / 2, -deep / 2 + deep / ny), (wide / 2, deep / 2 - deep / ny), (wide / 2 - wide / nx, deep / 2 - deep / ny),
           (wide / 2 - wide / nx, deep / 2), (-wide / 2 + wide / nx, deep / 2), (-wide / 2 + wide / nx, deep / 2 - deep / ny), (-wide / 2, deep / 2 - deep / ny), (-wide / 2, -deep / 2 + deep / ny), (-wide / 2 + wide / nx, -deep / 2 + deep / ny)]
    edge = [tube([(*a, .03), (*b, .03)], .035, "coral", FELT, 4) for a, b in zip(rim, rim[1:] + rim[:1])]
    return join(out, edge)


def chair(kind="ladder", *colours):
    """A chair at a table. No two kinds are alike. Friends sit down from behind."""
    high = {"pouf": .4, "log": .42, "arm": .42, "crate": .48, "high": .66}.get(kind, .5)
    return chair_shape(kind, *colours).seat(0, 0, high, [(0, .95, 0)])


def chair_shape(kind, colour="teal", partner="cream"):
    seat = box(.5, .48, .07, colour).move(0, 0, .40)
    legs = [tube([(x * .21, y * .2, .42), (x * .25, y * .24, 0)], .032, colour) for x in (-1, 1) for y in (-1, 1)]
    cushion = box(.42, .4, .08, partner, FELT, .035, 2).move(0, 0, .46)
    posts = [tube([(x * .22, .21, .42), (x * .24, .29, 1.04)], .034, colour) for x in (-1, 1)]
    if kind == "ladder":
        back = [box(.44, .05, .1, colour, round=.02).turn(x=-7).move(0, .215 + .04 * i, .58 + .17 * i) for i in range(3)]
        return join(seat, legs, posts, back, cushion)
    if kind == "heart":
        heart = [(0, .62), (.2, .84), (.21, .97), (.13, 1.05), (.04, 1.03), (0, .97), (-.04, 1.03), (-.13, 1.05), (-.21, .97), (-.2, .84)]
        return join(seat, legs, cutout(heart, .07, colour, WOOD, .02).turn(x=-5).move(0, .17), tube([(0, .2, .42), (0, .235, .66)], .04, colour), cushion)
    if kind == "sun":
        rays = [tube([(.0, .2, .45), (.34 * sin(a), .25, .45 + .6 * cos(a))], .024, colour, WOOD, 5) for a in np.linspace(-.75, .75, 6)]
        hoop = tube([(.36 * sin(a), .25, .45 + .62 * cos(a)) for a in np.linspace(-1.15, 1.15, 9)], .034, colour)
        return join(seat, legs, rays, hoop, cushion)
    if kind == "arm":
        plump = [box(.62, .56, .22, colour, FELT, .08, 2).move(0, 0, .2), box(.62, .2, .62, colour, FELT, .09, 2).turn(x=-8).move(0, .26, .32),
                 *[box(.17, .54, .4, mix(colour, "white", .14), FELT, .07, 2).move(x, 0, .2) for x in (-.33, .33)]]
        return join(plump, [ball(.03, "honey", ENAMEL, 5).move(x, .13, .72) for x in (-.13, .13)], [lathe([(.04, 0), (.06, .2)], "walnut", WOOD, 6).move(x, y) for x in (-.24, .24) for y in (-.18, .2)])
    if kind == "pouf":
        return join(lathe([(.28, 0), (.35, .08), (.35, .3), (.27, .4), (0, .43)], colour, FELT, 14).stripes((colour, partner), 14), ball(.045, "honey", ENAMEL, 6).move(0, 0, .43))
    if kind == "log":
        return join(lathe([(.27, 0), (.28, .04), (.25, .4), (.24, .43)], "8A6350", WOOD, 12), lathe([(.235, .425), (.22, .44), (0, .44)], "birch", WOOD, 12), lathe([(.14, .445), (.12, .447), (0, .447)], "D2A368", WOOD, 10),
                    ball(.08, "leaf", FELT, 6).scale(1.4, 1, .5).move(.18, -.18, .06))
    if kind == "high":
        tall = [tube([(x * .17, y * .16, .62), (x * .27, y * .26, 0)], .03, colour) for x in (-1, 1) for y in (-1, 1)]
        return join(tall, box(.4, .38, .07, colour).move(0, 0, .6), [tube([(x * .17, .17, .62), (x * .18, .22, 1.15)], .03, colour) for x in (-1, 1)],
                    box(.4, .05, .2, partner).turn(x=-6).move(0, .215, .95), tube([(-.22, -.2, .26), (.22, -.2, .26)], .025, colour))
    return join(crate(.44, colour), box(.36, .36, .08, partner, FELT, .035, 2).move(0, 0, .43))


# ---- greenhouse and orchard -----------------------------------------------------------------------------


def glasshouse():
    """A greenhouse with open doors. The sunflower inside has grown through the roof."""
    wide, wall_, top, deep = 1.75, 1.45, 2.65, 2.6
    frame = [(-wide, 0), (-wide + .1, 0), (-wide + .1, wall_ - .05), (0, top - .13), (wide - .1, wall_ - .05), (wide - .1, 0), (wide, 0), (wide, wall_ + .05), (0, top), (-wide, wall_ + .05)]
    bars = [cutout(frame, .09, "FBF6EA", WOOD, .015).move(0, y) for y in (-deep / 2, -.45, .42, deep / 2)]
    glass = cutout([(-wide + .05, 0), (wide - .05, 0), (wide - .05, wall_), (0, top - .07), (-wide + .05, wall_)], deep - 1.0, "B5DEC8", GLOW, .02).fade("EAF6DF", .3, top, .6).move(0, .48)
    inside_ = [ball(r, c, GLOW, 8).scale(1, .12, 1).move(x, -.34, z) for x, z, r, c in ((-.95, .9, .34, "8CC29A"), (-.5, 1.25, .3, "9CCB9E"), (.05, 1.0, .4, "86BC94"), (.62, 1.3, .34, "9CCB9E"), (1.1, .95, .32, "8CC29A"), (.1, 1.7, .28, "A8D3A4"), (-.2, .55, .3, "A8D3A4"), (.5, .6, .3, "8CC29A"))]
    inside_ += [ball(.09, c, GLOW, 6).scale(1, .3, 1).move(x, -.42, z) for x, z, c in ((-.9, 1.0, "F0998A"), (-.4, 1.35, "F5C978"), (.15, 1.12, "F0998A"), (.7, 1.4, "F3B9B0"), (1.05, .9, "F5C978"), (0, 1.72, "F3B9B0"))]
    inside_ += [box(.05, .06, 2.5 if x == 0 else 1.95 - .1 * abs(x), "FBF6EA", WOOD, .01).move(x, -.40) for x in (-.85, 0, .85)] + [box(3.3, .06, .05, "FBF6EA", WOOD, .01).move(0, -.40, 1.42)]
    rails = [tube([(x, -deep / 2, z), (x, deep / 2, z)], .045, "FBF6EA") for x, z in ((-wide, .1), (wide, .1), (-wide, wall_), (wide, wall_), (0, top), (-wide / 2, (top + wall_) / 2), (wide / 2, (top + wall_) / 2))]
    panes = [box(.56, .05, 1.15, "C9E8D6", GLOW, .01), box(.62, .08, .06, "FBF6EA").move(0, 0, 1.12), box(.62, .08, .3, "FBF6EA"), *[box(.06, .08, 1.2, "FBF6EA").move(x) for x in (-.3, .3)]]
    doors = [join(panes).copy().move(-.3).turn(z=64).move(-.62, -deep / 2 - .04, .06), join(panes).copy().move(.3).turn(z=-70).move(.62, -deep / 2 - .04, .06)]
    shelves = [join(box(.9, .5, .06, "birch").move(0, 0, .55), box(.06, .45, .55, "birch").move(-.38), box(.06, .45, .55, "birch").move(.38)).move(x, -.72) for x in (-1.15, 1.15)]
    pots = [join(lathe([(.08, 0), (.12, .16), (.13, .2), (.09, .19)], "apricot", WOOD, 9), ball(.14, ("moss", "leaf")[i % 2], FELT, 7).move(0, 0, .27), ball(.045, c, FELT, 5).move(-.05, -.11, .32)).move(x, -.78, .61)
            for i, (x, c) in enumerate(((-1.42, "coral"), (-1.12, "honey"), (-.84, "rose"), (.88, "lilac"), (1.15, "coral"), (1.42, "cream")))]
    vines = [ball(.2, ("moss", "leaf", "8FAE62")[i % 3], FELT, 7).scale(.8, .8, 1).move(s * (wide - .25 - .1 * (i % 2)), -deep / 2 + .1, z) for s in (-1, 1) for i, z in enumerate((.3, .65, 1.0, 1.32))]
    fruit = [ball(.085, "coral", ENAMEL, 7).move(s * (wide - .3), -deep / 2 - .12, z) for s in (-1, 1) for z in (.46, .8, 1.16)]
    giant = join(tube(curve([(.35, 0, 1.9), (.5, -.05, 2.6), (.38, -.12, 3.35)], 3), .075, "moss", FELT, 7), [leaf(.62, .22, "leaf").turn(z=a).move(.44, 0, z) for a, z in ((10, 2.5), (190, 2.75), (-60, 2.95))])
    rays = [ball(.2, "honey", FELT, 6).scale(1.3, .75, .3).vary(.06).move(.42, 0, .03 * (i % 2)).turn(z=i * 30) for i in range(12)]
    head = join(rays, ball(.3, "walnut", FELT, 12).scale(1, 1, .42).move(0, 0, .04)).turn(x=52).move(.38, -.2, 3.4)
    lid = join(box(.8, .05, .8, "C9E8D6", GLOW, .01), box(.86, .08, .07, "FBF6EA").move(0, 0, .78), box(.86, .08, .07, "FBF6EA")).turn(x=70).turn(z=-90).move(1.15, .15, 2.42)
    return join(bars, glass, inside_, rails, doors, shelves, pots, vines, fruit, giant, head, lid, box(1.2, .5, .07, "stone").move(0, -deep / 2 - .3))


def potting_bench():
    """A bench with pots. One of them has rolled off and broken."""
    top = [box(1.7, .24, .07, "birch", round=.015).vary(.07).move(0, -.24 + .24 * i, .62) for i in range(3)]
    legs = [box(.09, .09, .62, "7DB0A6").move(x, y) for x in (-.75, .75) for y in (-.24, .24)]
    pot_ = lathe([(.1, 0), (.15, .2), (.17, .21), (.17, .26), (.12, .25), (.08, .1)], "apricot", WOOD, 10)
    pots = [pot_.copy().vary(.05).scale(s).move(x, y, z) for x, y, z, s in ((-.6, .05, .69, 1), (-.6, .05, .76, 1), (-.6, .05, .83, 1), (-.22, .1, .69, .9), (.62, .08, .69, 1.2))]
    green = [join([leaf(.2, .07).turn(z=a) for a in (0, 120, 240)]).move(-.22, .1, .88), ball(.2, "moss", FELT, 8).move(.62, .08, 1.08), ball(.07, "rose", FELT, 5).move(.55, -.1, 1.16)]
    broken = join(pot_.copy().turn(x=82, z=50).move(.95, -.62, .16), [cutout([(-.08, 0), (.09, .02), (.01, .12)], .03, "apricot", WOOD, 0).turn(x=88, z=a).move(x, y, .02) for a, x, y in ((20, 1.3, -.5), (130, 1.15, -.85))],
                  ball(.16, "8D6A55", FELT, 7).scale(1.2, 1, .4).move(1.22, -.68, .02))
    gloves = box(.22, .16, .05, "coral", FELT, .02).turn(z=20).move(.2, -.1, .69)
    return join(top, legs, pots, green, broken, gloves, box(1.6, .5, .05, "birch").move(0, 0, .2))


def dripping_can():
    """A can that hangs from a crook and waters one very small plant."""
    from landmarks import watering_can
    post = tube(curve([(-.35, .1, 0), (-.35, .1, 1.2), (-.2, .08, 1.55), (.12, .04, 1.5)], 4), .04, "walnut", WOOD, 6)
    can = watering_can("teal").scale(1.25).turn(y=24).move(.1, 0, .86)
    sprout = join(lathe([(.17, -.01), (.15, .06), (0, .09)], "8D6A55", FELT, 10), [leaf(.17, .07).turn(z=a).move(0, 0, .07) for a in (10, 190)], bloom("honey", .07, 5).move(0, 0, .2)).move(.72, 0)
    drop = lathe([(0, 0), (.035, .03), (.03, .06), (0, .12)], "6FB4C0", ENAMEL, 6)
    return join(post, can, sprout, drop.move(*apart(0)).bone("drop"))


def _drip(share):
    """The drop gathers, falls, and disappears in the earth."""
    return HERE, (.72, 0, 1.0 - .04 * share if share < .55 else max(-.3, .98 - 22 * (share - .55) ** 2))


MOTIONS["DrippingCan"] = 1.6, {"drop": free(0, _drip)}


def ladder_tree():
    """A tree with a ladder and a basket, in which apples are being picked."""
    ladder = [tube([(x * 1.15, -1.62, 0), (x * .7, -.38, 2.05)], .045, "cream") for x in (-.27, .27)]
    ladder += [tube([(-.29 * (1 - .35 * t), -1.62 + 1.24 * t, 2.05 * t), (.29 * (1 - .35 * t), -1.62 + 1.24 * t, 2.05 * t)], .035, "birch") for t in (.14, .30, .46, .62, .78)]
    hat = join(lathe([(.3, 0), (.31, .025), (.16, .05), (.15, .2), (0, .24)], "honey", FELT, 12), lathe([(.162, .05), (.17, .07), (.158, .1)], "coral", FELT, 12)).turn(x=14, y=10).move(.32, -1.2, .82 + .05)
    return join(apple_tree(3.3), ladder, hat)


def apple_basket():
    """A basket that is half full, and a few apples that got away."""
    weave = join(lathe([(.24, 0), (.27, .05), (.33, .34), (.35, .36), (.3, .34), (.26, .2), (0, .2)], "birch", WOOD, 14), [lathe([(r, z), (r + .03, z + .035), (r, z + .07)], "C99A62", WOOD, 14) for r, z in ((.262, .06), (.29, .2))])
    fruit = heap(("coral", "brick", "honey"), .09, 4, 3)
    away = [ball(.09, c, ENAMEL, 8).move(x, y, .08) for c, x, y in (("coral", .55, -.25), ("brick", .78, .1), ("honey", -.5, -.35))]
    return join(weave, [f.move(0, 0, .22) for f in fruit], away, tube([(.33 * cos(a), 0, .34 + .34 * sin(a)) for a in np.linspace(0, pi, 9)], .03, "C99A62"))


def swing():
    """A board for two, on ropes below a beam of roses."""
    posts = [tube([(x, y, 0), (x * .92, 0, 2.5)], .085, "cream", WOOD, 7) for x in (-1.35, 1.35) for y in (-.55, .55)]
    beam = tube([(-1.5, 0, 2.5), (1.5, 0, 2.5)], .1, "cream", WOOD, 8)
    ivy_ = felt([Lump((x, .04 * (-1) ** i, 2.56 + .05 * sin(i * 2)), .19, colour=("moss", "leaf")[i % 2]) for i, x in enumerate(np.linspace(-1.4, 1.4, 11))] +
                [Lump((s * 1.3, y, 2.2 - .3 * i), .15 - .02 * i, colour=("leaf", "moss")[i % 2]) for s in (-1, 1) for i, y in enumerate((-.1, -.17, -.22))], .1, .03)
    blooms = [bloom(("rose", "cream", "coral")[i % 3], .14, 5).turn(x=60).move(*p) for i, p in enumerate(drape(ivy_, [(x, -.6, 2.6 + .1 * sin(x * 9)) for x in np.linspace(-1.35, 1.35, 9)], .03))]
    board = join(box(1.3, .42, .07, "coral").move(0, 0, .52), box(1.2, .34, .07, "cream", FELT, .03, 2).move(0, 0, .58), [tube([(x, 0, .55), (x, 0, 2.45)], .028, "birch", FELT, 5) for x in (-.58, .58)])
    return join(posts, beam, ivy_, blooms, board.bone("seat")).seat(-.3, 0, .6, [(.3, -1.1, 0)], "SeatLeft").seat(.3, 0, .6, [(-.3, -1.1, 0)], "SeatRight")


MOTIONS["Swing"] = 4, {
    "seat": (None, (0, 0, 2.45), sway((9, 0, 0))),
    **{name: ("seat", (x, .02, .6), lambda t: (HERE, HERE)) for name, x in (("SeatLeft", -.3), ("SeatRight", .3))}
}
ANSWERS["Swing"] = {"Push": (12, {"seat": lambda t: (((9 + 21 * sin(pi * t)) * sin(2 * pi * 4 * t), 0, 0), HERE)})}


# ---- maze, clock and lights -----------------------------------------------------------------------------


def low_hedge(length=1.55, seed=0):
    """A knee-high clipped hedge, with a few blossoms that were missed."""
    lumps = [Lump((x, .02 * sin(i * 2 + seed), z), .20 + .015 * sin(i * 1.9 + seed + j), (min(x + .3, length / 2), 0, z), .2, mix("moss", ("leaf", "pine")[j], .2 + .2 * sin(i * 2.2 + seed)))
             for i, x in enumerate(np.arange(-length / 2, length / 2, .3)) for j, z in enumerate((.32, .12))]
    out = felt(lumps, .165, .03).fade("A9C46A", .25, .55, .55)
    out.verts[:, 2] = np.clip(np.where(out.verts[:, 2] > .42, .42 + (out.verts[:, 2] - .42) * .45, out.verts[:, 2]), 0, 1)  # cut flat at the top
    out.verts[:, 1] = np.where(np.abs(out.verts[:, 1]) > .15, np.sign(out.verts[:, 1]) * (.15 + (np.abs(out.verts[:, 1]) - .15) * .5), out.verts[:, 1]) * 1.08
    spots = drape(out, [(x, -.1, .8) for x in (-.45 + .3 * (seed % 3), .35 - .2 * (seed % 2))], .0)
    return join(out, [ball(.05, ("cream", "rose", "honey")[(seed + i) % 3], FELT, 5).move(*p) for i, p in enumerate(spots)])


def hedge_ball():
    return join(lathe([(.17, 0), (.19, .3)], "pine", FELT, 8), felt([Lump((0, 0, .62), .3, colour="moss")], .12, .02).fade("leaf", .5, .95, .7), ball(.06, "coral", FELT, 6).move(0, 0, .93))


def little_fountain():
    """A stone flower from which the water hops."""
    bowl = lathe([(.62, 0), (.66, .06), (.6, .1), (.58, .26), (.68, .3), (.68, .37), (.56, .37), (.52, .26), (0, .25)], "E6DCCB", WOOD, 18)
    water = [lathe([(r, .27 + .012 * i), (r, .285 + .012 * i), (0, .285 + .012 * i)], t, PAPER, 16) for i, (r, t) in enumerate(((.54, "6FB4C0"), (.38, "8CCBCB"), (.2, "BFE6DC")))]
    cup = lathe([(.1, .25), (.07, .4), (.1, .58), (.3, .74), (.27, .73), (0, .66)], "E9B9AC", WOOD, 12)
    jets = []
    for x, y in around(3, 1, .5):  # few fat jets with stripes: many thin ones would look like the legs of a spider
        path = curve([(0, 0, .74), (.13 * x, .13 * y, 1.06), (.33 * x, .33 * y, .98), (.45 * x, .45 * y, .34)], 4)
        jets += [tube(path[i:i + 3], .085, ("white", "9CCFE4")[i // 2 % 2], PAPER, 7) for i in range(0, len(path) - 1, 2)]
    splashes = [ball(.12, "white", PAPER, 7).scale(1, 1, .5).move(.45 * x, .45 * y, .32) for x, y in around(3, 1, .5)]
    return join(bowl, water, cup, join(jets).bone("jets"), join(splashes).bone("drops"), ball(.11, "white", PAPER, 8).move(0, 0, 1.05).bone("top"))


MOTIONS["LittleFountain"] = 2.4, {
    "jets": (None, (0, 0, .68), sway((0, 0, 9), (0, 0, .02), times=2)), "drops": (None, (0, 0, .34), sway((0, 0, 9), (0, 0, .05), times=2)),
    "top": (None, (0, 0, .98), sway(HERE, (0, 0, .09), times=3))
}
ANSWERS["LittleFountain"] = {"Gush": (1.8, {
    "jets": lambda t: ((0, 0, 200 * t * t * (3 - 2 * t)), (0, 0, .34 * sin(pi * t))), "drops": lambda t: ((0, 0, -120 * t), (0, 0, .9 * abs(sin(2 * pi * t)) * (1 - t))),
    "top": lambda t: (HERE, (0, 0, 1.25 * sin(pi * min(1, 1.2 * t))))
})}


def flower_clock(radius=2.75):
    """Twelve flowers tell the hours; two clipped hedges point at them."""
    face = lathe([(radius, -.02), (radius - .03, .10), (radius - .3, .16), (radius * .45, .2), (0, .21)], "A9C46A", FELT, 40)
    stones = [ball(.13, mix("stone", "cream", .2 + .25 * (i % 3)), PAPER, 7).vary(.04).scale(1.25, .85, .8).turn(z=90 + i * 360 / 44).move(x, y, .05) for i, (x, y) in enumerate(around(44, radius + .04))]
    tones = "coral", "cream", "honey", "lilac", "rose", "white", "apricot", "plum", "cream", "coral", "honey", "lilac"
    wool, heads = [], []
    for i, colour in enumerate(tones):
        a = pi / 2 - i * pi / 6
        big = i % 3 == 0
        x, y = (radius - .52) * cos(a), (radius - .52) * sin(a)
        wool.append(Lump((x, y, .2), .42 if big else .32, colour=("moss", "pine")[i % 2], squash=(1, 1, .62)))
        for k, (u, v) in enumerate([(0, 0)] + around(5 if big else 4, .25 if big else .19, i)):
            heads.append(bloom(colour, .17 if big else .14, 6, "honey" if colour != "honey" else "plum").turn(x=16 + 12 * sin(k)).move(x + u, y + v, .44 - .10 * (k > 0) + .02 * (k % 2)))
    hours = felt(wool, .19, .03)
    hours.verts[:, 2] = np.maximum(hours.verts[:, 2], .08)
    ring = stitches([(x, y, .215) for x, y in around(41, radius * .55) + [(radius * .55, 0)]], "F1F1C8", .13, .02)

    def hand(long, colour):
        path = [Lump((0, y, .36), .15 - .03 * t, colour=mix(colour, "leaf", .2 * (i % 2))) for i, (t, y) in enumerate(zip(np.linspace(0, 1, 9), np.linspace(-.25, long - .3, 9)))]
        tip = [Lump((x, long - .28, .36), .12, (0, long, .36), .04, "leaf") for x in (-.2, .2)]
        return felt(path + tip, .085, .03).fade("C4D684", .35, .5, .6)

    knob = join(lathe([(.3, .18), (.32, .3), (.2, .5), (.1, .56)], "E6DCCB", WOOD, 14), ball(.15, "honey", ENAMEL, 10).move(0, 0, .62))
    return join(face, stones, hours, heads, ring, knob, hand(1.15, "pine").turn(z=-118).bone("hour"), hand(1.75, "moss").bone("minute"))


def _ticks(count):
    """The hand jumps from flower to flower, with a little spring in it."""
    def at(t):
        step, rest = divmod(t * count, 1)
        progress = min(1, max(0, rest - .72) / .14)
        swing = 1 + .28 * sin(min(1, max(0, rest - .78) / .22) * 3 * pi) * (1 - min(1, max(0, rest - .78) / .22)) if progress >= 1 else progress * progress * (3 - 2 * progress)
        return (0, 0, -(step + swing) * 360 / count), HERE

    return at


MOTIONS["FlowerClock"] = 48, {"hour": (None, HERE, sway((0, 0, 1.5), times=12)), "minute": (None, HERE, _ticks(12))}
ANSWERS["FlowerClock"] = {"Strike": (3.6, {"hour": lambda t: ((0, 0, -360 * t * t * (3 - 2 * t)), HERE), "minute": lambda t: ((0, 0, -1440 * t * t * (3 - 2 * t)), (0, 0, .12 * abs(sin(8 * pi * t)) * (1 - t)))})}


def bell_lamp(colour="FBF7EF"):
    """A snowdrop that shines, and rings when it is touched."""
    line = curve([(0, 0, 0), (0, 0, 1.2), (.08, -.05, 1.95), (.36, -.2, 2.25), (.60, -.34, 2.02)], 4)
    globe = lathe([(0, -.44), (.13, -.40), (.20, -.26), (.14, -.04), (0, 0)], "FFE7AA", GLOW, 10)
    petals = [ball(.19, colour, ENAMEL, 7).scale(.72, .3, 1.35).turn(x=24).move(0, -.19, -.17).turn(z=i * 72 + 18) for i in range(5)]
    return join(tube(line, np.linspace(.075, .045, len(line)), "moss", WOOD, 7), lathe([(.2, 0), (.21, .05), (.08, .13)], "moss", WOOD, 10), [leaf(.6, .12, "leaf").scale(.6, 1, 1.9).turn(z=a) for a in (20, 150, 260)],
                join(globe, petals, lathe([(.15, -.05), (.10, .07), (0, .11)], "leaf", ENAMEL, 8)).turn(x=8).move(.62, -.35, 2.0))


def sprinkler():
    """A sprinkler that turns by itself at the end of a long hose. Friends who run through it get wet ears."""
    hose = tube(curve([(-1.3, 5.2, .05), (.9, 4.0, .05), (1.3, 2.9, .05), (-.9, 2.3, .05), (-1.0, 1.2, .05), (.5, .9, .05), (.1, .1, .08)], 6), .055, "coral", ENAMEL, 6)
    foot = join(lathe([(.26, 0), (.28, .05), (.1, .1), (.08, .36), (.12, .4)], "teal", ENAMEL, 12), [tube([(0, 0, .06), (x, y, .03)], .035, "teal", ENAMEL, 5) for x, y in around(3, .42, .5)])
    head = join(ball(.13, "honey", ENAMEL, 10).scale(1, 1, .7), [tube([(0, 0, 0), (x, y, .08)], .035, "honey", ENAMEL, 5) for x, y in around(4, .24)]).move(0, 0, .46)
    drops = [ball(.065 - .02 * t, ("CDEBEE", "8CCBCB", "E4F4F4")[i % 3], PAPER, 5).scale(1, 1, 1.3).move((.3 + 1.45 * t) * cos(a - .5 * t), (.3 + 1.45 * t) * sin(a - .5 * t), .5 + 1.5 * t - 1.9 * t * t)
             for a in np.linspace(0, 2 * pi, 5)[:-1] for i, t in enumerate(np.linspace(.04, 1, 9))]
    return join(hose, foot, join(head, drops).bone("head"))


MOTIONS["Sprinkler"] = part(5, "head", (0, 0, .45), lambda t: ((0, 0, -360 * t), HERE))
ANSWERS["Sprinkler"] = {"Spray": (2.4, {"head": lambda t: ((0, 0, -540 * t), (0, 0, .35 * sin(pi * t)))})}


def ladybirds(count=6):
    """Ladybirds, one behind the other, that walk once around the clock in each clip.

    They walk on its stones, because characters pass right beside them."""
    def one(size, colour):
        shell = ball(.15, colour, ENAMEL, 10).scale(1, 1.2, .85)
        dots = [ball(.033, "ink", ENAMEL, 5).scale(1, 1, .5).move(*p) for p in drape(shell, [(x, y, .3) for x, y in ((.07, .07), (-.07, .07), (.08, -.05), (-.08, -.05), (0, .14))], .0)]
        face = join(ball(.075, "ink", ENAMEL, 8).move(0, -.18, .0), [tube([(x * .5, -.22, .05), (x, -.28, .12)], .008, "ink", ENAMEL, 3) for x in (-.05, .05)], [ball(.016, "white", ENAMEL, 4).move(x, -.245, .02) for x in (-.03, .03)])
        return join(shell, dots, face).scale(size)

    return join([one(1.5 if i == 0 else .85 + .1 * (i % 3), ("coral", "honey", "coral", "E98F62")[i % 4]).move(*apart(i)).bone(f"bird{i}") for i in range(count)])


def _march(delay, radius=2.79):
    def at(t):
        a = 2 * pi * (t - delay) - pi / 2
        return (0, 3 * sin(220 * pi * t + delay * 60), math.degrees(a) + 180), (radius * cos(a), radius * sin(a), .25 + .012 * abs(sin(220 * pi * t + delay * 60)))

    return at


MOTIONS["Ladybirds"] = 60, {f"bird{i}": free(i, _march(delay)) for i, delay in enumerate((0, .03, .05, .069, .088, .107))}


def croquet():
    """Hoops, two balls, and a mallet that was dropped when tea was ready."""
    hoop = tube([(.22 * cos(a), 0, .24 + .2 * sin(a)) for a in np.linspace(0, pi, 7)] , .026, "cream", ENAMEL, 5)
    legs = [tube([(x, 0, 0), (x, 0, .25)], .026, "cream", ENAMEL, 5) for x in (-.22, .22)]
    balls = [ball(.13, c, WOOD, 12).stripes((c, "cream", c), 12, 4).turn(x=30).move(x, y, .13) for c, x, y in (("coral", -.15, -.5), ("sea", .95, .35))]
    mallet = join(tube([(0, 0, 0), (0, 0, 1.0)], .028, "birch"), lathe([(.075, -.17), (.08, -.14), (.08, .14), (.075, .17)], "teal", WOOD, 10).turn(y=90).move(0, 0, 1.0)).turn(x=86, z=35).move(-.55, -.95, .08)
    peg = join(lathe([(.04, 0), (.035, .5)], "honey", WOOD, 6), ball(.055, "coral", WOOD, 6).move(0, 0, .52)).move(1.9, .9)
    return join([join(hoop, legs).copy().turn(z=a).move(x, y) for x, y, a in ((0, 0, 15), (1.25, -.35, -30), (-1.25, .55, 60))], balls, mallet, peg)


def cold_frame():
    """Lettuces under glass. The lid is propped up with a flower pot."""
    sides_ = [box(1.5, .07, h, "E9B9AC").move(0, y) for y, h in ((-.45, .28), (.45, .44))] + [cutout([(-.45, 0), (.45, 0), (.45, .44), (-.45, .28)], .07, "E9B9AC", WOOD, .01).turn(z=90).move(x) for x in (-.75, .75)]
    earth_ = box(1.42, .84, .14, "8D6A55", FELT, .02)
    salad = [cabbage(.12).turn(z=i * 40).move(-.5 + .34 * (i % 4), (-.2, .18)[i // 4], .13) for i in range(8) if i != 5]
    lid = join(box(1.5, .9, .04, "CFEBDD", GLOW, .01), box(1.54, .07, .06, "FBF6EA").move(0, -.45), box(1.54, .07, .06, "FBF6EA").move(0, .45), [box(.06, .9, .06, "FBF6EA").move(x) for x in (-.74, 0, .74)])
    return join(sides_, earth_, salad, lid.move(0, -.45).turn(x=-52).move(0, .46, .47))


def honey_stand():
    """A table with the bees' harvest, and a spoon to taste."""
    jar = join(lathe([(.08, 0), (.11, .03), (.11, .16), (.08, .2)], "F2B23E", ENAMEL, 9), lathe([(.095, .19), (.1, .24), (0, .26)], "coral", FELT, 9))
    jars = [jar.copy().vary(.05).scale(s).move(x, y, .56) for x, y, s in ((-.25, .1, 1), (.02, .18, 1.15), (.27, .08, .9))]
    bowl_ = join(lathe([(.07, 0), (.14, .08), (.13, .1), (0, .07)], "cream", ENAMEL, 10), lathe([(.11, .085), (0, .09)], "F2B23E", ENAMEL, 9), tube([(0, 0, .09), (.14, -.05, .3)], .018, "birch")).move(-.05, -.2, .56)
    return join(table("cream", .5), lathe([(.51, .52), (.54, .40), (.53, .56), (0, .565)], "honey", FELT, 14).stripes(("honey", "cream"), 14, 1), jars, bowl_)


# ---- the pond -------------------------------------------------------------------------------------------


def arched_bridge(length=6.6, rise=.78, width=1.7):
    """Boards in a low arc, on which friends can walk."""
    count = 23
    out = []

    def at(t):
        return length * (t - .5), .035 + rise * sin(pi * t) ** 1.25

    for i in range(count):
        (x0, z0), (x1, z1) = at(i / count), at((i + 1) / count)
        plank = box(math.dist((x0, z0), (x1, z1)) - .012, width + .05 * sin(i * 3), .07, "birch", round=.015).vary(.07)
        out.append(plank.turn(y=-math.degrees(math.atan2(z1 - z0, x1 - x0))).move((x0 + x1) / 2, 0, (z0 + z1) / 2 - .055))
    for s in (-1, 1):
        y = s * (width / 2 + .02)
        posts = [at(t) for t in (.04, .27, .5, .73, .96)]
        out += [lathe([(.07, 0), (.055, .06), (.05, .48), (.08, .52), (0, .6)], "coral", WOOD, 8).move(x, y, z - .06) for x, z in posts]
        out.append(tube([(x, y, z + .36) for x, z in (at(t) for t in np.linspace(.04, .96, 13))], .035, "cream", WOOD, 5))
        out.append(tube([(x, y, z - .08) for x, z in (at(t) for t in np.linspace(0, 1, 13))], .06, "B98A5A", WOOD, 5))
    return join(out)


def fishing_spot():
    """A rod, a pail and a sandwich with one bite: the angler will be back."""
    rod = join(tube([(0, 0, .05), (-.7, -.2, 1.0), (-1.25, -.4, 1.25)], [.035, .025, .014], "birch"), tube([(-1.25, -.4, 1.25), (-1.4, -.5, .02)], .007, "cream", FELT, 3), ball(.06, "coral", ENAMEL, 7).move(-1.4, -.5, .0))
    fork = tube([(-.28, -.1, 0), (-.28, -.1, .46)], .03, "walnut")
    pail = join(lathe([(.12, 0), (.17, .28), (.18, .3), (.14, .28), (0, .2)], "honey", ENAMEL, 12), lathe([(.145, .22), (0, .225)], "6FB4C0", PAPER, 10), cutout([(-.07, 0), (.07, 0), (0, .12)], .03, "coral", FELT, 0).move(0, 0, .22)).move(.45, .25)
    mat = join(box(.8, .62, .035, "lilac", FELT, .012), [box(.1, .63, .04, "cream", FELT, .01).move(x) for x in (-.2, .2)]).turn(z=14).move(.35, -.38)
    bread = join(cutout([(-.12, 0), (.12, 0), (.12, .14), (.05, .17), (.0, .13), (-.12, .16)], .08, "F3D7A2", FELT, .01), cutout([(-.13, .05), (.13, .05), (.13, .08), (-.13, .08)], .1, "leaf", FELT, 0)).turn(x=80, z=30).move(.3, -.4, .08)
    return join(rod, fork, pail, mat, bread)


def snail_race():
    """Two snails, a ribbon and a very long way."""
    posts = [join(tube([(x, 0, 0), (x, 0, .62)], .025, "cream"), ball(.045, "honey", ENAMEL, 6).move(x, 0, .64)) for x in (-.62, .62)]
    ribbon = box(1.24, .015, .1, "coral", FELT, 0).move(0, 0, .36)
    flag_ = cutout([(0, 0), (.3, .08), (0, .17)], .012, "teal", round=0).move(.62, 0, .47)
    return join(posts, ribbon, flag_, snail("sea").turn(z=180).scale(1.5).move(-.3, -1.15).bone("first"), snail("honey").turn(z=180).scale(1.5).move(.3, -1.3).bone("second"))


MOTIONS["SnailRace"] = 40, {
    "first": (None, (-.3, -1.15, 0), lambda t: (HERE, (0, .62 * sin(pi * t) ** 2 + .03 * sin(30 * pi * t), 0))),
    "second": (None, (.3, -1.3, 0), lambda t: (HERE, (0, .85 * sin(pi * t) ** 2 + .03 * sin(34 * pi * t + 1), 0)))
}
ANSWERS["SnailRace"] = {"Dash": (5, {  # the slower one wins by a horn
    name: lambda t, far=far, power=power: ((0, 0, 360 * min(1, max(0, t - .62) / .16)), (0, far * (min(1, t / .5) ** power if t < .7 else 1 - min(1, (t - .7) / .28)), .05 * abs(sin(26 * pi * t)) * (t < .5)))
    for name, far, power in (("first", 1.15, 1.7), ("second", 1.25, .8))
})}


# ---- for the layouts ------------------------------------------------------------------------------------


def paper_lanterns(length=4.4):
    """A string of round lanterns between two crooked poles."""
    poles = [join(tube(curve([(x, 0, 0), (x * 1.04, 0, 1.5), (x * .98, 0, 2.75)], 3), .05, "walnut", WOOD, 6), ball(.08, "honey", ENAMEL, 6).move(x * .98, 0, 2.8)) for x in (-length / 2, length / 2)]

    def at(t):
        return length * .98 * (t - .5), 0, 2.72 - .5 * 4 * t * (1 - t) * .8

    out = []
    for i, c in enumerate(("F6B98A", "FFE3A0", "F2A9A0", "CFE3B4", "D6C3EA")):
        x, y, z = at((i + .5) / 5)
        out.append(join(lathe([(.07, -.42), (.17, -.36), (.21, -.24), (.17, -.12), (.07, -.06)], c, GLOW, 12), lathe([(.075, -.07), (.05, -.03)], "walnut", WOOD, 7)).scale(1 + .15 * (i % 2)).move(x, 0, z))
    return join(poles, join(tube([at(t) for t in np.linspace(0, 1, 11)], .013, "walnut", FELT, 4), out).bone("string"))


MOTIONS["PaperLanterns"] = part(5, "string", (0, 0, 2.72), sway((7, 0, 0)))


def paper_moon():
    """A moon that hangs from a pole over the harvest, and smiles a little."""
    moon = felt([Lump((.62 * cos(a), 0, .62 * sin(a)), .05 + .2 * sin((a - .9) / 4.5 * pi), colour="FBE3A2", squash=(1, .55, 1)) for a in np.linspace(.9, 5.4, 15)], .085, .03)
    star = cutout([(x * k, z * k) for (x, z), k in zip(around(10, .17, pi / 2), (1, .46) * 5)], .04, "honey", GLOW, 0)
    hung = join(moon, [join(star.copy().scale(s), tube([(0, 0, .1), (0, 0, h)], .007, "cream", FELT, 3)).move(x, 0, -h + .62) for s, x, h in ((1, .25, .62), (.7, .52, .95))])
    return join(tube(curve([(-1.0, 0, 0), (-1.05, 0, 1.7), (-.7, 0, 2.7), (0, 0, 2.95)], 4), np.linspace(.08, .045, 13), "walnut", WOOD, 7), lathe([(.26, 0), (.27, .06), (.1, .15)], "walnut", WOOD, 10).move(-1.0),
                tube([(0, 0, 2.93), (0, 0, 2.5)], .012, "cream", FELT, 3), hung.move(0, 0, 1.95).bone("moon"))


MOTIONS["PaperMoon"] = part(6, "moon", (0, 0, 2.9), sway((5, 0, 16)))


def harvest_basket(kind=0):
    weave = join(lathe([(.34, 0), (.38, .05), (.46, .32), (.48, .35), (.42, .33), (.36, .2), (0, .2)], "birch", WOOD, 15), [lathe([(r, z), (r + .035, z + .04), (r, z + .08)], "C99A62", WOOD, 15) for r, z in ((.375, .05), (.41, .19))])
    goods = [pumpkin(.2).move(-.12, 0, .2), pumpkin(.15, "honey").move(.17, -.12, .22), cabbage(.14).move(.12, .17, .22), ball(.09, "coral", ENAMEL, 7).move(-.05, -.24, .33)] if kind == 0 else \
            [ball(.1, ("plum", "lilac", "coral", "honey", "leaf")[i % 5], ENAMEL, 7).move(x, y, .28 + .05 * (i % 2)) for i, (x, y) in enumerate(around(8, .24) + around(3, .08))]
    return join(weave, goods)
