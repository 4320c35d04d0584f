import { expect, it } from 'vitest';
import { isEngineShortcut } from './shortcuts';

function press(keys: string, code = '') {
  const parts = keys.split(' ');
  return {
    key: parts.at(-1) ?? '',
    code,
    ctrlKey: parts.includes('Ctrl'),
    shiftKey: parts.includes('Shift'),
    altKey: parts.includes('Alt'),
    metaKey: parts.includes('Meta'),
  };
}

it('takes the keys of a browser away, and leaves those of a text field', () => {
  const forBrowser = [
    'Ctrl n',
    'Ctrl w',
    'Ctrl p',
    'Ctrl +',
    'Ctrl 0',
    'Ctrl Shift C',
    'Ctrl Shift N',
  ];
  const others = ['F5', 'F12', 'Shift Escape', 'Alt ArrowLeft', 'Alt f', 'Alt Home', 'Ctrl r'];
  for (const keys of [...forBrowser, ...others]) {
    expect([keys, isEngineShortcut(press(keys))]).toEqual([keys, true]);
  }
  const forText = [
    'a',
    'Shift A',
    'Enter',
    'Tab',
    'Escape',
    'Ctrl c',
    'Ctrl V',
    'Ctrl Enter',
    'Ctrl z',
  ];
  const moves = [
    'Ctrl ArrowLeft',
    'Ctrl Shift ArrowLeft',
    'Ctrl Shift Z',
    'Ctrl Backspace',
    'Ctrl Alt @',
    'Shift F10',
  ];
  for (const keys of [...forText, ...moves]) {
    expect([keys, isEngineShortcut(press(keys))]).toEqual([keys, false]);
  }
});

it.each([
  ['Russian', 'Ctrl с', 'KeyC', false],
  ['Ukrainian', 'Ctrl Shift М', 'KeyV', false],
  ['Arabic', 'Ctrl ش', 'KeyA', false],
  ['Greek', 'Ctrl ζ', 'KeyZ', false],
  ['Hebrew', 'Ctrl ס', 'KeyX', false],
  ['Russian', 'Ctrl т', 'KeyN', true],
  ['French', 'Ctrl a', 'KeyQ', false],
  ['French', 'Ctrl w', 'KeyZ', true],
])(
  'on a %s keyboard goes by the place of a letter that is not Latin: %s',
  (_name, keys, code, isTaken) => {
    expect(isEngineShortcut(press(keys, code))).toBe(isTaken);
  },
);
