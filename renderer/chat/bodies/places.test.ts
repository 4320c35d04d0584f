import { expect, it } from 'vitest';
import { staticMapUrl } from '.';

it.each([
  [{}, 'zoom=15&width=800&height=400'],
  [{ zoom: 0, ancho: 5000, alto: 99.6 }, 'zoom=1&width=1280&height=100'],
  [{ zoom: 19, ancho: Number.NaN }, 'zoom=18&width=800&height=400'],
])('asks for a map of %j as %s', (size, query) => {
  expect(staticMapUrl(1, -2.5, size)).toMatch(
    new RegExp(`/api/maps/static\\?lat=1&lng=-2.5&${query}$`),
  );
});
