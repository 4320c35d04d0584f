/*
 * Checks that a person ends up with one number however badly an order goes: lost answers,
 * refusals, double clicks, leaving and coming back. A fake service notes the numbers it gives away
 * by idempotency key, so a repeat with the same key adds nothing and a new key shows as a second
 * entry. Tests queue troubles in line, drive the real wizard through its buttons, and then count
 * the entries. Drafts, order keys and seen numbers outlive an unmounted screen, which several
 * tests rely on and which the setup has to undo.
 */
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import spanish from '../../../../locales/es.json';
import { i18nReady } from '../../../core/language';
import { type OpenedScreen, openScreen, signInAs } from '../../../core/testing';
import {
  type NumberOrder,
  type PhoneApiResult,
  type PhoneErrorCode,
  type PhoneNumber,
  PhoneNumbersApi,
  PhoneNumbersApiContext,
  parsePhoneNumber,
} from '../../api';
import { keepWork } from '../begunWork';
import { seenNumbers } from '../seenNumbers';
import { GetANumberWizard } from './GetANumberWizard';
import { orderKeys } from './orderKeys';

/**
 * The buttons are found by their Spanish texts. The reserved word continue cannot name a variable,
 * hence next.
 */
const { get, retry, back, continue: next } = spanish.phoneNumbers;

type OrderAnswer = PhoneApiResult<PhoneNumber | null>;
const refusal = (error: PhoneErrorCode, status: number) =>
  ({ ok: false, error, status, data: null, retryAfter: null }) as const;
/**
 * Status 0 is what orderOutcome takes as a sign that the order may have arrived all the same.
 */
const NO_ANSWER = refusal('unknown', 0);

/** The numbers that the service has given away, by the keys of their orders. */
let given: Map<string, string | undefined>;
/** What happens to the next orders on their way; afterwards the line is good. */
let line: ((take: () => OrderAnswer) => OrderAnswer | Promise<OrderAnswer>)[];
let screen: OpenedScreen;

const api = {
  ...PhoneNumbersApi,
  // LOCAL stands further down, which works because it is read only when the wizard calls this.
  listCountries: async () => ({ ok: true, data: [{ country: 'FR', types: [LOCAL] }] }),
  listApprovals: async () => ({ ok: true, data: [] }),
  listAvailable: async () => ({
    ok: true,
    data: [{ number: '+33199000037', locality: 'Paris' }],
  }),
  async orderNumber({ idempotencyKey, number }: NumberOrder) {
    const take = (): OrderAnswer => {
      given.set(idempotencyKey, number);
      // A Map keeps the place of a key that is set again, so a repeated order gets its old id: the
      // first key is 1 each time, the second 2.
      const id = [...given.keys()].indexOf(idempotencyKey) + 1;
      return { ok: true, data: parsePhoneNumber({ id, status: 'ordering' }) };
    };
    // Each order uses up one entry. With none left, the order is taken and answered at once.
    const way = line.shift();
    return way ? way(take) : take();
  },
} as typeof PhoneNumbersApi;
const LOCAL = {
  type: 'local',
  needsDocuments: false,
  needsLocalAddress: false,
  typicalWait: 'minutes',
};

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  await i18nReady;
  // Comes before the resets, because keepWork files the draft under whoever is signed in.
  signInAs('ana');
  given = new Map();
  line = [];
  orderKeys().reset();
  seenNumbers.clear();
  keepWork({ order: undefined });
  await open();
  await begin();
});

afterEach(async () => {
  await screen.unmount();
  vi.restoreAllMocks();
});

async function open(): Promise<void> {
  screen = await openScreen(
    <PhoneNumbersApiContext value={api}>
      <GetANumberWizard onClose={() => {}} />
    </PhoneNumbersApiContext>,
  );
}

async function begin(): Promise<void> {
  const offer = await vi.waitUntil(() => screen.container.querySelector('.number-offer'));
  await act(async () => (offer as HTMLElement).click());
  await choose('any');
}

/** From the free numbers to the confirmation. */
async function choose(which: 'any' | 'first'): Promise<void> {
  // waitUntil asks again as long as it gets something falsy; an empty array is truthy, so the
  // length has to be checked too.
  const choices = await vi.waitUntil(() => {
    const found = [...screen.container.querySelectorAll('input')];
    return found.length > 0 && found;
  });
  // The last row stands for any number, the first for the one free number that the fake service
  // lists.
  await act(async () => choices.at(which === 'any' ? -1 : 0)?.click());
  await screen.press(next);
}

// In these cases take() notes the order and returns an object, so what follows && is the answer
// that the wizard sees. Where take is not called, the service never gave a number away.
it.each<[string, typeof line]>([
  ['the order never arrives', [() => NO_ANSWER]],
  ['the answer is lost', [(take) => take() && NO_ANSWER]],
  ['the answer is lost twice', [(take) => take() && NO_ANSWER, (take) => take() && NO_ANSWER]],
  ['the service breaks off after it took the order', [(take) => take() && refusal('unknown', 503)]],
  [
    'the service is still at work on the order',
    [(take) => take() && refusal('request_in_progress', 409)],
  ],
  [
    'the answer is lost and a repeated order is refused',
    [(take) => take() && NO_ANSWER, () => refusal('rate_limited', 429)],
  ],
  ['the provider is away', [() => refusal('provider_unavailable', 503)]],
  [
    'the request itself fails',
    [
      (take) => {
        // The number is given away before the throw, so a retry under a new key would count as
        // two.
        take();
        throw new Error('gone');
      },
    ],
  ],
])('orders one number when %s and the person tries again', async (_, troubles) => {
  // Copied because the service shifts entries off, which would otherwise empty the table of cases.
  line = [...troubles];
  await screen.press(get.confirm);
  // Two lost answers mean two retries; the second finds the line empty and goes through.
  while (!screen.text().includes(get.doneTitle)) await screen.press(retry);
  expect(given.size).toBe(1);
});

it('orders one number however often the button is pressed while the service is slow', async () => {
  let answer = () => {};
  line = [
    (take) =>
      new Promise((resolve) => {
        // The order is taken only when the test calls answer, so until then the service is slow
        // and has given nothing away.
        answer = () => resolve(take());
      }),
  ];
  const button = screen.find(get.confirm);
  // The second half of a double click on the step before.
  await screen.pressAgain(get.confirm);
  // The stray second click must not have begun an order.
  expect(orderKeys().isPending()).toBe(false);
  // Both clicks fall before React renders again, so the second meets the same handlers as the
  // first. The click after this block comes once the order is shown as under way.
  await act(async () => {
    button.click();
    button.click();
  });
  button.click();
  await act(async () => answer());
  await screen.reads(get.doneTitle);
  expect(given.size).toBe(1);
});

it('gives who left during the order that number when they order the same again', async () => {
  let answer = () => {};
  line = [
    (take) =>
      new Promise((resolve) => {
        answer = () => resolve(take());
      }),
  ];
  await screen.press(get.confirm);
  await screen.unmount();
  await open();
  expect(screen.text()).toContain(get.notice.may_be_in_progress);
  expect(screen.find(get.confirm).disabled).toBe(true);
  // The answer arrives for a wizard that is gone, yet it must release the one now open.
  await act(async () => answer());
  expect(screen.text()).not.toContain(get.notice.may_be_in_progress);
  // This sends the order once more, and the count stays at 1 only if it carries the first key.
  await screen.press(get.confirm);
  await screen.reads(get.doneTitle);
  expect(given.size).toBe(1);
});

it('goes on where the person was before they looked at something else', async () => {
  await screen.press(back);
  await choose('first');
  await screen.unmount();
  await open();
  // Pressed right after opening, without choosing again: the draft has to lead straight to the
  // confirmation.
  await screen.press(get.confirm);
  await screen.reads(get.doneTitle);
  expect([...given.values()]).toEqual(['+33199000037']);
  await screen.unmount();
  await open();
  // A finished order leaves no draft behind, so the wizard starts with the countries.
  await screen.reads(get.chooseCountry);
});

it('orders another number for who has seen the one of which they were never told', async () => {
  line = [(take) => take() && NO_ANSWER];
  await screen.press(get.confirm);
  await screen.unmount();
  // The way to the list is the way out of the order.
  keepWork({ order: undefined });
  // 1 is the id of the order whose answer was lost. Having seen that number, the person means a
  // further one, so a new key is due and two entries are right.
  seenNumbers.add(1);
  await open();
  await begin();
  await screen.press(get.confirm);
  await screen.reads(get.doneTitle);
  expect(given.size).toBe(2);
});

// Id 1 counts as seen before anything is ordered. An answer that comes directly must be accepted
// even so, and not be taken for an old order and sent again.
it('orders one number where the service gives it the id of an earlier one', async () => {
  seenNumbers.add(1);
  await screen.press(get.confirm);
  await screen.reads(get.doneTitle);
  expect(given.size).toBe(1);
});

it('orders one number when another one was tried before its lost order is repeated', async () => {
  // The first order is taken but its answer is lost; the second, for the listed number, is refused
  // without being taken. The third repeats the first choice and must find its key again, or there
  // would be two entries.
  line = [(take) => take() && NO_ANSWER, () => refusal('number_taken', 409)];
  await screen.press(get.confirm);
  await screen.press(back);
  await choose('first');
  await screen.press(get.confirm);
  await screen.reads(get.notice.number_taken);
  await choose('any');
  await screen.press(get.confirm);
  await screen.reads(get.doneTitle);
  expect(given.size).toBe(1);
});

it("lets the next person order while somebody else's order is on its way", async () => {
  // Never answered, so ana's order stays pending throughout. Keys and drafts are kept by account,
  // and ben starts afresh without a warning.
  line = [() => new Promise(() => {})];
  await screen.press(get.confirm);
  await screen.unmount();
  signInAs('ben');
  await open();
  await begin();
  expect(screen.text()).not.toContain(get.notice.may_be_in_progress);
  await screen.press(get.confirm);
  await screen.reads(get.doneTitle);
});

it('orders no second number when the list shows the first one before its answer comes', async () => {
  let answer = () => {};
  line = [
    async (take) => {
      // Taken at once and answered late, so the list can show number 1 while the wizard still
      // waits.
      const taken = take();
      await new Promise<void>((resolve) => {
        answer = resolve;
      });
      return taken;
    },
  ];
  await screen.press(get.confirm);
  seenNumbers.add(1);
  await act(async () => answer());
  await screen.reads(get.doneTitle);
  expect(given.size).toBe(1);
});

it('warns who chooses another number while nobody knows what became of the first', async () => {
  line = [() => NO_ANSWER];
  await screen.press(get.confirm);
  // Trying the same order again is harmless, so the warning waits until another number is chosen.
  expect(screen.text()).not.toContain(get.notice.may_be_in_progress);
  await screen.press(back);
  await choose('first');
  expect(screen.text()).toContain(get.notice.may_be_in_progress);
  await screen.press(get.confirm);
  expect([...given.values()]).toEqual(['+33199000037']);
});

it('lets the person choose again when somebody else was quicker', async () => {
  line = [() => refusal('number_taken', 409)];
  await screen.press(get.confirm);
  await screen.reads(get.notice.number_taken);
  // The choice that was taken must not stay selected, or the person could send it straight off
  // again.
  expect(screen.container.querySelector(':checked')).toBeNull();
});
