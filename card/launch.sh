#!/bin/sh
# Starts Keplow, and puts the updates in place that it has downloaded. An update runs on trial from ".update/new", and
# copies itself into this folder at the next start if it has shown that it works. Until then the old version stays whole,
# whether the update crashes or hangs or the power fails. What the files in ".update" mean stands in app/update/boot.h.
{ # The shell reads all of this before it begins: an update replaces the file.
    folder=$(cd "$(dirname "$0")" && pwd)
    [ "$1" = --trial ] || export KEPLOW_APP_DIR="$folder"
    cd "$KEPLOW_APP_DIR" || exit # where carts and wallpapers are looked for
    export KEPLOW_SAVE_DIR="$PWD/saves" KEPLOW_AI_DIR="$PWD/ai" KEPLOW_THEME_PACKS_DIR="$PWD/themes"
    export KEPLOW_THEMES_DIR=/mnt/SDCARD/Themes KEPLOW_SYSTEM_JSON=/appconfigs/system.json
    [ "$1" = --trial ] && exec "$folder/keplow"

    # The last trial. A power cut can end any step of this; the next start does it again.
    [ -e .update/trial ] && ! [ -e .update/boot-ok ] && mv .update/trial .update/rolled-back
    # Removes the last log, unless it tells why. The file stays open until that is on the card: if its room were free
    # earlier, a power cut in between would leave a card that nobody can write to.
    [ -e .update/rolled-back ] || { rm keplow.log; sync; } <>keplow.log
    (: >>keplow.log) || exec ./keplow # without updates: the card takes nothing any more
    exec 2>>keplow.log
    if [ -e .update/trial ]; then
        program=.update/new/keplow
        [ -e $program ] || program=./keplow # an older launcher had moved it when the power went
        if ! $program --install-update && [ -e .update/new/launch.sh ] && ! [ -e .update/restart ]; then
            exec .update/new/launch.sh --trial # where it is: the card is full
        fi
        rm -f .update/trial && exec ./launch.sh
    fi

    if [ -e .update/restart ] && [ -e .update/pending ]; then
        # Away from "staged", which the next download replaces.
        [ -d .update/staged ] && rm -rf .update/new && mv .update/staged .update/new
        rm -f .update/boot-ok
        sync
        mv .update/pending .update/trial
        rm .update/restart
        sync
        "$PWD/.update/new/launch.sh" --trial &
        program=$!
        # Second by second, for the firmware halts every program while the screen is off.
        for second in $(seq 60); do
            sleep 1
            [ -e .update/boot-ok ] || ! kill -0 $program && break
        done 2>/dev/null
        [ -e .update/boot-ok ] || kill -9 $program 2>/dev/null
        wait $program
        status=$?
        [ -e .update/boot-ok ] || exec ./launch.sh
    else
        rm -rf .update/new .update/restart
        sync
        ./keplow
        status=$?
    fi
    [ -e .update/restart ] && exec ./launch.sh
    exit $status
}
