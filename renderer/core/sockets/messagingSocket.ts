import { logger } from '../log';
import { getDeviceId } from '../session/device';
import { getAuthToken, getSocketGuestToken } from '../session/tokenSlot';
import { callListener, type Listener } from './callListener';
import { type AppState, currentAppState, watchForeground } from './foreground';
import { MessagingConnection } from './messagingConnection';
import type { MeetingReadReceipt, MessagingClientEvents, MessagingEvents } from './messagingEvents';
import { OutgoingQueue } from './outgoingQueue';
import { isRelayed } from './relayedEvents';

const LONG_BACKGROUND_MS = 30_000;
const VERIFICATION_TIMEOUT_MS = 5000;

type ClientEvent = keyof MessagingClientEvents;

/** A notice of typing that comes late says something that is no longer true. */
const DROPPABLE: ClientEvent[] = [
  'meeting_typing',
  'meeting_stop_typing',
  'group_typing',
  'group_stop_typing',
  'typing',
  'stop_typing',
];

/** The window's line for messages, groups and meetings. What can't be sent now waits. */
class MessagingSocket {
  private readonly connection: MessagingConnection;
  private readonly listeners = new Map<keyof MessagingEvents, Listener<never>[]>();
  private readonly pendingEvents = new OutgoingQueue();

  constructor() {
    this.connection = new MessagingConnection({
      onConnect: () => this.connected(),
      onDisconnect: (reason) => this.relay('disconnect', { reason }),
      onError: (message) => this.relay('error', { message }),
      onEvent: (event, payload) => {
        logger.messages.log(`🔔🔔🔔 [MessagingSocket] EVENTO RECIBIDO: ${event}`);
        if (isRelayed(event)) this.relay(event, payload as never);
      },
    });
    watchForeground((state, backgroundMs) => this.foregroundChanged(state, backgroundMs));
  }

  /** Rejects with the reason. */
  connect(): Promise<void> {
    return this.connection.connect();
  }

  disconnect(): void {
    this.connection.disconnect();
  }

  /** After a sleep of the computer, or when the connection seems dead. Never rejects. */
  forceReconnect(): Promise<void> {
    return this.connection.forceReconnect();
  }

  isConnected(): boolean {
    return this.connection.isConnected;
  }

  async whenConnected(): Promise<void> {
    if (this.isConnected()) return;
    await new Promise<void>((resolve) => {
      const end = () => {
        this.off('connect', end);
        resolve();
      };
      this.on('connect', end);
    });
  }

  /** For how long; 0 without a connection. */
  connectedMs(): number {
    return this.connection.connectedMs;
  }

  getSocketId(): string | undefined {
    return this.connection.id;
  }

  /** Whether the service went on where the connection broke off: then nothing was missed. */
  laSesionSeRecupero(): boolean | undefined {
    return this.connection.isRecovered;
  }

  /** Then a message may get lost without a trace, also where the service believes that it went on. */
  isByRequests(): boolean {
    return this.connection.isByRequests;
  }

  /** A listener that is added twice is called twice. */
  on<Name extends keyof MessagingEvents>(
    event: Name,
    listener: Listener<MessagingEvents[Name]>,
  ): void {
    this.listeners.set(event, [...(this.listeners.get(event) ?? []), listener]);
  }

  off<Name extends keyof MessagingEvents>(
    event: Name,
    listener: Listener<MessagingEvents[Name]>,
  ): void {
    const listeners = this.listeners.get(event) ?? [];
    const first = listeners.indexOf(listener);
    this.listeners.set(
      event,
      listeners.filter((_listener, at) => at !== first),
    );
  }

  /** Sends at once, or as soon as there is a connection. */
  emit<Name extends ClientEvent>(event: Name, data: MessagingClientEvents[Name]): void {
    if (this.isConnected()) {
      logger.messaging.log(`📤 Emitiendo evento: ${event}`);
      this.connection.send(event, data);
    } else if (!DROPPABLE.includes(event)) {
      logger.messaging.warn(`[MessagingSocket] Sin conexión: ${event} pasa al buffer`);
      this.pendingEvents.add(event, data, getAuthToken() ?? getSocketGuestToken());
    }
  }

  sendMessage(message: MessagingClientEvents['send_message']): void {
    this.emit('send_message', message);
  }

  sendMessageDelivered(receipt: MessagingClientEvents['message_delivered']): void {
    this.emit('message_delivered', receipt);
  }

  sendMessageRead(receipt: MessagingClientEvents['message_read']): void {
    this.emit('message_read', receipt);
  }

  sendMeetingMessagesRead(receipt: MeetingReadReceipt): void {
    if (receipt.message_ids.length === 0) return;
    this.emit('message_read', { ...receipt, conversation_type: 'meeting' });
  }

  sendDeleteMessage(request: MessagingClientEvents['delete_message']): void {
    this.emit('delete_message', request);
  }

  sendTyping(targetId: string): void {
    this.emit('typing', { target_id: targetId });
  }

  sendStopTyping(targetId: string): void {
    this.emit('stop_typing', { target_id: targetId });
  }

  sendGroupTyping(notice: MessagingClientEvents['group_typing']): void {
    this.emit('group_typing', notice);
  }

  sendGroupStopTyping(notice: MessagingClientEvents['group_stop_typing']): void {
    this.emit('group_stop_typing', notice);
  }

  sendMeetingTyping(meetingId: string): void {
    this.emit('meeting_typing', { meeting_id: meetingId });
  }

  sendMeetingStopTyping(meetingId: string): void {
    this.emit('meeting_stop_typing', { meeting_id: meetingId });
  }

  private connected(): void {
    this.sendAppState(currentAppState());
    for (const { event, data } of this.pendingEvents.take(this.connection.token)) {
      this.connection.send(event, data);
    }
    this.relay('connect', {});
  }

  private foregroundChanged(state: AppState, backgroundMs: number): void {
    if (this.isConnected()) {
      this.sendAppState(state);
      if (state === 'background') return;
      this.connection.startHealthCheck();
      if (backgroundMs > LONG_BACKGROUND_MS) this.verifyConnectionAlive();
    } else if (state === 'foreground' && !this.connection.isConnecting) {
      logger.messaging.log(
        '[MessagingSocket] Volviendo al foreground sin conexión, reconectando...',
      );
      void this.forceReconnect();
    }
  }

  private sendAppState(state: AppState): void {
    this.connection.send('app_state_change', { state, device_id: getDeviceId() });
  }

  /** The service confirms the state of the window, when it still hears it. */
  private verifyConnectionAlive(): void {
    const end = () => {
      clearTimeout(timer);
      this.off('app_state_confirmed', end);
      this.off('disconnect', end);
    };
    const timer = setTimeout(() => {
      end();
      if (this.isConnected()) return;
      logger.messaging.warn('[MessagingSocket] Socket murió durante verificación, reconectando...');
      void this.forceReconnect();
    }, VERIFICATION_TIMEOUT_MS);
    this.on('app_state_confirmed', end);
    this.on('disconnect', end);
  }

  /** Over a copy: a listener may remove itself. */
  private relay<Name extends keyof MessagingEvents>(
    event: Name,
    payload: MessagingEvents[Name],
  ): void {
    const listeners = (this.listeners.get(event) ?? []) as Listener<MessagingEvents[Name]>[];
    for (const listener of listeners) {
      callListener(listener, payload, (error) =>
        logger.messaging.error(`[MessagingSocket] Un oyente de '${event}' ha fallado:`, error),
      );
    }
  }
}

export const messagingSocketService = new MessagingSocket();
