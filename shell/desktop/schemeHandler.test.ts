import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { desktopEntry, registerSchemeHandler } from './schemeHandler';

const handler = {
  appName: 'Tavio',
  scheme: 'tavio',
  program: '/opt/tavio',
  args: ['/app/main.js'],
  claimsWindows: true,
};

it('writes an entry for links that the menu does not show', () => {
  expect(desktopEntry({ ...handler, icon: '/app/icon.png' })).toBe(`[Desktop Entry]
Type=Application
Name=Tavio
Exec=/opt/tavio /app/main.js %u
Icon=/app/icon.png
Terminal=false
NoDisplay=true
MimeType=x-scheme-handler/tavio;
StartupWMClass=Tavio
`);
  // Where another entry claims the windows, this one would stand beside it in the dock.
  expect(desktopEntry({ ...handler, claimsWindows: false })).not.toContain('StartupWMClass');
});

it.each([
  ['plain/path-1.js', 'plain/path-1.js'],
  ['', '""'],
  ['my files', '"my files"'],
  ['50%u', '50%%u'],
  ['a"b$c', String.raw`"a\\"b\\$c"`],
  ['`id`', '"\\\\`id\\\\`"'],
  [String.raw`a\b`, String.raw`"a\\\\b"`],
  ['two\nlines', String.raw`"two\nlines"`],
])('keeps the argument %j whole', (argument, written) => {
  const entry = desktopEntry({ ...handler, args: [argument] });
  expect(entry).toContain(`\nExec=/opt/tavio ${written} %u\n`);
});

it('asks the desktop for links only when something has changed', async () => {
  const home = mkdtempSync(join(tmpdir(), 'tavio-links-'));
  const entryFile = join(home, 'data/applications/tavio-link-handler.desktop');
  const asked = join(home, 'asked');
  mkdirSync(join(home, 'config'));
  writeFileSync(
    join(home, 'xdg-mime'),
    `#!/bin/sh
echo "$3=$2" >> "${home}/config/mimeapps.list"
echo "$@" >> "${asked}"
`,
    { mode: 0o755 },
  );
  const environment = {
    PATH: `${home}:${process.env.PATH}`,
    XDG_DATA_HOME: join(home, 'data'),
    XDG_CONFIG_HOME: join(home, 'config'),
  };
  const timesAsked = () =>
    (existsSync(asked) ? readFileSync(asked, 'utf8').split('\n').length : 1) - 1;

  registerSchemeHandler(handler, environment);
  await vi.waitFor(() => expect(timesAsked()).toBe(1));
  expect(readFileSync(asked, 'utf8')).toBe(
    'default tavio-link-handler.desktop x-scheme-handler/tavio\n',
  );

  registerSchemeHandler(handler, environment);
  registerSchemeHandler({ ...handler, program: '/opt/new' }, environment);
  await vi.waitFor(() => expect(timesAsked()).toBe(2));
  expect(readFileSync(entryFile, 'utf8')).toContain('Exec=/opt/new');
  rmSync(home, { recursive: true, force: true });
});
