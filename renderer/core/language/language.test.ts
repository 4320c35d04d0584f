import i18next, { type i18n as I18n } from 'i18next';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { LANGUAGE_KEY, storage } from '../storage';
import { PATIENCE } from '../testing';
import { type Catalogue, catalogueLoaders } from './catalogues';
import { changeAppLanguage, i18nReady } from './index';
import { initI18n, LANGUAGE_START_TIMEOUT_MS } from './initI18n';

const texts = { es: { common: { save: 'Guardar' } }, en: { common: { save: 'Save' } } };

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  localStorage.clear();
});

describe('the start', () => {
  let i18n: I18n;
  const load = { es: vi.fn<() => Promise<Catalogue>>(), en: vi.fn<() => Promise<Catalogue>>() };

  beforeEach(() => {
    i18n = i18next.createInstance();
    for (const code of ['es', 'en'] as const) {
      load[code].mockReset().mockResolvedValue(texts[code]);
      vi.spyOn(catalogueLoaders, code).mockImplementation(load[code]);
    }
  });

  it('speaks the saved language, and fetches nothing but it and Spanish', async () => {
    storage.setItem(LANGUAGE_KEY, 'en');
    await initI18n(i18n);
    expect(i18n.t('common.save')).toBe('Save');
    expect(load.es).toHaveBeenCalledOnce();
  });

  it.each([['nothing'], ['uk'], ['constructor']])('is Spanish with %s saved', async (saved) => {
    if (saved !== 'nothing') storage.setItem(LANGUAGE_KEY, saved);
    await initI18n(i18n);
    expect(i18n.t('common.save')).toBe('Guardar');
    expect(load.es).toHaveBeenCalledOnce();
    expect(load.en).not.toHaveBeenCalled();
  });

  it('asks for its texts again when the answer was lost', async () => {
    storage.setItem(LANGUAGE_KEY, 'en');
    load.en.mockRejectedValueOnce(new Error('lost'));
    await initI18n(i18n);
    expect(i18n.t('common.save')).toBe('Save');
  });

  it('goes on without a catalogue that can not be had', async () => {
    storage.setItem(LANGUAGE_KEY, 'en');
    load.en.mockRejectedValue(new Error('gone'));
    await initI18n(i18n);
    expect([i18n.language, i18n.t('common.save')]).toEqual(['en', 'Guardar']);
  });

  it('waits 8 seconds for texts, and draws the screens again when they come later', async () => {
    vi.useFakeTimers();
    storage.setItem(LANGUAGE_KEY, 'en');
    load.es.mockReturnValue(arriving(9000, texts.es));
    load.en.mockReturnValue(arriving(10_000, texts.en));
    const start = initI18n(i18n);
    await vi.advanceTimersByTimeAsync(LANGUAGE_START_TIMEOUT_MS - 1);
    expect(i18n.isInitialized).toBeFalsy();
    await vi.advanceTimersByTimeAsync(1);
    await start;
    expect(i18n.t('common.save')).toBe('common.save');

    const drawn: string[] = [];
    i18n.on('languageChanged', () => drawn.push(i18n.t('common.save')));
    await vi.advanceTimersByTimeAsync(1000);
    expect(drawn).toEqual(['Guardar']);
    await vi.advanceTimersByTimeAsync(1000);
    expect(drawn).toEqual(['Guardar', 'Save']);
  });
});

describe('another language', () => {
  beforeEach(() => i18nReady);
  afterEach(() => changeAppLanguage('es'));

  it('is kept for the windows to come', async () => {
    await changeAppLanguage('en');
    expect(i18next.t('common.save')).toBe('Save');
    expect(storage.getItem(LANGUAGE_KEY)).toBe('en');
  });

  it('is the one that was chosen last, also when its texts are here first', async () => {
    vi.spyOn(catalogueLoaders, 'de').mockReturnValue(arriving(50, {}));
    await Promise.all([changeAppLanguage('de'), changeAppLanguage('en')]);
    expect([i18next.language, storage.getItem(LANGUAGE_KEY)]).toEqual(['en', 'en']);
  });

  it('is refused without texts in it', async () => {
    await changeAppLanguage('uk');
    expect(console.warn).toHaveBeenCalledWith('[i18n] Idioma no disponible: uk');
    expect([i18next.language, storage.getItem(LANGUAGE_KEY)]).toEqual(['es', null]);
  });

  it('is followed when another window chose it', async () => {
    window.dispatchEvent(new StorageEvent('storage', { key: LANGUAGE_KEY, newValue: 'en' }));
    await vi.waitFor(() => expect(i18next.language).toBe('en'), PATIENCE);
    expect(storage.getItem(LANGUAGE_KEY)).toBeNull();
  });
});

function arriving<Value>(delayMs: number, value: Value): Promise<Value> {
  return new Promise((resolve) => setTimeout(resolve, delayMs, value));
}
