"""Furniture and decorations of the room. Each function makes the item whose id has the same name. Items stand on the origin and face -Y.

blender -b --python art/kit/room.py -- content/items/Models/Room        (add ids to make only those)

All cloth is a part of its own called "Cloth". Its texture coordinates are in metres, since the game applies patterns to it.
Other named parts can move. MOVES defines how.
"""
import sys
from math import cos, pi, sin
from pathlib import Path

sys.path.insert(0, str(Path(__file__).parent))
from glb import write_jointed
from motion import HERE, played, spin, sway
from props import *


def woven(*shapes):
    """Cloth on which a pattern is not stretched, whichever way a side faces."""
    shape = join(*shapes)
    a, b, c = (shape.verts[shape.faces[:, i]] for i in range(3))
    facing = np.abs(np.cross(b - a, c - a)).argmax(axis=1)
    corners, faces = np.unique(shape.faces * 3 + facing[:, None], return_inverse=True)
    for name in Shape.PER_VERTEX:
        setattr(shape, name, getattr(shape, name)[corners // 3])
    shape.faces = faces.reshape(-1, 3)
    across = np.array([(1, 2), (0, 2), (0, 1)])[corners % 3]
    shape.grain = np.take_along_axis(shape.verts, across, 1)
    return shape.bone("Cloth")


def cushion(x, y, z, colour):
    return box(x, y, z, colour, FELT, min(x, y, z) * .42, 2)


def button(radius=.05, colour="honey"):
    """A button that is sewn on, seen from the front."""
    return ball(radius, colour, ENAMEL, 8).scale(1, .45, 1)


def leg(height, thick=.05, colour="walnut"):
    return lathe([(thick * .7, 0), (thick, height * .12), (thick * .75, height * .3), (thick * 1.15, height * .75), (thick, height)], colour, WOOD, 8)


def legs(height, x, y, thick=.05, colour="walnut"):
    return [leg(height, thick, colour).move(i * x, j * y) for i in (-1, 1) for j in (-1, 1)]


def arc(radius, start, end, count, x=0, z=0):
    """Points of a circle, in degrees."""
    return [(x + radius * cos(a), z + radius * sin(a)) for a in np.radians(np.linspace(start, end, count))]


# ---- to sit on --------------------------------------------------------------------------------------------------------

def sofa_01(colour="coral"):
    """A sofa with three scallops in its back, one for each friend."""
    pale = mix(colour, "white", .2)
    back = [(-.96, .2)] + [p for i in (-1, 0, 1) for p in arc(.32, 165, 15, 8, i * .64, .74 if i else .84)] + [(.96, .2)]
    arm = lathe([(.13, 0), (.17, .04), (.17, .76), (.13, .8)], colour, FELT, 12).turn(x=90).move(0, .38, .5)
    arms = [join(arm.copy(), box(.26, .76, .42, colour, FELT, .06).move(0, 0, .1)).move(x) for x in (-1.02, 1.02)]
    seats = [cushion(.62, .7, .22, pale).move(x, -.06, .32) for x in (-.63, 0, .63)]
    frame = box(2.0, .74, .24, mix(colour, "ink", .18), FELT, .05).move(0, 0, .12)
    return join(woven(cutout(back, .24, colour, FELT, .07).move(0, .3), arms, seats), frame,
                [button(.07, "cream").move(x, -.44, .5) for x in (-1.02, 1.02)], legs(.14, .92, .28, .055))


def sofa_02():
    """A wooden bench, heaped with cushions."""
    bench_ = join(box(1.6, .66, .1, "birch").move(0, 0, .3), box(1.6, .08, .3, "birch", round=.035).move(0, .32, .72),
                  [box(.1, .09, .74, "birch", round=.03).move(x, .32, .28) for x in (-.72, 0, .72)], legs(.31, .68, .24, .06, "birch"))
    seats = [cushion(.76, .62, .17, "teal").move(x, -.02, .39) for x in (-.39, .39)]
    loose = [cushion(.46, .46, .2, tone).turn(x=-90 + tilt, z=turn).move(x, y, .8)
             for x, y, tone, tilt, turn in ((-.5, .18, "honey", -14, 8), (.1, .16, "cream", -16, -5), (.54, .12, "coral", -20, -14))]
    return join(bench_, woven(seats, loose), [button(.035, "walnut").turn(x=-16).move(x, .04, .8) for x in (-.49, .1)])


def sofa_03(colour="sea"):
    """A boat that has come ashore, with a sail to lean on."""
    plan = [(-1.18, .02), (-.9, -.3), (-.4, -.43), (.4, -.43), (.9, -.3), (1.18, .02), (.9, .34), (.4, .45), (-.4, .45), (-.9, .34)]

    def layer(size, thick, z, tone):
        return cutout([(x * size, -y * size) for x, y in plan], thick, tone, WOOD, .045).turn(x=90).move(0, 0, z)

    hull = [layer(.8, .18, .12, mix(colour, "ink", .2)), layer(.93, .16, .26, colour), layer(1, .09, .38, "cream"), layer(.88, .05, .42, "birch")]
    sail = cutout([(-.86, .42), (.86, .42), (.8, .9), (.42, 1.16), (0, 1.24), (-.42, 1.16), (-.8, .9)], .16, "cream", FELT, .06).turn(x=-9).move(0, .34)
    seats = [cushion(.68, .56, .18, "cream").move(x, -.04, .43) for x in (-.35, .35)]
    mast = [tube([(x, .3, .4), (x * 1.02, .44, 1.3)], .035, "walnut", WOOD, 6) for x in (-.92, .92)]
    flag = cutout([(0, 0), (.3, .09), (0, .18)], .02, "coral", round=0).move(.93, .44, 1.14)
    return join(hull, woven(sail, seats), mast, flag, [ball(.05, "honey", ENAMEL, 6).move(x * 1.02, .45, 1.32) for x in (-.92, .92)])


def armchair_01(colour="sea"):
    """An open shell with a cushion in it."""
    ribs = []
    for i in range(-4, 5):
        a = i * 19
        rib = felt([Lump((0, 0, .0), .085, (0, 0, .62 - .012 * i * i), .13, (colour, mix(colour, "cream", .45))[i % 2])], .11, .02)
        ribs.append(rib.turn(x=-16 + abs(i) * 3).turn(y=a).move(.0, .2 - abs(i) * .045, .44))
    bowl = lathe([(.3, .1), (.46, .2), (.52, .34), (.46, .42)], colour, FELT, 16).scale(1, .86, 1)
    seat = lathe([(.36, .38), (.43, .43), (.42, .52), (.34, .57)], "cream", FELT, 16).scale(1, .86, 1).move(0, -.04)
    return join(bowl, ribs, woven(seat), legs(.13, .24, .2, .055), ball(.075, "white", ENAMEL, 8).move(0, -.4, .4))


def lounge_chair_01(colour="plum"):
    """A rocking chair."""
    runner = tube(curve([(0, -.58, .17), (0, -.3, .06), (0, .1, .04), (0, .5, .11), (0, .74, .24)]), .04, "walnut", WOOD, 6)
    side = join(runner, leg(.34, .045).move(0, -.26, .06), leg(.34, .045).move(0, .2, .05), tube([(0, .2, .36), (0, .42, 1.12)], .042, "birch", WOOD, 6),
                tube(curve([(0, -.34, .62), (0, -.1, .66), (0, .28, .62)]), .04, "birch", WOOD, 6), tube([(0, -.28, .38), (0, -.3, .62)], .034, "birch", WOOD, 6))
    slats = [box(.66, .05, .1, "birch", round=.02).turn(x=-16).move(0, .29 + .29 * (z - .6), z) for z in (1.0,)]
    seat = box(.68, .62, .07, "birch").move(0, -.02, .36)
    back = cushion(.6, .16, .56, colour).turn(x=-16).move(0, .24, .46)
    return join(side.copy().move(-.35), side.copy().move(.35), slats, seat, woven(back, cushion(.62, .56, .15, colour).move(0, -.04, .42)),
                [button(.035).turn(x=-16).move(x, .21, .76) for x in (-.13, .13)])


def spa_chair_01(colour="teal"):
    """A deck chair for a day off, with a towel."""
    frame = [join(tube([(x, -.62, .3), (x, .62, 1.12)], .04, "birch", WOOD, 6), tube([(x, .52, 0), (x, -.2, .62)], .036, "birch", WOOD, 6),
                  tube([(x, -.6, 0), (x, -.6, .34)], .04, "birch", WOOD, 6)) for x in (-.43, .43)]
    bars = [tube([(-.47, y, z), (.47, y, z)], .036, "walnut", WOOD, 6) for y, z in ((-.62, .31), (.62, 1.12), (.52, .04))]
    line = curve([(0, -.6, .36), (0, -.25, .33), (0, .12, .36), (0, .34, .62), (0, .62, 1.16)], 3)       # the cloth hangs down where a friend sits
    strips = []
    for i in range(5):
        x = (i - 2) * .154
        strip = sheet([[(x - .077, y, z), (x + .077, y, z)] for _, y, z in line], (colour, "cream")[i % 2])
        under = sheet([[(x + .077, y, z - .035), (x - .077, y, z - .035)] for _, y, z in line], mix(colour, "ink", .2))
        strips += [strip, under]
    towel = join(cushion(.5, .26, .14, "white").turn(x=55).move(0, .5, 1.04), stitches([(x, .37, 1.12) for x in (-.2, .2)], colour, .05, .01))
    return join(frame, bars, woven(strips), towel)


def stool_01(colour="honey"):
    """A great button, sewn onto a reel of thread."""
    reel = join(lathe([(.25, 0), (.27, .03), (.25, .07), (.13, .1)], "birch", WOOD, 16), lathe([(.13, .34), (.25, .37), (.27, .41), (.24, .44)], "birch", WOOD, 16))
    thread = lathe([(.13, .08)] + [(r, .1 + .032 * i) for i, r in enumerate((.19, .205, .19, .205, .19, .205, .19, .18))] + [(.13, .36)], "teal", FELT, 14)
    top = lathe([(.2, .44), (.32, .47), (.34, .52), (.31, .57), (.25, .555), (.23, .535)], colour, FELT, 20)
    holes = [ball(.034, "walnut", ENAMEL, 6).scale(1, 1, .3).move(x, y, .54) for x in (-.075, .075) for y in (-.075, .075)]
    cross = [tube([(-.075 * s, -.075, .556), (.075 * s, .075, .556)], .014, "cream", PAPER, 4) for s in (-1, 1)]
    return join(reel, thread, woven(top), holes, cross)


# ---- tables and cupboards ---------------------------------------------------------------------------------------------

def coffee_table_01():
    """A large reel of thread."""
    disc_ = [(.46, 0), (.5, .02), (.5, .07), (.46, .09)]
    thread = lathe([(.24, .08)] + [(.31 + .012 * (i % 2), .1 + .035 * i) for i in range(8)] + [(.24, .37)], "coral", FELT, 16)
    end = tube(curve([(.3, -.1, .16), (.4, -.24, .1), (.47, -.36, .1), (.56, -.42, .02), (.66, -.34, .02)], 2), .016, "coral", FELT, 4)
    return join(lathe(disc_, "birch", WOOD, 20), thread, lathe([(r + .06, z) for r, z in disc_], "birch", WOOD, 24).move(0, 0, .36), end)


def coffee_table_02():
    """Two toy drums that carry a tray."""
    def drum(colour, z):
        zigzag = [(cos(a), sin(a), (.06, .2)[i % 2]) for i, a in enumerate(np.linspace(0, 2 * pi, 15))]
        return join(lathe([(.27, 0), (.27, .26)], colour, WOOD, 16), [lathe([(.275, h), (.3, h + .02), (.275, h + .045)], "cream", WOOD, 16) for h in (0, .215)],
                    tube([(x * .285, y * .285, h) for x, y, h in zigzag], .013, "honey", FELT, 4)).move(0, 0, z)

    handle = tube(curve([(0, -.12, .05), (.05, -.09, .13), (.05, .09, .13), (0, .12, .05)], 2), .022, "walnut", WOOD, 5)
    board = join(box(1.25, .68, .045, "birch").move(0, 0, .26), [box(1.25, .05, .09, "birch", round=.02).move(0, y, .27) for y in (-.33, .33)],
                 [box(.05, .68, .09, "birch", round=.02).move(x, 0, .27) for x in (-.61, .61)], handle.copy().move(.62, 0, .3), handle.copy().scale(-1, 1, 1).move(-.62, 0, .3))
    return join(drum("coral", 0).move(-.3), drum("teal", 0).move(.3), board)


def dining_table_01(colour="sky"):
    """An oval with a scalloped cloth."""
    turns = np.linspace(0, 2 * pi, 60, endpoint=False)
    hem = .2 - .085 * np.abs(np.sin(turns * 6))
    rows = [[(rx * cos(a), ry * sin(a), z) for a in [*turns, 0]] for rx, ry, z in ((.88, .5, .735), (.98, .58, .72))]
    skirt = [(1.0 * cos(a), .6 * sin(a), .72 - .3 + h) for a, h in zip([*turns, 0], [*hem, hem[0]])]
    cloth = sheet([skirt, rows[1], rows[0], [(0, 0, .738)] * 61], colour)
    top = lathe([(.95, .66), (.97, .69), (.95, .72)], "birch", WOOD, 24).scale(1, .58, 1)
    line = [(.93 * cos(a), .54 * sin(a), .738) for a in np.linspace(0, 2 * pi, 30)]
    return join(top, woven(cloth), stitches(line, "cream", .09, .012), legs(.68, .62, .28, .07))


def side_table_01():
    """A thimble that fits no finger."""
    wall = lathe([(.25, 0), (.28, .02), (.28, .06), (.25, .08), (.21, .44), (.2, .48)], "B9C0C9", ENAMEL, 18)
    dents = [ball(.022, "slate", ENAMEL, 5).scale(1, .4, 1).move(0, -.245 + .09 * (z - .1), 0).turn(z=45 * (i + (k % 2) / 2)).move(0, 0, z)
             for k, z in enumerate((.16, .25, .34)) for i in range(8)]
    rim = lathe([(.26, .5), (.28, .52), (.28, .55), (.25, .565)], "birch", WOOD, 20)
    return join(wall, dents, rim, lathe([(.282, .025), (.29, .04), (.282, .055)], "honey", ENAMEL, 18))


def side_table_02():
    """A pile of books, the thickest at the bottom."""
    def book(x, y, z, colour):
        cover = [box(x, y, .018, colour, PAPER, .008), box(x, y, .018, colour, PAPER, .008).move(0, 0, z - .018), box(.022, y, z, colour, PAPER, .01).move(-x / 2 + .01)]
        return join(cover, box(x - .05, y - .04, z - .03, "cream", PAPER, .006).move(-.005, 0, .015))

    pile, z = [], 0
    for x, y, high, colour, turn in ((.6, .46, .13, "plum", 4), (.56, .42, .1, "honey", -9), (.5, .42, .12, "teal", 7), (.54, .4, .08, "coral", -4), (.48, .38, .1, "deep", 12)):
        pile.append(book(x, y, high, colour).turn(z=turn + 90).move(0, 0, z))
        z += high + .002
    ribbon = cutout([(-.018, 0), (.018, 0), (.018, -.13), (0, -.1), (-.018, -.13)], .012, "honey", FELT, 0).move(.06, -.27, z - .02)
    return join(pile, ribbon)


def flower_tea_table():
    """A daisy that turns its face to the ceiling."""
    petal = cutout([(0, -.06), (.2, -.1), (.3, -.075), (.335, 0), (.3, .075), (.2, .1), (0, .06)], .05, "white", FELT, .02).turn(x=90).move(.2)
    blossom = [petal.copy().vary(.02).turn(z=i * 36).move(0, 0, .56 + .006 * (i % 2)) for i in range(10)]
    heart = lathe([(.2, .55), (.24, .58), (.235, .605), (.2, .615)], "honey", FELT, 18)
    leaf = cutout([(0, 0), (.1, .08), (.24, .08), (.34, 0), (.24, -.06), (.1, -.05)], .03, "leaf", FELT, .01).turn(y=-18)
    stalk = tube([(0, 0, .03), (.02, 0, .3), (0, 0, .57)], .05, "moss", FELT, 8)
    return join(blossom, heart, stalk, leaf.copy().move(.03, 0, .16), leaf.turn(z=150).move(-.02, .02, .22), lathe([(.22, 0), (.24, .02), (.2, .05), (.06, .07)], "moss", WOOD, 14))


def credenza_01(colour="mint"):
    """A cupboard on turned feet. Its doors open."""
    body = join(box(1.44, .5, .07, "birch").move(0, 0, .16), box(1.56, .58, .07, "birch").move(0, 0, .76), box(1.4, .05, .56, mix("birch", "ink", .25), round=.01).move(0, .21, .21),
                [box(.06, .5, .56, "birch").move(x, 0, .21) for x in (-.69, 0, .69)], legs(.17, .6, .17, .055))
    plate = box(.6, .04, .5, colour, round=.015)
    heart = join([ball(.05, "honey", ENAMEL, 6).scale(1, .5, 1).move(0, -.04, .25)])
    panel = cutout([(-.2, .08), (.2, .08)] + arc(.2, 0, 180, 7, 0, .28), .02, mix(colour, "white", .45), WOOD, .006).move(0, -.022)
    doors = [join(plate.copy(), panel.copy(), heart.copy().move(-s * .24)).move(s * .35, -.24, .24).bone(name) for s, name in ((-1, "LeftDoor"), (1, "RightDoor"))]
    inside = [box(.16, .2, .26, "coral", PAPER, .02).move(-.4, 0, .23), ball(.11, "honey", FELT, 8).move(.3, 0, .34), box(.2, .24, .12, "sea", PAPER, .02).move(.5, .02, .23)]
    return join(body, doors, inside)


# ---- lights -----------------------------------------------------------------------------------------------------------

def floor_lamp_02():
    """A bellflower on a bent stem."""
    stalk = tube(curve([(-.12, 0, .04), (-.16, 0, .6), (-.1, 0, 1.2), (.1, 0, 1.5), (.28, 0, 1.42), (.3, 0, 1.32)], 3), .032, "moss", WOOD, 7)
    bell = lathe([(.21, 0), (.225, .02), (.17, .1), (.145, .22), (.09, .3), (0, .34)], "lilac", FELT, 18).stripes(("lilac", "C9B6DC"), 18, 3)
    points = [cutout([(-.05, .02), (.05, .02), (0, -.07)], .02, "lilac", FELT, 0).turn(x=-18).move(0, -.21, .01).turn(z=i * 60) for i in range(6)]
    leaf = cutout([(0, 0), (.08, .07), (.2, .09), (.32, .03), (.2, -.03), (.08, -.04)], .025, "leaf", FELT, .008).turn(y=-30).move(-.15, 0, .5)
    foot = lathe([(.23, 0), (.24, .03), (.1, .07), (.05, .1)], "moss", WOOD, 14).move(-.12)
    return join(foot, stalk, leaf, leaf.copy().scale(-1, 1, 1).move(-.3, 0, .28), join(bell, points, ball(.12, "FFE9AE", GLOW, 8).move(0, 0, .04)).move(.3, 0, 1.02))


def desk_lamp_02():
    """A toadstool that glows under its hat."""
    hat = lathe([(.2, .2), (.235, .22), (.21, .3), (.13, .375), (0, .4)], "coral", PAPER, 18)
    spots = [ball(.034, "cream", PAPER, 6).scale(1, 1, .35).turn(x=tilt).move(0, -r, z).turn(z=turn) for turn, tilt, r, z in
             ((0, 52, .185, .315), (72, 52, .185, .315), (144, 52, .185, .315), (216, 52, .185, .315), (288, 52, .185, .315), (30, 12, .05, .392))]
    stem_ = lathe([(.09, 0), (.1, .02), (.07, .08), (.06, .21)], "cream", WOOD, 12)
    return join(hat, spots, stem_, lathe([(.07, .17), (.185, .2), (.185, .205), (.07, .215)], "FFE3A0", GLOW, 14), lathe([(.13, 0), (.135, .015), (.1, .03)], "leaf", FELT, 12))


def lantern_01():
    """A paper ball on three little feet."""
    ribs = [(.17 * sin(a) + .004 * (i % 2), .2 - .16 * cos(a)) for i, a in enumerate(np.linspace(.25, pi - .25, 11))]
    globe = lathe(ribs, "F7CF86", GLOW, 16)
    wires = [tube([(r * cos(a), r * sin(a), z) for a in np.linspace(0, 2 * pi, 17)], .0055, "apricot", PAPER, 4) for r, z in ribs[1:-1:2]]
    rings = [lathe([(.04, 0), (.06, .01), (.055, .03), (.03, .04)], "walnut", WOOD, 10).move(0, 0, z) for z in (.02, .345)]
    feet = [tube([(.04, 0, .04), (.11, 0, 0)], .016, "walnut", WOOD, 5).turn(z=i * 120 + 30) for i in range(3)]
    loop = tube([(x * .05, 0, .38 + z * .05) for x, z in disc(1, sides=9) + [(1, 0)]], .01, "coral", FELT, 4)
    return join(globe, wires, rings, feet, loop)


def lantern_02():
    """A lighthouse for the night table."""
    tower = lathe([(.12, .05), (.115, .11), (.108, .17), (.1, .23), (.094, .29), (.088, .35)], "cream", WOOD, 14)
    tower.colours[:] = [rgb("coral") if int((z - .05) / .06 + .5) % 2 else rgb("cream") for z in tower.verts[:, 2]]
    bands = [lathe([(.121 - .0065 * i, z), (.123 - .0065 * i, z + .03), (.118 - .0065 * i, z + .06)], "coral", WOOD, 14) for i, z in ((1, .1), (3, .22))]
    rock = lathe([(.19, 0), (.2, .02), (.16, .05), (.12, .065)], "stone", FELT, 10).vary(.03)
    gallery = lathe([(.09, .35), (.125, .36), (.125, .38), (.09, .385)], "deep", WOOD, 14)
    light = lathe([(.065, .38), (.07, .4), (.07, .46), (.06, .47)], "F7CF86", GLOW, 10)
    roof = lathe([(.1, .465), (.105, .475), (.04, .54), (0, .56)], "coral", ENAMEL, 14)
    return join(rock, tower.paint("cream"), bands, gallery, light, roof, ball(.02, "honey", ENAMEL, 6).move(0, 0, .565),
                opening(.05, .09, "cream", "deep").scale(1, .3, 1).move(0, -.12, .07))


def magic_lantern():
    """A lantern with a drum that turns, and paper fish that swim over the walls."""
    fish = cutout([(-.06, 0), (-.035, .028), (0, .034), (.03, .02), (.046, .006), (.075, .03), (.075, -.03), (.046, -.006), (.03, -.02), (0, -.034), (-.035, -.028)], .012, "deep", PAPER, 0)
    drum = lathe([(.14, .1), (.145, .11), (.145, .33), (.14, .34)], "F7CF86", GLOW, 16)
    shoal = [fish.copy().paint(("deep", "coral")[i % 2]).turn(y=(-8, 10)[i % 2]).move(0, -.156, (.18, .26)[i % 2]).turn(z=i * 60) for i in range(6)]
    rims = [lathe([(.14, z), (.16, z + .01), (.16, z + .025), (.14, z + .035)], "walnut", WOOD, 16) for z in (.085, .325)]
    stand = join(lathe([(.17, 0), (.18, .015), (.15, .04), (.05, .06), (.05, .09)], "walnut", WOOD, 14))
    roof = lathe([(.13, .36), (.06, .42), (.03, .44), (0, .45)], "plum", ENAMEL, 14)
    return join(stand, join(drum, shoal, rims, roof, ball(.022, "honey", ENAMEL, 6).move(0, 0, .46)).bone("Drum"))


# ---- to play with -----------------------------------------------------------------------------------------------------

def telescope():
    """Paper rolled up, with rings of brass."""
    parts = [lathe([(r, a), (r, b)], colour, PAPER, 14) for r, a, b, colour in ((.12, -.42, .1, "deep"), (.095, .1, .42, "sea"), (.075, .42, .68, "deep"))]
    rings = [lathe([(r, z - .02), (r + .018, z - .01), (r + .018, z + .02), (r, z + .03)], "honey", ENAMEL, 14) for r, z in ((.12, -.42), (.12, .09), (.095, .41), (.075, .67))]
    stars = [cutout([(x * k, z * k) for (x, z), k in zip(around(10, .05), (1, .45) * 5)], .01, "honey", PAPER, 0).move(0, -.122, z).turn(z=turn)
             for z, turn in ((-.28, 0), (-.08, 60), (-.2, 120), (-.06, -70), (-.3, -130))]
    eye = lathe([(.0, .69), (.06, .695), (.06, .7), (0, .701)], "sky", ENAMEL, 10)
    barrel_ = join(parts, rings, stars, eye).turn(x=-62).move(0, 0, 1.02)
    tripod = [tube([(0, 0, .96), (.42, 0, 0)], .035, "walnut", WOOD, 6).turn(z=30 + i * 120) for i in range(3)]
    return join(barrel_, tripod, ball(.09, "honey", ENAMEL, 10).move(0, 0, .95))


def music_player_01():
    """A gramophone that sings through a shell."""
    case = join(box(.42, .38, .15, "walnut", round=.03).move(0, 0, .03), box(.46, .42, .04, "birch", round=.015), box(.44, .4, .03, "birch", round=.012).move(0, 0, .17))
    record = join(lathe([(.15, .21), (.155, .218), (.15, .226)], "deep", ENAMEL, 20), lathe([(.055, .226), (.055, .232)], "coral", PAPER, 12),
                  ball(.014, "honey", ENAMEL, 5).move(0, 0, .238), ball(.014, "cream", ENAMEL, 4).scale(1, 1, .2).move(.1, 0, .227)).move(-.02, -.03).bone("Record")
    ways = np.linspace(-66, 66, 7)
    lip = [felt([Lump((0, 0, 0), .025, (0, 0, .3), .062, ("rose", "cream")[i % 2])], .055, .01).turn(x=38).turn(y=a) for i, a in enumerate(ways)]
    horn = join(lip, ball(.07, "rose", FELT, 8)).move(.1, .12, .5)
    neck = tube(curve([(.14, .13, .19), (.17, .17, .3), (.15, .17, .42), (.1, .13, .5)], 3), (.03,) * 10, "honey", ENAMEL, 7)
    arm_ = tube(curve([(.14, .12, .24), (.08, .06, .27), (.04, 0, .24)], 3), .013, "honey", ENAMEL, 5)
    crank = join(tube([(.2, 0, .1), (.28, 0, .1), (.28, 0, .16)], .012, "honey", ENAMEL, 5), ball(.024, "coral", ENAMEL, 6).move(.28, 0, .17))
    return join(case, record, horn, neck, arm_, crank)


def music_player_02():
    """A music box: a little boat dances on paper waves."""
    case = join(lathe([(.2, 0), (.21, .015), (.19, .04), (.185, .13), (.2, .15), (.2, .165)], "plum", WOOD, 18))
    wave = [cutout(scallops(.3 - .05 * i, .07, 4), .014, tone, PAPER, 0).turn(y=180).move(0, -.07 + .07 * i, .165) for i, tone in enumerate(("sea", "mint", "sea"))]
    hull = cutout([(-.09, .05), (.09, .05), (.055, 0), (-.055, 0)], .055, "coral", WOOD, .01)
    sail = cutout([(.008, .07), (.08, .08), (.008, .21)], .012, "cream", PAPER, 0), cutout([(-.012, .07), (-.055, .08), (-.012, .17)], .012, "honey", PAPER, 0)
    little = join(hull, sail, tube([(0, 0, .04), (0, 0, .225)], .008, "walnut", WOOD, 4)).scale(1.25).move(0, -.035, .225).bone("Boat")
    key = join(tube([(.18, 0, .08), (.25, 0, .08)], .012, "honey", ENAMEL, 5), [ball(.03, "honey", ENAMEL, 6).scale(.35, 1, 1).move(.255, y, .08) for y in (-.028, .028)]).bone("Key")
    return join(case, wave, little, key, stitches([(.19 * cos(a), .19 * sin(a), .09) for a in np.linspace(0, 2 * pi, 22)], "honey", .035, .007))


def globe():
    """The whole toy world, which can spin."""
    sea = ball(.15, "sea", FELT, 16)

    def land(spin, rise, wide, high, tone):
        """A piece of land with a crooked shore, which follows the surface of the ball."""
        turns, far = np.linspace(0, 2 * pi, 12, endpoint=False), np.array((1, .72, 1.05, .95, .7, .9, 1.15, .85, .95, .65, 1, 1.1))
        spots = np.vstack([[(0, 0)], *(np.stack([wide * share * far * np.cos(turns), high * share * far * np.sin(turns)], 1) for share in (.5, 1))])
        a, b = np.radians(rise) + spots[:, 1], np.radians(spin) + spots[:, 0]
        faces = [f for i in range(12) for j in [(i + 1) % 12] for f in ((0, i + 1, j + 1), (i + 1, i + 13, j + 13), (i + 1, j + 13, j + 1))]
        return Shape(np.stack([np.sin(b) * np.cos(a), -np.cos(b) * np.cos(a), np.sin(a)], 1) * .1555, faces, tone, FELT)

    lands = [land(*each) for each in ((-28, 22, .62, .42, "leaf"), (34, -24, .5, .5, "honey"), (70, 36, .42, .34, "coral"), (120, -6, .5, .5, "leaf"), (175, 16, .5, .42, "honey"), (-105, 0, .5, .6, "coral"), (-40, -34, .36, .26, "mint"), (10, 74, 1.2, .2, "white"))]
    earth = join(sea, lands, [ball(.018, "walnut", ENAMEL, 6).move(0, 0, z) for z in (-.16, .16)]).turn(y=-20).move(0, 0, .25).bone("Ball")
    bow_ = tube([(.185 * cos(a), 0, .25 + .185 * sin(a)) for a in np.radians(np.linspace(-110, 70, 11))], .013, "honey", ENAMEL, 6)
    foot = lathe([(.12, 0), (.125, .015), (.05, .035), (.03, .05), (.025, .08)], "walnut", WOOD, 14)
    return join(earth, bow_, foot)


def towerstack():
    """Rings on a stick, the largest below."""
    rings = []
    for i, (r, tone) in enumerate(((.15, "coral"), (.132, "honey"), (.114, "leaf"), (.096, "sea"), (.078, "plum"))):
        rings.append(lathe([(.03, .03 + i * .066), (r - .02, .03 + i * .066), (r, .05 + i * .066), (r, .072 + i * .066), (r - .02, .094 + i * .066), (.03, .094 + i * .066)], tone, WOOD, 16).move(.006 * (-1) ** i, .004 * (-1) ** i))
    return join(lathe([(.16, 0), (.17, .012), (.16, .03)], "birch", WOOD, 16), rings, tube([(0, 0, .3), (0, 0, .4)], .02, "birch", WOOD, 6), ball(.045, "cream", WOOD, 9).move(0, 0, .41))


def plushie_pigasus():
    """A piglet that would like to fly."""
    pink, dark = "rose", mix("rose", "coral", .35)
    body = felt([Lump((0, .03, .15), .115, colour=pink, squash=(1, 1.12, 1)), Lump((0, -.1, .235), .088, colour=pink), Lump((0, -.175, .222), .04, colour=dark),
                 *[Lump((x, y, .04), .036, colour=dark) for x in (-.065, .065) for y in (-.05, .1)]], .045, .012)
    ears = [cutout([(-.03, 0), (.03, 0), (0, .062)], .02, dark, FELT, .006).turn(x=20, y=s * 24).move(s * .055, -.09, .3) for s in (-1, 1)]
    wing = [join(*[felt([Lump((0, 0, 0), .024, (.1 - .02 * i, .03, .06 - .05 * i), .026, "white")], .028, .008) for i in range(3)]).scale(s, 1, 1).move(s * .085, .02, .215) for s in (-1, 1)]
    face = [ball(.013, "ink", ENAMEL, 6).move(x, -.178, .262) for x in (-.038, .038)] + [ball(.009, "walnut", ENAMEL, 5).move(x, -.214, .225) for x in (-.014, .014)]
    tail = tube([(.018 * cos(a), .145 + a * .006, .19 + .018 * sin(a)) for a in np.linspace(0, 9, 12)], .008, dark, FELT, 4)
    return join(body, ears, wing, face, tail)


def yoga_mat(colour, partner, picture):
    """A mat whose far end is still rolled up."""
    mat = box(.72, 1.5, .035, colour, FELT, .012).move(0, -.06)
    end = tube([(-.36, 0, 0), (.36, 0, 0)], .075, colour, FELT, 12).move(0, .72, .08)
    curl = [tube([(s * .362 + .004 * s, .72 + .05 * cos(a) * (1 - a / 16), .08 + .05 * sin(a) * (1 - a / 16)) for a in np.linspace(0, 11, 14)], .008, partner, FELT, 4) for s in (-1, 1)]
    seam_ = [stitches([(x, -.76, .04), (x, .6, .04)], partner, .05, .009) for x in (-.31, .31)]
    return join(woven(mat, end), curl, seam_, picture)


def yoga_mat_01():
    return yoga_mat("teal", "cream", [box(.5, .09, .012, "cream", FELT, .004).move(0, y, .032) for y in (-.6, -.4, .2, .4)])


def yoga_mat_02():
    star = cutout([(x * k, z * k) for (x, z), k in zip(around(10, 1, pi / 2), (1, .48) * 5)], .06, "honey", FELT, 0).turn(x=90)
    return yoga_mat("plum", "rose", [star.copy().scale(size, size, .2).turn(z=turn).move(x, y, .036)
                                     for x, y, size, turn in ((0, -.1, .2, 180), (-.17, -.5, .1, 200), (.17, -.48, .08, 160), (.16, .32, .1, 170), (-.17, .3, .07, 190))])


def wrenna_statue_01():
    """Wrenna as a wooden toy on wheels, ready for take-off."""
    coat = "apricot"
    body = lathe([(0, -.28), (.13, -.26), (.2, -.14), (.205, .04), (.17, .2), (.09, .27), (0, .28)], coat, WOOD, 14).turn(x=90).move(0, .06, .5)
    limb = join(lathe([(.062, .07), (.068, .12), (.058, .24), (.075, .36)], coat, WOOD, 8), lathe([(.07, 0), (.078, .03), (.064, .09)], "walnut", WOOD, 8))
    limbs = [limb.copy().move(x, y, .14) for x in (-.11, .11) for y in (-.1, .2)]
    head = join(ball(.19, coat, WOOD, 12).scale(1, .95, .98).move(0, -.25, .84), ball(.13, "cream", WOOD, 10).scale(1.12, .8, .8).move(0, -.39, .78),
                [ball(.016, "walnut", ENAMEL, 5).move(x, -.49, .8) for x in (-.045, .045)], [ball(.022, "ink", ENAMEL, 6).move(x, -.42, .89) for x in (-.09, .09)])
    ears = [cutout([(0, -.04), (.1, -.07), (.25, -.05), (.3, 0), (.2, .05), (.08, .055), (0, .04)], .045, coat, WOOD, .014).turn(y=12).scale(s, 1, 1).move(s * .15, -.22, .88) for s in (-1, 1)]
    goggles = [join(lathe([(.06, 0), (.07, .012), (.065, .04)], "walnut", WOOD, 12), lathe([(.05, .04), (.048, .046)], "sky", ENAMEL, 12)).turn(x=68).move(x, -.375, .98) for x in (-.072, .072)]
    strap = tube([(.198 * cos(a), -.25 + .19 * sin(a), .95 + .02 * sin(a)) for a in np.linspace(-.75, pi + .75, 10)], .016, "walnut", FELT, 4)
    tufts = [cutout([(-.05, 0), (.05, 0), (.02, .13), (-.03, .11)], .045, ("brick", "cream")[i % 2], WOOD, .01).turn(z=90, x=0).turn(x=-12 - i * 24).move(0, -.22 + i * .06, 1.0 - i * i * .016) for i in range(4)]
    wings = [cutout([(0, 0), (.12, .13), (.34, .2), (.4, .14), (.33, .08), (.35, .02), (.26, -.02), (.24, -.07), (.1, -.07)], .025, "white", PAPER, .006).turn(z=14).scale(s, 1, 1).move(s * .17, .04, .6) for s in (-1, 1)]
    board = box(.44, .72, .06, "teal", round=.025).move(0, .03, .1)
    wheels = [lathe([(.075, 0), (.088, .01), (.088, .04), (.075, .05)], "honey", WOOD, 12).turn(y=90).move(x, y, .088) for x in (-.27, .22) for y in (-.2, .27)]
    tail = lathe([(0, 0), (.045, .06), (.05, .15), (0, .21)], "brick", WOOD, 8).turn(x=-125).move(0, .32, .56)
    return join(body, limbs, head, ears, goggles, strap, tufts, wings, board, wheels, tail)


# ---- plants -----------------------------------------------------------------------------------------------------------

def clay_pot(radius, height, colour="apricot"):
    wall = [(radius * .72, 0), (radius * .78, .01), (radius * .95, height * .78), (radius * 1.1, height * .8), (radius * 1.1, height), (radius * .92, height), (radius * .9, height * .9), (0, height * .9)]
    shape = lathe(wall, colour, WOOD, 14)
    return shape.paint("7A5240", ((0, 0, height * .9), (radius * .85, radius * .85, .03)), .01)


def furniture_plant_01():
    """A felt palm."""
    trunk = [lathe([(.075 - .004 * i, 0), (.095 - .005 * i, .11), (.05, .12)], ("birch", "B98B62")[i % 2], FELT, 9).move(.012 * i * i / 3, 0, .3 + i * .11) for i in range(7)]
    rib = curve([(0, 0, 0), (.18, 0, .14), (.4, 0, .12), (.6, 0, -.08)], 3)
    wide = np.interp(np.linspace(0, 1, len(rib)), (0, .35, .75, 1), (.03, .11, .08, .01))
    rows = [[(x, -w, z - w * .5), (x, 0, z), (x, w, z - w * .5)] for (x, _, z), w in zip(rib, wide)]
    frond_ = join(sheet(rows, "leaf"), sheet([row[::-1] for row in rows], "moss"))
    crown = [frond_.copy().vary(.07).turn(y=-24 * (i % 2)).turn(z=i * 45 + 10) for i in range(8)]
    nuts = [ball(.05, "walnut", FELT, 7).move(x, y, -.03) for x, y in around(3, .07)]
    return join(clay_pot(.22, .32, "coral"), trunk, join(crown, nuts).move(.15, 0, 1.1))


def furniture_plant_02():
    """A little tree of pompoms."""
    ball_ = felt([Lump((0, 0, 0), .15)], .07, .02)
    branches = ((0, 0, 1.2, 1.25, "leaf"), (-.22, .02, .95, 1, "moss"), (.23, -.04, 1.0, 1.05, "8FB06A"), (.05, -.16, .82, .8, "leaf"))
    sticks = [tube([(0, 0, .5), (x * .8, y * .8, z)], .03, "walnut", WOOD, 6) for x, y, z, *_ in branches]
    return join(clay_pot(.2, .28, "sky"), tube([(0, 0, .2), (0, 0, .6)], .042, "walnut", WOOD, 7), sticks, [ball_.copy().paint(tone).scale(size).move(x, y, z) for x, y, z, size, tone in branches])


def decor_plant_01():
    """A cactus with a flower behind its ear."""
    body = lathe([(.06, .1), (.085, .14), (.09, .25), (.06, .34), (0, .36)], "moss", FELT, 12).stripes(("moss", "leaf"), 12, 1)
    arm_ = tube(curve([(.07, 0, .2), (.13, 0, .2), (.15, 0, .28)], 2), (.032, .032, .034, .034, .026), "moss", FELT, 7)
    flower_ = join([ball(.022, "coral", FELT, 6).move(x, y) for x, y in around(5, .024)], ball(.018, "honey", FELT, 6).move(0, 0, .012)).move(-.03, -.02, .355)
    return join(clay_pot(.1, .12, "apricot"), body, arm_, flower_)


def decor_plant_02():
    """Ivy that climbs out of its pot."""
    leaf = cutout([(0, -.005), (.03, .012), (.042, .045), (.015, .045), (0, .078), (-.015, .045), (-.042, .045), (-.03, .012)], .012, "moss", FELT, 0)
    vines, leaves = [], []
    for i, (x, y, low) in enumerate(((.16, -.05, .02), (-.15, -.09, .05), (.02, -.17, .08), (-.06, .13, .1), (.14, .1, .1))):
        line = curve([(0, 0, .2), (x * .5, y * .5, .27), (x * .9, y * .9, .2), (x, y, low)], 3)
        vines.append(tube(line, .008, "pine", FELT, 4))
        leaves += [leaf.copy().paint(("moss", "leaf", "8FB06A")[(i + k) % 3]).turn(x=-40, z=math.degrees(math.atan2(y, x)) + 90 + (-50, 50)[k % 2]).move(*line[k]) for k in (3, 5, 7, 9)]
    crown = felt([Lump((x, y, .2), .05, colour="moss") for x, y in around(4, .045)] + [Lump((0, 0, .235), .045, colour="leaf")], .035, .012)
    return join(clay_pot(.11, .17, "cream"), crown, vines, leaves)


def decor_plant_03():
    """Three tulips in a jug."""
    jug = join(lathe([(.07, 0), (.085, .01), (.1, .07), (.07, .15), (.08, .18), (.065, .18), (.06, .16)], "sea", ENAMEL, 14),
               tube(curve([(.075, 0, .15), (.14, 0, .14), (.13, 0, .07), (.09, 0, .05)], 2), .013, "sea", ENAMEL, 5))
    bloom = join(lathe([(.0, 0), (.038, .015), (.045, .05), (.036, .085)], "coral", FELT, 9), [cutout([(-.026, .03), (.026, .03), (0, .115)], .014, "coral", FELT, 0).move(0, -.034).turn(z=i * 120) for i in range(3)])
    heads = [(bloom.copy().paint(tone).turn(y=x * 160).move(x, y, z), tube([(x * .2, y * .2, .12), (x, y, z + .01)], .009, "moss", FELT, 4))
             for x, y, z, tone in ((-.075, -.01, .32, "coral"), (.07, .02, .34, "honey"), (0, -.04, .4, "rose"))]
    leaf = cutout([(-.012, 0), (.03, .08), (.02, .2), (-.015, .12)], .012, "leaf", FELT, 0)
    return join(jug, heads, [leaf.copy().turn(x=8, z=turn).move(x, -.02, .15) for x, turn in ((-.03, 20), (.03, 160), (.01, 80))])


def decor_plant_04():
    """A very small, very old tree."""
    trunk = tube(curve([(0, 0, .05), (.05, 0, .12), (-.02, 0, .19), (.05, 0, .26), (.1, 0, .28)], 3), (.03, .03, .028, .028, .026, .024, .022, .022, .02, .02, .018, .018, .016), "walnut", WOOD, 7)
    clouds = felt([Lump((.12, 0, .31), .065, colour="moss", squash=(1.3, 1.1, .7)), Lump((-.06, .01, .24), .05, colour="pine", squash=(1.4, 1.1, .7)), Lump((.02, -.01, .37), .055, colour="leaf", squash=(1.3, 1.1, .7))], .034, .012)
    branch = tube([(-.01, 0, .18), (-.06, 0, .22)], .014, "walnut", WOOD, 5), tube([(.04, 0, .26), (.02, 0, .35)], .014, "walnut", WOOD, 5)
    bowl = join(box(.28, .18, .055, "deep", round=.02).move(0, 0, .015), [box(.04, .14, .02, "deep", round=0).move(x) for x in (-.09, .09)], box(.24, .14, .02, "leaf", FELT, .008).move(0, 0, .058))
    return join(bowl, trunk, clouds, branch, ball(.022, "stone", WOOD, 6).scale(1.3, 1, .7).move(-.08, -.04, .08))


def fruit_bowl():
    bowl = lathe([(.07, 0), (.09, .01), (.16, .07), (.19, .12), (.18, .125), (.15, .08), (0, .05)], "birch", WOOD, 16)

    def apple(colour):
        return join(felt([Lump((0, 0, 0), .062, colour=colour, squash=(1.05, 1.05, .95))], .035, .01), tube([(0, 0, .05), (.008, 0, .085)], .007, "walnut", WOOD, 4))

    leaf = cutout([(0, 0), (.025, .018), (.05, 0), (.025, -.015)], .01, "leaf", FELT, 0)
    pear = felt([Lump((0, 0, 0), .058, (0, 0, .075), .03, "leaf")], .035, .01)
    banana = tube(curve([(-.13, 0, .03), (-.07, 0, -.025), (.03, 0, -.03), (.1, 0, .02)], 3), (.012, .022, .028, .03, .03, .03, .028, .024, .02, .014), "honey", FELT, 7)
    return join(bowl, apple("coral").move(-.075, -.05, .14), apple("apricot").move(.06, -.07, .14), pear.turn(y=12).move(.07, .05, .155), leaf.move(-.07, -.05, .215),
                banana.turn(z=24).move(-.02, .045, .2), ball(.05, "plum", FELT, 8).move(0, 0, .17))


THINGS = {
    "Furniture": {
        "Armchair_01": armchair_01, "CoffeeTable_01": coffee_table_01, "CoffeeTable_02": coffee_table_02, "Credenza_01": credenza_01,
        "DiningTable_01": dining_table_01, "FloorLamp_02": floor_lamp_02, "FlowerTeaTable": flower_tea_table, "WrennaStatue_01": wrenna_statue_01,
        "LoungeChair_01": lounge_chair_01, "Plant_01": furniture_plant_01, "Plant_02": furniture_plant_02, "SideTable_01": side_table_01,
        "SideTable_02": side_table_02, "Sofa_01": sofa_01, "Sofa_02": sofa_02, "Sofa_03": sofa_03, "SpaChair_01": spa_chair_01, "Stool_01": stool_01,
        "Telescope": telescope, "YogaMat_01": yoga_mat_01, "YogaMat_02": yoga_mat_02,
    },
    "Decor": {
        "DeskLamp_02": desk_lamp_02, "FruitBowl": fruit_bowl, "Globe": globe, "Towerstack": towerstack, "Lantern_01": lantern_01,
        "Lantern_02": lantern_02, "MagicLantern": magic_lantern, "MusicPlayer_01": music_player_01, "MusicPlayer_02": music_player_02,
        "Plant_01": decor_plant_01, "Plant_02": decor_plant_02, "Plant_03": decor_plant_03, "Plant_04": decor_plant_04,
        "PlushiePigasus": plushie_pigasus,
    },
}


def swing(start, end):
    """A door that swings from one angle to the other, fast at first."""
    return lambda share: ((0, 0, end + (start - end) * (1 - share) ** 3), HERE)


def turn(rounds):
    """Rotates about the vertical axis."""
    return lambda share: ((0, 0, 360 * rounds * share), HERE)


# {id: {part: its position}} and {id: {clip: (seconds, {part: mover})}}. Clips loop unless they are in ONCE.
PARTS = {
    "Furniture_Credenza_01": {"LeftDoor": (-.65, -.24, 0), "RightDoor": (.65, -.24, 0)},
    "Decor_MagicLantern": {"Drum": (0, 0, 0)},
    "Decor_MusicPlayer_01": {"Record": (-.02, -.03, 0)},
    "Decor_MusicPlayer_02": {"Boat": (0, -.035, .225), "Key": (0, 0, .08)},
    "Decor_Globe": {"Ball": (0, 0, .25)},
}
MOVES = {
    "Furniture_Credenza_01": {"Opening": (.7, {"LeftDoor": swing(0, -105), "RightDoor": swing(0, 105)}), "Closing": (.5, {"LeftDoor": swing(-105, 0), "RightDoor": swing(105, 0)})},
    "Decor_MagicLantern": {"Play": (8, {"Drum": turn(1)})},
    "Decor_MusicPlayer_01": {"Play": (2, {"Record": turn(1)})},
    "Decor_MusicPlayer_02": {"Play": (3, {"Boat": sway((0, 14, 0), (0, 0, .012)), "Key": lambda share: ((360 * share, 0, 0), HERE)})},
    "Decor_Globe": {"Tap": (2.4, {"Ball": lambda share: ((0, 0, 720 * (1 - (1 - share) ** 3)), HERE)})},
}
ONCE = "Tap", "Opening", "Closing"


def write_item(path, shape):
    """Writes an item with an empty node in its middle, by which it is held up when it comes out of a gift."""
    joints = {name: (None, place) for name, place in PARTS.get(path.stem, {}).items()}
    if "Cloth" in shape.weights:
        joints["Cloth"] = None, (0, 0, 0)
    clips = MOVES.get(path.stem, {})
    middle = 0, 0, (shape.verts[:, 2].min() + shape.verts[:, 2].max()) / 2
    write_jointed(path, shade(shape), joints, {name: played(*clip) for name, clip in clips.items()}, ONCE, {"Center": middle})


if __name__ == "__main__":
    folder, *wanted = sys.argv[sys.argv.index("--") + 1:]
    Path(folder).mkdir(parents=True, exist_ok=True)
    for group, things in THINGS.items():
        for name, make in things.items():
            item = f"{group}_{name}"
            if not wanted or item in wanted:
                dice.seed(item)  # the item doesn't depend on what was made before it
                write_item(Path(folder) / f"{item}.glb", make())
