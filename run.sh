#!/bin/bash
# Installs what is missing, builds the release and starts Trelion with the given arguments.
set -euo pipefail
root=$(dirname "$(readlink -f "$0")")

"$root/tools/install-packages" program
"$root/tools/build" release

if [[ -z ${DISPLAY:-} && -z ${WAYLAND_DISPLAY:-} ]]; then
    echo "Trelion: no display found; start it from a graphical desktop or under a virtual display" >&2
    exit 1
fi
exec "$root/build/release/bin/Trelion" "$@"
