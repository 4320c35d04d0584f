import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { render } from '../../testing/render';
import {
  applyStoredTheme,
  readThemePreference,
  type ThemeChoice,
  ThemeProvider,
  useTheme,
} from '.';

let choice: ThemeChoice;
let systemIsDark: boolean;
let tellOfSystemScheme: (event: { matches: boolean }) => void;

beforeEach(() => {
  localStorage.clear();
  systemIsDark = true;
  vi.stubGlobal('matchMedia', () => ({
    get matches() {
      return systemIsDark;
    },
    addEventListener: (_: string, listener: typeof tellOfSystemScheme) => {
      tellOfSystemScheme = listener;
    },
    removeEventListener() {},
  }));
});
afterEach(() => vi.unstubAllGlobals());

function Probe() {
  choice = useTheme();
  return null;
}

const isShownDark = () => document.documentElement.classList.contains('dark');
const stored = () => [
  localStorage.getItem('@use_system_theme'),
  localStorage.getItem('@theme_mode'),
];

async function renderTheme() {
  const page = await render(
    <ThemeProvider>
      <Probe />
    </ThemeProvider>,
  );
  return page.unmount;
}

/** What another window wrote arrives with a notice for each key. */
async function writeElsewhere(settings: Record<string, string>) {
  for (const [key, value] of Object.entries(settings)) {
    localStorage.setItem(key, value);
    await act(async () => window.dispatchEvent(new StorageEvent('storage', { key })));
  }
}

it.each([
  [null, null, { mode: 'system', dark: true, following: true }],
  ['yes', 'light', { mode: 'system', dark: true, following: true }],
  ['false', 'light', { mode: 'light', dark: false, following: false }],
  ['false', 'system', { mode: 'dark', dark: true, following: false }],
])('reads following %s and mode %s', (following, mode, preference) => {
  if (following) localStorage.setItem('@use_system_theme', following);
  if (mode) localStorage.setItem('@theme_mode', mode);
  expect(readThemePreference()).toEqual(preference);
  applyStoredTheme();
  expect(isShownDark()).toBe(preference.dark);
});

it('follows the system until told otherwise, and keeps the look then', async () => {
  const unmount = await renderTheme();
  await act(async () => choice.toggleTheme());
  expect(choice.isDark).toBe(true);

  await act(async () => tellOfSystemScheme({ matches: false }));
  expect(isShownDark()).toBe(false);
  await act(async () => tellOfSystemScheme({ matches: true }));

  await act(async () => choice.setIsSystemTheme(false));
  expect(choice).toMatchObject({ isDark: true, themeMode: 'dark', isSystemTheme: false });
  expect(stored()).toEqual(['false', 'dark']);

  await act(async () => choice.toggleTheme());
  expect(isShownDark()).toBe(false);
  expect(choice.theme.colors.text).toBe('#1c1b19');

  await act(async () => choice.setThemeMode('system'));
  expect(choice).toMatchObject({ isDark: true, themeMode: 'system', isSystemTheme: true });
  expect(stored()).toEqual(['true', 'system']);
  await unmount();
});

it('shows what was chosen in another window', async () => {
  const unmount = await renderTheme();
  expect(isShownDark()).toBe(true);
  await writeElsewhere({ '@theme_mode': 'light', '@use_system_theme': 'false' });
  expect(isShownDark()).toBe(false);
  expect(choice).toMatchObject({ themeMode: 'light', isSystemTheme: false });
  await writeElsewhere({ '@theme_mode': 'dark' });
  expect(isShownDark()).toBe(true);
  await unmount();
});
