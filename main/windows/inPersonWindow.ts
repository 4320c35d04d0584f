import type { DesktopShell, ShellWindow } from '../../shell/desktopShell';
import { createSecondaryWindow } from './secondaryWindow';

/** The screen of the in-person translation, for two people at one computer. */
export function registerInPersonWindow(
  shell: DesktopShell,
  needs: { mainWindow: () => ShellWindow | null },
): void {
  const inPersonWindow = createSecondaryWindow<null>(shell, {
    name: 'de traducción presencial',
    query: { localTranslationWindow: 'true' },
    width: 900,
    height: 700,
    minWidth: 700,
    minHeight: 550,
    logLines: {
      exists: '🎧 [MAIN] Ventana ya existe, enfocando...',
      opened: '🎧 [MAIN] Ventana de traducción presencial creada exitosamente',
      closed: '🎧 [MAIN] Ventana de traducción presencial cerrada',
      notOpened: '❌ [MAIN] Error abriendo ventana de traducción presencial:',
      notClosed: '❌ [MAIN] Error cerrando ventana de traducción presencial:',
    },
    onClosed: () => needs.mainWindow()?.send('local-translation-window-closed'),
  });

  shell.ipc.handle('local-translation:open-window', () => {
    console.log('🎧 [MAIN] Abriendo ventana de traducción presencial...');
    return inPersonWindow.open(null);
  });
  shell.ipc.handle('local-translation:close-window', () => {
    console.log('🎧 [MAIN] Cerrando ventana de traducción presencial...');
    return inPersonWindow.close();
  });
  shell.ipc.handle('local-translation:is-window', (sender) => sender === inPersonWindow.window());
}
