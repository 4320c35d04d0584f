import { expect, it, vi } from 'vitest';
import type { MeetingChatApiAdapter } from './apiAdapter';
import { openChat } from './openChat';
import type { MeetingChatChange, MeetingChatMessage } from './records';

/** A service that holds these messages, and answers when it is told to. */
function open(count: number) {
  const held = Array.from({ length: count }, (_, at) => message(at));
  const waiting: (() => void)[] = [];
  let isDown = false;
  const subscription = {
    hear: (_message: MeetingChatMessage) => {},
    change: (_change: MeetingChatChange) => {},
    reconnect: () => {},
  };
  const adapter = {
    history: (_id: string, { limit, offset }: { limit: number; offset: number }) =>
      new Promise((resolve) => {
        const newest = held.toReversed().slice(offset, offset + limit);
        const page = { ok: true, value: newest.toReversed(), rows: newest.length };
        waiting.push(() => resolve(isDown ? { ok: false, reason: 'rejected' } : page));
      }),
    subscribe(_id: string, hear: never, change: never, reconnect: never) {
      Object.assign(subscription, { hear, change, reconnect });
      return () => {};
    },
    remove: async () => ({ ok: !isDown }),
  } as unknown as MeetingChatApiAdapter;
  const onMessages = vi.fn<(messages: MeetingChatMessage[]) => void>();
  const onUnavailable = vi.fn();
  const chat = openChat(adapter, 'm1', { onMessages, onUnavailable });
  return {
    ...subscription,
    subscription,
    chat,
    held,
    onMessages,
    onUnavailable,
    texts: () => onMessages.mock.lastCall?.[0].map(({ text }) => text),
    setDown: (down: boolean) => {
      isDown = down;
    },
    async answer() {
      for (let request = waiting.shift(); request; request = waiting.shift()) {
        request();
        await new Promise((resolve) => setTimeout(resolve));
      }
    },
  };
}

function message(at: number, text = `t${at}`): MeetingChatMessage {
  const author = { id: 'ana', name: 'Ana', kind: 'user' as const };
  const id = `id${String(at).padStart(4, '0')}`;
  return { id, meetingId: 'm1', author, text, sentAt: at, state: 'sent', repliedToId: null };
}
const texts = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, at) => `t${from + at}`);

it('holds each message once, also what changed while its page was on its way', async () => {
  const { subscription, answer, texts: shown } = open(4);
  subscription.change({ tipo: 'corregido', id: 'id0001', texto: 'otra' });
  subscription.change({ tipo: 'quitado', id: 'id0002' });
  subscription.hear(message(3));
  subscription.hear(message(4));
  await answer();
  expect(shown()).toEqual(['t0', 'otra', 't3', 't4']);
});

it('keeps the card of a link as long as that is there, and names the page of the next one', () => {
  const { subscription, onMessages } = open(0);
  const linkPreview = { url: 'https://a.org', title: 'A' };
  for (const at of [1, 2, 3]) {
    subscription.hear({ ...message(at, 'Mira https://a.org'), linkPreview });
  }
  subscription.change({ tipo: 'corregido', id: 'id0001', texto: 'Mirad https://a.org' });
  subscription.change({ tipo: 'corregido', id: 'id0002', texto: 'Mira https://b.org' });
  subscription.change({ tipo: 'corregido', id: 'id0003', texto: 'Nada' });
  const cards = onMessages.mock.lastCall?.[0].map((shown) => shown.linkPreview);
  expect(cards).toEqual([linkPreview, { url: 'https://b.org', domain: 'b.org' }, undefined]);
});

it('misses no older message when others were deleted meanwhile', async () => {
  const { chat, held, answer, texts: shown } = open(120);
  await answer();
  await chat.remove('id0119');
  held.pop();
  const older = chat.cargarMasAntiguos();
  expect(await chat.cargarMasAntiguos()).toEqual({ hayMas: true });
  await answer();
  expect(await older).toEqual({ hayMas: true });
  const oldest = chat.cargarMasAntiguos();
  await answer();
  expect(await oldest).toEqual({ hayMas: false });
  expect(shown()).toEqual(texts(0, 119));
});

it('reads everything that was written during a break, if not at once, then after the next', async () => {
  const { subscription, held, answer, setDown, texts: shown } = open(60);
  await answer();
  for (let at = 60; at < 180; at += 1) held.push(message(at));
  setDown(true);
  subscription.reconnect();
  await answer();
  subscription.hear(message(179));
  setDown(false);
  subscription.reconnect();
  await answer();
  expect(shown()).toEqual(texts(10, 180));
});

it('reads all of a chat that was empty before a break', async () => {
  const { subscription, held, answer, texts: shown } = open(0);
  await answer();
  for (let at = 0; at < 120; at += 1) held.push(message(at));
  subscription.reconnect();
  await answer();
  expect(shown()).toEqual(texts(0, 120));
});

it('shows what was corrected and deleted during a break, but nothing older than what it heard', async () => {
  const { subscription, held, answer, texts: shown } = open(60);
  await answer();
  held.splice(58, 1);
  held.splice(20, 1);
  held[30] = message(31, 'otra');
  held[31] = message(32, 'vieja');
  held.push(message(60));
  subscription.reconnect();
  subscription.change({ tipo: 'corregido', id: 'id0032', texto: 'nueva' });
  subscription.hear(message(61));
  await answer();
  const news = new Map([
    ['t31', 'otra'],
    ['t32', 'nueva'],
  ]);
  const remaining = texts(9, 62).filter((text) => text !== 't20' && text !== 't58');
  expect(shown()).toEqual(remaining.map((text) => news.get(text) ?? text));
});

it('empties with the last message, though it was deleted during a break', async () => {
  const { subscription, held, answer, texts: shown } = open(1);
  await answer();
  held.pop();
  subscription.reconnect();
  await answer();
  expect(shown()).toEqual([]);
});

it('brings a message back that the service doesn’t delete', async () => {
  const { chat, answer, setDown, texts: shown } = open(3);
  await answer();
  setDown(true);
  const removal = chat.remove('id0001');
  expect(shown()).toEqual(['t0', 't2']);
  expect(await removal).toEqual({ ok: false });
  expect(shown()).toEqual(['t0', 't1', 't2']);
  setDown(false);
  await chat.remove('id0001');
  expect(shown()).toEqual(['t0', 't2']);
});

it('finds older messages also after a whole page was written since it opened', async () => {
  const { subscription, chat, held, answer, texts: shown } = open(70);
  await answer();
  for (let at = 70; at < 130; at += 1) {
    held.push(message(at));
    subscription.hear(message(at));
  }
  const older = chat.cargarMasAntiguos();
  await answer();
  expect(await older).toEqual({ hayMas: false });
  expect(shown()).toEqual(texts(0, 130));
});

it('says when it can’t be opened, and nothing once it is closed', async () => {
  const failing = open(1);
  failing.setDown(true);
  await failing.answer();
  expect(failing.onUnavailable).toHaveBeenCalledExactlyOnceWith('rejected');
  const { chat, subscription, answer, onMessages } = open(1);
  chat.close();
  subscription.hear(message(5));
  await answer();
  expect(onMessages).not.toHaveBeenCalled();
  expect(await chat.cargarMasAntiguos()).toEqual({ hayMas: false });
});
