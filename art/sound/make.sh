#!/bin/sh
# Makes all of the game's sounds anew, or only those of one kind: ./make.sh [effects|ambience|music|voices]
cd "$(dirname "$0")" || exit 1
sounds=../../content/sounds/Audio

[ "${1:-effects}" = effects ] && ./effects.py $sounds/SFX
[ "${1:-ambience}" = ambience ] && ./ambience.py $sounds/SFX
if [ "${1:-voices}" = voices ]; then
    ./voices.py narrator.txt $sounds/VO/en
    ./voices.py critters.txt ../../content/critters/Audio/VO/en
    ./voices.py townsfolk.txt ../../content/townsfolk/Audio/VO/en
    ./voices.py quests.txt ../../content/quests/Audio/VO/en
    ./voices.py hoofprints.txt ../../content/skills/Audio/VO/en
fi
if [ "${1:-music}" = music ]; then
    for tune in *.tune; do ./music.py "$tune" "$sounds/Music/$(basename "$tune" .tune).ogg"; done
fi
