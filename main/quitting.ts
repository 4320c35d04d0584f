/**
 * Whether the application is on its way out: only then does the main window really close, instead of
 * hiding to the tray, and does the process end with its last window.
 */
export const quitting = { isQuitting: false };
