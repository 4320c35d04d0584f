import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import type { SystemControl } from '../desktopShell';

/** A browser that `xdg-open` runs in the foreground has taken the address when this has passed. */
const PATIENCE_MS = 3_000;

/** Opens addresses and files with the programs that the person has chosen for them. */
export const openOutside: Pick<SystemControl, 'openAddress' | 'openPath'> = {
  async openAddress(address) {
    // Anything else could be read as an option, and an address with blanks as several arguments.
    if (!URL.canParse(address)) throw new Error('This is not an address');
    await open(new URL(address).href.replaceAll(' ', '%20'));
  },

  async openPath(path) {
    const file = resolve(path);
    if (!existsSync(file)) return 'The file does not exist';
    try {
      await open(file);
      return '';
    } catch (error) {
      return error instanceof Error ? error.message : String(error);
    }
  },
};

function open(target: string): Promise<void> {
  return new Promise((done, fail) => {
    // On its own, so that what it starts outlives Tavio.
    const opener = spawn('xdg-open', [target], { detached: true, stdio: 'ignore' });
    setTimeout(done, PATIENCE_MS).unref();
    opener.on('error', () => fail(new Error('The program "xdg-open" is missing')));
    opener.on('exit', (code) => {
      if (code === 0) done();
      else fail(new Error('No program could open it'));
    });
    opener.unref();
  });
}
