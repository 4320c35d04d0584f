import { expect, it } from 'vitest';
import { normaliseLanguageCode, parseLanguageCode } from './languageCodes';
import { summariseErrorBody } from './summariseErrorBody';

it.each([
  ['pt-BR', 'pt'],
  [' PT_br ', 'pt'],
  ['fil', 'fil'],
  ['english', undefined],
  ['', undefined],
  [7, undefined],
])('finds the language of %s', (value, code) => {
  expect(parseLanguageCode(value)).toBe(code);
  expect(normaliseLanguageCode(value)).toBe(code ?? value);
});

it.each([
  ['x'.repeat(300), 'x'.repeat(200)],
  [null, 'sin cuerpo'],
  [{ error: 'E', message: 'M' }, 'E: M'],
  [{ error: 7, message: 'M' }, 'M'],
  [{}, 'cuerpo vacío'],
  [{ password: 'secret', other: 1 }, 'sin código; campos: password, other'],
])('summarises the refusal %o', (body, summary) => {
  expect(summariseErrorBody(body)).toBe(summary);
});
