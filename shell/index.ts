import { mkdirSync } from 'node:fs';
import type { RuntimeSettings } from '../bridge';
import { createAppControl } from './appControl';
import { createCapture } from './capture';
import { createDesktopServices, type DesktopServices } from './desktop';
import type { AppPaths, DesktopShell } from './desktopShell';
import { createEngine, findEngine } from './engine';
import { createWindowSystem } from './x11';

export type { AppPaths, DesktopShell } from './desktopShell';

export interface ShellOptions {
  isPackaged: boolean;
  settings: RuntimeSettings;
  paths: AppPaths;
  args: readonly string[];
  /** File of the script that runs in every page before the page's own. */
  pageScript: string;
  /** No visible display, even where there is one. */
  headless: boolean;
  developmentServer?: string;
  devToolsPort?: number;
  /** SHA-256 in base64 of the public key of a service on this computer. */
  trustedKey?: string;
}

/** Nothing here does anything, and nothing calls for it on Linux. */
const elsewhere: Pick<DesktopShell, 'attention' | 'macos' | 'updates'> = {
  attention: {
    setDockBadge() {},
    bounceDock() {},
    async showDockIcon() {},
    flashTaskbar() {},
    setTaskbarOverlay() {},
  },
  macos: {
    async askForMediaAccess() {
      return true;
    },
    screenCaptureStatus: () => 'granted',
    async openScreenCaptureSettings() {},
  },
  updates: {
    setFeed() {},
    async check() {
      return undefined;
    },
    async download() {},
    quitAndInstall() {
      throw new Error('No update waits');
    },
    on: () => () => {},
  },
};

/**
 * Tavio's hold on a Linux desktop. Only the first instance gets a display: a later one hands its
 * arguments over and ends.
 */
export async function createDesktopShell(options: ShellOptions): Promise<DesktopShell> {
  const { settings, paths, args } = options;
  mkdirSync(paths.userData, { recursive: true, mode: 0o700 });

  const services = createDesktopServices({
    appName: 'Tavio',
    userData: paths.userData,
    resources: paths.resources,
    args,
    nativeWindowId: (window) => engine.nativeWindowId(window),
    fallback: {
      open: (...request) => engine.dialogs.open(...request),
      save: (...request) => engine.dialogs.save(...request),
    },
  });
  const isFirstInstance = await services.app.requestSingleInstanceLock();
  const windowSystem = isFirstInstance
    ? await createWindowSystem({ display: process.env.DISPLAY, headless: options.headless })
    : null;
  const capture = createCapture({ display: windowSystem?.display ?? null });
  const engine = createEngine({
    windowSystem,
    capture,
    notices: services.notices,
    program: () => findEngine(process.env.PATH ?? ''),
    pages: paths.pages,
    developmentServer: options.developmentServer,
    pageScript: options.pageScript,
    userData: paths.userData,
    settings,
    devToolsPort: options.devToolsPort,
    trustedKey: options.trustedKey,
  });

  const app = createAppControl({
    isPackaged: options.isPackaged,
    version: settings.version,
    paths,
    args,
    // What the pages store is encrypted, so the key is there before the first of them.
    ready: services.keyStore.open(),
    closeWindows: () => Promise.all(engine.windows.all().map((window) => window.close())),
    async release() {
      capture.close();
      services.close();
      await engine.close();
      await windowSystem?.close();
    },
    onWindowAllClosed: engine.onWindowAllClosed,
    services: {
      ...services.app,
      requestSingleInstanceLock: async () => isFirstInstance,
      setFakeMicrophone: engine.setFakeMicrophone,
    },
  });
  // The desktop session has ended without a word to this process.
  windowSystem?.onLost(app.quit);
  if (isFirstInstance) void sayWhatIsMissing(services);

  return {
    ...elsewhere,
    platform: 'linux',
    app,
    windows: engine.windows,
    ipc: engine.ipc,
    permissions: engine.permissions,
    capture,
    tray: services.tray,
    notices: services.notices,
    dialogs: services.dialogs,
    power: services.power,
    keyStore: services.keyStore,
    system: { ...services.system, ...engine.system },
  };
}

async function sayWhatIsMissing(services: DesktopServices): Promise<void> {
  const missing = await services.missingServices();
  if (missing.length > 0) console.warn(`[DESKTOP] Not available here: ${missing.join(', ')}`);
}
