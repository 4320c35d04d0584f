import { afterEach, describe, expect, it, vi } from 'vitest';
import { AUTH_TOKEN_KEY } from './constants';
import { getAuthToken } from './session/tokenSlot';
import {
  clearUserData,
  getAutoTranslate,
  getUserLanguage,
  keepAutoTranslate,
  LANGUAGE_KEY,
  setAutoTranslate,
  storage,
  takeUpAutoTranslate,
} from './storage';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  localStorage.clear();
});

it('keeps the session token out of the local storage', () => {
  storage.setItem(AUTH_TOKEN_KEY, 'secret');
  storage.clear();
  expect(storage.getItem(AUTH_TOKEN_KEY)).toBe('secret');
  storage.setObject(AUTH_TOKEN_KEY, 'secret');
  expect(localStorage).toHaveLength(0);
  storage.removeItem(AUTH_TOKEN_KEY);
  expect(getAuthToken()).toBeNull();
});

it('gives back records, and null for what is none', () => {
  storage.setObject('volume', { call: 0.5 });
  storage.setItem('broken', '{');
  expect(['volume', 'broken', 'missing'].map((key) => storage.getObject(key))).toEqual([
    { call: 0.5 },
    null,
    null,
  ]);
});

describe('automatic translation', () => {
  it.each([
    [{}, false],
    [{ '@auto_translate': 'true' }, true],
    [{ autoTranslate: 'true' }, true],
    [{ '@auto_translate': 'false', autoTranslate: 'true' }, false],
  ])('with %o stored is %s', (stored, isOn) => {
    for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
    expect(getAutoTranslate()).toBe(isOn);
  });

  it('moves the choice of earlier versions to its new place', () => {
    localStorage.setItem('autoTranslate', 'true');
    getAutoTranslate();
    expect({ ...localStorage }).toEqual({ '@auto_translate': 'true' });
  });
});

it('forgets what belongs to the person, and leaves the rest', () => {
  storage.setItem(AUTH_TOKEN_KEY, 'secret');
  storage.setItem(LANGUAGE_KEY, 'fr');
  storage.setItem('@theme_mode', 'dark');
  setAutoTranslate(true);
  clearUserData();
  expect({ ...localStorage }).toEqual({ '@theme_mode': 'dark' });
  expect(getAuthToken()).toBeNull();
});

it('keeps the choice of automatic translation for who comes back, and from who comes next', () => {
  setAutoTranslate(true);
  keepAutoTranslate('ana');
  clearUserData();
  takeUpAutoTranslate('ben');
  expect(getAutoTranslate()).toBe(false);
  takeUpAutoTranslate('ana');
  expect(getAutoTranslate()).toBe(true);
  setAutoTranslate(false);
  takeUpAutoTranslate('ana');
  expect(getAutoTranslate()).toBe(false);
});

it('lives without a storage, but does not pretend to have kept or wiped something', () => {
  const refuse = () => {
    throw new Error('full');
  };
  vi.stubGlobal('localStorage', { getItem: refuse, setItem: refuse, removeItem: refuse });
  const error = vi.spyOn(console, 'error').mockReturnValue();
  storage.setItem('key', 'value');
  expect(error).toHaveBeenCalledWith('Error saving to storage:', expect.any(Error));
  expect([storage.getItem('key'), getUserLanguage(), getAutoTranslate()]).toEqual([
    null,
    null,
    false,
  ]);
  expect(() => setAutoTranslate(true)).toThrow('full');
  expect(clearUserData).toThrow('full');
});
