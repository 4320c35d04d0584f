/*
 * Checks which notifications appear as numbers change, both while tellOfNumbers runs and between a
 * stop and a new start. `states` is what the service lists, `kept` is the value written to the
 * database, and `notice` collects the notification texts. Since `kept` outlives a stop, the second
 * start can tell what has changed in between.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { i18nReady } from '../../core/language';
import { messagingSocketService } from '../../core/sockets';
import { signInAs } from '../../core/testing';
import { PhoneNumbersApi, parsePhoneNumber } from '../api';
import { tellOfNumbers } from './tellOfNumbers';

// Vitest moves this call above the imports, so tellOfNumbers already gets the replaced module.
vi.mock('../../core/allowList', () => ({ isAllowListedAccount: () => true }));

/** How the numbers stand at the service, by their ids. */
let states: Record<number, string>;
let kept: string | undefined;
const notice = vi.fn();

beforeEach(async () => {
  await i18nReady;
  signInAs('ana');
  states = {};
  kept = undefined;
  vi.spyOn(messagingSocketService, 'isConnected').mockReturnValue(true);
  vi.spyOn(PhoneNumbersApi, 'listNumbers').mockImplementation(async () => ({
    ok: true,
    data: Object.entries(states).flatMap(
      ([id, status]) => parsePhoneNumber({ id: Number(id), status }) ?? [],
    ),
  }));
  vi.stubGlobal('desktopApi', {
    persistentStore: { set: async () => ({ success: true }) },
    showNotification: async ({ body }: { body: string }) => notice(body),
    db: {
      all: async () => ({ success: true, data: kept ? [{ value: kept }] : [] }),
      // Whatever the SQL says, the second bound value is kept, and the query above returns it as
      // its only row.
      run: async (_sql: string, [, value]: string[]) => {
        kept = value;
        return { success: true, data: { changes: 1 } };
      },
    },
  });
});
afterEach(() => {
  notice.mockClear();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * Reflect.get fetches the method by name past the type checker, and call() gives it back its own
 * `this`.
 */
const hear = (event: string, payload?: object) =>
  Reflect.get(messagingSocketService, 'relay').call(messagingSocketService, event, payload);
const told = () => notice.mock.calls.flat();

it('tells once how a number stands now, also when it changed while Tavio was closed', async () => {
  states = { 1: 'active', 2: 'ordering' };
  let stop = tellOfNumbers();
  // Waits until the first states are written. Checked any earlier, the empty list of notifications
  // would prove nothing.
  await vi.waitFor(() => expect(kept).toBeDefined());
  expect(told()).toEqual([]);

  states[2] = 'active';
  // Each notice comes over both lines, and changed settings send the same.
  for (let times = 0; times < 3; times += 1) hear('phone_number.notice', { phone_number_id: 2 });
  await vi.waitFor(() => expect(told()).toEqual(['Activo: ya recibe llamadas.']));
  stop();

  Object.assign(states, { 1: 'suspended', 2: 'documents_review', 3: 'awaiting_documents' });
  stop = tellOfNumbers();
  // Three in all: one from the first start and two new ones, for numbers 1 and 3. Number 2 went to
  // documents_review, which brings no notification.
  await vi.waitFor(() => expect(told()).toHaveLength(3));
  hear('connect');
  states[1] = 'active';
  hear('connect');
  await vi.waitFor(() => expect(told()).toHaveLength(4));
  // The first entry belongs to the first start and is skipped. The last one comes from number 1
  // turning active again before the second 'connect'.
  expect(told().slice(1)).toEqual([
    'Suspendido: no recibe llamadas.',
    'Falta algo del formulario.',
    'Activo: ya recibe llamadas.',
  ]);
  stop();
});
