/*
 * Tests messaging from outside, with socket clients and HTTP requests against one running service.
 * A test usually begins to wait for an event, then emits, and only then awaits, so that a quick
 * answer isn't missed. Sockets are dropped after each test, but ana, ben and their messages stay.
 * What one test leaves unacknowledged is therefore still waiting in the next, and the order of the
 * tests matters.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import type { Socket } from 'socket.io-client';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { next, startTestService, type TestService, type TestUser, textMessage } from '../testing';

let service: TestService;
let ana: TestUser;
let ben: TestUser;
beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('ana');
  ben = await service.signUp('ben');
});
afterEach(() => service.disconnect());
afterAll(() => service.close());

/** Connected, and past what the service says first. */
async function open(user: { token: string }): Promise<Socket> {
  const socket = service.connect('/messaging', user.token);
  await next(socket, 'last_read_sync');
  return socket;
}

describe('a direct message', () => {
  it('reaches the other and the own second device, and its marks come back', async () => {
    const [sender, receiver] = [await open(ana), await open(ben)];
    // Another session of the same account. It hears of ana's own message as `new_message`, just as
    // ben does.
    const second = await open(await service.signInAgain(ana));
    const message = {
      ...textMessage({ receiver_id: ben.id }, 'Hola'),
      link_preview: { url: 'https://example.org', title: 'Ejemplo' },
      metadata: { any: ['thing'] },
    };
    const arrived = Promise.all([next(receiver, 'new_message'), next(second, 'new_message')]);
    const sent = next(sender, 'message_sent');
    // Whoever the record names, the token tells who writes.
    sender.emit('send_message', { ...message, sender_id: ben.id });
    expect(await sent).toEqual({ message_id: message.id, sent_at: message.sent_at });
    const expected = { ...message, sender_id: ana.id, sender_username: 'ana' };
    expect(await arrived).toEqual([expected, expected]);

    for (const [event, status] of [
      ['message_delivered', 'delivered'],
      ['message_read', 'read'],
    ] as const) {
      const update = next(sender, 'message_status_update');
      receiver.emit(event, { message_id: message.id, sender_id: ana.id });
      const expectedUpdate = { message_id: message.id, status, conversation_type: 'direct' };
      expect(await update).toEqual(expectedUpdate);
    }
    // A fresh connection is told the stored reads. The key joins both ids in sorted order, so it
    // is the same from either side, and the value is the time of the message that was read, not of
    // the reading.
    const lastReads = next(service.connect('/messaging', ana.token), 'last_read_sync');
    const pair = [ana.id, ben.id].sort().join('_');
    expect((await lastReads).last_reads).toEqual({ [`direct_${pair}`]: message.sent_at });
  });

  it('waits for its receiver, over a restart, until it was acknowledged', async () => {
    const sender = await open(ana);
    const message = textMessage({ receiver_id: ben.id }, 'Luego');
    const sent = next(sender, 'message_sent');
    sender.emit('send_message', message);
    await sent;
    // Set up before the restart, and in two steps, so that it ends only when the client has lost
    // the old connection and has a new one.
    const returned = next(sender, 'disconnect').then(() => next(sender, 'connect'));
    await service.restart();
    await returned;
    // Each call connects ben anew and hands out the socket, so that the caller can acknowledge on
    // it.
    const pending = async () => {
      const socket = service.connect('/messaging', ben.token);
      const { messages } = await next(socket, 'pending_messages');
      return { socket, ids: messages.map(({ id }: { id: string }) => id) };
    };
    // Nothing is acknowledged here, so the next connection must bring the same message again. The
    // exact list holds only because the test before had its message marked as delivered.
    expect((await pending()).ids).toEqual([message.id]);
    const { socket, ids } = await pending();
    expect(ids).toEqual([message.id]);
    socket.emit('message_delivered', { message_id: message.id });
    // `message_delivered` brings ben no answer. The confirmation of this later event on the same
    // socket shows that the service has got past it.
    socket.emit('app_state_change', { state: 'foreground' });
    await next(socket, 'app_state_confirmed');
    expect((await pending()).ids).toEqual([]);
  });

  it('is kept once, whoever repeats its id', async () => {
    const [sender, receiver] = [await open(ana), await open(ben)];
    const message = textMessage({ receiver_id: ben.id }, 'Una vez');
    const received: string[] = [];
    receiver.on('new_message', ({ text }) => received.push(text));
    // Typing is sent after both attempts. Once it arrives, a second `new_message` would have
    // arrived as well, so the list of texts can be compared without a pause.
    const marker = next(receiver, 'user_typing');
    // The repetition has another text and a time five seconds later. Its receipt still names the
    // first time, and ben sees only the first text.
    for (const [text, laterMs] of [
      ['Una vez', 0],
      ['Otra vez', 5000],
    ] as const) {
      const sent = next(sender, 'message_sent');
      sender.emit('send_message', { ...message, text, sent_at: message.sent_at + laterMs });
      expect(await sent).toEqual({ message_id: message.id, sent_at: message.sent_at });
    }
    sender.emit('typing', { target_id: ben.id });
    expect(await marker).toEqual({ user_id: ana.id, username: 'ana' });
    expect(received).toEqual(['Una vez']);

    const refused = next(receiver, 'message_error');
    // From somebody else the same id is no repetition but a clash, and is refused.
    receiver.emit('send_message', { ...message, receiver_id: ana.id });
    expect(await refused).toEqual({ message_id: message.id, error: 'duplicate_id' });
  });

  it('counts as read only with all that stands above it', async () => {
    const [sender, receiver] = [await open(ana), await open(ben)];
    const now = Date.now();
    // Returns only when ben has the message, so the second is surely written after the first.
    const write = async (text: string, sentAt: number) => {
      const message = { ...textMessage({ receiver_id: ben.id }, text), sent_at: sentAt };
      const arrived = next(receiver, 'new_message');
      sender.emit('send_message', message);
      await arrived;
      return message.id;
    };
    // Ana has written with nobody but ben so far, so the first value is the one of their
    // conversation.
    const timeAfterReading = async (id: string) => {
      const read = next(sender, 'last_read_update');
      receiver.emit('message_read', { message_id: id });
      return Object.values((await read).last_reads)[0];
    };
    const words = await write('Mira la foto', now + 20);
    expect(await timeAfterReading(words)).toBe(now + 20);
    // The picture was chosen first, and took longer.
    await write('La foto', now + 10);
    const { last_reads } = await next(service.connect('/messaging', ana.token), 'last_read_sync');
    // The picture at `now + 10` is unread and stands above the words at `now + 20`. The
    // conversation may count as read only up to before the picture, though the words were read
    // already.
    expect(Object.values(last_reads)[0]).toBeLessThan(now + 10);
    // Reading the words again covers the picture too, and the time returns to `now + 20`.
    expect(await timeAfterReading(words)).toBe(now + 20);
  });

  it('comes from no later than now, however its sender’s clock is set', async () => {
    const [sender, receiver] = [await open(ana), await open(ben)];
    const hour = 3_600_000;
    // Twenty seconds ahead is kept, with five allowed for the way. Twenty-three hours ahead is
    // not: the message must then arrive with a time between an hour ago and now.
    for (const [ahead, least, most] of [
      [20_000, 15_000, 20_000],
      [23 * hour, -hour, 0],
    ] as const) {
      const message = textMessage({ receiver_id: ben.id }, 'Hola');
      const arrived = next(receiver, 'new_message');
      sender.emit('send_message', { ...message, sent_at: Date.now() + ahead });
      const { sent_at: sentAt } = await arrived;
      expect(sentAt - Date.now()).toBeGreaterThanOrEqual(least);
      expect(sentAt - Date.now()).toBeLessThanOrEqual(most);
    }
  });

  it('is refused where it can’t go, and broken ones harm nobody', async () => {
    const sender = await open(ana);
    const good = textMessage({ receiver_id: ben.id }, 'Hola');
    // Each row spoils one thing in an otherwise good record. The refusal must repeat the id as it
    // was sent, even where the id is an object.
    for (const [change, error] of [
      [{ receiver_id: 'nobody' }, 'receiver_not_found'],
      [{ receiver_id: ana.id }, 'receiver_not_found'],
      [{ group_id: 'none' }, 'not_in_group'],
      [{ conversation_type: 'meeting', meeting_id: 'm' }, 'meeting_not_found'],
      [{ id: { $ne: 1 } }, 'bad_id'],
      [{ sent_at: 'now' }, 'bad_time'],
      [{ text: 'x'.repeat(2_000_000) }, 'message_too_large'],
    ] as const) {
      const record = { ...good, ...change };
      // A record with a `group_id` is refused under an event of its own.
      const refusal = next(sender, 'group_id' in change ? 'group_message_error' : 'message_error');
      sender.emit('send_message', record);
      expect(await refusal).toEqual({ message_id: record.id, error });
    }
    sender.emit('send_message', null);
    sender.emit('message_read', 7);
    // A thousand arrays, one inside the other, which is valid JSON but hard on code that calls
    // itself for each level.
    const endless = JSON.parse('['.repeat(1000) + ']'.repeat(1000));
    sender.emit('send_message', { ...good, id: 'endless', metadata: endless });
    const sent = next(sender, 'message_sent');
    sender.emit('send_message', good);
    // The first receipt must be for the good message, so the nested one got none and the socket
    // still works. Its id stood in refused records before, which shows that a refusal doesn't use
    // an id up.
    expect(await sent).toEqual({ message_id: good.id, sent_at: good.sent_at });
  });

  it('seems sent to whoever is blocked, and reaches nobody', async () => {
    // Somebody new, so that the block doesn't touch ana and ben in the other tests.
    const stranger = await service.signUp('stranger');
    // Nobody else is in it.
    const pair = { name: 'Sólo tú y yo', member_ids: [stranger.id] };
    const { group } = (
      await service.request('POST', '/api/groups', { token: ana.token, body: pair })
    ).body;
    const body = { user_id: ana.id };
    await service.request('POST', '/api/blocks', { token: stranger.token, body });
    const [sender, receiver] = [await open(ana), await open(stranger)];
    // Collects whatever reaches the stranger from here on, so that edits, deletions and typing
    // would show as well.
    const heard: string[] = [];
    receiver.onAny((event) => heard.push(event));
    for (const target of [{ receiver_id: stranger.id }, { group_id: group.id }]) {
      const message = textMessage(target, '¿Estás ahí?');
      // The sender gets the usual receipt for both targets and can't tell that there is a block.
      const sent = next(sender, 'group_id' in target ? 'group_message_sent' : 'message_sent');
      sender.emit('send_message', message);
      await sent;
      sender.emit('delete_message', { message_id: message.id });
    }
    sender.emit('group_typing', { group_id: group.id });
    const fromBen = await open(ben);
    fromBen.emit('send_message', textMessage({ receiver_id: stranger.id }, 'Hola'));
    // Ben isn't blocked, and his message comes last. When it is there, anything of ana's would
    // have been heard before it, so it must be the only event.
    await next(receiver, 'new_message');
    expect(heard).toEqual(['new_message']);
    const sync = { token: stranger.token, body: { sync_token: '*' } };
    const { messages, conversations } = (await service.request('POST', '/api/sync', sync)).body;
    // The sync, too, lists only ben's message and his conversation, neither ana's nor the group.
    expect([messages.length, conversations.length]).toEqual([1, 1]);
  });

  it('is corrected and taken back by its sender only', async () => {
    const [sender, receiver] = [await open(ana), await open(ben)];
    const message = {
      ...textMessage({ receiver_id: ben.id }, 'Ola: https://example.org'),
      link_preview: { url: 'https://example.org', title: 'Ejemplo' },
    };
    const arrived = next(receiver, 'new_message');
    sender.emit('send_message', message);
    await arrived;

    // No sender is named in the request; the token alone tells who edits.
    const edit = (token: string, content = 'Hola') =>
      service.request('PATCH', `/api/messages/${message.id}`, { token, body: { content } });
    // The receiver gets 404, as if there were no such message.
    expect((await edit(ben.token)).status).toBe(404);
    const edited = next(receiver, 'message_edited');
    // The same link with the end of a sentence keeps its card.
    await edit(ana.token, 'Hola: https://example.org.');
    await edited;
    const { messages: waiting } = await next(
      service.connect('/messaging', ben.token),
      'pending_messages',
    );
    // Earlier tests may have left messages waiting for ben, so only the last one is looked at.
    expect(waiting.at(-1)).toMatchObject({ link_preview: message.link_preview });
    const editedAgain = next(receiver, 'message_edited');
    expect((await edit(ana.token)).status).toBe(200);
    expect(await editedAgain).toMatchObject({ message_id: message.id, new_text: 'Hola' });
    const body = { user_id: ana.id };
    await service.request('POST', '/api/blocks', { token: ben.token, body });
    // Ana sees success, but the text must not get through. Below, after the block is lifted, ben's
    // copy still says 'Hola'.
    expect((await edit(ana.token, 'From somebody blocked')).status).toBe(200);
    await service.request('DELETE', `/api/blocks/${ana.id}`, { token: ben.token });
    // The card went with its link.
    const { messages } = await next(service.connect('/messaging', ben.token), 'pending_messages');
    expect(messages.at(-1)).toMatchObject({ text: 'Hola', link_preview: null });

    const deleted = next(receiver, 'message_deleted');
    receiver.emit('delete_message', { message_id: message.id, deleter_id: ana.id });
    sender.emit('delete_message', { message_id: message.id, deleter_id: ana.id });
    expect(await deleted).toEqual({ message_id: message.id });
    // After the deletion even the sender finds nothing to edit.
    expect((await edit(ana.token)).status).toBe(404);
  });

  it('stays deleted when the deletion overtakes it', async () => {
    const [sender, receiver] = [await open(ana), await open(ben)];
    const [early, later] = ['Borrado', 'Queda'].map((text) =>
      textMessage({ receiver_id: ben.id }, text),
    );
    const arrived = next(receiver, 'new_message');
    // The service doesn't know this id yet. It has to remember the deletion, or the message that
    // follows would be delivered.
    sender.emit('delete_message', { message_id: early?.id });
    sender.emit('send_message', early);
    sender.emit('send_message', later);
    // The first message to arrive is the second one sent, so the deleted one was held back.
    expect((await arrived).text).toBe('Queda');
  });
});

describe('a broken connection', () => {
  it('resumes with what was missed, unless the session was closed meanwhile', async () => {
    const sender = await open(ana);
    // A session of its own, because it is logged out below and `ben.token` must stay valid for
    // other tests.
    const second = await service.signInAgain(ben);
    const receiver = await open(second);
    const message = textMessage({ receiver_id: ben.id }, 'Mientras no estabas');

    // Reconnecting is turned off so that `meanwhile` runs while the client is surely away. Closing
    // the engine looks like a lost network; a proper `disconnect()` would end the session, and
    // there would be nothing to resume.
    const breakOff = async (meanwhile: () => Promise<void>) => {
      receiver.io.reconnection(false);
      const disconnected = next(receiver, 'disconnect');
      receiver.io.engine.close();
      await disconnected;
      await meanwhile();
      receiver.connect();
    };
    await breakOff(async () => {
      const sent = next(sender, 'message_sent');
      sender.emit('send_message', message);
      await sent;
    });
    expect((await next(receiver, 'new_message')).id).toBe(message.id);
    // The message came as `new_message` within the resumed session, not in a list of pending ones.
    expect(receiver.recovered).toBe(true);

    const refused = next(receiver, 'connect_error');
    await breakOff(async () => {
      await service.request('POST', '/api/auth/logout', { token: second.token, body: {} });
    });
    // Resuming must check the session again, or a logged-out device would go on receiving.
    expect((await refused).message).toBe('SESSION_INVALID');
  });

  it('starts afresh where resuming is turned off', async () => {
    // The setting is given at the start, so this test needs a service of its own, and has to close
    // it itself.
    const plain = await startTestService({ recovery: false });
    const socket = plain.connect('/messaging', (await plain.signUp('ana')).token);
    await next(socket, 'last_read_sync');
    // Here reconnecting stays on, and the client comes back without help.
    socket.io.engine.close();
    await next(socket, 'connect');
    expect(socket.recovered).toBeFalsy();
    await plain.close();
  });

  it('holds up nobody who ends the service, though it never says anything', async () => {
    // A bare TCP connection that never sends a request. A server that waits for its open
    // connections to finish would wait for this one without end.
    const silent = connect(Number(new URL(service.origin).port), '127.0.0.1');
    await once(silent, 'connect');
    const ended = once(silent, 'close');
    await service.restart();
    await ended;
  });

  it('is announced to the calls socket before the service goes', async () => {
    const socket = service.connect('/', ana.token);
    await next(socket, 'connect');
    const notice = next(socket, 'server_draining');
    // Those connected are told by an event; whoever connects during the drain is refused with the
    // same data.
    service.drain({ retry_after_ms: 200, reason: 'drain_timeout' });
    const expected = {
      code: 'CALL_SERVICE_DRAINING',
      retry_after_ms: 200,
      reason: 'drain_timeout',
    };
    expect(await notice).toEqual(expected);
    const refusal = await next(service.connect('/', ana.token), 'connect_error');
    expect(refusal.data).toEqual(expected);
    // Null ends the drain, and new connections are let in again.
    service.drain(null);
    await next(service.connect('/', ana.token), 'connect');
  });
});
