import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { syncKeyNames } from '../../conversations';
import { fakeService, type Reply, signInAs } from '../../core/testing';
import { fetchProfileNeeds, repairReadState, repairSelfChat } from './index';

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
});

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  localStorage.clear();
});

const isSynced = (userId: string) =>
  Object.values(syncKeyNames(userId)).every((key) => localStorage.getItem(key) !== null);
const markSynced = (userId: string) => {
  for (const key of Object.values(syncKeyNames(userId))) localStorage.setItem(key, 'x');
};

it('has each account synchronise once from the start', () => {
  markSynced('ana');
  markSynced('ben');
  expect([repairReadState('ana'), isSynced('ana'), isSynced('ben')]).toEqual([true, false, true]);
  markSynced('ana');
  expect([repairReadState('ana'), isSynced('ana')]).toEqual([false, true]);
  expect(repairReadState('ben')).toBe(true);
  expect(repairReadState(null)).toBe(false);
});

it.each([
  ['neither chat nor messages', {}, false],
  ['a message without its chat', { messages: { id: 'm1' } }, true],
  ['a chat without messages', { conversations: { id: 'ana_ana' } }, true],
])('finds %s with oneself', async (_name, rows: Record<string, object>, isFound) => {
  markSynced('ana');
  const run = vi.fn(async (_sql: string, _parameters: unknown[]) => ({ success: true }));
  const get = async (sql: string) => ({
    success: true,
    data: Object.entries(rows).find(([table]) => sql.includes(`FROM ${table}`))?.[1],
  });
  vi.stubGlobal('desktopApi', { db: { get, run } });
  expect(await repairSelfChat('ana')).toBe(isFound);
  expect(run.mock.calls.map(([sql, parameters]) => [sql.split(' ')[2], parameters])).toEqual(
    isFound
      ? [
          ['messages', ['ana_ana']],
          ['conversations', ['ana_ana']],
        ]
      : [],
  );
  expect(isSynced('ana')).toBe(!isFound);
});

const needs = { username: true };
it.each<[Reply, string[]]>([
  [{ body: { user: { needs } } }, ['poner_nombre']],
  [{ body: { data: { needs } } }, ['poner_nombre']],
  [{ body: { needs } }, ['poner_nombre']],
  [{ body: {} }, []],
  [{ status: 401, body: { needs } }, []],
  ['no answer', []],
])('reads the answer %j', async (answer, steps) => {
  signInAs('ana');
  fakeService().replies['GET /users/me'] = answer;
  expect(await fetchProfileNeeds()).toEqual(steps);
  signInAs(null);
});
