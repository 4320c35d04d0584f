export { DARK_THEME, LIGHT_THEME, type Theme, type ThemePalette } from './palettes';
export {
  applyStoredTheme,
  prefersDarkScheme,
  readThemePreference,
  type ThemeMode,
  type ThemePreference,
} from './preference';
export { type ThemeChoice, ThemeProvider, useTheme } from './ThemeProvider';
