import { logger } from '../log';
import type { CallEvents } from './callEvents';
import { callListener, type Listener } from './callListener';

/** The window's own listeners. They outlive the connections. */
export class SocketEventBus {
  private readonly listeners = new Map<keyof CallEvents, Set<Listener<never>>>();

  on<Name extends keyof CallEvents>(event: Name, listener: Listener<CallEvents[Name]>): void {
    const listeners = this.listeners.get(event) ?? new Set();
    this.listeners.set(event, listeners.add(listener));
  }

  off<Name extends keyof CallEvents>(event: Name, listener: Listener<CallEvents[Name]>): void {
    const listeners = this.listeners.get(event);
    listeners?.delete(listener);
    if (listeners?.size === 0) this.listeners.delete(event);
  }

  emit<Name extends keyof CallEvents>(event: Name, payload: CallEvents[Name]): void {
    const listeners = [...(this.listeners.get(event) ?? [])] as Listener<CallEvents[Name]>[];
    for (const listener of listeners) {
      callListener(listener, payload, (error) =>
        logger.socket.error(`Error en listener de ${event}:`, error),
      );
    }
  }
}
