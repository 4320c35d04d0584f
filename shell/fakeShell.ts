import type {
  MainPacket,
  MessageChannel,
  Messages,
  PagePacket,
  RequestChannel,
  Requests,
} from '../bridge';
import type {
  CaptureSource,
  DesktopShell,
  Notice,
  NoticeOptions,
  PageReport,
  PermissionRule,
  ShellWindow,
  Tray,
  TrayIcon,
  TrayMenuEntry,
  UpdateEvents,
  WindowControl,
  WindowOptions,
} from './desktopShell';
import { type FakeComputer, ordinaryComputer } from './fakeComputer';
import { createFakeWindow, type FakeWindow, overTheWire } from './fakeWindow';
import { createListeners } from './listeners';

export type { FakeComputer } from './fakeComputer';
export type { FakeWindow } from './fakeWindow';

/**
 * A desktop that exists only in memory, for tests of the main process.
 *
 * ```ts
 * const shell = createFakeShell({ platform: 'darwin', chosenFiles: ['/home/ana/cat.png'] });
 * registerFiles(shell, needs);
 * const page = shell.windows.create({ width: 800, height: 600, show: true });
 * expect(await shell.ask(page, 'get-file-size', '/home/ana/cat.png')).toEqual(...);
 * ```
 */
export interface FakeShell extends DesktopShell {
  readonly windows: FakeWindowControl;
  /** What the pretended computer is like and answers. A test may change it at any time. */
  readonly computer: FakeComputer;

  /** Calls a request channel as the window's page would, and rejects as the page's call would. */
  ask<Channel extends RequestChannel>(
    window: ShellWindow,
    channel: Channel,
    ...args: Parameters<Requests[Channel]>
  ): Promise<ReturnType<Requests[Channel]>>;
  /** Sends a one-way message as the window's page would. */
  tell<Channel extends MessageChannel>(
    window: ShellWindow,
    channel: Channel,
    ...value: Messages[Channel] extends undefined ? [] : [value: Messages[Channel]]
  ): void;
  /** The request channels that have a handler, in the order in which they got it. */
  channels(): RequestChannel[];
  /** Lets something happen on the pretended computer. */
  fire<Name extends keyof ComputerEvents>(
    event: Name,
    ...args: Parameters<ComputerEvents[Name]>
  ): void;

  /** Everything that was asked of the desktop, such as `['system.openPath', '/tmp/a.pdf']`. */
  readonly calls: [name: string, ...args: unknown[]][];
  /** The arguments of each call with this name, such as `'tray.create'`. */
  callsOf(name: string): unknown[][];

  readonly trays: FakeTray[];
  readonly notifications: FakeNotice[];
  /** The exit code once the process would have ended. */
  exitCode(): number | null;

  /** Whether the permission rules let a page do this. */
  permits(permission: string, pageAddress: string | null): { request: boolean; check: boolean };
  /** What a page that asks to capture the screen gets; null stands for "NotAllowedError". */
  requestCapture(frameAddress: string | null): Promise<CaptureSource | null>;
}

export interface ComputerEvents extends FakeUpdateEvents {
  'before-quit': () => void;
  'window-all-closed': () => void;
  activate: () => void;
  'second-instance': (args: string[]) => void;
  'open-url': (link: string) => void;
  suspend: () => void;
  resume: () => void;
  'network-change': () => void;
  'page-report': (sender: ShellWindow, report: PageReport) => void;
  'key-store-opened': () => void;
  'tray-there': () => void;
}

type FakeUpdateEvents = {
  [Name in keyof UpdateEvents as `update-${Name}`]: UpdateEvents[Name];
};

export interface FakeWindowControl extends WindowControl {
  create(options?: WindowOptions): FakeWindow;
  all(): FakeWindow[];
}

export interface FakeTray extends Tray {
  readonly icon: TrayIcon;
  readonly tooltip: string;
  readonly menu: TrayMenuEntry[];
  fire(event: 'click' | 'double-click'): void;
}

export interface FakeNotice extends Notice {
  readonly options: NoticeOptions;
  readonly state: 'created' | 'shown' | 'closed';
  fire(event: 'click' | 'close'): void;
  fire(event: 'failed', error: Error): void;
}

export function createFakeShell(differences: Partial<FakeComputer> = {}): FakeShell {
  const computer: FakeComputer = { ...ordinaryComputer(), ...differences };
  const computerEvents = createListeners<ComputerEvents>();
  const calls: FakeShell['calls'] = [];
  const note = (name: string, ...args: unknown[]) => void calls.push([name, ...args]);

  let exitCode: number | null = null;
  let isQuitting = false;
  const openWindows: FakeWindow[] = [];
  let windowCount = 0;

  const windows: FakeWindowControl = {
    pageOrigin: 'http://tavio.localhost',
    create(options = { width: 800, height: 600, show: true }) {
      note('windows.create', options);
      const window = createFakeWindow(++windowCount, options, computer, windows.pageOrigin, note);
      openWindows.push(window);
      window.on('focus', () => {
        for (const other of openWindows) {
          if (other !== window && other.isFocused()) other.fire('blur');
        }
      });
      window.on('closed', () => {
        openWindows.splice(openWindows.indexOf(window), 1);
        // Listeners of the window itself come first.
        queueMicrotask(() => {
          if (openWindows.length === 0 && !isQuitting) computerEvents.fire('window-all-closed');
        });
      });
      return window;
    },
    all: () => [...openWindows],
  };

  async function quit(): Promise<void> {
    note('app.quit');
    if (isQuitting) return;
    isQuitting = true;
    computerEvents.fire('before-quit');
    for (const window of [...openWindows]) await window.close();
    // A refused close calls the quit off.
    if (openWindows.length > 0) isQuitting = false;
    else exitCode ??= 0;
  }

  const handlers = new Map<RequestChannel, (...args: never[]) => unknown>();
  const messageListeners =
    createListeners<{
      [Channel in MessageChannel]: (sender: ShellWindow, value: Messages[Channel]) => void;
    }>();

  const trays: FakeTray[] = [];
  const notifications: FakeNotice[] = [];

  let requestRule: PermissionRule = () => false;
  let checkRule: PermissionRule = () => false;
  let captureHandler: (frameAddress: string | null) => Promise<CaptureSource | null> = async () =>
    null;

  const isKeyStoreOpen = () => computer.hasKeyStore && !computer.isKeyStoreLocked;
  const displayBlockers = new Set<number>();
  let displayBlockerCount = 0;

  return {
    computer,
    calls,
    callsOf: (name) => calls.filter(([called]) => called === name).map(([, ...args]) => args),
    trays,
    notifications,
    exitCode: () => exitCode,
    fire: computerEvents.fire,
    channels: () => [...handlers.keys()],

    async ask(window, channel, ...args) {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`No handler for "${channel}"`);
      const request = overTheWire<PagePacket>({ kind: 'request', id: 1, channel, args });
      const sent = request.kind === 'request' ? request.args : [];
      const value = await handler(...([window, ...sent] as never[]));
      const answer = overTheWire<MainPacket>({ kind: 'answer', id: 1, value });
      return (answer.kind === 'answer' ? answer.value : undefined) as never;
    },
    tell(window, channel, ...value) {
      const message = overTheWire<PagePacket>({ kind: 'message', channel, value: value[0] });
      const sent = message.kind === 'message' ? message.value : undefined;
      messageListeners.fire(channel, ...([window, sent] as never));
    },
    permits: (permission, pageAddress) => ({
      request: requestRule(permission, pageAddress),
      check: checkRule(permission, pageAddress),
    }),
    requestCapture: (frameAddress) => captureHandler(frameAddress),

    get platform() {
      return computer.platform;
    },
    windows,

    app: {
      get isPackaged() {
        return computer.isPackaged;
      },
      get isStoreBuild() {
        return computer.isStoreBuild;
      },
      get version() {
        return computer.version;
      },
      get paths() {
        return computer.paths;
      },
      get args() {
        return computer.args;
      },
      hostName: () => computer.hostName,
      whenReady: async () => undefined,
      quit: () => void quit(),
      exit(code) {
        note('app.exit', code);
        exitCode ??= code;
      },
      onBeforeQuit: (listener) => computerEvents.on('before-quit', listener),
      onWindowAllClosed: (listener) => computerEvents.on('window-all-closed', listener),
      onActivate: (listener) => computerEvents.on('activate', listener),
      requestSingleInstanceLock: async () => computer.holdsInstanceLock,
      onSecondInstance: (listener) => computerEvents.on('second-instance', listener),
      registerScheme: (...args) => note('app.registerScheme', ...args),
      onOpenUrl: (listener) => computerEvents.on('open-url', listener),
      setAppIdentity: (identity) => note('app.setAppIdentity', identity),
      removeMenu: () => note('app.removeMenu'),
      setFakeMicrophone: (audioFile) => note('app.setFakeMicrophone', audioFile),
      loginItem: {
        read: () => computer.loginItem,
        write(settings) {
          note('loginItem.write', settings);
          computer.loginItem = { ...computer.loginItem, openAtLogin: settings.openAtLogin };
        },
      },
    },

    ipc: {
      handle(channel, handler) {
        if (handlers.has(channel)) throw new Error(`"${channel}" already has a handler`);
        handlers.set(channel, handler as (...args: never[]) => unknown);
      },
      on: (channel, listener) => void messageListeners.on(channel, listener as never),
      onPageReport: (listener) => computerEvents.on('page-report', listener),
    },

    tray: {
      isThere: async () => computer.hasTray,
      onThere: (listener) => computerEvents.on('tray-there', listener),
      create(icon) {
        note('tray.create', icon);
        const tray = createFakeTray(icon);
        trays.push(tray);
        return tray;
      },
    },

    notices: {
      isSupported: () => computer.hasNotices,
      create(options) {
        const notice = createFakeNotice(options);
        notifications.push(notice);
        return notice;
      },
      async closeAll() {
        const shown = notifications.filter(({ state }) => state === 'shown');
        for (const notice of shown) notice.close();
        return shown.length;
      },
    },

    attention: {
      setDockBadge: (text) => note('attention.setDockBadge', text),
      bounceDock: (kind) => note('attention.bounceDock', kind),
      showDockIcon: async () => note('attention.showDockIcon'),
      flashTaskbar: (window, on) => note('attention.flashTaskbar', window, on),
      setTaskbarOverlay: (...args) => note('attention.setTaskbarOverlay', ...args),
    },

    dialogs: {
      async open(parent, options) {
        note('dialogs.open', parent, options);
        return valueOrFailure(computer.chosenFiles);
      },
      async save(parent, options) {
        note('dialogs.save', parent, options);
        return valueOrFailure(computer.savePath);
      },
    },

    permissions: {
      setRequestRule(rule) {
        requestRule = rule;
      },
      setCheckRule(rule) {
        checkRule = rule;
      },
    },

    capture: {
      async sources(options) {
        note('capture.sources', options);
        return computer.captureSources;
      },
      setRequestHandler(handler) {
        captureHandler = handler;
      },
      withdraw: () => note('capture.withdraw'),
    },

    power: {
      onSuspend: (listener) => computerEvents.on('suspend', listener),
      onResume: (listener) => computerEvents.on('resume', listener),
      startDisplayBlocker() {
        displayBlockers.add(++displayBlockerCount);
        return displayBlockerCount;
      },
      stopDisplayBlocker: (id) => void displayBlockers.delete(id),
      isDisplayBlockerStarted: (id) => displayBlockers.has(id),
    },

    // Not a cipher, but nothing that was stored reads like the text either.
    keyStore: {
      isAvailable: isKeyStoreOpen,
      isLocked: () => computer.hasKeyStore && computer.isKeyStoreLocked,
      isMissing: () => !computer.hasKeyStore,
      async open({ mayAsk }) {
        note('keyStore.open', mayAsk);
        if (mayAsk && computer.opensKeyStore && computer.isKeyStoreLocked) {
          computer.isKeyStoreLocked = false;
          computerEvents.fire('key-store-opened');
        }
        return isKeyStoreOpen();
      },
      onOpened: (listener) => computerEvents.on('key-store-opened', listener),
      encrypt(text) {
        if (!isKeyStoreOpen()) throw new Error('There is no key store');
        return Uint8Array.from(Buffer.from(`key:${text}`), (byte) => byte ^ 0xa5);
      },
      decrypt(bytes) {
        const text = Buffer.from(bytes.map((byte) => byte ^ 0xa5)).toString();
        if (!isKeyStoreOpen() || !text.startsWith('key:')) throw new Error('Cannot decrypt');
        return text.slice('key:'.length);
      },
    },

    system: {
      async openAddress(address) {
        note('system.openAddress', address);
        if (computer.openAddressError) throw computer.openAddressError;
      },
      async openPath(path) {
        note('system.openPath', path);
        return computer.openPathError;
      },
      writeClipboard: async (text) => note('system.writeClipboard', text),
      clearLocalStorage: async () => note('system.clearLocalStorage'),
      clearCache: async () => note('system.clearCache'),
      onNetworkChange: (listener) => computerEvents.on('network-change', listener),
    },

    updates: {
      setFeed: (address) => note('updates.setFeed', address),
      async check() {
        note('updates.check');
        return valueOrFailure(computer.release);
      },
      download: async () => note('updates.download'),
      quitAndInstall(options) {
        note('updates.quitAndInstall', options);
        if (computer.installError) throw computer.installError;
        void quit();
      },
      on: (event, listener) => computerEvents.on(`update-${event}`, listener as never),
    },

    macos: {
      async askForMediaAccess(kind) {
        note('macos.askForMediaAccess', kind);
        return valueOrFailure(computer.mediaAccess);
      },
      screenCaptureStatus: () => computer.screenCaptureStatus,
      openScreenCaptureSettings: async () => note('macos.openScreenCaptureSettings'),
    },
  };
}

function createFakeTray(icon: TrayIcon): FakeTray {
  const events = createListeners<{ click: () => void; 'double-click': () => void }>();
  const tray = {
    icon,
    tooltip: '',
    menu: [] as TrayMenuEntry[],
    fire: events.fire,
    setTooltip(text: string) {
      tray.tooltip = text;
    },
    setMenu(entries: TrayMenuEntry[]) {
      tray.menu = entries;
    },
    onClick: (listener: () => void) => events.on('click', listener),
    onDoubleClick: (listener: () => void) => events.on('double-click', listener),
  };
  return tray;
}

function createFakeNotice(options: NoticeOptions): FakeNotice {
  const events = createListeners<{
    shown: () => void;
    click: () => void;
    close: () => void;
    failed: (error: Error) => void;
  }>();
  const notice = {
    options,
    state: 'created' as FakeNotice['state'],
    fire: events.fire as FakeNotice['fire'],
    show() {
      notice.state = 'shown';
      events.fire('shown');
    },
    close() {
      if (notice.state !== 'shown') return;
      notice.state = 'closed';
      events.fire('close');
    },
    on: events.on as FakeNotice['on'],
  };
  return notice;
}

function valueOrFailure<Value>(value: Value | Error): Value {
  if (value instanceof Error) throw value;
  return value;
}
