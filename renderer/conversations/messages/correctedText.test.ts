import { expect, it } from 'vitest';
import { correctedText } from './correctedText';

it.each([
  ['Mira https://a.org', 'Mirad https://a.org', true],
  ['Mira https://a.org', 'Mira https://b.org', false],
  ['Mira https://a.org', 'Nada', false],
  ['Ola', 'Hola', true],
])('keeps the card of "%s" when it becomes "%s": %s', (former, text, isKept) => {
  expect('link_preview' in correctedText(text, former)).toBe(!isKept);
});
