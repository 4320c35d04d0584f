import type { CallWindowRecord } from '../../bridge';
import type { DesktopShell, ShellWindow } from '../../shell/desktopShell';
import { createSecondaryWindow } from './secondaryWindow';

export function registerCallWindow(
  shell: DesktopShell,
  needs: { mainWindow: () => ShellWindow | null },
): void {
  const callWindow = createSecondaryWindow<CallWindowRecord>(shell, {
    name: 'de llamada',
    query: { callWindow: 'true' },
    width: 800,
    height: 700,
    minWidth: 600,
    minHeight: 500,
    logLines: {
      exists: '📞 [MAIN] Ventana de llamada ya existe, enfocando...',
      opened: '📞 [MAIN] Ventana de llamada creada exitosamente',
      closed: '📞 [MAIN] Ventana de llamada cerrada',
      notOpened: '❌ [MAIN] Error abriendo ventana de llamada:',
      notClosed: '❌ [MAIN] Error cerrando ventana de llamada:',
    },
    onClosed: () => needs.mainWindow()?.send('call-window-closed'),
  });

  shell.ipc.handle('call:open-window', (_sender, record) => {
    console.log('📞 [MAIN] Abriendo ventana de llamada...');
    return callWindow.open(record);
  });
  shell.ipc.handle('call:close-window', () => {
    console.log('📞 [MAIN] Cerrando ventana de llamada...');
    return callWindow.close();
  });
  shell.ipc.handle('call:get-window-data', (page) => {
    console.log('📞 [MAIN] Obteniendo datos de ventana de llamada...');
    return callWindow.fetchData(page);
  });
  shell.ipc.handle('call:is-call-window', (sender) => sender === callWindow.window());
}
