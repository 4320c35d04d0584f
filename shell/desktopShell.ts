import type {
  DownloadProgress,
  EventChannel,
  Events,
  MessageChannel,
  Messages,
  ReleaseInfo,
  RequestChannel,
  Requests,
  UpdateFailureReason,
} from '../bridge';

/**
 * Everything that Tavio needs of the desktop it runs on. The main process receives one of these and
 * reaches the computer in no other way, so that a fake can take its place.
 */
export interface DesktopShell {
  /** What only exists on macOS or Windows stays behind a test of this. */
  readonly platform: 'linux' | 'darwin' | 'win32';
  readonly app: AppControl;
  readonly windows: WindowControl;
  readonly ipc: IpcControl;
  readonly tray: TrayControl;
  readonly notices: NoticeControl;
  readonly attention: AttentionControl;
  readonly dialogs: DialogControl;
  readonly permissions: PermissionControl;
  readonly capture: CaptureControl;
  readonly power: PowerControl;
  readonly keyStore: KeyStore;
  readonly system: SystemControl;
  readonly updates: UpdateClient;
  readonly macos: MacosControl;
}

/** Ends the subscription that returned it; calling it again does nothing more. */
export type Remover = () => void;

export interface AppControl {
  readonly isPackaged: boolean;
  readonly isStoreBuild: boolean;
  readonly version: string;
  readonly paths: AppPaths;
  /** The command line that started this process, without the program and the script. */
  readonly args: readonly string[];
  hostName(): string;

  /** Resolves once windows can be created. */
  whenReady(): Promise<void>;
  /** Runs the before-quit listeners in order, closes the windows, and ends the process. */
  quit(): void;
  /** Ends the process at once, without asking any listener. */
  exit(code: number): void;
  /** The system's own quit, such as the end of the desktop session, takes the same road. */
  onBeforeQuit(listener: () => void): Remover;
  /** The process outlives its windows unless a listener quits. */
  onWindowAllClosed(listener: () => void): Remover;
  /** macOS: a click on the dock icon. */
  onActivate(listener: () => void): Remover;

  /** False when another running instance holds it; that one then gets this process's arguments. */
  requestSingleInstanceLock(): Promise<boolean>;
  onSecondInstance(listener: (args: string[]) => void): Remover;
  /** Makes `program` with `args` the desktop's handler of links with this scheme. */
  registerScheme(scheme: string, program: string, args: readonly string[]): void;
  /** macOS: the system asks for a link of a registered scheme. */
  onOpenUrl(listener: (link: string) => void): Remover;

  /** Windows: groups the windows in the taskbar and names the notices. */
  setAppIdentity(identity: string): void;
  removeMenu(): void;
  /** An audio file takes the place of the microphone, and media is granted without a prompt. */
  setFakeMicrophone(audioFile: string): void;
  /** Where the application starts when the person logs in (macOS and Windows). */
  readonly loginItem: LoginItem;
}

export interface AppPaths {
  userData: string;
  temp: string;
  home: string;
  resources: string;
  /** The folder from which the windows' page is served. */
  pages: string;
  executable: string;
  /** The script that the executable runs. */
  mainScript: string;
}

export interface LoginItem {
  read(): {
    openAtLogin: boolean;
    /** Such as "requires-approval". */
    status?: string;
    wasOpenedAtLogin: boolean;
    wasOpenedAsHidden: boolean;
  };
  write(settings: { openAtLogin: boolean; args: string[] }): void;
}

export interface WindowOptions {
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  title?: string;
  /** Not shown at creation; its page loads and runs all the same. */
  show: boolean;
  background?: string;
  hiddenTitleBar?: boolean;
  /** False keeps timers and drawing at full rate while the window is hidden or behind others. */
  throttle?: boolean;
  /** The window's close can be refused by a `close` listener, and the window be hidden instead. */
  canRefuseClose?: boolean;
}

export interface WindowControl {
  /** Address that every page of the application begins with, without a trailing slash. */
  readonly pageOrigin: string;
  /** Starts the engine when it is not running. Answers at once; the window appears as soon as it can. */
  create(options: WindowOptions): ShellWindow;
  /** Every window that is not destroyed. */
  all(): ShellWindow[];
}

export interface ShellWindow {
  readonly id: number;
  /** Loads the application's page. Rejects when the page cannot be loaded or the window is gone. */
  load(query?: Record<string, string>): Promise<void>;
  reload(): void;
  openDevTools(): void;
  /** Address of the page, empty before the first one. */
  address(): string;
  /** Reaches the page even while it is still loading its scripts. Dropped once the window is gone. */
  send<Channel extends EventChannel>(
    channel: Channel,
    ...value: Events[Channel] extends undefined ? [] : [value: Events[Channel]]
  ): void;

  show(): void;
  hide(): void;
  /** A hidden one gets its place among the minimised without being seen. */
  minimize(): void;
  maximize(): void;
  /** From minimised or maximised back to the size before. */
  restore(): void;
  /** Who has pressed a notice wants the window: such a wish insists where the desktop is busy. */
  focus(options?: { insists: boolean }): void;
  /** Resolves when the window has closed, after its `closed` event, or when the close was refused. */
  close(): Promise<void>;

  isDestroyed(): boolean;
  isVisible(): boolean;
  isMinimized(): boolean;
  isMaximized(): boolean;
  isFocused(): boolean;

  on<Name extends keyof WindowEvents>(event: Name, listener: WindowEvents[Name]): Remover;
}

export interface WindowEvents {
  /** The close can be refused only where the window was created so. */
  close: (request: { refuse(): void }) => void;
  /** Comes once, by whatever cause the window went, the end of the engine included. */
  closed: () => void;
  show: () => void;
  hide: () => void;
  minimize: () => void;
  restore: () => void;
  focus: () => void;
  blur: () => void;
  /** The page begins to load, on a reload too. */
  'start-loading': () => void;
  /** The page wanted another window. It never gets one. */
  'new-window': (address: string) => void;
  /** The page wants to leave for another address; it stays unless a listener allows it. */
  navigate: (navigation: { address: string; allow(): void }) => void;
}

export interface IpcControl {
  /** A failure of the handler, or a channel without one, rejects the page's call. */
  handle<Channel extends RequestChannel>(channel: Channel, handler: RequestHandler<Channel>): void;
  on<Channel extends MessageChannel>(
    channel: Channel,
    listener: (sender: ShellWindow, value: Messages[Channel]) => void,
  ): void;
  /** A page's uncaught errors and unhandled rejections, from its first script on. */
  onPageReport(listener: (sender: ShellWindow, report: PageReport) => void): Remover;
}

/**
 * A page hands over an error that it caught itself with the platform's own `reportError(error)`; a
 * record `contexts` on that error comes along.
 */
export interface PageReport {
  kind: 'error' | 'unhandled-rejection';
  /** Such as "TypeError". */
  name: string;
  message: string;
  /** As the engine writes it, empty for what was thrown and is no error. */
  stack: string;
  /** Address of the page. */
  address: string;
  contexts?: Record<string, Record<string, unknown>>;
}

/** Arguments come from a page: their types are what it should send, not what it must have sent. */
export type RequestHandler<Channel extends RequestChannel> = (
  sender: ShellWindow,
  ...args: Parameters<Requests[Channel]>
) => ReturnType<Requests[Channel]> | Promise<ReturnType<Requests[Channel]>>;

export interface TrayControl {
  /** Without a place for tray icons on this desktop, nothing appears and nothing fails. */
  create(icon: TrayIcon): Tray;
  /** Whether the desktop has such a place now. */
  isThere(): Promise<boolean>;
  /** Called as soon as it has one, which after a login may be later. */
  onThere(listener: () => void): Remover;
}

/** A picture file, scaled to 16 x 16. Template pictures are tinted by the macOS menu bar. */
export interface TrayIcon {
  /** Without one the shell draws a picture of its own. */
  path?: string;
  isTemplate: boolean;
}

export interface Tray {
  setTooltip(text: string): void;
  setMenu(entries: TrayMenuEntry[]): void;
  onClick(listener: () => void): Remover;
  onDoubleClick(listener: () => void): Remover;
}

export type TrayMenuEntry = { label: string; click: () => void } | 'separator';

export interface NoticeControl {
  isSupported(): boolean;
  create(notice: NoticeOptions): Notice;
  /** Withdraws all that are shown, those of the pages too. Answers how many, once the desktop knows. */
  closeAll(): Promise<number>;
}

export interface NoticeOptions {
  title: string;
  body: string;
  silent: boolean;
  /** An earlier one about the same, for desktops that show the next one only in its place. It closes then. */
  inPlaceOf?: Notice;
  /** Somebody waits: it shows also where the person wants no notices for now. */
  isUrgent?: boolean;
  /** Path of a picture file. */
  icon?: string;
  /** What a click does, in words: some Linux desktops show it as a button. */
  openLabel?: string;
}

export interface Notice {
  show(): void;
  /** Harmless for one that the desktop has already withdrawn. */
  close(): void;
  /** It is "shown" once the desktop has taken it. */
  on(event: 'shown' | 'click' | 'close', listener: () => void): Remover;
  on(event: 'failed', listener: (error: Error) => void): Remover;
}

/** All of it does nothing on Linux. */
export interface AttentionControl {
  setDockBadge(text: string): void;
  bounceDock(kind: 'critical' | 'informational'): void;
  showDockIcon(): Promise<void>;
  flashTaskbar(window: ShellWindow, on: boolean): void;
  setTaskbarOverlay(window: ShellWindow, picture: string | null, description: string): void;
}

export interface DialogControl {
  /** The chosen paths, or null when the person cancelled. */
  open(
    parent: ShellWindow,
    options: { filters: FileFilter[]; multiple: boolean },
  ): Promise<string[] | null>;
  save(
    parent: ShellWindow,
    options: { defaultName: string; filters: FileFilter[] },
  ): Promise<string | null>;
}

export interface FileFilter {
  name: string;
  /** Without a dot; "*" for every file. */
  extensions: string[];
}

export type PermissionRule = (permission: string, pageAddress: string | null) => boolean;

export interface PermissionControl {
  /** Both count for every window; without a rule everything is refused. */
  setRequestRule(rule: PermissionRule): void;
  setCheckRule(rule: PermissionRule): void;
}

export interface CaptureSource {
  /** Ids of screens begin with "screen:". */
  id: string;
  name: string;
  /** PNG data address, empty when there is no picture of it. */
  thumbnail: string;
  /** PNG data address. */
  appIcon?: string;
}

export interface CaptureControl {
  /** Thumbnails are this large at most; a size of 0 leaves them out, which is much faster. */
  sources(options: { width: number; height: number; icons: boolean }): Promise<CaptureSource[]>;
  /** The page asks to capture. One source is granted, or the page sees "NotAllowedError". */
  setRequestHandler(handler: (frameAddress: string | null) => Promise<CaptureSource | null>): void;
  /** Nobody waits any more for what the person is choosing in the desktop's own dialog: it closes. */
  withdraw(): void;
}

export interface PowerControl {
  onSuspend(listener: () => void): Remover;
  onResume(listener: () => void): Remover;
  /** Keeps the display from sleeping until it is stopped. */
  startDisplayBlocker(): number;
  stopDisplayBlocker(id: number): void;
  isDisplayBlockerStarted(id: number): boolean;
}

/** Answers at once, so that requests which need it stay in order. */
export interface KeyStore {
  isAvailable(): boolean;
  /** There is one, which the person has not opened yet: what it encrypted can't be read now, and is not lost. */
  isLocked(): boolean;
  /** It is switched off, or there is none; one that may only be starting isn't missing yet. */
  isMissing(): boolean;
  /** Looks again, and may let the desktop ask the person. Answers whether it is available then. */
  open(options: { mayAsk: boolean }): Promise<boolean>;
  /** Called once, when a locked one has opened. */
  onOpened(listener: () => void): Remover;
  encrypt(text: string): Uint8Array;
  /** Fails when the bytes were encrypted with another key or are damaged. */
  decrypt(bytes: Uint8Array): string;
}

export interface SystemControl {
  /** Rejects when no program took the address. */
  openAddress(address: string): Promise<void>;
  /** The error's text, empty on success. */
  openPath(path: string): Promise<string>;
  writeClipboard(text: string): Promise<void>;
  /** Removes the pages' local storage from the disk, and nothing else. */
  clearLocalStorage(): Promise<void>;
  /** Removes from the disk what the pages have fetched, pictures of people above all. */
  clearCache(): Promise<void>;
  /** The computer goes out by another network than before; not when it merely loses one. */
  onNetworkChange(listener: () => void): Remover;
}

export interface UpdateClient {
  /** From then on an available release is downloaded by itself and installed on quitting. */
  setFeed(address: string): void;
  check(): Promise<ReleaseInfo | undefined>;
  download(): Promise<void>;
  /** Fails at once when no update waits. */
  quitAndInstall(options: { silent: boolean; restart: boolean }): void;
  on<Name extends keyof UpdateEvents>(event: Name, listener: UpdateEvents[Name]): Remover;
}

export interface UpdateEvents {
  checking: () => void;
  available: (release: ReleaseInfo) => void;
  'not-available': (release: ReleaseInfo) => void;
  progress: (progress: DownloadProgress) => void;
  downloaded: (release: ReleaseInfo) => void;
  error: (error: Error & { reason?: UpdateFailureReason }) => void;
}

/** Nothing here is called on other systems. */
export interface MacosControl {
  askForMediaAccess(kind: 'microphone' | 'camera'): Promise<boolean>;
  screenCaptureStatus(): string;
  openScreenCaptureSettings(): Promise<void>;
}
