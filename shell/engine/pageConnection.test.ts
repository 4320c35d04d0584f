import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { decodePacket, encodePacket, type MainPacket, type PagePacket } from '../../bridge';
import type { ShellWindow } from '../desktopShell';
import { createIpc, type Ipc } from './ipc';
import { createPageConnection, type PageConnection } from './pageConnection';

const window = { id: 1 } as ShellWindow;

let server: WebSocketServer;
let ipc: Ipc;
let connection: PageConnection;

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  ipc = createIpc();
  connection = createPageConnection((packet, reply) => {
    if (packet.kind !== 'shell') ipc.receive(window, packet, reply);
  });
  server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  server.on('connection', (socket) => connection.connect(socket));
  await once(server, 'listening');
});

afterEach(() => {
  connection.close();
  server.close();
});

/** What a page hears, in order. */
async function openPage(): Promise<{ socket: WebSocket; heard: MainPacket[] }> {
  const socket = new WebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`);
  const heard: MainPacket[] = [];
  let begun: ReturnType<typeof decodePacket<MainPacket>> | undefined;
  let attachments: Uint8Array[] = [];
  socket.on('message', (data: Buffer, isBinary) => {
    if (isBinary) attachments.push(data);
    else [begun, attachments] = [decodePacket<MainPacket>(String(data)), []];
    if (begun?.attachmentCount === attachments.length) heard.push(begun.open(attachments));
  });
  await once(socket, 'open');
  return { socket, heard };
}

function send(socket: WebSocket, packet: PagePacket): void {
  const { text, attachments } = encodePacket(packet);
  socket.send(text);
  for (const bytes of attachments) socket.send(bytes);
}

it('hands requests on in order, and each answer back as soon as it is there', async () => {
  const order: unknown[] = [];
  let choose = (_path: string | null) => {};
  ipc.handle('save-file-dialog', () => {
    order.push('dialog');
    return new Promise((resolve) => {
      choose = (savedPath) => resolve({ success: true, savedPath: savedPath ?? '' });
    });
  });
  ipc.handle('actas:anadir-trozo', (_sender, path, bytes) => {
    order.push([path, bytes.byteLength]);
    return { success: true, bytes: bytes.byteLength };
  });
  ipc.handle('aparato:nombre', () => {
    throw new Error('No name');
  });
  ipc.on('session-ended', (sender, value) => order.push([sender.id, value]));

  const { socket, heard } = await openPage();
  send(socket, { kind: 'request', id: 1, channel: 'save-file-dialog', args: [] });
  const args = ['a.webm', new Uint8Array(300_000)];
  send(socket, { kind: 'request', id: 2, channel: 'actas:anadir-trozo', args });
  send(socket, { kind: 'message', channel: 'session-ended', value: 2 });
  send(socket, { kind: 'request', id: 3, channel: 'aparato:nombre', args: [] });
  send(socket, { kind: 'request', id: 4, channel: 'db-all', args: [] });
  await vi.waitFor(() => expect(heard).toHaveLength(3));
  expect(order).toEqual(['dialog', ['a.webm', 300_000], [1, 2]]);
  const byId = heard.toSorted((one, other) =>
    'id' in one && 'id' in other ? one.id - other.id : 0,
  );
  expect(byId).toEqual([
    { kind: 'answer', id: 2, value: { success: true, bytes: 300_000 } },
    { kind: 'failure', id: 3, error: 'No name' },
    { kind: 'failure', id: 4, error: 'No handler for "db-all"' },
  ]);

  choose('b.pdf');
  await vi.waitFor(() => expect(heard).toHaveLength(4));
  expect(heard[3]).toMatchObject({ id: 1, value: { savedPath: 'b.pdf' } });
});

it('keeps events for the page that connects next, and answers only for the one that asked', async () => {
  let answer: ((name: string) => void) | undefined;
  ipc.handle(
    'aparato:nombre',
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
  const link = (value: string): MainPacket => ({ kind: 'event', channel: 'deep-link', value });
  connection.send(link('first'));
  connection.send(link('second'));
  const old = await openPage();
  await vi.waitFor(() => expect(old.heard).toEqual([link('first'), link('second')]));

  send(old.socket, { kind: 'request', id: 1, channel: 'aparato:nombre', args: [] });
  await vi.waitFor(() => expect(answer).toBeDefined());
  old.socket.close();
  await vi.waitFor(() => expect(server.clients.size).toBe(0));
  answer?.('box');
  connection.send(link('third'));
  const next = await openPage();
  await vi.waitFor(() => expect(next.heard).toEqual([link('third')]));
});

it.each<[string, (socket: WebSocket) => void]>([
  ['no JSON', (socket) => socket.send('{"kind":')],
  ['no packet', (socket) => socket.send('[0,{"kind":"request","id":1}]')],
  ['an unknown kind', (socket) => socket.send('[0,{"kind":"answer","id":1}]')],
  ['bytes that nobody announced', (socket) => socket.send(Buffer.from('x'))],
  [
    'text in place of bytes',
    (socket) => {
      socket.send('[1,{"kind":"message","channel":"session-ended","value":{"$":"bytes","at":0}}]');
      socket.send('[0,{"kind":"message","channel":"session-ended","value":1}]');
    },
  ],
  ['endless nesting', (socket) => socket.send(`[0,${'['.repeat(200_000)}`)],
])('refuses %s, and hears the next connection', async (_name, sendBroken) => {
  const heard = vi.fn();
  ipc.on('session-ended', heard);
  const { socket } = await openPage();
  const closed = new Promise((resolve) => socket.once('close', resolve));
  sendBroken(socket);
  expect(await closed).toBe(1007);
  expect(heard).not.toHaveBeenCalled();

  const next = await openPage();
  send(next.socket, { kind: 'message', channel: 'session-ended', value: 2 });
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith(window, 2));
});
