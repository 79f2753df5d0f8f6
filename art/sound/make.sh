#!/bin/sh
# Makes all sounds of the game again, or only those of one kind: ./make.sh [effects|ambience|music|voices]. Voices are only made if they have changed.
cd "$(dirname "$0")" || exit 1
sounds=../../content/sounds/Audio

[ "${1:-effects}" = effects ] && ./effects.py $sounds/SFX
[ "${1:-ambience}" = ambience ] && ./ambience.py $sounds/SFX
[ "${1:-voices}" = voices ] && ./voices.py
if [ "${1:-music}" = music ]; then
    for tune in *.tune; do ./music.py "$tune" "$sounds/Music/$(basename "$tune" .tune).ogg"; done
fi
