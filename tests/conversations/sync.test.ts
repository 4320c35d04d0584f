import type { Socket } from 'socket.io-client';
import { afterAll, beforeAll, expect, it } from 'vitest';
import {
  next,
  startTestService,
  type TestService,
  type TestUser,
  textMessage,
} from '../../service/testing';
import { openServicePage } from '../servicePage';
import type { TestStore } from '../store/openStore';

let service: TestService;
let page: ReturnType<typeof openServicePage>;
let store: TestStore;
let syncService: typeof import('../../renderer/conversations')['syncService'];
let ana: TestUser;
let bea: TestUser;

/** Ana uses this page, and has written with Bea before. */
beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('ana');
  bea = await service.signUp('beatriz', { display_name: 'Bea', preferred_language: 'en' });
  page = openServicePage(service);
  store = await page.signIn(ana);
  ({ syncService } = await import('../../renderer/conversations'));
  await syncService.init(ana.id);
});

afterAll(async () => {
  store?.close();
  await page?.close();
  await service?.close();
});

async function write(from: Socket, target: Parameters<typeof textMessage>[0], text: string) {
  const message = textMessage(target, text);
  const sent = next(from, 'group_id' in target ? 'group_message_sent' : 'message_sent');
  from.emit('send_message', message);
  await sent;
  return message.id;
}

/** Waits until the service has handled everything that came over this connection. */
async function settle(socket: Socket): Promise<void> {
  socket.emit('app_state_change', { state: 'foreground' });
  await next(socket, 'app_state_confirmed');
}

/** What a new computer would be told of every message that still stands. */
async function messagesAtService() {
  const body = { sync_token: '*', resource_types: ['all'] };
  const answer = await service.request('POST', '/api/sync', { token: ana.token, body });
  return answer.body.messages
    .filter((message: { is_deleted: boolean }) => !message.is_deleted)
    .map(({ id, text, sent_at, sender_id, delivered_at, read_at }: Record<string, unknown>) => ({
      id,
      text,
      sent_at,
      // What is here has been delivered, even before the service hears of it.
      delivered: delivered_at || sender_id !== ana.id ? 1 : 0,
      read: read_at ? 1 : 0,
    }));
}

const messagesHere = () =>
  store.database.all(
    `SELECT id, text, sent_at, delivered, read FROM messages
    WHERE deleted_at IS NULL ORDER BY conversation_id, sent_at, rowid`,
    [],
  );

it('holds what the service holds, on a new computer and after a time away', async () => {
  const [anas, beas] = [ana, bea].map(({ token }) => service.connect('/messaging', token));
  if (!anas || !beas) throw new Error('Both are connected');
  const [toAna, toBea] = [{ receiver_id: ana.id }, { receiver_id: bea.id }];
  const corrected = await write(beas, toAna, 'See you tomorow');
  const removed = await write(beas, toAna, 'Oops');
  const read = await write(anas, toBea, 'Hasta mañana');
  const makeGroup = async (name: string) => {
    const body = { name, member_ids: [ana.id] };
    const answer = await service.request('POST', '/api/groups', { token: bea.token, body });
    return answer.body.group.id;
  };
  const group = await makeGroup('Equipo');
  await write(beas, { group_id: group }, 'Hello all');

  expect(await syncService.sync()).toBe(true);
  expect(messagesHere()).toEqual(await messagesAtService());
  expect(store.database.getConversations()).toMatchObject([
    { user_id: bea.id, username: 'beatriz', display_name: 'Bea', unread_count: 2 },
  ]);
  expect(store.database.getGroupMembers(group)).toHaveLength(2);

  const body = { content: 'See you tomorrow' };
  await service.request('PATCH', `/api/messages/${corrected}`, { token: bea.token, body });
  beas.emit('delete_message', { message_id: removed });
  beas.emit('message_read', { message_id: read });
  await write(beas, toAna, 'Are you there?');
  await write(beas, { group_id: await makeGroup('Otro') }, 'Another one');
  await settle(beas);

  expect(await syncService.sync()).toBe(true);
  const here = messagesHere();
  expect(here).toEqual(await messagesAtService());
  expect(here).toHaveLength(5);
  expect(here).toContainEqual(expect.objectContaining({ id: read, read: 1 }));
});
