import { act } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { i18nReady } from '../language';
import { LANGUAGE_KEY, storage } from '../storage';
import { render } from '../testing/render';
import {
  AppConfigProvider,
  LanguageCodesProvider,
  siteHomeUrl,
  sitePageUrl,
  useAppConfig,
  useOfferedLanguages,
} from './index';

type Config = ReturnType<typeof useAppConfig>;

const fetched = vi.fn<typeof fetch>();
let pages: Awaited<ReturnType<typeof render>>[] = [];
let config: Config;

function Reader() {
  config = useAppConfig();
  return null;
}

function Offered() {
  const languages = useOfferedLanguages();
  return languages.map(({ code }) => code).join(' ');
}

async function show(element: Parameters<typeof render>[0]) {
  const page = await render(element);
  pages.push(page);
  return page.container;
}

function offer(...codes: string[]): void {
  const languages = Object.fromEntries(codes.map((code) => [code, { name: code.toUpperCase() }]));
  const configs = [{ key: 'limit', value: 5 }];
  fetched.mockImplementation(async () => Response.json({ languages, configs }));
}

beforeEach(async () => {
  vi.stubGlobal('fetch', fetched);
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  await i18nReady;
});

afterEach(async () => {
  for (const page of pages) await page.unmount();
  pages = [];
  localStorage.clear();
  vi.restoreAllMocks();
});

describe('the configuration', () => {
  it('is asked again after a failure, and then once for the whole window', async () => {
    fetched.mockImplementation(async () => new Response('', { status: 503 }));
    await show(
      <AppConfigProvider>
        <Reader />
      </AppConfigProvider>,
    );
    expect(config).toMatchObject({
      isLoading: false,
      isError: true,
      errorMessage: 'HTTP error! status: 503',
      availableLanguages: [],
    });

    offer('en', 'uk', 'xx', 'es');
    fetched.mockClear();
    await show(
      <AppConfigProvider>
        <Reader />
      </AppConfigProvider>,
    );
    await show(
      <AppConfigProvider>
        <Reader />
      </AppConfigProvider>,
    );
    expect(fetched).toHaveBeenCalledOnce();
    expect(fetched.mock.lastCall?.[0]).toBe('https://api.invalid/get-config-mobile?version=0.0.0');
    expect(config).toMatchObject({ isLoading: false, isError: false, errorMessage: null });
    expect(config.availableLanguages.map(({ code }) => code)).toEqual(['es', 'en', 'uk']);
    expect(config.losIdiomasDelServidor?.xx).toEqual({ name: 'XX' });
    expect([config.getConfigValue('limit'), config.hasConfigKey('other')]).toEqual([5, false]);
  });

  it('keeps the lists when asking again fails', async () => {
    offer('es');
    await show(
      <AppConfigProvider>
        <Reader />
      </AppConfigProvider>,
    );
    await act(() => config.retry());
    fetched.mockRejectedValue(new TypeError('Failed to fetch'));
    await act(() => config.retry());
    expect(config).toMatchObject({ isError: true, errorMessage: 'Failed to fetch' });
    expect(config.availableLanguages).toHaveLength(1);
  });

  it.each([
    ['ro', ['fr', 'es'], 'es'],
    ['es', ['fr', 'en'], 'en'],
    ['en', ['en', 'es'], 'en'],
    ['en', [], 'en'],
  ])('with %s saved and %j offered makes the UI speak %s', async (saved, offered, spoken) => {
    storage.setItem(LANGUAGE_KEY, saved);
    offer(...offered);
    await show(
      <AppConfigProvider>
        <Reader />
      </AppConfigProvider>,
    );
    await act(() => config.retry());
    expect(storage.getItem(LANGUAGE_KEY)).toBe(spoken);
  });
});

describe('a language picker', () => {
  it('offers what a screen narrows it to, else what the service offers, else all', async () => {
    offer('fr', 'es');
    await show(
      <AppConfigProvider>
        <Reader />
      </AppConfigProvider>,
    );
    await act(() => config.retry());
    const texts = await Promise.all(
      [
        <Offered key="all" />,
        <AppConfigProvider key="service">
          <Offered />
        </AppConfigProvider>,
        <AppConfigProvider key="narrowed">
          <LanguageCodesProvider codes={['fr', 'en', 'xx']}>
            <Offered />
          </LanguageCodesProvider>
        </AppConfigProvider>,
        <LanguageCodesProvider key="nothing" codes={[]}>
          <Offered />
        </LanguageCodesProvider>,
      ].map(async (element) => (await show(element)).textContent),
    );
    const all = 'es en fr de it pt ru zh ja ar ko pl uk';
    expect(texts).toEqual([all, 'es fr', 'en fr', all]);
  });
});

it.each([
  ['pt-BR', 'pt', 'pt'],
  ['nl', 'en', 'nl'],
  ['ro', 'en', 'en'],
  [undefined, 'en', 'en'],
])('finds the pages of the site for %s', (language, home, page) => {
  expect(siteHomeUrl(language, 'https://site')).toBe(`https://site/${home}`);
  expect(sitePageUrl(language, 'https://site', 'terms')).toBe(`https://site/${page}/terms`);
});
