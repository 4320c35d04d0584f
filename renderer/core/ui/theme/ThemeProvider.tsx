import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
} from 'react';
import { DARK_THEME, LIGHT_THEME, type Theme } from './palettes';
import {
  prefersDarkScheme,
  readThemePreference,
  showTheme,
  storeFollowing,
  storeThemeMode,
  type ThemeMode,
  watchStoredPreference,
  watchSystemScheme,
} from './preference';

export interface ThemeChoice {
  theme: Theme;
  isDark: boolean;
  themeMode: ThemeMode;
  isSystemTheme: boolean;
  setThemeMode(mode: ThemeMode): void;
  setIsSystemTheme(on: boolean): void;
  /** Light to dark and back; nothing while the system decides. */
  toggleTheme(): void;
}

const ThemeContext = createContext<ThemeChoice>({
  theme: DARK_THEME,
  isDark: true,
  themeMode: 'system',
  isSystemTheme: true,
  setThemeMode() {},
  setIsSystemTheme() {},
  toggleTheme() {},
});

export function useTheme(): ThemeChoice {
  return useContext(ThemeContext);
}

/** Shows the chosen theme in this window, and follows a choice made in another one. */
export function ThemeProvider({ children }: { children?: ReactNode }) {
  const [{ mode, dark, following }, setPreference] = useState(readThemePreference);

  useLayoutEffect(() => showTheme(dark), [dark]);
  useEffect(() => watchStoredPreference(() => setPreference(readThemePreference())), []);
  useEffect(() => {
    if (!following) return;
    return watchSystemScheme((isDark) => setPreference((now) => ({ ...now, dark: isDark })));
  }, [following]);

  // The other windows read both settings after each write: in these orders, what they read between
  // two writes looks like what comes before or after.
  const setIsSystemTheme = useCallback(
    (on: boolean) => {
      if (on) {
        storeFollowing(true);
        storeThemeMode('system');
        setPreference({ mode: 'system', dark: prefersDarkScheme(), following: true });
      } else {
        const shown = dark ? 'dark' : 'light';
        storeThemeMode(shown);
        storeFollowing(false);
        setPreference({ mode: shown, dark, following: false });
      }
    },
    [dark],
  );

  const setThemeMode = useCallback(
    (next: ThemeMode) => {
      if (next === 'system') return setIsSystemTheme(true);
      storeThemeMode(next);
      setPreference((now) => ({ ...now, mode: next, dark: next === 'dark' }));
    },
    [setIsSystemTheme],
  );

  const choice = useMemo<ThemeChoice>(
    () => ({
      theme: dark ? DARK_THEME : LIGHT_THEME,
      isDark: dark,
      themeMode: mode,
      isSystemTheme: following,
      setThemeMode,
      setIsSystemTheme,
      toggleTheme() {
        if (!following) setThemeMode(mode === 'dark' ? 'light' : 'dark');
      },
    }),
    [dark, mode, following, setThemeMode, setIsSystemTheme],
  );

  return <ThemeContext value={choice}>{children}</ThemeContext>;
}
