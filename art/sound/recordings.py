#!/usr/bin/python3
"""recordings.py LANGUAGE FOLDER: adds voiceovers that people have spoken, such as FOLDER/VO_WELCOME.wav. Makes them all equally loud."""
import os, subprocess, sys, tempfile
import sound, voices


def main(language, folder):
    rows = [row for row in voices.lines() if row[1] == language]
    if not rows:
        sys.exit("There are no texts for " + language)
    missing = []
    for file, _, speaker, text in rows:
        name = os.path.basename(file)[:-4]
        recording = f"{folder}/{name}.wav"
        if not os.path.exists(recording):
            missing.append(name)
            continue
        os.makedirs(os.path.dirname(file), exist_ok=True)
        with tempfile.NamedTemporaryFile() as samples:
            subprocess.run(["sox", recording, "-t", "s16", "-c", "1", "-r", str(sound.RATE), samples.name], check=True)
            sound.save(file, voices.finish(samples.name, sound.RATE), voices.LUFS, 2, ["-t", text, "-a", f"{speaker} (recorded)"])
    print("Without a recording:", ", ".join(missing) or "none")


if __name__ == "__main__":
    main(*sys.argv[1:])
