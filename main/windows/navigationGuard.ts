import { urlTemplate } from '../../bridge';
import type { DesktopShell, ShellWindow } from '../../shell/desktopShell';

/** What the browser or the mail program may be asked to open. */
const OUTSIDE_SCHEMES = ['http:', 'https:', 'mailto:'];

/** Keeps a window inside the application's own pages; what leads elsewhere opens outside. */
export function guardNavigation(shell: DesktopShell, window: ShellWindow): void {
  window.on('new-window', (address) => {
    // The browser has none of the application's own pages.
    if (isAppPage(shell, address)) return;
    if (!isForOutside(address)) {
      console.warn('[MAIN] Enlace no abierto, esquema no permitido:', urlTemplate(address));
      return;
    }
    shell.system.openAddress(address).catch(() => {
      console.error('[MAIN] No se pudo abrir el enlace en el navegador:', urlTemplate(address));
    });
  });

  window.on('navigate', ({ address, allow }) => {
    if (isAppPage(shell, address)) {
      allow();
      return;
    }
    console.warn('[MAIN] Navegación bloqueada fuera de la aplicación:', urlTemplate(address));
    if (!isForOutside(address)) return;
    shell.system.openAddress(address).catch((error) => {
      console.error('❌ [MAIN] No se pudo abrir el enlace fuera:', error);
    });
  });
}

/** Whether an address belongs to the application's own pages. */
export function isAppPage(shell: DesktopShell, address: string | null): boolean {
  const url = parseAddress(address);
  // Not `url.origin`: that of a "blob:" address is the origin of the page that made it.
  return url !== null && `${url.protocol}//${url.host}` === shell.windows.pageOrigin;
}

function isForOutside(address: string): boolean {
  return OUTSIDE_SCHEMES.includes(parseAddress(address)?.protocol ?? '');
}

function parseAddress(address: string | null): URL | null {
  return address !== null && URL.canParse(address) ? new URL(address) : null;
}
