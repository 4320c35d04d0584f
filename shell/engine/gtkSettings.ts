import { mkdir, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, sep } from 'node:path';

const FOLDER = 'gtk-3.0';
const FILE = 'settings.ini';

/**
 * Plasma has every GTK program load modules of its own. The engine drops them at once, and crashes when
 * they are called back, as at each change of the desktop's colours. So it gets the person's settings
 * without that line: a folder of links to everything in theirs, with a copy of this one file.
 */
export async function withoutGtkModules(
  profile: string,
  environment: NodeJS.ProcessEnv = process.env,
): Promise<{ XDG_CONFIG_HOME?: string }> {
  const own = environment.XDG_CONFIG_HOME || join(environment.HOME || homedir(), '.config');
  const settings = await readFile(join(own, FOLDER, FILE), 'utf8').catch(() => '');
  if (!GTK_MODULES.test(settings)) return {};

  const folder = join(profile, 'desktop-settings');
  await rm(folder, { recursive: true, force: true });
  await mkdir(join(folder, FOLDER), { recursive: true });
  const link = async (part: string, except: string) => {
    for (const name of await readdir(join(own, part))) {
      const original = join(own, part, name);
      // A link to a folder that holds it would lead whoever follows links round in circles.
      const holdsLink = `${folder}${sep}`.startsWith(`${original}${sep}`);
      if (name !== except && !holdsLink) await symlink(original, join(folder, part, name));
    }
  };
  await link('', FOLDER);
  await link(FOLDER, FILE);
  await writeFile(join(folder, FOLDER, FILE), settings.replace(GTK_MODULES, ''));
  return { XDG_CONFIG_HOME: folder };
}

const GTK_MODULES = /^\s*gtk-modules\s*=.*$/m;
