import type { MeetingWindowRecord } from '../../bridge';
import type { DesktopShell, ShellWindow } from '../../shell/desktopShell';
import { bringForward } from './appWindow';
import { createSecondaryWindow } from './secondaryWindow';

export function registerMeetingWindow(
  shell: DesktopShell,
  needs: { mainWindow: () => ShellWindow | null },
): void {
  const meetingWindow = createSecondaryWindow<MeetingWindowRecord>(shell, {
    name: 'de la reunión',
    query: { meetingWindow: 'true' },
    width: 1100,
    height: 760,
    minWidth: 780,
    minHeight: 560,
    logLines: {
      exists: '📅 [MAIN] La ventana de reunión ya existe, enfocando',
      opened: '📅 [MAIN] Ventana de reunión creada',
      closed: '📅 [MAIN] Ventana de reunión cerrada',
      notOpened: '❌ [MAIN] Error abriendo la ventana de reunión:',
      notClosed: '❌ [MAIN] Error cerrando la ventana de reunión:',
    },
    onClosed: () => needs.mainWindow()?.send('meeting-window-closed'),
  });

  shell.ipc.handle('meeting:open-window', (_sender, record) => meetingWindow.open(record));
  shell.ipc.handle('meeting:close-window', () => meetingWindow.close());
  shell.ipc.handle('meeting:get-window-data', meetingWindow.fetchData);
  shell.ipc.handle('meeting:has-window', () => meetingWindow.window() !== null);
  shell.ipc.handle('meeting:focus-window', () => {
    const window = meetingWindow.window();
    if (window) bringForward(window);
    return { success: window !== null };
  });
  shell.ipc.handle('meeting:is-meeting-window', (sender) => sender === meetingWindow.window());
}
