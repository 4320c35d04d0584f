import { expect, it } from 'vitest';
import { createFakeShell } from '../../shell/fakeShell';
import { guardNavigation, isAppPage } from './navigationGuard';

it.each([
  ['http://tavio.localhost/index.html?callWindow=true#/chat/7', true],
  ['http://tavio.localhost:80/', true],
  ['http://tavio.localhost.example.com/index.html', false],
  ['http://tavio.localhost@example.com/', false],
  ['http://tavio.localhost:8080/index.html', false],
  ['https://tavio.localhost/index.html', false],
  ['blob:http://tavio.localhost/0d6f', false],
  ['file:///etc/passwd', false],
  ['not an address', false],
  ['', false],
  [null, false],
])('%s is a page of the application: %s', (address, expected) => {
  expect(isAppPage(createFakeShell(), address)).toBe(expected);
});

it('keeps a window in the application, and opens web and mail addresses outside', () => {
  const shell = createFakeShell();
  const window = shell.windows.create();
  guardNavigation(shell, window);
  const opened = () => shell.callsOf('system.openAddress').flat();

  expect(window.navigate('http://tavio.localhost/index.html#/settings')).toBe(true);
  expect(window.navigate('https://example.com/a')).toBe(false);
  expect(window.navigate('file:///etc/passwd')).toBe(false);
  for (const address of [
    'http://tavio.localhost/contacts',
    'mailto:ana@example.com',
    'javascript:alert(1)',
    'smb://host/share',
  ]) {
    window.fire('new-window', address);
  }
  expect(opened()).toEqual(['https://example.com/a', 'mailto:ana@example.com']);
});
