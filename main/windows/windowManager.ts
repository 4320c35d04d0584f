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
  /** Into the tray; where the desktop has none yet, it would be nowhere. */
  putAway(): Promise<void>;
}

const ENGINE_ASKS_WITHIN_MS = 1000;

export function createWindowManager(shell: DesktopShell, needs: WindowManagerNeeds): WindowManager {
  let current: ShellWindow | null = null;

  let letWindowReturn = () => {};
  let stopWaiting = () => {};
  /** How often somebody has asked for the window. */
  let requests = 0;

  /** After a login the panel can come later than Tavio, and shows it in the tray by then. */
  function hideOnceThereIsTray(window: ShellWindow): void {
    stopWaiting();
    const removers = [
      shell.tray.onThere(() => {
        stopWaiting();
        if (!window.isDestroyed() && window.isMinimized()) window.hide();
      }),
      // The person has found it in the list of windows.
      window.on('focus', () => stopWaiting()),
    ];
    stopWaiting = () => {
      for (const remove of removers) remove();
    };
  }

  /** The engine had to ask whether the window may close, and brings it forward for that. */
  function minimizeForGood(window: ShellWindow): void {
    letWindowReturn();
    letWindowReturn = window.on('restore', () => window.minimize());
    setTimeout(letWindowReturn, ENGINE_ASKS_WITHIN_MS);
    window.minimize();
  }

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
      window.on('close', (request) => {
        if (quitting.isQuitting) return;
        request.refuse();
        void windowManager.putAway();
      });
      void loadPage(window, 'principal').then(() => {
        if (window.isDestroyed()) return;
        needs.onOpened?.();
        if (needs.isDevelopment) window.openDevTools();
      });
    },

    async putAway() {
      const window = current;
      const requestsBefore = requests;
      const hasTray = await shell.tray.isThere();
      if (!window || window.isDestroyed() || requests !== requestsBefore) return;
      if (!hasTray) {
        minimizeForGood(window);
        hideOnceThereIsTray(window);
      } else if (window.isVisible()) window.hide();
      console.log(`📥 [MAIN] Ventana minimizada${hasTray ? ' a bandeja del sistema' : ''}`);
    },

    showMainWindow() {
      requests += 1;
      letWindowReturn();
      stopWaiting();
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
