import { storage } from '../../storage';

export type ThemeMode = 'light' | 'dark' | 'system';

export interface ThemePreference {
  mode: ThemeMode;
  dark: boolean;
  /** Whether the system's light or dark scheme decides. */
  following: boolean;
}

const MODE_KEY = '@theme_mode';
const FOLLOWING_KEY = '@use_system_theme';

export function readThemePreference(): ThemePreference {
  if (storage.getItem(FOLLOWING_KEY) !== 'false') {
    return { mode: 'system', dark: prefersDarkScheme(), following: true };
  }
  const mode = storage.getItem(MODE_KEY) === 'light' ? 'light' : 'dark';
  return { mode, dark: mode === 'dark', following: false };
}

export function storeThemeMode(mode: ThemeMode): void {
  storage.setItem(MODE_KEY, mode);
}

export function storeFollowing(following: boolean): void {
  storage.setItem(FOLLOWING_KEY, String(following));
}

/** Returns the end of the watch. */
export function watchStoredPreference(onChange: () => void): () => void {
  const look = ({ key }: StorageEvent) => {
    if (key === MODE_KEY || key === FOLLOWING_KEY) onChange();
  };
  window.addEventListener('storage', look);
  return () => window.removeEventListener('storage', look);
}

/** Before the first drawing, so that no window flashes in the other theme. */
export function applyStoredTheme(): void {
  try {
    showTheme(readThemePreference().dark);
  } catch {
    // The page keeps the theme that it came with.
  }
}

export function showTheme(dark: boolean): void {
  document.documentElement.classList.toggle('dark', dark);
}

export function prefersDarkScheme(): boolean {
  return systemScheme()?.matches ?? false;
}

/** Returns the end of the watch. */
export function watchSystemScheme(onChange: (dark: boolean) => void): () => void {
  const scheme = systemScheme();
  const tell = ({ matches }: MediaQueryListEvent) => onChange(matches);
  scheme?.addEventListener('change', tell);
  return () => scheme?.removeEventListener('change', tell);
}

function systemScheme(): MediaQueryList | undefined {
  return globalThis.matchMedia?.('(prefers-color-scheme: dark)');
}
