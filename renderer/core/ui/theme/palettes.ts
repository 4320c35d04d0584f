export interface ThemePalette {
  background: string;
  backgroundSecondary: string;
  surface: string;
  card: string;
  text: string;
  textSecondary: string;
  primary: string;
  border: string;
  error: string;
  success: string;
  warning: string;
  errorText: string;
  warningText: string;
  successText: string;
  successOnPrimary: string;
}

export interface Theme {
  colors: ThemePalette;
}

/** For code that colours things itself, such as a canvas. Style sheets use the custom properties. */
export const DARK_THEME: Theme = {
  colors: {
    background: '#000000',
    backgroundSecondary: '#1a1a1a',
    surface: '#2d2d2d',
    card: '#1a1a1a',
    text: '#ffffff',
    textSecondary: '#b0b0b0',
    primary: '#007aff',
    border: '#333333',
    error: '#ff3b30',
    success: '#34c759',
    warning: '#ff9500',
    errorText: '#ff453a',
    warningText: '#ffb340',
    successText: '#34c759',
    successOnPrimary: '#8affc1',
  },
};

export const LIGHT_THEME: Theme = {
  colors: {
    background: '#eae7e3',
    backgroundSecondary: '#ffffff',
    surface: '#ffffff',
    card: '#ffffff',
    text: '#1c1b19',
    textSecondary: '#6b6862',
    primary: '#007aff',
    border: '#dcd8d2',
    error: '#ff3b30',
    success: '#34c759',
    warning: '#ff9500',
    errorText: '#c62828',
    warningText: '#9a5b00',
    successText: '#0b7a33',
    successOnPrimary: '#8affc1',
  },
};
