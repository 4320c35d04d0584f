import type { WebSocket } from 'ws';
import {
  decodePacket,
  encodePacket,
  type IncomingPacket,
  type MainPacket,
  type PagePacket,
} from '../../bridge';
import { MAX_PACKET_BYTES } from './pagePackets';

/** Sends one answer to the page that asked; when that page has gone, nobody waits for it. */
export type Reply = (packet: MainPacket) => void;

/** The main process's end of one window's bridge, over all pages that the window loads. */
export interface PageConnection {
  /** A new page of the window has connected. It takes the place of the one before. */
  connect(socket: WebSocket): void;
  /** Keeps the packet until a page connects when there is none. */
  send(packet: MainPacket): void;
  /** Ends the connection for good. */
  close(): void;
}

export function createPageConnection(
  receive: (packet: PagePacket, reply: Reply) => void,
): PageConnection {
  let current: WebSocket | null = null;
  let isClosed = false;
  const waiting: MainPacket[] = [];

  return {
    connect(socket) {
      if (isClosed) {
        socket.terminate();
        return;
      }
      current = socket;
      const reply: Reply = (packet) => {
        if (socket.readyState === socket.OPEN) transmit(socket, packet);
      };
      const read = createPacketReader((packet) => receive(packet, reply));
      socket.on('message', (data, isBinary) => {
        try {
          read(data as Buffer, isBinary);
        } catch (error) {
          console.warn(`[BRIDGE] Broken packet refused: ${(error as Error).message}`);
          socket.close(BROKEN_PACKET);
        }
      });
      // Such as a frame that is too long; the connection closes by itself.
      socket.on('error', (error) => console.warn(`[BRIDGE] ${error.message}`));
      socket.once('close', () => {
        if (current === socket) current = null;
      });
      for (const packet of waiting.splice(0)) transmit(socket, packet);
    },
    send(packet) {
      if (current && current.readyState === current.OPEN) transmit(current, packet);
      else if (!isClosed) waiting.push(packet);
    },
    close() {
      isClosed = true;
      waiting.length = 0;
      current?.terminate();
    },
  };
}

/** The WebSocket protocol's code for data that doesn't fit. */
const BROKEN_PACKET = 1007;

function transmit(socket: WebSocket, packet: MainPacket): void {
  const { text, attachments } = encodePacket(packet);
  socket.send(text);
  for (const bytes of attachments) socket.send(bytes, { binary: true });
}

/** Puts the frames of a connection together again. Throws for what is no packet of a page. */
function createPacketReader(
  receive: (packet: PagePacket) => void,
): (data: Buffer, isBinary: boolean) => void {
  let begun: { packet: IncomingPacket<PagePacket>; attachments: Buffer[]; size: number } | null =
    null;

  return (data, isBinary) => {
    if (isBinary !== (begun !== null)) throw new TypeError('Bytes and text are out of order');
    if (begun) {
      begun.attachments.push(data);
      begun.size += data.length;
      if (begun.size > MAX_PACKET_BYTES) throw new RangeError('Too many bytes in one packet');
    } else {
      begun = { packet: decodePacket(data.toString()), attachments: [], size: 0 };
    }
    if (begun.attachments.length < begun.packet.attachmentCount) return;
    const { packet, attachments } = begun;
    begun = null;
    receive(checkPacket(packet.open(attachments)));
  };
}

function checkPacket(packet: PagePacket): PagePacket {
  const { kind } = packet;
  const isWhole =
    (kind === 'request' &&
      Number.isSafeInteger(packet.id) &&
      typeof packet.channel === 'string' &&
      Array.isArray(packet.args)) ||
    (kind === 'message' && typeof packet.channel === 'string') ||
    (kind === 'shell' && Number.isSafeInteger(packet.id) && typeof packet.name === 'string');
  if (!isWhole) throw new TypeError('Not a packet of a page');
  return packet;
}
