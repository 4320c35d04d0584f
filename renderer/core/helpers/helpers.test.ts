import { afterEach, describe, expect, it, vi } from 'vitest';
import {
  formatFileSize,
  isWindowActive,
  parseStoredJson,
  readAddresses,
  refCountedSubscription,
} from './index';

afterEach(() => {
  vi.restoreAllMocks();
});

describe('a shared subscription', () => {
  it('lasts from the first who needs it to the last', () => {
    const steps: string[] = [];
    const acquire = refCountedSubscription(() => {
      steps.push('set up');
      return () => steps.push('torn down');
    });
    const releaseFirst = acquire();
    const releaseSecond = acquire();
    releaseFirst();
    releaseFirst();
    expect(steps).toEqual(['set up']);
    releaseSecond();
    expect(steps).toEqual(['set up', 'torn down']);
    acquire()();
    expect(steps).toEqual(['set up', 'torn down', 'set up', 'torn down']);
  });

  it('starts afresh after a failed end', () => {
    const setUp = vi.fn(() => () => {
      throw new Error('stuck');
    });
    const acquire = refCountedSubscription(setUp);
    expect(acquire()).toThrow('stuck');
    acquire();
    expect(setUp).toHaveBeenCalledTimes(2);
  });
});

it.each([
  [' a@x.org,b@x.org;\n a@x.org ', ['a@x.org', 'b@x.org']],
  ['Bea López <bea@x.org>, "Gil, Leo" <leo@x.org>', ['bea@x.org', 'leo@x.org']],
  ['Bea, @bea', []],
])('finds each address once, whatever stands between them: %s', (text, addresses) => {
  expect(readAddresses(text)).toEqual(addresses);
});

it.each([
  ['{"id": 7}', { id: 7 }, 0],
  ['[1]', null, 0],
  ['null', null, 0],
  ['7', null, 0],
  ['', null, 0],
  [null, null, 0],
  ['{"id": ', null, 1],
])('reads the stored text %s', (text, record, warnings) => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  expect(parseStoredJson(text)).toEqual(record);
  expect(warn).toHaveBeenCalledTimes(warnings);
});

it.each([
  ['visible', true, true],
  ['visible', false, false],
  ['hidden', true, false],
] as const)('takes a %s window with the focus %s for active: %s', (state, hasFocus, isActive) => {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state);
  vi.spyOn(document, 'hasFocus').mockReturnValue(hasFocus);
  expect(isWindowActive()).toBe(isActive);
});

it.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1024, '1 KB'],
  [1.5 * 1024 ** 2, '1.5 MB'],
  [1234 * 1024 ** 3, '1234 GB'],
])('writes %d bytes as %s', (bytes, text) => {
  expect(formatFileSize(bytes)).toBe(text);
});
