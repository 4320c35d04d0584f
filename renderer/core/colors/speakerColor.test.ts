import { expect, it } from 'vitest';
import { isDarkColor, speakerColor } from './speakerColor';

it('gives a speaker the same place in both palettes', () => {
  // "abc" has the hash 96354.
  expect(speakerColor('abc')).toBe('#24823d');
  expect(speakerColor('abc', { sobreFondoOscuro: true })).toBe('#31b053');
  expect(speakerColor('')).toBe('#286aec');
});

it.each([
  ['#2d2d2d', true],
  [' #FFF ', false],
  ['#000', true],
  ['rgb(45, 45, 45)', true],
  ['rgba(255 255 255 / 0.5)', false],
  ['black', false],
  ['#2d2d', false],
])('finds %s dark: %s', (color, isDark) => {
  expect(isDarkColor(color)).toBe(isDark);
});
