#!/usr/bin/python3
"""speakers.py [LANGUAGE...]: measures how each speaker talks. Speakers should sound different in every language.

pace   letters per second
pitch  in Hz, the median of all lines
lively how far the melody goes up and down, in half-tones
"""
import os, sys
from concurrent.futures import ProcessPoolExecutor
import numpy as np
import sound, voices

PIECE, STEP, RATE = 320, 80, 8000


def melody(data):
    """The pitch at each voiced moment, from the period after which the samples repeat."""
    data = data[::sound.RATE // RATE]
    pieces = np.lib.stride_tricks.sliding_window_view(data, PIECE)[::STEP]
    pieces = pieces[np.sqrt((pieces ** 2).mean(axis=1)) > .4 * np.sqrt((data ** 2).mean())]
    window = np.hanning(PIECE)
    correlation = np.fft.irfft(np.abs(np.fft.rfft((pieces - pieces.mean(axis=1, keepdims=True)) * window, 4 * PIECE)) ** 2)[:, :PIECE]
    correlation /= correlation[:, :1] * (np.fft.irfft(np.abs(np.fft.rfft(window, 4 * PIECE)) ** 2)[:PIECE] / (window ** 2).sum() + 1e-9)
    shortest, longest = RATE // 450, RATE // 65
    # The double period correlates as well, so prefer the shorter one.
    found = shortest + np.argmax(correlation[:, shortest:longest] * (1 - .0008 * np.arange(longest - shortest)), axis=1)
    return RATE / found[correlation[np.arange(len(found)), found] > .6]


def measure(line):
    file, language, speaker, text = line
    data = sound.load(file)
    pitch = melody(data)
    return language, speaker, sum(map(str.isalpha, text)), len(data) / sound.RATE, np.median(pitch), np.std(12 * np.log2(pitch / np.median(pitch)))


if __name__ == "__main__":
    with ProcessPoolExecutor(voices.AT_ONCE) as pool:
        all_lines = list(pool.map(measure, (line for line in voices.lines() if os.path.exists(line[0]) and line[1] in (sys.argv[1:] or voices.SPEAKERS)), chunksize=20))
    print(f"{'':18}{'lines':>6}{'pace':>7}{'pitch':>7}{'lively':>8}")
    for language, speakers in voices.SPEAKERS.items():
        for speaker in speakers:
            if lines := [line[2:] for line in all_lines if line[:2] == (language, speaker)]:
                letters, seconds, pitch, lively = zip(*lines)
                print(f"{language:7}{speaker:11}{len(lines):6}{sum(letters) / sum(seconds):7.1f}{np.median(pitch):7.0f}{np.median(lively):8.1f}")
