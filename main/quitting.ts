import type { DesktopShell } from '../shell/desktopShell';

/**
 * Whether the application is on its way out: only then does the main window really close, instead of
 * hiding to the tray, and does the process end with its last window.
 */
export const quitting = { isQuitting: false };

/** The person wants it to end, and not only its window to go. */
export function quitForGood({ app }: DesktopShell): void {
  quitting.isQuitting = true;
  app.quit();
}

/** What the application's entry in the desktop's menu starts it with to end the one that runs. */
export const QUIT_ARGUMENT = '--quit';
