import { expect, it } from 'vitest';
import { render } from '../testing';
import { breakable } from '.';

it.each([
  ['¿Vamos a https://example.org/a?b=1?\nSí', 0],
  [`a ${'T'.repeat(1200)} b`, 4],
  ['ب'.repeat(501), 2],
  ['👍🏽'.repeat(300), 2],
  ['To '.repeat(700), 0],
])('breaks only an endless word, and keeps every letter: %.20s', async (text, breaks) => {
  const { container, unmount } = await render(<p>{breakable(text)}</p>);
  expect(container.textContent).toBe(text);
  expect(container.querySelectorAll('wbr')).toHaveLength(breaks);
  await unmount();
});

it.each([
  ['Hola\n\n\nBea', 'Hola\n\n\nBea'],
  [`Hola${'\n \n'.repeat(30_000)}Bea`, 'Hola\n\n\nBea'],
])('shows two empty lines at most', (text, shown) => {
  expect(breakable(text)).toBe(shown);
});
