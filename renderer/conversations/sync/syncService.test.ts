import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import * as notices from '../../core/notices';
import { fakeService, type Reply, signInAs } from '../../core/testing';
import { forgetMeetingChats } from '../forgetConversations';
import {
  clearMeetingConversation,
  meetingChatListRows,
  readMeetingConversations,
} from '../meetingChats';
import { showPart } from '../neededFromAbove';
import { syncKeyNames, syncService } from './index';

const CALL = 'POST /sync';

let service: ReturnType<typeof fakeService>;
/** What changed in the open database, or could have. */
let written: string[];
let writeMessage: () => Promise<object>;
/** Its number. */
let openDatabase: number;

beforeEach(async () => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  localStorage.clear();
  written = [];
  openDatabase = 0;
  writeMessage = async () => ({ success: true, wasNew: false });
  const answers: Record<string, () => unknown> = {
    all: () => ({ success: true, data: [] }),
    get: () => ({ success: true, data: { number: openDatabase } }),
    insertMessage: () => writeMessage(),
  };
  const db = new Proxy(
    {},
    {
      get: (_empty, name: string) => async () => {
        if (name !== 'get') written.push(name);
        return answers[name]?.() ?? { success: true };
      },
    },
  );
  vi.stubGlobal('desktopApi', { db });
  service = fakeService();
  await signIn('ana');
});

afterEach(() => {
  vi.useRealTimers();
  syncService.olvidarLaSesion();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** As the start-up does. */
async function signIn(id: string | null) {
  syncService.olvidarLaSesion();
  signInAs(id);
  await syncService.init(id);
}

const full = (fields: object = {}) => ({ body: { full_sync: true, sync_token: 't1', ...fields } });
const changes = (fields: object = {}) => ({
  body: { full_sync: false, sync_token: 't2', ...fields },
});
const ownMessage = { id: 'm1', conversation_id: 'ana_bea', sender_id: 'ana', text: 'Hola' };
const tokenOf = (id: string) => localStorage.getItem(syncKeyNames(id).testigo);
const asked = () =>
  service.requests.map(({ body }) => {
    const { sync_token, options } = body as { sync_token: string; options: object };
    return [sync_token, (options as { conversationsCursor: unknown }).conversationsCursor];
  });

function answerInTurn(...replies: Reply[]) {
  service.replies[CALL] = () => replies.shift() ?? 'no answer';
}

it('fetches everything again into another database, whenever one takes the place of the last', async () => {
  service.replies[CALL] = full();
  await syncService.sync();
  for (const [database, needsAll] of [
    [0, false],
    [7, true],
    [7, false],
    [0, true],
  ] as const) {
    openDatabase = database;
    await signIn('ana');
    expect(syncService.needsFullSync(), String(database)).toBe(needsAll);
    await syncService.sync();
  }
});

it('fetches everything page by page, and then only what has changed', async () => {
  const meeting = (id: string) => ({ id, title: id, state: 'live' });
  const shown: string[][] = [];
  showPart.handIn(async () => {
    shown.push(readMeetingConversations('ana').map(({ id }) => id));
  });
  answerInTurn(
    full({ has_more: true, conversations_cursor: 'c1', meetings: [meeting('a')] }),
    full({ meetings: [meeting('b')], sync_token: 't9' }),
    changes(),
  );
  expect(await syncService.sync(['all'], { messagesLimit: 50 })).toBe(true);
  expect(tokenOf('ana')).toBe('t9');
  // The rest is shown by who waits for all of it.
  expect(shown).toEqual([['a']]);
  expect(readMeetingConversations('ana').map(({ id }) => id)).toEqual(['a', 'b']);
  await syncService.init('ana');
  expect(await syncService.sync()).toBe(true);
  expect(tokenOf('ana')).toBe('t2');
  expect(asked()).toEqual([
    ['*', null],
    ['*', 'c1'],
    ['t9', null],
  ]);
});

it.each([
  ['a cursor comes again', () => 'c1', 2],
  ['there is no end of pages', () => `c${asked().length}`, 50],
])('stops when %s', async (_name, cursor, pages) => {
  service.replies[CALL] = () => full({ has_more: true, conversations_cursor: cursor() });
  expect(await syncService.sync()).toBe(true);
  expect(service.count(CALL)).toBe(pages);
  expect(tokenOf('ana')).toBe('t1');
});

describe('with a token', () => {
  beforeEach(async () => {
    localStorage.setItem(syncKeyNames('ana').testigo, 't0');
    await syncService.init('ana');
  });

  it.each([
    ['the changes did not fit', changes({ has_more: true, messages: [ownMessage] })],
    ['the service no longer knows it', { status: 410 }],
    ['it belongs to another world', { status: 400, body: { error: 'SYNC_TOKEN_INVALID' } }],
  ])('fetches everything when %s', async (_name, reply) => {
    answerInTurn(reply, full());
    expect(await syncService.sync()).toBe(true);
    expect(asked()).toEqual([
      ['t0', null],
      ['*', null],
    ]);
    expect(written).not.toContain('insertMessage');
    expect(tokenOf('ana')).toBe('t1');
  });

  it.each([
    ['no answer', 'no answer', null],
    ['a refusal', { status: 500, body: { message: 'Hoy no' } }, 'Hoy no'],
  ] as const)('tries the same again after %s', async (_name, reply, reason) => {
    answerInTurn(reply);
    expect(await syncService.sync()).toBe(false);
    expect(tokenOf('ana')).toBe('t0');
    if (reason) expect(syncService.getState()).toMatchObject({ syncError: reason });
  });

  it('tries the same again when the disk is full, and says so once until there was room', async () => {
    const tell = vi.spyOn(notices, 'showErrorNotice').mockReturnValue();
    const error = 'SqliteError: database or disk is full';
    const news = changes({ messages: { new: [ownMessage] } });
    const fill = () => {
      writeMessage = async () => ({ success: false, error });
    };
    fill();
    for (let times = 0; times < 2; times += 1) {
      answerInTurn(news);
      expect(await syncService.sync()).toBe(false);
    }
    expect(tokenOf('ana')).toBe('t0');
    expect(syncService.getState()).toMatchObject({ isSyncing: false, syncError: error });
    expect(tell).toHaveBeenCalledOnce();

    writeMessage = async () => ({ success: true, wasNew: false });
    answerInTurn(news);
    expect(await syncService.sync()).toBe(true);
    fill();
    answerInTurn(news);
    expect(await syncService.sync()).toBe(false);
    expect(tell).toHaveBeenCalledTimes(2);
  });

  it('asks once for the meetings of an account that has no list of them', async () => {
    const meetings = [{ id: 'a', state: 'live' }];
    answerInTurn(changes(), full({ meetings }), changes());
    await syncService.sync();
    await syncService.sync();
    expect(service.requests.map(({ body }) => body)).toMatchObject([
      { resource_types: ['all'] },
      { sync_token: '*', resource_types: ['meetings'] },
      { resource_types: ['all'] },
    ]);
    expect(readMeetingConversations('ana')).toHaveLength(1);
  });

  it('asks anew for them after a sign-out, which leaves none of them on the disk', async () => {
    const meetings = ['a', 'b'].map((id) => ({ id, state: 'live', last_message_time: 5 }));
    const late = changes({ meetings: { updated: meetings } });
    // Somebody planned it while the person was signed out.
    const planned = { id: 'c', state: 'scheduled', last_message_time: 6 };
    const next = changes({ meetings: { updated: [planned] } });
    answerInTurn(
      changes(),
      full({ meetings }),
      late,
      next,
      full({ meetings: [...meetings, planned] }),
    );
    await syncService.sync();
    clearMeetingConversation('ana', 'b');
    const running = syncService.sync();
    forgetMeetingChats('ana');
    await running;
    expect(readMeetingConversations('ana').map(({ id }) => id)).toEqual(['b']);

    await syncService.sync();
    const listed = await meetingChatListRows('ana');
    expect(listed.map(({ id }) => id).toSorted()).toEqual(['meeting_a', 'meeting_c']);
  });
});

it.each([
  ['keeps coming slowly', [40, 40, 40], true],
  ['never begins', [], false],
  ['stops in the middle', [40, 61], false],
])('takes an answer that %s', async (_name, waits, isWhole) => {
  vi.useFakeTimers();
  const text = JSON.stringify(full().body);
  const piece = Math.ceil(text.length / 3);
  vi.stubGlobal('fetch', async (_address: string, { signal }: RequestInit) => {
    const broken = new Promise<never>((_resolve, reject) =>
      signal?.addEventListener('abort', () => reject(signal.reason)),
    );
    if (waits.length === 0) return broken;
    const pieces = waits.entries();
    return new Response(
      new ReadableStream({
        async pull(body) {
          const { done, value } = pieces.next();
          if (done) return body.close();
          const [index, seconds] = value;
          await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
          body.enqueue(new TextEncoder().encode(text.slice(index * piece, (index + 1) * piece)));
        },
      }),
    );
  });
  const run = syncService.sync();
  await vi.advanceTimersByTimeAsync(130_000);
  expect(syncService.getState().isSyncing).toBe(false);
  expect(await run).toBe(isWhole);
  expect(tokenOf('ana')).toBe(isWhole ? 't1' : null);
});

it('runs once at a time', async () => {
  service.replies[CALL] = full();
  const run = syncService.sync();
  expect(await syncService.sync()).toBe(false);
  expect(await run).toBe(true);
  expect(service.count(CALL)).toBe(1);
});

describe('when the account changes', () => {
  const messages = [ownMessage, { ...ownMessage, id: 'm2' }];

  it('drops an answer that comes too late, and lets the next one begin', async () => {
    let answerAna = () => {};
    service.replies[CALL] = () =>
      new Promise((resolve) => {
        answerAna = () => resolve(full({ messages }));
      });
    const run = syncService.sync();
    await vi.waitFor(() => expect(service.count(CALL)).toBe(1));
    await signIn('bea');
    service.replies[CALL] = full({ sync_token: 'of bea' });
    expect(await syncService.sync()).toBe(true);
    answerAna();
    expect(await run).toBe(false);
    expect(written).toEqual([]);
    expect([tokenOf('ana'), tokenOf('bea')]).toEqual([null, 'of bea']);
  });

  it('stores nothing more, and no token for either', async () => {
    service.replies[CALL] = full({ messages });
    writeMessage = async () => {
      await signIn('bea');
      return { success: true, wasNew: false };
    };
    expect(await syncService.sync()).toBe(false);
    expect(written.filter((name) => name === 'insertMessage')).toHaveLength(1);
    expect([tokenOf('ana'), tokenOf('bea')]).toEqual([null, null]);
  });

  it('asks for nobody, and for no one with another’s token', async () => {
    signInAs('bea');
    expect(await syncService.sync()).toBe(false);
    await signIn(null);
    expect(await syncService.sync()).toBe(false);
    expect(service.requests).toEqual([]);
  });
});
