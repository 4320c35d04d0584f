import { accessSync, constants, realpathSync } from 'node:fs';
import { basename, delimiter, join, resolve } from 'node:path';

export const ENGINE_NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
];

/** Path of the installed Chromium. Fails with words for a person when there is none. */
export function findEngine(searchPath: string): string {
  for (const name of ENGINE_NAMES) {
    for (const folder of searchPath.split(delimiter)) {
      const program = join(folder, name);
      if (folder && isProgram(program)) return behindStartScript(program);
    }
  }
  throw new Error('Tavio needs Chromium to show its windows. Install the package "chromium".');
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
