import { accessSync, constants, readFileSync, realpathSync, statSync } from 'node:fs';
import { basename, delimiter, join, resolve } from 'node:path';
import ENGINE_NAMES from './engineNames.json';

export { ENGINE_NAMES };

/** A start script is a few lines; the program itself has hundreds of megabytes. */
const LONGEST_SCRIPT = 10_000;

/** Path of the installed Chromium. Fails with words for a person when there is none. */
export function findEngine(searchPath: string): string {
  let hasSnap = false;
  for (const name of ENGINE_NAMES) {
    for (const folder of searchPath.split(delimiter)) {
      const program = join(folder, name);
      if (!folder || !isProgram(program)) continue;
      if (!isSnap(program)) return behindStartScript(program);
      hasSnap = true;
    }
  }
  throw new Error(
    hasSnap
      ? 'The Chromium of this computer is a snap, which may not write where Tavio keeps its data. Install Google Chrome beside it.'
      : 'Tavio needs Chromium to show its windows. Install the package "chromium".',
  );
}

/** Also Ubuntu's package "chromium-browser", a script that starts the snap. */
export function isSnap(program: string): boolean {
  const file = realpathSync(program);
  if (/^\/snap\/|\/bin\/snap$/.test(file)) return true;
  return statSync(file).size < LONGEST_SCRIPT && readFileSync(file, 'utf8').includes('/snap/bin/');
}

/** Distributions put a shell script on the path that takes 50 ms to start the program itself. */
function behindStartScript(program: string): string {
  const name = basename(program);
  const binary = resolve(realpathSync(program), '..', '..', 'lib', name, name);
  return isProgram(binary) ? binary : program;
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
