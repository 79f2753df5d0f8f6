"""Building blocks of effects and ambience: struck tones, coloured noise, and functions to combine them. Lengths are in seconds, pitches in Hz."""
import numpy as np
from sound import RATE

dice = np.random.default_rng()

# Partials of struck objects: (multiple of the pitch, level, multiple of the decay).
SINE = ((1, 1, 1),)
BELL = ((1, 1, 1), (2.01, .35, .6), (2.76, .3, .45), (5.4, .12, .2))
FELT = ((1, 1, 1), (2, .3, .7), (2.57, .12, .5))
WOOD = ((1, 1, 1), (2.57, .5, .6), (4.2, .2, .35))
GLASS = ((1, 1, 1), (2.32, .5, .7), (4.25, .3, .5), (6.63, .15, .3))


def seed(name):
    """Makes the random numbers of a sound depend only on its name, not on the sounds that were made before it."""
    global dice
    dice = np.random.default_rng(int.from_bytes(name.encode(), "little") % 2 ** 63)


def time(secs):
    return np.arange(int(secs * RATE)) / RATE


def note(name):
    """The pitch of g5, c#6 ..."""
    semi = dict(c=-9, d=-7, e=-5, f=-4, g=-2, a=0, b=2)[name[0]] + ("#" in name) + 12 * (int(name[-1]) - 4)
    return 440 * 2 ** (semi / 12)


def tone(secs, pitch, decay, partials=SINE, attack=.002):
    """A struck tone that halves its level every `decay` seconds. The pitch can be (from, to, seconds of the slide)."""
    t = time(secs)
    start, end, slide = pitch if isinstance(pitch, tuple) else (pitch, pitch, 1)
    turns = 2 * np.pi * np.cumsum(start * (end / start) ** np.minimum(1, t / slide)) / RATE
    return np.minimum(1, t / attack) * sum(level * np.sin(turns * k) * .5 ** (t / (decay * d)) for k, level, d in partials)


def noise(secs, low, high, edge=.4):
    """Noise between two pitches, with equal power in each octave, as in nature. `edge` is the softness of both limits in octaves. It can be looped."""
    n = int(secs * RATE)
    octave = np.log2(np.maximum(np.fft.rfftfreq(n, 1 / RATE), 1e-3))
    shape = 1 / (1 + np.exp((np.log2(low) - octave) / edge * 4)) / (1 + np.exp((octave - np.log2(high)) / edge * 4))
    shape *= 2 ** (-octave / 2)
    samples = np.fft.irfft(shape * np.exp(2j * np.pi * dice.random(len(octave))), n)
    return samples / np.sqrt((samples ** 2).mean())


def swell(secs, peak, power=2):
    """Rises to 1 at the share `peak` of the time, and falls again."""
    x = time(secs) / secs
    return np.sin(np.where(x < peak, x / peak, (1 - x) / (1 - peak)) * np.pi / 2) ** power


def air(secs, start, end, peak=.5):
    """Wind that changes from one pitch to another, loudest at the share `peak` of its time."""
    steps = 6
    where = np.linspace(0, 1, steps)
    position = time(secs) / secs * (steps - 1)
    bands = [noise(secs, p * .75, p * 1.4) * np.maximum(0, 1 - np.abs(position - i)) for i, p in enumerate(start * (end / start) ** where)]
    return sum(bands) * swell(secs, peak)


def grains(secs, count, low, high, length=.004, late=1.5):
    """Many tiny bursts of noise, most of them at the beginning."""
    out = np.zeros(int((secs + length * 4) * RATE))
    for _ in range(count):
        at, long = int(dice.random() ** late * secs * RATE), length * dice.uniform(.5, 2)
        crumb = noise(.02, low, high) * .5 ** (time(.02) / long * 3) * dice.uniform(.2, 1) * (1 - at / len(out))
        out[at:at + len(crumb)] += crumb[:len(out) - at]
    return out


def mix(*layers):
    """Adds layers, each given as (start in seconds, level, sound)."""
    out = np.zeros(max(int(start * RATE) + len(layer) for start, _, layer in layers))
    for start, level, layer in layers:
        at = int(start * RATE)
        out[at:at + len(layer)] += layer * level
    return out


def echo(layer, secs=.11, level=.28, times=3):
    return mix(*((secs * k, level ** k, layer) for k in range(times + 1)))


def run(names, gap, decay, partials=BELL):
    """Notes struck one after the other."""
    return mix(*((i * gap, .93 ** i, tone(decay * 6, note(n), decay, partials)) for i, n in enumerate(names.split())))


def knock(name, decay):
    return tone(decay * 7, note(name), decay, WOOD)
