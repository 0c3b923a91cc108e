#!/bin/bash
# run.sh [-pt PORT]: installs what is missing, builds the release and starts Trelion.
# run.sh SCRIPT.py [ARGUMENT...]: the same on a free port, and runs the script against it. On a desktop the program
# stays open afterwards; without one it runs on a virtual display and ends with the script.
set -euo pipefail
root=$(dirname "$(readlink -f "$0")")
program=$root/build/release/bin/Trelion

needs=program
[[ ${1:-} == *.py && -z ${DISPLAY:-}${WAYLAND_DISPLAY:-} ]] && needs=headless
"$root/tools/install-packages" $needs
"$root/tools/build" release

if [[ $needs == headless ]]; then
    exec "$root/tools/with-display" "$root/tools/run-script" "$program" "$@"
elif [[ ${1:-} == *.py ]]; then
    exec "$root/tools/run-script" --stay "$program" "$@"
elif [[ -z ${DISPLAY:-}${WAYLAND_DISPLAY:-} ]]; then
    echo "Trelion: no display found; start it from a graphical desktop or under a virtual display" >&2
    exit 1
fi
exec "$program" "$@"
