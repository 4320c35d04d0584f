import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { applicationsFolder, escapeValue, quoteArgument, readOrEmpty } from './schemeHandler';

export interface MenuEntry {
  /** The desktop entry that came with the application, which doesn't know where that lies. */
  entry: string;
  program: string;
  icon: string;
}

/** Shows an application that was only unpacked in this person's menu. */
export function addToMenu(
  { entry, program, icon }: MenuEntry,
  environment: NodeJS.ProcessEnv = process.env,
): void {
  const places: Record<string, string> = {
    Exec: escapeValue(quoteArgument(program)),
    // Takes the entry out of the menu once the program has been moved or deleted.
    TryExec: escapeValue(program),
    Icon: escapeValue(icon),
  };
  const folder = applicationsFolder(environment);
  const file = join(folder, basename(entry));
  try {
    // An action of the entry starts the program with an argument.
    const text = readFileSync(entry, 'utf8').replace(
      /^(Exec|TryExec|Icon)=\S+/gm,
      (_start, key) => `${key}=${places[key]}`,
    );
    if (readOrEmpty(file) === text) return;
    mkdirSync(folder, { recursive: true });
    writeFileSync(file, text);
  } catch (error) {
    console.warn('The menu will not show the application:', error);
  }
}
