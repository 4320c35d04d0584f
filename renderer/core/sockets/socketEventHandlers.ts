import i18next from 'i18next';
import type { Socket } from 'socket.io-client';
import { desktopApi, hasDesktop } from '../desktop';
import { handedIn } from '../handedIn';
import { withinTime } from '../helpers';
import { isolateText } from '../language';
import { logger } from '../log';
import { asRecord } from '../net';
import { callNoticeOf } from '../notices';
import type { CallServerEvents } from './callEvents';
import { callListener } from './callListener';
import type { SocketEventBus } from './socketEventBus';
import type { SocketEventFilter } from './socketEventFilter';

export type CallKind = 'audio' | 'video';

/** What tells a caller from a contact whose name they have taken. Never rejects. */
export const callerHandle = handedIn(
  async (_callerId: string, _name: string): Promise<string | undefined> => undefined,
);

/** A call must not ring unseen because the service is slow to say who calls. */
const HANDLE_WAIT_MS = 1000;
/** A notice has two lines or three: what comes after a longer name would not be seen. */
const LONGEST_NAME = 40;

interface Relay {
  /** Where it is logged; nowhere when absent. */
  log?: keyof typeof logger;
  /** Drops the same event of the same call for this long. */
  ignoreRepeatsForMs?: number;
  /** The desktop tells of the call, too. */
  notice?: (payload: Record<string, unknown>) => CallKind;
}

/** Everything that the service says over the calls socket. */
const RELAYS: Record<keyof CallServerEvents, Relay> = {
  incoming_call: { log: 'call', ignoreRepeatsForMs: 3000, notice: () => 'audio' },
  incoming_video_call: { log: 'video', ignoreRepeatsForMs: 3000, notice: () => 'video' },
  incoming_call_direct: {
    log: 'call',
    ignoreRepeatsForMs: 3000,
    notice: ({ video_enabled }) => (video_enabled === true ? 'video' : 'audio'),
  },
  call_ringing: { log: 'call' },
  call_answered: { log: 'call', ignoreRepeatsForMs: 3000 },
  call_rejected: { log: 'call' },
  call_ended: { log: 'call' },
  video_call_ended: { log: 'video' },
  call_error: { log: 'call' },
  translation_bot_ready: { log: 'translation' },
  translation_bot_error: { log: 'translation', ignoreRepeatsForMs: 5000 },
  call_translation_stopped: { log: 'translation' },
  translation_text: { log: 'translation' },
  remote_user_speaking: {},
  group_call_started: { log: 'group' },
  group_call_participant_joined: { log: 'group' },
  group_call_participant_left: { log: 'group' },
  group_call_ended: { log: 'group' },
  user_status_changed: { log: 'contacts' },
  online_users_list: { log: 'contacts' },
  user_blocked: { log: 'contacts' },
  user_unblocked: { log: 'contacts' },
  job_updated: { log: 'messaging' },
  'phone_call.status': {},
  'phone_number.notice': {},
};

/** As a notice shows it: a stranger's stands with what tells them from a contact. Never rejects. */
export async function nameOfCaller(call: Record<string, unknown>): Promise<string> {
  const name = String(call.caller_username ?? '');
  // An ordinary telephone.
  if (call.kind === 'phone_number') return name;
  const asked = callerHandle(String(call.caller_id ?? ''), name);
  const handle = await withinTime(asked, HANDLE_WAIT_MS).catch(() => undefined);
  if (!handle) return name;
  const letters = Array.from(name);
  const isLong = letters.length > LONGEST_NAME;
  const shown = isLong ? `${letters.slice(0, LONGEST_NAME).join('')}…` : name;
  return `${isolateText(shown)} · ${isolateText(handle)}`;
}

/** Passes the service's events on to the window's listeners. */
export class SocketEventHandlers {
  private socket: Socket | null = null;
  private readonly handlers = new Map<string, (payload: unknown) => void>();

  constructor(
    private readonly bus: SocketEventBus,
    private readonly filter: SocketEventFilter,
  ) {}

  setSocket(socket: Socket): void {
    this.removeAllListeners();
    this.socket = socket;
    for (const event of Object.keys(RELAYS) as (keyof CallServerEvents)[]) {
      const relay = (payload: unknown) => this.relay(event, payload);
      const handler = (payload: unknown) =>
        callListener(relay, payload, (error) =>
          logger.socket.error(`[Socket] "${event}" reventó con un payload inesperado:`, error),
        );
      this.handlers.set(event, handler);
      socket.on(event, handler);
    }
  }

  removeAllListeners(): void {
    for (const [event, handler] of this.handlers) this.socket?.off(event, handler);
    this.handlers.clear();
    this.socket = null;
  }

  /** For who needn't know whether it could be shown. */
  tellOfIncomingCall(call: unknown, kind?: CallKind): void {
    this.showIncomingCallNotification(asRecord(call), kind).catch((error) =>
      logger.call.warn('No se pudo avisar de la llamada entrante:', error),
    );
  }

  /** The main process brings the main window forward. A page without it tells of the call itself. */
  async showIncomingCallNotification(
    call: Record<string, unknown>,
    kind: CallKind = 'audio',
  ): Promise<void> {
    const callerName = await nameOfCaller(call);
    const title = i18next.t(
      kind === 'video' ? 'incomingCall.incomingVideoCall' : 'incomingCall.title',
    );
    const body = i18next.t('incomingCall.callsYou', { username: callerName });
    if (hasDesktop()) {
      const caller = call.kind === 'phone_number' ? call.caller_username : call.caller_id;
      const about = callNoticeOf(String(caller ?? ''));
      await desktopApi.showIncomingCall({ callerName, callType: kind, title, body, about });
    } else if ('Notification' in window && Notification.permission === 'granted') {
      new Notification(title, { body, requireInteraction: true });
    }
  }

  private relay(event: keyof CallServerEvents, payload: unknown): void {
    const { log, ignoreRepeatsForMs, notice } = RELAYS[event];
    const fields = asRecord(payload);
    const key = `${event}_${fields.call_session_id}`;
    if (ignoreRepeatsForMs && this.filter.isDuplicate(key, ignoreRepeatsForMs)) return;
    if (log) logger[log].log(`[Socket] ${event}`);
    this.bus.emit(event, payload as never);
    if (notice) this.tellOfIncomingCall(fields, notice(fields));
  }
}
