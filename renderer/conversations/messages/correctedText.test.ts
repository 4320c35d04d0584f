import { expect, it } from 'vitest';
import { correctedText } from './correctedText';

const KEPT = undefined;
it.each([
  ['Mira https://a.org', 'Mirad https://a.org', KEPT],
  ['Mira https://a.org', 'Mira https://www.b.org/x.', 'b.org'],
  ['Mira', 'Mira https://b.org', 'b.org'],
  ['Mira https://a.org', 'Nada', null],
  ['Ola', 'Hola', KEPT],
])('after "%s", "%s" has the card of %s', (former, text, domain) => {
  const { link_preview } = correctedText(text, former);
  expect(link_preview && JSON.parse(link_preview).domain).toBe(domain);
});
