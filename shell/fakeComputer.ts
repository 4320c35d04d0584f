import type { ReleaseInfo } from '../bridge';
import type { AppPaths, CaptureSource, DesktopShell, LoginItem } from './desktopShell';
import type { FakeWindow } from './fakeWindow';

/** What the fake desktop pretends to run on, and how that answers. */
export interface FakeComputer {
  platform: DesktopShell['platform'];
  isPackaged: boolean;
  isStoreBuild: boolean;
  version: string;
  args: readonly string[];
  hostName: string;
  /** Folders that do not exist; a test that touches the disk names its own. */
  paths: AppPaths;
  holdsInstanceLock: boolean;
  loginItem: ReturnType<LoginItem['read']>;

  /** Awaited while a page loads: a rejection fails the load, an open promise holds it. */
  beforeLoad: (window: FakeWindow) => Promise<void> | void;
  /** Awaited before a window that closes is gone. */
  beforeClose: (window: FakeWindow) => Promise<void> | void;

  hasTray: boolean;
  hasNotices: boolean;
  /** Answer of the open dialog; null when the person cancels, an error when it cannot open. */
  chosenFiles: string[] | null | Error;
  /** Answer of the save dialog. */
  savePath: string | null | Error;
  captureSources: CaptureSource[];
  hasKeyStore: boolean;
  /** The person has not opened the key store yet. */
  isKeyStoreLocked: boolean;
  /** What the person answers when asked for the key store's password. */
  opensKeyStore: boolean;
  /** Why no program takes an address. */
  openAddressError: Error | null;
  /** What opening a file answers: empty on success. */
  openPathError: string;
  /** The release that the feed offers, or why it cannot be asked. */
  release: ReleaseInfo | undefined | Error;
  /** Why the waiting update does not install. */
  installError: Error | null;
  /** macOS: what the person answers when asked for the microphone and the camera. */
  mediaAccess: boolean | Error;
  screenCaptureStatus: string;
}

/** A Linux desktop that has everything, with an installed Tavio. */
export function ordinaryComputer(): FakeComputer {
  const installation = '/nonexistent/tavio';
  return {
    platform: 'linux',
    isPackaged: true,
    isStoreBuild: false,
    version: '1.0.47',
    args: [],
    hostName: 'workshop',
    paths: {
      userData: '/nonexistent/user-data',
      temp: '/nonexistent/temp',
      home: '/nonexistent/home',
      resources: `${installation}/resources`,
      pages: `${installation}/dist`,
      executable: `${installation}/tavio`,
      mainScript: `${installation}/build/main.js`,
    },
    holdsInstanceLock: true,
    loginItem: { openAtLogin: false, wasOpenedAtLogin: false, wasOpenedAsHidden: false },
    beforeLoad: () => undefined,
    beforeClose: () => undefined,
    hasTray: true,
    hasNotices: true,
    chosenFiles: null,
    savePath: null,
    captureSources: [],
    hasKeyStore: true,
    isKeyStoreLocked: false,
    opensKeyStore: false,
    openAddressError: null,
    openPathError: '',
    release: undefined,
    installError: null,
    mediaAccess: true,
    screenCaptureStatus: 'granted',
  };
}
