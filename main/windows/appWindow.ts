import type { DesktopShell, ShellWindow, WindowOptions } from '../../shell/desktopShell';
import { watchKeyboard } from './comesByItself';
import { guardNavigation } from './navigationGuard';

/** A window that people see. Its page draws up to the upper edge, on black until it has loaded. */
export function createVisibleWindow(shell: DesktopShell, options: WindowOptions): ShellWindow {
  return createGuardedWindow(shell, {
    title: 'Tavio',
    background: '#000000',
    hiddenTitleBar: true,
    ...options,
  });
}

export function createGuardedWindow(shell: DesktopShell, options: WindowOptions): ShellWindow {
  const window = shell.windows.create(options);
  guardNavigation(shell, window);
  watchKeyboard(shell, window);
  return window;
}

/** Ends with the load, and never fails: a window that stays blank is only logged. */
export async function loadPage(
  window: ShellWindow,
  name: string,
  query?: Record<string, string>,
): Promise<void> {
  try {
    await window.load(query);
  } catch (error) {
    // Closed before its page was there: nobody looks at a blank window.
    if (window.isDestroyed()) return;
    console.error(`❌ [MAIN] La ventana ${name} no ha podido cargar y se queda en blanco:`, error);
  }
}

export function bringForward(window: ShellWindow): void {
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
}
