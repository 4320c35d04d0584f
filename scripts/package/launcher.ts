import { ENGINE_NAMES } from '../../shell/engine';
import { FONTS } from '../setup.mjs';

const fontSearches = Object.entries(FONTS).map(
  ([name, pattern]) => `has_font "${pattern}" || missing="$missing ${name}"`,
);

/**
 * What a person or the desktop starts, by way of a link beside the version's folder. Options for Node.js
 * in the environment are meant for a developer's own programs.
 */
export const launcher = `#!/bin/sh
# Starts Tavio from where it was unpacked, or says what this computer lacks.
folder=$(dirname "$(readlink -f "$0")")

has() {
  for program; do
    command -v "$program" >/dev/null && return
  done
  return 1
}

missing=
advice=
if ! has ${ENGINE_NAMES.join(' ')}; then
  if grep -qx ID=ubuntu /etc/os-release 2>/dev/null; then
    advice="Tavio needs Google Chrome: Ubuntu's own Chromium can't write where Tavio keeps its data."
  else
    missing=" chromium"
  fi
fi
has ffmpeg || missing="$missing ffmpeg"

# People write in these scripts; without the fonts they are boxes. Looking takes a moment, so it is done
# only where somebody reads the answer.
has_font() {
  ! has fc-list || [ "$(fc-list "$1" file)" ]
}
if [ "$missing" ] || [ -t 2 ]; then
  ${fontSearches.join('\n  ')}
fi

if [ "$missing" ]; then
  if has apt-get; then
    message="Tavio needs more packages. This installs them: sudo apt-get install$missing"
  else
    message="Tavio needs these packages, which your system's package manager has:$missing"
  fi
  echo "$message" >&2
fi
[ ! "$advice" ] || echo "$advice" >&2
case $advice$missing in
  Tavio*|" chromium"*)
    # Nobody reads the lines above after a click in the menu.
    [ -t 2 ] || ! has notify-send || notify-send Tavio "\${advice:-$message}"
    exit 1
    ;;
esac

unset NODE_OPTIONS
exec "$folder/node" "$folder/build/main.js" "$@"
`;
