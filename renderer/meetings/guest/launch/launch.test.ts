import { beforeEach, expect, it, vi } from 'vitest';
import {
  buildAppDeepLink,
  captureLaunchUrl,
  isDesktopLikeScreen,
  parseJoinLink,
  readLaunchUrl,
} from '.';

beforeEach(() => vi.unstubAllGlobals());

it.each([
  ['/j/439812007', { joinCode: '439812007' }],
  ['/j/439812007/?t=a%2Fb&lang=fr', { joinCode: '439812007', inviteToken: 'a/b', language: 'fr' }],
  ['/j/439812007?t=&lang=', { joinCode: '439812007' }],
  ['/j/43981200', null],
  ['/j/4398120070', null],
  ['/j/439812007/x', null],
  ['/k/439812007', null],
])('reads %s', (path, link) => {
  expect(parseJoinLink(`https://meet.example${path}`)).toEqual(link);
});

it('takes the invitation out of the address bar, and knows it also when the page is loaded again', () => {
  const replaceState = vi.fn();
  const address = 'https://meet.example/j/439812007?t=secret&lang=fr#top';
  vi.stubGlobal('location', { href: address });
  vi.stubGlobal('history', { state: null, replaceState });
  captureLaunchUrl();
  expect(replaceState).toHaveBeenCalledWith(
    null,
    '',
    'https://meet.example/j/439812007?lang=fr#top',
  );
  expect(parseJoinLink(readLaunchUrl())?.inviteToken).toBe('secret');

  vi.stubGlobal('location', { href: 'https://meet.example/j/439812007?lang=fr#top' });
  captureLaunchUrl();
  expect(readLaunchUrl()).toBe(address);
  vi.stubGlobal('location', { href: 'https://meet.example/j/439812008?lang=fr#top' });
  captureLaunchUrl();
  expect(parseJoinLink(readLaunchUrl())?.inviteToken).toBeUndefined();
});

it('hands the invitation on to the application', () => {
  expect(buildAppDeepLink('439812007', 'a/b')).toBe('tavio://meet/439812007?t=a%2Fb');
  expect(buildAppDeepLink('439812007')).toBe('tavio://meet/439812007');
});

it.each([
  [true, 768, true],
  [true, 767, false],
  [false, 1280, false],
])('with a fine pointer: %s, and %i px: the application may be here: %s', (fine, width, may) => {
  vi.stubGlobal('matchMedia', () => ({ matches: fine }));
  vi.stubGlobal('innerWidth', width);
  expect(isDesktopLikeScreen()).toBe(may);
});
