import type { ScreenSource } from '../bridge';
import type { CaptureSource, DesktopShell, ShellWindow } from '../shell/desktopShell';
import { failureMessage } from './failureMessage';
import { isAppPage } from './windows';

const GRANTED_PERMISSIONS = ['media', 'notifications', 'display-capture'];
const CHOICE_VALID_MS = 30_000;
const WITHOUT_PICTURES = { width: 0, height: 0, icons: false };

export interface ScreenShare {
  answerCaptureRequests(): void;
  /** Whatever comes forward is seen by others. */
  isWholeScreenShown(): boolean;
}

/**
 * Sharing a screen: the page shows the sources, the person picks one, and the page's next capture
 * gets exactly that one. A choice serves once, and only while it is fresh.
 */
export function registerScreenShare(shell: DesktopShell): ScreenShare {
  let choice: { sourceId: string; madeAtMs: number } | null = null;
  /** The windows whose pages share all of it. */
  const showingAll = new Set<ShellWindow>();

  shell.ipc.on('screen-share:whole-screen', (sender, isShown) => {
    showingAll.delete(sender);
    if (isShown !== true) return;
    showingAll.add(sender);
    // A page that crashes says nothing.
    for (const event of ['closed', 'start-loading'] as const) {
      sender.on(event, () => showingAll.delete(sender));
    }
  });

  function takeChoice(): string | null {
    const taken = choice;
    choice = null;
    return taken && Date.now() - taken.madeAtMs <= CHOICE_VALID_MS ? taken.sourceId : null;
  }

  async function grantChosenSource(frameAddress: string | null): Promise<CaptureSource | null> {
    if (!isAppPage(shell, frameAddress)) {
      console.error('❌ [SCREEN-SHARE] Request from outside the app, denied');
      return null;
    }
    const sourceId = takeChoice();
    // Without pictures, which nobody looks at now and which take time.
    const sources = sourceId === null ? [] : await shell.capture.sources(WITHOUT_PICTURES);
    const source = sources.find(({ id }) => id === sourceId);
    if (!source) {
      console.error('❌ [SCREEN-SHARE] Capture asked for with nothing picked, denied');
      return null;
    }
    console.log(`🖥️ [SCREEN-SHARE] Sharing "${source.name}"`);
    return source;
  }

  shell.ipc.handle('screen-share:list-sources', async () => {
    const sources = await shell.capture.sources({ width: 320, height: 200, icons: true });
    return sources.filter(({ thumbnail }) => thumbnail !== '').map(toScreenSource);
  });
  shell.ipc.handle('screen-share:choose', (_sender, sourceId: unknown) => {
    if (typeof sourceId !== 'string' || sourceId === '') {
      return { success: false, error: 'BAD_SOURCE_ID' };
    }
    choice = { sourceId, madeAtMs: Date.now() };
    return { success: true };
  });
  shell.ipc.handle('screen-share:cancel', () => {
    choice = null;
    shell.capture.withdraw();
    return { success: true };
  });
  shell.ipc.handle('screen-share:access', () =>
    shell.platform === 'darwin' ? shell.macos.screenCaptureStatus() : 'granted',
  );
  shell.ipc.handle('screen-share:open-settings', async () => {
    if (shell.platform !== 'darwin') return { success: false, error: 'NOT_MACOS' };
    try {
      await shell.macos.openScreenCaptureSettings();
      return { success: true };
    } catch (error) {
      return { success: false, error: failureMessage(error, 'The settings did not open') };
    }
  });

  return {
    isWholeScreenShown: () => showingAll.size > 0,
    answerCaptureRequests() {
      shell.capture.setRequestHandler(async (frameAddress) => {
        try {
          return await grantChosenSource(frameAddress);
        } catch (error) {
          console.error('❌ [SCREEN-SHARE] Could not resolve the source:', error);
          return null;
        }
      });
    },
  };
}

/** Microphone, camera, notices and screen capture, and those only for the application's own pages. */
export function installPermissionRules(shell: DesktopShell): void {
  const isGranted = (permission: string, pageAddress: string | null) =>
    GRANTED_PERMISSIONS.includes(permission) && isAppPage(shell, pageAddress);

  shell.permissions.setCheckRule(isGranted);
  shell.permissions.setRequestRule((permission, pageAddress) => {
    const granted = isGranted(permission, pageAddress);
    console.log(
      `${granted ? '✅' : '❌'} [PERMISSIONS] ${permission}: ${granted ? 'concedido' : 'denegado'}`,
    );
    return granted;
  });
}

function toScreenSource({ id, name, thumbnail, appIcon }: CaptureSource): ScreenSource {
  return {
    id,
    name,
    kind: id.startsWith('screen:') ? 'screen' : 'window',
    thumbnail,
    ...(appIcon && { appIcon }),
  };
}
