/**
 * A connection that stays out of the page's reach. What it needs of the platform is taken before the
 * page's own scripts run: one that later replaces a function of a prototype would otherwise be handed
 * the connection as its `this`.
 */
const Socket = WebSocket;
const { prototype } = WebSocket;
const sendOver = unbound(prototype.send);
const listenTo = unbound(EventTarget.prototype.addEventListener);
const setBinaryType = unbound(accessorOf(prototype, 'binaryType').set);
const dataOf = unbound(accessorOf(MessageEvent.prototype, 'data').get);
const postTask = scheduler.postTask.bind(scheduler);

export interface SocketListeners {
  /** Gets the function that sends one frame. */
  open(send: (data: string | Uint8Array) => void): void;
  message(data: string | ArrayBuffer): void;
  close(): void;
}

export function openSocket(address: string, protocol: string, listeners: SocketListeners): void {
  const socket = new Socket(address, protocol);
  setBinaryType(socket, 'arraybuffer');
  listenTo(socket, 'open', () => {
    runOutsideOfEvents(() => listeners.open((data) => sendOver(socket, data)));
  });
  listenTo(socket, 'message', (event: Event) => {
    const data = dataOf(event);
    runOutsideOfEvents(() => listeners.message(data));
  });
  listenTo(socket, 'close', () => runOutsideOfEvents(listeners.close));
}

/**
 * Runs the callback in a task of its own, in the order of calling. While an event of the connection is
 * handled, `window.event` shows it to everyone, and with it the connection.
 */
export function runOutsideOfEvents(callback: () => void): void {
  void postTask(callback, { priority: 'user-blocking' });
}

// biome-ignore lint/suspicious/noExplicitAny: the platform's functions take what they take
type Method = (this: any, ...args: any[]) => any;

/** `method.call`, safe from a later change of `call` itself. */
function unbound(method: Method): (self: object, ...args: unknown[]) => never {
  return Function.prototype.call.bind(method) as (self: object, ...args: unknown[]) => never;
}

function accessorOf(owner: object, name: string): { get: Method; set: Method } {
  return Object.getOwnPropertyDescriptor(owner, name) as { get: Method; set: Method };
}
