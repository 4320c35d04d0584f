import type { DesktopShell, ShellWindow } from '../shell/desktopShell';

/** The count of unread messages at the dock or the taskbar, and the attention of a ringing call. */
export function registerBadgeAndRingtone(
  shell: DesktopShell,
  needs: { mainWindow: () => ShellWindow | null },
): void {
  function flashTaskbar(on: boolean): void {
    const window = needs.mainWindow();
    if (shell.platform === 'win32' && window) shell.attention.flashTaskbar(window, on);
  }

  shell.ipc.handle('set-badge-count', (_sender, count) => {
    if (shell.platform === 'darwin') shell.attention.setDockBadge(count > 0 ? String(count) : '');
    const window = needs.mainWindow();
    if (shell.platform === 'win32' && window) {
      shell.attention.setTaskbarOverlay(
        window,
        null,
        count > 0 ? `${count} mensajes sin leer` : '',
      );
    }
    flashTaskbar(count > 0);
    return true;
  });

  // The page plays the sound itself.
  shell.ipc.handle('start-ringtone', () => {
    console.log('🔔 [MAIN] Iniciando ringtone');
    return true;
  });
  shell.ipc.handle('stop-ringtone', () => {
    console.log('🔕 [MAIN] Deteniendo ringtone');
    flashTaskbar(false);
    return true;
  });
}
