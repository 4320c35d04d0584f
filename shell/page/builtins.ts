/**
 * What the connection needs of the platform, taken before the page's own scripts run. A page that later
 * replaces a prototype's function would otherwise be handed the connection as its `this`.
 */

export const BridgeSocket = WebSocket;

export const BridgeWorker = Worker;

export const sendFrame = unbound(WebSocket.prototype.send);

export const listenTo = unbound(EventTarget.prototype.addEventListener);

export const dataOf = unboundGetter<MessageEvent, string | ArrayBuffer>(
  MessageEvent.prototype,
  'data',
);

/**
 * Runs the callback in a task of its own. While an event of the connection is handled, `window.event`
 * shows it to everyone, and with it the connection.
 */
export const runOutsideOfEvents: (callback: () => void) => void = (() => {
  const { scheduler } = globalThis;
  const postTask = scheduler.postTask.bind(scheduler);
  return (callback) => void postTask(callback, { priority: 'user-blocking' });
})();

/** Tells of an error as if nobody had caught it. */
export const tellError = globalThis.reportError.bind(globalThis);

/** `method.call`, safe from a later change of `call` itself. */
function unbound<This, Args extends unknown[], Result>(
  method: (this: This, ...args: Args) => Result,
): (self: This, ...args: Args) => Result {
  return Function.prototype.call.bind(method) as (self: This, ...args: Args) => Result;
}

function unboundGetter<Owner, Value>(prototype: Owner, name: keyof Owner): (self: Owner) => Value {
  const getter = Object.getOwnPropertyDescriptor(prototype, name)?.get;
  if (!getter) throw new TypeError(`No such property: ${String(name)}`);
  return unbound(getter as (this: Owner) => Value);
}
