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

let currentSocket: WebSocket | null = null;

export interface SocketListeners {
  /** Gets the function that sends one frame. */
  open(send: (data: string | Uint8Array) => void): void;
  message(data: string | ArrayBuffer): void;
  close(): void;
}

export function openSocket(address: string, protocol: string, listeners: SocketListeners): void {
  const socket = new Socket(address, protocol);
  currentSocket = socket;
  setBinaryType(socket, 'arraybuffer');
  listenTo(socket, 'open', () => listeners.open((data) => sendOver(socket, data)));
  listenTo(socket, 'message', (event: Event) => listeners.message(dataOf(event)));
  listenTo(socket, 'close', listeners.close);
}

/**
 * While an event is handled, `window.event` shows it to everyone, and with it its target. That would be
 * the connection whenever a page gets an answer. An extra task for each message would hide it as well,
 * but takes half as long again as the message itself.
 */
export function hideSocketEvents(): void {
  const currentEvent = unbound(accessorOf(window, 'event').get);
  const targetOf = unbound(accessorOf(Event.prototype, 'target').get);
  Object.defineProperty(window, 'event', {
    get() {
      const event: Event | undefined = currentEvent(window);
      return event && targetOf(event) === currentSocket ? undefined : event;
    },
    set() {},
    enumerable: true,
  });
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
