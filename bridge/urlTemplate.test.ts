import { expect, it } from 'vitest';
import { urlTemplate } from './urlTemplate';

it.each([
  ['/users/42/messages?limit=5&before=9', '/users/:x/:x?limit&before'],
  [
    'https://api.example:8443/calls/history?limit=25&cursor=',
    'https://api.example:8443/calls/:x?limit&cursor',
  ],
  ['https://api.example', 'https://api.example/'],
  ['TAVIO://join/room/7', 'TAVIO://join/room/:x'],
  ['tavio://join?t=secreto', 'tavio://join/?t'],
  ['/contacts?q=ana', '/contacts?q'],
  ['/a?=1&&b', '/a?b'],
  ['/a/b?', '/a/:x'],
  ['/a?b=1?c=2', '/a?b'],
  ['', '/'],
  ['/', '/'],
])('reduces "%s" to "%s"', (address, shape) => {
  expect(urlTemplate(address)).toBe(shape);
});
