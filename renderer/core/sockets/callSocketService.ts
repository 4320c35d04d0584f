import { logger } from '../log';
import type { CallClientEvents, CallEvents, Presence } from './callEvents';
import type { Listener } from './callListener';
import { CallSocketConnection } from './callSocketConnection';
import { SocketCallEmitters } from './socketCallEmitters';
import { SocketEventBus } from './socketEventBus';
import { SocketEventFilter } from './socketEventFilter';
import { type CallKind, SocketEventHandlers } from './socketEventHandlers';

/** The window's connection for calls and presence. What can't be sent now is dropped. */
class CallSocketService {
  private readonly bus = new SocketEventBus();
  private readonly emitters = new SocketCallEmitters();
  private readonly handlers = new SocketEventHandlers(this.bus, new SocketEventFilter());
  private readonly connection: CallSocketConnection;

  constructor() {
    const { bus, emitters, handlers } = this;
    this.connection = new CallSocketConnection({ bus, handlers, emitters });
  }

  /** Answers whether it is connected; never rejects. */
  connect(): Promise<boolean> {
    return this.connection.connect();
  }

  disconnect(): void {
    this.connection.disconnect();
  }

  /** After a sleep of the computer, or when a connection seems dead. */
  forceReconnect(): Promise<boolean> {
    return this.connection.forceReconnect();
  }

  isConnected(): boolean {
    return this.connection.isConnected();
  }

  getSocketId(): string | undefined {
    return this.connection.getSocketId();
  }

  /** A listener counts once, however often it is added. */
  on<Name extends keyof CallEvents>(event: Name, listener: Listener<CallEvents[Name]>): void {
    this.bus.on(event, listener);
  }

  off<Name extends keyof CallEvents>(event: Name, listener: Listener<CallEvents[Name]>): void {
    this.bus.off(event, listener);
  }

  /** For a call that no event told of: those have their notice already. */
  tellOfIncomingCall(call: unknown, kind: CallKind): void {
    this.handlers.tellOfIncomingCall(call, kind);
  }

  async setUserOnline(): Promise<void> {
    if (!this.isConnected()) await this.connect();
    if (this.emitters.emitUserOnline()) logger.socket.log('Usuario marcado como online');
  }

  setUserOffline(): void {
    this.emitters.emitUserOffline();
  }

  anunciarLaPresencia(presence: Presence): void {
    this.emitters.anunciarLaPresencia(presence);
  }

  emitUserSpeaking(state: CallClientEvents['user_speaking']): void {
    this.emitters.emitUserSpeaking(state);
  }

  /** Answered by `online_users_list`. */
  requestOnlineUsers(): void {
    this.emitters.requestOnlineUsers();
  }
}

export const callSocketService = new CallSocketService();
