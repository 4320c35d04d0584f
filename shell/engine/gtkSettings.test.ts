import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { withoutGtkModules } from './gtkSettings';

let own: string;
let profile: string;
beforeEach(() => {
  own = mkdtempSync(join(tmpdir(), 'tavio-settings-'));
  profile = join(own, 'tavio', 'engine');
  mkdirSync(profile, { recursive: true });
  mkdirSync(join(own, 'gtk-3.0'));
  writeFileSync(join(own, 'gtk-3.0', 'gtk.css'), '@import "colors.css";');
  writeFileSync(join(own, 'tavi'), 'another program');
});
afterEach(() => rmSync(own, { recursive: true }));

const prepare = (settings: string) => {
  writeFileSync(join(own, 'gtk-3.0', 'settings.ini'), settings);
  return withoutGtkModules(profile, { XDG_CONFIG_HOME: own });
};

it('leaves out the modules and nothing else, at each start anew', async () => {
  const settings = '[Settings]\ngtk-theme-name=Breeze\ngtk-modules=colorreload-gtk-module\n';
  await prepare(settings);
  const { XDG_CONFIG_HOME: folder = '' } = await prepare(settings);
  expect(readdirSync(folder).sort()).toEqual(['gtk-3.0', 'tavi']);
  const read = (name: string) => readFileSync(join(folder, 'gtk-3.0', name), 'utf8');
  expect(read('settings.ini').trim()).toBe('[Settings]\ngtk-theme-name=Breeze');
  expect(read('gtk.css')).toContain('colors.css');
  expect(readFileSync(join(own, 'gtk-3.0', 'settings.ini'), 'utf8')).toBe(settings);
});

it('leaves the settings alone where no modules are named', async () => {
  expect(await prepare('[Settings]\ngtk-theme-name=Adwaita\n')).toEqual({});
  expect(await withoutGtkModules(profile, { XDG_CONFIG_HOME: '/nowhere' })).toEqual({});
});
