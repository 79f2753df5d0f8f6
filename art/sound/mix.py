#!/usr/bin/python3
"""mix.py [LANGUAGE | LOCATION]...: plays the game in all locations and languages (or those named), and measures how much of the speech is covered.

The game plays for two minutes, with all its sounds. The speech is cut into frames of 32 ms, in which only the tones between 1 and 4 kHz count: they
distinguish the consonants. A frame is covered if these tones are louder in all other sounds together than in the speech. Frames in which they are more than
15 dB below their average level in the speech, such as pauses, don't count. The other columns show which sounds would be loud enough alone.
"""
import os, subprocess, sys, tempfile
from concurrent.futures import ThreadPoolExecutor
import numpy as np
from sound import RATE

ROOT = os.path.dirname(os.path.abspath(__file__)) + "/../../"
GALLERY = ROOT + "tests/Gallery"
LANGUAGES = sorted(os.listdir(ROOT + "content/sounds/Audio/VO"))
LOCATIONS = "SaltmereBay", "Beach", "Garden", "NimbrelHeights", "CrystalLumenhall"
AT_ONCE = int(os.environ.get("AT_ONCE", os.cpu_count() // 2))
FRAME = int(.032 * RATE)


def consonants(samples):
    """The power between 1 and 4 kHz in each frame."""
    frames = samples[:len(samples) // FRAME * FRAME].reshape(-1, FRAME) * np.hanning(FRAME)
    pitch = np.fft.rfftfreq(FRAME, 1 / RATE)
    return (np.abs(np.fft.rfft(frames)[:, (pitch >= 1000) & (pitch <= 4000)]) ** 2).sum(axis=1)


def measure(location, language):
    """Returns the shares of the speech that are covered by all sounds, and by music, ambience and effects alone."""
    with tempfile.TemporaryDirectory() as folder:
        game = ["dotnet", "run", "--no-build", "-c", "Release", "--project", GALLERY, "--", "visit", folder + "/mix.wav", "--language", language,
                "--does", f"go=SaltmereBay tap=Tansy 1 go={location} record play=120"]
        subprocess.run(game if "DISPLAY" in os.environ else ["xvfb-run", "-a", *game], check=True, stdout=subprocess.DEVNULL)
        sounds = np.fromfile(folder + "/mix.wav", "<f4", offset=44).reshape(-1, 4)
    speech, *others = (consonants(sounds[:, i]) for i in range(4))
    heard = speech > speech[speech > speech.max() / 1000].mean() * 10 ** -1.5
    return [(noise > speech)[heard].mean() for noise in (sum(others), *others)]


def main(*only):
    languages, locations = [x for x in LANGUAGES if x in only] or LANGUAGES, [x for x in LOCATIONS if x in only] or LOCATIONS
    subprocess.run(["dotnet", "build", "-c", "Release", "-v", "quiet", GALLERY], check=True, stdout=subprocess.DEVNULL)
    print(f"{'':24}covered   music  ambience  effects")
    pairs = [(location, language) for location in locations for language in languages]
    with ThreadPoolExecutor(AT_ONCE) as pool:
        for pair, shares in zip(pairs, pool.map(lambda pair: measure(*pair), pairs)):
            print("{:18}{:6}{:7.0%}{:8.0%}{:10.0%}{:9.0%}".format(*pair, *shares), flush=True)


if __name__ == "__main__":
    main(*sys.argv[1:])
