import type { ShellEvents } from '../engine/pagePackets';
import type { Connection } from './connection';

type NoticeEvent = ShellEvents['notice']['event'];

/**
 * Takes the place of the engine's notices: the shell shows them, so that a click also brings back a
 * window that is hidden.
 */
export function createNotificationClass(connection: Connection, isAllowed: boolean): object {
  const shown = new Map<string, (event: NoticeEvent) => void>();
  let permission: NotificationPermission = isAllowed ? 'granted' : 'default';

  connection.onShell('notice', ({ id, event }) => {
    shown.get(id)?.(event);
    if (event === 'close' || event === 'error') shown.delete(id);
  });

  return class Notification extends EventTarget {
    static get permission(): NotificationPermission {
      return permission;
    }

    static async requestPermission(): Promise<NotificationPermission> {
      permission = (await connection.askShell('permission', 'notifications'))
        ? 'granted'
        : 'denied';
      return permission;
    }

    onshow: ((event: Event) => void) | null = null;
    onclick: ((event: Event) => void) | null = null;
    onclose: ((event: Event) => void) | null = null;
    onerror: ((event: Event) => void) | null = null;

    readonly body: string;
    readonly silent: boolean;
    readonly icon: string;
    readonly data: unknown;
    readonly #id = crypto.randomUUID();

    constructor(
      readonly title: string,
      { body = '', silent, icon = '', data = null }: NotificationOptions = {},
    ) {
      super();
      this.body = body;
      this.silent = silent === true;
      this.icon = icon && new URL(icon, document.baseURI).href;
      this.data = data;
      const tell = (name: NoticeEvent) => {
        const event = new Event(name);
        this[`on${name}`]?.(event);
        this.dispatchEvent(event);
      };
      if (permission !== 'granted') {
        queueMicrotask(() => tell('error'));
        return;
      }
      shown.set(this.#id, tell);
      void connection.askShell('show-notice', {
        id: this.#id,
        title: String(title),
        body: this.body,
        silent: this.silent,
        icon: this.icon,
      });
    }

    close(): void {
      void connection.askShell('close-notice', this.#id);
    }
  };
}
