#!/usr/bin/python3
"""measure.py FILE...: measures sounds, to check them without listening. The join of a loop (music, ambience) should be below 1.

lufs   loudness; voices -20, music -26, ambience -36
peak   of the samples, in dB below the limit
before seconds of silence at the beginning; at most 0.05 for voices
after  seconds of silence at the end; at most 0.15 for voices
join   the sharpest bend where the end meets the start, relative to the sharpest ones elsewhere: above 1 it clicks
middle the pitch in Hz with half of the power below it, then the shares of low (< 250 Hz), mid and high (> 4000 Hz) tones
"""
import os, sys
import numpy as np
import sound

print(f"{'':34}{'secs':>7}{'lufs':>7}{'peak':>7}{'before':>8}{'after':>7}{'join':>6}{'middle':>8}{'low':>5}{'mid':>5}{'high':>5}")
for path in sys.argv[1:]:
    data = sound.load(path)
    flat = data if data.ndim == 1 else data.mean(axis=1)
    power = np.abs(np.fft.rfft(flat)) ** 2
    pitch, total = np.fft.rfftfreq(len(flat), 1 / sound.RATE), power.sum() + 1e-12
    first, last = sound.heard(data)
    low, high = power[pitch < 250].sum() / total, power[pitch > 4000].sum() / total
    bends = np.abs(np.diff(np.concatenate((flat, flat[:20])), 2))
    join = bends[-36:].max() / (np.percentile(bends, 99.9) + 1e-6)
    print(f"{os.path.splitext(os.path.basename(path))[0]:34}{len(flat) / sound.RATE:7.2f}{sound.loudness(data):7.1f}{20 * np.log10(np.abs(data).max() + 1e-6):7.1f}"
          f"{first / sound.RATE:8.2f}{(len(flat) - 1 - last) / sound.RATE:7.2f}{join:6.2f}{pitch[np.searchsorted(power.cumsum(), total / 2)]:8.0f}{low:5.0%}{1 - low - high:5.0%}{high:5.0%}")
