import { basename, join } from 'node:path';
import { urlTemplate } from '../bridge';
import type { DesktopShell, ShellWindow } from '../shell/desktopShell';
import { QUIT_ARGUMENT, quitForGood } from './quitting';
import { bringForward } from './windows';

const SCHEME = 'tavio';

export interface DeepLinkNeeds {
  mainWindow: () => ShellWindow | null;
  /** Opens the main window anew when it was lost, but never before the start has opened it. */
  bringMainWindowForward: () => void;
}

export interface DeepLinks {
  /** False when another instance runs: it has got this one's link, and this one ends. */
  claimInstance(): Promise<boolean>;
  /** The main window's page hears nothing from here until it has subscribed again. */
  pageIsLoading(): void;
}

/**
 * Links of the application's own scheme go to the main window's page, which reads them. One that
 * comes before the page listens waits for it, and a newer one takes its place.
 */
export function createDeepLinks(shell: DesktopShell, needs: DeepLinkNeeds): DeepLinks {
  let waitingLink: string | null = null;
  let isPageReady = false;

  function deliver(link: string): void {
    console.log('🔗 [DeepLink] Recibido:', urlTemplate(link));
    const window = needs.mainWindow();
    if (!window || !isPageReady) {
      waitingLink = link;
      console.log('🔗 [DeepLink] Sin ventana lista, se guarda para después');
      if (!window) needs.bringMainWindowForward();
      return;
    }
    bringForward(window);
    window.send('deep-link', link);
  }

  shell.ipc.on('deep-link-ready', () => {
    isPageReady = true;
    const link = waitingLink;
    waitingLink = null;
    if (link !== null) deliver(link);
  });

  return {
    async claimInstance() {
      registerScheme(shell);
      if (shell.platform === 'darwin') shell.app.onOpenUrl(deliver);

      const ownLink = findLink(shell.app.args);
      if (!(await shell.app.requestSingleInstanceLock())) {
        logOtherInstance(shell, ownLink !== undefined);
        return false;
      }
      shell.app.onSecondInstance((args) => {
        const link = findLink(args);
        if (args.includes(QUIT_ARGUMENT)) quitForGood(shell);
        else if (link !== undefined) deliver(link);
        else needs.bringMainWindowForward();
      });
      if (ownLink !== undefined) {
        waitingLink = ownLink;
        console.log('🔗 [DeepLink] Enlace en los argumentos de arranque');
      }
      return true;
    },
    pageIsLoading() {
      isPageReady = false;
    },
  };
}

function findLink(args: readonly string[]): string | undefined {
  return args.find((argument) => argument.startsWith(`${SCHEME}://`));
}

function registerScheme(shell: DesktopShell): void {
  const { executable, mainScript } = shell.app.paths;
  if (shell.app.isPackaged) shell.app.registerScheme(SCHEME, executable, []);
  // macOS only takes applications, not a program that runs a script.
  else if (shell.platform !== 'darwin') shell.app.registerScheme(SCHEME, executable, [mainScript]);
}

function logOtherInstance(shell: DesktopShell, hasLink: boolean): void {
  if (hasLink) {
    console.log('🔗 [DeepLink] Ya hay otra instancia: se le cede el enlace y esta sale');
    return;
  }
  const { executable, userData } = shell.app.paths;
  const end =
    shell.platform === 'win32'
      ? `taskkill /F /IM "${basename(executable)}"`
      : `kill $(cat "${join(userData, 'instance', 'pid')}")`;
  console.log(
    '🔗 [DeepLink] Ya hay otra instancia de Tavio: esta sale y se trae aquella al frente.',
  );
  console.log('   Si no se ve ninguna ventana de Tavio, hay un proceso colgado sin ventana.');
  console.log(`   Para terminarlo: ${end}`);
}
