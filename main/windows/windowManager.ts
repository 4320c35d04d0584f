import type { DesktopShell, ShellWindow } from '../../shell/desktopShell';
import { quitting } from '../quitting';
import { bringForward, createVisibleWindow, loadPage } from './appWindow';

export interface WindowManagerNeeds {
  /** Opens the developer tools beside the window. */
  isDevelopment: boolean;
  /** The page begins to load, on a reload too, and hears nothing until it has subscribed again. */
  onPageLoading: () => void;
  /** There is a window to look at. */
  onOpened?: () => void;
}

/** Keeps the main window: hidden rather than closed until the application quits. */
export interface WindowManager {
  mainWindow(): ShellWindow | null;
  /** A hidden one loads and runs its page all the same. */
  createMainWindow(options: { isHidden: boolean }): void;
  /** Brings it to the front, and creates it when there is none. */
  showMainWindow(): void;
}

export function createWindowManager(shell: DesktopShell, needs: WindowManagerNeeds): WindowManager {
  let current: ShellWindow | null = null;

  const windowManager: WindowManager = {
    mainWindow: () => current,

    createMainWindow({ isHidden }) {
      const window = createVisibleWindow(shell, {
        width: 1280,
        height: 800,
        minWidth: 900,
        minHeight: 600,
        show: !isHidden,
        throttle: false,
        canRefuseClose: true,
      });
      current = window;
      window.on('closed', () => {
        if (current === window) current = null;
      });
      window.on('start-loading', needs.onPageLoading);
      reportPresence(window);
      hideOnClose(window);
      void loadPage(window, 'principal').then(() => {
        if (window.isDestroyed()) return;
        needs.onOpened?.();
        if (needs.isDevelopment) window.openDevTools();
      });
    },

    showMainWindow() {
      if (!current) {
        windowManager.createMainWindow({ isHidden: false });
        return;
      }
      bringForward(current);
      if (shell.platform !== 'darwin') return;
      shell.attention.showDockIcon().catch((error) => {
        console.error('❌ [MAIN] No se pudo devolver el icono al dock:', error);
      });
    },
  };
  return windowManager;
}

/** Tells the page whether anybody can see it. */
function reportPresence(window: ShellWindow): void {
  const isHidden = (value: boolean) => window.send('presencia:escondida', value);
  const isInFront = (value: boolean) => window.send('presencia:delante', value);

  window.on('hide', () => {
    isHidden(true);
    isInFront(false);
  });
  window.on('minimize', () => {
    isHidden(true);
    isInFront(false);
  });
  window.on('restore', () => {
    isHidden(false);
    isInFront(true);
  });
  window.on('show', () => {
    isHidden(false);
    isInFront(true);
    console.log('📤 [MAIN] Ventana restaurada');
  });
  window.on('blur', () => isInFront(false));
  window.on('focus', () => isInFront(true));
}

function hideOnClose(window: ShellWindow): void {
  window.on('close', (request) => {
    if (quitting.isQuitting) return;
    request.refuse();
    window.hide();
    console.log('📥 [MAIN] Ventana minimizada a bandeja del sistema');
  });
}
