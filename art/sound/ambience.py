#!/usr/bin/python3
"""ambience.py FOLDER [NAME...]: makes the ambience of each location as a stereo loop. Sounds near the end continue at the start, so the loop has no
audible join. Play it from its first to its last sample.
"""
import os, sys
import numpy as np
import sound, tones
from sound import RATE
from tones import grains, mix, noise, time, tone, BELL, GLASS

SECS = 32


class Air:
    """A loop of SECS seconds. Sounds are added from the left (-1) to the right (1), near (0) or far (1)."""

    def __init__(self):
        self.samples = np.zeros((SECS * RATE, 2))

    def put(self, at, level, layer, side=0.0, far=0.0):
        if far:                                             # distance removes high tones, and adds a little echo
            layer = mix((0, 1, soften(layer, 9000 * (1 - far) + 900)), (.09, .22 * far, soften(layer, 2500)), (.17, .14 * far, soften(layer, 1800)))
        indices = (np.arange(len(layer)) + int(at * RATE)) % len(self.samples)
        for ear, share in enumerate((np.sqrt((1 - side) / 2), np.sqrt((1 + side) / 2))):
            np.add.at(self.samples[:, ear], indices, layer * level * share)

    def fill(self, level, low, high, changes=()):
        """Adds a continuous noise in stereo. `changes` are its slow rises and falls, as (cycles per loop, depth)."""
        turn = np.arange(len(self.samples)) / len(self.samples) * 2 * np.pi
        rise = 1 + sum(depth * np.sin(turn * times + tones.dice.uniform(0, 7)) for times, depth in changes)
        middle = noise(SECS, low, high)
        for ear in (0, 1):
            self.samples[:, ear] += level * np.maximum(rise, .05) * (.7 * middle + .7 * noise(SECS, low, high))


def soften(layer, above):
    """Removes the tones above a pitch."""
    wave, pitch = np.fft.rfft(np.pad(layer, (0, RATE // 20))), np.fft.rfftfreq(len(layer) + RATE // 20, 1 / RATE)
    return np.fft.irfft(wave / (1 + (pitch / above) ** 4), len(layer) + RATE // 20)


def hump(secs, peak, fall):
    """Rises softly until `peak`, then fades by half every `fall` seconds."""
    t = time(secs)
    return np.where(t < peak, np.sin(t / peak * np.pi / 2) ** 2, .5 ** ((t - peak) / fall)) * np.minimum(1, (secs - t) / .5)


def wave(air, at, size, side):
    """A wave approaches, breaks and runs up the sand. The foam hisses longest."""
    air.put(at, .8 * size, noise(7, 70, 320) * hump(7, 2.6, .9), side * .3)
    air.put(at + 1.7, .75 * size, noise(6, 280, 1900) * hump(6, 1.0, .75), side)
    air.put(at + 2.2, .34 * size, noise(8, 1700, 8500) * hump(8, 1.1, 1.3), side * .5)
    air.put(at + 3.4, .16 * size, noise(6, 2500, 9000) * hump(6, 1.6, 1.2), -side)


def gull(calls, pitch):
    """A gull laughs: each call leaps up and falls, lower and slower towards the end."""
    cries, at = [], 0.0
    for i in range(calls):
        secs = .26 + .05 * i
        t = time(secs)
        bend = np.interp(t / secs, (0, .12, .3, .65, 1), (.72, 1.12, 1.2, .95, .7))
        turns = 2 * np.pi * np.cumsum(pitch * (1 - .035 * i) * bend) / RATE
        # The throat amplifies tones around 2600 Hz, and a flutter makes the voice rough.
        cry = sum(np.exp(-((pitch * k - 2600) / 1500) ** 2) * np.sin(turns * k + .8 * np.sin(turns / 2)) for k in range(1, 8))
        rough = 1 + .35 * np.sin(2 * np.pi * 74 * t + 2 * np.sin(2 * np.pi * 9 * t))
        cries.append((at, 1 - .07 * i, cry * rough * np.sin(np.minimum(1, t / secs * 5) * np.pi / 2) * np.sin((1 - t / secs) * np.pi / 2) ** .8))
        at += secs + .05 + .03 * i
    return mix(*cries)


def bird(kind):
    """The phrase of a small bird, in quick whistles."""
    notes = {"tit": [(.0, 5200, 4300), (.13, 4100, 4000), (.30, 5200, 4300), (.43, 4100, 4000)],
             "wren": [(i * .075, 4700 + 700 * (i % 3), 5300 - 500 * (i % 2)) for i in range(11)],
             "dove": [(.0, 540, 500), (.42, 600, 520), (1.1, 540, 470)]}[kind]
    long = .34 if kind == "dove" else .1 if kind == "tit" else .06
    sounds = []
    for at, start, end in notes:
        t = time(long)
        turns = 2 * np.pi * np.cumsum(np.linspace(start, end, len(t)) * (1 + .006 * np.sin(2 * np.pi * 28 * t))) / RATE
        sounds.append((at, 1, (np.sin(turns) + .12 * np.sin(2 * turns)) * np.sin(t / long * np.pi) ** 1.3))
    return mix(*sounds)


def drops(count, secs):
    """Playing water: small bubbles, each a short tone that rises."""
    return mix(*((tones.dice.uniform(0, secs), tones.dice.uniform(.2, 1), tone(.09, (p, p * tones.dice.uniform(1.15, 1.6), .05), .012, attack=.003))
                 for p in tones.dice.uniform(380, 1300, count)))


def creak(pitch):
    """A rope takes the weight of a boat: wood sticks and slips."""
    t = time(.7)
    pulses = np.maximum(0, np.sin(2 * np.pi * np.cumsum(np.interp(t, (0, .3, .7), (pitch, pitch * 1.5, pitch * .9))) / RATE)) ** 24
    ring = sum(level * np.sin(2 * np.pi * p * time(.03)) * .5 ** (time(.03) / .005) for p, level in ((480, 1), (910, .6), (1630, .3)))
    return np.convolve(pulses, ring)[:len(t)] / 12 * np.sin(t / .7 * np.pi)


# ---- Locations ----


def beach():
    air = Air()
    air.fill(.10, 60, 420, ((1, .2), (3, .15)))             # the open sea
    air.fill(.028, 500, 3800, ((2, .25), (5, .2)))
    for at, size, side in ((0, 1, -.4), (6.9, .72, .5), (13.1, 1.1, -.1), (20.4, .65, .35), (26.0, .9, -.5)):
        wave(air, at, size, side)
    air.put(4.6, .42, gull(5, 940), -.6, .45)
    air.put(17.2, .2, gull(3, 1030), .7, .8)
    air.put(18.9, .28, gull(6, 900), .45, .7)
    air.put(29.5, .24, gull(2, 980), -.2, .75)
    return air.samples


def harbour():
    air = Air()
    air.fill(.05, 70, 380, ((1, .2), (2, .15)))
    air.fill(.010, 700, 3000, ((3, .3),))
    for i in range(15):                                     # water slaps against the quay
        at, side = i * SECS / 15 + tones.dice.uniform(0, .7), tones.dice.uniform(-.7, .7)
        air.put(at, tones.dice.uniform(.08, .16), noise(1.4, 220, 1300) * hump(1.4, .25, .16), side)
        air.put(at + .15, .14, drops(9, .8), side)
    for at, pitch, side in ((3.1, 46, -.5), (12.7, 58, .4), (24.4, 50, -.2)):
        air.put(at, .16, creak(pitch), side, .2)
    air.put(7.8, .12, gull(4, 960), .5, .7)
    air.put(20.9, .09, gull(6, 890), -.6, .8)
    for at in (10.2, 11.6, 27.3):                           # the buoy at the harbour mouth
        air.put(at, .05, tone(3.5, tones.note("a4"), .6, BELL), .65, .75)
    return air.samples


def heights():
    air = Air()
    air.fill(.11, 90, 420, ((1, .35), (2, .25), (5, .15)))
    for low, high, level in ((380, 620, .05), (600, 950, .035), (900, 1500, .02), (2200, 6000, .012)):
        air.fill(level, low, high, ((2, .5), (3, .4), (7, .2)))
    for at, name in ((2.4, "d6"), (2.9, "a6"), (9.7, "e6"), (15.2, "e6"), (15.5, "a6"), (16.3, "d6"), (24.8, "a5"), (25.3, "e6")):
        air.put(at, .07, tone(3.5, tones.note(name), .5, GLASS, .004), tones.dice.uniform(-.6, .6), .35)
    return air.samples


def garden():
    air = Air()
    air.fill(.030, 120, 600, ((1, .2), (3, .2)))
    air.fill(.008, 1500, 6500, ((2, .4), (3, .35), (7, .2)))         # leaves
    for at, kind, level, side, far in ((1.2, "tit", .09, -.6, .3), (3.0, "tit", .09, -.6, .3), (6.1, "wren", .07, .5, .3), (9.5, "dove", .09, .2, .6),
                                       (14.0, "tit", .06, .7, .6), (17.3, "wren", .07, -.3, .2), (21.2, "dove", .08, -.5, .7), (25.6, "tit", .08, .1, .4), (28.8, "wren", .06, .6, .6)):
        air.put(at, level, bird(kind), side, far)
    return air.samples


def crystal_hall():
    """A large quiet room of glass and lit wood."""
    air = Air()
    air.fill(.035, 80, 300, ((1, .25), (2, .15)))
    air.fill(.005, 900, 2600, ((3, .4), (2, .3)))
    for i, name in enumerate("d5 a5 d6 g5 a5 d6 a5 g6 d5 g5 d6 a6".split()):
        air.put(i * SECS / 12 + tones.dice.uniform(0, 1.2), .06, tone(5, tones.note(name), .9, GLASS, .12), tones.dice.uniform(-.7, .7), .5)
    return air.samples


SOUNDS = {"AmbienceBeach": beach, "AmbienceSaltmereBay": harbour, "AmbienceNimbrelHeights": heights, "AmbienceGarden": garden, "AmbienceCrystalLumenhall": crystal_hall}

if __name__ == "__main__":
    os.makedirs(sys.argv[1], exist_ok=True)
    for name in sys.argv[2:] or SOUNDS:
        tones.seed(name)
        sound.save(f"{sys.argv[1]}/{name}.ogg", SOUNDS[name](), -36, 2)
