import { expect, it } from 'vitest';
import { userDataFolder } from './settings';

it('keeps the data of a checkout apart from those of the installed application', () => {
  const env = { XDG_CONFIG_HOME: '/home/ana/.config' };
  expect(userDataFolder(env, null)).toBe('/home/ana/.config/Tavio');
  expect(userDataFolder(env, '/src/tavio')).toBe('/src/tavio/.local/user-data');
  const told = { ...env, TAVIO_USER_DATA: '/tmp/bea' };
  expect([userDataFolder(told, null), userDataFolder(told, '/src/tavio')]).toEqual([
    '/tmp/bea',
    '/tmp/bea',
  ]);
});
