import { describe, expect, it } from 'vitest';
import { readPng, scalePicture } from './picture';

const pixelsOf = (base64: string) => [...readPng(Buffer.from(base64, 'base64')).pixels];

describe('reading', () => {
  /** Pixel (x, y) is (50 x, 50 y, 7 x y) with an opacity of 255 - x y. */
  const gradient = Array.from({ length: 36 }, (_, index) => {
    const [x, y] = [index % 6, Math.floor(index / 6)];
    return [50 * x, 50 * y, 7 * x * y, 255 - x * y];
  }).flat();

  it.each([
    [
      'left',
      'iVBORw0KGgoAAAANSUhEUgAAAAYAAAAGCAYAAADgzO9IAAAACXBIWXMAAAAAAAAAAQCEeRdzAAAAO0lEQVR4nGNkYGD4bwQk0DEjkARKsGNgRoYUkATfP3TMyDANJCH6Fx0zMpwAScj8QceMDL9AEsq/0TEAX0spjZzO+dQAAAAASUVORK5CYII=',
    ],
    [
      'above',
      'iVBORw0KGgoAAAANSUhEUgAAAAYAAAAGCAYAAADgzO9IAAAACXBIWXMAAAAAAAAAAQCEeRdzAAAAKUlEQVR4nGNkYGD4bwQk0DEThMX+n8GI7x+DkehfBiOZPwxGyr/pIQEAtQEio+iJ8ycAAAAASUVORK5CYII=',
    ],
    [
      'their average',
      'iVBORw0KGgoAAAANSUhEUgAAAAYAAAAGCAYAAADgzO9IAAAACXBIWXMAAAAAAAAAAQCEeRdzAAAAUElEQVR4nGNkYGD4bwQk0DEzkGyQlGT/LynJDcR8/yQlhYBY9C8zgzdIAlVQUlISKJECkkAVlJSU+cPMUAuSQBWUlFQASkwDSaAKSkoq/wYAj9QmLlbVGkMAAAAASUVORK5CYII=',
    ],
    [
      'the nearest of three',
      'iVBORw0KGgoAAAANSUhEUgAAAAYAAAAGCAYAAADgzO9IAAAACXBIWXMAAAAAAAAAAQCEeRdzAAAALklEQVR4nGNkYGD4bwQk0DELmGRg/4+OkST4/iFjNAnRvzCMRULmDwjjkFD+DQBlhB1TveuypgAAAABJRU5ErkJggg==',
    ],
  ])('undoes rows predicted from %s', (_prediction, file) => {
    expect(pixelsOf(file)).toEqual(gradient);
  });

  it('takes grey pictures and those with a palette', () => {
    const grey =
      'iVBORw0KGgoAAAANSUhEUgAAAAMAAAACCAAAAAC4HznGAAAAEElEQVQI12Mwu/Wf4f9/IQAQpgQgF4h6XQAAAABJRU5ErkJggg==';
    const greys = [0x36, 0xda, 0xff, 0xff, 0xff, 0x12];
    expect(pixelsOf(grey)).toEqual(greys.flatMap((level) => [level, level, level, 255]));
    const palette =
      'iVBORw0KGgoAAAANSUhEUgAAAAMAAAACCAMAAACqqpYoAAAADFBMVEX/AAB//3////8AAP/NJmnvAAAAEElEQVQI12NgYGRiYGJiBgAAJQALbLZG3QAAAABJRU5ErkJggg==';
    const white = [255, 255, 255, 255];
    const [red, green, blue] = [
      [255, 0, 0, 255],
      [127, 255, 127, 255],
      [0, 0, 255, 255],
    ];
    expect(pixelsOf(palette)).toEqual([red, green, white, white, white, blue].flat());
  });

  it('refuses what is no such picture', () => {
    expect(() => readPng(Buffer.from('GIF89a'))).toThrow();
    const interlaced =
      'iVBORw0KGgoAAAANSUhEUgAAAAMAAAACAgMAAAGXHb4fAAAADFBMVEUAAAAA/wD/AAAAAP/aZHUxAAAAAnRSTlMAgJsrThgAAAAQSURBVAjXY2hgYGBwYOABAARUAM3GpkrVAAAAAElFTkSuQmCC';
    expect(() => pixelsOf(interlaced)).toThrow();
  });
});

it('scales by averaging, without the colour of transparent pixels', () => {
  const red = [200, 0, 0, 255];
  const blue = [0, 0, 100, 255];
  const nothing = [0, 255, 0, 0];
  const picture = {
    width: 4,
    height: 2,
    pixels: Uint8Array.from([red, blue, nothing, red, red, blue, nothing, nothing].flat()),
  };
  expect([...scalePicture(picture, 2, 1).pixels]).toEqual([100, 0, 50, 255, 200, 0, 0, 64]);
  const enlarged = scalePicture({ width: 1, height: 1, pixels: Uint8Array.from(red) }, 3, 1);
  expect([...enlarged.pixels]).toEqual([...red, ...red, ...red]);
});
