import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';
import { addToMenu } from './menuEntry';

it('shows an unpacked application in the menu, with the places where it lies', () => {
  const data = mkdtempSync(join(tmpdir(), 'tavio-menu-'));
  const entry = fileURLToPath(new URL('../../resources/tavio.desktop', import.meta.url));
  const program = '/home/ana/My $& apps/tavio';
  addToMenu({ entry, program, icon: '/opt/icon.png' }, { XDG_DATA_HOME: data });
  const lines = readFileSync(join(data, 'applications', 'tavio.desktop'), 'utf8').split('\n');
  expect(lines).toContain(String.raw`Exec="/home/ana/My \\$& apps/tavio"`);
  expect(lines).toContain(`TryExec=${program}`);
  expect(lines).toContain('Icon=/opt/icon.png');
  expect(lines).toContain('Name=Tavio');
  expect(lines).toContain(String.raw`Exec="/home/ana/My \\$& apps/tavio" --quit`);
  expect(lines).toContain('Name[es]=Salir de Tavio');
  rmSync(data, { recursive: true, force: true });
});
