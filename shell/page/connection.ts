import {
  decodePacket,
  type EventChannel,
  encodePacket,
  type Frames,
  type IncomingPacket,
  type MainPacket,
  type MessageChannel,
  type PagePacket,
  type RequestChannel,
} from '../../bridge';
import {
  BRIDGE_PATH,
  MAX_PACKET_BYTES,
  type ShellEvents,
  type ShellRequests,
} from '../engine/pagePackets';
import { hideSocketEvents, openSocket } from './safeSocket';

/** The page's end of the bridge to the main process. */
export interface Connection {
  request(channel: RequestChannel, args: unknown[]): Promise<unknown>;
  tell(channel: MessageChannel, value: unknown): void;
  on(channel: EventChannel, listener: (value: unknown) => void): () => void;
  askShell<Name extends keyof ShellRequests>(
    name: Name,
    ...value: Parameters<ShellRequests[Name]>
  ): Promise<ReturnType<ShellRequests[Name]>>;
  onShell<Name extends keyof ShellEvents>(
    name: Name,
    listener: (value: ShellEvents[Name]) => void,
  ): void;
}

interface PendingAnswer {
  resolve: (value: unknown) => void;
  reject: (error: Error) => void;
}

/** Only a frame that the main process refuses ends a connection; then there has to be a new one. */
const NEXT_TRY_MS = 100;

export function connect(secret: string): Connection {
  const pending = new Map<number, PendingAnswer>();
  const listeners = new Set<{ name: string; call: (value: never) => void }>();
  /** Packed when they were sent, since the page may change what it has handed over. */
  const outbox: Frames[] = [];
  /** Events that nobody listened to while the page's scripts were still loading. */
  let early: { name: string; value: unknown }[] | null = [];
  let sendFrame: ((data: string | Uint8Array) => void) | null = null;
  let lastId = 0;
  hideSocketEvents();
  open();
  addEventListener('load', () => {
    early = null;
  });

  function open(): void {
    openSocket(`ws://${location.host}${BRIDGE_PATH}`, secret, {
      open(send) {
        sendFrame = send;
        for (const frames of outbox.splice(0)) transmit(frames);
      },
      message: createReader(receive),
      close() {
        sendFrame = null;
        for (const { reject } of pending.values()) reject(new Error('The connection was lost'));
        pending.clear();
        outbox.length = 0;
        setTimeout(open, NEXT_TRY_MS);
      },
    });
  }

  function send(packet: PagePacket): void {
    const frames = encodePacket(packet);
    const size = frames.attachments.reduce((sum, bytes) => sum + bytes.length, frames.text.length);
    if (size > MAX_PACKET_BYTES) throw new RangeError('Too much for one call');
    if (sendFrame) transmit(frames);
    else outbox.push(frames);
  }

  function transmit({ text, attachments }: Frames): void {
    sendFrame?.(text);
    for (const bytes of attachments) sendFrame?.(bytes);
  }

  function receive(packet: MainPacket): void {
    switch (packet.kind) {
      case 'answer':
      case 'failure': {
        const answer = pending.get(packet.id);
        pending.delete(packet.id);
        if (packet.kind === 'answer') answer?.resolve(packet.value);
        else answer?.reject(new Error(packet.error));
        return;
      }
      case 'event':
        deliver(`event ${packet.channel}`, packet.value);
        return;
      case 'shell':
        deliver(`shell ${packet.name}`, packet.value);
    }
  }

  function deliver(name: string, value: unknown): void {
    const interested = [...listeners].filter((listener) => listener.name === name);
    if (interested.length === 0) early?.push({ name, value });
    for (const listener of interested) callSafely(listener.call, value);
  }

  function listen(name: string, call: (value: never) => void): () => void {
    const listener = { name, call };
    listeners.add(listener);
    const missed = early?.filter((event) => event.name === name) ?? [];
    early = early?.filter((event) => event.name !== name) ?? null;
    // Not before the subscriber has got its remover.
    for (const { value } of missed) queueMicrotask(() => callSafely(call, value));
    return () => listeners.delete(listener);
  }

  function ask(packetOf: (id: number) => PagePacket): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = ++lastId;
      send(packetOf(id));
      pending.set(id, { resolve, reject });
    });
  }

  return {
    request: (channel, args) => ask((id) => ({ kind: 'request', id, channel, args })),
    tell: (channel, value) => send({ kind: 'message', channel, value }),
    on: (channel, listener) => listen(`event ${channel}`, listener),
    askShell: (name, ...[value]) =>
      ask((id) => ({ kind: 'shell', id, name, value })) as Promise<never>,
    onShell: (name, listener) => void listen(`shell ${name}`, listener),
  };
}

/** One subscriber's failure keeps nothing from the others. */
function callSafely(call: (value: never) => void, value: unknown): void {
  try {
    call(value as never);
  } catch (error) {
    reportError(error);
  }
}

/** Puts the frames of one packet together again. */
function createReader(receive: (packet: MainPacket) => void): (data: string | ArrayBuffer) => void {
  let packet: IncomingPacket<MainPacket> | null = null;
  let attachments: Uint8Array[] = [];
  return (data) => {
    if (typeof data === 'string') {
      packet = decodePacket<MainPacket>(data);
      attachments = [];
    } else {
      attachments.push(new Uint8Array(data));
    }
    if (packet && attachments.length === packet.attachmentCount) receive(packet.open(attachments));
  };
}
