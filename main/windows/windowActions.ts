import type { DesktopShell } from '../../shell/desktopShell';

/** What a page may do with its own window, and with the clipboard. */
export function registerWindowActions(shell: DesktopShell): void {
  shell.ipc.handle('window-action', async (sender, action) => {
    if (sender.isDestroyed()) return false;
    switch (action) {
      case 'minimize':
        sender.minimize();
        break;
      case 'maximize':
        if (sender.isMaximized()) sender.restore();
        else sender.maximize();
        break;
      case 'close':
        await sender.close();
        break;
      case 'reload':
        sender.reload();
        break;
    }
    return true;
  });

  shell.ipc.handle('clipboard-write', async (_sender, text) => {
    await shell.system.writeClipboard(text);
    return true;
  });
}
