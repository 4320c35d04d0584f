import {
  decodePacket,
  type EventChannel,
  type Events,
  encodePacket,
  type MainPacket,
  type PagePacket,
} from '../bridge';
import type { ShellWindow, WindowEvents, WindowOptions } from './desktopShell';
import type { FakeComputer } from './fakeComputer';
import { createListeners } from './listeners';

export interface FakeWindow extends ShellWindow {
  readonly options: WindowOptions;
  /** What the main process sent to the page. */
  readonly sent: { channel: EventChannel; value: unknown }[];
  /** The values sent on one channel. */
  sentOn<Channel extends EventChannel>(channel: Channel): Events[Channel][];
  /** The query of each load. */
  readonly loads: Record<string, string>[];
  fire<Name extends keyof WindowEvents>(event: Name, ...args: Parameters<WindowEvents[Name]>): void;
  /** The window is gone without having been asked, as when the engine ends. */
  crash(): void;
  /** The page wants to leave for an address; answers whether it may. */
  navigate(address: string): boolean;
}

export function createFakeWindow(
  id: number,
  options: WindowOptions,
  computer: FakeComputer,
  pageOrigin: string,
  note: (name: string, ...args: unknown[]) => void,
): FakeWindow {
  const events = createListeners<WindowEvents>();
  const state = { visible: options.show, minimized: false, maximized: false, focused: false };
  let address = '';
  let closing: Promise<void> | undefined;
  let isDestroyed = false;

  function destroy(): void {
    if (isDestroyed) return;
    isDestroyed = true;
    events.fire('closed');
  }

  async function close(): Promise<void> {
    if (isDestroyed) return;
    let isRefused = false;
    events.fire('close', { refuse: () => (isRefused = options.canRefuseClose === true) });
    if (isRefused) return;
    await computer.beforeClose(window);
    destroy();
  }

  /** Nothing happens to a window that is gone. */
  function change(event: 'show' | 'hide' | 'minimize' | 'restore' | 'focus', apply: () => void) {
    if (isDestroyed) return;
    apply();
    events.fire(event);
    const isOnScreen = state.visible && !state.minimized;
    if (state.focused && !isOnScreen) window.fire('blur');
  }

  const window: FakeWindow = {
    id,
    options,
    sent: [],
    sentOn: (channel) =>
      window.sent.filter((event) => event.channel === channel).map(({ value }) => value) as never[],
    loads: [],
    fire(event, ...args) {
      if (event === 'blur') state.focused = false;
      events.fire(event, ...args);
    },
    crash: destroy,
    navigate(target) {
      let isAllowed = false;
      events.fire('navigate', { address: target, allow: () => (isAllowed = true) });
      return isAllowed;
    },

    async load(query = {}) {
      if (isDestroyed) throw new Error('The window is gone');
      window.loads.push(query);
      address = `${pageOrigin}/index.html?${new URLSearchParams(query)}`;
      events.fire('start-loading');
      await computer.beforeLoad(window);
      if (isDestroyed) throw new Error('The window closed while its page was loading');
    },
    reload() {
      note('window.reload', id);
      events.fire('start-loading');
    },
    openDevTools: () => note('window.openDevTools', id),
    address: () => address,
    send(channel, ...value) {
      if (isDestroyed) return;
      const event = overTheWire<MainPacket>({ kind: 'event', channel, value: value[0] });
      if (event.kind === 'event') window.sent.push({ channel, value: event.value });
    },

    show: () => change('show', () => (state.visible = true)),
    hide: () => change('hide', () => (state.visible = false)),
    minimize: () => change('minimize', () => (state.minimized = true)),
    maximize() {
      state.maximized = true;
    },
    restore: () =>
      change('restore', () => {
        if (state.minimized) state.minimized = false;
        else state.maximized = false;
      }),
    focus: () => change('focus', () => (state.focused = true)),
    close() {
      closing ??= close().finally(() => {
        closing = undefined;
      });
      return closing;
    },

    isDestroyed: () => isDestroyed,
    isVisible: () => state.visible,
    isMinimized: () => state.minimized,
    isMaximized: () => state.maximized,
    isFocused: () => state.focused,
    on: events.on,
  };
  return window;
}

/** What arrives at the other end of the bridge, and a failure for what cannot cross it. */
export function overTheWire<Packet extends PagePacket | MainPacket>(packet: Packet): Packet {
  const { text, attachments } = encodePacket(packet);
  return decodePacket<Packet>(text).open(attachments.map((bytes) => new Uint8Array(bytes)));
}
