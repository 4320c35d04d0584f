import type { Remover } from '../desktopShell';

/** The X display that this process has its windows on, seen from outside the engine. */
export interface WindowSystem {
  /** What the engine needs as its environment variable `DISPLAY`. */
  readonly display: string;
  /** A display that nobody sees, which was started for this process and ends with it. */
  readonly isVirtual: boolean;
  /**
   * Resolves with the next window that the engine opens, about when it is on the screen. Call this in
   * the same turn as the engine is told to open it, and for one window at a time. A `hidden` one is
   * caught before it can be seen, and never shows until `show()`.
   * Rejects when the signal aborts and when the display is gone; it has no time limit of its own.
   */
  expectWindow(options: {
    /** Process id of the running engine, also where a second start hands the window over to it. */
    enginePid: number;
    hidden: boolean;
    signal?: AbortSignal;
  }): Promise<NativeWindow>;
  /** The display went away under the process, as at the end of the desktop session. */
  onLost(listener: () => void): Remover;
  /** Lets go of the display; a virtual one ends. */
  close(): Promise<void>;
}

/**
 * One window of the engine. Each call is carried out in the order of calling; its promise resolves when
 * the window manager has done it, or when the window is gone, and never rejects.
 */
export interface NativeWindow {
  /** The X window's id. Dialogs take it as their parent in the form `x11:` with the id in hex. */
  readonly id: number;
  readonly isDestroyed: boolean;
  /** Shown and not hidden; a minimised window counts as visible. */
  readonly isVisible: boolean;
  readonly isMinimized: boolean;
  readonly isMaximized: boolean;
  readonly isFocused: boolean;

  /** Raises the window as well. Afterwards the page needs `Page.bringToFront` to know its focus. */
  show(): Promise<void>;
  hide(): Promise<void>;
  minimize(): Promise<void>;
  maximize(): Promise<void>;
  /** From minimised, otherwise from maximised, back to the size before. */
  restore(): Promise<void>;
  /** Raises the window and gives it the keyboard. */
  focus(): Promise<void>;
  setMinSize(width: number, height: number): Promise<void>;
  /** The pressed mouse button moves the window from now on, as if it held the title bar. */
  startMove(): Promise<void>;

  on<Name extends keyof NativeWindowEvents>(
    event: Name,
    listener: NativeWindowEvents[Name],
  ): Remover;
}

export interface NativeWindowEvents {
  show: () => void;
  hide: () => void;
  minimize: () => void;
  restore: () => void;
  /** After a restore the page may not know it: when `document.hasFocus()` is false, bring it to front. */
  focus: () => void;
  blur: () => void;
  /** Comes once, after which no other event comes. */
  destroyed: () => void;
}
