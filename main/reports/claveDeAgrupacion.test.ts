import { describe, expect, it } from 'vitest';
import { claveDeAgrupacion } from './claveDeAgrupacion';

describe('claveDeAgrupacion', () => {
  const uuid = '0F8fad5b-d9cb-469f-a165-70867728950e';

  it.each([
    [`[09:05:03.042] Fallo ${uuid} en 12345 ms`, 'Fallo <id> en <n> ms'],
    ['Corte a las 2026-01-31T09:05:03.042Z', 'Corte a las <fecha>'],
    ['La pista TR_AMabc123 de guest_2622d2de4ac3', 'La pista <sid> de guest_<id>'],
    ['Error 404 en tr_amabc123', 'Error 404 en tr_amabc123'],
  ])('groups "%s" as "%s"', (message, key) => {
    expect(claveDeAgrupacion({ message })).toBe(key);
  });

  it('prefers the first exception to the message', () => {
    const exception = { values: [{ type: 'TypeError', value: 'id 12345' }, { type: 'Error' }] };
    expect(claveDeAgrupacion({ exception, message: 'x' })).toBe('TypeError: id <n>');
    expect(claveDeAgrupacion({ exception: { values: [{}] } })).toBe('undefined: undefined');
    expect(claveDeAgrupacion({ exception: { values: [] } })).toBe('sin-clave');
    expect(claveDeAgrupacion(null)).toBe('sin-clave');
  });
});
