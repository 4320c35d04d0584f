import { ENGINE_NAMES } from '../../shell/engine';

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
has ${ENGINE_NAMES.join(' ')} || missing=" chromium"
has ffmpeg || missing="$missing ffmpeg"

if [ "$missing" ]; then
  if has apt-get; then
    message="Tavio needs more programs. This installs them: sudo apt-get install$missing"
  else
    message="Tavio needs these programs, which your system's package manager has:$missing"
  fi
  echo "$message" >&2
fi
case $missing in
  " chromium"*)
    # Nobody reads the line above after a click in the menu.
    [ -t 2 ] || ! has notify-send || notify-send Tavio "$message"
    exit 1
    ;;
esac

unset NODE_OPTIONS
exec "$folder/node" "$folder/build/main.js" "$@"
`;
