import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

export interface SchemeHandler {
  appName: string;
  scheme: string;
  program: string;
  args: readonly string[];
  icon?: string;
  /** Only one entry may claim them, or the application stands twice in the dock. */
  claimsWindows: boolean;
}

/** A name of its own: an installed package's entry, which the menu shows, stays in force. */
export const linkHandlerName = (scheme: string) => `${scheme}-link-handler`;

/** Makes the program the desktop's handler of links with the scheme, for this person only. */
export function registerSchemeHandler(
  handler: SchemeHandler,
  environment: NodeJS.ProcessEnv = process.env,
): void {
  const { HOME: home = '', XDG_CONFIG_HOME: configuration } = environment;
  const folder = applicationsFolder(environment);
  const defaults = join(configuration || join(home, '.config'), 'mimeapps.list');
  const name = `${linkHandlerName(handler.scheme)}.desktop`;
  const kind = `x-scheme-handler/${handler.scheme}`;

  const entry = desktopEntry(handler);
  const isKnown = readOrEmpty(join(folder, name)) === entry;
  if (isKnown && readOrEmpty(defaults).includes(`${kind}=${name}`)) return;
  try {
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, name), entry);
  } catch (error) {
    console.warn(`Links with "${handler.scheme}:" will not reach ${handler.appName}:`, error);
    return;
  }
  const options = { stdio: 'ignore', env: environment } as const;
  const program = spawn('xdg-mime', ['default', name, kind], options);
  program.on('error', () => {}); // without it, most desktops find the scheme's only handler
  program.unref();
}

export function desktopEntry(handler: SchemeHandler): string {
  const { appName, scheme, program, args, icon, claimsWindows } = handler;
  const lines = {
    Type: 'Application',
    Name: escapeValue(appName),
    Exec: [...[program, ...args].map(quoteArgument).map(escapeValue), '%u'].join(' '),
    ...(icon && { Icon: escapeValue(icon) }),
    Terminal: 'false',
    NoDisplay: 'true',
    MimeType: `x-scheme-handler/${scheme};`,
    ...(claimsWindows && { StartupWMClass: escapeValue(appName) }),
  };
  const text = Object.entries(lines).map(([key, value]) => `${key}=${value}\n`);
  return `[Desktop Entry]\n${text.join('')}`;
}

/** Where a person's own desktop entries lie. */
export function applicationsFolder({ HOME = '', XDG_DATA_HOME }: NodeJS.ProcessEnv): string {
  return join(XDG_DATA_HOME || join(HOME, '.local', 'share'), 'applications');
}

const RESERVED = /[\s"'\\><~|&;$*?#()`]/;

/** Only where it must be: some programs that read these entries know no quotes. */
export function quoteArgument(argument: string): string {
  const text = argument.replaceAll('%', '%%');
  if (text !== '' && !RESERVED.test(text)) return text;
  return `"${text.replace(/["`$\\]/g, '\\$&')}"`;
}

/** The rule for every text in an entry, on top of the one for arguments. */
export function escapeValue(text: string): string {
  return text
    .replaceAll('\\', '\\\\')
    .replaceAll('\n', '\\n')
    .replaceAll('\r', '\\r')
    .replaceAll('\t', '\\t')
    .replace(/^ /, '\\s');
}

export function readOrEmpty(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
