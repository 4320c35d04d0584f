import type { XConnection } from './connection';

/** What the window manager says of a window, in its properties. */
export interface WindowState {
  phase: 'hidden' | 'minimized' | 'shown';
  isMaximized: boolean;
  /** The person has given it a part of the screen, such as its left half, or all of it. */
  isTiled: boolean;
}

export const HIDDEN_WINDOW: WindowState = {
  phase: 'hidden',
  isMaximized: false,
  isTiled: false,
};

/** First value of `WM_STATE`; a window that is not managed has none, or 0. */
export const ICONIC = 3;

export async function readWindowState(x: XConnection, window: number): Promise<WindowState> {
  const [managed, states] = await Promise.all([
    x.readNumbers(window, 'WM_STATE'),
    x.readNumbers(window, '_NET_WM_STATE'),
  ]);
  if (!managed[0]) return HIDDEN_WINDOW;
  // Some window managers keep minimised windows mapped and normal, and only add the second mark.
  const isMinimized = managed[0] === ICONIC || states.includes(x.atoms._NET_WM_STATE_HIDDEN);
  const { _NET_WM_STATE_MAXIMIZED_HORZ: wide, _NET_WM_STATE_MAXIMIZED_VERT: high } = x.atoms;
  return {
    phase: isMinimized ? 'minimized' : 'shown',
    isMaximized: states.includes(wide) && states.includes(high),
    isTiled: states.includes(wide) || states.includes(high),
  };
}

export function eventBetween(
  before: WindowState['phase'],
  after: WindowState['phase'],
): 'show' | 'hide' | 'minimize' | 'restore' | null {
  if (before === after) return null;
  if (after === 'hidden') return 'hide';
  if (after === 'minimized') return 'minimize';
  return before === 'hidden' ? 'show' : 'restore';
}
